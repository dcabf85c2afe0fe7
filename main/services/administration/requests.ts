/*
 * Binds the request names for users, roles, permissions, legal documents and security to their
 * handlers, with permissions and legal documents read straight from the data. User requests are
 * split: activation and deletion are changes, upsert and password reset are operations.
 */
import type { AreaRequests } from "../requests";
import { exportSecurityData } from "./data-export";
import {
  createSecurityBackup,
  getSecurityStatus,
  listSecurityEvents,
  openExportPath,
  showExportInFolder,
  updateSecuritySettings,
} from "./security";
import { deleteUser, listRoles, listUsers, resetUserPassword, setUserActive, upsertUser } from "./users";

/**
 * getSecurityStatus takes the services second, where a query is handed the scope, so the wrapper
 * has to pick the fourth argument.
 */
export const administrationRequests = {
  queries: {
    "users.list": listUsers,
    "roles.list": listRoles,
    "permissions.list": (data) => data.permissions,
    "legal.documents": (data) => data.legalDocuments,
    "security.status": (data, _scope, _payload, services) => getSecurityStatus(data, services),
    "security.events": listSecurityEvents,
  },
  changes: {
    "user.setActive": setUserActive,
    "user.delete": deleteUser,
    "security.updateSettings": updateSecuritySettings,
  },
  operations: {
    "user.upsert": upsertUser,
    "user.resetPassword": resetUserPassword,
    "security.createBackup": createSecurityBackup,
    "security.exportData": exportSecurityData,
    "file.openExport": openExportPath,
    "file.showExportInFolder": showExportInFolder,
  },
} satisfies AreaRequests;
