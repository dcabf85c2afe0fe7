/*
 * Shows the monthly closings, either as a table of all visible clients or step by step for the
 * chosen one. The period comes from closingPeriod and is handed down from there, so that figures,
 * lists and buttons of one drawing speak of the same month. For all clients, each company is
 * joined with its closure, which may not exist yet, and grouped by status. For one client, the
 * closure gives the stages and the gate, while the checklist is read from the closing tasks in
 * appState. Checklists for many clients are generated by one command per company.
 */
import type { ClosureTaskStatus, Company, CompanyItem, StudioClosureSummary } from "../../shared/contracts";
import { monthLabel } from "../../shared/dates";
import { formatDateTime } from "../../shared/format";
import { counted } from "../../shared/text";
import { visibleCompanies } from "../records/access";
import { recordsOfCompany } from "../records/active-client";
import { appState } from "../records/state";
import { clientViewButton } from "../shell/books";
import { telvara } from "../shell/bridge";
import { drawSafely } from "../shell/guidance";
import { list } from "../shell/lists";
import {
  type Column,
  emptyState,
  type Figure,
  figures,
  filters,
  panel,
  pill,
  type Tone,
  type ViewTab,
} from "../ui/components";
import { type Content, html, type Markup, nothing } from "../ui/html";
import { doForClients } from "./all-clients";
import { closingPeriod, renderPeriodChoice } from "./closing-period";
import { renderClosureTaskList } from "./closure-tasks";
import { closureOf, closureStatuses, renderClosureGate, renderWayToGate } from "./closures";
import { clientLink } from "./links";
import { studioClient } from "./perimeter";

// The VAT periods and the monthly closings: of all clients at a glance, and of one step by step.

export function renderVatClosingTab(): ViewTab {
  const client = studioClient();
  return client ? renderClientClosing(client) : renderAllClosings();
}

// All clients

interface ClientClosure extends CompanyItem {
  /**
   * Absent until a closure exists for this company and month; statusOf then counts the company as
   * not started.
   */
  closure?: StudioClosureSummary;
}

/** What is blocked comes first. */
const plurals: Record<StudioClosureSummary["status"], string> = {
  bloccata: "Bloccate",
  in_lavorazione: "In lavorazione",
  pronta: "Pronte",
  non_avviata: "Non avviate",
  chiusa: "Chiuse",
};

/**
 * The order in which plurals is written has a meaning: it sets the order of the figures, of the
 * rows and of the status column when sorted. A status that plurals lacked would also drop its
 * clients from the table.
 */
const statusOrder = Object.keys(plurals) as StudioClosureSummary["status"][];

/**
 * The one place where a missing closure gets a status. Going through it keeps the figures, the
 * grouping and the count of open clients in agreement.
 */
function statusOf({ closure }: ClientClosure): StudioClosureSummary["status"] {
  return closure?.status ?? "non_avviata";
}

/**
 * Each visible company yields a row, with or without a closure, since those not started must be
 * seen too.
 */
function clientClosures(period: string): ClientClosure[] {
  const rows = visibleCompanies().map(({ id, ragioneSociale }) => ({
    companyId: id,
    companyName: ragioneSociale,
    closure: closureOf(id, period),
  }));
  // Collects the rows status by status. Within one status the companies keep the order of
  // visibleCompanies.
  return statusOrder.flatMap((status) => rows.filter((row) => statusOf(row) === status));
}

