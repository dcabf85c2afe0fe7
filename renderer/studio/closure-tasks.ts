/*
 * Lists the checks to be done before a month is closed and lets the user move each from one status
 * to another. The same table serves one month or several, differing only in its label and the
 * period column. Which buttons a row gets follows from its status, and a blocked setup check also
 * offers a request to whoever can complete it. A change is sent as a command and the data are
 * loaded again, so the new status is drawn from what comes back and not set here.
 */
import type { ClosureArea, ClosureTaskStatus, StudioClosureTask } from "../../shared/contracts";
import { monthLabel } from "../../shared/dates";
import { formatDate } from "../../shared/format";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { list } from "../shell/lists";
import { loadAppData } from "../shell/loader";
import { type Column, iconButton, pill, type Tone, twoLines } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { renderSetupRequest, whoCompletesSetup } from "./setup-request";

// What has to be checked before a month is closed.

const statuses: Record<ClosureTaskStatus, [tone: Tone, label: string]> = {
  bloccata: ["red", "bloccata"],
  da_fare: ["amber", "da fare"],
  in_corso: ["blue", "in corso"],
  completata: ["green", "completata"],
};

const areas: Record<ClosureArea, string> = {
  setup: "Setup",
  documenti: "Documenti",
  fatture: "Fatture",
  prima_nota: "Prima nota",
  iva: "IVA",
  f24: "F24",
  bilancio: "Bilancio",
  banca: "Banca",
  crediti_debiti: "Crediti/debiti",
  fiscale: "Fiscalita",
  team: "Team studio",
  report: "Report cliente",
};

export function renderClosureTaskList(
  id: string,
  tasks: StudioClosureTask[],
  empty: Markup,
  severalMonths = false,
): Markup {
  // The period column is left out by comparing objects, so the very same `month` must stand in
  // `columns`; a copy of it would be shown in the list of a single month, too.
  return list({
    id,
    label: severalMonths ? "Controlli di altri mesi" : "Checklist di chiusura",
    columns: columns.filter((column) => severalMonths || column !== month),
    rows: tasks,
    key: ({ id }) => id,
    // Looks the task up in the whole state and not in `tasks`, so one that has dropped out of the
    // filtered rows can still be found.
    settledAs: ({ id }) => recordById(appState.studioClosureTasks, id),
    wayBack: renderSteps,
    empty,
  });
}

/**
 * Must be declared before `columns`, which reads it as soon as the module is evaluated.
 */
const month: Column<StudioClosureTask> = {
  title: "Periodo",
  kind: "fit",
  cell: ({ period }) => monthLabel(period),
  // Sorted by the period itself, since labels would be compared letter by letter.
  order: ({ period }) => period,
};

const columns: Column<StudioClosureTask>[] = [
  {
    title: "Stato",
    kind: "fit",
    cell: ({ status }) => pill(...statuses[status]),
    // The order of the keys in `statuses` is the order of the rows: blocked is 0, completed is 3.
    // Moving a key changes the sorting.
    order: ({ status }) => Object.keys(statuses).indexOf(status),
  },
  {
    title: "Controllo",
    cell: (task) =>
      twoLines(task.title, waitsForSetup(task) ? `${task.detail} ${whoCompletesSetup(task.companyId)}` : task.detail),
    order: ({ title }) => title,
  },
  month,
  { title: "Area", kind: "fit", cell: ({ area }) => areas[area], order: ({ area }) => areas[area], spare: true },
  {
    title: "Entro",
    kind: "fit",
    cell: ({ dueDate }) => dueDate && formatDate(dueDate),
    order: ({ dueDate = "" }) => dueDate,
  },
  { title: "Azioni", kind: "fit", cell: renderSteps },
];

/**
 * Both the added hint in the text and the request button depend on this, so they come and go
 * together. They vanish as soon as the check is set to another status.
 */
function waitsForSetup({ area, status }: StudioClosureTask): boolean {
  return area === "setup" && status === "bloccata";
}

/** A blocked check goes on before it can be completed. */
function renderSteps(task: StudioClosureTask): Markup {
  const { id, status } = task;
  const to = (next: ClosureTaskStatus) =>
    html`data-action="studio-closure-status" data-id="${id}" data-status="${next}"`;
  // The status a check already has is never offered. Blocked offers only "In corso"; to do offers
  // all three; in progress offers "Blocca" and "Completa"; completed can be reopened or blocked.
  return html`
    <span class="actions">
      ${status !== "in_corso" && iconButton("calendar-clock", "In corso", to("in_corso"))}
      ${status !== "bloccata" && iconButton("lock-keyhole", "Blocca", to("bloccata"))}
      ${
        status !== "bloccata" &&
        status !== "completata" &&
        html`<button type="button" class="button small" ${to("completata")}>Completa</button>`
      }
      ${waitsForSetup(task) && renderSetupRequest(task)}
    </span>`;
}

export async function changeClosureTask(taskId: string, status: string | undefined): Promise<void> {
  // The cast changes nothing at run time: the command receives the text as it was handed over. If
  // it fails, the error goes to the caller and nothing is reloaded.
  await telvara.command("studio.updateClosureTaskStatus", { taskId, status: status as ClosureTaskStatus });
  await loadAppData();
}
