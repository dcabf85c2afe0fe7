import {
  invoiceAccountingSign,
  isEconomicallyRelevantInvoice,
  isVatRelevantInvoice,
  openAmount,
} from "../../../../shared/amounts";
import type { Counterparty, Invoice, InvoiceCycle, SettledInvoice } from "../../../../shared/contracts";
import { daysBetween, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { documentName, isRejected } from "../../../../shared/invoices";
import { descending, groupBy } from "../../../../shared/lists";
import { exceeds, roundMoney, sumMoney } from "../../../../shared/money";
import { remembered } from "../../../../shared/remember";
import { counted } from "../../../../shared/text";
import { recordsById } from "../../../storage/remember";
import { invoiceCounterpartyName } from "../../common/counterparties";
import type { AiContext } from "../context";
import { isOverdue } from "../open-work";
import type { AskedAmount } from "../reading/conditions";
import { type AskedPeriod, isWithin } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { marks, meaningOf } from "../reading/words";
import { formatIsoDate, normalizeQuestion } from "../text";

// Which invoices a question is about, what they add up to, and how they are told.

export function settledOf({ id }: Invoice, { settledInvoices }: AiContext): SettledInvoice | undefined {
  return recordsById(settledInvoices).get(id);
}

/** What is open of an invoice, posted or not. Of what was not sent nothing is owed yet. */
export function openOf(invoice: Invoice, context: AiContext): number {
  return isVatRelevantInvoice(invoice) ? openAmount(invoice, settledOf(invoice, context)) : 0;
}

export function openSum(invoices: readonly Invoice[], context: AiContext): number {
  return sumMoney(invoices, (invoice) => openOf(invoice, context));
}

/** With whom: "Rossi S.r.l.", "tutti i clienti". */
export function whoOf(
  { parties, besides }: Pick<Reading, "parties" | "besides">,
  cycle: InvoiceCycle | undefined,
): string {
  const names = [...new Set(parties.map(({ denominazione }) => denominazione))];
  if (names.length > 0) return names.join(" e ");
  if (!cycle) return "tutti i clienti e fornitori";
  const those = cycle === "attiva" ? "clienti" : "fornitori";
  const others = new Set(besides?.parties?.map(({ denominazione }) => denominazione));
  return others.size > 0 ? `gli altri ${those} (senza ${[...others].join(" e ")})` : `tutti i ${those}`;
}

/** On which sides the user deals with somebody; without a name the asked one. */
export function cyclesWith(
  { parties, unknown, plain }: Reading,
  context: AiContext,
  asked: InvoiceCycle,
): InvoiceCycle[] {
  // "Stoffa quanto ogni mese?" is on the side on which it stands in the invoices.
  if (parties.length === 0 && unknown.length > 0 && !/\b(?:vend|fattur|emess|incass|client)/.test(plain)) {
    const sides = new Set(context.invoices.filter((invoice) => isFor(unknown, invoice)).map(({ cycle }) => cycle));
    return sides.size === 1 ? [...sides] : [asked];
  }
  if (parties.length === 0) return [asked];
  const ids = new Set(parties.map(({ id }) => id));
  const dealt = new Set(context.invoices.filter(({ customerId }) => ids.has(customerId)).map(({ cycle }) => cycle));
  const usual = parties.every(({ kind }) => kind === "fornitore") ? "passiva" : "attiva";
  return dealt.size === 0 ? [usual] : dealt.has(asked) ? [asked] : [...dealt];
}

/** The conditions that any question on invoices can take, beside the time. */
export function fitting(
  invoices: readonly Invoice[],
  reading: Pick<Reading, "parties" | "accounts" | "amount" | "overdue" | "isPartly" | "unknown" | "besides">,
  context: AiContext,
): Invoice[] {
  const { parties, accounts, amount, overdue, isPartly, unknown, besides } = reading;
  const ids = new Set(parties.map(({ id }: Counterparty) => id));
  const codes = new Set<string | undefined>(accounts.map(({ code }) => code));
  const latest = overdue && lateSince(overdue.days);
  return invoices.filter((invoice) => {
    if (
      besides?.invoice === invoice.id ||
      (ids.size === 0 && besides?.parties?.some(({ id }) => id === invoice.customerId))
    )
      return false;
    if (ids.size > 0 && !ids.has(invoice.customerId)) return false;
    if (codes.size > 0 && !invoice.lines.some(({ accountCode }) => codes.has(accountCode))) return false;
    if (latest && invoice.dueDate > latest) return false;
    if (isPartly && !exceeds(settledOf(invoice, context)?.paid ?? 0, 0)) return false;
    if (amount && !isOfAmount(invoice, amount, context)) return false;
    return unknown.length === 0 || isFor(unknown, invoice);
  });
}

/** The latest day on which something fell due that is late by so many days. */
function lateSince(days: number): string {
  return new Date(Date.parse(todayUtc()) - days * 86_400_000).toISOString().slice(0, 10);
}

/** Whoever looks for an amount may know it from the invoice or from the bank, and leave out the cents. */
export function isOfAmount(invoice: Invoice, { from, to }: AskedAmount, context: AiContext): boolean {
  const { totale, imponibile } = invoice;
  if (from !== to) return totale >= from && totale <= to;
  const isSum = (amount: number) =>
    amount >= from && (Number.isInteger(from) ? amount < from + 1 : !exceeds(amount, from));
  return [totale, imponibile, openOf(invoice, context)].some(isSum);
}

/** What an invoice is for, in small letters. */
const matterOf = remembered(({ lines, causale }: Pick<Invoice, "lines" | "causale">) =>
  normalizeQuestion([causale, ...lines.map(({ description }) => description)].join(" ")),
);

/** Whether the lines of an invoice speak of all these things, in any number. */
export function isFor(things: readonly string[], invoice: Pick<Invoice, "lines" | "causale">): boolean {
  return things.length === 0 || areIn(things, matterOf(invoice));
}

export function speaksOf(things: readonly string[], description: string): boolean {
  return areIn(things, normalizeQuestion(description));
}

/** "Pranzi" are in "Pranzo di lavoro", but a "calo" is not in "caldaie". */
function areIn(things: readonly string[], text: string): boolean {
  return things.every((thing) => {
    const stem = thing.replace(/(?<=\w{3})[aeio]$/, "");
    return thing.length > 2 && new RegExp(`\\b${stem}${stem.length < 4 ? "[aeio]{0,2}\\b" : ""}`).test(text);
  });
}

const sidesOfTopics: Record<string, InvoiceCycle> = {
  sales: "attiva",
  collected: "attiva",
  "to-collect": "attiva",
  purchases: "passiva",
  paid: "passiva",
  "to-pay": "passiva",
  due: "passiva",
  result: "passiva",
};

/** On which side the documents are that a topic is about. */
export function cycleOf(topic: string): InvoiceCycle | undefined {
  return sidesOfTopics[topic];
}

/** After an article, a preposition, a name or "piu", or at the beginning. */
const nouns =
  /(?:^(?!x)|\b(?:x(?:azienda|cliente|fornitore)|un|una|(?:(?:d|n|s|da|a|co)?(?:[ei]?l|ell|all|ull?|i|ei|ai|egli|agli|ugli|gli))(?:[aeo])?|l[aoe]?|di|da|per|in|su|con|piu|meno|quant[aeio]|spes[ae]|cost[oi]|medi[ao]) )(?=([a-z]{4,})\b)/g;

/**
 * What a question speaks of that has no account of its own, but stands in the lines of documents: "la stoffa". Where the
 * first of several things is in none, it is something else that was asked for.
 */
export function thingsOf({ plain, unknown }: Reading, context: AiContext, topic: string): string[] {
  const side = sidesOfTopics[topic];
  if (!side) return [];
  const isInDocuments = (things: readonly string[]) =>
    context.invoices.some((invoice) => invoice.cycle === side && isFor(things, invoice)) ||
    (side === "passiva" &&
      context.costRevenueItems.some(({ description, type }) => type === "costo" && speaksOf(things, description)));
  const named = [...plain.matchAll(nouns)]
    .map(([, thing]) => thing!)
    .filter(
      (thing) => !marks.test(thing) && !/^(?:=|undefined)/.test(`${meaningOf(thing)}`) && !saysNothing.test(thing),
    );
  const things = [...new Set([...unknown, ...named])];
  const known: string[] = [];
  for (const thing of things) {
    if (isInDocuments([...known, thing])) known.push(thing);
    else if (known.length === 0) return [];
  }
  return known;
}

/** Stands in many lines and in many questions, too, or says who somebody is only with what follows. */
export const saysNothing =
  /^(?:medi[ao]$|padron|proprietari|venditor|signor|tizi|altr|ultim|prossim|stess|lavor|serviz|prestaz|negozio|uffici|locale|total|periodo|nostr|mi[eo]i?$)/;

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
  const relevant = invoices.filter(isEconomicallyRelevantInvoice);
  const signed = (amount: (invoice: Invoice) => number) =>
    sumMoney(relevant, (invoice) => invoiceAccountingSign(invoice) * amount(invoice));
  return {
    count: relevant.length,
    net: signed(({ imponibile }) => imponibile),
    total: signed(({ totale }) => totale),
    open: openSum(invoices, context),
    overdue: openSum(invoices.filter(isOverdue), context),
  };
}

