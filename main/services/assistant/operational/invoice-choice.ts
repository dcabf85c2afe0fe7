/*
 * Chooses the invoices a question is about and puts them into words and sums. Patterns on the
 * question's text give a state and a cycle, which chosenInvoices combines with the parties,
 * accounts, period and amount already recognised in it. Nearly everything rests on openOf, which
 * counts an amount as open only once the invoice is posted: the state filters, the sums and the
 * wording of standingOf all take it from there, so they agree on what is still owed.
 */
import { invoiceAccountingSign, isEconomicallyRelevantInvoice, openAmount } from "../../../../shared/amounts";
import type { Invoice, InvoiceCycle, SettledInvoice } from "../../../../shared/contracts";
import { formatEuro } from "../../../../shared/format";
import { documentName } from "../../../../shared/invoices";
import { exceeds, roundMoney, sumMoney } from "../../../../shared/money";
import { recordsById } from "../../../storage/remember";
import { invoiceCounterpartyName } from "../../common/counterparties";
import type { AiContext } from "../context";
import { isOverdue } from "../open-work";
import { type AskedPeriod, isWithin } from "../period";
import type { AskedAmount, Question } from "../question";
import { formatIsoDate } from "../text";

// Which invoices a question is about, and what is said of them.

const fallsDue = /\bscad(e|ono|ra|ranno)\b/;

/** In what state a question wants them, the first that fits. */
const states: [RegExp, (invoice: Invoice, open: number) => boolean][] = [
  [/\bbozz/, ({ state }) => state === "bozza"],
  [/\bscart/, ({ sdiState, state }) => sdiState === "scartata" || state === "scartata"],
  [
    /\b(da|devo|dobbiamo|non|ancora|mai)\b.*\b(invi|mand|sped|trasm|emett)/,
    ({ cycle, sdiState, state }) => cycle === "attiva" && sdiState === "non_inviata" && state !== "archiviata",
  ],
  [fallsDue, (_, open) => exceeds(open, 0)],
  [/\bscadut|\britardo|\barretrat/, (invoice, open) => exceeds(open, 0) && isOverdue(invoice)],
  [
    /\bnon\b.*\b(pagat|incassat|saldat)|\bda (pagare|incassare|saldare|riscuotere)\b|\b(apert|insolut|sospes)|\bdev[eo]\b|\bdobbiamo\b|\bdebit|\bcredit[oi]\b(?<!not[ae] di credito)/,
    (_, open) => exceeds(open, 0),
  ],
  [
    /\bfattur\w* .*\b(pagat|incassat|saldat)[ei]\b/,
    ({ type, accountingMovementId }, open) =>
      type !== "TD04" && accountingMovementId !== undefined && !exceeds(open, 0),
  ],
];

/**
 * Purchases are tested first, so a question with words of both sides, such as "fatture dei
 * fornitori da inviare", is read as about purchases.
 */
const cycles: [InvoiceCycle, RegExp][] = [
  ["passiva", /\b(ricevut|passiv|acquist|compr|fornitor|spes[aeo]|spend)/i],
  ["attiva", /\b(emess|attiv[eai]|vendit|client|incass|(mi|ci) dev|ho fatto|abbiamo fatto|bozz|invi|mand|sped)/i],
];

/**
 * Undefined when the wording points to neither side; the callers then keep both cycles.
 */
export function askedCycle({ asked }: Question): InvoiceCycle | undefined {
  return cycles.find(([, form]) => form.test(asked))?.[0];
}

export function settledOf({ id }: Invoice, { settledInvoices }: AiContext): SettledInvoice | undefined {
  return recordsById(settledInvoices).get(id);
}

/** What is open of a posted invoice. Of any other nothing is to be collected or paid yet. */
export function openOf(invoice: Invoice, context: AiContext): number {
  // An unposted invoice counts as zero, so drafts and invoices waiting to be posted stay out of
  // the open and overdue lists.
  return invoice.accountingMovementId ? openAmount(invoice, settledOf(invoice, context)) : 0;
}

/** "Che fatture scadono a maggio" is not about those of May. */
export function dueTime({ asked, duePeriod }: Question): AskedPeriod | undefined {
  return fallsDue.test(asked) ? duePeriod : undefined;
}

/** The invoices that a question is about, the newest first. */
export function chosenInvoices(question: Question, context: AiContext): Invoice[] {
  // Each condition applies only if the question gave it, so one without conditions returns every
  // invoice. Filtering keeps the order of context.invoices, which is where the promised order has
  // to come from.
  const { asked, parties, period, amount } = question;
  const codes = new Set<string | undefined>(question.accounts.map(({ code }) => code));
  const ids = new Set(parties.map(({ id }) => id));
  // Order in states matters: "fatture scadute non pagate" fits both the overdue and the open
  // pattern, and the narrower overdue one stands first.
  const state = states.find(([form]) => form.test(asked))?.[1];
  const isNote = /\bnot[ae] di (credito|variazione)/i.test(asked);
  // A named party or an exact amount already says which invoices are meant. A cycle guessed from a
  // verb could then wrongly exclude the one sought.
  const cycle = parties.length > 0 || amount?.is === "exactly" ? undefined : askedCycle(question);
  const dueIn = dueTime(question);
  return context.invoices.filter((invoice) => {
    if (ids.size > 0 && !ids.has(invoice.customerId)) return false;
    if (cycle && invoice.cycle !== cycle) return false;
    // A due period replaces the test on the issue date. For "scadono a maggio", an invoice of 20
    // April due 20 May passes, and one of 5 May due 5 June doesn't.
    if (dueIn ? !isWithin(dueIn, invoice.dueDate) : period && !isWithin(period, invoice.issueDate)) return false;
    if (codes.size > 0 && !invoice.lines.some(({ accountCode }) => codes.has(accountCode))) return false;
    if (isNote && invoice.type !== "TD04") return false;
    if (amount && !isOfAmount(invoice, amount, question, context)) return false;
    return !state || state(invoice, openOf(invoice, context));
  });
}

