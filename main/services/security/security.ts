import { join, resolve, sep } from "node:path";
import type { Scope, SecurityEvent, SecuritySettings, SecurityStatus, Snapshot } from "../../../shared/contracts";
import { messageOf } from "../../../shared/text";
import type { AppServices } from "../app-services";
import { exportDirectory, timestampForFile, writeWhole } from "../common/files";

/** The platform sees every event, a user his own and those of his companies. */
export function listSecurityEvents(data: Snapshot, scope: Scope): SecurityEvent[] {
  if (scope.scope === "platform") return data.securityEvents;
  return data.securityEvents.filter(
    (event) => event.userId === scope.id || event.companyIds?.some((companyId) => scope.companyIds.includes(companyId)),
  );
}

export function getSecurityStatus(data: Snapshot, { store, desktop }: AppServices): SecurityStatus {
  const { securitySettings } = data;
  return {
    encryptionAtRest: true,
    encryptionAvailable: desktop.encryption.key !== undefined,
    dataFilePath: store.getStorageLabel(),
    backupDirectory: backupDirectory(store),
    exportDirectory: exportDirectory(store.getBaseDir()),
    lastBackupAt: securitySettings.lastBackupAt,
    lastExportAt: securitySettings.lastExportAt,
    securitySettings,
  };
}

/** Keeps the whole archive, encrypted for this user of this computer. */
export async function createSecurityBackup({ store }: AppServices): Promise<{ path: string }> {
  const content = await store.exportBackupContent();
  const path = await writeWhole(backupDirectory(store), `telvara-backup-${timestampForFile()}.json`, content);
  await store.mutate((draft) => {
    draft.securitySettings.lastBackupAt = new Date().toISOString();
  });
  return { path };
}

/** The archive is always encrypted, and consent to telemetry is each user's own. */
export function updateSecuritySettings(draft: Snapshot, _scope: Scope, settings: SecuritySettings): SecuritySettings {
  draft.securitySettings = { ...settings, encryptionAtRest: true, telemetryEnabled: false };
  return draft.securitySettings;
}

/** The absolute path of an export; anything outside the exports folder is refused. */
function assertExportPath({ store }: AppServices, path: string): string {
  const target = resolve(path);
  const root = resolve(exportDirectory(store.getBaseDir()));
  if (target === root || target.startsWith(root + sep)) return target;
  throw new Error("Percorso export non valido.");
}

export async function openExportPath(services: AppServices, _scope: Scope, request: { path: string }) {
  const path = assertExportPath(services, request.path);
  try {
    await services.desktop.openPath(path);
  } catch (error) {
    throw new Error(`Impossibile aprire il file esportato: ${messageOf(error)}`, { cause: error });
  }
  return { path };
}

export async function showExportInFolder(services: AppServices, _scope: Scope, request: { path: string }) {
  const path = assertExportPath(services, request.path);
  await services.desktop.showInFolder(path);
  return { path };
}

function backupDirectory(store: AppServices["store"]): string {
  return join(store.getBaseDir(), "backups");
}
