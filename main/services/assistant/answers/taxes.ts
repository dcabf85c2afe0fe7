/*
 * Turns a parsed question about taxes into an answer: what is to be paid by F24, what was paid,
 * which payments lack a receipt, what paying late costs and which fiscal deadlines come next. The
 * exported functions read open or paid items from the context, narrow them first to the taxes that
 * the question names and then to its time, and build one spoken line with its supporting parts.
 * Questions pass between them: deadlines hand over to payments where money is meant, and both fall
 * back on the dates of the law when a named tax has nothing ahead. An amount of zero stands for
 * one that isn't known yet, so such items are told apart from the sums. No state is kept between
 * calls; today's date is read again wherever it is needed.
 */
import { isFlatRate } from "../../../../shared/companies";
import type { F24OperationalItem, F24WorkflowStatus, FiscalDeadline } from "../../../../shared/contracts";
import { addDaysIso, dateIso, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { ascending, descending, groupBy, ifAny } from "../../../../shared/lists";
import { exceeds, sumMoney } from "../../../../shared/money";
import { closeSentence, counted } from "../../../../shared/text";
import { fiscalCalendarDeadlinesForCompany } from "../../studio/fiscal-calendar";
import type { AiContext } from "../context";
import { concerns, isOverdue, isPaidF24, openDeadlines, openF24, paysInpsWithTaxes, unprovenF24 } from "../open-work";
import { isOfMonths, isWithin, monthsOf, usualYear } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { ofStanding } from "../reading/references";
import { plainText } from "../reading/words";
import { hasModule } from "../roles";
import { formatIsoDate, holdsPhrase, normalizeQuestion } from "../text";
import type { Answer } from "./answer";
import {
  besideCalendar,
  costOfPaying,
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
  toSendText,
  unknownAmount,
  unpaidAdvances,
  withLate,
} from "./due";
import { flatRateTaxes } from "./flat-rate";
import { listOf, readLine } from "./invoices";
import { enumerated } from "./lead";
import { firstAndMore, firstOf, type OperationalAnswerParts, professionalLine } from "./parts";
import { punctualityAnswer } from "./punctual";
import { type Case, toldCase, verdictOn } from "./told";
import { vatAnswer } from "./vat";
import { amountVerdict, asksWhen, asksWho, asksYesOrNo, owedVerdict, paidVerdict, sinceVerdict } from "./verdict";

// Tax payments, and what else the tax office wants by some day.

function totalOf(items: readonly { amount?: number }[]): string {
  // An absent amount counts as zero, so the total covers just the items that have one.
  return formatEuro(sumMoney(items, ({ amount }) => amount ?? 0));
}

/** How taxes are named, and their entry in the calendar. */
const taxes: Record<string, string> = {
  lipe: "lipe",
  iva: "iva",
  "dichiarazione iva": "dichiarazione iva",
  "dichiarazione annuale iva": "dichiarazione iva",
  "iva annuale": "dichiarazione iva",
  inps: "inps",
  inail: "inail",
  irpef: "irpef",
  ires: "ires",
  irap: "irap",
  redditi: "dichiarazione redditi",
  "770": "770",
  ritenute: "ritenute",
  ritenuta: "ritenute",
  "certificazione unica": "certificazione unica",
  "certificazioni uniche": "certificazione unica",
  cu: "certificazione unica",
  contributi: "contributi",
  saldo: "saldo e primo acconto",
  bollo: "bollo",
  imu: "imu",
  tari: "tari",
  rifiuti: "tari",
  spazzatura: "tari",
  acconto: "acconto",
  "secondo acconto": "secondo acconto",
  "acconto imposte": "acconto imposte",
  "acconto iva": "acconto iva",
};

/** What concerns the taxes that a question names; all where it names none of them. */
function ofNamedTaxes<Item extends { title: string; companyId: string }>(
  items: Item[],
  { plain }: Reading,
  { companies }: AiContext,
): { items: Item[]; named: string[] } {
  // "Tasse e INPS" are all of them, "il saldo delle tasse" and "la tassa rifiuti" aren't.
  if (/\btass/.test(plain) && !/\b(?:saldo|rifiuti|spazzatura)\b/.test(plain)) return { items, named: [] };
  // The order of the names in an answer comes from this table and not from the question. "770"
  // even comes first, because JavaScript lists keys that look like whole numbers before the
  // others.
  const said = Object.keys(taxes).filter((name) => holdsPhrase(plain, name));
  // "Dichiarazione IVA" isn't VAT.
  const whole = said.filter((name) => !said.some((other) => other !== name && other.includes(name)));
  // Several words lead to one calendar entry, so "tari" and "rifiuti" in one question leave a
  // single "tari".
  const all = [...new Set(whole.map((name) => taxes[name]!))];
  // "Secondo acconto IRPEF" is no VAT advance.
  const own = all.filter((tax) => !/acconto$/.test(tax));
  // A general advance gives way to the tax beside it: "secondo acconto IRPEF" finds irpef and
  // "secondo acconto", and keeps irpef. "Saldo" gives way too, since its entry ends in "acconto".
  // With "iva" among the names nothing is dropped, and an advance named alone stays because
  // nothing else is left.
  const named = own.length > 0 && !own.includes("iva") ? own : all;
  // An empty list of names means that no tax was singled out. Callers test for it to know that the
  // items are unfiltered, and some pass an empty array of items just to learn the names.
  if (named.length === 0) return { items, named };
  const isNamed = ({ title, companyId }: Item) =>
    named.some((tax) => {
      // Balance and advances are those of all income taxes.
      const isOfIncome = tax === "irpef" || tax === "ires" || tax === "irap";
      // INPS follows the income taxes only for a company that pays it along with them, so one
      // question may match the "acconto imposte" of one client and not that of another.
      const isWithIncome = isOfIncome || (tax === "inps" && paysInpsWithTaxes(companies.get(companyId)));
      // The first test runs on the normalized title, the second on the title as it is written, so
      // there the case of the letters counts: "Secondo acconto imposte" matches it.
      return holdsPhrase(normalizeQuestion(title), tax) || (isWithIncome && title.includes("acconto imposte"));
    });
  // Filtering makes a new array, so callers may sort the result in place without touching the
  // context. The earlier returns hand back the very array that came in.
  return { items: items.filter(isNamed), named };
}

/**
 * The next step to advise by the state of an F24. f24ToPay takes the text of "da_preparare" for a
 * payment that has no open F24 of the same title, as those beside the calendar may not.
 */
const f24Actions: { [Status in F24WorkflowStatus]?: string } = {
  bloccato: "Verifica subito ritardo, presupposti e possibile ravvedimento",
  da_preparare: "Prepara il modello con codici, periodo e importi",
  preparato: "Controlla il modello e autorizza il pagamento",
  allegato: "Esegui o verifica il pagamento e acquisisci la quietanza",
};

/**
 * Tells a question about the past by an auxiliary or "gia" before the participle ("ho pagato",
 * "gia versata"), or by the participle alone ("tasse pagate"). The lookbehind keeps out "vanno
 * pagate" and "va versata", which speak of a duty. Without a global flag the pattern keeps no
 * position between calls, so it can be shared.
 */
const hasPaid =
  /\b(?:ho|hai|abbiamo|ha|hanno|gia|stat[oi])( gia)? (?:pagat|versat|spes|(?:dat|fatt)[oi]\b)|(?<!\b(?:va|vanno|essere) )\b(?:pagat[aeio]|versat[aeio])\b/;

/**
 * A chain of early returns where the order decides: the flat-rate estimate, then VAT, then
 * punctuality, then the settlement of a past year. What is left is told either as paid or as to be
 * paid, by the wording and by whether its time is over.
 */
export function f24Answer(reading: Reading, context: AiContext): Answer {
  const estimate = flatRateTaxes(reading, context);
  if (estimate) return estimate;
  // The VAT's form is told with its VAT, and what is paid for a quarter is VAT.
  const { named } = ofNamedTaxes([], reading, context);
  // The time must span exactly three months. The check for undefined also carries the non-null
  // assertion on the next line.
  const isOfQuarter = reading.time !== undefined && monthsOf(reading.time.period).length === 3;
  // With "a" or "in" the quarter is when something is paid, so the question stays with the F24s.
  // With "del" it is what the payment is for, and goes to VAT.
  const isOfVat = named.length === 0 && isOfQuarter && !/^(a|ad|in|nel|nell)$/.test(reading.time!.preposition);
  // Joining the names matches VAT only when it stands alone: "iva" and "inps" together give
  // "iva,inps" and go on below.
  if (isOfVat || named.join() === "iva") return vatAnswer(reading, context);
  const punctuality = named.length === 0 ? punctualityAnswer(reading, context) : undefined;
  if (punctuality) return punctuality;
  // What a year costs in income tax is settled in June of the next.
  const { time } = reading;
  // A whole year that is over, asked with "when", is put again as a question about "saldo" without
  // a time. Keeping the old time would look for payments due inside the year that has ended, while
  // its balance falls due after it.
  if (
    time &&
    isOfMonths(time.period) &&
    monthsOf(time.period).length === 12 &&
    time.period.to < todayUtc() &&
    asksWhen(reading)
  ) {
    return f24ToPay({ ...reading, plain: "saldo", time: undefined, dueTime: undefined }, context);
  }
  // "Non ho pagato" and "da pagare" hold a word of payment but ask about what is still open, so
  // they cancel the match.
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
    // For a time that is over, one open F24 with an amount is enough to tell what is still to be
    // paid. Otherwise the list of paid ones answers.
    const isOpen = openF24(context).some((item) => exceeds(item.amount, 0) && isTaxDueBy(item, reading));
    return isOpen ? f24ToPay(reading, context) : f24Paid(reading, context);
  }
  // A question on payments made still goes to the open ones when it wants a yes or no and the tax
  // it means is unpaid: the open amount is the answer there.
  return isOfPayments && !isStillOpen ? f24Paid(reading, context) : f24ToPay(reading, context);
}

