import type { Invoice } from "../../../../shared/contracts";
import { hasOpenRefusal, integratesPurchase, isAdjustmentNote, isOwnDocument } from "../../../../shared/invoices";
import { ascending, groupBy } from "../../../../shared/lists";
import { remembered } from "../../../../shared/remember";
import { isToPost } from "../../../../shared/vat";
import { likeness } from "../../cash/risk";
import { holdsPeriodOpen } from "../../vat/liquidations";
import type { AiContext } from "../context";
import { isWithin } from "../executor/matching";
import type { Period, Row } from "../query";
import { formatIsoDate } from "../text";
import { invoiceRows } from "./documents";
import { workRow } from "./work";

// What is wrong in the data: figures may still change by it.

/** Its day, and its number in that year: "0118" and "118/2026" are one, "1/12" and "11/2" aren't. */
function marksOf({ date = "", fields }: Row): string[] {
  const year = date.slice(0, 4);
  const parts = fields?.number?.toUpperCase().match(/[A-Z]+|[1-9]\d*/g) ?? [];
  const number = parts.filter((part) => part !== year).join(" ");
  return /\d/.test(number) ? [date, `${year} ${number}`] : [date];
}

/**
 * Of two bills with the same supplier and amount, and the same day or number, one may be the other, entered twice: the open
 * one, else the later, and which it repeats.
 */
export function doublesAmong(bills: readonly Row[]): { double: Row; first: Row }[] {
  const known = bills.filter(({ documentId, isApart, total }) => documentId !== undefined && !isApart && total > 0);
  const alike = groupBy(known, ({ companyId, partyName: subjectName = "", total }) =>
    likeness(companyId, { date: "", subjectName }, total),
  );
  return [...alike.values()].flatMap((same) => {
    const marked = new Map<string, Row>();
    const inOrder = same.toSorted(
      ascending(
        ({ states }) => (states.includes("open") ? 1 : 0),
        ({ date = "" }) => date,
        ({ title }) => title,
      ),
    );
    return inOrder.flatMap((double) => {
      const marks = marksOf(double);
      const first = marks.flatMap((mark) => marked.get(mark) ?? [])[0];
      for (const mark of marks) marked.set(mark, first ?? double);
      return first ? [{ double, first }] : [];
    });
  });
}

const flawed = (row: Row, said: string): Row => ({ ...row, title: `${row.title} ${said}`, states: [] });

export const allDoubles = remembered((context: AiContext) => {
  const bills = context.invoices.filter(({ cycle }) => cycle === "passiva");
  return doublesAmong(invoiceRows(bills, context));
});

/** Which bill it is, and that nobody has to pay it again. */
export function titleOfFirst({ title, paidDate }: Row): string {
  return paidDate ? `${title}, già pagata il ${formatIsoDate(paidDate)}` : title;
}

/** Both may have the same number: where only one of them is paid, that tells them apart. */
export function asDouble({ double, first }: { double: Row; first: Row }): Row {
  const paid = double.paidDate ? `(pagata il ${formatIsoDate(double.paidDate)}) ` : "(ancora da pagare) ";
  return flawed(double, `${first.paidDate ? paid : ""}forse doppia di ${titleOfFirst(first)}`);
}

export function doubledBills(context: AiContext): Row[] {
  return allDoubles(context).map(asDouble);
}

interface Numbered {
  invoice: Invoice;
  digits: string;
  place: number;
}

/** "12", "0012" and "12/2026" are of one series, "12/A" and "FT 12" of others. Of "3/12" nobody knows which digits count. */
function numberedIn(invoice: Invoice): (Numbered & { series: string })[] {
  const { companyId, year, number } = invoice;
  const all: string[] = number.match(/\d+/g) ?? [];
  const ofYear = [all.indexOf(`${year}`), all.lastIndexOf(`${year}`.slice(2))].find((at) => at >= 0);
  const [digits, ...others] = all.length > 1 && ofYear !== undefined ? all.toSpliced(ofYear, 1) : all;
  const place = Number(digits);
  if (!digits || others.length > 0 || !Number.isSafeInteger(place)) return [];
  const signs = number.toUpperCase().replace(/[^A-Z]/g, "");
  return [{ invoice, digits, place, series: `${companyId} ${year} ${signs}` }];
}

/** Notes and integrations are numbered with the invoices, unless one has the number of an invoice. */
function numberedTogether(series: readonly Numbered[]): Numbered[][] {
  const isApart = ({ invoice }: Numbered) => isAdjustmentNote(invoice) || integratesPurchase(invoice);
  const invoices = series.filter((one) => !isApart(one));
  const taken = new Set(invoices.map(({ place }) => place));
  const others = [...groupBy(series.filter(isApart), ({ invoice }) => invoice.type).values()];
  const isOwnSeries = (notes: readonly Numbered[]) => notes.some(({ place }) => taken.has(place));
  return [
    [...invoices, ...others.filter((notes) => !isOwnSeries(notes)).flat()],
    ...others.filter((notes) => isOwnSeries(notes)),
  ];
}

