import { randomUUID } from "node:crypto";
import type {
  KanbanCard,
  ProfessionalNote,
  Scope,
  SdiLogEntry,
  SecurityEvent,
  Snapshot,
  StudioDocumentRequest,
} from "../../../shared/contracts";
import { withSecurityEvent } from "../../storage/changes";
import type { NewSecurityEvent } from "../../storage/data-store";
import { recordById } from "../../storage/draft";

const operationalAuditLimit = 5000;

/** Records what happened beside the change it belongs to: both are stored, or neither. */
export function appendAuditEvent(draft: Snapshot, event: NewSecurityEvent): SecurityEvent {
  return withSecurityEvent(draft, event, operationalAuditLimit);
}

export function appendOperationalAudit(
  draft: Snapshot,
  scope: Scope,
  action: string,
  companyId: string,
  entityType: string,
  entityId: string,
  message: string,
): void {
  appendAuditEvent(draft, {
    action,
    entityType,
    entityId,
    userId: scope.id,
    companyIds: [companyId],
    status: "success",
    message,
  });
}

/** What the firm works on, and may keep to itself. */
type StudioWork = Pick<KanbanCard | StudioDocumentRequest | ProfessionalNote, "id" | "companyId" | "visibility">;

/** Records what happened to a piece of the firm's work, for those who see it. */
export function appendStudioAudit(
  draft: Snapshot,
  scope: Scope,
  action: string,
  entityType: "kanbanCard" | "studioDocumentRequest" | "professionalNote",
  { id, companyId, visibility }: StudioWork,
  message: string,
): void {
  appendAuditEvent(draft, {
    action,
    entityType,
    entityId: id,
    userId: scope.id,
    companyIds: [companyId],
    status: "success",
    message,
    ...((visibility === "solo_studio" || visibility === "studio") && { studioOnly: true }),
  });
}

export function addSdiLog(
  draft: Snapshot,
  invoiceId: string,
  level: SdiLogEntry["level"],
  operation: SdiLogEntry["operation"],
  message: string,
  id: string = randomUUID(),
): void {
  draft.sdiLogs.unshift({
    id,
    invoiceId,
    level,
    operation,
    message,
    occurredAt: new Date().toISOString(),
  });
}

/** The name under which a user signs his work. */
export function userName(data: Snapshot, userId: string | undefined): string {
  return recordById(data.users, userId)?.fullName ?? "Professionista";
}

/** Notes when data last left the archive as a file. */
export function markExported(draft: Snapshot): void {
  draft.securitySettings.lastExportAt = new Date().toISOString();
}
