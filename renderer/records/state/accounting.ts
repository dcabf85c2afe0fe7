import type { Today } from "./today";

/** What narrows the journal and the ledgers. An empty text lets everything through. */
export interface JournalFilters {
  fromDate: string;
  toDate: string;
  accountCode: string;
  causeCode: string;
  /** A customer or supplier. */
  partyId: string;
  /** Of a centre or a project. */
  costCenterCode: string;
  documentQuery: string;
  origin: string;
  status: string;
}

export interface AccountingState {
  accountingWorkspaceTab: "journal" | "ledgers" | "assets" | "settings";
  accountingFilter: "all" | "invoices" | "cash" | "manual" | "unbalanced";
  accountingPeriodPreset: "year" | "month" | "quarter" | "semester" | "custom";
  accountingFilters: JournalFilters;
  /** What the filters say that the user is choosing; the same record as the one above once they are applied. */
  accountingChoices: JournalFilters;
  /** Whether the invoices that wait for the journal are listed above it. */
  accountingDocumentsOpen: boolean;
  editingMovementId?: string;
  settlementInvoiceId?: string;
  settlementInstallmentId?: string;
  /** The invoice that a new fixed asset was bought with. */
  assetInvoiceId?: string;
}

export function accountingState({ firstDay, lastDay }: Today): AccountingState {
  const everything: JournalFilters = {
    fromDate: firstDay,
    toDate: lastDay,
    accountCode: "",
    causeCode: "",
    partyId: "",
    costCenterCode: "",
    documentQuery: "",
    origin: "",
    status: "",
  };
  return {
    accountingWorkspaceTab: "journal",
    accountingFilter: "all",
    accountingPeriodPreset: "year",
    accountingFilters: everything,
    accountingChoices: everything,
    accountingDocumentsOpen: false,
  };
}
