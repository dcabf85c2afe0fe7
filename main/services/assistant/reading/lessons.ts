import { monthNames } from "../../../../shared/dates";
import { groupBy } from "../../../../shared/lists";
import { type Likeness, linesOn } from "../knowledge/cases";
import { allSections } from "../knowledge/guidance";
import { type Installation, readResource } from "../resources";
import { type Example, type Features, type Guess, learning } from "./classifier";
import { type Lexicon, parseLexicon, phrasesIn } from "./lexicon";
import { weekdays } from "./time-forms";
import { plainText } from "./words";

// What is known of the language: the list of words, and by examples which text a question asks for.

/** Questions on figures are no matter of the texts. */
const ofFigures = "figures";
/** Nor is what has nothing to do with the trade. */
const elsewhere = "elsewhere";

/** What people ask as if it stood in their data: told apart from what does. */
export const notInData = "limiti-responsabilita/Che cosa non è nei dati";

export interface Language {
  lexicon: Lexicon;
  /** Whether a word means something in the list. */
  isListed: (word: string) => boolean;
  /** How often the list and the examples use a word. */
  vocabulary: ReadonlyMap<string, number>;
  /** The texts that a question may ask for, by the ids of their sections, the likeliest first. */
  textsFor: (text: string) => TextGuess[];
  /** How much of a question the lines of a text answer. */
  shareTold: (label: string, text: string) => number;
  isLike: Likeness;
  /** Which text tells what follows if another isn't kept. */
  outcomes: ReadonlyMap<string, string>;
}

export interface TextGuess extends Guess {
  /** The share of the question's words that its examples have. */
  known: number;
  /** How sure it is that it is meant: what speaks for it counts as far as it knows the question. */
  sureness: number;
  /** How surely its file is asked for: texts beside each other share what speaks for them. */
  ofFile: number;
  /** How sure it is that a text is asked for, and no figure. */
  isText: number;
}

/** All examples, each with the text that it asks for. */
export async function lessonsOf(installation: Installation): Promise<Example[]> {
  const examplesOf = async (id: string) => {
    const [, ...lines] = (await readResource(`ai-reading/${id}.txt`, installation)).trim().split("\n");
    return { id, questions: lines.flatMap((line) => line.split(" / ")) };
  };
  const all = [...(await allSections(installation)), await examplesOf(ofFigures), await examplesOf(elsewhere)];
  return all.flatMap(({ id, questions }) => questions.map((question) => ({ label: id, text: plainText(question) })));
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

/** The lines of the list that hold a word among those that are alike. */
function kindsIn({ alike }: Lexicon): (word: string) => readonly string[] {
  const kinds = new Map<string, string[]>();
  for (const [kind, names] of alike.entries()) {
    for (const stem of new Set(names.join(" ").split(" ").map(stemOf)))
      kinds.set(stem, [...(kinds.get(stem) ?? []), `=${kind}`]);
  }
  return (word) => kinds.get(stemOf(word)) ?? [];
}

/** What is looked at: the words themselves, what they are alike, their order and their spelling. */
function featuresOf(text: string, kindsOf: ReturnType<typeof kindsIn>): Features {
  const found = new Map<string, number>();
  const words = text.split(" ");
  for (const [place, word] of words.entries()) {
    found.set(`'${word}`, 0.7);
    for (const kind of kindsOf(word)) found.set(kind, 0.9);
    found.set(`'${words[place - 1] ?? ""} ${word}`, 0.4);
    // "Fatturazione" and a slip of the pen still look like "fattura".
    const spelt = ` ${word} `;
    for (let from = 0; from + 3 <= spelt.length; from++) found.set(`~${spelt.slice(from, from + 3)}`, 0.5);
  }
  return found;
}

export async function languageOf(installation: Installation, lessons: readonly Example[]): Promise<Language> {
  const lexicon = parseLexicon(await readResource("ai-reading/words.txt", installation));
  const kindsOf = kindsIn(lexicon);
  const sensesOf = (word: string) => [stemOf(word), ...kindsOf(word)];
  const isLike = (one: string, other: string) => sensesOf(one).some((sense) => sensesOf(other).includes(sense));
  const vocabulary = new Map<string, number>();
  const count = (word: string, times: number) => vocabulary.set(word, (vocabulary.get(word) ?? 0) + times);
  for (const word of lessons.flatMap(({ text }) => text.split(" "))) count(word, 1);
  for (const word of [...lexicon.words, ...monthNames, ...weekdays]) count(word, 3);
  const sensesIn = new Map(
    [...groupBy(lessons, ({ label }) => label)].map(([label, own]) => [
      label,
      new Set(own.flatMap(({ text }) => text.split(" ").flatMap(sensesOf))),
    ]),
  );
  const sections = await allSections(installation);
  const stemsIn = new Map(sections.map(({ id, content }) => [id, new Set(plainText(content).split(" ").map(stemOf))]));
  const tellingIn = (text: string) => text.split(" ").filter((word) => word.length > 3 || word === "iva");
  const isKnownTo = (label: string) => (word: string) =>
    stemsIn.get(label)?.has(stemOf(word)) || sensesOf(word).some((sense) => sensesIn.get(label)?.has(sense));
  const guess = await learning(lessons, (text) => featuresOf(text, kindsOf));
  const listed = new Map<string, boolean>();
  return {
    lexicon,
    isListed(word) {
      if (!listed.has(word)) listed.set(word, phrasesIn([word], lexicon).length > 0 || lexicon.words.has(word));
      return listed.get(word)!;
    },
    vocabulary,
    shareTold: (label, text) => {
      const own = tellingIn(text);
      const { share } = linesOn(sections.find(({ id }) => id === label)!.content, text, isLike);
      return Math.max(share, own.filter(isKnownTo(label)).length / own.length / 2 || 0);
    },
    isLike,
    outcomes: new Map(sections.flatMap(({ id, outcome }) => (outcome ? [[id, outcome]] : []))),
    textsFor(text) {
      const own = tellingIn(text);
      const guesses = guess(text);
      const isText = 1 - guesses.find(({ label }) => label === ofFigures)!.confidence;
      const texts = guesses
        .filter(({ label }) => label !== ofFigures)
        .map(({ label, confidence }) => ({ label, confidence: confidence / isText }));
      const fileOf = (label: string) => label.split("/")[0]!;
      const files = groupBy(texts, ({ label }) => fileOf(label));
      const likely = texts.slice(0, 12).filter(({ label }) => label !== elsewhere);
      const told = likely.map((one) => {
        const known = own.filter(isKnownTo(one.label)).length / own.length;
        const ofFile = files.get(fileOf(one.label))!.reduce((sum, { confidence }) => sum + confidence, 0);
        return { ...one, known, ofFile, isText, sureness: one.confidence * known };
      });
      // Nothing is said by a text of which no example has a word of the question.
      return told.filter(({ known }) => known >= 0.3);
    },
  };
}

let learnt: Promise<Language> | undefined;

/** Learnt once, step by step, so that the application stays free between them. */
export function learn(installation: Installation): Promise<Language> {
  learnt ??= lessonsOf(installation).then((lessons) => languageOf(installation, lessons));
  return learnt;
}
