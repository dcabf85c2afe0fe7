import { startingCompany } from "../../../shared/companies";
import type { Company } from "../../../shared/contracts";

const example = startingCompany();

/** Whether the company still bears the name that a new installation starts with. */
export function lacksName({ ragioneSociale }: Company): boolean {
  return !ragioneSociale || ragioneSociale === example.ragioneSociale;
}

/** Whether it has no VAT number, or only that of a new installation. */
export function lacksVatNumber({ partitaIva }: Company): boolean {
  return !partitaIva || partitaIva === example.partitaIva;
}

export function lacksSeat({ indirizzo, cap, comune, provincia }: Company): boolean {
  return !(indirizzo && cap && comune && provincia);
}

/** Whether nobody can tell how the company is taxed. */
export function lacksFiscalData(company: Company | undefined): boolean {
  return !(company?.partitaIva && company.regimeFiscale && company.accountingRegime);
}

/** Without either, no electronic invoice finds the company. */
export function lacksChannel({ codiceSdi, pec }: Company): boolean {
  return !codiceSdi && !pec;
}

/** What invoices and automatic postings need of a company. */
export function missingProfileData(company: Company, channelName: string): string[] {
  return namesOfMissing({
    "ragione sociale reale": lacksName(company),
    "partita IVA reale": lacksVatNumber(company),
    ATECO: !company.ateco,
    "sede completa": lacksSeat(company),
    recapito: !company.email && !company.telefono,
    IBAN: !company.iban,
    "conto IVA": !company.defaultVatAccount,
    "conto clienti": !company.defaultCustomerAccount,
    "conto fornitori": !company.defaultSupplierAccount,
    [channelName]: lacksChannel(company),
  });
}

/** The names of what is missing. */
export function namesOfMissing(data: Record<string, boolean>): string[] {
  return Object.keys(data).filter((name) => data[name]);
}
