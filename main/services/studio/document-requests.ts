/*
 * Carries the requests by which a studio asks a client company for a document, from asking through
 * hand-in to judgement. Listing only reads the snapshot; the two writing functions check the
 * user's rights and the new state first, then change the draft and finish with an audit entry.
 * They share the file id: one renews it when the file changes, the other refuses a judgement made
 * on an older file. Only the status change leaves notes and closes kanban cards.
 */
import { randomUUID } from "node:crypto";
import type {
  Commands,
  CompanySelection,
  DocumentRequestStatus,
  FileAttachment,
  Scope,
  Snapshot,
  StudioDocumentRequest,
} from "../../../shared/contracts";
import { dateOrLast, isValidIsoDate } from "../../../shared/dates";
import { ascending } from "../../../shared/lists";
import {
  cardsOfRequest,
  isDocumentSettled,
  isKanbanClosed,
  noteMarker,
  priorityWeight,
  requestedDocumentTitle,
} from "../../../shared/studio";
import { filledText } from "../../../shared/text";
import { putRecord, reading, recordById } from "../../storage/draft";
import { recordsOfCompany } from "../../storage/remember";
import { assertStudioWorkflowAccess, canManageStudioWorkflow, canSeeStudioWork } from "../common/access";
import { assertAttachmentSize, contentSize, hasAttachment } from "../common/attachments";
import { appendStudioAudit, userName } from "../common/audit";
import { moveCard } from "../common/card-steps";
import {
  assertCanBeAssigned,
  existingRecord,
  primaryCompanyId,
  reachedRecord,
  reachedRecords,
} from "../common/company-scope";
import { withHolder } from "../common/holders";
import { leaveClosedNote, leaveNote } from "./notes";

/** What was handed in waits for the studio, what was rejected or asked for waits for the client. */
const statusOrder: Record<DocumentRequestStatus, number> = {
  caricata: 0,
  in_verifica: 0,
  respinta: 1,
  richiesta: 2,
  verificata: 3,
  archiviata: 4,
};

/**
 * Rows go by statusOrder, then by priority, where the minus sign puts the heaviest first, then by
 * due date. An unlisted status counts as 4, level with archived ones. The sort works on the array
 * map has just made, so the snapshot keeps its order.
 */
export function listStudioDocumentRequests(
  data: Snapshot,
  scope: Scope,
  { companyId }: CompanySelection,
): StudioDocumentRequest[] {
  return reachedRecords(data.studioDocumentRequests, scope, companyId)
    .filter((request) => canSeeStudioWork(scope, request))
    .map((request) => withHolder(data, request))
    .sort(
      ascending(
        ({ status }) => statusOrder[status] ?? 4,
        ({ priority }) => -priorityWeight(priority),
        ({ dueDate }) => dateOrLast(dueDate),
      ),
    );
}

type Payload = Commands["studio.upsertDocumentRequest"]["payload"];

/**
 * Asks a client for a document, changes what is asked, or hands the document in. Without a company a changed request
 * stays with its own.
 */
