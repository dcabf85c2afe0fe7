// What both processes know about companies and those they deal with.

import { accounts } from "./accounts";
import type { Company } from "./contracts";
import { monthsOfQuarter } from "./dates";
import { filledText } from "./text";

export function isVatNumber(text: string): boolean {
  return /^\d{11}$/.test(text);
}

/** Whether the last digit of a VAT number follows from the others: a slip of the keys hardly ever keeps to that. */
export function hasCheckDigit(vatNumber: string): boolean {
  const digits = [...vatNumber].map((digit, place) => {
    const value = Number(digit) * (1 + (place % 2));
    return value > 9 ? value - 9 : value;
  });
  return digits.reduce((sum, digit) => sum + digit, 0) % 10 === 0;
}

/** What the odd places of a personal tax code count, from 0 to 9 and from A to Z. */
const oddPlaces = [
  1, 0, 5, 7, 9, 13, 15, 17, 19, 21, 1, 0, 5, 7, 9, 13, 15, 17, 19, 21, 2, 4, 18, 20, 11, 3, 6, 8, 12, 14, 16, 10, 22,
  25, 24, 23,
];

/** Whether the last sign of a tax code follows from the others: that of a company is a VAT number. */
export function hasCheckSign(taxCode: string): boolean {
  const code = taxCode.toUpperCase();
  if (!/^[A-Z0-9]{15}[A-Z]$/.test(code)) return isVatNumber(code) && hasCheckDigit(code);
  const values = [...code.slice(0, -1)].map((sign, place) => {
    const value = parseInt(sign, 36);
    if (place % 2 === 0) return oddPlaces[value]!;
    return value > 9 ? value - 10 : value;
  });
  return values.reduce((sum, value) => sum + value, 0) % 26 === parseInt(code.at(-1)!, 36) - 10;
}

/** Whether an IBAN, with or without its blanks, has the length and the check digits that it must have. */
export function isIban(text: string): boolean {
  const iban = text.replaceAll(" ", "").toUpperCase();
  if (!/^(?:IT\d\d[A-Z]\d{10}[A-Z\d]{12}|(?!IT)[A-Z]{2}\d\d[A-Z\d]{11,30})$/.test(iban)) return false;
  const digits = [...iban.slice(4), ...iban.slice(0, 4)].map((sign) => parseInt(sign, 36)).join("");
  return BigInt(digits) % 97n === 1n;
}

/** What stands in a registry for "no VAT number". */
export const noVatNumber = "00000000000";

/** Whether a number tells parties apart. Those without one, private or foreign, stand under zeros or nines. */
export function isTaxNumber(number: string | undefined): boolean {
  return Boolean(number) && !/^(?:OO)?(?:0+|9+)$/.test(number ?? "");
}

/** Documents and people name foreign VAT numbers with or without their country: "DE 123456789" is "123456789". */
export function withoutCountry(vatNumber: string, country: string | undefined): string {
  const number = vatNumber.replace(/[\s.-]/g, "").toUpperCase();
  const code = country?.toUpperCase() ?? "";
  const prefix = code === "GR" && number.startsWith("EL") ? "EL" : code;
  return number.startsWith(prefix) ? number.slice(prefix.length) : number;
}

/** What the exchange system knows a foreign customer by, who receives nothing through it. */
export const foreignRecipientCode = "XXXXXXX";

type Defaults = Pick<
  Company,
  | "regimeFiscale"
  | "codiceSdi"
  | "paese"
  | "fiscalYearStart"
  | "fiscalYearEnd"
  | "ivaPeriodicity"
  | "accountingRegime"
  | "chartOfAccountsTemplate"
  | "defaultVatAccount"
  | "defaultCustomerAccount"
  | "defaultSupplierAccount"
  | "sdiChannel"
>;

/** What a company has until its user says otherwise. */
export const companyDefaults: Defaults = {
  regimeFiscale: "RF01",
  codiceSdi: "0000000",
  paese: "IT",
  fiscalYearStart: "01-01",
  fiscalYearEnd: "12-31",
  ivaPeriodicity: "mensile",
  accountingRegime: "ordinaria",
  chartOfAccountsTemplate: "PMI servizi Italia",
  defaultVatAccount: accounts.outputVat,
  defaultCustomerAccount: accounts.customers,
  defaultSupplierAccount: accounts.suppliers,
  sdiChannel: "manuale",
};

/** The regimes of the smallest taxpayers, whose invoices bear no VAT. */
export function chargesNoVat(taxRegime: string): boolean {
  return taxRegime === "RF02" || taxRegime === "RF19";
}

/** Why two answers of a company can't both be right; nothing while one is missing. */
export function regimeContradiction({
  regimeFiscale,
  accountingRegime,
}: Partial<Pick<Company, "regimeFiscale" | "accountingRegime">>): string | undefined {
  if (!regimeFiscale || !accountingRegime) return undefined;
  if (chargesNoVat(regimeFiscale) === (accountingRegime === "forfettario")) return undefined;
  return accountingRegime === "forfettario"
    ? `Il regime contabile forfettario va con il regime fiscale RF19, non con ${regimeFiscale}: correggi uno dei due.`
    : `Il regime fiscale ${regimeFiscale} va solo con il regime contabile forfettario: correggi uno dei due.`;
}

/** What a company has told of its regimes over time. */
export type RegimeHistory = Pick<Company, "accountingRegime" | "regimeFiscale" | "ivaPeriodicity" | "earlierRegimes">;

