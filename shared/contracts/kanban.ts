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

export type KanbanDepartment =
  "amministrazione" | "contabilita" | "fiscale" | "documenti" | "banca" | "studio" | "cliente";

/** What a card is about. */
export type KanbanLink =
  | "none"
  | "invoice"
  | "cash"
  | "movement"
  | "vat"
  | "balance"
  | "company"
  | "customer"
  | "supplier"
  | "f24"
  | "bank"
  | "deadline"
  | "document";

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
  department: KanbanDepartment;
  requestedBy: string;
  visibility: "cliente_studio" | "solo_studio";
  startDate: string;
  dueDate?: string;
  tags: string[];
  assignedUserId?: string;
  linkedEntityType: KanbanLink;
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

/** A new card. */
type KanbanCardPayload = Pick<
  KanbanCard,
  "title" | "description" | "status" | "priority" | "assignee" | "visibility" | "tags"
> &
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
      /** An empty one takes the cover away. */
      | "coverColor"
    >
  > &
  KanbanEntries;

export interface KanbanEntries {
  checklist?: Partial<KanbanChecklistItem>[];
  /** Those that the card has stay as they are; what follows them is new, and signed as the user. */
  comments?: Partial<KanbanComment>[];
  attachments?: Partial<KanbanAttachment>[];
}

/** A stored card as its form leaves it. What isn't sent stays as it is: a colleague may have changed it meanwhile. */
type KanbanCardUpdate = { id: string; title: string } & Partial<KanbanCardPayload>;

/** Entries that change on a stored card, and none of the others: one without text or name goes. */
type KanbanEntriesChange = { id: string; title?: undefined } & KanbanEntries;

export interface KanbanQueries {
  "kanban.cards": Request<CompanySelection | undefined, KanbanCard[]>;
}

export interface KanbanCommands {
  "kanban.upsertCard": Request<
    ((KanbanCardPayload | KanbanCardUpdate) & CompanySelection) | KanbanEntriesChange,
    KanbanCard
  >;
  "kanban.moveCard": Request<{ cardId: string; status: KanbanStatus }, KanbanCard>;
  "kanban.takeCard": Request<{ cardId: string }, KanbanCard>;
  "kanban.deleteCard": Request<{ cardId: string }, { cardId: string }>;
}
