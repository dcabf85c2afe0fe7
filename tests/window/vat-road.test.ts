/*
 * Follows three taxes of one client through the browser, from open to paid. archive() books a sale
 * and a consultant's fee with the application's own commands, and the resulting snapshot is what
 * the page starts from. A first F24 then pays part of the VAT and the whole of the other two
 * taxes; a second one pays the remaining VAT late. Each step needs what the one before has saved,
 * so their order is fixed. The amounts checked on the page follow from those in archive().
 */
import { expect, test } from "vitest";
import type { Counterparty, ManualFiscalDeadline, Snapshot } from "../../shared/contracts";
import { dateIso, taxDueDate, todayUtc } from "../../shared/dates";
import { formatDate, formatEuro } from "../../shared/format";
import { invoice } from "../support/books";
import { dataLoaded, people } from "../support/page";
import { application, office } from "../support/requests";
import { choice, field, paysTax, press, submit, tab } from "../support/steps";
import { shows, startWith } from "./steps";

/**
 * In January the month is 1, so month - 2 below gives -1: dateIso has to carry over into the year
 * before.
 */
const [year, month] = todayUtc().split("-").map(Number) as [number, number];
// Its VAT fell due last month.
const sold = dateIso(year, month - 2, 10);
const period = sold.slice(0, 7);
/**
 * One month after the sale. The date goes through taxDueDate, so the test doesn't assume that it
 * stays the 16th.
 */
const due = taxDueDate(dateIso(year, month - 1, 16));
const companyId = "company-initial";
const client = "Vetreria Marchetti S.r.l.";

/** A client who owes the VAT on 3.000 euro, what he withheld from a consultant, and a local tax: all due on one day. */
async function archive(): Promise<Snapshot> {
  const [company] = office().companies;
  const profile = { withholdingAgent: true, hasEmployees: false };
  const companies = [{ ...company!, ...profile, ragioneSociale: client, partitaIva: "01234567897" }];
  const customers = [
    { id: "nardi", companyId, kind: "cliente", denominazione: "Tessitura Nardi" },
    { id: "bassi", companyId, kind: "fornitore", denominazione: "Studio Bassi" },
  ] as Counterparty[];
  // 3000 at 22% is 660 of VAT, which makes the total of 3660 on the sale.
  const line = { id: "l1", description: "Vetri", quantity: 1, unitPrice: 3000, vatRate: 22, accountCode: "705.002" };
  // The year comes from the period and not from today, because the sale may lie in the year
  // before.
  const sale = invoice({
    ...{ companyId, customerId: "nardi", issueDate: sold, dueDate: sold, year: Number(period.slice(0, 4)) },
    ...{ lines: [line], imponibile: 3000, imposta: 660, totale: 3660, amountDue: 3660 },
    ...{ state: "consegnata", sdiState: "consegnata", createdAt: `${sold}T09:00:00.000Z` },
  });
  // Without VAT of its own, the fee leaves nothing to deduct, and the VAT to pay stays at 660.
  const advice = { id: "l1", description: "Consulenza", quantity: 1, unitPrice: 1000, vatRate: 0, vatNature: "N2.2" };
  // 20% of 1000 is 200 withheld, so the consultant is owed 800. The 200 is what the client must
  // pay to the tax office.
  const fee = invoice({
    ...{ id: "fee", companyId, cycle: "passiva", customerId: "bassi", issueDate: sold, dueDate: sold, number: "4" },
    ...{ lines: [advice], imponibile: 1000, imposta: 0, totale: 1000, amountDue: 800 },
    ...{ state: "consegnata", sdiState: "consegnata", createdAt: `${sold}T09:00:00.000Z` },
    withholding: { type: "RT01", rate: 20, taxableAmount: 1000, amount: 200, paymentReason: "A" },
  });
  const imu = {
    ...{ id: "imu", companyId, type: "tributi_locali", title: "IMU capannone", period: due.slice(0, 7), dueDate: due },
    ...{ amount: 300, status: "da_versare", detail: "Saldo", actionView: "cash", createdAt: `${sold}T09:00:00.000Z` },
  } as ManualFiscalDeadline;
  const documents = { invoices: [sale, fee], manualFiscalDeadlines: [imu] };
  const app = application({ companies, customers, users: await people(), ...documents });
  // Both invoices are posted before the fee is settled, one after the other, since the commands
  // change the same books.
  for (const { id: invoiceId } of [sale, fee]) await app.command("studio", "invoice.postAccounting", { invoiceId });
  // Pays the consultant the net 800 on the day of the invoice.
  const payment = { invoiceId: "fee", date: sold, amount: 800, accountCode: "100.001" };
  await app.command("studio", "accounting.settleInvoice", payment);
  return app.data;
}

