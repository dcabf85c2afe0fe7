/*
 * Tests the frame around the views: drawing without losing input, saving and leaving forms,
 * drafts, loading, search and attachments. A small sample page is opened in a browser against a
 * real application object, and single commands can be answered by the test instead, to refuse
 * them, delay them or hold them back. Where the order of events matters, a test keeps the resolver
 * of a promise and calls it once the page has reached the state in question. Some steps go through
 * the user's controls, others set the page's global state directly and draw again.
 */
import { readFile } from "node:fs/promises";
import { expect, test } from "vitest";
import type { AppState } from "../../renderer/records/state";
import type { CashLedgerDocument } from "../../shared/contracts";
import { invoice } from "../support/books";
import { type Answers, pageOpener, people, signInAs } from "../support/page";
import { pngUrl } from "../support/png";
import { application } from "../support/requests";

/**
 * These globals live in the browser page. The declarations only give them types here, so they can
 * be used solely inside functions handed to page.evaluate.
 */
declare const appState: AppState;
declare const renderApp: () => void;
declare const loadAppData: (options?: { sync?: boolean; silent?: boolean }) => Promise<void>;

const openPage = pageOpener("tests/renderer/sample-page.ts");
/**
 * Starts an application with one sale and one purchase, opens the page and signs the user in. The
 * answers are keyed by command name and take the place of the application's own; one that is given
 * send can still pass the call on.
 */
async function open(user: string, answers?: Answers) {
  const companyId = "company-initial";
  const invoices = [
    invoice({ id: "f12", number: "12", companyId }),
    invoice({ id: "f13", number: "13", companyId, cycle: "passiva" }),
  ];
  const app = application({ users: await people(), invoices });
  const page = await openPage(app, answers);
  await signInAs(page, user);
  return { app, page };
}

test("what the user is doing survives every drawing", async () => {
  const { page } = await open("accountant");
  await page.getByRole("button", { name: "Attivita da fare" }).click();
  await page.getByLabel("Note").fill("una nota");
  await page.getByLabel("Tipo").selectOption("fornitore");
  await page.getByRole("checkbox", { name: "Attivo" }).check();
  await page.getByLabel("Nome").fill("Rossi");
  // Puts the caret between the last two letters. The "x" typed after the drawing then gives
  // "Rossxi", which shows that focus and caret have survived as well as the text.
  await page.keyboard.press("ArrowLeft");

  // A colleague renames the company, whose name this form proposes, and a message appears above it.
  await page.evaluate(() => {
    appState.notice = "Novita";
    appState.companies = appState.companies.map((company) => ({ ...company, ragioneSociale: "Nuovo nome" }));
    renderApp();
  });
  await page.keyboard.type("x");

  expect(await page.getByLabel("Nome").inputValue()).toBe("Rossxi");
  expect(await page.getByLabel("Note").inputValue()).toBe("una nota");
  expect(await page.getByLabel("Tipo").inputValue()).toBe("fornitore");
  expect(await page.getByRole("checkbox", { name: "Attivo" }).isChecked()).toBe(true);
});

test("a field that nobody has touched follows the data", async () => {
  const { page } = await open("accountant");
  await page.getByRole("button", { name: "Attivita da fare" }).click();
  // The field was filled by the form itself and not by the user, so the same change of data that
  // must spare typed text has to come through here.
  await page.evaluate(() => {
    appState.companies = appState.companies.map((company) => ({ ...company, ragioneSociale: "Nuovo nome" }));
    renderApp();
  });
  expect(await page.getByLabel("Nome").inputValue()).toBe("Nuovo nome");
});

test("a double click does not press what its first half has brought up, or made of the same button", async () => {
  const { page } = await open("admin");
  const button = page.getByRole("button", { name: "Chiudi" });
  // The button carries a year in its label and moves on to the next one when pressed. If both
  // halves of the double click counted, it would end at year + 2.
  const year = Number((await button.textContent())!.replace("Chiudi ", ""));
  await button.dblclick();
  expect(await button.textContent()).toBe(`Chiudi ${year + 1}`);
  // The second half falls where the new dialog has just appeared and must neither close it nor
  // press anything in it.
  await page.getByRole("button", { name: "Nuovo cliente" }).dblclick();
  expect(await page.getByRole("dialog", { name: "Nuovo cliente" }).isVisible()).toBe(true);
});

