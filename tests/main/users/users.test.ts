/*
 * Exercises the management of accounts: who sees whom, what creating and editing require, and
 * which changes are refused because they would shut administrators out. Commands are sent in the
 * name of a user id, and the effect is read both from the answer, where the digest is blank, and
 * from the stored account. Most tests start from one complete newcomer and change a few fields, so
 * that a refusal or a difference can be put down to those fields.
 */
import { expect, test } from "vitest";
import type { Commands, UserAccount } from "../../../shared/contracts";
import { application } from "../../support/requests";

type Upsert = Commands["user.upsert"]["payload"];

/**
 * Complete and valid as it stands, and without an id: sent unchanged, it creates an account.
 */
const newcomer: Upsert = {
  email: "nuova@telvara.test",
  fullName: "Nuova Collega",
  scope: "company",
  companyIds: ["company-initial"],
  roleIds: ["role-operator"],
  active: true,
  password: "provvisoria",
};

/**
 * Takes the data from the application at the time of the call, so it has to be called again after
 * a command to see the new state.
 */
function stored({ data }: ReturnType<typeof application>, id: string): UserAccount {
  return data.users.find((user) => user.id === id)!;
}

test("company users see their colleagues only, and nobody sees a digest", async () => {
  const app = application();
  // A colleague of another company, whom the operator must not find in his list.
  await app.command("platform", "user.upsert", { ...newcomer, companyIds: ["company-other"] });

  const seen = await app.ask("operator", "users.list");
  // Besides the newcomer, the accounts "platform" and "user-admin" are missing too: a company user
  // doesn't see those who run the platform.
  expect(seen.map((user) => user.id)).toEqual(["admin", "accountant", "operator", "studio", "support"]);
  const all = await app.ask("platform", "users.list");
  expect(all).toHaveLength(app.data.users.length);
  expect(all.every((user) => user.passwordHash === "")).toBe(true);
  expect((await app.ask("admin", "roles.list")).map((role) => role.id)).not.toContain("role-platform");
});

test("an account is created with a password that must be replaced, and refused when it lacks something", async () => {
  const app = application();
  // Kept to compare by identity after the refusals: the very same array must still be there, so
  // not even an equal copy has been stored.
  const before = app.data.users;
  // Each row spoils one field of a valid account, so the message can have no other cause. The
  // address of the administrator is recognised in spite of its space and its capital letter.
  const refusals: [Partial<Upsert>, string][] = [
    [{ email: " " }, "Email utente obbligatoria."],
    [{ fullName: "" }, "Nome utente obbligatorio."],
    [{ companyIds: [] }, "Associa l'utente ad almeno una azienda."],
    [{ roleIds: [] }, "Assegna almeno un ruolo all'utente."],
    [{ companyIds: ["company-initial", "nessuna"] }, "Azienda non trovata per utente: nessuna."],
    [{ roleIds: ["nessuno"] }, "Ruolo non trovato per utente: nessuno."],
    [{ email: " Admin@Telvara.test" }, "Questa email e gia quella di Utente admin."],
    [{ password: "  " }, "Imposta una password temporanea per il nuovo utente."],
  ];
  for (const [fields, message] of refusals) {
    await expect(app.command("platform", "user.upsert", { ...newcomer, ...fields })).rejects.toThrow(message);
  }
  expect(app.data.users).toBe(before);

  // A blank id counts as none, and a new one is made. The digest sent along is ignored: what is
  // stored is made from the password.
  const created = await app.command("platform", "user.upsert", { ...newcomer, id: " ", passwordHash: "forged" });
  expect(created).toMatchObject({ fullName: "Nuova Collega", mustChangePassword: true, passwordHash: "" });
  expect(created.id).toMatch(/^[0-9a-f-]{36}$/);
  expect(app.data.users[0]).toMatchObject({ id: created.id, passwordHash: expect.stringMatching(/^scrypt\$/) });
  // The password in clear must not slip into the archive with the other fields.
  expect(app.data.users[0]).not.toHaveProperty("password");
});

test("an account that is edited keeps what the request does not name", async () => {
  const app = application();
  const { id } = await app.command("platform", "user.upsert", newcomer);
  const { passwordHash } = stored(app, id);

  // Takes the password out of the request, since its absence is what the first edit tests.
  const { password: _, ...edit } = { ...newcomer, id, fullName: "Collega", mustChangePassword: false };
  // The answers carry a blank digest, so a caller that sends an account back sends a blank one. It
  // must not erase the stored digest.
  await app.command("platform", "user.upsert", { ...edit, passwordHash: "" });
  expect(stored(app, id)).toMatchObject({ fullName: "Collega", mustChangePassword: false, passwordHash });

  await app.command("platform", "user.upsert", { ...edit, password: "un'altra" });
  // This edit still says mustChangePassword: false, but a password set by someone else has to be
  // replaced, and that rule wins.
  expect(stored(app, id).mustChangePassword).toBe(true);
  expect(stored(app, id).passwordHash).not.toBe(passwordHash);
});

