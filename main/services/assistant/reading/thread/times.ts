import { todayUtc } from "../../../../../shared/dates";
import { saysDealing } from "../dealings";
import { type AskedPeriod, asOne, isOfMonths, joined, monthsOf, ofMonths } from "../periods";
import type { Reading } from "../reading";
import { compares, hasOwnTopic, ofOtherMonths, ofStanding, ofWhole } from "../references";
import { asksForItsDay, ofTaxes } from "../taxes";
import { latestOf, timeMark } from "../times";
import { plainText } from "../words";
import {
  areOfThose,
  askedAgain,
  isOpen,
  joinedText,
  namesSomething,
  ofSums,
  ofWhen,
  otherEnd,
  textUpTo,
} from "./matter";
import type { Turn } from "./turn";

// When it is about: what a question takes from the times of those before it, and times held against each other.

/** "E gli altri mesi?" is the same in all of that year. */
export function otherMonths({ own, last }: Turn): Reading | undefined {
  if (!ofOtherMonths.test(own.plain) || hasOwnTopic(own) || own.time || !last.time) return undefined;
  const time = { ...last.time, period: ofMonths(Number(last.time.period.from.slice(0, 4)), 1, 12) };
  const { each = ofSums.has(last.topic ?? "") && last.topic !== "paid" ? "month" : undefined } = last;
  return { ...askedAgain(own, last), time, dueTime: last.dueTime && time, each };
}

/** "In che mese di piu?", "il mese piu caro?" after the VAT of a year */
export function monthOfTax({ own, last, said }: Turn): Reading | undefined {
  const isByMonth = own.each !== undefined && own.each !== "document" && !own.time && !namesSomething(own);
  if (!isByMonth || !ofTaxes.has(last.topic ?? "") || /\b(?:fattur|sp(?:es|end)|incass|vend|guadagn|cost)/.test(said))
    return undefined;
  return {
    ...askedAgain(own, last),
    plain: joinedText(last.plain, own.plain),
    each: own.each,
  };
}

/** "Quanto era?", "di cosa?" after the best month is on that month. */
export function onBestMonth({ own, last, said, goOn }: Turn): Reading | undefined {
  const best = last.told?.time;
  if (!best || own.time || own.each || otherEnd(last.each, said) || namesSomething(own) || hasOwnTopic(own))
    return undefined;
  const ofBest = { ...last, told: { ...last.told!, time: undefined }, each: undefined, time: best, dueTime: best };
  return goOn(own, ofBest);
}

/** "Quale dei tre e andato meglio?" */
export function bestOfTimes({ own, last, said, goOn, previous, before }: Turn): Reading | undefined {
  const spoken = own.time ? [] : (previous.time?.period.parts ?? timesSpokenOf(previous));
  // "Il mese migliore? Quanto? E il peggiore?" is of all months again.
  if (last.before?.each && spoken.length > 1 && otherEnd(last.before.each, said)) {
    return goOn(own, last.before);
  }
  if (spoken.length < 2 || !ofOneOfThem.test(said)) return undefined;
  const time = { period: joined(spoken), preposition: "", isUntil: false };
  const each = /\b(?:meno|pegg\w+)\b/.test(said) ? "least" : "most";
  return { ...previous, text: own.text, goesOnFrom: textUpTo(before), time, dueTime: undefined, each };
}

/** "E aumentato?" after one time and another is asked of these. */
export function bothTimes({ own, said, previous, before }: Turn): Reading | undefined {
  const isOfBothTimes = (own.time?.comparedWith && !own.plain.includes(timeMark)) || ofDifference.test(said);
  const both = isOfBothTimes ? heldTogether(previous) : undefined;
  return both ? { ...previous, text: own.text, goesOnFrom: textUpTo(before), ...both, each: undefined } : undefined;
}

/** "Meglio di settembre? E di agosto?" */
export function besideNextTime({ own, last, said, isElliptic }: Turn): Reading | undefined {
  const held = last.time?.comparedWith && own.time && !own.time.comparedWith && /^(?:e|o) (?:di|del|dell)\b/.test(said);
  const ownTime = held ? last.time!.period.parts?.find((part) => part !== last.time!.comparedWith) : undefined;
  if (!ownTime || !isElliptic) return undefined;
  const comparedWith = own.time!.period;
  const time = { ...last.time!, period: joined([ownTime, comparedWith]), comparedWith };
  return { ...askedAgain(own, last), time, dueTime: undefined };
}

/** "Piu o meno di ottobre?" */
export function besideTime({ own, said, before, isElliptic }: Turn): Reading | undefined {
  if (!own.time?.comparedWith || !(isElliptic || compares.test(said))) return undefined;
  const preposition = wordBefore(before) ?? own.time.preposition;
  const [time, dueTime] = [own.time, own.dueTime].map((one) => one && { ...one, preposition });
  return { ...askedAgain(own, before), time, dueTime, each: undefined };
}

