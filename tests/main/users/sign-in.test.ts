/*
 * Follows accounts from their first password to an open session: signing in, refusals, changing
 * the password, accepting the legal documents and preparing the administrator of a new archive.
 * Sign-ins go through the same channel as any command, but without a session, and what they leave
 * behind is read from the application's data. The later tests call prepareFirstSignIn with chosen
 * settings and then sign in, because its effect shows in which password opens which account and in
 * the file it leaves in the base directory.
 */
import { existsSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { legacyPasswordHash } from "../../../main/passwords";
import { prepareFirstSignIn } from "../../../main/services/users/first-sign-in";
import { ipcChannels, type SessionUser } from "../../../shared/contracts";
import { application, office } from "../../support/requests";

type Application = ReturnType<typeof application>;

const password = "Prima-Password-1";

/**
 * Every account gets the same password as a digest of the old kind, so a test can sign in as any
 * of them and see the digest renewed.
 */
function applicationWithPassword(): Application {
  const users = office().users.map((user) => ({ ...user, passwordHash: legacyPasswordHash(password) }));
  return application({ users });
}

/**
 * There is no session before a sign-in, so this calls the handler itself instead of app.command,
 * which acts as a given user.
 */
function signIn(app: Application, email: string, password: string): Promise<SessionUser> {
  const payload = { email, password };
  return app.handle(ipcChannels.command, { name: "auth.login", payload }) as Promise<SessionUser>;
}

test("a sign-in opens a session and renews an old digest", async () => {
  const app = applicationWithPassword();

  // Spaces around the address and capital letters in it don't count; the password is passed as it
  // is.
  const session = await signIn(app, "  Admin@Telvara.TEST ", password);

  expect(session).toMatchObject({ id: "admin", scope: "company", companyIds: ["company-initial"] });
  expect(session.enabledModules).toEqual([
    "fatture",
    "sdi",
    "pec",
    "cash",
    "controllo",
    "iva",
    "bilancio",
    "ai",
    "support",
  ]);
  // The token alone must be enough for a query, which shows that the session is really open.
  const request = { name: "companies.list", authToken: session.token };
  expect(await app.handle(ipcChannels.query, request)).not.toHaveLength(0);
  // The old digest is replaced during the sign-in, when the password is at hand in clear. The
  // second sign-in below then checks the same password against the new digest, and opens a session
  // with another token.
  expect(app.data.users.find((user) => user.id === "admin")!.passwordHash).toMatch(/^scrypt\$/);
  expect((await signIn(app, "admin@telvara.test", password)).token).not.toBe(session.token);
  expect(app.data.securityEvents[0]).toMatchObject({ action: "auth.login", status: "success" });
  expect(app.data.securityEvents[0]!.userId).toBeUndefined();
});

test("a refused sign-in says why as far as it may", async () => {
  const app = applicationWithPassword();
  await app.command("platform", "user.setActive", { userId: "studio", active: false });

  await expect(signIn(app, " ", password)).rejects.toThrow("Inserisci email e password.");
  // The anchored pattern asks for the whole message, where a plain string would also accept a
  // longer one that contains it.
  await expect(signIn(app, "admin@telvara.test", "altro")).rejects.toThrow(/^Credenziali non valide\.$/);
  // A blocked account with the right password and an unknown address get the same words, so the
  // answer doesn't tell which of the two it was.
  const closed = "Credenziali non valide o account disattivato.";
  await expect(signIn(app, "studio@telvara.test", password)).rejects.toThrow(closed);
  await expect(signIn(app, "nessuno@telvara.test", password)).rejects.toThrow(closed);
});

test("a changed password is the only one that opens the account", async () => {
  const app = applicationWithPassword();
  const change = (currentPassword: string, newPassword: string) =>
    app.command("operator", "auth.changePassword", { currentPassword, newPassword });

  // Both passwords are wrong here, and the complaint is about the length: the new password is
  // judged before the current one is compared.
  await expect(change("sbagliata", "corta")).rejects.toThrow("almeno 12 caratteri");
  await expect(change("sbagliata", "Seconda-Password-2")).rejects.toThrow("Password attuale non corretta.");
  expect(await change(password, "Seconda-Password-2")).toMatchObject({ id: "operator", mustChangePassword: false });

  await expect(signIn(app, "operator@telvara.test", password)).rejects.toThrow("Credenziali non valide.");
  expect(await signIn(app, "operator@telvara.test", "Seconda-Password-2")).toMatchObject({ id: "operator" });
  expect(await app.ask("operator", "legal.documents")).toHaveLength(5);
});

test("every required document must be accepted in its current version", async () => {
  const app = application();
  const required = app.data.legalDocuments.filter((document) => document.required);
  const acceptances = required.map(({ id, version }) => ({ documentId: id, version }));
  const accept = (given: typeof acceptances) =>
    app.command("operator", "legal.accept", { acceptances: given, telemetryEnabled: true });

  // Leaving out the first required document is refused by its title. An older version of all of
  // them counts as no acceptance either.
  await expect(accept(acceptances.slice(1))).rejects.toThrow(`documento obbligatorio: ${required[0]!.title}.`);
  await expect(accept(acceptances.map((given) => ({ ...given, version: "0.9" })))).rejects.toThrow("obbligatorio");

  // Accepting twice must not add a second set: the session still has one acceptance for each
  // required document.
  await accept(acceptances);
  const session = await accept(acceptances);
  expect(session.legalAcceptances).toHaveLength(required.length);
  expect(session.legalAcceptances[0]).toMatchObject({ source: "desktop", appVersion: "1.0.0" });
  expect(session.privacyPreferences.telemetryEnabled).toBe(true);
});

test("the administrator of a new archive finds his password in a file until he changes it", async () => {
  const app = application();
  const path = join(app.store.getBaseDir(), "primo-accesso.txt");
  // The spy catches what is written to the terminal: it must name the file, but never show the
  // password itself.
  const terminal = vi.spyOn(console, "warn").mockReturnValue();

  await prepareFirstSignIn(app.store, { TELVARA_ADMIN_EMAIL: "capo@azienda.it" });

  // The file has the address and the password on lines of their own; the first element of the
  // match, the whole text, is skipped.
  const [, email, first] = /Email: (.*)\nPassword: (.*)\n/.exec(readFileSync(path, "utf8"))!;
  expect(email).toBe("capo@azienda.it");
  // 0o600 lets the owner alone read and write. Windows has no such permission bits, so the check
  // is left out there.
  if (process.platform !== "win32") expect(statSync(path).mode & 0o777).toBe(0o600);
  expect(terminal.mock.calls.flat().join()).toContain(path);
  expect(terminal.mock.calls.flat().join()).not.toContain(first);

  expect(await signIn(app, email!, first!)).toMatchObject({ mustChangePassword: true });
  // The account has a password by now, so this setting comes too late: the one from the file is
  // still accepted as the current password below.
  await prepareFirstSignIn(app.store, { TELVARA_ADMIN_PASSWORD: "Ignorata-Perche-Tardi-1" });
  const own = "Password-Sua-2";
  const change = (currentPassword: string, newPassword: string) =>
    app.command("user-admin", "auth.changePassword", { currentPassword, newPassword });
  // The first save fails. The file must survive that, since the new password has not reached the
  // disk.
  vi.spyOn(app.store, "save").mockRejectedValueOnce(new Error("Disco pieno."));
  await expect(change(first!, own)).rejects.toThrow("Disco pieno.");
  expect(existsSync(path)).toBe(true);
  // The failed attempt has already put the new password into the data in memory, so it is the
  // current one here. This save succeeds, and just then the file goes.
  await change(own, own);
  expect(existsSync(path)).toBe(false);
  await prepareFirstSignIn(app.store, {});
  expect(await signIn(app, email!, own)).toMatchObject({ mustChangePassword: false });
});

test("a password that the program has made up is temporary in older archives, too; a configured one is not", async () => {
  const app = applicationWithPassword();
  const path = join(app.store.getBaseDir(), "primo-accesso.txt");
  // The file's presence is what marks the password as made up; its content doesn't matter, so an
  // empty one will do. The account must then change a password it has long been using.
  writeFileSync(path, "");
  await prepareFirstSignIn(app.store, {});
  expect(await signIn(app, "admin@telvara.local", password)).toMatchObject({ mustChangePassword: true });

  const next = application();
  await prepareFirstSignIn(next.store, { TELVARA_ADMIN_PASSWORD: password });
  expect(existsSync(path)).toBe(false);
  expect((await signIn(next, "admin@telvara.local", password)).mustChangePassword).toBeFalsy();
});

test("accounts without a password open once a setting gives them one", async () => {
  const app = application();

  await prepareFirstSignIn(app.store, { TELVARA_ADMIN_PASSWORD: password });
  // An empty password is refused as missing input, so an account that has no password can't be
  // opened by giving none.
  await expect(signIn(app, "studio@telvara.test", "")).rejects.toThrow("Inserisci email e password.");
  // The administrator's setting reaches his account alone. The others stay closed until
  // TELVARA_MIGRATED_PASSWORD gives them one.
  await expect(signIn(app, "studio@telvara.test", password)).rejects.toThrow("Credenziali non valide.");
  expect(await signIn(app, "admin@telvara.local", password)).toMatchObject({ scope: "platform" });

  await prepareFirstSignIn(app.store, { TELVARA_MIGRATED_PASSWORD: "Per-Tutti-Gli-Altri" });
  expect(await signIn(app, "studio@telvara.test", "Per-Tutti-Gli-Altri")).toMatchObject({ id: "studio" });
});
