import { access, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Snapshot, UserAccount } from "../../../shared/contracts";
import { generateTemporaryPassword, legacyPasswordHash } from "../../passwords";
import type { DataStore } from "../../storage/data-store";
import { recordById } from "../../storage/draft";
import { createSeedData } from "../../storage/seed";
import { isActiveSuperAdmin } from "../common/access";
import { requireUserAccount } from "../common/company-scope";

const administratorId = "user-admin";

/** The accounts that an installation sets up by itself, from the environment. */
interface AccountSettings {
  TELVARA_ADMIN_EMAIL?: string;
  TELVARA_ADMIN_PASSWORD?: string;
  TELVARA_MIGRATED_PASSWORD?: string;
}

/**
 * Gives a password to the accounts of the local archive that have none: the administrator of a new archive, accounts
 * of an older one. Without a configured password the administrator gets a random one, which a file tells him until he
 * has one of his own. Never to be called on the central server's archive, whose passwords are kept by the server.
 */
export async function prepareFirstSignIn(store: DataStore, settings: AccountSettings): Promise<void> {
  if (!(await store.load()).users.some(mayGetIn)) await store.mutate(openAdministrator);
  const { users } = await store.load();
  const administratorEmail = settings.TELVARA_ADMIN_EMAIL?.trim();
  const configured = settings.TELVARA_ADMIN_PASSWORD;
  const passwords = new Map<string, string>();
  for (const { id, email } of users.filter((user) => !user.passwordHash)) {
    const password =
      id === administratorId
        ? configured || (await announcePassword(store, administratorEmail || email))
        : settings.TELVARA_MIGRATED_PASSWORD;
    if (password) passwords.set(id, password);
  }
  // A file that an earlier archive has left behind tells nothing of this one.
  if (configured && passwords.has(administratorId)) await forgetFirstSignIn(store, administratorId);
  const isAnnounced = (await firstPasswordFile(store)) !== undefined;

  await store.mutate((draft) => {
    for (const [userId, password] of passwords) {
      const user = requireUserAccount(draft, userId);
      user.passwordHash = legacyPasswordHash(password);
      if (userId === administratorId && administratorEmail) user.email = administratorEmail;
    }
    const administrator = recordById(draft.users, administratorId);
    if (isAnnounced && administrator) administrator.mustChangePassword = true;
  });
}

/** Whoever lets the others in has a password, or is about to get one. */
function mayGetIn(user: UserAccount): boolean {
  return isActiveSuperAdmin(user) && (user.id === administratorId || Boolean(user.passwordHash));
}

/** An archive made from an export has no passwords, and one from a company's export no administrator: it gets a new one's. */
function openAdministrator(draft: Snapshot): void {
  const administrator = createSeedData().users[0]!;
  const { scope, roleIds, active } = administrator;
  const existing = recordById(draft.users, administratorId);
  if (existing) Object.assign(existing, { scope, roleIds, active });
  else draft.users.unshift({ ...administrator, companyIds: draft.companies.map(({ id }) => id) });
}

/** The file with the administrator's first password, as long as it exists. */
export async function firstPasswordFile(store: DataStore): Promise<string | undefined> {
  const path = announcementPath(store);
  return access(path).then(
    () => path,
    () => undefined,
  );
}

/** The file is of no use once the administrator has another password. */
export async function forgetFirstSignIn(store: DataStore, userId: string): Promise<void> {
  if (userId !== administratorId) return;
  const path = announcementPath(store);
  await rm(path, { force: true }).catch((error) => console.warn(`Elimina il file ${path}:`, error));
}

async function announcePassword(store: DataStore, email: string): Promise<string> {
  const password = generateTemporaryPassword();
  const path = announcementPath(store);
  await rm(path, { force: true });
  await writeFile(path, `Primo accesso a Telvara\n\nEmail: ${email}\nPassword: ${password}\n`, {
    flag: "wx",
    mode: 0o600,
  });
  console.warn(`Primo accesso: email e password dell'amministratore si trovano in ${path}`);
  return password;
}

function announcementPath(store: DataStore): string {
  return join(store.getBaseDir(), "primo-accesso.txt");
}
