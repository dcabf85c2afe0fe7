import {
  type Labels,
  type Net,
  type Part,
  parts,
  sharesOf,
  sumOf,
  throughLayer,
} from "../main/services/assistant/reading/net";

// Teaches a net from examples, one after the other, in the same order every time.

export interface Example {
  features: readonly string[];
  /** What is known of it: a part without a label teaches nothing. */
  labels: Labels;
  before: Labels;
}

const size = 96;
const rounds = 8;
const pace = 0.08;
/** Features that are left out by chance, so that none is relied on alone. */
const leftOut = 0.35;
/** A feature of fewer examples teaches nothing of others. */
const leastExamples = 8;

/** The same numbers every time. */
function dice(seed: number) {
  let last = seed;
  return () => {
    last = (last * 16807) % 2147483647;
    return last / 2147483647;
  };
}

/** Numbers that are learnt, each with the sum of its steps: what moved far moves slowly. */
interface Learnt {
  values: Float32Array;
  moved: Float32Array;
}

export function train(
  examples: readonly Example[],
  words: Net["words"] = [],
  log: (text: string) => void = () => {},
): Net {
  const chance = dice(7);
  const learnt = (length: number, spread: number): Learnt => ({
    values: new Float32Array(length).map(() => (chance() + chance() + chance() + chance() - 2) * 1.7 * spread),
    moved: new Float32Array(length).fill(1e-3),
  });
  const counts = new Map<string, number>();
  for (const { features } of examples) for (const name of features) counts.set(name, (counts.get(name) ?? 0) + 1);
  const names = [...counts].filter(([, count]) => count >= leastExamples).map(([name]) => name);
  const features = new Map(names.map((name, place) => [name, place]));
  const labelsOf = (part: Part) => [...new Set(examples.flatMap(({ labels }) => labels[part] ?? []))].sort();
  const labels = Object.fromEntries(parts.map((part) => [part, labelsOf(part)])) as Record<Part, string[]>;

  const vectors = learnt(names.length * size, 0.1);
  /** Vectors move as a whole. */
  const vectorsMoved = new Float32Array(names.length).fill(1e-3);
  const bias = learnt(size, 0);
  const layer = learnt(size * size, 1 / Math.sqrt(size));
  const layerBias = learnt(size, 0);
  const ofRows = learnt(labels.what.length * size, 0.1);
  const choices = Object.fromEntries(
    parts.map((part) => {
      const length = labels[part].length + 1;
      return [part, { weights: learnt(length * 2 * size, 1 / Math.sqrt(2 * size)), bias: learnt(length, 0) }];
    }),
  ) as Record<Part, { weights: Learnt; bias: Learnt }>;
  const net: Net = {
    ...{ size, words, features, labels, scale: 3 },
    ...{ vectors: vectors.values, bias: bias.values, layer: layer.values },
    ...{ layerBias: layerBias.values, ofRows: ofRows.values },
    choices: Object.fromEntries(
      parts.map((part) => [part, { weights: choices[part].weights.values, bias: choices[part].bias.values }]),
    ) as Net["choices"],
  };

  const placesOf = (own: Labels) => parts.map((part) => labels[part].indexOf(own[part]!));
  const lessons = examples.map((one) => ({
    places: one.features.flatMap((name) => features.get(name) ?? []),
    right: placesOf(one.labels),
    before: placesOf(one.before),
  }));
  for (let round = 0; round < rounds; round++) {
    for (let last = lessons.length - 1; last > 0; last--) {
      const other = Math.floor(chance() * (last + 1));
      [lessons[last], lessons[other]] = [lessons[other]!, lessons[last]!];
    }
    const step = pace * (1 - round / (rounds + 1));
    const move = ({ values, moved }: Learnt, at: number, slope: number) => {
      moved[at]! += slope * slope;
      values[at]! -= (step * slope) / Math.sqrt(moved[at]!);
    };
    /** Moves one row of weights by what came in, and tells that how it should have been. */
    const learn = (
      { values, moved }: Learnt,
      row: number,
      input: Float32Array,
      slope: number,
      ofInput: Float32Array,
    ) => {
      const { length } = input;
      for (let from = 0, at = row * length; from < length; from++, at++) {
        const own = slope * input[from]!;
        const value = values[at]!;
        const all = moved[at]! + own * own;
        ofInput[from]! += slope * value;
        moved[at] = all;
        values[at] = value - (step * own) / Math.sqrt(moved[at]!);
      }
    };
    let missed = 0;
    for (const { places, right, before } of lessons) {
      const looked = places.filter(() => chance() >= leftOut);
      const sum = sumOf(net, looked);
      const ofSum = new Float32Array(size);
      /** What one part should have said moves all that led to it. */
      const teach = (chosen: readonly Part[], rows?: number) => {
        const inner = throughLayer(net, sum, rows);
        const ofInner = new Float32Array(2 * size);
        for (const part of chosen) {
          const label = right[parts.indexOf(part)]!;
          if (label < 0) continue;
          const last = before[parts.indexOf(part)]!;
          const shares = sharesOf(net, part, inner, last >= 0);
          // What was asked before may be said again or left as it was: both are right.
          const stays = label === last ? labels[part].length : -1;
          const all = shares[label]! + (shares[stays] ?? 0);
          if (part === "what" && all < 0.5) missed++;
          if (all > 0.995) continue;
          const { weights, bias: own } = choices[part];
          for (let other = 0; other < shares.length; other++) {
            const slope = shares[other]! - (other === label || other === stays ? shares[other]! / all : 0);
            if (Math.abs(slope) < 0.002) continue;
            learn(weights, other, inner, slope, ofInner);
            move(own, other, slope);
          }
        }
        for (let at = 0; at < size; at++) ofSum[at]! += ofInner[at]!;
        for (let to = 0; to < size; to++) {
          const slope = ofInner[size + to]! * (1 - inner[size + to]! ** 2);
          if (Math.abs(slope) < 1e-5) continue;
          learn(layer, to, sum, slope, ofSum);
          move(layerBias, to, slope);
          if (rows !== undefined) move(ofRows, rows * size + to, slope);
        }
      };
      teach(["what"]);
      const [rows] = right;
      if (rows! >= 0 && right.some((label, place) => place > 0 && label >= 0)) teach(parts.slice(1), rows);
      const share = net.scale / Math.sqrt(looked.length || 1);
      for (let at = 0; at < size; at++) {
        ofSum[at]! *= 1 - sum[at]! ** 2;
        move(bias, at, ofSum[at]!);
      }
      const steepness = (share * share * ofSum.reduce((all, slope) => all + slope * slope, 0)) / size;
      for (const place of looked) {
        vectorsMoved[place]! += steepness;
        const own = (step * share) / Math.sqrt(vectorsMoved[place]!);
        for (let at = 0, to = place * size; at < size; at++, to++) vectors.values[to]! -= own * ofSum[at]!;
      }
    }
    log(`${round + 1}/${rounds}: ${((100 * missed) / lessons.length).toFixed(1)} % missed`);
  }
  return inBytes(net);
}

/** The vectors take most of the room: a byte for each number does. */
function inBytes(net: Net): Net {
  const vectors = net.vectors as Float32Array;
  const highest = vectors.reduce((most, value) => Math.max(most, Math.abs(value)), 0);
  return {
    ...net,
    vectors: Int8Array.from(vectors, (value) => Math.round((127 * value) / highest)),
    scale: (net.scale * highest) / 127,
  };
}
