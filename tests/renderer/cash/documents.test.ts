/*
 * Enters cash documents through the form in a browser page and compares what the user sees with
 * what the application has stored. It covers receipts with attachments, payment dates, drafts, F24
 * forms, reversals and the VAT proposed under each regime. Most tests go through openCash, which
 * builds the application, signs in and opens the view; those that need other invoices or another
 * regime do the same by hand. Pressing save is not proof of saving: saved waits for the dialog to
 * go, and only then is app.data read.
 */
import { readFile } from "node:fs/promises";
import type { Page } from "playwright-core";
import { expect, onTestFinished, test, vi } from "vitest";
import type { Company, Counterparty, F24Form } from "../../../shared/contracts";
import { localToday, monthsAfter } from "../../../shared/dates";
import { formatDate, formatEuro } from "../../../shared/format";
import { invoice } from "../../support/books";
import { type Answers, pageOpener, people, signInAs } from "../../support/page";
import { application, office } from "../../support/requests";
import { choice, field, figure, paysTax, press } from "../../support/steps";

const openPage = pageOpener();
const companyId = "company-initial";
/**
 * One customer and one supplier, because the form offers subjects by their kind.
 */
const customers = [
  { id: "rossi", companyId, kind: "cliente", denominazione: "Rossi Spa" },
  { id: "verdi", companyId, kind: "fornitore", denominazione: "Verdi Srl" },
] as Counterparty[];

/** A company's own users work once it is set up. */
const company = {
  ...office().companies[0]!,
  ...{ ragioneSociale: "Neri Srl", partitaIva: "01234567897", codiceFiscale: "01234567897", ateco: "62.01.00" },
  ...{ indirizzo: "Via Roma 1", cap: "10121", comune: "Torino", provincia: "TO", email: "info@neri.example" },
  ...{ pec: "neri@pec.example", iban: "IT60X0542811101000000123456" },
};

type Application = ReturnType<typeof application>;

/**
 * prepare works on the application before the page is opened, so what it books is already there
 * when the view loads for the first time.
 */
async function openCash(user = "accountant", answers: Answers = {}, prepare?: (app: Application) => Promise<unknown>) {
  const app = application({ users: await people(), companies: [company], customers });
  await prepare?.(app);
  const page = await openPage(app, answers);
  await signInAs(page, user);
  await press(page, "Spese, F24 e banca");
  return { app, page };
}

/**
 * A form that is refused stays open, so the dialog's disappearance is the sign that the document
 * was accepted.
 */
const saved = (page: Page) => page.getByRole("dialog").waitFor({ state: "detached" });

/** What every receipt needs besides its amount. */
async function describe(page: Page): Promise<void> {
  await choice(page, "Soggetto").selectOption("verdi");
  await field(page, "Categoria").fill("Cancelleria");
  await field(page, "Descrizione").fill("Carta e toner");
}

test("an expense is booked with its attachment, which can be had again", async () => {
  const { app, page } = await openCash();
  await press(page, "Carica documento");
  await describe(page);
  // The amount is typed the Italian way, with a point for thousands and a comma for cents. At 22
  // percent, 1250.50 carries 275.11 of VAT, which makes 1525.61.
  await field(page, "Imponibile/importo").fill("1.250,50");
  await page.getByText("IVA esclusa, totale 1.525,61 €").waitFor();
  const file = { name: "scontrino.pdf", mimeType: "application/pdf", buffer: Buffer.from("%PDF prova") };
  // One byte more than 5 MB, the smallest file that has to be refused.
  await field(page, "Allegato").setInputFiles({ ...file, buffer: Buffer.alloc(5 * 1024 * 1024 + 1) });
  await press(page, "Salva e sincronizza");
  await page.getByText("Allegato troppo grande: limite 5 MB.").waitFor();
  // Only the file is chosen again; the other fields must have kept their values through the
  // refusal for the next save to succeed.
  await field(page, "Allegato").setInputFiles(file);
  await press(page, "Salva e sincronizza");
  await saved(page);
  // An array in toMatchObject has to have the same length, so this also shows that the refused
  // attempt stored nothing.
  expect(app.data.cashLedgerDocuments).toMatchObject([
    {
      subjectId: "verdi",
      subjectName: "Verdi Srl",
      total: 1525.61,
      paymentStatus: "pagato",
      accountCode: "610.001",
      vatRecoverabilityPercent: 0,
    },
  ]);

  await page.getByRole("row").filter({ hasText: "Verdi Srl" }).click();
  // The wait is set up before the press, as a download that starts at once would otherwise be
  // missed.
  const download = page.waitForEvent("download");
  await press(page, "Scarica allegato");
  expect((await download).suggestedFilename()).toBe("scontrino.pdf");
  expect(await readFile(await (await download).path(), "utf8")).toBe("%PDF prova");
  await press(page, "Registrazione 1");
  // The VAT of a receipt is part of its cost.
  await expect.poll(() => page.getByRole("cell", { name: "1.525,61 €", exact: true }).count()).toBe(2);

  // The list held still for the row that was opened, and does so no more for a new choice of what to see.
  while ((await page.getByRole("dialog").count()) > 0) await page.keyboard.press("Escape");
  await page.getByRole("button", { name: "Senza allegato" }).click();
  // The one document has an attachment, so this choice has to empty the list.
  await page.getByText("Nessun documento in questa vista.").waitFor();
});

