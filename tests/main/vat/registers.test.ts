import { expect, test } from "vitest";
import { computeVatRegisters, entriesForVatPeriod, vatDueDate } from "../../../main/services/vat/registers";
import type { CashLedgerDocument, Company, Counterparty, Snapshot } from "../../../shared/contracts";
import { accountant, books, invoice } from "../../support/books";

const alone = { ...accountant, companyIds: ["alfa"] };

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

const registers = (parts: Partial<Snapshot>) =>
  computeVatRegisters(books(parts), alone).map(({ registerType, sectional, taxable, vat }) => [
    registerType,
    sectional,
    taxable,
    vat,
  ]);

test("each line of a relevant document enters its register", () => {
  const foreign = { id: "dupont", companyId: "alfa", denominazione: "Dupont", paese: " fr " } as Counterparty;
  const line = { id: "l1", description: "Merce", quantity: 1, unitPrice: 100, vatRate: 22 };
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

test("a pension-fund contribution carries VAT of its own", () => {
  const pensionFund = {
    fundType: "TC22",
    rate: 4,
    taxableAmount: 1000,
    contributionAmount: 40,
    vatRate: 22,
    withholdingApplied: false,
  };
  expect(registers({ invoices: [invoice({ pensionFund })] })).toEqual([
    ["vendite", "vendite_italia", 1000, 220],
    ["vendite", "vendite_italia", 40, 8.8],
  ]);
});

test("a change leaves the entries of other documents the same records, so that they need not be sent again", () => {
  const data = books({ invoices: [invoice(), invoice({ id: "f2", issueDate: "2026-01-10" })] });
  const [, before] = computeVatRegisters(data, alone);
  const [, after] = computeVatRegisters({ ...data, invoices: [invoice(), data.invoices[1]!] }, alone);
  expect(after).toBe(before);
});

test("a quarterly company settles its quarter", () => {
  const quarterly = { id: "alfa", ivaPeriodicity: "trimestrale" } as Company;
  const monthly = { id: "alfa", ivaPeriodicity: "mensile" } as Company;
  const data = books({
    companies: [quarterly],
    invoices: ["2026-03-31", "2026-04-01", "2026-06-30", "2026-07-01"].map((issueDate, index) =>
      invoice({ id: `f${index}`, issueDate }),
    ),
  });
  const dates = (company: Company, period: string) =>
    entriesForVatPeriod(data, company, period).map((entry) => entry.date);
  expect(dates(quarterly, "2026-05")).toEqual(["2026-06-30", "2026-04-01"]);
  expect(dates(monthly, "2026-04")).toEqual(["2026-04-01"]);

  const due: [Company, string, string][] = [
    [quarterly, "2026-05", "2026-08-16"],
    [quarterly, "2026-11", "2027-02-16"],
    [monthly, "2026-12", "2027-01-16"],
  ];
  for (const [company, period, expected] of due) expect(vatDueDate(company, period)).toBe(expected);
});
