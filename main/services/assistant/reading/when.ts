import { monthNames, todayUtc } from "../../../../shared/dates";
import { monthOfDay } from "./periods";
import type { Reading } from "./reading";
import { ofTaxes } from "./taxes";
import type { Tense } from "./tense";
import { type AskedTime, readTime, timeMark } from "./times";

// When something was or will be, and by which date that goes.

interface AskedTimes {
  time?: AskedTime;
  /** When something falls due. */
  dueTime?: AskedTime;
  /** What else is said. */
  rest: string;
}

export function readTimes(said: string, tense: Tense | undefined, earlier?: Reading): AskedTimes {
  // Taxes are held against those of another month, also where the day was named on which they are paid.
  const timeBefore = (asked?: AskedTime) =>
    asked && (ofTaxes.has(earlier?.topic ?? "") ? monthOfDay(notHeldAgainst(asked)!.period) : asked.period);
  const spokenTime = timeBefore(earlier?.told?.time ?? earlier?.time) ?? earlier?.told?.arisenIn;
  const { time, rest } = readTime(said, "last", spokenTime);
  // "Non paga da gennaio" began in the past.
  const isOver = tense === "over" || /\bnon (?:\w+ ){0,3}(?:pag|sald|vers)\w* (?:\w+ )?d(?:a|al|all) /.test(said);
  const due = tense === "ahead" ? "ahead" : isOver ? "last" : "next";
  const dueTime = readTime(said, due, timeBefore(earlier?.told?.time ?? earlier?.dueTime)).time;
  return { time, dueTime, rest };
}

/** "Di piu da Rossi o da Bianchi nel 2026?" holds them against each other, and not the year against another. */
export function notHeldAgainst(time: Reading["time"]): Reading["time"] {
  const { comparedWith, ...rest } = time ?? {};
  const period = time?.period.parts?.find((part) => part !== comparedWith);
  return comparedWith && period ? { ...time!, ...rest, period, comparedWith: undefined } : time;
}

/** "Mi ha pagato settembre?" is about its invoice, "mi ha pagato ieri?" about the money. */
const paidMonth = new RegExp(`\\b(?:pagat|saldat|incassat)\\w (?:${monthNames.join("|")})\\b`);

/** "Di novembre" is when it was issued, "a novembre" and "che scadono" when it falls due. */
export function dateOf(time: Reading["time"], marked: string, typed: string): Reading["by"] {
  const preposition = time?.isUntil ? "" : (time?.preposition ?? "");
  // "Mi devono ancora dei soldi per ottobre?"
  if (preposition === "per" && time!.period.to < todayUtc()) return "issue";
  if (/\b(scad\w*|entro(?! quando))\b/.test(marked) && !/\bscadut\w+/.test(marked)) return "due";
  if (
    new RegExp(
      `\\b(emess\\w*|fatt[ei]|fatturat\\w*|ricevut\\w*|arrivat\\w*) (?:(?:\\w+|prima d\\w+) )?${timeMark}`,
    ).test(marked)
  )
    return "issue";
  // "Fatture Rossi 2026 da incassare"
  const isOfYear =
    time !== undefined && /^\d{4}$/.test(time.period.label) && !/^(?:in|nel|entro|per)$/.test(preposition);
  if (isOfYear && new RegExp(`\\bfattur\\w+ .*${timeMark}`).test(marked)) return "issue";
  return /^(di|del|dell|della|dello|dei|delle|fatture|emesse)$/.test(preposition) || paidMonth.test(typed)
    ? "issue"
    : "due";
}
