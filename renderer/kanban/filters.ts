/*
 * Narrows cards by the choices held in appState, and draws the fields that show and change those
 * choices. The values go round: the fields are filled from appState, filterControls writes what
 * the user enters back to it, and filterKanbanCards reads it at the next call. The data attributes
 * in the markup must match the keys of filterControls, or a field would change nothing.
 */
import type { KanbanCard, KanbanStatus, OperationalRole, Priority } from "../../shared/contracts";
import { companyDisplayName, kanbanRoles, kanbanStatuses, priorityChoices } from "../records/labels";
import { searcher } from "../records/search-texts";
import { appState, sets } from "../records/state";
import type { Control } from "../shell/registry";
import { filter, filters, options, searchBox } from "../ui/components";
import { type Content, html, type Markup } from "../ui/html";
import { linkedObject } from "./cards";

// What narrows the cards, in the list and on the board alike.

const search = searcher<KanbanCard>((card) => [
  card.code,
  card.title,
  card.description,
  card.requestedBy,
  linkedObject(card),
  companyDisplayName(card.companyId),
  ...card.tags,
]);

/** What was put away is shown on request only; what is done always. */
export function filterKanbanCards(cards: KanbanCard[]): KanbanCard[] {
  const { kanbanStatusFilter, kanbanAssigneeFilter, kanbanPriorityFilter, kanbanShowArchived } = appState;
  // A chosen status overrides the checkbox: with "archived" chosen, archived cards appear even
  // when the box is not ticked. The box counts only while the choice is "all".
  const hasStatus = ({ status }: KanbanCard) =>
    kanbanStatusFilter === "all"
      ? kanbanShowArchived || (status !== "archived" && status !== "cancelled")
      : status === kanbanStatusFilter;
  // The role compared is the one whose turn it is, as in waitsFor: a card with actionRequiredTo
  // "cliente" and assignee "contabile" is found under "cliente" only.
  const found = cards.filter(
    (card) =>
      hasStatus(card) &&
      (kanbanAssigneeFilter === "all" || (card.actionRequiredTo || card.assignee) === kanbanAssigneeFilter) &&
      (kanbanPriorityFilter === "all" || card.priority === kanbanPriorityFilter),
  );
  // Spaces alone count as no search, and " F24 " is looked for as "f24". The search runs last,
  // over the cards that the other filters have let through.
  const query = appState.kanbanSearch.trim().toLowerCase();
  return query ? search(found, query) : found;
}

const priorities = priorityChoices("critical", "high", "medium", "low");

/**
 * The two lists serve only for the count: 3 cards shown out of 12 read "3/12 visibili".
 */
export function renderKanbanFilters(
  id: string,
  shown: KanbanCard[],
  all: KanbanCard[],
  tools?: Content,
  company?: Content,
): Markup {
  const { kanbanSearch, kanbanStatusFilter, kanbanAssigneeFilter, kanbanPriorityFilter, kanbanShowArchived } = appState;
  return filters({
    id,
    label: "Filtri attivita",
    fields: html`
      ${company}
      ${searchBox("Cerca", html`data-kanban-search value="${kanbanSearch}"`, "ID, titolo, documento...")}
      ${filter(
        "Stato",
        html`<select data-kanban-status>${options({ all: "Tutti gli stati", ...kanbanStatuses }, kanbanStatusFilter)}</select>`,
        "named",
      )}
      ${filter(
        "Azione richiesta a",
        html`<select data-kanban-assignee>${options({ all: "Tutti i ruoli", ...kanbanRoles }, kanbanAssigneeFilter)}</select>`,
        "named",
      )}
      ${filter(
        "Priorita",
        html`<select data-kanban-priority>${options([["all", "Tutte le priorita"], ...priorities], kanbanPriorityFilter)}</select>`,
        "named",
      )}
      <label class="check" title="Mostra archiviate e annullate">
        <input type="checkbox" data-kanban-archived ${kanbanShowArchived && "checked"}><span>Archiviate</span>
      </label>`,
    end: html`<span class="muted">${shown.length}/${all.length} visibili</span>${tools}`,
  });
}

export const filterControls: Record<`data-${string}`, Control> = {
  "data-kanban-search": { input: sets((text) => ({ kanbanSearch: text })) },
  "data-kanban-status": { change: sets((status) => ({ kanbanStatusFilter: status as KanbanStatus | "all" })) },
  "data-kanban-assignee": { change: sets((role) => ({ kanbanAssigneeFilter: role as OperationalRole | "all" })) },
  "data-kanban-priority": { change: sets((priority) => ({ kanbanPriorityFilter: priority as Priority | "all" })) },
  "data-kanban-archived": {
    // The value of a checkbox is the same whether it is ticked or not, so this handler reads
    // checked from the element instead of using the text as the others do.
    change: (_, box) => {
      appState.kanbanShowArchived = (box as HTMLInputElement).checked;
    },
  },
};
