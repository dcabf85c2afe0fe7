import { ascending } from "../../../../shared/lists";
import type { Said } from "./lexicon";
import { article, isMark, isStandIn } from "./names";
import { type Sentence, unknownWords } from "./sentence";
import { plainText } from "./words";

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

/** Where the words of a thing stand: "giochi in legno" is wood first, and begins with the toys. */
export function placesOf(thing: string, { words }: Sentence): number[] {
  const places = thing.split(" ").map((word) => words.indexOf(word));
  return places.filter((place) => place >= 0).toSorted((one, other) => one - other);
}

const isOf = /^(?:di?|in|con|per|(?:da?|de|a)(?:i|gli|l|ll[aeo]?)?)$/;

/** "Profumi da uomo", "l'affitto del locale", "quanto vino rosso ho venduto?": a thing with all that is said of it. */
export function inFull(thing: string, sentence: Sentence): string {
  const { words, phrases } = sentence;
  const places = placesOf(thing, sentence);
  const from = places[0] ?? words.length;
  const counted = /^quant\w ((?:\w+ ){1,4}?)(?:ne|ci|mi|ho|abbiamo|ha|hanno)\b/.exec(words.slice(from - 1).join(" "));
  if (counted) return counted[1]!.trim();
  const isOpen = (place: number) =>
    place < words.length && !isStandIn(words[place]!) && !phrases.some((one) => place >= one.from && place < one.to);
  let to = (places.at(-1) ?? from) + 1;
  for (let next = to; next < words.length; next = to) {
    while (isOf.test(words[next]!) || (next > to && article.test(words[next] ?? ""))) next++;
    // "Del locale" belongs to it, whatever else it means.
    const isWhose = /^de/.test(words[to]!) && next < words.length && !isStandIn(words[next]!);
    if (!isOpen(next) && !isWhose) break;
    to = next + 1;
  }
  return words.slice(from, to).join(" ") || thing;
}

/** As the user has written it, with his accents and slips. */
export function asWritten(phrase: string, { said, plain }: Sentence): string {
  const all = [...said.matchAll(/[\p{L}\d]+/gu)].map(({ 0: word, index }) => ({ word: plainText(word), index }));
  const own = plainText(phrase).match(/[\p{L}\d]+/gu) ?? [];
  const known = plain.split(/\W+/);
  const isSlip = (word: string) => word[0] === own[0]?.[0] && !known.includes(word);
  const exact = all.findIndex(({ word }) => word === own[0]);
  const from = exact < 0 ? all.findIndex(({ word }) => isSlip(word)) : exact;
  const last = all[from + own.length - 1];
  return from < 0 || !last ? phrase : said.slice(all[from]!.index, last.index + last.word.length);
}

/** "Senza contare l'affitto", "tolti luce e gas", "oltre alla luce": what stands before whatever is left out. */
export const leaving =
  "(?:senza|tranne|salvo|(?<!\\b(?:ha|hanno) )tolt[oaie]|togli(?:endo)?|esclus[oaie]|esclud(?:i|endo)|a parte|eccetto|al netto|oltre(?= a))";
export const except = `\\b${leaving}(?: (?:il|lo|la|l|i|gli|le|d\\w{0,4}|al\\w{0,2}|ai|agli)| contare| considerare)* (?:\\w+ (?:e|ed|o)(?: \\w{1,3})? )*`;
