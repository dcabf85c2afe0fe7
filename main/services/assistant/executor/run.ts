import {
  addDaysIso,
  daysBetween,
  latest,
  mondayOf,
  monthNames,
  monthsAfter,
  monthsApart,
  monthsBetween,
  monthsFrom,
  quarterOf,
  todayUtc,
} from "../../../../shared/dates";
import { alphabetical, ascending, descending, groupBy } from "../../../../shared/lists";
import { exceeds } from "../../../../shared/money";
import {
  ever,
  isEver,
  type Kind,
  type Period,
  type Query,
  type Row,
  type RowKind,
  type RowState,
  times,
} from "../query";
import {
  inTime,
  isAdvanceOf,
  isWithin,
  madeOf,
  matchingRows,
  speaksOf,
  withheldFrom,
  withKnownMatter,
} from "./matching";
import {
  asksForDocuments,
  asksForRest,
  asksForTotal,
  countOf,
  daysOf,
  lateAmong,
  sumOf,
  withoutNotes,
  worthOf,
} from "./worth";

// Runs any query over rows. What is open, late or owed was decided where the rows come from.

/** The rows of a source, as they stood then if that is asked for; nothing where it is closed to the user. */
export type RowsOf = (rows: RowKind, time?: Query["time"]) => readonly Row[] | undefined;

export interface Group {
  /** The id of a party or company, a month, a quarter, a year, an account. */
  key: string;
  rows: Row[];
  amount: number;
  days: number;
}

export interface Found {
  /** With the time that was taken where none was said. */
  query: Query;
  /** What the user may not see: not the same as nothing. */
  closed: RowKind[];
  rows: Row[];
  /** Matches, too, but isn't added up: drafts and refused invoices, the VAT of a month that hasn't ended. */
  apart: Row[];
  groups: Group[];
  /** Of a question whether something is so. */
  holds?: boolean;
  /** What is paid was paid in time; only what is still open is late. */
  wasInTime?: boolean;
  /** What was due until now is paid: what comes next. */
  coming?: Row;
  /** Fell due before the time that was asked for, and is still open. */
  arrears: Row[];
  /** Where there is nothing of the time that is asked, what is next to it: all of one day. */
  nearest?: Row[];
  /** The earlier time as a whole, and up to the same day. */
  before?: { whole: Found; sameDays?: Found };
  /** What is held against the earlier time, where only some of its months are known: the rows of the same ones. */
  ofKnownMonths?: Row[];
  /** The books begin after the earlier time: then the year that follows is held against the one that was asked. */
  unknownBefore?: { time: Period; later?: Found };
  /** Of one thing or party: all that was ever billed, which tells what it costs each time and whether that has changed. */
  bills?: Row[];
  /** Whoever says "la bolletta della luce", and no time, means the last one. */
  isOfLastBill?: boolean;
  /** Early in a year that nobody has named, the one before. */
  lastYear?: Found;
}

/** How a document stands on its way, before anybody owes anything for it. */
const ofExchange = new Set<RowState | undefined>(["draft", "unsent", "sent", "refused", "unposted", "toCheck"]);

/** What arises over time: without a time that is said, this year's counts. */
const arising = new Set<RowKind>(["sales", "purchases", "result", "collections", "payments"]);

export function run(asked: Query, rowsOf: RowsOf): Found {
  // "Quanto devo in tutto?" What is still open is so whenever it arose; the taxes of months to come aren't owed yet.
  const isOfAnyTime = asked.state === "open" && isEver(asked.time);
  const found = runInTime(isOfAnyTime ? { ...asked, time: undefined } : asked, rowsOf);
  if (!isOfPrice(asked, found)) return found;
  const { rows, only } = found.query;
  return { ...found, bills: runIn({ rows, only, ask: "amount", time: ever }, rowsOf).rows };
}

/** "L'affitto è aumentato?", "quanto pago di affitto?", "quant'è al mese?" */
function isOfPrice({ rows, only, ask, state, time, against, value, per, first }: Query, { before }: Found): boolean {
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
  if (isGuess || !period || whole.rows.length === 0) return true;
  return period.to >= todayUtc() && monthsAfter(earlier.from, 12) === period.from.slice(0, 7);
}

function runInTime(asked: Query, rowsOf: RowsOf): Found {
  const known = runInYears(asked, rowsOf);
  const other = comparable(known, rowsOf);
  if (other) return runInTime(other, rowsOf);
  const held = known.before && againstKnown(known, rowsOf);
  if (held) return held;
  if (asked.ask === "whether" && asked.rows.includes("money") && known.holds === undefined) {
    const usual = withLastPaid(known, rowsOf);
    if (usual) return usual;
  }
  const nearest = known.rows.every(isNothing) ? nearestOf(known.query, rowsOf) : undefined;
  const isOfLastBill = !asked.time && /^bolletta\b/.test(asked.only?.matter?.[0] ?? "");
  const found = { ...known, isOfLastBill, ...(nearest && { nearest }) };
  return asked.ask === "average" && asked.per === "month"
    ? withEmptyMonths(found, asked.time !== undefined, rowsOf)
    : found;
}

/** "Bastano per gli stipendi?" Nobody owes them yet: what they came to last month is needed again. */
function withLastPaid(found: Found, rowsOf: RowsOf): Found | undefined {
  const { only } = found.query;
  const all = only?.matter ? runIn({ rows: ["payments"], only, ask: "amount" }, rowsOf).rows : [];
  const paid = all.filter(({ kind }) => !kind.includes("f24"));
  if (paid.length === 0) return undefined;
  const month = latest(paid.map(({ date = "" }) => date))!.slice(0, 7);
  const last = paid.filter(({ date }) => date?.startsWith(month));
  const query: Query = { rows: ["money", "payments"], ask: "whether", only };
  const money = matchingRows(rowsOf("money") ?? [], { rows: ["money"], ask: "amount", only });
  return { ...found, query, rows: [...money, ...last], holds: sumOf(money, query) >= sumOf(last, query) };
}

