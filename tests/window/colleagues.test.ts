/*
 * Runs two applications, Paola's and Sara's, against one central server and checks what each sees
 * of the other's work. The server and both pages are opened once and shared, so the tests depend
 * on their order: the chosen client, the notes already settled and Sara's rights carry over from
 * one to the next. A test changes data either through a page or directly with central.edit, waits
 * until the pages have taken it over, and then reads the page or central.snapshot.
 */
import type { Locator, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Snapshot, StudioDocumentRequest } from "../../shared/contracts";
import { invoice } from "../support/books";
import { CentralServer, centralPassword, routes } from "../support/central-server";
import { people } from "../support/page";
import { receivedXml } from "../support/received";
import { office } from "../support/requests";
import { field, press } from "../support/steps";
import { enter, startApplication } from "./application";

/**
 * Ids of the two companies; their names are made from them, as in "Ditta nardi".
 */
const clients = ["nardi", "gallo"];
const colleagues = ["paola", "sara"];

/** A firm of two, whose clients have credit notes that somebody has to judge. */
async function archive(): Promise<Snapshot> {
  const data = office();
  // An ordinary member of the firm serves as the pattern for both colleagues, who differ in id,
  // name and address.
  const member = (await people()).find(({ id }) => id === "studio")!;
  return {
    ...data,
    companies: clients.map((id) => ({ ...data.companies[0]!, id, ragioneSociale: `Ditta ${id}` })),
    users: colleagues.map((id) => ({ ...member, id, email: `${id}@telvara.test`, fullName: id, companyIds: clients })),
    // So many that their list has to be scrolled on any day.
    invoices: Array.from({ length: 12 }, (_, index) => `${index + 1}`).map((number) =>
      invoice({ id: number, companyId: "nardi", type: "TD04", number, sdiState: "consegnata" }),
    ),
  };
}

let central: CentralServer;
let paola: Page;
let sara: Page;

/**
 * Starts an application of its own for the user, pointed at the shared server, and clicks away the
 * notice shown at the first sign-in.
 */
async function open(user: string): Promise<Page> {
  const { page } = await startApplication({ env: { TELVARA_API_URL: central.baseUrl } });
  await enter(page, { email: `${user}@telvara.test`, password: centralPassword });
  await page.getByRole("button", { name: "Ho capito, entra nella demo" }).click();
  return page;
}

beforeAll(async () => {
  // The server must be up first, since its address goes into the environment of both applications.
  central = await CentralServer.start(await archive());
  [paola, sara] = await Promise.all([open("paola"), open("sara")]);
});

afterAll(() => central.close());

/**
 * A row is found by part of its name. The words before the number keep 1 from matching 11 as well.
 */
const creditNote = (page: Page, number: number) => page.getByRole("row", { name: `Nota di credito ${number}/2026` });
/**
 * Acts on Paola's page, so what Sara sees of it has come by way of the server.
 */
const settle = (number: number) => creditNote(paola, number).getByRole("button", { name: "Non rilevante" }).click();

/** What a field holds, and what of it is selected while it has the focus. */
const typing = (field: Locator) =>
  field.evaluate((input: HTMLInputElement) => [
    input.value,
    document.activeElement === input && input.value.slice(input.selectionStart!, input.selectionEnd!),
  ]);

test("what one settles leaves the other's list, and disturbs nothing that he is doing", async () => {
  const search = sara.getByLabel("Ricerca globale");
  await search.fill("nota di credito");
  // Characters 5 and 6 of "nota di credito" are the "di" expected below.
  await search.evaluate((input: HTMLInputElement) => input.setSelectionRange(5, 7));
  const view = sara.getByRole("main");
  await view.evaluate((element) => element.scrollTo(0, 60));
  await settle(1);
  // Once the row has gone, Sara's page has redrawn its list; only then do the field, the results
  // and the scroll position prove anything.
  await creditNote(sara, 1).waitFor({ state: "detached" });
  expect(await typing(search)).toEqual(["nota di credito", "di"]);
  expect(await sara.locator(".search-results").isVisible()).toBe(true);
  expect(await view.evaluate((element) => element.scrollTop)).toBe(60);
  // Emptied because the later tests go on with the same page.
  await search.fill("");
});

test("a refusal stays in sight while the page takes over what others have changed", async () => {
  const reason = paola.getByText("Lo puo fare solo il titolare.");
  // Makes the server refuse the coming change. Note 2 therefore stays unsettled, and later tests
  // still look for its row.
  central.next(routes.change, () => ({ status: 403, body: { error: "Lo puo fare solo il titolare." } }));
  await settle(2);
  await reason.waitFor();
  central.edit(({ invoices }) => {
    invoices.find(({ id }) => id === "3")!.number = "30";
  });
  // The new number proves that the page has taken over the change; before that, a message still in
  // sight would say nothing.
  await creditNote(paola, 30).waitFor();
  expect(await reason.isVisible()).toBe(true);
  await press(paola, "Chiudi errore");
  expect(await reason.count()).toBe(0);
});

