/*
 * Drives the application's pages through a month of bookkeeping and checks that the same few
 * amounts come back wherever they are shown. The first test is one long chain: posting,
 * collecting, reconciling, paying, settling VAT and closing each build on what the steps before
 * have saved, so none can be moved or dropped without changing the later figures. The second
 * starts afresh from the same archive, with its documents moved to another company, and follows
 * the way from a list of tasks to the waiting invoices.
 */
import { expect, test } from "vitest";
import { createSeedData } from "../../main/storage/seed";
import type { Counterparty, Snapshot } from "../../shared/contracts";
import { addDaysIso, todayUtc } from "../../shared/dates";
import { formatEuro } from "../../shared/format";
import { invoice } from "../support/books";
import { dataLoaded, people } from "../support/page";
import { choice, field, press, submit, tab } from "../support/steps";
import { exported, shows, startWith, textOf } from "./steps";

/**
 * Read once, so that the documents, the VAT period and the forgotten tax all hang on the same day.
 */
const today = todayUtc();
/**
 * Has to be the id of the seed's first company, which archive() renames but whose id it keeps; the
 * invoices refer to it.
 */
const companyId = "company-initial";

/** A sale of 1.000 euro in two instalments and a purchase of 400, both of today and neither in the journal yet. */
async function archive(): Promise<Snapshot> {
  const seed = createSeedData();
  const ragioneSociale = "Officina Bellini S.r.l.";
  const customers = [
    { id: "nardi", companyId, kind: "cliente", denominazione: "Tessitura Nardi" },
    { id: "gallo", companyId, kind: "fornitore", denominazione: "Ferramenta Gallo" },
  ] as Counterparty[];
  // What both documents share. They are already delivered, and due in 30 days.
  const document = {
    companyId,
    year: Number(today.slice(0, 4)),
    issueDate: today,
    dueDate: addDaysIso(today, 30),
    state: "consegnata",
    sdiState: "consegnata",
  } as const;
  // Lines and totals are left to the defaults of invoice(); the two instalments of 610 make up the
  // 1220 of the sale with VAT.
  const sale = invoice({
    ...document,
    id: "sale",
    customerId: "nardi",
    installments: ["first", "second"].map((id) => ({ id, dueDate: document.dueDate, amount: 610 })),
  });
  // The totals are written out because they must agree with the line: 400 at 22% gives 88 of VAT
  // and 488 in all.
  const purchase = invoice({
    ...document,
    id: "purchase",
    customerId: "gallo",
    cycle: "passiva",
    number: "77",
    lines: [{ id: "l2", description: "Utensili", quantity: 1, unitPrice: 400, vatRate: 22 }],
    imponibile: 400,
    imposta: 88,
    totale: 488,
    amountDue: 488,
  });
  return {
    ...seed,
    users: await people(),
    companies: [{ ...seed.companies[0]!, ragioneSociale }],
    customers,
    invoices: [sale, purchase],
  };
}

