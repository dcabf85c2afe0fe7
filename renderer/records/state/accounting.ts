import type { Today } from "./today";

export interface AccountingState {
  accountingFilter: string;
  accountingWorkspaceTab: string;
  accountingPeriodPreset: string;
  accountingFromDate: string;
  accountingToDate: string;
  accountingAccountCode: string;
  accountingCostCenterCode: string;
  accountingCauseCode: string;
  accountingPartyId: string;
  accountingPartyKind?: "cliente" | "fornitore";
  accountingOrigin: string;
  accountingStatus: string;
  accountingDocumentQuery: string;
  editingMovementId?: string;
  settlementInvoiceId?: string;
  settlementInstallmentId?: string;
}

export function accountingState({ firstDay, lastDay }: Today): AccountingState {
  return {
    accountingFilter: "all",
    accountingWorkspaceTab: "journal",
    accountingPeriodPreset: "year",
    accountingFromDate: firstDay,
    accountingToDate: lastDay,
    accountingAccountCode: "",
    accountingCostCenterCode: "",
    accountingCauseCode: "",
    accountingPartyId: "",
    accountingOrigin: "",
    accountingStatus: "",
    accountingDocumentQuery: "",
  };
}