test("a refused save says why in the form, keeps what was typed, and closing asks", async () => {
  const attempts: (() => void)[] = [];
  const { page } = await open("admin", {
    "customer.create": async () => {
      // Each call parks its resolver in the array and waits. The test thus decides when the
      // refusal arrives and can count how many saves were sent.
      await new Promise<void>((refuse) => attempts.push(refuse));
      throw new Error("Inserisci la partita IVA.");
    },
  });
  await page.evaluate(() => {
    appState.activeModal = "customer";
    renderApp();
  });
  const dialog = page.getByRole("dialog", { name: "Nuovo cliente" });
  await dialog.getByLabel("Nome").fill("Rossi");
  await dialog.getByRole("button", { name: "Salva" }).dblclick();
  await expect.poll(() => attempts.length).toBe(1);
  attempts[0]!();

  await dialog.getByText("Riferimento FORM_REQUIRED").waitFor();
  // Counted again after the refusal has been shown, in case the second half of the double click
  // was only sent later.
  expect(attempts).toHaveLength(1);
  expect(await dialog.getByLabel("Nome").inputValue()).toBe("Rossi");
  // Focus is back on the button that was pressed, so a keyboard user can correct the form and go
  // on from there.
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe("Salva");

  // Escape turns away from the question alone; what lies beneath stays as it is.
  const question = page.getByRole("dialog", { name: "Ci sono modifiche non salvate. Vuoi chiudere senza salvare?" });
  // The first Escape brings up the question because the form holds unsaved text, the second closes
  // only the question.
  await page.keyboard.press("Escape");
  await question.waitFor();
  await page.keyboard.press("Escape");
  await question.waitFor({ state: "detached" });
  expect(await dialog.getByLabel("Nome").inputValue()).toBe("Rossi");
  // Without exact, the name would also match any button whose longer name contains the word.
  await dialog.getByRole("button", { name: "Chiudi", exact: true }).click();
  await question.getByRole("button", { name: "Chiudi senza salvare" }).click();
  await dialog.waitFor({ state: "detached" });
});

test("what is typed while a form is being saved is neither lost nor taken for saved", async () => {
  const attempts: ((refusal?: string) => void)[] = [];
  const { page } = await open("accountant", {
    "customer.create": async () => {
      // Resolving with a text makes the save fail with that text, resolving with nothing lets it
      // succeed.
      const refusal = await new Promise<string | undefined>((answer) => attempts.push(answer));
      if (refusal) throw new Error(refusal);
      return {};
    },
  });
  const note = page.getByLabel("Note");
  const save = async () => {
    const before = attempts.length;
    await page.getByRole("button", { name: "Salva" }).click();
    // Waits until the request has arrived, so that what is typed next surely falls into the time
    // of saving. Pressing End then puts focus and caret behind the existing note.
    await expect.poll(() => attempts.length).toBe(before + 1);
    await note.press("End");
  };
  // Tries to go to another view and answers the question that follows. As it waits for that
  // button, it also proves that the form still counts as unsaved.
  const leave = async (answer: string) => {
    await page.getByRole("navigation").getByRole("button", { name: "Panoramica contabile" }).click();
    await page.getByRole("button", { name: answer }).click();
  };

  await page.getByRole("button", { name: "Attivita da fare" }).click();
  await note.fill("Paga a 30 giorni.");
  await save();
  await page.keyboard.type(" Chiamare");
  attempts[0]!();
  await page.getByText("salvato.").waitFor();
  await page.getByRole("button", { name: "Salva", disabled: false }).waitFor();
  // The part that was saved has gone from the field and only the later addition remains, without
  // its leading space.
  expect(await note.inputValue()).toBe("Chiamare");
  await leave("Continua a modificare");

  await save();
  await page.keyboard.type(" lunedi");
  attempts[1]!("Inserisci la partita IVA.");
  await page.getByText("Riferimento FORM_REQUIRED").waitFor();
  // A refusal has saved nothing, so the text that was sent and the addition both stay.
  expect(await note.inputValue()).toBe("Chiamare lunedi");
  await leave("Continua a modificare");

  // A dialog closes once it is saved, and says what it did not take along: not a number that only reads otherwise now.
  await leave("Chiudi senza salvare");
  await page.getByRole("button", { name: "Nuovo cliente" }).click();
  await note.fill("Paga a 30 giorni.");
  await page.getByLabel("Fido").focus();
  await page.keyboard.type("10");
  await page.keyboard.press("Control+Enter");
  await expect.poll(() => attempts.length).toBe(3);
  // Leaves the amount field while the save is under way, after which its 10 may be written
  // differently. The message below must name the note alone.
  await note.press("End");
  await page.keyboard.type(" Chiamare");
  attempts[2]!();
  await page
    .getByText('Resta da salvare quello che hai scritto nel frattempo. Note: "Paga a 30 giorni. Chiamare".')
    .waitFor();
  expect(await page.getByRole("dialog").count()).toBe(0);
});

