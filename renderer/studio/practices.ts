import type { KanbanCard, KanbanLink, KanbanStatus } from "../../shared/contracts";
import { todayUtc } from "../../shared/dates";
import { formatDate } from "../../shared/format";
import { ascending, groupBy } from "../../shared/lists";
import { remembered } from "../../shared/remember";
import { isKanbanClosed, priorityWeight } from "../../shared/studio";
import {
  companyDisplayName,
  kanbanDepartments,
  kanbanLinks,
  kanbanRoles,
  kanbanStatuses,
  priorityLabel,
  priorityTone,
} from "../records/labels";
import { appState } from "../records/state";
import { list } from "../shell/lists";
import { longList } from "../shell/long-list";
import { canOpenModal } from "../shell/modals";
import { board, boardCard, type Column, emptyState, filters, pill, twoLines, type ViewTab } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { clientColumn } from "./links";
import { inPerimeter } from "./perimeter";

// The work that was given to somebody: the cards of the activity board, over all clients.

/** By due date; what has none comes last. */
const inOrder = remembered((cards: KanbanCard[], withClosed: boolean) =>
  cards
    .filter(({ status }) => withClosed || !isKanbanClosed(status))
    .sort(ascending(({ dueDate }) => dueDate || "9999-12-31")),
);

/** The practices of the chosen client, or of all. */
export function studioPractices(withClosed = false): KanbanCard[] {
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
        end:
          canOpenModal("kanbanCard") &&
          html`<button type="button" class="button small" data-modal="kanbanCard">Nuova pratica</button>`,
      })}
      ${layout === "kanban" ? renderPracticeBoard(cards) : renderPracticeList("studio-practices", cards)}`,
  };
}

function category({ department, linkedEntityType }: KanbanCard): string {
  return kanbanDepartments[department] ?? kanbanLinks[linkedEntityType as KanbanLink] ?? "Generale";
}

function holder({ takenInChargeByName, assignee }: KanbanCard): string {
  return takenInChargeByName || (kanbanRoles[assignee] ?? kanbanRoles.nessuno);
}

function isLate({ dueDate, status }: KanbanCard): boolean {
  return dueDate !== undefined && dueDate < todayUtc() && !isKanbanClosed(status);
}

const columns: Column<KanbanCard>[] = [
  {
    title: "Pratica",
    cell: ({ title, code, description }) => twoLines(title, [code, description].filter(Boolean).join(" - ")),
    order: ({ title }) => title,
  },
  { title: "Categoria", kind: "fit", spare: true, cell: category, order: category },
  {
    title: "Priorita",
    kind: "fit",
    cell: ({ priority }) => pill(priorityTone(priority), priorityLabel(priority)),
    order: ({ priority }) => priorityWeight(priority),
  },
  { title: "Stato", kind: "fit", cell: ({ status }) => kanbanStatuses[status], order: ({ status }) => status },
  {
    title: "Responsabile",
    cell: (card) => {
      const waitsFor = kanbanRoles[card.actionRequiredTo || card.assignee] ?? kanbanRoles.nessuno;
      return twoLines(holder(card), `deve agire: ${waitsFor}`);
    },
    order: holder,
  },
  {
    title: "Scadenza",
    kind: "fit",
    cell: (card) => {
      if (!card.dueDate) return "Da pianificare";
      return isLate(card) ? twoLines(formatDate(card.dueDate), pill("red", "scaduta")) : formatDate(card.dueDate);
    },
    order: ({ dueDate }) => dueDate || "9999-12-31",
  },
];

function renderPracticeBoard(cards: KanbanCard[]): Markup {
  const byStatus = groupBy(cards, ({ status }) => status);
  const columns = Object.entries(kanbanStatuses).map(([status, title]) => {
    const ofStatus = byStatus.get(status as KanbanStatus) ?? [];
    return {
      key: status,
      title,
      count: ofStatus.length,
      cards: longList(`practices-${status}`, ofStatus, (rows) => html`<ul>${rows.map(renderPracticeCard)}</ul>`),
      empty: "Nessuna pratica",
    };
  });
  return board("Pratiche per stato", columns);
}

function renderPracticeCard(card: KanbanCard): Markup {
  const { id, title, companyId, priority, dueDate } = card;
  return boardCard({
    key: id,
    title,
    note: `${companyDisplayName(companyId)} - ${holder(card)}`,
    marks: html`
      ${pill(priorityTone(priority), priorityLabel(priority))}
      ${dueDate && pill(isLate(card) ? "red" : "green", formatDate(dueDate))}`,
    opens: html`data-detail="kanban-card" data-id="${id}"`,
  });
}

export function renderPracticeList(id: string, cards: KanbanCard[]): Markup {
  return list({
    id,
    label: "Pratiche",
    columns: [...clientColumn<KanbanCard>(), ...columns],
    rows: cards,
    key: ({ id }) => id,
    opens: ({ id }) => html`data-detail="kanban-card" data-id="${id}"`,
    empty: emptyState({
      title: "Nessuna pratica aperta",
      text: "Una pratica affida un lavoro a qualcuno, con una scadenza.",
    }),
  });
}
