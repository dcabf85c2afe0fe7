/*
 * Draws cards as one column per entry of kanbanStatuses, and answers the pointer events by which a
 * card is dragged between columns. Cards are grouped by status once, and each column then draws
 * its own group. Nothing here changes a card: buttons carry its id and the target status in data
 * attributes, and the drag functions pass the id along in the event and mark the column. Staff
 * alone get draggable cards, columns that take them and arrows.
 */
import type { KanbanCard, KanbanStatus } from "../../shared/contracts";
import { formatDate } from "../../shared/format";
import { groupBy } from "../../shared/lists";
import { isUrgent } from "../../shared/studio";
import { isStudioStaff } from "../records/access";
import { kanbanStatuses } from "../records/labels";
import { longList } from "../shell/long-list";
import { board, boardCard, iconButton, pill } from "../ui/components";
import { personInitials } from "../ui/format";
import { type Content, html, type Markup } from "../ui/html";
import { icon } from "../ui/icons";
import {
  audience,
  canConfirmCompletion,
  canTake,
  isDue,
  isOverdue,
  nextKanbanStatus,
  previousKanbanStatus,
  priorityPill,
  readableTags,
  userFullName,
  waitsFor,
} from "./cards";
import { coverLook } from "./covers";

// Cards by how far they have come, in the order given. They are moved by pointer and by keyboard.

/** There are many columns, and all of them are drawn at each change. */
const longestColumn = 20;

/** `note` is what tells the cards apart beside their title; by default, whose turn it is. */
export function renderKanbanBoard(id: string, cards: KanbanCard[], note = waitsFor): Markup {
  const byStatus = groupBy(cards, ({ status }) => status);
  const columns = (Object.entries(kanbanStatuses) as [KanbanStatus, string][]).map(([status, title]) => {
    // A status without cards has no group; its column is drawn all the same, with a count of 0.
    const ofStatus = byStatus.get(status) ?? [];
    const draw = (rows: KanbanCard[]) => html`<ul>${rows.map((card) => renderKanbanCard(card, note))}</ul>`;
    return {
      key: status,
      title,
      count: ofStatus.length,
      cards: longList(`${id}-${status}`, ofStatus, draw, longestColumn),
      empty: undefined,
      tool: renderNewCard(status),
      takes: isStudioStaff() && html`data-kanban-column="${status}"`,
    };
  });
  return board("Schede per stato", columns);
}

/** Who asks the studio for work begins at the beginning. */
function renderNewCard(status: KanbanStatus): Content {
  if (!isStudioStaff() && status !== "todo") return undefined;
  const label = isStudioStaff() ? "Aggiungi una scheda" : "Nuova richiesta";
  return iconButton("plus", label, html`data-modal="kanbanCard" data-status="${status}"`);
}

function renderKanbanCard(card: KanbanCard, note: (card: KanbanCard) => string): Markup {
  const { id, title } = card;
  return boardCard({
    key: id,
    id: `card-${id}`,
    title,
    note: note(card),
    marks: renderMarks(card),
    opens: html`data-detail="kanban-card" data-id="${id}"`,
    tools: renderTools(card),
    more: html`${isStudioStaff() && html`draggable="true"`} data-kanban-card="${id}" ${coverLook(card.coverColor)}`,
  });
}

/**
 * The date is red once past, amber on the day itself and green otherwise, also on a closed card
 * whose date has passed, since isDue is false for it. With six readable tags the first four are
 * named and "+2" follows.
 */
function renderMarks(card: KanbanCard): Content {
  const { dueDate, checklist, comments, attachments, assignedUserId } = card;
  const tags = readableTags(card);
  const done = checklist.filter((item) => item.done).length;
  const person = assignedUserId && userFullName(assignedUserId);
  return [
    isStudioStaff() && renderAudience(card),
    isUrgent(card) && priorityPill(card),
    dueDate && pill(isOverdue(card) ? "red" : isDue(card) ? "amber" : "green", formatDate(dueDate)),
    checklist.length > 0 && html`<small title="Checklist">${icon("list-todo")}${done}/${checklist.length}</small>`,
    comments.length > 0 && html`<small title="Commenti">${icon("messages-square")}${comments.length}</small>`,
    attachments.length > 0 && html`<small title="Allegati">${icon("paperclip")}${attachments.length}</small>`,
    person && html`<small title="Utente assegnato: ${person}">${personInitials(person)}</small>`,
    tags.length > 0 && html`<small>${tags.slice(0, 4).join(", ")}${tags.length > 4 && ` +${tags.length - 4}`}</small>`,
  ];
}

/** Before he writes on a card, its author sees who reads it. */
function renderAudience({ visibility }: KanbanCard): Markup {
  const text = audience(visibility);
  return html`<small title="${text}">${icon(visibility === "solo_studio" ? "eye-off" : "eye")}<span class="sr-only">${text}</span></small>`;
}

function renderTools(card: KanbanCard): Content {
  const { id, status } = card;
  // A client gets an empty pair, hence no arrows. At either end of the steps, and for a status
  // outside them, the lookup gives undefined and that arrow is left out.
  const [previous, next] = isStudioStaff() ? [previousKanbanStatus(status), nextKanbanStatus(status)] : [];
  const moves = (to: KanbanStatus) => html`data-action="move-kanban" data-id="${id}" data-status="${to}" tabindex="-1"`;
  // Conditions that fail are filtered out, so a card that allows nothing gives an empty array. For
  // staff, a card in "review" has both the right arrow and "Completa", and both lead to "done".
  return [
    canTake(card) &&
      iconButton("user-round", "Prendi in carico", html`data-action="take-kanban" data-id="${id}" tabindex="-1"`),
    previous && iconButton("arrow-left", "Sposta indietro (Ctrl+←)", html`${moves(previous)} data-step="ArrowLeft"`),
    next && iconButton("arrow-right", "Sposta avanti (Ctrl+→)", html`${moves(next)} data-step="ArrowRight"`),
    canConfirmCompletion(card) && iconButton("circle-check", "Completa", moves("done")),
  ].filter(Boolean);
}

// The pointer takes a card from column to column

export function dragCard(id: string, card: HTMLElement, event: Event): void {
  const { dataTransfer } = event as DragEvent;
  // The id is all that the drop gets back: droppedCard has to read it under the same type.
  dataTransfer?.setData("text/plain", id);
  dataTransfer?.setDragImage(card, 20, 20);
}

/**
 * Text dragged from elsewhere comes back as well, so the result need not be the id of a card;
 * moveCard does nothing with one that it cannot find.
 */
export function droppedCard(event: Event): string {
  event.preventDefault();
  return (event as DragEvent).dataTransfer?.getData("text/plain") ?? "";
}

/** The column beneath the dragged card shows it. */
export function markColumn(_status: string, column: HTMLElement, event: Event): void {
  // Cancelling a dragenter or dragover event is what tells the browser that a drop is allowed
  // here; without it no drop event follows.
  event.preventDefault();
  column.classList.add("target");
}

export function unmarkColumn(_status: string, column: HTMLElement, event: Event): void {
  const goesTo = (event as DragEvent).relatedTarget;
  // Passing from the column onto a card inside it also counts as leaving, and the mark would
  // flicker. It goes only when the element entered lies outside, or when there is none, as on
  // leaving the window.
  if (!(goesTo instanceof Node && column.contains(goesTo))) column.classList.remove("target");
}