/** "F24 di ottobre" may be due in it or be about it. */
function isMeant(item: F24OperationalItem, reading: Reading): boolean {
  // An item belongs to the question in two ways: by its due date, or by the month that it is
  // about. The assertions on time lean on a time being present wherever there is a due time.
  const { dueTime, time, plain, overdue } = reading;
  const isAbout =
    dueTime !== undefined &&
    !dueTime.isUntil &&
    /^(di|del|dell|della|f24|per|ritenut\w)$/.test(dueTime.preposition) &&
    isOfMonths(time!.period);
  // Periods are compared as month strings, such as "2026-10". When the question is about overdue
  // items, being about the month isn't enough: the item must be late as well.
  const isOfIt = isAbout && (!overdue || isOverdue(item)) && monthsOf(time!.period).includes(item.period);
  // "Le ritenute di gennaio" are paid in February.
  if (isAbout && /\britenut/.test(plain) && ofWithheld(item)) return isOfIt;
  // Being about the month counts only once that month is over. In November "F24 di ottobre" takes
  // both what was due in October and what concerns October but falls due later; during October it
  // takes just what is due in it.
  return isTaxDueBy(item, reading) || (isOfIt && time!.period.to < todayUtc());
}

function ofWithheld({ title }: F24OperationalItem): boolean {
  // The title is what marks a withholding payment, and it must begin with the capital letter.
  return title.startsWith("Ritenute");
}

function amountOf(items: readonly TaxPayment[]): number {
  // The plain number, for verdicts and comparisons; totalOf gives the same kind of sum as text.
  return sumMoney(items, ({ amount }) => amount);
}

