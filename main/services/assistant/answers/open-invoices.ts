import type { Invoice, InvoiceCycle } from "../../../../shared/contracts";
import { todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { documentName } from "../../../../shared/invoices";
import { ascending } from "../../../../shared/lists";
import { exceeds, roundMoney, sumMoney } from "../../../../shared/money";
import { closeSentence, counted } from "../../../../shared/text";
import type { AiContext } from "../context";
import { isOverdue } from "../open-work";
import { bothWays } from "../reading/dealings";
import { type AskedPeriod, isWithin } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { ofOneOrOther } from "../reading/references";
import { plainText } from "../reading/words";
import { type Answering, placeOf } from "./answer";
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
  const areBoth = () => / e /.test(plain) && fitting(context.invoices, reading, context).length === 0;
  const isMeant =
    parties.length > 0 ? ofOneOrOther.test(plain) || areBoth() : /\b(?:con|a) (?:loro|lui|lei)\b/.test(plainText(text));
  if (!isMeant) return reading;
  const ids = new Set(fitting(context.invoices, { ...reading, parties: [] }, context).map((one) => one.customerId));
  const senders = context.customers.filter((one) => ids.has(one.id) && !parties.includes(one));
  return { ...reading, accounts: [], parties: [...parties, ...senders] };
}

const ofLate = /\bnon (?:mi |ci )?pagan?o?\b|\bsubito\b|\burgent\w+\b/;

function isLateOn(invoice: Invoice, cycles: readonly InvoiceCycle[], context: AiContext): boolean {
  return cycles.includes(invoice.cycle) && isOverdue(invoice) && exceeds(openOf(invoice, context), 0);
}

function isAheadOn(period: AskedPeriod | undefined, by: Reading["by"]): boolean {
  return period !== undefined && by === "due" && period.to >= todayUtc();
}

