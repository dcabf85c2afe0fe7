/*
 * Answers what is due on F24 forms and what was paid. f24Answer first hands flat-rate estimates,
 * VAT and punctuality to their own modules, then chooses between f24ToPay and f24Paid by the
 * wording, the time named and what is still open. f24ToPay joins open forms with duties from
 * beside the calendar, while f24Paid searches the paid forms and adds what is still open for the
 * same time. An amount that doesn't exceed zero is treated as not yet known: such items may be
 * named, but bring no figure. f24ReceiptAnswer stands apart and looks at paid forms without proof.
 */
import { isFlatRate } from "../../../../shared/companies";
import type { F24OperationalItem, F24WorkflowStatus } from "../../../../shared/contracts";
import { todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { ascending, descending, groupBy } from "../../../../shared/lists";
import { exceeds, sumMoney } from "../../../../shared/money";
import { closeSentence } from "../../../../shared/text";
import type { AiContext } from "../context";
import { isOverdue, isPaidF24, openF24, paysInpsWithTaxes, unprovenF24 } from "../open-work";
import { isOfMonths, isWithin, monthsOf, usualYear } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { ofStanding } from "../reading/references";
import { plainText } from "../reading/words";
import { formatIsoDate } from "../text";
import type { Answer } from "./answer";
import {
  besideCalendar,
  dueText,
  interestText,
  isPassed,
  isTaxDueBy,
  lessAdvance,
  nextAfter,
  owedText,
  passedOnes,
  passedText,
  type TaxPayment,
  taxSum,
  unknownAmount,
  withLate,
} from "./due";
import { flatRateTaxes } from "./flat-rate";
import { listOf, readLine } from "./invoices";
import { enumerated } from "./lead";
import { hasPaid, ofNamedTaxes, totalOf } from "./named-taxes";
import { firstOf, type OperationalAnswerParts, professionalLine } from "./parts";
import { punctualityAnswer } from "./punctual";
import { calendarOf, lawfulDates } from "./tax-calendar";
import { vatAnswer } from "./vat";
import { amountVerdict, asksWhen, asksWho, asksYesOrNo, owedVerdict, paidVerdict, sinceVerdict } from "./verdict";

// What is to be paid with F24 forms, and what was.

const f24Actions: { [Status in F24WorkflowStatus]?: string } = {
  bloccato: "Verifica subito ritardo, presupposti e possibile ravvedimento",
  da_preparare: "Prepara il modello con codici, periodo e importi",
  preparato: "Controlla il modello e autorizza il pagamento",
  allegato: "Esegui o verifica il pagamento e acquisisci la quietanza",
};

export function f24Answer(reading: Reading, context: AiContext): Answer {
  // The order of the checks below matters: each one returns before the broader ones are reached,
  // and the choice between paid and to pay comes last.
  const estimate = flatRateTaxes(reading, context);
  if (estimate) return estimate;
  // The VAT's form is told with its VAT, and what is paid for a quarter is VAT.
  const { named } = ofNamedTaxes([], reading, context);
  // Three months with a preposition such as "del" mean the VAT of that quarter. With "in" or "nel"
  // the quarter is when payments fall, so the question stays with the forms. No forms are passed
  // to ofNamedTaxes above, as just the names are wanted there.
  const isOfQuarter = reading.time !== undefined && monthsOf(reading.time.period).length === 3;
  const isOfVat = named.length === 0 && isOfQuarter && !/^(a|ad|in|nel|nell)$/.test(reading.time!.preposition);
  // Joined names equal "iva" if it is the sole tax named; "iva" together with "inps" goes on to
  // the forms.
  if (isOfVat || named.join() === "iva") return vatAnswer(reading, context);
  const punctuality = named.length === 0 ? punctualityAnswer(reading, context) : undefined;
  if (punctuality) return punctuality;
  // What a year costs in income tax is settled in June of the next.
  const { time } = reading;
  // For a whole year that is over, "quando" is asked again as a question on the "saldo" without
  // any time. The payment falls after that year, so keeping the time would filter out the very
  // item wanted. The spread leaves the caller's reading as it was.
  if (
    time &&
    isOfMonths(time.period) &&
    monthsOf(time.period).length === 12 &&
    time.period.to < todayUtc() &&
    asksWhen(reading)
  ) {
    return f24ToPay({ ...reading, plain: "saldo", time: undefined, dueTime: undefined }, context);
  }
  // "Non" or "da pagare" turns a sentence with a word for paying into one on what is still owed.
  const isOfPayments = hasPaid.test(reading.plain) && !/\bnon\b|\bda pagare\b/.test(reading.plain);
  // "Ritenute dicembre" are paid in January.
  const isOfWithheld = named.includes("ritenute") && time !== undefined && !/^(?:ad?|in|entro)$/.test(time.preposition);
  // "La TARI l'ho pagata?" while it is still to be paid.
  const isStillOpen =
    (named.length > 0 || !reading.time) &&
    !reading.pick &&
    asksYesOrNo(reading) &&
    ofNamedTaxes(openF24(context), reading, context).items.some(({ amount }) => exceeds(amount, 0));
  // "L'F24 del 16 quanto era?" is told by whether it was paid, and so is what was to be paid in a month that is over.
  if (
    time &&
    !reading.overdue &&
    !(isOfWithheld && !isOfPayments) &&
    (!isOfPayments || time.period.from === time.period.to) &&
    time.period.to < todayUtc() &&
    reading.dueTime?.period.to === time.period.to
  ) {
    // The asked time is over here. One item still open with an amount is enough to tell it as to
    // be paid; open items without an amount don't count, and then the payments made are told.
    const isOpen = openF24(context).some((item) => exceeds(item.amount, 0) && isTaxDueBy(item, reading));
    return isOpen ? f24ToPay(reading, context) : f24Paid(reading, context);
  }
  // Even a question on payments goes to what is owed if a matching item with an amount is still
  // open.
  return isOfPayments && !isStillOpen ? f24Paid(reading, context) : f24ToPay(reading, context);
}

/** "F24 di ottobre" may be due in it or be about it. */
function isMeant(item: F24OperationalItem, reading: Reading): boolean {
  // An item is meant either by its due date or by the month it is about. A dueTime must come with
  // a time, which is read below without a check.
  const { dueTime, time, plain, overdue } = reading;
  const isAbout =
    dueTime !== undefined &&
    !dueTime.isUntil &&
    /^(di|del|dell|della|f24|per|ritenut\w)$/.test(dueTime.preposition) &&
    isOfMonths(time!.period);
  // Compares the item's own period and not its due date, so a form about October counts for
  // October though it is due in November. If late ones were asked for, it must be late as well.
  const isOfIt = isAbout && (!overdue || isOverdue(item)) && monthsOf(time!.period).includes(item.period);
  // "Le ritenute di gennaio" are paid in February.
  if (isAbout && /\britenut/.test(plain) && ofWithheld(item)) return isOfIt;
  // The due date decides first. The month an item is about counts besides only once the asked time
  // is over; withheld taxes, handled above, go by their month at any time.
  return isTaxDueBy(item, reading) || (isOfIt && time!.period.to < todayUtc());
}

function ofWithheld({ title }: F24OperationalItem): boolean {
  // Recognised by the start of the title, so titles of withheld taxes have to keep that word in
  // front.
  return title.startsWith("Ritenute");
}

/** What is to be paid, in one line: the next payment, or all of them. */
function paymentsLine(items: readonly TaxPayment[], reading: Reading, context: AiContext): string {
  const { companyCount } = context;
  const known = items.filter(({ amount }) => exceeds(amount, 0));
  // If late payments were asked for, all of this is late anyway and isn't told apart a second
  // time.
  const late = reading.overdue ? [] : known.filter(isOverdue);
  // The earliest item not yet late, with or without an amount. toSorted works on a copy, so the
  // order of items stays.
  const [next] = items.filter((item) => !isOverdue(item)).toSorted(ascending(({ dueDate }) => dueDate));
  // Joins several titles but takes state and date from the first, so the items passed must share
  // one due date, and there must be at least one.
  const dated = (...those: TaxPayment[]) =>
    `${those.map((item) => withAmount(item).title).join(", ")} ${isOverdue(those[0]!) ? "scaduto il" : "entro il"} ${formatIsoDate(those[0]!.dueDate)}`;
  const names = new Set(known.map(({ companyName }) => companyName));
  // Companies whose items all lack an amount. They are named after those with a sum, as there is
  // no figure to give for them.
  const others = [...new Set(items.map(({ companyName }) => companyName))].filter((name) => !names.has(name));
  // Asked who has to pay, a firm gets its clients, highest sum first. If A is late with 300, B has
  // 200 ahead and C has no amount yet, the line tells A as "gia scaduti", B as "ancora da scadere"
  // and C as still to be calculated.
  if (asksWho(reading) && companyCount > 1 && (known.length > 0 || next)) {
    const owners = (those: readonly TaxPayment[]) =>
      [...groupBy(those, ({ companyName }) => companyName)]
        .sort(descending(([, own]) => taxSum(own)))
        .map(([name, own]) => `${name} ${totalOf(own)}`)
        .join(", ");
    const ahead = known.filter((item) => !isOverdue(item));
    const texts = [
      late.length > 0 && `gia scaduti ${owners(late)}`,
      late.length < known.length &&
        `${late.length > 0 ? "ancora da scadere " : ""}${owners(reading.overdue ? known : ahead)}`,
      others.length > 0 && `${known.length > 0 ? "con importi da calcolare anche " : ""}${others.join(", ")}`,
    ];
    return texts.filter(Boolean).join("; ");
  }
  // The next date is told if it was asked for, or if no item has an amount and there is no sum to
  // give.
  if (next && (known.length === 0 || asksWhen(reading))) {
    const isUnknown = exceeds(next.amount, 0) ? "" : `, ${unknownAmount(context)}`;
    const lateText = late.length > 0 ? `; gia scaduti ${totalOf(late)}` : "";
    // One company gets all that falls on the same day together. With several, one item is told,
    // because the name in front belongs to a single company.
    const ofDay = companyCount > 1 ? [next] : items.filter(({ dueDate }) => dueDate === next.dueDate);
    return `${companyCount > 1 ? `${next.companyName}: ` : ""}${dated(...ofDay)}${isUnknown}${lateText}`;
  }
  // Reached if every item is late and without an amount; otherwise the branch above would have
  // found a next one.
  if (known.length === 0) return "nessuno con un importo";
  // A single payment of a single company is told with title and day, anything else as a sum with
  // its late part.
  const only = known.length === 1 && companyCount === 1 ? known[0] : undefined;
  // Items without an amount are mentioned if a time was asked for, or if they fall no later than
  // the single payment told. With that one due on 16 June, an unknown one due on 30 June stays
  // out.
  const isBeside = (item: TaxPayment) => reading.dueTime || (only && item.dueDate <= only.dueDate);
  const unknown = new Set(
    items.filter((item) => !exceeds(item.amount, 0) && !isOverdue(item) && isBeside(item)).map(({ title }) => title),
  );
  const more = unknown.size > 0 ? `, piu ${enumerated([...unknown], 3)} ${unknownAmount(context)}` : "";
  return `${only ? dated(only) : withLate(taxSum(known), taxSum(late))}${more}`;
}

/**
 * Returns a copy with the amount written into the title, meant for display; an item without an
 * amount comes back unchanged.
 */
function withAmount(item: TaxPayment): TaxPayment {
  return exceeds(item.amount, 0) ? { ...item, title: `${item.title} ${formatEuro(item.amount)}` } : item;
}

/** "Qual e la piu alta?" */
function largestOf(payments: readonly TaxPayment[]): string | undefined {
  // Undefined for an empty list and also if no amount exceeds zero, as nothing can then be called
  // the largest.
  const [largest] = payments.toSorted(descending(({ amount }) => amount));
  return largest && exceeds(largest.amount, 0) ? `${largest.title}, ${formatEuro(largest.amount)}` : undefined;
}

/** "Quanti F24 devo preparare?" */
function countOf(payments: readonly TaxPayment[], { text }: Reading): string | undefined {
  // Judges the words typed and splits the count: five payments, two of them without an amount,
  // give "3 con l'importo, 2 ancora senza".
  if (!/\bquanti (?:f24|modelli|versamenti)\b/.test(plainText(text))) return undefined;
  const known = payments.filter(({ amount }) => exceeds(amount, 0)).length;
  const others = payments.length - known;
  return `${known} con l'importo${others > 0 ? `, ${others} ancora senza` : ""}`;
}

export function f24ToPay(reading: Reading, context: AiContext, isOfDates = false): Answer {
  const { dueTime, overdue } = reading;
  // asked is narrowed by tax alone and is used again further down for what comes later; then is
  // narrowed by time as well.
  const { items: asked, named } = ofNamedTaxes(openF24(context), reading, context);
  const then = asked.filter((item) => isMeant(item, reading));
  const [passed, open] = [then.filter(isPassed), then.filter((item) => !isPassed(item))];
  // If a named tax has nothing ahead, "quando" is answered by the lawful dates. An empty list
  // passes too, since every() is true for it.
  if (named.length > 0 && open.every(isOverdue) && !overdue && asksWhen(reading)) {
    return lawfulDates(named, reading, context);
  }
  const more = ofNamedTaxes(besideCalendar(reading, context), reading, context).items;
  // "Questa settimana" is what falls due in it: what is late already stands by itself.
  const isEarlier = ({ dueDate }: TaxPayment) =>
    dueTime !== undefined && !dueTime.isUntil && !overdue && isOverdue({ dueDate }) && dueDate < dueTime.period.from;
  const payments: TaxPayment[] = [...lessAdvance(open, more, context), ...more];
  // Splits off what was late before the asked time began. It is told in a sentence of its own, but
  // still belongs to payments and so to the total.
  const [earlier, meant] = [payments.filter(isEarlier), payments.filter((item) => !isEarlier(item))];
  const late = open.filter(isOverdue);
  // The first item with an amount, or else the first of all. The sort is stable and knows just two
  // ranks, so amounts of 0, 0 and 50 bring the 50 forward and leave the rest in order. Action and
  // explanation speak of this item.
  const [first] = payments.toSorted(ascending(({ amount }) => (amount > 0 ? 0 : 1)));
  const when = dueTime && dueText(dueTime);
  const label = readLine(
    when,
    `F24 ${overdue ? "scaduti" : "da pagare"}`,
    named.length > 0 && named.join(" e ").toUpperCase(),
  );
  const earlierText = earlier.some(({ amount }) => exceeds(amount, 0))
    ? ` Gia scaduti da prima: ${totalOf(earlier)}.`
    : "";
  // Built without the limit in time, so that nextAfter can look beyond the period asked about.
  const later = [
    ...asked,
    ...ofNamedTaxes(besideCalendar({ ...reading, dueTime: undefined }, context), reading, context).items,
  ];
  // "Quando pago le tasse?" is told by more than the next small duty.
  const isOfAll = asksWhen(reading) && named.length === 0 && /\btasse\b/.test(reading.plain);
  const isOfNext = reading.pick === "next" || reading.pick === "urgent" || /\bprossim/.test(reading.plain);
  // A single item without an amount goes through paymentsLine, which says that the amount isn't
  // known yet.
  const isOnlyUnknown = meant.length === 1 && !exceeds(meant[0]!.amount, 0);
  const toCome = meant.filter((item) => !isOverdue(item)).sort(ascending(({ dueDate }) => dueDate));
  // "E quello dopo?"
  const isAfter = isOfNext && reading.goesOnFrom && /\b(?:dopo|poi|successiv\w)\b/.test(plainText(reading.text));
  // Everything due on the first day is skipped, not just one item: with two on 16 June and one on
  // 30 June, "quello dopo" is the one of 30 June.
  const shown = isAfter ? toCome.filter(({ dueDate }) => dueDate > toCome[0]!.dueDate) : toCome;
  const ahead = (isOfDates || isOfAll || isOfNext) && !overdue && !isOnlyUnknown ? shown : [];
  const lateOnes = meant.filter((item) => isOverdue(item) && exceeds(item.amount, 0));
  const isOnlyPassed = named.length > 0 && meant.length === 0 && passed.length > 0;
  // Dates come first if they were asked for, then the sum or next payment, then what has passed
  // for a named tax. A time in a later year gets a text of its own, so that "nessuno" isn't taken
  // for nothing to pay.
  const line =
    ahead.length > 0
      ? `${calendarOf(ahead.map(withAmount), isOfNext ? 1 : 3)}${lateOnes.length > 0 ? `; gia scaduti ${totalOf(lateOnes)}` : ""}`
      : meant.length > 0
        ? paymentsLine(meant, reading, context)
        : isOnlyPassed
          ? passedOnes(passed)
          : // The calendar holds the taxes of this year.
            dueTime && dueTime.period.from.slice(0, 4) > todayUtc().slice(0, 4)
            ? "ancora nessuno in calendario, si aggiungono con il nuovo anno"
            : "nessuno";
  // The first company speaks for the context only where it is the sole one; both flags below check
  // the count.
  const [company] = context.companies.values();
  const isWithTaxes = named.includes("inps") && context.companyCount === 1 && paysInpsWithTaxes(company);
  const isFlat = company !== undefined && context.companyCount === 1 && isFlatRate(company, todayUtc());
  const flatText =
    isFlat && /\b(?:irpef|irap)\b/.test(reading.plain)
      ? "In regime forfettario IRPEF e IRAP non si pagano: al loro posto c'e l'imposta sostitutiva, con gli stessi termini. "
      : "";
  const inpsText = isWithTaxes
    ? " Con la Gestione Separata l'INPS si paga insieme alle imposte, con gli stessi termini."
    : "";
  // What comes later is left out if late payments were asked for. Passed items are left out if the
  // line has told them already, and the text on interest needs a question without time and tax.
  const said = `${flatText}${closeSentence(`${label}: ${line}`)}${inpsText}${earlierText}${overdue ? "" : nextAfter(reading, later, meant.length === 0, context)}${owedText(payments, context, dueTime ? 20 : 4)}${isOnlyPassed ? "" : passedText(passed, reading, context)}${dueTime || named.length > 0 ? "" : interestText(context)}`;
  // Nothing is known of what has passed without an amount.
  const isNone =
    meant.length === 0 &&
    (overdue || dueTime) &&
    !passed.some(({ dueDate }) => dueDate >= (dueTime?.period.from ?? ""));
  // With the flat-rate text in front, the verdict counts 0 payments whatever was found, as that
  // text says that these taxes aren't paid. If nothing is meant but something in the time has
  // passed, no verdict is given here.
  const owes = meant.length > 0 || isNone ? owedVerdict(reading, flatText === "" ? meant.length : 0) : undefined;
  // No payments at all, neither open forms nor duties beside the calendar; everything below may
  // rely on first.
  if (!first) {
    return {
      verdict: owes,
      said,
      amount: 0,
      parts: {
        situation: "Non risultano F24 aperti nei dati visibili.",
        missing: "Eventuali F24 predisposti fuori dall'app o non sincronizzati non sono inclusi.",
        action: "Controlla le prossime scadenze fiscali e importa i modelli ricevuti.",
        professional: professionalLine(context, false),
      },
    };
  }
  const overdueAmount = taxSum(late);
  const isOfDay = dueTime !== undefined && dueTime.period.from === dueTime.period.to;
  // For a single day this is the sum of what was paid of the items due then. Otherwise no sum is
  // looked up and a mark is passed instead: 1 if no tax was named, 0 if one was.
  const paidThen = isOfDay
    ? taxSum(context.f24Items.filter((item) => isPaidF24(item) && isTaxDueBy(item, { dueTime })))
    : Number(named.length === 0);
  // What is late without an amount may have been paid elsewhere: nobody is told that all is well.
  const isKnown = passed.length === 0 || exceeds(overdueAmount, 0);
  // The first verdict that isn't undefined wins, from paid or late over since when, owed and how
  // many down to the amount. The action takes its wording from the open form with the same title
  // as first; a duty from beside the calendar has none and falls back to "da_preparare".
  return {
    verdict:
      (isKnown
        ? paidVerdict(reading, { paid: paidThen, open: taxSum(payments), overdue: overdueAmount })
        : ofStanding.test(reading.plain) && late.length === 0
          ? "Non risulta niente di scaduto"
          : undefined) ??
      (late[0] && sinceVerdict(reading, late[0].dueDate)) ??
      owes ??
      countOf(payments, reading) ??
      // "La TARI quant'e? Entro quando?"
      (reading.goesOnFrom && asksWhen(reading) && toCome.length === 1 && lateOnes.length === 0
        ? `Entro il ${formatIsoDate(toCome[0]!.dueDate)}`
        : undefined) ??
      (reading.pick === "largest" ? largestOf(payments) : amountVerdict(reading, taxSum(payments))),
    said,
    amount: taxSum(payments),
    parts: {
      situation: `${payments.length} F24 non risultano completati; ${late.length} sono scaduti. Totale indicativo ${totalOf(payments)}.`,
      missing:
        first.amount === 0 && /\b(acconto|saldo) imposte\b/i.test(first.title)
          ? "L'importo di saldo e acconti viene dalla dichiarazione dei redditi, come quello dei contributi INPS: lo conosce lo studio."
          : "Prima del pagamento servono modello, codici tributo, periodo, importi e disponibilita; dopo il pagamento serve la quietanza.",
      action: `${f24Actions[open.find(({ title }) => title === first.title)?.status ?? "da_preparare"]} per '${first.title}' con scadenza ${formatIsoDate(first.dueDate)}.`,
      professional: professionalLine(context, late.length > 0 || open.some(({ status }) => status === "bloccato")),
    },
  };
}

function paidText({ title, amount, paidAt, dueDate }: F24OperationalItem): string {
  // Without a recorded day of payment the due date is shown. The list in f24Paid leaves the day
  // out in that case.
  return `${title} ${formatEuro(amount)} il ${formatIsoDate(paidAt ?? dueDate)}`;
}

/** What was paid in some time, or for it. */
function f24Paid(reading: Reading, context: AiContext): Answer {
  // "Ne ho gia pagato uno?" after what is to be paid
  const isToCome = reading.itself && !reading.itself.time && (reading.dueTime?.period.to ?? "") > todayUtc();
  // A follow-up without a time of its own may inherit one that reaches past today. That is about
  // what is to come, so payments are searched in the usual year, as they are if no time was given.
  const period = (isToCome ? undefined : reading.time?.period) ?? usualYear();
  const paid = context.f24Items.filter(isPaidF24);
  const { items, named } = ofNamedTaxes(paid, reading, context);
  // Whether the time can also mean the months a form is about, besides the days on which it was
  // paid.
  const isAbout = reading.by === "issue" && reading.time !== undefined && isOfMonths(period);
  // A form counts by its day of payment, or by its due date if none is recorded. For a single
  // month it also counts by what it is about: a form on October paid on 16 November is found for
  // both months. For a longer time the day alone decides.
  const found = items
    .filter(
      ({ paidAt, dueDate, period: about }) =>
        isWithin(period, paidAt ?? dueDate) ||
        (isAbout && monthsOf(period).length === 1 && monthsOf(period).includes(about)),
    )
    .sort(descending(({ paidAt, dueDate }) => paidAt ?? dueDate));
  // "E il piu alto?"
  const isLargest = reading.pick === "largest";
  // Sorts again by amount, over the order by date, so that the highest comes first.
  if (isLargest) found.sort(descending(({ amount }) => amount));
  const [last] = isLargest || reading.pick === "latest" ? found : [];
  // Cuts the list down to the one told, so that the amount and the list below agree with the
  // sentence. found is a filtered copy, so the forms in the context aren't touched.
  if (last) found.splice(1);
  // "L'F24 di ottobre" may be the one that was due then, or the one on its VAT: whoever asks must know of both. And
  // "ho pagato tutto?" is no while something is late.
  const isAll = asksYesOrNo(reading);
  // Open forms about the asked months count in any case. Late ones due within the time are added
  // for yes-or-no questions. If the months are meant as subject, withheld taxes due in them are
  // left out, because they are about the month before.
  const ofPeriod = ofNamedTaxes(openF24(context), reading, context).items.filter((item) => {
    const isOfIt = isAbout && monthsOf(period).includes(item.period);
    return isOfIt || (isAll && isOverdue(item) && isWithin(period, item.dueDate) && !(isAbout && ofWithheld(item)));
  });
  // Just forms with an amount are told as unpaid; those without one can merely show up as passed,
  // and then only if a tax was named and no payment was found.
  const open = ofPeriod.filter(({ amount }) => exceeds(amount, 0));
  // "Ho versato le ritenute di ottobre?" isn't known.
  const passed = found.length === 0 && named.length > 0 ? ofPeriod.filter(isPassed) : [];
  // The largest payment is told alone, without what is still open.
  const openText =
    open.length > 0 && !isLargest
      ? `. Non risultano pagati:${owedText(open, context)}`
      : passed.length > 0
        ? `; ${passedOnes(passed)}.`
        : ".";
  const label = readLine(
    last ? `l'F24 ${isLargest ? "piu alto" : "ultimo"} pagato` : period.label,
    !last && "F24 pagati",
    named.length > 0 && named.join(" e ").toUpperCase(),
  );
  const lines = listOf(
    found,
    ({ title, amount, paidAt, companyName }) =>
      `${context.companyCount > 1 ? `${companyName}: ` : ""}${title} ${formatEuro(amount)}${paidAt ? ` il ${formatIsoDate(paidAt)}` : ""}`,
    "altri",
    12,
  );
  // A single largest or latest payment needs no yes or no. Otherwise the three sums decide, and if
  // they give no verdict, one open form is enough to ask owedVerdict.
  return {
    verdict: last
      ? undefined
      : (paidVerdict(reading, {
          paid: sumMoney(found, (item) => item.amount),
          open: sumMoney(open, (item) => item.amount),
          overdue: sumMoney(open.filter(isOverdue), (item) => item.amount),
        }) ?? (open.length > 0 ? owedVerdict(reading, 1) : undefined)),
    said: `${label}: ${last ? paidText(last) : found.length === 1 ? paidText(found[0]!) : found.length > 0 ? `${totalOf(found)} (${found.length})` : "nessuno registrato"}${openText}`,
    amount: sumMoney(found, (item) => item.amount),
    parts: {
      situation: lines || "Non risultano F24 pagati in questo periodo nei dati visibili.",
      missing:
        "Contano gli F24 registrati in Telvara come pagati: quelli versati altrove e non caricati non compaiono.",
      action: 'Apri "Spese, F24 e banca" per modelli e quietanze.',
      professional: professionalLine(context, false),
    },
  };
}

export function f24ReceiptAnswer({ plain }: Reading, context: AiContext): Answer {
  // Time and party in the question aren't consulted: all paid forms without a receipt are counted.
  const unproven = unprovenF24(context);
  const [first] = unproven;
  const parts: OperationalAnswerParts = first
    ? {
        situation: `${unproven.length} F24 risultano pagati ma senza quietanza collegata: ${firstOf(unproven, 4, ({ title }) => title)}.`,
        missing: "Manca il documento bancario o telematico che prova addebito ed esito del versamento.",
        action: `Apri '${first.title}', allega la quietanza e fai confermare il pagamento.`,
        professional: professionalLine(context, true),
      }
    : {
        situation: "Non risultano F24 marcati come pagati senza quietanza nei dati visibili.",
        missing: "Una quietanza archiviata fuori dall'app non e verificabile da questa sessione.",
        action: "Mantieni collegati modello F24, ricevuta e data di pagamento.",
        professional: professionalLine(context, false),
      };
  // The explanation of what proves a payment goes in front only if the question has a word
  // beginning with "prov"; the count follows either way.
  const proof = /\bprov/.test(plain)
    ? "Lo prova la quietanza dell'Agenzia delle Entrate, che trovi nel cassetto fiscale, o la ricevuta di addebito della banca: il solo modello inviato non basta.\n"
    : "";
  return { said: `${proof}F24 pagati senza quietanza: ${unproven.length || "nessuno"}.`, parts };
}
