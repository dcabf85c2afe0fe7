/*
 * Answers which tax deadlines are open, late or still to come in the time that was asked about,
 * and what money goes with them. The open deadlines are first narrowed to the taxes that were
 * named. A question about payments made, a user without a calendar, or a named tax with nothing
 * left ahead is handed on to the F24 answer or to the dates set by law. What stays is split into
 * late and ahead, and that split feeds the first line, the verdict and the longer parts. Items
 * beside the calendar are carried along and counted with those ahead.
 */
import { todayUtc } from "../../../../shared/dates";
import { ifAny } from "../../../../shared/lists";
import type { AiContext } from "../context";
import { isOverdue, openDeadlines, openF24 } from "../open-work";
import { monthsOf } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { plainText } from "../reading/words";
import { hasModule } from "../roles";
import { formatIsoDate } from "../text";
import type { Answer } from "./answer";
import { besideCalendar, isPassed, isTaxDueBy, nextAfter, owedText, toSendText } from "./due";
import { f24Answer, f24ToPay } from "./f24";
import { readLine } from "./invoices";
import { hasPaid, ofNamedTaxes } from "./named-taxes";
import { professionalLine } from "./parts";
import { calendarOf, datesOf, lawfulDates, preparations, wantedOf } from "./tax-calendar";
import { asksWhen, asksYesOrNo, owedVerdict } from "./verdict";

// What falls due with the tax office by some day, payments and all else.

/** For artisans and traders, who pay contributions on a minimum income. */
const inpsReference =
  "Riferimento INPS 2026 disponibile nella knowledge: minimale di reddito 18.808 euro e contributi fissi con scadenza 18/05/2026, 20/08/2026, 16/11/2026 e 16/02/2027, da verificare sulla posizione del soggetto.";

/**
 * The early returns go from the most special case to the general one, and their order matters: a
 * user without either calendar module must leave before the calendar is filtered, and the empty
 * case must leave before the closing parts, which take a title from the first item found.
 */
