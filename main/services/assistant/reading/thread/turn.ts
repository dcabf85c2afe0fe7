import type { Reading } from "../reading";

/** A question that goes on, and what is plain from its words about what it takes from the one before it. */
export interface Turn {
  own: Reading;
  last: Reading;
  /** The question as it was written, in plain letters. */
  said: string;
  readAlone: (text: string) => Reading;
  /** Reads it once more, as another question or after another one. */
  goOn: (own: Reading, last: Reading) => Reading;
  /** The last one, with whom it told where the question is about him. */
  previous: Reading;
  /** What it goes on from: the last one, widened by "e gli altri?", or together with the one before by "insieme?" */
  before: Reading;
  companies: Reading["companies"];
  isOfHim: boolean;
  isOfBoth: boolean;
  isOfAnyone: boolean;
  /** The other clients of a firm are named as any of them. */
  isOfOtherClient: boolean;
  isOneOfThose: boolean;
  /** Whether it doesn't say by itself what it asks for. */
  isElliptic: boolean;
  isReferring: boolean;
  /** The topic, where it is on what is open of those. */
  ofOpen: string | undefined;
}

/** Reads the questions on one matter, and leaves the others to the next step. */
export type Step = (turn: Turn) => Reading | undefined;
