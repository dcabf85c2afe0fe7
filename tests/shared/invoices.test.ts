import { expect, test } from "vitest";
import { calculateTotals, feesOf, missingStampDuty } from "../../shared/amounts";
import type { Invoice } from "../../shared/contracts";
import { compareInvoiceDocumentsNewestFirst, numericInvoiceSequence } from "../../shared/invoices";

test("totals are rounded for each line, and a pension fund bears its own VAT", () => {
  const line = { quantity: 3, unitPrice: 0.333, vatRate: 22 };
  const fees = { quantity: 1, unitPrice: 1000, vatRate: 22 };

  expect(calculateTotals([line, line])).toEqual({ imponibile: 2, imposta: 0.44, totale: 2.44 });
  expect(calculateTotals([fees], 2, { contributionAmount: 40, vatRate: 22 })).toEqual({
    imponibile: 1040,
    imposta: 228.8,
    totale: 1270.8,
  });
});

test("funds and withholdings are computed on the fee, not on expenses that are passed on", () => {
  const fee = { quantity: 2, unitPrice: 500, vatRate: 22 };
  expect(feesOf([fee, { quantity: 1, unitPrice: 100, vatNature: "N1" }, { ...fee, vatNature: "N4" }])).toBe(2000);
});

test("stamp duty is due above 77.47 euro without VAT, where neither export nor reverse charge spares it", () => {
  const due = (unitPrice: number, vatNature?: string, parts: Partial<Invoice> = {}) => {
    const lines = [{ id: "1", description: "", quantity: 1, unitPrice, vatRate: vatNature ? 0 : 22, vatNature }];
    return missingStampDuty({ cycle: "attiva", bolloVirtuale: false, lines, ...parts } as Invoice);
  };
  expect([due(77.47, "N2.2"), due(77.48, "N2.2"), due(500, "N4"), due(500)]).toEqual([0, 2, 2, 0]);
  expect([due(500, "N3.1"), due(500, "N6.3")]).toEqual([0, 0]);
  expect([due(500, "N2.2", { bolloVirtuale: true }), due(500, "N2.2", { cycle: "passiva" })]).toEqual([0, 0]);
  const pensionFund = { contributionAmount: 3, vatRate: 0, vatNature: "N2.2" } as Invoice["pensionFund"];
  expect(due(75, "N2.2", { pensionFund }), "the contribution counts").toBe(2);
});

test("a number stands for its place in its own year", () => {
  const places = ["7", " 0009 ", "12/2026", "12 / 2026", "12/2025", "FT-40", "12/A", "12/26", ""];
  expect(places.map((number) => numericInvoiceSequence(number, 2026))).toEqual([7, 9, 12, 12, 0, 0, 0, 0, 0]);
});

test("the newest document comes first, tenth before ninth", () => {
  const documents = [
    { id: "a", issueDate: "2026-01-10", number: "9" },
    { id: "b", issueDate: "2026-01-10", number: "10" },
    { id: "c", issueDate: "2025-12-31", number: "80" },
    { id: "d", issueDate: "2026-01-10", number: "9", createdAt: "2026-01-11" },
  ].map((document) => ({ year: 2026, createdAt: "2026-01-10", ...document }) as Invoice);

  expect(documents.sort(compareInvoiceDocumentsNewestFirst).map(({ id }) => id)).toEqual(["b", "d", "a", "c"]);
});
