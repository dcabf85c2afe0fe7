/*
 * Walks the ways through the firm's pages: from a case in the list to its solution and back, and
 * from the list of all clients to one dossier. Most tests start with openStudio, which makes as
 * many like clients as are asked for and signs in their professional. They act through the page
 * and then check three things: the rows, app.data, and the client chooser, whose empty value means
 * that all clients are still in view. Answers passed to openStudio can hold back single commands.
 */
import type { Page } from "playwright-core";
import { expect, test, vi } from "vitest";
import type { Invoice, KanbanCard, ProfessionalNote } from "../../../shared/contracts";
import { addDaysIso, todayUtc } from "../../../shared/dates";
import { invoice } from "../../support/books";
import { firmOn } from "../../support/firm";
import { type Answers, pageOpener, people, signInAs } from "../../support/page";
import { application, office } from "../../support/requests";

const openPage = pageOpener();

/** Nobody has said since when these clients are the firm's: what it follows begins with the year, as their invoices do. */
function inYearOfInvoices(): void {
  // Only the date is replaced. The timers stay real, since polling and the browser's waits would
  // otherwise hang.
  vi.useFakeTimers({ toFake: ["Date"], now: new Date("2026-12-30T09:00:00.000Z") });
}

/** A member of the firm who works for so many clients. */
async function openStudio(
  count: number,
  invoices: Partial<Invoice>[] = [],
  roleIds = ["role-studio"],
  answers?: Answers,
) {
  // One company serves as the pattern for all, so that the clients differ in id and name alone.
  const [first] = office().companies;
  const companies = Array.from({ length: count }, (_, index) => {
    // Two digits keep the names in order as text: 02 comes before 10, while 2 would come after it.
    const number = String(index + 1).padStart(2, "0");
    return { ...first!, id: `c${number}`, ragioneSociale: `Cliente ${number} S.r.l.` };
  });
  const companyIds = companies.map(({ id }) => id);
  const users = await people({ studio: { companyIds, roleIds } });
  const app = application({ companies, users, invoices: invoices.map(invoice) });
  const page = await openPage(app, answers);
  await signInAs(page, "studio");
  return { app, page };
}

/**
 * A locator is looked up anew at each use, so what is built on it follows the rows through every
 * redraw.
 */
const rows = (page: Page) => page.locator(".list tbody tr");
const tab = (page: Page, name: string) => page.locator(`[data-studio-tab="${name}"]`).first().click();

test("what is settled from the list of all clients is done there, and nothing else has changed", async () => {
  inYearOfInvoices();
  const { page } = await openStudio(2, [
    { id: "note", companyId: "c02", type: "TD04", number: "7", sdiState: "consegnata" },
  ]);
  const found = rows(page).filter({ hasText: "Nota di credito 7/2026" });
  await found.getByText("critico").click();
  await page.getByRole("button", { name: "Valida" }).click();
  await page.getByText("Caso validato: Nota di credito 7/2026.").waitFor();
  await found.getByText("fatto").waitFor();
  // The case belongs to c02, but settling it must not switch the page to that client.
  expect(await page.getByLabel("Seleziona il cliente su cui lavorare").inputValue()).toBe("");
  expect(await rows(page).count()).toBeGreaterThan(1);
});

test("the search leads to a client's dossier", async () => {
  const { page } = await openStudio(3);
  // The name is typed in small letters, though the client is written with a capital.
  await page.getByLabel("Ricerca globale").fill("cliente 03");
  await page.keyboard.press("Enter");
  await page.getByText("Prossimo passo consigliato").waitFor();
  await page.getByRole("heading", { name: "Cliente 03 S.r.l." }).waitFor();
  expect(await page.getByLabel("Seleziona il cliente su cui lavorare").inputValue()).toBe("c03");
  // The search is emptied once it has led somewhere.
  expect(await page.getByLabel("Ricerca globale").inputValue()).toBe("");
});

test("a review that is done leaves the queue", async () => {
  const { page } = await openStudio(2, [{ id: "lost", companyId: "c01", number: "9", sdiState: "scartata" }]);
  await tab(page, "documents");
  const review = rows(page).filter({ hasText: "Scarto SDI da correggere" });
  await review.getByText("Attiva 9/2026").click();
  await page.getByRole("button", { name: "Verificato" }).click();
  await page.getByText("Documento verificato: Attiva 9/2026.").waitFor();
  // The settled row stays in view, marked as done, until the page is left.
  await review.getByText("fatto").waitFor();
  // Going to another tab and back builds the list again, this time without the settled row.
  await tab(page, "today");
  await tab(page, "documents");
  expect(await review.count()).toBe(0);
  // Guards the line above, since an empty list would satisfy it as well.
  expect(await rows(page).count()).toBeGreaterThan(0);
});

