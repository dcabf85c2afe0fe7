/*
 * Draws the full sheet of one card and handles what is added to it, ticked on it or removed from
 * it. The markup carries the ids of card, checklist item and attachment in data attributes, and
 * the handlers read them back and send storeCard just the card's id with the changed entries.
 * Additions made through the sheet's three forms go through addOnce, which remembers per form an
 * attempt that has not been confirmed. Which buttons appear depends on the card's status and on
 * whether the user belongs to the studio's staff.
 */
import type {
  KanbanAttachment,
  KanbanCard,
  KanbanChecklistItem,
  KanbanEntries,
  KanbanHistoryEntry,
  KanbanStatus,
} from "../../shared/contracts";
import { formatDate, formatDateTime } from "../../shared/format";
import { descending } from "../../shared/lists";
import { isKanbanClosed } from "../../shared/studio";
import { isStudioStaff, visibleCompanies } from "../records/access";
import { companyDisplayName, kanbanDepartments, kanbanRoles, kanbanStatuses, visibilityNames } from "../records/labels";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { picture, readAttachment, renderAttachmentLink } from "../shell/files";
import { showSaved, typedTexts } from "../shell/forms";
import { longList } from "../shell/long-list";
import type { Detail } from "../shell/registry";
import { confirmed, facts, formFoot, iconButton, progressBar, renderInfoField } from "../ui/components";
import { type Content, escapeHtmlWithBreaks, html, type Markup } from "../ui/html";
import { icon } from "../ui/icons";
import { renderDueDate } from "./card-list";
import {
  canConfirmCompletion,
  canTake,
  linkedObject,
  priorityPill,
  readableTags,
  userFullName,
  waitsFor,
} from "./cards";
import { storeCard } from "./changes";

// One card with all that stands on it, and what can be done with it.

export function renderCard(id: string): Detail | undefined {
  // An id that is no longer among the loaded cards gives no detail at all, so callers must expect
  // undefined.
  const card = recordById(appState.kanbanCards, id);
  if (!card) return undefined;
  return {
    title: card.title,
    layout: "wide",
    body: html`
      <div class="sheet">
        <div class="stack">
          ${renderFacts(card)}
          ${section("Descrizione", html`<p>${card.description ? escapeHtmlWithBreaks(card.description) : html`<span class="muted">Nessuna descrizione.</span>`}</p>`)}
          ${renderChecklist(card)}
          ${renderAttachments(card)}
        </div>
        ${renderActivity(card)}
      </div>
      ${renderActions(card)}`,
  };
}

/**
 * The text beside the title may also be false, which the checklist passes when it is empty; the
 * small element is then left out.
 */
function section(title: string, content: Content, beside?: Content): Markup {
  return html`<section class="stack tight" aria-label="${title}"><h3>${title} ${beside && html`<small class="muted">${beside}</small>`}</h3>${content}</section>`;
}

function renderFacts(card: KanbanCard): Markup {
  const { takenInChargeAt, takenInChargeByName, completedAt, archivedAt, visibility, assignedUserId } = card;
  // Completion goes before archiving: a card completed on Monday and archived on Friday shows
  // Monday. One archived without being completed shows the archiving time.
  const concluded = completedAt ?? archivedAt;
  const person = assignedUserId && userFullName(assignedUserId);
  return facts(html`
    ${visibleCompanies().length > 1 && renderInfoField("Azienda", companyDisplayName(card.companyId))}
    ${renderInfoField("Codice", card.code)}
    ${renderInfoField("Stato", kanbanStatuses[card.status] ?? card.status)}
    ${renderInfoField("Priorita", priorityPill(card))}
    ${renderInfoField("Azione richiesta a", waitsFor(card))}
    ${renderInfoField("Scadenza", renderDueDate(card))}
    ${renderInfoField("Assegnata a", [kanbanRoles[card.assignee], person].filter(Boolean).join(" - "))}
    ${renderInfoField("Inizio", card.startDate ? formatDate(card.startDate) : "Non indicato")}
    ${renderInfoField("Presa in carico", takenInChargeAt ? `${takenInChargeByName || "Operatore"} - ${formatDateTime(takenInChargeAt)}` : "Non ancora presa")}
    ${renderInfoField("Conclusione", concluded ? formatDateTime(concluded) : "Aperta")}
    ${renderInfoField("Richiesta da", card.requestedBy || card.createdByName)}
    ${renderInfoField("Reparto", kanbanDepartments[card.department] ?? kanbanDepartments.amministrazione)}
    ${renderInfoField("Oggetto collegato", linkedObject(card) || "Nessuno")}
    ${renderInfoField("Visibilita", visibilityNames[visibility])}
    ${readableTags(card).length > 0 && renderInfoField("Tag", readableTags(card).join(", "))}`);
}