test("a long form finds its unsaved input again, each kind of document its own", async () => {
  const { page } = await open("accountant");
  const openDocument = (type: "scontrino" | "f24") =>
    page.evaluate((type) => {
      appState.cashDocumentDraftType = type;
      appState.activeModal = "cashDocument";
      renderApp();
    }, type);
  const amounts = page.locator('[name="amount"]');
  const leave = async () => {
    await page.keyboard.press("Escape");
    await page.getByRole("button", { name: "Chiudi senza salvare" }).click();
    // Waits for the old fields to go, or the next step could fill or read those of the form being
    // closed.
    await amounts.first().waitFor({ state: "detached" });
  };

  await openDocument("scontrino");
  await amounts.nth(0).fill("10");
  // Both fields have the same name, so a draft that was kept by name alone would lose one of the
  // two values.
  await amounts.nth(1).fill("20");
  await leave();
  await openDocument("f24");
  expect(await amounts.nth(1).inputValue()).toBe("");
  // Nothing was typed in this form, so Escape closes it without a question.
  await page.keyboard.press("Escape");
  await openDocument("scontrino");

  await page.getByText("Bozza ripristinata").waitFor();
  expect([await amounts.nth(0).inputValue(), await amounts.nth(1).inputValue()]).toEqual(["10", "20"]);
});

test("a draft is nobody else's", async () => {
  const { page } = await open("admin");
  const openDocument = () =>
    page.evaluate(() => {
      appState.activeModal = "cashDocument";
      renderApp();
    });
  await openDocument();
  await page.locator('[name="amount"]').first().fill("10");
  await page.keyboard.press("Escape");
  await page.getByRole("button", { name: "Chiudi senza salvare" }).click();
  // Signing out and in happens in the same page, so whatever the browser has kept of the draft is
  // still within reach of the next user.
  await page.getByRole("button", { name: "Esci" }).click();
  await signInAs(page, "operator");
  await openDocument();
  expect(await page.locator('[name="amount"]').first().inputValue()).toBe("");
  expect(await page.getByText("Bozza ripristinata").count()).toBe(0);
});

test("leaving a view or loading the page anew asks about what was typed there", async () => {
  const { page } = await open("accountant");
  const goTo = (view: string) => page.getByRole("navigation").getByRole("button", { name: view }).click();
  await goTo("Attivita da fare");
  await page.getByLabel("Note").fill("una nota");
  await goTo("Panoramica contabile");
  await page.getByRole("button", { name: "Continua a modificare" }).click();
  expect(await page.getByLabel("Note").inputValue()).toBe("una nota");

  // The wait is set up before the reload, since an event that comes earlier would be missed.
  const question = page.waitForEvent("dialog");
  // The timeout lets evaluate return first; a reload within the call itself would cut it off or
  // block it behind the dialog.
  await page.evaluate(() => setTimeout(() => location.reload()));
  expect((await question).type()).toBe("beforeunload");
  // Dismissing means staying, so the typed note is still there for the question that follows.
  await (await question).dismiss();

  await goTo("Panoramica contabile");
  await page.getByRole("button", { name: "Chiudi senza salvare" }).click();
  await page.getByLabel("Note").waitFor({ state: "detached" });
});

