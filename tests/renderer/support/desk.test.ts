/*
 * Drives the support desk through a Playwright page, mostly as an operator and once as a customer.
 * `desk` starts an application with the tickets that `ticket` has made and opens a page on it, but
 * leaves signing in to the test. Two ways lead to the data: what the page sends can be refused or
 * delayed through `answers`, while `app.command` goes to the application directly and plays the
 * part of somebody else. The short times are checked on their function alone.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { formatElapsedShort } from "../../../renderer/support/tickets";
import type { SupportTicket } from "../../../shared/contracts";
import { type Answers, companiesInUse, pageOpener, people, signInAs } from "../../support/page";
import { application } from "../../support/requests";

const open = pageOpener();

const hour = 3_600_000;
/**
 * Negative hours lie in the past.
 */
const inHours = (hours: number) => new Date(Date.now() + hours * hour).toISOString();

// The same for all: otherwise a millisecond would decide which of them comes first.
const [createdAt, slaDueAt] = [inHours(-1), inHours(23)];

/**
 * The id also ends up in the subject, "Richiesta a", by which the tests find a ticket on the page.
 * `updatedAt` and `lastMessageAt` take the shared `createdAt`, even if `parts` brings another one.
 */
function ticket(id: string, parts: Partial<SupportTicket> = {}): SupportTicket {
  return {
    id,
    code: `TLR-2026-${id}`,
    companyId: "company-initial",
    requesterUserId: "admin",
    requesterName: "Anna Rossi",
    requesterEmail: "",
    subject: `Richiesta ${id}`,
    description: "Non si apre la fattura.",
    status: "in_lavorazione",
    priority: "media",
    category: "altro",
    slaDueAt,
    createdAt,
    updatedAt: createdAt,
    lastMessageAt: createdAt,
    unreadBySupport: 0,
    unreadByCustomer: 0,
    tags: [],
    accessGrant: { status: "non_richiesto", scopes: [] },
    ...parts,
  };
}

// Minutes are rounded and hours are cut: 29 seconds are still "ora" and 30 make "1 min", but an
// hour and a half is "1 h" and 23.98 hours are "23 h". A time in the future is "ora" too.
test("times are told in a few letters", () => {
  const cases: [hours: number, text: string][] = [
    [1, "ora"],
    [-29 / 3600, "ora"],
    [-30 / 3600, "1 min"],
    [-59 / 60, "59 min"],
    [-1.5, "1 h"],
    [-23.98, "23 h"],
    [-24, "1 g"],
  ];
  // The dates are made right before they are formatted, so that hardly any time is added to cases
  // close to a limit, such as the 29 seconds.
  expect(cases.map(([hours]) => formatElapsedShort(inHours(hours)))).toEqual(cases.map(([, text]) => text));
});

/**
 * Nobody is signed in yet, so a test can first let others act on the tickets and then choose whose
 * eyes to look through.
 */
async function desk(supportTickets: SupportTicket[], answers: Answers = {}) {
  // Each user gets both companies, so tickets of either can be seen by whoever signs in.
  const users = (await people()).map((user) => ({ ...user, companyIds: ["company-initial", "company-other"] }));
  const companies = companiesInUse();
  const app = application({ users, companies, supportTickets });
  return { app, page: await open(app, answers) };
}

/**
 * Tab names can carry a count, as in "Oggi 1"; a pattern finds the tab whatever the count is.
 */
const openTab = (page: Page, name: string | RegExp) => page.getByRole("tab", { name }).click();

/**
 * Gives the ids in the order of the page. The pattern takes a single character after "Richiesta",
 * so it suits ids of one letter, and a ticket without that subject makes it fail. It reads at
 * once, without waiting for the list.
 */
const subjects = (page: Page) =>
  page
    .locator("[data-support-ticket]")
    .evaluateAll((rows) => rows.map((row) => /Richiesta (\w)/.exec(row.textContent)![1]));