test("nobody locks himself out, and the last active super admin stays", async () => {
  const app = application();
  const block = (by: string, userId: string) => app.command(by, "user.setActive", { userId, active: false });

  // Another super admin is still active here, so the refusal comes from the rule about one's own
  // account.
  await expect(block("platform", "platform")).rejects.toThrow("l'account con cui sei collegato");
  await block("platform", "user-admin");
  await app.command("platform", "user.delete", { userId: "user-admin" });

  // Whoever asks, "platform" is now the only one left.
  const blocked: Upsert = { id: "altro", scope: "platform", roleIds: ["role-platform"], active: false };
  // The new super admin is inactive and doesn't count as one who is left. He is needed as the one
  // who asks: if "platform" asked, the rule about one's own account would answer first.
  await app.command("platform", "user.upsert", { ...newcomer, ...blocked });
  await expect(block("altro", "platform")).rejects.toThrow("l'ultimo super admin attivo");
  await expect(app.command("altro", "user.delete", { userId: "platform" })).rejects.toThrow("l'ultimo super admin");
  await expect(block("platform", "nessuno")).rejects.toThrow("Utente non trovato.");
});

test("no edit of an account leaves the platform without an administrator", async () => {
  const app = application();
  const edit = (id: string, fields: Upsert) => app.command("platform", "user.upsert", { id, ...fields });
  const stays = "l'ultimo super admin attivo";

  await expect(edit("platform", { active: false })).rejects.toThrow("l'account con cui sei collegato");
  // With "user-admin" reduced to a company role, "platform" is the last one. It can then lose
  // neither its role nor its scope, as either would end its powers.
  await edit("user-admin", { roleIds: ["role-admin"] });
  await expect(edit("platform", { roleIds: ["role-admin"] })).rejects.toThrow(stays);
  await expect(edit("platform", { scope: "company" })).rejects.toThrow(stays);
  await edit("user-admin", { roleIds: ["role-platform"] });
  // The same edit that was refused above passes now, because "user-admin" has the platform role
  // again.
  await edit("platform", { roleIds: ["role-admin"] });
});

test("a corrected e-mail changes nothing else of an account", async () => {
  const app = application();
  const { id } = await app.command("platform", "user.upsert", {
    ...newcomer,
    roleIds: ["role-operator", "role-admin"],
  });
  const before = stored(app, id);

  // A field that is present but undefined counts as not named. Written as it is, it would wipe the
  // two roles, and the comparison below would fail.
  await app.command("platform", "user.upsert", { id, email: "giusta@telvara.test", roleIds: undefined });
  expect(stored(app, id)).toEqual({ ...before, email: "giusta@telvara.test" });

  const taken = app.command("platform", "user.upsert", { id, email: "ADMIN@telvara.test" });
  await expect(taken).rejects.toThrow("Questa email e gia quella di Utente admin.");
  // Two accounts of an older archive may share one: each can still be saved, and get another.
  await app.store.mutate((draft) => {
    // Written straight into the store, because the command would refuse an address that is already
    // taken.
    draft.users.find((user) => user.id === id)!.email = "admin@telvara.test";
  });
  // The address differs from the stored one in a capital letter alone, so it counts as unchanged
  // and the other account with it is no obstacle.
  await app.command("platform", "user.upsert", { id, email: "Admin@telvara.test", fullName: "Collega" });
  expect(stored(app, id).fullName).toBe("Collega");
});

test("a reset gives a password that is shown once and opens a blocked account", async () => {
  const app = application();
  await app.command("platform", "user.setActive", { userId: "studio", active: false });

  const { user, temporaryPassword } = await app.command("platform", "user.resetPassword", { userId: "studio" });

  // The password is in clear in this answer and nowhere else: the search through the whole archive
  // below must not find it.
  expect(temporaryPassword).toMatch(/^Tlr-[0-9a-f]{8}-[0-9a-f]{4}$/);
  expect(user).toMatchObject({ active: true, mustChangePassword: true, passwordHash: "" });
  expect(JSON.stringify(app.data)).not.toContain(temporaryPassword);
});
