/*
 * Checks what the turn of a year does to windows that are already open: which year they show, what
 * counts as overdue, how forms are dated and which VAT rules apply. Each test sets the day first,
 * then builds the same books with books(), and only then opens a page, since the commands that
 * fill the books run on the faked clock too. To let time pass, a test calls onDay or at again with
 * its page, without loading it anew. The clock of the program and that of the window must move
 * together, or the two would disagree about what today is.
 */
import type { Page } from "playwright-core";
import { expect, test, vi } from "vitest";
import { calculateTotals } from "../../shared/amounts";
import type { Counterparty, FixedAsset, ManagementItem } from "../../shared/contracts";
import { invoice } from "../support/books";
import { f24Row } from "../support/f24";
import { pageOpener, people, signInAs } from "../support/page";
import { application, realCompany } from "../support/requests";

const open = pageOpener();
const companyId = "company-initial";

/** Both clocks, that of the program and that of the window, which stays open. */
async function onDay(day: string, ...pages: Page[]): Promise<void> {
  // Nine in the morning UTC falls on the same calendar day in Italy, so the day is the same by
  // either reckoning.
  await at(`${day}T09:00:00.000Z`, ...pages);
}

async function at(time: string, ...pages: Page[]): Promise<void> {
  // Only Date is faked. Timers keep running, and without them the waiting and polling of the tests
  // would hang. The time stands still until the next call.
  vi.useFakeTimers({ toFake: ["Date"], now: new Date(time) });
  // Date.now() is already the faked time here, so the pages get exactly the instant of the
  // program.
  for (const page of pages) await page.clock.setFixedTime(Date.now());
}

function party(id: string, denominazione: string): Counterparty {
  const numbers = { partitaIva: "01234567890", codiceFiscale: "01234567890", codiceSdi: "ABC1234", pec: "" };
  const address = { indirizzo: "Via Roma 1", comune: "Roma", provincia: "RM", cap: "00100", paese: "IT" };
  return { id, companyId, denominazione, ...numbers, ...address };
}

/** In December 3.000 euro were earned, and a lathe of 10.000 was bought. A server of 2025 loses 240 euro a year. */
async function books() {
  // Totals are worked out from the single line, and the whole total is still due. The parts spread
  // later win over the earlier ones.
  const document = (id: string, unitPrice: number, accountCode: string, description: string) => {
    const lines = [{ id: "l1", description, quantity: 1, unitPrice, vatRate: 22, accountCode, costCenterCode: "GEN" }];
    const totals = calculateTotals(lines);
    const dates = { issueDate: "2026-12-10", dueDate: "2027-01-10" };
    const delivered = { state: "consegnata", sdiState: "consegnata" } as const;
    return invoice({ id, companyId, number: id, ...dates, lines, ...totals, amountDue: totals.totale, ...delivered });
  };
  // The two years already registered, 2025 and 2026, make up the accumulated depreciation of 480.
  // Each share is 20% of 1.200, which is 240, and five of them write off the whole cost.
  const plan = [2025, 2026, 2027, 2028, 2029].map((year) => {
    return { year, amount: 240, status: year < 2027 ? ("registrata" as const) : ("pianificata" as const) };
  });
  const server: Partial<FixedAsset> = {
    ...{ id: "server", companyId, description: "Server", category: "hardware", status: "attivo" },
    ...{ purchaseDate: "2025-03-01", supplierName: "Ferri Srl", historicalCost: 1200, accumulatedDepreciation: 480 },
    ...{ depreciationRate: 20, annualShare: 240, plan },
  };
  const app = application({
    companies: [realCompany()],
    users: await people(),
    customers: [party("rossi", "Rossi Spa"), party("ferri", "Ferri Srl")],
    invoices: [
      document("1", 3000, "705.002", "Consulenza"),
      { ...document("77", 10_000, "610.001", "Tornio"), cycle: "passiva", customerId: "ferri" },
    ],
    fixedAssets: [server as FixedAsset],
  });
  // The documents have to be posted before the tests start, because the closing and the asset form
  // work on what is in the books.
  for (const invoiceId of ["1", "77"]) await app.command("accountant", "invoice.postAccounting", { invoiceId });
  return app;
}

const go = (page: Page, view: string) => page.locator(`nav [data-view="${view}"]`).click();
const press = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).click();

/**
 * The confirmation is closed with Escape and waited out, since a dialog left open would stand in
 * the way of the next click on the page.
 */
async function saveClosing(page: Page): Promise<void> {
  await press(page, "Salva chiusura");
  const saved = page.getByRole("dialog", { name: "Chiusura bilancio salvata" });
  await saved.waitFor();
  await page.keyboard.press("Escape");
  await saved.waitFor({ state: "detached" });
}

