import { canSeeStudioPrivate, workProfile } from "../../../shared/authorization";
import type { ProfessionalNote, Scope, Snapshot } from "../../../shared/contracts";
import { deadlineToJudge, type Judged, wordsOf } from "../common/resolutions";
import { casesToJudge } from "./cases";
import { companyDeadlines } from "./deadlines";
import { companyReviews, reviewToJudge } from "./reviews";

/**
 * What there is to see of the work that a note closes, as it is written. One that is only changed later closes no more than
 * its author has seen.
 */
export function seenBy(
  data: Snapshot,
  scope: Scope,
  note: ProfessionalNote,
  before: ProfessionalNote | undefined,
): ProfessionalNote["seen"] {
  const named = idsNamedBy(note);
  if (named.length === 0) return undefined;
  const known = before ? idsNamedBy(before) : [];
  if (named.every((id) => known.includes(id))) return before?.seen;
  const work = workToJudge(data, scope, note.companyId).filter(({ id }) => named.includes(id));
  return Object.fromEntries(work.map(({ id, facts }) => [id, facts]));
}

function idsNamedBy(note: ProfessionalNote): string[] {
  return wordsOf(note).map(({ id }) => id);
}

function workToJudge(data: Snapshot, scope: Scope, companyId: string): Judged[] {
  return [
    ...casesToJudge(data, companyId, workProfile(scope), canSeeStudioPrivate(scope)).map(({ work }) => work),
    ...companyDeadlines(data, companyId).map(deadlineToJudge),
    ...companyReviews(data, companyId).map(reviewToJudge),
  ];
}
