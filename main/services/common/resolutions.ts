import type { CaseEnd, FiscalDeadline, ProfessionalNote, Snapshot, WorkFacts } from "../../../shared/contracts";
import { latest } from "../../../shared/dates";
import { groupBy } from "../../../shared/lists";
import { exceeds } from "../../../shared/money";
import { endOfDeadline, isMarkedDone, isVatAdvance, noteMarker } from "../../../shared/studio";
import { remembered } from "../../storage/remember";
import { activeStudioWorkflow } from "./workflows";

// What the firm has said of a piece of work, and whether it still holds.

type Words = Pick<Snapshot, "professionalNotes" | "studioWorkflowRecords">;

/** A piece of work as it is now. */
export interface Judged {
  /** A case as notes name it; a deadline is "deadline:<id>", a document that was looked at "review:<id>". */
  id: string;
  facts: WorkFacts;
  endsBy?: CaseEnd;
  /**
   * From when on it has been so, "" for always. Earlier versions have noted no facts: their words hold for what was there,
   * and not at all for what names no day.
   */
  since?: string;
}

interface Word {
  id: string;
  verdict: "validated" | "dismissed" | "done";
  note: ProfessionalNote;
}

const marker = /\[(case|studio-deadline|f24-confirmed|studio-review):([^\]]+)\]/g;

/** What a note closes, by its markers and, of a case, by its title. */
export function wordsOf(note: ProfessionalNote): Word[] {
  const { status, title, content } = note;
  if (status !== "chiusa") return [];
  return [...content.matchAll(marker)].flatMap(([, kind, id = ""]) => {
    if (kind !== "case")
      return { id: `${kind === "studio-review" ? "review" : "deadline"}:${id}`, verdict: "done", note };
    if (title.startsWith("Non rilevante:")) return { id, verdict: "dismissed", note };
    return title.startsWith("Validazione:") ? { id, verdict: "validated", note } : [];
  });
}

const wordsById = remembered((notes: ProfessionalNote[]) => groupBy(notes.flatMap(wordsOf), ({ id }) => id));

/** Whether a word of the firm closes a piece of work as it is now: it holds for what was seen. */
export function isJudged({ professionalNotes }: Pick<Snapshot, "professionalNotes">, work: Judged): boolean {
  const words = wordsById(professionalNotes).get(work.id) ?? [];
  return words.some(({ verdict, note }) => isEnough(verdict, work.endsBy) && isAsSeen(note, work));
}

function isEnough(verdict: Word["verdict"], endsBy: CaseEnd | undefined): boolean {
  return verdict === "done" || !endsBy || (endsBy === "dismissal" && verdict === "dismissed");
}

function isAsSeen({ seen, createdAt = "" }: ProfessionalNote, { id, facts, since }: Judged): boolean {
  return seen ? covers(seen[id], facts) : since !== undefined && since <= createdAt;
}

/** Whether there is nothing else to see by now, nor more of it. */
export function covers(seen: WorkFacts | undefined, { matters, amount = 0 }: WorkFacts): boolean {
  if (!seen) return false;
  return matters.every((matter) => seen.matters.includes(matter)) && !exceeds(amount, seen.amount ?? 0);
}

type Due = Pick<FiscalDeadline, "id" | "period" | "dueDate" | "pays" | "amount">;

/** A liquidation that has become greater is another matter; what is left of a tax its own account tells. */
export function deadlineToJudge(deadline: Due): Judged {
  const { id, period, pays, amount } = deadline;
  return {
    id: `deadline:${id}`,
    facts: { matters: [pays?.period ?? period], amount: pays ? undefined : amount },
    endsBy: endOfDeadline(deadline),
    since: pays && !isVatAdvance(deadline) ? undefined : "",
  };
}

/** Whether the firm has said that a deadline is done: by a note, by its word, or with the F24 that it has checked. */
export function isSaidDone(data: Words, deadlineId: string): boolean {
  return (
    isMarkedDone(data.professionalNotes, noteMarker("studio-deadline", deadlineId)) ||
    isMarkedDone(data.professionalNotes, noteMarker("f24-confirmed", deadlineId)) ||
    isResolved(data, deadlineId)
  );
}

/** Earlier versions kept a record of that. */
export function isResolved(data: Words, deadlineId: string): boolean {
  return activeStudioWorkflow(data, "deadline_resolution", deadlineId) !== undefined;
}

/** Whether a deadline was said to be done or to be of no concern: the advance of December is owed or not by that. */
export function isSaidNotOwed(data: Words, deadlineId: string, period: string): boolean {
  const advance: Judged = {
    id: `deadline:${deadlineId}`,
    facts: { matters: [period] },
    endsBy: "dismissal",
    since: "",
  };
  return isSaidDone(data, deadlineId) || isJudged(data, advance);
}

/**
 * Whether the firm has closed what a payment has left of a deadline: by a note of its own, not by one that confirms the
 * payment.
 */
export function isRestSaidDone({ professionalNotes }: Words, deadlineId: string, paidOn: string): boolean {
  const marker = noteMarker("studio-deadline", deadlineId);
  return professionalNotes.some(
    ({ status, content, createdAt }) =>
      status === "chiusa" &&
      content.includes(marker) &&
      !content.includes("[f24-confirmed:") &&
      createdAt.slice(0, 10) >= paidOn,
  );
}

/** When it was last said, or last before a day. */
export function lastSaidDone(
  { professionalNotes, studioWorkflowRecords }: Words,
  deadlineId: string,
  day?: string,
): string {
  const words = [
    ...professionalNotes.filter(({ status, content }) => status === "chiusa" && content.includes(`:${deadlineId}]`)),
    ...studioWorkflowRecords.filter(({ entityId }) => entityId === deadlineId),
  ];
  const times = words.map(({ createdAt }) => createdAt ?? "");
  return latest(times.filter((time) => !day || time < day)) ?? "";
}
