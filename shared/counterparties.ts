// How a company knows its customers and suppliers again, and what changes when one of them is entered once more.

import { companyDefaults, foreignRecipientCode, isTaxNumber, withoutCountry } from "./companies";
import type { Counterparty, PartyData } from "./contracts";
import { filledText } from "./text";

const names: Record<keyof PartyData, string> = {
  denominazione: "Denominazione",
  codiceFiscale: "Codice fiscale",
  codiceSdi: "Codice SDI",
  pec: "PEC",
  email: "Email",
  indirizzo: "Indirizzo",
  comune: "Comune",
  provincia: "Provincia",
  cap: "CAP",
};

export const partyFields = Object.keys(names) as (keyof PartyData)[];

export function partyCountry({ paese }: Pick<Counterparty, "paese">): string {
  return filledText(paese)?.toUpperCase() ?? companyDefaults.paese;
}

/** The number that a party's own country knows it by. */
export function partyNumber(party: Pick<Counterparty, "partitaIva" | "paese">): string {
  const country = partyCountry(party);
  return country === companyDefaults.paese ? party.partitaIva : withoutCountry(party.partitaIva ?? "", country);
}

type Taxpayer = Pick<Counterparty, "partitaIva" | "codiceFiscale" | "paese">;

/** A business is known by its VAT number, a private person by his tax code. */
export function isSameTaxpayer(known: Taxpayer, entered: Taxpayer): boolean {
  const [number, other] = [partyNumber(known), partyNumber(entered)];
  if (partyCountry(known) !== partyCountry(entered)) return false;
  if (isTaxNumber(number) || isTaxNumber(other)) return number === other;
  return isTaxNumber(entered.codiceFiscale) && known.codiceFiscale === entered.codiceFiscale;
}

/** The fields of a party that hold something. Seven zeros without an address are no way to reach anybody. */
function filledFields(party: PartyData): (keyof PartyData)[] {
  const hasNoChannel = party.codiceSdi === companyDefaults.codiceSdi && !party.pec;
  return partyFields.filter((field) => party[field] && !(field === "codiceSdi" && hasNoChannel));
}

export function partyData(party: PartyData, fields = filledFields(party)): PartyData {
  return Object.fromEntries(fields.map((field) => [field, party[field]]));
}

/** Invoices name this one for every place abroad. */
export const foreignPostalCode = "00000";

/** What the form of a party writes by itself. */
function isProposed(field: keyof PartyData, entered: PartyData & Taxpayer): boolean {
  const proposed: PartyData = {
    codiceFiscale: entered.partitaIva,
    codiceSdi: foreignRecipientCode,
    cap: foreignPostalCode,
  };
  return entered[field] === proposed[field];
}

/**
 * The data that a known party would lose to those that are entered. What the form has proposed replaces nothing, unless
 * its user has `touched` it. So does a field that he has emptied.
 */
export function replacedFields(
  known: PartyData,
  entered: PartyData & Taxpayer,
  touched: (keyof PartyData)[],
): (keyof PartyData)[] {
  const meant = [...filledFields(entered).filter((field) => !isProposed(field, entered)), ...touched];
  return filledFields(known).filter((field) => meant.includes(field) && !isSame(known, entered, field));
}

function isSame(before: PartyData, after: PartyData, field: keyof PartyData): boolean {
  return (filledText(before[field]) ?? "") === (filledText(after[field]) ?? "");
}

/** "Codice SDI: XYZ9876 al posto di ABC1234", for each of some fields in which two versions of a party differ. */
export function partyChanges(before: PartyData, after: PartyData, fields = partyFields): string[] {
  return fields
    .filter((field) => !isSame(before, after, field))
    .map(
      (field) => `${names[field]}: ${after[field] || "vuoto"}${before[field] ? ` al posto di ${before[field]}` : ""}`,
    );
}

/** Why a party isn't entered a second time, and what would become of its data. */
export function knownPartyRefusal({ partitaIva }: Pick<Counterparty, "partitaIva">, changes: string[] = []): string {
  const known = isTaxNumber(partitaIva)
    ? "Esiste gia un'anagrafica con questa partita IVA."
    : "Esiste gia un'anagrafica con questo codice fiscale.";
  return changes.length > 0 ? `${known} ${changes.join("; ")}. Vuoi sostituire i dati vecchi con i nuovi?` : known;
}
