/*
 * Shows the conversation about one ticket and sends what is written in it. Customers and operators
 * get the same frame: isSupportManager decides whether notices for the customer, the choice of an
 * internal note, or neither is drawn. The reply form carries the ticket's id and its closed state
 * in the markup, where submitMessage and alignReply read them back. Replies and changes of access
 * go through runSupportCommand, which reloads the data after the command, so nothing is written
 * into the records here.
 */
import type { FileAttachment, SupportMessage, SupportStatus, SupportTicket } from "../../shared/contracts";
import { formatDateTime } from "../../shared/format";
import { isSupportManager } from "../records/access";
import { appState } from "../records/state";
import { readAttachment, renderAttachmentLink } from "../shell/files";
import { showSaved, typedTexts } from "../shell/forms";
import { drawSafely } from "../shell/guidance";
import { longListFromEnd } from "../shell/long-list";
import { formFoot, options, pill } from "../ui/components";
import { conversation, said } from "../ui/conversation";
import { type Content, escapeHtmlWithBreaks, html, type Markup } from "../ui/html";
import { type IconName, icon } from "../ui/icons";
import { runSupportCommand } from "./commands";
import { grantStatus, hasReader, isOpen, statusNames, supportCompanyName } from "./tickets";

// What a customer and the customer care have written to each other about one ticket.

export function renderSupportConversation(ticket: SupportTicket): Markup {
  const { id, code, companyId, subject, status } = ticket;
  // Splits the page in two: an operator is told when nobody reads the ticket on the other side, a
  // customer sees what happens next and what access is asked of him.
  const isOperator = isSupportManager();
  return html`
    <header class="pane-head" data-key="${id}">
      <div><small>${code} - ${supportCompanyName(companyId)}</small><h2>${subject}</h2></div>
      ${pill(isOpen(ticket) ? "blue" : "green", statusNames[status])}
    </header>
    ${isOperator ? !hasReader(ticket) && nobodyReads : renderSupportNextAction(status)}
    ${!isOperator && renderSupportConsentBanner(ticket)}
    ${conversation({
      id: `support-talk-${id}`,
      label: "Conversazione",
      content: drawSafely(() => renderMessages(ticket)),
    })}
    ${!isOpen(ticket) && renderResolved()}
    ${renderReplyForm(ticket)}`;
}

/**
 * The first request is part of the ticket and not a message, so it is drawn separately. Standing
 * outside the long list, it is there however much of the conversation that list draws.
 */
function renderMessages(ticket: SupportTicket): Markup {
  const { id, createdAt, description } = ticket;
  // Keeps the order of the loaded messages; nothing is sorted here.
  const messages = appState.supportMessages.filter(({ ticketId }) => ticketId === id);
  const text = escapeHtmlWithBreaks(description);
  return html`
    ${said({ key: id, author: "Richiesta iniziale", time: createdAt, dated: true, text, more: renderFile(ticket) })}
    ${longListFromEnd(`support-talk-${id}`, messages, (rows) => html`${rows.map(renderMessage)}`)}`;
}

/**
 * Operators see internal notes marked with a pill. The mark follows the message's visibility
 * alone; whether a message may be seen is not decided here.
 */
function renderMessage(message: SupportMessage): Markup {
  const { id, authorName, authorKind, visibility, createdAt, body } = message;
  // What counts as one's own is the side and not the person: for an operator, the answers of his
  // colleagues are on his side too.
  return said({
    key: id,
    author: html`${authorName} ${visibility === "interna" && pill("amber", "Nota interna")}`,
    own: authorKind === (isSupportManager() ? "operatore" : "cliente"),
    time: createdAt,
    dated: true,
    text: escapeHtmlWithBreaks(body),
    more: renderFile(message),
  });
}

/**
 * Serves the ticket and its messages alike, as both can carry an attachment. Without a link the
 * paperclip is left out as well.
 */
function renderFile(record: FileAttachment): Content {
  const link = renderAttachmentLink(record);
  return link && html`<small class="file">${icon("paperclip")} ${link}</small>`;
}