/** What is still to be collected or paid, with whom, and what of it is late. */
export function openAnswer(...asked: InvoiceCycle[]): Answering {
  return (asIs, context) => {
    const given = withPartiesOfThings(asIs, context);
    // Who doesn't pay, and whom one has to pay at once, is a question on what is late.
    const isOfLate = !given.overdue && !given.time && ofLate.test(plainText(given.text));
    const lateOnly: Reading = { ...given, overdue: { days: 1 } };
    const hasLate =
      isOfLate && fitting(context.invoices, lateOnly, context).some((one) => isLateOn(one, asked, context));
    const reading = hasLate ? lateOnly : given;
    const cycles = asked.length === 1 ? cyclesWith(reading, context, asked[0]!) : asked;
    const { overdue } = reading;
    const day = cycles.length === 1 ? standingDay(reading) : undefined;
    if (day) return stoodAnswer(day, cycles[0]!, reading, context);
    const { period, by } = timeOfOpen(reading);
    const isUntil = by === "due" && reading.dueTime?.isUntil === true;
    // Where no invoices are named, an amount is what somebody owes.
    const isOfInvoices = /\b(fattur|bollett|document)/.test(reading.plain);
    const owed = isOfInvoices ? undefined : reading.amount;
    // "Rossi mi deve 1000 euro?" is held against all that he owes.
    const isOfSum = owed !== undefined && asksYesOrNo(reading) && !/\b(?:qualc|nessun)/.test(reading.plain);
    const all = fitting(context.invoices, { ...reading, amount: isOfInvoices ? reading.amount : undefined }, context);
    // What is late is to be paid this week, too.
    const isNow = period !== undefined && isWithin(period, todayUtc()) && !/\bscad/.test(reading.plain);
    const isToCome = reading.pick === "next" || reading.isAhead;
    const isOwed = (invoice: Invoice) =>
      cycles.includes(invoice.cycle) &&
      !(isToCome && isOverdue(invoice)) &&
      exceeds(openOf(invoice, context), 0) &&
      (!period ||
        inTime([invoice], period, by).length > 0 ||
        (by === "due" && isUntil && invoice.dueDate <= period.to) ||
        (by === "due" && isOverdue(invoice) && invoice.cycle === "passiva" && isNow));
    // What never was bought is not "a posto".
    const isOfThing = reading.accounts.length + reading.unknown.length > 0;
    if (
      isOfThing &&
      fitting(context.invoices, { ...reading, overdue: undefined, amount: undefined }, context).length === 0
    )
      return {
        said: closeSentence(readLine("nessuna fattura nei dati", ...conditionsOf(reading), whoOf(reading, cycles[0]!))),
      };
    const openThen = all.filter(isOwed);
    const one = reading.pick && pickFrom(openThen, reading.pick);
    const found = one ? [one] : openThen;
    // "Rossi deve 2.000 euro, vero?" is answered by what he owes.
    const shown = { ...reading, amount: isOfSum || reading.parties.length > 0 ? undefined : owed };
    const texts = cycles.map((cycle) => openOn(cycle, found, shown, context));
    // "2464,40 a chi li devo?" may be one of several invoices.
    const isSum = owed !== undefined && owed.from === owed.to && !isOfSum && reading.parties.length === 0;
    if (isSum && texts.every((text) => text.open === 0) && fitting(context.invoices, reading, context).length > 0)
      return documentsAnswer(cycles[0]!)(reading, context);
    const count = (cycle: InvoiceCycle) => found.filter((invoice) => invoice.cycle === cycle).length;
    const situation = [
      cycles.length > 1 &&
        `Nei dati visibili risultano ${found.length} fatture aperte compatibili con la richiesta (${count("attiva")} da incassare e ${count("passiva")} da pagare).`,
      ...texts.map(({ details }) => details),
    ].filter(Boolean);
    const timeText =
      period &&
      `${by === "due" ? "in scadenza: " : /^dal? /.test(period.label) ? "fatture " : "fatture di "}${isUntil ? dueText(reading.dueTime!) : period.label}`;
    const partText = reading.isPartly && "pagate solo in parte";
    const lateText =
      reading.pick === "next"
        ? undefined
        : isToCome
          ? "non ancora scadute"
          : overdue && (overdue.days > 1 ? `scadute da almeno ${overdue.days} giorni` : "scadute");
    // One of both sides is on one of them.
    // Where only one side has something open, the other is no news.
    const onSides = texts.filter(({ cycle }) => count(cycle) > 0);
    const told = one ? texts.filter(({ cycle }) => cycle === one.cycle) : onSides.length > 0 ? onSides : texts;
    const isOver = period !== undefined && by === "due" && period.to < todayUtc();
    const said = told.map(
      ({ cycle, label, figure, split }) =>
        `${readLine(timeText, lateText && `fatture ${lateText}`, partText, one && `la fattura ${openPicked[reading.pick!]}`, isOver ? `ancora ${label}` : label, ...conditionsOf(owed ? shown : reading), one ? undefined : whoOf(reading, cycle))}: ${one ? `${oneLine(one, context)}, ${standingOf(one, context)}.` : figure}${split}`,
    );
    const isLate = found.some(isOverdue);
    // "E deve incassare qualcosa?" after what is late: what isn't late yet is told, too.
    const { itself: own, before } = reading;
    const isOther = own && !own.overdue && reading.topic !== before?.topic;
    const toCome =
      overdue && !period && !one && (found.length === 0 || isOther)
        ? fitting(context.invoices, { ...reading, overdue: undefined, amount: undefined }, context).filter(
            (invoice) => cycles.includes(invoice.cycle) && !isOverdue(invoice) && exceeds(openOf(invoice, context), 0),
          )
        : [];
    const toComeText =
      toCome.length > 0
        ? ` Non ancora scaduti: ${formatEuro(sumMoney(toCome, (invoice) => openOf(invoice, context)))}${aheadText(toCome, context)}.`
        : "";
    // What is late comes in then as well, if it comes.
    const isAhead = !one && (reading.pick === "next" || (isAheadOn(period, by) && cycles.join() === "attiva"));
    const earlier = isAhead
      ? all.filter((invoice) => cycles.includes(invoice.cycle) && isOverdue(invoice) && !found.includes(invoice))
      : [];
    const lateBefore = sumMoney(earlier, (invoice) => openOf(invoice, context));
    const [first, second] = cycles.map((cycle) =>
      sumMoney(
        found.filter((invoice) => invoice.cycle === cycle),
        (invoice) => openOf(invoice, context),
      ),
    );
    const difference = roundMoney((first ?? 0) - (second ?? 0));
    const more =
      second !== undefined && /\bpiu\b/.test(reading.plain) && !reading.pick && !overdue
        ? `${difference < 0 ? "Di piu da pagare" : "Di piu da incassare"}, ${formatEuro(Math.abs(difference))} di differenza`
        : undefined;
    const isOfAll = second !== undefined && reading.parties.length + reading.accounts.length === 0 && !one;
    const isBalance = isOfAll && isAheadOn(period, by) && bothWays.test(reading.plain);
    const side = cycles.length === 1 ? cycles[0] : onSides.length === 1 ? onSides[0]!.cycle : undefined;
    const shares = found
      .filter(({ cycle }) => cycle === (side ?? cycles[0]))
      .map((invoice) => ({ invoice, amount: openOf(invoice, context), date: invoice.dueDate }));
    const named = cycles.length === 1 ? eachByName(shares, reading, context) : undefined;
    const unsent = all.filter(
      ({ cycle, state, sdiState }) =>
        cycles.includes(cycle) &&
        cycle === "attiva" &&
        sdiState === "non_inviata" &&
        !["bozza", "archiviata"].includes(state),
    );
    const { open, overdue: late } = sumsOf(
      found.filter(({ cycle }) => cycles.includes(cycle)),
      context,
    );
    return {
      verdict: owed
        ? isOfSum
          ? isInBound(owed, open, reading)
          : undefined
        : (more ??
          named?.verdict ??
          (side && !(period && exceeds(late, 0)) ? anybodyText(shares, side, reading, context) : undefined) ??
          (side ? openLead(shares, side, reading, context) : undefined) ??
          allLateVerdict(reading, found.length, context) ??
          owedVerdict(reading, open) ??
          (isToCome || (overdue && !exceeds(open, 0))
            ? undefined
            : paidVerdict(reading, { paid: 1, open, overdue: late }))),
      said: isBalance
        ? `${readLine(period!.label)}: ${balanceAhead(reading, context)}.`
        : said.join("\n") +
          (named ? ` ${named.said}.` : "") +
          toComeText +
          (exceeds(lateBefore, 0) ? ` Gia scaduti da prima: ${formatEuro(lateBefore)}.` : ""),
      amount: owed ? sumMoney(texts, (text) => text.open) : open,
      parts: {
        situation: situation.join("\n") || "Non risultano fatture aperte compatibili nei dati visibili.",
        missing:
          unsent.length > 0
            ? `${counted(unsent.length, "fattura ancora da inviare non conta", "fatture ancora da inviare non contano")}: ${unsent.map((invoice) => `${documentName(invoice)} ${formatEuro(invoice.totale)}`).join(", ")}.`
            : found.length > 0
              ? "Prima di confermare verifica fattura, residuo, data, conto banca/cassa ed eventuale rata."
              : "Bozze, documenti da inviare e scartati non contano ancora.",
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
  };
}

const ofMovement = /\b(?:scad|pag|sald|incass|versa|arriv|entr|esc|usc|chiam|sollecit)/;

/** "Sono tutte scadute?" */
function allLateVerdict(reading: Reading, late: number, context: AiContext): string | undefined {
  const said = plainText(reading.text);
  if (!reading.overdue || !/\btutt[eio] (?:gia )?scadut|\bscadut\w tutt/.test(said) || !asksYesOrNo(reading))
    return undefined;
  const all = fitting(context.invoices, { ...reading, overdue: undefined }, context);
  const open = all.filter((invoice) => exceeds(openOf(invoice, context), 0)).length;
  return open === late ? "Si" : `No, ${late} su ${open}`;
}

/** "Fatture di novembre non pagate" were issued then, "da pagare a novembre" fall due then. */
function timeOfOpen({ time, dueTime, by, text }: Reading): { period?: AskedPeriod; by: Reading["by"] } {
  const period = (by === "due" ? dueTime : time)?.period;
  // "Crediti verso clienti oggi" is how they stand, "cosa incasso oggi" what falls due.
  const isStanding = period?.from === todayUtc() && period.to === todayUtc() && !ofMovement.test(plainText(text));
  return { period: isStanding ? undefined : period, by };
}

function openOn(cycle: InvoiceCycle, all: Invoice[], reading: Reading, context: AiContext) {
  const { amount, parties } = reading;
  const open = (invoice: Invoice) => openOf(invoice, context);
  const ofCycle = all.filter((invoice) => invoice.cycle === cycle);
  const owing = byParty(ofCycle, open, context).filter(
    (party) => !amount || (party.amount >= amount.from && party.amount <= amount.to),
  );
  const names = new Set(owing.map(({ name }) => name));
  const found = ofCycle.filter((invoice) => byParty([invoice], open, context).some(({ name }) => names.has(name)));
  const sums = sumsOf(found, context);
  const unposted = found.filter(({ accountingMovementId }) => !accountingMovementId);
  const { open: label } = sides[cycle];
  const late = found.filter(isOverdue).sort(ascending(({ dueDate }) => dueDate));
  // Of those that are all late it is said before.
  const isMixed = late.length > 0 && late.length < found.length;
  const lateText = reading.overdue
    ? ""
    : `${overdueText(sums)}${isMixed ? ` (${counted(late.length, "fattura", "fatture")})` : ""}`;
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
