import type { InvoiceCycle, VatSectional } from "./contracts";

/** The member states of the European Union other than Italy, as invoices name them. */
const europeanUnion = new Set(
  "AT BE BG HR CY CZ DK EE FI FR DE GR HU IE LV LT LU MT NL PL PT RO SK SI ES SE".split(" "),
);

/** The VAT register section of a document, from its side and the counterparty's country. */
export function vatSectional(cycle: InvoiceCycle, country: string | undefined): VatSectional {
  const code = country?.trim().toUpperCase() || "IT";
  const area = code === "IT" ? "italia" : europeanUnion.has(code) ? "ue" : "extra_ue";
  return `${cycle === "attiva" ? "vendite" : "acquisti"}_${area}`;
}
