import type { DateRange, MonthName } from "./contracts";

// Dates are texts YYYY-MM-DD and compare as texts; periods are texts YYYY-MM.

export const monthNames = [
  "gennaio",
  "febbraio",
  "marzo",
  "aprile",
  "maggio",
  "giugno",
  "luglio",
  "agosto",
  "settembre",
  "ottobre",
  "novembre",
  "dicembre",
];

/** The names under which the series of management control keep their months. */
export const shortMonthNames: readonly MonthName[] = monthNames.map(
  (name) => `${name[0]!.toUpperCase()}${name.slice(1, 3)}` as MonthName,
);

const day = 86_400_000;

/** No document, payment or deadline lies outside them: such a year is a slip of the keys. */
export const years = { first: 1950, last: 2100 };

function isWithinYears(date: string): boolean {
  const year = Number(date.slice(0, 4));
  return year >= years.first && year <= years.last;
}

/**
 * Whether a text names a day that books may hold: 2025-02-30 is none. Neither is 0026-02-28, which is what a date field
 * makes of the year "26", nor 9999-12-31.
 */
export function isValidIsoDate(value: unknown): value is string {
  if (typeof value !== "string" || !/^\d{4}-(0[1-9]|1[0-2])-(0[1-9]|[12]\d|3[01])$/.test(value)) return false;
  if (!isWithinYears(value)) return false;
  // Every month has 28 days.
  return value.slice(8) <= "28" || new Date(`${value}T00:00Z`).toISOString().startsWith(value);
}

export function isValidPeriod(value: unknown): value is string {
  return typeof value === "string" && /^\d{4}-(0[1-9]|1[0-2])$/.test(value) && isWithinYears(value);
}

/** A year that books are kept for. */
export function isBookYear(year: number): boolean {
  return Number.isInteger(year) && year >= 2000 && year <= 2100;
}

/** The calendar date; a month or day out of range rolls over. */
export function dateIso(year: number, month: number, dayOfMonth: number): string {
  return new Date(Date.UTC(year, month - 1, dayOfMonth)).toISOString().slice(0, 10);
}

/** The month that lies some months after that of a day or month; before it, where the count is negative. */
export function monthsAfter(time: string, count: number): string {
  const [year, month] = time.split("-").map(Number) as [number, number];
  return dateIso(year, month + count, 1).slice(0, 7);
}

/** The same day of another month, or its last one. */
export function monthsFrom(date: string, count: number): string {
  const month = monthsAfter(date, count);
  const [year, number] = month.split("-").map(Number) as [number, number];
  const last = dateIso(year, number + 1, 0);
  return last.slice(8) < date.slice(8) ? last : `${month}${date.slice(7)}`;
}

/** All months from that of one day until that of another. */
export function monthsBetween(from: string, to: string): string[] {
  const months = [];
  for (let month = from.slice(0, 7); month && month <= to.slice(0, 7); month = monthsAfter(month, 1))
    months.push(month);
  return months;
}

/** How many months later than one day another is; below zero where it comes first. */
export function monthsApart(from: string, to: string): number {
  return to < from ? 1 - monthsBetween(to, from).length : monthsBetween(from, to).length - 1;
}

/** The first and the last day of some months of a year. */
export function monthsRange(year: number, firstMonth: number, lastMonth = firstMonth): Required<DateRange> {
  return { fromDate: dateIso(year, firstMonth, 1), toDate: dateIso(year, lastMonth + 1, 0) };
}

/** Which quarter of its year a day or month lies in, from 1. */
export function quarterOf(time: string): number {
  return Math.ceil(Number(time.slice(5, 7)) / 3);
}

/** The three months of the calendar quarter that a day or month lies in. */
export function monthsOfQuarter(time: string): string[] {
  const last = quarterOf(time) * 3;
  return [last - 2, last - 1, last].map((month) => `${time.slice(0, 4)}-${String(month).padStart(2, "0")}`);
}

/** The first day of the year of a day, a period or a time. */
export function yearStart(time: string): string {
  return `${time.slice(0, 4)}-01-01`;
}

/** The calendar date in UTC, by which due dates are judged. */
export function todayUtc(): string {
  return new Date().toISOString().slice(0, 10);
}

/** The calendar date where the user is. */
export function formatLocalIsoDate(time: Date): string {
  return dateIso(time.getFullYear(), time.getMonth() + 1, time.getDate());
}

/** Today where the user is: what forms propose, and the last day that something may have happened on. */
export function localToday(): string {
  return formatLocalIsoDate(new Date());
}

/** What is no date, as old archives hold some, stays what it is. */
export function addDaysIso(date: string, days: number): string {
  const time = Date.parse(date);
  return Number.isNaN(time) ? date : new Date(time + days * day).toISOString().slice(0, 10);
}

/** The first day of the week that a day lies in. */
export function mondayOf(date: string): string {
  return addDaysIso(date, -((new Date(date).getUTCDay() + 6) % 7));
}

/** Whole days from one date to another, negative when the second is earlier. */
export function daysBetween(from: string, to: string): number {
  return Math.floor((Date.parse(to) - Date.parse(from)) / day);
}

const nationalHolidays = [
  "01-01",
  "01-06",
  "04-25",
  "05-01",
  "06-02",
  "08-15",
  "10-04",
  "11-01",
  "12-08",
  "12-25",
  "12-26",
];

/** The Monday after Easter, by the rule of Gauss for the years 1900 to 2099. */
function easterMonday(year: number): string {
  const moon = (19 * (year % 19) + 24) % 30;
  const sunday = (2 * (year % 4) + 4 * (year % 7) + 6 * moon + 5) % 7;
  const isWeekEarlier = sunday === 6 && (moon === 29 || (moon === 28 && year % 19 > 10));
  return dateIso(year, 3, 23 + moon + sunday - (isWeekEarlier ? 7 : 0));
}

function isBusinessDate(date: string): boolean {
  const weekday = new Date(date).getUTCDay();
  const isHoliday = nationalHolidays.includes(date.slice(5)) || date === easterMonday(Number(date.slice(0, 4)));
  return weekday !== 0 && weekday !== 6 && !isHoliday;
}

/**
 * The day itself, or the next that is neither on a weekend nor a national holiday. What is no date, as old archives hold
 * some, stays what it is.
 */
export function nextBusinessDate(date: string): string {
  return !isValidIsoDate(date) || isBusinessDate(date) ? date : nextBusinessDate(addDaysIso(date, 1));
}

/** The last day for what the law wants by a date: the offices wait until a business day, in August until the 20th. */
export function taxDueDate(date: string): string {
  return nextBusinessDate(date.replace(/-08-[01]\d$/, "-08-20"));
}

/** "2026-03" as "marzo 2026". */
export function monthLabel(period: string): string {
  const [year, month] = period.split("-");
  return `${monthNames[Number(month) - 1]} ${year}`;
}

/** The quarter that a day or month lies in, as "1° trimestre 2026". */
export function quarterLabel(time: string): string {
  return `${quarterOf(time)}° trimestre ${time.slice(0, 4)}`;
}

/** A month from today, the first proposal for a due date. */
export function dateOneMonthAhead(): string {
  const now = new Date();
  now.setMonth(now.getMonth() + 1);
  return formatLocalIsoDate(now);
}

/** The last of some dates, periods or times. */
export function latest(times: readonly string[]): string | undefined {
  return times.toSorted().at(-1);
}

/** For the order of a list: what has no date comes last. */
export function dateOrLast(date: string | undefined): string {
  return date || "9999-12-31";
}
