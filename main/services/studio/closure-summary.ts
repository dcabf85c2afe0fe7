/*
 * Works out how far a company has come with closing a month, from its checklist tasks, its closing
 * record or note and the month's bookkeeping. companyClosure is the centre: it digests the month's
 * data, compares the digest with the one kept in the active closing record, and lets a difference
 * turn a closed month back into one in progress. The stages, warnings, evidence and missing items
 * are added to the same summary. The list runs it over the months of each company in reach and
 * sorts the joined result, while monthsToClose looks for past months with no trace of a closing.
 * The code here only reads the data; the records it looks for are written by the closing commands.
 */
import { sidesOf } from "../../../shared/amounts";
import type {
  ClosureArea,
  ClosureTaskStatus,
  PeriodSelection,
  ProfessionalNote,
  Scope,
  Snapshot,
  StudioClosureSummary,
  StudioClosureTask,
} from "../../../shared/contracts";
import { monthsAfter, todayUtc } from "../../../shared/dates";
import { formatEuro } from "../../../shared/format";
import { ascending, descending } from "../../../shared/lists";
import { exceeds, roundMoney } from "../../../shared/money";
import { isDocumentSettled, noteMarker } from "../../../shared/studio";
import { counted } from "../../../shared/text";
import { vatFollowedSince } from "../../../shared/vat";
import { sha256 } from "../../sha256";
import { currentPeriod } from "../common/activity";
import { companyItem, reachedCompanyIds } from "../common/company-scope";
import { byCompanyName, companyFigures, joined } from "../common/figures";
import { activeStudioWorkflow } from "../common/workflows";
import { currentClosureTasks } from "./closure-checks";
import { deadlineCollections } from "./deadlines";
import { missingOfPeriod } from "./missing";
import { companyRadar } from "./radar";

// Fingerprint

const fingerprintCollections = [
  "invoices",
  "movements",
  "cashLedgerDocuments",
  "vatRegisters",
  "studioDocumentRequests",
  "studioSettlements",
] as const;

/**
 * The digest of all that a closed month rests on. Closures keep it to tell later changes, so that neither the order of
 * its parts nor the empty texts in place of absent ones may change. Requests and bank matches belong to no month: those
 * that have come since the closing say nothing about it.
 */
export const closureSnapshotHash = companyFigures(
  fingerprintCollections,
  (data, _companyId, period: string, closedAt?: string) => {
    // ISO times compare as text. The negated "later than" keeps a record made at the very instant
    // of closing. Without closedAt, as for a month with no active closure, every request and
    // settlement counts.
    const wasThere = ({ createdAt }: { createdAt: string }) => !closedAt || !(createdAt > closedAt);
    // A month such as "2025-03" is the beginning of each of its dates, so "2025-03-31" belongs to
    // it and "2025-04-01" doesn't.
    const ofPeriod = ({ date }: { date: string }) => date.startsWith(period);
    const invoices = data.invoices.filter(({ issueDate }) => issueDate.startsWith(period));
    // Invoices enter with updatedAt, so an edit that renews this stamp changes the digest even
    // where state and total stay the same. Movements enter by content alone: their date and, line
    // by line, account, debit and credit. A field added to a row here makes every digest kept so
    // far differ, and closed months would then read as changed.
    return sha256(
      JSON.stringify({
        invoices: rowsOf(invoices, ({ id, updatedAt, state, sdiState, totale, accountingMovementId = "" }) => [
          id,
          updatedAt,
          state,
          sdiState,
          totale,
          accountingMovementId,
        ]),
        movements: rowsOf(data.movements.filter(ofPeriod), ({ id, date, lines }) => [
          id,
          date,
          lines.map(({ accountCode, debit, credit }) => [accountCode, debit, credit]),
        ]),
        cashDocuments: rowsOf(
          data.cashLedgerDocuments.filter(ofPeriod),
          ({ id, total, paymentStatus, paidAt = "", movementId = "", attachmentName = "" }) => [
            id,
            total,
            paymentStatus,
            paidAt,
            movementId,
            attachmentName,
          ],
        ),
        vatRegisters: rowsOf(data.vatRegisters.filter(ofPeriod), ({ id, taxable, vat, registerType }) => [
          id,
          taxable,
          vat,
          registerType,
        ]),
        requests: rowsOf(data.studioDocumentRequests.filter(wasThere), ({ id, status, uploadedAt = "" }) => [
          id,
          status,
          uploadedAt,
        ]),
        settlements: rowsOf(data.studioSettlements.filter(wasThere), ({ id, invoiceId, amount, status }) => [
          id,
          invoiceId,
          amount,
          status,
        ]),
      }),
    );
  },
);

