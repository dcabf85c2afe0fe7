import { companyDefaults, isVatNumber, startingCompany, withCompanyDefaults } from "./companies";
import type { Company } from "./contracts";
import { filledText } from "./text";

// What a company's data must hold before its users can work, and before an invoice bears its name.

/** The fields of a company that are texts or choices. */
type TextField = {
  [Field in keyof Company]-?: Company[Field] extends string | undefined ? Field : never;
}[keyof Company];

/** Missing fields count as empty. */
export type CompanyTexts = Partial<Pick<Company, TextField>>;

const example = startingCompany();

interface Rule {
  fields: TextField[];
  broken: (company: CompanyTexts, isAccount: (code: string) => boolean) => boolean;
  message: string;
}

/** Empty, or still what a new installation starts with. */
function isMissing(value: string | undefined, placeholder?: string): boolean {
  const text = filledText(value);
  return !text || text === placeholder;
}

function filled(field: TextField, message: string, placeholder?: string): Rule {
  return { fields: [field], broken: (company) => isMissing(company[field], placeholder), message };
}

function account(field: TextField, message: string): Rule {
  return { fields: [field], broken: (company, isAccount) => !isAccount(filledText(company[field]) ?? ""), message };
}

const rules: Rule[] = [
  filled("ragioneSociale", "Inserisci la ragione sociale reale dell'azienda.", example.ragioneSociale),
  {
    fields: ["partitaIva"],
    broken: ({ partitaIva = "" }) => !isVatNumber(partitaIva) || partitaIva === example.partitaIva,
    message: "La partita IVA deve avere 11 cifre reali.",
  },
  filled("codiceFiscale", "Inserisci il codice fiscale aziendale reale.", example.codiceFiscale),
  filled("regimeFiscale", "Indica il regime fiscale, per esempio RF01."),
  filled("ateco", "Inserisci il codice ATECO dell'attivita."),
  filled("indirizzo", "Inserisci l'indirizzo della sede."),
  filled("cap", "Inserisci il CAP."),
  filled("comune", "Inserisci il comune."),
  filled("provincia", "Inserisci la provincia."),
  {
    fields: ["email", "telefono"],
    broken: ({ email, telefono }) => isMissing(email) && isMissing(telefono),
    message: "Serve almeno un recapito: email o telefono.",
  },
  {
    fields: ["pec", "codiceSdi"],
    broken: ({ pec, codiceSdi }) => isMissing(pec) && isMissing(codiceSdi, companyDefaults.codiceSdi),
    message: "Serve una PEC o un codice SDI valido.",
  },
  filled("ivaPeriodicity", "Seleziona la periodicita IVA."),
  filled("accountingRegime", "Seleziona il regime contabile."),
  account("defaultVatAccount", "Il conto IVA deve esistere nel piano dei conti."),
  account("defaultCustomerAccount", "Il conto clienti deve esistere nel piano dei conti."),
  account("defaultSupplierAccount", "Il conto fornitori deve esistere nel piano dei conti."),
  filled("iban", "Inserisci l'IBAN aziendale."),
];

/** What is wrong with a company's fields, in the order of the form. `isAccount` knows the codes of the chart of accounts. */
export function companyFieldIssues(
  company: CompanyTexts,
  isAccount: (code: string) => boolean,
): { name: TextField; message: string }[] {
  const broken = rules.filter((rule) => rule.broken(company, isAccount));
  return broken.flatMap(({ fields, message }) => fields.map((name) => ({ name, message })));
}

/** Why a company can't issue invoices yet; nothing when it can. */
export function companyDataRefusal(company: Company, isAccount: (code: string) => boolean): string | undefined {
  if (company.demoEnvironment && company.setupCompleted) return undefined;
  const [first] = companyFieldIssues(withCompanyDefaults(company), isAccount);
  return first && `Dati azienda da completare prima di emettere. ${first.message}`;
}
