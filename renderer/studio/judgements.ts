/*
 * Links professional notes to studio cases through markers in square brackets inside the note
 * text. `markersOf` derives the markers of a case, `notesByMarker` indexes closed notes by them,
 * and `judgementsOf` joins the two. Its result decides whether `renderRestore` offers its button.
 */
import type { ProfessionalNote } from "../../shared/contracts";
import { groupBy } from "../../shared/lists";
import { remembered } from "../../shared/remember";
import { noteMarker } from "../../shared/studio";
import { appState, ifLoaded } from "../records/state";
import { type Content, html } from "../ui/html";

// What professionals have said of a case, among the cases or among the deadlines.

export function markersOf(caseId: string): string[] {
  // `deadline:42` gives the case marker and a `studio-deadline` marker for `42`; an id without
  // that prefix gives the first alone.
  const [, deadlineId] = /^deadline:(.*)$/.exec(caseId) ?? [];
  return [noteMarker("case", caseId), ...(deadlineId ? [noteMarker("studio-deadline", deadlineId)] : [])];
}

const notesByMarker = remembered((notes: ProfessionalNote[]) => {
  const closed = notes.filter(({ status }) => status === "chiusa");
  const marked = closed.flatMap((note) =>
    (note.content.match(/\[[^\]]+\]/g) ?? []).map((marker) => ({ marker, note })),
  );
  return groupBy(marked, ({ marker }) => marker);
});

/** The notes that have closed a case. */
export function judgementsOf(caseId: string): ProfessionalNote[] {
  const known = notesByMarker(appState.professionalNotes);
  // A note that carries both markers is found twice; the Set keeps it once.
  return [...new Set(markersOf(caseId).flatMap((marker) => (known.get(marker) ?? []).map(({ note }) => note)))];
}

export function renderRestore({ id }: { id: string }): Content {
  return (
    ifLoaded(() => judgementsOf(id).length > 0) &&
    html`<button type="button" class="button small" data-action="professional-restore" data-id="${id}">Ripristina</button>`
  );
}
