import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { monthNames } from "../../../../shared/dates";
import type { Likeness } from "../knowledge/cases";
import { allSections } from "../knowledge/guidance";
import type { KnowledgeSection } from "../knowledge/sections";
import { type Installation, readResource } from "../resources";
import { type Lexicon, parseLexicon, phrasesIn } from "./lexicon";
import { type Net, unpack } from "./net";
import { weekdays } from "./time-forms";

// What is known of the language: a list of words, and what was learnt from examples.

/** What people ask as if it stood in their data: told apart from what does. */
export const notInData = "limiti-responsabilita/Che cosa non è nei dati";

/** The words of the language. */
export interface Words {
  lexicon: Lexicon;
  /** Whether a word means something in the list. */
  isListed: (word: string) => boolean;
  /** How often a word is used. */
  vocabulary: ReadonlyMap<string, number>;
  /** Whether a text may take two words for one another. */
  isLike: Likeness;
}

export interface Language extends Words {
  net: Net;
  texts: ReadonlyMap<string, KnowledgeSection<string>>;
}

/** "Fattura" and "fatture", "pago", "paghi" and "pagarlo". */
function stemOf(word: string): string {
  const verb = /(?<=\w{3})(?:[aei]r(?:e|l[aeio]|[cm]i|gli)|[aiu]t[aeio]|[ae]ndo)$/;
  return word.length > 3
    ? word
        .replace(verb, "")
        .replace(/h?[aeiou]+$/, "")
        .slice(0, 6)
    : word;
}

/** The same word, or two that stand in a line of those that are alike. */
function likenessIn({ alike }: Lexicon): Likeness {
  const kinds = new Map<string, number[]>();
  for (const [kind, names] of alike.entries())
    for (const stem of new Set(names.join(" ").split(" ").map(stemOf)))
      kinds.set(stem, [...(kinds.get(stem) ?? []), kind]);
  const kindsOf = (word: string) => kinds.get(stemOf(word)) ?? [];
  return (one, other) => stemOf(one) === stemOf(other) || kindsOf(one).some((kind) => kindsOf(other).includes(kind));
}

/** The list of words, and how often the examples use a word. */
export async function wordsOf(installation: Installation, used: Iterable<readonly [string, number]>): Promise<Words> {
  const files = ["ai-reading/words.txt", "ai-reading/activities.txt"];
  const lexicon = parseLexicon((await Promise.all(files.map((file) => readResource(file, installation)))).join("\n"));
  const vocabulary = new Map(used);
  // A "barbera" isn't taken for a "barberia" of which no example speaks.
  const things = new Set(lexicon.things.flat().flatMap((name) => name.split(" ")));
  for (const word of [...lexicon.words, ...monthNames, ...weekdays])
    vocabulary.set(word, (vocabulary.get(word) ?? 0) + (things.has(word) ? 2 : 3));
  const listed = new Map<string, boolean>();
  return {
    lexicon,
    vocabulary,
    isLike: likenessIn(lexicon),
    isListed(word) {
      if (!listed.has(word)) listed.set(word, phrasesIn([word], lexicon).length > 0 || lexicon.words.has(word));
      return listed.get(word)!;
    },
  };
}

export const netFile = "ai-reading/net.bin";

let loaded: Promise<Language> | undefined;

export function loadLanguage(installation: Installation): Promise<Language> {
  loaded ??= readFile(join(installation.resourcesDir, netFile)).then(async (file) => {
    const net = unpack(file);
    const texts = new Map((await allSections(installation)).map((section) => [section.id, section]));
    return { ...(await wordsOf(installation, net.words)), net, texts };
  });
  return loaded;
}
