import type { KanbanStatus } from "../../../shared/contracts";

export interface KanbanState {
  kanbanStatusFilter: string;
  kanbanAssigneeFilter: string;
  kanbanPriorityFilter: string;
  kanbanSearch: string;
  kanbanShowArchived: boolean;
  kanbanCompanyId?: string;
  kanbanDefaultStatus?: KanbanStatus;
  kanbanDetailCardId?: string;
  kanbanEditorInBoard?: boolean;
  kanbanTakingCardId?: string;
  editingKanbanCardId?: string;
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
