/*
 * Builds the tab that shows what the firm has to do now: figures, the list of professional cases,
 * and the load of the team. With a client chosen, the figures give way to the progress of that
 * client's period. The numbers come from the dossiers, cases and workload rows that the perimeter
 * module hands out, and from the kanban cards in appState. The case filter is read from appState
 * as well, so a change of it shows with the next drawing.
 */
import type { KanbanCard, TeamWorkloadRow } from "../../shared/contracts";
import { remembered } from "../../shared/remember";
import { isKanbanClosed } from "../../shared/studio";
import { counted } from "../../shared/text";
import { appState } from "../records/state";
import { drawSafely } from "../shell/guidance";
import {
  bars,
  emptyState,
  figures,
  filter,
  filters,
  options,
  panel,
  panelBody,
  pill,
  type ViewTab,
} from "../ui/components";
import { html, type Markup } from "../ui/html";
import { renderCaseList } from "./cases";
import { inPerimeter, pressingCases, studioClient, studioDossiers, studioWorkload, total } from "./perimeter";
import { renderClientPeriodProgress } from "./progress";
import { assignments } from "./team";

// What the firm has to do now.

export function renderTodayTab(): ViewTab {
  // The client is read once and handed on. The cases and the workload below are drawn in either
  // case and take their scope from the perimeter functions.
  const client = studioClient();
  return {
    above: html`
      <div id="studio-figures">
        ${drawSafely(() => (client ? renderClientPeriodProgress(client) : renderFigures()))}
      </div>`,
    content: renderCases(),
    below: drawSafely(renderWorkload),
  };
}

/**
 * Counts a card once, even when both conditions hold. The status "waiting_client" is enough by
 * itself; a card that asks something of the client under another status counts only until it is
 * closed. The cards come in as an argument instead of being read from appState here, so the result
 * depends on nothing but that list.
 */
const waitingForClient = remembered(
  (cards: KanbanCard[]) =>
    cards.filter(
      ({ status, actionRequiredTo }) =>
        status === "waiting_client" || (actionRequiredTo === "cliente" && !isKanbanClosed(status)),
    ).length,
);

/**
 * Drawn only while no client is chosen. Most values are sums over the dossiers, but urgent work
 * comes from the cases and waiting work from the cards, so one matter may show up in more than one
 * figure.
 */
function renderFigures(): Markup {
  const dossiers = studioDossiers();
  // Counts clients and not their problems: a dossier with five red matters still adds 1.
  const critical = dossiers.filter(({ tone }) => tone === "red").length;
  const urgent = pressingCases().length;
  const due = total(dossiers, ({ due7 }) => due7);
  const overdue = total(dossiers, ({ overdueDeadlines }) => overdueDeadlines);
  return figures("Indicatori del Centro Studio", [
    {
      label: "Clienti critici",
      value: critical,
      note: "Dossier da presidiare",
      tone: critical > 0 ? "red" : "green",
      opens: html`data-studio-tab="clients"`,
    },
    {
      label: "Attivita urgenti",
      value: urgent,
      note: "Priorita alte e critiche",
      tone: urgent > 0 ? "amber" : "green",
    },
    {
      label: "Documenti da revisionare",
      value: total(dossiers, ({ reviews }) => reviews),
      note: `${total(dossiers, ({ urgentReviews }) => urgentReviews)} urgenti`,
      opens: html`data-studio-tab="documents"`,
    },
    {
      label: "Scadenze superate",
      value: overdue,
      note: "Ancora aperte oltre il termine",
      tone: overdue > 0 ? "red" : "green",
      opens: html`data-studio-tab="tax"`,
    },
    {
      label: "Scadenze entro 7 giorni",
      value: due,
      note: `${total(dossiers, ({ openDeadlines }) => openDeadlines)} aperte`,
      tone: due > 0 ? "amber" : "green",
      opens: html`data-studio-tab="tax"`,
    },
    {
      label: "In attesa del cliente",
      value: waitingForClient(inPerimeter(appState.kanbanCards)),
      note: "Documenti o risposte",
      opens: html`data-studio-tab="practices"`,
    },
  ]);
}

/**
 * Both lists are fetched whatever the filter says, because the two choices show their numbers side
 * by side. Only "all" brings the whole list; any other value of the filter falls back to the
 * pressing cases. The title of the empty list depends on whether the perimeter has cases at all,
 * so that "nothing urgent" is not mistaken for "nothing there".
 */
function renderCases(): Markup {
  const pressing = pressingCases();
  const all = inPerimeter(appState.professionalCases);
  // Counted among the pressing cases even while all are shown, so the pill doesn't change with the
  // filter.
  const red = pressing.filter(({ priority }) => priority === "critical").length;
  const { studioCaseFilter: shown } = appState;
  const choices = { now: `Da gestire ora (${pressing.length})`, all: `Tutti i casi (${all.length})` };
  return html`
    ${filters({
      id: "studio-cases",
      label: "Controlli professionali",
      fields: filter("Casi", html`<select data-studio-case-filter>${options(choices, shown)}</select>`, "named"),
      end: html`
        ${red > 0 && pill("red", counted(red, "critico", "critici"))}
        <button type="button" class="button small" data-detail="verification-package" data-id="studio">Riepilogo controlli</button>`,
    })}
    ${renderCaseList(
      "studio-cases",
      shown === "all" ? all : pressing,
      emptyState({
        title:
          all.length > 0 ? "Nessuna priorita urgente nel perimetro selezionato" : "Nessun caso professionale urgente",
        text: "Le prossime scadenze stanno in Scadenze e F24.",
      }),
    )}`;
}

function renderWorkload(): Markup {
  // Takes the first seven rows in the order in which studioWorkload gives them. Nothing is sorted
  // here, so that order decides who is left out.
  const rows = studioWorkload().slice(0, 7);
  return panel({
    id: "studio-workload",
    title: "Carico Studio",
    description: "Assegnazioni e scadenze del team.",
    tools: html`<button type="button" class="button small" data-studio-tab="team">Apri Team</button>`,
    content:
      rows.length > 0
        ? panelBody(bars("Carico Studio", rows.map(workloadBar)))
        : emptyState({
            title: "Nessun carico assegnato",
            text: "Richieste, pratiche e chiusure contano per chi le ha in carico.",
          }),
  });
}

/**
 * Turns one workload row into a bar. Overdue work replaces the percentage in the text and makes
 * the bar red, but its length still follows the load.
 */
function workloadBar(row: TeamWorkloadRow) {
  const { userName, roleLabel, overdueItems, loadScore } = row;
  const assigned = assignments(row);
  // The percentage has a floor of 6 so that a small load remains visible: 3 is drawn as 6, while
  // 40 stays 40. A load of 0 skips the floor and gives no bar length. No upper limit is set here.
  return {
    label: userName,
    note: `${roleLabel} - ${counted(assigned, "assegnazione", "assegnazioni")}`,
    text: overdueItems > 0 ? counted(overdueItems, "scaduta", "scadute") : `${loadScore}%`,
    percent: loadScore && Math.max(6, loadScore),
    tone: overdueItems > 0 ? ("red" as const) : undefined,
  };
}
