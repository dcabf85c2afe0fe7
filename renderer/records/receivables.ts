import { openAmount, openInstallmentAmount } from "../../shared/amounts";
import type { Invoice, InvoiceInstallment, SettledInvoice } from "../../shared/contracts";
import { ascending } from "../../shared/lists";
import { remembered } from "../../shared/remember";
import { companyOfBooks, recordsOfCompany } from "./active-client";
import { appState } from "./state";

// What is still to be collected or paid.

const byInvoice = remembered((settled: SettledInvoice[]) => new Map(settled.map((invoice) => [invoice.id, invoice])));

function settledOf(invoice: Invoice): SettledInvoice | undefined {
  return byInvoice(appState.settledInvoices).get(invoice.id);
}

export function settledAmountForInvoice(invoice: Invoice): number {
  return settledOf(invoice)?.paid ?? 0;
}

/** The day of the last collection or payment. */
export function lastSettlementDate(invoice: Invoice): string | undefined {
  return settledOf(invoice)?.lastPaidOn;
}

export function invoiceResidual(invoice: Invoice): number {
  return openAmount(invoice, settledOf(invoice));
}

export function installmentResidual(invoice: Invoice, installment: InvoiceInstallment): number {
  return openInstallmentAmount(invoice, installment, settledOf(invoice));
}

const openRegistered = remembered((invoices: Invoice[], _settled: SettledInvoice[]) =>
  invoices
    .filter((invoice) => invoice.accountingMovementId && invoiceResidual(invoice) > 0)
    .sort(
      ascending(
        ({ dueDate }) => dueDate,
        ({ issueDate }) => issueDate,
      ),
    ),
);

/** The posted invoices of a company that are not fully settled, the most urgent first. */
export function listOpenRegisteredInvoices(companyId = companyOfBooks()?.id ?? ""): Invoice[] {
  return openRegistered(recordsOfCompany(appState.invoices, companyId), appState.settledInvoices);
}
