/*
 * Holds the commands that take a company's month from checklist to closing and back. Generating
 * merges freshly computed checks into the stored tasks, after which each task can be moved on by
 * hand. Closing demands that the data block nothing and that every stored task is completed, then
 * writes a workflow record, a note and an audit entry; reopening annuls that record and leaves a
 * record of its own. The commands check access first and change the draft in place, while
 * computing reads through reading(). A month can't be closed before its checklist has been
 * generated.
 */
import type {
  Commands,
  Company,
  PeriodSelection,
  Scope,
  Snapshot,
  StudioClosureSummary,
  StudioClosureTask,
  StudioWorkflowRecord,
} from "../../../shared/contracts";
import { isValidPeriod } from "../../../shared/dates";
import { ascending } from "../../../shared/lists";
import { noteMarker, priorityWeight } from "../../../shared/studio";
import { counted } from "../../../shared/text";
import { reading, recordById } from "../../storage/draft";
import { recordsOfCompany } from "../../storage/remember";
import { assertStudioWorkflowAccess } from "../common/access";
import { currentPeriod } from "../common/activity";
import { appendOperationalAudit } from "../common/audit";
import { primaryCompany, reachedRecord } from "../common/company-scope";
import { listOverCompanies } from "../common/figures";
import { activeStudioWorkflow, annulStudioWorkflows, recordStudioWorkflow } from "../common/workflows";
import { closureTasks, currentClosureTasks } from "./closure-checks";
import { closureEntityId, closureSnapshotHash, companyClosure } from "./closure-summary";
import { missingOfPeriod } from "./missing";
import { leaveClosedNote } from "./notes";

// Every month the firm closes the books of each client: it works through a checklist, and records that all was in order.

const statusOrder: StudioClosureTask["status"][] = ["bloccata", "da_fare", "in_corso", "completata"];

/**
 * Blocked tasks come first and completed ones last. The weight is negated so that the heavier
 * priority leads within a status, and the area settles what is still equal.
 */
const inOrder = listOverCompanies(
  currentClosureTasks,
  ascending(
    ({ status }) => statusOrder.indexOf(status),
    ({ priority }) => -priorityWeight(priority),
    ({ area }) => area,
  ),
);

/**
 * Sorting comes before the choice of the month, and filtering keeps the order. Without a period
 * the tasks of all months are returned.
 */
export function listStudioClosureTasks(
  data: Snapshot,
  scope: Scope,
  { companyId, period }: PeriodSelection,
): StudioClosureTask[] {
  const tasks = inOrder(data, scope, { companyId });
  return period ? tasks.filter((task) => task.period === period) : tasks;
}

/** The checklist of a month, made anew from the data. What was completed stays so, unless it has come undone. */
export function generateStudioClosureChecklist(
  draft: Snapshot,
  scope: Scope,
  request: Commands["studio.generateClosureChecklist"]["payload"],
): StudioClosureTask[] {
  assertStudioWorkflowAccess(scope);
  const company = reading(primaryCompany(draft, scope, request.companyId));
  // An empty period falls back as an absent one does. The check follows the fallback, so that both
  // ways are covered.
  const period = request.period || currentPeriod(draft, company.id);
  assertPeriod(period);

  // One instant for the whole run, handed to all the checks computed in it.
  const now = new Date().toISOString();
  const tasks = closureTasks({ data: reading(draft), company, period, now });
  // The filter also does the work: updateTask brings a stored task up to date and answers true, so
  // that only tasks not stored yet are left to be added. A stored task that the data no longer
  // give rise to isn't removed here.
  const added = tasks.filter((task) => !updateTask(draft, task));
  draft.studioClosureTasks.unshift(...added);
  auditClosure(
    draft,
    scope,
    "closureChecklistGenerated",
    company,
    period,
    `Checklist ${period} generata o aggiornata: ${counted(tasks.length, "controllo", "controlli")}.`,
  );
  // Returns the stored tasks rather than the computed ones, since only those carry what was
  // completed by hand.
  return tasksOf(draft, company.id, period);
}

/**
 * Runs before the period goes into ids, markers and records, where a malformed one would be hard
 * to find again.
 */
function assertPeriod(period: string): void {
  if (!isValidPeriod(period)) throw new Error("Periodo di chiusura non valido.");
}

function tasksOf(data: Snapshot, companyId: string, period: string): StudioClosureTask[] {
  return recordsOfCompany(data.studioClosureTasks, companyId).filter((task) => task.period === period);
}

