/*
 * Drives the task board in the page and compares what it shows with the cards in the application's
 * data. Two routes change a card: the page, as the signed-in user, and direct commands, which play
 * a colleague working at the same time. Because direct commands don't pass through the page, it
 * may hold an outdated card, and many of the tests rest on that gap. They check that changes from
 * both sides survive, that repeated sending creates no duplicates, and that each person finds the
 * work meant for them.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { Commands } from "../../../shared/contracts";
import { type Answers, companiesInUse, pageOpener, people, signInAs } from "../../support/page";
import { application } from "../../support/requests";
import { figure } from "../../support/steps";

type Payload = Commands["kanban.upsertCard"]["payload"];

const openPage = pageOpener();

/**
 * Signing in is left to enter, so that a test can first store the cards that the page should find.
 * The answers given here affect the page's requests, not those made through store.
 */
async function openTasks(user: string, answers?: Answers) {
  const companies = companiesInUse();
  const app = application({ users: await people(), companies });
  // The parts are spread last and override the defaults. Passing a stored card with its id changes
  // that card instead of adding another.
  const store = (by: string, parts: Partial<Payload> = {}) => {
    const card = { title: "Caricare F24", description: "", status: "todo", priority: "high", tags: [] };
    const assignment = { assignee: "cliente", visibility: "cliente_studio" };
    return app.command(by, "kanban.upsertCard", { ...assignment, ...card, ...parts } as Payload);
  };
  const page = await openPage(app, answers);
  const enter = async () => {
    await signInAs(page, user);
    await page.getByRole("button", { name: "Attivita da fare" }).click();
  };
  return { app, page, store, enter, stored: (id: string) => app.data.kanbanCards.find((card) => card.id === id)! };
}

const column = (page: Page, name: string) => page.getByRole("region", { name, exact: true });
const sheet = (page: Page) => page.getByRole("dialog", { name: "Caricare F24" });

test("a card is created, taken in charge, and moved by keyboard and by mouse", async () => {
  const { app, page, enter } = await openTasks("accountant");
  await enter();
  await page.getByRole("button", { name: "+ Nuova scheda" }).click();
  await page.getByLabel("Titolo").fill("Caricare F24");
  // A line of the checklist that begins with [x] is stored as done, the others as open.
  await page.getByLabel("Checklist").fill("Scaricare il modello\n[x] Chiedere la delega");
  // The double click tries to save twice. The comparison further down with a list of one card
  // would fail if a second had been created.
  await page.getByRole("button", { name: "Salva scheda" }).dblclick();
  const row = page.getByRole("row", { name: /Caricare F24/ });
  await row.getByRole("button", { name: "Prendi in carico" }).click();
  await page.getByText(/^ATT-\d{4}-0001 presa in carico da Utente accountant/).waitFor();
  expect(app.data.kanbanCards).toMatchObject([
    { status: "taken", assignedUserId: "accountant", checklist: [{ done: false }, { done: true }] },
  ]);

  await page.getByRole("button", { name: "Apri bacheca" }).click();
  // The arrow key brings the focus to the card; the two moves to the right then take it from taken
  // to review.
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Control+ArrowRight");
  await page.keyboard.press("Control+ArrowRight");
  await column(page, "In verifica").getByText("Caricare F24").waitFor();
  // The board and the stored card need not change at the same moment, so the test waits for both.
  await expect.poll(() => app.data.kanbanCards[0]!.status).toBe("review");
  await page.keyboard.press("Enter");
  await sheet(page).waitFor();
  await page.keyboard.press("Escape");
  // Closing the sheet has to return the focus to the card, or the keyboard user would lose the
  // place on the board.
  expect(await page.evaluate(() => document.activeElement?.textContent)).toContain("Caricare F24");

  await page.getByRole("button", { name: /^Caricare F24/ }).dragTo(column(page, "Bloccata"));
  await column(page, "Bloccata").getByText("Caricare F24").waitFor();
  await expect.poll(() => app.data.kanbanCards[0]!.status).toBe("blocked");
});

