import type { ListPlace } from "./shell";

export type StudioTab = "today" | "clients" | "practices" | "documents" | "tax" | "vat_closing" | "reports" | "team";

export type DossierTab =
  "overview" | "practices" | "documents" | "vat" | "f24" | "accounting" | "management" | "reports" | "history";

export type StudioTaxList =
  | "openDeadlines"
  | "uncertainDeadlines"
  | "closedDeadlines"
  | "openF24"
  | "missingReceipts"
  | "bank"
  | "aging"
  | "radar";

/** What the documents tab lists. */
export type StudioDocumentList = "reviews" | "requests" | "archive";

export interface StudioState {
  studioWorkspaceTab: StudioTab;
  studioDossierTab: DossierTab;
  studioPracticeLayout: "table" | "kanban";
  studioTaxList: StudioTaxList;
  /** The month that is closed and reported, YYYY-MM, once the user has chosen one. */
  closingPeriod?: string;
  /** The form of several reconciliations begins with those that are proposed. */
  studioProposalsChosen?: boolean;
  /** The cases that wait now, or those of the whole year. */
  studioCaseFilter: "now" | "all";
  studioDocumentList: StudioDocumentList;
  /** The client that a professional works on in all sections; for everybody else the company whose books are open. */
  studioActiveCompanyId?: string;
  /** Where the user left the view of all clients when he chose one. */
  studioOverview?: { studioWorkspaceTab: StudioTab; lists: Record<string, ListPlace> };
  /** A link of the view of all clients has led to this one: coming back shows all again. */
  studioClientVisited?: boolean;
}

export function studioState(): StudioState {
  return {
    studioWorkspaceTab: "today",
    studioDossierTab: "overview",
    studioPracticeLayout: "table",
    studioTaxList: "openDeadlines",
    studioCaseFilter: "now",
    studioDocumentList: "reviews",
  };
}
