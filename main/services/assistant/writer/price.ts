import { monthsAfter } from "../../../../shared/dates";
import { ascending, groupBy } from "../../../../shared/lists";
import { sumMoney } from "../../../../shared/money";
import type { Row } from "../query";

/** What is paid month by month, like a rent or wages. */
export interface Price {
  net: number;
  total: number;
  /** The first month with this price, and how many have it, one after the other. */
  since: string;
  months: number;
}

/** What a thing cost from when on; a month without a bill, or with another one, ends a price. */
function pricesOf(rows: readonly Row[]): Price[] {
  const prices: Price[] = [];
  for (const [since, own] of [...groupBy(rows, ({ date = "" }) => date.slice(0, 7))].toSorted(
    ascending(([one]) => one),
  )) {
    const [net, total] = [sumMoney(own, (row) => row.net), sumMoney(own, (row) => row.total)];
    const last = prices.at(-1);
    if (last?.net === net && since === monthsAfter(last.since, last.months)) last.months += 1;
    else prices.push({ since, net, total, months: 1 });
  }
  return prices;
}

const isPaid = ({ rows }: Row) => rows === "purchases" || rows === "payments";
const isSteady = ({ months }: Price) => months > 2;

/** What the last months cost one by one: three that are the same, or all, or so many after another such price. */
export function monthlyPrice(rows: readonly Row[], fewest = 1): Price | undefined {
  const prices = rows.every(isPaid) ? pricesOf(rows) : [];
  const [last, before] = prices.toReversed();
  if (!last?.since) return undefined;
  const isRaised = !before || (isSteady(before) && last.since === monthsAfter(before.since, before.months));
  return isSteady(last) || (isRaised && last.months >= fewest) ? last : undefined;
}

/** "L'affitto è aumentato?" One month is held against another, or the bill of a year against the one before. */
export function priceChange(rows: readonly Row[]): { now: Price; before?: Price; isYearly?: boolean } | undefined {
  const prices = pricesOf(rows);
  const now = monthlyPrice(rows);
  const place = prices.findLastIndex((one) => isSteady(one) && one.net !== now?.net);
  // Electricity may cost more each winter.
  const isOfSeason = prices.slice(0, Math.max(0, place)).some(({ net }) => net === now?.net);
  if (now && prices.length + now.months > 2) return isOfSeason ? undefined : { now, before: prices[place] };
  const [last, before] = prices.toReversed();
  const isYearly = prices.every(({ since }, at) => at === 0 || since >= monthsAfter(prices[at - 1]!.since, 11));
  return last && before && isYearly && rows.every(isPaid) ? { now: last, before, isYearly } : undefined;
}
