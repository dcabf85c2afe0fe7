/*
 * Checks the calendar of Italian VAT and the panel of deadlines that is drawn from it. The first
 * part calls the date functions with plain values. The rest puts its data into the shared
 * `appState`, then resolves a period or draws the panel and picks the telling words out of its
 * HTML with a pattern. Because that state is shared, the helpers called `shown` rebuild it on each
 * call before they choose the period.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { appState, resetAppState } from "../../../renderer/records/state";
import { renderVatDeadlines } from "../../../renderer/vat/deadlines";
import { resolveVatPeriod, vatPeriodName } from "../../../renderer/vat/periods";
import type { Company, TaxAccount, VatPeriod } from "../../../shared/contracts";
import { formatEuro } from "../../../shared/format";
import { lipeDueDate, vatDueDate, vatPeriodDueOn } from "../../../shared/vat";

test("VAT is due on the first working day from its own date on", () => {
  // Each case has a period, how often the company settles, the day of payment and that of the
  // communication. December 2026 would be due on 16 January 2027, a Saturday, so it moves to
  // Monday the 18th; its communication moves from Sunday 28 February to 1 March. The quarters are
  // named here by their middle month.
  const cases: [string, "mensile" | "trimestrale", string, string][] = [
    ["2026-05", "mensile", "2026-06-16", "2026-09-30"],
    ["2026-07", "mensile", "2026-08-20", "2026-11-30"],
    ["2026-12", "mensile", "2027-01-18", "2027-03-01"],
    // A Saturday before Easter.
    ["2022-03", "mensile", "2022-04-19", "2022-05-31"],
    ["2026-02", "trimestrale", "2026-05-18", "2026-06-01"],
    ["2026-05", "trimestrale", "2026-08-20", "2026-09-30"],
    ["2026-08", "trimestrale", "2026-11-16", "2026-11-30"],
    ["2026-11", "trimestrale", "2027-03-16", "2027-03-01"],
  ];
  for (const [period, ivaPeriodicity, payment, communication] of cases) {
    expect([vatDueDate({ ivaPeriodicity }, period), lipeDueDate(period)], period).toEqual([payment, communication]);
  }
  expect(vatPeriodName({ ivaPeriodicity: "trimestrale" }, "2026-05")).toBe("2026 Q2");

  // The way back from a day to its period depends on how the company settles: 16 January 2026 is
  // December's for a monthly one and nobody's for a quarterly one. 28 December belongs to the
  // period still running, not to an earlier one.
  const missed = ["2026-01-16", "2026-03-16", "2026-04-16", "2026-05-18", "2026-08-20", "2026-12-28"];
  const periodsOf = (ivaPeriodicity: "mensile" | "trimestrale") =>
    missed.map((date) => vatPeriodDueOn(date, { ivaPeriodicity }));
  expect(periodsOf("mensile")).toEqual(["2025-12", "2026-02", "2026-03", "2026-04", "2026-07", "2026-12"]);
  expect(periodsOf("trimestrale")).toEqual([undefined, "2025 Q4", undefined, "2026 Q1", "2026 Q2", "2026 Q4"]);
});

test("a period reaches from its first to its last day", () => {
  Object.assign(appState, { vatYear: 2028, vatMonth: 2, vatQuarter: 4 });
  const ranges = (["month", "quarter", "year", "custom"] as const).map((vatPeriodMode) => {
    // The two dates are set in every round, yet only the custom mode may follow them. Its empty
    // end reaches to 31 December. 2028 is a leap year, so February has to end on the 29th.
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

test("a period says whether its VAT is paid, still due or covered by a credit", () => {
  const companyId = "alfa";
  const company = { id: companyId, ivaPeriodicity: "mensile", accountingRegime: "ordinaria" } as Company;
  const shown = (parts: Partial<VatPeriod>, of = company) => {
    // This day lies in March 2025 and the clock isn't faked here, so an amount still to pay counts
    // as late.
    const dueDate = vatDueDate(of, "2025-02");
    const settlement = {
      companyId,
      period: "2025-02",
      dueDate,
      toPay: 0,
      remainingCredit: 0,
      earlierCredit: 0,
      ...parts,
    };
    resetAppState({ companies: [of], vatPeriods: [settlement as VatPeriod] });
    Object.assign(appState, { vatPeriodMode: "month", vatYear: 2025, vatMonth: 2 });
    return renderVatDeadlines(of).text.match(
      /attenzione|versata|credito\/ok|regime forfettario|Credito [a-z]+ [^<"]*(?=<)/g,
    );
  };
  expect(shown({ toPay: 1000 })).toEqual(["attenzione"]);
  expect(shown({ owed: 1000, paid: 1000, isPaid: true })).toEqual(["versata", "versata"]);
  // Where there was a credit before, that one is named, here 300, and not the 50 left over. The 50
  // is named only in the next case, which has no earlier credit.
  expect(shown({ toPay: 0, earlierCredit: 300, remainingCredit: 50 })).toEqual([
    "credito/ok",
    `Credito periodi precedenti ${formatEuro(300)}`,
  ]);
  expect(shown({ toPay: 0, remainingCredit: 50 })).toEqual(["credito/ok", `Credito da riportare ${formatEuro(50)}`]);
  expect(shown({}, { ...company, accountingRegime: "forfettario" })).toEqual(["regime forfettario"]);
});

test("whichever period is looked at, VAT that is overdue is in sight", () => {
  // Only `Date` is faked; timers stay real. On 20 November the VAT of October, due on the 16th, is
  // late, and that of November isn't due yet.
  vi.useFakeTimers({ now: new Date("2026-11-20T09:00:00Z"), toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const company = { id: "alfa", ivaPeriodicity: "mensile", accountingRegime: "ordinaria" } as Company;
  const settlement = (period: string, toPay: number) =>
    ({ companyId: "alfa", period, dueDate: vatDueDate(company, period), toPay }) as VatPeriod;
  const settlements = [
    settlement("2025-09", 10),
    settlement("2026-08", 20),
    settlement("2026-10", 400),
    settlement("2026-11", 600),
  ];
  const shown = (vatPeriods: VatPeriod[]) => {
    resetAppState({ companies: [company], vatPeriods });
    Object.assign(appState, { vatPeriodMode: "month", vatYear: 2026, vatMonth: 11 });
    const found = renderVatDeadlines(company).text.match(
      /Liquidazione IVA [\d/]+|da calcolare[^<]*|pronto|senza arretrati/g,
    );
    // The panel may say the same thing twice: repetitions are dropped, and the order of first
    // appearance stays.
    return [...new Set(found)];
  };
  // 10 + 20 + 400 are late, so 430 is shown although November is the month chosen; November's own
  // 600 is due in December and stays out.
  expect(shown(settlements)).toEqual(["Liquidazione IVA 11/2026", `da calcolare - ${formatEuro(430)}`]);
  expect(shown(settlements.slice(3))).toEqual(["senza arretrati", "Liquidazione IVA 11/2026", "pronto"]);
});

test("who withholds hears of what is late, also where nobody knows how much it is", () => {
  vi.useFakeTimers({ now: new Date("2026-11-20T09:00:00Z"), toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const late = (tax: string, left?: number) =>
    ({ companyId: "alfa", tax, period: "2026-10", title: `${tax} ottobre`, dueDate: "2026-10-16", left }) as TaxAccount;
  const shown = (tax: TaxAccount, withholdingAgent?: boolean) => {
    const company = { id: "alfa", ivaPeriodicity: "mensile", withholdingAgent } as Company;
    resetAppState({ companies: [company], openTaxes: [tax] });
    Object.assign(appState, { vatPeriodMode: "month", vatYear: 2026, vatMonth: 11 });
    return renderVatDeadlines(company).text.match(/versare i tributi[^.,]*|da calcolare[^<]*|senza arretrati/g);
  };
  const told = (amount = "") => ["versare i tributi scaduti (ritenute ottobre)", `da calcolare${amount}`];
  expect(shown(late("ritenute", 200))).toEqual(told(` - ${formatEuro(200)}`));
  expect(shown(late("ritenute"), true)).toEqual(told());
  // Withheld tax of unknown amount is reported only to a company marked as withholding agent,
  // while a known amount, as in the first case, needs no mark. For `inps-01` without an amount the
  // mark changes nothing.
  expect(shown(late("ritenute"))).toEqual(["senza arretrati"]);
  expect(shown(late("inps-01"), true)).toEqual(["senza arretrati"]);
});
