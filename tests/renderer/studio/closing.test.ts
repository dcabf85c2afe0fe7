/*
 * Follows the firm's monthly work for its clients: checklists, closing and reopening a period,
 * reports, notes and requests to a client. Each test starts from openMay, which fixes the day,
 * signs in the professional and chooses May 2026 on a tab. Some steps are sent straight to the
 * application with app.command, and the page learns of them once it reloads its data or draws
 * another tab. Results are read from the page's figures and tables and from app.data.
 */
import { readFile } from "node:fs/promises";
import { expect, test } from "vitest";
import type { Company } from "../../../shared/contracts";
import { firmOn } from "../../support/firm";
import { pageOpener, people, signInAs } from "../../support/page";
import { application } from "../../support/requests";
import { figure, press } from "../../support/steps";

const openPage = pageOpener();

/** The firm's partner on 12 June 2026, before the month of May of his five clients. */
async function openMay(tab: string, changed: Partial<Company> = {}) {
  const archive = firmOn("2026-06-12");
  // Changes go to alfa alone. The other four clients keep the firm's usual data and serve as a
  // measure.
  const companies = archive.companies.map((company) => (company.id === "alfa" ? { ...company, ...changed } : company));
  const companyIds = companies.map(({ id }) => id);
  // The admin belongs to alfa, so that there is somebody on the client's side who can be named and
  // asked.
  const users = await people({ studio: { companyIds }, admin: { companyIds: ["alfa"] } });
  const app = application({ ...archive, companies, users });
  const page = await openPage(app);
  await signInAs(page, "studio");
  await page.getByRole("tab", { name: tab }).click();
  await page.getByRole("combobox", { name: "Periodo" }).selectOption("maggio 2026");
  return { app, page };
}

test("the month of all clients is begun at once, and one of them is closed, changed and closed again", async () => {
  const { app, page } = await openMay("IVA e chiusure");
  expect(await figure(page, "Non avviate")).toBe("5");
  await press(page, "Genera o aggiorna le checklist di 5 clienti");
  await page.getByText("Checklist di maggio 2026: fatto per 5 clienti.").waitFor();
  expect(await figure(page, "Non avviate")).toBe("0");

  await press(page, "Alfa S.r.l.");
  await page.getByRole("table", { name: "Checklist di chiusura" }).waitFor();
  // The second column holds the names of the checks. Their order is noted now and compared after
  // each click.
  const checks = page.getByRole("table", { name: "Checklist di chiusura" }).locator("td:nth-child(2)");
  const inOrder = await checks.allTextContents();
  const complete = page.getByRole("button", { name: "Completa", exact: true });
  // Each completed check loses its button, so the first one is a different button every time.
  // Waiting for the count to fall by one, say from 3 to 2, keeps the next click from landing on a
  // row that is about to change.
  for (let left = await complete.count(); left > 0; left -= 1) {
    await complete.first().click();
    await expect.poll(() => complete.count()).toBe(left - 1);
    expect(await checks.allTextContents()).toEqual(inOrder);
  }
  // Pressed without the confirmation, this must store nothing.
  await press(page, "Finalizza chiusura");
  expect(app.data.studioWorkflowRecords).toEqual([]);
  // Used for both closings. The confirmation has to be ticked each time, and the question comes
  // each time because the F24 is still missing.
  const close = async () => {
    await page.getByLabel("Confermo di avere verificato").check();
    await press(page, "Finalizza chiusura");
    // Four days before its VAT is due nobody has prepared the form.
    const question = page.getByRole("dialog", { name: "Chiudere maggio 2026, anche se manca qualcosa?" });
    await question.getByText("F24 IVA 2026-05 di 132,00").waitFor();
    await question.getByRole("button", { name: "Chiudi comunque" }).click();
  };
  await close();
  await page.getByText("Periodo chiuso", { exact: true }).waitFor();

  // The movement balances: 5 in debit on 630.002 and 5 in credit on 100.001. Its date, 31 May,
  // puts it into the month that has just been closed.
  const line = { accountCode: "630.002", description: "Spese", debit: 5, credit: 0 };
  await app.command("studio", "accounting.createMovement", {
    companyId: "alfa",
    date: "2026-05-31",
    cause: "BANCA",
    description: "Commissioni",
    lines: [line, { ...line, accountCode: "100.001", debit: 0, credit: 5 }],
  });
  // The movement went past the page, which has to fetch it before it can offer to reopen the
  // month.
  await press(page, "Ricarica dati");
  await press(page, "Riapri e ricontrolla");
  await page.getByLabel("Motivo della riapertura").fill("Commissioni dimenticate");
  // The search is kept to the dialog, so that a button of the same name on the page behind it
  // can't be hit.
  await page.locator("dialog").getByRole("button", { name: "Riapri periodo" }).click();
  await close();
  // The second closing is kept as a version of its own.
  await page.getByText(/versione 2$/).waitFor();
  await press(page, "Tutti i clienti");
  expect(await figure(page, "Chiuse")).toBe("1");
});