function renderAllClosings(): ViewTab {
  const period = closingPeriod();
  const rows = clientClosures(period);
  // Uses the same test as generateChecklists, so the number on the button is that of the clients
  // it will work on. At zero the button is left out.
  const open = rows.filter((row) => statusOf(row) !== "chiusa").length;
  return {
    above: figures(
      `Chiusure di ${monthLabel(period)}`,
      statusOrder.map((status): Figure => {
        const count = rows.filter((row) => statusOf(row) === status).length;
        // A status without clients is green, even "Bloccate": the colour warns of clients, not of
        // the status as such.
        return { label: plurals[status], value: count, tone: count > 0 ? closureStatuses[status][0] : "green" };
      }),
    ),
    content: html`
      ${filters({
        id: "studio-closures",
        label: "Filtri",
        fields: renderPeriodChoice(),
        end:
          open > 0 &&
          html`<button type="button" class="button small" data-action="studio-generate-closures" data-period="${period}">Genera o aggiorna le checklist di ${counted(open, "cliente", "clienti")}</button>`,
      })}
      ${list({
        id: "studio-closures",
        label: "Chiusure dei clienti",
        columns: closureColumns(period),
        rows,
        key: ({ companyId }) => companyId,
        empty: emptyState({
          title: "Nessun cliente assegnato.",
          text: "Qui compaiono le chiusure mensili dei clienti.",
        }),
      })}`,
  };
}

function closureColumns(period: string): Column<ClientClosure>[] {
  return [
    {
      title: "Cliente",
      // The link carries the period along, so that the client opens at the month shown in the
      // table.
      cell: (row) => clientLink(row, html`data-period="${period}"`),
      order: ({ companyName }) => companyName,
    },
    {
      title: "Stato",
      kind: "fit",
      cell: (row) => pill(...closureStatuses[statusOf(row)]),
      // Sorts by urgency instead of by the label, which would put the statuses in alphabetical
      // order.
      order: (row) => statusOrder.indexOf(statusOf(row)),
    },
    {
      title: "Controlli",
      kind: "fit",
      // Nothing is shown without a closure or with an empty checklist, which would otherwise read
      // 0/0.
      cell: ({ closure }) =>
        closure && closure.counts.total > 0 && `${closure.counts.completed}/${closure.counts.total}`,
      // Clients without a closure sort at -1, below those that have one but stand at 0 percent.
      order: ({ closure }) => closure?.completionPercentage ?? -1,
    },
    {
      title: "Da risolvere",
      cell: ({ closure }) => closure && openPoints(closure),
    },
  ];
}

/**
 * Gives one message, the first that applies. A change after the closing comes before the blockers,
 * and both come before the closing date, because a date alone would suggest that the month is
 * settled. An open closure without blockers has nothing to show.
 */
function openPoints({ blockers, changedAfterClose, closedAt }: StudioClosureSummary): Content {
  if (changedAfterClose) return "Periodo modificato dopo la chiusura";
  if (blockers.length > 0) return blockers.map(({ title }) => title).join(", ");
  return closedAt && `Chiuso il ${formatDateTime(closedAt)}`;
}

/** Closed months stay as they are. */
export function generateChecklists(period = closingPeriod()): Promise<void> {
  // The rows are worked out again when the command is given, not taken from the drawn table, so a
  // month closed since the last drawing is left out.
  const open = clientClosures(period).filter((row) => statusOf(row) !== "chiusa");
  // Each client gets a command of its own, with the one period that was fixed when the function
  // was called.
  return doForClients(`Checklist di ${monthLabel(period)}`, open, (companyId) =>
    telvara.command("studio.generateClosureChecklist", { companyId, period }),
  );
}

// One client

function renderClientClosing(client: Company): ViewTab {
  const period = closingPeriod();
  // May be undefined. In that case the stages, the update button, the way to the gate and the gate
  // itself all fall away, and the empty checklist offers the button to generate one.
  const closure = closureOf(client.id, period);
  return {
    above: closure && renderStages(closure),
    content: html`
      ${filters({
        id: "studio-closure",
        label: "Filtri",
        fields: renderPeriodChoice(),
        end: [
          clientViewButton("vat", client.id, "Liquidazioni", html`data-tab="liquidations" data-period="${period}"`),
          clientViewButton("vat", client.id, "Registri", html`data-tab="registers" data-period="${period}"`),
          clientViewButton("balance", client.id, "Bilancio"),
          html`<button type="button" class="button small" data-detail="client-anomalies" data-id="${client.id}">Anomalie</button>`,
          closure && renderGenerateButton(client, period, "Aggiorna checklist"),
          closure && renderWayToGate(closure),
        ],
      })}
      ${drawSafely(() => renderChecklist(client, period))}`,
    below: html`${drawSafely(() => renderOtherMonths(client, period))}${closure && renderClosureGate(closure)}`,
  };
}

