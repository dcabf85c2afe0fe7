// Which words mean what: read from a list, so that a new word is a word in that list.

/** "kind=iva" goes into the query; "late" alone, without a part, tells what is spoken of. */
export interface Meaning {
  part: string;
  value: string;
}

interface Phrase {
  words: readonly { text: string; isBeginning: boolean }[];
  meanings: readonly Meaning[];
}

/** The phrases by their first word, or by its first letters where it may have any ending: "tass…". */
export type Lexicon = ReadonlyMap<string, readonly Phrase[]>;

/** Words of a text that mean something together. */
export interface Said {
  from: number;
  to: number;
  meanings: readonly Meaning[];
}

/** "Mi deve ancora", "ha già pagato": what may stand between the words of a phrase. */
const between = new Set(
  "ancora gia mai poi anche solo pure proprio sempre adesso ora il lo la l i gli le un una".split(" "),
);

export function parseLexicon(text: string): Lexicon {
  const phrases = new Map<string, Phrase[]>();
  for (const line of text.split("\n")) {
    const [names, said] = line.split(": ");
    if (!said || line.startsWith("#")) continue;
    const meanings = names!.split(" ").map((name) => {
      // Of a thing all its names go into the query.
      if (name === "matter") return { part: name, value: said.trim() };
      const [part, value] = name.includes("=") ? name.split("=") : ["", name];
      return { part: part!, value: value! };
    });
    for (const phrase of said.split(",")) {
      const words = phrase
        .trim()
        .split(" ")
        .map((word) => ({ text: word.replace("…", ""), isBeginning: word.endsWith("…") }));
      const [{ text, isBeginning }] = words as [Phrase["words"][number]];
      const key = isBeginning ? beginningOf(text) : text;
      phrases.set(key, [...(phrases.get(key) ?? []), { words, meanings }]);
    }
  }
  return phrases;
}

function beginningOf(word: string): string {
  return `${word.slice(0, 3)}…`;
}

/** All phrases of a text in their order. What is part of a longer one that goes into the query says nothing by itself. */
export function phrasesIn(words: readonly string[], lexicon: Lexicon): Said[] {
  const found = words.flatMap((word, from) =>
    [word, beginningOf(word)].flatMap((key) =>
      (lexicon.get(key) ?? []).flatMap((phrase) => {
        const to = endOf(phrase, words, from);
        return to ? [{ from, to, meanings: phrase.meanings }] : [];
      }),
    ),
  );
  return found.filter(
    (one) =>
      !found.some(
        (other) =>
          other.from <= one.from &&
          other.to >= one.to &&
          other.to - other.from > one.to - one.from &&
          other.meanings.some(({ part }) => part !== ""),
      ),
  );
}

/** "How much does he owe me?" in the words that the examples use, without what says nothing: "mi sai dire se". */
export function inUsualWords(text: string, lexicon: Lexicon): string {
  const words = text.split(" ");
  const said = phrasesIn(words, lexicon).flatMap(({ from, to, meanings: [meaning] }) =>
    meaning!.part === "same" ? [{ from, to, usual: meaning!.value }] : [],
  );
  for (const { from, to, usual } of said.toReversed()) words.splice(from, to - from, usual.replaceAll("-", " "));
  return words.filter(Boolean).join(" ") || text;
}

function endOf({ words: phrase }: Phrase, words: readonly string[], from: number): number | undefined {
  let place = from;
  for (const [turn, { text, isBeginning }] of phrase.entries()) {
    const holds = () => (isBeginning ? words[place]?.startsWith(text) : words[place] === text);
    if (turn > 0) while (!holds() && between.has(words[place] ?? "")) place++;
    if (!holds()) return undefined;
    place++;
  }
  return place;
}
