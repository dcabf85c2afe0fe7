/*
 * Fills an open document request from the card that is linked to it. The last file that wasn't on
 * the card before the save is copied into the request, which becomes caricata, and the audit notes
 * it; in other cases the request stays as it is.
 */
import { randomUUID } from "node:crypto";
import type { KanbanCard, Scope, Snapshot, StudioDocumentRequest } from "../../../shared/contracts";
import { isDocumentSettled } from "../../../shared/studio";
import { recordById } from "../../storage/draft";
import { canSeeStudioWork } from "../common/access";
import { appendStudioAudit } from "../common/audit";

/** A file that comes on the card of a requested document is that document: the firm finds it where it has asked for it. */
export function handInDocument(draft: Snapshot, scope: Scope, card: KanbanCard, before?: KanbanCard): void {
  if (card.linkedEntityType !== "document") return;
  const request = recordById(draft.studioDocumentRequests, card.linkedEntityId);
  const isNew = ({ id }: { id: string }) => !before?.attachments.some((attachment) => attachment.id === id);
  // Attachments with only a link have no dataUrl and don't count. Of two files added in one save,
  // the later in the list is taken.
  const file = card.attachments.findLast((attachment) => attachment.dataUrl && isNew(attachment));
  // A card can't fill a request of another company, even if it names its id.
  if (!file || !request || request.companyId !== card.companyId) return;
  if (isDocumentSettled(request.status) || !canSeeStudioWork(scope, request)) return;

  Object.assign(request, {
    status: "caricata",
    fileId: randomUUID(),
    attachmentName: file.name,
    attachmentMimeType: file.mimeType,
    attachmentSize: file.size,
    attachmentDataUrl: file.dataUrl,
    uploadedAt: card.updatedAt,
    updatedAt: card.updatedAt,
  } satisfies Partial<StudioDocumentRequest>);
  appendStudioAudit(
    draft,
    scope,
    "studio.documentRequestUpdated",
    "studioDocumentRequest",
    request,
    `${request.title}: documento ricevuto con la scheda ${card.code}.`,
  );
}
