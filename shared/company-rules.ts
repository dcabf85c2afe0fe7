import { companyDefaults, isVatNumber, noVatNumber, startingCompany, withCompanyDefaults } from "./companies";
import type { Company } from "./contracts";
import { filledText } from "./text";

// What a company's data must hold before its users can work, and before an invoice bears its name.

/** The fields of a company that are texts or choices. */
type TextField = {
  [Field in keyof Company]-?: Company[Field] extends string | undefined ? Field : never;
}[keyof Company];

/** Missing fields count as empty. */
export type CompanyTexts = Partial<Pick<Company, TextField>>;

type KnowsAccount = (code: string) => boolean;

const example = startingCompany();

/** Empty, or one of the texts that stand for nothing. */
function isEmpty(value: string | undefined, ...placeholders: string[]): boolean {
  const text = filledText(value);
  return !text || placeholders.includes(text);
}

function isUnknown(code: string | undefined, isAccount: KnowsAccount): boolean {
  return !isAccount(filledText(code) ?? "");
}

/**
 * When a datum counts as missing, for all that ask for it. The real ones are the company's own, and not what a new
 * installation has invented.
 */
const missing = {
  realName: ({ ragioneSociale }) => isEmpty(ragioneSociale, example.ragioneSociale),
  vatNumber: ({ partitaIva }) => isEmpty(partitaIva, noVatNumber),
  realVatNumber: ({ partitaIva }) => isEmpty(partitaIva, noVatNumber, example.partitaIva),
  validVatNumber: ({ partitaIva = "" }) => !isVatNumber(partitaIva) || partitaIva === noVatNumber,
  taxCode: ({ codiceFiscale }) => isEmpty(codiceFiscale),
  realTaxCode: ({ codiceFiscale }) => isEmpty(codiceFiscale, example.codiceFiscale),
  taxRegime: ({ regimeFiscale }) => isEmpty(regimeFiscale),
  ateco: ({ ateco }) => isEmpty(ateco),
  address: ({ indirizzo }) => isEmpty(indirizzo),
  postalCode: ({ cap }) => isEmpty(cap),
  city: ({ comune }) => isEmpty(comune),
  province: ({ provincia }) => isEmpty(provincia),
  contact: ({ email, telefono }) => isEmpty(email) && isEmpty(telefono),
  // Without either, no electronic invoice finds the company.
  channel: ({ pec, codiceSdi }) => isEmpty(pec) && isEmpty(codiceSdi, companyDefaults.codiceSdi),
  vatRhythm: ({ ivaPeriodicity }) => isEmpty(ivaPeriodicity),
  accountingRegime: ({ accountingRegime }) => isEmpty(accountingRegime),
  vatAccount: ({ defaultVatAccount }) => isEmpty(defaultVatAccount),
  customerAccount: ({ defaultCustomerAccount }) => isEmpty(defaultCustomerAccount),
  supplierAccount: ({ defaultSupplierAccount }) => isEmpty(defaultSupplierAccount),
  knownVatAccount: ({ defaultVatAccount }, isAccount) => isUnknown(defaultVatAccount, isAccount),
  knownCustomerAccount: ({ defaultCustomerAccount }, isAccount) => isUnknown(defaultCustomerAccount, isAccount),
  knownSupplierAccount: ({ defaultSupplierAccount }, isAccount) => isUnknown(defaultSupplierAccount, isAccount),
  iban: ({ iban }) => isEmpty(iban),
} satisfies Record<string, (company: CompanyTexts, isAccount: KnowsAccount) => boolean>;

type CompanyDatum = keyof typeof missing;

/** The data that make up the seat of a company. */
export const seat = ["address", "postalCode", "city", "province"] as const;

/** Whether a company lacks any of some data. `isAccount` knows the codes of the chart of accounts. */
export function lacks(
  company: CompanyTexts,
  data: readonly CompanyDatum[],
  isAccount: KnowsAccount = () => true,
): boolean {
  return data.some((datum) => missing[datum](company, isAccount));
}

interface Rule {
  fields: TextField[];
  data: CompanyDatum[];
  message: string;
}

const rules: Rule[] = [
  { fields: ["ragioneSociale"], data: ["realName"], message: "Inserisci la ragione sociale reale dell'azienda." },
  {
    fields: ["partitaIva"],
    data: ["realVatNumber", "validVatNumber"],
    message: "La partita IVA deve avere 11 cifre reali.",
  },
  { fields: ["codiceFiscale"], data: ["realTaxCode"], message: "Inserisci il codice fiscale aziendale reale." },
  { fields: ["regimeFiscale"], data: ["taxRegime"], message: "Indica il regime fiscale, per esempio RF01." },
  { fields: ["ateco"], data: ["ateco"], message: "Inserisci il codice ATECO dell'attivita." },
  { fields: ["indirizzo"], data: ["address"], message: "Inserisci l'indirizzo della sede." },
  { fields: ["cap"], data: ["postalCode"], message: "Inserisci il CAP." },
  { fields: ["comune"], data: ["city"], message: "Inserisci il comune." },
  { fields: ["provincia"], data: ["province"], message: "Inserisci la provincia." },
  { fields: ["email", "telefono"], data: ["contact"], message: "Serve almeno un recapito: email o telefono." },
  { fields: ["pec", "codiceSdi"], data: ["channel"], message: "Serve una PEC o un codice SDI valido." },
  { fields: ["ivaPeriodicity"], data: ["vatRhythm"], message: "Seleziona la periodicita IVA." },
  { fields: ["accountingRegime"], data: ["accountingRegime"], message: "Seleziona il regime contabile." },
  {
    fields: ["defaultVatAccount"],
    data: ["knownVatAccount"],
    message: "Il conto IVA deve esistere nel piano dei conti.",
  },
  {
    fields: ["defaultCustomerAccount"],
    data: ["knownCustomerAccount"],
    message: "Il conto clienti deve esistere nel piano dei conti.",
  },
  {
    fields: ["defaultSupplierAccount"],
    data: ["knownSupplierAccount"],
    message: "Il conto fornitori deve esistere nel piano dei conti.",
  },
  { fields: ["iban"], data: ["iban"], message: "Inserisci l'IBAN aziendale." },
];

/** What is wrong with a company's fields, in the order of the form. */
export function companyFieldIssues(
  company: CompanyTexts,
  isAccount: KnowsAccount,
): { name: TextField; message: string }[] {
  const broken = rules.filter(({ data }) => lacks(company, data, isAccount));
  return broken.flatMap(({ fields, message }) => fields.map((name) => ({ name, message })));
}

/** Why a company can't issue invoices yet; nothing when it can. */
export function companyDataRefusal(company: Company, isAccount: KnowsAccount): string | undefined {
  if (company.demoEnvironment && company.setupCompleted) return undefined;
  const [first] = companyFieldIssues(withCompanyDefaults(company), isAccount);
  return first && `Dati azienda da completare prima di emettere. ${first.message}`;
}