/**
 * Sorts a copy by id, so that the order in which records are stored has no influence on the
 * digest. The lines inside a movement aren't sorted: there a new order does count as a change.
 */
function rowsOf<Item extends { id: string }>(records: Item[], row: (record: Item) => unknown[]): unknown[][] {
  return records.toSorted(ascending(({ id }) => id)).map(row);
}

// Summary

const summaryCollections = [
  ...deadlineCollections,
  "vatRegisters",
  "studioDocumentRequests",
  "studioSettlements",
  "studioClosureTasks",
  "studioClientReports",
] as const;

/**
 * Derived from the list above, so that reading a collection which the list doesn't name fails to
 * compile.
 */
type Sources = Pick<Snapshot, (typeof summaryCollections)[number]>;

/** The id under which the closures of a company's month are recorded. */
export function closureEntityId(companyId: string, period: string): string {
  // Closing records are stored and looked up under this text, such as "c1:2025-03". With another
  // format the closings already recorded would no longer be found.
  return `${companyId}:${period}`;
}

/** How far a company is with closing one month. */
export const companyClosure = companyFigures(
  summaryCollections,
  (data, companyId, period: string): StudioClosureSummary => {
    // The rest of the summary counts on this one list, so that the totals, the stages and the
    // blockers agree with each other.
    const tasks = currentClosureTasks(data, companyId).filter((task) => task.period === period);
    const completed = tasks.filter(({ status }) => status === "completata").length;
    const blocked = tasks.filter(({ status }) => status === "bloccata");
    const closure = activeStudioWorkflow(data, "period_closure", closureEntityId(companyId, period));
    const note = closingNote(data, companyId, period);
    // The time of the closing is the cut-off for requests and settlements. Without it a request
    // made the day after would make the month look changed.
    const currentSnapshotHash = closureSnapshotHash(data, companyId, period, closure?.createdAt);
    // A closure that kept no digest can't be compared and counts as unchanged.
    const changedAfterClose = Boolean(closure?.snapshotHash) && closure?.snapshotHash !== currentSnapshotHash;
    // An active record closes the month unless the data have changed since. Without one the note
    // is enough, but only if no closing was ever recorded: after a reopening the old note may
    // still be there, and it must not close the month again.
    const isClosed = closure ? !changedAfterClose : Boolean(note) && !hasClosureRecord(data, companyId, period);
    // A changed month reads "in_lavorazione" whatever its tasks say, even if one is blocked;
    // closedAt and closedByName stay filled then, so they don't prove by themselves that the month
    // is closed. The percentage is rounded: 5 of 12 tasks give 42. With no tasks it is 0, which
    // also avoids dividing by zero.
    return {
      ...companyItem(data, companyId),
      period,
      generatedAt: new Date().toISOString(),
      status: isClosed ? "chiusa" : changedAfterClose ? "in_lavorazione" : statusOf(tasks),
      completionPercentage: tasks.length > 0 ? Math.round((completed / tasks.length) * 100) : 0,
      counts: {
        total: tasks.length,
        completed,
        inProgress: tasks.filter(({ status }) => status === "in_corso").length,
        open: tasks.filter(({ status }) => status === "da_fare").length,
        blocked: blocked.length,
      },
      stages: stages.map((stage) => stageOf(stage, tasks)),
      blockers: blocked.map(({ id, area, title, detail }) => ({ taskId: id, area, title, detail })),
      ...periodState(data, companyId, period, changedAfterClose),
      missing: missingOfPeriod(data, companyId, period),
      closedAt: closure?.createdAt ?? note?.createdAt,
      closedByName: closure?.actorName ?? note?.authorName,
      closureVersion: closure?.version,
      closedSnapshotHash: closure?.snapshotHash,
      currentSnapshotHash,
      changedAfterClose,
    };
  },
);

/**
 * The order of the tests matters. The empty list has to go first, because every() is true of it
 * and the month would read "pronta" without a checklist. One blocked task outweighs all completed
 * ones.
 */
function statusOf(tasks: StudioClosureTask[]): StudioClosureSummary["status"] {
  if (tasks.length === 0) return "non_avviata";
  if (tasks.some(({ status }) => status === "bloccata")) return "bloccata";
  return tasks.every(({ status }) => status === "completata") ? "pronta" : "in_lavorazione";
}

