/*
 * Ties the security requests to their functions: queries read the snapshot, the change works on
 * the draft, and the operations wait for files or the desktop before they answer with a path.
 */
import type { AreaRequests } from "../requests";
import {
  createSecurityBackup,
  getSecurityStatus,
  listSecurityEvents,
  openExportPath,
  showExportInFolder,
  updateSecuritySettings,
} from "./security";

export const securityRequests = {
  queries: {
    "security.status": getSecurityStatus,
    "security.events": listSecurityEvents,
  },
  changes: {
    "security.updateSettings": updateSecuritySettings,
  },
  operations: {
    "security.createBackup": createSecurityBackup,
    "file.openExport": openExportPath,
    "file.showExportInFolder": showExportInFolder,
  },
} satisfies AreaRequests;