// The checklist: the studio's staff works through it

function renderChecklist({ id, checklist }: KanbanCard): Markup {
  // Without staff rights the boxes are drawn disabled, and the remove buttons and the form for new
  // items are left out.
  const mayTick = isStudioStaff();
  const done = checklist.filter((item) => item.done).length;
  // The test for an empty list avoids dividing zero by zero. With 2 of 3 items done the bar gets
  // 66.67 and the label "2/3", while the heading shows the rounded "67%".
  const percent = checklist.length > 0 ? (done / checklist.length) * 100 : 0;
  const item = ({ id: itemId, text, done }: KanbanChecklistItem) => html`
    <li data-key="${itemId}">
      <label class="check">
        <input type="checkbox" data-kanban-check data-id="${id}" data-check-id="${itemId}" ${done && "checked"} ${!mayTick && "disabled"}><span>${text}</span>
      </label>
      ${mayTick && iconButton("x", `Elimina ${text}`, html`data-action="kanban-remove-check" data-id="${id}" data-check-id="${itemId}"`)}
    </li>`;
  return section(
    "Checklist",
    html`
      ${checklist.length > 0 ? progressBar(`${done}/${checklist.length}`, percent) : html`<p class="muted">Nessun punto checklist.</p>`}
      <ul class="rows">${checklist.map(item)}</ul>
      ${
        mayTick &&
        html`
          <form id="kanban-check-${id}" class="one-field" data-form="kanban-checklist" data-card="${id}">
            <input name="text" required aria-label="Aggiungi un elemento" placeholder="Aggiungi un elemento" autocomplete="off">
            <button class="icon-button" aria-label="Aggiungi" title="Aggiungi">${icon("plus")}</button>
          </form>`
      }`,
    checklist.length > 0 && `${Math.round(percent)}%`,
  );
}

export async function addCheck(form: HTMLFormElement): Promise<void> {
  const text = typedTexts(form)("text");
  await addOnce(form, text, (id) => ({ checklist: [{ id, text }] }));
}

/** What the archive has refused must not look done. */
export async function tickCheck(_value: string, element: HTMLElement): Promise<void> {
  // By the time a change event arrives the browser has already flipped the box, so box.checked is
  // what the user wants and not yet what is stored.
  const box = element as HTMLInputElement;
  const { id = "", checkId } = box.dataset;
  try {
    await storeCard({ id, checklist: [{ id: checkId, done: box.checked }] });
  } finally {
    // Runs after success and failure alike and sets the box from the card as appState holds it at
    // that moment. After a refused tick the box goes back to the stored value. Nothing is caught,
    // so the error still reaches the caller. If the card or the item has gone meanwhile, the box
    // ends up unticked.
    const card = recordById(appState.kanbanCards, id);
    box.checked = card?.checklist.find((item) => item.id === checkId)?.done ?? false;
  }
}

export async function removeCheck(id: string, checkId: string | undefined): Promise<void> {
  // A removal travels as a checklist entry through storeCard, like an addition or a tick. The
  // notice is set only once that has succeeded; a rejection leaves the function before it.
  await storeCard({ id, checklist: [{ id: checkId, text: "" }] });
  appState.notice = "Voce della checklist eliminata.";
}

