/*
 * Keeps the counterparties and the products that invoices refer to. Reads narrow the snapshot to
 * what the scope reaches. Writes validate the payload first, then settle the company, and only
 * then change the draft and return the record, so a payload that fails validation leaves the draft
 * as it was.
 */
import { randomUUID } from "node:crypto";
import { isVatNumber, noVatNumber } from "../../../shared/companies";
import type { Commands, Counterparty, Invoice, Product, Scope, Snapshot } from "../../../shared/contracts";
import { isAmount } from "../../../shared/money";
import { filledText } from "../../../shared/text";
import { putRecord, reading, recordById } from "../../storage/draft";
import { assertCompanyAccess, primaryCompanyId, scopedByCompany } from "../common/company-scope";

// Customers and suppliers

type NewCounterparty = Commands["customer.create"]["payload"];

export function listCustomers(data: Snapshot, scope: Scope): Counterparty[] {
  return scopedByCompany(data, data.customers, scope);
}

export function createCustomer(draft: Snapshot, scope: Scope, payload: NewCounterparty): Counterparty {
  validateCustomerPayload(payload);
  const companyId = primaryCompanyId(draft, scope, payload.companyId);
  const { partitaIva } = payload;
  // A number may stand once in each company, so the match needs both companyId and partitaIva. A
  // missing number and noVatNumber are not compared at all: many customers without one can
  // coexist.
  const isKnown = (other: Counterparty) => other.companyId === companyId && other.partitaIva === partitaIva;
  if (partitaIva && partitaIva !== noVatNumber && reading(draft.customers).some(isKnown)) {
    throw new Error("Esiste gia un'anagrafica con questa partita IVA.");
  }

  // The payload is spread first, so that the new id, the settled company and the defaults win over
  // what it brings. An empty kind becomes cliente, an empty paese IT.
  const counterparty: Counterparty = {
    ...payload,
    id: randomUUID(),
    companyId,
    kind: payload.kind || "cliente",
    paese: payload.paese || "IT",
  };
  draft.customers.unshift(counterparty);
  return counterparty;
}

function validateCustomerPayload({ denominazione, partitaIva, codiceFiscale, codiceSdi, pec }: NewCounterparty): void {
  if (!filledText(denominazione)) throw new Error("Denominazione anagrafica obbligatoria.");
  if (!filledText(partitaIva) && !filledText(codiceFiscale)) {
    throw new Error("Partita IVA o codice fiscale obbligatori.");
  }
  if (partitaIva && !isVatNumber(partitaIva)) throw new Error("Partita IVA formalmente non valida.");
  if (!filledText(codiceSdi) && !filledText(pec)) throw new Error("Serve codice SDI o PEC.");
}

export function invoiceCounterpartyName(data: Snapshot, invoice: Invoice): string {
  // A name kept on the invoice wins over the registry; the bare id is the last resort when no
  // record is found.
  return invoice.supplierName || recordById(data.customers, invoice.customerId)?.denominazione || invoice.customerId;
}

// Articles and services

type ProductPayload = Commands["product.upsert"]["payload"];

export function listProducts(data: Snapshot, scope: Scope): Product[] {
  return scopedByCompany(data, data.products, scope);
}

export function upsertProduct(draft: Snapshot, scope: Scope, payload: ProductPayload): Product {
  validateProductPayload(payload);
  const companyId = primaryCompanyId(draft, scope, payload.companyId);
  const id = payload.id || randomUUID();
  // The id may come from the payload and belong to an existing record. Its company has to be
  // reachable too, not just the one that the payload names.
  assertCompanyAccess(scope, recordById(draft.products, id)?.companyId);
  return putRecord(draft.products, { ...payload, id, companyId });
}

function validateProductPayload({ code, description, unitPrice, vatRate, vatNature }: ProductPayload): void {
  if (!filledText(code)) throw new Error("Codice articolo obbligatorio.");
  if (!filledText(description)) throw new Error("Descrizione articolo obbligatoria.");
  if (!isAmount(unitPrice)) throw new Error("Prezzo articolo non puo essere negativo.");
  // Rate and nature exclude each other: 22 alone and 0 with a nature pass, 0 alone stops here, 22
  // with a nature at the next check.
  if (!(vatRate > 0) && !vatNature) throw new Error("Articolo con IVA 0 richiede natura IVA.");
  if (vatRate > 0 && vatNature) throw new Error("Natura IVA ammessa solo per aliquota 0.");
}
