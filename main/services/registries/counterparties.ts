/*
 * Lists the counterparties of a company and enters new ones without making two records of one
 * taxpayer. An entry is validated, gets its company, number, kind and country settled, and is then
 * compared with what the company already has. A match is merged into the known record or refused
 * with the differences; anything else goes to the front of the list.
 */
import { isTaxNumber, isVatNumber } from "../../../shared/companies";
import type {
  CompanySelection,
  Counterparty,
  EnteredCounterparty,
  PartyData,
  Scope,
  Snapshot,
} from "../../../shared/contracts";
import {
  isSameTaxpayer,
  knownPartyRefusal,
  partyChanges,
  partyCountry,
  partyData,
  partyFields,
  partyNumber,
  replacedFields,
} from "../../../shared/counterparties";
import { filledText } from "../../../shared/text";
import { findRecord, reading } from "../../storage/draft";
import { appendOperationalAudit } from "../common/audit";
import { primaryCompanyId, selectedByCompany } from "../common/company-scope";
import { changeParty, kindWith, partyId } from "../common/counterparties";

export function listCustomers(data: Snapshot, scope: Scope, { companyId }: CompanySelection): Counterparty[] {
  return selectedByCompany(data, data.customers, scope, companyId);
}

export function createCustomer(
  draft: Snapshot,
  scope: Scope,
  { replaces, ...payload }: EnteredCounterparty,
): Counterparty {
  validateCustomerPayload(payload);
  const companyId = primaryCompanyId(draft, scope, payload.companyId);
  const entered = {
    ...payload,
    partitaIva: partyNumber(payload),
    companyId,
    kind: payload.kind || "cliente",
    paese: partyCountry(payload),
  };
  // Looks only within the same company: two companies can each have their own record of one
  // taxpayer.
  const known = findRecord(draft.customers, (one) => one.companyId === companyId && isSameTaxpayer(one, entered));
  // Two private persons are told apart by whoever has seen the data of the first.
  if (known && (isTaxNumber(entered.partitaIva) || replaces)) {
    return enterAgain(draft, scope, known, entered, replaces);
  }
  const counterparty: Counterparty = { ...entered, id: partyId(companyId, entered) };
  draft.customers.unshift(counterparty);
  return counterparty;
}

/**
 * One that the company knows as a supplier alone becomes its customer, too, and the other way round. What was missing is
 * filled in; what was known gives way only if the user wants it, who has seen it.
 */
function enterAgain(
  draft: Snapshot,
  scope: Scope,
  known: Counterparty,
  entered: Omit<Counterparty, "id">,
  replaces: PartyData | undefined,
): Counterparty {
  const before = reading(known);
  const lost = replacedFields(
    before,
    entered,
    partyFields.filter((field) => replaces?.[field] !== undefined),
  );
  // Agreement counts only for the value the user has seen. If the user agreed to replace A and the
  // record says B by now, the field stays open.
  const isAgreed = (field: keyof PartyData) => replaces?.[field] === before[field];
  const open = lost.filter((field) => !isAgreed(field));
  const kind = entered.kind === "entrambi" ? entered.kind : kindWith(known.kind, entered.kind ?? "cliente");
  const isNewKind = kind !== (known.kind ?? kind);
  // Later parts win: the entry fills gaps, stored values go over it, and the entry's values come
  // back only for agreed fields. With A stored and B entered, A stays unless the user agreed.
  const data = { ...partyData(entered), ...partyData(before), ...partyData(entered, lost.filter(isAgreed)) };
  const changes = partyChanges(before, { ...before, ...data });
  const isNews = isNewKind || changes.length > 0;
  // Refuses an entry that brings nothing new, and one with open differences. The exception is a
  // first request that adds a new kind: it goes through, and the open fields keep their stored
  // values.
  if (!isNews || (open.length > 0 && (replaces || !isNewKind))) {
    throw new Error(knownPartyRefusal(entered, partyChanges(before, entered, open)));
  }
  known.kind = kind;
  // A new kind alone is stored without an audit entry; only changed data goes through changeParty
  // and is recorded.
  if (changes.length > 0) {
    changeParty(draft, known, data);
    const message = `${known.denominazione}: ${changes.join("; ")}.`;
    appendOperationalAudit(draft, scope, "customer.changed", known.companyId, "customer", known.id, message);
  }
  return known;
}

function validateCustomerPayload(payload: EnteredCounterparty): void {
  const { denominazione, partitaIva, codiceFiscale, codiceSdi, pec } = payload;
  const country = partyCountry(payload);
  if (!/^[A-Z]{2}$/.test(country)) throw new Error("Paese non valido: usa il codice di due lettere, per esempio DE.");
  if (!filledText(denominazione)) throw new Error("Denominazione anagrafica obbligatoria.");
  if (!filledText(partitaIva) && !filledText(codiceFiscale)) {
    throw new Error("Partita IVA o codice fiscale obbligatori.");
  }
  if (partitaIva && country === "IT" && !isVatNumber(partitaIva)) {
    throw new Error("Partita IVA formalmente non valida.");
  }
  // Tests the number as partyNumber returns it, because that form is the one stored.
  if (partitaIva && country !== "IT" && !/^[A-Z0-9]{1,28}$/.test(partyNumber(payload))) {
    throw new Error("Numero IVA estero non valido: al massimo 28 lettere e cifre.");
  }
  if (!filledText(codiceSdi) && !filledText(pec)) throw new Error("Serve codice SDI o PEC.");
}
