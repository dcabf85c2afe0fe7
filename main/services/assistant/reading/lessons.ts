import { setImmediate } from "node:timers/promises";
import { groupBy } from "../../../../shared/lists";
import { allSections } from "../knowledge/guidance";
import { type Installation, readResource } from "../resources";
import { atOnce, type Classifier, type Encoder, encoding, type Features, type Guess, learning } from "./classifier";
import { type Lexicon, parseLexicon, phrasesIn, type Said } from "./lexicon";
import { readNumbers } from "./numbers";
import { signalsOf, subjectOf } from "./subjects";
import { inPresent } from "./tense";
import { readTime } from "./times";
import { clientMark, customerMark, supplierMark } from "./whom";
import { plainText } from "./words";

// What the examples teach: their words, and what a question is likely about.

/** What people ask as if it stood in their data: told apart from what does. */
export const notInData = "limiti-responsabilita/Che cosa non è nei dati";

export interface Language {
  lexicon: Lexicon;
  /** How often the examples use a word. */
  vocabulary: ReadonlyMap<string, number>;
  /** What a marked text may be about: a subject of the data, or a section of the texts by its id. */
  guess: (text: string) => Guesses;
  /** How people ask for a subject or a section; the first is the plainest. */
  examplesOf: (about: string) => readonly string[];
  /** Whether a word is one that people use to ask for a subject; nothing if no example of the data has it. */
  isUsedFor: (word: string, about: string) => boolean | undefined;
}

export interface Guesses {
  /** How likely the data are asked for, and not a text. */
  isOfData: number;
  subjects: Guess[];
  sections: Guess[];
}

export interface Lesson {
  /** A subject, or the id of a section. */
  about: string;
  isOfData: boolean;
  question: string;
}

