import { ascending, descending } from "../../../../shared/lists";
import { clientMark } from "./clients";
import { dealingOf } from "./dealings";
import { meaningOf } from "./words";

// Finds what a question is about by the examples of each topic: a softmax regression over what the words mean, learnt
// in the same order every time, so that the same question is always read alike.

export interface Example {
  topic: string;
  /** A plain text. */
  text: string;
  features: Features;
}

export interface Guess {
  topic: string;
  /** Between 0 and 1; all guesses together make up 1. */
  confidence: number;
}

export type Classifier = (text: string) => Guess[];

type Features = ReadonlyMap<string, number>;

const rounds = 6;
const step = 7;
/** How many examples are learnt from in one go: some milliseconds. */
export const atOnce = 100;

/** Whether something may be, or what holds if it is so: "posso", "va bene", "se un cliente". */
const asksForRule =
  /^(?:e |ma )?se (?!\w+ in regola)|\b(?:posso|possiamo|si puo|si possono|va bene|tutto ok|ok$|normale|obbligat\w+|obbligo|ci va|ci vuole|per forza|legale|problem[ai]|lo stesso|anche se)\b/;

/**
 * What is looked at: meanings, each two of them together, the words themselves, their order and spelling, and who pays
 * whom. Which client of a firm is meant says nothing of what is asked.
 */
export function featuresOf(text: string): Features {
  const words = text.split(" ").filter((word) => word !== clientMark);
  const found = new Map([[`who:${dealingOf(text)}`, 1.5]]);
  if (asksForRule.test(text)) found.set("rule", 1);
  const meanings = [...new Set(words.flatMap((word) => meaningOf(word) ?? []))].sort();
  for (const [place, one] of meanings.entries()) {
    found.set(one, 1);
    for (const other of meanings.slice(place + 1)) found.set(`${one} ${other}`, 0.5);
  }
  for (const [place, word] of words.entries()) {
    found.set(`'${word}`, 0.7);
    found.set(`'${words[place - 1] ?? ""} ${word}`, 0.4);
    // "Fatturazione" and a slip of the pen still look like "fattura".
    const spelt = ` ${word} `;
    for (let from = 0; from + 3 <= spelt.length; from++) found.set(`~${spelt.slice(from, from + 3)}`, 0.5);
  }
  return found;
}

/** The known features of a text by their places, weighted so that long and short texts count alike. */
interface Vector {
  places: Int32Array;
  weights: Float64Array;
}

/** Learns from the examples in short steps, between which others may have their turn. */
export function* learning(examples: readonly Example[]): Generator<void, Classifier> {
  const topics = [...new Set(examples.map(({ topic }) => topic))];
  const holders = new Map<string, number>();
  for (const [place, { features }] of examples.entries()) {
    if (place % atOnce === 0) yield;
    for (const name of features.keys()) holders.set(name, (holders.get(name) ?? 0) + 1);
  }
  // What only one example holds side by side teaches nothing of others.
  const looked = [...holders].filter(([name, count]) => count > 1 || !name.includes(" "));
  const places = new Map(looked.map(([name], place) => [name, place]));
  const rarity = Float64Array.from(looked, ([, count]) => 1 + 0.7 * Math.log(examples.length / count));

  const vectorOf = (features: Features): Vector => {
    const known = [...features.keys()].filter((name) => places.has(name));
    const rows = Int32Array.from(known, (name) => places.get(name)!);
    const weights = Float64Array.from(known, (name, at) => features.get(name)! * rarity[rows[at]!]!);
    const length = Math.sqrt(weights.reduce((sum, weight) => sum + weight * weight, 0)) || 1;
    return { places: rows, weights: weights.map((one) => one / length) };
  };

  const count = topics.length;
  const learnt = new Float32Array(places.size * count);
  const shares = new Float64Array(count);
  /** How much speaks for each topic; all of it together makes up 1. */
  const weigh = ({ places: rows, weights }: Vector): void => {
    shares.fill(0);
    for (let one = 0; one < rows.length; one++) {
      const weight = weights[one]!;
      const row = rows[one]! * count;
      for (let topic = 0; topic < count; topic++) shares[topic]! += learnt[row + topic]! * weight;
    }
    let highest = Number.NEGATIVE_INFINITY;
    for (let topic = 0; topic < count; topic++) highest = Math.max(highest, shares[topic]!);
    let sum = 0;
    for (let topic = 0; topic < count; topic++) sum += shares[topic] = Math.exp(shares[topic]! - highest);
    for (let topic = 0; topic < count; topic++) shares[topic]! /= sum;
  };
  const correct = ({ places: rows, weights }: Vector, right: number, pace: number): void => {
    shares[right]! -= 1;
    const wrong = topics.flatMap((_, topic) => (Math.abs(shares[topic]!) > 0.005 ? topic : []));
    for (let one = 0; one < rows.length; one++) {
      const [weight, row] = [weights[one]! * pace, rows[one]! * count];
      for (const topic of wrong) learnt[row + topic]! -= shares[topic]! * weight;
    }
  };

  const vectors: { topic: number; turn: number; vector: Vector; knownSince: number }[] = [];
  for (const [place, { topic, text, features }] of examples.entries()) {
    if (place % atOnce === 0) yield;
    const vector = vectorOf(features);
    vectors.push({ topic: topics.indexOf(topic), turn: turnOf(text), vector, knownSince: 0 });
  }
  // Mixed, and whatever other examples there are.
  vectors.sort(ascending(({ turn }) => turn));
  for (let round = 0; round < rounds; round++) {
    const pace = step * (1 - round / (rounds + 1));
    // What is known well is asked again only now and then.
    for (const [turn, one] of vectors.entries()) {
      if (turn % atOnce === 0) yield;
      if (one.knownSince > round) continue;
      weigh(one.vector);
      if (shares[one.topic]! > 0.95) one.knownSince = round + 3;
      correct(one.vector, one.topic, pace);
    }
  }
  return (text) => {
    weigh(vectorOf(featuresOf(text)));
    return topics
      .map((topic, place) => ({ topic, confidence: shares[place]! }))
      .sort(descending(({ confidence }) => confidence));
  };
}

/** When an example has its turn. */
function turnOf(text: string): number {
  let turn = 7;
  for (const letter of text) turn = (Math.imul(turn, 31) + letter.codePointAt(0)!) | 0;
  return Math.imul(turn, 0x9e3779b1) >>> 0;
}
