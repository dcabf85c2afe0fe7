import { expect, test } from "vitest";
import { lipeDeadline } from "../../../renderer/records/invoices";
import { appState, resetAppState } from "../../../renderer/records/state";
import { renderVatDeadlines } from "../../../renderer/vat/deadlines";
import { resolveVatPeriod, settledPeriodLabel, vatPaymentDueDate, vatPeriodDueOn } from "../../../renderer/vat/periods";
import type { CashLedgerDocument, Company, RavvedimentoCalculation, VatRegisterEntry } from "../../../shared/contracts";

test("VAT is due on the first working day from its own date on", () => {
  const cases: [string, "mensile" | "trimestrale", string, string][] = [
    ["2026-05", "mensile", "2026-06-16", "2026-09-30"],
    ["2026-12", "mensile", "2027-01-18", "2027-03-01"],
    ["2026-02", "trimestrale", "2026-05-18", "2026-06-01"],
    ["2026-05", "trimestrale", "2026-08-20", "2026-09-30"],
    ["2026-08", "trimestrale", "2026-11-16", "2026-11-30"],
    ["2026-11", "trimestrale", "2027-03-16", "2027-03-01"],
  ];
  for (const [period, ivaPeriodicity, payment, communication] of cases) {
    expect([vatPaymentDueDate(period, { ivaPeriodicity }).date, lipeDeadline(period)], period).toEqual([
      payment,
      communication,
    ]);
  }
  expect(settledPeriodLabel({ ivaPeriodicity: "trimestrale" }, "2026-05")).toBe("2026 Q2");

  const missed = ["2026-01-16", "2026-03-16", "2026-04-16", "2026-05-18", "2026-08-20"];
  const periodsOf = (ivaPeriodicity: "mensile" | "trimestrale") =>
    missed.map((date) => vatPeriodDueOn(date, { ivaPeriodicity }));
  expect(periodsOf("mensile")).toEqual(["2025-12", "2026-02", "2026-03", "2026-04", "2026-07"]);
  expect(periodsOf("trimestrale")).toEqual([undefined, "2025 Q4", undefined, "2026 Q1", "2026 Q2"]);
});

test("a period reaches from its first to its last day", () => {
  Object.assign(appState, { vatYear: 2028, vatMonth: 2, vatQuarter: 4 });
  const ranges = (["month", "quarter", "year", "custom"] as const).map((vatPeriodMode) => {
    Object.assign(appState, { vatPeriodMode, vatFromDate: "2028-01-15", vatToDate: "" });
    const { fromDate, toDate, label } = resolveVatPeriod();
    return `${label}: ${fromDate} ${toDate}`;
  });
  expect(ranges).toEqual([
    "02/2028: 2028-02-01 2028-02-29",
    "2028 Q4: 2028-10-01 2028-12-31",
    "2028: 2028-01-01 2028-12-31",
    "15/1/2028 - 31/12/2028: 2028-01-15 2028-12-31",
  ]);
});

test("VAT that was paid late is paid, and under the flat rate none is due", () => {
  const companyId = "alfa";
  const company = { id: companyId, ivaPeriodicity: "mensile", accountingRegime: "ordinaria" } as Company;
  const sale = { companyId, date: "2025-02-10", registerType: "vendite", vat: 1000 } as VatRegisterEntry;
  const late = {
    companyId,
    taxType: "iva_periodica",
    period: "2025-02",
    totalAmount: 1013.82,
  } as RavvedimentoCalculation;
  const form = { companyId, type: "f24", paymentStatus: "pagato", date: "2025-04-15", total: 1013.82 };
  const verdict = (shown: Company, ravvedimentoHistory: RavvedimentoCalculation[]) => {
    const cashDocuments = [form as CashLedgerDocument];
    resetAppState({
      companies: [shown],
      vatRegisters: [sale],
      vatLiquidations: [],
      cashDocuments,
      ravvedimentoHistory,
    });
    Object.assign(appState, { vatPeriodMode: "month", vatYear: 2025, vatMonth: 2 });
    return /attenzione|versata|regime forfettario/.exec(renderVatDeadlines(shown).text)?.[0];
  };
  expect(verdict(company, [])).toBe("attenzione");
  expect(verdict(company, [late])).toBe("versata");
  expect(verdict({ ...company, accountingRegime: "forfettario" }, [])).toBe("regime forfettario");
});
