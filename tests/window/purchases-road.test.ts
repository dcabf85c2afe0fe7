/*
 * Imports one supplier's fuel invoice twice, withdraws one copy and registers the other with a
 * changed VAT deduction. The window starts on the seed data with its company replaced, and the
 * same XML file serves both imports. The amounts shown along the way tell whether the duplicate
 * still counts and which deduction applies.
 */
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { createSeedData } from "../../main/storage/seed";
import { dataLoaded, people } from "../support/page";
import { receivedXml } from "../support/received";
import { field, press, submit, tab } from "../support/steps";
import { shows, startWith } from "./steps";

test("a clerk enters fuel, changes what is deducted of it, and takes back what he has imported twice", async () => {
  const seed = createSeedData();
  const company = { ...seed.companies[0]!, ragioneSociale: "Officina Bellini S.r.l.", partitaIva: "12345678901" };
  const page = await startWith({ ...seed, users: await people(), companies: [company] }, "accountant");
  const folder = await mkdtemp(join(tmpdir(), "telvara-purchases-"));
  // Registered before the file is written, so the folder is removed even if a later step fails.
  onTestFinished(() => rm(folder, { recursive: true, force: true }));
  const file = join(folder, "gasolio.xml");
  // The line has 500 net and 110 VAT, so the invoice comes to 610.
  await writeFile(file, receivedXml({ number: "41", goods: "Gasolio autotrazione", lines: [[500, 110]] }));
  const importFile = async () => {
    await press(page, /^Import XML passivo/);
    await page.getByLabel("File XML").setInputFiles(file);
    await press(page, "Importa XML passivo");
  };
  await dataLoaded(page);

  await press(page, "Fatture da verificare");
  await importFile();
  // Fuel starts with a deduction of 40%: 44,00 out of 110,00.
  await page.getByText(/Fattura 41\/2026 importata\. .*si detraggono 44,00.* su 110,00/).waitFor();
  await importFile();
  // The second import of the same file stops at a question, which importFile leaves to its caller.
  await press(page, "Importa lo stesso");
  await expect.poll(() => page.getByRole("button", { name: "Fattura 41/2026" }).count()).toBe(2);

  await page.getByRole("button", { name: "Fattura 41/2026" }).first().click();
  await submit(page, "Ritira");
  await page.getByRole("textbox", { name: "Motivo" }).fill("Importata due volte");
  // The button is looked for inside the dialog, because the one that opened it has the same name.
  await page
    .getByRole("dialog", { name: "Ritirare la Fattura 41/2026?" })
    .getByRole("button", { name: "Ritira" })
    .click();
  await page.getByText(/^Ritirata il .* da Utente accountant/).waitFor();
  await submit(page, "Chiudi");
  // Two copies would make 1.220; the withdrawn one no longer counts.
  await shows(page, "Totale filtrato", 610);

  // Both copies have the same name, so the one still to be registered is found by the state in its
  // row.
  await page
    .getByRole("row", { name: /da registrare/ })
    .getByRole("button", { name: "Fattura 41/2026" })
    .click();
  await submit(page, "Registra in contabilita");
  await page.getByText(/Quadratura Dare\/Avere 610,00/).waitFor();
  await field(page, "IVA detraibile, in percentuale").fill("100");
  await submit(page, "Cambia %");
  await page.getByText("IVA detraibile: 110,00").waitFor();
  await submit(page, "Chiudi");

  await press(page, "IVA e scadenze fiscali");
  await tab(page, "Registri IVA");
  await page.getByText("110,00").first().waitFor();
});
