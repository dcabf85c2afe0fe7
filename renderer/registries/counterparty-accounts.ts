/*
 * Works out what has been invoiced, settled and left open with each customer and supplier. The two
 * builders read the same invoices: those of the cycle "attiva" make up the client accounts, those
 * of "passiva" the supplier accounts, so one record can stand in both lists. They only gather a
 * party and its documents; buildCounterpartyAccount does the sums for both. Clients start from the
 * records, suppliers from the invoices, which is why a supplier without a record still gets an
 * account.
 */
import { invoiceAccountingSign, isOverdue } from "../../shared/amounts";
import type { Counterparty, Invoice, SettledInvoice } from "../../shared/contracts";
import { addsOnlyVat, isRejected, isReplaced } from "../../shared/invoices";
import { groupBy } from "../../shared/lists";
import { sumMoney } from "../../shared/money";
import { remembered } from "../../shared/remember";
import { filledText } from "../../shared/text";
import { customerDisplayName } from "../records/labels";
import { type OpenItem, openItemsOf, settledAmountForInvoice } from "../records/receivables";

/** How a company stands with one customer or supplier. */
export interface CounterpartyAccount {
  kind: "cliente" | "fornitore";
  /** The record's, or "legacy:" and the name of a supplier who is only known from his invoices. */
  id: string;
  name: string;
  /** Whose customer or supplier it is. */
  companyId: string;
  documents: Invoice[];
  turnover: number;
  settled: number;
  residual: number;
  /** How many open items are past their due date. */
  overdue: number;
  nextDue?: OpenItem;
}

function buildCounterpartyAccount(
  { documents, ...party }: Pick<CounterpartyAccount, "kind" | "id" | "name" | "companyId" | "documents">,
  today: string,
): CounterpartyAccount {
  // The sums rest on different selections: turnover leaves out rejected documents, settled leaves
  // out replaced ones, and the rest comes from openItemsOf. nextDue is the first item above zero
  // in the order openItemsOf returns, so it depends on that order, and is undefined if no item is
  // above zero.
  const standing = documents.filter((invoice) => !isRejected(invoice));
  const items = openItemsOf(documents);
  return {
    ...party,
    documents,
    turnover: sumMoney(standing, (invoice) =>
      // An integration isn't bought a second time.
      addsOnlyVat(invoice) ? 0 : invoice.totale * invoiceAccountingSign(invoice),
    ),
    settled: sumMoney(
      documents.filter((invoice) => !isReplaced(invoice)),
      settledAmountForInvoice,
    ),
    residual: sumMoney(items, ({ open }) => open),
    overdue: items.filter((item) => isOverdue(item, today)).length,
    nextDue: items.find(({ open }) => open > 0),
  };
}

/** The accounts of all customers and suppliers. */
export const counterpartyAccounts = remembered(
  (customers: Counterparty[], invoices: Invoice[], _settled: SettledInvoice[], today: string) => ({
    clients: clientAccounts(customers, invoices, today),
    suppliers: supplierAccounts(customers, invoices, today),
  }),
);

function clientAccounts(customers: Counterparty[], invoices: Invoice[], today: string): CounterpartyAccount[] {
  const issued = groupBy(
    invoices.filter(({ cycle }) => cycle === "attiva"),
    ({ customerId }) => customerId,
  );
  const suppliers = new Set(invoices.filter(({ cycle }) => cycle === "passiva").map(({ customerId }) => customerId));
  // An issued invoice makes a client of any record, even of a "fornitore". A record without a kind
  // counts as client unless it is known from received invoices alone.
  const isClient = ({ id, kind }: Counterparty) =>
    kind === "cliente" || kind === "entrambi" || issued.has(id) || (!kind && !suppliers.has(id));
  return customers
    .filter(isClient)
    .map(({ id, denominazione: name, companyId }) =>
      buildCounterpartyAccount({ kind: "cliente", id, name, companyId, documents: issued.get(id) ?? [] }, today),
    );
}

function supplierAccounts(customers: Counterparty[], invoices: Invoice[], today: string): CounterpartyAccount[] {
  const records = new Map(customers.map((customer) => [customer.id, customer]));
  const suppliers = new Map<string, Pick<CounterpartyAccount, "name" | "companyId" | "documents">>();
  for (const invoice of invoices) {
    if (invoice.cycle !== "passiva") continue;
    const record = records.get(invoice.customerId);
    const name = record?.denominazione ?? filledText(invoice.supplierName) ?? customerDisplayName(invoice.customerId);
    const { companyId } = invoice;
    // A supplier without a record is told apart by company and lower-cased name: "Alfa" and "ALFA"
    // in company "c1" share "legacy:c1:alfa". A missing companyId is dropped from the key.
    const key = record?.id ?? ["legacy", companyId, name.toLocaleLowerCase("it")].filter(Boolean).join(":");
    const documents = suppliers.get(key)?.documents ?? [];
    documents.push(invoice);
    // The array is carried over, while name and companyId are those of the last invoice read.
    suppliers.set(key, { name, companyId, documents });
  }
  // Suppliers without invoices come last; the has check keeps them from wiping documents already
  // gathered.
  for (const { id, kind, denominazione, companyId } of customers) {
    if ((kind === "fornitore" || kind === "entrambi") && !suppliers.has(id)) {
      suppliers.set(id, { name: denominazione, companyId, documents: [] });
    }
  }
  return [...suppliers].map(([id, party]) => buildCounterpartyAccount({ kind: "fornitore", id, ...party }, today));
}
