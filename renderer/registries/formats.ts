/*
 * Holds two kinds of checks for the data of companies and counterparties. The formats are
 * attributes for inputs, enforced by the browser, which then refuses to submit the form. The slips
 * look at codes that have the right shape but fail a check, or that contradict each other; slipsIn
 * only reports them, and leaves it to the caller what to do.
 */
import { hasCheckDigit, hasCheckSign, isIban, isVatNumber, regimeContradiction } from "../../shared/companies";
import type { Company } from "../../shared/contracts";
import { html, type Markup } from "../ui/html";

// How the exchange system writes the data of companies and customers: it refuses invoices that bear others.

function format(pattern: string, description: string): Markup {
  // Browsers match a pattern against the whole value. The group keeps the alternatives together,
  // so blanks are allowed around each of them, not just before the first and after the last.
  return html`pattern=" *(?:${pattern}) *" title="${description}"`;
}

export const formats = {
  taxCode: format("[0-9]{11}|[A-Za-z0-9]{16}", "11 cifre, o 16 lettere e cifre"),
  taxRegime: format("[Rr][Ff][0-9]{2}", "RF e due cifre, per esempio RF01"),
  recipientCode: format("[A-Za-z0-9]{6,7}", "7 caratteri, 6 per gli enti pubblici"),
  province: format("[A-Za-z]{2}", "2 lettere"),
  postalCode: format("[0-9]{5}", "5 cifre"),
};

type Typed = Partial<Pick<Company, "partitaIva" | "codiceFiscale" | "iban" | "regimeFiscale" | "accountingRegime">>;

const slips: { name: keyof Typed; isFound: (typed: Typed) => boolean; message: string }[] = [
  {
    name: "partitaIva",
    isFound: ({ partitaIva = "" }) => isVatNumber(partitaIva) && !hasCheckDigit(partitaIva),
    message: "Ricontrolla le cifre: questa partita IVA non esiste.",
  },
  {
    name: "codiceFiscale",
    // Only a complete code is judged: 11 digits or 16 word characters. While it is still being
    // typed, or is empty, there is no slip.
    isFound: ({ codiceFiscale = "" }) => /^(?:\d{11}|\w{16})$/.test(codiceFiscale) && !hasCheckSign(codiceFiscale),
    message: "Ricontrolla i caratteri: questo codice fiscale non esiste.",
  },
  {
    name: "iban",
    isFound: ({ iban }) => Boolean(iban) && !isIban(iban ?? ""),
    message: "Ricontrolla i caratteri: questo IBAN non esiste.",
  },
  {
    name: "regimeFiscale",
    // Gets everything typed, because this rule compares two fields; the remark goes to
    // regimeFiscale.
    isFound: (typed) => regimeContradiction(typed) !== undefined,
    message: "RF19 va con il regime contabile forfettario, e solo con quello.",
  },
];

/** What hardly ever is right as it was typed: the tax office or the bank will not know it. */
export function slipsIn(typed: Typed): { name: keyof Typed; message: string }[] {
  return slips.filter(({ isFound }) => isFound(typed));
}
