import type { Invoice, InvoiceLine, Snapshot } from "../../../shared/contracts";
import { roundMoney } from "../../../shared/money";
import { recordById } from "../../storage/draft";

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

/** Counts in revenues, costs and VAT: a received document at once, an issued one from its sending on. */
export function isEconomicallyRelevantInvoice(invoice: Invoice): boolean {
  if (["bozza", "scartata", "archiviata"].includes(invoice.state) || invoice.sdiState === "scartata") return false;
  return invoice.cycle === "passiva" || invoice.sdiState !== "non_inviata";
}

/** Still waits for its posting to the journal. */
export function canPostInvoiceAccounting(invoice: Invoice): boolean {
  return !invoice.accountingMovementId && isEconomicallyRelevantInvoice(invoice);
}

export function invoiceCounterpartyName(data: Snapshot, invoice: Invoice): string {
  return invoice.supplierName || recordById(data.customers, invoice.customerId)?.denominazione || invoice.customerId;
}
