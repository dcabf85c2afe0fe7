import { monthLabel, monthsAfter, monthsBetween, todayUtc } from "../../../../shared/dates";
import { groupBy } from "../../../../shared/lists";
import type { AiContext } from "../context";
import { isForgotten, isNothing, type RowsOf } from "../executor/found";
import { inOne } from "../executor/matching";
import { run } from "../executor/run";
import { asksForRest } from "../executor/worth";
import { ever, movedFor, type Period, type Query, type Row, type RowKind, times } from "../query";
import { monthsPeriod } from "../rows/months";
import { companyName, listed, whatWasRead } from "../writer/labels";
import { listOf, rowLine } from "../writer/rows";
import { tell } from "../writer/tell";
import { namedIn, type Told } from "../writer/told";
import { nextTo } from "../writer/verdict";

// What never arrived is unknown, and no month without sales.

const documentsIn = (rowsOf: RowsOf) => [...(rowsOf("sales") ?? []), ...(rowsOf("purchases") ?? [])];

function firstMonth(rows: readonly Row[]): string {
  const [first = ""] = rows.flatMap(({ date }) => date ?? []).sort();
  return first.slice(0, 7);
}

/** The first month of which a company has no documents at all, neither bought nor sold, though that month is over. */
export function missingSince(rowsOf: RowsOf): Map<string, string> {
  const over = monthsAfter(todayUtc(), -1);
  return new Map(
    [...groupBy(documentsIn(rowsOf), ({ companyId }) => companyId)].flatMap(([companyId, own]) => {
      const last = own.reduce((latest, { date = "" }) => (date > latest ? date : latest), "").slice(0, 7);
      return last && last < over ? [[companyId, monthsAfter(last, 1)]] : [];
    }),
  );
}

/** Months before that of which a company has none either, though the firm has asked for them. */
function missingMonths(rowsOf: RowsOf): Map<string, string[]> {
  const known = new Set(documentsIn(rowsOf).map(({ companyId, date = "" }) => `${companyId} ${date.slice(0, 7)}`));
  const awaited = (rowsOf("requests") ?? []).filter(({ states }) => states.includes("missing"));
  const ofCompanies = groupBy(awaited, ({ companyId }) => companyId);
  return new Map(
    [...ofCompanies].map(([companyId, own]) => {
      const months = new Set(own.flatMap(({ taxPeriod }) => taxPeriod?.from.slice(0, 7) ?? []));
      const isMissing = (month: string) => month < todayUtc().slice(0, 7) && !known.has(`${companyId} ${month}`);
      return [companyId, [...months].filter(isMissing).sort()];
    }),
  );
}

/** Whether nothing of a month has come from any of these. */
function neverCame(rowsOf: RowsOf, companies: readonly string[]): (month: string) => boolean {
  const [ended, awaited] = [missingSince(rowsOf), missingMonths(rowsOf)];
  return (month) => companies.every((id) => month >= (ended.get(id) ?? "9999") || awaited.get(id)?.includes(month));
}

/** What is worked out from documents. */
const ofDocuments: ReadonlySet<RowKind> = new Set([
  ...(["sales", "purchases", "result", "taxes", "collections", "payments", "requests"] as const),
]);

function isOfAll({ rows, only = {} }: Query): boolean {
  const isOfOne = (only.party ?? only.document ?? only.matter) !== undefined;
  const isOfVat = rows[0] !== "taxes" || (only.kind ?? ["iva"]).some((kind) => kind === "iva" || kind === "f24");
  return !isOfOne && isOfVat && rows.every((kind) => ofDocuments.has(kind));
}

/** Whether a time that ends on a day has something of a month, or of what comes after it. */
const reaches = (to: string, month: string) => to === "" || to >= `${month}-01`;

/** Of whom which months are missing: "di febbraio 2026 e da maggio 2026". */
function missingIn({ rows, time, only }: Query, rowsOf: RowsOf, context: AiContext): { id: string; when: string }[] {
  const since = missingSince(rowsOf);
  const before = rows.includes("requests") ? new Map<string, string[]>() : missingMonths(rowsOf);
  const isSaid = (month: string) =>
    !time || (time.by !== "due" && time.periods.some(({ from, to }) => from <= `${month}-31` && reaches(to, month)));
  // Who has sent nothing for a year has most likely left: only whoever names him hears of it.
  const earliest = only?.company ? "" : monthsAfter(todayUtc(), -12);
  return (only?.company ?? [...context.companies.keys()]).flatMap((id) => {
    const last = since.get(id) ?? "";
    const months = (before.get(id) ?? []).filter((month) => isSaid(month) && (!last || month < last));
    const isTouched = last && last >= earliest && (!time || time.periods.some(({ to }) => reaches(to, last)));
    const whens = [
      ...months.map((month) => `di ${monthLabel(month)}`),
      ...(isTouched ? [`da ${monthLabel(last)}`] : []),
    ];
    return whens.length > 0 ? [{ id, when: listed(whens) }] : [];
  });
}

