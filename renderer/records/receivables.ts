import {
  canPostInvoiceAccounting,
  isOverdue,
  isOwed,
  type OpenInstallment,
  openAmount,
  openInstallments,
} from "../../shared/amounts";
import { cashPartyAmount, openCashAmount } from "../../shared/cash";
import type { CashLedgerDocument, Invoice, SettledInvoice } from "../../shared/contracts";
import { formatEuro } from "../../shared/format";
import { ascending } from "../../shared/lists";
import { roundMoney, sumMoney } from "../../shared/money";
import { remembered } from "../../shared/remember";
import { companyOfBooks, recordsOfCompany, scopeToBooks } from "./active-client";
import { appState } from "./state";

// What is still to be collected or paid.

const byInvoice = remembered((settled: SettledInvoice[]) => new Map(settled.map((invoice) => [invoice.id, invoice])));

function settledOf(invoice: Invoice): SettledInvoice | undefined {
  return byInvoice(appState.settledInvoices).get(invoice.id);
}

export function settledAmountForInvoice(invoice: Invoice): number {
  return settledOf(invoice)?.paid ?? 0;
}

/** What closes it so far: collections or payments, and credit notes. */
export function settledAndCredited(invoice: Invoice): number {
  const { paid = 0, credited = 0 } = settledOf(invoice) ?? {};
  return Math.abs(roundMoney(paid + credited));
}

/** The day of the last collection or payment. */
export function lastSettlementDate(invoice: Invoice): string | undefined {
  return settledOf(invoice)?.lastPaidOn;
}

/** Below zero it is to be paid back. */
export function invoiceResidual(invoice: Invoice): number {
  return openAmount(invoice, settledOf(invoice));
}

/** What is open of it, each part by the day on which it falls due. */
export function listOpenInstallments(invoice: Invoice): OpenInstallment[] {
  return openInstallments(invoice, settledOf(invoice));
}

/** What may be entered on its instalments: what was collected before a credit note may be more than is open now. */
export function listInstallmentsBeforeNotes(invoice: Invoice): OpenInstallment[] {
  const settled = settledOf(invoice);
  return openInstallments(invoice, settled && { ...settled, credited: 0 });
}

/** What the journal has open on it: to be collected or paid or, below zero, to be paid back. */
export function isOpenItem(invoice: Invoice): boolean {
  return (invoice.accountingMovementId !== undefined || !isOwed(invoice)) && invoiceResidual(invoice) !== 0;
}

/** What stands beside a figure of open items: the invoices that are owed as well, though the journal lacks them. */
export function stillToPost(invoices: Invoice[]): string | undefined {
  const waiting = invoices.filter((invoice) => canPostInvoiceAccounting(invoice) && invoiceResidual(invoice) !== 0);
  return waiting.length > 0
    ? `e ${waiting.length} da registrare: ${formatEuro(sumMoney(waiting, invoiceResidual))}`
    : undefined;
}

/** Those of them that should have been collected or paid by now. */
export function lateToPost(invoices: Invoice[], today: string): string | undefined {
  return stillToPost(invoices.filter((invoice) => isLate(invoice, today)));
}

/** What is to be collected, paid or paid back by a day. */
export interface OpenItem extends OpenInstallment {
  invoice: Invoice;
}

/** The open items of invoices, the most urgent first. */
export function openItemsOf(invoices: Invoice[]): OpenItem[] {
  return invoices
    .filter(isOpenItem)
    .flatMap((invoice) => listOpenInstallments(invoice).map((part) => ({ ...part, invoice })))
    .sort(
      ascending(
        ({ dueDate }) => dueDate,
        ({ invoice }) => invoice.issueDate,
      ),
    );
}

const openItems = remembered((invoices: Invoice[], _settled: SettledInvoice[]) => openItemsOf(invoices));

export function listOpenItems(companyId = companyOfBooks()?.id ?? ""): OpenItem[] {
  return openItems(recordsOfCompany(appState.invoices, companyId), appState.settledInvoices);
}

const openInvoices = remembered((items: OpenItem[]) => [...new Set(items.map(({ invoice }) => invoice))]);

/** The invoices of a company that have open items, the most urgent first. */
export function listOpenRegisteredInvoices(companyId?: string): Invoice[] {
  return openInvoices(listOpenItems(companyId));
}

/** A receipt that is still to be paid or collected. */
export interface OpenReceipt extends OpenInstallment {
  document: CashLedgerDocument;
}

const openReceipts = remembered((documents: CashLedgerDocument[]) =>
  documents.flatMap((document): OpenReceipt[] => {
    const { id, date, dueDate = date } = document;
    const open = openCashAmount(document);
    return open > 0 ? [{ id, dueDate, amount: cashPartyAmount(document), place: 1, open, document }] : [];
  }),
);

/** How many open items of all companies should have been collected or paid by a day. */
export function countLateItems(documents: CashLedgerDocument[], today: string): number {
  const items = [...openItems(appState.invoices, appState.settledInvoices), ...openReceipts(documents)];
  return items.filter((item) => isOverdue(item, today)).length;
}

export function listOpenReceipts(): OpenReceipt[] {
  return openReceipts(scopeToBooks(appState.cashDocuments));
}

/** Whether something of an invoice should have been collected or paid by now. */
export function isLate(invoice: Invoice, today: string): boolean {
  return listOpenInstallments(invoice).some((part) => isOverdue(part, today));
}

/** The day by which the next part of an invoice is to be paid; of a settled one the last day of its plan. */
export function nextDueDate(invoice: Invoice): string {
  return listOpenInstallments(invoice)[0]?.dueDate ?? invoice.dueDate;
}