test("whoever types a wrong date is led back to it and told why", async () => {
  const { app, page } = await openCash();
  await press(page, "Carica documento");
  await describe(page);
  await field(page, "Imponibile/importo").fill("10");
  // Reads the name and the message from whichever element has the focus, so one comparison proves
  // both that the user was led to the field and that he was told the reason.
  const complaint = () =>
    page.evaluate(() => {
      const { name, validationMessage } = document.activeElement as HTMLInputElement;
      return `${name}: ${validationMessage}`;
    });
  // The first date has a year of 26 written with zeros, which the browser accepts as a date. The
  // second is a real date but lies before the document's own, which is today unless changed.
  for (const [paidOn, message] of [
    ["0026-12-01", "Scrivi l'anno con quattro cifre, per esempio 2026."],
    ["2020-01-31", `La data non puo precedere il ${formatDate(localToday())}.`],
  ] as const) {
    await field(page, "Pagato il").fill(paidOn);
    await press(page, "Salva e sincronizza");
    // The focus moves some time after the press, hence the polling.
    await expect.poll(complaint).toBe(`paidAt: ${message}`);
  }
  await field(page, "Pagato il").fill(localToday());
  await press(page, "Salva e sincronizza");
  await saved(page);
  expect(app.data.cashLedgerDocuments).toHaveLength(1);
});

test("a receipt was paid on its own day, and an advertisement from abroad gives back the VAT that it asks for", async () => {
  const { app, page } = await openCash();
  await press(page, "Carica documento");
  await describe(page);
  await field(page, "Imponibile/importo").fill("500");
  // Days 26 to 28 exist in every month, and last month is past whatever today is, so the dates are
  // valid whenever the tests run.
  const [day, later] = [`${monthsAfter(localToday(), -1)}-27`, `${monthsAfter(localToday(), -1)}-28`];
  const paidOn = () => field(page, "Pagato il").inputValue();
  // As long as nobody has touched the payment date, it follows the date of the document.
  await field(page, "Data").fill(day);
  expect(await paidOn()).toBe(day);
  // An F24 proposes today as its payment date instead. Going back to a receipt has to bring back
  // the receipt's day rather than keep today.
  for (const [type, paid] of [
    ["f24", localToday()],
    ["scontrino", day],
  ] as const) {
    await choice(page, "Tipo documento").selectOption(type);
    expect(await paidOn()).toBe(paid);
  }
  // Once typed by hand the payment date stays put when the document's date moves. The 28th is
  // after the 26th, so the pair can still be saved.
  await field(page, "Pagato il").fill(later);
  await field(page, "Data").fill(`${day.slice(0, 7)}-26`);
  expect(await paidOn()).toBe(later);
  const recovered = () => field(page, "Detraibilita IVA %").inputValue();
  expect(await recovered()).toBe("0");
  // A foreign document raises the recoverable share from 0 to 100, and unticking it takes the
  // share back to 0.
  await page.getByLabel("Documento estero").check();
  expect(await recovered()).toBe("100");
  await page.getByLabel("Documento estero").uncheck();
  expect(await recovered()).toBe("0");
  // Reverse charge is ticked without the foreign mark, and the stored 100 shows that it has the
  // same effect by itself.
  await page.getByRole("checkbox", { name: "Reverse charge" }).check();
  await press(page, "Salva e sincronizza");
  await saved(page);
  expect(app.data.cashLedgerDocuments).toMatchObject([
    { paidAt: later, reverseCharge: true, vatRecoverabilityPercent: 100 },
  ]);
});

