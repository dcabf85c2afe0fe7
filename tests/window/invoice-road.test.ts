/*
 * Leads a company from its empty data to entries in the books, with two people taking turns in one
 * window. The owner completes the company, issues an invoice, queues it for SDI and imports a
 * supplier's; the administrator then registers both documents. Downloads are read back from disk
 * through exported, so PDF and XML are checked as the user would receive them.
 */
import { readFile } from "node:fs/promises";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { expectValidXml } from "../support/official-schema";
import { dataLoaded } from "../support/page";
import { readPdf } from "../support/pdf";
import { press } from "../support/steps";
import { addUser, administrator, enter, fillIn, passFirstNotices, signIn, startApplication } from "./application";

const owner = { email: "titolare@officina.example", password: "Provvisoria-Password-1" };

/** Presses a button that writes a file, and reads what it wrote. */
async function exported(page: Page, name: string): Promise<Buffer> {
  await press(page, name);
  // Nothing is searched for yet: the locator is resolved by textContent below, which waits until
  // the notice is there. Its small print holds the path of the file.
  const notice = page.getByRole("status").filter({ hasText: /scaricato/ });
  const content = await readFile((await notice.locator("small").textContent())!);
  // A notice left open would match the next export as well, and the path of the earlier file could
  // be read again.
  await press(page, "Chiudi messaggio");
  return content;
}

test("from an empty company to the journal", async () => {
  const application = await startApplication();
  const { page } = application;
  const year = new Date().getUTCFullYear();
  const invoice = `Fattura 1/${year}`;

  // The platform's administrator opens an account for the owner of a company.
  await signIn(application);
  await addUser(page, { ...owner, fullName: "Paola Bellini", roleId: "role-admin" });
  await press(page, "Esci");
  await enter(page, owner);
  await fillIn(page, { "Password temporanea": owner.password, "Nuova password": "Definitiva-Password-2" });
  await press(page, "Aggiorna password");
  await passFirstNotices(page);

  // She is led to what is missing of her company first.
  await press(page, "Completa azienda");
  await fillIn(page, {
    "Ragione sociale": "Officina Bellini S.r.l.",
    "Partita IVA": "01234567897",
    "Codice fiscale": "01234567897",
    "Codice ATECO": "25.62.00",
    Indirizzo: "Via Roma 1",
    CAP: "10121",
    Comune: "Torino",
    Provincia: "TO",
    Email: owner.email,
    PEC: "bellini@pec.example",
    IBAN: "IT60X0542811101000000123456",
  });
  await press(page, "Salva azienda");
  await press(page, "Fatture e documenti");

  // A customer
  await press(page, /^Nuovo cliente/);
  await fillIn(page, {
    Denominazione: "Tessitura Nardi S.n.c.",
    "Partita IVA": "07643520567",
    "Codice SDI": "ABC1234",
    Indirizzo: "Corso Francia 20",
    CAP: "10143",
    Comune: "Torino",
    Provincia: "TO",
  });
  await press(page, "Salva anagrafica");
  // The dialog must be gone before the invoice is begun, as its fields and buttons would get in
  // the way.
  await page.getByRole("dialog").waitFor({ state: "detached" });

  // An invoice with two lines
  await press(page, "+ Nuova fattura");
  // Every invoice line repeats the same labels, so place selects the line: 0 is the first, 1 the
  // second.
  const line = (label: string, place = 0) => page.getByLabel(label, { exact: true }).nth(place);
  await line("Descrizione").fill("Consulenza organizzativa");
  await line("Quantita").fill("3");
  await line("Prezzo unitario").fill("120.50");
  await press(page, "Aggiungi riga");
  await line("Descrizione", 1).fill("Rimborso spese documentate");
  await line("Prezzo unitario", 1).fill("40");
  await page.getByRole("combobox", { name: "Aliquota IVA" }).nth(1).selectOption("0");
  // This first attempt is meant to fail: a rate of 0% needs a reason, and the message names the
  // line that lacks it. The same button succeeds once the Natura IVA is chosen.
  await press(page, "Crea fattura attiva");
  await page.getByRole("alert").getByText("Riga 2: seleziona la natura IVA per l'aliquota 0%.").waitFor();
  await page.getByRole("combobox", { name: "Natura IVA" }).nth(1).selectOption("N1");
  await press(page, "Crea fattura attiva");
  await page.getByText("Fattura 1 salvata e sincronizzata nel Core.").waitFor();

  // Checked, issued, as PDF
  await press(page, invoice);
  await press(page, "Valida");
  await page.getByText("Validazione superata").waitFor();
  await press(page, "Emetti");
  const pdf = readPdf(await exported(page, "Scarica PDF"));
  // A text can be split into pieces across a page, so they are joined before the search.
  expect(pdf.pages.flatMap(({ texts }) => texts).join(" ")).toContain("Consulenza organizzativa");

  // The queue takes it once its channel is known, and its user hands over the XML.
  await press(page, "Chiudi");
  await press(page, "Invio SDI");
  await page.getByRole("checkbox", { name: "Abilita invio automatico" }).check();
  await page.getByLabel("Canale").selectOption("PEC automatizzata");
  await fillIn(page, { PEC: "sdi01@pec.example" });
  await press(page, "Salva canale SDI");
  await page.getByText("Provider attivo").waitFor();
  await press(page, "Fatture e documenti");
  await press(page, invoice);
  await press(page, "Invia con SDI");
  await page.getByText("Invio SDI gia in corso.").waitFor();
  const xml = (await exported(page, "Scarica XML")).toString();
  // The first line is 3 x 120.50 = 361.50, with 22% VAT of 79.53 it makes 441.03. The second adds
  // 40 without VAT, which gives 481.03.
  expect(xml).toContain("<ImportoTotaleDocumento>481.03</ImportoTotaleDocumento>");
  await expectValidXml(xml);
  await press(page, "Chiudi");

  // What a supplier has sent
  await press(page, /^Import XML passivo/);
  // The path is relative, so the tests have to be run from the root of the project.
  await page.getByLabel("File XML").setInputFiles("tests/fixtures/fatturapa/sconti.xml");
  await press(page, "Importa XML passivo");
  // It names another company than the one of this test.
  await press(page, "Importa lo stesso");
  await page.getByText("Fattura 0041/B/2026 importata.").waitFor();

  // Whoever keeps the books enters both.
  await press(page, "Esci");
  await enter(page, administrator);
  // The administrator accepted the legal documents at his first sign-in, so only the notice of the
  // demonstration comes back. passFirstNotices would wait here for checkboxes that don't appear.
  await press(page, "Ho capito, entra nella demo");
  await dataLoaded(page);
  await press(page, "Fatture e documenti");
  // Each document lies under its own tab and is entered in its own register: VEN for the sale, ACQ
  // for the purchase.
  for (const [tab, document, register] of [
    ["Fatture attive", invoice, "VEN"],
    ["Fatture passive", "Fattura 0041/B/2026", "ACQ"],
  ] as const) {
    await page.getByRole("tab", { name: tab }).click();
    await press(page, document);
    await press(page, "Registra in contabilita");
    // The whole text has to be a register entry, such as VEN-2026-000001: the register, four
    // digits and six digits.
    await page
      .getByRole("dialog")
      .getByText(new RegExp(`^${register}-\\d{4}-\\d{6}$`))
      .waitFor();
    // The open dialog would cover the tabs that the next round has to click.
    await press(page, "Chiudi");
  }
});
