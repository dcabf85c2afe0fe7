/*
 * Declares the records of customer support and ties each request name to what it takes and what it
 * answers. Messages and checklist items point to their ticket by `ticketId` and are fetched with
 * it, so a `SupportTicket` holds neither. Commands that change a ticket or its access grant answer
 * with the whole ticket, while `support.addMessage` and `support.toggleChecklist` answer with the
 * one record concerned.
 */
import type { CompanySelection, FileAttachment, Request } from "./request";

export type SupportPriority = "bassa" | "media" | "alta" | "critica";

export type SupportCategory =
  "accesso" | "fatture" | "sdi" | "pec" | "f24" | "contabilita" | "kelvo" | "aggiornamenti" | "altro";

export type SupportStatus =
  | "nuovo"
  | "da_assegnare"
  | "in_lavorazione"
  | "attesa_cliente"
  | "escalation_tecnica"
  | "escalation_professionale"
  | "risolto";

/** A recorded consent; it opens no access by itself. */
export interface SupportAccessGrant {
  /**
   * The type ties no date to a status: `concesso` compiles without `grantedAt`, or with an
   * `expiresAt` that has passed.
   */
  status: "non_richiesto" | "richiesto" | "concesso" | "revocato" | "scaduto";
  scopes: string[];
  requestedAt?: string;
  grantedAt?: string;
  expiresAt?: string;
  revokedAt?: string;
}

export interface SupportTicket extends FileAttachment {
  id: string;
  code: string;
  companyId: string;
  requesterUserId?: string;
  requesterName: string;
  requesterEmail: string;
  subject: string;
  description: string;
  status: SupportStatus;
  priority: SupportPriority;
  category: SupportCategory;
  slaDueAt: string;
  createdAt: string;
  updatedAt: string;
  lastMessageAt: string;
  /**
   * Each side has its own count, while `support.markRead` names only the ticket: whose count is
   * meant isn't in its payload.
   */
  unreadBySupport: number;
  unreadByCustomer: number;
  relatedEntityType?: string;
  relatedEntityId?: string;
  tags: string[];
  /**
   * Required, so a ticket for which nobody has asked for access carries a grant too, with
   * `non_richiesto`.
   */
  accessGrant: SupportAccessGrant;
  assignedUserId?: string;
  assignedUserName?: string;
  resolvedAt?: string;
}

export interface SupportMessage extends FileAttachment {
  id: string;
  ticketId: string;
  companyId: string;
  authorUserId: string;
  authorName: string;
  authorKind: "operatore" | "cliente";
  /**
   * The sender of `support.addMessage` may choose this or leave it out. The author's fields aren't
   * part of that payload, though the stored message requires them.
   */
  visibility: "cliente" | "interna";
  body: string;
  createdAt: string;
}

export interface SupportChecklistItem {
  id: string;
  ticketId: string;
  companyId: string;
  label: string;
  completed: boolean;
  completedAt?: string;
  completedByUserId?: string;
}

export interface SupportKnowledgeArticle {
  id: string;
  title: string;
  category: SupportCategory;
  summary: string;
  content: string;
  keywords: string[];
  updatedAt: string;
}

/** A request for help from the sign-in screen. `website` stays empty: only a machine fills it. */
export interface PreloginSupportPayload {
  name: string;
  email: string;
  subject: string;
  message: string;
  website: string;
}

/**
 * Tells less than `support.createTicket` does: without an `id`, it holds nothing that other
 * requests take as `ticketId`.
 */
export interface PreloginSupportReceipt {
  code: string;
  createdAt: string;
  message: string;
}

interface TicketReference {
  ticketId: string;
}

export interface SupportQueries {
  "support.tickets": Request<(CompanySelection & { status?: SupportStatus }) | undefined, SupportTicket[]>;
  "support.messages": Request<TicketReference, SupportMessage[]>;
  "support.checklist": Request<TicketReference, SupportChecklistItem[]>;
  "support.knowledge": Request<undefined, SupportKnowledgeArticle[]>;
}

export interface SupportCommands {
  "support.createPreloginTicket": Request<PreloginSupportPayload, PreloginSupportReceipt>;
  "support.createTicket": Request<
    Pick<SupportTicket, "subject" | "description"> &
      FileAttachment &
      Partial<Pick<SupportTicket, "priority" | "category" | "relatedEntityType" | "relatedEntityId">> &
      CompanySelection,
    SupportTicket
  >;
  "support.addMessage": Request<
    TicketReference & FileAttachment & Pick<SupportMessage, "body"> & Partial<Pick<SupportMessage, "visibility">>,
    SupportMessage
  >;
  /** `formerUserId`: who had the ticket when its user decided to assign it. Somebody else keeps it. */
  "support.updateTicket": Request<
    TicketReference &
      Partial<Pick<SupportTicket, "status" | "priority" | "category" | "tags">> & {
        /**
         * Null differs from a field left out: one takes the assignee away, the other leaves him. A
         * `SupportTicket` has no null here, it just lacks the field.
         */
        assignedUserId?: string | null;
        formerUserId?: string | null;
      },
    SupportTicket
  >;
  "support.toggleChecklist": Request<
    TicketReference & { itemId?: string; completed?: boolean; label?: string },
    SupportChecklistItem
  >;
  "support.requestAccess": Request<TicketReference & { scopes: string[] }, SupportTicket>;
  "support.updateAccessGrant": Request<
    TicketReference & { action: "grant" | "revoke"; expiresAt?: string },
    SupportTicket
  >;
  "support.markRead": Request<TicketReference, SupportTicket>;
}