test("what is said and ticked on a card stays beside what a colleague changes there at the same time", async () => {
  const { app, page, store, enter, stored } = await openTasks("accountant");
  const card = await store("admin", { checklist: [{ text: "Modello" }, { text: "Quietanza" }], coverColor: "#176b87" });
  await enter();
  await page.getByText("Caricare F24").click();
  // The sheet is already open when this change is stored, so the page ticks and comments on a card
  // that it knows in its older form.
  await store("admin", { ...card, description: "Entro lunedi", comments: [{ content: "Ci penso io" }] });
  await page.getByRole("checkbox", { name: "Modello" }).check();
  await page.getByLabel("Commento").fill("Inviata la delega");
  await page.getByRole("button", { name: "Commenta" }).click();
  await sheet(page).getByText("Inviata la delega").waitFor();
  await sheet(page).getByText("Entro lunedi").waitFor();
  // The colleague's comment comes first and neither replaces the other.
  expect(stored(card.id).comments.map(({ content }) => content)).toEqual(["Ci penso io", "Inviata la delega"]);

  await page.getByRole("button", { name: "Modifica" }).click();
  // The card moves while the form is open. Saving the form must not put the old status back, since
  // the user has not touched it.
  await app.command("admin", "kanban.moveCard", { cardId: card.id, status: "doing" });
  await page.getByRole("dialog").getByLabel("Priorita").selectOption("critical");
  await page.getByLabel("Colore copertina").selectOption("");
  await page.getByLabel("Utente specifico").selectOption("accountant");
  await page.getByRole("button", { name: "Aggiorna scheda" }).click();
  await sheet(page).waitFor();
  const now = stored(card.id);
  expect(now).toMatchObject({ priority: "critical", status: "doing", description: "Entro lunedi" });
  // Choosing a specific user also sets whose turn it is: picking the accountant gives contabile in
  // both fields.
  expect(now).toMatchObject({ assignedUserId: "accountant", actionRequiredTo: "contabile", assignee: "contabile" });
  expect(now.checklist.map(({ done }) => done)).toEqual([true, false]);
  expect(now.coverColor).toBeUndefined();
});

test("a comment that is sent again, because nobody could tell whether it had arrived, is there once", async () => {
  // Holds one entry, so pop is truthy once: the first save from the page reaches the archive but
  // its answer is lost, and later ones are answered normally.
  const lost = ["kanban.upsertCard"];
  const { page, store, enter, stored } = await openTasks("accountant", {
    "kanban.upsertCard": async (_, send) => {
      const answer = await send();
      if (lost.pop()) throw new Error("Il server non ha confermato il salvataggio. Controlla prima di ripeterla.");
      return answer;
    },
  });
  const { id } = await store("admin");
  await enter();
  await page.getByText("Caricare F24").click();
  const comment = page.getByLabel("Commento");
  await comment.fill("Inviata");
  await page.getByRole("button", { name: "Commenta" }).click();
  await page.getByText("Salvataggio da controllare").waitFor();
  // The first round repeats the unconfirmed comment and must leave it there once. The second sends
  // the same words after a confirmed save, which is a new comment, so there are two.
  for (const said of [["Inviata"], ["Inviata", "Inviata"]]) {
    await comment.fill("Inviata");
    await page.getByRole("button", { name: "Commenta" }).click();
    // The field is emptied once the save is confirmed, so the data is read after that.
    await expect.poll(() => comment.inputValue()).toBe("");
    expect(stored(id).comments.map(({ content }) => content)).toEqual(said);
  }
});