/**
 * Serves both the first generation and the update: the action and its data are the same, only the
 * label differs.
 */
function renderGenerateButton({ id }: Company, period: string, label: string): Markup {
  return html`<button type="button" class="button small" data-action="studio-generate-closure" data-id="${id}" data-period="${period}">${label}</button>`;
}

/**
 * Work not begun and work in progress share the blue tone, so only the label tells them apart.
 */
const stageStatuses: Record<ClosureTaskStatus, [tone: Tone, label: string]> = {
  da_fare: ["blue", "Da fare"],
  in_corso: ["blue", "In corso"],
  bloccata: ["red", "Bloccata"],
  completata: ["green", "Completata"],
};

/**
 * Puts the whole closure first, then one figure for each stage in the order of the summary, then
 * the report. With 6 of 8 checks done the note reads 6/8, while the percentage is taken from the
 * summary and not worked out here.
 */
function renderStages({ companyId, period, status, ...closure }: StudioClosureSummary): Markup {
  const { completionPercentage, counts, stages } = closure;
  const [tone, label] = closureStatuses[status];
  // Takes the first report of the client, so "Ultimo" rests on the newest one coming first in the
  // list. It isn't tied to the period of the closure, which is why the figure names the report's
  // own period.
  const [report] = recordsOfCompany(appState.studioClientReports, companyId);
  return figures(`Chiusura di ${monthLabel(period)}`, [
    {
      label,
      value: `${completionPercentage}%`,
      note: `${counts.completed}/${counts.total} controlli completati. La chiusura finale si abilita solo senza blocchi.`,
      tone,
    },
    ...stages.map((stage): Figure => {
      // This tone belongs to the stage and hides the outer one, which is that of the whole
      // closure.
      const [tone, note] = stageStatuses[stage.status];
      return { label: stage.label, value: `${stage.completed}/${stage.total}`, note, tone };
    }),
    {
      label: "Ultimo report",
      value: report ? `${report.period}, ${report.metrics.openIssues} aperti` : "Non generato",
      note: report && `Generato ${formatDateTime(report.generatedAt)}`,
    },
  ]);
}

function renderChecklist(client: Company, period: string): Markup {
  // The records hold tasks of several months, so those of other periods are taken out here;
  // renderOtherMonths picks up the unfinished ones among them.
  const tasks = recordsOfCompany(appState.studioClosureTasks, client.id).filter((task) => task.period === period);
  return renderClosureTaskList(
    "studio-closure-tasks",
    tasks,
    emptyState({
      title: `Avvia il controllo di ${monthLabel(period)}.`,
      text: "Genera la checklist per ottenere controlli, evidenze e blocchi reali.",
      action: renderGenerateButton(client, period, "Genera checklist"),
    }),
  );
}

/** A month that was left unfinished is not forgotten with the next one. */
function renderOtherMonths(client: Company, period: string): Markup {
  // Takes any period but the shown one, later months included, and leaves out completed tasks.
  // Together with the checklist above it, no task appears twice.
  const open = recordsOfCompany(appState.studioClosureTasks, client.id).filter(
    (task) => task.period !== period && task.status !== "completata",
  );
  const tasks = renderClosureTaskList("studio-other-closure-tasks", open, nothing, true);
  // The test is by identity: it works because nothing was handed over as the empty content and
  // comes back unchanged. Otherwise a panel with a title and no tasks would remain.
  return tasks === nothing ? nothing : panel({ title: "Ancora aperti di altri mesi", content: tasks });
}
