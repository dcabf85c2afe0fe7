import type { ManualFiscalDeadline, TaxAccount } from "../../../shared/contracts";
import { latest, taxDueDate } from "../../../shared/dates";

// Taxes that may be paid in parts, each of which has a day of its own.

// Month and day of each part.
const ofInail = ["02-16", "05-16", "08-20", "11-16"];
const ofJune = (inJuly: string) => ["06-30", inJuly, "08-20", "09-16", "10-16", "11-16", "12-16"];
/** Until then June's taxes, or all that is left of them, may be paid for a little more. */
const extended = "07-30";

type PaidInParts = Pick<TaxAccount, "deadlineType" | "dueDate">;

/** The days of all parts; none of a tax that is paid in one. */
function daysFor({ deadlineType, dueDate }: PaidInParts, inJuly = "07-16"): string[] {
  const parts = deadlineType === "inail" ? ofInail : ofJune(inJuly);
  const days = parts.map((day) => taxDueDate(`${dueDate.slice(0, 4)}-${day}`));
  return days[0] === taxDueDate(dueDate) ? days : [];
}

/** Whoever pays the first part too late pays all of it late. */
function isBegunInTime(tax: PaidInParts, [first]: readonly string[]): boolean {
  const lastDay = daysFor(tax, extended)[tax.deadlineType === "inail" ? 0 : 1];
  return first !== undefined && lastDay !== undefined && first <= lastDay;
}

/** Those that a day's month has, and the months before it. */
const daysUntil = (day: string, days: readonly string[]) => days.filter((one) => one.slice(0, 7) <= day.slice(0, 7));

/**
 * By when each payment of a tax was to be made, the oldest first. Which part it was nobody knows: it is in time until the
 * last day that its month has for one, or its place among them.
 */
export function daysOfParts(tax: PaidInParts, paidOn: readonly string[]): string[] {
  const days = isBegunInTime(tax, paidOn) ? daysFor(tax, extended) : [];
  return paidOn.map((day, place) =>
    day <= tax.dueDate || days.length === 0 ? tax.dueDate : latest([...daysUntil(day, days), days[place] ?? ""])!,
  );
}

/** "IRES, rata 4 di 4": the days of the parts that the firm has entered as deadlines of their own. */
export function daysEntered(tax: PaidInParts, deadlines: readonly ManualFiscalDeadline[]): string[] {
  const isOfTax = ({ type, title }: ManualFiscalDeadline) =>
    type === tax.deadlineType || title.toLowerCase().includes(tax.deadlineType);
  const known = deadlines.filter(({ amount, status }) => amount !== undefined && status !== "annullata");
  const days = new Set(known.filter(isOfTax).map(({ dueDate }) => taxDueDate(dueDate)));
  return daysFor(tax).filter((day) => days.has(day));
}

/** By when the next part of a tax is to be paid after these, the oldest first, that has no deadline of its own. */
export function dayOfNextPart(tax: PaidInParts, paidOn: readonly string[], entered: readonly string[] = []): string {
  const days = isBegunInTime(tax, paidOn) ? daysFor(tax) : [];
  const next = Math.max(daysUntil(paidOn.at(-1) ?? "", days).length, paidOn.length);
  return days.slice(next).find((day) => !entered.includes(day)) ?? days.at(-1) ?? tax.dueDate;
}

const places = ["prim", "second", "terz", "quart", "quint", "sest", "settim"];
const ofPart = new RegExp(
  `(?:\\b(${places.join("|")})a |\\b(\\d)[aª°^]? )?\\brata\\b(?: n\\S*)?(?: (\\d\\d?)(?: ?(?:di|su|/) ?(\\d\\d?))?(?![/\\d]))?`,
  "i",
);

/** "Seconda rata", "2a rata", "rata 2 di 3": its words, its number and, if that is said, how many there are. */
export function instalmentIn(text: string): { said: string; number: number; count: number } | undefined {
  const [said = "", place = "", before, after, count = 0] = ofPart.exec(text) ?? [];
  const number = places.indexOf(place.toLowerCase()) + 1 || Number(before ?? after);
  return number > 0 ? { said, number, count: Number(count) } : undefined;
}

/** Which part of a tax its form says that it has paid. Other taxes on the same form have none. */
export function partSaid(tax: PaidInParts, form: { description: string } | undefined): ReturnType<typeof instalmentIn> {
  return form && daysFor(tax).length > 0 ? instalmentIn(form.description) : undefined;
}