test("what was typed is found again until it is saved, and not once more", async () => {
  // The handler reads load at each call, so replacing the promise later holds back the requests
  // for the list that follow.
  let load = Promise.resolve();
  const { page } = await openCash("accountant", { "cash.documents": (_, send) => load.then(send) });
  await press(page, "Carica documento");
  await describe(page);
  await field(page, "Imponibile/importo").fill("10");
  // Escape on a form with entries asks before closing. Even closing without saving keeps a draft,
  // which the next opening restores.
  await page.keyboard.press("Escape");
  await press(page, "Chiudi senza salvare");

  await press(page, "Carica documento");
  await page.getByText("Bozza ripristinata").waitFor();
  expect(await choice(page, "Soggetto").inputValue()).toBe("verdi");
  let loaded = () => {};
  // Replaced just before saving, so that the list requested after the save hangs until loaded is
  // called.
  load = new Promise((resolve) => {
    loaded = resolve;
  });
  await press(page, "Salva e sincronizza");
  await saved(page);
  // The next receipt is entered while the list still loads.
  await press(page, "Carica documento");
  // The draft has to be gone as soon as the receipt is saved, not only when the new list has
  // arrived.
  expect(await field(page, "Categoria").inputValue()).toBe("");
  loaded();
  // The status shows that the late list has been taken in; only then does it mean something that
  // no draft was restored into the open form.
  await page.getByRole("status").getByText("Pronto", { exact: true }).waitFor();
  expect(await page.getByText("Bozza ripristinata").count()).toBe(0);
});

test("an F24 form is paid or has a due date, as the user says what he wants to do", async () => {
  // The second advance on income taxes is late.
  vi.useFakeTimers({ toFake: ["Date"], now: new Date("2026-12-24T09:00:00Z") });
  // Registered at once, so the real clock comes back even if a later expectation fails.
  onTestFinished(() => void vi.useRealTimers());
  const { app, page } = await openCash();
  await press(page, "+ Nuovo F24");
  // A tax that was ticked by mistake leaves nothing of its day behind.
  const late = page.getByRole("checkbox", { name: /scaduto il/ }).first();
  // Ticking a tax that is overdue moves the form's date back to an earlier day and writes the tax
  // into the description. Unticking it has to undo both.
  await late.check();
  // Dates written as year, month and day can be compared as plain strings.
  expect((await field(page, "Data").inputValue()) < localToday()).toBe(true);
  const taxes = await field(page, "Descrizione").inputValue();
  expect(taxes).not.toBe("Versamento tramite modello F24");
  await late.uncheck();
  expect(await field(page, "Descrizione").inputValue()).toBe("Versamento tramite modello F24");
  await paysTax(page, /^Altro tributo/, "300");
  expect(await field(page, "Data").inputValue()).toBe(localToday());
  await choice(page, "Cosa vuoi fare?").selectOption("paid");
  expect(await field(page, "Pagato il").inputValue()).toBe(localToday());
  await press(page, "Salva e sincronizza");
  await saved(page);
  // A paid form is booked at once: 300 in debit on 260.001 and the same in credit on 100.001.
  expect(app.data.movements[0]?.lines).toMatchObject([
    { accountCode: "260.001", debit: 300 },
    { accountCode: "100.001", credit: 300 },
  ]);

  await press(page, "+ Nuovo F24");
  await paysTax(page, /^Altro tributo/, "200");
  // The state goes to paid and back on purpose. A payment date filled in on the way must not be
  // stored with an unpaid form, which is checked below.
  await choice(page, "Stato pagamento").selectOption("pagato");
  await choice(page, "Stato pagamento").selectOption("non_pagato");
  await press(page, "Salva e sincronizza");
  // The browser's own check for a required field stops the save, so the dialog is still open and
  // the date can be added.
  expect(await field(page, "Scadenza").evaluate((input: HTMLInputElement) => input.validity.valueMissing)).toBe(true);
  await field(page, "Scadenza").fill("2099-01-16");
  await press(page, "Salva e sincronizza");
  await saved(page);
  // The newest document stands first in the stored list, so the first element is the form just
  // saved and not the paid one.
  const [unpaid] = app.data.cashLedgerDocuments;
  expect(unpaid).toMatchObject({ type: "f24", paymentStatus: "non_pagato", deductible: "da_verificare" });
  expect(unpaid?.paidAt).toBeUndefined();

  // A document that was found by its total is shown, whatever was filtered and whichever tab was open.
  await page.getByRole("tab", { selected: true }).press("ArrowRight");
  await page.getByRole("tab", { name: "Partite aperte", selected: true }).waitFor();
  await page.getByLabel("Ricerca globale").fill("300");
  await page.locator(".search-hit", { hasText: "F24 - Agenzia delle Entrate" }).click();
  // The unpaid form over 200 was saved last; what has to come up is the older one over 300, shown
  // as money going out.
  await page.getByRole("cell", { name: "-300,00 €" }).waitFor();

  // A form that waits for its payment lacks nothing in the books.
  await page.getByLabel("Vista").selectOption("unlinked");
  await page.getByText("Nessun documento in questa vista.").waitFor();
  // The total follows the filter, so an empty list has to show zero and not the sum of all
  // expenses.
  await page.getByText("Uscite filtrate 0,00 €").waitFor();
});

