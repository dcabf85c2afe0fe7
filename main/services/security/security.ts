import { join, resolve, sep } from "node:path";
import { canSeeStudioPrivate } from "../../../shared/authorization";
import type { Scope, SecurityEvent, SecuritySettings, SecurityStatus, Snapshot } from "../../../shared/contracts";
import { missingRight } from "../../../shared/rights";
import { messageOf } from "../../../shared/text";
import { recordsById, remembered } from "../../storage/remember";
import type { AppServices } from "../app-services";
import { canSeeProfessionalNote, canSeeStudioWork, mayChangeShared } from "../common/access";
import { scopedByCompany } from "../common/company-scope";
import { exportDirectory, hasExported, timestampForFile, writeWhole } from "../common/files";

/** The platform sees every event, a user his own and those of his companies, as far as he sees what they tell of. */
export function listSecurityEvents(data: Snapshot, scope: Scope): SecurityEvent[] {
  if (scope.scope === "platform") return data.securityEvents;
  const seesPrivate = canSeeStudioPrivate(scope);
  return data.securityEvents
    .filter((event) => event.userId === scope.id || event.companyIds?.some((id) => scope.companyIds.includes(id)))
    .filter((event) => seesPrivate || isShownToClients(data, scope, event))
    .map((event) => (mayQuoteOthers(event, scope) ? withoutReason(event) : event));
}

/** What the firm does for itself: its clients have no list of it. */
const ownWorkOfFirm = ["studioWorkspace", "managementFilters", "normativeRadar", "studioClosure", "studioClosureTask"];

/** An event names its record by the title: it is shown to whom the record is shown, and of one that is gone to nobody. */
function isShownToClients(data: Snapshot, scope: Scope, { entityType = "", entityId, studioOnly }: SecurityEvent) {
  if (studioOnly || ownWorkOfFirm.includes(entityType)) return false;
  const isSeen = <Item extends { id: string }>(records: Item[], canSee: (scope: Scope, record: Item) => boolean) => {
    const record = recordsById(records).get(entityId);
    return record !== undefined && canSee(scope, record);
  };
  if (entityType === "kanbanCard") return isSeen(data.kanbanCards, canSeeStudioWork);
  if (entityType === "studioDocumentRequest") return isSeen(data.studioDocumentRequests, canSeeStudioWork);
  if (entityType === "professionalNote") return isSeen(data.professionalNotes, canSeeProfessionalNote);
  return true;
}

/** Why a request of somebody with more companies was refused may lie in the data of one that the reader doesn't know. */
function mayQuoteOthers({ status, userId, companyIds = [] }: SecurityEvent, scope: Scope): boolean {
  return status === "failure" && userId !== scope.id && companyIds.some((id) => !scope.companyIds.includes(id));
}

const withoutReason = remembered(
  (event: SecurityEvent): SecurityEvent => ({
    ...event,
    message: "Operazione non riuscita.",
  }),
);

export function getSecurityStatus(
  data: Snapshot,
  scope: Scope,
  _payload: unknown,
  { store, desktop }: AppServices,
): SecurityStatus {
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
    maySetSecurity: mayChangeShared(data, scope),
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
export function updateSecuritySettings(draft: Snapshot, scope: Scope, settings: SecuritySettings): SecuritySettings {
  if (!mayChangeShared(draft, scope)) {
    throw new Error(
      "Le impostazioni di accesso valgono per tutte le aziende: le cambia solo chi gestisce l'installazione.",
    );
  }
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

/** Files that records name: whoever sees the record may read what was printed of it. */
const printed = [
  ["accounting.ravvedimentoHistory", "ravvedimentoCalculations"],
  ["studio.clientReports", "studioClientReports"],
] as const;

/** All exports lie in one folder, whoever made them and of which company they are. */
function mayRead(data: Snapshot, scope: Scope, path: string): boolean {
  const isShown = printed.some(
    ([query, collection]) =>
      !missingRight(scope, query) &&
      scopedByCompany<{ companyId: string; pdfPath?: string }>(data, data[collection], scope).some(
        ({ pdfPath }) => pdfPath && resolve(pdfPath) === path,
      ),
  );
  return isShown || scope.scope === "platform" || hasExported(scope, path);
}

export async function openExportPath(services: AppServices, scope: Scope, request: { path: string }) {
  const path = assertExportPath(services, request.path);
  if (!mayRead(await services.store.load(), scope, path)) {
    throw new Error("Accesso negato: si aprono i file che hai esportato tu. Ripeti l'esportazione.");
  }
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
