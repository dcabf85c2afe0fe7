import { isEconomicallyRelevantInvoice } from "../../../../shared/amounts";
import type { Invoice, InvoiceCycle } from "../../../../shared/contracts";
import { todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { documentName } from "../../../../shared/invoices";
import { descending } from "../../../../shared/lists";
import { exceeds, sumMoney } from "../../../../shared/money";
import { closeSentence } from "../../../../shared/text";
import { invoiceCounterpartyName } from "../../common/counterparties";
import type { AiContext } from "../context";
import { type AskedPeriod, isWithin, ofMonths, thisYear, usualYear } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { plainText } from "../reading/words";
import { formatIsoDate } from "../text";
import type { Answer, Answering } from "./answer";
import { takingsText } from "./books";
import { isInBound, totalBound } from "./comparison";
import { aheadText, conditionsOf, eachByName, owing, pickFrom, sides } from "./dealings";
import { documentsAnswer } from "./documents";
import {
  cyclesWith,
  fitting,
  inTime,
  invoiceLines,
  listOf,
  overdueText,
  readLine,
  splitOf,
  splitText,
  sumsOf,
  whoOf,
} from "./invoices";
import { anybodyText, doneLead } from "./lead";
import { openInvoice } from "./one-invoice";
import { openAnswer } from "./open-invoices";
import { overTime, yearOf } from "./over-time";
import { professionalLine } from "./parts";
import { asksYesOrNo, existsVerdict, paidVerdict } from "./verdict";

// What was collected or paid on invoices.

/** "Quante pagate?" after the invoices of the usual year is about these. */
function ofThoseTold(reading: Reading): Reading {
  const { time, itself, before, text } = reading;
  const isOfThem =
    !time &&
    itself &&
    !before?.time &&
    /^(?:sales|purchases)$/.test(before?.topic ?? "") &&
    !/\bultim/.test(before!.text);
  return isOfThem && /\b(?:quante|queste|quelle)\b/.test(plainText(text))
    ? {
        ...reading,
        by: "issue",
        time: { period: before!.parties.length > 0 ? yearOf(before!) : thisYear(), preposition: "del", isUntil: false },
      }
    : reading;
}

/** What was collected or paid on invoices in some time. */
export function paymentsAnswer(side: InvoiceCycle): Answering {
  return (given, context) => {
    const whole = ofThoseTold(given);
    const reading = totalBound(whole) ? { ...whole, amount: undefined } : whole;
    const [cycle] = cyclesWith(reading, context, side) as [InvoiceCycle];
    // "Quanto incasso a dicembre" is what is still to come.
    if (reading.time && reading.time.period.from > todayUtc()) return openAnswer(cycle)(reading, context);
    const isOfSum = reading.amount !== undefined && reading.amount.from === reading.amount.to;
    return isOfSum
      ? invoiceOfSum(cycle, reading, context)
      : paymentsTold(paymentsFound(cycle, reading, context), whole, context);
  };
}

/** Who looks for a sum that has come or gone looks for the invoice that it belongs to. */
function invoiceOfSum(cycle: InvoiceCycle, reading: Reading, context: AiContext): Answer {
  const those = inTime(fitting(context.invoices, reading, context), reading.time?.period, "issue");
  const sums = sumsOf(those, context);
  const verdict = paidVerdict(reading, { ...sums, paid: sums.total - sums.open });
  // "Ieri e arrivato un bonifico da 584,10" is for an invoice of any time.
  const search = sums.count > 0 ? reading : { ...reading, time: undefined, dueTime: undefined };
  return { ...documentsAnswer(cycle)(search, context), verdict };
}

interface Payment {
  date: string;
  amount: number;
  invoice: Invoice;
}

interface Payments {
  cycle: InvoiceCycle;
  reading: Reading;
  period?: AskedPeriod;
  /** Whether those are meant that were paid on the invoices of the time, and not then. */
  isOfInvoices: boolean;
  /** The invoices that they belong to, or the only one that is asked about. */
  invoices: Invoice[];
  only?: Invoice;
  /** On these invoices at any time, in the time that is asked for, and of those what was picked. */
  all: Payment[];
  paid: Payment[];
  shown: Payment[];
}

function paymentsFound(cycle: InvoiceCycle, reading: Reading, context: AiContext): Payments {
  const { time, parties, pick } = reading;
  const isOfParty = parties.length > 0 && !time;
  const period = time?.period ?? (reading.each ? yearOf(reading) : isOfParty || pick ? undefined : thisYear());
  const ofCycle = fitting(context.invoices, { ...reading, overdue: undefined }, context).filter(
    (invoice) => invoice.cycle === cycle,
  );
  // "Ha pagato l'ultima fattura?" is about that invoice, "l'ultimo incasso" about the money.
  const only =
    pick && /\b(?:fattura|bolletta)\b/.test(reading.plain)
      ? pickFrom(ofCycle.filter(isEconomicallyRelevantInvoice), pick)
      : undefined;
  const isOfInvoices = areOfItsInvoices(reading);
  const own = only ? [only] : ofCycle;
  const invoices = isOfInvoices ? inTime(own, period, "issue") : own;
  const all = invoices
    .flatMap((invoice) => (context.payments.get(invoice.id) ?? []).map((payment) => ({ ...payment, invoice })))
    .sort(descending(({ date }) => date));
  const paid = all.filter(({ date }) => isOfInvoices || !period || isWithin(period, date));
  const inOrder = pick === "largest" ? paid.toSorted(descending(({ amount }) => amount)) : paid;
  const shown = pick === "latest" || pick === "largest" ? inOrder.slice(0, 1) : paid;
  return { cycle, reading, period, isOfInvoices, invoices, only, all, paid, shown };
}

/**
 * "Quanto ho fatturato? E incassato?" asks for the money of that time, "e di queste?" for that of its invoices. "Mi ha pagato
 * settembre?" is about the invoice of September, and so are "ha incassato tutto il 2026?", "mi ha dato i soldi di marzo?".
 */
function areOfItsInvoices(reading: Reading): boolean {
  const { time, parties, by, plain } = reading;
  if (!time) return false;
  const said = plainText(reading.text);
  const isPaidTime =
    (parties.length > 0 && /^(?:di|del|dell)$/.test(time.preposition) && asksYesOrNo(reading)) ||
    (by === "issue" && /^(?:pagat|saldat)/.test(time.preposition)) ||
    /\b(?:pagat|saldat|incassat)\w* tutt\w+\b(?! e\b| i (?:\w+ )?client)/.test(said);
  const namesThem =
    reading.accounts.length > 0 ||
    /\b(fattur[ae]\b|bollett)/.test(plain) ||
    /\b(?:ne|quante|quest[ei]|quell[ei](?! d))\b/.test(said);
  return isPaidTime || (by === "issue" && namesThem);
}

function paidIn(period: AskedPeriod, { all }: Payments): { net: number; total: number } {
  const then = all.filter(({ date }) => isWithin(period, date));
  const sum = sumMoney(then, ({ amount }) => amount);
  return { net: sum, total: sum };
}

/** Whether somebody or something is named, of whom it is told what is left, too. */
function isOfSomething({ reading, isOfInvoices }: Payments): boolean {
  return isOfInvoices || reading.parties.length + reading.accounts.length + reading.unknown.length > 0;
}

function paymentsTold(found: Payments, whole: Reading, context: AiContext): Answer {
  const { cycle, reading, period, isOfInvoices, invoices, only, paid, shown } = found;
  const bound = totalBound(whole);
  const told = period && overTime(bound ? whole : reading, period, (part) => paidIn(part, found), context);
  const named = told ? undefined : eachByName(paid, reading, context);
  const heldTogether = told ?? named;
  const sum = sumMoney(shown, ({ amount }) => amount);
  const open = sumsOf(invoices, context);
  const isNamed = isOfSomething(found);
  // Whoever names a time asks whether something was paid then; for which month a rent was, that doesn't tell.
  const isOfTime = reading.time !== undefined && !isOfInvoices;
  const isTold = (only || (isNamed && !reading.pick)) && !(isOfTime && reading.accounts.length > 0);
  const amounts = isOfTime ? { open: exceeds(sum, 0) ? 0 : 1, overdue: 1 } : open;
  const isPaid = heldTogether || bound || !isTold ? undefined : paidVerdict(reading, { ...amounts, paid: sum });
  // Who hears "no" wants to know what is missing, not what has come.
  const missing = isPaid?.startsWith("No") && !isOfTime ? owing(invoices, context) : [];
  const isNone = isNamed && invoices.length === 0;
  const verdict = () =>
    anybodyText(shown, cycle, reading, context) ??
    doneLead(shown, cycle, reading, context) ??
    isPaid ??
    existsVerdict(reading, shown.length);
  const figure = heldTogether?.said ?? formatEuro(sum);
  const beside = told ? leftText(found, context) : `${yearText(found, sum)}${leftText(found, context)}`;
  const others = told ? "" : `${taxText(found, context)}${takingsOf(found, context)}`;
  return {
    verdict: heldTogether
      ? heldTogether.verdict
      : bound
        ? isInBound(bound, sum, reading)
        : isNone
          ? undefined
          : verdict(),
    said:
      isNone && !told
        ? closeSentence(
            readLine(
              isOfInvoices ? period?.label : undefined,
              "nessuna fattura",
              ...conditionsOf(reading),
              whoOf(reading, cycle),
            ),
          )
        : missing.length > 0
          ? missingText(missing, sum, found, context)
          : `${labelOf(found, told ? told.label : period?.label)}: ${figure}${dayText(found, context)}${beside}.${others}${ownersText(found, context)}`,
    amount: told?.change ?? sum,
    parts: {
      situation:
        missing.length > 0
          ? `\n${invoiceLines(missing, context, reading.parties.length !== 1)}`
          : told?.lines || linesOf(shown, context) || "nessun movimento registrato.",
      missing: "Contano incassi e pagamenti registrati sulle fatture; F24, scontrini e altre uscite sono a parte.",
      action:
        missing.length > 0
          ? `In "Partite aperte" registra ${cycle === "attiva" ? "l'incasso" : "il pagamento"}, se e gia avvenuto.`
          : 'Apri "Spese, F24 e banca" per i movimenti di cassa e banca.',
      professional: professionalLine(context, isNamed && exceeds(open.overdue, 0)),
    },
    actions: missing.length === 1 ? [openInvoice(missing[0]!)] : undefined,
  };
}

function labelOf({ cycle, reading, only, isOfInvoices }: Payments, when: string | undefined): string {
  const { settled } = sides[cycle];
  const { pick } = reading;
  const what = only
    ? `${settled} sulla fattura ${documentName(only)} del ${formatIsoDate(only.issueDate)}`
    : `${pick === "latest" ? `ultimi ${settled}` : settled}${pick === "largest" ? ", il piu alto" : ""}${isOfInvoices ? " sulle fatture di quel periodo" : ""}`;
  return readLine(when, what, ...conditionsOf(reading), whoOf(reading, cycle));
}

/** " il 03/11/2026, Rossi": the only payment that is asked for. */
function dayText({ reading, shown }: Payments, context: AiContext): string {
  const [one] = reading.pick ? shown : [];
  if (!one) return "";
  const who = reading.parties.length === 1 ? "" : `, ${invoiceCounterpartyName(context, one.invoice)}`;
  return ` il ${formatIsoDate(one.date)}${who}`;
}

/** What is still open on the same invoices. */
function leftText(found: Payments, context: AiContext): string {
  if (!isOfSomething(found)) return "";
  const open = sumsOf(found.invoices, context);
  const { open: stillOpen } = sides[found.cycle];
  return exceeds(open.open, 0)
    ? `; ancora ${stillOpen} ${formatEuro(open.open)}${overdueText(open)}${aheadText(found.invoices, context)}`
    : `; non resta niente ${stillOpen}`;
}

/** All that somebody was ever paid may be more than one thinks of, and at the beginning of a year the last one tells more. */
function yearText(found: Payments, sum: number): string {
  const { reading, period } = found;
  const inYear = paidIn(thisYear(), found).net;
  const isOfYears = reading.parties.length > 0 && !reading.time && !reading.pick;
  if (isOfYears && exceeds(inYear, 0) && exceeds(sum, inYear))
    return `, di cui ${formatEuro(inYear)} nel ${thisYear().label}`;
  const isNewYear = period?.label === thisYear().label && usualYear().label !== period.label;
  if (isOfSomething(found) || reading.time || !isNewYear) return "";
  const lastYear = ofMonths(Number(todayUtc().slice(0, 4)) - 1, 1, 12);
  return `; nel ${lastYear.label} ${formatEuro(paidIn(lastYear, found).net)}`;
}

/** Whether all money is meant that has come or gone, and not only that of invoices. */
function isOfAll(found: Payments): boolean {
  const { pick, plain } = found.reading;
  return !isOfSomething(found) && !pick && !/\b(?:client|fornitor|fattur|bollett)/.test(plain);
}

function takingsOf(found: Payments, context: AiContext): string {
  return isOfAll(found) && found.cycle === "attiva" && found.period ? takingsText(found.period, context) : "";
}

/** Money goes out for taxes, too. */
function taxText(found: Payments, { f24Items }: AiContext): string {
  const { cycle, reading, period, isOfInvoices } = found;
  if (!isOfAll(found) || cycle !== "passiva" || !reading.time || isOfInvoices) return "";
  const forms = f24Items.filter(({ paidAt }) => paidAt && isWithin(period!, paidAt));
  const taxes = sumMoney(forms, ({ amount }) => amount);
  return exceeds(taxes, 0) ? ` Tributi pagati con F24: ${formatEuro(taxes)}.` : "";
}

/** Whose they are, where several are asked about. */
function ownersText({ cycle, reading, period, shown }: Payments, context: AiContext): string {
  const owner = reading.pick ? undefined : splitOf(reading, cycle, context);
  if (!owner) return "";
  const sumOf = (those: Payment[]) => sumMoney(those, ({ amount }) => amount);
  return splitText(
    shown,
    ({ invoice }) => owner(invoice),
    sumOf,
    ({ date }) => date,
    period,
  );
}

function missingText(missing: readonly Invoice[], sum: number, found: Payments, context: AiContext): string {
  const { cycle, reading, period, isOfInvoices, invoices } = found;
  const { settled, open: stillOpen } = sides[cycle];
  const open = sumsOf(invoices, context);
  const label = readLine(
    period?.label,
    `${stillOpen}${isOfInvoices ? " sulle fatture di quel periodo" : ""}`,
    ...conditionsOf(reading),
    whoOf(reading, cycle),
  );
  const which =
    missing.length > 3
      ? ""
      : ` (${missing.length === 1 ? "fattura" : "fatture"} ${missing.map(documentName).join(", ")})`;
  const paid = exceeds(sum, 0) ? `; ${settled} ${formatEuro(sum)}` : "";
  return `${label}: ${formatEuro(open.open)}${overdueText(open)}${aheadText(invoices, context)}${which}${paid}.`;
}

function linesOf(payments: readonly Payment[], context: AiContext): string {
  return listOf(
    payments,
    ({ date, amount, invoice }) =>
      `${formatEuro(amount)} il ${formatIsoDate(date)}, fattura ${documentName(invoice)} ${invoiceCounterpartyName(context, invoice)}`,
    "altri",
    12,
  );
}
