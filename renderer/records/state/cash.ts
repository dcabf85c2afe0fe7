import type { CashLedgerPayload, TaxId } from "../../../shared/contracts";

export interface CashState {
  cashTab: "documents" | "openItems" | "latePayments" | "summary";
  cashFilter: "all" | "income" | "expense" | "f24" | "bank" | "missing_file" | "unlinked" | "review" | "unnamed";
  /** What kind of document the form is opened for; it may become another one there. */
  cashDocumentDraftType: Extract<CashLedgerPayload["type"], "scontrino" | "f24">;
  /** The tax that a form is opened for, where it is known: that of its F24, or of its late payment. */
  taxToPay?: TaxId;
  /** The prepared F24 that the form completes. */
  cashDocumentId?: string;
  paidCashDocumentId?: string;
}

export function cashState(): CashState {
  return {
    cashTab: "documents",
    cashFilter: "all",
    cashDocumentDraftType: "scontrino",
  };
}
