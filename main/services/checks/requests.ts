/*
 * Makes the audit report available as the query "audit.report".
 */
import type { AreaRequests } from "../requests";
import { getAuditReport } from "./report";

export const checksRequests = {
  queries: {
    "audit.report": getAuditReport,
  },
} satisfies AreaRequests;
