/*
 * Keeps the support tickets in the snapshot: lists them, opens them, assigns and changes them, and
 * marks them read. Every access to one ticket goes through supportTicketForScope, which applies
 * the company reach first and authorship second, so updates and read marks follow the same
 * visibility as lookups. Both ways of opening a ticket, from a session and from the sign-in
 * screen, end in addTicket, which sets the deadline, the dates and the unread counters. Changes
 * are written straight into the draft, after the checks that can refuse them.
 */
import {
  type Commands,
  type FileAttachment,
  PRELOGIN_SUPPORT_COMPANY_ID,
  type Queries,
  type Scope,
  type Snapshot,
  type SupportPriority,
  type SupportTicket,
} from "../../../shared/contracts";
import { descending } from "../../../shared/lists";
import { filledText } from "../../../shared/text";
import { reading, recordById } from "../../storage/draft";
import { assertSupportManagement, canManageSupport, canManageSupportAccount } from "../common/access";
import { assertAttachmentSize, sentAttachment } from "../common/attachments";
import { primaryCompanyId, type Reach, reachedRecord, reachedRecords } from "../common/company-scope";
import { withHolder } from "../common/holders";
import { nextFreeNumber, numberedId } from "../common/numbers";

// Who sees a ticket

/** Operators also help those who can't sign in. */
function reachOfDesk(scope: Scope): Reach {
  if (!canManageSupport(scope)) return scope;
  // Builds a new list, so the caller's own scope doesn't gain the sign-in company for later
  // checks.
  return { scope: scope.scope, companyIds: [...scope.companyIds, PRELOGIN_SUPPORT_COMPANY_ID] };
}

/** Customers see what they have asked themselves, and not what their colleagues have. */
function canSeeTicket(scope: Scope, { requesterUserId }: SupportTicket): boolean {
  // A ticket without requesterUserId, sent from the sign-in screen under an unknown address,
  // matches no customer and stays with the desk.
  return canManageSupport(scope) || requesterUserId === scope.id;
}

/**
 * Fails in two ways: a ticket outside the reach is reported as not found, while one within the
 * reach but asked by a colleague gets the message about one's own requests.
 */
export function supportTicketForScope(data: Snapshot, scope: Scope, ticketId: string): SupportTicket {
  const missing = "Ticket di assistenza non trovato.";
  const ticket = reachedRecord(data.supportTickets, reachOfDesk(scope), ticketId, missing);
  if (canSeeTicket(scope, ticket)) return ticket;
  throw new Error("Puoi consultare soltanto le richieste di assistenza create dal tuo account.");
}

export function listSupportTickets(
  data: Snapshot,
  scope: Scope,
  { companyId, status }: NonNullable<Queries["support.tickets"]["payload"]>,
): SupportTicket[] {
  // Without a status, tickets of every status pass. The sort works on the array that filter and
  // map have built, so the stored order stays as it is.
  return reachedRecords(data.supportTickets, reachOfDesk(scope), companyId)
    .filter((ticket) => canSeeTicket(scope, ticket) && (!status || ticket.status === status))
    .map((ticket) => withHolder(data, ticket))
    .sort(descending(({ lastMessageAt }) => lastMessageAt));
}

// A new ticket

const hoursToAnswer: { [Priority in SupportPriority]?: number } = { critica: 2, alta: 8, media: 24 };

/**
 * Counts plain hours from creation, nights and holidays included. With "alta", a ticket of 10:00
 * UTC is due at 18:00 the same day; a priority missing from the table gets 48 hours.
 */
function supportSlaDueAt(createdAt: string, priority: SupportPriority): string {
  return new Date(Date.parse(createdAt) + (hoursToAnswer[priority] ?? 48) * 3_600_000).toISOString();
}

type NewTicket = Pick<
  SupportTicket,
  | "code"
  | "companyId"
  | "requesterUserId"
  | "requesterName"
  | "requesterEmail"
  | "subject"
  | "description"
  | "status"
  | "priority"
  | "category"
  | "relatedEntityType"
  | "relatedEntityId"
> &
  FileAttachment &
  Partial<Pick<SupportTicket, "tags">>;

export function addTicket(draft: Snapshot, request: NewTicket, now: string): SupportTicket {
  // The order of the spread matters: tags from the request replace the empty list, while the
  // fields after it can't be set by a caller. One unread for support makes the new request itself
  // count as unseen by the desk.
  const ticket: SupportTicket = {
    id: numberedId("ticket", request.code),
    tags: [],
    ...request,
    slaDueAt: supportSlaDueAt(now, request.priority),
    createdAt: now,
    updatedAt: now,
    lastMessageAt: now,
    unreadBySupport: 1,
    unreadByCustomer: 0,
    accessGrant: { status: "non_richiesto", scopes: [] },
  };
  // New tickets go to the front of the stored list.
  draft.supportTickets.unshift(ticket);
  return ticket;
}

