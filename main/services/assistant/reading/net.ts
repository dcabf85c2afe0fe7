import { descending } from "../../../../shared/lists";

// A small net that has learnt from examples what questions ask for: each feature has a vector, their sum goes through one layer,
// and every part of a query has its own choice of labels. Rows are chosen first; the other parts know them. What a question
// leaves as it was asked before is a choice of its own: "e a maggio?" means the same after sales as after taxes.

/** The parts of a query that are chosen, the rows first. */
export const parts = [
  ...(["what", "ask", "per", "first", "party", "company", "document", "without"] as const),
  ...(["matter", "kind", "time", "against", "bounds", "text"] as const),
] as const;
export type Part = (typeof parts)[number];

export interface Net {
  /** Of the lessons that it has learnt from. */
  mark?: string;
  /** The day on which it has learnt, and what the code that reads questions made of some of them. */
  taughtOn?: string;
  sample?: Record<string, string>;
  size: number;
  /** How often the examples use a word. */
  words: readonly (readonly [string, number])[];
  features: ReadonlyMap<string, number>;
  labels: Record<Part, readonly string[]>;
  /** For each feature its vector. */
  vectors: Float32Array | Int8Array;
  scale: number;
  bias: Float32Array;
  /** One layer, and what the rows that were chosen add to it. */
  layer: Float32Array;
  layerBias: Float32Array;
  ofRows: Float32Array;
  /** Behind the labels of a part stands that it is left as it was. */
  choices: Record<Part, { weights: Float32Array; bias: Float32Array }>;
}

/** What the parts of a question were read as, as far as that is known. */
export type Labels = Partial<Record<Part, string>>;

export interface Guess {
  label: string;
  /** Between 0 and 1; all labels of a part together make up 1. */
  sureness: number;
}

/** All that a net makes of a question. */
export interface Guesses {
  /** The rows that may be meant, the likeliest first. */
  rows: Guess[];
  /** The labels of another part where these rows are meant, the likeliest first. */
  of: (part: Part, rows: string) => Guess[];
}

/** The sum of the vectors of some features, by their places. */
export function sumOf({ size, vectors, scale, bias }: Net, places: readonly number[]): Float32Array {
  const sum = Float32Array.from(bias);
  const share = scale / Math.sqrt(places.length || 1);
  for (const place of places)
    for (let at = 0, from = place * size; at < size; at++, from++) sum[at]! += vectors[from]! * share;
  for (let at = 0; at < size; at++) sum[at] = Math.tanh(sum[at]!);
  return sum;
}

/** What one row of weights makes of numbers. */
function weighed(weights: Float32Array, row: number, numbers: Float32Array): number {
  const { length } = numbers;
  let sum = 0;
  for (let at = 0, from = row * length; at < length; at++, from++) sum += weights[from]! * numbers[at]!;
  return sum;
}

/** The sum, and beside it what the layer makes of it. */
export function throughLayer({ size, layer, layerBias, ofRows }: Net, sum: Float32Array, rows?: number): Float32Array {
  const both = new Float32Array(2 * size);
  both.set(sum);
  for (let to = 0; to < size; to++) {
    const own = layerBias[to]! + (rows === undefined ? 0 : ofRows[rows * size + to]!);
    both[size + to] = Math.tanh(own + weighed(layer, to, sum));
  }
  return both;
}

/** How likely each label of a part is, and last that the part is left as it was, where it can be. */
export function sharesOf({ choices }: Net, part: Part, inner: Float32Array, canStay: boolean): Float32Array {
  const { weights, bias } = choices[part];
  const shares = Float32Array.from(canStay ? bias : bias.subarray(0, -1));
  let highest = -Infinity;
  for (let label = 0; label < shares.length; label++) {
    shares[label]! += weighed(weights, label, inner);
    highest = Math.max(highest, shares[label]!);
  }
  let all = 0;
  for (let label = 0; label < shares.length; label++) all += shares[label] = Math.exp(shares[label]! - highest);
  for (let label = 0; label < shares.length; label++) shares[label]! /= all;
  return shares;
}

export function guess(net: Net, found: readonly string[], before: Labels): Guesses {
  const sum = sumOf(
    net,
    found.flatMap((name) => net.features.get(name) ?? []),
  );
  const sorted = (part: Part, inner: Float32Array): Guess[] => {
    const labels = net.labels[part];
    const canStay = labels.includes(before[part]!);
    const shares = sharesOf(net, part, inner, canStay);
    return labels
      .map((label, at) => ({ label, sureness: shares[at]! + (label === before[part] ? shares.at(-1)! : 0) }))
      .sort(descending(({ sureness }) => sureness));
  };
  return {
    rows: sorted("what", throughLayer(net, sum)),
    of: (part, rows) => sorted(part, throughLayer(net, sum, net.labels.what.indexOf(rows))),
  };
}

// As a file: what it is made of in one line, then the vectors in bytes, then the rest.

interface Head extends Pick<Net, "mark" | "taughtOn" | "sample" | "size" | "words" | "labels" | "scale"> {
  features: string[];
}

export function pack({ features, vectors, ...net }: Net): Buffer {
  const { bias, layer, layerBias, ofRows, choices, ...known } = net;
  const head: Head = { ...known, features: [...features.keys()] };
  const text = Buffer.from(`${JSON.stringify(head)}\n`);
  const numbers = [
    bias,
    layer,
    layerBias,
    ofRows,
    ...parts.flatMap((part) => [choices[part].weights, choices[part].bias]),
  ];
  return Buffer.concat([text, Buffer.from(vectors as Int8Array), ...numbers.map(({ buffer }) => Buffer.from(buffer))]);
}

export function unpack(file: Buffer): Net {
  const end = file.indexOf("\n");
  const { features, ...head } = JSON.parse(file.toString("utf8", 0, end)) as Head;
  const { size, labels } = head;
  let at = end + 1;
  const bytes = (length: number) => {
    at += length;
    return Uint8Array.from(file.subarray(at - length, at)).buffer;
  };
  const numbers = (count: number) => new Float32Array(bytes(4 * count));
  const vectors = new Int8Array(bytes(features.length * size));
  const [bias, layer, layerBias, ofRows] = [size, size * size, size, labels.what.length * size].map(numbers);
  const choices = parts.map((part) => {
    const { length } = labels[part];
    return [part, { weights: numbers((length + 1) * 2 * size), bias: numbers(length + 1) }];
  });
  return {
    ...head,
    features: new Map(features.map((name, place) => [name, place])),
    ...{ vectors, bias: bias!, layer: layer!, layerBias: layerBias!, ofRows: ofRows! },
    choices: Object.fromEntries(choices) as Net["choices"],
  };
}
