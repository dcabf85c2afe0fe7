import { ascending } from "../../../../shared/lists";
import type { Said } from "./lexicon";
import { isMark } from "./names";
import { type Sentence, unknownWords } from "./sentence";

// What a question is about that is bought, sold or paid for: "luce e gas", "il noleggio della macchina".

interface Thing {
  from: number;
  to: number;
  /** What was said, then what else it is called. */
  names: string[];
}

/** "Luce e gas", "in legno o in affitto" */
const coordinated = /(?:^|\s)(?:e|ed|o|oppure|contro|meno|piu)(?: \w{1,4})?$/;

/** What it is about, thing by thing: "luce e gas" are two, "il noleggio della macchina" and "i camion in leasing" are one. */
export function thingsIn(sentence: Sentence, things: readonly string[][]): string[][] {
  const { words, phrases } = sentence;
  const isOfThing = ({ meaning }: Said) => meaning === "matter" || meaning === "trade";
  // "Il tecnico del frigo" is whoever is named.
  const isCalled = ({ meaning, to }: Said) =>
    meaning === "trade" && /^d\w{0,4}$/.test(words[to] ?? "") && isMark(words[to + 1]);
  const listed = phrases
    .filter((one) => isOfThing(one) && !isCalled(one))
    .map(({ from, to }): Thing => {
      const said = words.slice(from, to).join(" ");
      const others = things.find((names) => names.includes(said)) ?? [];
      return { from, to, names: [said, ...others.filter((name) => name !== said)] };
    });
  const unknown = unknownWords(sentence)
    .filter(({ isThing }) => isThing)
    .map(({ word, place }): Thing => ({ from: place, to: place + 1, names: [word] }));
  const found: Thing[] = [];
  for (const thing of [...listed, ...unknown].toSorted(ascending(({ from }) => from))) {
    const last = found.at(-1);
    const between = words.slice(last?.to, thing.from).join(" ");
    // "Affitto luce e gas"
    const isOneOfMany =
      between === "" && words[thing.to] === "e" && (last?.names.length ?? 0) > 1 && thing.names.length > 1;
    if (!last || isOneOfMany || coordinated.test(between)) found.push(thing);
    else {
      // "Il padrone del locale per l'affitto"
      const isSorted = /^(?:in|a)$/.test(between) || (last.names.length === 1 && thing.names.length > 1);
      const [one, other] = isSorted ? [thing, last] : [last, thing];
      found.splice(-1, 1, { ...thing, names: [`${one.names[0]} ${other.names[0]}`, ...one.names] });
    }
  }
  return found.map(({ names }) => names);
}

/** "Senza contare l'affitto", "tolti luce e gas", "oltre alla luce": what stands before whatever is left out. */
export const leaving =
  "(?:senza|tranne|salvo|(?<!\\b(?:ha|hanno) )tolt[oaie]|togli(?:endo)?|esclus[oaie]|esclud(?:i|endo)|a parte|eccetto|al netto|oltre(?= a))";
export const except = `\\b${leaving}(?: (?:il|lo|la|l|i|gli|le|d\\w{0,4}|al\\w{0,2}|ai|agli)| contare| considerare)* (?:\\w+ (?:e|ed|o)(?: \\w{1,3})? )*`;
