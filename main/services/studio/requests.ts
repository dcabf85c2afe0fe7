import type { AreaRequests } from "../requests";
import { recordStudioAudit } from "./workspace-audit";

export const studioRequests = {
  changes: {
    "studio.recordAudit": recordStudioAudit,
  },
} satisfies AreaRequests;
