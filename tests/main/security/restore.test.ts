/*
 * Puts backups and exports in the place of an archive and opens them with a real JsonDataStore.
 * Every test gets its own temporary folder, whose data path is shared through the two variables
 * set before it. Each copies a file made by a command or service over that path and then loads it,
 * so the result comes from disk and not from the store that made the file. The last test goes on
 * to sign in, since an export carries no passwords.
 */
import { cp, mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { createArchive } from "../../../bench/archive";
import { AppServices } from "../../../main/services/app-services";
import { createSecurityBackup } from "../../../main/services/security/security";
import { prepareFirstSignIn } from "../../../main/services/users/first-sign-in";
import { login } from "../../../main/services/users/sign-in";
import { resetUserPassword } from "../../../main/services/users/users";
import { documentText } from "../../../main/storage/document-text";
import { JsonDataStore } from "../../../main/storage/json-data-store";
import { replaceFile } from "../../../main/stored-files";
import { application, desktop } from "../../support/requests";

// What is put in the place of a new installation's archive is opened as if it had always been there.

const encryption = { algorithm: "test", name: "Chiave di prova", key: new Uint8Array(32).fill(7) };
const otherComputer = { ...encryption, key: new Uint8Array(32).fill(8) };
const busyFirm = createArchive({ companies: 20, invoices: 2000, movements: 6000 });

let installation: string;
let path: string;

beforeEach(async () => {
  installation = await mkdtemp(join(tmpdir(), "telvara-restore-"));
  path = join(installation, "telvara-data.json");
});

afterEach(() => rm(installation, { recursive: true }));

/**
 * Closes the store before returning, so that the folder can be removed afterwards without an open
 * store on it.
 */
async function opened(key: typeof encryption) {
  const store = new JsonDataStore(path, key);
  const document = await store.load();
  await store.close();
  return document;
}

test("a backup takes the archive back to its moment, whatever lies beside it after a crash", async () => {
  await replaceFile(path, documentText(busyFirm));
  const store = new JsonDataStore(path, encryption);
  // The comparison is with the loaded document rather than with busyFirm, so whatever loading adds
  // stands on both sides.
  const then = await store.load();
  const backup = await createSecurityBackup(new AppServices(store, desktop()));
  await store.mutate((draft) => {
    // Without this the saved archive would equal the backup, and the copy below would prove
    // nothing.
    draft.invoices.length = 0;
  });
  await store.save();

  await cp(backup.path, path);
  expect(await opened(encryption)).toEqual(then);
});

test("the platform's export opens on any computer, without passwords", async () => {
  const { users } = application().data;
  // The hashes are planted here, while the expected users further down are those from before the
  // planting.
  const app = application({ ...busyFirm, users: users.map((user) => ({ ...user, passwordHash: "segreto" })) });
  const { path: file } = await app.command("platform", "security.exportData");

  await cp(file, path);
  const { securitySettings: _, securityEvents: __, ...found } = await opened(otherComputer);
  expect(found).toMatchObject({ invoices: busyFirm.invoices, movements: busyFirm.movements, users });
});

test("whoever starts a company's export gets in as in a new archive, and lets the others in", async () => {
  const app = application({ ...busyFirm, users: application().data.users });
  const { path: file } = await app.command("admin", "security.exportData");
  await cp(file, path);
  const store = new JsonDataStore(path, otherComputer);
  const password = "Prima-Password-1";
  // Has to come before the first login: the exported users have no password that could be used.
  await prepareFirstSignIn(store, { TELVARA_ADMIN_EMAIL: "admin@telvara.test", TELVARA_ADMIN_PASSWORD: password });
  const { users, companies } = await store.load();
  expect(users.map(({ id }) => id)).toEqual(["user-admin", "admin", "accountant", "operator", "studio", "support"]);

  const session = await login(store, "admin@telvara.test", password);
  expect(session).toMatchObject({ scope: "platform", companyIds: companies.map(({ id }) => id) });
  const services = new AppServices(store, desktop());
  // The operator cannot sign in until the platform session gives him a temporary password, which
  // the next line uses.
  const { temporaryPassword } = await resetUserPassword(services, session, { userId: "operator" });
  expect(await login(store, "operator@telvara.test", temporaryPassword)).toMatchObject({ id: "operator" });
  await store.close();
});
