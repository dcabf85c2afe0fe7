import { expect, it } from "vitest";
import { buildInvoicePdf } from "../../../main/services/invoicing/invoice-pdf";
import type { Company, Counterparty, Invoice } from "../../../shared/contracts";
import { invoice } from "../../support/books";
import { readPdf } from "../../support/pdf";

const company = { ragioneSociale: "Caffè Alfa Srl", partitaIva: "01234567897" } as Company;
const counterparty = { denominazione: "Rossi Spa", partitaIva: "" } as Counterparty;

const textsOf = (parts: Partial<Invoice>, ...parties: [Company?, Counterparty?]) =>
  readPdf(buildInvoicePdf(invoice(parts), ...parties)).pages.flatMap((page) => page.texts);

it("shows an invoice that was issued", () => {
  expect(textsOf({ totale: 12345.6 }, company, counterparty)).toEqual([
    "Telvara - Documento fattura",
    "Fattura 1/2026",
    "Stato documento: inviata_sdi - SDI: inviata",
    "Data emissione: 2026-03-10 - Scadenza: 2026-04-10",
    "",
    "Cedente: Caffe Alfa Srl",
    "P.IVA cedente: 01234567897",
    "Cliente/Fornitore: Rossi Spa",
    "P.IVA controparte: -",
    "",
    "Righe documento:",
    "1. Consulenza",
    "Qta 1 pz x 1.000,00 EUR - IVA 22% - Conto - - Centro -",
    "",
    "Imponibile: 1.000,00 EUR",
    "IVA: 220,00 EUR",
    "Totale: 12.345,60 EUR",
    "",
    "Hash XML: non ancora presente",
    "Documento esportato da Telvara.",
  ]);
});

it("shows what is to be paid where it is not the total, and names a note as what it is", () => {
  const withholding = { type: "RT01", taxableAmount: 1000, rate: 20, amount: 200, paymentReason: "A" };
  const withheld = textsOf({ withholding, amountDue: 1020 }, company, counterparty);
  const total = withheld.indexOf("Totale: 1.220,00 EUR");
  expect(withheld.slice(total, total + 4)).toEqual([
    "Totale: 1.220,00 EUR",
    "Ritenuta: 200,00 EUR",
    "Netto da pagare: 1.020,00 EUR",
    "",
  ]);
  const [line] = invoice().lines;
  const split = textsOf({ type: "TD04", lines: [{ ...line!, esigibilitaIva: "S" }], amountDue: 1000 });
  expect(split[1]).toBe("Nota di credito 1/2026");
  expect(split).toEqual(
    expect.arrayContaining(["IVA versata dall'acquirente: 220,00 EUR", "Netto da pagare: 1.000,00 EUR"]),
  );
});

it("names the supplier as seller of an invoice that was received", () => {
  const received = textsOf({ cycle: "passiva" }, company, counterparty);
  expect(received.slice(5, 8)).toEqual(["Cedente: Rossi Spa", "P.IVA cedente: -", "Cliente/Fornitore: Caffe Alfa Srl"]);
  const orphan = textsOf({ cycle: "passiva", supplierName: "Verdi Snc" });
  expect([orphan[5], orphan[7]]).toEqual(["Cedente: Verdi Snc", "Cliente/Fornitore: alfa"]);
});

it("shows the totals of a long invoice", () => {
  const [line] = invoice().lines;
  const texts = textsOf({ lines: Array.from({ length: 100 }, () => line!), xmlHash: "ab".repeat(32) }, company);
  expect(texts).toEqual(
    expect.arrayContaining(["100. Consulenza", "Totale: 1.220,00 EUR", `Hash XML: ${"ab".repeat(32)}`]),
  );
});
