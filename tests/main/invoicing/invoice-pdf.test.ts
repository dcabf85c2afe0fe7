/*
 * Builds the PDF of an invoice, reads its texts back and compares them with the words and amounts
 * a reader should find. The helper textsOf overlays the given parts on a standard invoice, renders
 * it and flattens the pages into one list, in which several tests rely on fixed positions. On top
 * of it, amountsOf cuts out the stretch from the first line of the document to its totals. Some
 * cases are worked out by hand, and one test adds up the printed figures of a generated set of
 * invoices, so that it holds for combinations that nobody listed.
 */
import { expect, it } from "vitest";
import { buildInvoicePdf } from "../../../main/services/invoicing/invoice-pdf";
import type { Company, Counterparty, Invoice } from "../../../shared/contracts";
import { vatNatures } from "../../../shared/fiscal-catalogs";
import { invoice } from "../../support/books";
import { business } from "../../support/business";
import { readPdf } from "../../support/pdf";

const company = { ragioneSociale: "Caffè Alfa Srl", partitaIva: "01234567897" } as Company;
const counterparty = { denominazione: "Rossi Spa", partitaIva: "" } as Counterparty;

/**
 * Either party may be left out; the document then falls back on the names that the invoice itself
 * carries.
 */
const textsOf = (parts: Partial<Invoice>, ...parties: [Company?, Counterparty?]) =>
  readPdf(buildInvoicePdf(invoice(parts), ...parties)).pages.flatMap((page) => page.texts);

it("shows an invoice that was issued", () => {
  // The whole list is compared, blank lines included, which fixes the positions that later tests
  // index. The accent of "Caffè" is dropped in the printed name.
  expect(textsOf({}, company, counterparty)).toEqual([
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
    "Totale: 1.220,00 EUR",
    "",
    "Hash XML: non ancora presente",
    "Documento esportato da Telvara.",
  ]);
});

/** What stands between the lines of the document and its end. */
function amountsOf(parts: Partial<Invoice>): string[] {
  // The closing marker is the text for an invoice without xmlHash, so the parts given here must
  // not set one.
  const texts = textsOf(parts, company, counterparty);
  return texts
    .slice(texts.indexOf("Righe documento:") + 1, texts.indexOf("Hash XML: non ancora presente"))
    .filter(Boolean);
}

const [line] = invoice().lines;
const expenses = { ...line!, id: "l2", description: "Diritti", unitPrice: 100, vatRate: 0, vatNature: "N1" };
const withholding = { type: "RT01", taxableAmount: 1000, rate: 20, amount: 200, paymentReason: "A" };
const fund = { fundType: "TC04", rate: 4, taxableAmount: 1000, contributionAmount: 40, vatRate: 22 };

// The first case: 1000 fee, 100 expenses and 40 fund make 1140. VAT falls on fee and fund, 22% of
// 1040 = 228.80, which gives 1368.80. The withholding is 20% of the fee alone, 200, as the fund
// has withholdingApplied false, and 1168.80 is left to pay. In the second, 4 x 125 + 2 stamp duty
// = 502; with nothing held back there is no net line. In the third, 1000 + 220 is 10 more than the
// total of 1210, and that difference prints as the discount; less the 220 of VAT, 990 is due.
it.each<[string, Partial<Invoice>, string[]]>([
  [
    "a fund, expenses and a withholding",
    {
      lines: [line!, expenses],
      pensionFund: { ...fund, withholdingApplied: false },
      withholding,
      ...{ imponibile: 1140, imposta: 228.8, totale: 1368.8, amountDue: 1168.8 },
    },
    [
      "1. Consulenza",
      "Qta 1 pz x 1.000,00 EUR - IVA 22% - Conto - - Centro -",
      "2. Diritti",
      "Qta 1 pz x 100,00 EUR - IVA 0% N1 - Conto - - Centro -",
      "Cassa previdenziale TC04: 4% di 1.000,00 EUR = 40,00 EUR - IVA 22%",
      "Imponibile: 1.140,00 EUR",
      "IVA: 228,80 EUR",
      "N1: Escluse ex art. 15",
      "Totale: 1.368,80 EUR",
      "Ritenuta: 200,00 EUR",
      "Netto da pagare: 1.168,80 EUR",
    ],
  ],
  [
    "stamp duty",
    {
      lines: [{ ...line!, quantity: 4, unitPrice: 125, vatRate: 0, vatNature: "N2.2", vatNorm: "Regime forfettario" }],
      ...{ bolloVirtuale: true, bolloAmount: 2, imponibile: 500, imposta: 0, totale: 502, amountDue: 502 },
    },
    [
      "1. Consulenza",
      "Qta 4 pz x 125,00 EUR = 500,00 EUR - IVA 0% N2.2 - Conto - - Centro -",
      "Imponibile: 500,00 EUR",
      "IVA: 0,00 EUR",
      "N2.2: Regime forfettario",
      "Bollo: 2,00 EUR",
      "Totale: 502,00 EUR",
    ],
  ],
  [
    "split payment and a discount on the whole",
    { lines: [{ ...line!, esigibilitaIva: "S" }], totale: 1210, amountDue: 990 },
    [
      "1. Consulenza",
      "Qta 1 pz x 1.000,00 EUR - IVA 22% - Conto - - Centro -",
      "Imponibile: 1.000,00 EUR",
      "IVA: 220,00 EUR",
      "Sconto: -10,00 EUR",
      "Totale: 1.210,00 EUR",
      "IVA versata dall'acquirente: 220,00 EUR",
      "Netto da pagare: 990,00 EUR",
    ],
  ],
])("adds up with %s", (_, parts, texts) => {
  expect(amountsOf(parts)).toEqual(texts);
});

