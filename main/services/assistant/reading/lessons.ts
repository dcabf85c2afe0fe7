import { setImmediate } from "node:timers/promises";
import { groupBy } from "../../../../shared/lists";
import { allSections } from "../knowledge/guidance";
import { type Installation, readResource } from "../resources";
import { atOnce, type Classifier, encoding, type Features, type Guess, learning } from "./classifier";
import { type Lexicon, parseLexicon, phrasesIn } from "./lexicon";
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
}

export interface TextGuess extends Guess {
  /** The share of the question's words that its examples have. */
  known: number;
  /** How surely its file is asked for: texts beside each other share what speaks for them. */
  ofFile: number;
  /** How sure it is that a text is asked for, and no figure. */
  isText: number;
}

/** Words that stand for one another, by their stems: the lines of their kinds. */
type Kinds = (word: string) => readonly string[];

interface Lesson {
  about: string;
  question: string;
}

/** What is learnt from: the list of words, and the examples. */
interface Material {
  words: string;
  lessons: readonly Lesson[];
}

export async function readLessons(installation: Installation): Promise<Material> {
  const examplesOf = async (id: string) => {
    const [, ...lines] = (await readResource(`ai-reading/${id}.txt`, installation)).trim().split("\n");
    return { id, questions: lines.flatMap((line) => line.split(" / ")) };
  };
  const all = [...(await allSections(installation)), await examplesOf(ofFigures), await examplesOf(elsewhere)];
  return {
    words: await readResource("ai-reading/words.txt", installation),
    lessons: all.flatMap(({ id, questions }) => questions.map((question) => ({ about: id, question }))),
  };
}

function fileOf(label: string): string {
  return label.split("/")[0]!;
}

/** "Fattura" and "fatture". */
function stemOf(word: string): string {
  return word.length > 3 ? word.replace(/[aeiou]+$/, "").slice(0, 6) : word;
}

function kindsIn({ alike }: Lexicon): Kinds {
  const kinds = new Map<string, string[]>();
  for (const [kind, names] of alike.entries()) {
    for (const stem of new Set(names.join(" ").split(" ").map(stemOf)))
      kinds.set(stem, [...(kinds.get(stem) ?? []), `=${kind}`]);
  }
  return (word) => kinds.get(stemOf(word)) ?? [];
}

/** What is looked at: the words themselves, what they are alike, their order and their spelling. */
function featuresOf(text: string, kindsOf: Kinds): Features {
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

/** Learns in short steps. */
export function* learningFrom({ words, lessons }: Material): Generator<void, Language> {
  const lexicon = parseLexicon(words);
  const kindsOf = kindsIn(lexicon);
  const texts = lessons.map(({ about, question }) => ({ about, text: plainText(question) }));
  const vocabulary = new Map<string, number>();
  const wordsOf = new Map<string, Set<string>>();
  for (const { about, text } of texts) {
    const own = wordsOf.get(about) ?? new Set();
    for (const word of text.split(" ")) {
      vocabulary.set(word, (vocabulary.get(word) ?? 0) + 1);
      for (const one of [stemOf(word), ...kindsOf(word)]) own.add(one);
    }
    wordsOf.set(about, own);
  }
  for (const word of lexicon.words) vocabulary.set(word, (vocabulary.get(word) ?? 0) + 3);
  yield;
  const encoder = yield* encoding(texts.map(({ text }) => featuresOf(text, kindsOf)));
  const examples = [];
  for (const [place, { about, text }] of texts.entries()) {
    if (place % atOnce === 0) yield;
    examples.push({ label: about, text, vector: encoder.vectorOf(featuresOf(text, kindsOf)) });
  }
  const guess: Classifier = yield* learning(examples, encoder);
  const known = new Map<string, boolean>();
  return {
    lexicon,
    isListed(word) {
      if (!known.has(word)) known.set(word, lexicon.words.has(word) || phrasesIn([word], lexicon).length > 0);
      return known.get(word)!;
    },
    vocabulary,
    textsFor(text) {
      // Nothing is said by a text of which no example has a word of the question.
      const own = text.split(" ").filter((word) => word.length > 3);
      const isKnownTo = (label: string, word: string) =>
        [stemOf(word), ...kindsOf(word)].some((one) => wordsOf.get(label)!.has(one));
      const knownTo = (label: string) => own.filter((word) => isKnownTo(label, word)).length / Math.max(1, own.length);
      const guesses = guess(encoder.vectorOf(featuresOf(text, kindsOf)));
      const isText = 1 - guesses.find(({ label }) => label === ofFigures)!.confidence;
      const texts = guesses
        .filter(({ label }) => label !== ofFigures)
        .map(({ label, confidence }) => ({ label, confidence: confidence / isText }));
      const files = groupBy(texts, ({ label }) => fileOf(label));
      const shareOf = (label: string) => files.get(fileOf(label))!.reduce((sum, { confidence }) => sum + confidence, 0);
      return texts
        .slice(0, 12)
        .filter(({ label }) => label !== elsewhere)
        .map((one) => ({ ...one, known: knownTo(one.label), ofFile: shareOf(one.label), isText }))
        .filter(({ known }) => known >= 0.3);
    },
  };
}

let learnt: Promise<Language> | undefined;

/** Learnt once, step by step, so that the application stays free between them. */
export function learn(installation: Installation): Promise<Language> {
  learnt ??= (async () => {
    const steps = learningFrom(await readLessons(installation));
    for (let step = steps.next(); ; step = steps.next()) {
      if (step.done) return step.value;
      await setImmediate();
    }
  })();
  return learnt;
}