/** Whoever looks for an amount may know it from the invoice or from the bank. */
function isOfAmount(invoice: Invoice, { euro, is }: AskedAmount, { asked }: Question, context: AiContext): boolean {
  // For an invoice of 1.220 € with 610 € still open, an exact search finds it by either figure.
  // "Sopra 1.000" matches its total, but with "devo" in the question the 610 € are compared and it
  // drops out.
  const open = openOf(invoice, context);
  if (is === "exactly") return [invoice.totale, open].includes(euro);
  const amount = /\b(dev[eo]|devono|dobbiamo)\b/.test(asked) ? open : invoice.totale;
  return is === "atLeast" ? amount >= euro : amount <= euro;
}

export interface InvoiceSums {
  count: number;
  /** Without VAT. */
  net: number;
  total: number;
  open: number;
  overdue: number;
}

/** What the invoices add up to. Drafts, rejected ones and those not sent yet don't count. */
export function sumsOf(invoices: readonly Invoice[], context: AiContext): InvoiceSums {
  const counted = invoices.filter(isEconomicallyRelevantInvoice);
  const signed = (amount: (invoice: Invoice) => number) =>
    sumMoney(counted, (invoice) => invoiceAccountingSign(invoice) * amount(invoice));
  // Count, net and total use only the relevant invoices, with their accounting sign. Open and
  // overdue run over the full list without a sign, where unposted invoices add zero.
  return {
    count: counted.length,
    net: signed(({ imponibile }) => imponibile),
    total: signed(({ totale }) => totale),
    open: sumMoney(invoices, (invoice) => openOf(invoice, context)),
    overdue: sumMoney(invoices.filter(isOverdue), (invoice) => openOf(invoice, context)),
  };
}

/** How an invoice stands: "da incassare 610,00 € entro il 20/05/2026". */
export function standingOf(invoice: Invoice, context: AiContext): string {
  const { cycle, state, sdiState, dueDate, type } = invoice;
  // The checks run from document state to money, and the first that applies ends the text. A
  // rejected invoice with 610 € open therefore reads as rejected, not as an amount to collect.
  if (state === "bozza") return "in bozza";
  if (state === "archiviata") return "archiviata";
  if (sdiState === "scartata") return "scartata dallo SDI";
  if (cycle === "attiva" && sdiState === "non_inviata") return "non ancora inviata allo SDI";
  if (type === "TD04") return "nota di credito";
  // Must come before the test on the open amount: openOf gives zero for an unposted invoice, which
  // would otherwise read as already paid or collected.
  if (!invoice.accountingMovementId) return `non ancora registrata, scadenza ${formatIsoDate(dueDate)}`;
  const open = openOf(invoice, context);
  const isSale = cycle === "attiva";
  if (!exceeds(open, 0)) {
    const paidOn = settledOf(invoice, context)?.lastPaidOn;
    return `${isSale ? "incassata" : "pagata"}${paidOn ? ` il ${formatIsoDate(paidOn)}` : ""}`;
  }
  return `da ${isSale ? "incassare" : "pagare"} ${formatEuro(open)}, ${isOverdue(invoice) ? "scaduta il" : "scadenza"} ${formatIsoDate(dueDate)}`;
}

const listed = 8;

/** One line for each invoice, the first ones only. */
export function invoiceLines(invoices: readonly Invoice[], context: AiContext, withParty: boolean): string {
  const lines = invoices.slice(0, listed).map((invoice) => {
    const party = withParty ? `, ${invoiceCounterpartyName(context, invoice)}` : "";
    return `- ${documentName(invoice)} del ${formatIsoDate(invoice.issueDate)}${party}, ${formatEuro(invoice.totale)}: ${standingOf(invoice, context)}`;
  });
  // With 11 invoices the list shows 8 lines and then "- altre 3"; with 8 or fewer this is zero or
  // negative and no closing line is added.
  const others = invoices.length - listed;
  return [...lines, ...(others > 0 ? [`- altre ${others}`] : [])].join("\n");
}

/** "di cui 3.660,00 € scaduti". */
export function overdueText({ open, overdue }: Pick<InvoiceSums, "open" | "overdue">): string {
  if (!exceeds(overdue, 0)) return "";
  // The difference is rounded so that a floating-point remainder doesn't pass for an open amount.
  // With 5.000 € open and 3.660 € overdue, 1.340 € remain and the text says "di cui"; with both at
  // 3.660 € it says that everything is overdue.
  return exceeds(roundMoney(open - overdue), 0) ? `, di cui ${formatEuro(overdue)} scaduti` : ", gia scaduti";
}