// Files and links

function renderAttachments({ id, attachments }: KanbanCard): Markup {
  return section(
    "Allegati",
    html`
      ${attachments.length === 0 && html`<p class="muted">Nessun allegato collegato.</p>`}
      <ul class="rows">${attachments.map((attachment) => renderAttachment(id, attachment))}</ul>
      <form id="kanban-attachment-${id}" class="one-field" data-form="kanban-attachment" data-card="${id}">
        ${attachmentFields()}
        <button class="button small">Aggiungi</button>
      </form>`,
  );
}

/**
 * The two input names are what typedAttachments reads, so any form that includes these fields can
 * be passed to it. Renaming one means changing both places.
 */
export function attachmentFields(): Markup {
  // The accept list only steers the browser's file dialog; a user can still pick a file of another
  // type.
  const accepted = ".pdf,.jpg,.jpeg,.png,.csv,.txt,.xml,application/pdf,image/*,text/*";
  return html`
    <input type="file" name="attachmentFile" accept="${accepted}" aria-label="Allega file">
    <input name="link" aria-label="Link allegato" placeholder="https://... oppure percorso condiviso" autocomplete="off">`;
}

function renderAttachment(cardId: string, attachment: KanbanAttachment): Markup {
  const { id, name, mimeType = "", size, dataUrl, url, createdAt } = attachment;
  // Takes the attachment's values over into the field names that readAttachment also uses, which
  // is the shape renderAttachmentLink is given.
  const file = { attachmentName: name, attachmentSize: size, attachmentDataUrl: dataUrl };
  // Only pages of the web open in the user's browser; a shared path is there to be copied.
  const link = url?.startsWith("https://")
    ? html`<a class="link-button" href="${url}" target="_blank" rel="noreferrer">${name}</a>`
    : (url ?? name);
  // A stored file goes before a link: with a dataUrl the url is not shown. The thumbnail needs
  // both a dataUrl and an image type, so a link to a picture gets none. A plain http address stays
  // text, since only https passes the test above.
  return html`
    <li data-key="${id}">
      ${dataUrl && mimeType.startsWith("image/") && html`<span class="thumbnail">${picture(dataUrl, name)}</span>`}
      <span class="two-lines"><span>${dataUrl ? renderAttachmentLink(file) : link}</span><small>${formatDateTime(createdAt)}</small></span>
      ${iconButton("x", `Elimina ${name}`, html`data-action="kanban-remove-attachment" data-id="${cardId}" data-attachment-id="${id}" data-name="${name}"`)}
    </li>`;
}

