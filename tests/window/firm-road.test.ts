/*
 * Walks an accountant's month for one client among thirty: a requested document, a bank receipt,
 * the VAT with its F24, and the closing with its report. The archive is built in memory with one
 * sale and one matching receipt, and the window starts on it. The order matters, since each
 * section clears something that the closing looks at, and the figures of the report follow from
 * that single sale.
 */
import { expect, test } from "vitest";
import type { CashLedgerDocument, Counterparty, Snapshot } from "../../shared/contracts";
import { dateIso, monthLabel, todayUtc } from "../../shared/dates";
import { formatEuro } from "../../shared/format";
import { invoice } from "../support/books";
import { dataLoaded, people } from "../support/page";
import { application, office } from "../support/requests";
import { choice, field, press, submit, tab } from "../support/steps";
import { exported, shows, startWith, textOf } from "./steps";

const [year, month] = todayUtc().split("-").map(Number) as [number, number];
/**
 * The month from todayUtc counts from 1, so month - 1 is the previous one: in May it is 4. In
 * January it is 0, and dateIso has to carry that into December of the year before.
 */
const inLastMonth = (day: number) => dateIso(year, month - 1, day);
/**
 * The first seven characters, such as "2026-04". The year of the sale is taken from here and not
 * from today, because the two differ in January.
 */
const period = inLastMonth(1).slice(0, 7);

const client = "Vetreria Marchetti S.r.l.";
const file = (name: string) => ({ name, mimeType: "application/pdf", buffer: Buffer.from("%PDF") });

/**
 * Thirty clients of a firm. The 28th has sold for 1.000 euro last month and was paid into his bank; nobody has brought
 * the two together yet.
 */
async function archive(): Promise<Snapshot> {
  const [company] = office().companies;
  // Index 27 becomes "c28", the client of this test. The numbers 10 to 39 always add two digits to
  // the nine before them, so every Partita IVA has eleven digits and is unique.
  const companies = Array.from({ length: 30 }, (_, index) => ({
    ...company!,
    id: `c${index + 1}`,
    ragioneSociale: index === 27 ? client : `Cliente ${index + 1} S.r.l.`,
    partitaIva: `012345678${10 + index}`,
    accountantName: "Paola Conti",
    accountantEmail: "paola@studio.test",
    accountantFiscalCode: "CNTPLA70A41F205X",
  }));
  const companyIds = companies.map(({ id }) => id);
  // The studio user is assigned all thirty companies; the counts of 30 and 29 below rely on it.
  const users = await people({ studio: { companyIds } });
  const companyId = "c28";
  const sale = invoice({
    companyId,
    customerId: "nardi",
    year: Number(period.slice(0, 4)),
    issueDate: inLastMonth(10),
    dueDate: inLastMonth(20),
    createdAt: `${inLastMonth(10)}T09:00:00.000Z`,
    state: "consegnata",
    sdiState: "consegnata",
  });
  // The receipt equals the invoice with its VAT, 1.000 + 220 = 1.220, and falls on the due date,
  // so that the two can be proposed as a match.
  const collected = {
    id: "collected",
    companyId,
    type: "estratto_conto",
    direction: "entrata",
    date: inLastMonth(20),
    subjectName: "Tessitura Nardi",
    total: 1220,
    accountCode: "100.001",
    attachmentName: "estratto.pdf",
    risk: { level: "verde", message: "", reasons: [] as string[] },
  } as CashLedgerDocument;
  const customers = [{ id: "nardi", companyId, kind: "cliente", denominazione: "Tessitura Nardi" }] as Counterparty[];
  const app = application({ companies, users, customers, invoices: [sale], cashLedgerDocuments: [collected] });
  // The sale is entered in the books before the window opens, so the test itself only has to
  // reconcile, settle and close.
  await app.command("studio", "invoice.postAccounting", { invoiceId: sale.id });
  return app.data;
}

