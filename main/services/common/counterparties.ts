import type { Invoice, Snapshot } from "../../../shared/contracts";
import { recordById } from "../../storage/draft";

export function invoiceCounterpartyName(data: Pick<Snapshot, "customers">, invoice: Invoice): string {
  return invoice.supplierName || recordById(data.customers, invoice.customerId)?.denominazione || invoice.customerId;
}
