/*
 * Connects the other party of an imported document with the company's registry. The names and
 * numbers read from the file are brought into the shape of a registry record, and one rule of
 * likeness then decides whether a record is the same party. The import uses it to complete or
 * create a record in the draft, the search for earlier imports to collect the ids of matching
 * records. Both must go on using the same rule, or a party recognised by one would be unknown to
 * the other.
 */
import { companyDefaults, foreignRecipientCode, isTaxNumber, withoutCountry } from "../../../shared/companies";
import type { Counterparty, Snapshot } from "../../../shared/contracts";
import { findRecord } from "../../storage/draft";
import { recordsOfCompany } from "../../storage/remember";
import { changeParty, kindWith, partyId } from "../common/counterparties";
import type { ParsedFatturaPaParty } from "./fatturapa-reader";

// The other party of an imported document.

const readFields = [
  "denominazione",
  "partitaIva",
  "codiceFiscale",
  "indirizzo",
  "comune",
  "provincia",
  "cap",
  "paese",
] as const;

/** Finds the party in the company's registry and fills what is missing there, or enters it. */
export function takeOverCounterparty(
  draft: Snapshot,
  companyId: string,
  party: ParsedFatturaPaParty,
  kind: "cliente" | "fornitore",
): { counterparty: Counterparty; created: boolean } {
  const { address, city, province, postalCode, country } = party.address;
  // These keys are those of the registry record, so the object serves for the comparison, for
  // filling gaps and as the body of a new record.
  const read = { ...namesOf(party), indirizzo: address, comune: city, provincia: province, cap: postalCode };
  const existing = findRecord(draft.customers, (record) => record.companyId === companyId && isSameParty(record, read));
  if (existing) {
    // Just empty fields are filled: what the registry already says wins over the file, even where
    // they differ.
    const missing = readFields.filter((field) => !existing[field] && read[field]);
    if (missing.length > 0) {
      changeParty(draft, existing, Object.fromEntries(missing.map((field) => [field, read[field]])));
    }
    // The kind is combined with the earlier one instead of being overwritten, as a customer may
    // also turn up as a supplier.
    existing.kind = kindWith(existing.kind, kind);
    return { counterparty: existing, created: false };
  }

  // The recipient code is not read from the file: Italian parties get the default one, others the
  // code for foreign recipients.
  const codiceSdi = country.toUpperCase() === "IT" ? companyDefaults.codiceSdi : foreignRecipientCode;
  const counterparty = { id: partyId(companyId, read), companyId, kind, codiceSdi, pec: "", ...read };
  draft.customers.unshift(counterparty);
  return { counterparty, created: true };
}

/** The party's records in the registry of a company. */
export function recordsOfParty(
  { customers }: Snapshot,
  companyId: string,
  party: ParsedFatturaPaParty,
): Counterparty[] {
  const names = namesOf(party);
  return recordsOfCompany(customers, companyId).filter((record) => isSameParty(record, names));
}

type PartyNames = Pick<Counterparty, "denominazione" | "partitaIva" | "codiceFiscale" | "paese">;

function namesOf({ name, vat, fiscalCode = "", address }: ParsedFatturaPaParty): Required<PartyNames> {
  return { denominazione: name, partitaIva: vat, codiceFiscale: fiscalCode, paese: address.country };
}

/** Homonyms with VAT numbers of their own are two parties. */
function isSameParty(record: PartyNames, party: PartyNames): boolean {
  // After the filter the length tells how many of the two sides have a usable VAT number.
  const vatNumbers = [record, party]
    .map(({ partitaIva, paese }) => withoutCountry(partitaIva ?? "", paese))
    .filter(isTaxNumber);
  if (vatNumbers.length === 2 && vatNumbers[0] === vatNumbers[1]) return true;
  // An equal fiscal code decides even where both VAT numbers are there and differ.
  if (isTaxNumber(party.codiceFiscale) && record.codiceFiscale === party.codiceFiscale) return true;
  // The name counts just while one side lacks a VAT number: " Alfa Srl" without a number matches
  // "alfa srl" with one, but not if both have numbers that differ.
  return vatNumbers.length < 2 && nameKey(record) === nameKey(party);
}

function nameKey({ denominazione }: PartyNames): string {
  return (denominazione ?? "").trim().toLowerCase();
}
