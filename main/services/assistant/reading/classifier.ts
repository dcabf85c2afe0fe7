import { setImmediate } from "node:timers/promises";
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
type Classifier = (text: string) => Guess[];

/** The known features of a text by their places, weighted so that long and short texts count alike. */
interface Vector {
  places: Int32Array;
  weights: Float64Array;
}

interface Example {
  label: string;
  text: string;
}

const rounds = 6;
const step = 7;
/** How many texts are learnt from in one go, some milliseconds: between them others have their turn. */
const atOnce = 100;

/** How a text becomes a vector; learnt from all texts. */
async function encoding(examples: readonly Example[], featuresOf: (text: string) => Features) {
  const holders = new Map<string, number>();
  for (const [turn, { text }] of examples.entries()) {
    if (turn % atOnce === 0) await setImmediate();
    for (const name of featuresOf(text).keys()) holders.set(name, (holders.get(name) ?? 0) + 1);
  }
  // What only one text holds side by side teaches nothing of others.
  const looked = [...holders].filter(([name, count]) => count > 1 || !name.includes(" "));
  const places = new Map(looked.map(([name], place) => [name, place]));
  const rarity = looked.map(([, count]) => 1 + 0.7 * Math.log(examples.length / count));
  const vectorOf = (text: string): Vector => {
    const known = [...featuresOf(text)].flatMap(([name, weight]) => {
      const place = places.get(name);
      return place === undefined ? [] : [{ place, weight: weight * rarity[place]! }];
    });
    const length = Math.hypot(...known.map(({ weight }) => weight)) || 1;
    return {
      places: Int32Array.from(known, ({ place }) => place),
      weights: Float64Array.from(known, ({ weight }) => weight / length),
    };
  };
  return { size: places.size, vectorOf };
}

export async function learning(
  examples: readonly Example[],
  featuresOf: (text: string) => Features,
): Promise<Classifier> {
  const { size, vectorOf } = await encoding(examples, featuresOf);
  const labels = [...new Set(examples.map(({ label }) => label))];
  const count = labels.length;
  const learnt = new Float32Array(size * count);
  const shares = new Float64Array(count);
  /** How much speaks for each label; all of it together makes up 1. */
  const weigh = ({ places, weights }: Vector): void => {
    shares.fill(0);
    for (let one = 0; one < places.length; one++) {
      const row = places[one]! * count;
      for (let label = 0; label < count; label++) shares[label]! += learnt[row + label]! * weights[one]!;
    }
    const highest = Math.max(...shares);
    let sum = 0;
    for (let label = 0; label < count; label++) sum += shares[label] = Math.exp(shares[label]! - highest);
    for (let label = 0; label < count; label++) shares[label]! /= sum;
  };
  const correct = ({ places, weights }: Vector, right: number, pace: number): void => {
    shares[right]! -= 1;
    const wrong = labels.flatMap((_, label) => (Math.abs(shares[label]!) > 0.005 ? label : []));
    for (let one = 0; one < places.length; one++) {
      for (const label of wrong) learnt[places[one]! * count + label]! -= shares[label]! * weights[one]! * pace;
    }
  };

  // Mixed, and whatever other examples there are.
  const inTurn = examples.toSorted(ascending(({ text }) => turnOf(text)));
  const lessons = [];
  for (const [turn, { label, text }] of inTurn.entries()) {
    if (turn % atOnce === 0) await setImmediate();
    lessons.push({ right: labels.indexOf(label), vector: vectorOf(text), knownSince: 0 });
  }
  for (let round = 0; round < rounds; round++) {
    // What is known well is asked again only now and then.
    for (const [turn, one] of lessons.entries()) {
      if (turn % atOnce === 0) await setImmediate();
      if (one.knownSince > round) continue;
      weigh(one.vector);
      if (shares[one.right]! > 0.95) one.knownSince = round + 3;
      correct(one.vector, one.right, step * (1 - round / (rounds + 1)));
    }
  }
  return (text) => {
    weigh(vectorOf(text));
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
