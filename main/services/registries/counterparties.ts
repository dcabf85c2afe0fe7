import { companyDefaults, isTaxNumber, isVatNumber, withoutCountry } from "../../../shared/companies";
import type { Commands, CompanySelection, Counterparty, Scope, Snapshot } from "../../../shared/contracts";
import { filledText } from "../../../shared/text";
import { findRecord } from "../../storage/draft";
import { primaryCompanyId, selectedByCompany } from "../common/company-scope";
import { kindWith, partyId } from "../common/counterparties";

type NewCounterparty = Commands["customer.create"]["payload"];

export function listCustomers(data: Snapshot, scope: Scope, { companyId }: CompanySelection): Counterparty[] {
  return selectedByCompany(data, data.customers, scope, companyId);
}

/**
 * Enters a party. One that the company knows as a supplier alone becomes its customer, too, and the other way round; of
 * the rest only what was missing is filled in.
 */
export function createCustomer(draft: Snapshot, scope: Scope, payload: NewCounterparty): Counterparty {
  validateCustomerPayload(payload);
  const companyId = primaryCompanyId(draft, scope, payload.companyId);
  const paese = countryOf(payload);
  const partitaIva = paese === "IT" ? payload.partitaIva : withoutCountry(payload.partitaIva ?? "", paese);
  const isKnown = (other: Counterparty) =>
    other.companyId === companyId && other.partitaIva === partitaIva && countryOf(other) === paese;
  const kind = payload.kind || "cliente";
  const known = isTaxNumber(partitaIva) ? findRecord(draft.customers, isKnown) : undefined;
  if (known) {
    const joined = kind === "entrambi" ? kind : kindWith(known.kind, kind);
    if (joined === (known.kind ?? kind)) throw new Error("Esiste gia un'anagrafica con questa partita IVA.");
    return Object.assign(known, filledFields(payload), filledFields(known), { kind: joined });
  }

  const counterparty: Counterparty = {
    ...payload,
    partitaIva,
    id: partyId(companyId, { partitaIva, paese }),
    companyId,
    kind,
    paese,
  };
  draft.customers.unshift(counterparty);
  return counterparty;
}

/** The code of those who receive by certified mail says nothing without an address: the form sends it of everybody. */
function filledFields(party: Partial<Counterparty>): Partial<Counterparty> {
  const saysNothing = party.codiceSdi === companyDefaults.codiceSdi && !party.pec;
  const fields = Object.entries(party).filter(([field, text]) => text && !(field === "codiceSdi" && saysNothing));
  return Object.fromEntries(fields);
}

function countryOf({ paese }: Pick<Counterparty, "paese">): string {
  return filledText(paese)?.toUpperCase() ?? "IT";
}

function validateCustomerPayload(payload: NewCounterparty): void {
  const { denominazione, partitaIva, codiceFiscale, codiceSdi, pec } = payload;
  const country = countryOf(payload);
  if (!/^[A-Z]{2}$/.test(country)) throw new Error("Paese non valido: usa il codice di due lettere, per esempio DE.");
  if (!filledText(denominazione)) throw new Error("Denominazione anagrafica obbligatoria.");
  if (!filledText(partitaIva) && !filledText(codiceFiscale)) {
    throw new Error("Partita IVA o codice fiscale obbligatori.");
  }
  if (partitaIva && country === "IT" && !isVatNumber(partitaIva)) {
    throw new Error("Partita IVA formalmente non valida.");
  }
  if (partitaIva && country !== "IT" && !/^[A-Z0-9]{1,28}$/.test(withoutCountry(partitaIva, country))) {
    throw new Error("Numero IVA estero non valido: al massimo 28 lettere e cifre.");
  }
  if (!filledText(codiceSdi) && !filledText(pec)) throw new Error("Serve codice SDI o PEC.");
}
