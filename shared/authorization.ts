import type { Scope } from "./contracts";

export const SUPPORT_OPERATOR_ROLE_IDS: readonly string[] = ["role-customer-care", "role-customer-care-manager"];

export function hasSupportOperatorRole(roleIds: string[] = []): boolean {
  return roleIds.some((roleId) => SUPPORT_OPERATOR_ROLE_IDS.includes(roleId));
}

export function hasSupportSupervisorRole(roleIds: string[] = []): boolean {
  return roleIds.includes("role-customer-care-manager");
}

/**
 * Customer care holds its two permissions by role, whatever the role records list. The central server may leave empty
 * lists out of a session.
 */
export function sessionHasPermission(session: Scope | undefined, permission: string): boolean {
  if (!session) return false;
  if (session.scope === "platform" || session.permissionCodes?.includes(permission)) return true;
  if (permission === "support:manage") return hasSupportOperatorRole(session.roleIds);
  if (permission === "support:supervise") return hasSupportSupervisorRole(session.roleIds);
  return false;
}