/** Brings a stored task up to date; one that is stays untouched, also by a colleague's. Answers whether there is one. */
function updateTask(draft: Snapshot, computed: StudioClosureTask): boolean {
  // Old and new are matched by id, so a check must get the same id each time it is computed for
  // the same company and month; otherwise it would be added a second time.
  const stored = recordById(draft.studioClosureTasks, computed.id);
  if (!stored) return false;
  const { status, detail, priority, createdAt, completedAt } = stored;
  const wasCompleted = status === "completata";
  const hasChanged = detail !== computed.detail || priority !== computed.priority;
  // A completed task is undone only if its detail or priority has changed and the computed check
  // isn't completed itself. If it was completed at "2 fatture" and now finds "3 fatture" still to
  // do, it opens again; with the same "2 fatture" the professional's word stands.
  const reopens = wasCompleted && hasChanged && computed.status !== "completata";
  // Only completion outlives a new computation. A status such as "in_corso" set by hand gives way
  // to the computed one.
  const next: StudioClosureTask = {
    ...computed,
    status: wasCompleted && !reopens ? "completata" : computed.status,
    createdAt,
    completedAt: reopens ? undefined : completedAt,
  };
  // Compares by identity, which suits plain values: a field holding a newly built array or object
  // would count as changed each time. An undefined completedAt equals one that is absent.
  const isUpToDate = Object.entries(next).every(([name, value]) => Reflect.get(stored, name) === value);
  // Writes into the stored object, so that it keeps its place in the list. The undefined
  // completedAt of a reopened task overwrites the old time.
  if (!isUpToDate) Object.assign(stored, next, { updatedAt: computed.createdAt });
  return true;
}

export function updateStudioClosureTaskStatus(
  draft: Snapshot,
  scope: Scope,
  { taskId, status }: Commands["studio.updateClosureTaskStatus"]["payload"],
): StudioClosureTask {
  assertStudioWorkflowAccess(scope);
  const task = reachedRecord(draft.studioClosureTasks, scope, taskId, "Checklist di chiusura non trovata.");
  const now = new Date().toISOString();
  // Only completing is checked, and only for generated tasks, as others have no computed check to
  // compare with. It happens before the first change, so a refusal leaves the task as it was.
  if (status === "completata" && task.generated) assertNotBlocked(draft, scope, task, now);

  // Kept for the audit message, because the next line overwrites it.
  const previous = task.status;
  // Leaving "completata" clears the time of completion, and completing again sets a new one.
  Object.assign(task, { status, updatedAt: now, completedAt: status === "completata" ? now : undefined });
  // Completion also leaves a note that carries the task's marker. Its category follows the area:
  // "iva" and "f24" give "fiscale", "report" gives "gestionale", the rest "contabile".
  if (status === "completata") {
    leaveClosedNote(draft, scope, {
      companyId: task.companyId,
      category:
        task.area === "iva" || task.area === "f24" ? "fiscale" : task.area === "report" ? "gestionale" : "contabile",
      title: `Checklist completata: ${task.title}`,
      content: `Controllo di chiusura periodo ${task.period} completato dal professionista. ${task.detail} ${noteMarker("closure-task", task.id)}`,
    });
  }
  appendOperationalAudit(
    draft,
    scope,
    "studio.closureTaskStatusChanged",
    task.companyId,
    "studioClosureTask",
    task.id,
    `${task.title}: ${previous} -> ${status}.`,
  );
  return task;
}

function assertNotBlocked(
  data: Snapshot,
  scope: Scope,
  { id, companyId, period }: StudioClosureTask,
  now: string,
): void {
  const company = reading(primaryCompany(data, scope, companyId));
  // Computes the check again, because the stored status may date from before the latest changes to
  // the data. Only "bloccata" refuses: a check that is merely open may be completed on the
  // professional's word, and one that the data no longer give rise to passes.
  const computed = closureTasks({ data: reading(data), company, period, now }).find((task) => task.id === id);
  if (computed?.status === "bloccata") throw new Error(`Controllo ancora bloccato: ${computed.detail}`);
}

/** Closes a month whose checklist is done, and keeps the fingerprint of the data that it was closed on. */
export function finalizeStudioClosure(
  draft: Snapshot,
  scope: Scope,
  { companyId, period, declaration }: Commands["studio.finalizeClosure"]["payload"],
): StudioClosureSummary {
  assertStudioWorkflowAccess(scope);
  if (!declaration) {
    throw new Error("Conferma di aver verificato evidenze e controlli prima di chiudere il periodo.");
  }
  const company = reading(primaryCompany(draft, scope, companyId));
  assertPeriod(period);
  const now = new Date().toISOString();
  // What blocks is computed from the data of this moment. A stored checklist may be fully
  // completed and yet be overtaken by a later change.
  const blocked = closureTasks({ data: reading(draft), company, period, now }).filter(
    ({ status }) => status === "bloccata",
  );
  if (blocked.length > 0) {
    throw new Error(`Chiusura bloccata: ${titlesOf(blocked)}. Risolvi i controlli indicati e rigenera la checklist.`);
  }
  // From here on the stored tasks count, as only they hold the work done by hand. The empty list
  // needs its own refusal, since it would pass the test for unfinished tasks.
  const tasks = currentClosureTasks(reading(draft), company.id).filter((task) => task.period === period);
  if (tasks.length === 0) throw new Error("Genera prima la checklist di chiusura del periodo.");
  const unfinished = tasks.filter(({ status }) => status !== "completata");
  // The message counts all unfinished tasks but names the first three, so five open ones read "5
  // controlli" with three titles.
  if (unfinished.length > 0) {
    throw new Error(
      `Completa prima ${counted(unfinished.length, "controllo", "controlli")}: ${titlesOf(unfinished.slice(0, 3))}.`,
    );
  }

  // Closing a month that is closed already adds no second record, note or audit entry and just
  // returns the summary. This holds also if the data have changed since: the kept fingerprint
  // isn't renewed until the month is reopened and closed again.
  if (!activeStudioWorkflow(draft, "period_closure", closureEntityId(company.id, period))) {
    recordClosure(draft, scope, company, period, tasks);
  }
  return companyClosure(draft, company.id, period);
}

