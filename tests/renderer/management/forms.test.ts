/*
 * Drives the management pages in a browser, against an application held in the same process, and
 * checks both what the page shows and what ends up in app.data. Each test gets its own application
 * and a signed-in page from openAs. Clicks and typing go through the page, while some records are
 * written straight through app.command, so a page may have to show what it did not enter itself.
 * Since saving is asynchronous, a test waits for a dialog to go or polls a figure before it reads
 * the data.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { MonthName, Snapshot } from "../../../shared/contracts";
import { formatEuro } from "../../../shared/format";
import { invoice } from "../../support/books";
import { pageOpener, people, signInAs } from "../../support/page";
import { application } from "../../support/requests";
import { choice, field, figure, press } from "../../support/steps";

const openPage = pageOpener();

/**
 * The parts are spread after the users, so a test that passes users of its own replaces the
 * standard ones.
 */
async function openAs(user: string, parts: Partial<Snapshot> = {}) {
  const app = application({ users: await people(), ...parts });
  const page = await openPage(app);
  await signInAs(page, user);
  return { app, page };
}

/**
 * A form that is refused keeps its dialog open, so waiting for it to be detached is also the proof
 * that saving succeeded.
 */
const closed = (page: Page) => page.getByRole("dialog").waitFor({ state: "detached" });

test("a cost is entered from the balance, and from the analysis a revenue", async () => {
  const { app, page } = await openAs("accountant");
  await press(page, "Bilancio e conto economico");
  await page.getByRole("tab", { name: "Conto economico" }).click();
  await press(page, "+ Voce conto economico");
  await field(page, "Importo").fill("120,50");
  await press(page, "Salva voce");
  // The description is still empty, so the first attempt must save nothing and put the focus on
  // the field at fault. The amount typed before stays, and only the description is filled in for
  // the second attempt.
  await page.locator(`[name="description"]:focus:invalid`).waitFor();
  await field(page, "Descrizione").fill("Interessi mutuo");
  await press(page, "Salva voce");
  await closed(page);
  await page.getByRole("heading", { name: "Bilancio e conto economico", exact: true }).waitFor();

  await press(page, "Costi e ricavi");
  await press(page, "Nuovo costo/ricavo");
  await choice(page, "Tipo").selectOption("Costo");
  expect(await choice(page, "Conto").inputValue()).toBe("610.001");
  await choice(page, "Tipo").selectOption("Ricavo");
  await field(page, "Importo").fill("1.000");
  await field(page, "Descrizione").fill("Affitto attivo");
  await press(page, "Salva voce");
  await closed(page);
  // The revenue of 1.000 less the cost of 120,50 entered from the balance gives 879,50: both forms
  // feed the same list.
  await expect.poll(() => figure(page, "Margine")).toBe(formatEuro(879.5));
  // The newest item comes first. Matching an array also fixes its length, so the refused attempt
  // can't have left a third item behind.
  expect(app.data.costRevenueItems).toMatchObject([
    { type: "ricavo", category: "Servizi", accountCode: "705.002", amount: 1000 },
    { type: "costo", category: "Mutuo/leasing", accountCode: "610.001", costCenterCode: "FIN", amount: 120.5 },
  ]);

  // A figure opens what it is made of, and each row where it comes from.
  await page.locator('.figures [data-key="Costi"] button').click();
  await page.getByRole("row").filter({ hasText: "Interessi mutuo" }).click();
  await press(page, "Apri origine");
  await page.getByRole("dialog", { name: "Costo - Mutuo/leasing" }).waitFor();
});

test("whoever sees several companies has the books of one before him, and chooses which", async () => {
  const year = new Date().getFullYear();
  const point = (companyId: string, month: MonthName, budget: number) => {
    return { companyId, year, month, budget, revenues: 0, directCosts: 0, indirectCosts: 0, margin: 0 };
  };
  const { app, page } = await openAs("platform", {
    managementSeries: [point("company-initial", "Gen", 100), point("company-other", "Gen", 200)],
    invoices: [invoice({ companyId: "company-other" })],
  });
  // Posted by command before any movement is typed, so that the books of the second company
  // already hold one movement.
  await app.command("platform", "invoice.postAccounting", { invoiceId: "f1" });
  await press(page, "Costi e ricavi");
  await expect.poll(() => figure(page, "Budget")).toBe(formatEuro(100));
  await page.getByLabel("Seleziona l'azienda su cui lavorare").selectOption({ index: 1 });
  await expect.poll(() => figure(page, "Budget")).toBe(formatEuro(200));
  await press(page, "Imposta budget");
  // The form opens on the budget of the company that is chosen, 200, and not on the 100 of the
  // first one.
  expect(await field(page, "Gen").inputValue()).toBe("200,00");
  await field(page, "Feb").fill("50");
  await press(page, "Salva budget");
  await page.getByText(`Budget ${year} salvato.`).waitFor();
  await expect.poll(() => figure(page, "Budget")).toBe(formatEuro(250));
  // February was added to the other company alone: 200 + 50 = 250 there, and still a single month
  // here.
  expect(app.data.managementSeries.filter(({ companyId }) => companyId === "company-initial")).toHaveLength(1);

  // Another year has a budget of its own, and so has the way back.
  await press(page, "Imposta budget");
  await field(page, "Anno").fill(String(year + 1));
  await press(page, "Salva budget");
  await closed(page);
  await expect.poll(() => figure(page, "Budget")).toBe(formatEuro(250));
  // Resetting the filters must keep the chosen company. Falling back to the first one would show
  // 100.
  await press(page, "Reset filtri");
  await expect.poll(() => figure(page, "Budget")).toBe(formatEuro(250));

  // A movement is written in the same books, which are not those of the first company.
  await press(page, "Prima nota contabile");
  await press(page, "Nuova registrazione");
  // The first line takes the debit and the last one the credit, 10 each, so that the movement
  // balances.
  await page.getByRole("dialog").getByLabel("Dare", { exact: true }).first().fill("10");
  await page.getByRole("dialog").getByLabel("Avere", { exact: true }).last().fill("10");
  await press(page, "Registra movimento");
  await closed(page);
  expect(app.data.movements).toMatchObject([{ companyId: "company-other", origin: "manuale" }, { invoiceId: "f1" }]);
  const rows = page.getByRole("row").filter({ hasText: "Registrazione manuale" });
  await rows.waitFor();
  await page.getByLabel("Seleziona l'azienda su cui lavorare").selectOption({ index: 0 });
  await rows.waitFor({ state: "detached" });

  // A link to the books of the other company opens them.
  await press(page, "Fatture e documenti");
  await press(page, "Registra incasso");
  await page.getByRole("dialog").waitFor();
  // The payment form is sent by keyboard, with the values that it proposes. The selector was left
  // on the first company, so the manual row can only come back if the link has switched the books.
  await page.keyboard.press("Control+Enter");
  await page.getByRole("row").filter({ hasText: "Incasso fattura 1/2026" }).waitFor();
  await rows.waitFor();
});

test("what a professional looks for in a client's figures leaves a trace", async () => {
  const { app, page } = await openAs("studio");
  await page.getByLabel("Seleziona il cliente su cui lavorare").selectOption({ index: 1 });
  await press(page, "Costi e ricavi");
  await choice(page, "Periodo").selectOption("Mese");
  // Gives undefined until the event has been recorded, which the poll takes as a reason to try
  // again.
  const trace = () => app.data.securityEvents.find(({ action }) => action === "studio.managementFiltersChanged");
  await expect.poll(trace).toMatchObject({
    companyIds: ["company-initial"],
    message: expect.stringContaining("prima=[data-management-period] | dopo=month"),
  });
});
