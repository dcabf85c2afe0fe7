import { randomUUID } from "node:crypto";
import type { Commands, Role, Scope, Snapshot, UserAccount } from "../../../shared/contracts";
import { generateTemporaryPassword, hashPassword } from "../../passwords";
import { reading, recordById } from "../../storage/draft";
import type { AppServices } from "../app-services";
import { requireUserAccount } from "../common/company-scope";
import { forgetFirstSignIn } from "./first-sign-in";

/** The digest of a password never leaves the main process. */
export function blanked(user: UserAccount): UserAccount {
  return { ...user, passwordHash: "" };
}

/** Company users see their colleagues, never the platform's own accounts. */
export function listUsers(data: Snapshot, scope: Scope): UserAccount[] {
  return data.users.filter((user) => scope.scope === "platform" || isColleague(user, scope)).map(blanked);
}

export function isColleague(user: UserAccount, scope: Scope): boolean {
  return user.scope === "company" && user.companyIds.some((companyId) => scope.companyIds.includes(companyId));
}

export function listRoles(data: Snapshot, scope: Scope): Role[] {
  return data.roles.filter((role) => scope.scope === "platform" || role.id !== "role-platform");
}

type AccountPayload = Commands["user.upsert"]["payload"];

/** Creates an account, or changes the one named by `id`. Whoever gets a password here must replace it at sign-in. */
export async function upsertUser({ store }: AppServices, _scope: Scope, payload: AccountPayload): Promise<UserAccount> {
  if (!payload.email?.trim()) throw new Error("Email utente obbligatoria.");
  if (!payload.fullName?.trim()) throw new Error("Nome utente obbligatorio.");
  const { id: givenId, password, passwordHash: _digest, ...fields } = payload;
  const id = givenId?.trim();
  const passwordHash = password?.trim() ? await hashPassword(password) : undefined;

  const account = await store.mutate((draft) => {
    assertKnownAssignments(draft, payload);
    const existing = recordById(draft.users, id);
    if (existing) {
      Object.assign(existing, fields, passwordHash && { passwordHash, mustChangePassword: true });
      return blanked(existing);
    }
    if (!passwordHash) throw new Error("Imposta una password temporanea per il nuovo utente.");
    const created = { id: id || randomUUID(), ...fields, passwordHash, mustChangePassword: true };
    draft.users.unshift(created);
    return blanked(created);
  });
  if (passwordHash) await forgetFirstSignIn(store, account.id);
  return account;
}

function assertKnownAssignments(data: Snapshot, { companyIds, roleIds }: AccountPayload): void {
  if (!companyIds?.length) throw new Error("Associa l'utente ad almeno una azienda.");
  if (!roleIds?.length) throw new Error("Assegna almeno un ruolo all'utente.");
  const unknownCompany = companyIds.find((companyId) => !recordById(data.companies, companyId));
  if (unknownCompany !== undefined) throw new Error(`Azienda non trovata per utente: ${unknownCompany}.`);
  const unknownRole = roleIds.find((roleId) => !recordById(data.roles, roleId));
  if (unknownRole !== undefined) throw new Error(`Ruolo non trovato per utente: ${unknownRole}.`);
}

export function setUserActive(draft: Snapshot, scope: Scope, request: { userId: string; active: boolean }) {
  const user = requireUserAccount(draft, request.userId);
  if (!request.active) ensureUserCanBeDisabled(draft, user, scope.id);
  user.active = request.active;
  return blanked(user);
}

export function deleteUser(draft: Snapshot, scope: Scope, { userId }: { userId: string }) {
  ensureUserCanBeDisabled(draft, requireUserAccount(draft, userId), scope.id);
  draft.users.splice(
    reading(draft.users).findIndex((user) => user.id === userId),
    1,
  );
  return { userId };
}

/** Nobody locks himself out, and one platform administrator always stays. */
function ensureUserCanBeDisabled(data: Snapshot, user: UserAccount, currentUserId: string): void {
  if (user.id === currentUserId) {
    throw new Error("Non puoi bloccare o eliminare l'account con cui sei collegato.");
  }
  if (isActiveSuperAdmin(user) && reading(data.users).filter(isActiveSuperAdmin).length <= 1) {
    throw new Error("Non puoi bloccare o eliminare l'ultimo super admin attivo.");
  }
}

function isActiveSuperAdmin(user: UserAccount): boolean {
  return user.active && user.scope === "platform" && user.roleIds.includes("role-platform");
}

/** Gives an account a password that the administrator reads once, and opens it again when it was blocked. */
export async function resetUserPassword({ store }: AppServices, _scope: Scope, { userId }: { userId: string }) {
  const temporaryPassword = generateTemporaryPassword();
  const passwordHash = await hashPassword(temporaryPassword);
  const user = await store.mutate((draft) => {
    const account = requireUserAccount(draft, userId);
    Object.assign(account, { passwordHash, mustChangePassword: true, active: true });
    return blanked(account);
  });
  await forgetFirstSignIn(store, userId);
  return { user, temporaryPassword };
}
