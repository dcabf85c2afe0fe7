/*
 * Feeds small sets of invoices and cash documents into the VAT computation and checks the rows,
 * signs and amounts that come out. The table-driven tests call the computation directly, for one
 * company, and compare rows in their order. Three others look at the identity of unchanged
 * entries, at the bounds of a period and at the printed totals. The test of the regime change runs
 * commands against one application in sequence, so its later answers depend on the earlier steps.
 */
import { readFile } from "node:fs/promises";
import { afterEach, expect, test, vi } from "vitest";
import { computeVatRegisters, entriesForVatPeriod } from "../../../main/services/vat/registers";
import type { CashLedgerDocument, Company, Counterparty, Invoice, Snapshot } from "../../../shared/contracts";
import { accountant, books, invoice } from "../../support/books";
import { readPdf } from "../../support/pdf";
import { application } from "../../support/requests";

// Runs after a failed test too, so a faked date can't reach the next one.
afterEach(() => vi.useRealTimers());

const alone = { ...accountant, companyIds: ["alfa"] };

/**
 * The amount is net: 100 at 22 percent is expected as 100 and 22. The parts are spread last, so a
 * case overrides just the fields it names.
 */
function document(parts: Partial<CashLedgerDocument>): CashLedgerDocument {
  return {
    id: "d1",
    companyId: "alfa",
    date: "2026-03-05",
    type: "scontrino",
    direction: "entrata",
    subjectName: "Banco",
    amount: 100,
    vatRate: 22,
    ...parts,
  } as CashLedgerDocument;
}

/**
 * Cuts each entry down to four values. Ids and dates are therefore not compared here, but the
 * order of the rows is.
 */
const registers = (parts: Partial<Snapshot>) =>
  computeVatRegisters(books(parts), alone).map(({ registerType, sectional, taxable, vat }) => [
    registerType,
    sectional,
    taxable,
    vat,
  ]);

test("each line of a relevant document enters its register", () => {
  // The country code has spaces and small letters, and the purchase must still land in the
  // sectional acquisti_ue.
  const foreign = { id: "dupont", companyId: "alfa", denominazione: "Dupont", paese: " fr " } as Counterparty;
  const line = { id: "l1", description: "Merce", quantity: 1, unitPrice: 100, vatRate: 22 };
  // An unsent sale gives no row, while an ordinary purchase in the same state does. For the credit
  // note, 0.125 is rounded to 0.13 before the sign is turned; rounding -0.125 upwards would give
  // -0.12 and leave a cent standing. With 40 percent recoverable, the purchase side of a reverse
  // charge takes 22 × 0.4 = 8.80, but the sales side still owes the full 22. A split payment keeps
  // its taxable amount and bears no VAT.
  const cases: [Partial<Snapshot>, unknown[][]][] = [
    [{ invoices: [invoice()] }, [["vendite", "vendite_italia", 1000, 220]]],
    [{ invoices: [invoice({ sdiState: "non_inviata" })] }, []],
    [
      {
        customers: [foreign],
        invoices: [invoice({ cycle: "passiva", sdiState: "non_inviata", customerId: "dupont" })],
      },
      [["acquisti", "acquisti_ue", 1000, 220]],
    ],
    [{ invoices: [invoice({ type: "TD04", lines: [line] })] }, [["vendite", "vendite_italia", -100, -22]]],
    // Half cents: the credit note takes back exactly what the invoice gave.
    [
      { invoices: [invoice({ type: "TD04", lines: [{ ...line, unitPrice: 0.125 }] })] },
      [["vendite", "vendite_italia", -0.13, -0.03]],
    ],
    [{ cashLedgerDocuments: [document({})] }, [["corrispettivi", "corrispettivi", 100, 22]]],
    [
      { cashLedgerDocuments: [document({ direction: "uscita", vatRate: 0, vatNature: "N2.2" })] },
      [["acquisti", "acquisti_italia", 100, 0]],
    ],
    [{ cashLedgerDocuments: [document({ splitPayment: true })] }, [["corrispettivi", "corrispettivi", 100, 0]]],
    [
      { cashLedgerDocuments: [document({ direction: "uscita", reverseCharge: true, vatRecoverabilityPercent: 40 })] },
      [
        ["acquisti", "acquisti_italia", 100, 8.8],
        ["vendite", "vendite_italia", 100, 22],
      ],
    ],
    [{ cashLedgerDocuments: [document({ type: "f24" }), document({ type: "estratto_conto" })] }, []],
    [
      {
        companies: [{ id: "alfa", accountingRegime: "forfettario" } as Company],
        invoices: [invoice()],
        cashLedgerDocuments: [document({})],
      },
      [],
    ],
  ];
  for (const [parts, expected] of cases) expect(registers(parts)).toEqual(expected);
});

