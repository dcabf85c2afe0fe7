import { expect, test } from "vitest";
import { calculateTotals } from "../../shared/amounts";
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
