import type { F24Row, TaxAccount } from "../../../shared/contracts";
import { todayUtc } from "../../../shared/dates";
import { differs, roundMoney, sumMoney } from "../../../shared/money";

/** Whoever owes no more than this for a period may pay it together with the next one, but within the year. */
export const smallAmount = 100;

type Account = Pick<TaxAccount, "period" | "owed" | "left" | "surcharge">;

interface Due {
  /** The last month that the period has. */
  month: string;
  dueDate: string;
  owed: number;
  left: number;
  /** When it was paid, if all of it was. */
  paidOn?: string;
  /** When the next period is due; none where this one can't wait for it. */
  nextDueDate?: string;
}

/** Whether a period may wait for the next one: that is due in the same year, and this one is over. */
function mayWait({ month, nextDueDate }: Due, today: string): boolean {
  return nextDueDate?.slice(0, 4) === month.slice(0, 4) && month < today.slice(0, 7);
}

/** Until when the first of some periods could wait for those after it. */
function lastDay(periods: readonly Due[], today: string): string {
  let sum = 0;
  const last = periods.find((period) => {
    sum = roundMoney(sum + period.owed);
    return sum > smallAmount || !mayWait(period, today);
  });
  return last?.dueDate ?? periods[0]!.dueDate;
}

/** By when each of some periods, oldest first, is to be paid: a small amount isn't late while it may wait for others. */
export function daysOfPayment(periods: readonly Due[]): string[] {
  const days = periods.map(({ dueDate }) => dueDate);
  const today = todayUtc();
  let waiting: number[] = [];
  let sum = 0;
  periods.forEach((period, place) => {
    const { dueDate, owed, left } = period;
    sum = roundMoney(sum + left);
    if (left > 0 && owed <= smallAmount) waiting.push(place);
    if (mayWait(period, today) && owed <= smallAmount && sum <= smallAmount) return;
    // All that has waited is due now, and late since then: the law has it paid together with this one.
    for (const one of waiting) if (days[one]! < today) days[one] = dueDate;
    waiting = [];
    sum = 0;
  });
  // What was paid with a later period was in time with it.
  return days.map((day, place) => {
    const { owed, paidOn = "" } = periods[place]!;
    return paidOn > day && owed <= smallAmount ? lastDay(periods.slice(place), today) : day;
  });
}

/** The small amounts right before the last of some periods, oldest first, that are paid with it, or were. */
export function paidWithLast<Period extends Omit<Due, "nextDueDate">>(periods: readonly Period[]): Period[] {
  const last = periods.at(-1);
  if (!last?.owed) return [];
  const earlier = periods.slice(0, -1).filter(({ owed }) => owed > 0);
  const isWithLast = ({ month, owed, left, paidOn }: Period) =>
    owed <= smallAmount &&
    last.dueDate.startsWith(month.slice(0, 4)) &&
    (last.left > 0 ? left > 0 : paidOn !== undefined && paidOn === last.paidOn);
  return earlier.slice(earlier.findLastIndex((period) => !isWithLast(period)) + 1);
}

/**
 * The rows of one that pays several periods exactly: the last of those given, oldest first, and the small amounts right
 * before it that have waited for it. On the paper they are one.
 */
export function rowsPaidTogether(row: F24Row, periods: readonly Account[]): F24Row[] | undefined {
  const open = periods.filter(({ left = 0 }) => left > 0);
  const own = open.pop();
  if (!own || own !== periods.at(-1)) return undefined;
  const together = [own];
  for (const earlier of open.reverse()) {
    if (earlier.owed === undefined || earlier.owed > smallAmount) return undefined;
    together.unshift(earlier);
    if (
      !differs(
        row.amount,
        sumMoney(together, ({ left = 0 }) => left),
      )
    ) {
      return together.map(({ period, left = 0, surcharge }) => ({ ...row, period, amount: left, surcharge }));
    }
  }
  return undefined;
}
