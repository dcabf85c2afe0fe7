import { addDaysIso, monthNames } from "../../../../shared/dates";
import { type AskedPeriod, isOfMonths, monthsOf, ofDays, ofMonths, shifted, yearAndMonth } from "./periods";

// Months, weeks and days as seen from today: which year a month belongs to, and what comes beside what.

/** A month or a day without its year is the last one that has begun, for what falls due the nearest, or one to come. */
export type Direction = "last" | "next" | "ahead";

export interface Moment {
  direction: Direction;
  /** What was spoken of before: "e il mese prima?" */
  before?: AskedPeriod;
  /** The first day of all that was spoken of. */
  earliest: string;
  /** Whether times are held against each other: only whole months can be. */
  isCompared: boolean;
  today: string;
  year: number;
  month: number;
}

const abbreviations = monthNames.map((name) => name.slice(0, 3));
export const anyMonth = `(${monthNames.join("|")}|${abbreviations.join("|")}|sett)`;

export function numberOfMonth(name: string): number {
  return abbreviations.indexOf(name.slice(0, 3)) + 1;
}

export function yearFor(month: number, said: string | undefined, moment: Moment): number {
  const { direction, before, year, month: current } = moment;
  if (said) return said.length === 2 ? 2000 + Number(said) : Number(said);
  // After this month "e a dicembre?" is the next one.
  const follows = before?.to === fromNow("mese", 0, moment).to && fromNow("mese", 1, moment);
  if (follows && Number(follows.from.slice(5, 7)) === month) return Number(follows.from.slice(0, 4));
  if (direction === "last") return month > current ? year - 1 : year;
  // After a June to come "e a novembre?" is the one to come, too.
  const isAhead = direction === "ahead" || (before !== undefined && before.from > moment.today);
  if (isAhead) return month < current ? year + 1 : year;
  const ahead = month - current;
  return year + (ahead < -3 ? 1 : ahead > 8 ? -1 : 0);
}

/** The end of a year is spoken of while it is near, before and after. */
export function ending(moment: Moment): Moment {
  return moment.direction === "last" ? { ...moment, direction: "next" } : { ...moment, direction: "ahead" };
}

/** "Di ottobre", "del mese": without a name it is the one that runs. */
export function monthCalled(name: string | undefined, year: string | undefined, moment: Moment): AskedPeriod {
  if (!name) return fromNow("mese", 0, moment);
  const month = numberOfMonth(name);
  return ofMonths(yearFor(month, year, moment), month);
}

/** "Il 20": that day of a month. */
export function dayIn({ from }: AskedPeriod, day: string): string {
  return `${from.slice(0, 8)}${day.padStart(2, "0")}`;
}

export function weekOf({ today }: Pick<Moment, "today">, weeks: number): AskedPeriod {
  const monday = addDaysIso(today, 7 * weeks - ((new Date(today).getUTCDay() + 6) % 7));
  return ofDays(monday, addDaysIso(monday, 6));
}

const lengths = { mese: 1, trimestre: 3, anno: 12 } as const;
type Unit = keyof typeof lengths;

/** The month, quarter or year that runs, or one so many later. */
export function fromNow(unit: Unit, count: number, { year, month }: Moment): AskedPeriod {
  const length = lengths[unit];
  const first = Math.floor((month - 1) / length) * length + 1 + count * length;
  return ofMonths(year, first, first + length - 1);
}

/** How many months a time is made of, where it is one of whole ones. */
export function wholeMonths(period: AskedPeriod | undefined): number {
  return period && !period.parts && isOfMonths(period) ? monthsOf(period).length : 0;
}

/** The one before or after what was spoken of: "e il mese prima?", after October "l'anno prima" is the October before. */
export function beside(unit: Unit, count: number, moment: Moment): AskedPeriod {
  const { before } = moment;
  const spoken = wholeMonths(before);
  if (!before || spoken === 0 || spoken > lengths[unit]) return fromNow(unit, count, moment);
  if (unit === "mese" || spoken === lengths[unit]) return shifted(before, count);
  const [year, first] = yearAndMonth(before.from);
  return ofMonths(year, first + count * lengths[unit], first + count * lengths[unit] + spoken - 1);
}

/** "Il mese scorso" is the one before this; after a question on that very month the one before it. */
export function lastOne(unit: Unit, moment: Moment): AskedPeriod {
  const last = fromNow(unit, -1, moment);
  const isSpokenOf = moment.before?.from === last.from && moment.before.to === last.to;
  return unit === "anno" || isSpokenOf ? beside(unit, -1, moment) : last;
}