test("a company keeps the registers and liquidations of the time before the flat rate", async () => {
  // Only Date is faked; real timers go on running for the asynchronous work of the application.
  vi.useFakeTimers({ toFake: ["Date"], now: new Date("2026-04-01") });
  const companyId = "company-initial";
  const bought = { cycle: "passiva", issueDate: "2026-03-20" } as const;
  const app = application({ invoices: [invoice({ companyId }), invoice({ id: "f2", companyId, ...bought })] });
  const march = { period: "2026-03" };
  // This liquidation and the registers asked for next are the yardstick for the rest of the test,
  // so both must be taken before the regime changes.
  const before = await app.command("accountant", "vat.generateLiquidation", march);
  const registers = await app.ask("accountant", "vat.registers");

  await app.command("admin", "company.upsert", {
    id: companyId,
    accountingRegime: "forfettario",
    regimeFiscale: "RF19",
    regimeSince: "2027-01-01",
  });
  // Dated after the change, this invoice must add no row, although the company still has rows for
  // 2026.
  await app.store.mutate((draft) => {
    draft.invoices.push(invoice({ id: "f3", companyId, issueDate: "2027-01-05" }));
  });
  expect(await app.ask("accountant", "vat.registers")).toEqual(registers);
  // The id and the time of generation belong to one run, so they are left out and just the
  // remaining fields are compared.
  const { id: _, generatedAt: __, ...amounts } = before;
  expect(await app.command("accountant", "vat.generateLiquidation", march)).toMatchObject(amounts);
  // A period under the flat rate is refused with an error, not liquidated at zero.
  await expect(app.command("accountant", "vat.generateLiquidation", { period: "2027-01" })).rejects.toThrow(
    "Regime forfettario",
  );

  // Back again, the time under the flat rate has no registers either.
  await app.command("admin", "company.upsert", {
    id: companyId,
    accountingRegime: "ordinaria",
    regimeFiscale: "RF01",
    regimeSince: "2028-01-01",
  });
  // The invoice of 2027-01-05 lies between the two changes. Judging it by the present regime alone
  // would bring it into the registers now.
  expect(await app.ask("accountant", "vat.registers")).toEqual(registers);
});

test("a pension-fund contribution carries VAT of its own", () => {
  const pensionFund = {
    fundType: "TC22",
    rate: 4,
    taxableAmount: 1000,
    contributionAmount: 40,
    vatRate: 22,
    withholdingApplied: false,
  };
  // The contribution is 4 percent of 1000, so 40, and its VAT is 22 percent of that, 8.80. It
  // makes a second row and isn't added to the 1000 of the invoice.
  expect(registers({ invoices: [invoice({ pensionFund })] })).toEqual([
    ["vendite", "vendite_italia", 1000, 220],
    ["vendite", "vendite_italia", 40, 8.8],
  ]);
});

