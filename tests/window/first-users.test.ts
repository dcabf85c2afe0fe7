import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { DesktopBridge } from "../../shared/contracts";
import { startApplication } from "./application";

declare const telvara: DesktopBridge;

const owner = { email: "titolare@esempio.test", password: "Prima-Password-1" };
const colleague = { email: "collega@esempio.test", password: "Provvisoria-Password-1" };

async function signIn(page: Page, { email, password }: typeof owner): Promise<void> {
  await page.getByLabel("Email", { exact: true }).fill(email);
  await page.getByLabel("Password", { exact: true }).fill(password);
  await page.keyboard.press("Enter");
}

async function acceptDocuments(page: Page): Promise<void> {
  const notice = page.getByRole("dialog", { name: "Controlla i documenti prima di continuare" });
  await notice.waitFor();
  for (const box of await notice.getByRole("checkbox").all()) await box.check();
  await notice.getByRole("button", { name: "Salva e continua" }).click();
  await notice.waitFor({ state: "detached" });
}

test("from the first start to the second user", async () => {
  const env = { TELVARA_ADMIN_EMAIL: owner.email, TELVARA_ADMIN_PASSWORD: owner.password };
  const { page } = await startApplication({ env });

  // A wrong password says what to do and leaves nothing behind.
  await page.getByRole("checkbox", { name: "Ricordami" }).check();
  await signIn(page, { ...owner, password: "sbagliata" });
  await page.getByRole("alert").getByText("Riferimento AUTH_CREDENTIALS").waitFor();
  expect(await page.getByLabel("Password", { exact: true }).inputValue()).toBe("");

  // The documents come first, then the demonstration says what it is.
  await signIn(page, owner);
  await acceptDocuments(page);
  await page.getByRole("button", { name: "Ho capito, entra nella demo" }).click();
  await page.getByRole("navigation", { name: "Navigazione principale" }).waitFor();

  await page.evaluate(
    ({ email, password }) =>
      telvara.command("user.upsert", {
        email,
        password,
        fullName: "Una Collega",
        scope: "company",
        companyIds: ["company-initial"],
        roleIds: ["role-operator"],
        active: true,
      }),
    colleague,
  );

  // A reload forgets the session, not the address that was to be remembered.
  await page.reload();
  await page.getByRole("heading", { name: "Bentornato!" }).waitFor();
  expect(await page.getByLabel("Email", { exact: true }).inputValue()).toBe(owner.email);

  // A temporary password opens nothing but its own change.
  await signIn(page, colleague);
  await page.getByRole("heading", { name: "Cambia password" }).waitFor();
  expect(await page.getByRole("navigation").count()).toBe(0);
  await page.getByLabel("Password temporanea").fill(colleague.password);
  await page.getByLabel("Nuova password").fill("tuttominuscolo");
  await page.getByRole("button", { name: "Aggiorna password" }).click();
  await page.getByRole("alert").getByText("almeno 12 caratteri").waitFor();
  await page.getByLabel("Password temporanea").fill(colleague.password);
  await page.getByLabel("Nuova password").fill("Definitiva-Password-2");
  await page.keyboard.press("Enter");
  await acceptDocuments(page);
  await page.getByRole("button", { name: "Ho capito, entra nella demo" }).click();
  await page.getByText("Una Collega").waitFor();

  await page.getByRole("button", { name: "Esci" }).click();
  await page.getByRole("heading", { name: "Bentornato!" }).waitFor();
  expect(await page.evaluate(() => telvara.query("companies.list").catch((error) => error.message))).toMatch(
    "Sessione scaduta",
  );
});