/** The file and the link that a form holds. */
export async function typedAttachments(form: HTMLFormElement): Promise<Partial<KanbanAttachment>[]> {
  // Gives no, one or two entries, the file always before the link. A link is named after its
  // address without the scheme, cut to 80 characters: an https address of 100 characters loses 8
  // for the scheme and then 12 at the end. Its url keeps the full length.
  const { attachmentName, attachmentMimeType, attachmentSize, attachmentDataUrl } = await readAttachment(form);
  const url = typedTexts(form)("link");
  return [
    ...(attachmentDataUrl
      ? [{ name: attachmentName, mimeType: attachmentMimeType, size: attachmentSize, dataUrl: attachmentDataUrl }]
      : []),
    ...(url ? [{ name: url.replace(/^https?:\/\//, "").slice(0, 80), url }] : []),
  ];
}

export async function addAttachment(form: HTMLFormElement): Promise<void> {
  const attachments = await typedAttachments(form);
  if (attachments.length === 0) return;
  // Name and size stand for the attachments when addOnce compares two attempts; the data itself is
  // not compared.
  const names = attachments.map(({ name, size }) => `${name} ${size}`).join();
  // addOnce supplies one id, but a file and a link may be added together, so each gets its place
  // appended: "-0" and "-1". As the order is fixed, a repeated attempt produces the same ids
  // again.
  await addOnce(form, names, (id) => ({
    attachments: attachments.map((attachment, place) => ({ ...attachment, id: `${id}-${place}` })),
  }));
}

export async function removeAttachment(id: string, attachmentId?: string, name?: string): Promise<void> {
  // Anything but a yes ends here, before the card is touched.
  if (!(await confirmed({ question: `Eliminare l'allegato "${name}"?`, yes: "Elimina" }))) return;
  await storeCard({ id, attachments: [{ id: attachmentId, name: "" }] });
}

// What was said and done

function cardOf(form: HTMLFormElement): string {
  // The id comes from data-card, which the checklist, attachment and comment forms carry; a new
  // form that uses addOnce needs it too.
  return form.dataset["card"] ?? "";
}

export async function addComment(form: HTMLFormElement): Promise<void> {
  const content = typedTexts(form)("content");
  if (content) await addOnce(form, content, (id) => ({ comments: [{ id, content }] }));
}

/** What each form has tried to add without hearing that it was stored. */
const unconfirmed = new WeakMap<HTMLFormElement, { typed: string; id: string }>();

/** Adds something to a card. Sent once more it goes under its first id: if it had arrived after all, it isn't there twice. */
async function addOnce(form: HTMLFormElement, typed: string, addition: (id: string) => KanbanEntries): Promise<void> {
  // The memory hangs on the form element itself, so a newly created element starts without any,
  // and entries for discarded forms can be collected.
  const last = unconfirmed.get(form);
  // If "Ok" was sent under id A and failed, sending "Ok" again uses A once more. Changing it to
  // "Ok, domani" makes it another addition with a fresh id.
  const id = last?.typed === typed ? last.id : crypto.randomUUID();
  // Has to be noted before the await: when storeCard rejects, the lines after it don't run and
  // this entry is what the next attempt finds.
  unconfirmed.set(form, { typed, id });
  await storeCard({ id: cardOf(form), ...addition(id) });
  // Forgotten as soon as the store is confirmed, so the same text typed again later counts as a
  // new entry and gets its own id.
  unconfirmed.delete(form);
  showSaved(form);
}

function historyText({ action, note, fromStatus, toStatus }: KanbanHistoryEntry): string {
  const name = (status: KanbanStatus = "todo") => kanbanStatuses[status] ?? status;
  const noted = (text: string) => (note ? `${text}: ${note}` : `${text}.`);
  // Only assignments and the fallback at the end show the entry's note. An action not listed here
  // falls through to that general sentence, so a new kind of action still gets a readable line.
  const texts: Partial<Record<KanbanHistoryEntry["action"], string>> = {
    created: "ha creato l'attivita.",
    taken: "ha preso in carico l'attivita.",
    assigned: noted("ha aggiornato l'assegnazione"),
    completed: "ha completato l'attivita.",
    archived: "ha archiviato l'attivita.",
    reopened: "ha riaperto l'attivita.",
    status_changed: `ha cambiato lo stato da ${name(fromStatus)} a ${name(toStatus)}.`,
  };
  return texts[action] ?? noted("ha aggiornato l'attivita");
}

interface Happening {
  id: string;
  who: string;
  when: string;
  text: Content;
  /**
   * Set only for comments; it chooses the speech icon and the "spoken" class instead of the plain
   * dot.
   */
  said?: boolean;
}

/**
 * The newest first. A comment stands there itself, in place of the word that somebody has left one. Of a long history the
 * first steps are gone, and old cards have none: who has made the card is known all the same.
 */
function happenings({ comments, history, createdByName, createdAt }: KanbanCard): Happening[] {
  // The substitute row is added only if no "created" entry is left, so the origin isn't told
  // twice. Its fixed id serves as the row's key, which works because a list has at most one such
  // row.
  const tellsOrigin = history.some(({ action }) => action === "created");
  return [
    ...comments.map(({ id, authorName, createdAt, content }) => ({
      id,
      who: authorName,
      when: createdAt,
      text: escapeHtmlWithBreaks(content),
      said: true,
    })),
    ...history
      .filter(({ action }) => action !== "commented")
      .map((entry) => ({ id: entry.id, who: entry.actorName, when: entry.createdAt, text: historyText(entry) })),
    ...(tellsOrigin ? [] : [{ id: "created", who: createdByName, when: createdAt, text: "ha creato questa scheda." }]),
  ].sort(descending(({ when }) => when));
}

function renderActivity(card: KanbanCard): Markup {
  const happening = ({ id, who, when, text, said }: Happening) => html`
    <li data-key="${id}" class="${said && "spoken"}">
      ${said ? icon("messages-square") : html`<span class="dot" aria-hidden="true"></span>`}
      <strong>${who}</strong><time>${formatDateTime(when)}</time>
      <p>${text}</p>
    </li>`;
  return html`
    <aside class="stack" aria-label="Commenti e attivita">
      <h3>Commenti e attivita</h3>
      <form id="kanban-comment-${card.id}" class="form" data-form="kanban-comment" data-card="${card.id}">
        <textarea name="content" rows="2" required autofocus aria-label="Commento" placeholder="Scrivi un commento..."></textarea>
        ${formFoot("Commenta")}
      </form>
      ${longList(`kanban-activity-${card.id}`, happenings(card), (rows) => html`<ul class="events">${rows.map(happening)}</ul>`)}
    </aside>`;
}

// What comes next

function renderActions(card: KanbanCard): Content {
  const { id, status } = card;
  const isClosed = isKanbanClosed(status);
  // Gives false instead of a button when the condition fails, and the template leaves it out. The
  // click reaches moveCard through the "move-kanban" action, with the target status in
  // data-status.
  const move = (to: KanbanStatus, label: string, when: boolean, look = "") =>
    when &&
    html`<button type="button" class="button ${look}" data-key="${to}" data-action="move-kanban" data-id="${id}" data-status="${to}">${label}</button>`;
  if (!isStudioStaff()) {
    // Those outside the studio's staff have this one step at most. When it isn't open to them the
    // false is returned as it is, so no empty action bar appears.
    const confirm = move("done", "Conferma completamento", canConfirmCompletion(card), "primary");
    return confirm && html`<div class="actions action-bar">${confirm}</div>`;
  }
  // Plain "waiting" is missing here on purpose of the two lists: it counts as not yet started
  // below, so it offers "Avvia lavorazione", but unlike these four it can't go straight to "Invia
  // a verifica".
  const isWaiting = ["integration", "waiting_client", "waiting_studio", "waiting_professional"].includes(status);
  const isBefore = isWaiting || ["todo", "waiting", "later", "taken", "blocked"].includes(status);
  // Keeps a single highlighted button: while the card can be taken, "Prendi in carico" is the
  // primary one and "Completa" loses that look, though it stays available on an open card.
  const takes = canTake(card);
  // An open card in "doing" thus offers "Richiedi integrazione", "Invia a verifica" and
  // "Completa", but not "Avvia lavorazione". "Archivia" appears for "done" alone.
  return html`
    <div class="actions action-bar">
      <button type="button" class="button" data-modal="kanbanCard" data-id="${id}">Modifica</button>
      <button type="button" class="button" data-action="delete-kanban" data-id="${id}">Elimina</button>
      ${move("doing", "Avvia lavorazione", isBefore)}
      ${move("integration", "Richiedi integrazione", !isClosed && status !== "integration")}
      ${move("review", "Invia a verifica", status === "doing" || isWaiting)}
      ${move("archived", "Archivia", status === "done")}
      ${move("todo", "Riapri", isClosed)}
      ${move("done", "Completa", !isClosed, takes ? "" : "primary")}
      ${takes && html`<button type="button" class="button primary" data-action="take-kanban" data-id="${id}">Prendi in carico</button>`}
    </div>`;
}
