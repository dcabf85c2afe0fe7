/*
 * Maps each kanban request name to the function that answers it, with reads under queries and
 * writes under changes.
 */
import type { AreaRequests } from "../requests";
import { deleteKanbanCard, listKanbanCards, moveKanbanCard, takeKanbanCard } from "./board";
import { upsertKanbanCard } from "./cards";

export const kanbanRequests = {
  queries: {
    "kanban.cards": listKanbanCards,
  },
  changes: {
    "kanban.upsertCard": upsertKanbanCard,
    "kanban.moveCard": moveKanbanCard,
    "kanban.takeCard": takeKanbanCard,
    "kanban.deleteCard": deleteKanbanCard,
  },
} satisfies AreaRequests;