test("who pays more than is left of a tax says on the spot what the rest is", async () => {
  const lastMonth = monthsAfter(localToday(), -1);
  // 3000 at 22 percent makes 660 of VAT for last month, the amount that the payments below are
  // measured against.
  const line = { id: "l1", description: "Merce", quantity: 1, unitPrice: 3000, vatRate: 22 };
  const sale = invoice({ companyId, issueDate: `${lastMonth}-10`, lines: [line] });
  const app = application({ users: await people(), companies: [company], invoices: [sale] });
  const page = await openPage(app);
  await signInAs(page, "accountant");
  await press(page, "Spese, F24 e banca");
  await press(page, "+ Nuovo F24");
  await choice(page, "Cosa vuoi fare?").selectOption("paid");
  // The label contains the rest itself, so finding the field also checks the subtraction.
  const question = (rest: string) => page.getByLabel(`di cosa sono gli altri ${rest} €?`);
  // One zero too many: 6600 less the 660 due leaves 5940 to be explained.
  await paysTax(page, /^F24 IVA/, "6600");
  await question("5.940,00").waitFor();
  await press(page, "Salva e sincronizza");
  // Saving without an explanation is refused, and the focus goes to the open question.
  expect(await question("5.940,00").evaluate((select) => select === document.activeElement)).toBe(true);
  // It was a slip, but for a hundred that no document tells of.
  await paysTax(page, /^F24 IVA/, "760");
  await question("100,00").selectOption({ label: "Altra IVA: documenti non ancora registrati, o credito" });
  await press(page, "Salva e sincronizza");
  await saved(page);
  // The payment is stored as two rows, 660 for the tax of the month and 100 for the rest, and
  // together they make the total.
  expect(app.data.cashLedgerDocuments[0]).toMatchObject({
    total: 760,
    rows: [
      { tax: "iva", period: lastMonth, amount: 660 },
      { tax: "credito-iva", period: lastMonth, amount: 100 },
    ],
  });

  // Whoever ticks nothing is told that the tax stays open.
  await press(page, "+ Nuovo F24");
  await field(page, "Imponibile/importo").fill("50");
  await page.getByText("Senza un tributo spuntato l'F24 resta da indicare").waitFor();
  await field(page, "Scadenza").fill("2099-01-16");
  await press(page, "Salva e sincronizza");
  await saved(page);
  // The amount is kept under a row of its own, so the form can be saved now and completed later.
  expect(app.data.cashLedgerDocuments[0]).toMatchObject({ total: 50, rows: [{ tax: "da-indicare", amount: 50 }] });
  await page.getByRole("row").filter({ hasText: "50,00 €" }).first().click();
  await press(page, "Completa F24");
  // What a colleague enters of its receipt meanwhile stays.
  const form = app.data.cashLedgerDocuments[0] as F24Form;
  // The command goes straight to the application while the form is open on the page with older
  // data. If saving wrote back every field, the protocol number entered here would be lost.
  await app.command("admin", "cash.completeF24", { ...form, documentId: form.id, f24Protocol: "T-9" });
  await choice(page, "Stato pagamento").selectOption("non_pagato");
  await choice(page, "Documento F24").selectOption("modello");
  await choice(page, "Di cosa sono i 50,00 €?").selectOption({ label: "Un altro tributo" });
  await press(page, "Salva e sincronizza");
  const named = { total: 50, rows: [{ tax: "altro", amount: 50 }], f24DocumentType: "modello", f24Protocol: "T-9" };
  // The stored form has to combine both changes: the tax and document type from the page, the
  // protocol from the command. Polling gives the save time to arrive.
  await expect.poll(() => app.data.cashLedgerDocuments[0]).toMatchObject(named);

  // And what the user takes out is gone.
  await saved(page);
  await page.getByRole("row").filter({ hasText: "50,00 €" }).first().click();
  await press(page, "Completa F24");
  await choice(page, "Documento F24").selectOption("");
  await press(page, "Salva e sincronizza");
  // An emptied choice has to be sent as a removal. If it were simply left out as unchanged, the
  // old "modello" would remain.
  await expect.poll(() => (app.data.cashLedgerDocuments[0] as F24Form).f24DocumentType).toBeUndefined();
});

