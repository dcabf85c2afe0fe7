/*
 * Calculates the dashboard from a small set of books and compares every figure, with the date
 * fixed at 10 December 2026. The first test covers the choice of month and what counts in it, the
 * second how VAT is added up across companies.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { calculateDashboardFromData } from "../../../main/services/dashboard/dashboard";
import type { CashLedgerDocument, Invoice, ManagementItem } from "../../../shared/contracts";
import { accountant, books, invoice } from "../../support/books";

// Only `Date` is replaced; real timers keep running.
beforeEach(() => vi.useFakeTimers({ toFake: ["Date"], now: new Date("2026-12-10") }));
afterEach(() => vi.useRealTimers());

test("the figures are those of the last month in which something counted", () => {
  const taking = { id: "d1", companyId: "alfa", date: "2026-03-20", direction: "entrata", type: "scontrino" };
  const item = { companyId: "alfa", date: "2026-03-20", category: "Incassi", description: "", accountCode: "700.001" };
  const exempt = (unitPrice: number) => ({ id: "l1", description: "", quantity: 1, unitPrice, vatRate: 0 });
  const data = books({
    invoices: [
      invoice(),
      invoice({ id: "f2", type: "TD04", imponibile: 100, lines: [exempt(100)] }),
      invoice({ id: "f3", cycle: "passiva", imponibile: 300, lines: [exempt(300)] }),
      invoice({ id: "f4", issueDate: "2026-03-15", state: "bozza", sdiState: "non_inviata", lines: [exempt(70)] }),
      invoice({ id: "f5", issueDate: "2026-05-15", state: "bozza", sdiState: "non_inviata" }),
      invoice({ id: "f6", issueDate: "2025-12-15", sdiState: "in_coda", companyId: "beta" }),
      invoice({ id: "f7", issueDate: "2025-12-15", state: "archiviata" }),
    ],
    cashLedgerDocuments: [{ ...taking, amount: 50, vatRate: 22 } as CashLedgerDocument],
    costRevenueItems: [
      { ...item, id: "i1", type: "ricavo", amount: 50 },
      { ...item, id: "i2", type: "costo", amount: 20 },
    ] as ManagementItem[],
  });
  // Revenue is 1,000 − 100 for the credit note + 50 = 950; the 50 appears both as a taking and as
  // a revenue item but counts once. Costs are 300 + 20 = 320, which leaves 630. VAT is 220 + 11,
  // the latter being 22% of 50. The draft of May does not move the period past March, and of seven
  // invoices only the archived one is not open.
  expect(calculateDashboardFromData(data, accountant)).toEqual({
    period: "2026-03",
    periodLabel: "marzo 2026",
    revenueMonth: 950,
    costMonth: 320,
    draftRevenue: 70,
    vatPayable: 231,
    openInvoices: 6,
    sdiAlerts: 1,
    grossMargin: 630,
    ebitda: 630,
  });
});

test("one company's VAT credit pays nothing for another", () => {
  const purchase = (companyId: string) => invoice({ id: companyId, companyId, cycle: "passiva", imposta: 220 });
  const vatOf = (...invoices: Invoice[]) => calculateDashboardFromData(books({ invoices }), accountant).vatPayable;
  // The credit of 220 does not cancel the other company's debt of 220, which would give 0. Where
  // no company owes anything, the credits add up: −220 − 220 = −440.
  expect(vatOf(invoice(), purchase("beta"))).toBe(220);
  expect(vatOf(purchase("alfa"), purchase("beta"))).toBe(-440);
});