/** Of the last twelve months that are over those whose closing nobody has begun, since the firm follows the company. */
export const monthsToClose = companyFigures(
  ["companies", "studioClosureTasks", "professionalNotes", "studioWorkflowRecords"],
  (data, companyId): string[] => {
    // Takes the first company as the one asked for, and below uses the tasks without filtering by
    // company: this relies on data holding the records of companyId alone.
    const [company] = data.companies;
    if (!company) return [];
    // Cut to the month, so that a company followed since 2025-03-20 has the whole of March to
    // close.
    const since = vatFollowedSince(company).slice(0, 7);
    // A single task is enough for a month to count as begun, whatever its status.
    const begun = new Set(data.studioClosureTasks.map(({ period }) => period));
    // The places 0 to 11 become 12 to 1 months back, oldest first. In June 2025 that is 2024-06 to
    // 2025-05: the running month isn't over and is left out. A month drops out as soon as it has a
    // task, a closing note or an active closure.
    return Array.from({ length: 12 }, (_, place) => monthsAfter(todayUtc(), place - 12)).filter(
      (period) =>
        period >= since &&
        !begun.has(period) &&
        !closingNote(data, companyId, period) &&
        !activeStudioWorkflow(data, "period_closure", closureEntityId(companyId, period)),
    );
  },
);

/**
 * Narrower than Sources, because monthsToClose reads fewer collections and calls closingNote too.
 */
type Notes = Pick<Sources, "professionalNotes">;

/**
 * Recognises the note by the marker in its text, not by title or category. A month that was closed
 * more than once has several, of which the latest counts. The filter makes a new array, so that
 * sorting it leaves the stored notes in their order.
 */
function closingNote({ professionalNotes }: Notes, companyId: string, period: string): ProfessionalNote | undefined {
  const marker = noteMarker("studio-close", companyId, period);
  return professionalNotes
    .filter(({ content }) => content.includes(marker))
    .sort(descending(({ createdAt }) => createdAt))[0];
}

/** Months closed before there were records have only their note. */
function hasClosureRecord({ studioWorkflowRecords }: Sources, companyId: string, period: string): boolean {
  // Doesn't ask whether the record is still in force: a closing that was taken back counts as
  // well.
  const entityId = closureEntityId(companyId, period);
  return studioWorkflowRecords.some((record) => record.kind === "period_closure" && record.entityId === entityId);
}

// Stages

interface Stage {
  id: string;
  label: string;
  areas: ClosureArea[];
}

/**
 * The stages are shown in this order. Every area belongs to exactly one: a task whose area stood
 * in none would count in the totals but appear in no stage, and one whose area stood in two would
 * be counted in both.
 */
const stages: Stage[] = [
  { id: "raccolta", label: "Raccolta dati", areas: ["setup", "documenti"] },
  { id: "registrazioni", label: "Registrazioni", areas: ["fatture", "prima_nota", "banca"] },
  { id: "fiscale", label: "Controlli fiscali", areas: ["iva", "f24", "fiscale"] },
  { id: "controlli", label: "Analisi e quadrature", areas: ["bilancio", "crediti_debiti", "team"] },
  { id: "consegna", label: "Consegna cliente", areas: ["report"] },
];

/**
 * A blocked task decides for the whole stage. Completed tasks beside open ones mean progress: with
 * one "completata" and two "da_fare" the stage is "in_corso". A stage without tasks is "da_fare",
 * because the test for completion asks for at least one.
 */
function stageOf({ id, label, areas }: Stage, tasks: StudioClosureTask[]): StudioClosureSummary["stages"][number] {
  const own = tasks.filter(({ area }) => areas.includes(area));
  const has = (...statuses: ClosureTaskStatus[]) => own.some(({ status }) => statuses.includes(status));
  const completed = own.filter(({ status }) => status === "completata").length;
  const isCompleted = own.length > 0 && completed === own.length;
  return {
    id,
    label,
    status: has("bloccata")
      ? "bloccata"
      : isCompleted
        ? "completata"
        : has("in_corso", "completata")
          ? "in_corso"
          : "da_fare",
    completed,
    total: own.length,
    taskIds: own.map((task) => task.id),
  };
}

// Evidence

