import { sidesOf, totalsOfParts } from "../../../shared/amounts";
import type { AccountingMovement, BalanceReport, Invoice, InvoiceLine } from "../../../shared/contracts";
import { isUnclassified, isUndelivered } from "../../../shared/invoices";
import { agree } from "../../../shared/money";

// What several parts of the assistant read off the data.

/** Sales and what corrects them, drafts included. */
export function issuedInvoices(invoices: readonly Invoice[]): Invoice[] {
  return invoices.filter(({ cycle, state }) => cycle === "attiva" && state !== "archiviata");
}

/** An issued invoice that the exchange system has not delivered yet. */
function isOpenActiveInvoice(invoice: Invoice): boolean {
  const isIssued = invoice.cycle === "attiva" && !["bozza", "archiviata", "scartata"].includes(invoice.state);
  return isIssued && isUndelivered(invoice);
}

export function countOpenActiveInvoices(invoices: readonly Invoice[]): number {
  return invoices.filter(isOpenActiveInvoice).length;
}

/** Whether an invoice states other totals than its lines, its pension fund and its stamp duty add up to. */
export function hasInvoiceTotalsMismatch(invoice: Invoice): boolean {
  const expected = totalsOfParts(invoice);
  return (["imponibile", "imposta", "totale"] as const).some((total) => !agree(expected[total], invoice[total]));
}

/** The lines that lack their account or their cost centre. */
export function unclassifiedLines(invoices: readonly Invoice[]): InvoiceLine[] {
  return invoices.flatMap(({ lines }) => lines.filter(isUnclassified));
}

/** The movements whose sides don't add up to the same. */
export function unbalancedMovements(movements: readonly AccountingMovement[]): AccountingMovement[] {
  return movements.filter(({ lines }) => {
    const { debit, credit } = sidesOf(lines);
    return !agree(debit, credit);
  });
}

/** The result of the year, as long as something has been earned or spent in it. */
export function yearResult({ profitAndLoss }: BalanceReport): number | undefined {
  if (profitAndLoss.length === 0) return undefined;
  // A balance has no lines of nothing: at break-even that of the result is missing.
  return profitAndLoss.find(({ code }) => code === "RIS")?.amount ?? 0;
}