test("one F24 pays three taxes, one of them in part; its rest is paid late, and nothing is left anywhere", {
  timeout: 120_000,
}, async () => {
  const page = await startWith(await archive(), "studio");
  await dataLoaded(page);
  // A locator looks the row up anew at each use, so it stays good after the table is drawn again.
  const row = (text: string | RegExp) => page.locator(".list tbody tr").filter({ hasText: text });
  const payments = async () => {
    await press(page, "Studio professionale");
    await tab(page, "Scadenze e F24");
    await press(page, /^F24 operativi/);
  };
  // A form is filled in once the client's data are there.
  const holds = (label: string, value: string) => expect.poll(() => field(page, label).inputValue()).toBe(value);
  // Four bytes are enough to stand for the PDF. The wait for the dialog to go keeps the next step
  // from pressing buttons behind it.
  const attachReceipt = async (protocol: string) => {
    const buffer = Buffer.from("%PDF");
    await field(page, "Allegato").setInputFiles({ name: `${protocol}.pdf`, mimeType: "application/pdf", buffer });
    await field(page, "Protocollo quietanza").fill(protocol);
    await choice(page, "Esito pagamento").selectOption("Positivo");
    await submit(page, "Salva e sincronizza");
    await page.getByRole("dialog").waitFor({ state: "detached" });
  };

  const vat = row(`F24 IVA ${period}`);
  const asked = (amount: number) => vat.getByText(formatEuro(amount), { exact: true }).waitFor();

  await payments();
  await asked(660);
  await vat.getByRole("button", { name: "Prepara F24" }).click();
  await holds("Imponibile/importo", "660,00");
  // Only 100 of the 660 is paid here. With 200 withheld and 300 of local tax the form comes to
  // 600, and 560 of VAT stays open.
  await paysTax(page, /^F24 IVA/, "100");
  await paysTax(page, /^Ritenute .*200,00/);
  await paysTax(page, /^IMU capannone/);
  await holds("Imponibile/importo", "600,00");
  await submit(page, "Salva e sincronizza");
  await page.getByText("Documento salvato").waitFor();

  // The form that was prepared is completed: there is no second one.
  await payments();
  await vat.getByRole("button", { name: "Completa quietanza" }).click();
  await holds("Imponibile/importo", "600,00");
  await attachReceipt("T-1");

  await payments();
  await asked(560);
  // The local tax was paid in full, so it must not offer another form; the VAT row above still
  // asks for its rest.
  expect(await row("IMU capannone").getByRole("button", { name: "Prepara F24" }).count()).toBe(0);
  await page.getByLabel("Seleziona il cliente su cui lavorare").selectOption(client);
  await press(page, "IVA e scadenze fiscali");
  await choice(page, "Anno").selectOption(period.slice(0, 4));
  // The number drops the leading zero: "03" in the period is the choice "3", while the title below
  // keeps "03".
  await choice(page, "Mese").selectOption(String(Number(period.slice(5))));
  await shows(
    page,
    `Liquidazione IVA ${period.slice(5)}/${period.slice(0, 4)}`,
    `${formatEuro(560)} - ${formatDate(due)}`,
  );

  // Whoever is late pays penalty and interest as well, and the form knows how much of it is VAT.
  await press(page, "Calcola ravvedimento");
  await holds("Tributo non versato", "560,00");
  await submit(page, "Calcola");
  await press(page, "Crea F24 precompilato");
  await page.getByText("F24 precompilato creato").waitFor();
  await page.keyboard.press("Escape");
  await payments();
  await vat.getByRole("button", { name: "Completa quietanza" }).click();
  await attachReceipt("T-2");

  await press(page, "IVA e scadenze fiscali");
  await shows(page, "Ravvedimento", "pronto");
  await payments();
  // The first form is found by its total of 600, the second by its name. Waiting for "fatto" ends
  // one validation before the next begins.
  for (const paid of [formatEuro(600), "F24 ravvedimento IVA"]) {
    await row(paid).getByRole("button", { name: "Valida pagamento" }).click();
    await submit(page, "Valida pagamento");
    await row(paid).getByText("fatto").waitFor();
  }
  expect(
    await row(/F24 .*IVA/)
      .getByRole("button")
      .count(),
  ).toBe(0);
});
