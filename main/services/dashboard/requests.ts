/*
 * Maps the dashboard's one query name to the function that answers it.
 */
import type { AreaRequests } from "../requests";
import { getDashboard } from "./dashboard";

export const dashboardRequests = {
  queries: {
    "dashboard.get": getDashboard,
  },
} satisfies AreaRequests;
