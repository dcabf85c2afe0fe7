import type { SupportStatus } from "../../../shared/contracts";

export interface SupportState {
  supportWorkspaceTab: "today" | "inbox" | "board" | "clients" | "knowledge" | "reports";
  /** A company, those who could not sign in, or "all". */
  supportCompanyFilterId: string;
  supportStatusFilter: SupportStatus | "all";
  supportSearch: string;
  supportKnowledgeSearch: string;
  /** A new request is being written; a chat and a ticket are the same to the customer care. */
  supportNewRequest?: "ticket" | "chat";
  supportSelectedTicketId?: string;
}

export function supportState(): SupportState {
  return {
    supportWorkspaceTab: "today",
    supportCompanyFilterId: "all",
    supportStatusFilter: "all",
    supportSearch: "",
    supportKnowledgeSearch: "",
  };
}
