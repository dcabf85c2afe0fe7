/*
 * Draws the operator's side panel for one ticket and carries out what is done in it. Drawing reads
 * the ticket and appState; changes leave through updateTicket or runSupportCommand. The markup
 * carries the ticket's id, and handlers that depend on its present values look it up again with
 * loadedTicket instead of relying on what was drawn. Quick actions set a status or a holder in one
 * step, the sorting form sends just the differences, and the checklist sends one check at a time.
 */
import { hasSupportOperatorRole } from "../../shared/authorization";
import type { SupportAccessGrant, SupportTicket } from "../../shared/contracts";
import { formatDateTime } from "../../shared/format";
import { compareItalian } from "../../shared/lists";
import { splitList } from "../../shared/text";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { changesTo, showSaved, typedTexts } from "../shell/forms";
import { drawSafely } from "../shell/guidance";
import type { Action } from "../shell/registry";
import { field, formFoot, options } from "../ui/components";
import { type Content, html, type Markup } from "../ui/html";
import { icon } from "../ui/icons";
import { loadedTicket, runSupportCommand, updateTicket } from "./commands";
import {
  categoryNames,
  grantStatus,
  hasReader,
  isLate,
  isOpen,
  priorityNames,
  requesterOf,
  statusNames,
} from "./tickets";

// What operators do with the ticket whose conversation they read.

export function renderSupportInspector(ticket: SupportTicket): Markup {
  return html`
    <div id="support-inspector-${ticket.id}" class="panel-body stack">
      <div class="stack">
        <h2>Gestione richiesta</h2>
        <div class="actions">${renderQuickActions(ticket)}</div>
      </div>
      ${renderDue(ticket)}
      ${renderTicketForm(ticket)}
      ${drawSafely(() => renderChecklist(ticket))}
      ${renderAccess(ticket)}
    </div>`;
}

// The next step

function renderQuickActions({ id, status, assignedUserId }: SupportTicket): Content {
  // The id placed in data-id is what the handlers in quickActions receive as their id.
  const button = (action: Markup, label: string) =>
    html`<button type="button" class="button small" ${action} data-id="${id}">${label}</button>`;
  if (status === "risolto") return button(html`data-action="support-reopen"`, "Riapri");
  // A new ticket held by nobody gets all three buttons. One that already waits for the customer
  // and belongs to the signed-in operator keeps only the last.
  return [
    assignedUserId !== appState.session?.id && button(html`data-action="support-take"`, "Prendi in carico"),
    status !== "attesa_cliente" && button(html`data-action="support-wait"`, "Attendi cliente"),
    button(html`data-action="support-resolve"`, "Risolvi"),
  ];
}

export const quickActions = {
  "support-take": ({ id }) => {
    const { status } = loadedTicket(id);
    // Taking a ticket starts the work only if nobody had started it. One that waits for the
    // customer changes hands and keeps waiting, as its status is passed as undefined.
    const isNew = status === "nuovo" || status === "da_assegnare";
    const changes = { assignedUserId: appState.session!.id, status: isNew ? ("in_lavorazione" as const) : undefined };
    return updateTicket(id, changes, "Ticket preso in carico.");
  },
  "support-wait": ({ id }) => updateTicket(id, { status: "attesa_cliente" }, "Ticket impostato in attesa del cliente."),
  "support-resolve": ({ id }) =>
    updateTicket(id, { status: "risolto" }, "Ticket risolto e archiviato nella cronologia."),
  "support-reopen": ({ id }) => {
    // A ticket that has a holder stays with them, and one without goes to whoever reopens it.
    // Undefined stands for no change here, whereas the sorting form sends null to take the ticket
    // from its holder.
    const assignedUserId = loadedTicket(id).assignedUserId ? undefined : appState.session!.id;
    return updateTicket(id, { status: "in_lavorazione", assignedUserId }, "Ticket riaperto e rimesso in lavorazione.");
  },
  "support-request-access": ({ id: ticketId }) => {
    // The same three scopes go with each request, sent as readable words and not as codes.
    const scopes = ["dati aziendali", "documenti collegati al ticket", "log tecnici pertinenti"];
    return runSupportCommand("support.requestAccess", { ticketId, scopes }, "Richiesta di accesso inviata al cliente.");
  },
} satisfies Record<string, Action>;

