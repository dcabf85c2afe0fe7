import { accountingMovementAmount, invoicePayableAmount, isInvoiceSettlementMovement } from "../../shared/amounts";
import type { AccountingMovement, Invoice, InvoiceInstallment } from "../../shared/contracts";
import { ascending, groupBy } from "../../shared/lists";
import { roundMoney, sumMoney } from "../../shared/money";
import { remembered } from "../../shared/remember";
import { activeCompanyInvoices, activeCompanyMovements } from "./active-client";

// What is still to be collected or paid, counted from the loaded movements and credit notes.

const settlements = remembered((movements: AccountingMovement[]) =>
  groupBy(movements.filter(isInvoiceSettlementMovement), ({ invoiceId }) => invoiceId),
);

const postedCreditNotes = remembered((invoices: Invoice[]) =>
  groupBy(
    invoices.filter(({ type, accountingMovementId }) => type === "TD04" && accountingMovementId),
    ({ relatedInvoiceId }) => relatedInvoiceId,
  ),
);

function settlementsOf(invoice: Invoice): AccountingMovement[] {
  return settlements(activeCompanyMovements()).get(invoice.id) ?? [];
}

export function settledAmountForInvoice(invoice: Invoice): number {
  return sumMoney(settlementsOf(invoice), accountingMovementAmount);
}

export function creditNoteOffsetForInvoice(invoice: Invoice): number {
  return sumMoney(postedCreditNotes(activeCompanyInvoices()).get(invoice.id) ?? [], invoicePayableAmount);
}

/** In whole cents, never below zero. */
export function invoiceResidual(invoice: Invoice): number {
  if (invoice.type === "TD04") return 0;
  const settled = settledAmountForInvoice(invoice) + creditNoteOffsetForInvoice(invoice);
  return Math.max(0, roundMoney(invoicePayableAmount(invoice) - settled));
}

export function installmentResidual(invoice: Invoice, installment: InvoiceInstallment): number {
  const own = settlementsOf(invoice).filter(({ installmentId }) => installmentId === installment.id);
  return Math.max(0, roundMoney(installment.amount - sumMoney(own, accountingMovementAmount)));
}

const openRegistered = remembered((invoices: Invoice[], _movements: AccountingMovement[]) =>
  invoices
    .filter((invoice) => invoice.accountingMovementId && invoiceResidual(invoice) > 0)
    .sort(
      ascending(
        ({ dueDate }) => dueDate,
        ({ issueDate }) => issueDate,
      ),
    ),
);

/** The posted invoices that are not fully settled, the most urgent first. */
export function listOpenRegisteredInvoices(): Invoice[] {
  return openRegistered(activeCompanyInvoices(), activeCompanyMovements());
}
