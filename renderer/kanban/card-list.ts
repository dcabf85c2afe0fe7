/*
 * Describes two tables of cards and hands them to the shared list: one for the cards that it is
 * given, with due date and next step, and a register that keeps closed cards only. A column's cell
 * makes what is shown and its order the value to sort by, which is a rank where the text itself
 * would sort badly. Both tables begin with the same title column, and their rows open the same
 * detail.
 */
import type { KanbanCard, KanbanStatus } from "../../shared/contracts";
import { dateOrLast } from "../../shared/dates";
import { formatDate, formatDateTime } from "../../shared/format";
import { descending } from "../../shared/lists";
import { isKanbanClosed, priorityWeight } from "../../shared/studio";
import { isStudioStaff } from "../records/access";
import { kanbanDepartments, kanbanStatuses } from "../records/labels";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { list } from "../shell/lists";
import { type Column, emptyState, pill, twoLines } from "../ui/components";
import { type Content, html, type Markup } from "../ui/html";
import {
  audience,
  canConfirmCompletion,
  canTake,
  concludedAt,
  holder,
  isDue,
  isOverdue,
  leadTime,
  priorityPill,
  waitsFor,
} from "./cards";

/**
 * The order of the keys ranks the statuses for sorting, so the table follows the same order as the
 * columns of the board.
 */
const places = Object.keys(kanbanStatuses) as KanbanStatus[];

const card: Column<KanbanCard> = {
  title: "Attivita",
  // Parts that are missing are dropped before joining, so no separator is left dangling.
  cell: ({ title, code, visibility, description }) =>
    twoLines(title, [code, isStudioStaff() && audience(visibility), description].filter(Boolean).join(" - ")),
  order: ({ title }) => title,
};

function turn(one: KanbanCard): string | false {
  return !isKanbanClosed(one.status) && `deve agire: ${waitsFor(one)}`;
}

const columns: Column<KanbanCard>[] = [
  {
    title: "Categoria",
    kind: "fit",
    spare: true,
    cell: ({ department }) => kanbanDepartments[department] ?? "Generale",
    order: ({ department }) => department,
  },
  {
    title: "Priorita",
    kind: "fit",
    cell: priorityPill,
    // Negated so that the heaviest comes first in ascending order: weights 3 and 1 become -3 and
    // -1.
    order: ({ priority }) => -priorityWeight(priority),
  },
  {
    title: "Stato",
    kind: "fit",
    // The second line names whoever has taken the card; only without a name does it say who must
    // act, and on a closed card it then says nothing.
    cell: (one) => twoLines(kanbanStatuses[one.status], one.takenInChargeByName || turn(one)),
    order: ({ status }) => places.indexOf(status),
  },
  { title: "Scadenza", kind: "fit", cell: renderDueDate, order: ({ dueDate }) => dateOrLast(dueDate) },
  { title: "", kind: "amount", cell: renderNextStep },
];

/**
 * Only an open card gets a pill, red when the date is past and amber when it is today. A later
 * date, or that of a closed card, stays plain text.
 */
export function renderDueDate(one: KanbanCard): Content {
  if (!one.dueDate) return "-";
  const date = formatDate(one.dueDate);
  return isDue(one) ? pill(isOverdue(one) ? "red" : "amber", date) : date;
}

/** What is done with a card without looking into it. */
function renderNextStep(one: KanbanCard): Content {
  const { id } = one;
  // Taking goes before completing: staff are offered "Completa" only once somebody has taken the
  // card. For a client canTake is false, so he comes straight to the second check.
  if (canTake(one)) {
    return html`<button type="button" class="link-button" data-action="take-kanban" data-id="${id}">Prendi in carico</button>`;
  }
  return (
    canConfirmCompletion(one) &&
    html`<button type="button" class="link-button" data-action="move-kanban" data-id="${id}" data-status="done">Completa</button>`
  );
}

/** Among the cards of several companies each names its own, in a column of its own. */
export function renderCardList(
  id: string,
  cards: KanbanCard[],
  empty: Markup,
  client: Column<KanbanCard>[] = [],
): Markup {
  return list({
    id,
    label: "Attivita",
    columns: [...client, card, ...columns],
    rows: cards,
    key: ({ id }) => id,
    // Looks the card up anew at each call, because showCard replaces the object in appState
    // instead of altering it.
    settledAs: ({ id }) => recordById(appState.kanbanCards, id),
    opens: (one) => html`data-detail="kanban-card" data-id="${one.id}"`,
    empty,
  });
}

const registerColumns: Column<KanbanCard>[] = [
  card,
  { title: "Esito", kind: "fit", cell: ({ status }) => kanbanStatuses[status], order: ({ status }) => status },
  { title: "Responsabile", kind: "fit", cell: holder, order: holder },
  { title: "Durata", kind: "amount", cell: leadTime },
  { title: "Conclusa", kind: "fit", cell: (one) => formatDateTime(concludedAt(one)), order: concludedAt },
];

/** What has been finished or given up, the last first. */
export function renderRegister(cards: KanbanCard[]): Markup {
  // The filter makes a new array, so sorting it in place leaves the caller's cards in their order.
  return list({
    id: "kanban-register",
    label: "Registro attivita concluse",
    columns: registerColumns,
    rows: cards.filter(({ status }) => isKanbanClosed(status)).sort(descending(concludedAt)),
    key: ({ id }) => id,
    opens: ({ id }) => html`data-detail="kanban-card" data-id="${id}"`,
    empty: emptyState({
      title: "Nessuna attivita conclusa o archiviata.",
      text: "Le attivita completate, archiviate e annullate restano qui con la loro storia.",
    }),
  });
}
