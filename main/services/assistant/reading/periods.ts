import { addDaysIso, dateIso, daysBetween, monthsBetween, monthsFrom } from "../../../../shared/dates";
import type { Period } from "../query";

/** The time that a question is about. */
export interface AskedPeriod extends Period {
  /** Several that are named one beside the other: "2025 e 2026". */
  parts?: AskedPeriod[];
  /** What was spoken of before it: "a luglio?" - "e ad agosto?" - "è andata meglio?" */
  earlier?: AskedPeriod;
  /** Nobody has said it: it is what one looks at without a time. */
  isAssumed?: boolean;
}

/** The months that begin in a period, as YYYY-MM. */
export function monthsOf({ from, to, parts }: AskedPeriod): string[] {
  return parts ? [...new Set(parts.flatMap(monthsOf))].sort() : monthsBetween(from, to);
}

/** Whether it is made of whole months. */
export function isOfMonths({ from, to, parts }: AskedPeriod): boolean {
  if (parts) return parts.every(isOfMonths);
  return from.endsWith("-01") && addDaysIso(to, 1).endsWith("-01");
}

export function isYear(period: AskedPeriod): boolean {
  return !period.parts && isOfMonths(period) && monthsOf(period).length === 12;
}

export function yearAndMonth(date: string): [year: number, month: number] {
  return date.split("-").map(Number) as [number, number];
}

export function ofDays(from: string, to = from): AskedPeriod {
  return { from, to };
}

/** Months of a year; one out of range belongs to the year beside it. */
export function ofMonths(year: number, first: number, last = first): AskedPeriod {
  return { from: dateIso(year, first, 1), to: dateIso(year, last + 1, 0) };
}

/** The same time so many months later. */
export function moved(period: AskedPeriod, months: number): AskedPeriod {
  if (!isOfMonths(period)) return ofDays(monthsFrom(period.from, months), monthsFrom(period.to, months));
  const [year, first] = yearAndMonth(period.from);
  return ofMonths(year, first + months, first + months + monthsOf(ofDays(period.from, period.to)).length - 1);
}

/** As long a time, so many of its own lengths later. */
export function shifted(period: AskedPeriod, count: number): AskedPeriod {
  const { from, to } = period;
  if (isOfMonths(period)) return moved(period, count * monthsOf(ofDays(from, to)).length);
  const days = daysBetween(from, to) + 1;
  return ofDays(addDaysIso(from, count * days), addDaysIso(to, count * days));
}

/** Several times, one beside the other; months that follow on each other are one. */
export function joined(periods: readonly AskedPeriod[]): AskedPeriod {
  const parts = [...new Map(periods.map((period) => [period.from + period.to, period])).values()].sort((one, other) =>
    one.from < other.from ? -1 : 1,
  );
  if (parts.length === 1) return parts[0]!;
  const to = parts.map((part) => part.to).sort();
  return { from: parts[0]!.from, to: to.at(-1)!, parts };
}

/** Months that follow on each other are one time. */
export function asOne(period: AskedPeriod): AskedPeriod {
  const whole = ofDays(period.from, period.to);
  return isOfMonths(period) && monthsOf(whole).length === monthsOf(period).length ? whole : period;
}