it("adds up whatever a year brings", () => {
  for (const document of business(7, 200).invoices) {
    const texts = amountsOf(document);
    /** The sum, in cents, of the amounts that stand in front of or behind such words. */
    const sum = (words: RegExp) => {
      // Takes the amount that stands right before " - IVA" or at the end of the text. From "4 pz x
      // 125,00 EUR = 500,00 EUR - IVA 0%" that is 500,00, not the unit price. A chosen text
      // without such an amount makes the test throw.
      const amounts = texts
        .filter((text) => words.test(text))
        .map((text) => /(-?[\d.,]+) EUR(?= - IVA|$)/.exec(text)![1]!);
      // With both separators removed "1.000,00" becomes 100000, whole cents, so the sums compare
      // exactly.
      return amounts.reduce((total, amount) => total + Number(amount.replace(/[.,]/g, "")), 0);
    };
    const [taxable, total] = [sum(/^Imponibile/), sum(/^Totale/)];
    // What lies between the total and the net. "Sconto o arrotondamento" belongs here, while
    // "Sconto:" with its colon is already part of the total; the colon in the pattern below keeps
    // the two apart, and "IVA:" from "IVA versata".
    const kept = sum(/^(Ritenuta|IVA versata|Gia dovuto|Sconto o arrotondamento)/);
    // The net line is printed only when it differs from the total, as with 502 above, so the total
    // stands in for it.
    const payable = texts.some((text) => text.startsWith("Netto")) ? sum(/^Netto/) : total;
    // Three sums must hold: lines and fund give the taxable amount, this with VAT, stamp duty and
    // discount or surcharge gives the total, and the total less what is kept gives the net. For
    // the split payment in cents: 100000 + 22000 - 1000 = 121000, and 121000 - 22000 = 99000. The
    // texts are the message on failure, so that the invoice at fault can be read.
    expect(
      [sum(/EUR - IVA/), taxable + sum(/^(IVA|Bollo|Sconto|Maggiorazione):/), total - kept],
      texts.join("\n"),
    ).toEqual([taxable, total, payable]);
  }
});

it("says by when each part of a plan is to be paid", () => {
  // Given out of order on purpose: the parts are sorted and numbered by due date, not by their
  // place in the list.
  const installments = [
    { id: "r2", dueDate: "2026-05-10", amount: 609.99 },
    { id: "r1", dueDate: "2026-04-10", amount: 610.01 },
  ];
  const parts = amountsOf({ installments, dueDate: "2026-05-10" }).filter((text) => text.startsWith("Rata"));
  expect(parts).toEqual(["Rata 1: 610,01 EUR - Scadenza: 2026-04-10", "Rata 2: 609,99 EUR - Scadenza: 2026-05-10"]);
});

