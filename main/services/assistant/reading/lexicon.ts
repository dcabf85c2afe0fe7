import { ascending, descending, groupBy } from "../../../../shared/lists";

// Which words mean what: read from a list, so that a new word is a word in that list.

interface Phrase {
  words: readonly { text: string; isBeginning: boolean }[];
  meaning: string;
}

export interface Lexicon {
  /** By their first two letters. */
  phrases: ReadonlyMap<string, readonly Phrase[]>;
  /** Names of one and the same thing, or trade. */
  things: readonly string[][];
  trades: readonly string[][];
  /** What an activity is called, then how its codes begin. */
  activities: readonly string[][];
  /** All words of those names, as a man is called. */
  tradesmen: ReadonlySet<string>;
  /** The code of each country, then what it and its people are called. */
  countries: readonly string[][];
  /** What a text takes for one another, whatever the endings. */
  alike: readonly string[][];
  /** All whole words of the list, and how those with any ending begin. */
  words: ReadonlySet<string>;
  beginnings: readonly string[];
}

/** Words of a text that mean something together. */
export interface Said {
  from: number;
  to: number;
  /** What it is: a thing, a trade, an order, or a usual word. */
  meaning: string;
}

/** "Mi deve ancora", "e arrivato l'estratto conto": what may stand between the words of a phrase. */
const between = new Set("ancora gia mai sempre anche solo il lo la l i gli le un una uno".split(" "));

/** "Manda", "mandala", "mandagliela" */
function withPronouns(order: string): string[] {
  const pronouns = ["la", "lo", "le", "li", "gli", "gliela", "glielo", "gliele", "glieli"];
  return [order, ...(/[ …]/.test(order) ? [] : pronouns.map((pronoun) => order + pronoun))];
}

/** "La tatuatrice" does what "il tatuatore" does. */
export const asMan = (name: string) => name.replace(/trice\b/g, "tore").replace(/[ae]\b/g, "o");

export function parseLexicon(text: string): Lexicon {
  const lines = text.split("\n").filter((line) => line && !line.startsWith("#"));
  const entries = lines.flatMap((line) => {
    const [meaning, said] = line.split(": ") as [string, string];
    return said.split(" / ").map((names) => ({ meaning, names: names.split(", ") }));
  });
  const named = (name: string) => entries.filter(({ meaning }) => meaning === name).map(({ names }) => names);
  const phrases = entries
    .filter(({ meaning }) => !["alike", "country", "activity"].includes(meaning))
    .flatMap(({ meaning, names }) =>
      (meaning === "order" ? names.flatMap(withPronouns) : names).map((phrase) => ({
        words: phrase.split(" ").map((word) => ({ text: word.replace("…", ""), isBeginning: word.endsWith("…") })),
        meaning,
      })),
    );
  return {
    phrases: groupBy(phrases, ({ words: [first] }) => first!.text.slice(0, 2)),
    things: [...named("matter"), ...named("trade")],
    trades: named("trade"),
    activities: named("activity"),
    tradesmen: new Set(named("activity").flatMap((names) => names.flatMap((name) => asMan(name).split(" ")))),
    countries: named("country"),
    alike: named("alike"),
    words: new Set(phrases.flatMap(({ words }) => words.flatMap((one) => (one.isBeginning ? [] : one.text)))),
    beginnings: phrases.flatMap(({ words }) => words.flatMap((one) => (one.isBeginning ? one.text : []))),
  };
}

/** The phrases of a text in their order. The longest counts, and each word belongs to one. */
export function phrasesIn(words: readonly string[], { phrases }: Lexicon): Said[] {
  const found = words.flatMap((word, from) =>
    (phrases.get(word.slice(0, 2)) ?? [])
      .map((phrase) => ({ from, to: endOf(phrase, words, from), meaning: phrase.meaning, weight: weightOf(phrase) }))
      .filter(({ to }) => to > from),
  );
  const said: Said[] = [];
  for (const one of found.sort(descending(({ weight }) => weight))) {
    if (said.every(({ from, to }) => one.from >= to || one.to <= from)) said.push(one);
  }
  return said.sort(ascending(({ from }) => from));
}

/** More words count more, then a whole word more than a beginning, and a long beginning more than a short one. */
function weightOf({ words }: Phrase): number {
  return words.reduce((sum, { text, isBeginning }) => sum + 1000 + (isBeginning ? text.length : 50), 0);
}

const pronoun = "(?:[mtcvs]i|gli|(?:[mtcs]e|glie)?(?:l[aeio]|ne))";
const inflected = new RegExp(
  `^h?i?(?:${[
    "[aeiou]?|[aeo]no|amo|[aei]te",
    "[aei]?v(?:[aio]|amo|ate|ano)",
    "[aiu]t[aeio]",
    "[aei]?r(?:[eoa]|emo|ete|anno|ei)|[aei]?r?ebbe(?:ro)?",
    `(?:[aei]r|[ae]ndo|[aei])?${pronoun}`,
    "isc(?:[oaei]|ono)|[ai]?bil(?:[ei]|ita)",
    "[ae]ndo|[ae]?nt[ei]|[aei]ss(?:e|i|ero|imo)",
    "[aeiu]?zion[ei]|[aei]?ment[oei]",
  ].join("|")})$`,
);

/** "Restano" and "restava" begin like "rest…", but "restauri" are something else. */
export function isForm(word: string, beginning: string): boolean {
  return word.startsWith(beginning) && (beginning.length < 3 || inflected.test(word.slice(beginning.length)));
}

/** Where a phrase ends that begins at a place: there, if it doesn't stand there. */
function endOf({ words: phrase }: Phrase, words: readonly string[], from: number): number {
  let place = from;
  for (const { text, isBeginning } of phrase) {
    const holds = () => (isBeginning ? isForm(words[place] ?? "", text) : words[place] === text);
    while (place > from && !holds() && between.has(words[place] ?? "")) place++;
    if (!holds()) return from;
    place++;
  }
  return place;
}
