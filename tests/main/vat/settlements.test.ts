import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { companyVatSettlements } from "../../../main/services/vat/settlements";
import type { CashLedgerDocument, Company, Invoice } from "../../../shared/contracts";
import { vatDueDate } from "../../../shared/vat";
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
function settlements(company: Company, invoices: Invoice[], cashLedgerDocuments: CashLedgerDocument[] = []) {
  const data = books({ companies: [company], invoices, cashLedgerDocuments });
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

test("VAT is due on the 16th, in August on the 20th, and never on a day without banks", () => {
  const cases: [Company, string, string][] = [
    [monthly, "2026-05", "2026-06-16"],
    [monthly, "2026-07", "2026-08-20"],
    [monthly, "2026-12", "2027-01-18"],
    // A Saturday before Easter.
    [monthly, "2022-03", "2022-04-19"],
    [quarterly, "2026-01", "2026-05-18"],
    [quarterly, "2026-05", "2026-08-20"],
    [quarterly, "2026-09", "2026-11-16"],
    [quarterly, "2026-11", "2027-03-16"],
  ];
  for (const [company, period, expected] of cases) expect(vatDueDate(company, period), period).toBe(expected);
});
