import type { AreaRequests } from "./requests";

const none = () => [];

async function refuse(): Promise<never> {
  throw new Error("Questa funzione non e ancora disponibile in questa versione di Telvara.");
}

/** What the areas that are still to come answer. An area that arrives takes its lines out. */
export const pendingRequests = {
  queries: {
    // Studio
    "work.today": () => ({
      profile: "cliente",
      generatedAt: new Date().toISOString(),
      totals: { critical: 0, high: 0, medium: 0, low: 0 },
      items: [],
    }),
    "studio.reviewDocuments": none,
    "studio.closureTasks": none,
    "studio.closureSummaries": none,
    "studio.clientReports": none,

    // Assistant
    "ai.messages": none,
    "ai.settings": (snapshot) => snapshot.aiSettings,

    // Support desk
    "support.tickets": none,
    "support.messages": none,
    "support.checklist": none,
    "support.knowledge": none,
  },
  operations: {
    // Studio
    "studio.generateClosureChecklist": refuse,
    "studio.updateClosureTaskStatus": refuse,
    "studio.finalizeClosure": refuse,
    "studio.reopenClosure": refuse,
    "studio.exportClientReport": refuse,

    // Assistant
    "ai.ask": refuse,
    "ai.clear": refuse,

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