/** "TLR-2026-00012": the tickets of all companies are counted together, from the beginning of the year. */
function nextCode(data: Snapshot, now: string): string {
  const year = now.slice(0, 4);
  const codeOf = (number: number) => `TLR-${year}-${String(number).padStart(5, "0")}`;
  const tickets = reading(data.supportTickets);
  // Tickets from the sign-in screen raise this count too, though their "TLR-ACCESS-" codes never
  // collide with these. The count is therefore only a starting point, and the test on existing
  // codes decides whether a number is free.
  const ofYear = tickets.filter(({ createdAt }) => createdAt.startsWith(year)).length;
  return codeOf(nextFreeNumber(ofYear, (number) => tickets.some(({ code }) => code === codeOf(number))));
}

/** How urgent a request is, and what it is about, the customer care decides. */
export function createSupportTicket(
  draft: Snapshot,
  scope: Scope,
  payload: Commands["support.createTicket"]["payload"],
): SupportTicket {
  const subject = filledText(payload.subject) ?? "";
  const description = filledText(payload.description) ?? "";
  if (subject.length < 5) throw new Error("Inserisci un oggetto di almeno 5 caratteri.");
  if (description.length < 10) throw new Error("Descrivi il problema con almeno 10 caratteri.");
  assertAttachmentSize(payload);
  const companyId = primaryCompanyId(draft, scope, payload.companyId);
  // For a customer the priority and category sent are ignored without an error: the ticket gets
  // "media" and "altro", and waits as "da_assegnare".
  const isOperator = canManageSupport(scope);
  const requester = recordById(draft.users, scope.id);
  const now = new Date().toISOString();
  return addTicket(
    draft,
    {
      code: nextCode(draft, now),
      companyId,
      requesterUserId: scope.id,
      requesterName: requester?.fullName ?? "Cliente Telvara",
      requesterEmail: requester?.email ?? "",
      subject,
      description,
      status: isOperator ? "nuovo" : "da_assegnare",
      priority: (isOperator && payload.priority) || "media",
      category: (isOperator && payload.category) || "altro",
      relatedEntityType: filledText(payload.relatedEntityType),
      relatedEntityId: filledText(payload.relatedEntityId),
      ...sentAttachment(payload),
    },
    now,
  );
}

// What becomes of it

function assignee(data: Snapshot, userId: string | null): Pick<SupportTicket, "assignedUserId" | "assignedUserName"> {
  // Both keys are present with undefined on purpose: Object.assign then overwrites the former
  // holder, whereas an empty object would leave him in place.
  if (!userId) return { assignedUserId: undefined, assignedUserName: undefined };
  const user = recordById(data.users, userId);
  if (user && canManageSupportAccount(data.roles, user)) {
    return { assignedUserId: user.id, assignedUserName: user.fullName };
  }
  throw new Error("Seleziona un operatore Customer Care valido.");
}

/** Of two operators who take a ticket at the same moment one gets it, and the other learns who. */
function assertStillFree(
  { assignedUserId: holder, assignedUserName }: SupportTicket,
  { assignedUserId, formerUserId }: Commands["support.updateTicket"]["payload"],
): void {
  // The check needs both the wanted holder and the one the caller last saw; if either is left out,
  // it is skipped.
  if (assignedUserId === undefined || formerUserId === undefined) return;
  // If the caller saw nobody (null) and wants A while B now holds the ticket, none of these cases
  // applies and the change is refused. Releasing with null is refused likewise when the holder has
  // changed meanwhile.
  if (!holder || holder === formerUserId || holder === assignedUserId) return;
  throw new Error(`La richiesta e gia in carico a ${assignedUserName}.`);
}

/** Changes what is sent, and leaves the rest. */
export function updateSupportTicket(
  draft: Snapshot,
  scope: Scope,
  request: Commands["support.updateTicket"]["payload"],
): SupportTicket {
  assertSupportManagement(scope);
  const { ticketId, assignedUserId, status, priority, category, tags } = request;
  const ticket = supportTicketForScope(draft, scope, ticketId);
  assertStillFree(withHolder(draft, reading(ticket)), request);
  const now = new Date().toISOString();
  // The whole patch is built before anything is assigned, so an invalid operator leaves the ticket
  // untouched. A null assignee releases it, and an empty tag list clears the tags; blank tags are
  // dropped before the limit of 12. Any status other than "risolto" erases resolvedAt, and a new
  // priority counts its hours from creation, so the deadline may already be past. Since
  // lastMessageAt stays, the ticket keeps its place in the list.
  return Object.assign(ticket, {
    ...(assignedUserId !== undefined && assignee(draft, assignedUserId)),
    ...(status && { status, resolvedAt: status === "risolto" ? now : undefined }),
    ...(priority && { priority, slaDueAt: supportSlaDueAt(ticket.createdAt, priority) }),
    ...(category && { category }),
    ...(tags && { tags: tags.flatMap((tag) => filledText(tag) ?? []).slice(0, 12) }),
    updatedAt: now,
  });
}

export function markSupportTicketRead(
  draft: Snapshot,
  scope: Scope,
  { ticketId }: Commands["support.markRead"]["payload"],
): SupportTicket {
  const ticket = supportTicketForScope(draft, scope, ticketId);
  // Resets only the counter of the caller's side, so an operator's reading doesn't hide an answer
  // from the customer.
  ticket[canManageSupport(scope) ? "unreadBySupport" : "unreadByCustomer"] = 0;
  return ticket;
}