/** "1.000,00 € senza IVA, 1.220,00 € con IVA", or the one that was asked for. */
export function amountText({ net, total }: Pick<InvoiceSums, "net" | "total">, vat: Reading["vat"]): string {
  if (vat === "without") return `${formatEuro(net)} senza IVA`;
  if (vat === "with") return `${formatEuro(total)} con IVA`;
  return net === total ? formatEuro(total) : `${formatEuro(net)} senza IVA, ${formatEuro(total)} con IVA`;
}

/** How an invoice stands: "da incassare 610,00 € entro il 20/05/2026". */
export function standingOf(invoice: Invoice, context: AiContext): string {
  const { cycle, state, sdiState, dueDate, type } = invoice;
  if (state === "bozza") return "in bozza";
  if (state === "archiviata") return "archiviata";
  if (isRejected(invoice)) return "scartata dallo SDI";
  if (cycle === "attiva" && sdiState === "non_inviata") return "non ancora inviata allo SDI";
  if (type === "TD04") return "nota di credito";
  const open = openOf(invoice, context);
  const isSale = cycle === "attiva";
  if (!exceeds(open, 0)) {
    const paidOn = settledOf(invoice, context)?.lastPaidOn;
    return `${isSale ? "incassata" : "pagata"}${paidOn ? ` il ${formatIsoDate(paidOn)}` : ""}`;
  }
  const due = isOverdue(invoice)
    ? `scaduta il ${formatIsoDate(dueDate)}, da ${counted(daysBetween(dueDate, todayUtc()), "giorno", "giorni")}`
    : `scadenza ${formatIsoDate(dueDate)}`;
  return `da ${isSale ? "incassare" : "pagare"} ${formatEuro(open)}, ${due}`;
}