test("a sale that waits for its sending is not validated: its user is led to it and back", async () => {
  // The invoice is issued but not sent, which is the state that calls for sending. The second
  // invoice is there so that the selected row below says something.
  const waiting = { id: "sale", companyId: "c02", number: "8", state: "emessa", sdiState: "non_inviata" } as const;
  const { app, page } = await openStudio(2, [waiting, { id: "other", companyId: "c02", number: "9" }]);
  await rows(page).filter({ hasText: "Fattura 8/2026" }).getByText("Fattura 8/2026").click();
  await page.getByRole("button", { name: "Vai all'invio" }).click();
  await page.getByText("Completa prima l'invio SDI della fattura").waitFor();
  // The list of invoices opens with the right one selected, not merely with any.
  await page.locator('tr[aria-selected="true"]').filter({ hasText: "8/2026" }).waitFor();
  // Validating a case writes a professional note. None here means that the way to the sending has
  // settled nothing.
  expect(app.data.professionalNotes).toEqual([]);
  await page.getByRole("button", { name: "Torna alla pagina precedente" }).click();
  await rows(page).filter({ hasText: "Fattura 8/2026" }).waitFor();
  // The way there chose client c02, and going back has to undo that choice too.
  expect(await page.getByLabel("Seleziona il cliente su cui lavorare").inputValue()).toBe("");
});

test("a refused invoice is written again, or is of no concern any more in any list", async () => {
  // Shared by this test's invoice so that its state, its answer from the SDI and the day of
  // refusal agree.
  const refused = { companyId: "c02", state: "scartata", sdiState: "scartata", refusedAt: "2026-03-10" } as const;
  const { app, page } = await openStudio(2, [
    { ...refused, id: "refused", number: "8" },
    { companyId: "c02", id: "other" },
  ]);
  const found = rows(page).filter({ hasText: "Fattura 8/2026" });
  await found.getByText("Fattura 8/2026").click();
  await page.getByRole("button", { name: "Vai alla sostituta" }).click();
  await page.getByRole("dialog").getByText("deve scrivere la sostituta entro cinque giorni dallo scarto").waitFor();
  // The explanation comes as a dialog of its own, not as an error message.
  expect(await page.getByText("Operazione non completata").count()).toBe(0);
  await page.keyboard.press("Escape");
  expect(app.data.professionalNotes).toEqual([]);
  await page.getByRole("button", { name: "Torna alla pagina precedente" }).click();
  await found.getByRole("button", { name: "Non rilevante" }).click();
  await found.getByText("fatto").waitFor();
  // Asks the application itself for today's work, apart from what the page has drawn. That way a
  // dismissal is shown to hold for other lists too.
  const refusals = async () => {
    const { items } = await app.ask("studio", "work.today");
    return items.filter(({ title }) => title.includes("scarto")).length;
  };
  expect(await refusals()).toBe(0);
  await found.getByRole("button", { name: "Ripristina" }).click();
  await found.getByRole("button", { name: "Non rilevante" }).waitFor();
  // Restoring brings back exactly one case, not a second copy.
  expect(await refusals()).toBe(1);
});

