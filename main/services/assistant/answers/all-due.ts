/*
 * Gathers what is open and due for the question's time (supplier invoices, taxes and other
 * calendar duties) and turns it into an answer. dueAnswer has dueFound read the context once; the
 * AllDue it gets back feeds the verdict, the sentence and the listed lines, so that these rest on
 * the same figures. Customers' invoices are collected beside them and can change the verdict, but
 * they don't enter the total. The context is read and not changed.
 */
import type { FiscalDeadline, Invoice, InvoiceCycle } from "../../../../shared/contracts";
import { todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { documentName } from "../../../../shared/invoices";
import { ascending, groupBy } from "../../../../shared/lists";
import { exceeds } from "../../../../shared/money";
import { invoiceCounterpartyName } from "../../common/counterparties";
import type { AiContext } from "../context";
import { isOverdue, openDeadlines, openF24 } from "../open-work";
import type { Reading } from "../reading/reading";
import { hasModule } from "../roles";
import { formatIsoDate } from "../text";
import { type Answer, placeOf } from "./answer";
import {
  besideCalendar,
  dueText,
  interestText,
  isDueBy,
  isPassed,
  isTaxDueBy,
  nextAfter,
  owedText,
  type TaxPayment,
  taxesBy,
  taxSum,
  toSendText,
  unknownAmount,
  withLate,
} from "./due";
import { invoiceLines, listOf, openOf, openSum, readLine, splitText } from "./invoices";
import { askedFor, namesText } from "./lead";
import { professionalLine } from "./parts";
import { owedVerdict, paidVerdict } from "./verdict";

// All that is to be paid by some day: suppliers, taxes, and what else the calendar asks for.

/** What is late is listed in full where it was asked for. */
const mostLate = 5;

/** What falls due then, one by one; what is late besides is shorter. Of several clients each is one line. */
function openText(
  title: string,
  invoices: readonly Invoice[],
  { overdue, dueTime }: Reading,
  context: AiContext,
): string {
  const sum = (those: readonly Invoice[]) => openSum(those, context);
  if (context.companyCount > 1) {
    // A company that the context doesn't hold is shown by its id, so its invoices still get a
    // line.
    const ownerOf = ({ companyId }: Invoice) => context.companies.get(companyId)?.ragioneSociale ?? companyId;
    return `${title} ${formatEuro(sum(invoices))}:${splitText(invoices, ownerOf, sum, ({ dueDate }) => dueDate)}`;
  }
  const late = invoices.filter(isOverdue);
  const ahead = invoices.filter((invoice) => !isOverdue(invoice));
  // One block with one sum does where all are late, none is, or the late ones were asked for.
  // Otherwise there are two: with 700 ahead and 300 late the title stands before 700, and 300
  // follows under its own heading.
  if (overdue || ahead.length === 0 || late.length === 0) {
    // If something is late here and wasn't asked for, nothing is ahead, so the cut to five falls
    // on late invoices alone. In the other cases no limit is passed.
    const most = dueTime && !overdue && late.length > 0 ? mostLate : undefined;
    return `${title} ${formatEuro(sum(invoices))}:\n${invoiceLines(invoices, context, true, most)}`;
  }
  return [
    `${title} ${formatEuro(sum(ahead))}:\n${invoiceLines(ahead, context)}`,
    `Gia scaduti ${formatEuro(sum(late))}:\n${invoiceLines(late, context, true, mostLate)}`,
  ].join("\n");
}

export function dueAnswer(reading: Reading, context: AiContext): Answer {
  const { dueTime, overdue, amount } = reading;
  const all = dueFound(reading, context);
  const { toPay, taxes, total, late, lines } = all;
  // Worked out where a time was asked for and nothing found is late. Otherwise the late sums are
  // in the total already and would be told twice. With an amount in the question it stays 0, which
  // also drops its sentence below.
  const before = dueTime && !overdue && late.length === 0 && !amount ? lateBefore(reading, context) : 0;
  // A part that doesn't apply is passed as false or undefined. "non ancora scaduti" is left out
  // for a time that begins after today, as nothing in it can be late yet.
  const label = readLine(
    overdue ? "scaduti" : reading.isAhead && !(dueTime && dueTime.period.from > todayUtc()) && "non ancora scaduti",
    dueTime && dueText(dueTime),
    dueTime && dueTime.period.to < todayUtc() ? "ancora da pagare" : "da pagare",
    hasModule(context, "cash") ? "fornitori e F24" : "solo fornitori",
  );
  // The time is taken out of the copied reading, so that what comes after it can be found. Without
  // the cash module no tax may be told, hence the empty list.
  const later = hasModule(context, "cash")
    ? [...openF24(context), ...besideCalendar({ ...reading, dueTime: undefined }, context)]
    : [];
  const next = overdue || amount ? "" : nextAfter(reading, later, taxes.length + toPay.length === 0, context);
  // Declarations are told where the question is neither about money nor about a certain amount,
  // the same condition under which dueFound lists other duties.
  const toSend = asksForMoney(reading) || amount ? "" : toSendText(reading, context);
  return {
    verdict: verdictOnDue(all, reading, context),
    said: `${label}: ${amountsText(all, reading, context)}.${next}${toSend}${dueTime ? "" : interestText(context)}`,
    amount: total,
    parts: {
      situation: lines.join("\n") || "non risultano pagamenti o scadenze aperte nei dati visibili.",
      missing: hasModule(context, "cash")
        ? `${exceeds(before, 0) ? `Gia scaduti da prima, e a parte: ${formatEuro(before)}. ` : ""}Le date fiscali vanno confrontate con regime, proroghe e documenti del periodo; gli importi cambiano con i documenti non ancora registrati.`
        : "F24 e tributi non sono visibili con il tuo ruolo: qui contano solo le fatture.",
      action:
        lines.length > 0
          ? "Parti da cio che e gia scaduto e registra ogni pagamento quando e avvenuto."
          : "Chiedi le prossime scadenze per vedere quelle piu vicine.",
      professional: professionalLine(context, late.length > 0 || exceeds(before, 0)),
    },
    actions: [placeOf("open-items", "Apri partite aperte", "cash", context)],
  };
}

/** Who asks for money asks for no declaration. */
export function asksForMoney({ plain }: Reading): boolean {
  // Beginnings of words are tested: "pag" finds pagare, pagato and pagamenti. A match takes
  // customers' invoices and other duties out of dueFound.
  return /\b(pag|vers|sald|uscit|esc|soldi|tirar)/.test(plain);
}

interface AllDue {
  toPay: Invoice[];
  toCollect: Invoice[];
  taxes: TaxPayment[];
  /** Of the taxes those that haven't passed without an amount. */
  known: TaxPayment[];
  /**
   * Supplier invoices and taxes together; an overdue tax without an amount isn't among them.
   */
  late: (Invoice | TaxPayment)[];
  /**
   * A part of the total and not an addition to it: 1000 in all with 300 late means that 700 is
   * still ahead.
   */
  lateAmount: number;
  total: number;
  /** Whether nothing falls due in the time itself: "cosa scade oggi?" is not what was due before. */
  isNone: boolean;
  lines: string[];
}

function isThen({ dueDate }: { dueDate: string }, { dueTime }: Reading): boolean {
  // Just the beginning of the period is compared, as ISO text. With "until" or without a time
  // there is no beginning that could shut anything out.
  return !dueTime || dueTime.isUntil || dueDate >= dueTime.period.from;
}

function dueFound(reading: Reading, context: AiContext): AllDue {
  const { amount } = reading;
  // The upper end takes in the cents: asked for 100, it finds 100.50 but not 101. For invoices it
  // is what is still open that is compared, not their full total.
  const isAmount = (euro: number) => !amount || (euro >= amount.from && euro <= amount.to + 0.99);
  const onlyMoney = asksForMoney(reading);
  // The filter makes a new array, so sorting it leaves the order of the context's invoices alone.
  // An invoice with nothing left to pay drops out, whatever its date.
  const openOn = (cycle: InvoiceCycle) =>
    context.invoices
      .filter((invoice) => {
        const open = openOf(invoice, context);
        return invoice.cycle === cycle && isAmount(open) && isDueBy(invoice, reading) && exceeds(open, 0);
      })
      .sort(ascending(({ dueDate }) => dueDate));
  const [toPay, toCollect] = [openOn("passiva"), onlyMoney ? [] : openOn("attiva")];
  const taxes = taxesBy(reading, context).filter((item) => isAmount(item.amount));
  // What has passed without an amount gets no line and doesn't count for the verdict, but it stays
  // in taxes.
  const known = taxes.filter((item) => !isPassed(item));
  const others = onlyMoney || amount ? [] : otherDuties(reading, context);
  // The order here is the one in which the blocks are read. Blocks without content are false or
  // empty and are filtered out; if none is left, dueAnswer says that nothing is open.
  const lines = [
    known.length > 0 && `Tributi e contributi (F24):${owedText(known, context)}`,
    toPay.length > 0 && openText("Fornitori, da pagare", toPay, reading, context),
    toCollect.length > 0 && openText("Clienti, da incassare", toCollect, reading, context),
    othersText(others, context),
  ].filter((line): line is string => Boolean(line));
  // "Cosa scade oggi?" with one unpaid invoice of last week: it is in toPay and in the total, but
  // it falls before the period, so isNone is true and the sentence begins with "niente".
  return {
    toPay,
    toCollect,
    taxes,
    known,
    late: [...toPay, ...taxes.filter((item) => exceeds(item.amount, 0))].filter(isOverdue),
    lateAmount: openSum(toPay.filter(isOverdue), context) + taxSum(taxes.filter(isOverdue)),
    total: openSum(toPay, context) + taxSum(taxes),
    isNone: /\bscad\w+/.test(reading.plain) && ![...toPay, ...taxes].some((item) => isThen(item, reading)),
    lines,
  };
}

/** What the calendar asks for besides payments. */
function otherDuties(reading: Reading, context: AiContext): FiscalDeadline[] {
  // Deadlines that an open F24 already covers: their payment is listed among the taxes, and a
  // second line would tell the same duty twice.
  const withF24 = new Set(openF24(context).flatMap((item) => (isTaxDueBy(item, reading) ? item.fiscalDeadlineId : [])));
  return openDeadlines(context).filter(
    (item) => isTaxDueBy(item, reading) && !withF24.has(item.id) && !isPaidWithF24(item.id, context) && !isPassed(item),
  );
}

/** Next week's payments are none of those that are late, but who pays must know of both. */
function lateBefore(reading: Reading, context: AiContext): number {
  // A copy of the reading without its time and with overdue set makes isDueBy judge the F24 as if
  // late ones had been asked for. The caller's reading stays as it is.
  const isLate = { ...reading, dueTime: undefined, overdue: { days: 1 } };
  const invoices = context.invoices.filter(({ cycle, dueDate }) => cycle === "passiva" && isOverdue({ dueDate }));
  return openSum(invoices, context) + taxSum(openF24(context).filter((item) => isDueBy(item, isLate)));
}

function amountsText(all: AllDue, { dueTime, overdue }: Reading, context: AiContext): string {
  const { taxes, known, total, lateAmount, isNone } = all;
  const unknown = taxes.find((item) => !isOverdue(item) && !exceeds(item.amount, 0));
  // This has to come before the plain total: where isNone holds, all of that total is from before
  // the time asked for, and told alone it would look as if it fell due then.
  if (isNone && exceeds(total, 0)) return `niente; gia scaduti da prima ${formatEuro(total)}`;
  if (exceeds(total, 0)) {
    const more = dueTime && unknown ? `, piu ${unknown.title} ${unknownAmount(context)}` : "";
    // Where late payments were asked for, the whole total is late, so 0 is passed and no late
    // share is split off.
    return `${withLate(total, overdue ? 0 : lateAmount)}${more}`;
  }
  if (unknown) return `${unknown.title} entro il ${formatIsoDate(unknown.dueDate)}, ${unknownAmount(context)}`;
  return known.length > 0 ? "niente con un importo" : "niente";
}

/**
 * The order of the checks decides: a question for the day comes first, then the most urgent item,
 * then money coming in, then the names of suppliers, and at last the plain yes or no.
 */
function verdictOnDue(all: AllDue, reading: Reading, context: AiContext): string | undefined {
  const { toPay, toCollect, taxes, known, total, lateAmount, isNone } = all;
  const { overdue, dueTime, plain } = reading;
  // Taxes and invoices are brought to the same fields so that they can be sorted together by due
  // date. A tax without an amount is left out, since the sentences made from this list name a sum.
  const inOrder = [
    ...taxes.filter((item) => exceeds(item.amount, 0)).map((item) => ({ ...item, euro: item.amount })),
    ...toPay.map((invoice) => ({
      dueDate: invoice.dueDate,
      title: `fattura ${documentName(invoice)} di ${invoiceCounterpartyName(context, invoice)}`,
      euro: openOf(invoice, context),
    })),
  ].sort(ascending(({ dueDate }) => dueDate));
  const [first] = inOrder;
  // "Quando scade la prossima cosa da pagare?" asks for what is still to come.
  const next = (/\bprossim/.test(plain) ? inOrder.find((item) => !isOverdue(item)) : undefined) ?? first;
  if (next && (askedFor(reading) === "when" || /\bscade (?:per )?prim/.test(plain)))
    return `${isOverdue(next) ? "Scaduto il" : "Entro il"} ${formatIsoDate(next.dueDate)}, ${next.title}, ${formatEuro(next.euro)}`;
  if (first && reading.pick === "urgent")
    return `Per prima cosa ${first.title}, ${formatEuro(first.euro)}, ${isOverdue(first) ? "scaduto il" : "entro il"} ${formatIsoDate(first.dueDate)}`;
  // What is owed is a count here unless late payments were asked for: a tax whose amount isn't
  // known yet still makes it more than nothing. Under isNone it is 0, even if older debts are
  // open.
  const isOwed =
    owedVerdict(reading, isNone ? 0 : overdue ? total : toPay.length + known.length) ??
    paidVerdict(reading, { paid: 1, open: total, overdue: lateAmount });
  // "Domani scade qualcosa?" is asked of what comes in, too.
  const comingIn = toCollect.filter((invoice) => isThen(invoice, reading) && !isOverdue(invoice));
  // With nothing to pay tomorrow but a customer's 500 falling due then, the "No" gives way to a
  // yes with those 500. Late customers' invoices don't count for this.
  if (dueTime && isOwed === "No" && comingIn.length > 0)
    return `Si, da incassare ${formatEuro(openSum(comingIn, context))}`;
  const shareOf = (invoice: Invoice) => ({ invoice, amount: openOf(invoice, context), date: invoice.dueDate });
  return askedFor(reading) === "who" && toPay.length > 0
    ? namesText(toPay.map(shareOf), "passiva", reading, context, true)
    : isOwed;
}

/** What is to be done besides: of several clients together where it is the same. */
function othersText(deadlines: readonly FiscalDeadline[], { companyCount }: AiContext): string {
  // Title and day make the key: the same duty of two companies on one day becomes one entry, on
  // two days it stays two. Sorting first puts the entries in order of date.
  const same = groupBy(
    deadlines.toSorted(ascending(({ dueDate }) => dueDate)),
    ({ title, dueDate }) => `${title}, entro il ${formatIsoDate(dueDate)}`,
  );
  const text = ([what, those]: [string, FiscalDeadline[]]) =>
    companyCount > 1 ? `${what} (${those.map(({ companyName }) => companyName).join(", ")})` : what;
  return same.size > 0 ? `Altri adempimenti:${listOf([...same], text, "altri", 10)}` : "";
}

/** A deadline whose payment is made has nothing left to be told. */
function isPaidWithF24(deadlineId: string, { f24Items }: AiContext): boolean {
  // A link from any F24 item is enough, whatever the state of that item.
  return f24Items.some(({ fiscalDeadlineId }) => fiscalDeadlineId === deadlineId);
}