test("operators find the most urgent request first, and see what hides the others", async () => {
  const { page } = await desk([
    ticket("a", { priority: "critica", status: "risolto", slaDueAt: inHours(-90) }),
    ticket("b", { priority: "alta", slaDueAt: inHours(0.2) }),
    ticket("c", { priority: "critica", slaDueAt: inHours(24) }),
    ticket("d", { priority: "alta", slaDueAt: inHours(-1), companyId: "company-other" }),
    ticket("e", { companyId: "__prelogin__", status: "da_assegnare" }),
  ]);
  await signInAs(page, "support");
  // An open critical request comes first even with 24 hours left (c). Of the two with high
  // priority, the one an hour late (d) precedes the one due in 12 minutes (b). Medium follows (e),
  // and a resolved one is last, though critical and 90 hours late (a).
  expect(await subjects(page)).toEqual(["c", "d", "b", "e", "a"]);
  await page.getByRole("tab", { name: "Oggi 1" }).waitFor();

  await openTab(page, "Clienti");
  await page
    .getByRole("row", { name: /Altra azienda/ })
    .getByRole("button", { name: "Apri ticket" })
    .click();
  expect(await subjects(page)).toEqual(["d"]);
  await openTab(page, /Bacheca/);
  // The company chosen among the clients still filters the board.
  expect(await subjects(page)).toEqual(["d"]);
  await page.getByLabel("Azienda").selectOption("Assistenza pre-login");
  expect(await subjects(page)).toEqual(["e"]);
  await page.getByLabel("Azienda").selectOption("Tutte le aziende");
  // Spaces around the search and its case don't matter. The company id `__prelogin__` lacks the
  // hyphen, so the match comes from the name shown for it.
  await page.getByLabel("Cerca codice, cliente o argomento").fill(" PRE-login");
  expect(await subjects(page)).toEqual(["e"]);
});

test("what the archive refuses stays as it was, and so does what was typed", async () => {
  let isAway = true;
  // `isAway` is read at each call, so the same handler lets commands through as soon as the flag
  // changes.
  const refuse: Answers[string] = (_, send) =>
    isAway ? Promise.reject(new Error("Servizio non raggiungibile.")) : send();
  const refused = ["support.addMessage", "support.updateTicket", "support.toggleChecklist"];
  const { app, page } = await desk(
    [ticket("a"), ticket("b")],
    Object.fromEntries(refused.map((name) => [name, refuse])),
  );
  // This goes past `refuse`, which meets just the calls of the page, and gives the ticket a
  // checklist entry to click on.
  await app.command("support", "support.toggleChecklist", { ticketId: "a", label: "Richiamare" });
  await signInAs(page, "support");

  // `click` and not `check`, because `check` fails by itself if the box isn't ticked afterwards,
  // which is what is expected here.
  await page.getByRole("checkbox", { name: "Richiamare" }).click();
  await page.getByRole("alert").getByText("Servizio non raggiungibile.").waitFor();
  expect(await page.getByRole("checkbox", { name: "Richiamare" }).isChecked()).toBe(false);

  const reply = page.getByRole("textbox", { name: "Messaggio" });
  const file = page.getByLabel("Allegato");
  await reply.fill("Buongiorno");
  await file.setInputFiles({ name: "guida.pdf", mimeType: "application/pdf", buffer: Buffer.from("%PDF") });
  await page.getByRole("button", { name: "Invia", exact: true }).click();
  // Looked up inside the form, as the refused checklist has raised an alert of its own.
  await page.locator("form").getByRole("alert").waitFor();
  expect(await reply.inputValue()).toBe("Buongiorno");
  // A browser puts a made-up folder before the name of a chosen file, so just the name is
  // compared.
  expect(await file.inputValue()).toContain("guida.pdf");
  // Going to another ticket with a draft in hand raises a question; staying must keep the draft.
  // The way to the board asks again, and there the draft is given up.
  await page.getByRole("button", { name: /Richiesta b/ }).click();
  await page.getByRole("button", { name: "Continua a modificare" }).click();
  expect(await reply.inputValue()).toBe("Buongiorno");

  await openTab(page, /Bacheca/);
  await page.getByRole("button", { name: "Chiudi senza salvare" }).click();
  const card = page.getByRole("listitem").filter({ hasText: "Richiesta b" });
  await card.getByLabel("Sposta ticket").selectOption("Risolto");
  await page.getByRole("alert").getByText("Servizio non raggiungibile.").waitFor();
  // Options are chosen by their label but read by their value. The select must return to the
  // stored status, or the card would claim a move that never happened.
  expect(await card.getByLabel("Sposta ticket").inputValue()).toBe("in_lavorazione");

  isAway = false;
  await card.getByLabel("Sposta ticket").selectOption("Risolto");
  // The earlier error must go once a move succeeds.
  await page.getByRole("alert").waitFor({ state: "detached" });
});

