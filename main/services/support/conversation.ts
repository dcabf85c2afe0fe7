/*
 * Handles what goes on inside a support ticket: messages, the operators' checklist and the
 * customer's consent to access. Each function first finds the ticket through the caller's scope
 * and then works with the id of the ticket found. Whether the caller manages support decides what
 * he sees, how his message is marked and which side's unread counter moves. The writing functions
 * change the draft in place and return the record they changed or added.
 */
import { randomUUID } from "node:crypto";
import type {
  Commands,
  Queries,
  Scope,
  Snapshot,
  SupportChecklistItem,
  SupportMessage,
  SupportTicket,
} from "../../../shared/contracts";
import { ascending } from "../../../shared/lists";
import { filledText } from "../../../shared/text";
import { findRecord } from "../../storage/draft";
import { assertSupportManagement, canManageSupport } from "../common/access";
import { assertAttachmentSize, sentAttachment } from "../common/attachments";
import { userName } from "../common/audit";
import { supportTicketForScope } from "./tickets";

// What belongs to a ticket: its messages, what the operators have to check, and the customer's consent.

/** Notes among operators never reach the customer. */
export function listSupportMessages(
  data: Snapshot,
  scope: Scope,
  { ticketId }: Queries["support.messages"]["payload"],
): SupportMessage[] {
  const ticket = supportTicketForScope(data, scope, ticketId);
  const isOperator = canManageSupport(scope);
  return data.supportMessages
    .filter((message) => message.ticketId === ticket.id && (isOperator || message.visibility === "cliente"))
    .sort(ascending(({ createdAt }) => createdAt));
}

export function addSupportMessage(
  draft: Snapshot,
  scope: Scope,
  payload: Commands["support.addMessage"]["payload"],
): SupportMessage {
  const body = filledText(payload.body);
  // The text is required even if there is an attachment.
  if (!body) throw new Error("Scrivi un messaggio prima di inviare.");
  assertAttachmentSize(payload);
  const ticket = supportTicketForScope(draft, scope, payload.ticketId);
  const isOperator = canManageSupport(scope);
  // Only customers are stopped here. An operator may still write on a resolved ticket, and
  // answered leaves it resolved.
  if (!isOperator && ticket.status === "risolto") {
    throw new Error("Il ticket e risolto. Apri una nuova richiesta se il problema si ripresenta.");
  }
  const now = new Date().toISOString();
  // The visibility asked for counts only from an operator; a customer's message is visible to
  // himself whatever the payload says. The author's name is stored with the message.
  const message: SupportMessage = {
    id: randomUUID(),
    ticketId: ticket.id,
    companyId: ticket.companyId,
    authorUserId: scope.id,
    authorName: userName(draft, scope.id),
    authorKind: isOperator ? "operatore" : "cliente",
    visibility: (isOperator && payload.visibility) || "cliente",
    body,
    ...sentAttachment(payload),
    createdAt: now,
  };
  draft.supportMessages.push(message);
  // The counters and the status are worked out from the ticket as it was before this assignment.
  Object.assign(ticket, { ...answered(ticket, message), updatedAt: now, lastMessageAt: now });
  return message;
}

/** Whoever writes has read what was there, and work on the ticket goes on. */
function answered(
  { status, unreadBySupport, unreadByCustomer }: SupportTicket,
  { authorKind, visibility }: SupportMessage,
): Partial<SupportTicket> {
  // With two messages unread by support, a third from the customer makes it three and clears his
  // own counter. Only a ticket that waited for him goes back to work; a new one stays new until an
  // operator writes.
  if (authorKind === "cliente") {
    return {
      unreadBySupport: unreadBySupport + 1,
      unreadByCustomer: 0,
      status: status === "attesa_cliente" ? "in_lavorazione" : status,
    };
  }
  // An internal note doesn't raise the customer's counter, since he can't see it, but it does
  // clear the operators' counter and take up a new or unassigned ticket.
  return {
    unreadBySupport: 0,
    unreadByCustomer: unreadByCustomer + (visibility === "cliente" ? 1 : 0),
    status: status === "nuovo" || status === "da_assegnare" ? "in_lavorazione" : status,
  };
}

