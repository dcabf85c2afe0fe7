/*
 * Drives the page against an application built in the test, and checks what is shown while queries
 * are pending, after they fail and once they are answered. Each test signs a user in first.
 * Handlers given by query name stand between the page and the application, so a test can hold an
 * answer back, note that it was asked for, or throw. The last test wraps the application's own
 * handle instead, to see the payloads that are sent.
 */
import { expect, test } from "vitest";
import { sources } from "../../renderer/records/state";
import type { IpcEnvelope } from "../../shared/contracts";
import { invoice } from "../support/books";
import { type Answers, enterAs, pageOpener, people } from "../support/page";
import { application } from "../support/requests";

const openPage = pageOpener();
const companyId = "company-initial";

async function open(user: string, answers?: Answers) {
  const app = application({ users: await people(), invoices: [invoice({ number: "12", companyId })] });
  const page = await openPage(app, answers);
  await enterAs(page, user);
  return { app, page };
}

test("the page is used while a long list is on its way, which no place takes for an empty one", async () => {
  let arrive = () => {};
  // The executor runs at once, so arrive already resolves this promise when the test calls it.
  // Until then arrived.then(send) doesn't even pass the query on.
  const arrived = new Promise<void>((resolve) => {
    arrive = resolve;
  });
  const { page } = await open("accountant", {
    "invoices.list": (_, send) => arrived.then(send),
  });
  await page.getByRole("button", { name: "Dati fiscali azienda" }).click();
  await page.getByText("Profilo fiscale consultabile in sola lettura.").waitFor();

  await page.getByRole("button", { name: "Clienti e fornitori" }).click();
  await page.getByText("Caricamento dei dati in corso").first().waitFor();
  await page.getByLabel("Ricerca globale").fill("12/2026");
  await page.getByText("Altri dati si stanno caricando").waitFor();
  // count() doesn't wait, so the loading notice has to be seen first; otherwise zero could just
  // mean that the search hadn't been drawn yet.
  expect(await page.getByText(/Nessuna fattura/).count()).toBe(0);

  arrive();
  await page.getByText("Altri dati si stanno caricando").waitFor({ state: "detached" });
});

test("the newest invoices are listed before the others have come, and no figure takes them for all", async () => {
  let arrive = () => {};
  const arrived = new Promise<void>((resolve) => {
    arrive = resolve;
  });
  // This query stays held, so the invoice that is seen below must have reached the page by another
  // one.
  const { page } = await open("accountant", { "invoices.list": (_, send) => arrived.then(send) });
  await page.getByRole("button", { name: "Fatture da verificare" }).click();
  const list = page.getByRole("main");
  await list.getByText("Fattura 12/2026").waitFor();
  await list.getByText("Solo le più recenti: le altre si stanno caricando.").waitFor();
  const total = list.getByRole("listitem").filter({ hasText: "Totale filtrato" });
  expect(await total.textContent()).toContain("…");
  // No invoice matches 44/2019, so the wording depends on what is known: none among the newest for
  // now, none at all after arrive().
  await page.getByLabel("Ricerca globale").fill("44/2019");
  await list.getByText("Nessuna tra le più recenti.").waitFor();

  arrive();
  await list.getByText("Nessuna fattura attiva trovata.").waitFor();
  await page.getByLabel("Ricerca globale").fill("");
  await list.getByText("Fattura 12/2026").waitFor();
  expect(await total.textContent()).toContain("€");
});

test("what the screen in sight reads comes before the other long lists", async () => {
  const asked: string[] = [];
  let goOn = () => {};
  const held = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  const note = (name: string) => (_: unknown, send: () => Promise<unknown>) => {
    asked.push(name);
    return send();
  };
  // customers.list stays unanswered while the invoice screen is opened. The noted names are then
  // compared in order, so products.list asked for first would fail the test.
  const { page } = await open("accountant", {
    "customers.list": (_, send) => held.then(send),
    "products.list": note("products.list"),
    "invoices.list": note("invoices.list"),
  });
  await page.getByRole("button", { name: "Fatture da verificare" }).click();
  await page.getByText("Solo le più recenti").waitFor();
  goOn();
  await expect.poll(() => asked).toEqual(["invoices.list", "products.list"]);
});

test("a query that fails takes only its own data from the page", async () => {
  const needed = ["companies.list", "users.list", "roles.list", "legal.documents", "accounts.list"];
  const names = Object.values(sources).map(({ query }) => query);
  // Read at each call, so changing it alters the answers that an open page gets.
  let fails = true;
  const failing: Answers[string] = (_, send) => {
    if (fails) throw new Error("Registrazione non leggibile.");
    return send();
  };
  const answers = names.filter((name) => !needed.includes(name)).map((name) => [name, failing]);
  const { page } = await open("platform", Object.fromEntries(answers));
  await page.getByRole("alert").getByText("Registrazione non leggibile.").waitFor();
  await page.getByRole("button", { name: "Dati azienda" }).click();
  await page.getByRole("main").getByText("Canale SDI").waitFor();
  await page.getByRole("button", { name: "Fatture e documenti" }).click();
  await page.getByText("Dati non caricati").waitFor();

  fails = false;
  await page.getByRole("main").getByRole("button", { name: "Ricarica dati" }).click();
  await page.getByRole("main").getByText("Fattura 12/2026").first().waitFor();
  fails = true;
  await page.getByRole("button", { name: "Ricarica dati" }).click();
  await page.getByRole("alert").getByText("Registrazione non leggibile.").waitFor();
  // This reload failed after a good one: the alert is shown, yet the invoices that were loaded
  // before stay in sight.
  expect(await page.getByRole("main").getByText("Fattura 12/2026").count()).toBeGreaterThan(0);
});

test("a user of an accounting firm is sent the records of the client that he has chosen, and of no other", async () => {
  const asked = new Map<string, unknown>();
  const series: unknown[] = [];
  const app = application({ users: await people() });
  // Taken before app.handle is replaced: a wrapper that called app.handle would call itself
  // without end.
  const { handle } = app;
  app.handle = (channel, envelope: IpcEnvelope) => {
    asked.set(envelope.name, envelope.payload);
    // The map keeps just the last payload of each name, while this query is expected with two
    // different ones, so its payloads are collected apart.
    if (envelope.name === "management.series") series.push(envelope.payload);
    return handle(channel, envelope);
  };
  const page = await openPage(app);
  await enterAs(page, "studio");
  await expect.poll(() => asked.has("kanban.cards")).toBe(true);
  // Waiting for kanban.cards first gives this check its weight: the page is already loading data,
  // and still hasn't asked for invoices.
  expect(asked.has("invoices.list")).toBe(false);

  await page.getByLabel("Seleziona il cliente su cui lavorare").selectOption(companyId);
  await expect.poll(() => asked.get("invoices.list")).toEqual({ companyId });
  await expect.poll(() => asked.get("vat.registers")).toEqual({ companyId });
  // The dashboard draws the latest year, management control the chosen one.
  await expect.poll(() => series).toContainEqual({ companyId, year: new Date().getFullYear() });
  // toContainEqual ignores undefined properties, so a year left undefined would match too, but a
  // payload with an actual year would not.
  expect(series).toContainEqual({ companyId });
});