test("sorting a ticket takes it from nobody", async () => {
  const { app, page } = await desk([ticket("a", { assignedUserId: "platform", assignedUserName: "Utente platform" })]);
  await signInAs(page, "support");
  // Meanwhile a colleague has decided something else.
  await page.getByLabel("Etichette").fill("urgente, , onboarding");
  // The page was loaded when the priority was still "media". Saving must send what the operator
  // changed and not the whole form, or it would undo the colleague's "alta".
  await app.command("platform", "support.updateTicket", { ticketId: "a", priority: "alta" });

  await page.getByRole("button", { name: "Salva assegnazione" }).click();
  await page.getByText("Ticket aggiornato e assegnazione salvata.").waitFor();
  // The empty piece between the two commas is no tag, and the ticket stays with its assignee
  // although someone else saved it.
  const sorted = { assignedUserId: "platform", priority: "alta", tags: ["urgente", "onboarding"] };
  expect(app.data.supportTickets).toMatchObject([sorted]);
});

test("a customer is told of an answer until he has read it, and keeps what he writes when his ticket is closed", async () => {
  const { app, page } = await desk([ticket("a"), ticket("b", { lastMessageAt: inHours(-2) })]);
  await app.command("support", "support.addMessage", { ticketId: "b", body: "Quale fattura?" });
  // Answered after b, so this is the conversation that the customer finds open when he enters the
  // chat.
  await app.command("support", "support.addMessage", { ticketId: "a", body: "Fatto" });
  await signInAs(page, "admin");
  // The dots stand for the endings that change between one answer and several.
  const unread = page.getByLabel(/rispost. non lett./);
  expect(await unread.textContent()).toBe("2");
  await page.getByRole("button", { name: /^Chat e ticket/ }).click();
  await page.getByRole("log").getByText("Fatto").waitFor();
  // Opening a conversation is what marks it as read: 2 becomes 1 with a, and with b the badge is
  // removed instead of showing 0.
  await expect.poll(() => unread.textContent()).toBe("1");
  await page.getByRole("button", { name: /Richiesta b/ }).click();
  await page.getByRole("log").getByText("Quale fattura?").waitFor();
  await unread.waitFor({ state: "detached" });

  const file = page.getByLabel("Allegato");
  // The file is chosen before the ticket is resolved, so that the reload finds the customer in the
  // middle of an answer.
  await file.setInputFiles({ name: "fattura-12.pdf", mimeType: "application/pdf", buffer: Buffer.from("%PDF") });
  await app.command("support", "support.updateTicket", { ticketId: "b", status: "risolto" });
  await page.getByRole("button", { name: "Ricarica dati" }).click();
  await page.getByText("Richiesta risolta.").waitFor();
  expect(await file.isVisible()).toBe(true);
  await page.getByRole("textbox", { name: "Messaggio" }).fill("La numero 12");
  await page.getByRole("button", { name: "Ho ancora bisogno di aiuto" }).click();
  // The text and the file move from the closed ticket into the form for a new request.
  expect(await page.getByLabel("Descrizione").inputValue()).toBe("La numero 12");
  expect(await file.inputValue()).toContain("fattura-12.pdf");
});