const listed = 12;

/** One line for each invoice. Of many the first ones, but of what is open those that weigh most. */
export function invoiceLines(
  invoices: readonly Invoice[],
  context: AiContext,
  withParty = true,
  most = listed,
): string {
  const open = (invoice: Invoice) => openOf(invoice, context);
  const isOpen = invoices.every((invoice) => exceeds(open(invoice), 0));
  // To leave out two or three saves nothing.
  const isShort = invoices.length <= most + 3;
  const first = new Set((isOpen ? invoices.toSorted(descending(open)) : invoices).slice(0, most));
  const shown = isShort ? invoices : invoices.filter((invoice) => first.has(invoice));
  const lines = shown.map((invoice) => {
    const owner = context.companyCount > 1 ? `${context.companies.get(invoice.companyId)?.ragioneSociale}: ` : "";
    const party = withParty ? `, ${owner}${invoiceCounterpartyName(context, invoice)}` : "";
    const amount = invoiceAccountingSign(invoice) * invoice.totale;
    return `- ${documentName(invoice)} del ${formatIsoDate(invoice.issueDate)}${party}, ${formatEuro(amount)}: ${standingOf(invoice, context)}`;
  });
  const others = invoices.filter((invoice) => !shown.includes(invoice));
  const sum = isOpen ? `, in tutto ${formatEuro(sumMoney(others, open))}` : "";
  return [...lines, ...(others.length > 0 ? [`- altre ${others.length}${sum}`] : [])].join("\n");
}

/** "di cui 3.660,00 € scaduti". */
export function overdueText({ open, overdue }: Pick<InvoiceSums, "open" | "overdue">): string {
  if (!exceeds(overdue, 0)) return "";
  return exceeds(roundMoney(open - overdue), 0) ? `, di cui ${formatEuro(overdue)} gia scaduti` : ", gia scaduti";
}