export function upsertStudioDocumentRequest(draft: Snapshot, scope: Scope, payload: Payload): StudioDocumentRequest {
  const title = payload.title?.trim();
  if (!title) throw new Error("Titolo richiesta documento obbligatorio.");
  // This looks at the visibility being asked for, assertCanChange below at the stored one. With
  // this check alone, someone barred from a private request could overwrite it by sending its id
  // with a shared visibility.
  if (!canSeeStudioWork(scope, payload)) {
    throw new Error("Solo studio, contabili e amministratori possono creare richieste private studio.");
  }
  const existing = reading(existingRecord(draft.studioDocumentRequests, scope, payload.id));
  const companyId = primaryCompanyId(draft, scope, payload.companyId || existing?.companyId);
  if (existing) assertCanChange(scope, existing);
  assertCanBeAssigned(draft, { companyId, assignedUserId: payload.assignedUserId }, existing);

  // A due date is validated only when it differs from the stored one, so an old malformed value
  // does not block an edit to the title. An empty one passes and clears the date.
  const { dueDate } = payload;
  if (dueDate && dueDate !== existing?.dueDate && !isValidIsoDate(dueDate)) {
    throw new Error("Scadenza non valida. Usa il formato AAAA-MM-GG.");
  }

  // The rule below judges the resulting state, not only what was sent: a user without workflow
  // rights who edits a request already at verificata, naming no status, is refused.
  const status = payload.status || existing?.status || "richiesta";
  if (!canManageStudioWorkflow(scope) && status !== "richiesta" && status !== "caricata") {
    throw new Error(
      "Solo contabili, commercialisti e amministratori autorizzati possono verificare o archiviare documenti.",
    );
  }
  if (payload.attachmentDataUrl !== existing?.attachmentDataUrl) assertAttachmentSize(payload);
  // Each field falls back to the stored one by itself, so a payload without a file keeps the file
  // already there. The merged result is what assertCanBecome checks, so a stored document can be
  // verified without being sent again.
  const file: FileAttachment = {
    attachmentName: filledText(payload.attachmentName) ?? existing?.attachmentName,
    attachmentMimeType: payload.attachmentMimeType || existing?.attachmentMimeType,
    attachmentSize: contentSize(payload.attachmentDataUrl) || payload.attachmentSize || existing?.attachmentSize,
    attachmentDataUrl: payload.attachmentDataUrl || existing?.attachmentDataUrl,
  };
  assertCanBecome(status, file, existing?.status);
  const { attachmentName, attachmentDataUrl } = file;
  // Name and content must both match, so a rename alone also gives a new fileId. On a new request
  // without a file both sides are undefined, which counts as the same and leaves fileId unset.
  const isSameFile = attachmentName === existing?.attachmentName && attachmentDataUrl === existing?.attachmentDataUrl;

  const now = new Date().toISOString();
  // A description or assignee left out of the payload is cleared, while answer note, file,
  // requester and creation time carry over. completedAt keeps its first time while the request
  // stays settled and goes when it is reopened; archivedAt, once set, stays.
  const request = putRecord(draft.studioDocumentRequests, {
    id: payload.id || randomUUID(),
    companyId,
    title,
    description: payload.description?.trim() ?? "",
    category: payload.category,
    status,
    priority: payload.priority,
    dueDate: dueDate || undefined,
    requestedByUserId: existing ? existing.requestedByUserId : scope.id,
    requestedByName: existing?.requestedByName ?? userName(draft, scope.id),
    assignedUserId: payload.assignedUserId || undefined,
    visibility: payload.visibility,
    linkedEntityType: payload.linkedEntityType,
    linkedEntityId: filledText(payload.linkedEntityId),
    responseNote: filledText(payload.responseNote) ?? existing?.responseNote,
    ...file,
    fileId: isSameFile ? existing?.fileId : randomUUID(),
    uploadedAt: hasAttachment(payload) ? now : existing?.uploadedAt,
    createdAt: existing?.createdAt ?? now,
    updatedAt: existing && now,
    completedAt: isDocumentSettled(status) ? (existing?.completedAt ?? now) : undefined,
    archivedAt: existing?.archivedAt ?? (status === "archiviata" ? now : undefined),
  });
  appendStudioAudit(
    draft,
    scope,
    existing ? "studio.documentRequestUpdated" : "studio.documentRequestCreated",
    "studioDocumentRequest",
    request,
    `${title}: stato ${status}, assegnato ${request.assignedUserId ?? "non assegnato"}.`,
  );
  return request;
}