/** What is to be paid, in one line: the next payment, or all of them. */
function paymentsLine(items: readonly TaxPayment[], reading: Reading, context: AiContext): string {
  // Tries its forms in order: sums by company for "who", then the next payment, then a note that
  // nothing has an amount, and last the total. The later forms count on the earlier ones having
  // returned.
  const { companyCount } = context;
  const known = items.filter(({ amount }) => exceeds(amount, 0));
  // Left empty when the question itself is about overdue payments, or the line would set the late
  // ones apart from themselves.
  const late = reading.overdue ? [] : known.filter(isOverdue);
  // The soonest payment that isn't late, with or without an amount. toSorted works on a copy, so
  // the caller's order stays.
  const [next] = items.filter((item) => !isOverdue(item)).toSorted(ascending(({ dueDate }) => dueDate));
  // Takes the date and the lateness of the first payment for the whole group, so it needs at least
  // one, and those passed together must share their due date.
  const dated = (...those: TaxPayment[]) =>
    `${those.map((item) => withAmount(item).title).join(", ")} ${isOverdue(those[0]!) ? "scaduto il" : "entro il"} ${formatIsoDate(those[0]!.dueDate)}`;
  const names = new Set(known.map(({ companyName }) => companyName));
  // Companies whose payments all lack an amount. They are named without a sum instead of being
  // shown as owing zero.
  const others = [...new Set(items.map(({ companyName }) => companyName))].filter((name) => !names.has(name));
  if (asksWho(reading) && companyCount > 1 && (known.length > 0 || next)) {
    // Groups by company name and puts the largest sum first: 300 for Alfa and 900 for Beta come
    // out as Beta, then Alfa.
    const owners = (those: readonly TaxPayment[]) =>
      [...groupBy(those, ({ companyName }) => companyName)]
        .sort(descending(([, own]) => amountOf(own)))
        .map(([name, own]) => `${name} ${totalOf(own)}`)
        .join(", ");
    const ahead = known.filter((item) => !isOverdue(item));
    // Late, coming and unknown are separate pieces. With Alfa late, Beta due later and Gamma
    // without an amount, the line has three pieces joined by semicolons; with nothing late the
    // words "ancora da scadere" are left out. The entries that don't apply are false and are
    // filtered away on return.
    const texts = [
      late.length > 0 && `gia scaduti ${owners(late)}`,
      late.length < known.length &&
        `${late.length > 0 ? "ancora da scadere " : ""}${owners(reading.overdue ? known : ahead)}`,
      others.length > 0 && `${known.length > 0 ? "con importi da calcolare anche " : ""}${others.join(", ")}`,
    ];
    return texts.filter(Boolean).join("; ");
  }
  // Without a known amount the next date is the best that can be told, even when the question
  // didn't ask when.
  if (next && (known.length === 0 || asksWhen(reading))) {
    const isUnknown = exceeds(next.amount, 0) ? "" : `, ${unknownAmount(context)}`;
    const lateText = late.length > 0 ? `; gia scaduti ${totalOf(late)}` : "";
    // For a single company everything due on the same day is told together. With several companies
    // only the first payment is, because the line opens with that company's name.
    const ofDay = companyCount > 1 ? [next] : items.filter(({ dueDate }) => dueDate === next.dueDate);
    return `${companyCount > 1 ? `${next.companyName}: ` : ""}${dated(...ofDay)}${isUnknown}${lateText}`;
  }
  // Reached without an amount only if everything is also late, since a payment still to come has
  // returned above.
  if (known.length === 0) return "nessuno con un importo";
  const only = known.length === 1 && companyCount === 1 ? known[0] : undefined;
  // Payments without an amount are added when the question has a time, or when they fall no later
  // than the only known one. If that one is due on 30/11, an unknown one of 16/11 is mentioned and
  // one of 16/12 isn't.
  const isBeside = (item: TaxPayment) => reading.dueTime || (only && item.dueDate <= only.dueDate);
  // A set of titles, so the same unknown tax of several clients is named once.
  const unknown = new Set(
    items.filter((item) => !exceeds(item.amount, 0) && !isOverdue(item) && isBeside(item)).map(({ title }) => title),
  );
  const more = unknown.size > 0 ? `, piu ${enumerated([...unknown], 3)} ${unknownAmount(context)}` : "";
  return `${only ? dated(only) : withLate(amountOf(known), amountOf(late))}${more}`;
}

function withAmount(item: TaxPayment): TaxPayment {
  // Gives a copy with the amount written into the title, for display. Don't pass it on to code
  // that looks items up by title, as f24ToPay does for its action.
  return exceeds(item.amount, 0) ? { ...item, title: `${item.title} ${formatEuro(item.amount)}` } : item;
}

/** "Qual e la piu alta?" */
function largestOf(payments: readonly TaxPayment[]): string | undefined {
  const [largest] = payments.toSorted(descending(({ amount }) => amount));
  // Undefined when there are no payments or the largest has no amount, so that no verdict is
  // given.
  return largest && exceeds(largest.amount, 0) ? `${largest.title}, ${formatEuro(largest.amount)}` : undefined;
}

/** "Quanti F24 devo preparare?" */
function countOf(payments: readonly TaxPayment[], { text }: Reading): string | undefined {
  // Reads the text of the question itself and not the reading's plain form. Of 5 payments, 3 with
  // an amount, it says "3 con l'importo, 2 ancora senza".
  if (!/\bquanti (?:f24|modelli|versamenti)\b/.test(plainText(text))) return undefined;
  const known = payments.filter(({ amount }) => exceeds(amount, 0)).length;
  const others = payments.length - known;
  return `${known} con l'importo${others > 0 ? `, ${others} ancora senza` : ""}`;
}

/**
 * Narrows the open F24s by tax, then by time, then sets aside the long passed ones, and adds
 * payments that the calendar doesn't hold. From these come the line, the verdict and the parts.
 * With isOfDates the line lists days instead of one sum; deadlinesAnswer asks for that.
 */
