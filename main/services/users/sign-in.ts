/*
 * Signs users in against the stored accounts, changes their own passwords and records the legal
 * documents they accept; each path ends in a session user built from the changed draft. Login and
 * password change go in two steps: they read the account and do the slow digest work, then look
 * the account up again inside the mutation and go on only if its digest is still the one they
 * checked. Accepting documents needs no digest and works directly on the draft.
 */
import { createSessionUser } from "../../../shared/auth";
import type { AcceptedDocument, Scope, SessionUser, Snapshot } from "../../../shared/contracts";
import { validateNewPassword } from "../../../shared/password-policy";
import { hashPassword, isCurrentDigest, verifyPassword } from "../../passwords";
import type { DataStore } from "../../storage/data-store";
import { recordById } from "../../storage/draft";
import { requireUserAccount } from "../common/company-scope";
import { forgetFirstSignIn } from "./first-sign-in";

// The local archive signs its users in itself; the central server does it for its own. Passwords are checked and
// digested before the document is changed, so that nobody waits for them.

export async function login(store: DataStore, email: string, password: string): Promise<SessionUser> {
  const address = email?.trim().toLowerCase();
  if (!address || !password) throw new Error("Inserisci email e password.");

  const { users } = await store.load();
  const account = users.find((user) => user.email?.toLowerCase() === address);
  if (!account?.active) throw new Error("Credenziali non valide o account disattivato.");
  if (!(await verifyPassword(password, account.passwordHash))) throw new Error("Credenziali non valide.");
  // The plain password is at hand only now, so a digest that is no longer current is replaced
  // during the login; a current one is carried over as it is.
  const passwordHash = isCurrentDigest(account.passwordHash) ? account.passwordHash : await hashPassword(password);

  return store.mutate((draft) => {
    const user = recordById(draft.users, account.id);
    if (!user?.active) throw new Error("Credenziali non valide o account disattivato.");
    // The password may have been changed while it was being verified. Going on would accept the
    // former one and write its digest back over the new one.
    if (user.passwordHash !== account.passwordHash) throw new Error("Credenziali non valide.");
    user.passwordHash = passwordHash;
    user.lastLoginAt = new Date().toISOString();
    return createSessionUser(draft, user);
  });
}

export async function changePassword(
  store: DataStore,
  scope: Scope,
  currentPassword: string,
  newPassword: string,
): Promise<SessionUser> {
  validateNewPassword(newPassword);
  const account = requireUserAccount(await store.load(), scope.id);
  if (!(await verifyPassword(currentPassword, account.passwordHash))) throw new Error("Password attuale non corretta.");
  const passwordHash = await hashPassword(newPassword);

  const session = await store.mutate((draft) => {
    const user = requireUserAccount(draft, scope.id);
    if (user.passwordHash !== account.passwordHash) throw new Error("Password attuale non corretta.");
    user.passwordHash = passwordHash;
    user.mustChangePassword = false;
    user.lastLoginAt = new Date().toISOString();
    return createSessionUser(draft, user);
  });
  // The file goes only when the new password is safe.
  await store.save();
  await forgetFirstSignIn(store, scope.id);
  return session;
}

/** Records what a user has accepted. Every required document must be there in its current version. */
export function acceptLegalDocuments(
  draft: Snapshot,
  scope: Scope,
  acceptances: AcceptedDocument[],
  telemetryEnabled: boolean,
  appVersion: string,
): SessionUser {
  const user = requireUserAccount(draft, scope.id);
  // The version must match exactly: if a required document stands at version 2, an acceptance of
  // version 1 leaves it missing. Optional documents are never asked for.
  const missing = draft.legalDocuments.find(
    ({ required, id, version }) =>
      required && !acceptances.some((accepted) => accepted.documentId === id && accepted.version === version),
  );
  if (missing) throw new Error(`Devi confermare il documento obbligatorio: ${missing.title}.`);

  const now = new Date().toISOString();
  // Only acceptances of documents that have left the archive are kept. For present documents the
  // request replaces what was stored, so an optional one that it leaves out is no longer accepted.
  const ofFormerDocuments = (user.legalAcceptances ?? []).filter(
    ({ documentId }) => !recordById(draft.legalDocuments, documentId),
  );
  const given = acceptances.map(({ documentId, version }) => ({
    documentId,
    version,
    acceptedAt: now,
    source: "desktop" as const,
    appVersion,
  }));
  user.legalAcceptances = [...ofFormerDocuments, ...given];
  user.privacyPreferences = { telemetryEnabled, updatedAt: now };
  return createSessionUser(draft, user);
}
