import { isEconomicallyRelevantInvoice } from "../../../../shared/amounts";
import type { InvoiceCycle } from "../../../../shared/contracts";
import { todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { documentName } from "../../../../shared/invoices";
import { descending } from "../../../../shared/lists";
import { exceeds, sumMoney } from "../../../../shared/money";
import { closeSentence } from "../../../../shared/text";
import { invoiceCounterpartyName } from "../../common/counterparties";
import { type AskedPeriod, isWithin, ofMonths, thisYear, usualYear } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { plainText } from "../reading/words";
import { formatIsoDate } from "../text";
import type { Answering } from "./answer";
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
