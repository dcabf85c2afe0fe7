/*
 * Builds the team tab of the studio: figures on top, a table with one row per collaborator, and
 * the professional notes below. The figures and the table take separate paths. The figures count
 * the records in appState after inPerimeter has narrowed them, while the table reads the ready
 * totals of each TeamWorkloadRow, so its columns need not add up to the figures. Nothing here
 * changes state: the buttons only carry data attributes that say what to open. The sum in
 * assignments is exported because the workload bars of the today tab show it too.
 */
import type { TeamWorkloadRow } from "../../shared/contracts";
import { todayUtc } from "../../shared/dates";
import { formatDate } from "../../shared/format";
import { isDocumentSettled, isKanbanClosed, isPressing } from "../../shared/studio";
import { visibleCompanies } from "../records/access";
import { appState } from "../records/state";
import { drawSafely } from "../shell/guidance";
import { list } from "../shell/lists";
import { canOpenView } from "../shell/views";
import { type Column, emptyState, figures, panel, pill, twoLines, type ViewTab } from "../ui/components";
import { type Content, html, type Markup } from "../ui/html";
import { renderNoteList } from "./notes";
import { inPerimeter, openRequests, studioClient, studioWorkload } from "./perimeter";

// Who works for which clients, how much waits for him, and what was noted.

export function renderTeamTab(): ViewTab {
  // The figures and the notes are each drawn through drawSafely on their own, whereas the table is
  // built directly, so an error in studioWorkload is not held back at that point.
  return {
    above: drawSafely(renderTeamFigures),
    tools: html`
      ${boardButton("Apri bacheca")}
      <button type="button" class="button small" data-modal="kanbanCard">Nuova assegnazione</button>`,
    content: list({
      id: "studio-team",
      label: "Carichi e assegnazioni",
      columns,
      rows: studioWorkload(),
      // The user's id identifies the row, so two collaborators with the same name stay apart.
      key: ({ userId }) => userId,
      empty: emptyState({
        title: "Nessun collaboratore assegnato.",
        text: "Compaiono qui gli utenti che lavorano per i clienti dello Studio.",
      }),
    }),
    below: panel({
      id: "studio-notes",
      title: "Note professionali",
      description: "Decisioni, richieste e memo tracciati nel fascicolo.",
      tools: html`<button type="button" class="button small" data-modal="professionalNote">Nuova nota</button>`,
      content: drawSafely(() =>
        renderNoteList(
          "studio-notes",
          inPerimeter(appState.professionalNotes),
          emptyState({ title: "Nessuna nota professionale.", text: "Una nota resta nel fascicolo del cliente." }),
        ),
      ),
    }),
  };
}

/** The client's board; without a client that of the firm, with the cards of all. */
function boardButton(label: string): Content {
  // The attributes decide where the click leads: with a client chosen to the tasks view, otherwise
  // to the practices tab of the studio in its kanban layout.
  const board = studioClient()
    ? html`data-view="tasks"`
    : html`data-view="studio" data-tab="practices" data-layout="kanban"`;
  // The right to open the tasks view decides in both cases, even where the button leads to the
  // studio's own board. Without that right the result is false instead of a button.
  return canOpenView("tasks") && html`<button type="button" class="button small" ${board}>${label}</button>`;
}

/** All that one person has been given. */
export function assignments({ assignedRequests, openKanbanCards, openClosureTasks }: TeamWorkloadRow): number {
  // Overdue items and those due in seven days are not added, since they are given as separate
  // numbers. With 2 requests, 3 cards and 1 closing task the sum is 6.
  return assignedRequests + openKanbanCards + openClosureTasks;
}

/**
 * Adds up three kinds of record, each with its own final status. For cards only "done" counts,
 * while openWork leaves out whatever isKanbanClosed accepts; a card closed in another way than
 * "done" would appear in neither figure.
 */
function completedWork(): number {
  const cards = inPerimeter(appState.kanbanCards).filter(({ status }) => status === "done");
  const checks = inPerimeter(appState.studioClosureTasks).filter(({ status }) => status === "completata");
  const requests = inPerimeter(appState.studioDocumentRequests).filter(({ status }) => isDocumentSettled(status));
  return cards.length + checks.length + requests.length;
}

