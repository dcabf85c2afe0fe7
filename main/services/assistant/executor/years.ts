import { addDaysIso, monthsAfter, monthsApart, monthsFrom, todayUtc } from "../../../../shared/dates";
import type { Period, Query, RowKind } from "../query";
import { isExact } from "./bounds";
import type { Found, RowsOf } from "./found";
import { asksForTotal } from "./worth";

// The time that is meant where none was said.

export function yearOf(year: number): Period {
  return { from: `${year}-01-01`, to: `${year}-12-31` };
}

export const isWholeYear = ({ from, to }: Period) => to === `${from.slice(0, 4)}-12-31` && from.endsWith("-01-01");

/** A time of which nothing is still to come. */
export const isOver = (time: Query["time"]) => time?.periods.every(({ to }) => to !== "" && to < todayUtc()) ?? false;

export const isOfToday = (time: Query["time"]) =>
  time?.periods.every(({ from, to }) => from === to && to === todayUtc()) ?? false;

/** The same days so many years later; what has no end has none then either. */
export function yearsLater({ from, to }: Period, years: number): Period {
  return { from: monthsFrom(from, 12 * years), to: to && monthsFrom(to, 12 * years) };
}

/** What arises over time: without a time that is said, this year's counts. */
export const arising = new Set<RowKind>(["sales", "purchases", "result", "collections", "payments"]);

/** Of a year that has only just begun nobody learns how things usually go: means and bests are those of whole months. */
function lastTwelveMonths({ ask, per, first }: Query): Query["time"] {
  const today = todayUtc();
  // "Chi mi fa lavorare di più?" In June this month counts, too.
  const isOfBest = per === "party" && first?.of === "amount" && today.slice(5, 7) !== "01";
  const isOfWhole = ask === "average" || (per && first && !isOfBest);
  const to = isOfWhole ? addDaysIso(`${today.slice(0, 7)}-01`, -1) : today;
  return { periods: [{ from: `${monthsAfter(today, -12)}-01`, to }], by: "own" };
}

/** This year and the one before, for what arises over time. */
export function assumedYears(query: Query): Query["time"][] {
  const { rows, state, ask, only, first, per, value, against } = query;
  if (isExact(query)) return [];
  const isOfEvents =
    (ask === "whether" && !rows.includes("result")) || ask === "when" || ask === "why" || Array.isArray(ask);
  const isOver = state === undefined || state === "sent" || state === "paid";
  if (!rows.every((one) => arising.has(one)) || !isOver || isOfEvents || only?.document?.length) return [];
  if (first?.of === "date" || per === "year" || (against && "limit" in against)) return [];
  // What somebody has bought in all is told with what he has this year, and his largest invoice is that of all.
  if (isOfSomebody(query) || (only?.party && first?.of === "amount" && !per)) return [];
  // "Chi ha pagato tutto?" Whoever owes something of last year hasn't.
  if (state === "paid" && per === "party") return [];
  const year = Number(todayUtc().slice(0, 4));
  // Held against another time, the last twelve months would have a part of it.
  if (against) return [{ periods: [yearOf(year)], by: "own" }];
  const isOfUsual =
    ask === "average" || first !== undefined || per !== undefined || value === "days" || value === "share";
  if (isOfUsual && todayUtc().slice(5, 7) < "07") return [lastTwelveMonths(query)];
  return [year, year - 1].map((one) => ({ periods: [yearOf(one)], by: "own" }));
}

/** The total of one customer or supplier. */
export function isOfSomebody(query: Query): boolean {
  const { only } = query;
  return asksForTotal(query) && Boolean(only?.party?.length) && !only?.matter;
}

/** "L'affitto è aumentato?", "quanto pago di affitto?", "quant'è al mese?" */
export function isOfPrice(
  { rows, only, ask, state, time, against, value, per, first }: Query,
  { before }: Found,
): boolean {
  const isOfOne = only?.matter !== undefined || only?.party?.length === 1;
  const isOfTrade = rows.every((kind) => kind === "purchases" || kind === "payments" || kind === "sales");
  if (!isOfOne || !isOfTrade || only?.document || value) return false;
  if (ask === "average") return !time && !first && per !== "day" && per !== "week";
  if (state || per) return false;
  if (against) return before !== undefined && "time" in against && isOfLastYear(time, against, before);
  return !time && !first && (ask === "amount" || ask === "number") && !rows.includes("sales");
}

/** Whoever names two times that are over, or August and November, asks for no price of today. */
function isOfLastYear(
  time: Query["time"],
  { time: earlier, isGuess }: { time: Period; isGuess?: boolean },
  { whole }: NonNullable<Found["before"]>,
): boolean {
  const [period] = time?.periods ?? [];
  if (isGuess || !period) return true;
  return whole.rows.length > 0 && period.to >= todayUtc() && monthsAfter(earlier.from, 12) === period.from.slice(0, 7);
}

/** What can be held against each other where one of two times has nothing. */
export function comparable({ query, rows, before }: Found, rowsOf: RowsOf): Query | undefined {
  const { time, against } = query;
  if (!before || !time || !against || !("time" in against)) return undefined;
  const today = todayUtc();
  const [month, last] = [today.slice(0, 7), Number(against.time.from.slice(0, 4))];
  const between = (from: number, to: number): Period => ({
    from: `${monthsAfter(month, from)}-01`,
    to: addDaysIso(`${monthsAfter(month, to)}-01`, -1),
  });
  const isOfTax = time.by === "taxPeriod";
  const [since = today] = (rowsOf(query.rows[0]!) ?? [])
    .flatMap(({ date, taxPeriod }) => (isOfTax ? taxPeriod?.from : date) ?? [])
    .sort();
  // "La luce è aumentata rispetto all'anno scorso?" in January: the bills of two whole years tell it.
  const isOfYear = time.periods[0]?.to === `${today.slice(0, 4)}-12-31` && against.time.to === `${last}-12-31`;
  if (rows.length === 0 && before.whole.rows.length > 0 && isOfYear && month.slice(5) < "04" && since < `${last}`)
    return { ...query, time: { ...time, periods: [against.time] }, against: { time: yearOf(last - 1) } };
  // Where of the twelve months before only five are known, the last five are held against them.
  const unknown = monthsApart(against.time.from, since);
  const [period] = time.periods;
  if (unknown > 0 && before.whole.rows.length > 0 && period && !against.time.from.endsWith("01-01")) {
    const later = ({ from, to }: Period) => ({ from: `${monthsAfter(from, unknown)}-01`, to });
    return { ...query, time: { ...time, periods: [later(period)] }, against: { time: later(against.time) } };
  }
  // Whoever keeps his books here for a year has no other yet.
  if (against.isGuess && before.whole.rows.length === 0)
    return { ...query, time: { ...time, periods: [between(-6, 0)] }, against: { time: between(-12, -6) } };
  return undefined;
}