export function listSupportChecklist(
  data: Snapshot,
  scope: Scope,
  { ticketId }: Queries["support.checklist"]["payload"],
): SupportChecklistItem[] {
  const ticket = supportTicketForScope(data, scope, ticketId);
  // A customer gets an empty list rather than an error.
  return canManageSupport(scope) ? data.supportChecklistItems.filter((item) => item.ticketId === ticket.id) : [];
}

/** Ticks an item of the ticket's list, or takes the tick away; without one it adds the label as a new item. */
export function toggleSupportChecklist(
  draft: Snapshot,
  scope: Scope,
  { ticketId, itemId, completed, label }: Commands["support.toggleChecklist"]["payload"],
): SupportChecklistItem {
  assertSupportManagement(scope);
  const ticket = supportTicketForScope(draft, scope, ticketId);
  const now = new Date().toISOString();
  ticket.updatedAt = now;
  // Both ids must match, so an item of another ticket can't be ticked through this one.
  const item = findRecord(draft.supportChecklistItems, ({ id, ticketId }) => id === itemId && ticketId === ticket.id);
  if (item) {
    // Without an explicit value the tick is flipped. Taking it away also clears the time and the
    // user, so an open item never keeps an old signature.
    const isDone = completed ?? !item.completed;
    const signature = { completedAt: isDone ? now : undefined, completedByUserId: isDone ? scope.id : undefined };
    return Object.assign(item, { completed: isDone, ...signature });
  }
  const text = filledText(label);
  if (!text) throw new Error("Inserisci il testo della checklist.");
  const added = { id: randomUUID(), ticketId: ticket.id, companyId: ticket.companyId, label: text, completed: false };
  draft.supportChecklistItems.push(added);
  return added;
}

export function requestSupportAccess(
  draft: Snapshot,
  scope: Scope,
  { ticketId, scopes }: Commands["support.requestAccess"]["payload"],
): SupportTicket {
  assertSupportManagement(scope);
  const ticket = supportTicketForScope(draft, scope, ticketId);
  const now = new Date().toISOString();
  const asked = scopes.flatMap((text) => filledText(text) ?? []);
  // The grant is replaced as a whole, so a new request drops an earlier consent with its times.
  // Access has to be granted again.
  return Object.assign(ticket, {
    accessGrant: { status: "richiesto", scopes: asked, requestedAt: now } satisfies SupportTicket["accessGrant"],
    updatedAt: now,
  });
}

/** The customer's answer, which he may change at any time. */
export function updateSupportAccessGrant(
  draft: Snapshot,
  scope: Scope,
  { ticketId, action, expiresAt }: Commands["support.updateAccessGrant"]["payload"],
): SupportTicket {
  const ticket = supportTicketForScope(draft, scope, ticketId);
  // Operators may ask for access but not answer, or they could give themselves the consent.
  if (canManageSupport(scope)) {
    throw new Error("Il consenso deve essere concesso o revocato dal cliente autorizzato.");
  }
  const now = new Date().toISOString();
  // Granting clears an earlier revocation and lasts one hour unless an end is given. Revoking sets
  // only status and time; the merge below keeps the scopes and the earlier grant times.
  const answer: Partial<SupportTicket["accessGrant"]> =
    action === "grant"
      ? { status: "concesso", grantedAt: now, expiresAt: expiresAt || inOneHour(), revokedAt: undefined }
      : { status: "revocato", revokedAt: now };
  return Object.assign(ticket, { accessGrant: { ...ticket.accessGrant, ...answer }, updatedAt: now });
}

function inOneHour(): string {
  return new Date(Date.now() + 3_600_000).toISOString();
}
