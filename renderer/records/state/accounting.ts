import { monthsRange } from "../../../shared/dates";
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

/** The days of the month, quarter, half-year or year that today lies in. */
export function journalPeriod(
  preset: AccountingState["accountingPeriodPreset"],
  { year, month, quarter }: Today,
): Pick<JournalFilters, "fromDate" | "toDate"> {
  if (preset === "month") return monthsRange(year, month);
  if (preset === "quarter") return monthsRange(year, quarter * 3 - 2, quarter * 3);
  if (preset === "semester") return month <= 6 ? monthsRange(year, 1, 6) : monthsRange(year, 7, 12);
  return monthsRange(year, 1, 12);
}

export function accountingState(day: Today): AccountingState {
  const everything: JournalFilters = {
    ...journalPeriod("year", day),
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