test("of a card that both change, the second keeps his text and learns what the first has written", async () => {
  for (const page of [paola, sara]) {
    await page.getByLabel("Seleziona il cliente su cui lavorare").selectOption("Ditta nardi");
    await press(page, "Attivita da fare");
  }
  await press(paola, "+ Nuova scheda");
  await field(paola, "Titolo").fill("Delega");
  await press(paola, "Salva scheda");
  // Both open the form before either saves, so Sara's starts from a card that Paola then changes.
  for (const page of [paola, sara]) {
    await page.getByRole("row", { name: "Delega" }).getByText("Delega").click();
    await press(page, "Modifica");
  }
  await field(paola, "Titolo").fill("Delega F24");
  await field(paola, "Descrizione").fill("Manca la firma");
  await press(paola, "Aggiorna scheda");
  await paola.getByText("Scheda salvata nella bacheca.").waitFor();

  await field(sara, "Titolo").fill("Delega INPS");
  await press(sara, "Aggiorna scheda");
  // The message names the title alone: Paola changed the description too, but Sara had not touched
  // it.
  await sara.getByText('Un collega ha cambiato gli stessi dati mentre scrivevi. Titolo: "Delega F24".').waitFor();
  expect(await field(sara, "Titolo").inputValue()).toBe("Delega INPS");
  // Having been told, Sara may save again, and now her title wins.
  await press(sara, "Aggiorna scheda");
  await sara.getByText("Scheda salvata nella bacheca.").waitFor();
  // One card with both changes: Sara's title, and Paola's description, which Sara's save did not
  // undo.
  expect(central.snapshot.kanbanCards).toMatchObject([{ title: "Delega INPS", description: "Manca la firma" }]);
  for (const page of [paola, sara]) await page.keyboard.press("Escape");
});

test("a file that has arrived since is shown before anybody judges it", async () => {
  const asked = { id: "r1", companyId: "nardi", title: "Contratto", status: "caricata", category: "altro" } as const;
  const urgent = { priority: "critical", visibility: "cliente_studio", requestedByName: "paola", createdAt: "" };
  // Replaces the whole list with the one request. The file's id is its name, so another name means
  // another file on the same request.
  const arrives = (attachmentName: string) =>
    central.edit((snapshot) => {
      const request = { ...asked, ...urgent, fileId: attachmentName, attachmentName };
      snapshot.studioDocumentRequests = [request as object as StudioDocumentRequest];
    });
  arrives("bozza.pdf");
  await press(paola, "Studio professionale");
  await paola.getByRole("tab", { name: "Documenti" }).click();
  await paola.getByRole("row", { name: "Contratto" }).first().click();
  const request = paola.getByRole("dialog", { name: "Contratto" });
  await request.getByText("bozza.pdf").waitFor();

  // Comes while Paola has the dialog open on the first file.
  arrives("firmato.pdf");
  await press(paola, "Verifica documento");
  await request.getByText("Nel frattempo e arrivato un altro file").waitFor();
  await request.getByText("firmato.pdf").waitFor();
  // The first press has judged nothing; it takes the second, made with the new file in view, to
  // verify the document.
  expect(central.snapshot.studioDocumentRequests).toMatchObject([{ status: "caricata" }]);
  await press(paola, "Verifica documento");
  await paola.getByText("Documento verificato.").waitFor();
  expect(central.snapshot.studioDocumentRequests).toMatchObject([{ status: "verificata" }]);
});

test("while the server is away everything can be read, and what was typed is saved once it is back", async () => {
  await press(sara, "Studio professionale");
  await sara.getByRole("tab", { name: "Team" }).click();
  // Opened and filled in before the server goes, so that the typed text has to outlast the failed
  // save.
  await press(sara, "Nuova nota");
  await field(sara, "Titolo").fill("Telefonata");
  await field(sara, "Nota").fill("Chiede una proroga");
  await central.close();
  await press(sara, "Salva nota");
  await sara.getByText("Server momentaneamente non raggiungibile").waitFor();
  // Paola changes client and back with nobody answering, so the row she finds comes from what her
  // application already holds.
  await press(paola, "Fatture e documenti");
  await paola.getByLabel("Seleziona il cliente su cui lavorare").selectOption("Ditta gallo");
  await paola.getByText("Server momentaneamente non raggiungibile").waitFor();
  await paola.getByLabel("Seleziona il cliente su cui lavorare").selectOption("Ditta nardi");
  await paola.getByRole("row", { name: "Nota di credito 2/2026" }).waitFor();

  await central.open();
  // Nothing is typed again: the form has kept its text, and the same button now saves it.
  await press(sara, "Salva nota");
  await sara.getByText("Nota salvata nel fascicolo del cliente.").waitFor();
  expect(central.snapshot.professionalNotes.at(-1)).toMatchObject({
    title: "Telefonata",
    content: "Chiede una proroga",
  });
});

