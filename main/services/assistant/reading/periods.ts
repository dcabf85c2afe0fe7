import { addDaysIso, dateIso, daysBetween, monthLabel, todayUtc } from "../../../../shared/dates";
import { formatIsoDate } from "../text";

/** The time that a question is about. */
export interface AskedPeriod {
  /** "ottobre 2026", "questa settimana". */
  label: string;
  /** The first and the last day. */
  from: string;
  to: string;
  /** Several that are named one beside the other: "2025 e 2026". */
  parts?: AskedPeriod[];
}

export function isWithin({ from, to, parts }: AskedPeriod, date: string): boolean {
  const day = date.slice(0, 10);
  return parts ? parts.some((part) => isWithin(part, day)) : day >= from && day <= to;
}

/** The months that begin in a period, as YYYY-MM. */
export function monthsOf({ from, to, parts }: AskedPeriod): string[] {
  if (parts) return [...new Set(parts.flatMap(monthsOf))].sort();
  const months = [];
  for (let month = from.slice(0, 7); month <= to.slice(0, 7); month = monthAfter(month, 1)) months.push(month);
  return months;
}

/** Whether it is made of whole months. */
export function isOfMonths({ from, to, parts }: AskedPeriod): boolean {
  if (parts) return parts.every(isOfMonths);
  return from.endsWith("-01") && addDaysIso(to, 1).endsWith("-01");
}

export function yearAndMonth(date: string): [year: number, month: number] {
  return date.split("-").map(Number) as [number, number];
}

function monthAfter(month: string, count: number): string {
  const [year, number] = yearAndMonth(month);
  return dateIso(year, number + count, 1).slice(0, 7);
}

export function ofDays(from: string, to = from, label?: string): AskedPeriod {
  const days = from === to ? formatIsoDate(from) : `dal ${formatIsoDate(from)} al ${formatIsoDate(to)}`;
  return { label: label ?? days, from, to };
}

/** Months of a year; one out of range belongs to the year beside it. */
export function ofMonths(year: number, first: number, last = first): AskedPeriod {
  const [from, to] = [dateIso(year, first, 1), dateIso(year, last + 1, 0)];
  const [begin, end] = [from.slice(0, 7), to.slice(0, 7)];
  const isYear = begin.endsWith("-01") && end.endsWith("-12") && begin.slice(0, 4) === end.slice(0, 4);
  const isQuarter = last - first === 2 && Number(end.slice(5)) % 3 === 0;
  const label = isYear
    ? end.slice(0, 4)
    : isQuarter
      ? `${Number(end.slice(5)) / 3}° trimestre ${end.slice(0, 4)}`
      : begin === end
        ? monthLabel(begin)
        : `da ${begin.slice(0, 4) === end.slice(0, 4) ? monthLabel(begin).split(" ")[0] : monthLabel(begin)} ${/^a/.test(monthLabel(end)) ? "ad" : "a"} ${monthLabel(end)}`;
  return { label, from, to };
}

export function thisYear(): AskedPeriod {
  return ofMonths(Number(todayUtc().slice(0, 4)), 1, 12);
}

/** Where no time is said: this year, or the last twelve months while it has only just begun. */
export function usualYear(): AskedPeriod {
  return Number(todayUtc().slice(5, 7)) > 3 ? thisYear() : lastTwelveMonths();
}

export function lastTwelveMonths(): AskedPeriod {
  const today = todayUtc();
  return ofDays(addDaysIso(monthsFrom(today, -12), 1), today, "gli ultimi 12 mesi");
}

/** The same day of another month, or its last one. */
export function monthsFrom(date: string, count: number): string {
  const month = monthAfter(date, count);
  const [year, number] = yearAndMonth(month);
  const last = dateIso(year, number + 1, 0);
  return last.slice(8) < date.slice(8) ? last : `${month}${date.slice(7)}`;
}

/** "Da marzo a giugno", "dal 1 al 15 novembre", whole months as such. */
export function labelled(from: string, to: string): AskedPeriod {
  const period = ofDays(from, to);
  if (!isOfMonths(period)) return period;
  const months = monthsOf(period);
  const [year, first] = yearAndMonth(months[0]!);
  return ofMonths(year, first, first + months.length - 1);
}

/** As long a time, so many of its own lengths later. */
export function shifted(period: AskedPeriod, count: number): AskedPeriod {
  const { from, to } = period;
  if (isOfMonths(period)) {
    const length = monthsOf(period).length;
    const [year, first] = yearAndMonth(from);
    return ofMonths(year, first + count * length, first + (count + 1) * length - 1);
  }
  const days = daysBetween(from, to) + 1;
  return ofDays(addDaysIso(from, count * days), addDaysIso(to, count * days));
}

/** Months that follow on each other are one time. */
export function asOne(period: AskedPeriod): AskedPeriod {
  const whole = labelled(period.from, period.to);
  return isOfMonths(period) && monthsOf(whole).length === monthsOf(period).length ? whole : period;
}

/** Several times, one beside the other. */
export function joined(periods: AskedPeriod[]): AskedPeriod {
  const parts = [...new Map(periods.map((period) => [period.from + period.to, period])).values()].sort((one, other) =>
    one.from < other.from ? -1 : 1,
  );
  if (parts.length === 1) return parts[0]!;
  const names = parts.map(({ label }) => label);
  return {
    label: `${names.slice(0, -1).join(", ")} e ${names.at(-1)}`,
    from: parts[0]!.from,
    to: parts
      .map(({ to }) => to)
      .sort()
      .at(-1)!,
    parts,
  };
}
