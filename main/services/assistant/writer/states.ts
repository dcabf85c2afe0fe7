import { descending } from "../../../../shared/lists";
import type { Found } from "../executor/found";
import { isRefund } from "../executor/worth";
import type { Query, Row, RowKind } from "../query";

// How the rows stand that an answer tells.

export function asksForDelay({ state }: Query): boolean {
  return state === "late" || state === "delayed";
}

export const isPaid = (row: Row) => row.states.includes("paid") || isRefund(row);

export const isOpen = (row: Row) => row.states.includes("open") && !isRefund(row);

export const toPay: ReadonlySet<RowKind> = new Set(["purchases", "taxes"]);

export const toBeBilled: ReadonlySet<RowKind> = new Set(["sales", "purchases"]);

/** Drafts and what wasn't sent or was refused. What adds VAT alone was issued, and nothing is open of it. */
export function unissuedIn({ apart }: Found): Row[] {
  return apart.filter((row) => row.rows !== "taxes" && row.rows !== "work" && !isPaid(row));
}

/** With drafts and what wasn't sent, the newest first. "Quest'anno gli ho fatturato?" One that was issued is enough. */
function withUnissued(found: Found): Row[] {
  const { ask, time } = found.query;
  const isEnough = (row: Row) => (ask === "whether" && time && found.rows.includes(row) ? 1 : 0);
  return [...unissuedIn(found), ...found.rows].sort(descending(isEnough, ({ date = "" }) => date));
}

/** "Gli ho già fatto la fattura?" */
export function isOfNewest({ query, holds }: Found): boolean {
  const { ask, state, rows, only } = query;
  const isOfTrade = rows.every((kind) => kind === "sales" || kind === "purchases");
  const isNamed = (only?.party ?? only?.document ?? only?.matter) !== undefined;
  return holds === undefined && ask === "whether" && !state && isOfTrade && isNamed;
}

/** The rows in the order in which they are told: the newest may be one that hasn't been sent. */
export function toldIn(found: Found): Row[] {
  const { ask, first } = found.query;
  const isOfNumber = first?.which === "last" && ask.includes("number") && Array.isArray(ask);
  return isOfNumber || isOfNewest(found) ? withUnissued(found) : found.rows;
}

export function isOfNamed({ query: { only } }: Found): boolean {
  return (only?.party ?? only?.document) !== undefined;
}

export const dated = new Set<Row["rows"]>(["sales", "purchases", "collections", "payments"]);