test("the data of a client that somebody no longer works for leave his screen", async () => {
  await press(sara, "Fatture e documenti");
  // Seen first, so that its disappearance is due to the change and not to a page still loading.
  await sara.getByRole("row", { name: "Nota di credito 2/2026" }).waitFor();
  central.edit(({ users }) => {
    // Both accounts were built on the one `clients` array, so the list is replaced and not
    // shortened in place.
    users.find(({ id }) => id === "sara")!.companyIds = ["gallo"];
  });
  // Sara was working on the very client she loses, so the page has to ask for another.
  await sara.getByText("Seleziona un cliente per continuare").waitFor();
  expect(await sara.getByLabel("Seleziona il cliente su cui lavorare").textContent()).not.toContain("Ditta nardi");
});

test("whom the server refuses is led to the sign-in, where what he was typing waits for him alone", async () => {
  // Signs anyone in on Sara's computer, which lets Paola try it in between.
  const signIn = (user: string) => enter(sara, { email: `${user}@telvara.test`, password: centralPassword });
  const setActive = (active: boolean) =>
    central.edit(({ users }) => {
      users.find(({ id }) => id === "sara")!.active = active;
    });
  await press(sara, "Studio professionale");
  await sara.getByRole("tab", { name: "Team" }).click();
  await press(sara, "Nuova nota");
  await field(sara, "Titolo").fill("Colloquio");
  await field(sara, "Nota").fill("Vuole cambiare regime");

  setActive(false);
  await sara.getByText("Il server ha chiuso la sessione.").waitFor();
  // With the session closed, no client's name may remain anywhere in the page, hidden elements
  // included.
  expect(await sara.locator("body").textContent()).not.toContain("Ditta");
  await signIn("sara");
  await sara.getByText("Credenziali non valide.").waitFor();

  await signIn("paola");
  // Paola is new to this application and gets the notice again. Dismissing it shows that she is
  // in, so the count after it is not taken too early.
  await press(sara, "Ho capito, entra nella demo");
  expect(await sara.getByText("Colloquio").count()).toBe(0);
  await press(sara, "Esci");

  setActive(true);
  await signIn("sara");
  // The dialog comes back by itself after the sign-in, with the text still in it.
  await sara.getByRole("dialog").waitFor();
  expect(await field(sara, "Titolo").inputValue()).toBe("Colloquio");
  await press(sara, "Salva nota");
  await sara.getByText("Nota salvata nel fascicolo del cliente.").waitFor();
  expect(central.snapshot.professionalNotes.at(-1)).toMatchObject({
    title: "Colloquio",
    content: "Vuole cambiare regime",
  });
});

test("the same files, imported by both at the same moment, are there once", async () => {
  // Gives Sara back the client that an earlier test took from her; without it she could not import
  // for "Ditta nardi".
  central.edit(({ users }) => {
    users.find(({ id }) => id === "sara")!.companyIds = clients;
  });
  const files = ["1", "2", "3", "4"].map((number) => ({
    name: `fattura-${number}.xml`,
    mimeType: "text/xml",
    buffer: Buffer.from(receivedXml({ number })),
  }));
  for (const page of [paola, sara]) {
    await press(page, "Fatture e documenti");
    await page.getByLabel("Seleziona il cliente su cui lavorare").selectOption("Ditta nardi");
    await press(page, /^Import XML passivo/);
    await page.getByLabel("File XML").setInputFiles(files);
  }
  await Promise.all([paola, sara].map((page) => press(page, "Importa XML passivo")));
  // Depending on who comes first, a page either asks whether to import what is already there or
  // reports at once. Whichever shows up is awaited, and the question is answered with no.
  const ended = [paola, sara].map(async (page) => {
    const [asked, told] = [
      page.getByRole("button", { name: "Non importare" }),
      page.getByText(/file (?:non|sono) importati/),
    ];
    // Both may be in sight together, and a locator that matches several elements fails without
    // first().
    await asked.or(told).first().waitFor();
    if (await asked.isVisible()) await asked.click();
    await told.first().waitFor();
  });
  await Promise.all(ended);
  const bought = central.snapshot.invoices.filter(({ cycle }) => cycle === "passiva");
  // Four numbers and no doubles, though eight files were sent.
  expect(bought.map(({ number }) => number).sort()).toEqual(["1", "2", "3", "4"]);
  // The supplier too was entered once, not once for a file or for a colleague.
  expect(central.snapshot.customers).toHaveLength(1);
});