test("from the first posting to the balance", async () => {
  const page = await startWith(await archive(), "studio");
  await page.getByLabel("Seleziona il cliente su cui lavorare").selectOption("Officina Bellini S.r.l.");
  await dataLoaded(page);

  // Both documents come into the journal.
  await press(page, "Prima nota contabile");
  await shows(page, "Fatture da registrare", "2");
  await page.locator('[data-key="Fatture da registrare"] button').click();
  // One press posts one invoice. Waiting for the count to fall keeps the second press from coming
  // before the first has been saved.
  for (const left of ["1", "0"]) {
    await press(page, "Registra");
    await shows(page, "Fatture da registrare", left);
  }
  // The debits of both postings: 1220 owed by the customer, and 400 of cost plus 88 of VAT for the
  // purchase.
  await shows(page, "Dare filtrato", 1708);

  // The customer pays his first instalment; the second is found on the bank statement.
  await press(page, "Spese, F24 e banca");
  await tab(page, "Partite aperte");
  await shows(page, "Crediti aperti", 1220);
  // The form is sent with the amount it proposes, the first instalment of 610. The other 610 stays
  // open for the bank movement below.
  await press(page, "Registra incasso");
  await submit(page, "Registra incasso");
  await page.getByText(/^Incasso registrato e collegato alla fattura/).waitFor();

  await press(page, "Spese, F24 e banca");
  await press(page, "Carica documento");
  await choice(page, "Tipo documento").selectOption("Estratto conto");
  await choice(page, "Direzione").selectOption("entrata");
  await choice(page, "Tipo soggetto").selectOption("cliente");
  await choice(page, "Soggetto").selectOption("nardi");
  await field(page, "Descrizione").fill("Bonifico saldo fattura 1");
  await field(page, "Categoria").fill("Banca");
  await field(page, "Imponibile/importo").fill("610");
  await field(page, "Allegato").setInputFiles({
    name: "estratto.pdf",
    mimeType: "application/pdf",
    buffer: Buffer.from("%PDF estratto conto"),
  });
  await submit(page, "Salva e sincronizza");
  // The dialog closes once the document is saved; the reconciliation further on needs that
  // movement in its list.
  await page.getByRole("dialog").waitFor({ state: "detached" });
  await press(page, "Studio professionale");
  await tab(page, "Scadenze e F24");
  await page.locator('[data-key="Banca da riconciliare"] button').click();
  await press(page, "Ripartizione avanzata");
  await choice(page, "Fattura / partita").selectOption("sale");
  // Options count from 0, so this takes the second in the list.
  await choice(page, "Movimento banca").selectOption({ index: 1 });
  await field(page, "Quota abbinata").fill("610");
  await submit(page, "Conferma ripartizione");
  await page.getByText("1 quota riconciliata").waitFor();

  // The supplier gets his money.
  await press(page, "Spese, F24 e banca");
  await tab(page, "Partite aperte");
  // Nothing is left of 1220: 610 was collected by hand, and the 610 matched with the bank counts
  // as collected too.
  await shows(page, "Crediti aperti", 0);
  await shows(page, "Debiti aperti", 488);
  await press(page, "Registra pagamento");
  await submit(page, "Registra pagamento");
  await page.getByText(/^Pagamento registrato e collegato alla fattura/).waitFor();

  // The month's VAT is calculated, confirmed and paid.
  await press(page, "IVA e scadenze fiscali");
  // The export must hold the VAT of the sale and that of the purchase, each as quoted text with a
  // decimal comma.
  const csv = (await exported(page, "Esporta CSV")).toString();
  expect(csv).toContain('"220,00"');
  expect(csv).toContain('"88,00"');
  await tab(page, "Liquidazione IVA");
  // The month still runs: one settles it ahead only by choosing it.
  await page.locator('#vat-liquidation [name="period"]').fill(today.slice(0, 7));
  await press(page, "Calcola liquidazione");
  // 220 on the sale less 88 on the purchase leaves 132 to pay. formatEuro writes the amount as the
  // page does.
  await page
    .getByRole("row")
    .filter({ hasText: formatEuro(132) })
    .waitFor();
  await press(page, "Chiudi periodo");
  // The button on the page and the one that confirms bear the same name, so the second is looked
  // for inside the dialog.
  await page.locator("dialog").getByRole("button", { name: "Chiudi periodo" }).click();
  await page.getByText("Periodo IVA chiuso.").waitFor();
  await press(page, "Nuovo F24");
  // In December an advance is asked for, whose amount may not be known.
  await page
    .getByLabel(/^Importo di .*IVA/)
    .first()
    .fill("132");
  // Marked as paid, the F24 takes 132 out of the bank, which the balance below counts on.
  await choice(page, "Cosa vuoi fare?").selectOption("paid");
  await submit(page, "Salva e sincronizza");
  await page.getByRole("dialog").waitFor({ state: "detached" });

  // An older tax was forgotten.
  await press(page, "IVA e scadenze fiscali");
  await press(page, "Calcola ravvedimento");
  await field(page, "Tributo non versato").fill("1000");
  await field(page, "Scadenza originaria").fill(addDaysIso(today, -30));
  await submit(page, "Calcola");
  // The total is read from the page instead of being fixed here, and then has to turn up unchanged
  // in the F24 filled in from it.
  const due = (await page.locator('.figures [data-key="Totale da versare"] strong').textContent())!;
  await press(page, "Crea F24 precompilato");
  await page.getByRole("dialog", { name: "F24 - Agenzia delle Entrate" }).getByText(due).first().waitFor();
  // The F24 is left without saving, so the forgotten 1000 does not enter the figures that follow.
  await page.keyboard.press("Escape");

  // What was earned is the same in the analysis, in the balance and in its exports; what was paid is money, with its VAT.
  await press(page, "Costi e ricavi");
  // 1000 earned less 400 spent, both without VAT. The two figures after it are with VAT, and the
  // 132 of tax is not among what was paid.
  await shows(page, "Margine", 600);
  await shows(page, "Incassato", 1220);
  await shows(page, "Pagato", 488);
  await press(page, "Bilancio e conto economico");
  await shows(page, "Risultato", 600);
  // The bank holds 1220 - 488 - 132 = 600, and the purchase's VAT adds 88. Against them stand the
  // result of 600 and the 88 left of the sale's 220 once 132 is paid.
  await shows(page, "Attivo", 688);
  await shows(page, "Passivo e patrimonio", 688);
  const sheet = textOf(await exported(page, "Stato patrimoniale PDF"));
  expect(sheet).toContain("TOTALE ATTIVO 688,00");
  expect(sheet).toContain("100.001 Banca c/c 600,00");
  expect((await exported(page, "Bilancio CSV")).toString()).toContain('"RIS";"Risultato dell\'esercizio";"600,00"');
  await tab(page, "Conto economico");
  expect(textOf(await exported(page, "Conto economico PDF"))).toContain("TOTALE CONTO ECONOMICO 600,00");

  await press(page, "Salva chiusura");
  await page.getByRole("dialog", { name: "Chiusura bilancio salvata" }).getByText("Officina Bellini S.r.l.").waitFor();
});

