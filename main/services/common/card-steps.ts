import { randomUUID } from "node:crypto";
import type { KanbanCard, KanbanHistoryEntry, KanbanStatus, Scope, Snapshot } from "../../../shared/contracts";
import { appendStudioAudit, userName } from "./audit";

// What every change of a card leaves on it.

export type Step = Pick<KanbanHistoryEntry, "action" | "fromStatus" | "toStatus" | "note">;

const keptSteps = 250;

/** The history of a card with one more step, signed by the user. */
export function withStep(
  data: Snapshot,
  scope: Scope,
  history: KanbanHistoryEntry[],
  step: Step,
  createdAt: string,
): KanbanHistoryEntry[] {
  const entry = { id: randomUUID(), actorUserId: scope.id, actorName: userName(data, scope.id), createdAt, ...step };
  return [...history, entry].slice(-keptSteps);
}

/** When a card was completed and archived, if that is how it stands now. An archived one may have been completed. */
export function closingTimes(
  status: KanbanStatus,
  before: Partial<KanbanCard> | undefined,
  now: string,
): Pick<KanbanCard, "completedAt" | "archivedAt"> {
  const isArchived = status === "archived";
  return {
    completedAt: isArchived ? before?.completedAt : status === "done" ? (before?.completedAt ?? now) : undefined,
    archivedAt: isArchived ? (before?.archivedAt ?? now) : undefined,
  };
}

function moveAction(from: KanbanStatus, to: KanbanStatus): KanbanHistoryEntry["action"] {
  if (to === "done") return "completed";
  if (to === "archived") return "archived";
  return from === "done" || from === "archived" ? "reopened" : "status_changed";
}

export function moveCard(draft: Snapshot, scope: Scope, card: KanbanCard, toStatus: KanbanStatus): void {
  const now = new Date().toISOString();
  const fromStatus = card.status;
  const step = { action: moveAction(fromStatus, toStatus), fromStatus, toStatus };
  Object.assign(card, {
    status: toStatus,
    ...closingTimes(toStatus, card, now),
    history: withStep(draft, scope, card.history, step, now),
    updatedAt: now,
  } satisfies Partial<KanbanCard>);
  auditCard(draft, scope, "ticketStatusChanged", card, `${card.code || card.id}: ${fromStatus} -> ${toStatus}.`);
}

export function auditCard(draft: Snapshot, scope: Scope, action: string, card: KanbanCard, message: string): void {
  appendStudioAudit(draft, scope, `kanban.${action}`, "kanbanCard", card, message);
}
