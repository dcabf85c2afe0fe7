import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { DesktopBridge } from "../../shared/contracts";
import { passFirstNotices, signIn, startApplication } from "./application";

declare const telvara: DesktopBridge;

const owner = { email: "titolare@esempio.test", password: "Definitiva-Password-2" };

/** The administrator gives the company a user, and a fiscal year of its own. */
async function prepareOwner(page: Page): Promise<void> {
  await page.evaluate(async ({ email, password }) => {
    const [company] = await telvara.query("companies.list");
    await telvara.command("company.upsert", { ...company, paese: "SM", fiscalYearStart: "07-01" });
    const currentPassword = "Provvisoria-Password-1";
    await telvara.command("user.upsert", {
      email,
      password: currentPassword,
      fullName: "Anna Titolare",
      scope: "company",
      companyIds: [company!.id],
      roleIds: ["role-admin"],
      active: true,
    });
    await telvara.command("auth.login", { email, password: currentPassword });
    await telvara.command("auth.changePassword", { currentPassword, newPassword: password });
  }, owner);
  await page.reload();
}

test("a new user completes his company, then adds a private customer", async () => {
  const application = await startApplication();
  const { page } = application;
  const navigation = page.getByRole("navigation", { name: "Navigazione principale" });
  const form = page.getByRole("dialog", { name: "Modifica azienda" });
  const fill = async (texts: Record<string, string>) => {
    for (const [label, text] of Object.entries(texts)) await form.getByLabel(label, { exact: true }).fill(text);
  };

  // Whoever manages many companies changes the one he looks at, too.
  await signIn(application);
  await navigation.getByRole("button", { name: "Dati azienda" }).click();
  await page.getByRole("button", { name: "Modifica" }).click();
  await form.getByRole("button", { name: "Chiudi" }).first().click();

  await prepareOwner(page);
  await page.getByLabel("Email", { exact: true }).fill(owner.email);
  await page.getByLabel("Password", { exact: true }).fill(owner.password);
  await page.keyboard.press("Enter");
  await passFirstNotices(page);
  await page.getByText("1/6 obbligatori").waitFor();
  expect(await navigation.getByRole("button", { name: "Fatture e documenti" }).count()).toBe(0);

  await page.getByRole("button", { name: "Completa azienda" }).click();
  await fill({
    "Ragione sociale": "Officina Gallo S.r.l.",
    "Partita IVA": "0123456789",
    "Codice fiscale": "01234567890",
  });
  await fill({ "Codice ATECO": "45.20.10", Indirizzo: "Via Roma 1", CAP: "20121", Comune: "Milano", Provincia: "MI" });
  await fill({ Telefono: "02 1234567", PEC: "gallo@pec.example" });
  await form.getByRole("button", { name: "Inserisci l'IBAN aziendale." }).click();
  await page.keyboard.type("IT60X0542811101000000123456");

  // A picture that is too large, and then a wrong number, are said in place; nothing typed is lost.
  const save = form.getByRole("button", { name: "Salva azienda" });
  const picture = { name: "logo.png", mimeType: "image/png" };
  await form.getByLabel("Immagine").setInputFiles({ ...picture, buffer: Buffer.alloc(600 * 1024) });
  await form.getByText("Logo troppo grande.").waitFor();
  await save.click();
  await form.getByRole("alert").getByText("Logo troppo grande.").waitFor();
  await form.getByLabel("Immagine").setInputFiles("renderer/assets/icon.png");
  await save.click();
  await form.getByRole("alert").getByText("Partita IVA azienda formalmente non valida.").waitFor();
  expect(await form.getByLabel("IBAN").inputValue()).toBe("IT60X0542811101000000123456");
  await fill({ "Partita IVA": "01234567890" });
  await form.getByText("dati obbligatori completi").waitFor();
  await save.click();

  await navigation.getByRole("button", { name: "Clienti e fornitori" }).click();
  const [company] = await page.evaluate(() => telvara.query("companies.list"));
  expect(company).toMatchObject({ partitaIva: "01234567890", email: "", paese: "SM", fiscalYearStart: "07-01" });
  expect(company!.logoDataUrl).toMatch("data:image/png;base64,");

  await page.getByRole("button", { name: "Nuovo cliente" }).click();
  await page.getByLabel("Denominazione").fill("Mario Rossi");
  await page.getByLabel("Codice fiscale").fill("RSSMRA80A01F205X");
  for (const [label, text] of Object.entries({
    Indirizzo: "Via Po 3",
    Comune: "Milano",
    Provincia: "MI",
    CAP: "20121",
  })) {
    await page.getByLabel(label, { exact: true }).fill(text);
  }
  await page.getByRole("button", { name: "Salva anagrafica" }).click();
  await page.getByRole("listitem").getByText("Mario Rossi").waitFor();
});