test("while something is on its way, its writer goes on with the next", async () => {
  let arrive = () => {};
  // Each call waits for its own promise and puts the resolver into `arrive`, which therefore
  // releases the latest call; the test keeps one command on its way at a time.
  const delayed: Answers[string] = async (_payload, send) => {
    await new Promise<void>((resolve) => {
      arrive = resolve;
    });
    return send();
  };
  const { page } = await desk([ticket("a"), ticket("b")], {
    "support.addMessage": delayed,
    "support.updateTicket": delayed,
  });
  await signInAs(page, "support");
  const reply = page.getByRole("textbox", { name: "Messaggio" });
  await page.getByLabel("Destinatario").selectOption("Nota interna");
  await reply.fill("Sentire il reparto");
  await page.keyboard.press("Control+Enter");
  await reply.pressSequentially(" Il cliente non lo sa");
  arrive();
  await page.getByRole("log").getByText("Sentire il reparto").waitFor();
  // Just the part that was sent is taken out of the field, with the space that followed it; what
  // was typed meanwhile remains.
  await expect.poll(() => reply.inputValue()).toBe("Il cliente non lo sa");
  // The recipient must stay too: otherwise the rest of an internal note would go to the customer.
  expect(await page.getByLabel("Destinatario").inputValue()).toBe("interna");
  await page.getByRole("button", { name: /Richiesta b/ }).click();
  await page.getByRole("button", { name: "Chiudi senza salvare" }).click();

  await page.getByRole("button", { name: "Risolvi" }).click();
  // The operator leaves b while its resolution is pending. When the answer comes, the message
  // appears but the page must not jump away from a.
  await page.getByRole("button", { name: /Richiesta a/ }).click();
  await page.getByRole("log").getByText("Sentire il reparto").waitFor();
  arrive();
  await page.getByText("Ticket risolto e archiviato nella cronologia.").waitFor();
  expect(await page.getByRole("heading", { name: "Richiesta a" }).isVisible()).toBe(true);
});

test("an operator sees where to answer a request that its customer can't follow", async () => {
  const { app, page } = await desk([
    ticket("a"),
    ticket("b", { requesterUserId: undefined, requesterEmail: "marta@studio.example", companyId: "__prelogin__" }),
    ticket("c", { requesterUserId: "support" }),
    ticket("d", { code: "TLR-ACCESS-20260105-A1B2C3", requesterEmail: "anna@casa.example" }),
  ]);
  const { telefono } = app.data.companies[0]!;
  await signInAs(page, "support");
  const askForAccess = page.getByRole("button", { name: "Richiedi accesso temporaneo" });
  // Ticket a is the counterpart, with a customer who can read the answer. Waiting for the button
  // first makes sure that the ticket is shown before the notice is counted as absent.
  await askForAccess.waitFor();
  expect(await page.getByText("Il cliente non legge qui.").count()).toBe(0);

  // b has no user, and the requester of c is the operator's own account. d names an ordinary user,
  // so it must be its code that sets it apart. For c the page gives the company's telephone
  // instead of a mail address.
  const addresses = { b: "marta@studio.example", c: telefono, d: "anna@casa.example" };
  for (const [id, address] of Object.entries(addresses)) {
    await page.getByRole("button", { name: `Richiesta ${id}` }).click();
    await page.getByText(address).waitFor();
    await page.getByText("Il cliente non legge qui.").waitFor();
    expect(await askForAccess.count()).toBe(0);
  }
});

test("forty late requests scroll within the console, each with its whole code", async () => {
  const late = Array.from({ length: 40 }, (_, index) =>
    ticket(`${index}`, { code: `TLR-2026-${String(index).padStart(5, "0")}`, slaDueAt: inHours(-1) }),
  );
  const { page } = await desk(late);
  await page.setViewportSize({ width: 1180, height: 760 });
  await signInAs(page, "support");
  const rows = page.getByRole("list", { name: "Elenco ticket" }).getByRole("button");
  await rows.nth(39).scrollIntoViewIfNeeded();

  // As high as the window: the page itself doesn't scroll, so the forty rows must scroll inside
  // their list.
  expect(await page.evaluate(() => document.documentElement.scrollHeight)).toBe(760);
  // Runs in the browser, where the test's variables don't exist, hence the code written out below.
  // It serves for its length, which padding makes equal for all forty.
  const isCodeCut = await rows.nth(39).evaluate((row) => {
    const note = row.querySelector("small .both-ends > span")!;
    const start = note.textContent!.indexOf("TLR-");
    // A range measures the code's letters even where they are clipped. If their right edge lies
    // beyond that of the surrounding element, the end of the code is hidden.
    const code = document.createRange();
    code.setStart(note.firstChild!, start);
    code.setEnd(note.firstChild!, start + "TLR-2026-00039".length);
    return code.getBoundingClientRect().right > note.getBoundingClientRect().right;
  });
  expect(isCodeCut).toBe(false);
});