test("a client is asked once for the document that a case needs", async () => {
  inYearOfInvoices();
  // A sale and a purchase with the same client, type and number. Just the cycle and the due date
  // tell them apart, so a request looked up by its title would confuse them.
  const bill = { companyId: "c01", type: "TD01", sdiState: "consegnata" } as const;
  const { app, page } = await openStudio(2, [
    { ...bill, id: "sale", number: "7", dueDate: "2026-01-02" },
    { ...bill, id: "purchase", number: "7", dueDate: "2026-01-03", cycle: "passiva" },
  ]);
  // Waits for the number of cards before going on, and closes the message so that the next round
  // doesn't meet the old one.
  const ask = async (position: number, cards: number) => {
    const found = rows(page).filter({ hasText: "Fattura 7/2026" }).nth(position);
    await found.getByRole("button", { name: "Richiedi documento" }).click();
    await expect.poll(() => app.data.kanbanCards.length).toBe(cards);
    await page.getByRole("button", { name: "Chiudi messaggio" }).click();
  };
  await ask(0, 1);
  // The second invoice gets a card of its own, although its title equals that of the first.
  await ask(1, 2);
  const notes = app.data.professionalNotes.map(({ title, visibility }) => [title, visibility]);
  expect(notes).toEqual(Array(2).fill(["Richiesta documenti: Fattura 7/2026", "cliente"]));

  const first = rows(page).filter({ hasText: "Fattura 7/2026" }).first();
  await first.getByRole("button", { name: "Richiedi documento" }).click();
  // Asking again for the same invoice leads to its client, which shows that the click was handled.
  // The count below can then be trusted to stay at 2.
  await expect.poll(() => page.getByLabel("Seleziona il cliente su cui lavorare").inputValue()).toBe("c01");
  expect(app.data.kanbanCards.length).toBe(2);
});

test("who also has another role in the firm opens the dossier of a client as well", async () => {
  // With two roles this user doesn't begin on the firm's page, and so opens it from the menu
  // first.
  const { page } = await openStudio(2, [], ["role-studio", "role-admin"]);
  await page.getByRole("button", { name: "Studio professionale" }).click();
  // The client is chosen in the page's own filter here, not in the chooser at the top.
  await page.getByLabel("Perimetro").selectOption("c02");
  await tab(page, "clients");
  await page.getByText("Prossimo passo consigliato").waitFor();
  await page.getByRole("heading", { name: "Cliente 02 S.r.l." }).waitFor();
});

test("documents are asked for before the VAT that waits for them is due", async () => {
  // The day is chosen close to a deadline: VAT is due on the 16th, so the date proposed on 14
  // December has to be the 15th.
  const archive = firmOn("2026-12-14");
  const companyIds = archive.companies.map(({ id }) => id);
  const page = await openPage(application({ ...archive, users: await people({ studio: { companyIds } }) }));
  await signInAs(page, "studio");
  await tab(page, "documents");
  await page.getByRole("button", { name: "Richiedi documento" }).first().click();
  expect(await page.getByLabel("Scadenza").inputValue()).toBe("2026-12-15");
});

test("a missing document is asked for, handed in, rejected with a reason and verified", async () => {
  const { app, page } = await openStudio(2);
  await tab(page, "documents");
  await page.getByRole("button", { name: "Richiedi documento" }).first().click();
  await page.locator('[name="companyId"]').selectOption("c02");
  await page.getByLabel("Documento", { exact: true }).fill("Estratto conto");
  // Dates written as year, month and day sort as text in the order of time, so plain strings can
  // be compared.
  expect((await page.getByLabel("Scadenza").inputValue()) > todayUtc()).toBe(true);
  // What is due soon is among today's work.
  await page.getByLabel("Scadenza").fill(addDaysIso(todayUtc(), 3));
  await page.getByRole("button", { name: "Crea richiesta" }).click();

  // The title is part of the row in each of the lists used below, so this one locator serves for
  // all of them.
  const request = rows(page).filter({ hasText: "Estratto conto" });
  // Whoever asks again is led to what was asked for already.
  await tab(page, "today");
  await request.getByRole("button", { name: "Richiedi documento" }).click();
  await page.getByRole("dialog", { name: "Estratto conto" }).waitFor();
  await page.keyboard.press("Escape");
  // No card and still a single request: the second click has created nothing.
  expect([app.data.kanbanCards.length, app.data.studioDocumentRequests.length]).toEqual([0, 1]);
  await tab(page, "documents");
  // Used before and after the rejection. The exact text is needed because the row may also contain
  // "Richiesta documenti: Estratto conto".
  const upload = async () => {
    await request.getByText("Estratto conto", { exact: true }).click();
    const file = { name: "giugno.pdf", mimeType: "application/pdf", buffer: Buffer.from("%PDF") };
    await page.getByLabel("File").setInputFiles(file);
    await page.getByRole("button", { name: "Carica nel fascicolo" }).click();
  };
  await upload();
  await page.getByRole("button", { name: "Respinta" }).click();
  // Turning away from the question leaves the document undecided, so that the same button is there
  // for the next line.
  await page.getByRole("dialog").getByRole("button", { name: "Annulla" }).click();
  await page.getByRole("button", { name: "Respinta" }).click();
  await page.getByRole("textbox", { name: "Motivo" }).fill("Manca la seconda pagina");
  await page.getByRole("button", { name: "Respingi" }).click();
  await request.getByText("da correggere").waitFor();

  // The corrected file goes to the same request, which still shows why the first one was turned
  // down.
  await upload();
  await page.getByText("Manca la seconda pagina").waitFor();
  await page.getByText(/^Documento caricato nel fascicolo/).waitFor();
  await page.keyboard.press("Escape");
  // Among all that is to be looked at it leads to the same place.
  await page.locator("[data-studio-document-choice]").selectOption("reviews");
  await request.getByText("Richiesta documenti: Estratto conto").click();
  await page.getByRole("button", { name: "Verifica documento" }).click();
  await page.getByText("Documento verificato.").waitFor();
  await request.getByText("fatto").waitFor();
  // In the archive the request has to turn up as verified, where in the list before it was merely
  // marked as done.
  await page.locator("[data-studio-document-choice]").selectOption("archive");
  await request.getByText("verificato", { exact: true }).first().waitFor();
});

