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

export interface Example {
  label: string;
  text: string;
}

/** What a feature of a text says for each label, and how much it counts in this text. */
type Sign = readonly [learnt: Float32Array, weight: number];

const rounds = 6;
const step = 7;

/** Some milliseconds of work at once: between them others have their turn. */
async function each<Item>(items: readonly Item[], learn: (item: Item) => void): Promise<void> {
  for (const [turn, item] of items.entries()) {
    if (turn % 100 === 0) await setImmediate();
    learn(item);
  }
}

export async function learning(
  examples: readonly Example[],
  featuresOf: (text: string) => Features,
): Promise<(text: string) => Guess[]> {
  const labels = [...new Set(examples.map(({ label }) => label))];
  const holders = new Map<string, number>();
  await each(examples, ({ text }) => {
    for (const name of featuresOf(text).keys()) holders.set(name, (holders.get(name) ?? 0) + 1);
  });
  // What only one text holds side by side teaches nothing of others.
  const looked = [...holders].filter(([name, count]) => count > 1 || !name.includes(" "));
  const known = new Map(
    looked.map(([name, count]) => [
      name,
      { learnt: new Float32Array(labels.length), rarity: 1 + 0.7 * Math.log(examples.length / count) },
    ]),
  );
  /** Weighted so that long and short texts count alike. */
  const signsOf = (text: string): Sign[] => {
    const found = [...featuresOf(text)].flatMap(([name, weight]): Sign[] => {
      const feature = known.get(name);
      return feature ? [[feature.learnt, weight * feature.rarity]] : [];
    });
    const length = Math.hypot(...found.map(([, weight]) => weight)) || 1;
    return found.map(([learnt, weight]) => [learnt, weight / length]);
  };
  /** How much speaks for each label; all of it together makes up 1. */
  const weigh = (signs: readonly Sign[]): Float64Array => {
    const shares = new Float64Array(labels.length);
    for (const [learnt, weight] of signs)
      for (let at = 0; at < shares.length; at++) shares[at]! += learnt[at]! * weight;
    let highest = -Infinity;
    for (const sum of shares) if (sum > highest) highest = sum;
    let all = 0;
    for (let at = 0; at < shares.length; at++) all += shares[at] = Math.exp(shares[at]! - highest);
    for (let at = 0; at < shares.length; at++) shares[at]! /= all;
    return shares;
  };

  // Mixed, and whatever other examples there are.
  const lessons: { right: number; signs: Sign[]; knownSince: number }[] = [];
  await each(examples.toSorted(ascending(({ text }) => turnOf(text))), ({ label, text }) =>
    lessons.push({ right: labels.indexOf(label), signs: signsOf(text), knownSince: 0 }),
  );
  for (let round = 0; round < rounds; round++) {
    // What is known well is asked again only now and then.
    const open = lessons.filter(({ knownSince }) => knownSince <= round);
    await each(open, (one) => {
      const shares = weigh(one.signs);
      if (shares[one.right]! > 0.95) one.knownSince = round + 3;
      shares[one.right]! -= 1;
      const pace = step * (1 - round / (rounds + 1));
      const wrong = [...shares.keys()].filter((label) => Math.abs(shares[label]!) > 0.005);
      for (const [learnt, weight] of one.signs)
        for (const label of wrong) learnt[label]! -= shares[label]! * weight * pace;
    });
  }
  return (text) => {
    const shares = weigh(signsOf(text));
    return labels
      .map((label, at) => ({ label, confidence: shares[at]! }))
      .sort(descending(({ confidence }) => confidence));
  };
}

/** When an example has its turn. */
function turnOf(text: string): number {
  let turn = 7;
  for (const letter of text) turn = (Math.imul(turn, 31) + letter.codePointAt(0)!) | 0;
  return Math.imul(turn, 0x9e3779b1) >>> 0;
}
