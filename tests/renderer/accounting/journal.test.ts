/*
 * Drives the accounting pages in a browser as an accountant and compares what they show with the
 * data of the application behind them. Each test prepares its records by commands, opens the
 * journal through one helper and then works with clicks and keys. Exports are read back from the
 * disk at the path that the page shows. Since page and data change after a click with some delay,
 * the tests wait or poll before they go on.
 */
import { readFile } from "node:fs/promises";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { AccountingMovement, Counterparty, Invoice, Snapshot } from "../../../shared/contracts";
import { formatEuro } from "../../../shared/format";
import { invoice } from "../../support/books";
import { pageOpener, people, signInAs } from "../../support/page";
import { readPdf } from "../../support/pdf";
import { application } from "../../support/requests";
import { figure, press, submit, tab } from "../../support/steps";

const openPage = pageOpener();
const companyId = "company-initial";

const customers = [
  { id: "rossi", companyId, kind: "cliente", denominazione: "Rossi Spa" },
  { id: "verdi", companyId, kind: "fornitore", denominazione: "Verdi Srl" },
] as Counterparty[];

/**
 * The instalments come to 1220, the invoice total. The function stands further down and can be
 * called here because function declarations are hoisted; a const arrow function would fail at
 * load.
 */
const sale = invoice({ companyId, installments: instalments(800, 420) });
const purchase: Partial<Invoice> = { id: "f2", companyId, cycle: "passiva", customerId: "verdi", number: "77" };

function instalments(...amounts: number[]) {
  // The first instalment falls due on 2026-04-10, the second on 2026-05-10. The month has a fixed
  // leading zero, so the dates are valid for up to six amounts.
  return amounts.map((amount, index) => ({ id: `rata-${index}`, dueDate: `2026-0${index + 4}-10`, amount }));
}

type Application = ReturnType<typeof application>;

async function openJournal(parts: Partial<Snapshot> = {}, prepare?: (app: Application) => Promise<unknown>) {
  const app = application({ users: await people(), customers, ...parts });
  // Preparation ends before the page opens, so the journal finds its records there from the start.
  await prepare?.(app);
  const page = await openPage(app);
  await signInAs(page, "accountant");
  await page.getByRole("navigation").getByRole("button", { name: "Prima nota contabile" }).click();
  await showRecords(page);
  return { app, page };
}

/** The journal opens on the present year, which need not be that of the records. */
async function showRecords(page: Page): Promise<void> {
  // The exact match keeps out longer labels that merely contain "Dal". The filter takes effect
  // with the button after it.
  await page.getByLabel("Dal", { exact: true }).fill("2026-01-01");
  await press(page, "Applica filtri");
}

/**
 * A locator looks at the page anew on each use, so counts are current even after the table was
 * drawn again. Ledger and asset tables are read through it too.
 */
const rows = (page: Page) => page.locator("#accounting-workspace tbody tr");

test("the day's documents are registered from the journal, and a sale is collected in two instalments", async () => {
  const { app, page } = await openJournal({ invoices: [sale, invoice(purchase)] });
  await press(page, /^Fatture da registrare 2/);
  const waiting = page.getByRole("region", { name: "Documenti da registrare" });
  // Pressing a key on the button also puts the focus there, which the next keyboard steps build
  // on.
  await waiting.getByText("Registra", { exact: true }).first().press("Enter");
  await expect.poll(() => rows(page).count()).toBe(1);
  // The keyboard goes on at the next document.
  await page.keyboard.press("Tab");
  await page.keyboard.press("Enter");
  await expect.poll(() => rows(page).count()).toBe(2);
  await waiting.getByText("Nessun documento pronto.").waitFor();

  // From the customers' list two clicks collect what is due next.
  await press(page, "Clienti e fornitori");
  await press(page, "Registra incasso");
  const dialog = page.getByRole("dialog");
  // The dialog proposes the first open instalment, 800, and not the 1220 of the whole invoice.
  expect(await dialog.getByLabel("Importo").inputValue()).toBe("800,00");
  // One cent above the instalment must be refused, so the journal still has just the two
  // registrations. The point is read as a decimal sign here.
  await dialog.getByLabel("Importo").fill("800.01");
  await dialog.getByRole("button", { name: "Registra incasso" }).click();
  expect(app.data.movements).toHaveLength(2);
  await dialog.getByLabel("Importo").fill("800");
  await dialog.getByRole("button", { name: "Registra incasso" }).click();
  await page.getByText("Incasso registrato e collegato alla fattura 1/2026.").waitFor();

  // What is left comes next by itself; then the invoice is closed.
  await rows(page).filter({ hasText: "Registrazione fattura emessa" }).click();
  await press(page, "Fattura 1/2026");
  await dialog.getByRole("button", { name: "Registra incasso" }).click();
  await dialog.getByText("Residuo rata").waitFor();
  // The first instalment is closed, so 1220 - 800 = 420 is proposed.
  expect(await dialog.getByLabel("Importo").inputValue()).toBe("420,00");
  await dialog.getByRole("button", { name: "Registra incasso" }).click();
  await dialog.waitFor({ state: "detached" });
  // Two registrations and two collections make four rows.
  await expect.poll(() => rows(page).count()).toBe(4);
  // With the sale closed, the general button leads to the supplier's invoice, which is still
  // unpaid.
  await press(page, "Registra incasso / pagamento");
  await dialog.getByText("Registra pagamento fattura").waitFor();
});

