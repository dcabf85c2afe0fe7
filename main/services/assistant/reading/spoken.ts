import type { Named, Query, QueryFilter } from "../query";
import type { Asked } from "./asked";
import type { Before } from "./features";
import type { Known } from "./sentence";

/** What a conversation has come to: a question may go on from it. */
export interface Spoken extends Before {
  query?: Query;
  /** The words of the last question. */
  text: string;
  /** Who was asked about last, whatever was asked since. */
  party?: string[];
  company?: string[];
  /** What the last answer has named, and the last one that named several. */
  named: Named;
  listed: QueryFilter;
  /** Who was asked about or told first in this talk, the latest first: "questi due", "loro", "gli altri". */
  told: Record<"party" | "company", string[]>;
  /** What was asked for in a row, the latest first: "quanto mi deve Rossi?" - "e Bianchi?" */
  series: readonly Query[];
  /** What was asked before the last question. */
  earlier?: Query;
  /** What was to be paid, as long as it is only asked whether the money is there: "e quanto mi resta?" */
  toPay?: Query;
  /** What the last question was read as. */
  asked?: Asked;
}

export const nothing: Spoken = { text: "", named: {}, listed: {}, told: { party: [], company: [] }, series: [] };

/** What is spoken of once a question was answered. */
export function spokenAfter(asked: Asked, text: string, named: Named = {}, before: Spoken = nothing): Spoken {
  const query = asked.is === "query" ? asked.query : asked.is === "unsure" ? asked.understood : undefined;
  const about = query?.only ?? (asked.is === "section" ? asked.about : undefined);
  // "Chi mi deve di più?" is whoever comes first.
  const isOfOne = (ids: readonly string[] = []) => ids.length === 1 || (query?.first !== undefined && ids.length > 0);
  const whom = (key: "party" | "company") =>
    about?.[key] ?? (isOfOne(named[key]) ? named[key]!.slice(0, 1) : before[key]);
  // Whoever is listed anew takes the place of who was told before.
  const toldOf = (key: "party" | "company") => {
    const told = before.told[key];
    if (!query || query.only?.without) return told;
    const own = about?.[key] ?? (query.first && (named[key]?.slice(0, 1) ?? []));
    return own ? union([own, told]) : (named[key] ?? []);
  };
  return {
    query: query ?? before.query,
    earlier: query ? before.query : before.earlier,
    section: asked.is === "section" ? asked.section : undefined,
    text,
    party: whom("party"),
    company: whom("company"),
    named,
    listed: { ...before.listed, ...Object.fromEntries(Object.entries(named).filter(([, ids]) => ids.length > 1)) },
    told: { party: toldOf("party"), company: toldOf("company") },
    series: query
      ? [query, ...(String(query.rows) === String(before.query?.rows) ? before.series : [])]
      : before.series,
    toPay: query ? toPayIn(query, before) : before.toPay,
    asked,
  };
}

/** What was asked last, with the time that it was told for: that of a ranking may only have been guessed. */
export function lastAsked({ query, named }: Spoken): Query | undefined {
  const [from, to] = named.within ?? [];
  return query && !query.time && from && to ? { ...query, time: { periods: [{ from, to }], by: "own" } } : query;
}

function toPayIn({ rows, state, value, only, time, first }: Query, before: Spoken): Query | undefined {
  if (rows.includes("money")) return before.toPay;
  const isOwed = state === "open" || state === "late" || (!state && rows.join() === "taxes");
  const isToPay = isOwed && !value && !first && rows.every((kind) => kind === "purchases" || kind === "taxes");
  return isToPay
    ? { rows, state: state ?? "open", ask: "amount", ...(only && { only }), ...(time && { time }) }
    : undefined;
}

const union = <Item>(lists: readonly (readonly Item[])[]) => [...new Set(lists.flat())];

/** Whatever was asked for in a row, at once: "e insieme?", "chi dei due?" */
export function together(series: readonly Query[]): Pick<Query, "only" | "time"> {
  const [last = { only: {}, time: undefined }] = series;
  const filters = series.map(({ only = {} }) => only);
  const only: QueryFilter = { ...last.only };
  for (const key of ["party", "company", "matter", "kind"] as const) {
    if (filters.every((one) => one[key])) Object.assign(only, { [key]: union(filters.map((one) => one[key]!)) });
  }
  // What each thing is called first.
  const things = union(filters.map(({ matter = [], things: own = matter.slice(0, 1) }) => own));
  const times = series.flatMap(({ time }) => time ?? []);
  const periods = new Map(times.flatMap((one) => one.periods).map((one) => [one.from + one.to, one]));
  return {
    only: { ...only, ...(things.length > 1 && { things }) },
    time: times.length === series.length && last.time ? { ...last.time, periods: [...periods.values()] } : last.time,
  };
}

const inList = /^((?:e |ma )?)(?:il |(a)l )(prim|second|terz)o (?=(?:da )?quan|cosa|[mcs]i |ha |paga|dev|è |compra)/i;
const pronoun = /^((?:e |ma )?)(?:(gli|a loro|a lui|a lei)|lui|lei|loro) (?=quan|dev|dov)/i;

/** "Chi è il cliente migliore?" - "il secondo paga puntuale?", and after a tax "a loro quanto devo?" name somebody. */
export function withNameOf(said: string, { series, query, party = [] }: Spoken, known: Known): string {
  const list = series.find(({ per, first }) => /^[pc]/.test(per ?? "") && first?.which !== "least" && !first?.after);
  const place = ["prim", "second", "terz"].indexOf((list && inList.exec(said)?.[3]) ?? "");
  const told = query?.rows.join() === "taxes" ? party[0] : undefined;
  const id = place < 0 ? told : known.namedOf?.(list!)[list!.per as "party"]?.[place];
  const whom = id && [...known.partiesOf(undefined), known.companies].flat().find((one) => one.id === id);
  const name = whom && ("denominazione" in whom ? whom.denominazione : whom.ragioneSociale);
  return name
    ? said.replace(place < 0 ? pronoun : inList, (_, before, to) => `${before}${to ? "a " : ""}${name} `)
    : said;
}
