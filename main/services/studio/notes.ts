/*
 * Lists, writes and changes professional notes, and lets other services leave one behind.
 * `upsertProfessionalNote` checks the request and the user's rights, and writes an audit entry.
 * `leaveNote` does neither, so whoever calls it, directly or through `leaveClosedNote`, has to
 * check access and write the audit entry itself.
 */
import { randomUUID } from "node:crypto";
import { canSeeStudioPrivate } from "../../../shared/authorization";
import type { Commands, CompanySelection, ProfessionalNote, Scope, Snapshot } from "../../../shared/contracts";
import { descending } from "../../../shared/lists";
import { putRecord, reading } from "../../storage/draft";
import { canSeeProfessionalNote } from "../common/access";
import { appendStudioAudit, userName } from "../common/audit";
import { existingRecord, primaryCompanyId, reachedRecords } from "../common/company-scope";
import { seenBy } from "./seen";

export function listProfessionalNotes(
  data: Snapshot,
  scope: Scope,
  { companyId }: CompanySelection,
): ProfessionalNote[] {
  return reachedRecords(data.professionalNotes, scope, companyId)
    .filter((note) => canSeeProfessionalNote(scope, note))
    .sort(descending(({ createdAt }) => createdAt));
}

/** Writes or changes a note. Without a company a changed note stays with its own. */
export function upsertProfessionalNote(
  draft: Snapshot,
  scope: Scope,
  request: Commands["studio.upsertNote"]["payload"],
): ProfessionalNote {
  const title = request.title?.trim();
  const content = request.content?.trim();
  if (!title || !content) throw new Error("Titolo e contenuto nota obbligatori.");

  const existing = reading(existingRecord(draft.professionalNotes, scope, request.id));
  // The company of the request comes first, then that of the existing note. With neither, the
  // choice is left to `primaryCompanyId`.
  const companyId = primaryCompanyId(draft, scope, request.companyId || existing?.companyId);
  // Judged by the note as it stands, not by the visibility asked for: otherwise somebody who can't
  // see a private note could overwrite it by asking for another visibility.
  if (existing && !canSeeProfessionalNote(scope, existing)) throw new Error("Nota privata studio non modificabile.");
  if (request.visibility === "studio" && !canSeeStudioPrivate(scope)) {
    throw new Error("Solo studio, contabili e amministratori possono creare note private studio.");
  }

  const now = new Date().toISOString();
  // A change signs the note with the present user but keeps its first `createdAt`. A new note has
  // no `updatedAt`.
  const written: ProfessionalNote = {
    id: request.id || randomUUID(),
    companyId,
    authorUserId: scope.id,
    authorName: userName(draft, scope.id),
    category: request.category,
    visibility: request.visibility,
    status: request.status,
    title,
    content,
    createdAt: existing?.createdAt ?? now,
    updatedAt: existing && now,
  };
  const note = putRecord(draft.professionalNotes, { ...written, seen: seenBy(draft, scope, written, existing) });
  appendStudioAudit(
    draft,
    scope,
    existing ? "studio.noteUpdated" : "studio.noteCreated",
    "professionalNote",
    note,
    `${title}: stato ${note.status}, visibilita ${note.visibility}.`,
  );
  return note;
}

/** The note that a finished piece of work leaves behind, signed by the user. */
export function leaveNote(
  draft: Snapshot,
  scope: Scope,
  note: Pick<ProfessionalNote, "companyId" | "category" | "visibility" | "status" | "title" | "content" | "seen">,
): ProfessionalNote {
  const signed: ProfessionalNote = {
    id: randomUUID(),
    authorUserId: scope.id,
    authorName: userName(draft, scope.id),
    ...note,
    createdAt: new Date().toISOString(),
  };
  // New notes go to the front, so among notes of the same instant the one written last is met
  // first.
  draft.professionalNotes.unshift(signed);
  return signed;
}

/** The firm's own note on what it has finished. */
export function leaveClosedNote(
  draft: Snapshot,
  scope: Scope,
  note: Pick<ProfessionalNote, "companyId" | "category" | "title" | "content">,
): void {
  // The fixed values stand after the spread, so they win over anything the passed object might
  // carry.
  leaveNote(draft, scope, { ...note, visibility: "studio", status: "chiusa" });
}
