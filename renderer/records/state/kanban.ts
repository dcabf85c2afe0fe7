import type { KanbanStatus, OperationalRole, Priority } from "../../../shared/contracts";

export interface KanbanState {
  kanbanTab: "cards" | "work" | "register";
  kanbanStatusFilter: KanbanStatus | "all";
  /** Whose turn it is. */
  kanbanAssigneeFilter: OperationalRole | "all";
  kanbanPriorityFilter: Priority | "all";
  kanbanSearch: string;
  /** Archived and cancelled cards are among the others. */
  kanbanShowArchived: boolean;
  /** The card in the form; a new one without. */
  editingKanbanCardId?: string;
  /** What the accounting firm has asked for, when a new card brings it. */
  kanbanAnsweredRequest?: string;
  /** Where a new card begins. */
  kanbanDefaultStatus?: KanbanStatus;
  /** The company that was chosen in the form. */
  kanbanFormCompanyId?: string;
}

export function kanbanState(): KanbanState {
  return {
    kanbanTab: "cards",
    kanbanStatusFilter: "all",
    kanbanAssigneeFilter: "all",
    kanbanPriorityFilter: "all",
    kanbanSearch: "",
    kanbanShowArchived: false,
  };
}
