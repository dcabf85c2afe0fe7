/*
 * Draws the filter bar and, beneath it, the columns, both from one filtered list, so the count in
 * the bar agrees with the cards on show. The unfiltered list goes along for the total. What has
 * been chosen in the filters is read from shared state at each drawing, not passed in.
 */
import { namedCompanies } from "../records/access";
import { companyOfBooks } from "../records/active-client";
import { filter, iconButton, options } from "../ui/components";
import { type Content, html, type Markup } from "../ui/html";
import { renderKanbanBoard } from "./board";
import { boardCards } from "./cards";
import { filterKanbanCards, renderKanbanFilters } from "./filters";

/** The company's whole board, over the whole window. */
export function renderKanbanBoardModal(): Markup {
  const cards = boardCards();
  const shown = filterKanbanCards(cards);
  const tools = html`
    ${iconButton("refresh-cw", "Aggiorna", html`data-action="refresh"`)}
    <button type="button" class="button small" data-modal="kanbanCard">Nuova scheda</button>`;
  return html`
    ${renderKanbanFilters("kanban-board-filters", shown, cards, tools, renderCompanyChoice())}
    ${renderKanbanBoard("kanban-board", shown)}`;
}

/** The one of the top bar lies beneath the board. */
function renderCompanyChoice(): Content {
  const companies = namedCompanies();
  const choice = html`<select data-studio-global-company>${options(companies, companyOfBooks()?.id)}</select>`;
  // With one company or none this yields false instead of a field.
  return companies.length > 1 && filter("Azienda", choice, "named");
}
