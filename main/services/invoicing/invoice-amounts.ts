import type { Invoice, Snapshot } from "../../../shared/contracts";
import { recordById } from "../../storage/draft";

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