test("the fields of a document follow its type, its subject and its deductibility", async () => {
  // A company's administrator does not see the chart of accounts, and books on the right ones all the same.
  const { page } = await openCash("admin");
  await press(page, "Carica documento");
  const choose = (label: string, value: string) => choice(page, label).selectOption(value);
  // Together these two helpers show what is chosen and what could be chosen; options that are
  // disabled do not count as offered.
  const held = (label: string) => choice(page, label).inputValue();
  const offered = () => choice(page, "Soggetto").locator("option:enabled").allTextContents();

  // A new document is an expense, so only the supplier is on offer.
  expect(await offered()).toEqual(["Seleziona il soggetto", "Verdi Srl - fornitore"]);
  // Only an invoice gives VAT back.
  expect(await field(page, "Detraibilita IVA %").inputValue()).toBe("0");
  await choose("Soggetto", "verdi");
  // Verdi is not a customer, so the choice has to be emptied together with the change of the list;
  // otherwise a subject that is no longer offered would be saved.
  await choose("Tipo soggetto", "cliente");
  expect([await held("Soggetto"), await offered()]).toEqual(["", ["Seleziona il soggetto", "Rossi Spa - cliente"]]);
  await choose("Direzione", "entrata");
  // The account follows the direction, and moves to the one for income.
  expect(await held("Conto contabile")).toBe("705.002");

  // A bank statement is no cost: it takes account 100.001 and hides the deductibility. Going back
  // to a receipt has to restore both the account and the rate of 22.
  await choose("Tipo documento", "estratto_conto");
  expect(await held("Conto contabile")).toBe("100.001");
  expect(await choice(page, "Deducibilita").isVisible()).toBe(false);
  await choose("Tipo documento", "ricevuta");
  expect([await held("Conto contabile"), await held("Aliquota IVA")]).toEqual(["705.002", "22"]);
  await choose("Aliquota IVA", "0");
  // A rate of zero needs a reason, so the nature becomes a required field.
  expect(await choice(page, "Natura IVA").evaluate((select: HTMLSelectElement) => select.required)).toBe(true);

  // Partial starts from a proposal of 50. The 30 typed by the user comes back after a change to
  // another choice, in place of the proposal.
  await choose("Deducibilita", "parziale");
  expect(await field(page, "Deducibilita costo %").inputValue()).toBe("50");
  await field(page, "Deducibilita costo %").fill("30");
  await choose("Deducibilita", "da_verificare");
  await choose("Deducibilita", "parziale");
  expect(await field(page, "Deducibilita costo %").inputValue()).toBe("30");
  // A wrong value that is out of sight keeps nothing from being saved.
  await field(page, "Deducibilita costo %").fill("120");
  // The field is found by its name attribute, as it has to be read even while it is hidden.
  // :invalid matches only elements that take part in the browser's validation.
  const isWrong = () =>
    page.locator('[name="costDeductibilityPercent"]').evaluate((input) => input.matches(":invalid"));
  expect(await isWrong()).toBe(true);
  // An F24 does not use this percentage. If the hidden 120 still counted as invalid, the browser
  // would block the form without the user seeing why.
  await choose("Tipo documento", "f24");
  expect(await isWrong()).toBe(false);
  await choose("Tipo documento", "ricevuta");
  await choose("Deducibilita", "no");
  // Not deductible means a fixed 0, and the field is locked so that the two cannot contradict each
  // other.
  expect([
    await field(page, "Deducibilita costo %").inputValue(),
    await field(page, "Deducibilita costo %").isDisabled(),
  ]).toEqual(["0", true]);
});

