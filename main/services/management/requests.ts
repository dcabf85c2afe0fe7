import type { AreaRequests } from "../requests";
import { listManagementItems, listManagementSeries, saveManagementBudget, upsertManagementItem } from "./management";

export const managementRequests = {
  queries: {
    "management.series": listManagementSeries,
    "management.items": listManagementItems,
  },
  changes: {
    "management.upsertItem": upsertManagementItem,
    "management.saveBudget": saveManagementBudget,
  },
} satisfies AreaRequests;
