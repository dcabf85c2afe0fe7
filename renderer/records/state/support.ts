export interface SupportState {
  supportWorkspaceTab: string;
  supportCompanyFilterId: string;
  supportSearch: string;
  supportStatusFilter: string;
  supportKnowledgeSearch: string;
  supportShowNewTicketForm: boolean;
  supportNewTicketMode: "ticket" | "chat";
  supportSelectedTicketId?: string;
}

export function supportState(): SupportState {
  return {
    supportWorkspaceTab: "today",
    supportCompanyFilterId: "all",
    supportSearch: "",
    supportStatusFilter: "all",
    supportKnowledgeSearch: "",
    supportShowNewTicketForm: false,
    supportNewTicketMode: "ticket",
  };
}
