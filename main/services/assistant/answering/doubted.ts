import { addDaysIso } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { agree, sumMoney } from "../../../../shared/money";
import { vatSoFar } from "../../taxes/periods";
import type { AiContext } from "../context";
import type { Found, RowsOf } from "../executor/found";
import { isWithin } from "../executor/matching";
import { run } from "../executor/run";
import { sumOf } from "../executor/worth";
import type { Query, Row } from "../query";
import { doubledBills, unpostedInvoices } from "../rows/flaws";
import { unissuedText } from "../writer/remarks";
import { listOf, rowLine } from "../writer/rows";
import { unissuedIn } from "../writer/states";

/** Whether an invoice, its payment, or the VAT on it is among the rows. */
function isBehind(rows: readonly Row[]): (invoice: Row) => boolean {
  const documents = new Set(rows.map(({ id, documentId = id }) => documentId));
  const ofVat = rows.filter((row) => row.rows === "taxes" && row.kind.includes("iva"));
  return ({ id, companyId, date }) =>
    documents.has(id) ||
    ofVat.some((vat) => vat.companyId === companyId && vat.taxPeriod && isWithin(vat.taxPeriod, date));
}

/** VAT that is less by the credit of the period before rests on the invoices of that one, too. */
function withCredits(rows: readonly Row[], taxes: readonly Row[]): readonly Row[] {
  const ofVat = rows.filter(({ kind, taxPeriod }) => taxPeriod && kind.includes("iva"));
  const begun = new Set(ofVat.map(({ companyId, taxPeriod }) => `${companyId} ${taxPeriod!.from}`));
  const isBefore = ({ companyId, taxPeriod }: Row) =>
    taxPeriod !== undefined && begun.has(`${companyId} ${addDaysIso(taxPeriod.to, 1)}`);
  const before = taxes.filter((one) => one.credit && isBefore(one) && !rows.includes(one));
  return before.length > 0 ? withCredits([...rows, ...before], taxes) : rows;
}

const isBehindFigure = (rows: readonly Row[], rowsOf: RowsOf) => isBehind(withCredits(rows, rowsOf("taxes") ?? []));

/** What a figure rests on, and what may still change it. */
export interface Grounds {
  explained: string[];
  flaws: string[];
  /** "L'IVA che ho versato è giusta?" Nothing was paid. Nor is confirmed what comes to something else. */
  isNone: boolean;
  /** A bill behind it may be there twice. */
  isDoubled: boolean;
  /** What VAT would be without it. */
  withoutDouble?: string;
  /** Drafts, and what was refused. */
  unissued?: string;
}

const named = (doubles: readonly Row[]) => (doubles.length > 1 ? "le fatture forse doppie" : "la fattura forse doppia");

/** A double takes its VAT off, or adds it to a credit. What it changes in other periods nobody can say. */
export function vatWithoutDoubles(vat: Row, doubles: readonly Row[], context: AiContext): string | undefined {
  const { companyId, taxPeriod, total } = vat;
  const period = context.vatPeriods.find(
    (one) => one.companyId === companyId && one.period === taxPeriod?.to.slice(0, 7),
  );
  const ids = new Set(doubles.map(({ id }) => id));
  const entries = context.vatOfDocuments.filter(({ invoiceId }) => ids.has(invoiceId));
  const isOfPeriod = entries.every(({ date }) => taxPeriod && isWithin(taxPeriod, date));
  const isCertain = isOfPeriod && vat.kind.includes("iva") && period?.owed === total;
  const tax = sumMoney(entries, (entry) => (entry.registerType === "acquisti" ? entry.vat : -entry.vat));
  if (isCertain && total === 0 && tax > 0) {
    const { owed, remainingCredit } = vatSoFar(context.companies.get(companyId)!, period, { more: tax });
    const then = owed > 0 ? `${formatEuro(owed)} da versare` : `${formatEuro(remainingCredit)} a credito`;
    return `Senza ${named(doubles)} sarebbero ${then}, non ${formatEuro(vat.credit ?? 0)} a credito.`;
  }
  // Who pays by quarter pays interest on that, too.
  const more = period ? tax * (total / (total - period.interest)) : 0;
  return isCertain && total > 0 && more > 0
    ? `Senza ${named(doubles)} sarebbero ${formatEuro(total + more)}, non ${formatEuro(total)}.`
    : undefined;
}

