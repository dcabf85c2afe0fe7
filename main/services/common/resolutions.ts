import type { ProfessionalNote, Snapshot } from "../../../shared/contracts";
import { latest } from "../../../shared/dates";
import { isMarkedDone, noteMarker } from "../../../shared/studio";
import { activeStudioWorkflow } from "./workflows";

type Words = Pick<Snapshot, "professionalNotes" | "studioWorkflowRecords">;

/** Whether the firm has said that a deadline is done: by a note, by its word, or with the F24 that it has checked. */
export function isSaidDone(data: Words, deadlineId: string): boolean {
  return (
    isMarkedDone(data.professionalNotes, noteMarker("studio-deadline", deadlineId)) ||
    isMarkedDone(data.professionalNotes, noteMarker("f24-confirmed", deadlineId)) ||
    activeStudioWorkflow(data, "deadline_resolution", deadlineId) !== undefined
  );
}

/** Whether it is closed, or was judged to be of no concern among the firm's cases: some taxes are owed or not by that. */
export function isSaidNotOwed(data: Words, deadlineId: string): boolean {
  const marker = noteMarker("case", `deadline:${deadlineId}`);
  const isDismissal = ({ status, title, content }: ProfessionalNote) =>
    status === "chiusa" && title.startsWith("Non rilevante:") && content.includes(marker);
  return isSaidDone(data, deadlineId) || data.professionalNotes.some(isDismissal);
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
