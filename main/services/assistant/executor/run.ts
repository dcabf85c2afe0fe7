import { daysBetween, latest, monthsAfter, monthsApart, todayUtc } from "../../../../shared/dates";
import { ascending } from "../../../../shared/lists";
import { ever, isEver, type Period, type Query, type Row, times } from "../query";
import { isBounded, isExact, isOfDays } from "./bounds";
import {
  arrearsOf,
  dueDay,
  isAskedApart,
  isAskedDuty,
  isOnBoth,
  isPaidInPart,
  isPastAdvance,
  isToCome,
  lateSince,
  ofAdvance,
  withoutParts,
  withRunning,
} from "./counting";
import { type Found, isForgotten, type RowsOf } from "./found";
import { emptyMonths, groupsOf, isOfAbsence, isRunning, perClient } from "./groups";
import { inTime, isWithin, matchingRows, ofInstalment, withKnownMatter } from "./matching";
import { latestCredit, nearest, ordered } from "./order";
import { regularOf } from "./regular";
import { inStateOf, isForAll, isInState, ofExchange } from "./states";
import { asksForPayment, asksForRest, daysOf, isRefund, sumOf } from "./worth";
import { arising, assumedYears, comparable, isOfPrice, yearsLater } from "./years";

// Runs any query over rows. What is open, late or owed was decided where the rows come from.

export function run(asked: Query, rowsOf: RowsOf): Found {
  // "Quanto devo in tutto?" What is still open is so whenever it arose; the taxes of months to come aren't owed yet.
  const isOfAnyTime = asked.state === "open" && isEver(asked.time);
  const found = runInTime(isOfAnyTime ? { ...asked, time: undefined } : asked, rowsOf);
  if (!isOfPrice(asked, found)) return found;
  const { rows, only } = found.query;
  return { ...found, bills: runIn({ rows, only, ask: "amount", time: ever }, rowsOf).rows };
}

function runInTime(asked: Query, rowsOf: RowsOf): Found {
  const known = runInYears(asked, rowsOf);
  for (const rule of tellingMore) {
    const other = rule(known, rowsOf);
    if (other) return "query" in other ? other : runInTime(other, rowsOf);
  }
  const nearest = known.rows.length === 0 ? nearestOf(known.query, rowsOf) : undefined;
  const isOfLastBill = !asked.time && /^bolletta\b/.test(asked.only?.matter?.[0] ?? "");
  const found = { ...known, isOfLastBill, ...(nearest && { nearest }) };
  return asked.ask === "average" && asked.per === "month"
    ? withEmptyMonths(found, asked.time !== undefined, rowsOf)
    : found;
}

/** "Bastano per gli stipendi?" Nobody owes them yet: what they came to last month is needed again. */
function withLastPaid(found: Found, rowsOf: RowsOf): Found | undefined {
  const { only, ask, rows } = found.query;
  if (ask !== "whether" || !rows.includes("money") || found.holds !== undefined) return undefined;
  const all = only?.matter ? runIn({ rows: ["payments"], only, ask: "amount" }, rowsOf).rows : [];
  const paid = all.filter(({ kind }) => !kind.includes("f24"));
  if (paid.length === 0) return undefined;
  const month = latest(paid.map(({ date = "" }) => date))!.slice(0, 7);
  const last = paid.filter(({ date }) => date?.startsWith(month));
  const query: Query = { rows: ["money", "payments"], ask: "whether", only };
  const money = matchingRows(rowsOf("money") ?? [], { rows: ["money"], ask: "amount", only });
  return { ...found, query, rows: [...money, ...last], holds: sumOf(money, query) >= sumOf(last, query) };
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
  if (!found.before || !against || !("time" in against) || others.length > 0 || !rows.every((one) => arising.has(one)))
    return undefined;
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
  if (found.before.whole.rows.length === 0 || ofKnownMonths.length === found.rows.length) return undefined;
  if (!per) return { ...found, ofKnownMonths };
  if (times.has(per)) return undefined;
  const held = runIn(found.query, (kind, when) => rowsOf(kind, when)?.filter(isKnown));
  return { ...held, ofKnownMonths: held.rows };
}