test("whoever comes back from a client finds the list of all as he had left it", async () => {
  // Sixty clients fill three pages, so there is a second page to come back to.
  const { page } = await openStudio(60);
  await tab(page, "clients");
  await page.getByRole("button", { name: "Successiva" }).click();
  const last = rows(page).last();
  // The name of the last row is kept to prove later that the same part of the list is shown.
  const name = await last.locator("td").first().innerText();
  await last.scrollIntoViewIfNeeded();
  // The view scrolls inside its own element, so the window's position would say nothing.
  const scrolled = () => page.locator(".view").evaluate((view) => view.scrollTop);
  const before = await scrolled();
  // If the page had not scrolled at all, finding it at the same place afterwards would prove
  // nothing.
  expect(before).toBeGreaterThan(0);

  await last.getByRole("button", { name: "Apri dossier" }).click();
  await page.getByText("Prossimo passo consigliato").waitFor();
  // A dossier starts at its top and doesn't inherit the position of the list.
  expect(await scrolled()).toBe(0);
  await page.getByRole("button", { name: "Tutti i clienti" }).click();
  await page.getByText("Pagina 2 di 3").waitFor();
  expect(await last.locator("td").first().innerText()).toBe(name);
  expect(await scrolled()).toBe(before);

  await tab(page, "today");
  await page.getByLabel("Casi").selectOption("all");
  for (let click = 0; click < 2; click += 1) await page.getByRole("button", { name: "Da fare", exact: true }).click();
  const tax = rows(page).filter({ hasText: "Secondo acconto imposte" }).first();
  await tax.getByRole("button", { name: "Continua" }).click();
  // Continuing a case does choose its client. Which one depends on the order of the rows, so any
  // value but the empty one will do.
  await expect.poll(() => page.getByLabel("Seleziona il cliente su cui lavorare").inputValue()).not.toBe("");
  // The F24 form of the tax is open, with what is to be paid.
  await page.getByRole("dialog", { name: "Nuovo F24" }).waitFor();
  expect(await page.locator('[name="dueDate"]').inputValue()).not.toBe("");
  await page.keyboard.press("Escape");
  await page.getByRole("button", { name: "Torna alla pagina precedente" }).click();
  // Back on the list, all clients are in view again, and the wait below shows that its filter is
  // there.
  await expect.poll(() => page.getByLabel("Seleziona il cliente su cui lavorare").inputValue()).toBe("");
  await page.getByLabel("Casi").waitFor();
});

