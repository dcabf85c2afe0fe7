import type { AreaRequests } from "../requests";
import { listJournalItems } from "./journal-items";
import { listManagementItems, listManagementSeries, saveManagementBudget, upsertManagementItem } from "./management";

export const managementRequests = {
  queries: {
    "management.series": listManagementSeries,
    "management.items": listManagementItems,
    "management.journalItems": listJournalItems,
  },
  changes: {
    "management.upsertItem": upsertManagementItem,
    "management.saveBudget": saveManagementBudget,
  },
} satisfies AreaRequests;