test("changes of colleagues wait for an open modal, then appear by themselves", async () => {
  let news = false;
  let session: unknown;
  const { app, page } = await open("admin", {
    "auth.login": async (_, send) => {
      session = await send();
      return session;
    },
    "sync.refresh": (payload) => {
      // Reports the change once, and only to a refresh that isn't forced. That news has dropped
      // back to false tells the test that the page has been given the answer.
      const changed = news && !(payload as { force: boolean }).force;
      if (changed) news = false;
      return { syncedAt: "", changed, session };
    },
  });
  await page.getByRole("button", { name: "Nuovo cliente" }).click();
  // Writes to the store directly, past the page, as a colleague's change would.
  await app.store.mutate((draft) => {
    draft.companies[0]!.ragioneSociale = "Nome nuovo";
  });
  news = true;
  const poll = () => page.evaluate(() => window.dispatchEvent(new Event("focus")));
  await poll();
  await expect.poll(() => news).toBe(false);
  // The page knows of the change by now but still shows the old name, because the modal is open.
  expect(await page.locator(".company").first().textContent()).toBe("Azienda iniziale S.r.l.");

  await page.keyboard.press("Escape");
  // This refresh answers that nothing has changed, as the news was used up before. The new name
  // can therefore only appear if the page has remembered what it put off.
  await poll();
  await page.locator(".company", { hasText: "Nome nuovo" }).waitFor();
});

test("the search finds a document from the keyboard and opens it selected", async () => {
  const { page } = await open("operator");
  await page.getByLabel("Ricerca globale").focus();
  await page.keyboard.type("13/");
  await page.getByRole("status").filter({ hasText: "Trovato 1 elemento" }).waitFor();
  // Escape closes the list of hits but leaves the text in the field; removing the slash then
  // searches again for "13".
  await page.keyboard.press("Escape");
  expect(await page.locator(".search-hit").count()).toBe(0);
  await page.keyboard.press("Backspace");
  await page.keyboard.press("ArrowDown");
  // The arrow key moves the focus itself onto the hit, so Enter opens it like any focused button.
  expect(await page.evaluate(() => document.activeElement?.className)).toBe("search-hit");
  await page.keyboard.press("Enter");
  expect(await page.locator("#selected").textContent()).toBe("passive f13");
  expect(await page.locator(".search-hit").count()).toBe(0);
  // The view that it opened is read from its heading.
  const heading = await page.evaluate(() => document.activeElement?.textContent);
  expect([heading, await page.title()]).toEqual(["Fatture e documenti", "Fatture e documenti - Telvara Nimbra"]);
});

test("a first load that fails offers to try again, not to enter everything anew", async () => {
  let fails = true;
  const { page } = await open("admin", {
    "companies.list": (_, send) => {
      if (fails) throw new Error("Archivio non leggibile.");
      return send();
    },
  });
  await page.getByRole("alert").getByText("Archivio non leggibile.").waitFor();
  // An empty view would look as if there were no data, so none is offered until a load has worked.
  expect(await page.getByRole("button", { name: "Nuovo cliente" }).count()).toBe(0);
  fails = false;
  await page.getByRole("main").getByRole("button", { name: "Ricarica dati" }).click();
  await page.getByText("Azienda iniziale S.r.l.").waitFor();
});

test("nothing of one user reaches the next, not even an answer that comes late", async () => {
  let hold = false;
  let release = () => {};
  const late = new Promise<void>((resolve) => {
    release = resolve;
  });
  const { page } = await open("platform", {
    "companies.list": async (_, send) => {
      // The flag is read as each call comes in. One that arrives while it is set waits for release
      // and then answers with a company no user here should see.
      if (!hold) return send();
      await late;
      return [{ id: "secret", ragioneSociale: "Segreta S.r.l." }];
    },
  });
  expect(await page.evaluate(() => appState.companies.length)).toBe(2);
  await page.getByLabel("Ricerca globale").fill("azienda");
  await page.evaluate(() => {
    // Leaves traces of the first user in the state: a sort order, a detail title and, from the
    // step before, a search text.
    appState.invoiceSort = "amount-desc";
    appState.detailTitle = "Segreto";
  });
  hold = true;
  await page.getByRole("button", { name: "Ricarica dati" }).click();
  hold = false;
  await page.getByRole("button", { name: "Esci" }).click();
  await signInAs(page, "operator");
  // The first user's answer is let go only after the second has signed in. Another load then runs
  // before the state is read.
  release();
  await page.evaluate(() => loadAppData());

  const state = await page.evaluate(() => ({ ...appState }));
  expect(state.session?.id).toBe("operator");
  expect(state.companies.map(({ id }) => id)).not.toContain("secret");
  expect(state).toMatchObject({ globalSearch: "", invoiceSort: "newest", error: undefined });
  expect(state.detailTitle).toBeUndefined();
});

