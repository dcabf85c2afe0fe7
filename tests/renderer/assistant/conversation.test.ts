/*
 * Drives the assistant's conversation in a browser page, from a typed question to its answer, for
 * a professional who looks after two clients. openKelvo signs in, opens the view and chooses the
 * first client. A test may pass its own handler for "ai.ask" to hold an answer back or to fail,
 * and otherwise the application answers. The checks follow what a user would lose or see twice:
 * the question, unfinished text and the separation between clients.
 */
import { expect, test } from "vitest";
import type { AiMessage } from "../../../shared/contracts";
import { type Answers, pageOpener, people, signInAs } from "../../support/page";
import { application, office } from "../../support/requests";

const openPage = pageOpener();

/** A professional with two clients, who has opened Kelvo for the first of them. */
async function openKelvo(answers: Answers = {}, aiMessages: AiMessage[] = []) {
  // The professional has to be assigned to both companies, since the tests switch between them in
  // the selector.
  const companyIds = ["company-initial", "company-other"];
  const users = await people({ studio: { companyIds } });
  // The second client gets a name of its own, so that it can be chosen, and asked about, by name.
  const companies = office().companies.map((company) =>
    company.id === "company-other" ? { ...company, ragioneSociale: "Bianchi S.r.l." } : company,
  );
  const app = application({ users, companies, aiMessages });
  const page = await openPage(app, answers);
  await signInAs(page, "studio");
  // Playwright matches part of a name unless told otherwise, so exact keeps other buttons that
  // contain the word out.
  await page.getByRole("button", { name: "Kelvo", exact: true }).click();
  const choose = (client: string) => page.getByLabel("Seleziona il cliente su cui lavorare").selectOption(client);
  await choose("Azienda iniziale S.r.l.");
  // field and said are locators, looked up again at each use, so they stay valid when the view is
  // drawn anew.
  return {
    app,
    page,
    choose,
    field: page.getByLabel("Scrivi una domanda a Kelvo"),
    said: page.getByRole("log").getByRole("article"),
  };
}

test("a question is shown once, from its sending to its answer, and to its client alone", async () => {
  // The test keeps the promise's resolve function in its own hands, and so decides when the answer
  // reaches the page.
  let deliver = () => {};
  const delivered = new Promise<void>((resolve) => {
    deliver = resolve;
  });
  let isAnswered = false;
  const { page, choose, field, said } = await openKelvo({
    "ai.ask": async (_, send) => {
      // The application answers at once, and the page is kept waiting until deliver is called.
      // isAnswered tells the test that the server's part is done.
      const answer = await send();
      isAnswered = true;
      await delivered;
      return answer;
    },
  });
  await page.getByText("Ciao, sono Kelvo.").waitFor();
  await field.fill("La prima nota");
  // Shift+Enter starts a new line and Enter alone sends, so the question has to arrive with its
  // line break.
  await field.press("Shift+Enter");
  await field.pressSequentially("quadra?");
  await field.press("Enter");
  await page.getByText("Sto elaborando la risposta").waitFor();
  // Two articles are expected: the question and the place held for its answer.
  expect(await said.allInnerTexts()).toEqual([
    expect.stringMatching(/^Tu\s+La prima nota\nquadra\?$/),
    expect.anything(),
  ]);
  expect(await field.isDisabled()).toBe(true);
  expect(await page.getByRole("button", { name: "Coda rossi" }).isDisabled()).toBe(true);

  // The data come anew while the answer is still on its way.
  await expect.poll(() => isAnswered, { timeout: 10_000 }).toBe(true);
  await page.getByRole("button", { name: "Ricarica dati" }).click();
  // The reloaded data already hold the question and its answer while the request is still pending.
  // Showing the pending question as well would make three articles or more.
  await expect
    .poll(() => said.allInnerTexts())
    .toEqual([expect.stringContaining("quadra?"), expect.stringContaining("Dare")]);
  deliver();
  await expect.poll(() => field.isEnabled()).toBe(true);
  expect(await said.count()).toBe(2);
  expect(await field.inputValue()).toBe("");

  await choose("Bianchi S.r.l.");
  // count does not wait, so the change of client has to be visible before the messages are
  // counted.
  await page.getByText("Contesto attivo: Bianchi S.r.l.", { exact: true }).waitFor();
  expect(await said.count()).toBe(0);
});