test("whoever is given work finds it where he starts, whichever client it is for; the client doesn't see it", async () => {
  const companies = companiesInUse();
  const companyIds = companies.map(({ id }) => id);
  const users = await people({ accountant: { companyIds }, studio: { companyIds } });
  const app = application({ users, companies });
  const page = await openPage(app);
  const field = (name: string) => page.getByRole("dialog").getByLabel(name);
  // Fills the form without saving, because the caller still checks or changes the visibility.
  const give = async (title: string, to: string) => {
    await page.getByRole("button", { name: "+ Nuova scheda" }).click();
    await page.locator('[name="companyId"]').selectOption("company-other");
    await field("Titolo").fill(title);
    await field("Utente specifico").selectOption(to);
  };
  await signInAs(page, "studio");
  await page.getByRole("button", { name: "Attivita da fare" }).click();
  await give("Riordinare la cassa", "accountant");
  // Work given to the accountant starts out visible to the firm alone, without anyone choosing it.
  expect(await field("Visibilita").inputValue()).toBe("solo_studio");
  await page.getByRole("button", { name: "Salva scheda" }).click();
  await give("Chiamare la banca", "studio");
  await field("Visibilita").selectOption("cliente_studio");
  await field("Azione richiesta a").selectOption("contabile");
  await page.getByRole("button", { name: "Salva scheda" }).click();
  // He has chosen no client.
  const given = (name: string) => page.getByRole("row", { name: new RegExp(`Altra azienda.*${name}`) });
  await given("Chiamare la banca").waitFor();
  // The task given to the colleague is absent from this user's list, although he created it.
  expect(await given("Riordinare la cassa").count()).toBe(0);
  expect(app.data.kanbanCards.map(({ title, visibility }) => [title, visibility])).toEqual([
    ["Chiamare la banca", "cliente_studio"],
    ["Riordinare la cassa", "solo_studio"],
  ]);
  await page.getByRole("button", { name: "Studio professionale" }).click();
  await given("Chiamare la banca").getByRole("button", { name: "Apri scheda" }).click();
  await page.getByRole("dialog", { name: "Chiamare la banca" }).waitFor();

  // A second page on the same application shows the colleague's side: the task is found from the
  // start view and through the notification, again without choosing the client.
  const colleague = await openPage(app);
  await signInAs(colleague, "accountant");
  await colleague.getByText("Affidate a te").waitFor();
  await colleague.getByRole("button", { name: /^Notifiche operative/ }).click();
  await colleague.getByRole("button", { name: /^1 attivita affidata a te/ }).click();
  await colleague.getByRole("row", { name: /Altra azienda.*Riordinare la cassa/ }).waitFor();
});

test("a move that the archive refuses is taken back, and says why", async () => {
  const { page, store, enter } = await openTasks("operator");
  const card = await store("accountant");
  await enter();
  await page.getByRole("button", { name: "Apri bacheca" }).click();
  // The page has already loaded the card and still offers to complete it, while the archive now
  // expects the commercialista to act and refuses the operator.
  await store("accountant", { ...card, actionRequiredTo: "commercialista" });
  await column(page, "Aperta").getByText("Caricare F24").hover();
  await column(page, "Aperta").getByRole("button", { name: "Completa" }).click();
  await page.getByText("Puoi completare soltanto le attivita visibili").waitFor();
  // After the refusal the card has to be back in its first column, not left among the completed
  // ones.
  await column(page, "Aperta").getByText("Caricare F24").waitFor();
});

test("the form keeps a card with whoever has it, though he could not be chosen today", async () => {
  const { app, page, store, enter, stored } = await openTasks("accountant");
  const card = await store("admin", { assignedUserId: "operator" });
  // The user is deactivated after receiving the card and before the form opens. Saving another
  // field must not drop him just because he can no longer be chosen.
  await app.command("platform", "user.setActive", { userId: "operator", active: false });
  await enter();
  await page.getByText("Caricare F24").click();
  await page.getByRole("button", { name: "Modifica" }).click();
  await page.getByLabel("Descrizione").fill("Entro lunedi");
  await page.getByRole("button", { name: "Aggiorna scheda" }).click();
  await sheet(page).getByText("Entro lunedi").waitFor();
  expect(stored(card.id).assignedUserId).toBe("operator");
});