// The longest of the roads: a busy machine needs more than the usual time.
test("from the first view to the closed month of one client among thirty", { timeout: 120_000 }, async () => {
  const page = await startWith(await archive(), "studio");
  await dataLoaded(page);
  const row = (text: string) => page.locator(".list tbody tr").filter({ hasText: text });

  await tab(page, "IVA e chiusure");
  await shows(page, "Non avviate", "30");
  // The client is the 28th and stands on the second page of the list. The end of the test expects
  // to come back to that page.
  await press(page, "Successiva");
  await press(page, client);

  // A document is missing: the client is asked for it, it is filed and verified.
  await tab(page, "Documenti");
  await press(page, "Richiedi documento");
  await field(page, "Documento").fill("Contratto di affitto");
  await submit(page, "Crea richiesta");
  await row("Contratto di affitto").getByText("Nessun file allegato").click();
  await field(page, "File").setInputFiles(file("contratto.pdf"));
  await submit(page, "Carica nel fascicolo");
  await submit(page, "Verifica documento");
  await page.getByText("Documento verificato.").waitFor();
  await shows(page, "Richieste aperte", "0");

  // What the bank has received settles the invoice.
  await tab(page, "Scadenze e F24");
  // The pattern fixes only the start of the name, so whatever the button shows after these words
  // doesn't matter.
  await press(page, /^Banca da riconciliare/);
  await row("Incasso non riconciliato").getByRole("button", { name: "Conferma" }).click();
  await submit(page, "Conferma abbinamento");
  await page.getByText(`${formatEuro(1220)} riconciliati`).waitFor();
  await shows(page, "Banca da riconciliare", "0");

  // The month's VAT is confirmed, and paid with an F24 form that knows what it is for.
  await press(page, /^F24 operativi/);
  await press(page, "2. Calcola IVA");
  await press(page, "Calcola liquidazione");
  await press(page, "Chiudi periodo");
  await submit(page, "Chiudi periodo");
  await page.getByText("Periodo IVA chiuso.").waitFor();
  await press(page, "Torna alla pagina precedente");
  await row(`F24 IVA ${period}`).getByRole("button", { name: "Prepara F24" }).click();
  // The amount is already filled in: 220,00 is the VAT on the sale of 1.000, with no purchase in
  // the archive to reduce it.
  expect(await field(page, "Imponibile/importo").inputValue()).toBe("220,00");
  await choice(page, "Cosa vuoi fare?").selectOption("Caricare quietanza");
  await field(page, "Allegato").setInputFiles(file("quietanza.pdf"));
  await choice(page, "Documento F24").selectOption("Quietanza di addebito");
  await field(page, "Protocollo quietanza").fill("T-17");
  await choice(page, "Esito pagamento").selectOption("Positivo");
  await submit(page, "Salva e sincronizza");
  await page.getByText("Documento salvato").waitFor();
  await press(page, "Torna alla pagina precedente");
  await row(`F24 IVA ${period}`).getByRole("button", { name: "Valida pagamento" }).click();
  await submit(page, "Valida pagamento");
  await page.getByText("Pagamento F24 confermato").waitFor();
  await row(`F24 IVA ${period}`).getByText("fatto").waitFor();

  // Nothing stands in the way of the closing any more.
  await tab(page, "IVA e chiusure");
  await press(page, "Genera checklist");
  // Without exact, any button whose name merely contains "completa" would be counted as well.
  const open = page.getByRole("button", { name: "Completa", exact: true });
  // count() doesn't wait, so without this line the loop could read 0 before the checklist appears
  // and complete nothing.
  await open.first().waitFor();
  for (let left = await open.count(); left > 0; left -= 1) {
    await open.first().click();
    // The locator is evaluated anew each time, so first() moves on as buttons disappear. Waiting
    // for the count to drop keeps the next click from hitting the item just completed: with three
    // open it expects 2, then 1, then 0.
    await expect.poll(() => open.count()).toBe(left - 1);
  }
  await press(page, "Chiudi periodo");
  const report = textOf(await exported(page, "Genera PDF cliente"));
  expect(report).toContain(`REPORT STUDIO ${client.toUpperCase()} - ${period}`);
  expect(report).toContain("Ricavi 1.000,00 EUR, costi 0,00 EUR, margine 1.000,00 EUR.");
  // The receivable of 1.220 is gone because the receipt was matched above; without that step the
  // credits wouldn't be zero.
  expect(report).toContain("Crediti 0,00 EUR, debiti 0,00 EUR, scaduto clienti 0,00 EUR.");
  expect(report).toContain("0 movimenti/documenti da riconciliare.");
  await page.getByRole("checkbox", { name: /^Confermo di avere verificato/ }).check();
  await press(page, "Finalizza chiusura");
  await page.getByText(`Periodo ${monthLabel(period)} chiuso.`).waitFor();

  // All clients again, on the page that he had left.
  await press(page, "Tutti i clienti");
  await page.getByText("Pagina 2 di 2").waitFor();
  await row(client).getByText("Chiusa", { exact: true }).waitFor();
  // One of the thirty has left this state, 30 - 1 = 29.
  await shows(page, "Non avviate", "29");
});
