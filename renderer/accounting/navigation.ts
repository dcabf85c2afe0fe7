import { withCompanyDefaults } from "../../shared/companies";
import type { AccountingMovement } from "../../shared/contracts";
import { monthsRange } from "../../shared/dates";
import { companyOfBooks } from "../records/active-client";
import { showInList } from "../records/list-places";
import { recordById } from "../records/records";
import { appState, ifLoaded } from "../records/state";
import { openBooksOf } from "../shell/books";
import { navigateToView } from "../shell/navigation";
import type { Arguments } from "../shell/registry";
import { filteredMovements, narrowJournal, resetFilters } from "./journal-filters";

type Tab = typeof appState.accountingWorkspaceTab;

/** The journal shows all accounts, whichever ledger was open. */
export function openAccountingTab(tab: string): void {
  appState.accountingWorkspaceTab = tab as Tab;
  if (tab === "journal") narrowJournal({ accountCode: "" });
}

export function openLedger(accountCode: string): void {
  narrowJournal({ accountCode });
  appState.accountingWorkspaceTab = "ledgers";
}

/** A link may name a tab, the customer or supplier whose ledger it opens, or an invoice that waits for the journal. */
export function openAccounting({ tab, partyKind, partyId, invoiceId }: Arguments): void {
  if (tab) openAccountingTab(tab);
  if (invoiceId) Object.assign(appState, { accountingWorkspaceTab: "journal", accountingDocumentsOpen: true });
  if (partyKind) openPartyLedger(partyKind, partyId);
}

/** The account that holds all customers or suppliers, narrowed to this one if he has a record. */
function openPartyLedger(kind: string, id = ""): void {
  openBooksOf(recordById(appState.customers, id) ?? {});
  const { defaultSupplierAccount, defaultCustomerAccount } = withCompanyDefaults(companyOfBooks() ?? {});
  resetFilters();
  narrowJournal({ partyId: id.startsWith("legacy:") ? "" : id });
  openLedger(kind === "fornitore" ? defaultSupplierAccount : defaultCustomerAccount);
}

/** Leads to a movement that has just been registered. Filters that would hide it are taken back. */
export function showJournal(movement: AccountingMovement, notice: string): void {
  openBooksOf(movement);
  navigateToView("accounting", { tab: "journal" });
  // It is registered, whatever else has still to be loaded.
  if (ifLoaded(() => filteredMovements([movement]).length) === 0) {
    resetFilters();
    narrowJournal(monthsRange(Number(movement.date.slice(0, 4)), 1, 12));
    appState.accountingPeriodPreset = "custom";
    appState.globalSearch = "";
  }
  showInList("journal", movement.id);
  appState.notice = notice;
}