/** The regime of a day: the time before a change stays as it was. */
export function accountingRegimeOn(
  { accountingRegime, earlierRegimes = [] }: Partial<RegimeHistory> = {},
  date: string,
): Company["accountingRegime"] | undefined {
  const earlier = earlierRegimes.find(({ until }) => date < until);
  return earlier ? earlier.accountingRegime : accountingRegime;
}

/**
 * From when on a regime holds that is entered today: what is changed in December is meant for the new year, but what is
 * said of a company without documents is how it is.
 */
export function usualRegimeStart(today: string, hasDocuments: boolean): string {
  const year = Number(today.slice(0, 4)) + (hasDocuments && today.slice(5, 7) === "12" ? 1 : 0);
  return `${year}-01-01`;
}

/** What may be collected in a year under the flat rate, in euro. */
export const flatRateLimit = 85_000;

/** Whether the documents of a day are under the flat rate, which neither charges VAT nor recovers it. */
export function isFlatRate(company: Partial<RegimeHistory> | undefined, date: string): boolean {
  return accountingRegimeOn(company, date) === "forfettario";
}

/** From this day new texts hold the tax laws, with other articles; the rules stay. */
export const newTaxTexts = "2027-01-01";

/** Why what is sold under the flat rate bears no VAT. */
export function flatRateReason(date: string): string {
  return `regime forfettario, ${date < newTaxTexts ? "art. 1 commi 54-89 L. 190/2014" : "D.Lgs. 117/2026 Capo XXI"}`;
}

/**
 * The regime under which some months, given in their order, are liquidated at once: who begins or leaves the flat rate among
 * them has VAT to pay.
 */
export function accountingRegimeWithin(
  company: Partial<RegimeHistory> | undefined,
  months: string[],
): Company["accountingRegime"] | undefined {
  const firstDay = `${months[0]}-01`;
  return accountingRegimeOn(company, isFlatRate(company, firstDay) ? `${months.at(-1)}-31` : firstDay);
}

/** The tax regime that the invoices of a day name, for example "RF01". */
export function taxRegimeOn(company: RegimeHistory, date: string): string {
  const earlier = company.earlierRegimes?.find(({ until }) => date < until);
  if (!earlier) return company.regimeFiscale;
  if (earlier.regimeFiscale) return earlier.regimeFiscale;
  if (earlier.accountingRegime === "forfettario") return "RF19";
  return chargesNoVat(company.regimeFiscale) ? companyDefaults.regimeFiscale : company.regimeFiscale;
}

/** What tells in which rhythm a company paid, pays or will pay its VAT. */
export type VatRhythm = Pick<Company, "ivaPeriodicity" | "earlierRegimes"> & Partial<Pick<Company, "accountingRegime">>;

/** How VAT is paid in the year of a day or period: one rhythm for the whole year, the one that holds at its end. */
export function vatPeriodicityOf({ ivaPeriodicity, earlierRegimes = [] }: VatRhythm, time: string) {
  const lastDay = `${time.slice(0, 4)}-12-31`;
  const earlier = earlierRegimes.find((one) => lastDay < one.until && one.ivaPeriodicity);
  return earlier?.ivaPeriodicity ?? ivaPeriodicity;
}

/** Whether the VAT of a day or month is paid by quarter: by choice, and always what is owed under the flat rate. */
export function isVatQuarterly(company: VatRhythm, time: string): boolean {
  const isQuarterly = vatPeriodicityOf(company, time) === "trimestrale";
  return isQuarterly || accountingRegimeWithin(company, monthsOfQuarter(time)) === "forfettario";
}

/** Whether a company pays IRES; all others pay IRPEF. */
export function paysCorporateTax(company: Partial<Pick<Company, "legalForm">> | undefined): boolean {
  return company?.legalForm === "societa_capitali" || company?.legalForm === "ente";
}

/** The defaults in place of what is missing or blank. */
export function withCompanyDefaults<Given extends Partial<Company>>(company: Given): Given & Defaults {
  const fields = Object.entries(companyDefaults) as [keyof Defaults, string][];
  const completed = fields.map(([field, standard]) => [field, filledText(company[field]) ?? standard]);
  return { ...company, ...Object.fromEntries(completed) };
}

/** The company of a new installation: an invented one, which the set-up asks to replace. */
export function startingCompany(): Company {
  return {
    ...companyDefaults,
    id: "company-initial",
    ragioneSociale: "Azienda iniziale S.r.l.",
    partitaIva: "12345678901",
    codiceFiscale: "12345678901",
    pec: "azienda-iniziale@pec.example",
    email: "info@azienda-iniziale.example",
    telefono: "+39 02 000000",
    indirizzo: "Via Innovazione 10",
    comune: "Milano",
    provincia: "MI",
    cap: "20121",
    ateco: "62.01.00",
    rea: "MI-1234567",
    capitaleSociale: 10000,
    iscrizioneRegistroImprese: "MI-1234567",
    legalForm: "societa_capitali",
    withholdingAgent: false,
    hasEmployees: false,
    inpsManagement: "nessuna",
    irapSubject: true,
    iban: "IT60X0542811101000000123456",
    bankName: "Banca aziendale",
    accountantName: "",
    accountantEmail: "",
    accountantPhone: "",
    accountantFiscalCode: "",
    sdiProvider: "",
  };
}
