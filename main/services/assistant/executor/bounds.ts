import type { Query, Row } from "../query";
import type { Group } from "./found";
import { asksForRest, worthOf } from "./worth";

// How much, and how many days.

export function isExact({ atLeast, atMost }: Query): boolean {
  return atLeast?.amount !== undefined && atLeast.amount === atMost?.amount;
}

export function isOfAmount(amount: number, { rows, atLeast, atMost }: Query): boolean {
  // "Mesi in perdita"
  if (atMost?.amount === 0 && rows.join() === "result") return amount < 0;
  return (
    amount >= (atLeast?.amount ?? Number.NEGATIVE_INFINITY) && amount <= (atMost?.amount ?? Number.POSITIVE_INFINITY)
  );
}

/** "Chi ha scaduti da oltre 60 giorni?" is asked of these alone, whatever else he owes. */
export function isOfDays(days: number, { atLeast, atMost }: Query): boolean {
  return days >= (atLeast?.days ?? Number.NEGATIVE_INFINITY) && days <= (atMost?.days ?? Number.POSITIVE_INFINITY);
}

/** Rows of a group that is left out have no part in the total. */
export function isBounded(row: Row, groups: readonly Group[], query: Query): boolean {
  const isOfSome = query.per !== undefined && query.first?.count !== undefined;
  if (!query.atLeast && !query.atMost && !isOfSome) return true;
  if (query.per) return groups.some(({ rows }) => rows.some(({ id }) => id === row.id));
  // "Quella da 610 euro" is told with its VAT or without. Any other is held against what its line shows.
  const isOfTotal = (row.rows === "sales" || row.rows === "purchases") && !query.value && !asksForRest(query);
  const shown = isOfTotal ? row.total : worthOf(row, query);
  const amounts = isExact(query) ? [shown, row.net, row.total] : [shown];
  return amounts.some((amount) => isOfAmount(amount, query));
}