/** What the month's data say by themselves, whatever the checklist says. */
function periodState(
  data: Sources,
  companyId: string,
  period: string,
  changedAfterClose: boolean,
): Pick<StudioClosureSummary, "warnings" | "evidence"> {
  // Invoices, movements and reports are counted for the month alone, requests and Radar impacts
  // for the company as a whole.
  const invoices = data.invoices.filter(({ issueDate }) => issueDate.startsWith(period)).length;
  const movements = data.movements.filter(({ date }) => date.startsWith(period));
  // Debit and credit are summed over all lines of the month, so that the difference is that of the
  // month and not of a single movement.
  const { debit, credit } = sidesOf(movements.flatMap(({ lines }) => lines));
  // Sums of decimal fractions carry tiny errors: 0.1 + 0.2 isn't exactly 0.3. Rounding first keeps
  // such a remainder from showing up as a difference.
  const difference = roundMoney(Math.abs(debit - credit));
  const isUnbalanced = exceeds(difference, 0);
  // An open request isn't tied to a month, so it gives its warning in the summary of each month
  // that is looked at.
  const requests = data.studioDocumentRequests.filter(({ status }) => !isDocumentSettled(status)).length;
  const reports = data.studioClientReports.filter((report) => report.period === period).length;
  const impacts = companyRadar(data, companyId).filter(({ status }) => status !== "non_applicabile");
  const urgent = impacts.filter(({ level }) => level === "critica" || level === "alta").length;

  // Pairs of a condition and its text, in the order in which they are shown. All texts are built,
  // also those that don't apply, and the flatMap below keeps the ones whose condition holds.
  const warnings: [applies: boolean, text: string][] = [
    [
      changedAfterClose,
      "I dati del periodo sono cambiati dopo la chiusura: riapri, verifica le variazioni e chiudi una nuova versione.",
    ],
    [requests > 0, `${counted(requests, "richiesta documento ancora aperta", "richieste documento ancora aperte")}.`],
    [isUnbalanced, `Prima nota non quadrata per ${formatEuro(difference)}.`],
    [reports === 0, "Report periodico cliente non ancora generato."],
    [
      urgent > 0,
      `${counted(urgent, "segnalazione Radar ad alta priorita richiede", "segnalazioni Radar ad alta priorita richiedono")} valutazione professionale.`,
    ],
  ];
  // The evidence has the same four rows whether or not something is wrong; only their status
  // changes. Books that don't balance and urgent impacts are critical, open requests and a missing
  // report are warnings.
  return {
    warnings: warnings.flatMap(([applies, text]) => (applies ? [text] : [])),
    evidence: [
      {
        label: "Documenti periodo",
        value: `${counted(invoices, "fattura", "fatture")}, ${counted(requests, "richiesta aperta", "richieste aperte")}`,
        status: requests > 0 ? "warning" : "ok",
      },
      {
        label: "Prima nota",
        value: `${counted(movements.length, "movimento", "movimenti")}, differenza ${formatEuro(difference)}`,
        status: isUnbalanced ? "critical" : "ok",
      },
      {
        label: "Report cliente",
        value: reports > 0 ? counted(reports, "report generato", "report generati") : "Non generato",
        status: reports > 0 ? "ok" : "warning",
      },
      {
        label: "Radar normativo",
        value:
          impacts.length > 0
            ? `${counted(impacts.length, "aperta", "aperte")}, ${urgent} ad alta priorita`
            : "Nessun impatto aperto",
        status: urgent > 0 ? "critical" : impacts.length > 0 ? "warning" : "ok",
      },
    ],
  };
}

// List

const gateOrder: StudioClosureSummary["status"][] = ["bloccata", "in_lavorazione", "pronta", "non_avviata", "chiusa"];

/** What is blocked comes first and what is closed last, of these the latest months. */
const joinSummaries = joined((companies: StudioClosureSummary[][]) =>
  companies
    .toSorted(byCompanyName)
    .flat()
    .sort(descending(({ period }) => period))
    .sort(ascending(({ status }) => gateOrder.indexOf(status))),
);

/** The months with a checklist; without any the last one with documents. */
const companyClosures = companyFigures(
  summaryCollections,
  (data, companyId, requested?: string): StudioClosureSummary[] => {
    // Distinct months in the order of the stored tasks; joinSummaries puts them in their final
    // order.
    const started = [...new Set(data.studioClosureTasks.map(({ period }) => period))];
    // A month asked for by name is summarised even without a single task, and then reads
    // "non_avviata" unless a closing is on record or noted.
    const periods = requested ? [requested] : started.length > 0 ? started : [currentPeriod(data, companyId)];
    return periods.map((period) => companyClosure(data, companyId, period));
  },
);

/**
 * Narrows to the companies that the scope reaches before anything is computed.
 */
export function listStudioClosureSummaries(
  data: Snapshot,
  scope: Scope,
  { companyId, period }: PeriodSelection,
): StudioClosureSummary[] {
  // joinSummaries sorts three times, and as sorting is stable the last one weighs most: status,
  // then month, then company name. A blocked March thus stands before an April in progress, and
  // two blocked months of April follow the names of their companies.
  return joinSummaries(reachedCompanyIds(data, scope, companyId).map((id) => companyClosures(data, id, period)));
}
