import type { CashLedgerDocument } from "../../shared/contracts";
import { showInList } from "../records/list-places";
import { appState } from "../records/state";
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

/** A link may name a tab, or the documents that it is about. */
export function openCash({ tab, filter }: Arguments): void {
  if (tab) openCashTab(tab);
  if (filter) showCashDocuments(filter);
}

/** Leads to a document that has just been saved. Filters that would hide it are taken back. */
export function showCashDocument(document: CashLedgerDocument): void {
  navigateToView("cash", { tab: "documents" });
  if (filteredCashDocuments([document]).length === 0) {
    appState.cashFilter = "all";
    appState.globalSearch = "";
  }
  showInList("cash-documents", document.id);
  appState.notice = document.managementItemId
    ? "Documento salvato: prima nota e costo/ricavo sono stati creati e sincronizzati nel Core."
    : "Documento salvato e sincronizzato nel Core.";
}
