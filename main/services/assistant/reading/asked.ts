import type { ConversationalIntent, Refusal } from "../guards";
import type { Query, QueryFilter } from "../query";

// What somebody wants, once his words are read. Whoever answers sees this and never the text.

export type Asked =
  /** Rows to be counted, added up or named. */
  | { is: "query"; query: Query }
  /** The law, how something is done, or what isn't in the data: a text, whom or what it is asked about, and the words before. */
  | { is: "section"; section: string; about?: QueryFilter; isOrder?: boolean; spokenOf?: string }
  | { is: "sum"; sum: Sum }
  | { is: "talk"; talk: ConversationalIntent }
  | { is: "refusal"; refusal: Refusal }
  /** Not read whole: no figure, but what was understood, what wasn't, and what may be meant. */
  | { is: "unsure"; understood?: Query; words: string[]; proposals: Proposal[] }
  /** "Va bene cosi?", "sicuro?": the answer before is asked for again. */
  | { is: "doubt" };

/** "Intendi quanto mi devono i clienti?" Whoever says yes has asked that. */
export interface Proposal {
  question: string;
  asked: Asked;
}

/** A calculation with the numbers that are said. */
export interface Sum {
  amount: number;
  /** In per cent. */
  rate: number;
  /** A part of it; it less or with that part; what is in it already, or what it was without. */
  take: "share" | "less" | "plus" | "within" | "without";
}

/** An earlier question, and what its answer named, in its order: "e lui?", "quanto ci deve il primo?" */
export interface Exchange {
  question: string;
  named?: QueryFilter;
}
