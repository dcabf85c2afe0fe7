/*
 * Lists, creates, changes, blocks and deletes accounts and resets their passwords. Listing,
 * blocking and deleting work on the data they are handed; the two functions that can set a
 * password get the services, digest it first, change the draft in one mutation and then drop the
 * first sign-in file, which matters only for the built-in administrator. Accounts are returned
 * through blanked(), and changes that could cost the platform its last active super admin are
 * refused before the draft is touched.
 */
import { randomUUID } from "node:crypto";
import { addressRefusal } from "../../../shared/auth";
import type { Commands, Role, Scope, Snapshot, UserAccount, UserReference } from "../../../shared/contracts";
import { filledText } from "../../../shared/text";
import { generateTemporaryPassword, hashPassword } from "../../passwords";
import { putRecord, reading, recordById } from "../../storage/draft";
import type { AppServices } from "../app-services";
import { isActiveSuperAdmin } from "../common/access";
import { requireUserAccount } from "../common/company-scope";
import { forgetFirstSignIn } from "./first-sign-in";

/** The digest of a password never leaves the main process. */
export function blanked(user: UserAccount): UserAccount {
  // A copy, so that the stored account keeps its digest.
  return { ...user, passwordHash: "" };
}

/** Company users see their colleagues, never the platform's own accounts. */
export function listUsers(data: Snapshot, scope: Scope): UserAccount[] {
  return data.users.filter((user) => scope.scope === "platform" || isColleague(user, scope)).map(blanked);
}

function isColleague(user: UserAccount, scope: Scope): boolean {
  // One shared company is enough. A platform account stays hidden even if it shares one.
  return user.scope === "company" && user.companyIds.some((companyId) => scope.companyIds.includes(companyId));
}

export function listRoles(data: Snapshot, scope: Scope): Role[] {
  return data.roles.filter((role) => scope.scope === "platform" || role.id !== "role-platform");
}

type AccountPayload = Commands["user.upsert"]["payload"];

/**
 * Creates an account, or changes what the request names of the one with its `id`. Whoever gets a password here must
 * replace it at sign-in.
 */
export async function upsertUser({ store }: AppServices, scope: Scope, payload: AccountPayload): Promise<UserAccount> {
  // The digest is taken out of the fields, because an account that was handed out blanked and
  // comes back in the payload would otherwise overwrite the stored one.
  const { id: givenId, password, passwordHash: _digest, ...fields } = payload;
  const id = givenId?.trim();
  // A password of spaces alone counts as none; any other is digested untrimmed, just as login
  // verifies it.
  const access = password?.trim()
    ? { passwordHash: await hashPassword(password), mustChangePassword: true }
    : undefined;

  const stored = await store.mutate((draft) => {
    const existing = reading(recordById(draft.users, id));
    // Later parts win: a payload with only a new fullName keeps the stored email and roles. An id
    // that is not found creates an account under that id.
    const account = { ...(existing ?? newAccount(id)), ...named(fields), ...access };
    validateAccount(draft, account);
    const refusal = addressRefusal(reading(draft.users), account, existing);
    if (refusal) throw new Error(refusal);
    if (!existing && !access) throw new Error("Imposta una password temporanea per il nuovo utente.");
    if (existing?.active && !account.active) ensureUserCanBeDisabled(draft, existing, scope.id);
    // An account can also stop being a super admin while it stays active, which the line above
    // does not catch. Both checks must come before putRecord, as they count the accounts as they
    // were.
    if (existing && !isActiveSuperAdmin(account)) ensureSuperAdminStays(draft, existing);
    return blanked(putRecord(draft.users, account));
  });
  if (access) await forgetFirstSignIn(store, stored.id);
  return stored;
}

function newAccount(id: string | undefined): UserAccount {
  const nobody = { email: "", fullName: "", companyIds: [], roleIds: [], passwordHash: "" };
  // The empty lists and texts do not pass validateAccount, so the request has to fill them.
  return { id: id || randomUUID(), ...nobody, scope: "company", active: true };
}

function named<Fields extends object>(fields: Fields): Partial<Fields> {
  // Spreading an undefined value would wipe the stored one. False, null and empty texts are kept
  // as real changes.
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as Partial<Fields>;
}

function validateAccount(data: Snapshot, { email, fullName, companyIds, roleIds }: UserAccount): void {
  if (!filledText(email)) throw new Error("Email utente obbligatoria.");
  if (!filledText(fullName)) throw new Error("Nome utente obbligatorio.");
  if (companyIds.length === 0) throw new Error("Associa l'utente ad almeno una azienda.");
  if (roleIds.length === 0) throw new Error("Assegna almeno un ruolo all'utente.");
  const unknownCompany = companyIds.find((companyId) => !recordById(data.companies, companyId));
  if (unknownCompany !== undefined) throw new Error(`Azienda non trovata per utente: ${unknownCompany}.`);
  const unknownRole = roleIds.find((roleId) => !recordById(data.roles, roleId));
  if (unknownRole !== undefined) throw new Error(`Ruolo non trovato per utente: ${unknownRole}.`);
}

export function setUserActive(draft: Snapshot, scope: Scope, request: UserReference & { active: boolean }) {
  const user = requireUserAccount(draft, request.userId);
  if (!request.active) ensureUserCanBeDisabled(draft, user, scope.id);
  user.active = request.active;
  return blanked(user);
}

export function deleteUser(draft: Snapshot, scope: Scope, { userId }: UserReference) {
  // The account must be found before the splice: with an index of -1 it would remove the last user
  // of the list.
  ensureUserCanBeDisabled(draft, requireUserAccount(draft, userId), scope.id);
  draft.users.splice(
    reading(draft.users).findIndex((user) => user.id === userId),
    1,
  );
  return { userId };
}

/** Nobody locks himself out. */
function ensureUserCanBeDisabled(data: Snapshot, user: UserAccount, currentUserId: string): void {
  if (user.id === currentUserId) {
    throw new Error("Non puoi bloccare o eliminare l'account con cui sei collegato.");
  }
  ensureSuperAdminStays(data, user);
}

/** Somebody must always be able to manage the platform when this account no longer does. */
function ensureSuperAdminStays(data: Snapshot, user: UserAccount): void {
  // The count includes the account itself, so 1 means that nobody else is left, while with 2 one
  // may go. Accounts that are no active super admins pass without a count.
  if (isActiveSuperAdmin(user) && reading(data.users).filter(isActiveSuperAdmin).length <= 1) {
    throw new Error("Non puoi bloccare o eliminare l'ultimo super admin attivo.");
  }
}

/** Gives an account a password that the administrator reads once, and opens it again when it was blocked. */
export async function resetUserPassword({ store }: AppServices, _scope: Scope, { userId }: UserReference) {
  const temporaryPassword = generateTemporaryPassword();
  const passwordHash = await hashPassword(temporaryPassword);
  const user = await store.mutate((draft) => {
    const account = requireUserAccount(draft, userId);
    Object.assign(account, { passwordHash, mustChangePassword: true, active: true });
    return blanked(account);
  });
  // Comes after the mutation, so that a failed reset leaves the file with the still valid password
  // in place.
  await forgetFirstSignIn(store, userId);
  return { user, temporaryPassword };
}
