import type { AreaRequests } from "./requests";

const none = () => [];

async function refuse(): Promise<never> {
  throw new Error("Questa funzione non e ancora disponibile in questa versione di Telvara.");
}

/** What the areas that are still to come answer. An area that arrives takes its lines out. */
export const pendingRequests = {
  queries: {
    // Support desk
    "support.tickets": none,
    "support.messages": none,
    "support.checklist": none,
    "support.knowledge": none,
  },
  operations: {
    // Support desk
    "support.createTicket": refuse,
    "support.addMessage": refuse,
    "support.updateTicket": refuse,
    "support.toggleChecklist": refuse,
    "support.requestAccess": refuse,
    "support.updateAccessGrant": refuse,
    "support.markRead": refuse,
  },
} satisfies AreaRequests;