/** Who waits for an answer, until when, and from whom. */
function renderDue(ticket: SupportTicket): Markup {
  const { slaDueAt, assignedUserName } = ticket;
  const [name, address] = requesterOf(ticket);
  return html`
    <div>
      <p class="two-lines"><span>${name}</span><small>${address}</small></p>
      <p class="two-lines">
        <span>SLA risposta <strong class="${isLate(ticket) && "wrong"}">${formatDateTime(slaDueAt)}</strong></span>
        <small>${assignedUserName ? `In carico a ${assignedUserName}` : "In attesa di assegnazione"}</small>
      </p>
    </div>`;
}

// Sorting it

/** Whoever has the ticket now can always be chosen: saving a tag takes it from nobody. */
function assignableOperators({ assignedUserId = "", assignedUserName = "" }: SupportTicket): [string, string][] {
  // The present holder is left out here and added below, so they appear exactly once, even if they
  // are no longer active or have lost the operator role.
  const operators = appState.users
    .filter(({ id, active, roleIds }) => active && hasSupportOperatorRole(roleIds) && id !== assignedUserId)
    .map(({ id, fullName }): [string, string] => [id, fullName]);
  // The name comes from the ticket itself, so the holder need not be among the users at all.
  if (assignedUserId) operators.push([assignedUserId, assignedUserName]);
  // The empty choice is put in front after the sorting, so it stays first whatever the names are.
  // submitTicketUpdate turns its empty value into null.
  return [["", "Non assegnata"], ...operators.sort(([, one], [, other]) => compareItalian(one, other))];
}

function renderTicketForm(ticket: SupportTicket): Markup {
  const { id, status, priority, category, assignedUserId, tags } = ticket;
  // The ticket's id is part of the form's id, so the forms of two tickets never share one.
  return html`
    <form id="support-sorting-${id}" class="form" data-form="support-ticket-update" data-ticket="${id}">
      <div class="fields beside">
        ${field({ label: "Stato" }, html`<select name="status">${options(statusNames, status)}</select>`)}
        ${field({ label: "Priorita" }, html`<select name="priority">${options(priorityNames, priority)}</select>`)}
        ${field({ label: "Categoria" }, html`<select name="category">${options(categoryNames, category)}</select>`)}
        ${field(
          { label: "Assegnata a" },
          html`<select name="assignedUserId">${options(assignableOperators(ticket), assignedUserId)}</select>`,
        )}
        ${field(
          { label: "Etichette" },
          html`<input name="tags" value="${tags.join(", ")}" placeholder="es. urgente, onboarding" autocomplete="off">`,
        )}
      </div>
      ${formFoot("Salva assegnazione")}
    </form>`;
}

/** Sends what the operator has changed: what a colleague has decided meanwhile stays. */
export async function submitTicketUpdate(form: HTMLFormElement): Promise<void> {
  const text = typedTexts(form);
  const ticket = loadedTicket(form.dataset["ticket"] ?? "");
  const tags = splitList(text("tags"));
  // The ticket is the one loaded now, not the one the form was drawn from. An empty operator
  // becomes null, which says that nobody is to hold the ticket.
  const changes = changesTo(ticket, {
    status: text("status") as SupportTicket["status"],
    priority: text("priority") as SupportTicket["priority"],
    category: text("category") as SupportTicket["category"],
    assignedUserId: text("assignedUserId") || null,
  });
  // Two arrays with the same tags are still different objects, so their joined texts are compared.
  // Tags a and b against a and b give "a,b" twice and nothing is sent; b and a give "b,a", which
  // counts as a change.
  const changedTags = tags.join() === ticket.tags.join() ? {} : { tags };
  await updateTicket(ticket.id, { ...changes, ...changedTags }, "Ticket aggiornato e assegnazione salvata.");
  // Reached only when the update has gone through: a failure leaves the function before the form
  // is shown as saved.
  showSaved(form);
}

// What has to be checked

