import type { KanbanCard, KanbanStatus } from "../../shared/contracts";
import { todayUtc } from "../../shared/dates";
import { isKanbanClosed } from "../../shared/studio";
import { isStudioStaff } from "../records/access";
import { companyOfBooks, recordsOfCompany } from "../records/active-client";
import { kanbanLinksInShort, kanbanRoles, priorityLabel, priorityTone } from "../records/labels";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { pill } from "../ui/components";
import type { Markup } from "../ui/html";

// What follows from a card, and who may do what with it. The main process refuses the rest anyway.

/** The cards of the company whose board is open. */
export function boardCards(): KanbanCard[] {
  const company = companyOfBooks();
  return company ? recordsOfCompany(appState.kanbanCards, company.id) : [];
}

/** The tags that people read: another ties the card to the proposal that it was made from. */
export function readableTags({ tags }: KanbanCard): string[] {
  return tags.filter((tag) => !tag.startsWith("autopilota:"));
}

/** The steps that the arrows take. What is blocked, archived or cancelled leaves them by another way. */
const steps: KanbanStatus[] = [
  "todo",
  "integration",
  "waiting_client",
  "waiting_studio",
  "waiting_professional",
  "waiting",
  "later",
  "taken",
  "doing",
  "review",
  "done",
];

export function nextKanbanStatus(status: KanbanStatus): KanbanStatus | undefined {
  return steps.includes(status) ? steps[steps.indexOf(status) + 1] : undefined;
}

export function previousKanbanStatus(status: KanbanStatus): KanbanStatus | undefined {
  return steps[steps.indexOf(status) - 1];
}

/** Whether the client sees a card. */
export function audience(visibility: KanbanCard["visibility"]): string {
  return visibility === "solo_studio" ? "Solo studio" : "Visibile al cliente";
}

/** Whose turn it is. */
export function waitsFor({ actionRequiredTo, assignee }: KanbanCard): string {
  return kanbanRoles[actionRequiredTo || assignee] ?? kanbanRoles.nessuno;
}

/** What its priority looks like: one that is closed urges nobody. */
export function priorityPill({ priority, status }: KanbanCard): Markup {
  return pill(isKanbanClosed(status) ? "blue" : priorityTone(priority), priorityLabel(priority));
}

/** Who works on it: the one who has taken it, else a role. */
export function holder({ takenInChargeByName, assignee }: KanbanCard): string {
  return takenInChargeByName || (kanbanRoles[assignee] ?? kanbanRoles.nessuno);
}

export function userFullName(id: string): string {
  return recordById(appState.users, id)?.fullName ?? id;
}

/** What a card is about, with the number that somebody has typed: the identity of a record tells people nothing. */
export function linkedObject({ linkedEntityType, linkedEntityId = "" }: KanbanCard): string {
  const number = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/.test(linkedEntityId) ? "" : linkedEntityId;
  return [kanbanLinksInShort[linkedEntityType], number].filter(Boolean).join(" - ");
}

/** The studio's staff completes any open card, a client what waits for him. */
export function canConfirmCompletion({ status, visibility, actionRequiredTo, assignee }: KanbanCard): boolean {
  if (isKanbanClosed(status)) return false;
  return isStudioStaff() || (visibility === "cliente_studio" && (actionRequiredTo || assignee) === "cliente");
}

export function canTake({ status, takenInChargeAt }: KanbanCard): boolean {
  return isStudioStaff() && !isKanbanClosed(status) && !takenInChargeAt;
}

export function isDue({ dueDate, status }: KanbanCard): boolean {
  return Boolean(dueDate) && dueDate! <= todayUtc() && !isKanbanClosed(status);
}

export function isOverdue(card: KanbanCard): boolean {
  return isDue(card) && card.dueDate! < todayUtc();
}

/** When a closed card was closed. */
export function concludedAt({ archivedAt, completedAt, updatedAt, createdAt }: KanbanCard): string {
  return archivedAt || completedAt || updatedAt || createdAt;
}

/** How long the work took, from its taking in charge on: "45 min", "2 h", "3 gg". */
export function leadTime(card: KanbanCard): string {
  const begun = card.takenInChargeAt || card.startDate || card.createdAt;
  const minutes = Math.max(0, Math.round((Date.parse(concludedAt(card)) - Date.parse(begun)) / 60_000));
  if (Number.isNaN(minutes)) return "-";
  if (minutes < 60) return `${minutes} min`;
  return minutes < 1440 ? `${Math.round(minutes / 60)} h` : `${Math.round(minutes / 1440)} gg`;
}
