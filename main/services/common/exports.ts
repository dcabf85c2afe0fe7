import type { Scope } from "../../../shared/contracts";
import type { FileContent } from "../../stored-files";
import type { AppServices } from "../app-services";
import { appendOperationalAudit } from "./audit";
import { writeExport } from "./files";

interface AuditedExport {
  /** Below `exports`, for example `["iva"]`. */
  folder: string[];
  fileName: string;
  content: FileContent;
  companyId: string;
  action: string;
  entityType: string;
  entityId: string;
  message: string;
}

/** Writes an export and, once the file stands, notes in the audit trail who took the data out. */
export async function exportWithAudit(services: AppServices, scope: Scope, file: AuditedExport): Promise<string> {
  const path = await writeExport(services.store.getBaseDir(), scope, file.folder, file.fileName, file.content);
  await services.store.mutate((draft) =>
    appendOperationalAudit(draft, scope, file.action, file.companyId, file.entityType, file.entityId, file.message),
  );
  return path;
}

/** How an export names the days it covers: "2026-01-01-oggi"; nothing when it covers them all. */
export function dateRangeLabel(fromDate: string | undefined, toDate: string | undefined): string | undefined {
  return fromDate || toDate ? `${fromDate || "inizio"}-${toDate || "oggi"}` : undefined;
}