// Answering

const visibilities: Record<SupportMessage["visibility"], string> = {
  cliente: "Risposta al cliente",
  interna: "Nota interna",
};

/**
 * The form is drawn for a closed ticket too, with the class "closed", and alignReply decides
 * whether it is seen. Leaving it out instead would throw away a text begun before the ticket was
 * resolved.
 */
function renderReplyForm(ticket: SupportTicket): Markup {
  const isOperator = isSupportManager();
  // The hint matches the form: only operators get the select for internal notes, so only they are
  // told about them.
  const hint = isOperator
    ? "Le note interne non sono visibili al cliente."
    : "Riceverai gli aggiornamenti in questa conversazione.";
  return html`
    <form id="support-reply-${ticket.id}" class="form reply ${!isOpen(ticket) && "closed"}" data-form="support-message" data-ticket="${ticket.id}">
      <textarea
        name="body"
        rows="3"
        required
        minlength="2"
        aria-label="Messaggio"
        placeholder="Scrivi un messaggio chiaro e operativo..."
      ></textarea>
      <input type="file" name="attachmentFile" aria-label="Allegato">
      ${formFoot(
        "Invia",
        html`
          ${isOperator && html`<select name="visibility" aria-label="Destinatario">${options(visibilities, "cliente")}</select>`}
          <p>${hint}</p>`,
      )}
    </form>`;
}

/** A ticket that is resolved while somebody still writes leaves him what he has begun. */
export function alignReply(form: HTMLFormElement): void {
  // The select for the visibility is left out on purpose: it has a value from the start and would
  // keep each closed form of an operator in sight.
  const fields = form.querySelectorAll<HTMLTextAreaElement | HTMLInputElement>("textarea, [type=file]");
  // Hides the form only if the ticket is closed and all these fields are empty. One typed
  // character or a chosen file keeps it visible; on an open ticket it is shown in any case.
  form.hidden = form.classList.contains("closed") && ![...fields].some(({ value }) => value);
}

function renderResolved(): Markup {
  return html`
    <p class="notice">
      ${icon("circle-check")}<span>Richiesta risolta.</span>
      <button type="button" class="button small" data-action="support-new-request" data-mode="chat">
        Ho ancora bisogno di aiuto
      </button>
    </p>`;
}

/**
 * Reads the form, sends the message and only then marks the form as saved. If reading the file or
 * sending fails, the steps after it don't run, so the form is not treated as saved.
 */
export async function submitMessage(form: HTMLFormElement): Promise<void> {
  const text = typedTexts(form);
  // Anything but "interna" goes to the customer. That covers the customer's own form, which has no
  // such field. The attachment is awaited while the message is put together, so the command is not
  // sent before the file has been read.
  const message = {
    ticketId: form.dataset["ticket"] ?? "",
    body: text("body"),
    visibility: text("visibility") === "interna" ? ("interna" as const) : ("cliente" as const),
    ...(await readAttachment(form)),
  };
  await runSupportCommand("support.addMessage", message, "Messaggio inviato nella conversazione.");
  // Comes after the command, which includes the reload of the data. Afterwards the cursor returns
  // to the text field only when no other element holds the focus.
  showSaved(form);
  // Whoever has gone on to something else stays there.
  if (document.activeElement === document.body) form.querySelector("textarea")?.focus();
}

// What a customer has to know and to decide

const nextActions: Record<SupportStatus, [title: string, text: string]> = {
  nuovo: ["Richiesta ricevuta", "Il Customer Care deve ancora eseguire la prima verifica."],
  da_assegnare: ["In assegnazione", "Il responsabile sta affidando la richiesta all'operatore corretto."],
  in_lavorazione: ["In lavorazione", "L'operatore sta analizzando il caso. Gli aggiornamenti arriveranno qui."],
  attesa_cliente: [
    "Serve una tua risposta",
    "Leggi l'ultimo messaggio e rispondi per permettere al team di proseguire.",
  ],
  escalation_tecnica: ["Verifica tecnica", "Il caso e stato inoltrato al reparto tecnico."],
  escalation_professionale: [
    "Verifica professionale",
    "Il caso richiede il controllo di un contabile o commercialista.",
  ],
  risolto: ["Completata", "La richiesta e stata chiusa. Puoi avviare una nuova conversazione se il problema persiste."],
};

