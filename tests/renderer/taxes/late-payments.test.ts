/*
 * Drives the page for late tax payments from the calculation to the stored records, in one
 * signed-in session. The studio user works for two companies and switches to the second, so a
 * record that landed with the first would show. The F24 form and the statement both come from the
 * calculation that is current at that moment. The last part calculates again with a notice ticked,
 * which shuts off the form.
 */
import { readFile } from "node:fs/promises";
import { expect, test } from "vitest";
import type { Company } from "../../../shared/contracts";
import { formatEuro } from "../../../shared/format";
import { pageOpener, people, signInAs } from "../../support/page";
import { application, office } from "../../support/requests";
import { figure, press } from "../../support/steps";

const openPage = pageOpener();
const [company, otherCompany] = office().companies as [Company, Company];

test("a late payment is worked out and becomes one F24 form and a statement, both of the active client", async () => {
  const companyIds = [company.id, otherCompany.id];
  const users = await people({ studio: { companyIds } });
  const app = application({ users });
  const page = await openPage(app);
  await signInAs(page, "studio");
  await page.getByLabel("Seleziona il cliente su cui lavorare").selectOption(otherCompany.ragioneSociale);
  await press(page, "IVA e scadenze fiscali");
  await press(page, "Calcola ravvedimento");
  // The dot groups thousands, so the unpaid tax is 1,000.00. It is paid 30 days late, which adds
  // 13.82 and gives the 1,013.82 expected below.
  await page.getByLabel("Tributo non versato").fill("1.000");
  await page.getByLabel("Scadenza originaria").fill("2026-03-16");
  await page.getByLabel("Data pagamento").fill("2026-04-15");
  await press(page, "Calcola");
  expect(await figure(page, "Totale da versare")).toBe(formatEuro(1013.82));

  // Asking twice must still leave one form: the match on `cashLedgerDocuments` below takes an
  // array of one, so a second document would fail it.
  for (let time = 0; time < 2; time += 1) {
    await press(page, "Crea F24 precompilato");
    await page.getByRole("dialog", { name: "F24 - Agenzia delle Entrate" }).waitFor();
    await page.getByText("F24 precompilato creato dal ravvedimento corrente").waitFor();
    await page.keyboard.press("Escape");
  }
  await press(page, "Scarica prospetto corrente");
  await press(page, "Apri PDF");
  // Opening may go on after the click has returned, so the file is read only once both paths are
  // listed.
  await expect.poll(() => app.opened.length).toBe(2);
  expect((await readFile(app.opened[0]!)).subarray(0, 5).toString()).toBe("%PDF-");
  expect(app.data.cashLedgerDocuments).toMatchObject([
    { companyId: otherCompany.id, type: "f24", total: 1013.82, dueDate: "2026-04-15", paymentStatus: "non_pagato" },
  ]);
  // What was due on 16 March is the VAT of February.
  expect(app.data.cashLedgerDocuments[0]?.description).toMatch(/ - 2026-02$/);
  expect(app.data.ravvedimentoCalculations).toMatchObject([{ companyId: otherCompany.id, status: "f24_creato" }]);

  // Whoever has received an act goes to a professional.
  await press(page, "Calcola ravvedimento");
  await page.getByLabel("Tributo non versato").fill("500");
  await page.getByLabel("Ho ricevuto avviso bonario").check();
  await press(page, "Calcola");
  await page.getByText("Verifica professionale richiesta").waitFor();
  expect(await page.getByRole("button", { name: "Crea F24 precompilato" }).isDisabled()).toBe(true);
});
