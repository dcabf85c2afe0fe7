/*
 * Covers the way into the application: a refused password, the first sign-in, a second user who
 * must replace a temporary password, and the sign-out. Form and bridge are used side by side, the
 * bridge to see what the archive holds and whether it still answers once the session has ended.
 */
import { expect, test } from "vitest";
import type { DesktopBridge } from "../../shared/contracts";
import { addUser, administrator, enter, fillIn, passFirstNotices, signIn, startApplication } from "./application";

declare const telvara: DesktopBridge;

const colleague = { email: "collega@esempio.test", password: "Provvisoria-Password-1" };

test("from the first start to the second user", async () => {
  const application = await startApplication();
  const { page } = application;

  // A wrong password says what to do and leaves nothing behind.
  await page.getByRole("checkbox", { name: "Ricordami" }).check();
  await enter(page, { ...administrator, password: "sbagliata" });
  await page.getByRole("alert").getByText("Riferimento AUTH_CREDENTIALS").waitFor();
  const password = page.getByLabel("Password", { exact: true });
  expect(await password.inputValue()).toBe("");
  expect(await password.evaluate((field) => field === document.activeElement)).toBe(true);

  await signIn(application);
  await page.getByRole("navigation", { name: "Navigazione principale" }).waitFor();
  // Of the company that the installation has invented nothing is left behind.
  const company = { ragioneSociale: "Officina Rossi S.r.l.", partitaIva: "07643520567" };
  await page.getByRole("button", { name: "+ Nuova azienda" }).click();
  await fillIn(page.getByRole("dialog"), {
    "Ragione sociale": company.ragioneSociale,
    "Partita IVA": company.partitaIva,
  });
  await page.getByRole("button", { name: "Crea pre-anagrafica" }).click();
  await page.getByText("Dati di Officina Rossi S.r.l. salvati.").waitFor();
  const companies = await page.evaluate(() => telvara.query("companies.list"));
  // An array is matched with its length, so this also proves that there is just one company. It
  // has kept the id "company-initial", which addUser below relies on.
  expect(companies).toMatchObject([{ id: "company-initial", ...company }]);
  await addUser(page, { ...colleague, fullName: "Una Collega", roleId: "role-operator" });

  // A reload forgets the session, not the address that was to be remembered.
  await page.reload();
  await page.getByRole("heading", { name: "Bentornato!" }).waitFor();
  expect(await page.getByLabel("Email", { exact: true }).inputValue()).toBe(administrator.email);

  // A temporary password opens nothing but its own change.
  await enter(page, colleague);
  await page.getByRole("heading", { name: "Cambia password" }).waitFor();
  // The heading was awaited first, because count() would give 0 on an empty page too.
  expect(await page.getByRole("navigation").count()).toBe(0);
  await page.getByLabel("Password temporanea").fill(colleague.password);
  // Fourteen characters, so it is long enough; it is refused for having only lower-case letters,
  // by a message that names the length along with the rest.
  await page.getByLabel("Nuova password").fill("tuttominuscolo");
  await page.getByRole("button", { name: "Aggiorna password" }).click();
  await page.getByRole("alert").getByText("almeno 12 caratteri").waitFor();
  // Only the new password is typed again: the temporary one has to survive the refusal, or Enter
  // would fail.
  await page.getByLabel("Nuova password").fill("Definitiva-Password-2");
  await page.keyboard.press("Enter");
  await passFirstNotices(page);
  await page.getByText("Una Collega").waitFor();

  await page.getByRole("button", { name: "Esci" }).click();
  await page.getByRole("heading", { name: "Bentornato!" }).waitFor();
  // The rejection is caught inside the page and handed back as text; otherwise evaluate itself
  // would throw and end the test.
  const refusal = await page.evaluate(() => telvara.query("companies.list").catch((error) => error.message));
  expect(refusal).toMatch("Sessione scaduta");
});