function f24ToPay(reading: Reading, context: AiContext, isOfDates = false): Answer {
  const { dueTime, overdue } = reading;
  // Holds the open F24s of the named taxes whatever their date. It is used again below to find
  // what comes after the time asked about.
  const { items: asked, named } = ofNamedTaxes(openF24(context), reading, context);
  const then = asked.filter((item) => isMeant(item, reading));
  // The passed ones enter neither the payments nor the total. They are told in words, by
  // passedOnes or passedText.
  const [passed, open] = [then.filter(isPassed), then.filter((item) => !isPassed(item))];
  // "Every" is also true of an empty list, so a named tax with no open F24 goes to the dates of
  // the law as well as one that has just late ones.
  if (named.length > 0 && open.every(isOverdue) && !overdue && asksWhen(reading)) {
    return lawfulDates(named, reading, context);
  }
  const more = ofNamedTaxes(besideCalendar(reading, context), reading, context).items;
  // "Questa settimana" is what falls due in it: what is late already stands by itself.
  const isEarlier = ({ dueDate }: TaxPayment) =>
    dueTime !== undefined && !dueTime.isUntil && !overdue && isOverdue({ dueDate }) && dueDate < dueTime.period.from;
  const payments: TaxPayment[] = [...lessAdvance(open, more, context), ...more];
  // The line speaks of meant, while the amounts are summed over payments, which holds both. With
  // 300 late from before and 200 due this week the line tells 200, a sentence adds the 300, and
  // the answer's amount is 500.
  const [earlier, meant] = [payments.filter(isEarlier), payments.filter((item) => !isEarlier(item))];
  // Drawn from open alone, so the payments from beside the calendar don't enter the overdue amount
  // or the count of late F24s.
  const late = open.filter(isOverdue);
  // The sort is stable and its key is just 0 or 1: this picks the first payment with an amount in
  // the present order, or the first of all when none has one. It is neither the largest nor the
  // soonest.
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
  // The same taxes without the limit of time, so that nextAfter can tell what follows when the
  // time asked about is empty.
  const later = [
    ...asked,
    ...ofNamedTaxes(besideCalendar({ ...reading, dueTime: undefined }, context), reading, context).items,
  ];
  // "Quando pago le tasse?" is told by more than the next small duty.
  const isOfAll = asksWhen(reading) && named.length === 0 && /\btasse\b/.test(reading.plain);
  const isOfNext = reading.pick === "next" || reading.pick === "urgent" || /\bprossim/.test(reading.plain);
  // A single payment without an amount is kept out of the calendar form, because paymentsLine also
  // says that its amount isn't known.
  const isOnlyUnknown = meant.length === 1 && !exceeds(meant[0]!.amount, 0);
  const toCome = meant.filter((item) => !isOverdue(item)).sort(ascending(({ dueDate }) => dueDate));
  // "E quello dopo?"
  const isAfter = isOfNext && reading.goesOnFrom && /\b(?:dopo|poi|successiv\w)\b/.test(plainText(reading.text));
  // For "the one after" the whole first day is skipped: of 16/11, 16/11 and 30/11 just the last
  // remains. The first element is read inside the callback, which never runs on an empty list.
  const shown = isAfter ? toCome.filter(({ dueDate }) => dueDate > toCome[0]!.dueDate) : toCome;
  const ahead = (isOfDates || isOfAll || isOfNext) && !overdue && !isOnlyUnknown ? shown : [];
  const lateOnes = meant.filter((item) => isOverdue(item) && exceeds(item.amount, 0));
  const isOnlyPassed = named.length > 0 && meant.length === 0 && passed.length > 0;
  // The first form that applies wins: a calendar of one day for "next" or of three days otherwise,
  // the payments line, the passed ones, a note on next year's calendar, and last "nessuno". Years
  // are compared as four-digit strings, which sort like numbers.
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
  // The first company is looked at just when it is the only one, which the two conditions below
  // check. With several clients no remark on the regime is made.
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
  // The passed items are told once: in the line when there is nothing else, otherwise by
  // passedText. The note on interest appears only for a question with neither a time nor a named
  // tax, and nothing is said of what comes next when overdue payments were asked for.
  const said = `${flatText}${closeSentence(`${label}: ${line}`)}${inpsText}${earlierText}${overdue ? "" : nextAfter(reading, later, meant.length === 0, context)}${owedText(payments, context, dueTime ? 20 : 4)}${isOnlyPassed ? "" : passedText(passed, reading, context)}${dueTime || named.length > 0 ? "" : interestText(context)}`;
  // Nothing is known of what has passed without an amount.
  const isNone =
    meant.length === 0 &&
    (overdue || dueTime) &&
    !passed.some(({ dueDate }) => dueDate >= (dueTime?.period.from ?? ""));
  // No verdict is given where only passed items without an amount fall in the time, as "nothing is
  // owed" couldn't be vouched for. For IRPEF or IRAP under the flat rate the count is 0 whatever
  // was found, to agree with the sentence that they aren't paid.
  const owes = meant.length > 0 || isNone ? owedVerdict(reading, flatText === "" ? meant.length : 0) : undefined;
  // No first means that there are no payments at all. Everything below relies on having one.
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
  const overdueAmount = amountOf(late);
  const isOfDay = dueTime !== undefined && dueTime.period.from === dueTime.period.to;
  // For a single day this is the sum paid on F24s due then. Otherwise it is 1 or 0, a mark and not
  // euros: 1 when no tax was named, 0 when one was.
  const paidThen = isOfDay
    ? amountOf(context.f24Items.filter((item) => isPaidF24(item) && isTaxDueBy(item, { dueTime })))
    : Number(named.length === 0);
  // What is late without an amount may have been paid elsewhere: nobody is told that all is well.
  const isKnown = passed.length === 0 || exceeds(overdueAmount, 0);
  // The first verdict that isn't undefined wins, so the order is a ranking: paid or not, since
  // when, whether something is owed, how many, by which day, and last the amount. Moving an entry
  // up lets it hide those after it.
  return {
    verdict:
      (isKnown
        ? paidVerdict(reading, { paid: paidThen, open: amountOf(payments), overdue: overdueAmount })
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
      (reading.pick === "largest" ? largestOf(payments) : amountVerdict(reading, amountOf(payments))),
    said,
    amount: amountOf(payments),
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
  // The due date stands in for an unrecorded payment date; the filter and the sort in f24Paid do
  // the same.
  return `${title} ${formatEuro(amount)} il ${formatIsoDate(paidAt ?? dueDate)}`;
}

/** What was paid in some time, or for it. */
function f24Paid(reading: Reading, context: AiContext): Answer {
  // "Ne ho gia pagato uno?" after what is to be paid
  const isToCome = reading.itself && !reading.itself.time && (reading.dueTime?.period.to ?? "") > todayUtc();
  // After a question on payments to come, its future time can't hold anything paid, so it is
  // dropped for the usual year. That year also serves where no time was given.
  const period = (isToCome ? undefined : reading.time?.period) ?? usualYear();
  const paid = context.f24Items.filter(isPaidF24);
  const { items, named } = ofNamedTaxes(paid, reading, context);
  const isAbout = reading.by === "issue" && reading.time !== undefined && isOfMonths(period);
  // A single month matches by payment date or by the period that the F24 is about: for October,
  // one paid on 16/10 for September and one paid on 16/11 for October are both found. The filter
  // makes a new array, which lets the sorts and the splice below leave the context untouched.
  const found = items
    .filter(
      ({ paidAt, dueDate, period: about }) =>
        isWithin(period, paidAt ?? dueDate) ||
        (isAbout && monthsOf(period).length === 1 && monthsOf(period).includes(about)),
    )
    .sort(descending(({ paidAt, dueDate }) => paidAt ?? dueDate));
  // "E il piu alto?"
  const isLargest = reading.pick === "largest";
  if (isLargest) found.sort(descending(({ amount }) => amount));
  const [last] = isLargest || reading.pick === "latest" ? found : [];
  // Cuts the list to the one that is told, so that the amount and the detail lines below speak of
  // it alone.
  if (last) found.splice(1);
  // "L'F24 di ottobre" may be the one that was due then, or the one on its VAT: whoever asks must know of both. And
  // "ho pagato tutto?" is no while something is late.
  const isAll = asksYesOrNo(reading);
  const ofPeriod = ofNamedTaxes(openF24(context), reading, context).items.filter((item) => {
    const isOfIt = isAbout && monthsOf(period).includes(item.period);
    // What concerns the month is taken in whatever the question. What was merely due in the period
    // and is late counts only for a yes or no. Withheld tax is left out of that second case, since
    // one due in the month concerns the month before.
    return isOfIt || (isAll && isOverdue(item) && isWithin(period, item.dueDate) && !(isAbout && ofWithheld(item)));
  });
  // Only amounts above zero may be called unpaid. The ones without an amount are at most mentioned
  // as passed, and then only if a tax was named and no payment of it was found.
  const open = ofPeriod.filter(({ amount }) => exceeds(amount, 0));
  // "Ho versato le ritenute di ottobre?" isn't known.
  const passed = found.length === 0 && named.length > 0 ? ofPeriod.filter(isPassed) : [];
  // Opens with the punctuation that closes the spoken line, which has none of its own, so even the
  // last branch must give a full stop.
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
  // Up to 12 are listed. A payment without a recorded date is shown here without one, unlike in
  // paidText.
  const lines = listOf(
    found,
    ({ title, amount, paidAt, companyName }) =>
      `${context.companyCount > 1 ? `${companyName}: ` : ""}${title} ${formatEuro(amount)}${paidAt ? ` il ${formatIsoDate(paidAt)}` : ""}`,
    "altri",
    12,
  );
  // A picked payment needs no verdict. For the rest, the 1 given to owedVerdict means that
  // something is owed, not how many.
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
  const unproven = unprovenF24(context);
  // The first item decides between the two sets of parts, and is the one that the action names.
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
  // The explanation of what proves a payment is put in front only when the question holds a word
  // that begins with "prov".
  const proof = /\bprov/.test(plain)
    ? "Lo prova la quietanza dell'Agenzia delle Entrate, che trovi nel cassetto fiscale, o la ricevuta di addebito della banca: il solo modello inviato non basta.\n"
    : "";
  // A count of zero is falsy and turns into "nessuno".
  return { said: `${proof}F24 pagati senza quietanza: ${unproven.length || "nessuno"}.`, parts };
}

/** "Se la verso lunedi": a day to come, else today. */
function paymentDay({ dueTime, text }: Reading): string {
  const today = todayUtc();
  // A time may be made of several parts; without parts the period itself is the only one.
  const said = dueTime ? (dueTime.period.parts ?? [dueTime.period]) : [];
  const isAfter = dueTime?.preposition === "dopo";
  // The last single day after today wins. After "dopo" a longer period counts as well, by its
  // first day.
  const day = said.findLast(({ from, to }) => (from === to || isAfter) && from > today)?.from;
  // "A dicembre" may be its last day.
  const isIn = /^(?:a|ad|in|aspett\w+)$/.test(dueTime?.preposition ?? "");
  const isEnd = /\bfine (?:mese|anno)\b/.test(plainText(text));
  // A longer period counts by its last day, if it follows "a", "in" or a form of "aspettare". One
  // that has already begun needs "fine mese" or "fine anno" too: on 10/12 "a fine mese" gives
  // 31/12. Without a match the day is today.
  return day ?? said.find(({ from, to }) => isIn && (from > today || (isEnd && to > today)))?.to ?? today;
}

/** "Con 10 giorni di ritardo", "in ritardo di una settimana". */
function daysLate({ text, goesOnFrom = "" }: Reading): number {
  const said = plainText(text);
  const [, count, weeks] = /\b(\d{1,3}|una|due|tre) (?:giorn\w|gg|(settiman\w))/.exec(said) ?? [];
  // A number of days alone isn't a delay: a word such as "ritardo" must stand in this question or
  // in the one it goes on from. Zero means that no delay was named.
  if (!count || !/\b(?:ritard|tardi|dopo\b)/.test(`${plainText(goesOnFrom)} ${said}`)) return 0;
  // Number gives NaN for a word, so its place in the list is used: "due settimane" is (1 + 1)
  // times 7, or 14, and "10 giorni" is 10 times 1.
  return (Number(count) || ["una", "due", "tre"].indexOf(count) + 1) * (weeks ? 7 : 1);
}

/**
 * A payment with the period that it pays for, where that is known. lateOn uses it to keep the
 * months that the question names.
 */
type LatePayment = TaxPayment & Pick<F24OperationalItem, "pays">;

/** What is late, or will be on the day that is named; of a month that is named, its own. */
function lateOn(day: string, reading: Reading, context: AiContext): LatePayment[] {
  // Dates are compared as strings, so callers that want everything open, late or not, pass "9999",
  // which sorts after any four-digit year before it. The advances beside the calendar join in only
  // if the question says "acconto".
  const open: LatePayment[] = [
    ...openF24(context),
    ...(/\bacconto\b/.test(reading.plain) ? unpaidAdvances(context) : []),
  ];
  // The comparison is strict: a payment made on its due date isn't late.
  const late = ofNamedTaxes(open, reading, context).items.filter(
    ({ dueDate, amount }) => dueDate < day && exceeds(amount, 0),
  );
  // "Se aspetto gennaio?" after the F24 of a day
  const spokenOf = reading.itself && reading.before?.dueTime?.period;
  // When the question before was about one day that has passed, just the payments due on that day
  // are meant, and the months below aren't looked at.
  if (spokenOf && spokenOf.from === spokenOf.to && spokenOf.to < todayUtc())
    return late.filter(({ dueDate }) => dueDate === spokenOf.to);
  // These little words tie the time to the tax itself, as in "IVA di ottobre". After others, such
  // as "a", the time is when one pays and must not filter.
  const isOfTime = /^(?:di|del|dell|dello|iva|e)$/.test(reading.time?.preposition ?? "");
  const months = (reading.time?.period.parts ?? [reading.time?.period]).flatMap((part) =>
    part && isOfTime && isOfMonths(part) ? monthsOf(part) : [],
  );
  // An item that doesn't say what it pays for is kept, since nothing shows that it belongs to
  // another month.
  return months.length > 0 ? late.filter(({ pays }) => !pays || months.includes(pays.period)) : late;
}

/** The payment that is meant by "se verso l'IVA di dicembre con una settimana di ritardo": without its time the only one. */
function paidLate(reading: Reading, context: AiContext): LatePayment[] {
  const { named } = ofNamedTaxes([], reading, context);
  // A delay without a named tax fits no payment in particular. costOfDelay then tells the rate
  // alone.
  if (named.length === 0) return [];
  const open = lateOn("9999", reading, context);
  // True when no company has more than one such payment. Two open ones of the same company make a
  // set of one id against a list of two, and the question can't be tied to either.
  const isOne = new Set(open.map(({ companyId }) => companyId)).size === open.length;
  // "L'ho pagata con 10 giorni di ritardo", without a time, speaks of a payment already made, so
  // the open one isn't taken for it.
  return isOne && (reading.time || !hasPaid.test(reading.plain)) ? open : [];
}

/** "L'IVA di ottobre con un mese di ritardo": the day that many months after its own. */
function dayMonthsLate(reading: Reading, context: AiContext): string | undefined {
  const said = /\b(\d{1,2}|un|due|tre|sei) mes[ei](?: (?:di ritardo|dopo|in ritardo)\b|$)/.exec(
    plainText(reading.text),
  )?.[1];
  // Takes the first match in the order of lateOn, and only if the question also names a time.
  const [first] = said && reading.time ? lateOn("9999", reading, context) : [];
  if (!said || !first) return undefined;
  const [year, month, day] = first.dueDate.split("-").map(Number) as [number, number, number];
  // The month may pass 12: a due date in November and "due mesi" ask dateIso for month 13, which
  // leaves the carry into the new year to that function.
  return dateIso(year, month + (Number(said) || { un: 1, due: 2, tre: 3, sei: 6 }[said]!), day);
}

/** What a payment that is late costs today or on the day that is named, and for so many days as the question names. */
function costOfDelay(reading: Reading, context: AiContext): string | undefined {
  // Has two ways of counting. With a number of days, the payment is taken to be that late after
  // its own due date; without, what is late on one given day is worked out for that day.
  const today = todayUtc();
  const days = daysLate(reading);
  const planned = days > 0 ? paidLate(reading, context) : [];
  if (days > 0 && planned.length === 0) {
    // The 1000 is a made-up amount due that many days ago, used to obtain the rate. No sum built
    // on it is told.
    const { penaltyRate } = costOfPaying({ amount: 1000, dueDate: addDaysIso(today, -days) }, today);
    // Two decimals with the Italian comma: 1.25 becomes "1,25".
    const rate = penaltyRate.toFixed(2).replace(".", ",");
    return `Ravvedimento con ${counted(days, "giorno", "giorni")} di ritardo: sanzione ${rate}% del tributo, piu gli interessi legali giorno per giorno.`;
  }
  // A delay in months comes before a named day, and without either the day is today.
  const paymentDate = dayMonthsLate(reading, context) ?? paymentDay(reading);
  const late = (days > 0 ? planned : lateOn(paymentDate, reading, context)).sort(descending(({ dueDate }) => dueDate));
  // Undefined lets ravvedimentoAnswer go on to notYetLate and then to the general rates.
  if (late.length === 0) return undefined;
  // With days named each payment has its own day: 10 days on a due date of 16/11 give 26/11.
  // Otherwise they share the one day.
  const costs = late.map((item) => ({
    item,
    ...costOfPaying(item, days > 0 ? addDaysIso(item.dueDate, days) : paymentDate),
  }));
  // What the delay adds, told apart from the full sum, which includes the tax itself.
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
  // Meant to run after costOfDelay has found nothing: "9999" takes in late payments too, and
  // called first it could promise no penalty for one of those.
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
  // The late F24s shape the written situation, while the spoken line comes from the cost or from a
  // rule. The two may cover different payments, since the cost can be reckoned for a future day or
  // a named tax.
  const late = openF24(context).filter(isOverdue);
  const known = late.filter(({ amount }) => exceeds(amount, 0));
  // What has no amount may never have been owed.
  const overdue = known.length > 0 ? known : late;
  const cost = costOfDelay(reading, context);
  const found =
    overdue.length > 0
      ? `${overdue.length} versamenti F24 scaduti potrebbero richiedere valutazione; totale censito ${totalOf(overdue)}.`
      : "Dai dati visibili non risultano F24 scaduti aperti, ma il ravvedimento puo riguardare violazioni non censite nell'app.";
  const rule = toldCase(latePaymentRules, reading);
  // A rule that fits the case goes before any sum, as a notified act may rule out this way of
  // paying. Then come the cost, the payment not yet late and the plain rates. In the situation
  // below, comparing today with "2027" works on strings: "2027-01-01" already sorts after it.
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

// Deadlines

/** For artisans and traders, who pay contributions on a minimum income. */
const inpsReference =
  "Riferimento INPS 2026 disponibile nella knowledge: minimale di reddito 18.808 euro e contributi fissi con scadenza 18/05/2026, 20/08/2026, 16/11/2026 e 16/02/2027, da verificare sulla posizione del soggetto.";

/**
 * Starts from the open deadlines, but hands over to f24Answer for a tax asked about as paid, to
 * f24ToPay for users without the calendar modules, and to lawfulDates when a named tax has nothing
 * ahead. Otherwise it tells the nearest dates, with the payments attached to them.
 */
export function deadlinesAnswer(reading: Reading, context: AiContext): Answer {
  const { dueTime, overdue } = reading;
  const { items: asked, named } = ofNamedTaxes(openDeadlines(context), reading, context);
  // "Il secondo acconto l'abbiamo pagato?"
  if (named.length > 0 && hasPaid.test(reading.plain) && asksYesOrNo(reading) && hasModule(context, "cash")) {
    return f24Answer(reading, context);
  }
  // Who sees no calendar of his own knows his payments, and what the law asks of everybody.
  if (!hasModule(context, "studio") && !hasModule(context, "iva")) {
    // An open F24 for the named tax is better than the date of the law, which comes only when
    // there is none.
    const isPaid = ofNamedTaxes(openF24(context), reading, context).items.length > 0;
    if (named.length === 0 || isPaid) {
      const payments = f24ToPay(reading, context, true);
      // What is to be sent, and not paid, is added only to a general question.
      return named.length > 0 ? payments : { ...payments, said: `${payments.said}${toSendText(reading, context)}` };
    }
    return lawfulDates(named, reading, context);
  }
  // What concerns a quarter falls due after it.
  const isOfQuarter = dueTime !== undefined && monthsOf(dueTime.period).length === 3 && !dueTime.isUntil;
  // What has long passed without an amount alarms for nothing.
  const open = asked.filter(
    (deadline) => isTaxDueBy(deadline, isOfQuarter ? { overdue } : reading) && (overdue || !isPassed(deadline)),
  );
  const late = open.filter(isOverdue);
  // Together with late this splits open in two, so an item is never told both as coming and as
  // overdue.
  const ahead = open.filter((deadline) => !isOverdue(deadline));
  // The calendar ends with the year: what comes back every year comes again.
  if (named.length > 0 && ahead.length === 0 && !overdue && (asksWhen(reading) || !dueTime))
    return lawfulDates(named, reading, context);
  const [first] = open;
  // Payments that aren't deadlines of the calendar. They count beside the open ones in the tests
  // for emptiness below.
  const more = ofNamedTaxes(besideCalendar(reading, context), reading, context).items;
  const toSend = named.length === 0 && dueTime ? toSendText(reading, context) : "";
  const when = dueTime && !isOfQuarter && `${dueTime.isUntil ? "entro " : ""}${dueTime.period.label}`;
  const label = readLine(
    when,
    `scadenze fiscali${overdue ? " superate" : ""}`,
    named.length > 0 && named.join(" e ").toUpperCase(),
  );
  // The flag tells nextAfter whether the time asked about turned out empty, counting the extra
  // payments too.
  const after = overdue ? "" : nextAfter(reading, wantedOf(asked), open.length + more.length === 0, context);
  // Past this return there is a deadline or an extra payment, which the action at the end relies
  // on to have a title.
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
  // Ids of the open deadlines, not of paid ones, used to find the F24s that settle them and have
  // an amount.
  const paid = new Set(open.map(({ id }) => id));
  const owed = openF24(context).filter(
    ({ fiscalDeadlineId, amount }) => paid.has(fiscalDeadlineId ?? "") && amount > 0,
  );
  const payments = `${owedText([...owed, ...more], context)}${toSend}`;
  // Late dates are listed only if they were asked for or if nothing lies ahead, so that they don't
  // crowd a question on what comes next.
  const dates = [
    ...ifAny(ahead, () => `Prossime: ${datesOf(ahead, context, dueTime ? 40 : 8)}`),
    ...(overdue || ahead.length === 0 ? ifAny(late, () => `Scadute: ${datesOf(late, context, 12)}`) : []),
  ];
  const situation = [`${open.length} scadenze fiscali aperte; ${late.length} scadute.`, ...dates].join("\n");
  const [next] = ahead;
  // On a single day the label already holds the date, so the first word of the calendar text is
  // cut: "16/11/2026 Ritenute" becomes "Ritenute".
  const isOneDay = dueTime !== undefined && !dueTime.isUntil && dueTime.period.from === dueTime.period.to;
  // What lies ahead is told first. With nothing ahead, a time that isn't over yet gives "nessuna";
  // in the remaining cases the late ones are counted and the first is named.
  const nearest =
    (next || more.length > 0) && !overdue
      ? calendarOf([...ahead, ...more], dueTime ? 8 : 3).replace(isOneDay ? /^\S+ / : "", "")
      : dueTime && dueTime.period.to >= todayUtc() && !overdue
        ? "nessuna"
        : `${late.length}${overdue ? "" : " superate"}, la prima ${first!.title} ${formatIsoDate(first!.dueDate)}`;
  // Steps that only prepare something else aren't counted, so a declaration and the gathering of
  // its papers don't make two duties.
  const count = ahead.filter((item) => !preparations.has(item.type)).length + more.length;
  // Whether a declaration of last year was sent is known nowhere: what is late for certain is money.
  const lateMoney = overdue && named.length === 0 ? f24ToPay(reading, context, true) : undefined;
  // For a general question on what is overdue, the verdict, the line and the amount come from
  // f24ToPay while the parts stay those of the deadlines. The amount is then in euros; otherwise
  // it is the number of open deadlines.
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

/** What only prepares a payment or a declaration. */
const preparations = new Set<string>(["registri", "documenti", "iva"] satisfies FiscalDeadline["type"][]);

function wantedOf<Item extends TaxPayment | FiscalDeadline>(items: Item[]): Item[] {
  // Items without a type are kept. Should everything be a preparation, the full list comes back,
  // so a list with items never turns out empty.
  const wanted = items.filter((item) => !("type" in item && preparations.has(item.type)));
  return wanted.length > 0 ? wanted : items;
}

/** "25/11/2026 Saldo TARI; 30/11/2026 LIPE 3 trimestre, Secondo acconto imposte". */
function calendarOf(items: (TaxPayment | FiscalDeadline)[], most: number): string {
  // Sorted before grouping, so that the days come out in order.
  const inOrder = wantedOf(items).toSorted(ascending(({ dueDate }) => dueDate));
  const days = [...groupBy(inOrder, ({ dueDate }) => dueDate)];
  // The set of titles merges a deadline that several clients share on one day.
  const texts = days.map(
    ([day, those]) => `${formatIsoDate(day)} ${[...new Set(those.map(({ title }) => title))].join(", ")}`,
  );
  // The limit counts days, not titles: one day with three titles is one entry.
  return firstAndMore(texts, most, (text) => text, "altre");
}

/** When the law wants something of a company, whoever prepares it. */
function lawfulDates(named: string[], reading: Reading, context: AiContext): Answer {
  const year = Number(todayUtc().slice(0, 4));
  // The years before and after are worked out too, so that late in the year there is still
  // something ahead, and nothing that last year's calendar places after today is lost. What has
  // gone by is dropped next.
  const dates = [...context.companies.values()]
    .flatMap((company) => [year - 1, year, year + 1].flatMap((one) => fiscalCalendarDeadlinesForCompany(company, one)))
    .filter((deadline) => deadline.applicability !== "non_applicabile" && concerns(deadline, context));
  const ahead = ofNamedTaxes(dates, reading, context)
    .items.filter((item) => !isOverdue(item))
    .sort(ascending(({ dueDate }) => dueDate));
  const label = readLine("scadenze fiscali", named.join(" e ").toUpperCase());
  // "Quando verso l'acconto di novembre?": what comes back every year is due in the same month.
  const [month, ...months] = reading.dueTime ? monthsOf(reading.dueTime.period) : [];
  // Matches by month number when the question names exactly one month: asked in December,
  // "novembre" finds the November of next year. Without a time, or with several months, nothing
  // matches.
  const then = ahead.filter(({ dueDate }) => months.length === 0 && dueDate.slice(5, 7) === month?.slice(5));
  // Falls back on everything ahead if the month gave nothing. The set merges clients with the same
  // title and date, and keeps the order of the dates.
  const [next, ...others] = new Set(
    (then.length > 0 ? then : ahead).map(({ title, dueDate }) => `${title} ${formatIsoDate(dueDate)}`),
  );
  // No date ahead is told as nothing owed under the company's profile. At most four later dates
  // follow the next one.
  return {
    said: next ? `${label}: la prossima e ${next}.` : `${label}: niente di dovuto con il profilo dell'azienda.`,
    text: [
      others.length > 0 && `Poi: ${others.slice(0, 4).join("; ")}.`,
      "E la data di legge: di solito se ne occupa il commercialista, che conferma proroghe e casi particolari.",
    ]
      .filter(Boolean)
      .join("\n"),
  };
}

/** Clients of one firm have the same ones. */
function datesOf(deadlines: FiscalDeadline[], { companyCount }: AiContext, most: number): string {
  // Title and date together are the key, so ten clients with the same deadline make one line.
  const byDate = [...groupBy(deadlines, ({ title, dueDate }) => `${title} ${formatIsoDate(dueDate)}`)];
  const text = ([date, those]: [string, FiscalDeadline[]]) =>
    companyCount > 1 ? `${date}: ${firstOf(those, 4, ({ companyName }) => companyName)}` : date;
  // A single line is told in place with a full stop, more become a list. The list of deadlines
  // must not be empty, which deadlinesAnswer ensures by calling this inside ifAny.
  return byDate.length > 1 ? listOf(byDate, text, "altre", most) : `${text(byDate[0]!)}.`;
}
