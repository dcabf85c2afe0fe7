import { monthsAfter } from "../../../../shared/dates";
import { ascending, groupBy } from "../../../../shared/lists";
import { sumMoney } from "../../../../shared/money";
import type { Row } from "../query";

/** What is paid month by month, like a rent or wages. */
export interface Price {
  net: number;
  total: number;
  /** The first month with this price, and how many have it. */
  since: string;
  months: number;
}

/** What the last three months cost one by one, if it is the same; or all, where there are fewer. */
export function monthlyPrice(rows: readonly Row[]): Price | undefined {
  const months = [...groupBy(rows, ({ date = "" }) => date.slice(0, 7))]
    .toSorted(ascending(([month]) => month))
    .map(([since, own]) => ({
      since,
      net: sumMoney(own, ({ net }) => net),
      total: sumMoney(own, ({ total }) => total),
    }));
  const last = months.at(-1);
  const isPaid = rows.every((row) => row.rows === "purchases" || row.rows === "payments");
  if (!last?.since || !isPaid) return undefined;
  const isOther = ({ since, net }: (typeof months)[number], place: number) =>
    !since || net !== last.net || since !== monthsAfter(last.since, place + 1 - months.length);
  const same = months.slice(months.findLastIndex(isOther) + 1);
  return same.length >= Math.min(3, months.length) ? { ...same[0]!, months: same.length } : undefined;
}
