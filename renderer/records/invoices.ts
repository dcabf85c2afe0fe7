import { canPostInvoiceAccounting } from "../../shared/amounts";
import type { Company, Invoice } from "../../shared/contracts";
import { latest, todayUtc } from "../../shared/dates";
import {
  acceptsNotes,
  documentName,
  invoiceTitle,
  isAdjustmentNote,
  isOwnDocument,
  sdiQueueBlocker,
} from "../../shared/invoices";
import { remembered } from "../../shared/remember";
import { counted } from "../../shared/text";
import { isToPost } from "../../shared/vat";
import { html, type Markup } from "../ui/html";
import { scopeToBooks } from "./active-client";
import { customerDisplayName } from "./labels";
import { showInList } from "./list-places";
import { recordById } from "./records";
import { searcher } from "./search-texts";
import { appState } from "./state";

// What the screens of several areas ask about an invoice.

export function registrationStatusLabel(invoice: Invoice): string {
  if (invoice.withdrawal) return "ritirata";
  if (invoice.accountingMovementId) return "registrata";
  return canPostInvoiceAccounting(invoice) ? "da registrare" : "non registrabile";
}

/** Those that the firm still has to post. */
export const invoicesToPost = remembered((invoices: Invoice[], companies: Company[]) =>
  invoices.filter((invoice) => isToPost(recordById(companies, invoice.companyId), invoice)),
);

/** The invoices that hold a query, trimmed and in lower case. */
export const searchInvoices = searcher<Invoice>((invoice) => {
  const { customerId, type, cycle, state, sdiState, relatedInvoiceNumber, totale } = invoice;
  const names = [documentName(invoice), customerDisplayName(customerId)];
  return [...names, type, cycle, state, sdiState, relatedInvoiceNumber, totale];
});

/** Its name, which opens it. */
export function invoiceLink(invoice: Invoice): Markup {
  return html`<button type="button" class="link-button" data-detail="invoice-document" data-id="${invoice.id}">${invoiceTitle(invoice)}</button>`;
}

/** Own documents that wait to be sent; drafts are issued first. */
export function waitingForSdi(invoices: Invoice[]): { toSend: number; drafts?: string } {
  const unsent = invoices.filter((invoice) => isOwnDocument(invoice) && !sdiQueueBlocker(invoice));
  const drafts = invoices.filter((invoice) => isOwnDocument(invoice) && invoice.state === "bozza").length;
  return {
    toSend: unsent.length,
    drafts: drafts > 0 ? `e ${counted(drafts, "bozza", "bozze")} da emettere` : undefined,
  };
}

export function isIssuableInvoice(invoice: Invoice): boolean {
  return isOwnDocument(invoice) && (invoice.state === "bozza" || invoice.state === "validata");
}

/** A credit or debit note may correct it. */
export function isCorrectableInvoice(invoice: Invoice): boolean {
  return invoice.cycle === "attiva" && !isAdjustmentNote(invoice) && acceptsNotes(invoice);
}

/** The filters that hide none. */
export const allInvoices = {
  invoiceSort: "newest",
  invoiceStatusFilter: "all",
  invoicePassiveStatusFilter: "all",
  invoiceAmountMin: "",
  invoiceAmountMax: "",
} satisfies Partial<typeof appState>;

/** Selects an invoice that has just come in, or was found by a search, and drops what else might hide it. */
export function showInvoice(id: string, tab: "active" | "passive", globalSearch = ""): void {
  Object.assign(appState, allInvoices, { selectedInvoiceId: id, invoiceTab: tab, globalSearch });
  showInList(`invoices-${tab}`, id);
}

const latestMonth = remembered((invoices: Invoice[], thisMonth: string) =>
  latest(invoices.map(({ issueDate }) => issueDate.slice(0, 7)).filter((month) => month <= thisMonth)),
);

/** The month of the latest invoice, for screens that open on a period; this month when none has come so far. */
export function latestInvoicePeriod(invoices = scopeToBooks(appState.invoices)): string {
  const thisMonth = todayUtc().slice(0, 7);
  return latestMonth(invoices, thisMonth) ?? thisMonth;
}
