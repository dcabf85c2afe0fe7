import { asks, groups, kinds, rowFields, rowKinds, rowStates, rowValues } from "../main/services/assistant/query";
import type { Words } from "../main/services/assistant/reading/language";
import type { Part } from "../main/services/assistant/reading/net";
import { sentenceOf } from "../main/services/assistant/reading/sentence";
import { nothing } from "../main/services/assistant/reading/spoken";
import { othersOf, valuesIn } from "../main/services/assistant/reading/values";
import { known, labelsOf, lessonIn } from "./examples";

// A net says only what it was taught: a lesson that asks for what isn't there would teach it to ask for that.

type Fits = (label: string) => boolean;

/** "?" is what a lesson leaves open. */
const among = (all: readonly string[]): Fits => {
  const there = new Set(["?", ...all]);
  return (label) => label.split("+").every((one) => there.has(one));
};

const isState = among(["-", ...rowStates]);
const isValue = among(["-", ...rowValues]);

function isOfRows(label: string): boolean {
  const [rows = "", state = "", value = ""] = label.split("/");
  return among(rowKinds)(rows) && isState(state) && isValue(value);
}

/** Whom, what and when a question is about is called as the reader calls it. */
function fittingLabels(language: Words, sections: readonly string[]): Record<Part, Fits> {
  const sentence = sentenceOf("quanto ho incassato a ottobre?", known, language);
  const { isOfSpoken: _, ...values } = valuesIn(sentence, nothing, known, language.lexicon);
  const against = othersOf(sentence, undefined, nothing);
  const named = Object.entries(values).map(([part, own]) => [part, among(["none", ...Object.keys(own)])]);
  return {
    ...(Object.fromEntries(named) as Record<keyof typeof values, Fits>),
    what: (label) => label === "text" || label === "elsewhere" || isOfRows(label),
    ask: among([...asks, ...rowFields, "numberOf"]),
    per: among(["-", ...groups]),
    first: (label) => /^(?:[-?]|(?:most|least|next|last)-(?:amount|number|days|date)(?:\+[12])?)$/.test(label),
    kind: among(["-", ...kinds]),
    against: among(["none", "vs", ...Object.keys(against)]),
    text: (label) => label === "again" || sections.includes(label),
  };
}

/** What lessons ask for though no text is called so, or the reader knows no such label: "sales/opne", "legge-iva/Pulizie". */
export function unknownLabels(texts: readonly string[], language: Words, sections: readonly string[]): string[] {
  const fitting = fittingLabels(language, sections);
  const written = texts.flatMap((text) => text.split("\n").flatMap((line) => lessonIn(line)?.written ?? []));
  return [...new Set(written)].filter((one) =>
    Object.entries(labelsOf(one)).some(([part, label]) => !fitting[part as Part]?.(label)),
  );
}
