import {
  daysBetween,
  latest,
  mondayOf,
  monthNames,
  monthsBetween,
  quarterOf,
  todayUtc,
} from "../../../../shared/dates";
import { ascending, descending, groupBy } from "../../../../shared/lists";
import { type Kind, type Query, type Row, times } from "../query";
import { isOfAmount, isOfDays } from "./bounds";
import type { Group } from "./found";
import { madeOf, speaksOf, withheldFrom } from "./matching";
import { asksForDocuments, asksForRest, countOf, daysOf, graceDays, sumOf, withoutNotes } from "./worth";

// Rows by whom, by what and by when.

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

function quarterKey(date: string): string {
  return `${date.slice(0, 4)}-Q${quarterOf(date)}`;
}

/** Its Monday. */
function weekKey(date: string): string {
  return `${mondayOf(date)} W`;
}

/** A day, a week, a month, a quarter or a year that hasn't ended. */
export function isRunning({ key }: Group): boolean {
  const today = todayUtc();
  return [quarterKey(today), weekKey(today)].includes(key) || today.startsWith(key);
}

export function keyOf(row: Row, query: Query): string | undefined {
  const date = dateOfGroup(row, query);
  // What is paid with an F24 is paid to the State, the till is no customer, and an employee no dearest supplier.
  const isOfStaff = row.rows === "purchases" && row.kind.includes("dipendenti") && query.first;
  const isOfTill = row.kind.includes("receipt") && (row.rows === "sales" || row.rows === "collections" || isOfStaff);
  if (query.per === "party") return row.kind.includes("f24") || isOfTill ? undefined : row.partyId;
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

/** Of what was sold each line is a thing of its own. */
function byAccount(row: Row, isOfSold: boolean): Row[] {
  const { parts = [] } = row;
  if (parts.length === 0) return [row];
  const own = isOfSold ? parts.map((part) => [part]) : [...groupBy(parts, ({ account }) => account).values()];
  return own.map((some) => ({ ...madeOf(row, some), fields: { ...row.fields, account: some[0]!.account } }));
}

/** What is paid with one form was withheld from several: "di chi sono le ritenute?" */
function byPayee(row: Row): Row[] {
  const payees = [...new Set(row.fees?.flatMap(({ partyId }) => partyId ?? []))];
  const kind = row.kind.filter((one) => one !== "f24");
  return payees.length > 0
    ? payees.map((partyId) => ({ ...withheldFrom(row, { party: [partyId] }), partyId, kind }))
    : [row];
}

/** "L'IVA, importi per cliente": what has no customer is asked for by a firm, whose clients are companies. */
export function perClient(rows: readonly Row[], query: Query): Query {
  const isOfFirm = query.per === "party" && new Set(rows.map(({ companyId }) => companyId)).size > 1;
  const isOfThem = isOfFirm && !rows.some((row) => byPayee(row).some((one) => keyOf(one, query)));
  return isOfThem ? { ...query, per: "company" } : query;
}

/** The months of a time that are over, and of which there is nothing. */
export function emptyMonths(groups: readonly Group[], time: Query["time"]): Group[] {
  const known = new Set(groups.map(({ key }) => key));
  const [first = "", ...others] = [...known].sort();
  return (time?.periods ?? [])
    .flatMap(({ from, to }) => monthsBetween(from || first, to || (others.at(-1) ?? "")))
    .filter((key) => !known.has(key) && key < todayUtc().slice(0, 7))
    .map((key) => ({ key, rows: [], amount: 0, days: 0 }));
}

/** A bound on amounts is one on the sum of a group: "chi ci deve piu di 3000" asks for a debt, not for an invoice. */
export function groupsOf(rows: Row[], query: Query): Group[] {
  const { first, per, ask } = query;
  const isOfSold = per === "account" && query.rows.join() === "sales" && first !== undefined;
  const divided =
    per === "account"
      ? rows.flatMap((row) => byAccount(row, isOfSold))
      : per === "party"
        ? rows.flatMap(byPayee)
        : rows;
  const accounts = new Set(divided.map((row) => keyOf(row, query)));
  // "Carne o verdura?" Whoever names them hears of them, and of no accounts.
  const { matter = [], things = [] } = query.only ?? {};
  const isOfThings = per === "account" && (things.length > 1 || (accounts.size === 1 && matter.length > 1));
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
  // Who pays best and who pays worst is told by the mean, and by whoever has paid more often.
  const isOfHabit = query.value === "days";
  const measure = (group: Group) => {
    if (isOfHabit) return group.amount / group.rows.length;
    return asksForDocuments(query) ? count(group) : first?.of === "days" ? group.days : group.amount;
  };
  // Whoever was late once isn't the most punctual, however soon he pays on average.
  const wasLate = (group: Group) => (isOfHabit && !isPunctual(group) ? 1 : 0);
  const fewest = (group: Group) => (isOfHabit ? -count(group) : count(group));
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
    ? measured.toSorted(ascending(wasLate, measure, fewest, ({ amount }) => amount))
    : measured.toSorted(
        ascending(
          isRunningProfit,
          (group) => -measure(group),
          (group) => -count(group),
          ({ amount }) => -amount,
        ),
      );
}

/** Of payments: never late. */
export const isPunctual = ({ days }: Group) => days <= graceDays;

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

const lastDay = (rows: readonly Row[]) => latest(rows.map(({ date = "" }) => date))!;

/** "Chi non compra da sei mesi?" is asked of the days since the last time, and not of those that somebody is late. */
export function isOfAbsence({ per, first, state }: Query): boolean {
  return per === "party" && first?.which === "least" && first.of === "date" && !state;
}

/** "Chi non compra più?" is nobody who bought last month, unless all did. */
export function isOfThoseAway(query: Query): boolean {
  return isOfAbsence(query) && !query.only?.party && !query.time && !query.atLeast && !query.atMost;
}
