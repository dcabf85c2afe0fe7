import { companyDefaults, isVatNumber, startingCompany } from "../../shared/companies";
import type { Company, LedgerAccount } from "../../shared/contracts";
import { remembered } from "../../shared/remember";
import { filledText } from "../../shared/text";
import { appState } from "../records/state";

// What a company's data must hold before its users can work.

/** The fields of a company that are texts or choices. */
type TextField = {
  [Field in keyof Company]-?: Company[Field] extends string | undefined ? Field : never;
}[keyof Company];

/** Missing fields count as empty. */
export type CompanyTexts = Partial<Pick<Company, TextField>>;

const example = startingCompany();

/** The texts that the company form asks for, each in a field of the same name. */
export const textFields = [
  "ragioneSociale",
  "partitaIva",
  "codiceFiscale",
  "regimeFiscale",
  "ateco",
  "rea",
  "indirizzo",
  "cap",
  "comune",
  "provincia",
  "email",
  "telefono",
  "chartOfAccountsTemplate",
  "defaultVatAccount",
  "defaultCustomerAccount",
  "defaultSupplierAccount",
  "pec",
  "codiceSdi",
  "sdiProvider",
  "iban",
  "bankName",
  "accountantName",
  "accountantEmail",
  "accountantPhone",
  "accountantFiscalCode",
] as const;

/**
 * The company as its user knows it. What a new installation has invented is still to be filled in: on an invoice it
 * would pass for his own.
 */
export function withoutInventions(company: Company): Company {
  if (company.partitaIva !== example.partitaIva) return company;
  const invented = textFields.filter((name) => company[name] === example[name] && !(name in companyDefaults));
  return {
    ...company,
    ...Object.fromEntries(invented.map((name) => [name, ""])),
    capitaleSociale: 0,
    legalForm: undefined,
    withholdingAgent: undefined,
    hasEmployees: undefined,
    inpsManagement: undefined,
    irapSubject: undefined,
  };
}

interface Rule {
  fields: TextField[];
  broken: (company: CompanyTexts) => boolean;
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

const accountCodes = remembered((accounts: LedgerAccount[]) => new Set(accounts.map(({ code }) => code)));

/** Who may not see the chart of accounts names accounts that only the service can check. */
function isKnownAccount(code: string | undefined): boolean {
  const text = filledText(code);
  return text !== undefined && (appState.accounts.length === 0 || accountCodes(appState.accounts).has(text));
}

function account(field: TextField, message: string): Rule {
  return { fields: [field], broken: (company) => !isKnownAccount(company[field]), message };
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

/** What is wrong with a company's fields, in the order of the form. */
export function companyFieldIssues(company: CompanyTexts): { name: TextField; message: string }[] {
  const broken = rules.filter((rule) => rule.broken(company));
  return broken.flatMap(({ fields, message }) => fields.map((name) => ({ name, message })));
}
