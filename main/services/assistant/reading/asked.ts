import type { Named, Query, QueryFilter } from "../query";

// What somebody wants, once his words are read. Whoever answers sees this and never the text.

/** Of which time a tax is late, and when it would be paid. */
export type LatePayment = Pick<Query, "time" | "paidOn">;

export type Asked =
  /** Rows to be counted, added up or named. */
  | { is: "query"; query: Query }
  /** The law, how something is done, or what isn't in the data: a text, whom or what it is asked about, and the words before. */
  | { is: "section"; section: string; about?: QueryFilter; late?: LatePayment; isOrder?: boolean; spokenOf?: string }
  /** Not read whole: no figure, but what was understood and what wasn't. Whoever says yes has asked what was understood. */
  | { is: "unsure"; understood?: Query; words: string[] };

/** An earlier question, and what its answer named, in its order: "e lui?", "quanto ci deve il primo?" */
export interface Exchange {
  question: string;
  named?: Named;
}
