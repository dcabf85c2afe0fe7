import { ascending, descending } from "../../../../shared/lists";

// Finds by examples what a text is likely about: a softmax regression, learnt in the same order every time, so that the
// same question is always read alike.

export interface Guess {
  label: string;
  /** Between 0 and 1; all guesses together make up 1. */
  confidence: number;
}

/** What is looked at in a text, and how much each counts. */
export type Features = ReadonlyMap<string, number>;

/** The known features of a text by their places, weighted so that long and short texts count alike. */
interface Vector {
  places: Int32Array;
  weights: Float64Array;
}

/** Turns features into vectors; learnt from all texts at once. */
export interface Encoder {
  size: number;
  vectorOf: (features: Features) => Vector;
}

export interface Example {
  label: string;
  text: string;
  vector: Vector;
}

export type Classifier = (vector: Vector) => Guess[];

const rounds = 6;
const step = 7;
/** How many texts are learnt from in one go: some milliseconds. */
export const atOnce = 100;

export function* encoding(texts: readonly Features[]): Generator<void, Encoder> {
  const holders = new Map<string, number>();
  for (const [place, features] of texts.entries()) {
    if (place % atOnce === 0) yield;
    for (const name of features.keys()) holders.set(name, (holders.get(name) ?? 0) + 1);
  }
  // What only one text holds side by side teaches nothing of others.
  const looked = [...holders].filter(([name, count]) => count > 1 || !name.includes(" "));
  const places = new Map(looked.map(([name], place) => [name, place]));
  const rarity = Float64Array.from(looked, ([, count]) => 1 + 0.7 * Math.log(texts.length / count));
  return {
    size: places.size,
    vectorOf(features) {
      const known = [...features].flatMap(([name, weight]) => {
        const place = places.get(name);
        return place === undefined ? [] : [[place, weight * rarity[place]!] as const];
      });
      const length = Math.sqrt(known.reduce((sum, [, weight]) => sum + weight * weight, 0)) || 1;
      return {
        places: Int32Array.from(known, ([place]) => place),
        weights: Float64Array.from(known, ([, weight]) => weight / length),
      };
    },
  };
}

/** Learns in short steps, between which others may have their turn. */
export function* learning(examples: readonly Example[], { size }: Encoder): Generator<void, Classifier> {
  const labels = [...new Set(examples.map(({ label }) => label))];
  const count = labels.length;
  const learnt = new Float32Array(size * count);
  const shares = new Float64Array(count);
  /** How much speaks for each label; all of it together makes up 1. */
  const weigh = ({ places, weights }: Vector): void => {
    shares.fill(0);
    for (let one = 0; one < places.length; one++) {
      const weight = weights[one]!;
      const row = places[one]! * count;
      for (let label = 0; label < count; label++) shares[label]! += learnt[row + label]! * weight;
    }
    let highest = Number.NEGATIVE_INFINITY;
    for (let label = 0; label < count; label++) highest = Math.max(highest, shares[label]!);
    let sum = 0;
    for (let label = 0; label < count; label++) sum += shares[label] = Math.exp(shares[label]! - highest);
    for (let label = 0; label < count; label++) shares[label]! /= sum;
  };
  const correct = ({ places, weights }: Vector, right: number, pace: number): void => {
    shares[right]! -= 1;
    const wrong = labels.flatMap((_, label) => (Math.abs(shares[label]!) > 0.005 ? label : []));
    for (let one = 0; one < places.length; one++) {
      const [weight, row] = [weights[one]! * pace, places[one]! * count];
      for (const label of wrong) learnt[row + label]! -= shares[label]! * weight;
    }
  };

  // Mixed, and whatever other examples there are.
  const inTurn = examples
    .map(({ label, text, vector }) => ({ right: labels.indexOf(label), turn: turnOf(text), vector, knownSince: 0 }))
    .sort(ascending(({ turn }) => turn));
  for (let round = 0; round < rounds; round++) {
    const pace = step * (1 - round / (rounds + 1));
    // What is known well is asked again only now and then.
    for (const [turn, one] of inTurn.entries()) {
      if (turn % atOnce === 0) yield;
      if (one.knownSince > round) continue;
      weigh(one.vector);
      if (shares[one.right]! > 0.95) one.knownSince = round + 3;
      correct(one.vector, one.right, pace);
    }
  }
  return (vector) => {
    weigh(vector);
    return labels
      .map((label, place) => ({ label, confidence: shares[place]! }))
      .sort(descending(({ confidence }) => confidence));
  };
}

/** When an example has its turn. */
function turnOf(text: string): number {
  let turn = 7;
  for (const letter of text) turn = (Math.imul(turn, 31) + letter.codePointAt(0)!) | 0;
  return Math.imul(turn, 0x9e3779b1) >>> 0;
}
