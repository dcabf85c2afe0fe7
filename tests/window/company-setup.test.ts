/*
 * Takes a new user through the setup of his company in the real window, then checks through the
 * bridge what was stored. The bridge prepares the ground first: prepareOwner works in the
 * administrator's session, then switches to the new user's, and a reload brings back the sign-in
 * page that enter needs. From there all input goes through the visible form, which is refused
 * twice before it is saved.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { parseLogoDataUrl } from "../../main/services/documents/pdf-logo";
import type { DesktopBridge } from "../../shared/contracts";
import { pngUrl } from "../support/png";
import { addUser, enter, fillIn, passFirstNotices, signIn, startApplication } from "./application";

declare const telvara: DesktopBridge;

const owner = { email: "titolare@esempio.test", password: "Definitiva-Password-2" };

/** The administrator gives the company a user, and a fiscal year of its own. */
async function prepareOwner(page: Page): Promise<void> {
  const temporary = { ...owner, password: "Provvisoria-Password-1" };
  await addUser(page, { ...temporary, fullName: "Anna Titolare", roleId: "role-admin" });
  // This callback runs in the page, where the constants of this module don't exist, so both
  // passwords travel as its argument.
  await page.evaluate(
    async ({ credentials, newPassword }) => {
      const [company] = await telvara.query("companies.list");
      // The stored company is spread so that the upsert changes just these two fields. The form is
      // never given either of them, and the check after saving shows that it leaves them alone.
      await telvara.command("company.upsert", { ...company, paese: "SM", fiscalYearStart: "07-01" });
      await telvara.command("auth.login", credentials);
      await telvara.command("auth.changePassword", { currentPassword: credentials.password, newPassword });
    },
    { credentials: temporary, newPassword: owner.password },
  );
  await page.reload();
}

test("a new user completes his company, then adds a private customer", async () => {
  const application = await startApplication();
  const { page } = application;
  const navigation = page.getByRole("navigation", { name: "Navigazione principale" });
  const form = page.getByRole("dialog", { name: "Modifica azienda" });

  // Whoever manages many companies changes the one he looks at, too.
  await signIn(application);
  await navigation.getByRole("button", { name: "Dati azienda" }).click();
  await page.getByRole("button", { name: "Modifica" }).click();
  await form.getByRole("button", { name: "Chiudi" }).first().click();

  await prepareOwner(page);
  await enter(page, owner);
  await passFirstNotices(page);
  await page.getByText("1/6 obbligatori").waitFor();
  // count() doesn't wait, so the progress text above has to be there first; otherwise a page still
  // loading would pass with 0.
  expect(await navigation.getByRole("button", { name: "Fatture e documenti" }).count()).toBe(0);

  await page.getByRole("button", { name: "Completa azienda" }).click();
  // The Partita IVA has ten digits here, one too few, which brings about the second refusal
  // further down.
  await fillIn(form, {
    "Ragione sociale": "Officina Gallo S.r.l.",
    "Partita IVA": "0123456789",
    "Codice fiscale": "01234567890",
    "Codice ATECO": "45.20.10",
    Indirizzo: "Via Roma 1",
    CAP: "20121",
    Comune: "Milano",
    Provincia: "MI",
    Telefono: "02 1234567",
    PEC: "gallo@pec.example",
  });
  await form.getByRole("button", { name: "Inserisci l'IBAN aziendale." }).click();
  // The keys go to whatever has the focus, so this works only if the button above has moved it
  // into the IBAN field. The inputValue check below proves it.
  await page.keyboard.type("IT60X0542811101000000123456");

  // A picture that is too large, and then a wrong number, are said in place; nothing typed is lost.
  const save = form.getByRole("button", { name: "Salva azienda" });
  const picture = { name: "logo.png", mimeType: "image/png" };
  await form.getByLabel("Immagine").setInputFiles({ ...picture, buffer: Buffer.alloc(600 * 1024) });
  await form.getByText("Logo troppo grande.").waitFor();
  await save.click();
  await form.getByRole("alert").getByText("Logo troppo grande.").waitFor();
  // Of a kind that documents can't show.
  const fine = pngUrl({ colorType: 2, samples: [255, 255, 0, 0, 0, 0], pixels: 1, bitDepth: 16 });
  expect(parseLogoDataUrl(fine)).toBeUndefined();
  const buffer = Buffer.from(fine.slice(fine.indexOf(",")), "base64");
  // The new picture takes the place of the large one, so this save gets past the logo and stops at
  // the number.
  await form.getByLabel("Immagine").setInputFiles({ ...picture, buffer });
  await save.click();
  await form.getByRole("alert").getByText("Partita IVA azienda formalmente non valida.").waitFor();
  expect(await form.getByLabel("IBAN").inputValue()).toBe("IT60X0542811101000000123456");
  await fillIn(form, { "Partita IVA": "01234567890" });
  await form.getByText("dati obbligatori completi").waitFor();
  await save.click();

  // This waits for the navigation to offer the button, and so keeps the query below from running
  // ahead of the save.
  await navigation.getByRole("button", { name: "Clienti e fornitori" }).click();
  const [company] = await page.evaluate(() => telvara.query("companies.list"));
  expect(company).toMatchObject({ partitaIva: "01234567890", email: "", paese: "SM", fiscalYearStart: "07-01" });
  const logo = await page.evaluate((file) => telvara.query("file.content", { file }), company!.logoDataUrl!);
  // The same pixel was refused by parseLogoDataUrl before the upload and is readable now, so the
  // picture was converted on its way into the archive.
  expect(parseLogoDataUrl(logo)).toMatchObject({ width: 1, height: 1 });

  await page.getByRole("button", { name: "Nuovo cliente" }).click();
  await fillIn(page, {
    Denominazione: "Mario Rossi",
    "Codice fiscale": "RSSMRA80A01F205X",
    Indirizzo: "Via Po 3",
    Comune: "Milano",
    Provincia: "MI",
    CAP: "20121",
  });
  await page.getByRole("button", { name: "Salva anagrafica" }).click();
  await page.getByRole("cell", { name: "Mario Rossi" }).waitFor();
});
