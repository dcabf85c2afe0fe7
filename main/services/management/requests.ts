/*
 * Maps request names to the functions that answer them, split into queries and changes;
 * `satisfies` checks the table against `AreaRequests` while each function keeps its own type.
 */
import type { AreaRequests } from "../requests";
import { listAssetCosts } from "./asset-costs";
import { listManagementItems, listManagementSeries, saveManagementBudget, upsertManagementItem } from "./management";

export const managementRequests = {
  queries: {
    "management.series": listManagementSeries,
    "management.items": listManagementItems,
    "management.assetCosts": listAssetCosts,
  },
  changes: {
    "management.upsertItem": upsertManagementItem,
    "management.saveBudget": saveManagementBudget,
  },
} satisfies AreaRequests;