/** "In totale fa?" */
export const ofSum =
  /^(?:e |quindi )?(?:(?:quanto )?(?:fa|fanno) )?(?:in totale|in tutto|il totale|totale)(?: (?:fa|fanno|quant\w))?$/;

/** Whether the same was asked of somebody else before, or of another time. */
export function isOnAnother({ topic, parties: [party], time, before }: Reading): boolean {
  if (before?.topic !== topic) return false;
  const isOfOther = party !== undefined && before?.parties.length === 1 && before.parties[0] !== party;
  const [one, other] = [time?.period, before?.time?.period];
  const isOfOtherTime = one && other && !one.parts && !other.parts && (one.to < other.from || other.to < one.from);
  return isOfOther || isOfOtherTime === true;
}

const ofOneOfThem =
  /^(?!.*\b(?:client|fornitor|fattur[ae]\b))(?:e |ma )*(?:(?:(?:in )?quale?|quando|dove)\b.*\b(?:piu|meno|meglio|peggio|migliore|peggiore)$|(?:il|la) (?:miglior|peggior)e$)/;

/** The times that the same was asked of, one after the other. */
function timesSpokenOf({ time, topic, before }: Reading): AskedPeriod[] {
  if (!time || time.period.parts) return [];
  const earlier = before && before.topic === topic ? timesSpokenOf(before) : [];
  return [...earlier.filter(({ from }) => from !== time.period.from), time.period];
}

export const ofDifference =
  /^(?:e |ma )?(?:(?:la|che|qual e la) )?(?:differenza|variazione|scostamento)(?: (?:in )?(?:percentuale|euro))?$/;

/** Two times of the same length that were asked for one after the other, the later held against the earlier. */
export function heldTogether({ before, time, topic }: Reading): Pick<Reading, "time" | "dueTime"> | undefined {
  if (!time) return undefined;
  const earlier = before?.topic === topic ? before?.time?.period : undefined;
  const two =
    time.period.parts?.length === 2 ? time.period.parts : [earlier, time.period].map((one) => one && asOne(one));
  const [one, other] = two;
  if (!one || !other || one.parts || other.parts || one.from === other.from) return undefined;
  if (monthsOf(one).length !== monthsOf(other).length) return undefined;
  const comparedWith = one.from < other.from ? one : other;
  return { time: { ...time, period: joined([one, other]), comparedWith }, dueTime: undefined };
}

export function timeAfter(own: Reading, before: Reading, topic?: string): Pick<Reading, "time" | "dueTime" | "by"> {
  // "In media quanto faccio al mese?" is about more than the month before it.
  const isOfEach = own.each !== undefined && own.each !== "document";
  if (isOfEach && !own.time && before.time && (before.time.comparedWith || monthsOf(before.time.period).length < 2)) {
    return { by: before.by };
  }
  if (!own.time) {
    const { time, dueTime, by } = before;
    // An average is of more than the month that was spoken of.
    if (own.each === "average" && time && isOfMonths(time.period) && monthsOf(time.period).length === 1) return { by };
    // "Di questi cosa e gia scaduto?" is asked of today.
    if (own.overdue && by === "due" && dueTime && dueTime.period.to >= todayUtc()) return { by };
    // What is still open is so today.
    if (
      // "E gli F24 scaduti?" after the VAT of a month
      (own.overdue && topic === "f24" && topic !== before.topic) ||
      (isOpen(topic) && ofWhole.test(plainText(own.text)) && saysDealing(own.plain)) ||
      ofStanding.test(own.plain) ||
      /\bad? (?:oggi|ora|adesso)\b/.test(own.plain) ||
      (by === "due" && ofWhen.test(own.plain) && namesSomething(own)) ||
      (isOpen(topic) && !isOpen(before.topic) && !(areOfThose(before) && !/\bdev\w+/.test(own.plain)))
    )
      return { by };
    return topic === before.topic || !time?.comparedWith ? { time, dueTime, by } : { time: latestOf(time), by };
  }
  // "Quella di luglio quant'e?" is the one that was issued then.
  if (isOpen(before.topic) && /\bquell[ao] d/.test(own.plain))
    return { time: own.time, dueTime: own.dueTime, by: "issue" };
  // "E a settembre?" after "IVA di ottobre" is that of September.
  const isOf = /^d[ei]l*[aeo]?$/.test(own.time.preposition);
  const isOfDay = asksForItsDay.test(own.plain);
  const preposition = (isOf || isOfDay ? undefined : wordBefore(before)) ?? own.time.preposition;
  return { time: { ...own.time, preposition }, dueTime: own.dueTime, by: before.by };
}

/** What falls due on a day falls due in its month: "l'IVA di lunedi? E il mese prossimo?" */
function wordBefore({ time }: Reading): string | undefined {
  return time?.period.from === time?.period.to ? time && "a" : time?.preposition;
}