/** What tells more than what was asked: another query, or what was found held against something else. */
const tellingMore: readonly ((found: Found, rowsOf: RowsOf) => Query | Found | undefined)[] = [
  comparable,
  againstKnown,
  withLastPaid,
];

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

/** All whole months count for a mean; unless a time is said, since there is something. No month of a rent was free. */
function withEmptyMonths(found: Found, isSaid: boolean, rowsOf: RowsOf): Found {
  const { rows, time } = found.query;
  if (rows.join() === "purchases" && regularOf(found.rows)?.every === 1) return found;
  const days = isSaid ? [] : rows.flatMap((kind) => (rowsOf(kind) ?? []).flatMap(({ date }) => date ?? []));
  const [since = ""] = days.sort();
  const empty = emptyMonths(found.groups, time).filter(({ key }) => key >= since.slice(0, 7));
  return { ...found, groups: [...found.groups, ...empty].sort(ascending(({ key }) => key)) };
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

/**
 * "Chi non ha pagato l'IVA di febbraio?" While others pay that month, a quarter has more than it, and falls due later: it is
 * named beside them, and added to nothing.
 */
function ofLongerPeriods(rows: readonly Row[], { time, ask }: Query): Row[] {
  const [period, ...others] = time?.by === "taxPeriod" ? time.periods : [];
  const isVat = ({ kind, taxPeriod }: Row) => kind.includes("iva") && taxPeriod !== undefined;
  const isPart = ({ taxPeriod }: Row) => taxPeriod!.from >= period!.from && taxPeriod!.to <= period!.to;
  const ofVat = period?.from && others.length === 0 ? rows.filter(isVat) : [];
  // Whoever is behind with December's quarter hasn't paid December.
  const isBehind = ({ states }: Row) => ask === "whether" && states.includes("late");
  return ofVat.some(isPart) ? ofVat.filter((row) => !isPart(row) && !isBehind(row)) : [];
}

export function isOfWhole({ taxPeriod }: Row, periods: readonly Period[]): boolean {
  return periods.some(({ from, to }) => taxPeriod?.from === from && taxPeriod.to === to);
}

/** What is added up only for whoever asks so. */
const countedIfAsked: readonly ((row: Row, query: Query) => boolean)[] = [
  // "Che credito ho a febbraio?" while it runs
  ({ credit }, { value, time }) => value === "credit" && time !== undefined && credit !== undefined,
  isAskedApart,
  isAskedDuty,
  isPastAdvance,
  (_, { only }) => Boolean(only?.document?.length),
  (_, { ask, time }) => ask === "when" && time?.by === "taxPeriod",
  (_, { state }) => ofExchange.has(state),
  isPaidInPart,
  // "Quanto mi deve Rossi?" What he has paid on a refused invoice is taken off.
  ({ rows, left = 0 }, { state }) => rows === "sales" && state === "open" && left < 0,
];

function runIn(asked: Query, rowsOf: RowsOf): Found {
  const closed = asked.rows.filter((rows) => rowsOf(rows) === undefined);
  const sources = asked.rows.map((rows) => rowsOf(rows, asked.time) ?? []);
  const all = sources.length === 1 ? sources[0]! : sources.flat();
  const known = withKnownMatter(all, asked);
  const matching = ofAdvance(matchingRows(all, known), known);
  const query = perClient(matching, known);
  const isNamed = Boolean(query.only?.document?.length);
  // "Quando pago l'IVA di questo trimestre?" Of a firm's clients that is asked of those who pay by quarter.
  const isOfPeriod = query.ask === "when" && query.time?.by === "taxPeriod";
  const isOfHabit = query.state === "inTime" || query.state === "delayed" || query.value === "days";
  // A note is never paid late, nor does it tell how long somebody takes to pay.
  const inPeriod = ofInstalment(inTime(matching, query), query).filter(
    ({ kind }) => !isOfHabit || !kind.includes("creditNote"),
  );
  const exactly = isOfPeriod ? inPeriod.filter((row) => isOfWhole(row, query.time!.periods)) : [];
  // "Quando pago l'IVA del 2025?" is asked of what is left of it.
  const unpaid = isOfPeriod && query.state !== "paid" ? inPeriod.filter(({ states }) => states.includes("open")) : [];
  const owed = [exactly, unpaid].find(({ length }) => length > 0) ?? inPeriod;
  // The day on which something was paid is none of what is still to be paid.
  const isAllPaid = ({ states }: Row) => states.includes("paid");
  const paid = isOfPeriod && query.state === "paid" ? withoutParts(owed, query).filter(isAllPaid) : [];
  const timely = paid.length > 0 ? paid : owed;
  const { kind: ofKinds, matter } = query.only ?? {};
  const isOfPart = /^(?:secondo|saldo)$/.test(matter?.[0] ?? "");
  const isOfTax = ofKinds?.some((kind) => kind !== "f24" && kind !== "duty") || isOfPart;
  // "Chi non ha pagato l'INPS?", "quando l'ho pagata?" is asked of those, too, whose amount nobody knows.
  const isOfState = query.ask === "whether" && query.state !== "open";
  const isOfPayment = asksForPayment(query) && !timely.some(({ paidDate }) => paidDate);
  const isOfThem = query.per !== undefined || isOfState || isOfPayment;
  // What was paid later tells of a tax how it stands.
  const wasPaidSince = ({ companyId, dueDate = "" }: Row) =>
    timely.some((one) => one.companyId === companyId && one.paidDate && (one.dueDate ?? "") > dueDate);
  // Of a tax that was begun the other parts are owed in any case.
  const isOfRest = ({ duesPaid }: Row) => duesPaid !== undefined && asksForRest(query);
  const isOpen = (row: Row) =>
    !isForgotten(row) ||
    (isOfTax &&
      !wasPaidSince(row) &&
      (isOfThem || isOfRest(row) || timely.every((one) => one.isApart || isForgotten(one))));
  const longer = new Set(ofLongerPeriods(timely, query));
  const isOfDebts = asksForRest(query) && !isNamed && !ofKinds?.includes("creditNote");
  const counts = (row: Row) =>
    !longer.has(row) &&
    !isOnBoth(row, query) &&
    !(isOfDebts && isRefund(row)) &&
    ((!row.isApart && isOpen(row)) || countedIfAsked.some((rule) => rule(row, query)));
  const counted = withoutParts(timely.filter(counts), query);
  // "L'IVA di questo mese l'ho versata?", "Monviso ha versato ottobre?" Whoever pays by quarter has still to pay it with the others.
  const isOfRunningTax = (query.state === "paid" || isOfHabit) && query.time?.by === "taxPeriod" && !query.per;
  const running = isOfRunningTax ? timely.filter(({ credit }) => credit !== undefined) : [];
  const asCounted = counted.length > 0 ? counted : running;
  // "I 240 euro di Rossi li ho versati?" The others say nothing of these.
  const isOfThat = query.ask === "whether" && isExact(query) && isForAll(query.state);
  const ofAmount = isOfThat ? asCounted.filter((row) => isBounded(row, [], { ...query, state: undefined })) : [];
  const candidates = ofAmount.length > 0 ? ofAmount : asCounted;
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
    isOfRunning ? timely.filter((row) => !longer.has(row)) : [],
    query,
  ).filter((row) => isOfAbsence(query) || isOfDays(daysOf(row), query));
  const told = new Set(found);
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
  const arrears = arrearsOf(
    matching.filter((row) => !told.has(row)),
    query,
  );
  const isOfPaid = query.state === "paid" || query.state === "delayed";
  const isUnpaidTax = (row: Row) => isOfPaid && row.rows === "taxes" && row.states.includes("open");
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
    apart: timely.filter((row) => !told.has(row) && (!counts(row) || row.duesPaid || isUnpaidTax(row))),
    longer: [...longer],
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
    arrears: arrears.filter((row) => !isForgotten(row)),
    forgotten: query.state === "open" ? arrears.filter(isForgotten) : [],
    before: query.against && "time" in query.against ? earlier(query, query.against.time, rowsOf) : undefined,
  };
}

/** An earlier time as a whole, and as much of it as has passed of this one. */
export function earlier(query: Query, time: Period, rowsOf: RowsOf): Found["before"] {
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
