import { addDaysIso, monthLabel, monthsAfter, todayUtc } from "../../../../shared/dates";
import { groupBy } from "../../../../shared/lists";
import type { AiContext } from "../context";
import type { RowsOf } from "../executor/found";
import { type Query, type RowKind, times } from "../query";
import { companyName, listed } from "../writer/labels";

// What never arrived is unknown, and no month without sales.

/** The first month of which a company has no documents at all, neither bought nor sold, though that month is over. */
function missingSince(rowsOf: RowsOf): Map<string, string> {
  const over = monthsAfter(todayUtc(), -1);
  const documents = [...(rowsOf("sales") ?? []), ...(rowsOf("purchases") ?? [])];
  return new Map(
    [...groupBy(documents, ({ companyId }) => companyId)].flatMap(([companyId, own]) => {
      const last = own.reduce((latest, { date = "" }) => (date > latest ? date : latest), "").slice(0, 7);
      return last && last < over ? [[companyId, monthsAfter(last, 1)]] : [];
    }),
  );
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

/** "Ruota è a posto?" Said before the answer: of whom nothing has come since when. */
export function missingBefore(query: Query, rowsOf: RowsOf, context: AiContext): string | undefined {
  const { time, only, state } = query;
  // "Chi non manda più i documenti?" That none was asked for isn't that none is missing.
  const areAsked = query.rows.includes("requests");
  // What was collected late or refused is known all the same, and who owes money owes it.
  const isOfKnown = state && state !== "paid" && state !== "inTime" && query.rows[0] !== "taxes" && !areAsked;
  if (!isOfAll(query) || isOfKnown || query.amounts) return undefined;
  const asked = only?.company ?? [...context.companies.keys()];
  const isTouched = (since: string) => time?.periods.every(({ to }) => to && to < `${since}-01`) !== true;
  // Who has sent nothing for a year has most likely left: only whoever names him hears of it.
  const lastYear = monthsAfter(todayUtc(), -12);
  const missing = [...missingSince(rowsOf)].filter(
    ([id, since]) => asked.includes(id) && isTouched(since) && (only?.company || since >= lastYear),
  );
  if (missing.length === 0) return undefined;
  const [[, first] = ["", ""]] = missing;
  const named = missing.slice(0, most).map(([id, since]) => `di ${companyName(id, context)} da ${monthLabel(since)}`);
  const others = missing.length > most ? [`di altri ${missing.length - most}`] : [];
  const said =
    context.firmClients === 1
      ? `Da ${monthLabel(first)} non c'è nessun documento`
      : `Nessun documento ${listed([...named, ...others])}`;
  return areAsked ? `${said}.` : `${said}: la risposta conta solo quello che è arrivato.`;
}

/** Of more than these nobody would read it. */
const most = 5;

/** "Il mese più debole?", "in media al mese?" Months of which nothing has come are no months without sales. */
export function ofKnownMonths(query: Query, rowsOf: RowsOf): Query {
  const { per, ask, first, time } = query;
  const isRanked = per !== undefined && times.has(per) && (ask === "average" || first?.which === "least");
  if (!isRanked || !isOfAll(query) || time?.by === "taxPeriod") return query;
  const missing = missingSince(rowsOf);
  const companies = new Set((rowsOf(query.rows[0]!) ?? []).map(({ companyId }) => companyId));
  const [since] = [...missing.values()].sort().reverse();
  if (!since || companies.size !== missing.size) return query;
  const to = addDaysIso(`${since}-01`, -1);
  const [begun = ""] = (rowsOf(query.rows[0]!) ?? []).flatMap(({ date }) => date ?? []).sort();
  const asked = time?.periods[0] ?? { from: `${monthsAfter(since, -12)}-01`, to: "" };
  const from = [asked.from, `${begun.slice(0, 7)}-01`].sort()[1]!;
  const isTouched = from < to && (!asked.to || asked.to > to);
  return isTouched ? { ...query, time: { periods: [{ from, to }], by: "own" } } : query;
}
