import { isVatQuarterly, type VatRhythm } from "../../../../shared/companies";
import { dateIso, monthLabel, quarterLabel } from "../../../../shared/dates";
import { monthOfWages } from "../../common/named-months";
import type { Period } from "../query";

// The months that something is for.

export function monthsPeriod(months: readonly string[]): Period {
  const [year, month] = months.at(-1)!.split("-").map(Number) as [number, number];
  return { from: `${months[0]}-01`, to: dateIso(year, month + 1, 0) };
}

/** "marzo 2026", or "1° trimestre 2026" for a company that pays by quarter. */
export function vatPeriodName(company: VatRhythm, period: string): string {
  return isVatQuarterly(company, period) ? quarterLabel(period) : monthLabel(period);
}

/** The month whose wages were paid. */
export function monthPaidFor(text: string, day: string): Period {
  return monthsPeriod([monthOfWages(text, day)]);
}
