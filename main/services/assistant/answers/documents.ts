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

/** Issued or received invoices of some time: what they add up to, and which they are. */
export function documentsAnswer(asked: InvoiceCycle): Answering {
  return (reading, context) => {
    const { amount, time } = reading;
    const ahead = notBegun(time);
    if (ahead) return stillToBegin(ahead, context);
    const isSum = amount !== undefined && amount.from === amount.to && !totalBound(reading);
    // Whoever looks for a sum doesn't know on which side it is.
    const withSum = isSum ? fitting(context.invoices, reading, context).map(({ cycle }) => cycle) : [];
    if (isSum && withSum.length === 0) return sumAnswer(amount.from, context);
    const cycles = isSum && !withSum.includes(asked) ? [withSum[0]!] : cyclesWith(reading, context, asked);
    const answers = cycles.map((cycle) => documentsOf(cycle, reading, context));
    const [first, second] = answers;
    return second ? { ...first!, said: answers.map(({ said }) => said).join("\n") } : first!;
  };
}

/** What hasn't begun yet, also where it is to be held against a time that has been. */
export function notBegun(time: Reading["time"]): AskedPeriod | undefined {
  const compared = time?.comparedWith ? (time.period.parts ?? []) : [];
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

function documentsOf(cycle: InvoiceCycle, whole: Reading, context: AiContext): Answer {
  const bound = totalBound(whole);
  const reading = bound ? { ...whole, amount: undefined } : whole;
  const { pick, each, amount } = reading;
  // Whoever typed a sum finds it again.
  const isTotal = amount !== undefined && context.invoices.some(({ totale }) => totale === amount.from);
  const vat = isTotal && amount.from === amount.to ? "with" : reading.vat;
  const isSum = /\bquanto\b/.test(reading.plain);
  const isSearch =
    pick !== undefined || reading.amount !== undefined || (reading.unknown.length > 0 && !isSum && !each);
  const isOfSomething = reading.parties.length + reading.accounts.length + reading.unknown.length > 0;
  const period = reading.time?.period ?? (isSearch ? undefined : each || isOfSomething ? yearOf(reading) : thisYear());
  const all = fitting(context.invoices, reading, context).filter((invoice) => invoice.cycle === cycle);
  const found = inTime(all, period, "issue").filter(({ state }) => state !== "archiviata");
  const label = [period?.label, ...conditionsOf(reading), whoOf(reading, cycle)];
  const frame = {
    missing: missingOf(found, cycle, context),
    action: 'Apri "Fatture e documenti" per filtrare, aprire e completare i documenti.',
    professional: professionalLine(context, false),
  };
  if (pick) {
    const sent = found.filter(({ state }) => state !== "bozza");
    const one = pickFrom(sent, pick);
    const said = readLine(period?.label, `${sides[cycle].one}, ${picked[pick]}`, whoOf(reading, cycle));
    return {
      said: one ? `${said}: ${oneLine(one, context)}.` : `${said}: nessuna.`,
      parts: {
        situation: one ? `${standingOf(one, context)}.` : "Nessun documento corrisponde nei dati visibili.",
        ...frame,
      },
      actions: [one ? openInvoice(one) : openInvoices(context)],
    };
  }
  const sums = sumsOf(found, context);
  const sumOf = (part: AskedPeriod) => sumsOf(inTime(all, part, "issue"), context);
  const told = period && overTime(bound ? whole : reading, period, sumOf, context);
  // The last twelve months hold most of it.
  const isThisYear = period?.from === thisYear().from;
  const lastYear = reading.time || isSearch || each || !isThisYear ? "" : lastYearText(all, context);
  const named = told ? undefined : byName(found, reading, context);
  const [, ...others] = label;
  const name = readLine(told ? told.label : period?.label, sides[cycle].issued, ...others);
  const mean = each === "document" ? `in media ${amountText(meanOf(sums), vat)} a documento, in tutto ` : "";
  const isOfCost = cycle === "passiva" && isOfSomething && !isSearch && ofCost.test(plainText(reading.text));
  const eachMonth = isOfCost && period && !each ? eachMonthText(reading, period, sumOf, context) : "";
  const said = told
    ? `${name}: ${told.said}.`
    : named
      ? `${readLine(period?.label, sides[cycle].issued)}: ${named.verdict ? "" : `in tutto ${amountText(sums, vat)}; `}${named.said}.`
      : `${name}: ${mean}${amountText(sums, vat)} (${counted(sums.count, "documento", "documenti")})${eachMonth}${lastYear}.`;
  const owner = isSearch ? undefined : splitOf(reading, cycle, context);
  const split = owner
    ? splitText(
        found.filter(isEconomicallyRelevantInvoice),
        owner,
        (those) => sumsOf(those, context)[vat === "with" ? "total" : "net"],
        ({ issueDate }) => issueDate,
        period,
      )
    : "";
  const isOfAll = cycle === "attiva" && !isOfSomething && !isSearch && !told && !named && !reading.besides;
  const takings = isOfAll && period ? takingsText(period, context) : "";
  const signedOf = (invoice: Invoice) =>
    invoiceAccountingSign(invoice) * (vat === "with" ? invoice.totale : invoice.imponibile);
  const asksForSum = /\bquant\w+\b|\btotale\b/.test(reading.plain) && !isSearch;
  const situation = split
    ? `${counted(sums.count, "documento", "documenti")}, importi ${vat === "with" ? "con" : "senza"} IVA.`
    : told
      ? told.lines
      : asksForSum && found.length > mostListed && reading.parties.length !== 1
        ? `per importo:${listOf(byParty(found.filter(isEconomicallyRelevantInvoice), signedOf, context), ({ name, amount, count }) => `${name} ${formatEuro(amount)} (${count})`, "altri", 10)}`
        : found.length > 0
          ? `\n${invoiceLines(found, context, reading.parties.length !== 1)}`
          : "nessun documento corrisponde nei dati visibili.";
  const shares = found.filter(isEconomicallyRelevantInvoice).map((invoice) => ({
    invoice,
    amount: signedOf(invoice),
    date: invoice.issueDate,
  }));
  return {
    // Where times are compared, who grew most comes first below.
    verdict:
      told || named
        ? (told ?? named)?.verdict
        : bound
          ? isInBound(bound, vat === "with" || sums.total === bound.from ? sums.total : sums.net, reading)
          : (doneLead(shares, cycle, reading, context) ??
            existsVerdict(reading, found.filter(({ type }) => type !== "TD04").length)),
    said: said + takings + split,
    amount:
      told?.change ?? (/\bquant[ie]\b|\b(?:piu|meno) fattur/.test(plainText(reading.text)) ? sums.count : sums.net),
    parts: { situation, ...frame },
    actions: [found.length === 1 ? openInvoice(found[0]!) : openInvoices(context)],
  };
}

/** "Quanto mi costa la luce?", "quanto paghiamo di affitto?" */
const ofCost = /\b(?:cost(?:a|ano|o)|spend(?:o|iamo)|pag(?:o|hiamo))\b/;

/** Of more documents than these a sum is told by customers or suppliers. */
const mostListed = 8;

/** "Ho lavorato di piu con Rossi o con Bianchi?" */
function byName(found: readonly Invoice[], reading: Reading, context: AiContext) {
  const names = [...new Set(reading.parties.map(({ denominazione }) => denominazione))];
  const ofName = (name: string) => found.filter((invoice) => invoiceCounterpartyName(context, invoice) === name);
  return sideBySide(
    names.map((label) => ({ label, ...sumsOf(ofName(label), context) })),
    reading,
  );
}

function meanOf({ net, total, count }: InvoiceSums): Pick<InvoiceSums, "net" | "total"> {
  return { net: net / Math.max(1, count), total: total / Math.max(1, count) };
}

function lastYearText(all: Invoice[], context: AiContext): string {
  const year = Number(todayUtc().slice(0, 4)) - 1;
  const { net, count } = sumsOf(inTime(all, ofMonths(year, 1, 12), "issue"), context);
  return count > 0 ? `; nel ${year} ${formatEuro(net)} senza IVA` : "";
}

/** What is listed but doesn't count. */
function missingOf(found: Invoice[], cycle: InvoiceCycle, context: AiContext): string {
  const uncounted = found.length - sumsOf(found, context).count;
  const reason = cycle === "attiva" ? "in bozza, da inviare o scartati" : "scartati o archiviati";
  return uncounted > 0
    ? `${counted(uncounted, "documento", "documenti")} ${reason}: non entrano nel totale.`
    : "Documenti non ancora creati o importati non compaiono.";
}
