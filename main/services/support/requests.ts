import { alphabetical } from "../../../shared/lists";
import type { AreaRequests } from "../requests";
import {
  addSupportMessage,
  listSupportChecklist,
  listSupportMessages,
  requestSupportAccess,
  toggleSupportChecklist,
  updateSupportAccessGrant,
} from "./conversation";
import { createSupportTicket, listSupportTickets, markSupportTicketRead, updateSupportTicket } from "./tickets";

/** Requests for help from the sign-in screen come without a session: `main/ipc/session-requests.ts` takes them. */
export const supportRequests = {
  queries: {
    "support.tickets": listSupportTickets,
    "support.messages": listSupportMessages,
    "support.checklist": listSupportChecklist,
    "support.knowledge": ({ supportKnowledgeArticles }) =>
      supportKnowledgeArticles.toSorted(alphabetical(({ title }) => title)),
  },
  changes: {
    "support.createTicket": createSupportTicket,
    "support.addMessage": addSupportMessage,
    "support.updateTicket": updateSupportTicket,
    "support.toggleChecklist": toggleSupportChecklist,
    "support.requestAccess": requestSupportAccess,
    "support.updateAccessGrant": updateSupportAccessGrant,
    "support.markRead": markSupportTicketRead,
  },
} satisfies AreaRequests;