/** All that somebody has to do, each piece once: what waits for a role counts for all who have it. */
function openWork(): { dueDate?: string }[] {
  // Requests count only once they have an assigned user, but cards and closing tasks count without
  // one. Working from the records instead of the team rows is what keeps a piece shared by several
  // people from being counted more than once.
  return [
    ...openRequests().filter(({ assignedUserId }) => assignedUserId),
    ...inPerimeter(appState.kanbanCards).filter(({ status }) => !isKanbanClosed(status)),
    ...inPerimeter(appState.studioClosureTasks).filter(({ status }) => status !== "completata"),
  ];
}

function renderTeamFigures(): Markup {
  const work = openWork();
  // Dates are compared as text, which needs both in the same year-first form. The comparison is
  // strict, so a piece due today is not overdue yet, and one without a date never is.
  const overdue = work.filter(({ dueDate }) => dueDate && dueDate < todayUtc()).length;
  // Overdue pieces are taken off because they have a figure of their own. This relies on
  // isPressing also accepting each overdue piece: 5 pressing ones, 2 of them overdue, leave 3.
  const soon = work.filter((piece) => piece.dueDate && isPressing(piece)).length - overdue;
  return figures("Indicatori del Team", [
    { label: "Collaboratori", value: studioWorkload().length, note: "Nel perimetro selezionato" },
    { label: "Assegnazioni aperte", value: work.length, note: "Richieste, pratiche e chiusure" },
    {
      label: "In scadenza 7 giorni",
      value: soon,
      note: "Da pianificare in settimana",
      tone: soon > 0 ? "amber" : "green",
    },
    {
      label: "Scadute",
      value: overdue,
      note: overdue > 0 ? "Da riassegnare o chiudere" : "Nessun arretrato",
      tone: overdue > 0 ? "red" : "green",
    },
    { label: "Completate", value: completedWork(), note: "Nel periodo disponibile" },
  ]);
}

/** The names of his clients, in the order of the clients. */
function clientNames({ companyIds }: TeamWorkloadRow): string[] {
  // Starts from the visible companies and not from companyIds, which gives the order and drops ids
  // that the user can't see.
  return visibleCompanies()
    .filter(({ id }) => companyIds.includes(id))
    .map(({ ragioneSociale }) => ragioneSociale);
}

const columns: Column<TeamWorkloadRow>[] = [
  {
    title: "Collaboratore",
    cell: ({ userName, roleLabel }) => twoLines(userName, roleLabel),
    order: ({ userName }) => userName,
  },
  {
    title: "Clienti",
    // The number counts all the ids of the row, the names only the visible companies. With three
    // ids and two visible companies a 3 stands above two names.
    cell: (row) => twoLines(row.companyIds.length, clientNames(row).join(", ") || "Nessuno"),
    order: ({ companyIds }) => companyIds.length,
  },
  countColumn("Richieste", ({ assignedRequests }) => assignedRequests),
  countColumn("Pratiche", ({ openKanbanCards }) => openKanbanCards),
  countColumn("Chiusure", ({ openClosureTasks }) => openClosureTasks),
  {
    title: "Settimana",
    kind: "amount",
    cell: ({ due7Items, nextDueDate }) =>
      twoLines(due7Items, nextDueDate ? `prossima ${formatDate(nextDueDate)}` : "nessuna"),
    order: ({ due7Items }) => due7Items,
  },
  {
    title: "Scadute",
    kind: "amount",
    // Zero stays a plain number, so that a red pill stands out only where something is overdue.
    cell: ({ overdueItems }) => (overdueItems > 0 ? pill("red", String(overdueItems)) : 0),
    order: ({ overdueItems }) => overdueItems,
  },
  { title: "Carico", kind: "amount", cell: renderLoad, order: ({ loadScore }) => loadScore },
  { title: "Azione", kind: "fit", cell: () => boardButton("Gestisci") },
];

/**
 * The same function gives the cell and the sort value, so what is shown and what is sorted can't
 * drift apart.
 */
function countColumn(title: string, count: (row: TeamWorkloadRow) => number): Column<TeamWorkloadRow> {
  return { title, kind: "amount", cell: count, order: count };
}

/**
 * Overdue work outweighs the score: a load of 20 with one overdue item is red, while without any
 * 70 is amber and 69 a plain number. The column still sorts by the score alone, so red rows don't
 * gather at one end.
 */
function renderLoad({ loadScore, overdueItems }: TeamWorkloadRow): Content {
  if (overdueItems > 0) return pill("red", String(loadScore));
  return loadScore >= 70 ? pill("amber", String(loadScore)) : loadScore;
}