test("what is open of one month says so under the next, which begins its own checklist", async () => {
  const { app, page } = await openMay("IVA e chiusure");
  // April gets its checklist by command, while the page stays on May.
  await app.command("studio", "studio.generateClosureChecklist", { companyId: "alfa", period: "2026-04" });
  await press(page, "Ricarica dati");
  await press(page, "Alfa S.r.l.");
  const open = page.getByRole("table", { name: "Controlli di altri mesi" }).locator("tbody tr");
  await open.first().waitFor();
  // Each open check from another month has to name its month, or it would look like one of May.
  for (const row of await open.allTextContents()) expect(row).toContain("aprile 2026");
  // What is done there stands as it is by now.
  await open.first().getByRole("button", { name: "Completa" }).click();
  await open.first().getByText("fatto").waitFor();
  // The row remains in the table after the click and its first cell tells the new state.
  expect(await open.first().locator("td").first().textContent()).toBe("completata");

  await press(page, "Genera checklist");
  await page.getByRole("table", { name: "Checklist di chiusura" }).waitFor();
  // Two periods in the set mean that May got its own checks and April's were left in place.
  expect(new Set(app.data.studioClosureTasks.map(({ period }) => period))).toEqual(new Set(["2026-04", "2026-05"]));
});

test("the clients without a report on the chosen month get theirs, one by one or all at once", async () => {
  const { app, page } = await openMay("Report");
  expect(await figure(page, "Senza report")).toBe("5");
  const client = page.getByRole("row").filter({ hasText: "Beta S.n.c." });
  await client.getByRole("button", { name: "Genera report" }).click();
  await press(page, "Apri file");
  // The report is opened outside the page, and the application records its path.
  await expect.poll(() => app.opened.length).toBe(1);
  // A PDF file begins with these five characters, so a real document was written and not just an
  // entry made.
  expect((await readFile(app.opened[0]!)).subarray(0, 5).toString()).toBe("%PDF-");
  await page.keyboard.press("Escape");
  expect(await figure(page, "Senza report")).toBe("4");

  // The button counts the clients that are left: five less the one done by hand.
  await press(page, "Genera i 4 report mancanti");
  await page.getByText("Report di maggio 2026: fatto per 4 clienti.").waitFor();
  expect(await figure(page, "Senza report")).toBe("0");
  // A set drops repeated companies, so a size of 5 means that every client has a report.
  expect(new Set(app.data.studioClientReports.map(({ companyId }) => companyId)).size).toBe(5);
  // Another month is another matter.
  await page.getByRole("combobox", { name: "Periodo" }).selectOption("aprile 2026");
  expect(await figure(page, "Senza report")).toBe("5");
});

test("a note is kept with a client, and says nothing of the work that it closes", async () => {
  const { app, page } = await openMay("IVA e chiusure");
  // The bracketed mark at the end of the content ties the note to a deadline. It is data for the
  // program, and the table below must show the sentence without it.
  await app.command("studio", "studio.upsertNote", {
    companyId: "alfa",
    category: "fiscale",
    visibility: "studio",
    status: "chiusa",
    title: "Acconto verificato",
    content: "Calcolato sullo storico. [studio-deadline:acconto-alfa]",
  });
  await page.getByRole("tab", { name: "Team" }).click();
  await press(page, "Nuova nota");
  // Without exact, the word would also fit the label of the page's client chooser.
  await page.getByRole("combobox", { name: "Cliente", exact: true }).selectOption("Beta S.n.c.");
  await page.getByLabel("Titolo").fill("Regime da rivedere");
  await page.getByLabel("Nota", { exact: true }).fill("Chiedere il fatturato previsto.");
  await press(page, "Salva nota");
  const notes = page.getByRole("table", { name: "Note professionali" });
  await notes.getByText("Chiedere il fatturato previsto.").waitFor();
  expect(await notes.getByText("Calcolato sullo storico.").textContent()).toBe("Calcolato sullo storico.");
});

test("what only the client can complete is asked of him, with what the firm has to say of itself", async () => {
  // Emptying this code for alfa makes the check on the company's setup fail for want of the
  // professional's data.
  const { app, page } = await openMay("IVA e chiusure", { accountantFiscalCode: "" });
  await press(page, "Alfa S.r.l.");
  await press(page, "Genera checklist");
  const check = page.getByRole("row", { name: "Setup fiscale e contabile" });
  await check.getByText('dati professionista. Puo farlo Utente admin, in "Dati azienda".').waitFor();
  await check.getByRole("button", { name: "Chiedi al cliente" }).click();
  await press(page, "Salva scheda");
  // The button's new name shows that the check now knows its request, so the same thing won't be
  // asked twice.
  await check.getByRole("button", { name: "Apri richiesta" }).waitFor();
  // Alfa's own code was emptied, so the expected one is taken from beta, which has the same firm.
  const { accountantFiscalCode } = app.data.companies.find(({ id }) => id === "beta")!;
  // The card goes to the client's user and both sides can see it. Its text carries the code that
  // the client has to enter.
  expect(app.data.kanbanCards[0]).toMatchObject({
    ...{ companyId: "alfa", assignedUserId: "admin", actionRequiredTo: "cliente", visibility: "cliente_studio" },
    description: expect.stringContaining(`CF commercialista: ${accountantFiscalCode}`),
  });
});
