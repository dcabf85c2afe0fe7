import { monthsApart } from "../../../../shared/dates";
import { ascending, groupBy } from "../../../../shared/lists";
import { sumMoney } from "../../../../shared/money";
import type { Period, Row } from "../query";

// What comes regularly, like a rent, a bill or an insurance: what one of them costs, and since when.

/** All of one month. */
export interface Bill {
  date: string;
  net: number;
  total: number;
}

/** One after the other with the same amount. */
interface Price extends Bill {
  /** The day of the first. */
  since: string;
  times: number;
}

export interface Regular {
  /** How many months there are from one to the next. */
  every: number;
  bills: Bill[];
  /** Where the amount stays the same for a while, like that of a rent: today's and the one before it. */
  price?: Price;
  before?: Price;
  /** Several may come in a month: flour from two mills. */
  areSingle: boolean;
}

/** What comes once a year may come a little earlier. */
export const yearly = 11;

export function regularOf(rows: readonly Row[]): Regular | undefined {
  const billed = rows.filter(({ kind, date }) => date && !kind.includes("creditNote"));
  const bills = [...groupBy(billed, ({ date }) => date!.slice(0, 7)).values()]
    .map((own) => ({
      date: own.map(({ date }) => date!).sort()[0]!,
      net: sumMoney(own, ({ net }) => net),
      total: sumMoney(own, ({ total }) => total),
    }))
    .toSorted(ascending(({ date }) => date));
  const gaps = bills.slice(1).map((bill, place) => monthsApart(bills[place]!.date, bill.date));
  const every = gaps.toSorted(ascending((gap) => gap))[gaps.length >> 1] ?? 0;
  const isOther = (gap: number) => Math.abs(gap - every) > (every > 2 ? 1 : 0);
  const isRegular = (bills.length > 2 || every >= yearly) && gaps.filter(isOther).length * 4 <= gaps.length;
  if (!isRegular || every === 0) return undefined;
  return { every, bills, areSingle: billed.length === bills.length, ...pricesOf(bills, every) };
}

function pricesOf(bills: readonly Bill[], every: number): Pick<Regular, "price" | "before"> {
  const prices: Price[] = [];
  for (const bill of bills) {
    const last = prices.at(-1);
    if (last?.net === bill.net) Object.assign(last, bill, { times: last.times + 1 });
    else prices.push({ ...bill, since: bill.date, times: 1 });
  }
  const [price, before, ...earlier] = prices.toReversed();
  // Electricity may cost more each winter, or something else each time.
  const isOfSeason = earlier.some(({ net }) => net === price!.net) || (price!.times === 1 && before?.times === 1);
  const isSteady = every >= yearly || (prices.length * 2 <= bills.length && !isOfSeason);
  return isSteady ? { price, before } : {};
}

/** That of a year before. */
export function yearBefore({ bills, every }: Regular, bill: Bill): Bill | undefined {
  const distance = (one: Bill) => Math.abs(monthsApart(one.date, bill.date) - 12);
  const [nearest] = bills.filter((one) => one.date < bill.date).toSorted(ascending(distance));
  return nearest && distance(nearest) <= (every > 1 ? 1 : 0) ? nearest : undefined;
}

interface SameBills {
  now: number;
  before: number;
  times: number;
}

/**
 * What came in a time, and the same bills of the year before: one that comes next week is missing in neither. Nothing where
 * one has no such bill, as with goods that are bought when they are needed.
 */
export function sameBills(regular: Regular, { from, to }: Period): SameBills | undefined {
  const [first] = regular.bills;
  const inTime = regular.bills.filter(
    (bill) => bill.date >= from && bill.date <= to && monthsApart(first!.date, bill.date) >= 12,
  );
  const earlier = inTime.flatMap((bill) => yearBefore(regular, bill) ?? []);
  if (new Set(earlier).size < inTime.length) return undefined;
  const sum = (bills: readonly Bill[]) => sumMoney(bills, ({ net }) => net);
  return { now: sum(inTime), before: sum(earlier), times: inTime.length };
}