test("the answers of an earlier load never replace those of a later one", async () => {
  const held: (() => void)[] = [];
  let holding = false;
  const { app, page } = await open("platform", {
    "companies.list": async (_, send) => {
      // The companies are fetched before the wait, so a held answer carries the old name however
      // late it is released.
      const companies = await send();
      if (holding) await new Promise<void>((resolve) => held.push(resolve));
      return companies;
    },
  });
  holding = true;
  // Not awaited, as this load can't finish until its answer is released further down.
  const early = page.evaluate(() => loadAppData({ silent: true, sync: false }));
  await expect.poll(() => held.length).toBe(1);
  holding = false;
  await app.store.mutate((draft) => {
    draft.companies[0]!.ragioneSociale = "Nome nuovo";
  });
  await page.evaluate(() => loadAppData({ silent: true, sync: false }));
  // The later load is complete by now, so the stale answer is the last to arrive and must be
  // dropped.
  held[0]!();
  await early;
  expect(await page.evaluate(() => appState.companies[0]!.ragioneSociale)).toBe("Nome nuovo");
});

test("what a load has failed with goes with the next one that works, what an action has said doesn't", async () => {
  let isDown = false;
  const answer = async (_: unknown, send: () => Promise<unknown>) => {
    if (isDown) throw new Error("Server non raggiungibile.");
    return send();
  };
  const { page } = await open("platform", { "companies.list": answer });
  const said = () => page.evaluate(() => appState.error);
  isDown = true;
  await page.evaluate(() => loadAppData({ sync: false }));
  expect(await said()).toBe("Server non raggiungibile.");
  isDown = false;
  // A load that works clears the message of the failed one, even when it runs silently.
  await page.evaluate(() => loadAppData({ sync: false, silent: true }));
  expect(await said()).toBeUndefined();
  await page.evaluate(() => {
    // The same kind of load must leave this message alone, because no load has set it.
    appState.error = "Numero gia usato.";
    return loadAppData({ sync: false, silent: true });
  });
  expect(await said()).toBe("Numero gia usato.");
});

test("a file comes when it is looked at, and is saved under its name", async () => {
  const companyId = "company-initial";
  const content = pngUrl({ colorType: 2, samples: [255, 0, 0], pixels: 1 });
  const receipt = {
    id: "d1",
    companyId,
    date: "2026-05-10",
    attachmentName: "scontrino.png",
    attachmentDataUrl: content,
  };
  // Only the fields this test needs are given, hence the cast by way of unknown.
  const cashLedgerDocuments = [{ ...receipt, risk: { level: "verde" } } as unknown as CashLedgerDocument];
  const page = await openPage(application({ users: await people(), cashLedgerDocuments }));
  await signInAs(page, "accountant");
  await page.getByRole("button", { name: "Spese, F24 e banca" }).click();
  const picture = page.getByRole("img", { name: "Scontrino" });
  // The natural width is 0 until a picture has been loaded and decoded; 1 is the width of this
  // one.
  await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(1);

  const download = page.waitForEvent("download");
  await page.getByRole("button", { name: "Scarica allegato" }).click();
  expect((await download).suggestedFilename()).toBe("scontrino.png");
  const saved = await readFile(await (await download).path());
  // Encoding the saved bytes again and comparing the whole data URL shows that the file came
  // through unchanged.
  expect(`data:image/png;base64,${saved.toString("base64")}`).toBe(content);
});
