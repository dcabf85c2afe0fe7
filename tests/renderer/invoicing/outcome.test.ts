/*
 * Follows one refused invoice through the page: its refusal is recorded, withdrawn and recorded
 * again, then a replacement is written, issued, marked as delivered and handed to conservation.
 * The steps depend on each other, since each button appears in the state that the step before has
 * left. Between the clicks the test reads the application's data to see what was carried over.
 */
import { expect, test } from "vitest";
import type { ConservationSettings, Invoice } from "../../../shared/contracts";
import { invoice } from "../../support/books";
import { pageOpener, people, signInAs } from "../../support/page";
import { application, realCompany, rossi } from "../../support/requests";
import { press, submit } from "../../support/steps";

const openPage = pageOpener();
const companyId = "company-initial";

/**
 * The figures agree with each other: 20% of 500 is the 100 withheld, and the instalments of 500
 * and 620 make up the 1,120 due.
 */
const sent: Partial<Invoice> = {
  companyId,
  causale: "Consulenza di marzo",
  paymentTerms: "TP01",
  installments: [
    { id: "r1", dueDate: "2026-04-10", amount: 500 },
    { id: "r2", dueDate: "2026-05-10", amount: 620 },
  ],
  amountDue: 1120,
  withholding: { type: "RT02", taxableAmount: 500, rate: 20, amount: 100, paymentReason: "Q" },
};

test("whoever uploads to the portal enters the answer and writes the replacement in one step", async () => {
  const conservationSettings: ConservationSettings[] = [
    {
      companyId,
      enabled: true,
      providerType: "agenzia_entrate",
      providerName: "Agenzia delle Entrate",
      apiKeyStored: false,
      agreementConfirmed: true,
    },
  ];
  const invoices = [invoice(sent)];
  const companies = [realCompany()];
  const app = application({ users: await people(), companies, customers: [rossi], invoices, conservationSettings });
  const page = await openPage(app);
  await page.setViewportSize({ width: 1180, height: 760 });
  await signInAs(page, "platform");

  await press(page, "Fatture e documenti");
  await press(page, "Fattura 1/2026");
  await press(page, "Scartata");
  await submit(page, "Registra lo scarto");
  // A refusal entered by mistake can be taken back, and the invoice then counts as delivered.
  await press(page, "Non e scartata: consegnata");
  await page.getByText("Fattura gia consegnata.").waitFor();
  await press(page, "Scartata");
  await submit(page, "Registra lo scarto");
  await page.getByRole("button", { name: "Scrivi la sostituta" }).waitFor();
  await press(page, "Scrivi la sostituta");
  await page.getByText("Sostituisce la 1/2026 scartata").waitFor();
  await press(page, "Crea fattura attiva");
  await page.getByText("Fattura 1 salvata e sincronizzata nel Core.").waitFor();
  // The replacement stands before the invoice that it replaces. It keeps number 1, while the
  // refused one is archived with its SDI state unchanged.
  const [written, refused] = app.data.invoices;
  expect(written).toMatchObject({
    number: "1",
    issueDate: "2026-03-10",
    causale: sent.causale,
    replacesInvoiceId: "f1",
  });
  expect(written!.installments.map(({ dueDate, amount }) => [dueDate, amount])).toEqual([
    ["2026-04-10", 500],
    ["2026-05-10", 620],
  ]);
  expect(written).toMatchObject({ withholding: sent.withholding, paymentTerms: "TP01" });
  expect(refused).toMatchObject({ state: "archiviata", sdiState: "scartata" });

  // Both invoices now bear the same name. The second button opens the refused one, whose dialog
  // leads on to the replacement.
  await page.getByRole("button", { name: "Fattura 1/2026" }).nth(1).click();
  await page.getByText("Scartata dallo SDI, al suo posto").waitFor();
  await page.getByRole("dialog").getByRole("button", { name: "Fattura 1/2026" }).click();
  await press(page, "Emetti");
  await page
    .getByRole("status")
    .getByText(/^Fattura .* emessa\.$/)
    .waitFor();
  await press(page, "Scarica XML");
  await press(page, "Consegnata");
  await page.getByText("Fattura gia consegnata.").waitFor();
  const preserved = await app.command("platform", "conservation.submitInvoice", { invoiceId: written!.id });
  // The hash is read from the data as it stands now, because the replacement was issued after it
  // was first looked up.
  expect(preserved).toMatchObject({ status: "preso_in_carico", xmlHash: app.data.invoices[0]!.xmlHash });
});