/** "Quanta IVA devo per maggio?", "è sbagliata?" It may be paid already. */
function orPaid(found: Found, rowsOf: RowsOf): Found {
  const { query, rows } = found;
  const isPaid = query.state === "open" && query.time?.by === "taxPeriod" && rows.length === 0;
  return isPaid ? run({ ...query, state: undefined }, rowsOf) : found;
}

/**
 * "Quanto devo davvero?" What a figure would be without the bills behind it that may be there twice, as far as it is
 * certain. What was paid for one is gone.
 */
export function withoutDoubles(found: Found, rowsOf: RowsOf, context: AiContext): string | undefined {
  const all = doubledBills(context);
  if (all.length === 0) return undefined;
  const { query, rows, groups } = orPaid(found, rowsOf);
  const isOfOne = query.first !== undefined || query.only?.document !== undefined || groups.length > 0;
  if (query.ask !== "amount" || isOfOne || (query.value && query.value !== "credit")) return undefined;
  const doubles = all.filter(isBehindFigure(rows, rowsOf));
  if (query.rows.join() !== "purchases")
    return rows.length === 1 ? vatWithoutDoubles(rows[0]!, doubles, context) : undefined;
  if (query.state === "paid") return undefined;
  const ids = new Set(doubles.map(({ id }) => id));
  const others = rows.filter(({ documentId = "" }) => !ids.has(documentId));
  const [sum, rest] = [rows, others].map((some) => formatEuro(sumOf(some, query)));
  return sum === rest ? undefined : `Senza ${named(doubles)} sarebbero ${rest}, non ${sum}.`;
}

/** What is withheld on invoices, and what it comes to reckoned anew. */
function withheldAnew(rows: readonly Row[], { invoices }: AiContext) {
  const documents = new Set(rows.map(({ id, documentId = id }) => documentId));
  return invoices.flatMap(({ id, withholding: own }) =>
    own && documents.has(id) ? { ...own, due: (own.taxableAmount * own.rate) / 100 } : [],
  );
}

/** "Sei sicuro?" How a tax comes about, and which invoices behind the figure have still to be looked at. */
export function groundsOf(query: Query, rowsOf: RowsOf, context: AiContext): Grounds {
  const asked = run(query, rowsOf);
  const found = orPaid(asked, rowsOf);
  const { rows } = found;
  const explained = rows.filter((row) => row.rows === "taxes" && row.reason).slice(0, 3);
  const withheld = query.value === "withheld" ? withheldAnew(rows, context) : [];
  const isOfBills = query.rows.some((one) => one === "purchases" || one === "payments");
  const isOfFigure = isBehindFigure(rows, rowsOf);
  const doubles = doubledBills(context).filter(isOfFigure);
  // Beside bills a double is told already.
  const flaws = [...(isOfBills ? [] : doubles), ...unpostedInvoices(context).filter(isOfFigure)];
  return {
    explained: [
      ...explained.map(({ title, reason }) => `${title}: ${reason}.`),
      ...withheld.map((one) => `Il ${one.rate}% di ${formatEuro(one.taxableAmount)} fa ${formatEuro(one.due)}.`),
    ],
    flaws: listOf(flaws, (row) => rowLine(row, context), 3),
    isNone: asked.holds === false || withheld.some(({ amount, due }) => !agree(amount, due)),
    isDoubled: doubles.length > 0,
    withoutDouble: withoutDoubles(found, rowsOf, context),
    unissued: unissuedText(unissuedIn(found), context),
  };
}
