/*
 * Follows accounts in the hands of the platform's staff, from a company's first user to a blocked
 * one, through the page and then in the users that the application holds. `fill` writes into the
 * open dialog, while `signIn` types an address and password that came up during a test, where
 * `signInAs` takes one of the prepared people. Within a test the steps lean on what was saved
 * before. The table at the end calls `userAccessAreas` directly and needs no page.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { appState } from "../../../renderer/records/state";
import { userAccessAreas } from "../../../renderer/users/accounts";
import type { UserAccount } from "../../../shared/contracts";
import { pageOpener, people, signInAs } from "../../support/page";
import { application, office } from "../../support/requests";

const openPage = pageOpener();

/**
 * Labels are matched whole and inside the dialog, so a field of the same name on the page behind
 * isn't touched. Fields that aren't named keep what they hold.
 */
async function fill(page: Page, texts: Record<string, string>): Promise<void> {
  for (const [label, text] of Object.entries(texts)) {
    await page.getByRole("dialog").getByLabel(label, { exact: true }).fill(text);
  }
}

/**
 * Returns without waiting for the outcome, because it differs: one caller waits for the demand to
 * change the password, the other for the refusal.
 */
async function signIn(page: Page, email: string, password: string): Promise<void> {
  await page.getByLabel("Email", { exact: true }).fill(email);
  await page.getByLabel("Password", { exact: true }).fill(password);
  await page.keyboard.press("Enter");
}

test("a client company gets its first user, who is then looked after", async () => {
  const app = application({ users: await people() });
  const page = await openPage(app);
  const press = (name: string) => page.getByRole("button", { name, exact: true }).click();
  await signInAs(page, "platform");

  await press("+ Nuova azienda");
  await fill(page, { "Ragione sociale": "Officina Rossi S.r.l.", "Partita IVA": "01234567897" });
  await press("Crea pre-anagrafica");
  await page.getByRole("row", { name: "Officina Rossi" }).getByRole("button", { name: "Crea account" }).click();
  await fill(page, { Nome: "Mario Rossi", Email: "mario.rosi@officina.example" });
  await press("Crea account azienda");
  // The first attempt is turned down for its missing password, but the dialog keeps name and
  // address, so only the password is filled in afterwards.
  await page.getByText("Imposta una password temporanea per il nuovo utente.").waitFor();
  await fill(page, { Password: "Benvenuto-1" });
  await press("Crea account azienda");
  const company = app.data.companies.find(({ ragioneSociale }) => ragioneSociale === "Officina Rossi S.r.l.")!;
  await page.getByRole("row", { name: "Officina Rossi" }).getByRole("button", { name: "1 utente" }).click();
  expect(app.data.users[0]).toMatchObject({ companyIds: [company.id], roleIds: ["role-admin"], scope: "company" });

  await page.getByText("mario.rosi@officina.example").click();
  await fill(page, { Email: "mario.rossi@officina.example" });
  await press("Aggiorna ruolo/account");
  await page.getByText("Account aggiornato.").waitFor();
  // This name isn't saved yet. It has to survive the reset and the way back to the account,
  // because the save further down is what puts it in the heading.
  await fill(page, { Nome: "Mario A. Rossi" });
  await press("Reset password");
  const shown = page.getByRole("dialog", { name: "Password temporanea generata" }).getByText(/^Tlr-/);
  // The password is generated, so the test can only learn it here; after the way back it must be
  // gone from the page.
  const password = await shown.innerText();
  await press("Torna all account");
  expect(await page.getByText(password).count()).toBe(0);
  await press("Aggiorna ruolo/account");
  await page.getByRole("heading", { name: "Account Mario A. Rossi" }).waitFor();
  await page.getByRole("dialog").getByRole("button", { name: "Chiudi" }).click();

  await press("Esci");
  await signIn(page, "mario.rossi@officina.example", password);
  // A temporary password leads to this demand first. It isn't changed here, so the same one serves
  // again below.
  await page.getByRole("heading", { name: "Cambia password" }).waitFor();
  await page.reload();

  await signInAs(page, "platform");
  await page.getByRole("tab", { name: "Account" }).click();
  await page.getByText("mario.rossi@officina.example").click();
  await press("Blocca account");
  await press("Riattiva account");
  await press("Blocca account");
  // The offer to reactivate is the sign that the second block went through; only then is the
  // dialog closed.
  await page.getByRole("button", { name: "Riattiva account" }).waitFor();
  await page.getByRole("dialog").getByRole("button", { name: "Chiudi" }).click();
  await press("Esci");
  // The password is still the right one, so the refusal comes from the block.
  await signIn(page, "mario.rossi@officina.example", password);
  await page.getByText("account disattivato").waitFor();
});

