/*
 * Draws the tasks page: a row of figures and, below it, a panel with four tabs. appState.kanbanTab
 * drives both, and undefined there means that no tab is settled. openTasks settles it on arrival;
 * renderTasksView then looks up the figures, the content and the tab names under the same key.
 * Those tables are Records over Tab, so a new tab doesn't compile until each of them has an entry.
 */
import type { KanbanCard } from "../../shared/contracts";
import { todayUtc } from "../../shared/dates";
import { isKanbanClosed, isUrgent } from "../../shared/studio";
import { visibleCompanies } from "../records/access";
import {
  cardsGivenToUser,
  companyOfBooks,
  urgentWorkQueueItems,
  visibleWorkQueueItems,
} from "../records/active-client";
import { companyDisplayName } from "../records/labels";
import { recordById } from "../records/records";
import { appState, ifLoaded } from "../records/state";
import type { KanbanState } from "../records/state/kanban";
import { openBooksOf } from "../shell/books";
import { openEntityDetail } from "../shell/detail";
import { drawSafely } from "../shell/guidance";
import type { Arguments } from "../shell/registry";
import { type Column, emptyState, type Figure, figures, panel, tabs } from "../ui/components";
import { type Content, html, type Markup } from "../ui/html";
import { renderCardList, renderRegister } from "./card-list";
import { boardCards, isDue } from "./cards";
import { filterKanbanCards, renderKanbanFilters } from "./filters";
import { renderWorkList } from "./work-list";

type Tab = NonNullable<KanbanState["kanbanTab"]>;

function hasGivenCards(): boolean {
  // Until the records are loaded the answer is no, the same as having no cards.
  return ifLoaded(() => cardsGivenToUser().length > 0) ?? false;
}

/** A link may name a tab or a card. Whoever finishes the last of his cards stays where he is until he comes back. */
export function openTasks({ filter, cardId }: Arguments): void {
  // The default makes a first visit behave like a return to "given": the tab is kept only if there
  // are cards on it. Any other chosen tab stays. A filter wins over both, and as the cast checks
  // nothing it must be one of the four tab keys.
  const { kanbanTab = "given" } = appState;
  if (filter) appState.kanbanTab = filter as Tab;
  else if (kanbanTab === "given") appState.kanbanTab = hasGivenCards() ? "given" : undefined;
  const card = recordById(appState.kanbanCards, cardId);
  // Without a card id, or with one that isn't loaded, only the tab has been settled and no detail
  // opens.
  if (!card) return;
  openBooksOf(card);
  openEntityDetail("kanban-card", card.id);
}

function cardFigures(cards: KanbanCard[]): Figure[] {
  // Urgent and due cards are counted among the open ones only, and a card that is both counts in
  // both figures. "Completate" looks at all cards but takes just the status "done", so archived
  // ones are not in it.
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

function workFigures(): Figure[] {
  const items = visibleWorkQueueItems();
  const urgent = urgentWorkQueueItems().length;
  // An item due today already counts; one without a due date never does.
  const due = items.filter(({ dueDate }) => dueDate && dueDate <= todayUtc()).length;
  return [
    { label: "Da fare", value: items.length },
    { label: "Priorita alte", value: urgent, tone: urgent > 0 ? "amber" : undefined },
    { label: "Scadute/oggi", value: due, tone: due > 0 ? "red" : undefined },
  ];
}

/** What the shown tab lists, at a glance. */
const tabFigures: Record<Tab, () => Figure[]> = {
  given: () => cardFigures(cardsGivenToUser()),
  // Counts the whole board, including cards that the filters hide from the list below.
  cards: () => cardFigures(boardCards()),
  work: workFigures,
  register: () => cardFigures(boardCards()),
};

function renderCards(): Markup {
  const cards = boardCards();
  // The full list is kept beside the filtered one to pick the right message: 12 cards with none
  // matching says that the filters hide them, while a board with no cards explains what a card is
  // for.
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

const client: Column<KanbanCard> = {
  title: "Azienda",
  cell: ({ companyId }) => companyDisplayName(companyId),
  // Sorts by the name shown in the cell, not by the company's id.
  order: ({ companyId }) => companyDisplayName(companyId),
};

/** The user's own work, whichever client it is for. */
function renderGivenCards(): Markup {
  const empty = emptyState({
    title: "Nessuna attivita affidata a te.",
    text: "Compaiono qui le schede di tutte le aziende che indicano te come utente specifico.",
  });
  // The company column appears only for users who see more than one company; for the others it
  // would repeat the same name.
  return renderCardList("given-cards", cardsGivenToUser(), empty, visibleCompanies().length > 1 ? [client] : []);
}

function renderClientRequired(): Markup {
  return emptyState({
    title: "Seleziona un cliente per visualizzare e gestire le attivita del dossier.",
    text: "Il selettore e in alto. Cio che e affidato a te compare anche senza.",
  });
}

const contents: Record<Tab, () => Markup> = {
  given: renderGivenCards,
  cards: renderCards,
  work: renderWorkList,
  register: () => renderRegister(boardCards()),
};

function tabName(label: string, count: () => number): Content {
  // While the records are loading the count is undefined and the tab shows its label alone, as it
  // does for zero.
  const number = ifLoaded(count);
  return html`${label}${number !== undefined && number > 0 && html` <small>${number}</small>`}`;
}

export function renderTasksView(): Markup {
  // The fallback is not written back to the state. If openTasks found nothing because the cards
  // weren't loaded yet, the next drawing after they arrive can still land on "given".
  const { kanbanTab: current = hasGivenCards() ? "given" : "cards" } = appState;
  // Without a company only "given" has content; the other three tabs ask for a client, and the
  // button for the board is disabled.
  const hasBoard = companyOfBooks() !== undefined;
  const names: Record<Tab, Content> = {
    given: tabName("Affidate a te", () => cardsGivenToUser().length),
    cards: "Bacheca cliente",
    work: tabName("Priorita operative", () => visibleWorkQueueItems().length),
    register: tabName(
      "Registro attivita concluse",
      () => boardCards().filter(({ status }) => isKanbanClosed(status)).length,
    ),
  };
  // Figures and content are passed as functions, so that each is worked out inside its own
  // drawSafely call and not before it.
  return html`
    ${drawSafely(() => figures("Attivita", tabFigures[current]()))}
    ${panel({
      id: "tasks",
      title: "Attivita",
      tabs: tabs("Attivita", names, current, (tab) => html`data-kanban-tab="${tab}"`),
      tools: html`
        <button type="button" class="button small" data-modal="kanbanBoard" ${!hasBoard && html`disabled title="Seleziona prima un cliente"`}>Apri bacheca</button>`,
      content: drawSafely(hasBoard || current === "given" ? contents[current] : renderClientRequired),
    })}`;
}