test("a payment on the wrong invoice is taken back, and what the filters leave is exported", async () => {
  const { app, page } = await openJournal({ invoices: [sale, invoice(purchase)] }, async ({ command }) => {
    // The order gives the numbers: the two invoices take 1 and 2, so the payment below is
    // registration 3, which the refusal names later.
    for (const invoiceId of ["f1", "f2"]) await command("accountant", "invoice.postAccounting", { invoiceId });
    const payment = { date: "2026-04-01", amount: 220, accountCode: "100.001" };
    await command("accountant", "accounting.settleInvoice", { invoiceId: "f2", ...payment });
  });
  // Opens the last matching row and confirms the reversal. The exact text "Storna" tells the
  // confirming button from the title, which begins with "Stornare".
  const storno = async (name: string) => {
    await rows(page).filter({ hasText: name }).last().click();
    await press(page, "Storna");
    await page
      .getByRole("dialog", { name: /^Stornare la registrazione/ })
      .getByText("Storna", { exact: true })
      .click();
  };
  // An invoice with a payment on it can't be reversed first. The message names the payment, and
  // the test then reverses that one instead.
  await storno("Registrazione fattura ricevuta");
  await page.getByText(/storna prima la registrazione n. 3 del 1\/4\/2026/).waitFor();
  await press(page, "Chiudi");
  await storno("Pagamento fattura 77/2026");
  await page.getByText("Registrazione stornata", { exact: true }).waitFor();
  // New movements stand at the front, so the reversal is at 0 and the payment it points to at 1.
  expect(app.data.movements[0]).toMatchObject({ reverses: app.data.movements[1]!.id });
  await press(page, "Chiudi");
  // The text of a row runs together without spaces, so the cause is followed at once by the mark
  // of reversal.
  await rows(page).filter({ hasText: "PAGAMENTO_FATTURAStornata" }).waitFor();

  await page.getByText("Altri filtri", { exact: true }).click();
  await page.getByLabel("Causale").selectOption("FATTURA PASSIVA");
  await press(page, "Applica filtri");
  await expect.poll(() => rows(page).count()).toBe(1);
  await press(page, "Esporta CSV");
  const path = await page.getByRole("dialog").getByRole("definition").textContent();
  // The fourth column is the cause. The text ends with a line break, and the empty row after it
  // has no fourth column, which explains the undefined in the set below.
  const causes = (await readFile(path!, "utf8")).split("\r\n").map((row) => row.split(";")[3]);
  expect(new Set(causes)).toEqual(new Set(['"Causale"', '"FATTURA_PASSIVA"', undefined]));
});

