import { hasSupportOperatorRole } from "./authorization";
import type { AreaModule, Role, RoleId, SessionUser, UserAccount } from "./contracts";

/** Every area of the application, in the order in which it is shown. */
const allModules: readonly AreaModule[] = [
  "fatture",
  "sdi",
  "pec",
  "cash",
  "contabilita",
  "controllo",
  "iva",
  "bilancio",
  "studio",
  "ai",
  "support",
];

/** The areas that a role opens; the platform opens all by itself, and roles made by administrators open none. */
const modulesOfRole: Record<Exclude<RoleId, "role-platform">, AreaModule[]> = {
  "role-customer-care": ["support"],
  "role-customer-care-manager": ["support"],
  "role-studio": ["fatture", "cash", "contabilita", "controllo", "iva", "bilancio", "studio", "ai"],
  "role-accountant": ["fatture", "cash", "contabilita", "controllo", "iva", "bilancio", "ai"],
  "role-admin": ["fatture", "sdi", "pec", "cash", "controllo", "iva", "bilancio", "ai"],
  "role-operator": ["fatture"],
};

type Address = Pick<UserAccount, "email">;

function isSameAddress(one: Address, other: Address): boolean {
  return one.email.trim().toLowerCase() === other.email.trim().toLowerCase();
}

/**
 * Why an account can't get an address; nothing when it can, or has it already. Whoever signs in is found by his address: a
 * second account with the same one would keep the first out.
 */
export function addressRefusal(users: UserAccount[], account: Address, before?: Address): string | undefined {
  if (before && isSameAddress(account, before)) return undefined;
  const owner = users.find((user) => isSameAddress(user, account));
  return owner && `Questa email e gia quella di ${owner.fullName}.`;
}

type AccountRights = Pick<UserAccount, "scope" | "roleIds">;

/** The areas that the roles of an account open by themselves; the platform opens all. */
export function roleModules(user: AccountRights): AreaModule[] {
  if (user.scope === "platform") return [...allModules];
  const granted = Object.entries(modulesOfRole).filter(([roleId]) => user.roleIds.includes(roleId));
  return [...new Set(granted.flatMap(([, modules]) => modules))];
}

/** The areas an account may use: customer care sees its desk alone, everybody else can ask it for help. */
export function enabledModulesForUser(user: AccountRights): AreaModule[] {
  if (user.scope !== "platform" && hasSupportOperatorRole(user.roleIds)) return ["support"];
  return [...new Set([...roleModules(user), "support" as const])];
}

/** The signed-in user as both processes see him: a copy, which later changes to the account do not reach. */
export function createSessionUser(data: { roles: Role[] }, user: UserAccount): SessionUser {
  const roles = data.roles.filter((role) => user.roleIds.includes(role.id));
  return {
    id: user.id,
    // Given when the session is registered.
    token: "",
    email: user.email,
    fullName: user.fullName,
    scope: user.scope,
    companyIds: [...user.companyIds],
    roleIds: [...user.roleIds],
    permissionCodes: [...new Set(roles.flatMap((role) => role.permissionCodes))],
    enabledModules: enabledModulesForUser(user),
    mustChangePassword: user.mustChangePassword,
    legalAcceptances: (user.legalAcceptances ?? []).map((acceptance) => ({ ...acceptance })),
    privacyPreferences: { ...(user.privacyPreferences ?? { telemetryEnabled: false, updatedAt: "" }) },
  };
}
