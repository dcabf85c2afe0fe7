import { hasSupportOperatorRole, sessionHasPermission } from "../../../shared/authorization";
import type { ProfessionalNote, Role, Scope, UserAccount } from "../../../shared/contracts";

function hasRole(scope: Scope, ...roleIds: string[]): boolean {
  return roleIds.some((roleId) => scope.roleIds.includes(roleId));
}

/** Accountants and the studio see what is kept from their clients. */
export function canSeeStudioPrivate(scope: Scope): boolean {
  return scope.scope === "platform" || hasRole(scope, "role-accountant", "role-studio");
}

export function canManageStudioWorkflow(scope: Scope): boolean {
  return canSeeStudioPrivate(scope) || scope.permissionCodes.includes("accounting:manage");
}

export function assertStudioWorkflowAccess(scope: Scope): void {
  if (canManageStudioWorkflow(scope)) return;
  throw new Error("Solo contabili, commercialisti e amministratori autorizzati possono completare il flusso Studio.");
}

export function canManageKanbanWorkflow(scope: Scope): boolean {
  return canManageStudioWorkflow(scope) || hasRole(scope, "role-admin");
}

export function canManageSupport(scope: Scope): boolean {
  return sessionHasPermission(scope, "support:manage");
}

export function assertSupportManagement(scope: Scope): void {
  if (!canManageSupport(scope)) throw new Error("Operazione riservata agli operatori Customer Care autorizzati.");
}

export function canManageSupportAccount(roles: Role[], user: UserAccount): boolean {
  const granted = roles.some(
    (role) => user.roleIds.includes(role.id) && role.permissionCodes.includes("support:manage"),
  );
  return user.active && (granted || hasSupportOperatorRole(user.roleIds));
}

/** The mailbox and its credentials belong to the company, not to the firm that keeps its books. */
export function isStudioPecRestricted(scope: Scope): boolean {
  return scope.scope === "company" && hasRole(scope, "role-accountant", "role-studio");
}

export function assertPecOperationalAccess(scope: Scope): void {
  if (!isStudioPecRestricted(scope)) return;
  throw new Error(
    "La casella PEC e le relative credenziali sono gestite dall'azienda. Nello Studio sono disponibili solo gli esiti operativi necessari al controllo professionale.",
  );
}

export function canSeeProfessionalNote(scope: Scope, note: ProfessionalNote): boolean {
  return note.visibility === "cliente" || canSeeStudioPrivate(scope);
}
