import type { CashLedgerPayload } from "../../../shared/contracts";

export interface CashState {
  cashTab: "documents" | "openItems" | "latePayments" | "summary";
  cashFilter: "all" | "income" | "expense" | "f24" | "bank" | "missing_file" | "unlinked" | "review";
  /** What kind of document the form is opened for; it may become another one there. */
  cashDocumentDraftType: Extract<CashLedgerPayload["type"], "scontrino" | "f24">;
  /** The payment that the F24 form is opened for; empty when it is not known. */
  cashDocumentDue: { description?: string; dueDate?: string; amount?: number; earlierCredit?: number };
}

export function cashState(): CashState {
  return {
    cashTab: "documents",
    cashFilter: "all",
    cashDocumentDraftType: "scontrino",
    cashDocumentDue: {},
  };
}
