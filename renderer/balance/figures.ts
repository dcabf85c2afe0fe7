import type { BalanceIndex, BalanceLine, BalanceReport } from "../../shared/contracts";
import { formatAmount, formatEuro } from "../../shared/format";
import { descending } from "../../shared/lists";
import { roundMoney, sumMoney } from "../../shared/money";
import type { Tone } from "../ui/components";

// What the page adds up of a balance.

function amountOf({ amount }: BalanceLine): number {
  return amount;
}

/** Revenues and costs, without the line of their result. */
export function economicLines({ profitAndLoss }: BalanceReport): BalanceLine[] {
  return profitAndLoss.filter(({ code }) => code !== "RIS");
}

export type BalanceTotals = ReturnType<typeof computeBalanceTotals>;

/** A year that ends at zero has no line of its result. */
export function computeBalanceTotals(report: BalanceReport) {
  const lines = economicLines(report);
  const revenues = sumMoney(lines, ({ amount }) => Math.max(0, amount));
  const costs = sumMoney(lines, ({ amount }) => Math.max(0, -amount));
  return {
    totalAssets: sumMoney(report.assets, amountOf),
    totalLiabilities: sumMoney(report.liabilities, amountOf),
    revenues,
    costs,
    result: report.profitAndLoss.find(({ code }) => code === "RIS")?.amount ?? roundMoney(revenues - costs),
  };
}

interface BalanceSlice extends BalanceLine {
  percent: number;
  /** Several lines that are too small to be shown one by one. */
  isOther?: true;
}

const shownSlices = 5;

/** The largest lines of a section, and the others together. */
export function buildBalanceDonutSlices(lines: BalanceLine[], total: number): BalanceSlice[] {
  const whole = Math.max(1, Math.abs(total));
  const slice = (line: BalanceLine) => ({ ...line, percent: (Math.abs(line.amount) / whole) * 100 });
  const sorted = lines
    .filter(({ amount }) => roundMoney(amount) !== 0)
    .sort(descending(({ amount }) => Math.abs(amount)));
  const others = sorted.slice(shownSlices);
  const slices: BalanceSlice[] = sorted.slice(0, shownSlices).map(slice);
  if (others.length === 0) return slices;
  const amount = sumMoney(others, (line) => Math.abs(line.amount));
  return [...slices, { ...slice({ code: "ALTRO", label: "Altre voci", amount }), isOther: true }];
}

// Indexes

const upToTwoDecimals = new Intl.NumberFormat("it-IT", { minimumFractionDigits: 1, maximumFractionDigits: 2 });

export function formatFinancialIndexValue({ value, unit }: BalanceIndex): string {
  if (unit === "EUR") return formatEuro(value);
  return unit === "x" ? `${formatAmount(value)}x` : `${upToTwoDecimals.format(value)}%`;
}

export function financialIndexTone({ code, value }: BalanceIndex): Tone {
  if (code === "DEBT/EQ") return value <= 1 ? "green" : value <= 3 ? "amber" : "red";
  if (value < 0) return "red";
  return code === "CCN" ? "blue" : "green";
}

/** How much of its ring an index fills. */
export function financialIndexMeterPercent({ value, unit }: BalanceIndex): number {
  const fill = { "%": Math.abs(value), x: value * 25, EUR: Math.abs(value) / 1000 }[unit];
  return Math.min(100, Math.max(4, fill));
}
