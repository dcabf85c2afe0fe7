import { invoiceAccountingSign, isEconomicallyRelevantInvoice } from "../../../../shared/amounts";
import type { Counterparty, Invoice, InvoiceCycle } from "../../../../shared/contracts";
import { todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { documentName } from "../../../../shared/invoices";
import { ascending, descending } from "../../../../shared/lists";
import { exceeds, roundMoney, sumMoney } from "../../../../shared/money";
import { closeSentence, counted } from "../../../../shared/text";
import { invoiceCounterpartyName } from "../../common/counterparties";
import type { AiContext } from "../context";
import { isOverdue } from "../open-work";
import type { AskedAmount } from "../reading/conditions";
import { bothWays } from "../reading/dealings";
import { type AskedPeriod, isWithin, ofMonths, thisYear, usualYear } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { ofOneOrOther } from "../reading/references";
import { plainText } from "../reading/words";
import { formatIsoDate } from "../text";
import { type Answer, type Answering, placeOf } from "./answer";
import { takingsText } from "./books";
import { isInBound, sideBySide, totalBound } from "./comparison";
import { balanceAhead, dueText } from "./due";
import {
  amountText,
  byParty,
  cyclesWith,
  fitting,
  type InvoiceSums,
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
import { anybodyText, askedFor, doneLead, openLead } from "./lead";
import { openInvoice } from "./one-invoice";
import { eachMonthText, overTime, yearOf } from "./over-time";
import { professionalLine } from "./parts";
import { standingDay, stoodAnswer } from "./stood-then";
import { asksYesOrNo, existsVerdict, owedVerdict, paidVerdict } from "./verdict";
import { customersSpokenOf, orders } from "./which-invoice";

// What is invoiced, collected and paid, and what is still open.

const sides = {
  attiva: {
    issued: "fatture emesse",
    one: "fattura emessa",
    settled: "incassi",
    open: "da incassare",
    verb: "incassato",
  },
  passiva: {
    issued: "fatture ricevute",
    one: "fattura ricevuta",
    settled: "pagamenti",
    open: "da pagare",
    verb: "pagato",
  },
} as const;

const picked = {
  latest: "ultima",
  oldest: "prima",
  largest: "la piu alta",
  smallest: "la piu bassa",
  urgent: "la prima a scadere",
  next: "la prossima a scadere",
};

const openPicked = {
  latest: "piu recente",
  oldest: "piu vecchia",
  largest: "piu alta",
  smallest: "piu bassa",
  urgent: "piu urgente",
  next: "prossima a scadere",
};

function openInvoices(context: AiContext) {
  return placeOf("open-invoices", "Apri fatture e documenti", "invoices", context);
}

// Documents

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

function oneLine(invoice: Invoice, context: AiContext): string {
  const owner = context.companyCount > 1 ? `${context.companies.get(invoice.companyId)?.ragioneSociale}: ` : "";
  return `${documentName(invoice)} del ${formatIsoDate(invoice.issueDate)}, ${owner}${invoiceCounterpartyName(context, invoice)}, ${formatEuro(invoice.totale)} con IVA`;
}

function pickFrom(invoices: readonly Invoice[], pick: NonNullable<Reading["pick"]>): Invoice | undefined {
  return invoices.toSorted(orders[pick])[0];
}

/** What narrows the documents down, as it stands in the first line. */
function conditionsOf({ accounts, unknown, amount, besides }: Reading): string[] {
  return [
    ...(besides?.invoice ? ["oltre a quella"] : []),
    ...accounts.map(({ description }) => description),
    ...(unknown.length > 0 ? [`con "${unknown.join(" ")}"`] : []),
    ...(amount ? [boundsText(amount)] : []),
  ];
}

function boundsText({ from, to }: AskedAmount): string {
  if (from === to) return `da ${formatEuro(from)}`;
  if (from === 0) return `fino a ${formatEuro(to)}`;
  return to === Number.POSITIVE_INFINITY
    ? `da almeno ${formatEuro(from)}`
    : `da ${formatEuro(from)} a ${formatEuro(to)}`;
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

// Money that has come or gone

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
    const bound = totalBound(whole);
    const reading = bound ? { ...whole, amount: undefined } : whole;
    const [cycle] = cyclesWith(reading, context, side) as [InvoiceCycle];
    const { time, parties, by } = reading;
    // "Quanto incasso a dicembre" is what is still to come.
    if (time && time.period.from > todayUtc()) return openAnswer(cycle)(reading, context);
    // Who looks for a sum that has come or gone looks for the invoice that it belongs to.
    if (reading.amount && reading.amount.from === reading.amount.to) {
      const sums = sumsOf(inTime(fitting(context.invoices, reading, context), time?.period, "issue"), context);
      const verdict = paidVerdict(reading, { ...sums, paid: sums.total - sums.open });
      // "Ieri e arrivato un bonifico da 584,10" is for an invoice of any time.
      const search = sums.count > 0 ? reading : { ...reading, time: undefined, dueTime: undefined };
      return { ...documentsAnswer(cycle)(search, context), verdict };
    }
    const ofParty = parties.length > 0 && !time;
    const period = time?.period ?? (reading.each ? yearOf(reading) : ofParty || reading.pick ? undefined : thisYear());
    const ofCycle = fitting(context.invoices, { ...reading, overdue: undefined }, context).filter(
      (invoice) => invoice.cycle === cycle,
    );
    // "Ha pagato l'ultima fattura?" is about that invoice, "l'ultimo incasso" about the money.
    const pickedInvoice =
      reading.pick && /\b(?:fattura|bolletta)\b/.test(reading.plain)
        ? pickFrom(ofCycle.filter(isEconomicallyRelevantInvoice), reading.pick)
        : undefined;
    const invoices = pickedInvoice ? [pickedInvoice] : ofCycle;
    // "Quanto ho fatturato? E incassato?" asks for the money of that time, "e di queste?" for that of its invoices.
    // "Mi ha pagato settembre?" is about the invoice of September.
    // "Ha incassato tutto il 2026?", "mi ha dato i soldi di marzo?" are about its invoices, too.
    const isPaidTime =
      (parties.length > 0 && /^(?:di|del|dell)$/.test(time?.preposition ?? "") && asksYesOrNo(reading)) ||
      (by === "issue" && /^(?:pagat|saldat)/.test(time?.preposition ?? "")) ||
      /\b(?:pagat|saldat|incassat)\w* tutt\w+\b(?! e\b| i (?:\w+ )?client)/.test(plainText(reading.text));
    const isOfInvoices =
      time !== undefined &&
      (isPaidTime || by === "issue") &&
      (isPaidTime ||
        reading.accounts.length > 0 ||
        /\b(fattur[ae]\b|bollett)/.test(reading.plain) ||
        /\b(?:ne|quante|quest[ei]|quell[ei](?! d))\b/.test(plainText(reading.text)));
    const all = (isOfInvoices ? inTime(invoices, period, "issue") : invoices)
      .flatMap((invoice) => (context.payments.get(invoice.id) ?? []).map((payment) => ({ ...payment, invoice })))
      .sort(descending(({ date }) => date));
    const paid = all.filter(({ date }) => isOfInvoices || !period || isWithin(period, date));
    const largest = reading.pick === "largest" ? paid.toSorted(descending(({ amount }) => amount)) : undefined;
    const shown = reading.pick === "latest" ? paid.slice(0, 1) : (largest?.slice(0, 1) ?? paid);
    const asked = isOfInvoices ? inTime(invoices, period, "issue") : invoices;
    const open = sumsOf(asked, context);
    const { settled, open: stillOpen } = sides[cycle];
    const paidIn = (part: AskedPeriod) => {
      const amount = sumMoney(
        all.filter(({ date }) => isWithin(part, date)),
        (payment) => payment.amount,
      );
      return { net: amount, total: amount };
    };
    const told = period && overTime(bound ? whole : reading, period, paidIn, context);
    const named = told ? undefined : eachByName(paid, reading, context);
    const label = readLine(
      told ? told.label : period?.label,
      pickedInvoice
        ? `${settled} sulla fattura ${documentName(pickedInvoice)} del ${formatIsoDate(pickedInvoice.issueDate)}`
        : `${reading.pick === "latest" ? `ultimi ${settled}` : settled}${largest ? ", il piu alto" : ""}${isOfInvoices ? " sulle fatture di quel periodo" : ""}`,
      ...conditionsOf(reading),
      whoOf(reading, cycle),
    );
    const [only] = reading.pick ? shown : [];
    const one = only
      ? ` il ${formatIsoDate(only.date)}${parties.length === 1 ? "" : `, ${invoiceCounterpartyName(context, only.invoice)}`}`
      : "";
    const isOfSomething = parties.length + reading.accounts.length + reading.unknown.length > 0 || isOfInvoices;
    const left = isOfSomething
      ? exceeds(open.open, 0)
        ? `; ancora ${stillOpen} ${formatEuro(open.open)}${overdueText(open)}${aheadText(asked, context)}`
        : `; non resta niente ${stillOpen}`
      : "";
    const owner = reading.pick ? undefined : splitOf(reading, cycle, context);
    const split = owner
      ? splitText(
          shown,
          ({ invoice }) => owner(invoice),
          (those) => sumMoney(those, ({ amount }) => amount),
          ({ date }) => date,
          period,
        )
      : "";
    const lines = listOf(
      shown,
      ({ date, amount, invoice }) =>
        `${formatEuro(amount)} il ${formatIsoDate(date)}, fattura ${documentName(invoice)} ${invoiceCounterpartyName(context, invoice)}`,
      "altri",
      12,
    );
    const sum = sumMoney(shown, ({ amount }) => amount);
    // All that somebody was ever paid may be more than one thinks of.
    const inYear = paidIn(thisYear()).net;
    const isOfYears = ofParty && !reading.pick && !told && exceeds(inYear, 0) && exceeds(sum, inYear);
    // At the beginning of a year the last one tells more.
    const isOfNewYear =
      !isOfSomething && !time && period?.label === thisYear().label && usualYear().label !== period.label && !told;
    const lastYear = ofMonths(Number(todayUtc().slice(0, 4)) - 1, 1, 12);
    const ofYear = isOfYears
      ? `, di cui ${formatEuro(inYear)} nel ${thisYear().label}`
      : isOfNewYear
        ? `; nel ${lastYear.label} ${formatEuro(paidIn(lastYear).net)}`
        : "";
    // Whoever names a time asks whether something was paid then; for which month a rent was, that doesn't tell.
    const isOfTime = time !== undefined && !isOfInvoices;
    // Money goes out for taxes, too.
    const isOfAll = !isOfSomething && !reading.pick && !/\b(?:client|fornitor|fattur|bollett)/.test(reading.plain);
    const takings = isOfAll && cycle === "attiva" && period && !told ? takingsText(period, context) : "";
    const forms =
      isOfAll && cycle === "passiva" && isOfTime
        ? context.f24Items.filter(({ paidAt }) => paidAt && isWithin(period!, paidAt))
        : [];
    const taxes = sumMoney(forms, ({ amount }) => amount);
    const taxText = exceeds(taxes, 0) && !told ? ` Tributi pagati con F24: ${formatEuro(taxes)}.` : "";
    const isTold = (pickedInvoice || (isOfSomething && !reading.pick)) && !(isOfTime && reading.accounts.length > 0);
    const amounts = isOfTime ? { open: exceeds(sum, 0) ? 0 : 1, overdue: 1 } : open;
    const isPaid = told || named || bound || !isTold ? undefined : paidVerdict(reading, { ...amounts, paid: sum });
    // Who hears "no" wants to know what is missing, not what has come.
    const missing = isPaid?.startsWith("No") && !isOfTime ? owing(asked, context) : [];
    const missingLabel = readLine(
      period?.label,
      `${stillOpen}${isOfInvoices ? " sulle fatture di quel periodo" : ""}`,
      ...conditionsOf(reading),
      whoOf(reading, cycle),
    );
    const missingText = `${missingLabel}: ${formatEuro(open.open)}${overdueText(open)}${aheadText(asked, context)}${missing.length > 3 ? "" : ` (${missing.length === 1 ? "fattura" : "fatture"} ${missing.map(documentName).join(", ")})`}${exceeds(sum, 0) ? `; ${settled} ${formatEuro(sum)}` : ""}.`;
    return {
      verdict:
        (told ?? named)
          ? (told ?? named)?.verdict
          : bound
            ? isInBound(bound, sum, reading)
            : isOfSomething && asked.length === 0
              ? undefined
              : (anybodyText(shown, cycle, reading, context) ??
                doneLead(shown, cycle, reading, context) ??
                isPaid ??
                existsVerdict(reading, shown.length)),
      said:
        isOfSomething && asked.length === 0 && !told
          ? closeSentence(
              readLine(
                isOfInvoices ? period?.label : undefined,
                "nessuna fattura",
                ...conditionsOf(reading),
                whoOf(reading, cycle),
              ),
            )
          : missing.length > 0
            ? missingText
            : `${label}: ${(told ?? named)?.said ?? formatEuro(sum)}${one}${ofYear}${left}.${taxText}${takings}${split}`,
      amount: told?.change ?? sum,
      parts: {
        situation:
          missing.length > 0
            ? `\n${invoiceLines(missing, context, parties.length !== 1)}`
            : told?.lines || lines || "nessun movimento registrato.",
        missing: "Contano incassi e pagamenti registrati sulle fatture; F24, scontrini e altre uscite sono a parte.",
        action:
          missing.length > 0
            ? `In "Partite aperte" registra ${cycle === "attiva" ? "l'incasso" : "il pagamento"}, se e gia avvenuto.`
            : 'Apri "Spese, F24 e banca" per i movimenti di cassa e banca.',
        professional: professionalLine(context, isOfSomething && exceeds(open.overdue, 0)),
      },
      actions: missing.length === 1 ? [openInvoice(missing[0]!)] : undefined,
    };
  };
}

/** "Mi ha pagato di piu Rossi o Bianchi?", "Rossi mi deve meno di Bianchi?" */
function eachByName(paid: readonly { amount: number; invoice: Invoice }[], reading: Reading, context: AiContext) {
  const names = [...new Set(reading.parties.map(({ denominazione }) => denominazione))];
  if (names.length < 2 || !/\b(?:piu|meno)\b/.test(reading.plain)) return undefined;
  const figures = names.map((label) => {
    const own = paid.filter(({ invoice }) => invoiceCounterpartyName(context, invoice) === label);
    const sum = sumMoney(own, ({ amount }) => amount);
    return { label, net: sum, total: sum };
  });
  return sideBySide(figures, reading);
}

/** Of which invoices something is open, the one that fell due first before the others. */
function owing(invoices: readonly Invoice[], context: AiContext): Invoice[] {
  return invoices
    .filter((invoice) => exceeds(openOf(invoice, context), 0))
    .toSorted(ascending(({ dueDate }) => dueDate));
}

/** By when the rest is to be paid: whether somebody is late can't be told without. */
function aheadText(invoices: readonly Invoice[], context: AiContext): string {
  const open = owing(invoices, context);
  const [next, ...others] = open.filter((invoice) => !isOverdue(invoice));
  if (!next) return "";
  const isLate = open.some(isOverdue);
  const due = `${others.length > 0 ? "prossima scadenza" : isLate ? "il resto entro" : "in scadenza"} il ${formatIsoDate(next.dueDate)}`;
  return `, ${due}`;
}

// What is open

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

/** "Come glielo scrivo, a quello in ritardo?" */
function onlyLateCustomer(context: AiContext): Counterparty[] {
  const late = context.invoices.filter(
    (invoice) => invoice.cycle === "attiva" && isOverdue(invoice) && exceeds(openOf(invoice, context), 0),
  );
  const ids = new Set(late.map(({ customerId }) => customerId));
  return ids.size === 1 ? context.customers.filter(({ id }) => ids.has(id)) : [];
}

/** A text to copy for whoever owes something, the late invoices first. Nothing is sent. */
export function reminderAnswer(reading: Reading, context: AiContext): Answer {
  const named = reading.parties.length > 0 ? reading.parties : customersSpokenOf(reading, context);
  const parties = named.length > 0 ? named : onlyLateCustomer(context);
  const open = fitting(
    context.invoices,
    { ...reading, parties, overdue: undefined, amount: undefined },
    context,
  ).filter((invoice) => invoice.cycle === "attiva" && exceeds(openOf(invoice, context), 0));
  const late = open.filter(isOverdue);
  const asked = (late.length > 0 ? late : open).toSorted(ascending(({ dueDate }) => dueDate));
  const [first] = asked;
  if (parties.length !== 1 || !first) {
    const owing = byParty(late, (invoice) => openOf(invoice, context), context);
    return {
      text:
        parties.length === 1
          ? `${parties[0]!.denominazione} non ha fatture da pagare: non c'e niente da sollecitare.`
          : `Dimmi per quale cliente e ti preparo il testo.${listOf(owing, ({ name, amount }) => `${name}: scaduti ${formatEuro(amount)}`, "altri", 8)}`,
    };
  }
  const invoices = asked.map(
    (invoice) =>
      `- fattura ${documentName(invoice)} del ${formatIsoDate(invoice.issueDate)}, scadenza ${formatIsoDate(invoice.dueDate)}: ${formatEuro(openOf(invoice, context))}`,
  );
  return {
    text: [
      "Testo da copiare, non ho inviato nulla:",
      `Gentile ${parties[0]!.denominazione},`,
      late.length > 0 ? "ci risultano ancora da pagare:" : "le ricordiamo le prossime scadenze:",
      ...invoices,
      `In tutto ${formatEuro(sumMoney(asked, (invoice) => openOf(invoice, context)))}. Le chiediamo di provvedere appena possibile; se ha gia pagato, non tenga conto di questo messaggio.`,
      "Cordiali saluti",
      context.companies.get(first.companyId)?.ragioneSociale ?? context.companyName,
    ].join("\n"),
    actions: [placeOf("open-items", "Apri partite aperte", "cash", context)],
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