/** "Ruota è a posto?" Said before the answer: of whom nothing has come since when. */
export function missingBefore(query: Query, rowsOf: RowsOf, context: AiContext): string | undefined {
  const { rows, state, only } = query;
  // "Chi non manda più i documenti?" That none was asked for isn't that none is missing.
  const areAsked = rows.includes("requests");
  // What was collected late or refused is known all the same, and who owes money owes it; that nobody does isn't.
  const isOfStanding = asksForRest(query) || (state === "paid" && query.ask === "whether");
  const isOfClient = context.companyCount === 1 || isOfAll(query);
  const isOfRest = isOfStanding && rows.every((kind) => movedFor[kind]) && !only?.document && !query.against;
  const isNothingLeft =
    isOfClient && isOfRest && !run(query, rowsOf).rows.some(({ states }) => states.includes("open"));
  const isOfKnown = state && state !== "paid" && state !== "inTime" && rows[0] !== "taxes" && !areAsked;
  if (!isNothingLeft && (!isOfAll(query) || isOfKnown || query.amounts?.length)) return undefined;
  const missing = missingIn(query, rowsOf, context);
  const [first] = missing;
  if (!first) return undefined;
  const named = missing.slice(0, most).map(({ id, when }) => `di ${companyName(id, context)} ${when}`);
  const others = missing.length > most ? [`di altri ${missing.length - most}`] : [];
  const said =
    context.firmClients === 1
      ? `${first.when[0]!.toUpperCase()}${first.when.slice(1)} non c'è nessun documento`
      : `Nessun documento ${listed([...named, ...others])}`;
  return areAsked ? `${said}.` : `${said}: la risposta conta solo quello che è arrivato.`;
}

/** "L'IVA di settembre è pagata?" Of a time from which nothing has come nobody knows whether there was any. */
export function withoutPapers(query: Query, rowsOf: RowsOf, context: AiContext): Told | undefined {
  const { rows, time, against, first } = query;
  const isOfOne = context.companyCount === 1 && !rows.includes("requests") && isOfAll(query);
  if (!isOfOne || !time || time.by === "due") return undefined;
  const isMissing = neverCame(rowsOf, [...context.companies.keys()]);
  // A year that runs is held against the one before as far as it has come.
  const isOfMissing = ({ from, to }: Period) =>
    from !== "" && to !== "" && (against ? to : from) <= todayUtc() && monthsBetween(from, to).every(isMissing);
  const asked = [...time.periods, ...(against && "time" in against ? [against.time] : [])];
  const periods = asked.filter(isOfMissing);
  // "Maggio è peggio di aprile?" Of what is held against each other all have to be known.
  if (periods.length === 0 || (periods.length < asked.length && !first && !against)) return undefined;
  const ofMissing: Query = { ...query, against: undefined, time: { ...time, periods } };
  const found = run(ofMissing, rowsOf);
  if (!found.rows.every(isNothing) || found.apart.length > 0) return undefined;
  const told = found.rows.map((row) => rowLine(row, context)).join("; ") || whatWasRead(ofMissing, context);
  const text = [`Non si può dire, mancano i documenti. ${told}.`, ...nextTo(found, context)];
  return { text: text.join("\n"), named: namedIn(found.rows), actions: [] };
}

const moving: ReadonlySet<RowKind> = new Set(["sales", "purchases", "result", "collections", "payments"] as const);

/** "A marzo 2025 quanto avevo fatturato?" Nobody knows what there was before the first document of a company. */
export function beforeFirstPaper(query: Query, rowsOf: RowsOf, context: AiContext): Told | undefined {
  const { rows, time, against } = query;
  if (context.companyCount > 1 || time?.by !== "own" || against || !rows.every((kind) => moving.has(kind)))
    return undefined;
  const begun = firstMonth(documentsIn(rowsOf));
  if (!time.periods.every(({ to }) => to !== "" && to < `${begun}-01`)) return undefined;
  const found = run(query, rowsOf);
  if (found.rows.length > 0 || found.apart.length > 0) return undefined;
  const why = `Non si può dire: i documenti cominciano da ${monthLabel(begun)}.`;
  const text = [`${why} ${whatWasRead(query, context)}.`, ...nextTo(found, context)].join("\n");
  return { text, named: {}, actions: [] };
}

