// What both processes read off invoices and movements.

import type { AccountingMovement, Invoice, InvoiceLine } from "./contracts";
import { roundMoney, sumMoney } from "./money";

export function invoiceLineTaxable(line: Pick<InvoiceLine, "quantity" | "unitPrice">): number {
  return roundMoney(line.quantity * line.unitPrice);
}

export function invoiceLineVat(line: Pick<InvoiceLine, "quantity" | "unitPrice" | "vatRate">): number {
  return roundMoney((invoiceLineTaxable(line) * line.vatRate) / 100);
}

/** What is to be collected or paid: the total less the withholding, never below zero. */
export function invoicePayableAmount(invoice: Invoice): number {
  return Math.max(0, roundMoney(invoice.amountDue ?? invoice.totale - (invoice.withholding?.amount ?? 0)));
}

/** Credit notes count the other way round. */
export function invoiceAccountingSign(invoice: Pick<Invoice, "type">): 1 | -1 {
  return invoice.type === "TD04" ? -1 : 1;
}

export function isInvoiceSettlementMovement(movement: Pick<AccountingMovement, "cause">): boolean {
  return movement.cause === "INCASSO_FATTURA" || movement.cause === "PAGAMENTO_FATTURA";
}

/** What a movement moves: the larger of its two sides. */
export function accountingMovementAmount(movement: AccountingMovement): number {
  return Math.max(
    sumMoney(movement.lines, (line) => line.debit),
    sumMoney(movement.lines, (line) => line.credit),
  );
}

/** Counts in revenues, costs and VAT: a received document at once, an issued one from its sending on. */
export function isEconomicallyRelevantInvoice(invoice: Invoice): boolean {
  if (["bozza", "scartata", "archiviata"].includes(invoice.state) || invoice.sdiState === "scartata") return false;
  return invoice.cycle === "passiva" || invoice.sdiState !== "non_inviata";
}

/** Still waits for its posting to the journal. */
export function canPostInvoiceAccounting(invoice: Invoice): boolean {
  return !invoice.accountingMovementId && isEconomicallyRelevantInvoice(invoice);
}