/** The professional's judgement on a document. What he verifies or rejects leaves a note. */
export function updateStudioDocumentRequestStatus(
  draft: Snapshot,
  scope: Scope,
  { requestId, status, responseNote, fileId }: Commands["studio.updateDocumentRequestStatus"]["payload"],
): StudioDocumentRequest {
  assertStudioWorkflowAccess(scope);
  const request = reachedRecord(draft.studioDocumentRequests, scope, requestId, "Richiesta documento non trovata.");
  assertCanChange(scope, request);
  // A caller that names the file it judged is held to it: if another has replaced it, the ids
  // differ and nothing is written. Leaving fileId out skips the comparison.
  if (fileId !== undefined && fileId !== (request.fileId ?? "")) {
    throw new Error("Nel frattempo e arrivato un altro file: il documento non e stato giudicato.");
  }
  assertCanBecome(status, request, request.status);

  const previous = request.status;
  const now = new Date().toISOString();
  // Settling stamps completedAt anew here, so archiving a verified document moves it to the
  // archiving time. A blank answer note keeps the earlier one.
  Object.assign(request, {
    status,
    responseNote: filledText(responseNote) ?? request.responseNote,
    updatedAt: now,
    completedAt: isDocumentSettled(status) ? now : undefined,
    archivedAt: status === "archiviata" ? now : request.archivedAt,
  } satisfies Partial<StudioDocumentRequest>);
  // Must follow the assignment, since the note is written from the request's new status and
  // answer.
  noteJudgement(draft, scope, request);
  if (isDocumentSettled(status)) closeCards(draft, scope, request);
  appendStudioAudit(
    draft,
    scope,
    "studio.documentRequestStatusChanged",
    "studioDocumentRequest",
    request,
    `${request.title}: ${previous} -> ${status}.`,
  );
  return request;
}

/** What the client has sent the document with waits for nobody any more. */
function closeCards(draft: Snapshot, scope: Scope, request: StudioDocumentRequest): void {
  const cards = recordsOfCompany(draft.kanbanCards, request.companyId);
  for (const { id, status } of cardsOfRequest(cards, request.id, requestedDocumentTitle(request))) {
    // Cards already closed are not moved again. The id comes from the draft's own cards, which the
    // non-null assertion rests on.
    if (!isKanbanClosed(status)) moveCard(draft, scope, recordById(draft.kanbanCards, id)!, "done");
  }
}

function noteJudgement(draft: Snapshot, scope: Scope, request: StudioDocumentRequest): void {
  const { id, companyId, title, status, visibility, responseNote = "" } = request;
  const ending = `${responseNote} ${noteMarker("studio-request", id)}`;
  if (status === "verificata") {
    leaveClosedNote(draft, scope, {
      companyId,
      category: "documentale",
      title: `Documento verificato: ${title}`,
      content: `Richiesta documento chiusa dal professionista. ${ending}`,
    });
  }
  // Unlike a verification, a rejection leaves an open note. It follows the request's visibility,
  // so the rejection of a solo_studio request is noted for the studio and not for the client.
  if (status === "respinta") {
    leaveNote(draft, scope, {
      companyId,
      category: "documentale",
      visibility: visibility === "solo_studio" ? "studio" : "cliente",
      status: "aperta",
      title: `Documento respinto: ${title}`,
      content: `Documento da correggere o integrare. ${ending}`,
    });
  }
}

function assertCanChange(scope: Scope, request: StudioDocumentRequest): void {
  if (!canSeeStudioWork(scope, request)) throw new Error("Richiesta privata studio non modificabile.");
}

/** Nothing is verified that was not handed in, and nothing archived that was not verified. */
function assertCanBecome(status: DocumentRequestStatus, file: FileAttachment, before?: DocumentRequestStatus): void {
  if (!isDocumentSettled(status)) return;
  if (!hasAttachment(file)) throw new Error("Allega il documento prima di verificarlo o archiviarlo.");
  // Going straight from richiesta to archiviata fails here even with a file attached, as does
  // creating a request already archived, which has no state before. From verificata it passes.
  if (status === "archiviata" && !(before && isDocumentSettled(before))) {
    throw new Error("Verifica il documento prima di archiviarlo.");
  }
}
