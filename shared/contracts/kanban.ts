import type { CompanySelection, OperationalRole, Priority, Request } from "./request";

export type KanbanStatus =
  | "todo"
  | "integration"
  | "waiting_client"
  | "waiting_studio"
  | "waiting_professional"
  | "waiting"
  | "taken"
  | "doing"
  | "review"
  | "blocked"
  | "later"
  | "done"
  | "archived"
  | "cancelled";

export interface KanbanChecklistItem {
  id: string;
  text: string;
  done: boolean;
}

export interface KanbanComment {
  id: string;
  authorUserId?: string;
  authorName: string;
  content: string;
  createdAt: string;
}

export interface KanbanAttachment {
  id: string;
  name: string;
  mimeType?: string;
  size?: number;
  dataUrl?: string;
  url?: string;
  createdAt: string;
}

export interface KanbanHistoryEntry {
  id: string;
  action:
    | "created"
    | "status_changed"
    | "completed"
    | "archived"
    | "reopened"
    | "assigned"
    | "commented"
    | "updated"
    | "taken";
  actorUserId?: string;
  actorName: string;
  createdAt: string;
  fromStatus?: KanbanStatus;
  toStatus?: KanbanStatus;
  note?: string;
}

export interface KanbanCard {
  id: string;
  /** "ATT-<year>-<four digits>". */
  code: string;
  companyId: string;
  title: string;
  description: string;
  status: KanbanStatus;
  priority: Priority;
  assignee: OperationalRole;
  actionRequiredTo: OperationalRole;
  department: string;
  requestedBy: string;
  visibility: "cliente_studio" | "solo_studio";
  startDate: string;
  dueDate?: string;
  tags: string[];
  assignedUserId?: string;
  linkedEntityType: string;
  linkedEntityId?: string;
  checklist: KanbanChecklistItem[];
  comments: KanbanComment[];
  attachments: KanbanAttachment[];
  coverColor?: string;
  takenInChargeByUserId?: string;
  takenInChargeByName?: string;
  takenInChargeAt?: string;
  assignmentLocked?: boolean;
  completedAt?: string;
  archivedAt?: string;
  history: KanbanHistoryEntry[];
  createdByUserId: string;
  createdByName: string;
  createdAt: string;
  updatedAt: string;
}

type KanbanCardPayload = Pick<KanbanCard, "title" | "description" | "status" | "priority" | "assignee" | "visibility"> &
  Pick<KanbanCard, "tags"> &
  Partial<
    Pick<
      KanbanCard,
      | "id"
      | "actionRequiredTo"
      | "department"
      | "requestedBy"
      | "startDate"
      | "dueDate"
      | "assignedUserId"
      | "linkedEntityType"
      | "linkedEntityId"
      | "coverColor"
    >
  > & {
    checklist?: (Omit<KanbanChecklistItem, "id"> & { id?: string })[];
    comments?: (Pick<KanbanComment, "content"> & Partial<KanbanComment>)[];
    attachments?: (Pick<KanbanAttachment, "name"> & Partial<KanbanAttachment>)[];
  };

export interface KanbanQueries {
  "kanban.cards": Request<CompanySelection | undefined, KanbanCard[]>;
}

export interface KanbanCommands {
  "kanban.upsertCard": Request<KanbanCardPayload & CompanySelection, KanbanCard>;
  "kanban.moveCard": Request<{ cardId: string; status: KanbanStatus }, KanbanCard>;
  "kanban.takeCard": Request<{ cardId: string }, KanbanCard>;
  "kanban.deleteCard": Request<{ cardId: string }, { cardId: string }>;
}