/** What can be held against each other where one of two times has nothing. */
function comparable({ query, rows, before }: Found, rowsOf: RowsOf): Query | undefined {
  const { time, against } = query;
  if (!before || !time || !against || !("time" in against)) return undefined;
  const today = todayUtc();
  const [month, last] = [today.slice(0, 7), Number(against.time.from.slice(0, 4))];
  const between = (from: number, to: number): Period => ({
    from: `${monthsAfter(month, from)}-01`,
    to: addDaysIso(`${monthsAfter(month, to)}-01`, -1),
  });
  // "La luce è aumentata rispetto all'anno scorso?" in January: the bills of two whole years tell it.
  const isOfYear = time.periods[0]?.to === `${today.slice(0, 4)}-12-31` && against.time.to === `${last}-12-31`;
  if (rows.length === 0 && before.whole.rows.length > 0 && isOfYear && month.slice(5) < "04")
    return { ...query, time: { ...time, periods: [against.time] }, against: { time: yearOf(last - 1) } };
  // Where of the twelve months before only five are known, the last five are held against them.
  const isOfTax = time.by === "taxPeriod";
  const [since = today] = (rowsOf(query.rows[0]!) ?? [])
    .flatMap(({ date, taxPeriod }) => (isOfTax ? taxPeriod?.from : date) ?? [])
    .sort();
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

/** The first month that the books of each company know. */
function firstMonths(rowsOf: RowsOf): Map<string, string> {
  const months = new Map<string, string>();
  for (const { companyId, date } of [...(rowsOf("sales") ?? []), ...(rowsOf("purchases") ?? [])]) {
    const month = date?.slice(0, 7);
    if (month && month < (months.get(companyId) ?? "9999")) months.set(companyId, month);
  }
  return months;
}

/** Books that begin in the middle of the earlier year, or after it, would make everybody grow. */
function againstKnown(found: Found, rowsOf: RowsOf): Found | undefined {
  const { time, against, per, rows, only } = found.query;
  const [period, ...others] = time?.periods ?? [];
  if (!against || !("time" in against) || others.length > 0 || !rows.every((one) => arising.has(one))) return undefined;
  const { time: earlier } = against;
  // "Da marzo in poi" has no end.
  if (!period?.from || !period.to || !earlier.from || !earlier.to) return undefined;
  const since = firstMonths(rowsOf);
  const isOfThem = (companyId: string) => !only?.company?.length || only.company.includes(companyId);
  const known = [...since].filter(([companyId]) => isOfThem(companyId));
  if (known.length > 0 && known.every(([, month]) => month > earlier.to.slice(0, 7))) {
    const next = yearsLater(period, 1);
    const isBegun = next.from <= todayUtc();
    const later = isBegun
      ? run({ ...found.query, time: { ...time!, periods: [next] }, against: { time: period } }, rowsOf)
      : undefined;
    return { ...found, unknownBefore: { time: earlier, ...(later && { later }) } };
  }
  const months = monthsApart(earlier.from, period.from);
  const isKnown = ({ date, companyId }: Row) =>
    !date || !isWithin(period, date) || monthsAfter(date, -months) >= (since.get(companyId) ?? "");
  const ofKnownMonths = found.rows.filter(isKnown);
  if (found.before!.whole.rows.length === 0 || ofKnownMonths.length === found.rows.length) return undefined;
  if (!per) return { ...found, ofKnownMonths };
  if (times.has(per)) return undefined;
  const held = runIn(found.query, (kind, when) => rowsOf(kind, when)?.filter(isKnown));
  return { ...held, ofKnownMonths: held.rows };
}

/** A tax of which nothing was owed. */
export function isNothing({ rows, states }: Row): boolean {
  return rows === "taxes" && states.includes("done");
}

function nearestOf(query: Query, rowsOf: RowsOf): Row[] | undefined {
  const { rows, state, only, time } = query;
  const [period] = time?.periods ?? [];
  // "Quanto pago a Wind?" Nothing is open, but the last bill tells it.
  const isOfKind = rows[0] !== "taxes" && (only?.party ?? only?.matter) !== undefined;
  const isAhead = !time || time.periods.every(({ to }) => to >= todayUtc());
  const last =
    isAhead && state === "open" && isOfKind && !only?.document
      ? runIn({ rows, only, ask: "amount", first: { which: "last", of: "date" } }, rowsOf).rows
      : [];
  if (!time && last.length > 0) return last;
  const isBound = (query.atLeast ?? query.atMost) !== undefined;
  if (!time || !period || time.by === "standing" || isBound) return undefined;
  // Whoever asks what was paid wants to know first what wasn't.
  const open = state === "paid" ? nearestOf({ ...query, state: "open" }, rowsOf) : undefined;
  if (open) return open;
  const by = time.by === "own" ? "own" : "due";
  const dayOf = ({ date = "", dueDate = date }: Row) => (by === "own" ? date : dueDate);
  const distance = (row: Row) =>
    Math.max(daysBetween(dayOf(row), period.from || period.to), daysBetween(period.to || period.from, dayOf(row)));
  const found = runIn({ rows, state, only, ask: "amount", time: { ...ever, by } }, rowsOf).rows;
  const isNear = (row: Row) =>
    dayOf(row) && (!state || isInState(row, state)) && !(row.rows === "taxes" && row.isApart);
  const others = found.filter(isNear).toSorted(ascending(distance));
  const next = others.filter((row) => dayOf(row) === dayOf(others[0]!));
  return [next, last].find(({ length }) => length > 0);
}

/** All whole months count for a mean, those without anything, too; unless a time is said, since there is something. */
function withEmptyMonths(found: Found, isSaid: boolean, rowsOf: RowsOf): Found {
  const { rows, time } = found.query;
  const days = isSaid ? [] : rows.flatMap((kind) => (rowsOf(kind) ?? []).flatMap(({ date }) => date ?? []));
  const [since = ""] = days.sort();
  const empty = emptyMonths(found.groups, time).filter(({ key }) => key >= since.slice(0, 7));
  return { ...found, groups: [...found.groups, ...empty].sort(ascending(({ key }) => key)) };
}

/** The months of a time that are over, and of which there is nothing. */
function emptyMonths(groups: readonly Group[], time: Query["time"]): Group[] {
  const known = new Set(groups.map(({ key }) => key));
  return (time?.periods ?? [])
    .flatMap(({ from, to }) => monthsBetween(from, to))
    .filter((key) => !known.has(key) && key < todayUtc().slice(0, 7))
    .map((key) => ({ key, rows: [], amount: 0, days: 0 }));
}

function runInYears(asked: Query, rowsOf: RowsOf): Found {
  const years = asked.time ? [] : assumedYears(asked);
  const found = runIn(years[0] ? { ...asked, time: years[0] } : asked, rowsOf);
  const isOver = ({ rows, groups }: Found) => rows.length > 0 && !(asked.per && asked.first && groups.every(isRunning));
  if (!years[1]) return found;
  const isEarly = todayUtc().slice(5, 7) < "04";
  if (isOver(found) && !isEarly) return found;
  // In January the year that is over tells more.
  const lastYear = runIn({ ...asked, time: years[1] }, rowsOf);
  if (isOver(found)) return { ...found, lastYear };
  return lastYear.rows.length > 0 ? lastYear : found;
}

function isOfWhole({ taxPeriod }: Row, periods: readonly Period[]): boolean {
  return periods.some(({ from, to }) => taxPeriod?.from === from && taxPeriod.to === to);
}

function runIn(asked: Query, rowsOf: RowsOf): Found {
  const closed = asked.rows.filter((rows) => rowsOf(rows) === undefined);
  const sources = asked.rows.map((rows) => rowsOf(rows, asked.time) ?? []);
  const all = sources.length === 1 ? sources[0]! : sources.flat();
  const known = withKnownMatter(all, asked);
  const matching = matchingRows(all, known);
  const query = perClient(matching, known);
  const isNamed = Boolean(query.only?.document?.length);
  // "Quando pago l'IVA di questo trimestre?" Of a firm's clients that is asked of those who pay by quarter.
  const isOfPeriod = query.ask === "when" && query.time?.by === "taxPeriod";
  const isOfHabit = query.state === "inTime" || query.state === "delayed" || query.value === "days";
  // A note is never paid late, nor does it tell how long somebody takes to pay.
  const inPeriod = inTime(matching, query).filter(({ kind }) => !isOfHabit || !kind.includes("creditNote"));
  const exactly = isOfPeriod ? inPeriod.filter((row) => isOfWhole(row, query.time!.periods)) : [];
  // "Quando pago l'IVA del 2025?" is asked of what is left of it.
  const unpaid = isOfPeriod && query.state !== "paid" ? inPeriod.filter(({ states }) => states.includes("open")) : [];
  const timely = [exactly, unpaid].find(({ length }) => length > 0) ?? inPeriod;
  const isOfTax = query.only?.kind?.some((kind) => kind !== "f24" && kind !== "duty");
  // "Chi non ha pagato l'INPS?" is asked of those, too, whose amount nobody knows.
  const isOfThem = query.per !== undefined || (query.ask === "whether" && query.state !== "open");
  // What was paid later tells of a tax how it stands.
  const wasPaidSince = ({ companyId, dueDate = "" }: Row) =>
    timely.some((one) => one.companyId === companyId && one.paidDate && (one.dueDate ?? "") > dueDate);
  const isOpen = (row: Row) =>
    !isForgotten(row) ||
    (isOfTax && !wasPaidSince(row) && (isOfThem || timely.every((one) => one.isApart || isForgotten(one))));
  const counts = (row: Row) =>
    (!row.isApart && isOpen(row)) ||
    // "Che credito ho a febbraio?" while it runs
    (query.value === "credit" && query.time !== undefined && row.credit !== undefined) ||
    isAskedApart(row, query) ||
    isNamed ||
    isOfPeriod ||
    ofExchange.has(query.state) ||
    isPaidInPart(row, query);
  const counted = timely.filter(counts);
  // "Quante fatture ho fatto ieri?" - two, of which none was sent yet.
  const isOfUnsent = query.ask === "number" && !query.state && !query.rows.includes("reminders");
  const candidates = counted.length === 0 && isOfUnsent ? timely : counted;
  // Whether the last one was paid is asked of that one, whatever the others are.
  const isOfLast = (query.ask === "whether" || query.ask === "why") && query.first?.which === "last";
  const { holds, decisive } = inStateOf(
    isOfLast ? nearest(candidates, { ...query, state: undefined }) : candidates,
    isOfPeriod ? { ...query, state: undefined } : query,
  );
  // What falls due then has the VAT of the time that still runs, too.
  const isOfRunning = isOfTax || query.time?.by === "due" || query.first?.which === "next";
  const found = withRunning(
    isOfLast ? decisive : nearest(latestCredit(decisive, query), query),
    isOfRunning ? timely : [],
    query,
  ).filter((row) => isOfAbsence(query) || isOfDays(daysOf(row), query));
  // "Devo pagare l'IVA?" is asked of the next one, too.
  const isOfNext =
    query.ask === "whether" && query.state === "open" && decisive.length === 0 && sumOf(found, query) > 0;
  // "Chi mi ha dato 500 euro?" is asked of a payment, not of a sum.
  const exact = isExact(query) ? found.filter((row) => isBounded(row, [], { ...query, per: undefined })) : undefined;
  const bounds = exact && { atLeast: undefined, atMost: undefined };
  const { after = 0, count = Number.POSITIVE_INFINITY } = query.first ?? {};
  const groups = query.per ? groupsOf(exact ?? found, { ...query, ...bounds }).slice(after, after + count) : [];
  const inOrder = ordered(
    found.filter((row) => isBounded(row, groups, query)),
    query,
  );
  const rows = query.per || query.first?.of === "date" ? inOrder : inOrder.slice(after, after + count);
  // A document that is named by its number alone is either sold or bought, and so is most that is named by what it is.
  const isEither = isNamed || (query.rows.join() === "sales,purchases" && query.only?.matter !== undefined);
  const kinds = isEither && matching.length > 0 ? [...new Set(matching.map((row) => row.rows))] : query.rows;
  const isBound = (query.atLeast ?? query.atMost) !== undefined;
  // "Cosa c'è da fare oggi?" What is due next week is told as such.
  const isOfToday =
    query.rows.join() === "work" && query.time?.by === "due" && query.time.periods[0]?.to === todayUtc();
  return {
    query: { ...query, rows: kinds },
    closed,
    rows,
    wasInTime:
      query.state === "inTime" &&
      candidates.some(({ paidDate }) => paidDate) &&
      rows.length > 0 &&
      rows.every(({ states }) => states.includes("open")),
    apart: timely.filter((row) => !counts(row) && !found.includes(row)),
    groups,
    // "Mi aveva già dato 5000 euro?"
    holds: query.ask === "whether" && isBound && !isForAll(query.state) ? rows.length > 0 : isOfNext || holds,
    coming: isOfToday
      ? matching.filter(({ dueDate = "" }) => dueDate > todayUtc()).sort(ascending(dueDay))[0]
      : holds && query.ask === "whether" && query.state === "paid"
        ? [...candidates.filter((row) => isToCome(row, query)), ...lateSince(matching, query)].sort(
            ascending(dueDay),
          )[0]
        : undefined,
    arrears: arrearsOf(
      matching.filter((row) => !isForgotten(row) && !found.includes(row)),
      query,
    ),
    before: query.against && "time" in query.against ? earlier(query, query.against.time, rowsOf) : undefined,
  };
}

const dueDay = ({ dueDate = "" }: Row) => dueDate;
const isToCome = ({ rows, states }: Row, { first }: Query) =>
  states.includes("open") && (rows === "taxes" || (rows === "sales" && !first));

/** "L'F24 di gennaio è pagato?" That of December was paid then; January's VAT fell due later, and is still open. */
function lateSince(rows: readonly Row[], { time }: Query): Row[] {
  const until = time?.by === "due" ? latest(time.periods.map(({ to }) => to)) : undefined;
  const isLate = (row: Row) => row.rows === "taxes" && row.states.includes("late") && !isForgotten(row);
  return until ? rows.filter((row) => isLate(row) && dueDay(row) > until) : [];
}

/** "La prossima IVA?", "quanta IVA pago a dicembre?" What comes next is that of the time that still runs. */
function withRunning(found: Row[], rows: readonly Row[], { state, time, first, value, ask }: Query): Row[] {
  const today = todayUtc();
  const isAhead = (row: Row) => (row.dueDate ?? "") >= today;
  const isOfNext = !time && (first?.which === "next" || (ask !== "why" && found.length === 0));
  if ((state && state !== "open") || value || !(isOfNext || time)) return found;
  const known = new Set(found);
  const running = rows.filter(
    (row) => row.rows === "taxes" && row.isApart && row.left !== undefined && isAhead(row) && !known.has(row),
  );
  const [next] = running.toSorted(ascending(({ dueDate = "" }) => dueDate));
  // "La prossima tassa?" The balance of June is known in March, but April's VAT comes before it, if any is left to pay.
  const ahead = found.filter((row) => isAhead(row) && !row.isApart);
  const isBefore = next && exceeds(next.left!, 0) && ahead.every(({ dueDate = "" }) => next.dueDate! < dueDate);
  if (isOfNext && ahead.length > 0 && !isBefore) return found;
  if (isOfNext) return next ? [next] : found;
  const all = [...found, ...running];
  // An advance is a part of its VAT: what that comes to has it, what is left of both doesn't. One to come is no VAT yet.
  const isPart = (row: Row) =>
    row.restDue !== undefined && all.some((other) => isAdvanceOf(row, other) || (row.isApart && !other.restDue));
  return state ? all : all.filter((row) => !isPart(row));
}

/**
 * What counts only for whoever asks for it: the advance of December before its period has begun, where its time is said,
 * and closings that nobody has begun.
 */
function isAskedApart({ rows, states, isApart, dueDate = "" }: Row, { time, only, state }: Query): boolean {
  if (!isApart || !states.includes("open")) return false;
  if (rows === "work") return only?.kind?.includes("closure") === true;
  // Until the VAT of last December is paid, nobody means the advance of the next one.
  const isNear = dueDate.slice(0, 7) < monthsAfter(todayUtc(), 10);
  return rows === "taxes" && state === "open" && (time !== undefined || (only?.matter !== undefined && isNear));
}

/** A tax of the calendar that is long due, and of which nobody has said anything: it is told only to whoever asks for it. */
export function isForgotten({ rows, states, left, kind }: Row): boolean {
  return rows === "taxes" && states.includes("late") && left === undefined && !kind.includes("duty");
}

/** What was paid of a tax counts before all of it is. */
function isPaidInPart({ paid = 0 }: Row, { state, ask }: Query): boolean {
  return state === "paid" && ask !== "whether" && ask !== "why" && paid > 0;
}

/** Of a year that has only just begun nobody learns how things usually go: means and bests are those of whole months. */
function lastTwelveMonths({ ask, per, first }: Query): Query["time"] {
  const today = todayUtc();
  const isOfWhole = ask === "average" || (per && first);
  const to = isOfWhole ? addDaysIso(`${today.slice(0, 7)}-01`, -1) : today;
  return { periods: [{ from: `${monthsAfter(today, -12)}-01`, to }], by: "own" };
}

/** The same days so many years later; what has no end has none then either. */
export function yearsLater({ from, to }: Period, years: number): Period {
  return { from: monthsFrom(from, 12 * years), to: to && monthsFrom(to, 12 * years) };
}

export function yearOf(year: number): Period {
  return { from: `${year}-01-01`, to: `${year}-12-31` };
}

/** This year and the one before, for what arises over time. */
function assumedYears(query: Query): Query["time"][] {
  const { rows, state, ask, only, first, per, value, against } = query;
  if (isExact(query)) return [];
  const isOfEvents =
    (ask === "whether" && !rows.includes("result")) || ask === "when" || ask === "why" || Array.isArray(ask);
  const isOver = state === undefined || state === "sent" || state === "paid";
  if (!rows.every((one) => arising.has(one)) || !isOver || isOfEvents || only?.document?.length) return [];
  if (first?.of === "date" || per === "year" || (against && "limit" in against)) return [];
  // What somebody has bought in all is told with what he has this year.
  if (isOfSomebody(query)) return [];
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

function quarterKey(date: string): string {
  return `${date.slice(0, 4)}-Q${quarterOf(date)}`;
}

/** Its Monday. */
function weekKey(date: string): string {
  return `${mondayOf(date)} W`;
}

/** A day, a week, a month, a quarter or a year that hasn't ended. */
function isRunning({ key }: Group): boolean {
  const today = todayUtc();
  return [quarterKey(today), weekKey(today)].includes(key) || today.startsWith(key);
}

/** Rows whose source knows no such state aren't bound by it: what is in the bank is neither open nor paid. */
function isInState(row: Row, state: RowState | undefined): boolean {
  const { rows, states } = row;
  // What is still open is in time as long as its day isn't past.
  const isLate = !states.includes("done") && daysOf(row) > 0;
  if (state === "inTime") return !isLate;
  if (state === "delayed") return isLate;
  if (state === "posted") return !states.includes("unposted");
  return !state || states.includes(state) || rows === "money" || rows === "companies" || rows === "parties";
}

/**
 * Whoever asks what was paid in July, while nothing was, hears what there is of July: no amount would sound as if there
 * was nothing to pay.
 */
function inStateOf(candidates: Row[], query: Query): { holds?: boolean; decisive: Row[] } {
  const { ask, state, only, time } = query;
  if (!state) return { decisive: candidates };
  if (ask === "whether" && query.rows.includes("money")) return isEnough(candidates, query);
  const isNarrow = time !== undefined || (only?.party ?? only?.document ?? only?.matter) !== undefined;
  // What is paid isn't late any more, but may have been.
  const isOver = isNarrow && candidates.every(({ states }) => !states.includes("open"));
  // "Mi ha dato qualcosa?" is asked of what he still owes; whoever owes nothing has paid it all.
  const owed = candidates.filter(({ states }) => states.includes("open"));
  if (ask === "whether" && state === "inPart")
    return owed.length > 0 ? judged(owed, state) : judged(candidates, "paid");
  if (ask === "whether" || ask === "why") {
    // "Ho pagato l'INPS?" Nobody has paid yet what isn't due for weeks.
    const soon = addDaysIso(todayUtc(), 20);
    const isFar = ({ rows, states, dueDate = "" }: Row) =>
      rows === "taxes" && states.includes("open") && dueDate > soon;
    // "Rossi ha fatto il bonifico?" It came two days ago; what he has got since isn't due yet.
    const isOfOne = only?.party?.length === 1 && !time && candidates.every(({ rows }) => rows === "sales");
    const arrived = state === "paid" && isOfOne ? lastArrived(candidates) : undefined;
    if (arrived) return { holds: true, decisive: [arrived] };
    const due = state === "paid" ? candidates.filter((row) => !isFar(row)) : candidates;
    const found = judged(due.length > 0 ? due : candidates, state === "late" && isOver ? "delayed" : state);
    // "Ci sono fatture scartate a luglio?" Whatever else there is of July has nothing to do with it.
    const isOfAnybody = Object.keys(only ?? {}).every((part) => part === "company");
    const isOfAny = ofExchange.has(state) && !isForAll(state) && isOfAnybody && !query.first;
    return isOfAny && !found.holds ? { ...found, decisive: [] } : found;
  }
  // "Chi paga sempre puntuale?" is who was never late.
  const late = query.per && state === "inTime" ? candidates.filter((row) => !isInState(row, state)) : [];
  const wasLate = new Set(late.map((row) => keyOf(row, query)));
  // What all of it comes to has the credit notes in it, a single invoice hasn't.
  const isOfSum = state === "late" && !only?.document && (!query.first || (query.per && query.first.of === "amount"));
  const setOff = new Set(isOfSum ? lateAmong(candidates) : []);
  const found = candidates.filter(
    (row) => (isInState(row, state) || isPaidInPart(row, query) || setOff.has(row)) && !wasLate.has(keyOf(row, query)),
  );
  if (found.length > 0 || !isNarrow || candidates.length === 0) return { decisive: found };
  // "Di quanto è in ritardo?" may be asked of what isn't, or isn't any more.
  if (state === "late") return judged(candidates, isOver ? "delayed" : state);
  // "Quanto manca sulla 2?" - it is paid.
  if (state === "open" && only?.document) return { holds: false, decisive: candidates };
  return isForAll(state) ? { holds: false, decisive: candidates } : { decisive: found };
}

/** What a customer has paid lately, if all that he still owes falls due later. */
function lastArrived(rows: readonly Row[]): Row | undefined {
  const today = todayUtc();
  const open = rows.filter(({ states }) => states.includes("open"));
  const [last] = rows.filter(({ paidDate }) => paidDate).toSorted(descending(({ paidDate = "" }) => paidDate));
  const isAhead =
    open.length > 0 && open.every(({ dueDate = "", states }) => dueDate > today && !states.includes("inPart"));
  return isAhead && last && last.paidDate! >= addDaysIso(today, -15) ? last : undefined;
}

/** "Riesco a pagare i fornitori?" is asked of what is in the bank and what is owed. */
function isEnough(candidates: Row[], query: Query): { holds?: boolean; decisive: Row[] } {
  const rows = candidates.filter((row) => isInState(row, query.state));
  const [owned, owed] = [rows.filter(isMoney), rows.filter((row) => !isMoney(row) && row.rows !== "sales")];
  // Of wages that aren't in the data nobody knows it.
  const isKnown = owed.length > 0 || !query.only?.matter?.length;
  return { holds: isKnown ? sumOf(owned, query) >= sumOf(owed, query) : undefined, decisive: rows };
}

function isTrade({ rows }: Row): boolean {
  return rows === "sales" || rows === "purchases";
}

function isMoney({ rows }: Row): boolean {
  return rows === "money";
}

function isForAll(state: RowState | undefined): boolean {
  return state === "paid" || state === "sent" || state === "posted" || state === "done" || state === "inTime";
}

/** Whether anybody follows how it stands in this. */
function isFollowed({ rows, states }: Row, state: RowState): boolean {
  if (rows !== "sales" && rows !== "purchases") return true;
  return state === "sent" ? states.some((one) => ofExchange.has(one)) : states.length > 0;
}

/** What is done only if all of it is so; anything else as soon as one is. The rows that decide it are told. */
function judged(all: Row[], state: RowState): { holds?: boolean; decisive: Row[] } {
  // "Abbiamo pagato tutto?", "sono partite tutte?" Nobody owes a pay slip in the journal, or sends a shop's takings.
  const followed = all.filter((row) => isFollowed(row, state));
  const rows = isForAll(state) && followed.length > 0 ? followed : all;
  // What nobody has asked for or begun isn't done.
  if (rows.length === 0) return { holds: state === "done" ? false : undefined, decisive: [] };
  // Of whom nothing was owed, he has paid it.
  const isSuch = (row: Row) => isInState(row, state) || (state === "paid" && row.states.includes("done"));
  const such = rows.filter(isSuch);
  const others = rows.filter((row) => !isSuch(row));
  // Whoever asks what came in hears of that, and of what is missing.
  const isOfPapers = rows.every((row) => row.rows === "requests");
  if (isForAll(state))
    return { holds: others.length === 0, decisive: isOfPapers ? rows : others.length > 0 ? others : such };
  // Of a few invoices that aren't late it is told how they stand, of all that there are it isn't.
  const open =
    state === "late" || state === "delayed" ? others.filter(({ states }) => states.includes("open")) : others;
  const few = [open, others].find(({ length }) => length > 0 && length <= 5) ?? [];
  return { holds: such.length > 0, decisive: such.length > 0 ? such : few };
}

/** A credit passes from one period to the next: the last one that is over has it all. */
function latestCredit(rows: Row[], { value, per }: Query): Row[] {
  if (value !== "credit") return rows;
  // "In che mesi ero a credito?"
  if (per === "month") return rows.filter(({ credit }) => credit);
  const byCompany = groupBy(
    rows.filter(({ credit }) => credit !== undefined),
    ({ companyId }) => companyId,
  );
  const last = [...byCompany.values()].map((own) => own.toSorted(descending(({ dueDate = "" }) => dueDate))[0]!);
  // "Chi è a credito?" is asked of those alone.
  return last.length > 1 ? last.filter(({ credit }) => credit) : last;
}

// Order

function dayOf({ dueDate, date, rows }: Row, query: Query): string {
  const isDue = asksForRest(query) || query.time?.by === "due" || query.rows.includes("taxes");
  return (isDue ? (dueDate ?? date) : date) ?? (rows === "work" ? todayUtc() : "");
}

/** "When" without a time is the next day ahead; if there is none, what is overdue. Of what has happened it is the last. */
function nearest(found: Row[], query: Query): Row[] {
  const { ask, first, time } = query;
  // "Il mio primo cliente" has bought something, and what comes next has a day.
  const dated = first?.of === "date" ? found.filter(({ date, dueDate }) => date ?? dueDate) : [];
  const rows = dated.length > 0 ? dated : found;
  const asksForDay = ask === "when" && !time;
  const { after = 0, count = 1 } = first ?? {};
  // "Fatture da inviare" - "entro quando?" All are told, the most urgent one first.
  if (ask === "when" && query.state === "unsent") return rows;
  if (first?.which === "least" && first.of === "date" && !query.per)
    return rows.toSorted(ascending((row) => dayOf(row, query))).slice(after, after + count);
  const today = todayUtc();
  if (first?.which === "last" || (asksForDay && rows.every(({ rows: of }) => arising.has(of)) && !asksForRest(query))) {
    // The last tax is none that is still ahead, nor one of which nothing was owed.
    const over = rows.filter((row) => !row.states.includes("done") && dayOf(row, query) <= today);
    const last = asksForRest(query) || over.length === 0 ? rows : over;
    // "L'ultima fattura di Rossi" is no credit note, nor is the last one made a till receipt, unless there is nothing else.
    const others: Kind[] =
      query.rows[0] === "sales" || query.per === "party" ? ["creditNote", "receipt"] : ["creditNote"];
    const isOther = (kind: Kind) => others.includes(kind) && !query.only?.kind?.includes(kind);
    const billed = last.filter(({ kind }) => !kind.some(isOther));
    return (billed.length > 0 ? billed : last)
      .toSorted(descending((row) => dayOf(row, query)))
      .slice(after, after + count);
  }
  if (first?.which !== "next" && !asksForDay) return rows;
  // "Quando arrivano i prossimi soldi?" What has to be given back isn't among them.
  const isNote = ({ kind }: Row) => kind.includes("creditNote") && !query.only?.kind?.includes("creditNote");
  const billed = query.only?.document ? rows : rows.filter((row) => !isNote(row));
  const inOrder = (billed.length > 0 ? billed : rows).toSorted(ascending((row) => dayOf(row, query)));
  const days = new Set(inOrder.map((row) => dayOf(row, query)).filter((day) => day >= today));
  // "Quale pago per primo?" Of what is late it is the oldest.
  const all = first?.which === "next" && query.state === "late" ? inOrder.map((row) => dayOf(row, query)) : [];
  const next = [...days, ...new Set(all)][after];
  // "Le prossime tre scadenze"
  if (next && first?.count) return inOrder.filter((row) => dayOf(row, query) >= next).slice(0, first.count);
  if (next) return inOrder.filter((row) => dayOf(row, query) === next);
  // Of old dates without an amount nobody knows whether they are open: then the rule tells when the next one is.
  return inOrder.every(({ rows: of, left }) => of === "taxes" && left === undefined) ? [] : inOrder;
}

function ordered(rows: Row[], query: Query): Row[] {
  const { first, state, ask, time } = query;
  const isRegister = rows.every(({ rows: kind }) => kind === "parties" || kind === "companies");
  if (isRegister && !first && !time) return rows.toSorted(alphabetical(({ title }) => title));
  // A draft has no such day yet.
  if (ask === "when" && state === "unsent") return rows.toSorted(ascending(({ sendBy = "9999" }) => sendBy));
  if (!first || first.of === "date") {
    const day = (row: Row) => dayOf(row, query);
    // Whoever has to pay is told first of what has an amount.
    const isUnknown = ({ rows: of, left }: Row) => (of === "taxes" && left === undefined ? 1 : 0);
    // "Fatture pagate in ritardo" are first of all those that are paid.
    const isUnpaid = ({ states }: Row) => (state === "delayed" && ask !== "whether" && states.includes("open") ? 0 : 1);
    return rows.toSorted(
      asksForRest(query) || query.time?.by === "due" ? ascending(isUnknown, day) : descending(isUnpaid, day),
    );
  }
  const measure = (row: Row) => (first.of === "days" ? daysOf(row) : worthOf(row, query));
  // A credit note is no small invoice.
  const isNote = ({ kind }: Row) => (kind.includes("creditNote") ? 1 : 0);
  return rows.toSorted(first.which === "least" ? ascending(isNote, measure) : descending(measure));
}

// Groups

const ofMonths = new Set<Kind>(["iva", "ritenute"]);

/** What is still open comes in when it falls due, whenever it was billed. */
export function isByDueDay({ rows, state, time }: Pick<Query, "rows" | "state" | "time">): boolean {
  return asksForRest({ state }) && time?.by !== "own" && rows.every((one) => one === "sales" || one === "purchases");
}

/** "Di che mesi ho l'IVA arretrata?" What is due in July is that of June. */
function dateOfGroup({ rows, date, dueDate, taxPeriod, kind, states }: Row, { time, only, per, state }: Query) {
  // "Crediti per mese", "cosa devo pagare giorno per giorno?"
  if (time?.by === "due" || (per === "day" && state === "open") || isByDueDay({ rows: [rows], state, time }))
    return dueDate;
  const isOfMonth = only?.kind?.every((one) => ofMonths.has(one)) ?? states.includes("late");
  return isOfMonth && per !== "day" && kind.some((one) => ofMonths.has(one)) ? (taxPeriod?.to ?? date) : date;
}

function keyOf(row: Row, query: Query): string | undefined {
  const date = dateOfGroup(row, query);
  // What is paid with an F24 is paid to the State, and the till is no customer.
  if (query.per === "party") return row.kind.includes("f24") || row.kind.includes("receipt") ? undefined : row.partyId;
  if (query.per === "company") return row.companyId;
  if (query.per === "account") return row.fields?.account;
  if (query.per === "day") return date;
  if (query.per === "week") return date && weekKey(date);
  if (query.per === "year") return date?.slice(0, 4);
  if (query.per === "quarter") return date && quarterKey(date);
  return date?.slice(0, 7);
}

/** Of several things that were said that one which a row is about, whichever of its names it has. */
function thingOf({ title, partyName, matter: own }: Row, { only }: Query): string | undefined {
  const { matter = [], things = matter } = only ?? {};
  const place = matter.findIndex((name) => speaksOf([name], [title, partyName, ...own].join(" ")));
  return things.findLast((thing) => matter.indexOf(thing) <= place);
}

/** A time tells no thing apart: "Canone di marzo 2026". */
const ofOneTime = new RegExp(
  String.raw`(?: (?:di|del|dal|al))?(?: \d{1,2})? (?:(?:${monthNames.join("|")})(?: 20\d\d)?|(?:\d{1,2}/)?20\d\d)\b`,
  "gi",
);

/** "Cosa vendo di più?" The accounts of revenues say little: the lines name what was sold. */
function soldAs({ parts, fields, kind }: Row): string | undefined {
  if (kind.includes("creditNote")) return undefined;
  const [part, ...others] = parts ?? [];
  const text = part && others.length === 0 ? part.matter.slice(1).join(", ") : fields?.purpose;
  return text?.replace(ofOneTime, "") || fields?.account;
}

function byAccount(row: Row): Row[] {
  return (
    row.parts?.map((part) => ({ ...madeOf(row, [part]), fields: { ...row.fields, account: part.account } })) ?? [row]
  );
}

/** What is paid with one form was withheld from several: "di chi sono le ritenute?" */
function byPayee(row: Row): Row[] {
  const payees = [...new Set(row.fees?.flatMap(({ partyId }) => partyId ?? []))];
  const kind = row.kind.filter((one) => one !== "f24");
  return payees.length > 0 ? payees.map((partyId) => ({ ...withheldFrom(row, [partyId]), partyId, kind })) : [row];
}

/** "L'IVA, importi per cliente": what has no customer is asked for by a firm, whose clients are companies. */
function perClient(rows: readonly Row[], query: Query): Query {
  const isOfFirm = query.per === "party" && new Set(rows.map(({ companyId }) => companyId)).size > 1;
  const isOfThem = isOfFirm && !rows.some((row) => byPayee(row).some((one) => keyOf(one, query)));
  return isOfThem ? { ...query, per: "company" } : query;
}

/** A bound on amounts is one on the sum of a group: "chi ci deve piu di 3000" asks for a debt, not for an invoice. */
function groupsOf(rows: Row[], query: Query): Group[] {
  const { first, per, ask } = query;
  const divided = per === "account" ? rows.flatMap(byAccount) : per === "party" ? rows.flatMap(byPayee) : rows;
  const accounts = new Set(divided.map((row) => keyOf(row, query)));
  // "Carne o verdura?" Whoever names them hears of them, and of no accounts.
  const { matter = [], things = [] } = query.only ?? {};
  const isOfThings = per === "account" && (things.length > 1 || (accounts.size === 1 && matter.length > 1));
  const isOfSold = per === "account" && query.rows.join() === "sales" && first !== undefined;
  const nameOf = (row: Row) => (isOfThings ? thingOf(row, query) : isOfSold ? soldAs(row) : keyOf(row, query));
  const groups = [...groupBy(divided, nameOf)].flatMap(([key, own]): Group[] => {
    if (!key) return [];
    const days = isOfAbsence(query) ? daysBetween(lastDay(own), todayUtc()) : Math.max(...own.map(daysOf));
    const group = { key, rows: own, amount: sumOf(own, query), days };
    return isOfAmount(group.amount, query) && (!isOfAbsence(query) || isOfDays(days, query)) ? [group] : [];
  });
  const isOfTime = times.has(per);
  // A month that runs is no worst one, but may be the best already.
  const isRanked = isOfTime && ((first && first.which !== "most") || ask === "average");
  const over = groups.filter((group) => !isRanked || !isRunning(group));
  // Since there is something, a month without anything is the worst one.
  const isOfWorst = per === "month" && first?.which === "least" && !query.state;
  const [since = ""] = groups.map(({ key }) => key).sort();
  const empty = isOfWorst ? emptyMonths(groups, query.time).filter(({ key }) => since && key > since) : [];
  const measured = askedAbout(over.length > 0 ? [...over, ...empty] : groups, query);
  if (isOfTime && !first) return measured.toSorted(ascending(({ key }) => key));
  // "Chi devo sollecitare per primo?", and "chi non compra più?" begins with whoever was last seen longest ago.
  const dayOfGroup = ({ rows: own }: Group) =>
    asksForRest(query) ? own.map(({ dueDate = "" }) => dueDate).sort()[0]! : lastDay(own);
  if (first?.of === "date" && !isOfTime) return measured.toSorted(ascending(dayOfGroup));
  const count = ({ rows: own }: Group) => countOf(withoutNotes(own));
  const measure = (group: Group) =>
    asksForDocuments(query) ? count(group) : first?.of === "days" ? group.days : group.amount;
  // "Chi non ha pagato?" is first of all who is late.
  const late = ({ rows: own }: Group) =>
    sumOf(
      own.filter(({ states }) => states.includes("late")),
      query,
    );
  if (query.state === "open" && !first) return measured.toSorted(descending(late, measure));
  // Wages are booked at the end of a month: until then it looks better than those that are over.
  const isRunningProfit = (group: Group) => (isOfTime && query.rows.includes("result") && isRunning(group) ? 1 : 0);
  return first?.which === "least"
    ? measured.toSorted(ascending(measure, count, ({ amount }) => amount))
    : measured.toSorted(
        ascending(
          isRunningProfit,
          (group) => -measure(group),
          (group) => -count(group),
          ({ amount }) => -amount,
        ),
      );
}

/** After so many days without anything somebody doesn't come any more. */
export const longAway = 183;

/** Those of the groups that are asked about. */
function askedAbout(groups: Group[], query: Query): Group[] {
  const { rows, per, value, first } = query;
  const away = isOfThoseAway(query) ? groups.filter(({ days }) => days >= longAway) : [];
  if (away.length > 0) return away;
  // "Quali clienti pagano tardi?" is none who pays in time.
  const isOfLate = value === "days" && first?.which === "most" && per === "party";
  const late = isOfLate ? groups.filter(({ amount }) => amount > 0) : [];
  if (late.length > 0) return late;
  // Nothing is earned with a supplier.
  const isOfMargin = rows.join() === "result" && per === "party";
  return isOfMargin ? groups.filter((group) => group.rows.some(({ kind }) => kind.includes("revenue"))) : groups;
}

/** Rows of a group that is left out have no part in the total. */
function isBounded(row: Row, groups: readonly Group[], query: Query): boolean {
  const isOfSome = query.per !== undefined && query.first?.count !== undefined;
  if (!query.atLeast && !query.atMost && !isOfSome) return true;
  if (query.per) return groups.some(({ rows }) => rows.some(({ id }) => id === row.id));
  // "Quella da 610 euro" is told with its VAT or without. Any other is held against what its line shows.
  const isOfTotal = isTrade(row) && !query.value && !asksForRest(query);
  const shown = isOfTotal ? row.total : worthOf(row, query);
  const amounts = isExact(query) ? [shown, row.net, row.total] : [shown];
  return amounts.some((amount) => isOfAmount(amount, query));
}

function isExact({ atLeast, atMost }: Query): boolean {
  return atLeast?.amount !== undefined && atLeast.amount === atMost?.amount;
}

function isOfAmount(amount: number, { rows, atLeast, atMost }: Query): boolean {
  // "Mesi in perdita"
  if (atMost?.amount === 0 && rows.join() === "result") return amount < 0;
  return (
    amount >= (atLeast?.amount ?? Number.NEGATIVE_INFINITY) && amount <= (atMost?.amount ?? Number.POSITIVE_INFINITY)
  );
}

const lastDay = (rows: readonly Row[]) => latest(rows.map(({ date = "" }) => date))!;

/** "Chi non compra da sei mesi?" is asked of the days since the last time, and not of those that somebody is late. */
function isOfAbsence({ per, first, state }: Query): boolean {
  return per === "party" && first?.which === "least" && first.of === "date" && !state;
}

/** "Chi non compra più?" is nobody who bought last month, unless all did. */
export function isOfThoseAway(query: Query): boolean {
  return isOfAbsence(query) && !query.only?.party && !query.time && !query.atLeast && !query.atMost;
}

/** "Chi ha scaduti da oltre 60 giorni?" is asked of these alone, whatever else he owes. */
function isOfDays(days: number, { atLeast, atMost }: Query): boolean {
  return days >= (atLeast?.days ?? Number.NEGATIVE_INFINITY) && days <= (atMost?.days ?? Number.POSITIVE_INFINITY);
}

// Beside what was asked

/** Whoever asks what he has to pay this month, or what comes next, hears of what he hasn't paid before. */
function arrearsOf(matching: Row[], { time, state, ask, first }: Query): Row[] {
  const isOfNext = !time && (ask === "when" || first?.which === "next");
  const starts = isOfNext ? todayUtc() : time?.periods.map(({ from }) => from).sort()[0];
  if (state !== "open" || (time && time.by !== "due") || !starts) return [];
  // "Non ancora scaduti" leaves them out.
  if (time?.periods.every(({ from, to }) => from === todayUtc() && to === "")) return [];
  return lateAmong(
    matching.filter(({ isApart, left = 0, dueDate = "" }) => !isApart && (left < 0 || dueDate < starts)),
  );
}

/** An earlier time as a whole, and as much of it as has passed of this one. */
function earlier(query: Query, time: Period, rowsOf: RowsOf): Found["before"] {
  const { against: _, ...same } = query;
  const by = query.time?.by ?? "own";
  const whole = run({ ...same, time: { periods: [time], by } }, rowsOf);
  const today = todayUtc();
  const running = query.time?.periods.find((period) => isWithin(period, today) && period.to > today);
  const months = running ? monthsApart(time.from, running.from) : 0;
  const sameDay = `${monthsAfter(today, -months)}${today.slice(7)}`;
  if (!running || !isWithin(time, sameDay)) return { whole };
  const sameDays = run({ ...same, time: { periods: [{ from: time.from, to: sameDay }], by } }, rowsOf);
  // The VAT of a month, or of its quarter, is known as a whole alone.
  // The bill of a month comes on any of its days.
  const isOfBills = (query.only?.matter ?? query.only?.party) !== undefined && sameDays.rows.length === 0;
  const isWhole = isOfBills || (by === "taxPeriod" && sumOf(sameDays.rows, query) === sumOf(whole.rows, query));
  return isWhole ? { whole } : { whole, sameDays };
}