test("who keeps the books of several companies is led to the invoices that wait, and to whose they are", async () => {
  const first = await archive();
  const [company] = first.companies;
  // This one already has its movement, so the first company has nothing waiting and must not be
  // the one the list leads to.
  const others = [invoice({ id: "posted", companyId, accountingMovementId: "m1" })];
  const other = { ...company!, id: "other", ragioneSociale: "Vetreria Marchetti S.r.l.", partitaIva: "01234567897" };
  // Customers and invoices move to the other company together, since an invoice names its customer
  // by id.
  const page = await startWith(
    {
      ...first,
      users: await people({ accountant: { companyIds: [companyId, other.id] } }),
      companies: [company!, other],
      customers: first.customers.map((party) => ({ ...party, companyId: other.id })),
      invoices: [...others, ...first.invoices.map((document) => ({ ...document, companyId: other.id }))],
    },
    "accountant",
  );
  await dataLoaded(page);
  await press(page, "Attivita da fare");
  await tab(page, "Priorita operative");
  const work = page.getByRole("row").filter({ hasText: "2 fatture da registrare in prima nota" });
  // The row is picked by company name as well, because the button must open the books of that
  // company.
  await work.filter({ hasText: other.ragioneSociale }).getByRole("button", { name: "Registra contabilita" }).click();

  const waiting = page.getByRole("region", { name: "Stato documenti contabili" });
  // count() does not wait, hence the poll. Without `exact`, "Registra" would also match longer
  // names such as "Registra contabilita".
  await expect.poll(() => waiting.getByRole("button", { name: "Registra", exact: true }).count()).toBe(2);
  for (const party of ["Tessitura Nardi", "Ferramenta Gallo"]) await waiting.getByText(party).waitFor();
});
