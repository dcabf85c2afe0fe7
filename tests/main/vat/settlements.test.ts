import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { companyVatSettlements } from "../../../main/services/vat/settlements";
import type { CashLedgerDocument, Company, Invoice, RavvedimentoCalculation } from "../../../shared/contracts";
import { books, invoice } from "../../support/books";

beforeEach(() => vi.useFakeTimers({ toFake: ["Date"], now: new Date("2026-05-10") }));
afterEach(() => vi.useRealTimers());

const monthly = { id: "alfa", ragioneSociale: "Alfa", ivaPeriodicity: "mensile" } as Company;
const quarterly: Company = { ...monthly, ivaPeriodicity: "trimestrale" };

/** An invoice that bears so much VAT. */
function withVat(vat: number, issueDate: string, cycle: Invoice["cycle"] = "attiva"): Invoice {
  const line = { id: "l1", description: "Merce", quantity: 1, unitPrice: vat / 0.2, vatRate: 20 };
  return invoice({ id: `${cycle}-${issueDate}`, issueDate, cycle, lines: [line] });
}

const paidForm = (total: number, date: string, parts: Partial<CashLedgerDocument> = {}) =>
  ({
    id: `f24-${date}`,
    companyId: "alfa",
    type: "f24",
    paymentStatus: "pagato",
    category: "",
    description: "",
    date,
    total,
    ...parts,
  }) as CashLedgerDocument;

/** What is taken off, what is to be paid, what is left: by period. */
function settlements(
  company: Company,
  invoices: Invoice[],
  cashLedgerDocuments: CashLedgerDocument[] = [],
  ravvedimentoCalculations: RavvedimentoCalculation[] = [],
) {
  const data = books({ companies: [company], invoices, cashLedgerDocuments, ravvedimentoCalculations });
  return companyVatSettlements(data, company.id).map(
    ({ period, earlierCredit, toPay, remainingCredit, isPaid }) =>
      `${period}: ${earlierCredit} ${toPay} ${remainingCredit}${isPaid ? " pagata" : ""}`,
  );
}

const year = [
  withVat(2200, "2025-12-10", "passiva"),
  withVat(500, "2026-01-10"),
  withVat(1900, "2026-03-10"),
  withVat(220, "2026-04-10"),
];

test("a credit goes from period to period until it is used up, also over the turn of the year", () => {
  const opening = ["2025-12: 0 0 2200", "2026-01: 500 0 1700", "2026-02: 0 0 1700"];
  expect(settlements(monthly, year)).toEqual([...opening, "2026-03: 1700 200 0", "2026-04: 0 220 0", "2026-05: 0 0 0"]);
  expect(settlements(quarterly, year)).toEqual(["2025-12: 0 0 2200", "2026-03: 2200 200 0", "2026-06: 0 220 0"]);
});

test("who has paid all that a period owes still has the credit", () => {
  const january = paidForm(500, "2026-02-16");
  const after = ["2026-02: 0 0 2200", "2026-03: 1900 0 300", "2026-04: 220 0 80", "2026-05: 0 0 80"];
  expect(settlements(monthly, year, [january])).toEqual(["2025-12: 0 0 2200", "2026-01: 0 500 2200 pagata", ...after]);
  // What remained after the credit is another amount.
  const march = paidForm(200, "2026-04-16", { description: "F24 IVA 2026-03" });
  expect(settlements(monthly, year, [march])[3]).toBe("2026-03: 1700 200 0 pagata");
  // Paid late, with penalty and interest.
  const late = { companyId: "alfa", taxType: "iva_periodica", period: "2026-01", taxAmount: 500, totalAmount: 506.91 };
  const ravvedimentoCalculations = [late as RavvedimentoCalculation];
  const lateForm = paidForm(506.91, "2026-03-18");
  expect(settlements(monthly, year, [lateForm], ravvedimentoCalculations)[1]).toBe("2026-01: 0 500 2200 pagata");
  expect(settlements(monthly, year, [lateForm])[1]).toBe("2026-01: 500 0 1700");
});

test("the flat rate settles nothing, and the credit of before doesn't outlive it", () => {
  const flat: Company = { ...monthly, accountingRegime: "forfettario" };
  expect(settlements(flat, year)).toEqual([]);
  const inBetween: Company = {
    ...monthly,
    accountingRegime: "ordinaria",
    earlierRegimes: [
      { accountingRegime: "ordinaria", until: "2026-01-01" },
      { accountingRegime: "forfettario", until: "2026-04-01" },
    ],
  };
  expect(settlements(inBetween, year)).toEqual(["2025-12: 0 0 2200", "2026-04: 0 220 0", "2026-05: 0 0 0"]);
});