const mostNumbersNamed = 10;

/** "Manca il numero 8 (tra il 12/07/2025 e il 12/08/2025)". */
function missingFrom(series: readonly Numbered[]): string | undefined {
  const inOrder = series.toSorted(ascending(({ place }) => place));
  const gaps = inOrder.flatMap((after, at) => {
    const before = inOrder[at - 1];
    return before && after.place - before.place > 1 ? [{ before, after }] : [];
  });
  const missing = gaps.reduce((all, { before, after }) => all + after.place - before.place - 1, 0);
  if (missing === 0) return undefined;
  if (missing > mostNumbersNamed)
    return `mancano ${missing} numeri tra ${inOrder[0]!.invoice.number} e ${inOrder.at(-1)!.invoice.number}`;
  const named = gaps.map(({ before, after }) => {
    const numbers = Array.from({ length: after.place - before.place - 1 }, (_, more) => {
      const digits = `${before.place + more + 1}`.padStart(before.digits.length, "0");
      return before.invoice.number.replace(new RegExp(`(?<!\\d)${before.digits}(?!\\d)`), digits);
    });
    const [from, to] = [before, after].map(({ invoice }) => formatIsoDate(invoice.issueDate));
    return `${numbers.join(", ")} (tra il ${from} e il ${to})`;
  });
  return `${missing === 1 ? "manca il numero" : "mancano i numeri"} ${named.join(", ")}`;
}

/** Between the first and the last document that a company issued in a year no number is left out. */
export const missingNumbers = remembered((context: AiContext): Row[] => {
  const numbered = context.invoices.filter(isOwnDocument).flatMap(numberedIn);
  return [...groupBy(numbered, ({ series }) => series).values()].flatMap(numberedTogether).flatMap((series) => {
    const missing = missingFrom(series);
    if (!missing) return [];
    const { id, companyId, year, issueDate } = series[0]!.invoice;
    const title = `Fatture emesse nel ${year}: ${missing}`;
    return [{ ...workRow({ id: `numbers ${id}`, companyId, title }), billedOn: issueDate }];
  });
});

/** That no number is missing is known only where each can be read. */
export function areNumbersKnown(invoices: readonly Invoice[]): boolean {
  const issued = invoices.filter(isOwnDocument);
  return issued.length > 0 && issued.every((invoice) => numberedIn(invoice).length > 0);
}

export function isNumberedThroughout(context: AiContext): boolean {
  return areNumbersKnown(context.invoices) && missingNumbers(context).length === 0;
}

/** Refused, and none was sent in their place. */
export function refusedInvoices(context: AiContext): Row[] {
  return invoiceRows(
    context.invoices.filter((invoice) => isOwnDocument(invoice) && hasOpenRefusal(invoice)),
    context,
  );
}

export function unpostedInvoices(context: AiContext): Row[] {
  const unposted = context.invoices.filter((invoice) => isToPost(context.companies.get(invoice.companyId), invoice));
  return invoiceRows(unposted, context).map((row) => flawed(row, "non ancora registrata in contabilità"));
}

/** Invoices that are wrong, also for whoever doesn't see the journal, and the mistakes that the checks find in it and in VAT. */
export function flawsIn(context: AiContext): Row[] {
  const mistakes = context.auditReport.issues.filter(
    ({ severity, domain }) => severity === "critical" && (domain === "contabilita" || domain === "iva"),
  );
  return [
    ...doubledBills(context),
    ...unpostedInvoices(context),
    ...mistakes.map(({ id, companyId, title, detail }) =>
      workRow({ id, companyId, title: `${title}: ${detail.replace(/\.$/, "")}` }),
    ),
  ];
}

/** All that a check of the data finds. */
export const foundByCheck = remembered((context: AiContext): Row[] => [
  ...missingNumbers(context),
  ...refusedInvoices(context),
  ...flawsIn(context),
]);

/** Of doubles both, as it may be asked which of them is paid. */
export function bothOf(doubles: ReturnType<typeof doublesAmong>): Row[] {
  return doubles.flatMap(({ double, first }) => [first, double]).map((row) => ({ ...row, states: [] }));
}

/** What is wrong in a time, if one is asked about. */
export function flawsOf(period: Period | undefined, context: AiContext): Row[] {
  return foundByCheck(context).filter(({ date }) => !period || isWithin(period, date));
}

/** The invoices that keep a time from being closed, though nothing is wrong with them. */
export function unfinishedOf(period: Period | undefined, context: AiContext): Row[] {
  const wrong = new Set(foundByCheck(context).map(({ id }) => id));
  const open = context.invoices.filter((one) => (!period || isWithin(period, one.issueDate)) && holdsPeriodOpen(one));
  return invoiceRows(open, context).filter(({ id }) => !wrong.has(id));
}
