import type { RavvedimentoTaxType } from "../../../../shared/contracts";
import { addDaysIso, daysBetween, todayUtc } from "../../../../shared/dates";
import { exceeds, sumMoney } from "../../../../shared/money";
import {
  calculateRavvedimentoOperoso,
  costOfExtension,
  LAST_LEGAL_INTEREST_RATE,
} from "../../../../shared/ravvedimento";
import type { Kind, Query, Row } from "../query";

// What rows are worth to a question.

const paidLateAs: [Kind, RavvedimentoTaxType][] = [
  ["iva", "iva_periodica"],
  ["tributi_locali", "altro"],
  ["inail", "altro"],
];

/** What a tax that is late costs beyond itself, paid on a day or so many days late. */
export function lateCostOf({ left = 0, date, dueDate = "", kind }: Row, payment: Pick<Query, "paidOn" | "daysLate">) {
  const { daysLate, paidOn = daysLate && dueDate ? addDaysIso(dueDate, daysLate) : todayUtc() } = payment;
  // Contributions have rules of their own.
  if (!exceeds(left, 0) || dueDate >= paidOn || kind.includes("inps"))
    return { penalty: 0, interest: 0, totalDue: left };
  const [, taxType = "imposte_dirette"] = paidLateAs.find(([one]) => kind.includes(one)) ?? [];
  const late = { taxAmount: left, dueDate, paymentDate: paidOn, taxType };
  // The rest of what was begun in June may wait for it, too.
  const extension = costOfExtension({ ...late, dueDate: date ?? dueDate });
  if (extension !== undefined) return { penalty: 0, interest: extension, totalDue: left + extension };
  return calculateRavvedimentoOperoso({ ...late, legalInterestRate: LAST_LEGAL_INTEREST_RATE });
}

/** By how many days it is late, or was paid late; below zero while there is time. */
export function daysOf({ dueDate, paidDate, left = 0, payments = [], kind }: Row): number {
  if (paidDate && payments.length > 0) return Math.max(...payments.map(daysOf));
  // For what is to be paid back no day was agreed.
  return dueDate && left >= 0 && !kind.includes("creditNote") ? daysBetween(dueDate, paidDate ?? todayUtc()) : 0;
}

/** A transfer takes a day or two: whoever was never later than that pays in time. */
export const graceDays = 3;

export function asksForRest({ state }: Pick<Query, "state">): boolean {
  return state === "open" || state === "late" || state === "inPart";
}

/** "L'ho pagata?", "quando l'ho pagata?" */
export function asksForPayment({ state, ask }: Pick<Query, "state" | "ask">): boolean {
  return state === "paid" && (ask === "whether" || ask === "when");
}

/** What all of them come to, and nothing else. */
export function asksForTotal({ ask, per, first, value, against }: Query): boolean {
  return (ask === "amount" || ask === "number") && !per && !first && !value && !against;
}

type Worth = Pick<Query, "state" | "value" | "paidOn" | "daysLate">;

/** Open rows are worth what is left of them, all others their usual amount. */
export function worthOf(row: Row, query: Worth): number {
  const { value } = query;
  if (value === "credit") return row.credit ?? 0;
  if (value === "vat") return row.rows === "taxes" ? row.net : row.total - row.net;
  if (value === "lateCost") return lateCostOf(row, query).totalDue;
  if (value === "days") return daysOf(row);
  if (value === "withheld") return row.withheld ?? 0;
  if (query.state === "paid" && row.paid !== undefined) return row.paid;
  // Earlier credit is taken off a tax before anything is owed.
  if (!asksForRest(query)) return row.rows === "taxes" ? row.total : row.net;
  // Of a tax whose amount nobody knows the balance of its month isn't owed.
  return row.left ?? (row.rows === "taxes" ? 0 : row.net);
}

/** Of a credit note what no invoice of the same party takes: whoever gets it back owes nothing. */
export const isRefund = ({ kind, left = 0 }: Row) => kind.includes("creditNote") && left < 0;

/** What was paid ahead in December is no part of the rest. */
export const isTaxPaidInPart = ({ rows, states, paid = 0, paidAhead = 0 }: Row) =>
  rows === "taxes" && states.includes("open") && exceeds(paid, paidAhead);

export const isLate = ({ states }: Row) => states.includes("late") && !states.includes("paid");

export function sumOf(rows: readonly Row[], query: Worth): number {
  return sumMoney(rows, (row) => worthOf(row, query));
}

/** "Il cliente con più fatture", "numero di fatture per cliente": documents are counted, and no customers or euros. */
export function asksForDocuments({ ask, only, first }: Pick<Query, "ask" | "only" | "first">): boolean {
  return first?.of === "number" || ((ask === "number" || ask === "average") && only?.kind?.join() === "invoice");
}

/** Notes that take something off are no invoices. */
export function withoutNotes(rows: readonly Row[]): readonly Row[] {
  const billed = rows.filter(({ kind }) => !kind.includes("creditNote"));
  return billed.length > 0 ? billed : rows;
}

/** An invoice counts once, whatever falls due of it. */
export function countOf(rows: readonly Row[]): number {
  return new Set(
    rows.map((row) => (row.rows === "sales" || row.rows === "purchases" ? (row.documentId ?? row.id) : row.id)),
  ).size;
}
