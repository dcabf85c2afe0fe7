import { canPostInvoiceAccounting } from "../../shared/amounts";
import type { Invoice } from "../../shared/contracts";
import { nextBusinessDate, todayUtc } from "../../shared/dates";
import { descending } from "../../shared/lists";
import { remembered } from "../../shared/remember";
import { activeCompanyInvoices } from "./active-client";

// What the screens of several areas ask about an invoice.

export function registrationStatusLabel(invoice: Invoice): string {
  if (invoice.accountingMovementId) return "registrata";
  return canPostInvoiceAccounting(invoice) ? "da registrare" : "non registrabile";
}

export function isIssuableInvoice({ cycle, state }: Invoice): boolean {
  return cycle === "attiva" && (state === "bozza" || state === "validata");
}

export function isReadyForSdi({ cycle, state, sdiState }: Invoice): boolean {
  return cycle === "attiva" && state !== "bozza" && state !== "scartata" && sdiState === "non_inviata";
}

/** A credit or debit note may correct it. */
export function isCorrectableInvoice({ cycle, type, state, sdiState }: Invoice): boolean {
  if (cycle !== "attiva" || type === "TD04" || type === "TD05") return false;
  return !["bozza", "scartata", "archiviata"].includes(state) && (sdiState === "inviata" || sdiState === "consegnata");
}

/** The value of "12" and of "12/2026" of that year; 0 for a number of another form. */
function invoiceNumberSequence({ number, year }: Invoice): number {
  const [, sequence, ofYear] = /^(\d+)(?:\s*\/\s*(\d{4}))?$/.exec(number.trim()) ?? [];
  return sequence && (!ofYear || Number(ofYear) === year) ? Number(sequence) : 0;
}

export const compareInvoicesNewestFirst = descending<Invoice>(
  ({ issueDate }) => issueDate,
  ({ year }) => year,
  invoiceNumberSequence,
  ({ createdAt }) => createdAt,
  ({ id }) => id,
);

const latestIssueDate = remembered((invoices: Invoice[]) =>
  invoices
    .map(({ issueDate }) => issueDate)
    .sort()
    .at(-1),
);

/** The month of the latest invoice, for screens that open on a period; this month when there is none. */
export function latestInvoicePeriod(): string {
  return (latestIssueDate(activeCompanyInvoices()) ?? todayUtc()).slice(0, 7);
}

/** When the VAT figures of a month's quarter are due at the tax agency. */
export function lipeDeadline(period: string): string {
  const [year, month] = period.split("-").map(Number) as [number, number];
  const dates = [`${year}-05-31`, `${year}-09-30`, `${year}-11-30`, `${year + 1}-02-28`];
  return nextBusinessDate(dates[Math.ceil(month / 3) - 1]!);
}