test("a window that stays open from December to March follows the year, and the closed one keeps its figures", async () => {
  await onDay("2026-12-30");
  const app = await books();
  // Entered in December but dated in January, so the cost belongs to 2027 while the window still
  // shows 2026.
  const rent = { date: "2027-01-15", type: "costo", category: "Affitto", description: "Gennaio", amount: 500 };
  const place = { companyId, accountCode: "610.001", costCenterCode: "GEN" };
  await app.command("accountant", "management.upsertItem", { ...rent, ...place } as ManagementItem);
  await app.command("accountant", "cash.createDocument", {
    ...{ type: "f24", direction: "uscita", date: "2026-12-30", dueDate: "2027-01-18", paymentStatus: "non_pagato" },
    ...{
      subjectType: "altro",
      subjectName: "Agenzia delle Entrate",
      category: "F24",
      description: "Sanzione",
      companyId,
    },
    ...{ amount: 100, vatRate: 0, accountCode: "640.001", deductible: "no", rows: [f24Row("altro", 100)] },
  });
  const page = await open(app);
  await signInAs(page, "accountant");
  await page.getByText("Ricavi - dicembre 2026").waitFor();
  await go(page, "balance");
  await saveClosing(page);

  // From here on the page lives in January without having been reloaded.
  await onDay("2027-01-04", page);
  // Selecting 2027 fails if the list of years was fixed when the window opened, so the step itself
  // is the check.
  for (const [view, years] of [
    ["vat", "#vat-year"],
    ["management", "#management-year"],
  ] as const) {
    await go(page, view);
    await page.locator(years).selectOption("2027");
  }
  // The lathe belongs to the year that is closed.
  const enterLathe = async (answer: string) => {
    await press(page, "Salva e genera piano");
    const question = page.getByRole("dialog", { name: "Il bilancio 2026 e gia chiuso. Vuoi cambiarlo?" });
    await question.getByRole("button", { name: answer }).click();
  };
  await go(page, "accounting");
  await page.getByRole("tab", { name: "Cespiti" }).click();
  await press(page, "Nuovo cespite");
  await page.getByLabel("Fattura collegata").selectOption("77");
  await enterLathe("Annulla");
  // Only the server is there: cancelling the question must not leave the lathe half saved.
  expect(app.data.fixedAssets).toHaveLength(1);
  // Who turns away has saved nothing: what he has typed is still asked about.
  await page.getByRole("dialog").getByRole("button", { name: "Chiudi" }).first().click();
  // Going back to the form keeps what was typed, which is why the second attempt needs no new
  // input.
  await press(page, "Continua a modificare");
  await enterLathe("Registra comunque");
  await page.getByText("Cespite salvato").waitFor();
  await go(page, "balance");
  // The lathe was added to 2026 after its closing was saved, so the balance has to say that the
  // saved figures no longer match the books.
  await page.getByText("cambiato dopo la chiusura").waitFor();

  await onDay("2027-03-20", page);
  // Saving the closing again takes in the lathe, and the notice goes away.
  await saveClosing(page);
  await page.getByText("cambiato dopo la chiusura").waitFor({ state: "detached" });
  await page.locator("[data-balance-year]").selectOption("2027");
  await page.getByRole("tab", { name: "Controlli di chiusura" }).click();
  // The server accounts for 240 and the lathe for 2.000, a fifth of its price of 10.000, together
  // 2.240. Both are shares of 2027, so the closing of 2026 isn't touched by them.
  await page.getByText("2 quote di ammortamento da registrare per 2.240,00 € (Tornio, Server).").waitFor();
  const closings = (await app.ask("accountant", "audit.report")).issues.filter(({ domain }) => domain === "bilancio");
  expect(closings).toEqual([]);

  // An F24 of December belongs to the year in which it is paid.
  await go(page, "cash");
  await page.getByRole("row").filter({ hasText: "Sanzione" }).click();
  await press(page, "Completa F24");
  await page.getByLabel("Protocollo quietanza").fill("42");
  await page.getByLabel("Esito pagamento").selectOption("positivo");
  await press(page, "Salva e sincronizza");
  await page.getByRole("dialog").waitFor({ state: "detached" });
  // The document keeps its date of December, while the payment takes the day on which it was
  // entered, 20 March 2027.
  expect(app.data.cashLedgerDocuments).toMatchObject([{ date: "2026-12-30", paidAt: "2027-03-20" }]);
});

