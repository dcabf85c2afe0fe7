import { hasCheckDigit, isIban, isVatNumber } from "../../shared/companies";
import { html, type Markup } from "../ui/html";

// How the exchange system writes the data of companies and customers: it refuses invoices that bear others.

function format(pattern: string, description: string): Markup {
  return html`pattern=" *(?:${pattern}) *" title="${description}"`;
}

export const formats = {
  taxCode: format("[0-9]{11}|[A-Za-z0-9]{16}", "11 cifre, o 16 lettere e cifre"),
  taxRegime: format("[Rr][Ff][0-9]{2}", "RF e due cifre, per esempio RF01"),
  recipientCode: format("[A-Za-z0-9]{6,7}", "7 caratteri, 6 per gli enti pubblici"),
  province: format("[A-Za-z]{2}", "2 lettere"),
  postalCode: format("[0-9]{5}", "5 cifre"),
};

interface Numbers {
  partitaIva?: string;
  iban?: string;
}

/** Numbers in which a key was missed: they can be saved, but the tax office or the bank will not know them. */
export function slipsIn({ partitaIva = "", iban = "" }: Numbers): { name: keyof Numbers; message: string }[] {
  const slips = [];
  if (isVatNumber(partitaIva) && !hasCheckDigit(partitaIva)) {
    slips.push({ name: "partitaIva" as const, message: "Ricontrolla le cifre: questa partita IVA non esiste." });
  }
  if (iban && !isIban(iban)) {
    slips.push({ name: "iban" as const, message: "Ricontrolla i caratteri: questo IBAN non esiste." });
  }
  return slips;
}