test("a new account opens no company that nobody has chosen", async () => {
  const app = application({ users: await people() });
  const page = await openPage(app);
  await signInAs(page, "platform");
  await page.getByRole("tab", { name: "Account" }).click();
  await page.getByRole("button", { name: "Nuovo account", exact: true }).click();
  await fill(page, { Nome: "Gina Neri", Email: "gina@altra.example", Password: "Benvenuto-1" });
  const save = () => page.getByRole("button", { name: "Crea account azienda" }).click();
  // Everything but the company is filled in, so this refusal is about the missing link alone.
  await save();
  await page.getByText("Seleziona almeno una azienda da collegare all'utente.").waitFor();
  await page.getByLabel("Altra azienda S.r.l.").check();
  await save();
  await page.getByText("Account di Gina Neri creato.").waitFor();
  expect(app.data.users[0]!.companyIds).toEqual(["company-other"]);
});

test("a correction sends what was corrected, and an address belongs to one account", async () => {
  const users = await people({ operator: { roleIds: ["role-operator", "role-accountant"] } });
  const sent: unknown[] = [];
  const page = await openPage(application({ users }), {
    "user.upsert": (payload, send) => {
      sent.push(payload);
      return send();
    },
  });
  await signInAs(page, "platform");
  await page.getByRole("tab", { name: "Account" }).click();
  await page.getByText("operator@telvara.test").click();
  const save = () => page.getByRole("button", { name: "Aggiorna ruolo/account" }).click();

  // In spite of its capital S the address counts as that of the studio user. The page turns it
  // down by itself: `sent` stays empty.
  await fill(page, { Email: "Studio@telvara.test" });
  await save();
  await page.getByText("Questa email e gia quella di Utente studio.").waitFor();
  expect(sent).toEqual([]);

  await fill(page, { Email: "operatore@telvara.test" });
  await save();
  await page.getByText("Account aggiornato.").waitFor();
  // Only the changed address goes out with the id. The two roles aren't part of it, so this save
  // can't drop either of them.
  expect(sent).toEqual([{ id: "operator", email: "operatore@telvara.test" }]);

  await page.getByLabel("Altra azienda S.r.l.").check();
  await page.getByRole("dialog").getByLabel("Ruolo").selectOption("role-admin");
  await save();
  // A changed list is sent whole: the company linked before goes along with the new one, and the
  // chosen role replaces both earlier ones.
  await expect
    .poll(() => sent[1])
    .toEqual({ id: "operator", companyIds: ["company-initial", "company-other"], roleIds: ["role-admin"] });
});

test("the companies that a search finds are linked at once", async () => {
  const [company] = office().companies;
  // Places 3, 7 and 11 become bars, the others workshops. Place 0 keeps its id because the support
  // user is already linked to it.
  const companies = Array.from({ length: 12 }, (_, place) => ({
    ...company!,
    id: place === 0 ? company!.id : `company-${place}`,
    ragioneSociale: `${place % 4 === 3 ? "Bar" : "Officina"} ${place}`,
  }));
  const app = application({ users: await people(), companies });
  const page = await openPage(app);
  await signInAs(page, "platform");
  await page.getByRole("tab", { name: "Account" }).click();
  await page.getByText("support@telvara.test").click();
  await page.getByLabel("Cerca azienda").fill("bar");
  await page.getByRole("button", { name: "Tutte o nessuna" }).click();
  await page.getByRole("button", { name: "Aggiorna ruolo/account" }).click();
  await page.getByText("Account aggiornato.").waitFor();
  const { companyIds } = app.data.users.find(({ id }) => id === "support")!;
  // The button acted on the three bars that were found; the link to place 0, which the search had
  // hidden, is left alone.
  expect(companyIds).toEqual([company!.id, "company-3", "company-7", "company-11"]);
});

test.each<[role: string, scope: UserAccount["scope"], areas: string]>([
  ["role-platform", "platform", "Aziende Fatture Spese Prima Studio Customer Controllo Sicurezza"],
  ["role-admin", "company", "Aziende Fatture Spese Controllo Sicurezza"],
  ["role-accountant", "company", "Aziende Fatture Spese Prima Controllo"],
  ["role-studio", "company", "Aziende Fatture Spese Prima Studio Controllo"],
  ["role-operator", "company", "Aziende Fatture"],
  ["role-customer-care", "company", "Aziende Customer"],
])("an administrator reads what %s opens", (role, scope, areas) => {
  // The account holds only the ids of its roles; what they allow is looked up in `appState`.
  appState.roles = office().roles;
  const account = { ...office().users[0]!, scope, roleIds: [role] };
  const open = userAccessAreas(account).filter(({ enabled }) => enabled);
  expect(open.map(({ area }) => area.split(/\W/)[0]).join(" ")).toBe(areas);
});
