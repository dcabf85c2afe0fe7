/*
 * Takes an invoice through the electronic archiving screen as an administrator, from setting up
 * the service to handing the document over. The first test uses the application's own answers and
 * follows the order the screen insists on: confirm the agreement, save, test the service, send.
 * The second switches to an external provider, replaces the answer to the submission with a
 * refusal and looks into the stored settings. The older submission is an existing record in the
 * first test and the template of the refusal in the second.
 */
import { expect, test } from "vitest";
import type { ConservationSubmission, Invoice } from "../../../shared/contracts";
import { invoice } from "../../support/books";
import { pageOpener, people, signInAs } from "../../support/page";
import { application } from "../../support/requests";

const openPage = pageOpener();

const written: Invoice = invoice({
  id: "f1",
  companyId: "company-initial",
  xmlHash: "b".repeat(64),
  sdiState: "consegnata",
});

/**
 * Its hash differs from that of the invoice, so it belongs to an earlier version: despite the
 * status here, the invoice is listed as "da inviare" again.
 */
const earlier: ConservationSubmission = {
  id: "s1",
  companyId: "company-initial",
  invoiceId: "f1",
  xmlHash: "a".repeat(64),
  status: "preso_in_carico",
  providerName: "Agenzia delle Entrate",
  updatedAt: "2026-01-01T00:00:00.000Z",
};

test("documents are handed over once the service is set up, and again after a new version", async () => {
  const app = application({ users: await people(), invoices: [written], conservationSubmissions: [earlier] });
  const page = await openPage(app);
  await signInAs(page, "admin");
  await page.getByRole("button", { name: "Sicurezza e backup" }).click();
  await page.getByRole("tab", { name: "Conservazione elettronica" }).click();
  // A locator is looked up anew at each use, and this one goes by the state shown in the row, so
  // after sending the next button is sought in the whole page instead.
  const row = page.getByRole("row", { name: "da inviare" });
  const send = row.getByRole("button", { name: "Invia" });

  await page.getByLabel("Attiva il collegamento per questa azienda").check();
  await page.getByRole("button", { name: "Salva configurazione" }).click();
  await page.getByRole("alert").getByText("Conferma prima l'attivazione dell'accordo").waitFor();
  expect(await send.isDisabled()).toBe(true);
  await page.getByLabel("Confermo che l'accordo o contratto di conservazione e attivo").check();
  await page.getByRole("button", { name: "Salva configurazione" }).click();
  await page.getByText("Esegui il test prima di inviare i documenti.").waitFor();
  await page.getByRole("button", { name: "Testa servizio" }).click();
  await page.getByText("Ultimo controllo riuscito").waitFor();

  await send.click();
  await page.getByText("Documento tracciato nello stato preso in carico.").waitFor();
  await page.getByRole("button", { name: "Aggiorna invio" }).waitFor();
});

test("an external provider keeps its key, and what it refuses is no success", async () => {
  const app = application({ users: await people(), invoices: [written] });
  const page = await openPage(app, {
    "conservation.submitInvoice": () => ({ ...earlier, status: "scartato", errorMessage: "Provider 500: spento" }),
  });
  await signInAs(page, "admin");
  await page.getByRole("button", { name: "Sicurezza e backup" }).click();
  await page.getByRole("tab", { name: "Conservazione elettronica" }).click();
  const save = async () => {
    await page.getByRole("button", { name: "Salva configurazione" }).click();
    await page.getByText("Esegui il test prima di inviare i documenti.").waitFor();
    // Without closing the message, the next call would find the old one and go on before its own
    // save was answered.
    await page.getByRole("button", { name: "Chiudi messaggio" }).click();
  };

  expect(await page.getByLabel("Chiave API").isVisible()).toBe(false);
  await page.getByLabel("Modalita").selectOption("esterno");
  await page.getByLabel("Nome servizio").fill("Archivi S.p.A.");
  await page.getByLabel("Endpoint provider esterno").fill("https://archivi.example/api");
  await page.getByLabel("Chiave API").fill("chiave");
  await page.getByLabel("Attiva il collegamento").check();
  await page.getByLabel("Confermo che l'accordo").check();
  await save();
  // The field comes back empty after saving, and a second save with it empty must keep the stored
  // key rather than blank it.
  expect(await page.getByLabel("Chiave API").inputValue()).toBe("");
  await save();
  expect(app.data.conservationSettings).toMatchObject([{ providerName: "Archivi S.p.A.", apiKey: "chiave" }]);

  await page.getByRole("button", { name: "Invia" }).click();
  await page.getByRole("alert").getByText("Invio non completato: Provider 500: spento.").waitFor();
});
