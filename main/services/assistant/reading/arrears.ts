import { todayUtc } from "../../../../shared/dates";
import type { Query } from "../query";
import type { Sentence } from "./sentence";

// "Con gli arretrati quanto fa?", "senza contare lo scaduto?" Whether what fell due before counts is said by the words.

const them = "(?: (?:anche|pure|tutt[oi]|gli|i|l|lo|quell[oi]))* (?:arretrat|scadut)[oi]";
const counted =
  "con|cont(?:o|iamo|ando)|compres[oi]|compren\\w+|inclus[oi]|inclu\\w+|consider\\w+|anche|pure|piu|mett\\w+|aggiung\\w+";
const leftOut = "senza|esclus[oi]|escl\\w+|tolt[oi]|togli\\w+|tranne|a parte|meno";
const withThem = new RegExp(`\\b(?:${counted})${them}\\b|\\b(?:arretrat|scadut)[oi] (?:compres|inclus)[oi]\\b`);
const withoutThem = new RegExp(
  `\\b(?:${leftOut})(?: (?:cont|consider|guard|mett)[ae]re)?${them}\\b|\\b(?:arretrat|scadut)[oi] (?:esclus[oi]|a parte)\\b`,
);

/** What a question says besides. */
export function withoutArrears(words: string): string {
  return words.replace(withoutThem, "").replace(withThem, "");
}

const ofDelay = /\b(?:sanzion|mult|mora|interess|ravved)\w*/;

/** What is owed for a time with all that fell due before it, or without that. */
export function countingArrears(query: Query, { plain }: Pick<Sentence, "plain">): Query {
  const { state, ask, time, value } = query;
  const isOfRest = (!state || state === "open" || state === "late") && (ask === "amount" || ask === "number");
  const isWithout = withoutThem.test(plain);
  const isOfCost = value && (value !== "lateCost" || ofDelay.test(plain));
  if (!isOfRest || isOfCost || !(isWithout || withThem.test(plain))) return query;
  const { value: _, ...open } = { ...query, state: "open" as const };
  if (isWithout) return { ...open, time: time ?? { periods: [{ from: todayUtc(), to: "" }], by: "due" } };
  return { ...open, ...(time && { time: { ...time, periods: time.periods.map(({ to }) => ({ from: "", to })) } }) };
}
