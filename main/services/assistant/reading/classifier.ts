import { ascending, descending } from "../../../../shared/lists";
import { clientMark } from "./clients";
import { dealingOf } from "./dealings";
import { meaningOf } from "./words";

// Finds what a question is about by the examples of each topic: a softmax regression over what the words mean, learnt
// in the same order every time, so that the same question is always read alike.

interface Example {
  topic: string;
  /** A plain text. */
  text: string;
}

export interface Guess {
  topic: string;
  /** Between 0 and 1; all guesses together make up 1. */
  confidence: number;
}

export type Classifier = (text: string) => Guess[];

type Features = Map<string, number>;

const rounds = 6;
const step = 5;
/** How many examples are learnt from in one go: some milliseconds. */
const atOnce = 100;

/** Whether something may be, or what holds if it is so: "posso", "va bene", "se un cliente". */
const asksForRule =
  /^(?:e |ma )?se (?!\w+ in regola)|\b(?:posso|possiamo|si puo|si possono|va bene|tutto ok|ok$|normale|obbligat\w+|obbligo|ci va|ci vuole|per forza|legale|problem[ai]|lo stesso|anche se)\b/;

/**
 * What is looked at: meanings, each two of them together, the words themselves and their order, and who pays whom. Which
 * client of a firm is meant says nothing of what is asked.
 */
function featuresOf(text: string): Features {
  const words = text.split(" ").filter((word) => word !== clientMark);
  const found: Features = new Map([[`who:${dealingOf(text)}`, 1.5]]);
  if (asksForRule.test(text)) found.set("rule", 1);
  const meanings = [...new Set(words.flatMap((word) => meaningOf(word) ?? []))].sort();
  for (const [place, one] of meanings.entries()) {
    found.set(one, 1);
    for (const other of meanings.slice(place + 1)) found.set(`${one} ${other}`, 0.5);
  }
  for (const [place, word] of words.entries()) {
    found.set(`'${word}`, 0.4);
    found.set(`'${words[place - 1] ?? ""} ${word}`, 0.4);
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
  const texts: { topic: number; features: Features }[] = [];
  const places = new Map<string, number>();
  const holders: number[] = [];
  for (const { topic, text } of examples) {
    if (texts.length % atOnce === 0) yield;
    const features = featuresOf(text);
    texts.push({ topic: topics.indexOf(topic), features });
    for (const name of features.keys()) {
      const place = places.get(name) ?? places.size;
      places.set(name, place);
      holders[place] = (holders[place] ?? 0) + 1;
    }
  }
  const rarity = holders.map((count) => 1 + 0.7 * Math.log(texts.length / count));

  const vectorOf = (features: Features): Vector => {
    const known = [...features].filter(([name]) => places.has(name));
    const weights = Float64Array.from(known, ([name, weight]) => weight * rarity[places.get(name)!]!);
    const length = Math.sqrt(weights.reduce((sum, weight) => sum + weight * weight, 0)) || 1;
    return {
      places: Int32Array.from(known, ([name]) => places.get(name)!),
      weights: weights.map((one) => one / length),
    };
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

  const vectors: { topic: number; vector: Vector; knownSince: number }[] = [];
  for (const { topic, features } of texts) {
    if (vectors.length % atOnce === 0) yield;
    vectors.push({ topic, vector: vectorOf(features), knownSince: 0 });
  }
  const order = examples.map(({ text }, place) => ({ place, turn: turnOf(text) })).sort(ascending(({ turn }) => turn));
  for (let round = 0; round < rounds; round++) {
    const pace = step * (1 - round / (rounds + 1));
    // In strides, so that the topics take turns. What is known well is asked again only now and then.
    for (let turn = 0; turn < vectors.length; turn++) {
      if (turn % atOnce === 0) yield;
      const one = vectors[order[turn]!.place]!;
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

/** When an example has its turn: mixed, and whatever other examples there are. */
function turnOf(text: string): number {
  let turn = 7;
  for (const letter of text) turn = (Math.imul(turn, 31) + letter.codePointAt(0)!) | 0;
  return Math.imul(turn, 0x9e3779b1) >>> 0;
}
