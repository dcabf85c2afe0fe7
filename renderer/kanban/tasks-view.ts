import type { KanbanCard } from "../../shared/contracts";
import { isKanbanClosed, isUrgent } from "../../shared/studio";
import { visibleWorkQueueItems } from "../records/active-client";
import { recordById } from "../records/records";
import { appState, ifLoaded } from "../records/state";
import type { KanbanState } from "../records/state/kanban";
import { openBooksOf } from "../shell/books";
import { openEntityDetail } from "../shell/detail";
import { drawSafely } from "../shell/guidance";
import type { Arguments } from "../shell/registry";
import { emptyState, type Figure, figures, panel, tabs } from "../ui/components";
import { type Content, html, type Markup } from "../ui/html";
import { renderCardList, renderRegister } from "./card-list";
import { boardCards, isDue } from "./cards";
import { filterKanbanCards, renderKanbanFilters } from "./filters";
import { renderWorkList } from "./work-list";

type Tab = KanbanState["kanbanTab"];

/** A link may name a tab or a card. */
export function openTasks({ filter, cardId }: Arguments): void {
  if (filter) appState.kanbanTab = filter as Tab;
  const card = recordById(appState.kanbanCards, cardId);
  if (!card) return;
  openBooksOf(card);
  openEntityDetail("kanban-card", card.id);
}

function cardFigures(cards: KanbanCard[]): Figure[] {
  const open = cards.filter(({ status }) => !isKanbanClosed(status));
  const urgent = open.filter(isUrgent).length;
  const due = open.filter(isDue).length;
  return [
    { label: "Schede aperte", value: open.length },
    { label: "Priorita alte", value: urgent, tone: urgent > 0 ? "amber" : undefined },
    { label: "Scadute/oggi", value: due, tone: due > 0 ? "red" : undefined },
    { label: "Completate", value: cards.filter(({ status }) => status === "done").length },
  ];
}

function renderCards(): Markup {
  const cards = boardCards();
  const shown = filterKanbanCards(cards);
  return html`
    ${renderKanbanFilters("kanban-filters", shown, cards)}
    ${renderCardList(
      "kanban-cards",
      shown,
      cards.length === 0
        ? emptyState({
            title: "Nessuna scheda per questa azienda.",
            text: "Una scheda affida un lavoro a qualcuno, con una scadenza: cliente e Studio la vedono insieme.",
          })
        : emptyState({ title: "Nessuna scheda trovata.", text: "I filtri nascondono tutte le schede." }),
    )}`;
}

const contents: Record<Tab, () => Markup> = {
  cards: renderCards,
  work: renderWorkList,
  register: () => renderRegister(boardCards()),
};

function tabName(label: string, count: () => number): Content {
  const number = ifLoaded(count);
  return html`${label}${number !== undefined && number > 0 && html` <small>${number}</small>`}`;
}

export function renderTasksView(): Markup {
  const { kanbanTab } = appState;
  const names: Record<Tab, Content> = {
    cards: "Bacheca cliente",
    work: tabName("Priorita operative", () => visibleWorkQueueItems().length),
    register: tabName(
      "Registro attivita concluse",
      () => boardCards().filter(({ status }) => isKanbanClosed(status)).length,
    ),
  };
  return html`
    ${drawSafely(() => figures("Attivita", cardFigures(boardCards())))}
    ${panel({
      id: "tasks",
      title: "Attivita",
      tabs: tabs("Attivita", names, kanbanTab, (tab) => html`data-kanban-tab="${tab}"`),
      tools: html`<button type="button" class="button small" data-modal="kanbanBoard">Apri bacheca</button>`,
      content: drawSafely(contents[kanbanTab]),
    })}`;
}