test("who typed 5.000 for 50 takes the receipt back, and learns that a closed month changes", async () => {
  // Taken once, so that the document and the VAT period agree even if midnight passes while the
  // test runs.
  const date = localToday();
  const period = date.slice(0, 7);
  // The receipt is booked before the VAT settlement of its month is generated and closed, so its
  // VAT is part of the closed figures and the reversal has something to warn about.
  const { page } = await openCash("admin", {}, async ({ command }) => {
    await command("admin", "cash.createDocument", {
      ...{ companyId, date, type: "ricevuta", direction: "uscita", subjectName: "Verdi Srl", category: "Cancelleria" },
      ...{ description: "Carta", amount: 5000, vatRate: 22, paymentStatus: "pagato", accountCode: "610.001" },
      deductible: "si",
    });
    const { id: liquidationId } = await command("accountant", "vat.generateLiquidation", { companyId, period });
    await command("accountant", "vat.closeLiquidation", { liquidationId });
  });
  // 22 percent of the 5000 typed by mistake.
  expect(await figure(page, "IVA stimata")).toBe(formatEuro(1100));
  await page.getByRole("row").filter({ hasText: "Verdi Srl" }).click();
  await press(page, "Storna");
  const question = page.getByRole("dialog", { name: /^Stornare/ });
  await question.getByText(`La liquidazione IVA ${period}, gia chiusa, cambia`).waitFor();
  // Without exact, the heading that begins with "Stornare" would match as well.
  await question.getByText("Storna", { exact: true }).click();
  await page.getByText("Documento stornato: ora puoi caricare quello giusto.").waitFor();
  await page.keyboard.press("Escape");
  // A reversed document stays in the list with its mark, while its VAT no longer counts: the
  // estimate falls from 1100 to 0.
  await page.getByRole("row", { name: /Verdi Srl .* Stornato/ }).waitFor();
  expect(await figure(page, "IVA stimata")).toBe(formatEuro(0));
});

test("under the flat rate an income proposes no VAT, a cost does", async () => {
  // The ordinary regime ends at this date, and the day itself already belongs to the flat rate, as
  // the two dates tried below show.
  const earlierRegimes: Company["earlierRegimes"] = [{ accountingRegime: "ordinaria", until: "2025-01-01" }];
  const flatRate = { ...company, accountingRegime: "forfettario", regimeFiscale: "RF19", earlierRegimes } as Company;
  const app = application({ users: await people(), companies: [flatRate], customers });
  const page = await openPage(app);
  await signInAs(page, "accountant");
  await press(page, "Spese, F24 e banca");
  await press(page, "Carica documento");
  // Rate and nature are read together, since they have to change as a pair: 22 with no nature, or
  // 0 with N2.2.
  const vat = async () => [
    await choice(page, "Aliquota IVA").inputValue(),
    await page.locator('[name="vatNature"]').inputValue(),
  ];
  expect(await vat()).toEqual(["22", ""]);
  await choice(page, "Direzione").selectOption("entrata");
  await expect.poll(vat).toEqual(["0", "N2.2"]);
  await choice(page, "Tipo documento").selectOption("ricevuta");
  // Changing the type sets the VAT fields again, and must not fall back to 22 for an income.
  expect(await vat()).toEqual(["0", "N2.2"]);
  // The regime is taken from the document's date, not from today: the last day of 2024 brings back
  // 22, and the next day 0 with N2.2.
  await field(page, "Data").fill("2024-12-31");
  await expect.poll(vat).toEqual(["22", ""]);
  await field(page, "Data").fill("2025-01-01");
  await expect.poll(vat).toEqual(["0", "N2.2"]);
  // The date is still within the flat rate, so only the direction makes the difference here.
  await choice(page, "Direzione").selectOption("uscita");
  await expect.poll(vat).toEqual(["22", ""]);
});
