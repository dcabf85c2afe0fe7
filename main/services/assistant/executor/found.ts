import type { Period, Query, Row, RowKind } from "../query";

// What a query has found.

/** The rows of a source, as they stood then if that is asked for; nothing where it is closed to the user. */
export type RowsOf = (rows: RowKind, time?: Query["time"]) => readonly Row[] | undefined;

export interface Group {
  /** The id of a party or company, a month, a quarter, a year, an account. */
  key: string;
  rows: Row[];
  amount: number;
  days: number;
}

export interface Found {
  /** With the time that was taken where none was said. */
  query: Query;
  /** What the user may not see: not the same as nothing. */
  closed: RowKind[];
  rows: Row[];
  /** Matches, too, but isn't added up: drafts and refused invoices, the VAT of a month that hasn't ended. */
  apart: Row[];
  /** Of those who pay every three months while a single one is asked for. */
  longer?: Row[];
  groups: Group[];
  /** Of a question whether something is so. */
  holds?: boolean;
  /** What is paid was paid in time; only what is still open is late. */
  wasInTime?: boolean;
  /** What was due until now is paid: what comes next. */
  coming?: Row;
  /** Fell due before the time that was asked for, and is still open. */
  arrears: Row[];
  /** What fell due before it without a known amount, of which nobody knows whether it was paid. */
  forgotten?: Row[];
  /** Where there is nothing of the time that is asked, what is next to it: all of one day. */
  nearest?: Row[];
  /** The earlier time as a whole, and up to the same day. */
  before?: { whole: Found; sameDays?: Found };
  /** What is held against the earlier time, where only some of its months are known: the rows of the same ones. */
  ofKnownMonths?: Row[];
  /** The books begin after the earlier time: then the year that follows is held against the one that was asked. */
  unknownBefore?: { time: Period; later?: Found };
  /** Of one thing or party: all that was ever billed, which tells what it costs each time and whether that has changed. */
  bills?: Row[];
  /** Whoever says "la bolletta della luce", and no time, means the last one. */
  isOfLastBill?: boolean;
  /** Early in a year that nobody has named, the one before. */
  lastYear?: Found;
}

/** A tax of which nothing was owed. */
export function isNothing({ rows, states }: Row): boolean {
  return rows === "taxes" && states.includes("done") && !states.includes("paid");
}

/** What had to be handed in, and nobody has marked as done. */
export function isUnmarked({ kind, states }: Row): boolean {
  return kind.includes("duty") && states.includes("late");
}

/** A tax of the calendar that is long due, and of which nobody has said anything: it is told only to whoever asks for it. */
export function isForgotten({ rows, states, left, kind }: Row): boolean {
  return rows === "taxes" && states.includes("late") && left === undefined && !kind.includes("duty");
}
