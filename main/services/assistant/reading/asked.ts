import type { Named, Period, Query, QueryFilter } from "../query";

// What somebody wants, once his words are read. Whoever answers sees this and never the text.

/** What a check of the data is asked for, if not for all that is wrong in them. */
export interface Check {
  /** "Ci sono doppioni?" */
  isOfDoubles?: true;
  /** "Quale sarebbe doppia?" asks for no yes. */
  isOfWhich?: true;
  /** "Se ne tolgo una quanto diventa l'IVA?" */
  isOfVat?: true;
  /** "Quindi i costi sono gonfiati?" */
  isOfCosts?: true;
  /** "Ma allora l'ho pagata doppia?" */
  isOfPaid?: true;
  /** "Salta qualche numero?" */
  isOfNumbers?: true;
  /** "E cosa devo fare?" */
  isOfRemedy?: true;
  /** "I calcoli sono corretti?" Whoever speaks of data, calculations or the audit gets the report, too. */
  isReport?: true;
  /** "Ma sei sicuro?" */
  isAgain?: true;
  /** "Ne vedi altre?" The documents that were told. */
  besides?: string[];
  /** "Da dove comincio?" */
  isOfFirst?: true;
  /** "Prima di chiudere marzo c'è qualcosa che non quadra?" */
  period?: Period;
}

/** Of which time a tax is late, and when it would be paid. */
export type LatePayment = Pick<Query, "time" | "paidOn" | "daysLate">;

export type Asked =
  /** Rows to be counted, added up or named. */
  | {
      is: "query";
      query: Query;
      /** The client who is meant by "la tatuatrice": his name is told first. */
      of?: string;
      /** The text that may be meant, should there be no such rows. */
      text?: string;
      /** Words before the question that say nothing: "stamani chi devo chiamare?" It is told that they weren't understood. */
      unread?: string[];
      /** What no document says: "quanto ho venduto in contanti?" The rest is told. */
      untold?: string[];
      /** "Sei sicuro? A me veniva 1.826" It is told with what it rests on, and held against the amounts that were said. */
      doubted?: number[];
      /** "Ho fatture doppie?" - "quindi quanto devo davvero?" What it is without them comes first. */
      isAfterCheck?: boolean;
      /** "È giusta?", "è sbagliata?" One asks for the opposite of the other. */
      isRight?: boolean;
      /** Where it is hardly likelier than something else: what that is, if anything. It is looked for only if it is told. */
      doubt?: () => Asked[];
    }
  /** The law, how something is done, or what isn't in the data: a text, whom or what it is asked about, and the words before. */
  | {
      is: "section";
      section: string;
      about?: QueryFilter;
      /** Which taxes it speaks of: "che codice ha il secondo acconto?" */
      taxes?: QueryFilter;
      late?: LatePayment;
      check?: Check;
      of?: string;
      /** Whose data are to be checked, where nobody knows him. */
      unread?: string[];
      /** "Ho consegnato il 20 ottobre, entro quando fatturo?" */
      day?: string;
      /** "Quante tasse pago su 3.000 euro?" */
      amount?: number;
      isOrder?: boolean;
      spokenOf?: string;
      /** The text was told just before: what is asked now is told alone. */
      isAgain?: boolean;
      /** "E per Nardi?", "sicuro?" Nothing is asked but what was told. */
      repeated?: "ofOther" | "doubted";
      doubt?: () => Asked[];
      /** It is only guessed: what lies outside the trade may look like it. */
      isGuess?: boolean;
    }
  /** What was understood, if anything, and the words that weren't. */
  | { is: "unsure"; understood?: Query; words: string[] };

export type AskedQuery = Extract<Asked, { is: "query" }>;

/** An earlier question, and what its answer named, in its order: "e lui?", "quanto ci deve il primo?" */
export interface Exchange {
  question: string;
  /** An everyday question is one whatever was said before. */
  isAlone?: boolean;
  named?: Named;
}

/** What may be meant, in its order: whoever says yes has asked the first. */
export function offersOf(asked: Asked): Asked[] {
  if (asked.is === "unsure") return asked.understood ? [{ is: "query", query: asked.understood }] : [];
  const { doubt, ...first } = asked;
  return doubt ? [first, ...doubt()] : [];
}

/** That something isn't in the data may be said of anything. */
export function isUnderstood(asked: Asked): boolean {
  const isText = asked.is === "section" && !asked.isGuess && !asked.section.startsWith("limiti-responsabilita/");
  return asked.is === "query" || (isText && !isOrder(asked));
}

export function isOrder(asked: Asked | undefined): boolean {
  return asked?.is === "section" && !asked.isGuess && asked.isOrder === true;
}