test("an integrated purchase stands in the registers once, with the VAT that its buyer charges", () => {
  const line = { id: "l1", description: "Posa", quantity: 1, unitPrice: 500, vatRate: 22 };
  const reverse = { ...line, vatRate: 0, vatNature: "N6.3" };
  const expenses = { ...line, id: "l2", unitPrice: 16, vatRate: 0, vatNature: "N1" };
  const purchase = (parts: Partial<Invoice>) => invoice({ id: "posa", cycle: "passiva", ...parts });
  // The default link "posa" is the id of the purchase above. A case breaks it by leaving out the
  // purchase or by clearing the field.
  const integration = (parts: Partial<Invoice> = {}) =>
    invoice({ id: "td16", cycle: "passiva", type: "TD16", relatedInvoiceId: "posa", lines: [line], ...parts });
  // One integration gives two rows with the same 110, deductible on one side and owed on the
  // other, so they cancel out.
  const both = [
    ["acquisti", "acquisti_italia", 500, 110],
    ["vendite", "vendite_italia", 500, 110],
  ];
  // Lines are taken over one by one: the 16 of expenses and a line already taxed at 22 percent
  // stay in the purchase's own row, which comes first. An integration without its purchase still
  // gives both rows.
  const cases: [Invoice[], unknown[][]][] = [
    [[purchase({ lines: [reverse] }), integration()], both],
    // Only what the supplier left to his buyer is taken over.
    [
      [purchase({ lines: [reverse, expenses] }), integration()],
      [["acquisti", "acquisti_italia", 16, 0], ...both],
    ],
    [
      [
        purchase({
          lines: [
            { ...reverse, vatNature: "N2.1" },
            { ...line, id: "l2" },
          ],
        }),
        integration(),
      ],
      [["acquisti", "acquisti_italia", 500, 110], ...both],
    ],
    // The purchase waits in its register until the integration is sent, and does without where there is none of it.
    [
      [purchase({ lines: [reverse] }), integration({ sdiState: "non_inviata" })],
      [["acquisti", "acquisti_italia", 500, 0]],
    ],
    [[integration()], both],
    [[integration({ relatedInvoiceId: undefined })], both],
  ];
  for (const [invoices, expected] of cases) expect(registers({ invoices })).toEqual(expected);
});

test("a change leaves the entries of other documents the same records, so that they need not be sent again", () => {
  const data = books({ invoices: [invoice(), invoice({ id: "f2", issueDate: "2026-01-10" })] });
  const [, before] = computeVatRegisters(data, alone);
  // The first invoice is built anew, while the second is the very same object as before.
  const [, after] = computeVatRegisters({ ...data, invoices: [invoice(), data.invoices[1]!] }, alone);
  // toBe asks for the same object, not an equal one. Entries are thus shared between computations,
  // and changing one in place would change it for both.
  expect(after).toBe(before);
});

test("a quarterly company liquidates its quarter", () => {
  const quarterly = { id: "alfa", ivaPeriodicity: "trimestrale" } as Company;
  const monthly = { id: "alfa", ivaPeriodicity: "mensile" } as Company;
  // The dates stand on both sides of the quarter's bounds: 1 April and 30 June belong to it, 31
  // March and 1 July don't.
  const data = books({
    companies: [quarterly],
    invoices: ["2026-03-31", "2026-04-01", "2026-06-30", "2026-07-01"].map((issueDate, index) =>
      invoice({ id: `f${index}`, issueDate }),
    ),
  });
  // The company passed in decides the length of the period, even where the snapshot holds it with
  // another periodicity. Entries come newest first.
  const dates = (company: Company, period: string) =>
    entriesForVatPeriod(data, company, period).map((entry) => entry.date);
  expect(dates(quarterly, "2026-05")).toEqual(["2026-06-30", "2026-04-01"]);
  expect(dates(monthly, "2026-04")).toEqual(["2026-04-01"]);
});

test("printed registers add up each by itself", async () => {
  const companyId = "company-initial";
  const purchase = invoice({ id: "f2", companyId, cycle: "passiva" });
  const app = application({ invoices: [invoice({ companyId }), purchase, { ...purchase, id: "f3" }] });
  const { path } = await app.command("accountant", "vat.exportRegistersPdf", { period: "2026" });
  // toContain on a list wants one whole text equal to the sentence, so each total must be printed
  // in one piece. The purchase is there twice, hence 2000 and 440.
  const texts = readPdf(await readFile(path)).pages.flatMap((page) => page.texts);
  expect(texts).toContain("Registro vendite: imponibile 1.000,00 | IVA 220,00");
  expect(texts).toContain("Registro acquisti: imponibile 2.000,00 | IVA 440,00");
});
