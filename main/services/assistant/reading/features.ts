import type { Query } from "../query";
import type { Labels } from "./net";

// What is looked at in a question: its words, their order, and what was spoken of before. Whoever learns from examples and
// whoever reads questions look at the same.

/** What was asked before, as far as a question may go on from it. */
export interface Before {
  query?: Pick<
    Query,
    "rows" | "state" | "value" | "ask" | "per" | "first" | "only" | "time" | "against" | "atLeast" | "atMost"
  >;
  /** The text that was told last. */
  section?: string;
}

/** "Fattura" and "fatture", "pagato" and "pagata" */
function stemOf(word: string): string {
  return word.length > 4 ? word.slice(0, Math.max(4, word.length - 2)) : word;
}

/** What each kind of rows is called in a net: "sales/open/-". */
export function rowsOf({ rows, state, value }: Pick<Query, "rows" | "state" | "value">): string {
  return [rows.join("+"), state ?? "-", value ?? "-"].join("/");
}

/** What the question before was read as, where a part of it can be left as it was. */
export function labelsBefore({ query, section }: Before): Labels {
  if (section) return { what: "text" };
  if (!query) return {};
  const { ask, per = "-", first, only } = query;
  return {
    what: rowsOf(query),
    ask: typeof ask === "string" ? ask : ask.map((one) => (one === "number" ? "numberOf" : one)).join("+"),
    per,
    first: first ? `${first.which}-${first.of}` : "-",
    kind: only?.kind?.join("+") ?? "-",
  };
}

function spokenOf({ query, section }: Before): { topic: string; whole: string; parts: string[] } {
  const { rows, ask, per, first, only = {}, time, against } = query ?? {};
  const parts = [
    `ask=${ask}`,
    `per=${per}`,
    `first=${first?.which}`,
    `state=${query?.state}`,
    `kind=${only.kind}`,
    `time=${time?.by}`,
    `against=${against !== undefined}`,
    `bounds=${(query?.atLeast ?? query?.atMost) !== undefined}`,
    ...(["party", "company", "matter", "document"] as const).map((part) => `${part}=${only[part] !== undefined}`),
  ];
  if (section) return { topic: "text", whole: `text ${rows}`, parts: [`text=${section}`] };
  if (!query) return { topic: "", whole: "", parts: [] };
  return { topic: query.rows.join("+"), whole: `${rowsOf(query)} ${ask}`, parts };
}

export function featuresOf(words: readonly string[], isOfFirm: boolean, before: Before): string[] {
  const { topic, whole, parts } = spokenOf(before);
  const isFirst = whole === "";
  const found = new Set<string>([
    `@${topic}`,
    `@${whole}`,
    `@firm=${isOfFirm}`,
    `@length=${Math.min(words.length, 9)} ${isFirst}`,
    ...parts.map((part) => `@${part}`),
  ]);
  const stems = ["^", ...words.map(stemOf), "$"];
  for (const [place, word] of words.entries()) {
    const stem = stems[place + 1]!;
    found.add(word).add(`~${stem}`).add(`${stems[place]} ${stem}`).add(`${stem} @firm=${isOfFirm}`);
    if (isFirst) continue;
    found.add(`${stem} @${topic}`).add(`${stem} @${whole}`);
    // "E lui?", "quando?": of a few words what was said before tells the rest.
    if (words.length < 7) for (const part of parts) found.add(`${stem} @${part}`);
  }
  found.add(`${stems.at(-2)} $`);
  return [...found];
}