test("a client answers the accounting firm's request for a document, once", async () => {
  const { app, page, store, enter } = await openTasks("admin");
  const asked = { description: "", category: "banca", priority: "high" } as const;
  for (const title of ["Contratto", "Estratto conto"]) {
    await app.command("studio", "studio.upsertDocumentRequest", { ...asked, title, visibility: "cliente_studio" });
  }
  // Older cards name their request only in the title.
  await store("admin", { title: "Documento richiesto: Contratto" });
  await enter();
  await page.getByRole("tab", { name: /^Priorita operative/ }).click();
  // A click needs exactly one matching button. The contract already has a card, recognised by its
  // title, so only the bank statement still offers to send a document.
  await page.getByRole("button", { name: "Invia documento" }).click();
  const dialog = page.getByRole("dialog", { name: "Invia documento" });
  await dialog.getByRole("button", { name: "Invia documento" }).click();
  // Sending without a file adds nothing: the one card is still that of the contract.
  expect(app.data.kanbanCards).toHaveLength(1);
  const file = { name: "conto.pdf", mimeType: "application/pdf", buffer: Buffer.from("%PDF prova") };
  await dialog.getByLabel("Documento").setInputFiles(file);
  await dialog.getByRole("button", { name: "Invia documento" }).click();
  // A second button to open a card shows that the bank statement now has its own too.
  await page.getByRole("button", { name: "Apri scheda" }).nth(1).waitFor();
  // The newest card stands first. Handing in the document passes the next step to the
  // commercialista.
  expect(app.data.kanbanCards.slice(0, 1)).toMatchObject([
    {
      title: "Documento richiesto: Estratto conto",
      actionRequiredTo: "commercialista",
      attachments: [{ name: "conto.pdf" }],
    },
  ]);

  const firm = await openPage(app);
  await signInAs(firm, "studio");
  await firm.getByRole("tab", { name: /^Documenti/ }).click();
  await firm.getByText("Estratto conto").first().click();
  const request = firm.getByRole("dialog", { name: "Estratto conto" });
  await request.getByRole("button", { name: /^conto\.pdf/ }).waitFor();
  await request.getByRole("button", { name: /^Scheda ATT-/ }).click();
  await firm.getByRole("dialog", { name: "Documento richiesto: Estratto conto" }).waitFor();

  const { id: requestId } = app.data.studioDocumentRequests.find(({ title }) => title === "Estratto conto")!;
  const judge = (status: "respinta" | "verificata") =>
    app.command("studio", "studio.updateDocumentRequestStatus", { requestId, status, responseNote: "Manca marzo" });
  // The refusal is made outside the client's page, which learns of it through the reload that
  // follows.
  await judge("respinta");
  await page.getByRole("button", { name: "Ricarica dati" }).click();
  await page
    .getByRole("row", { name: "Documento da correggere: Manca marzo" })
    .getByRole("button", { name: "Invia documento" })
    .click();
  await dialog.getByLabel("Documento").setInputFiles({ ...file, name: "marzo.pdf" });
  await dialog.getByLabel("Nota per lo studio").fill("Ecco marzo");
  await dialog.getByRole("button", { name: "Invia documento" }).click();
  await page.getByText("Documento inviato allo studio.").waitFor();
  expect(app.data.studioDocumentRequests).toContainEqual(
    expect.objectContaining({ status: "caricata", attachmentName: "marzo.pdf" }),
  );
  const cards = () => app.data.kanbanCards.filter(({ linkedEntityId }) => linkedEntityId === requestId);
  // The corrected file joins the first one on the same card; a second card for this request would
  // make the list too long.
  expect(cards()).toMatchObject([{ attachments: [{ name: "conto.pdf" }, { name: "marzo.pdf" }] }]);
  await page.getByRole("button", { name: "Apri scheda" }).nth(1).waitFor();

  // What has been handed in presses the firm, no longer its client: only the contract still does.
  await page.getByRole("button", { name: "Panoramica" }).click();
  expect(await figure(page, "Priorita alte")).toBe("1");
});