function titlesOf(tasks: StudioClosureTask[]): string {
  return tasks.map(({ title }) => title).join(", ");
}

function recordClosure(
  draft: Snapshot,
  scope: Scope,
  company: Company,
  period: string,
  tasks: StudioClosureTask[],
): void {
  // Workflow records and notes are no part of the fingerprint, so what is written here and below
  // doesn't make the month look changed. The same function computes the digest for the later
  // comparison, which is what makes the two comparable.
  recordStudioWorkflow(draft, scope, {
    companyId: company.id,
    kind: "period_closure",
    entityId: closureEntityId(company.id, period),
    period,
    snapshotHash: closureSnapshotHash(draft, company.id, period, new Date().toISOString()),
    relatedEntityIds: tasks.map(({ id }) => id),
    metadata: { declaration: true, taskCount: tasks.length },
  });
  // What is missing doesn't prevent the closing, but the note names it, parted by semicolons.
  const missing = missingOfPeriod(draft, company.id, period);
  const left = missing.length > 0 ? ` Chiuso senza: ${missing.join("; ")}.` : "";
  // The "studio-close" marker at the end is what the summary looks for when it seeks the closing
  // note, so the text must keep it.
  leaveClosedNote(draft, scope, {
    companyId: company.id,
    category: "contabile",
    title: `Chiusura operativa completata: ${period}`,
    content: `Checklist, evidenze e controlli operativi del periodo risultano completati.${left} Chiusura gestionale interna: non sostituisce dichiarazioni, bilanci civilistici o validazioni fiscali definitive. ${noteMarker("studio-close", company.id, period)}`,
  });
  auditClosure(
    draft,
    scope,
    "closureFinalized",
    company,
    period,
    `Periodo ${period} finalizzato con ${tasks.length} controlli completati.`,
  );
}

/** Takes a closing back, for a reason. The checklist stays as it is. */
export function reopenStudioClosure(
  draft: Snapshot,
  scope: Scope,
  request: Commands["studio.reopenClosure"]["payload"],
): StudioWorkflowRecord {
  assertStudioWorkflowAccess(scope);
  const { period } = request;
  assertPeriod(period);
  // Trimmed before it is measured, so that blanks don't add up to a reason. An absent reason
  // becomes an empty text and is refused by the same test.
  const reason = request.reason?.trim() ?? "";
  if (reason.length < 8) {
    throw new Error("Indica una motivazione chiara di almeno 8 caratteri per riaprire il periodo.");
  }
  const company = reading(primaryCompany(draft, scope, request.companyId));
  const entityId = closureEntityId(company.id, period);
  // The answer holds the closures that were annulled. The first of them is taken as the latest,
  // and if there is none, nothing was closed.
  const closures = annulStudioWorkflows(draft, scope, "period_closure", entityId);
  const [latest] = closures;
  if (!latest) throw new Error("Non risulta una chiusura attiva per il periodo selezionato.");

  // The reopening is a record of its own kind that points to the annulled closures. Its version
  // goes into the marker of the note below, which tells the notes of repeated reopenings apart.
  const reopening = recordStudioWorkflow(draft, scope, {
    companyId: company.id,
    kind: "period_reopen",
    entityId,
    period,
    relatedEntityIds: closures.map(({ id }) => id),
    metadata: { reason, closedVersion: latest.version },
  });
  leaveClosedNote(draft, scope, {
    companyId: company.id,
    category: "contabile",
    title: `Periodo riaperto: ${period}`,
    content: `${reason} ${noteMarker("studio-reopen", company.id, period, reopening.version)}`,
  });
  auditClosure(draft, scope, "closureReopened", company, period, `Periodo ${period} riaperto. Motivo: ${reason}`);
  return reopening;
}

/**
 * Files every entry under the same id as the closing record, so that the generating, closing and
 * reopening of one month can be found together.
 */
function auditClosure(
  draft: Snapshot,
  scope: Scope,
  action: string,
  { id }: Company,
  period: string,
  message: string,
): void {
  appendOperationalAudit(draft, scope, `studio.${action}`, id, "studioClosure", closureEntityId(id, period), message);
}