test("the check that finds a collection too much leads to it, and has nothing to say once it is taken back", async () => {
  const { page } = await openJournal({ invoices: [sale] }, async ({ command, store }) => {
    await command("accountant", "invoice.postAccounting", { invoiceId: "f1" });
    const payment = { date: "2026-04-01", amount: 1220, accountCode: "100.001" };
    const movement = await command("accountant", "accounting.settleInvoice", { invoiceId: "f1", ...payment });
    // The copy goes straight into the store, so a second 1220 stands against an invoice that the
    // first has already closed. The void drops the length that unshift returns.
    await store.mutate((draft) => void draft.movements.unshift({ ...movement, id: "twice", sequenceNumber: 3 }));
  });
  const openChecks = async () => {
    await press(page, "Panoramica contabile");
    await press(page, "Apri centro operativo");
  };
  // Kept as a locator, it is searched for again at the end, when the finding should be gone.
  const finding = page.getByText("Incasso o pagamento superiore al residuo");
  await openChecks();
  await finding.click();
  await page.getByRole("button", { name: "Apri dettaglio" }).last().click();
  await press(page, "Storna");
  await page
    .getByRole("dialog", { name: /^Stornare/ })
    .getByText("Storna", { exact: true })
    .click();
  await page.getByText("Registrazione stornata", { exact: true }).waitFor();
  await press(page, "Chiudi");
  await openChecks();
  // count() doesn't wait, and a page still loading would give zero as well. The heading must
  // therefore be there first.
  await page.getByText("Audit dati", { exact: true }).waitFor();
  expect(await finding.count()).toBe(0);
});

test("a movement is written and corrected with the keyboard", async () => {
  const { app, page } = await openJournal();
  await press(page, "Nuova registrazione");
  // Rows count from zero. For "Descrizione" the field at 0 belongs to the movement itself, so the
  // third line is found at 3.
  const field = (label: string, row = 0) => page.getByLabel(label, { exact: true }).nth(row);
  await page.getByRole("combobox", { name: "Causale contabile" }).selectOption("STIPENDI_CONTRIBUTI");
  // Choosing the cause has already filled in the account of the first line.
  expect(await page.getByRole("combobox", { name: "Conto" }).first().inputValue()).toBe("650.001");
  await field("Dare").fill("1.250,50");
  await field("Avere", 1).fill("1250");
  // 1250.50 in debit less 1250 in credit leaves half a euro, shown before anything is saved.
  await page.getByText(formatEuro(0.5), { exact: true }).waitFor();

  await press(page, "Aggiungi riga");
  // Nothing is clicked before typing, so the new line must take the focus in its account field.
  // The account then fills in the description.
  await page.keyboard.type("260.010");
  expect(await field("Descrizione", 3).inputValue()).toBe("Ritenute da versare");
  // Credits come to 1250.49 against 1250.50, and a single cent is enough for the movement to be
  // refused.
  await field("Avere", 2).fill("0,49");
  await press(page, "Registra movimento");
  await page.getByText(`La scrittura non quadra: Dare ${formatEuro(1250.5)}, Avere ${formatEuro(1250.49)}.`).waitFor();
  await field("Avere", 2).fill("0,50");
  await press(page, "Registra movimento");
  await page.getByText("Movimento di prima nota salvato, quadrato e sincronizzato nel Core.").waitFor();

  // Only what has not been validated can be corrected; its numbers stay.
  await rows(page).first().click();
  await press(page, "Modifica registrazione");
  await field("Descrizione").fill("Stipendi di marzo");
  await press(page, "Elimina riga 3");
  // Two lines are the least a movement can have, so with the third gone neither of the others can
  // be removed.
  expect(await page.getByRole("button", { name: "Elimina riga 2" }).isDisabled()).toBe(true);
  await field("Avere", 1).fill("1250,50");
  await press(page, "Salva modifiche");
  await rows(page).filter({ hasText: "Stipendi di marzo" }).waitFor();
  // The correction must change the one movement in place; a second record would show up among the
  // others.
  const [movement, ...others] = app.data.movements;
  expect(others).toEqual([]);
  // Lists are compared with their length here, so a third line left behind would fail.
  expect(movement).toMatchObject({ sequenceNumber: 1, lines: [{ debit: 1250.5 }, { credit: 1250.5 }] });
});

