export interface StudioState {
  studioWorkspaceTab: string;
  studioDossierTab: string;
  studioPracticeLayout: "table" | "kanban";
  /** The client that a user of an accounting firm works on. */
  studioActiveCompanyId?: string;
  /** A company, or "all". */
  studioCompanyFilterId?: string;
}

export function studioState(): StudioState {
  return {
    studioWorkspaceTab: "today",
    studioDossierTab: "overview",
    studioPracticeLayout: "table",
  };
}
