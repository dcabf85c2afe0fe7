import type { AiOperationalRole, PermissionCode, RoleId, Scope, WorkProfile } from "./contracts";

// What a session's roles allow, beyond single requests. Without a session nothing is allowed.

export function hasRole(session: Scope | undefined, ...roleIds: RoleId[]): boolean {
  return roleIds.some((roleId) => session?.roleIds.includes(roleId));
}

export function hasSupportOperatorRole(roleIds: string[]): boolean {
  return roleIds.includes("role-customer-care") || hasSupportSupervisorRole(roleIds);
}

function hasSupportSupervisorRole(roleIds: string[]): boolean {
  return roleIds.includes("role-customer-care-manager");
}

/** Customer care holds its two permissions by role, whatever the role records list. */
export function sessionHasPermission(session: Scope | undefined, permission: PermissionCode): boolean {
  if (!session) return false;
  if (session.scope === "platform" || session.permissionCodes.includes(permission)) return true;
  if (permission === "support:manage") return hasSupportOperatorRole(session.roleIds);
  if (permission === "support:supervise") return hasSupportSupervisorRole(session.roleIds);
  return false;
}

/** Accountants and firms, who keep the books of others. */
export function isProfessionalUser(session: Scope | undefined): boolean {
  return session?.scope === "company" && hasRole(session, "role-accountant", "role-studio");
}

/** Professionals see what is kept from their clients. */
export function canSeeStudioPrivate(session: Scope | undefined): boolean {
  return session?.scope === "platform" || isProfessionalUser(session);
}

export function canManageKanbanWorkflow(session: Scope | undefined): boolean {
  return (
    canSeeStudioPrivate(session) || hasRole(session, "role-admin") || sessionHasPermission(session, "accounting:manage")
  );
}

/** Whose work a user does: it decides what he is shown first. */
export function workProfile(scope: Scope): WorkProfile {
  if (scope.scope === "platform") return "amministratore";
  if (hasRole(scope, "role-studio")) return "commercialista";
  const keepsBooks = hasRole(scope, "role-accountant") || sessionHasPermission(scope, "accounting:manage");
  return keepsBooks ? "contabile" : "cliente";
}

/** How the assistant names whom it speaks to. */
export const aiRoleNames: Record<AiOperationalRole, string> = {
  cliente: "Cliente",
  admin_azienda: "Admin azienda",
  contabile: "Contabile",
  commercialista: "Commercialista / Studio",
  super_admin: "Super Admin",
};
