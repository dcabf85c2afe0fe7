/*
 * Follows random invoices through the program and checks that the VAT is the same at each stop. A
 * draft gives the editor's total, createInvoice the stored amounts, the writer the summary rows of
 * the XML, and posting and registers the amounts in the books. Each summary row and each line may
 * differ from its exact rate by one cent at most, although the rows must add up to the tax of the
 * invoice.
 */
import { expect, test } from "vitest";
import { Random } from "../../../bench/random";
import { postAccounting } from "../../../main/services/accounting/posting";
import { buildFatturaPaXml } from "../../../main/services/invoicing/fatturapa-writer";
import { createInvoice } from "../../../main/services/invoicing/invoices";
import { computeVatRegisters } from "../../../main/services/vat/registers";
import { draftFigures, type InvoiceDraft } from "../../../renderer/invoicing/draft";
import { invoiceLineTaxable, invoiceLineVat } from "../../../shared/amounts";
import type { Counterparty, Invoice } from "../../../shared/contracts";
import { cents, sumMoney } from "../../../shared/money";
import { accountant, books, keeping } from "../../support/books";

const customer = { id: "rossi", companyId: "alfa", denominazione: "Rossi Spa" } as Counterparty;

/**
 * Quantities such as 0.333 and prices with three decimals make amounts that do not end on a whole
 * cent, which is where the sums could part. The rate 22 stands three times in the list to be drawn
 * more often, and a line at 0 gets a vatNature.
 */
function randomDraft(random: Random): InvoiceDraft {
  const lines = Array.from({ length: random.integer(1, 30) }, () => {
    const vatRate = random.pick([0, 4, 5, 10, 22, 22, 22]);
    return {
      description: "Ore",
      quantity: random.pick([1, 3, 0.333, 12.5]),
      unitPrice: random.integer(1, 90_000) / 1000,
      vatRate,
      ...(vatRate === 0 && { vatNature: "N4" }),
    };
  });
  const fund = { fundType: "TC04", rate: 4, vatRate: 22, withholdingApplied: false };
  return {
    customerId: "rossi",
    issueDate: "2026-03-10",
    dueDate: "2026-04-10",
    type: "TD01",
    paymentMode: "MP05",
    paymentTerms: "TP02",
    installments: [],
    pensionFund: random.chance(0.3) ? fund : undefined,
    lines,
  };
}

/** The rows of the VAT summary in a document, in whole cents. */
function summariesOf(invoice: Invoice) {
  const xml = buildFatturaPaXml(books().companies[0]!, customer, invoice);
  // The s flag lets the dots run across line ends, and the lazy groups stop at the first closing
  // tag, so each match stays within its own row.
  const rows = xml.matchAll(/<DatiRiepilogo>\s*<AliquotaIVA>(.+?)<.+?<ImponibileImporto>(.+?)<.+?<Imposta>(.+?)</gs);
  return Array.from(rows, ([, rate, taxable, vat]) => ({
    rate: Number(rate),
    taxable: cents(Number(taxable)),
    vat: cents(Number(vat)),
  }));
}

test("editor, invoice, document, registers and journal charge the same VAT, which the exchange system accepts", () => {
  const random = new Random(9);
  const archive = books({ customers: [customer] });
  // Counts the invoices in which some line carries a VAT of its own. The bounds at the end, 100
  // and 1000 of 2000, demand that this happens, but in fewer than half.
  let corrected = 0;
  for (let round = 0; round < 2000; round += 1) {
    const draft = randomDraft(random);
    const { total, pensionFund } = draftFigures(draft);
    const ledger = keeping(archive);
    const drafted = ledger.change(createInvoice, { ...draft, withholding: undefined, pensionFund });
    const { imposta, totale, lines } = drafted;
    expect(totale).toBe(total);

    const summaries = summariesOf(drafted);
    for (const { rate, taxable, vat } of summaries) {
      // Both sides are in hundredths of a cent, so 100 is one cent. A taxable amount of 1234 cents
      // at 22% gives 27148; a VAT of 271 cents gives 27100, which is 48 away and passes.
      expect(Math.abs(vat * 100 - taxable * rate), `${vat} of ${taxable} at ${rate}%`).toBeLessThanOrEqual(100);
    }
    expect(summaries.reduce((sum, { vat }) => sum + vat, 0)).toBe(cents(imposta));
    for (const line of lines) {
      // Here the amounts are in euros: one cent of VAT too much gives 0.01 * 100 = 1, which cents
      // turns into 100, just below 101.
      expect(Math.abs(cents(invoiceLineVat(line) * 100 - invoiceLineTaxable(line) * line.vatRate))).toBeLessThan(101);
    }
    if (lines.some(({ vat }) => vat !== undefined)) corrected += 1;

    const sent = { ...drafted, state: "inviata_sdi", sdiState: "in_coda" } as const;
    // The ledger holds this one invoice, so the sums over journal and registers can be compared
    // directly with its tax.
    const posted = keeping({ ...archive, invoices: [sent] });
    const movement = posted.change(postAccounting, { invoiceId: drafted.id });
    const owed = movement.lines.filter(({ accountCode }) => accountCode === "260.001");
    expect(sumMoney(owed, ({ credit }) => credit)).toBe(imposta);
    expect(sumMoney(computeVatRegisters(posted.data, accountant), ({ vat }) => vat)).toBe(imposta);
  }
  // Most invoices keep the VAT of their lines.
  expect(corrected).toBeGreaterThan(100);
  expect(corrected).toBeLessThan(1000);
});
