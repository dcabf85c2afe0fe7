import { lacks, seat } from "../../../shared/company-rules";
import type { Company } from "../../../shared/contracts";

/** Whether nobody can tell how the company is taxed. */
export function lacksFiscalData(company: Company | undefined): boolean {
  return !company || lacks(company, ["vatNumber", "taxRegime", "accountingRegime"]);
}

/** What invoices and automatic postings need of a company. */
export function missingProfileData(company: Company, channelName: string): string[] {
  return namesOfMissing({
    "ragione sociale reale": lacks(company, ["realName"]),
    "partita IVA reale": lacks(company, ["realVatNumber"]),
    ATECO: lacks(company, ["ateco"]),
    "sede completa": lacks(company, seat),
    recapito: lacks(company, ["contact"]),
    IBAN: lacks(company, ["iban"]),
    "conto IVA": lacks(company, ["vatAccount"]),
    "conto clienti": lacks(company, ["customerAccount"]),
    "conto fornitori": lacks(company, ["supplierAccount"]),
    [channelName]: lacks(company, ["channel"]),
  });
}

/** The names of what is missing. */
export function namesOfMissing(data: Record<string, boolean>): string[] {
  return Object.keys(data).filter((name) => data[name]);
}
