/*
 * Answers what is still to be collected or paid on invoices, for one direction or both at once.
 * openAnswer first adjusts the reading, turning things into their senders and complaints about
 * non-payment into overdue invoices, and hands some questions to other answers. openFound then
 * picks the open invoices and sums them per direction, and openTold turns that result into lines,
 * verdict, amount, parts and a button. The OpenInvoices object carries everything between these
 * steps, so the helpers work on the same selection. Directions are kept in the order in which
 * openAnswer was given them, and the comparison of both sides depends on it.
 */
import type { Invoice, InvoiceCycle } from "../../../../shared/contracts";
import { todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { documentName } from "../../../../shared/invoices";
import { ascending } from "../../../../shared/lists";
import { exceeds, roundMoney, sumMoney } from "../../../../shared/money";
import { closeSentence, counted } from "../../../../shared/text";
import type { AiContext } from "../context";
import { isOverdue } from "../open-work";
import type { AskedAmount } from "../reading/conditions";
import { bothWays } from "../reading/dealings";
import { type AskedPeriod, isWithin } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { ofOneOrOther } from "../reading/references";
import { plainText } from "../reading/words";
import { type Answer, type Answering, placeOf } from "./answer";
import { isInBound } from "./comparison";
import { aheadText, conditionsOf, eachByName, oneLine, pickFrom, sides } from "./dealings";
import { documentsAnswer } from "./documents";
import { balanceAhead, dueText } from "./due";
import {
  byParty,
  cyclesWith,
  fitting,
  inTime,
  invoiceLines,
  listOf,
  openOf,
  openSum,
  overdueText,
  readLine,
  splitOf,
  splitText,
  standingOf,
  sumsOf,
  whoOf,
} from "./invoices";
import { anybodyText, askedFor, openLead } from "./lead";
import { openInvoice } from "./one-invoice";
import { professionalLine } from "./parts";
import { standingDay, stoodAnswer } from "./stood-then";
import { asksYesOrNo, owedVerdict, paidVerdict } from "./verdict";

// What is still to be collected or paid on invoices.

const openPicked = {
  latest: "piu recente",
  oldest: "piu vecchia",
  largest: "piu alta",
  smallest: "piu bassa",
  urgent: "piu urgente",
  next: "prossima a scadere",
};

/**
 * "Devo di piu per l'affitto o a Termoforniture?", "Q8 e telefono insieme?", "siamo in pari con loro?" after the rent: what
 * is paid for stands for whoever sends the invoices.
 */
export function withPartiesOfThings(reading: Reading, context: AiContext): Reading {
  const { parties, accounts, plain, text } = reading;
  if (accounts.length === 0) return reading;
  // Written as a function so that the search through the invoices runs only when it is needed. A
  // party and a thing joined by "e" are two separate debts if no invoice fits both together.
  const areBoth = () => / e /.test(plain) && fitting(context.invoices, reading, context).length === 0;
  // With a party named, the question must set it against the thing or add the two. Without one,
  // words such as "con loro" or "a lui" must point at whoever sends the invoices.
  const isMeant =
    parties.length > 0 ? ofOneOrOther.test(plain) || areBoth() : /\b(?:con|a) (?:loro|lui|lei)\b/.test(plainText(text));
  if (!isMeant) return reading;
  // The parties are taken out for this search, or just invoices of the party already named could
  // fit and the thing's senders would not be found.
  const ids = new Set(fitting(context.invoices, { ...reading, parties: [] }, context).map((one) => one.customerId));
  const senders = context.customers.filter((one) => ids.has(one.id) && !parties.includes(one));
  // The accounts are cleared because the senders now stand for them. Left in, they would go on
  // narrowing the search and hide the named party's invoices.
  return { ...reading, accounts: [], parties: [...parties, ...senders] };
}

/**
 * Wordings that suggest lateness without saying "scaduto". They count only if something really is
 * late, which ofLateOnes checks.
 */
const ofLate = /\bnon (?:mi |ci )?pagan?o?\b|\bsubito\b|\burgent\w+\b/;

/**
 * Late here takes both a day gone by and a sum still open; a paid invoice with an old due date
 * doesn't qualify.
 */
function isLateOn(invoice: Invoice, cycles: readonly InvoiceCycle[], context: AiContext): boolean {
  return cycles.includes(invoice.cycle) && isOverdue(invoice) && exceeds(openOf(invoice, context), 0);
}

/**
 * A period counts as ahead while its last day is today or later, so the current month does even if
 * most of it has passed. Periods of issue don't count, as they say nothing of money to come.
 */
function isAheadOn(period: AskedPeriod | undefined, by: Reading["by"]): boolean {
  return period !== undefined && by === "due" && period.to >= todayUtc();
}

/** What is still to be collected or paid, with whom, and what of it is late. */
export function openAnswer(...asked: InvoiceCycle[]): Answering {
  return (asIs, context) => {
    // The senders are put in first, so that the search for late invoices already looks at the
    // right parties.
    const reading = ofLateOnes(withPartiesOfThings(asIs, context), asked, context);
    // Only a question with a single direction can have it adjusted by cyclesWith; where both were
    // asked for they stay as given.
    const cycles = asked.length === 1 ? cyclesWith(reading, context, asked[0]!) : asked;
    // How things stood on a past day is worked out elsewhere, and that answer takes one direction,
    // hence the condition.
    const day = cycles.length === 1 ? standingDay(reading) : undefined;
    if (day) return stoodAnswer(day, cycles[0]!, reading, context);
    // What never was bought is not "a posto".
    const isOfThing = reading.accounts.length + reading.unknown.length > 0;
    // Lateness and amount are taken out to learn whether the thing was invoiced at all. If it was,
    // having nothing open is a real answer; if not, the reply has to say that there are no such
    // invoices.
    const anyTime = { ...reading, overdue: undefined, amount: undefined };
    if (isOfThing && fitting(context.invoices, anyTime, context).length === 0) {
      const what = readLine("nessuna fattura nei dati", ...conditionsOf(reading), whoOf(reading, cycles[0]!));
      return { said: closeSentence(what) };
    }
    const open = openFound(reading, cycles, context);
    const { owed, isOfSum } = open;
    // "2464,40 a chi li devo?" may be one of several invoices.
    const isSum = owed !== undefined && owed.from === owed.to && !isOfSum && reading.parties.length === 0;
    // openOn compares an amount with what a party owes altogether. If no party owes exactly that
    // sum but invoices still fit the reading, the amount probably belongs to a document, and
    // documentsAnswer lists it.
    if (isSum && open.sides.every((side) => side.open === 0) && fitting(context.invoices, reading, context).length > 0)
      return documentsAnswer(cycles[0]!)(reading, context);
    return openTold(open, context);
  };
}

/** Who doesn't pay, and whom one has to pay at once, is a question on what is late. */
function ofLateOnes(reading: Reading, cycles: readonly InvoiceCycle[], context: AiContext): Reading {
  // A reading that already names lateness or a time is left as it is. Otherwise it is narrowed to
  // invoices at least one day late, but only if some exist, so that "chi non paga?" doesn't end in
  // an empty answer while other sums are open.
  if (reading.overdue || reading.time || !ofLate.test(plainText(reading.text))) return reading;
  const lateOnly: Reading = { ...reading, overdue: { days: 1 } };
  const hasLate = fitting(context.invoices, lateOnly, context).some((one) => isLateOn(one, cycles, context));
  return hasLate ? lateOnly : reading;
}

/**
 * The result of openFound, shared by the functions that word the answer. None of them selects the
 * main invoices again.
 */
interface OpenInvoices {
  reading: Reading;
  cycles: readonly InvoiceCycle[];
  period?: AskedPeriod;
  by: Reading["by"];
  /** What somebody owes, where no invoices are named; "Rossi mi deve 1000 euro?" is held against it. */
  owed?: AskedAmount;
  /**
   * True for a yes-or-no question on a sum. The sum is then compared with what is open and doesn't
   * filter the parties.
   */
  isOfSum: boolean;
  /** Whether only what isn't late yet is asked for. */
  isToCome: boolean;
  /** Of anybody and at any time, and those that are asked for. */
  all: Invoice[];
  /**
   * What the answer is about: open, in the asked direction and time, or just the picked invoice.
   * The other list also holds settled and unsent ones, which missingText needs.
   */
  found: Invoice[];
  /** The only one that was picked. */
  one?: Invoice;
  /**
   * One entry per direction, in the order of cycles, even where nothing is open.
   */
  sides: ReturnType<typeof openOn>[];
}

function openFound(reading: Reading, cycles: readonly InvoiceCycle[], context: AiContext): OpenInvoices {
  const { pick, plain, amount } = reading;
  const { period, by } = timeOfOpen(reading);
  // With a word such as "fattura" an amount describes the invoice and goes into the search.
  // Otherwise it describes the debt and is kept apart as owed.
  const isOfInvoices = /\b(fattur|bollett|document)/.test(plain);
  const owed = isOfInvoices ? undefined : amount;
  // "Rossi mi deve 1000 euro?" compares a sum. "Qualcuno mi deve 1000 euro?" looks for somebody,
  // so there the amount must go on filtering.
  const isOfSum = owed !== undefined && asksYesOrNo(reading) && !/\b(?:qualc|nessun)/.test(plain);
  const all = fitting(context.invoices, { ...reading, amount: isOfInvoices ? amount : undefined }, context);
  const isToCome = pick === "next" || reading.isAhead === true;
  // The conditions on direction, lateness, residual and time are applied here and not in the
  // search above, so that the wider list stays available.
  const open = all.filter(
    (invoice) =>
      cycles.includes(invoice.cycle) &&
      !(isToCome && isOverdue(invoice)) &&
      exceeds(openOf(invoice, context), 0) &&
      isOfTime(invoice, reading),
  );
  // The pick is made among open invoices, so the oldest one is the oldest still open.
  const one = pick && pickFrom(open, pick);
  const found = one ? [one] : open;
  // "Rossi deve 2.000 euro, vero?" is answered by what he owes.
  const shown = { ...reading, amount: isOfSum || reading.parties.length > 0 ? undefined : owed };
  // Sides are built from the picked invoice alone where there is one, so their sums match what is
  // told.
  const sides = cycles.map((cycle) => openOn(cycle, found, shown, context));
  return { reading, cycles, period, by, owed, isOfSum, isToCome, all, found, one, sides };
}

function isOfTime(invoice: Invoice, reading: Reading): boolean {
  const { period, by } = timeOfOpen(reading);
  // Without a period, or with the invoice inside it, there is nothing more to decide. The rest
  // deals with due dates before the period.
  if (!period || inTime([invoice], period, by).length > 0) return true;
  // An issue date outside the period is final; the exceptions below make sense for due dates only.
  if (by !== "due") return false;
  // What is late is to be paid this week, too.
  const isNow = isWithin(period, todayUtc()) && !/\bscad/.test(reading.plain);
  // "Cosa devo pagare questa settimana?" includes purchases already late. Sales aren't added here
  // but are told separately as overdue from before, and the word "scade" keeps to the period
  // itself.
  const isStillToPay = isNow && isOverdue(invoice) && invoice.cycle === "passiva";
  // "Entro venerdi" has no lower end, so an invoice due last month counts as long as it is still
  // open.
  return isStillToPay || (reading.dueTime?.isUntil === true && invoice.dueDate <= period.to);
}

function openTold(told: OpenInvoices, context: AiContext): Answer {
  const { reading, cycles, period, by, owed, all, found, one, sides: both } = told;
  const isLate = found.some(isOverdue);
  // What is late comes in then as well, if it comes.
  const isAhead = !one && (reading.pick === "next" || (isAheadOn(period, by) && cycles.join() === "attiva"));
  // Sums what was late already and isn't part of the found invoices, so no amount is told twice.
  const lateBefore = isAhead
    ? openSum(
        all.filter((one) => cycles.includes(one.cycle) && isOverdue(one) && !found.includes(one)),
        context,
      )
    : 0;
  const isOfAll = cycles.length > 1 && reading.parties.length + reading.accounts.length === 0 && !one;
  // A question in both directions on a time to come, with no party or thing named, gets one
  // balance line instead of one line per side.
  const isBalance = isOfAll && isAheadOn(period, by) && bothWays.test(reading.plain);
  // Shares by name are worked out for a single direction, since sums to collect and to pay can't
  // be set against each other name by name.
  const named = cycles.length === 1 ? eachByName(sharesOf(told, cycles[0]!, context), reading, context) : undefined;
  const count = (cycle: InvoiceCycle) => found.filter((invoice) => invoice.cycle === cycle).length;
  const situation = [
    cycles.length > 1 &&
      `Nei dati visibili risultano ${found.length} fatture aperte compatibili con la richiesta (${count("attiva")} da incassare e ${count("passiva")} da pagare).`,
    ...both.map(({ details }) => details),
  ].filter(Boolean);
  // With an asked sum the amount adds up the sides, because openOn may have narrowed them to
  // parties who owe that much. Otherwise it is the open total of the found invoices.
  return {
    verdict: verdictOnOpen(told, named?.verdict, context),
    said: isBalance
      ? `${readLine(period!.label)}: ${balanceAhead(reading, context)}.`
      : linesOf(told, context).join("\n") +
        (named ? ` ${named.said}.` : "") +
        toComeText(told, context) +
        (exceeds(lateBefore, 0) ? ` Gia scaduti da prima: ${formatEuro(lateBefore)}.` : ""),
    amount: owed ? sumMoney(both, (side) => side.open) : sumsOf(found, context).open,
    parts: {
      situation: situation.join("\n") || "Non risultano fatture aperte compatibili nei dati visibili.",
      missing: missingText(told),
      action:
        cycles[0] === "attiva" && isLate
          ? 'Parti dagli scaduti: in "Partite aperte" usa "Prepara sollecito", oppure registra l\'incasso se e gia arrivato.'
          : 'Apri "Partite aperte" e registra ogni incasso o pagamento quando e avvenuto.',
      professional: professionalLine(context, isLate),
    },
    actions: [
      found.length === 1 ? openInvoice(found[0]!) : placeOf("open-items", "Apri partite aperte", "cash", context),
    ],
  };
}

/** Where only one side has something open, the other is no news. */
function sidesWithOpen({ found, sides: both }: OpenInvoices): OpenInvoices["sides"] {
  return both.filter(({ cycle }) => found.some((invoice) => invoice.cycle === cycle));
}

/** What is open on each side, and what narrows it down. */
function linesOf(told: OpenInvoices, context: AiContext): string[] {
  const { reading, period, by, owed, isOfSum, isToCome, one, sides: both } = told;
  const { overdue, dueTime, pick } = reading;
  // "Entro" needs wording of its own, as the period's label would suggest that earlier due dates
  // are left out.
  const isUntil = by === "due" && dueTime?.isUntil === true;
  const when = period && (isUntil ? dueText(dueTime!) : period.label);
  // Fits the Italian preposition: a label that starts with "da" or "dal" follows "fatture"
  // directly, others need "di". Due dates get "in scadenza" instead.
  const timeText =
    when && `${by === "due" ? "in scadenza: " : /^dal? /.test(period.label) ? "fatture " : "fatture di "}${when}`;
  const lateText = isToCome
    ? pick !== "next" && "fatture non ancora scadute"
    : overdue && `fatture ${overdue.days > 1 ? `scadute da almeno ${overdue.days} giorni` : "scadute"}`;
  // For a term that is over, "ancora" makes clear that the sum should have been settled by then
  // and is open today.
  const isOver = period !== undefined && by === "due" && period.to < todayUtc();
  const onSides = sidesWithOpen(told);
  // A picked invoice shows its own side. Otherwise sides without anything open are dropped, unless
  // that would leave none; then both stay, so that "niente" is actually said.
  const shown = one ? both.filter(({ cycle }) => cycle === one.cycle) : onSides.length > 0 ? onSides : both;
  // The sum is named as a condition only where it filtered the parties. Beside a named party or in
  // a yes-or-no question it would wrongly suggest that the figures were narrowed to it.
  const amount = isOfSum || reading.parties.length > 0 ? undefined : owed;
  const conditions = conditionsOf(owed ? { ...reading, amount } : reading);
  return shown.map(({ cycle, label, figure, split }) => {
    const frame = readLine(
      timeText,
      lateText,
      reading.isPartly && "pagate solo in parte",
      one && `la fattura ${openPicked[pick!]}`,
      isOver ? `ancora ${label}` : label,
      ...conditions,
      one ? undefined : whoOf(reading, cycle),
    );
    // For a picked invoice its own line and standing take the place of the side's total.
    return `${frame}: ${one ? `${oneLine(one, context)}, ${standingOf(one, context)}.` : figure}${split}`;
  });
}

/** "E deve incassare qualcosa?" after what is late: what isn't late yet is told, too. */
function toComeText({ reading, cycles, period, found, one }: OpenInvoices, context: AiContext): string {
  const { itself: own, before, overdue, topic } = reading;
  // The question turned from another topic and doesn't speak of lateness itself, so the lateness
  // was carried over from before. What isn't due yet is then worth telling even though late
  // invoices were found.
  const isOther = own && !own.overdue && topic !== before?.topic;
  if (!overdue || period || one || (found.length > 0 && !isOther)) return "";
  // Lateness and amount are removed from the reading, because with them the search would shut out
  // the very invoices wanted here.
  const toCome = fitting(context.invoices, { ...reading, overdue: undefined, amount: undefined }, context).filter(
    (invoice) => cycles.includes(invoice.cycle) && !isOverdue(invoice) && exceeds(openOf(invoice, context), 0),
  );
  const sum = formatEuro(openSum(toCome, context));
  return toCome.length > 0 ? ` Non ancora scaduti: ${sum}${aheadText(toCome, context)}.` : "";
}

function sharesOf({ found }: OpenInvoices, cycle: InvoiceCycle, context: AiContext) {
  return found
    .filter((invoice) => invoice.cycle === cycle)
    .map((invoice) => ({ invoice, amount: openOf(invoice, context), date: invoice.dueDate }));
}

/**
 * Tries the possible openings from the most specific to the most general and takes the first that
 * has something to say.
 */
function verdictOnOpen(told: OpenInvoices, named: string | undefined, context: AiContext): string | undefined {
  const { reading, cycles, period, owed, isOfSum, isToCome, found } = told;
  const { open, overdue: late } = sumsOf(found, context);
  // A question that names a sum is answered by that sum or gets no verdict; the other openings
  // would speak past it.
  if (owed) return isOfSum ? isInBound(owed, open, reading) : undefined;
  const onSides = sidesWithOpen(told);
  // Even where both directions were asked for, one side can lead if it is the only one with
  // something open.
  const side = cycles.length === 1 ? cycles[0] : onSides.length === 1 ? onSides[0]!.cycle : undefined;
  const shares = sharesOf(told, side ?? cycles[0]!, context);
  // The order is part of the behaviour: moving a general verdict up would hide a more exact one.
  // The last step is skipped for invoices still to come, and for a question on late ones when
  // nothing is open. It passes 1 as paid, which is a fixed value and not a sum.
  return (
    moreOnOneSide(told, context) ??
    named ??
    (side && !(period && exceeds(late, 0)) ? anybodyText(shares, side, reading, context) : undefined) ??
    (side ? openLead(shares, side, reading, context) : undefined) ??
    allLateVerdict(reading, found.length, context) ??
    owedVerdict(reading, open) ??
    (isToCome || (reading.overdue && !exceeds(open, 0))
      ? undefined
      : paidVerdict(reading, { paid: 1, open, overdue: late }))
  );
}

/** "Devo prendere o dare di piu?" */
function moreOnOneSide({ reading, cycles, found }: OpenInvoices, context: AiContext): string | undefined {
  if (cycles.length < 2 || !/\bpiu\b/.test(reading.plain) || reading.pick || reading.overdue) return undefined;
  // The first sum belongs to the first direction in cycles. The wording below takes a positive
  // difference as more to collect, so "attiva" must come before "passiva". With 3.000 to collect
  // and 1.200 to pay the answer is "Di piu da incassare" with 1.800,00 € of difference.
  const [first = 0, second = 0] = cycles.map((cycle) =>
    openSum(
      found.filter((invoice) => invoice.cycle === cycle),
      context,
    ),
  );
  const difference = roundMoney(first - second);
  const side = difference < 0 ? "Di piu da pagare" : "Di piu da incassare";
  return `${side}, ${formatEuro(Math.abs(difference))} di differenza`;
}

function missingText({ cycles, all, found }: OpenInvoices): string {
  // Looks through the wider list and not the found one, since these sales are named to explain why
  // they are missing from the sums. Drafts and archived ones are left out.
  const unsent = all.filter(
    ({ cycle, state, sdiState }) =>
      cycles.includes(cycle) &&
      cycle === "attiva" &&
      sdiState === "non_inviata" &&
      !["bozza", "archiviata"].includes(state),
  );
  if (unsent.length > 0)
    return `${counted(unsent.length, "fattura ancora da inviare non conta", "fatture ancora da inviare non contano")}: ${unsent.map((invoice) => `${documentName(invoice)} ${formatEuro(invoice.totale)}`).join(", ")}.`;
  return found.length > 0
    ? "Prima di confermare verifica fattura, residuo, data, conto banca/cassa ed eventuale rata."
    : "Bozze, documenti da inviare e scartati non contano ancora.";
}

/**
 * Stems without a closing word boundary, so that "scad" covers both "scade" and "scadenza". They
 * show that a question on today is about money moving and not about how things stand.
 */
const ofMovement = /\b(?:scad|pag|sald|incass|versa|arriv|entr|esc|usc|chiam|sollecit)/;

/** "Sono tutte scadute?" */
function allLateVerdict(reading: Reading, late: number, context: AiContext): string | undefined {
  const said = plainText(reading.text);
  if (!reading.overdue || !/\btutt[eio] (?:gia )?scadut|\bscadut\w tutt/.test(said) || !asksYesOrNo(reading))
    return undefined;
  // Lateness is taken out of the reading to count what is open altogether. With 5 open and 3 late
  // the verdict is "No, 3 su 5".
  const all = fitting(context.invoices, { ...reading, overdue: undefined }, context);
  const open = all.filter((invoice) => exceeds(openOf(invoice, context), 0)).length;
  return open === late ? "Si" : `No, ${late} su ${open}`;
}

/** "Fatture di novembre non pagate" were issued then, "da pagare a novembre" fall due then. */
function timeOfOpen({ time, dueTime, by, text }: Reading): { period?: AskedPeriod; by: Reading["by"] } {
  // The period comes from the due time or the issue time, whichever the reading goes by; the other
  // one is ignored.
  const period = (by === "due" ? dueTime : time)?.period;
  // "Crediti verso clienti oggi" is how they stand, "cosa incasso oggi" what falls due.
  const isStanding = period?.from === todayUtc() && period.to === todayUtc() && !ofMovement.test(plainText(text));
  // For a question on how things stand today the period is dropped, because keeping it would limit
  // the answer to invoices of this one day.
  return { period: isStanding ? undefined : period, by };
}

/**
 * Works out one direction: the open sum, the lines for the details and the text for the spoken
 * answer. An amount in the reading filters by what a party owes in total, not by single invoices.
 */
function openOn(cycle: InvoiceCycle, all: Invoice[], reading: Reading, context: AiContext) {
  const { amount, parties } = reading;
  const open = (invoice: Invoice) => openOf(invoice, context);
  const ofCycle = all.filter((invoice) => invoice.cycle === cycle);
  // For an asked sum of 1.000, a party with two invoices of 600 and 400 open is kept, and both
  // invoices stay in. Both ends of the range are included.
  const owing = byParty(ofCycle, open, context).filter(
    (party) => !amount || (party.amount >= amount.from && party.amount <= amount.to),
  );
  const names = new Set(owing.map(({ name }) => name));
  // Each invoice goes through byParty alone to get the same name as in the grouping above, so the
  // two can be matched.
  const found = ofCycle.filter((invoice) => byParty([invoice], open, context).some(({ name }) => names.has(name)));
  const sums = sumsOf(found, context);
  const unposted = found.filter(({ accountingMovementId }) => !accountingMovementId);
  const { open: label } = sides[cycle];
  // filter has already made a new array, so sorting in place doesn't disturb the found invoices.
  const late = found.filter(isOverdue).sort(ascending(({ dueDate }) => dueDate));
  // Of those that are all late it is said before.
  const isMixed = late.length > 0 && late.length < found.length;
  // The number of late invoices is added only where some are late and some aren't; otherwise the
  // count next to the total already tells it.
  const lateText = reading.overdue
    ? ""
    : `${overdueText(sums)}${isMixed ? ` (${counted(late.length, "fattura", "fatture")})` : ""}`;
  // Up to seven invoices, or those of named parties, are listed one by one with the earliest due
  // date first. From eight on, the list goes by party with a limit of 10, followed by the late
  // ones.
  const details =
    found.length === 0
      ? ""
      : parties.length > 0 || found.length < 8
        ? `${label[0]!.toUpperCase()}${label.slice(1)}:\n${invoiceLines(found.toSorted(ascending(({ dueDate }) => dueDate)), context, parties.length !== 1)}`
        : [
            `${label[0]!.toUpperCase()}${label.slice(1)}, per importo:${listOf(owing, ({ name, amount, count }) => `${name} ${formatEuro(amount)} (${counted(count, "fattura", "fatture")})`, "altri", 10)}`,
            late.length > 0 && `Scadute, dalla piu vecchia:\n${invoiceLines(late, context)}`,
          ]
            .filter(Boolean)
            .join("\n");
  // Open sums on invoices not yet posted are pointed out separately, because the accounts don't
  // show them yet.
  const ofUnposted =
    unposted.length > 0 &&
    `${formatEuro(sumMoney(unposted, open))} sono su fatture ancora da registrare in contabilita.`;
  // Who it is stands first where it is asked for.
  const owner = context.companyCount > 1 || !askedFor(reading) ? splitOf(reading, cycle, context) : undefined;
  return {
    cycle,
    label,
    open: sums.open,
    split: owner
      ? splitText(
          found,
          owner,
          (those) => sumMoney(those, open),
          ({ dueDate }) => dueDate,
        )
      : "",
    figure:
      found.length > 0
        ? `${formatEuro(sums.open)} (${counted(found.length, "fattura", "fatture")})${lateText}.`
        : "niente.",
    details: [details, ofUnposted].filter(Boolean).join("\n"),
  };
}