export async function readLessons(installation: Installation): Promise<{ words: string; lessons: Lesson[] }> {
  const sections = await allSections(installation);
  const examples = await readResource("ai-reading/questions.txt", installation);
  const ofData = examples.split(/^## /m).slice(1);
  return {
    words: await readResource("ai-reading/words.txt", installation),
    lessons: [
      ...ofData.flatMap((group) => {
        const [about, ...lines] = group.trim().split("\n");
        return lines.flatMap((line) =>
          line.split(" / ").map((question) => ({ about: about!, isOfData: true, question })),
        );
      }),
      ...sections.flatMap(({ id, questions }) =>
        questions.map((question) => ({ about: id, isOfData: id === notInData, question })),
      ),
    ],
  };
}

/** Names in the examples stand for anybody's. */
function withoutNames(question: string): string {
  return question
    .replace(/\bBeta\b/g, clientMark)
    .replace(/\bEnel\b/g, supplierMark)
    .replace(/\b(Rossi|Bianchi|Mario)\b/g, customerMark);
}

export function markedExample(question: string): string {
  const { rest } = readNumbers(inPresent(plainText(withoutNames(question))));
  return mayNameTime.test(rest) ? readTime(rest, "last").rest : rest;
}

/** Most examples name none, and to look for one takes longer than all else. */
const mayNameTime =
  /\d|\b(?:ann[oiu]|mes[ei]|trimestr|semestr|settiman|week|giorn[io]|oggi|ieri|altroieri|domani|dopodomani|stasera|stamattina|lunedi|martedi|mercoledi|giovedi|venerdi|sabato|domenica|gen|feb|mar[zt]?|apr|mag(?!azz)|giu|lug|ago|sett?|ott|nov|dic(?:embre)?\b|natale|vigilia|capodanno|befana|epifania|ferragosto|primavera|estate|autunno|inverno|ultimamente|recente)/;

/** Which client of a firm is meant says nothing of what is asked. */
function wordsOf(text: string): string[] {
  return text.split(" ").filter((word) => word !== clientMark);
}

/** "Fattura" and "fatture". */
function stemOf(word: string): string {
  return word.length > 3 ? word.replace(/[aeiou]+$/, "") : word;
}

/** What an example is about says nothing of other things: who asks for flour wants to hear of flour alone. */
function withoutThings(words: readonly string[], phrases: readonly Said[]): string[] {
  const things = phrases.filter(({ meanings }) => meanings[0]!.part === "matter");
  return words.filter((_, place) => !things.some(({ from, to }) => place >= from && place < to));
}

/** What is looked at: the subject by the list of words, the words themselves, their order and spelling. */
function featuresOf(words: readonly string[], phrases: readonly Said[]): Features {
  const signals = signalsOf(phrases);
  const found = new Map<string, number>([[`is ${subjectOf(words, signals)}`, 2]]);
  for (const name of signals.keys()) found.set(`=${name}`, 0.7);
  for (const [place, word] of words.entries()) {
    found.set(`'${word}`, 0.7);
    found.set(`'${words[place - 1] ?? ""} ${word}`, 0.4);
    // "Fatturazione" and a slip of the pen still look like "fattura".
    const spelt = ` ${word} `;
    for (let from = 0; from + 3 <= spelt.length; from++) found.set(`~${spelt.slice(from, from + 3)}`, 0.5);
  }
  return found;
}

/** Learns in short steps. */
export function* learningFrom(words: string, lessons: readonly Lesson[]): Generator<void, Language> {
  const lexicon = parseLexicon(words);
  const vocabulary = new Map<string, number>();
  const usedFor = new Map<string, Set<string>>();
  const examplesOf = groupBy(lessons, ({ about }) => about);
  const texts: { lesson: Lesson; text: string; features: Features }[] = [];
  for (const [place, lesson] of lessons.entries()) {
    if (place % atOnce === 0) yield;
    const text = markedExample(lesson.question);
    const marked = wordsOf(text);
    const phrases = phrasesIn(marked, lexicon);
    texts.push({ lesson, text, features: featuresOf(marked, phrases) });
    for (const word of new Set(`${plainText(withoutNames(lesson.question))} ${text}`.split(" "))) {
      vocabulary.set(word, (vocabulary.get(word) ?? 0) + 1);
    }
    if (lesson.isOfData) {
      for (const word of withoutThings(marked, phrases)) {
        const uses = usedFor.get(stemOf(word)) ?? new Set();
        usedFor.set(stemOf(word), uses.add(lesson.about));
      }
    }
  }
  const encoder: Encoder = yield* encoding(texts.map(({ features }) => features));
  const examples: { lesson: Lesson; text: string; vector: ReturnType<Encoder["vectorOf"]> }[] = [];
  for (const [place, { lesson, text, features }] of texts.entries()) {
    if (place % atOnce === 0) yield;
    examples.push({ lesson, text, vector: encoder.vectorOf(features) });
  }
  const learn = (those: typeof examples, labelOf: (lesson: Lesson) => string): Generator<void, Classifier> =>
    learning(
      those.map(({ lesson, text, vector }) => ({ label: labelOf(lesson), text, vector })),
      encoder,
    );
  const ofKind = yield* learn(examples, ({ isOfData }) => String(isOfData));
  const ofData = yield* learn(
    examples.filter(({ lesson }) => lesson.isOfData),
    ({ about }) => about,
  );
  const ofTexts = yield* learn(
    examples.filter(({ lesson }) => !lesson.isOfData),
    ({ about }) => about,
  );
  return {
    lexicon,
    vocabulary,
    examplesOf: (about) => examplesOf.get(about)?.map(({ question }) => question) ?? [],
    isUsedFor: (word, about) => usedFor.get(stemOf(word))?.has(about),
    guess(text) {
      const marked = wordsOf(text);
      const vector = encoder.vectorOf(featuresOf(marked, phrasesIn(marked, lexicon)));
      return {
        isOfData: ofKind(vector).find(({ label }) => label === "true")?.confidence ?? 0,
        subjects: ofData(vector),
        sections: ofTexts(vector),
      };
    },
  };
}

let learnt: Promise<Language> | undefined;

/** Learnt once, step by step, so that the application stays free between them. */
export function learn(installation: Installation): Promise<Language> {
  learnt ??= (async () => {
    const { words, lessons } = await readLessons(installation);
    const steps = learningFrom(words, lessons);
    for (let step = steps.next(); ; step = steps.next()) {
      if (step.done) return step.value;
      await setImmediate();
    }
  })();
  return learnt;
}