export function deadlinesAnswer(reading: Reading, context: AiContext): Answer {
  const { dueTime, overdue } = reading;
  // An empty named means that no particular tax was asked for. The length checks below rest on
  // this, for instance to decide whether what is still to be sent gets mentioned.
  const { items: asked, named } = ofNamedTaxes(openDeadlines(context), reading, context);
  // "Il secondo acconto l'abbiamo pagato?"
  if (named.length > 0 && hasPaid.test(reading.plain) && asksYesOrNo(reading) && hasModule(context, "cash")) {
    return f24Answer(reading, context);
  }
  // Who sees no calendar of his own knows his payments, and what the law asks of everybody.
  if (!hasModule(context, "studio") && !hasModule(context, "iva")) {
    // True when the named taxes have at least one open F24, not when the money has already gone
    // out.
    const isPaid = ofNamedTaxes(openF24(context), reading, context).items.length > 0;
    if (named.length === 0 || isPaid) {
      const payments = f24ToPay(reading, context, true);
      return named.length > 0 ? payments : { ...payments, said: `${payments.said}${toSendText(reading, context)}` };
    }
    // A named tax without an open F24 gives no payment to list, so the dates set by law are told
    // instead.
    return lawfulDates(named, reading, context);
  }
  // What concerns a quarter falls due after it.
  const isOfQuarter = dueTime !== undefined && monthsOf(dueTime.period).length === 3 && !dueTime.isUntil;
  // What has long passed without an amount alarms for nothing.
  const open = asked.filter(
    (deadline) => isTaxDueBy(deadline, isOfQuarter ? { overdue } : reading) && (overdue || !isPassed(deadline)),
  );
  // Each open deadline lands in exactly one of the two lists, and both keep the order of open.
  const late = open.filter(isOverdue);
  const ahead = open.filter((deadline) => !isOverdue(deadline));
  // The calendar ends with the year: what comes back every year comes again.
  if (named.length > 0 && ahead.length === 0 && !overdue && (asksWhen(reading) || !dueTime))
    return lawfulDates(named, reading, context);
  const [first] = open;
  // Narrowed to the same named taxes as the calendar, so these can fill an answer even when open
  // is empty.
  const more = ofNamedTaxes(besideCalendar(reading, context), reading, context).items;
  const toSend = named.length === 0 && dueTime ? toSendText(reading, context) : "";
  // For a quarter no time is put in the label, because its deadlines fall after it and the filter
  // above drops the time as well.
  const when = dueTime && !isOfQuarter && `${dueTime.isUntil ? "entro " : ""}${dueTime.period.label}`;
  const label = readLine(
    when,
    `scadenze fiscali${overdue ? " superate" : ""}`,
    named.length > 0 && named.join(" e ").toUpperCase(),
  );
  // The third argument tells nextAfter that nothing was found, in the calendar or beside it.
  const after = overdue ? "" : nextAfter(reading, wantedOf(asked), open.length + more.length === 0, context);
  if (!first && more.length === 0) {
    return {
      verdict: dueTime ? owedVerdict(reading, 0) : undefined,
      said: `${label}: nessuna aperta.${after}${toSend}`,
      amount: 0,
      parts: {
        situation: "Non risultano scadenze fiscali aperte nel calendario visibile.",
        missing: "Mancano eventuali adempimenti non configurati o non ancora sincronizzati.",
        action: "Aggiorna calendario fiscale e dati azienda prima della verifica successiva.",
        professional: professionalLine(context, false),
      },
    };
  }
  const paid = new Set(open.map(({ id }) => id));
  // An F24 counts here only if it is linked to one of the open deadlines and has an amount above
  // zero.
  const owed = openF24(context).filter(
    ({ fiscalDeadlineId, amount }) => paid.has(fiscalDeadlineId ?? "") && amount > 0,
  );
  const payments = `${owedText([...owed, ...more], context)}${toSend}`;
  // Late dates are listed only if they were asked for or nothing lies ahead. With 3 ahead and 2
  // late, the situation still counts the 2, but only the coming dates follow.
  const dates = [
    ...ifAny(ahead, () => `Prossime: ${datesOf(ahead, context, dueTime ? 40 : 8)}`),
    ...(overdue || ahead.length === 0 ? ifAny(late, () => `Scadute: ${datesOf(late, context, 12)}`) : []),
  ];
  const situation = [`${open.length} scadenze fiscali aperte; ${late.length} scadute.`, ...dates].join("\n");
  const [next] = ahead;
  const isOneDay = dueTime !== undefined && !dueTime.isUntil && dueTime.period.from === dueTime.period.to;
  // When a single day was asked about, the label already names it, so the first word of the list
  // is cut off. Otherwise an empty string is replaced by itself, which changes nothing.
  const nearest =
    (next || more.length > 0) && !overdue
      ? calendarOf([...ahead, ...more], dueTime ? 8 : 3).replace(isOneDay ? /^\S+ / : "", "")
      : dueTime && dueTime.period.to >= todayUtc() && !overdue
        ? "nessuna"
        : `${late.length}${overdue ? "" : " superate"}, la prima ${first!.title} ${formatIsoDate(first!.dueDate)}`;
  // Answers "quante": late deadlines and preparations are left out. Of 4 ahead with 1 preparation,
  // plus 1 beside the calendar, it makes 3 + 1 = 4.
  const count = ahead.filter((item) => !preparations.has(item.type)).length + more.length;
  // Whether a declaration of last year was sent is known nowhere: what is late for certain is money.
  const lateMoney = overdue && named.length === 0 ? f24ToPay(reading, context, true) : undefined;
  // With lateMoney the verdict, the first line and the amount come from the F24 answer, while the
  // parts still describe the deadlines. Without it amount is a number of deadlines, not euros.
  return {
    verdict: lateMoney ? lateMoney.verdict : /\bquante\b/.test(plainText(reading.text)) ? String(count) : undefined,
    said: lateMoney?.said ?? `${label}: ${nearest}.${after}${payments}`,
    amount: lateMoney ? lateMoney.amount : open.length,
    parts: {
      situation: open.some(({ type }) => type === "inps") ? `${situation}\n${inpsReference}` : situation,
      missing:
        "Le date calcolate dall'app vanno confrontate con regime, periodicita, proroghe, posizione del contribuente e documenti del periodo.",
      action: `Apri '${(first ?? more[0]!).title}', completa i dati indicati e assegna il controllo al responsabile.`,
      professional: professionalLine(context, late.length > 0 || open.some(({ status }) => status === "attenzione")),
    },
  };
}
