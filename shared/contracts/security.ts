import type { Request } from "./request";

export interface SecurityStatus {
  encryptionAtRest: true;
  encryptionAvailable: boolean;
  dataFilePath: string;
  backupDirectory: string;
  exportDirectory: string;
  lastBackupAt?: string;
  lastExportAt?: string;
  securitySettings: SecuritySettings;
  /** They hold for all companies of the installation: of several none may change them. */
  maySetSecurity: boolean;
}

export interface SecuritySettings {
  localPinEnabled: boolean;
  mfaEnabled: boolean;
  autoLockMinutes: number;
  encryptionAtRest: boolean;
  telemetryEnabled: boolean;
  lastBackupAt?: string;
  lastExportAt?: string;
}

export interface SecurityEvent {
  id: string;
  action: string;
  userId?: string;
  companyIds?: string[];
  status: "success" | "failure";
  message: string;
  occurredAt: string;
  entityType?: string;
  entityId?: string;
  /** Tells of what the firm kept to itself at that time, under a title that its client may not read. */
  studioOnly?: true;
}

export interface SecurityQueries {
  "security.status": Request<undefined, SecurityStatus>;
  "security.events": Request<undefined, SecurityEvent[]>;
}

export interface SecurityCommands {
  "security.createBackup": Request<undefined, { path: string }>;
  "security.exportData": Request<undefined, { path: string }>;
  "security.updateSettings": Request<SecuritySettings, SecuritySettings>;
  "file.openExport": Request<{ path: string }, { path: string }>;
  "file.showExportInFolder": Request<{ path: string }, { path: string }>;
}
