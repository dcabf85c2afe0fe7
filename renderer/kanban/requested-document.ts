/*
 * Shows and submits the form with which a requested document is sent. The request being answered
 * lives in appState.kanbanAnsweredRequest: openRequest sets it from the work queue, and both
 * rendering and submitting read it with a non-null assertion, so a matching item must have been
 * found first. closeRequest clears it. Submitting ends in storeCard, either adding to a card that
 * already exists for the request or making a new one.
 */
import { formatDate } from "../../shared/format";
import { isKanbanClosed } from "../../shared/studio";
import { cardOfRequest } from "../records/active-client";
import { appState } from "../records/state";
import { readAttachment } from "../shell/files";
import { closeSaved, typedTexts } from "../shell/forms";
import type { Arguments } from "../shell/registry";
import { closeButton, field, formFoot, WrongField } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { storeCard } from "./changes";

// A client sends a document that his accounting firm has asked for: it travels on a card of its own.

export function openRequest({ request }: Arguments): void {
  appState.kanbanAnsweredRequest = appState.workQueue?.items.find((item) => item.documentRequestId === request);
}

export function closeRequest(): void {
  appState.kanbanAnsweredRequest = undefined;
}

export function renderRequestedDocument(): Markup {
  const { documentRequestId, title, detail, dueDate } = appState.kanbanAnsweredRequest!;
  return html`
    <form id="requested-document-${documentRequestId}" class="form" data-form="requested-document">
      <p><strong>${title}</strong>${dueDate && ` - entro il ${formatDate(dueDate)}`}<br>${detail}</p>
      <div class="fields">
        ${field({ label: "Documento", whole: true }, html`<input type="file" name="attachmentFile" required autofocus>`)}
        ${field({ label: "Nota per lo studio", whole: true }, html`<textarea name="description" rows="3"></textarea>`)}
      </div>
      ${formFoot("Invia documento", closeButton("Annulla"))}
    </form>`;
}

export async function submitRequestedDocument(form: HTMLFormElement): Promise<void> {
  const { companyId, documentRequestId, title, priority } = appState.kanbanAnsweredRequest!;
  const { attachmentName, attachmentMimeType, attachmentSize, attachmentDataUrl } = await readAttachment(form);
  // Thrown before anything is stored, and with the input's name, so that the message belongs to
  // the file field.
  if (!attachmentDataUrl)
    throw new WrongField("Scegli il documento da inviare: il file non puo essere vuoto.", "attachmentFile");
  const note = typedTexts(form)("description");
  const attachments = [
    { name: attachmentName, mimeType: attachmentMimeType, size: attachmentSize, dataUrl: attachmentDataUrl },
  ];
  const before = cardOfRequest(companyId, documentRequestId!, title);
  // What replaces a rejected document comes on the same card, as long as somebody looks at it.
  if (before?.linkedEntityId && !isKanbanClosed(before.status)) {
    // Only the id and what is added are sent; title, status and priority are left out. The note
    // becomes a comment here, and an empty note adds none.
    await storeCard({ id: before.id, attachments, comments: note ? [{ content: note }] : [] });
    return closeSaved("Documento inviato allo studio.");
  }
  // Reached when there is no linked card or the earlier one is closed. Here the note is the
  // description, and title and priority are taken over from the request. linkedEntityId ties the
  // new card to the request.
  await storeCard({
    companyId,
    title,
    description: note,
    status: "todo",
    priority,
    assignee: "commercialista",
    visibility: "cliente_studio",
    tags: [],
    linkedEntityType: "document",
    linkedEntityId: documentRequestId,
    attachments,
  });
  await closeSaved("Documento inviato allo studio.");
}