/**
 * The name serves as icon and as key of the notice. With waits set, the notice gets the warning
 * style, meant for cases where something is expected of the reader.
 */
function banner(name: IconName, title: string, text: string, waits: boolean, actions?: Content): Markup {
  return html`
    <div class="notice ${waits && "warning"}" data-key="${name}">
      ${icon(name)}<p><strong>${title}</strong> ${text}</p>${actions && html`<span class="actions">${actions}</span>`}
    </div>`;
}

/**
 * Built once when the module loads, since nothing in it depends on the ticket.
 */
const nobodyReads = banner(
  "message-square-warning",
  "Il cliente non legge qui.",
  "Rispondi per email o per telefono.",
  false,
);

/**
 * The pair from nextActions fills title and text in that order. Only "attesa_cliente" is shown as
 * a warning, because only there does the ticket wait for the customer.
 */
function renderSupportNextAction(status: SupportStatus): Markup {
  return banner("route", ...nextActions[status], status === "attesa_cliente");
}

/** Nobody is asked any more once the request is closed; what he has allowed he can still take back. */
function renderSupportConsentBanner(ticket: SupportTicket): Content {
  // Two states of the grant lead to a banner, and any other shows nothing. The scopes are named in
  // both, so the customer sees what he is deciding about.
  const { id: ticketId, accessGrant: grant } = ticket;
  const scopes = grant.scopes.join(", ");
  // Refusing and revoking are the same action under two labels, since both end in revokeAccess.
  const revoke = (label: string) =>
    html`<button type="button" class="button small" data-action="support-revoke-access" data-id="${ticketId}">${label}</button>`;
  switch (grantStatus(grant)) {
    case "richiesto":
      // Being closed matters only for a request that is still unanswered. The granted case below
      // has no such test, so that the button to revoke stays.
      if (!isOpen(ticket)) return undefined;
      return banner(
        "shield-alert",
        "Richiesta di accesso temporaneo",
        `L'operatore chiede di consultare: ${scopes}. Puoi revocare il consenso in qualsiasi momento.`,
        true,
        html`
          ${revoke("Rifiuta")}
          <button type="button" class="button small" data-action="support-grant-access" data-id="${ticketId}">Autorizza 2 ore</button>`,
      );
    // The end is mentioned only if the grant has one; without it the sentence stops after the
    // scopes.
    case "concesso":
      return banner(
        "shield-alert",
        "Accesso temporaneo autorizzato",
        `L'operatore puo consultare: ${scopes}${grant.expiresAt ? `, fino al ${formatDateTime(grant.expiresAt)}` : ""}.`,
        false,
        revoke("Revoca"),
      );
    default:
      return undefined;
  }
}

export function grantAccess(ticketId: string): Promise<void> {
  // 7,200,000 milliseconds are 2 hours: granted at 10:00 UTC, the access carries 12:00 UTC as its
  // end. The time runs from the call and by the clock of this device. The button and the notice
  // name the two hours in words, so they have to change together with this number.
  const expiresAt = new Date(Date.now() + 7_200_000).toISOString();
  return runSupportCommand(
    "support.updateAccessGrant",
    { ticketId, action: "grant", expiresAt },
    "Accesso temporaneo autorizzato per due ore.",
  );
}

/**
 * Answers a request with no and withdraws a consent already given. The notice names both, as the
 * function doesn't look at which of them it was, and no end date is sent.
 */
export function revokeAccess(ticketId: string): Promise<void> {
  return runSupportCommand(
    "support.updateAccessGrant",
    { ticketId, action: "revoke" },
    "Accesso rifiutato o revocato.",
  );
}
