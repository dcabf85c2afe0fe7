import type { TaxAccount } from "../../../shared/contracts";
import { latest, taxDueDate } from "../../../shared/dates";

// Taxes that may be paid in parts, each of which has a day of its own.

/** Month and day of each part. The first one of June's taxes may be paid in July, too. */
const ofJune = ["06-30", "07-30", "08-20", "09-16", "10-16", "11-16", "12-16"];
const ofInail = ["02-16", "05-16", "08-20", "11-16"];

/**
 * By when each payment of a tax was to be made, the oldest first. Which part it was nobody knows: it is in time until the
 * last day that its month has for one, or its place among them.
 */
export function daysOfParts(
  { deadlineType, dueDate }: Pick<TaxAccount, "deadlineType" | "dueDate">,
  paidOn: readonly string[],
): string[] {
  const isOfInail = deadlineType === "inail";
  const days = (isOfInail ? ofInail : ofJune).map((day) => taxDueDate(`${dueDate.slice(0, 4)}-${day}`));
  const isBegunInTime = paidOn[0]! <= days[isOfInail ? 0 : 1]!;
  if (days[0] !== taxDueDate(dueDate) || !isBegunInTime) return paidOn.map(() => dueDate);
  return paidOn.map((day, place) => {
    const known = days.filter((one) => one.slice(0, 7) <= day.slice(0, 7));
    return day <= dueDate ? dueDate : latest([...known, days[place] ?? ""])!;
  });
}
