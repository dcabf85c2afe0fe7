import type { Named, Query, QueryFilter } from "../query";

// What somebody wants, once his words are read. Whoever answers sees this and never the text.

/** Of which time a tax is late, and when it would be paid. */
export type LatePayment = Pick<Query, "time" | "paidOn">;

export type Asked =
  /** Rows to be counted, added up or named. */
  | { is: "query"; query: Query }
  /** The law, how something is done, or what isn't in the data: a text, whom or what it is asked about, and the words before. */
  | {
      is: "section";
      section: string;
      about?: QueryFilter;
      late?: LatePayment;
      isOrder?: boolean;
      spokenOf?: string;
      /** The text was told just before: what is asked now is told alone. */
      isAgain?: boolean;
      /** Another text that may be meant. */
      other?: string;
    }
  /** Not sure: no answer, but what was understood and what wasn't, the texts that may be meant, and the one before that doesn't tell it. */
  | { is: "unsure"; understood?: Query; texts?: string[]; untold?: string; words: string[] };

/** An earlier question, and what its answer named, in its order: "e lui?", "quanto ci deve il primo?" */
export interface Exchange {
  question: string;
  named?: Named;
}

/** What is asked back, in its order: whoever says yes has asked the first. */
export function offersOf(asked: Asked): Asked[] {
  if (asked.is !== "unsure") return [];
  const { understood, texts = [] } = asked;
  return [
    ...(understood ? [{ is: "query", query: understood } as const] : []),
    ...texts.map((section) => ({ is: "section", section }) as const),
  ];
}