it("gives the reason of the flat rate as the law of the day names it, once for fee and fund", () => {
  // The line carries the catalogue's own description as its vatNorm. Such a standard text doesn't
  // settle what is printed: regime and issue date still choose the words. Each result has one
  // entry although line and fund share the nature, so a reason that was printed twice would fail.
  const reasons = (regimeFiscale: string, issueDate: string, vatNature = "N2.2") => {
    const untaxed = { vatRate: 0, vatNature };
    const { description: vatNorm } = vatNatures.find(({ code }) => code === vatNature)!;
    const lines = [{ ...line!, ...untaxed, vatNorm }];
    const pensionFund = { ...fund, ...untaxed, withholdingApplied: true };
    const texts = textsOf({ issueDate, lines, pensionFund }, { ...company, regimeFiscale });
    return texts.filter((text) => text.startsWith(`${vatNature}:`));
  };
  // The last day of 2026 and the first of 2027 pin the day on which the wording changes.
  expect(reasons("RF19", "2026-12-31")).toEqual(["N2.2: regime forfettario, art. 1 commi 54-89 L. 190/2014"]);
  expect(reasons("RF19", "2027-01-01")).toEqual(["N2.2: regime forfettario, D.Lgs. 117/2026 Capo XXI"]);
  expect(reasons("RF01", "2027-01-01")).toEqual(["N2.2: Altre non soggette"]);
  expect(reasons("RF01", "2026-12-31", "N1")).toEqual(["N1: Escluse ex art. 15"]);
  expect(reasons("RF01", "2027-01-01", "N1")).toEqual(["N1: Operazioni escluse dal computo IVA."]);
});

it("names a note as what it is, with the invoice that it corrects", () => {
  const note = textsOf({ type: "TD04", relatedInvoiceNumber: "7", relatedInvoiceDate: "2026-02-01" });
  // The reference takes position 4, where an ordinary invoice has its first blank line.
  expect([note[1], note[4]]).toEqual(["Nota di credito 1/2026", "Fattura collegata: 7 del 2026-02-01"]);
});

// A usable VAT number comes first, with its spaces removed; failing that, the tax code is shown
// under its own label. A foreign customer whose tax code field holds a VAT number gets the VAT
// label all the same.
it.each<[Partial<Counterparty>, string]>([
  [{ partitaIva: "", codiceFiscale: "RSSMRA80A01F205X" }, "Codice fiscale controparte: RSSMRA80A01F205X"],
  [{ partitaIva: "00000000000", codiceFiscale: "RSSMRA80A01F205X" }, "Codice fiscale controparte: RSSMRA80A01F205X"],
  [{ partitaIva: "DE 123456789", paese: "DE" }, "P.IVA controparte: DE123456789"],
  [{ partitaIva: "", codiceFiscale: "DE123456789", paese: "DE" }, "P.IVA controparte: DE123456789"],
  [{ partitaIva: "0000000", codiceFiscale: "0000000", paese: "US" }, "P.IVA controparte: -"],
])("knows a customer by the number that he has: %o", (numbers, text) => {
  expect(textsOf({}, company, { ...counterparty, ...numbers })).toContain(text);
});

it("names the supplier as seller of an invoice that was received", () => {
  const received = textsOf({ cycle: "passiva" }, company, counterparty);
  // For a received invoice the two parties change places: the counterparty sells and the company
  // buys.
  expect(received.slice(5, 8)).toEqual(["Cedente: Rossi Spa", "P.IVA cedente: -", "Cliente/Fornitore: Caffe Alfa Srl"]);
  // With no party given, the seller is the invoice's supplierName and the buyer the name that the
  // builder put in.
  const orphan = textsOf({ cycle: "passiva", supplierName: "Verdi Snc" });
  expect([orphan[5], orphan[7]]).toEqual(["Cedente: Verdi Snc", "Cliente/Fornitore: alfa"]);
});

it("shows the totals of a long invoice", () => {
  // A hundred lines of 1000 would come to far more than 1.220,00: the totals are those stored on
  // the invoice, not a sum of its lines. They and the hash must still appear after so many lines.
  const texts = textsOf({ lines: Array.from({ length: 100 }, () => line!), xmlHash: "ab".repeat(32) }, company);
  expect(texts).toEqual(
    expect.arrayContaining(["100. Consulenza", "Totale: 1.220,00 EUR", `Hash XML: ${"ab".repeat(32)}`]),
  );
});