test("the journal is printed whole, whatever page of it is in sight", async () => {
  // The records hold just some of the fields, hence the cast. Thirty of them are more than one
  // page of 25.
  const movements = Array.from({ length: 30 }, (_, place) => ({
    ...{ id: `m${place}`, companyId, date: "2026-03-10", sequenceNumber: place + 1, cause: "GIROCONTO" },
    ...{ description: `Giro ${place}`, origin: "manuale", status: "bozza", lines: [], createdAt: "" },
  })) as unknown as AccountingMovement[];
  const { page } = await openJournal({ movements });
  await expect.poll(() => rows(page).count()).toBe(25);
  const printed = await page.evaluate(async () => {
    const count = () => document.querySelectorAll("#accounting-workspace tbody tr").length;
    const printing = new Promise<number>((resolve) => {
      // The browser's print call is replaced, so no dialog opens and the rows are counted at the
      // moment of printing. This must be in place before the click.
      window.print = () => resolve(count());
    });
    document.querySelector<HTMLElement>('[data-action="accounting-print"]')?.click();
    return printing;
  });
  expect(printed).toBe(30);
  // Printing shows the whole list for that moment only, then the page is cut to 25 rows again.
  await expect.poll(() => rows(page).count()).toBe(25);
});

test("a supplier's ledger runs through the filters and is exported under his name", async () => {
  const { page } = await openJournal({ invoices: [sale, invoice(purchase)] }, async ({ command }) => {
    for (const invoiceId of ["f1", "f2"]) await command("accountant", "invoice.postAccounting", { invoiceId });
    const payment = { date: "2026-04-01", amount: 220, accountCode: "100.001" };
    await command("accountant", "accounting.settleInvoice", { invoiceId: "f2", ...payment });
  });
  await press(page, "Clienti e fornitori");
  await tab(page, "Fornitori");
  await press(page, "Mastrino fornitore");
  expect(await page.getByLabel("Conto contabile").inputValue()).toBe("220.001");
  expect(await figure(page, "Partitario")).toBe("Verdi Srl");
  await showRecords(page);
  await expect.poll(() => rows(page).count()).toBe(2);
  // The running balance counts debit less credit: the invoice gives -1220 and the payment of 220
  // brings it to -1000.
  expect(await rows(page).last().textContent()).toContain(formatEuro(-1000));
  expect(await figure(page, "Saldo finale")).toBe(formatEuro(-1000));

  // A later period counts from zero, and says what the account comes to all the same.
  await page.getByLabel("Dal", { exact: true }).fill("2026-04-01");
  await press(page, "Applica filtri");
  // From April on just the payment is in the period, hence 220, while the account as a whole still
  // stands at -1000.
  await expect.poll(() => figure(page, "Saldo finale")).toBe(`${formatEuro(220)} saldo del conto ${formatEuro(-1000)}`);
  await showRecords(page);

  await page.getByLabel("Al", { exact: true }).fill("2026-03-31");
  await page.getByText("Altri filtri (1)").click();
  await page.getByLabel("Origine").selectOption("fattura");
  // Choosing an origin changes nothing yet; both rows stay until the filters are applied, which
  // then leaves just the invoice.
  expect(await rows(page).count()).toBe(2);
  await press(page, "Applica filtri");
  await expect.poll(() => rows(page).count()).toBe(1);

  await press(page, "Esporta PDF");
  const path = await page.getByRole("dialog").getByRole("definition").textContent();
  const printed = readPdf(await readFile(path!)).pages.flatMap(({ texts }) => texts);
  // The printed line may be split into several texts, so they are joined before the search.
  expect(printed.join(" ")).toContain("220.001 - Fornitori Italia | Fornitore: Verdi Srl");
  await press(page, "Chiudi");
  await press(page, "Reset filtri");
  await tab(page, "Libro giornale");
  // The reset also clears the dates, so the period of the records has to be set again. Two
  // invoices and one payment then make three rows.
  await showRecords(page);
  await expect.poll(() => rows(page).count()).toBe(3);
});

const machine = { id: "l2", description: "Tornio", quantity: 1, unitPrice: 5000, vatRate: 22, accountCode: "610.001" };
/**
 * Transport of 100 and the lathe of 5000 make 5100, with VAT of 1122 and 6222 in all. The totals
 * must be kept in step with the lines by hand.
 */
const machineBought = invoice({
  ...purchase,
  lines: [{ ...machine, id: "l1", description: "Trasporto", unitPrice: 100 }, machine],
  ...{ imponibile: 5100, imposta: 1122, totale: 6222, amountDue: 6222 },
});
/**
 * Moves just the 5000 of the lathe from the cost account to the asset account; the transport stays
 * a cost. It is a partial pattern, so other fields of the movement aren't compared.
 */
