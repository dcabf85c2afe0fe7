import { companyDefaults, startingCompany } from "../../shared/companies";
import * as rules from "../../shared/company-rules";
import type { Company, LedgerAccount } from "../../shared/contracts";
import { remembered } from "../../shared/remember";
import { appState } from "../records/state";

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

const accountCodes = remembered((accounts: LedgerAccount[]) => new Set(accounts.map(({ code }) => code)));

/** Who may not see the chart of accounts names accounts that only the service can check. */
function isKnownAccount(code: string): boolean {
  return code !== "" && (appState.accounts.length === 0 || accountCodes(appState.accounts).has(code));
}

/** What is wrong with a company's fields, in the order of the form. */
export function companyFieldIssues(company: rules.CompanyTexts) {
  return rules.companyFieldIssues(company, isKnownAccount);
}

/** Why a company can't issue invoices yet; nothing when it can. */
export function companyDataRefusal(company: Company): string | undefined {
  return rules.companyDataRefusal(company, isKnownAccount);
}