/** Who makes up most of an amount, one below the other. */
export function byParty(
  invoices: readonly Invoice[],
  amountOf: (invoice: Invoice) => number,
  context: AiContext,
): { name: string; amount: number; count: number }[] {
  const ownerOf = ({ companyId }: Invoice) => context.companies.get(companyId)?.ragioneSociale ?? companyId;
  const nameOf = (invoice: Invoice) =>
    context.companyCount > 1
      ? `${ownerOf(invoice)}: ${invoiceCounterpartyName(context, invoice)}`
      : invoiceCounterpartyName(context, invoice);
  return [...groupBy(invoices, nameOf)]
    .map(([name, those]) => ({ name, amount: sumMoney(those, amountOf), count: those.length }))
    .sort(descending(({ amount }) => amount));
}

const splits =
  /\b(?:(?:per|ogni|ciascun\w*|singol\w+|quale?|tra i|dei \d+) (?:il |singol\w+ |ciascun\w* )?(?:client|fornitor|aziend)|(?:client\w*|fornitor\w*) per\b|(?:divis|suddivis|separat|ripartit|spezzat|distint)\w*|ognun\w|ciascun\w|(?:^|e |a |da |di )chi\b)/;

/** Whose parts a figure is told by: those of a firm's clients, and of customers or suppliers where that is asked for. */
export function splitOf({ plain, parties }: Reading, cycle: InvoiceCycle, context: AiContext) {
  const isSplit = splits.test(plain) && parties.length !== 1;
  const ofSuppliers =
    cycle === "passiva" && /\b(?:per|ogni|ciascun\w*|singol\w+|qual\w*) (?:singol\w+ )?fornitor/.test(plain);
  if (context.companyCount > 1 && !(isSplit && ofSuppliers)) {
    return ({ companyId }: Pick<Invoice, "companyId">) => context.companies.get(companyId)?.ragioneSociale ?? companyId;
  }
  return isSplit ? (invoice: Invoice) => invoiceCounterpartyName(context, invoice) : undefined;
}

/** The parts of a figure, the largest first; where times are compared, whoever grew most. */
export function splitText<Item>(
  items: readonly Item[],
  ownerOf: (item: Item) => string,
  amountOf: (items: Item[]) => number,
  dateOf: (item: Item) => string,
  { parts = [] }: Pick<AskedPeriod, "parts"> = {},
  isCounted = true,
): string {
  const groups = [...groupBy(items, ownerOf)].map(([name, those]) => {
    const amounts = parts.map((part) => amountOf(those.filter((item) => isWithin(part, dateOf(item)))));
    const change = roundMoney((amounts.at(-1) ?? 0) - (amounts[0] ?? 0));
    return { name, amounts, change, amount: amountOf(those), count: those.length };
  });
  const isCompared = parts.length > 1;
  const text = ({ name, amounts, change, amount, count }: (typeof groups)[number]) => {
    if (!isCompared) return `${name}: ${formatEuro(amount)}${isCounted ? ` (${count})` : ""}`;
    const share = amounts[0]
      ? ` (${change > 0 ? "+" : ""}${((change / amounts[0]) * 100).toFixed(1).replace(".", ",")}%)`
      : "";
    return `${name}: ${amounts.map((one) => formatEuro(one)).join(", poi ")}: ${change > 0 ? "+" : ""}${formatEuro(change)}${share}`;
  };
  return listOf(groups.sort(descending(({ change, amount }) => (isCompared ? change : amount))), text, "altri", 12);
}

/** The first ones below each other, and how many more there are. */
export function listOf<Item>(items: readonly Item[], text: (item: Item) => string, others: string, most = 5): string {
  const lines = items.slice(0, most).map(text);
  return [...lines, ...(items.length > most ? [`${others} ${items.length - most}`] : [])]
    .map((line) => `\n- ${line}`)
    .join("");
}

/** "Ottobre 2026, fatture emesse, tutti i clienti". */
export function readLine(...parts: (string | false | undefined)[]): string {
  const line = parts.filter(Boolean).join(", ");
  return line[0]!.toUpperCase() + line.slice(1);
}

export function inTime(invoices: readonly Invoice[], period: AskedPeriod | undefined, by: Reading["by"]): Invoice[] {
  if (!period) return [...invoices];
  return invoices.filter(({ issueDate, dueDate }) => isWithin(period, by === "due" ? dueDate : issueDate));
}