/** What is late, and the taxes of which nobody knows whether they were paid. */
export function lateOf(kinds: readonly RowKind[], rowsOf: RowsOf): Row[] {
  const late = kinds.flatMap((kind) => run({ rows: [kind], state: "late", ask: "amount" }, rowsOf).rows);
  return [...late, ...run({ rows: ["taxes"], state: "paid", ask: "amount" }, rowsOf).apart.filter(isForgotten)];
}

/** "È a posto?" Of whom nothing has come for months that can't be told, but what is late already. */
export function standingUnknown(
  rowsOf: RowsOf,
  context: AiContext,
  kinds: readonly RowKind[] = ["requests", "taxes", "sales", "purchases"],
): Told | undefined {
  const [since] = missingSince(rowsOf).values();
  if (!since || since >= monthsAfter(todayUtc(), -1) || context.companyCount > 1) return undefined;
  const late = lateOf(kinds, rowsOf);
  const open = late.length > 0 ? ["È scaduto:", ...listOf(late, (row) => rowLine(row, context))] : [];
  // Whoever owes a tax isn't in order, whatever else may come.
  const opening = late.some((row) => row.rows === "taxes" && !isForgotten(row))
    ? "Ci sono ritardi, e"
    : "Non si può dire:";
  const text = [`${opening} mancano i documenti da ${monthLabel(since)}.`, ...open].join("\n");
  return { text, named: namedIn(late), actions: [] };
}

const ofStanding: ReadonlySet<Query["state"]> = new Set(["paid", "inTime", "late"] as const);

/** "Ha versato tutto?", "è in pari con l'IVA?" What is late already answers by itself. */
export function paidUnknown(query: Query, rowsOf: RowsOf, context: AiContext): Told | undefined {
  const { rows, ask, state, time, only } = query;
  const isOfStanding = ask === "whether" && ofStanding.has(state) && !time;
  if (rows.join() !== "taxes" || !isOfStanding || !isOfAll(query)) return undefined;
  const isLate = run({ ...query, state: "late", ask: "amount" }, rowsOf).rows.length > 0;
  // "È a posto?" is read as whether the taxes are paid, and asked of more than those.
  const isOfMore = state !== "late" && !only?.kind;
  return isLate ? undefined : standingUnknown(rowsOf, context, isOfMore ? undefined : ["requests", "taxes"]);
}

/** Of more than these nobody would read it. */
const most = 5;

/** "Il mese più debole?", "in media al mese?" Months of which nothing has come are no months without sales. */
export function ofKnownMonths(query: Query, rowsOf: RowsOf): Query {
  const { rows, only, per, ask, first, time } = query;
  const isRanked = per !== undefined && times.has(per) && (ask === "average" || first?.which === "least");
  if (!isRanked || !rows.every((kind) => ofDocuments.has(kind)) || time?.by === "taxPeriod") return query;
  // "Il mese più fiacco dell'asilo?" Only one of several clients may have sold such things.
  const found = run({ rows, only, ask: "amount", time: ever }, rowsOf).rows;
  const companies = [...new Set(found.map(({ companyId }) => companyId))];
  const isMissing = neverCame(rowsOf, companies);
  // Without a time it is the last year of which there is something.
  const last = monthsBetween(monthsAfter(todayUtc(), -36), todayUtc()).findLast((month) => !isMissing(month));
  if (!last) return query;
  const lastYear = isMissing(monthsAfter(todayUtc(), -1)) && [{ from: `${monthsAfter(last, -11)}-01`, to: "" }];
  const asked = time?.periods ?? (lastYear || run(query, rowsOf).query.time?.periods) ?? [];
  const begun = firstMonth((rowsOf(rows[0]!) ?? []).filter(({ companyId }) => companies.includes(companyId)));
  const months = asked.flatMap(({ from, to }) => monthsBetween(from, to || todayUtc())).filter((one) => one >= begun);
  const known = months.filter((month) => !isMissing(month));
  if (known.length === 0 || known.length === months.length) return query;
  return { ...query, time: { periods: inOne(known.map((month) => monthsPeriod([month]))), by: "own" } };
}

/** "Il mese in cui ha lavorato meno quest'anno?" Where only one has come, nobody knows. */
export function oneMonthAlone(query: Query, rowsOf: RowsOf, context: AiContext): Told | undefined {
  const { rows, only, state, per, first } = query;
  if (!first || state || (per !== "month" && per !== "quarter")) return undefined;
  const { time } = ofKnownMonths({ ...query, first: { ...first, which: "least" } }, rowsOf);
  const [known, ...others] = time?.periods ?? [];
  const month = known?.from.slice(0, 7);
  if (!month || others.length > 0 || known?.to.slice(0, 7) !== month) return undefined;
  const told = tell(run({ rows, only, ask: "amount", time }, rowsOf), context);
  return { ...told, text: `Non si può dire: c'è solo ${monthLabel(month)}.\n${told.text}` };
}
