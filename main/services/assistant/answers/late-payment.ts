import type { F24OperationalItem } from "../../../../shared/contracts";
import { addDaysIso, dateIso, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { ascending, descending } from "../../../../shared/lists";
import { exceeds, sumMoney } from "../../../../shared/money";
import { counted } from "../../../../shared/text";
import type { AiContext } from "../context";
import { isOverdue, openF24 } from "../open-work";
import { isOfMonths, monthsOf } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { plainText } from "../reading/words";
import { formatIsoDate } from "../text";
import type { Answer } from "./answer";
import { costOfPaying, type TaxPayment, unpaidAdvances } from "./due";
import { listOf, readLine } from "./invoices";
import { hasPaid, ofNamedTaxes, totalOf } from "./named-taxes";
import { type Case, toldCase, verdictOn } from "./told";

// What it costs to pay a tax late.

/** "Se la verso lunedi": a day to come, else today. */
function paymentDay({ dueTime, text }: Reading): string {
  const today = todayUtc();
  const said = dueTime ? (dueTime.period.parts ?? [dueTime.period]) : [];
  const isAfter = dueTime?.preposition === "dopo";
  const day = said.findLast(({ from, to }) => (from === to || isAfter) && from > today)?.from;
  // "A dicembre" may be its last day.
  const isIn = /^(?:a|ad|in|aspett\w+)$/.test(dueTime?.preposition ?? "");
  const isEnd = /\bfine (?:mese|anno)\b/.test(plainText(text));
  return day ?? said.find(({ from, to }) => isIn && (from > today || (isEnd && to > today)))?.to ?? today;
}

/** "Con 10 giorni di ritardo", "in ritardo di una settimana". */
function daysLate({ text, goesOnFrom = "" }: Reading): number {
  const said = plainText(text);
  const [, count, weeks] = /\b(\d{1,3}|una|due|tre) (?:giorn\w|gg|(settiman\w))/.exec(said) ?? [];
  if (!count || !/\b(?:ritard|tardi|dopo\b)/.test(`${plainText(goesOnFrom)} ${said}`)) return 0;
  return (Number(count) || ["una", "due", "tre"].indexOf(count) + 1) * (weeks ? 7 : 1);
}

type LatePayment = TaxPayment & Pick<F24OperationalItem, "pays">;

/** What is late, or will be on the day that is named; of a month that is named, its own. */
function lateOn(day: string, reading: Reading, context: AiContext): LatePayment[] {
  const open: LatePayment[] = [
    ...openF24(context),
    ...(/\bacconto\b/.test(reading.plain) ? unpaidAdvances(context) : []),
  ];
  const late = ofNamedTaxes(open, reading, context).items.filter(
    ({ dueDate, amount }) => dueDate < day && exceeds(amount, 0),
  );
  // "Se aspetto gennaio?" after the F24 of a day
  const spokenOf = reading.itself && reading.before?.dueTime?.period;
  if (spokenOf && spokenOf.from === spokenOf.to && spokenOf.to < todayUtc())
    return late.filter(({ dueDate }) => dueDate === spokenOf.to);
  const isOfTime = /^(?:di|del|dell|dello|iva|e)$/.test(reading.time?.preposition ?? "");
  const months = (reading.time?.period.parts ?? [reading.time?.period]).flatMap((part) =>
    part && isOfTime && isOfMonths(part) ? monthsOf(part) : [],
  );
  return months.length > 0 ? late.filter(({ pays }) => !pays || months.includes(pays.period)) : late;
}

/** The payment that is meant by "se verso l'IVA di dicembre con una settimana di ritardo": without its time the only one. */
function paidLate(reading: Reading, context: AiContext): LatePayment[] {
  const { named } = ofNamedTaxes([], reading, context);
  // "Se uno versa l'IVA con 10 giorni di ritardo" asks for the rule.
  if (named.length === 0 || /\bse (?:uno|qualcuno|un \w+)\b/.test(plainText(reading.text))) return [];
  const open = lateOn("9999", reading, context);
  const isOne = new Set(open.map(({ companyId }) => companyId)).size === open.length;
  return isOne && (reading.time || !hasPaid.test(reading.plain)) ? open : [];
}

/** "L'IVA di ottobre con un mese di ritardo": the day that many months after its own. */
function dayMonthsLate(reading: Reading, context: AiContext): string | undefined {
  const said = /\b(\d{1,2}|un|due|tre|sei) mes[ei](?: (?:di ritardo|dopo|in ritardo)\b|$)/.exec(
    plainText(reading.text),
  )?.[1];
  const [first] = said && reading.time ? lateOn("9999", reading, context) : [];
  if (!said || !first) return undefined;
  const [year, month, day] = first.dueDate.split("-").map(Number) as [number, number, number];
  return dateIso(year, month + (Number(said) || { un: 1, due: 2, tre: 3, sei: 6 }[said]!), day);
}

/** What a payment that is late costs today or on the day that is named, and for so many days as the question names. */
function costOfDelay(reading: Reading, context: AiContext): string | undefined {
  const today = todayUtc();
  const days = daysLate(reading);
  const planned = days > 0 ? paidLate(reading, context) : [];
  if (days > 0 && planned.length === 0) {
    const { penaltyRate } = costOfPaying({ amount: 1000, dueDate: addDaysIso(today, -days) }, today);
    const rate = penaltyRate.toFixed(2).replace(".", ",");
    return `Ravvedimento con ${counted(days, "giorno", "giorni")} di ritardo: sanzione ${rate}% del tributo, piu gli interessi legali giorno per giorno.`;
  }
  const paymentDate = dayMonthsLate(reading, context) ?? paymentDay(reading);
  const late = (days > 0 ? planned : lateOn(paymentDate, reading, context)).sort(descending(({ dueDate }) => dueDate));
  if (late.length === 0) return undefined;
  const costs = late.map((item) => ({
    item,
    ...costOfPaying(item, days > 0 ? addDaysIso(item.dueDate, days) : paymentDate),
  }));
  const extra = sumMoney(costs, ({ penalty, interest }) => penalty + interest);
  const lines = listOf(
    costs,
    ({ item, penalty, interest, totalDue }) =>
      `${context.companyCount > 1 ? `${item.companyName}: ` : ""}${item.title} ${formatEuro(item.amount)}, scadenza ${formatIsoDate(item.dueDate)}: sanzione ${formatEuro(penalty)}, interessi ${formatEuro(interest)}, in tutto ${formatEuro(totalDue)}`,
    "altri",
    8,
  );
  const total = sumMoney(costs, ({ totalDue }) => totalDue);
  const when =
    days > 0
      ? `con ${counted(days, "giorno", "giorni")} di ritardo,`
      : paymentDate === today
        ? "oggi"
        : `il ${formatIsoDate(paymentDate)}`;
  return `Pagando ${when} con il ravvedimento: ${formatEuro(extra)} in piu, tra sanzioni e interessi; in tutto ${formatEuro(total)}.${lines}`;
}

/** "E la multa?", "e con gli interessi?" after a tax that is still to fall due. */
function notYetLate(reading: Reading, context: AiContext): string | undefined {
  const [next] = reading.goesOnFrom
    ? lateOn("9999", reading, context).toSorted(ascending(({ dueDate }) => dueDate))
    : [];
  return (
    next &&
    `Niente sanzioni ne interessi di ritardo se paghi entro il ${formatIsoDate(next.dueDate)}: ${next.title}, ${formatEuro(next.amount)}.`
  );
}

/** What a late payment costs, for whoever asks no more than that. */
const penaltyRates =
  "Sanzione ridotta del ravvedimento: 0,083% del tributo per ogni giorno fino al 14°, 1,25% dal 15° al 30°, 1,39% fino al 90°, 3,13% entro un anno, 3,57% dopo; piu gli interessi legali, giorno per giorno.";

/** Whether it may still be paid like this, and what is due without it (art. 13 of D.Lgs. 471 and 472/1997). */
const latePaymentRules: Case[] = [
  {
    told: /\b(?:atto|avviso|cartella|bonario)\b/,
    is: "no",
    said: "per i tributi di un atto di accertamento o di liquidazione gia notificato, o di un avviso bonario, il ravvedimento non e piu possibile.",
  },
  {
    told: /\b(?:controll\w+ (?:fiscal\w+|gia|iniziat\w+)|iniziat\w+ (?:un |il )?controll\w+|guardia di finanza)\b/,
    is: "si",
    said: "per i tributi dell'Agenzia delle Entrate un controllo gia iniziato non impedisce il ravvedimento: lo impedisce la notifica di un atto o di un avviso bonario.",
  },
  {
    told: /\b(?:quale|che) sanzion\w+ .*\bomess/,
    said: `sanzione per un omesso versamento: 25% dal 1 settembre 2024, 12,5% se paghi entro 90 giorni. ${penaltyRates}`,
  },
];

/** A late payment is worked out in its own form: here is what it takes. */
export function ravvedimentoAnswer(reading: Reading, context: AiContext): Answer {
  // What has no amount may never have been owed.
  const overdue = openF24(context).filter((item) => isOverdue(item) && exceeds(item.amount, 0));
  const cost = costOfDelay(reading, context);
  const found =
    overdue.length > 0
      ? `${overdue.length} versamenti F24 scaduti potrebbero richiedere valutazione; totale censito ${totalOf(overdue)}.`
      : "Dai dati visibili non risultano F24 scaduti aperti, ma il ravvedimento puo riguardare violazioni non censite nell'app.";
  const rule = toldCase(latePaymentRules, reading);
  return {
    said: rule ? readLine(verdictOn(rule, reading)) : (cost ?? notYetLate(reading, context) ?? penaltyRates),
    parts: {
      situation: `${found} Per i casi 2026 la knowledge verificata richiama l'art. 13 del D.Lgs. 472/1997 e il tasso legale 2026 dell'1,60% annuo, da applicare giorno per giorno quando pertinente.${todayUtc() >= "2027" ? " Dal 1 gennaio 2027 il ravvedimento e raccolto nell'art. 14 del D.Lgs. 173/2024, e gli interessi seguono il tasso del nuovo anno." : ""}`,
      missing: cost
        ? "Il calcolo vale per gli importi e le date indicati, se non sono gia arrivati atti o controlli."
        : "Per calcolare servono tributo, codice tributo, periodo, scadenza originaria, data prevista di pagamento, importo, versamenti gia eseguiti ed eventuali atti o controlli ricevuti.",
      action:
        "Apri il calcolatore Ravvedimento, inserisci i dati documentali e conserva il prospetto; non generare l'F24 finche i presupposti non sono verificati.",
      professional:
        "Il ravvedimento e una simulazione operativa, non un esito definitivo. Il caso richiede controllo del professionista, soprattutto in presenza di atti, compensazioni o piu violazioni.",
    },
  };
}