const leavesCosts = {
  date: "2026-03-10",
  lines: [
    { accountCode: "150.230", debit: 5000 },
    { accountCode: "610.001", credit: 5000 },
  ],
};

test("a purchase becomes an asset from its invoice, and leaves the costs", async () => {
  const { app, page } = await openJournal({ invoices: [machineBought] }, ({ command }) =>
    command("accountant", "invoice.postAccounting", { invoiceId: "f2" }),
  );
  await page.getByRole("navigation").getByRole("button", { name: "Fatture da verificare" }).click();
  await tab(page, "Fatture passive");
  await press(page, "Fattura 77/2026");
  await press(page, "Registra cespite");
  await submit(page, "Salva e genera piano");
  // The asset takes its name and cost from the line of the lathe, not from the first line or the
  // invoice total.
  await expect.poll(() => app.data.fixedAssets).toMatchObject([{ description: "Tornio", historicalCost: 5000 }]);
  // Saving the asset has itself written the transfer, as the newest movement.
  expect(app.data.movements[0]).toMatchObject(leavesCosts);

  // Its card is at hand from the invoice, and back.
  await press(page, "Fattura 77/2026");
  await press(page, "Cespite Tornio");
  await submit(page, "Fattura 77/2026");
  await page.getByRole("dialog").getByText("Registrazione fattura ricevuta 77/2026").waitFor();
});

test("an asset of earlier days, whose purchase is still a cost, is put right from its card", async () => {
  const { app, page } = await openJournal({ invoices: [machineBought] }, async ({ command, store }) => {
    await command("accountant", "invoice.postAccounting", { invoiceId: "f2" });
    await command("accountant", "accounting.upsertFixedAsset", {
      ...{ description: "Tornio", category: "attrezzature", invoiceId: "f2", historicalCost: 5000, status: "attivo" },
      ...{ purchaseDate: "2026-03-10", depreciationStartDate: "2026-03-10", depreciationRate: 20 },
      ...{ assetAccountCode: "150.230", depreciationAccountCode: "660.001", fundAccountCode: "250.900" },
    });
    // Saving the asset put its transfer at the front of the journal. Taking that away leaves an
    // asset whose purchase still stands among the costs.
    await store.mutate((draft) => void draft.movements.shift());
  });
  await tab(page, "Cespiti");
  await rows(page).filter({ hasText: "Tornio" }).click();
  await page.getByRole("dialog").getByText("ancora tra i costi").waitFor();
  // A colleague posts its share meanwhile.
  const assetId = app.data.fixedAssets[0]!.id;
  // The share is 20 percent of 5000, so 1000, not shortened for the start in March. It is posted
  // while the card is open and still shows the asset without it.
  await app.command("accountant", "accounting.postDepreciation", { assetId, year: 2026 });
  await submit(page, "Sposta sul conto cespite");
  await expect.poll(() => app.data.movements[0]).toMatchObject(leavesCosts);
  // The transfer must leave the colleague's share as it is; saving the asset as the open card knew
  // it would set the sum back to 0.
  expect(app.data.fixedAssets[0]).toMatchObject({ accumulatedDepreciation: 1000 });
  await page.getByRole("dialog").getByText("ancora tra i costi").waitFor({ state: "detached" });

  // From its plan a share that was posted too early is taken back.
  await submit(page, "registrata");
  // The posted share in the plan leads to its movement, and the reversal starts from there.
  await press(page, "Storna");
  const question = page.getByRole("dialog", { name: /^Stornare/ });
  await question.getByText("la quota 2026 del cespite Tornio torna da registrare").waitFor();
  await question.getByText("Storna", { exact: true }).click();
  // Reversing the movement also takes the 1000 off the asset, which frees the year to be posted
  // again below.
  await expect.poll(() => app.data.fixedAssets[0]).toMatchObject({ accumulatedDepreciation: 0 });
  await press(page, "Chiudi");
  await rows(page).filter({ hasText: "Tornio" }).click();
  await submit(page, "Registra quota 2026");
  await expect.poll(() => app.data.fixedAssets[0]).toMatchObject({ accumulatedDepreciation: 1000 });
});
