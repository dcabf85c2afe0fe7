import { randomUUID } from "node:crypto";
import { isTaxNumber } from "../../../shared/companies";
import type { Counterparty, CounterpartyKind, Invoice, Snapshot } from "../../../shared/contracts";
import { isOwnDocument } from "../../../shared/invoices";
import { reading } from "../../storage/draft";
import { recordsById } from "../../storage/remember";
import { numberedId } from "./numbers";

/** The customer or supplier that an id from outside names, if the company deals with him. */
export function companyCounterparty(
  data: Pick<Snapshot, "customers">,
  companyId: string,
  id: string | undefined,
): Counterparty | undefined {
  const party = recordsById(data.customers).get(id);
  return party?.companyId && party.companyId !== companyId ? undefined : party;
}

/** Two workstations that enter the same party at the same moment make the same identity of it. */
export function partyId(companyId: string, { partitaIva, paese }: Pick<Counterparty, "partitaIva" | "paese">): string {
  return isTaxNumber(partitaIva) ? numberedId("party", companyId, paese ?? "", partitaIva) : randomUUID();
}

/** What a party is once the company deals with it in this way, too. */
export function kindWith(
  current: CounterpartyKind | undefined,
  kind: Exclude<CounterpartyKind, "entrambi">,
): CounterpartyKind {
  return !current || current === kind ? kind : "entrambi";
}

/** Changes what is known of a party. What was sent to it stays as it was sent. */
export function changeParty(draft: Snapshot, party: Counterparty, changes: Partial<Counterparty>): void {
  const before = { ...reading(party) };
  reading(draft.invoices).forEach((invoice, place) => {
    if (invoice.customerId !== party.id || invoice.partyAsSent) return;
    if (isOwnDocument(invoice) && invoice.sdiState !== "non_inviata") draft.invoices[place]!.partyAsSent = before;
  });
  Object.assign(party, changes);
}

/** The counterparty that the file of an invoice names. */
export function partyInFile(data: Pick<Snapshot, "customers">, invoice: Invoice): Counterparty | undefined {
  return reading(invoice.partyAsSent) ?? recordsById(data.customers).get(invoice.customerId);
}

export function invoiceCounterpartyName(data: Pick<Snapshot, "customers">, invoice: Invoice): string {
  const { supplierName, customerId } = invoice;
  return supplierName || recordsById(data.customers).get(customerId)?.denominazione || customerId;
}
