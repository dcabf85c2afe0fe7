/*
 * Answers questions about issued and received invoices: what they add up to in a period, which
 * ones they are, or which single one stands out. documentsAnswer binds the side asked about and
 * returns the function that answers; that one first turns away times still to begin and sums that
 * no invoice matches, then builds one answer for each side concerned. For each side the invoices
 * are selected once into a shared record, and the helpers for label, sum, split, lead and listing
 * read from it, so they speak of the same documents. The record keeps one list cut to the period
 * and one of any time, which comparisons with other periods need.
 */
import { invoiceAccountingSign, isEconomicallyRelevantInvoice } from "../../../../shared/amounts";
import type { Invoice, InvoiceCycle } from "../../../../shared/contracts";
import { todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { counted } from "../../../../shared/text";
import { invoiceCounterpartyName } from "../../common/counterparties";
import type { AiContext } from "../context";
import { type AskedPeriod, ofMonths, thisYear } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { plainText } from "../reading/words";
import { formatIsoDate } from "../text";
import { type Answer, type Answering, placeOf } from "./answer";
import { takingsText } from "./books";
import { isInBound, sideBySide, totalBound } from "./comparison";
import { conditionsOf, oneLine, pickFrom, sides } from "./dealings";
import {
  amountText,
  byParty,
  cyclesWith,
  fitting,
  type InvoiceSums,
  inTime,
  invoiceLines,
  listOf,
  readLine,
  splitOf,
  splitText,
  standingOf,
  sumsOf,
  whoOf,
} from "./invoices";
import { doneLead } from "./lead";
import { openInvoice } from "./one-invoice";
import { eachMonthText, overTime, yearOf } from "./over-time";
import { professionalLine } from "./parts";
import { existsVerdict } from "./verdict";

// Issued and received invoices of some time: what they add up to, and which they are.

const picked = {
  latest: "ultima",
  oldest: "prima",
  largest: "la piu alta",
  smallest: "la piu bassa",
  urgent: "la prima a scadere",
  next: "la prossima a scadere",
};

function openInvoices(context: AiContext) {
  return placeOf("open-invoices", "Apri fatture e documenti", "invoices", context);
}

export function documentsAnswer(asked: InvoiceCycle): Answering {
  return (reading, context) => {
    const { amount, time } = reading;
    const ahead = notBegun(time);
    // Leaves before anything is selected or summed: a month still to come would otherwise be
    // answered like a past month without invoices.
    if (ahead) return stillToBegin(ahead, context);
    // An exact sum has equal bounds, so "between 100 and 200" is no lookup of a sum, and neither
    // is a limit that is meant for the total.
    const isSum = amount !== undefined && amount.from === amount.to && !totalBound(reading);
    // Whoever looks for a sum doesn't know on which side it is.
    const withSum = isSum ? fitting(context.invoices, reading, context).map(({ cycle }) => cycle) : [];
    // From here on a looked-for sum has at least one matching invoice, which is what lets the next
    // line take the first side found without a check.
    if (isSum && withSum.length === 0) return sumAnswer(amount.from, context);
    // The invoices overrule the question: if it asks about issued ones and 500 euro is found only
    // on a received one, the received side is answered. If the asked side has a match too,
    // cyclesWith chooses as usual.
    const cycles = isSum && !withSum.includes(asked) ? [withSum[0]!] : cyclesWith(reading, context, asked);
    const answers = cycles.map((cycle) => documentsOf(cycle, reading, context));
    const [first, second] = answers;
    // With several sides only the texts are joined, one per line; verdict, amount, parts and
    // actions are those of the first side.
    return second ? { ...first!, said: answers.map(({ said }) => said).join("\n") } : first!;
  };
}

/** What hasn't begun yet, also where it is to be held against a time that has been. */
export function notBegun(time: Reading["time"]): AskedPeriod | undefined {
  // The parts of a period matter only in a comparison. Elsewhere a year that has begun may hold
  // months still to come and can be answered all the same.
  const compared = time?.comparedWith ? (time.period.parts ?? []) : [];
  // ISO days compare correctly as strings. On 2026-05-10 a period from 2026-12-01 is still to
  // begin, while one from 2026-05-10 has begun, since the test is strict. Without a time the
  // result is undefined.
  return time && [time.period, ...compared].find(({ from }) => from > todayUtc());
}

/** "Quanto guadagnero a dicembre?" */
export function stillToBegin({ label }: AskedPeriod, context: AiContext): Answer {
  return {
    said: `${readLine(label)}: deve ancora cominciare, quindi non ci sono ancora documenti.`,
    parts: {
      situation: "posso dirti quanto e gia in scadenza allora, da incassare e da pagare.",
      missing: "Le previsioni su lavori non ancora fatturati non stanno nei dati.",
      action: `Chiedimi "quanto devo incassare, ${label}?" oppure "quanto fatturo in media al mese?"`,
      professional: professionalLine(context, false),
    },
  };
}

/** A sum that no invoice comes to may be a tax. */
function sumAnswer(euro: number, context: AiContext): Answer {
  // Compared to the cent, without tolerance. If no form matches, the joined text is empty, and the
  // sentence about nothing found takes its place.
  const found = context.f24Items.filter(({ amount }) => amount === euro);
  return {
    said: `${formatEuro(euro)}: ${found.map(({ title, dueDate }) => `${title}, scadenza ${formatIsoDate(dueDate)}`).join("; ") || "nessuna fattura e nessun F24 con questo importo"}.`,
    parts: {
      situation: "ho cercato tra fatture emesse, fatture ricevute e F24 visibili.",
      missing: "Un bonifico puo riunire piu fatture o riguardarne solo una parte.",
      action: 'Apri "Partite aperte" e confronta gli importi con il cliente o il fornitore.',
      professional: professionalLine(context, false),
    },
  };
}

/**
 * What one question selects on one side, worked out once by documentsFound and handed to the
 * helpers that write the answer.
 */
interface Documents {
  cycle: InvoiceCycle;
  reading: Reading;
  /**
   * May differ from what the reading says: an exact sum that equals an invoice total switches it
   * to "with".
   */
  vat: Reading["vat"];
  /** Whether single documents are looked for, and not what they add up to. */
  isSearch: boolean;
  /**
   * Whether a party, an account or a word that wasn't recognised narrows the question.
   */
  isOfSomething: boolean;
  /**
   * Stays undefined for a search that names no time, so that an old document can still be found.
   */
  period?: AskedPeriod;
  /** Of any time, and those of the time that is asked for. */
  all: Invoice[];
  /**
   * Archived documents are left out here but not from the list above; drafts are still in.
   */
  found: Invoice[];
}

function documentsFound(cycle: InvoiceCycle, reading: Reading, context: AiContext): Documents {
  const { pick, each, amount, parties, accounts, unknown, time } = reading;
  // Whoever typed a sum finds it again.
  const isTotal = amount !== undefined && context.invoices.some(({ totale }) => totale === amount.from);
  // Someone who types 1220 for an invoice of 1000 plus 220 VAT should read 1220 again, not 1000.
  // The match is sought among invoices of both sides, and a range keeps the VAT choice of the
  // reading.
  const vat = isTotal && amount.from === amount.to ? "with" : reading.vat;
  const isSum = /\bquanto\b/.test(reading.plain);
  // An unrecognised word alone makes it a search, unless "quanto" or a mean is asked for: then the
  // word describes what is to be summed.
  const isSearch = pick !== undefined || amount !== undefined || (unknown.length > 0 && !isSum && !each);
  const isOfSomething = parties.length + accounts.length + unknown.length > 0;
  // The time that was asked for wins. Otherwise a search has no limit, a question about something
  // or about a mean takes what yearOf gives, and a plain one takes this year.
  const period = time?.period ?? (isSearch ? undefined : each || isOfSomething ? yearOf(reading) : thisYear());
  const all = fitting(context.invoices, reading, context).filter((invoice) => invoice.cycle === cycle);
  const found = inTime(all, period, "issue").filter(({ state }) => state !== "archiviata");
  return { cycle, reading, vat, isSearch, isOfSomething, period, all, found };
}

function documentsOf(cycle: InvoiceCycle, whole: Reading, context: AiContext): Answer {
  const bound = totalBound(whole);
  // A limit on the total must not pick single invoices. With "more than 10000" left in the
  // reading, it would count as a search and be matched against each document instead of their sum.
  const documents = documentsFound(cycle, bound ? { ...whole, amount: undefined } : whole, context);
  const { reading, vat, isSearch, isOfSomething, period, all, found } = documents;
  const frame = {
    missing: missingOf(found, cycle, context),
    action: 'Apri "Fatture e documenti" per filtrare, aprire e completare i documenti.',
    professional: professionalLine(context, false),
  };
  // A single picked document needs no sums or comparisons, so it leaves early and shares only the
  // frame with the other answers.
  if (reading.pick) {
    const { situation, ...one } = pickedOf(documents, reading.pick, context);
    return { ...one, parts: { situation, ...frame } };
  }
  const sums = sumsOf(found, context);
  // Sums start from the list of any time, because the other one is already cut to the main period
  // and would give nothing for the year before.
  const sumOf = (part: AskedPeriod) => sumsOf(inTime(all, part, "issue"), context);
  // Gets the whole reading, including an amount that was dropped above as a limit on the total.
  // Without a period there is nothing to compare over time.
  const told = period && overTime(whole, period, sumOf, context);
  // Parties are set side by side only where no comparison over time was made; the answer holds one
  // of the two, never both.
  const named = told ? undefined : byName(found, reading, context);
  const compared = told ?? named;
  const said = told
    ? `${labelOf(documents, told.label)}: ${told.said}.`
    : named
      ? `${readLine(period?.label, sides[cycle].issued)}: ${named.verdict ? "" : `in tutto ${amountText(sums, vat)}; `}${named.said}.`
      : sumText(documents, sumOf, context);
  const split = ownersText(documents, context);
  // Takings are added only to the plain total of issued invoices. Beside a part of them, such as
  // one customer or a search, they would be a figure for something else.
  const isOfAll = cycle === "attiva" && !isOfSomething && !isSearch && !compared && !reading.besides;
  const takings = isOfAll && period ? takingsText(period, context) : "";
  // Decides which number the answer carries beside its text: the count for "quante fatture", the
  // net sum otherwise. A change over time goes before both.
  const asksForCount = /\bquant[ie]\b|\b(?:piu|meno) fattur/.test(plainText(reading.text));
  return {
    // Where times are compared, who grew most comes first below.
    verdict: compared
      ? compared.verdict
      : bound
        ? isInBound(bound, vat === "with" || sums.total === bound.from ? sums.total : sums.net, reading)
        : leadOf(documents, context),
    said: said + takings + split,
    amount: told?.change ?? (asksForCount ? sums.count : sums.net),
    parts: {
      situation: split
        ? `${counted(sums.count, "documento", "documenti")}, importi ${vat === "with" ? "con" : "senza"} IVA.`
        : (told?.lines ?? linesOf(documents, context)),
      ...frame,
    },
    actions: [found.length === 1 ? openInvoice(found[0]!) : openInvoices(context)],
  };
}

/** "L'ultima fattura a Rossi": the one that was picked, and how it stands. */
function pickedOf(
  { cycle, reading, period, found }: Documents,
  pick: NonNullable<Reading["pick"]>,
  context: AiContext,
) {
  // Drafts are dropped before picking, so the latest invoice is one that has left that state. If
  // nothing remains, the answer says "nessuna" and opens the list instead of a document.
  const one = pickFrom(
    found.filter(({ state }) => state !== "bozza"),
    pick,
  );
  const label = readLine(period?.label, `${sides[cycle].one}, ${picked[pick]}`, whoOf(reading, cycle));
  return {
    said: `${label}: ${one ? oneLine(one, context) : "nessuna"}.`,
    situation: one ? `${standingOf(one, context)}.` : "Nessun documento corrisponde nei dati visibili.",
    actions: [one ? openInvoice(one) : openInvoices(context)],
  };
}

function labelOf({ cycle, reading }: Documents, when: string | undefined): string {
  return readLine(when, sides[cycle].issued, ...conditionsOf(reading), whoOf(reading, cycle));
}

/** What they add up to, and what that is for each document, each month or in the year before. */
function sumText(documents: Documents, sumOf: (part: AskedPeriod) => InvoiceSums, context: AiContext): string {
  const { cycle, reading, vat, isSearch, isOfSomething, period, all, found } = documents;
  const { each, time, text } = reading;
  const sums = sumsOf(found, context);
  const mean = each === "document" ? `in media ${amountText(meanOf(sums), vat)} a documento, in tutto ` : "";
  // Only verbs of cost on the received side, as in "quanto mi costa la luce", bring the monthly
  // figure; a question for a mean leaves it out.
  const isOfCost = cycle === "passiva" && isOfSomething && !isSearch && ofCost.test(plainText(text));
  const eachMonth = isOfCost && period && !each ? eachMonthText(reading, period, sumOf, context) : "";
  // The last twelve months hold most of it.
  const isThisYear = period?.from === thisYear().from;
  // The year before is added only where nobody named a time and the period starts with this year.
  // It is summed from the list of any time.
  const lastYear = time || isSearch || each || !isThisYear ? "" : lastYearText(all, context);
  const count = counted(sums.count, "documento", "documenti");
  return `${labelOf(documents, period?.label)}: ${mean}${amountText(sums, vat)} (${count})${eachMonth}${lastYear}.`;
}

/** Whose they are, where several are asked about. */
function ownersText({ cycle, reading, vat, isSearch, period, found }: Documents, context: AiContext): string {
  // Without an owner to split by, the text stays empty, and documentsOf then lists the documents
  // instead of just counting them.
  const owner = isSearch ? undefined : splitOf(reading, cycle, context);
  if (!owner) return "";
  return splitText(
    found.filter(isEconomicallyRelevantInvoice),
    owner,
    (those) => sumsOf(those, context)[vat === "with" ? "total" : "net"],
    ({ issueDate }) => issueDate,
    period,
  );
}

/** What a document adds to the sum. */
function shareOf(invoice: Invoice, vat: Reading["vat"]): number {
  // The sign lets a document lower the sum: with a sign of -1, one of 200 net adds -200.
  return invoiceAccountingSign(invoice) * (vat === "with" ? invoice.totale : invoice.imponibile);
}

/**
 * A lead drawn from the shares goes first; the verdict on whether any exist is asked for only if
 * there is none. Credit notes (TD04) don't count as invoices there.
 */
function leadOf({ cycle, reading, vat, found }: Documents, context: AiContext): string | undefined {
  const shares = found
    .filter(isEconomicallyRelevantInvoice)
    .map((invoice) => ({ invoice, amount: shareOf(invoice, vat), date: invoice.issueDate }));
  return (
    doneLead(shares, cycle, reading, context) ??
    existsVerdict(reading, found.filter(({ type }) => type !== "TD04").length)
  );
}

/** Each document, or of many whose they are. */
function linesOf({ reading, vat, isSearch, found }: Documents, context: AiContext): string {
  const isOfOne = reading.parties.length === 1;
  const asksForSum = /\bquant\w+\b|\btotale\b/.test(reading.plain) && !isSearch;
  // Nine documents of several parties are grouped by party, eight are still listed one by one.
  // With a single party grouping would give just one line, so its documents are listed however
  // many they are.
  if (asksForSum && found.length > mostListed && !isOfOne) {
    const relevant = found.filter(isEconomicallyRelevantInvoice);
    const parties = byParty(relevant, (invoice) => shareOf(invoice, vat), context);
    return `per importo:${listOf(parties, ({ name, amount, count }) => `${name} ${formatEuro(amount)} (${count})`, "altri", 10)}`;
  }
  return found.length > 0
    ? `\n${invoiceLines(found, context, !isOfOne)}`
    : "nessun documento corrisponde nei dati visibili.";
}

/** "Quanto mi costa la luce?", "quanto paghiamo di affitto?" */
const ofCost = /\b(?:cost(?:a|ano|o)|spend(?:o|iamo)|pag(?:o|hiamo))\b/;

/** Of more documents than these a sum is told by customers or suppliers. */
const mostListed = 8;

/** "Ho lavorato di piu con Rossi o con Bianchi?" */
function byName(found: readonly Invoice[], reading: Reading, context: AiContext) {
  // Invoices are matched by name, so two parties of the same name would each show the same sum;
  // the set makes them one.
  const names = [...new Set(reading.parties.map(({ denominazione }) => denominazione))];
  const ofName = (name: string) => found.filter((invoice) => invoiceCounterpartyName(context, invoice) === name);
  return sideBySide(
    names.map((label) => ({ label, ...sumsOf(ofName(label), context) })),
    reading,
  );
}

function meanOf({ net, total, count }: InvoiceSums): Pick<InvoiceSums, "net" | "total"> {
  // With no documents the divisor is 1, so the mean is 0 and not NaN; 900 over 3 documents gives
  // 300.
  return { net: net / Math.max(1, count), total: total / Math.max(1, count) };
}

function lastYearText(all: Invoice[], context: AiContext): string {
  const year = Number(todayUtc().slice(0, 4)) - 1;
  const { net, count } = sumsOf(inTime(all, ofMonths(year, 1, 12), "issue"), context);
  // A year without counted documents is left out rather than told as zero.
  return count > 0 ? `; nel ${year} ${formatEuro(net)} senza IVA` : "";
}

/** What is listed but doesn't count. */
function missingOf(found: Invoice[], cycle: InvoiceCycle, context: AiContext): string {
  // Ten documents found, of which eight enter the sums, leave two to mention.
  const uncounted = found.length - sumsOf(found, context).count;
  const reason = cycle === "attiva" ? "in bozza, da inviare o scartati" : "scartati o archiviati";
  return uncounted > 0
    ? `${counted(uncounted, "documento", "documenti")} ${reason}: non entrano nel totale.`
    : "Documenti non ancora creati o importati non compaiono.";
}
