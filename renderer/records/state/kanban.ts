import type { KanbanCard, KanbanStatus, OperationalRole, Priority, WorkItem } from "../../../shared/contracts";

export interface KanbanState {
  /** Until one is chosen, what the user himself was given, or else the cards of a company. */
  kanbanTab?: "given" | "cards" | "work" | "register";
  kanbanStatusFilter: KanbanStatus | "all";
  /** Whose turn it is. */
  kanbanAssigneeFilter: OperationalRole | "all";
  kanbanPriorityFilter: Priority | "all";
  kanbanSearch: string;
  /** Archived and cancelled cards are among the others. */
  kanbanShowArchived: boolean;
  /** The card in the form; a new one without. */
  editingKanbanCardId?: string;
  /** The document that the accounting firm has asked for and the user is about to send. */
  kanbanAnsweredRequest?: WorkItem;
  /** What a new card begins with, where a link has filled it in. */
  kanbanProposal?: Partial<KanbanCard>;
  /** Where a new card begins. */
  kanbanDefaultStatus?: KanbanStatus;
  /** The company that was chosen in the form. */
  kanbanFormCompanyId?: string;
}

export function kanbanState(): KanbanState {
  return {
    kanbanStatusFilter: "all",
    kanbanAssigneeFilter: "all",
    kanbanPriorityFilter: "all",
    kanbanSearch: "",
    kanbanShowArchived: false,
  };
}
