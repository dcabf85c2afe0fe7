/*
 * Maps the request names of conservation to the functions that answer them. A change edits a draft
 * in one go, while both operations take the app services, as they may wait for a provider between
 * reading and saving.
 */
import type { AreaRequests } from "../requests";
import { listConservationSettings, testConservationConnection, updateConservationSettings } from "./settings";
import { listConservationSubmissions, submitInvoiceToConservation } from "./submissions";

export const conservationRequests = {
  queries: {
    "conservation.settings": listConservationSettings,
    "conservation.submissions": listConservationSubmissions,
  },
  changes: {
    "conservation.updateSettings": updateConservationSettings,
  },
  operations: {
    "conservation.testConnection": testConservationConnection,
    "conservation.submitInvoice": submitInvoiceToConservation,
  },
} satisfies AreaRequests;
