import { setImmediate } from "node:timers/promises";
import { catalogue, topicOf } from "../catalogue/catalogue";
import { examplesOf } from "../catalogue/topic";
import { asksForWay } from "./asking";
import { atOnce, type Classifier, type Example, featuresOf, learning } from "./classifier";
import { clientMark } from "./clients";
import { readConditions } from "./conditions";
import { isDealing } from "./dealings";
import { inPresent } from "./tense";
import { timeWords } from "./time-forms";
import { readTime } from "./times";
import { customerMark, supplierMark } from "./whom";
import { likenessOf, meaningOf, plainText } from "./words";

// What the examples teach: their words, and which topic a question is likely about.

/** Entries on invoices and their money are told apart by who pays whom. */
export const dealing = "dealings";

/** Names in the examples stand for anybody's. */
function withoutNames(text: string): string {
  return text
    .replace(/\bBeta\b/g, clientMark)
    .replace(/\bEnel\b/g, supplierMark)
    .replace(/\b(Rossi|Bianchi|Mario)\b/g, customerMark);
}

function asExample(text: string): string {
  const { rest } = readConditions(inPresent(plainText(withoutNames(text))));
  return readTime(rest, "last").rest;
}

export interface Language {
  /** How often the examples use a word. */
  vocabulary: ReadonlyMap<string, number>;
  /** The words, and what they mean, that are used to ask for a topic. */
  wordsOf: ReadonlyMap<string, ReadonlySet<string>>;
  classify: Classifier;
  /** What it is learnt from by whoever asks how something is done. */
  examplesOfWays: Example[];
}

/** What the examples teach, in short steps. */
function* lessons(): Generator<void, Language> {
  const examples: (Example & { isOfData: boolean; isOfWays: boolean })[] = [];
  const vocabulary = new Map(timeWords.map((word) => [word, 1]));
  for (const topic of catalogue) {
    const { id, answer, guide, isWay, takes } = topic;
    for (const text of examplesOf(topic)) {
      if (examples.length % atOnce === 0) yield;
      const isWayAsked = asksForWay(plainText(text));
      const example = asExample(text);
      examples.push({
        topic: isDealing(id) ? dealing : id,
        text: example,
        features: featuresOf(example),
        isOfData: !isWayAsked || (!isWay && (Boolean(answer) || !guide)),
        isOfWays: isWayAsked || Boolean(guide) || Boolean(isWay) || !takes,
      });
      // Times have their mark in what is learnt, but they are words like any other.
      for (const word of plainText(withoutNames(text)).split(" ")) vocabulary.set(word, 1);
    }
  }
  const wordsOf = new Map<string, Set<string>>();
  for (const { topic, text } of examples) {
    const own = wordsOf.get(topic) ?? new Set();
    wordsOf.set(topic, own);
    for (const word of text.split(" ")) {
      vocabulary.set(word, (vocabulary.get(word) ?? 0) + 1);
      own.add(word).add(meaningOf(word) ?? "");
    }
  }
  return {
    vocabulary,
    wordsOf,
    classify: yield* learning(examples.filter(({ isOfData }) => isOfData)),
    examplesOfWays: examples.filter(({ isOfWays }) => isOfWays),
  };
}

/** Learnt once, step by step; what is still missing when it is needed is learnt with it. */
function learntFrom<Learnt>(steps: Generator<void, Learnt>) {
  let learnt: { value: Learnt } | undefined;
  const goOn = () => {
    const step = steps.next();
    if (step.done) learnt = { value: step.value };
  };
  return {
    get value(): Learnt {
      while (!learnt) goOn();
      return learnt.value;
    },
    /** Leaves the application free between two steps. */
    async ahead(): Promise<void> {
      while (!learnt) {
        goOn();
        await setImmediate();
      }
    },
  };
}

function* lessonsOnWays(): Generator<void, Classifier> {
  return yield* learning(language.value.examplesOfWays);
}

export const language = learntFrom(lessons());
export const ways = learntFrom(lessonsOnWays());

/** What any question needs. */
export const learn = language.ahead;

export async function learnAll(): Promise<void> {
  await language.ahead();
  await ways.ahead();
}

/** Below that Kelvo says that he isn't sure, and gives no answer. */
export const certain = 0.5;
/** The same for invoices and their money where the words say it. */
export const likely = 0.35;
/** Below that he answers and says to what, unless nothing else comes near. */
export const sure = 0.7;
export const near = 0.12;

/** Nearly the same words, or others that mean the same, are no doubtful question. */
export function hasExampleLike(marked: string, topic: string): boolean {
  return examplesOf(topicOf(topic)).some((example) => likenessOf(marked, asExample(example)) >= 0.8);
}
