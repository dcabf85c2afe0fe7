import type { VatSettlement } from "../../../../shared/contracts";
import { addDaysIso, todayUtc } from "../../../../shared/dates";
import { madeOf } from "../reading/asking";
import { isOfMonths, joined, monthsOf } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { latestOf } from "../reading/times";
import { plainText } from "../reading/words";

// What a question on VAT asks for: what arose, what falls due or what was paid.

export const ofPayment =
  /\b(pag\w+|scade|scadenza|entro|devo|deve|devono|dobbiamo|versare|verso|versa|versano|versiamo|tocca|esce|escono)\b/;
export const wasPaid =
  /\b(?:ho|hai|abbiamo|ha|hanno|avev\w+|stat[aoei])(?: gia)? (?:pagat|versat|sborsat|dat[oi]\b|tirat[oi] fuori)|\biva (?:\w+ ){0,2}(?:pagat|versat)|\b(?:altra|scorsa|ultima) volta\b|\bvolta (?:scorsa|prima|precedente)\b/;
export const notPaid = /\bnon\b.*\b(?:versat|pagat|in regola|a posto)|\bindietro\b/;
export const isPast = /\b(?:era|erano|stat[aoei]|pagat\w|versat\w)\b/;
const thisOrNextMonth = /\b(?:questo|sto|prossimo) mese\b|\bmese prossimo\b/i;
const ofIt = /^(di|del|dell|della)$/;
export const ofRunning = /\b(?:d[ei]l|il|di questo|questo) (?:mese|trimestre)\b(?! (?:scors|passat|prim|preced))/;

/** "L'IVA di ottobre" arose in it, "l'IVA a dicembre" falls due then, and "l'IVA pagata a marzo" was paid then. */
export function senseOf(reading: Reading): "arisen" | "due" | "paid" {
  const { text, goesOnFrom, before, plain } = reading;
  const [time, dueTime] = [latestOf(reading.time), latestOf(reading.dueTime)];
  if (!time || !dueTime) return "arisen";
  // "L'IVA del 2026? E quanta ne ho versata?"
  if (reading.itself && !reading.itself.time && before?.topic === "vat" && before.time) return senseOf(before);
  // "Quanto pago di IVA questo mese" has no word before the month that could tell, "IVA ottobre" has.
  const isThisOrNext = thisOrNextMonth.test(`${goesOnFrom} ${text}`);
  const isOfTime =
    ofIt.test(time.preposition) || (time.preposition === "iva" && isOfMonths(time.period) && !isThisOrNext);
  const isLong = time.period.parts === undefined && monthsOf(time.period).length > 1;
  // Taxes fall due on days, and arise in months.
  const isDay = dueTime.period.from === dueTime.period.to && dueTime.period.from !== todayUtc();
  if (isDay && (/\bscad/.test(plain) || /^de(?:l|ll|llo)$/.test(time.preposition))) return "due";
  // "Quanto dovevo pagare di IVA ad agosto?"
  const hadToPay = /\bdovev\w+ (?:pag|vers)ar/.test(plainText(text));
  if (hadToPay && !isOfTime && !isLong && /^(?:ad?|in|nel)$/.test(time.preposition)) return "due";
  // "E il mese scorso?" after what is to be paid this month.
  const { preposition: own = "", comparedWith } = (reading.itself ?? reading).time ?? {};
  if (
    goesOnFrom &&
    (comparedWith || !ofIt.test(own)) &&
    !isLong &&
    (before?.topic === "f24" || (before?.topic === "vat" && senseOf(before) === "due"))
  )
    return "due";
  if (wasPaid.test(plain)) {
    const isYear = isLong && monthsOf(time.period).length > 3;
    const isIn = isYear || !isOfMonths(time.period) || /^(a|ad|in|nel|nell|il)$/.test(time.preposition);
    // "Quanto ho pagato di IVA quest'anno?" is what was paid in it.
    if (!isIn || (isYear ? ofIt.test(time.preposition) : isOfTime)) return "arisen";
    // "Chi non ha versato l'IVA a ottobre?" is about what fell due then.
    return notPaid.test(plain) ? "due" : "paid";
  }
  const { preposition, isUntil, period } = dueTime;
  if (isUntil || isDay) return "due";
  // "Quanta IVA sulle vendite ad agosto?" is that of its invoices.
  const isOfInvoices = /\bsu(?:lle|gli|i) (?:vendit|acquist|fattur|incass)|\bdetraibil/.test(plain);
  if (isOfInvoices || isOfTime || period.to < todayUtc() || isPast.test(plain)) return "arisen";
  if (!isOfMonths(period)) return isLong ? "arisen" : "due";
  if (isLong) return ofPayment.test(plain) && /^(in|nel|nell)$/.test(preposition) ? "due" : "arisen";
  // "L'IVA a settembre" in January has long been.
  const isSoon = period.from > todayUtc() && period.from <= addDaysIso(todayUtc(), 120);
  const isThen = /^(a|ad|in|per|il|nel|questo|fine)$/.test(preposition) || isThisOrNext;
  return isThen && (ofPayment.test(plain) || isSoon) ? "due" : "arisen";
}

const bothSides = `a debito e (?:\\w+ )?a credito|a credito e (?:\\w+ )?a debito|${madeOf.source}`;
export const debitOrCredit =
  /\b(?:a|un) (?:debito (?:iva )?o (?:(?:a|un) )?credito|credito (?:iva )?o (?:(?:a|un) )?debito)\b/;
export const vatSides = [
  [
    new RegExp(`\\b(?:vendit|incassat|fatturat)|\\b(?:${bothSides})\\b`),
    "sulle vendite",
    ({ salesVat }: VatSettlement) => salesVat,
  ],
  [
    new RegExp(`\\b(?:acquist|detraibil)|\\b(?:${bothSides})\\b`),
    "sugli acquisti",
    ({ purchaseVat }: VatSettlement) => purchaseVat,
  ],
] as const;

export const asksBothSides =
  /\b(?:debit\w|vers\w+|pag\w+|dev\w+)\b.*\bcredit\w\b|\bcredit\w\b.*\b(?:debit\w|vers\w+|pag\w+|dev\w+)\b/;

/** "L'IVA di ottobre e stata versata il 16?" is that of October. */
export function withoutDays(reading: Reading): Reading {
  const { time } = reading;
  const months = time?.period.parts?.filter(isOfMonths) ?? [];
  if (!time || months.length === 0 || months.length === time.period.parts!.length) return reading;
  return { ...reading, time: { ...time, period: joined(months), comparedWith: undefined }, dueTime: undefined };
}

/** "Quanta IVA ho a debito oggi?" is how things stand. */
export function withoutToday(reading: Reading): Reading {
  const { from, to } = reading.time?.period ?? {};
  const isStanding = from === to && to === todayUtc() && !/\bscad/.test(reading.plain);
  return isStanding ? { ...reading, time: undefined, dueTime: undefined } : reading;
}