test("without an answer the question is in the field again; what was typed beside it stays", async () => {
  // The handler fails without calling send, so the question never reaches the application.
  const { page, field, said } = await openKelvo({
    "ai.ask": () => {
      throw new Error("Il server non risponde.");
    },
  });
  await field.fill("Quanta IVA?");
  await field.press("Enter");
  await page.getByText("Il server non risponde.").waitFor();
  expect(await field.inputValue()).toBe("Quanta IVA?");
  expect(await said.count()).toBe(0);

  await field.fill("Ancora da finire");
  // This button asks a question of its own, which fails like the first. It must not overwrite the
  // text that the user has begun, and the field is usable again once the request has ended.
  await page.getByRole("button", { name: "Nota cliente" }).click();
  await expect.poll(() => field.isEnabled()).toBe(true);
  // Another view is opened without a question, and nothing is lost.
  await page.getByRole("button", { name: "Fatture e documenti" }).click();
  await page.getByRole("button", { name: "Kelvo", exact: true }).click();
  expect(await field.inputValue()).toBe("Ancora da finire");

  // The end of the session or of the page would take it.
  await page.getByRole("button", { name: "Fatture e documenti" }).click();
  // Signing out with unfinished text raises a question first; the user stays, so that the reload
  // can be tried next.
  await page.getByRole("button", { name: "Esci" }).click();
  await page.getByRole("button", { name: "Continua a modificare" }).click();
  // The wait starts before the reload, otherwise the dialog could open with nobody listening.
  const closing = page.waitForEvent("dialog");
  // The timeout lets evaluate return first, since a reload inside the call would cut it off.
  await page.evaluate(() => setTimeout(() => location.reload()));
  expect((await closing).type()).toBe("beforeunload");
  await (await closing).accept();
});

test("an answer leads to the views that its user may open, and says what it rests on", async () => {
  const { app, page, choose, field, said } = await openKelvo();
  // The tag checks that a question is shown as text: read as markup, it would be missing from the
  // innerText below.
  await field.fill("Quali F24 devo pagare? <i>");
  await page.getByRole("button", { name: "Invia" }).click();
  await page.getByText("Trasparenza della risposta").click();
  await page.getByText("Motore della risposta").waitFor();
  expect(await said.first().innerText()).toContain("<i>");
  expect(
    await page.getByRole("navigation", { name: "Azioni consigliate" }).getByRole("button").allTextContents(),
  ).toEqual(["Apri F24 e banca", "Apri IVA e scadenze"]);
  await page.getByRole("button", { name: "Apri F24 e banca" }).click();
  // The suggested action does more than open the view: its filter is already set to F24.
  expect(await page.locator("#cash-filter").inputValue()).toBe("f24");

  // Each client has a conversation of his own.
  await page.getByRole("button", { name: "Torna alla pagina precedente" }).click();
  await field.fill("Quali F24 deve pagare Bianchi?");
  await field.press("Enter");
  // A question naming the other client is answered with a hint to switch, so one client's figures
  // do not end up in the conversation of another.
  await said.last().getByText("scegli Bianchi S.r.l. nel selettore in alto").waitFor();
  await choose("Bianchi S.r.l.");
  await page.getByText("Ciao, sono Kelvo.").waitFor();
  await page.getByRole("button", { name: "Coda rossi" }).click();
  await said.last().getByText("Coda Studio su 1 aziende").waitFor();

  await page.getByRole("button", { name: "Nuova conversazione" }).click();
  // The button in the view and the one that confirms have the same name, so the second is looked
  // up inside the dialog.
  await page.getByRole("dialog").getByRole("button", { name: "Nuova conversazione" }).click();
  await page.getByText("Ciao, sono Kelvo.").waitFor();
  // The messages have to be gone from the stored data too, not merely from the screen.
  expect(app.data.aiMessages.map(({ companyId }) => companyId)).not.toContain("company-other");
});