test("a window left open overnight shows what is due today, and its forms are dated by the user's own clock", async () => {
  await onDay("2026-12-31");
  const app = await books();
  // The due date is kept both on the invoice and on its instalment, so both are moved to the last
  // day of the year.
  await app.store.mutate((draft) => {
    const sale = draft.invoices.find(({ id }) => id === "1")!;
    Object.assign(sale, { dueDate: "2026-12-31", installments: [{ ...sale.installments[0]!, dueDate: "2026-12-31" }] });
  });
  const page = await open(app);
  await signInAs(page, "admin");
  await go(page, "invoices");
  // An invoice due on 31 December isn't overdue on that same day.
  await page.getByText("Da incassare").first().waitFor();

  // Nobody has changed anything. In UTC it is still the last of December.
  await at("2026-12-31T23:30:00.000Z", page);
  await press(page, "+ Nuova fattura");
  const dates = ["Data emissione", "Scadenza"].map((label) => page.getByLabel(label, { exact: true }).first());
  // The due date is proposed one month after the issue date.
  expect(await Promise.all(dates.map((date) => date.inputValue()))).toEqual(["2027-01-01", "2027-02-01"]);
  await page.getByLabel("Descrizione", { exact: true }).fill("Consulenza");
  await page.getByLabel("Prezzo unitario", { exact: true }).fill("100");
  await page.getByRole("combobox", { name: "Cliente", exact: true }).selectOption("rossi");
  await press(page, "Crea fattura attiva");
  await page.getByText(/^Fattura 1 salvata/).waitFor();
  // Looked up by date, since the number alone isn't enough: numbering starts again each year, and
  // the books hold a number 1 of 2026 as well.
  const draft = app.data.invoices.find(({ issueDate }) => issueDate === "2027-01-01")!;
  expect(draft).toMatchObject({ number: "1", year: 2027 });
  // The program's clock still reads 31 December in UTC, yet the draft is dated 1 January. Issuing
  // it must not be refused as if it were dated in the future.
  await app.command("admin", "invoice.issue", { invoiceId: draft.id });

  await onDay("2027-01-01", page);
  // The sale was due yesterday now. Nothing was clicked or reloaded, so the page has to notice the
  // new day by itself.
  await page.getByText("Scaduto").first().waitFor();
  await go(page, "management");
  expect(await page.locator("#management-year").inputValue()).toBe("2027");
});

test("whoever changes how VAT is settled is told from when on, and contradictory regimes stay in the form", async () => {
  await onDay("2027-01-04");
  const app = await books();
  const page = await open(app);
  await signInAs(page, "admin");
  await go(page, "companies");
  await press(page, "Modifica");
  await page.getByLabel("Periodicita IVA").selectOption("trimestrale");
  await page.getByLabel("Regime contabile").selectOption("forfettario");
  await press(page, "Salva azienda");
  // The refusal leaves the form open with the quarterly period still selected. Only the accounting
  // regime is put right before saving again.
  await page.getByText("forfettario va con il regime fiscale RF19, non con RF01").waitFor();
  await page.getByLabel("Regime contabile").selectOption("ordinaria");
  await press(page, "Salva azienda");
  await page.getByText("La liquidazione IVA e trimestrale per tutto il 2027.").waitFor();

  // December was settled by month.
  const accounts = await open(app);
  await signInAs(accounts, "accountant");
  await go(accounts, "vat");
  await accounts.getByText("Liquidazione IVA 2027 Q1").waitFor();
  await accounts.locator("#vat-year").selectOption("2026");
  await accounts.locator("#vat-month").selectOption("12");
  // The new period holds from 2027 on. For 2026 the page still offers single months, so a period
  // already settled keeps its form.
  await accounts.getByText("Liquidazione IVA 12/2026").waitFor();
});

test("a draft charges VAT, or none, as on the day that it is dated", async () => {
  await onDay("2027-01-04");
  const app = await books();
  const flatRate = { accountingRegime: "forfettario", regimeFiscale: "RF19" } as const;
  // The company goes over to the flat rate on 4 January 2027, the day of the faked clock. Its
  // invoices of December remain subject to the ordinary rules.
  await app.command("admin", "company.upsert", { id: companyId, ...flatRate });
  const page = await open(app);
  await signInAs(page, "admin");
  await press(page, "+ Nuova fattura");
  const [rate, nature] = [page.locator('[name="vatRate"]'), page.locator('[name="vatNature"]')];
  expect([await rate.inputValue(), await nature.inputValue()]).toEqual(["0", "N2.2"]);
  const issued = page.getByLabel("Data emissione");
  // The rate follows the date of the document and not today's: 22 for the last day of 2026, and 0
  // again once the date is back in 2027.
  await issued.fill("2026-12-31");
  await expect.poll(() => rate.inputValue()).toBe("22");
  await issued.fill("2027-01-04");
  await expect.poll(() => rate.inputValue()).toBe("0");
  expect(await nature.inputValue()).toBe("N2.2");
});
