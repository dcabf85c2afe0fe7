/*
 * Drives a browser page through the open items table of the cash area and pays a receipt from its
 * row. The sale and the receipt are put into the application before the page is opened, the
 * receipt through the same command interface that posts the invoice. The page then works on that
 * same application object, so the last check can read the stored document directly instead of
 * trusting the screen.
 */
import { beforeAll, expect, test, vi } from "vitest";
import { invoice } from "../../support/books";
import { companiesInUse, pageOpener, people, signInAs } from "../../support/page";
import { application, rossi } from "../../support/requests";

beforeAll(() => {
  // Only Date is faked, so real timers keep running for the waits of the page; the fixed day is
  // the one expected as payment date at the end.
  vi.useFakeTimers({ toFake: ["Date"], now: new Date("2026-12-24T09:00:00Z") });
  return () => vi.useRealTimers();
});

const openPage = pageOpener();
const companyId = rossi.companyId;

test("open items have a row for each instalment and for an unpaid receipt, which is paid from there", async () => {
  const installments = ["2026-11-20", "2026-12-20", "2027-01-20"].map((dueDate, index) => ({
    ...{ id: `f1-rata-${index + 1}`, dueDate, amount: index === 2 ? 732 : 244 },
  }));
  const sale = invoice({ companyId, issueDate: "2026-10-20", dueDate: "2027-01-20", installments });
  const app = application({ companies: companiesInUse(), users: await people(), customers: [rossi], invoices: [sale] });
  await app.command("accountant", "invoice.postAccounting", { invoiceId: "f1" });
  await app.command("accountant", "cash.createDocument", {
    ...{ companyId, date: "2026-11-10", type: "ricevuta", direction: "uscita", subjectName: "Idraulico Neri" },
    ...{ category: "Manutenzioni", description: "Riparazione", amount: 200, vatRate: 22, accountCode: "610.001" },
    ...{ paymentStatus: "non_pagato", dueDate: "2026-12-10", deductible: "si" },
  });
  const page = await openPage(app);
  await signInAs(page, "platform");
  await page.getByRole("button", { name: "Spese, F24 e banca" }).click();
  await page.getByRole("tab", { name: "Partite aperte" }).click();
  const rows = page.getByRole("table", { name: "Partite aperte" }).locator("tbody tr");
  // The instalments of 244, 244 and 732, together 1220, give three rows, and the unpaid receipt
  // gives the fourth.
  expect(await rows.count()).toBe(4);
  const receipt = rows.filter({ hasText: "Idraulico Neri" });
  await receipt.getByRole("button", { name: "Registra pagamento" }).click();
  await page.getByRole("dialog").getByRole("button", { name: "Registra pagamento" }).click();
  await page.getByText("Pagamento registrato in prima nota.").waitFor();
  await receipt.getByText("fatto").waitFor();
  expect(app.data.cashLedgerDocuments[0]).toMatchObject({ paymentStatus: "pagato", paidAt: "2026-12-24" });
});