test("quick clicks hit the rows that their user sees, and what was dismissed comes back where it was", async () => {
  inYearOfInvoices();
  // Six invoices, numbered 70 to 75, give enough rows to click three and still have three
  // untouched.
  const sales = Array.from({ length: 6 }, (_, index) => ({
    id: `sale-${index}`,
    companyId: "c01",
    number: `7${index}`,
  }));
  // The executor of a Promise runs at once, so the real function is in place long before it is
  // called below.
  let answerFirst = () => {};
  const afterThird = new Promise<void>((resolve) => {
    answerFirst = resolve;
  });
  const { app, page } = await openStudio(2, sales, undefined, {
    "studio.upsertNote": async (note, send) => {
      // The note for the first row waits until the test lets it go, and the others pass at once.
      // The name first is assigned further down, which works because this runs only after the
      // clicks.
      if ((note as ProfessionalNote).title.includes(first)) await afterThird;
      return send();
    },
  });
  const cases = rows(page).filter({ hasText: /Fattura 7\d/ });
  const titles = await cases.locator("td:nth-child(2) .two-lines > span").allTextContents();
  const first = titles[0]!;
  expect(titles.length).toBe(6);
  // Brings the rows to the middle, so that all three buttons lie within the window. The mouse
  // clicks at fixed points and doesn't scroll.
  await cases.nth(1).evaluate((row) => row.scrollIntoView({ block: "center" }));
  // Where the user aims is settled before he clicks for the first time.
  const aims = await Promise.all(
    [0, 1, 2].map((row) => cases.nth(row).getByRole("button", { name: "Non rilevante" }).boundingBox()),
  );
  // Clicks on the screen itself, ten pixels into each button and without waiting. If a row moved
  // or vanished after the first click, the next would hit the wrong case.
  for (const aim of aims) await page.mouse.click(aim!.x + 10, aim!.y + 10);
  const dismissed = () => app.data.professionalNotes.map(({ title }) => title.replace("Non rilevante: ", "")).sort();
  // The second and third are stored while the first is still held back, so slice(1, 3) is
  // expected.
  await expect.poll(dismissed).toEqual(titles.slice(1, 3).sort());
  await cases.nth(2).getByText("fatto").waitFor();
  // Now the late answer arrives. It has to mark its own row and leave the two that are done
  // already.
  answerFirst();
  await cases.nth(0).getByText("fatto").waitFor();
  expect(dismissed()).toEqual(titles.slice(0, 3).sort());
  // Sorting is left out here on purpose of the check: the six rows must stand in their first
  // order.
  expect(await cases.locator("td:nth-child(2) .two-lines > span").allTextContents()).toEqual(titles);

  // The second row is taken back, which leaves the first and the third dismissed.
  await cases.nth(1).getByRole("button", { name: "Ripristina" }).click();
  await cases.nth(1).getByRole("button", { name: "Non rilevante" }).waitFor();
  await tab(page, "clients");
  await tab(page, "today");
  // Four rows remain after the list is built again: the restored one and the last three. Both
  // sides are sorted, since this line is about which rows are there.
  const left = [titles[1]!, ...titles.slice(3)].sort();
  expect((await cases.locator("td:nth-child(2) .two-lines > span").allTextContents()).sort()).toEqual(left);
});

test("the board of all clients opens from the team, and shows which cards a client sees", async () => {
  const { app, page } = await openStudio(2);
  // Creates cards by command, alike in all but client, title and visibility.
  const add = (companyId: string, title: string, visibility: KanbanCard["visibility"]) =>
    app.command("studio", "kanban.upsertCard", {
      companyId,
      title,
      visibility,
      description: "",
      status: "todo",
      priority: "medium",
      assignee: "commercialista",
      tags: [],
    });
  await add("c01", "Parere sul regime", "solo_studio");
  await add("c02", "Contratto di affitto", "cliente_studio");
  // The page doesn't know of the two cards yet. Without new data the team's figures would lack
  // them.
  await page.getByRole("button", { name: "Ricarica dati" }).click();
  await tab(page, "team");
  const self = rows(page).filter({ hasText: "Utente studio" });
  // The cards belong to two clients, so a 2 in this column counts across all of them.
  await self.locator("td:nth-child(4)").getByText("2", { exact: true }).waitFor();
  // Who has no request and nothing overdue has none of them: that is a number, too.
  for (const column of [3, 7]) expect(await self.locator(`td:nth-child(${column})`).textContent()).toBe("0");

  await page.getByRole("button", { name: "Apri bacheca" }).click();
  // Reads the whole text of a card, in which the board writes out who can see it.
  const seen = (title: string) => page.locator("[data-kanban-card]").filter({ hasText: title }).textContent();
  expect(await seen("Parere sul regime")).toContain("Solo studio");
  expect(await seen("Contratto di affitto")).toContain("Visibile al cliente");
  // The board was opened for all clients and no single one has been chosen on the way.
  expect(await page.getByLabel("Seleziona il cliente su cui lavorare").inputValue()).toBe("");
});
