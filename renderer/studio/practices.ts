/*
 * Renders kanban cards as the practices of the studio, either as a table or as a board. Cards are
 * narrowed to the chosen client, filtered by whether closed ones count, and sorted by due date
 * before either layout receives them. The layout and the showing of closed cards come from
 * `appState`, so a change there takes effect when the tab is rendered again.
 */
import type { KanbanCard } from "../../shared/contracts";
import { dateOrLast } from "../../shared/dates";
import { ascending } from "../../shared/lists";
import { remembered } from "../../shared/remember";
import { isKanbanClosed } from "../../shared/studio";
import { renderKanbanBoard } from "../kanban/board";
import { renderCardList } from "../kanban/card-list";
import { waitsFor } from "../kanban/cards";
import { companyDisplayName } from "../records/labels";
import { appState } from "../records/state";
import { emptyState, filters, type ViewTab } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { clientColumn } from "./links";
import { inPerimeter, studioClient } from "./perimeter";

// The work that was given to somebody: the cards of the activity board, over all clients.

/** By due date; what has none comes last. */
const inOrder = remembered((cards: KanbanCard[], withClosed: boolean) =>
  cards
    .filter(({ status }) => withClosed || !isKanbanClosed(status))
    .sort(ascending(({ dueDate }) => dateOrLast(dueDate))),
);

/** The practices of the chosen client, or of all. */
export function studioPractices(withClosed = false): KanbanCard[] {
  // `inPerimeter` may hand back the state's own array; the filter in `inOrder` makes a new one
  // first, so the sort leaves `appState.kanbanCards` as it was.
  return inOrder(inPerimeter(appState.kanbanCards), withClosed);
}

export function renderPracticesTab(): ViewTab {
  const { studioPracticeLayout: layout, kanbanShowArchived } = appState;
  const cards = studioPractices(kanbanShowArchived);
  const choice = (name: typeof layout, label: string) =>
    html`<button type="button" class="button small" data-studio-practice-layout="${name}" aria-pressed="${String(layout === name)}">${label}</button>`;
  return {
    content: html`
      ${filters({
        id: "studio-practice-layout",
        label: "Vista",
        fields: html`<span class="actions">${choice("table", "Elenco")}${choice("kanban", "Kanban")}</span>`,
        end: html`<button type="button" class="button small" data-modal="kanbanCard">Nuova pratica</button>`,
      })}
      ${layout === "kanban" ? renderKanbanBoard("practices", cards, describe) : renderPracticeList("studio-practices", cards)}`,
  };
}

/** Across clients it matters whose card it is. */
function describe(card: KanbanCard): string {
  // With one client chosen the name would be the same on every card, so the card says what
  // `waitsFor` returns instead.
  return studioClient() ? waitsFor(card) : companyDisplayName(card.companyId);
}

export function renderPracticeList(id: string, cards: KanbanCard[], none = "Nessuna pratica aperta"): Markup {
  const empty = emptyState({
    title: none,
    text: "Una pratica affida un lavoro a qualcuno, con una scadenza.",
  });
  // `clientColumn` gives no column while a client is chosen, so the list then gets nothing extra.
  return renderCardList(id, cards, empty, clientColumn());
}
