/*
 * Checks the arithmetic and the wording behind the balance view: totals, the slices of the donut
 * chart, and the text, colour and bar of the financial indexes. The figures are computed from
 * plain lines, and the case without a company draws the view itself. The amounts are chosen where
 * binary fractions, signs or limits could tip a result.
 */
import { expect, test } from "vitest";
import { renderBalanceView } from "../../../renderer/balance/balance-view";
import {
  buildBalanceDonutSlices,
  computeBalanceTotals,
  financialIndexMeterPercent,
  financialIndexTone,
  formatFinancialIndexValue,
} from "../../../renderer/balance/figures";
import { appState, awaitField, resetAppState } from "../../../renderer/records/state";
import type { BalanceIndex, BalanceLine, BalanceReport } from "../../../shared/contracts";
import { formatEuro } from "../../../shared/format";

const line = (code: string, amount: number): BalanceLine => ({ code, label: `Voce ${code}`, amount });

test("without a company there is no balance, and its view says what makes one", () => {
  resetAppState({});
  awaitField(appState, "balance");
  expect(String(renderBalanceView())).toContain("Il prospetto non e ancora disponibile");
});

test("totals are whole cents, with or without the line of the result", () => {
  // As floating numbers 0.1 + 0.2 is slightly more than 0.3, so exact equality holds only after
  // rounding to cents. The RIS line is the result and not a revenue: 0.8 + 0.2 gives 1, where
  // adding it would give 1.3.
  const report = {
    assets: [line("100.001", 0.1), line("120.001", 0.2)],
    liabilities: [line("PN-RIS", 0.3)],
    profitAndLoss: [line("610.001", -0.7), line("705.001", 0.8), line("705.002", 0.2), line("RIS", 0.3)],
  } as BalanceReport;
  expect(computeBalanceTotals(report)).toEqual({
    ...{ totalAssets: 0.3, totalLiabilities: 0.3, revenues: 1, costs: 0.7, result: 0.3 },
  });
  const even = { ...report, profitAndLoss: [line("610.001", -0.3), line("705.001", 0.1), line("705.002", 0.2)] };
  // Unrounded, 0.1 + 0.2 - 0.3 leaves a tiny remainder, and toBe(0) would fail on it.
  expect(computeBalanceTotals(even).result).toBe(0);
});

test("a section shows its five largest lines, and the others as one", () => {
  const lines = [10, -40, 30, 0.001, 5, 20, 4, 1].map((amount, place) => line(String(place), amount));
  // Size is judged without the sign, so -40 comes first with 40 percent. The amount of 0.001 gets
  // no slice, and the remaining 4 and 1 become ALTRO with 5.
  expect(buildBalanceDonutSlices(lines, 100).map(({ code, amount, percent }) => [code, amount, percent])).toEqual([
    ["1", -40, 40],
    ["2", 30, 30],
    ["5", 20, 20],
    ["0", 10, 10],
    ["4", 5, 5],
    ["ALTRO", 5, 5],
  ]);
  // A total below 1 does not serve as the divisor: 0.5 of 0.5 reads 50 percent, as if the total
  // were 1.
  expect(buildBalanceDonutSlices([line("a", 0.5)], 0.5)).toMatchObject([{ percent: 50 }]);
});

// The bar stays between 4 and 100, so a zero or a negative ratio still shows a sliver. A ratio
// fills it in proportion to 4: 0.5 gives 12.5 and 3 gives 75. For DEBT/EQ 3 is still amber and
// 3.01 already red. A negative ROI is red, but its bar uses the size, 12.345.
test.each<[BalanceIndex["code"], BalanceIndex["unit"], number, string, string, number]>([
  ["ROS", "%", 0, "0,0%", "green", 4],
  ["ROI", "%", -12.345, "-12,35%", "red", 12.345],
  ["DEBT/EQ", "x", 0.5, "0,50x", "green", 12.5],
  ["DEBT/EQ", "x", 3, "3,00x", "amber", 75],
  ["DEBT/EQ", "x", 3.01, "3,01x", "red", 75.25],
  ["DEBT/EQ", "x", -1, "-1,00x", "green", 4],
  ["CCN", "EUR", 250_000, formatEuro(250_000), "blue", 100],
  ["CCN", "EUR", -1, formatEuro(-1), "red", 4],
])("%s in %s of %d reads %s and is %s", (code, unit, value, text, tone, fill) => {
  const index: BalanceIndex = { code, unit, value, label: "" };
  expect([formatFinancialIndexValue(index), financialIndexTone(index)]).toEqual([text, tone]);
  // The percentages come from divisions, so they are compared with a tolerance.
  expect(financialIndexMeterPercent(index)).toBeCloseTo(fill);
});