function renderChecklist({ id }: SupportTicket): Markup {
  // Filtering by ticket keeps the checks of another one out, whatever happens to be loaded. The
  // count in the heading is taken from this selection, so it reads 0/0 when there are none.
  const checks = appState.supportChecklistItems.filter(({ ticketId }) => ticketId === id);
  const done = checks.filter(({ completed }) => completed).length;
  return html`
    <section class="stack" aria-label="Checklist operativa">
      <h3>Checklist operativa <small class="muted">${done}/${checks.length}</small></h3>
      ${checks.map(
        (check) => html`
          <label class="check" data-key="${check.id}">
            <input type="checkbox" data-support-check data-id="${check.id}" data-ticket="${id}" ${check.completed && "checked"}><span>${check.label}</span>
          </label>`,
      )}
      ${checks.length === 0 && html`<p class="muted">Nessun controllo inserito.</p>`}
      <form id="support-check-${id}" class="one-field" data-form="support-checklist" data-ticket="${id}">
        <input name="label" required aria-label="Aggiungi controllo" placeholder="Aggiungi controllo" autocomplete="off">
        <button class="icon-button" aria-label="Aggiungi" title="Aggiungi">${icon("plus")}</button>
      </form>
    </section>`;
}

/** What the archive has refused must not look done. */
export async function toggleCheck(_value: string, element: HTMLElement): Promise<void> {
  const box = element as HTMLInputElement;
  const { id: itemId, ticket: ticketId = "" } = box.dataset;
  try {
    // By the time the change event fires the browser has already flipped the box, so its state is
    // the wanted one and needs no negation.
    const check = { ticketId, itemId, completed: box.checked };
    await runSupportCommand("support.toggleChecklist", check, "Checklist aggiornata.");
  } finally {
    // Runs after success and failure alike, and takes the state from the loaded items instead of
    // the click. An item that is no longer there leaves the box empty. The error itself is not
    // caught and goes on to the caller.
    box.checked = recordById(appState.supportChecklistItems, itemId)?.completed ?? false;
  }
}

export async function submitCheck(form: HTMLFormElement): Promise<void> {
  // The same command serves for ticking and for adding: here it gets a label in place of an item's
  // id and a completed state.
  const check = { ticketId: form.dataset["ticket"] ?? "", label: typedTexts(form)("label") };
  await runSupportCommand("support.toggleChecklist", check, "Controllo aggiunto alla checklist.");
  showSaved(form);
}

// The customer's data

function supportAccessGrantText(status: SupportAccessGrant["status"], expiresAt: string | undefined): string {
  // There is no default on purpose of the types: with strict checking, a status added to the union
  // is reported here, because the function could then end without a text.
  switch (status) {
    case "richiesto":
      return "Consenso richiesto al cliente. Nessun dato aggiuntivo e ancora visibile.";
    case "concesso":
      return `Accesso temporaneo concesso${expiresAt ? ` fino al ${formatDateTime(expiresAt)}` : ""}.`;
    case "revocato":
      return "Il cliente ha revocato il consenso.";
    case "scaduto":
      return "Il consenso temporaneo e scaduto.";
    case "non_richiesto":
      return "Nessun accesso ai dati aziendali richiesto.";
  }
}

function renderAccess(ticket: SupportTicket): Markup {
  const { id, accessGrant } = ticket;
  // The text and the button both follow the status that grantStatus works out, not the field of
  // the grant, so they cannot contradict each other.
  const status = grantStatus(accessGrant);
  // A pending request or a consent in force rules out asking again. After a refusal, an expiry or
  // no request so far it is possible, provided the ticket is open and hasReader agrees.
  const canAsk = status !== "richiesto" && status !== "concesso" && isOpen(ticket) && hasReader(ticket);
  return html`
    <section class="stack" aria-label="Accesso ai dati">
      <h3>Accesso ai dati</h3>
      <p>${supportAccessGrantText(status, accessGrant.expiresAt)}</p>
      ${status === "concesso" && html`<p class="muted">Solo il cliente puo revocare il consenso dalla propria area.</p>`}
      ${
        canAsk &&
        html`
          <div class="actions">
            <button type="button" class="button small" data-action="support-request-access" data-id="${id}">
              Richiedi accesso temporaneo
            </button>
          </div>`
      }
    </section>`;
}
