/*
 * Writes an audit event for what a user does in the studio workspace, after checking his access
 * and the action. The event holds the companies concerned and a message joined from the user, the
 * action and the changes given.
 */
import type { Commands, Scope, Snapshot } from "../../../shared/contracts";
import { assertStudioWorkflowAccess } from "../common/access";
import { appendAuditEvent, userName } from "../common/audit";
import { primaryCompanyId, scopedCompanyIds } from "../common/company-scope";

const auditedActions = [
  "areaOpened",
  "clientSelected",
  "clientCleared",
  "managementFiltersChanged",
  "managementFiltersReset",
  "reportOpened",
];

type Request = Commands["studio.recordAudit"]["payload"];

/** Notes which client's data a professional looked at. */
export function recordStudioAudit(draft: Snapshot, scope: Scope, request: Request): { auditEventId: string } {
  assertStudioWorkflowAccess(scope);
  // Both checks come before the draft is touched, so a refused request leaves no event.
  if (!auditedActions.includes(request.action)) throw new Error("Azione di audit Studio non valida.");
  const { id } = appendAuditEvent(draft, {
    action: `studio.${request.action}`,
    entityType: request.entityType || "studioWorkspace",
    entityId: request.entityId,
    userId: scope.id,
    companyIds: concernedCompanies(draft, scope, request.companyId),
    status: "success",
    message: [
      `${userName(draft, scope.id)} (${scope.roleIds.join(", ") || "ruolo non disponibile"}) - ${request.action}`,
      ...changeTexts(request),
    ].join(" | "),
  });
  return { auditEventId: id };
}

function concernedCompanies(data: Snapshot, scope: Scope, companyId: string | undefined): string[] {
  // A named company is resolved within the scope and stands alone. Otherwise the user's own
  // companies count, as far as he reaches them; a platform scope records none.
  if (companyId) return [primaryCompanyId(data, scope, companyId)];
  const reached = scopedCompanyIds(data, scope);
  return scope.scope === "platform" ? [] : scope.companyIds.filter((id) => reached.includes(id));
}

function changeTexts({ previousValue, newValue, notes }: Request): string[] {
  const parts = { prima: previousValue, dopo: newValue, note: notes?.trim() };
  // Empty values are left out: with only a new value the message gets just its "dopo=" part.
  return Object.entries(parts).flatMap(([name, value]) => (value ? [`${name}=${value}`] : []));
}
