import type { CashLedgerDocument } from "../../shared/contracts";
import { showInList } from "../records/list-places";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { openBooksOf } from "../shell/books";
import { openModal } from "../shell/modals";
import { navigateToView } from "../shell/navigation";
import type { Arguments } from "../shell/registry";
import { filteredCashDocuments } from "./documents";

export function openCashTab(tab: string): void {
  appState.cashTab = tab as typeof appState.cashTab;
}

export function showCashDocuments(filter: string): void {
  appState.cashTab = "documents";
  appState.cashFilter = filter as typeof appState.cashFilter;
}

/** Opens the list where this document stands. Filters that would hide it are taken back. */
function showInArchive(document: CashLedgerDocument): void {
  openBooksOf(document);
  appState.cashTab = "documents";
  if (filteredCashDocuments([document]).length === 0) {
    appState.cashFilter = "all";
    appState.globalSearch = "";
  }
  showInList("cash-documents", document.id);
}

/**
 * A link may name a tab, the documents that it is about, one of them, a tax whose F24 form is missing or late, or a form that
 * is to be completed.
 */
export function openCash({ tab, filter, documentId, tax, period, complete }: Arguments): void {
  if (tab) openCashTab(tab);
  if (filter) showCashDocuments(filter);
  const document = documentId && recordById(appState.cashDocuments, documentId);
  if (document) showInArchive(document);
  if (tax) openModal(tab === "latePayments" ? "ravvedimento" : "cashDocument", { tax, period });
  if (complete) openModal("cashDocument", { documentId: complete });
}

/** Leads to a document that has just been saved. */
export function showSavedDocument(document: CashLedgerDocument): void {
  navigateToView("cash");
  showInArchive(document);
  appState.notice = document.managementItemId
    ? "Documento salvato: prima nota e costo/ricavo sono stati creati e sincronizzati nel Core."
    : "Documento salvato e sincronizzato nel Core.";
}
