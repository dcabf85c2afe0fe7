import { todayUtc } from "../../../shared/dates";
import { roundMoney } from "../../../shared/money";

/** Whoever owes no more than this for a period may pay it together with the next one, but within the year. */
const smallAmount = 100;

interface Due {
  dueDate: string;
  owed: number;
  left: number;
  /** Whether nothing waits beyond it: the next period is due in another year, or isn't known yet. */
  isLast: boolean;
}

/** By when each of some periods, oldest first, is to be paid: a small amount isn't late while it may wait for others. */
export function daysOfPayment(periods: readonly Due[]): string[] {
  const days = periods.map(({ dueDate }) => dueDate);
  const today = todayUtc();
  let waiting: number[] = [];
  let sum = 0;
  periods.forEach(({ dueDate, owed, left, isLast }, place) => {
    sum = roundMoney(sum + left);
    if (left > 0 && owed <= smallAmount) waiting.push(place);
    if (!isLast && owed <= smallAmount && sum <= smallAmount) return;
    if (dueDate >= today) for (const one of waiting) if (days[one]! < today) days[one] = dueDate;
    waiting = [];
    sum = 0;
  });
  return days;
}
