import { expect, test } from "vitest";
import { renderPaymentReminderForm } from "../../../renderer/pec/reminder";
import { resetAppState } from "../../../renderer/records/state";
import { startingCompany } from "../../../shared/companies";
import type { AccountingMovement, Counterparty } from "../../../shared/contracts";
import { invoice } from "../../support/books";
import { pageOpener, people, signInAs } from "../../support/page";
import { application } from "../../support/requests";

const openPage = pageOpener();

const companyId = "company-initial";
const collected = invoice({ companyId, accountingMovementId: "m1" });
const posting = { id: "m1", companyId, invoiceId: "f1", cause: "FATTURA_ATTIVA", lines: [] } as unknown;

test("who sees invoices but not the journal reads a collected invoice as collected", async () => {
  const app = application({
    users: await people(),
    companies: [{ ...startingCompany(), ragioneSociale: "Gallo", partitaIva: "01234567890", codiceFiscale: "x" }],
    customers: [{ id: "rossi", companyId, denominazione: "Rossi Spa" }] as Counterparty[],
    invoices: [collected],
    movements: [posting as AccountingMovement],
  });
  const payment = { invoiceId: "f1", date: "2026-04-08", amount: 1220, accountCode: "100.001" };
  await app.command("accountant", "accounting.settleInvoice", payment);

  const page = await openPage(app);
  await signInAs(page, "operator");
  await page.getByRole("button", { name: "Fatture e documenti" }).click();
  await page
    .getByRole("row", { name: /Rossi Spa/ })
    .getByText("Incassato")
    .waitFor();
  await page.getByRole("button", { name: "Fattura 1/2026" }).first().click();
  expect(await page.getByRole("dialog").innerText()).toMatch(/Ultimo movimento\s+8\/4\/2026/);
});

test("a reminder asks for no more of an instalment than is open of the invoice", () => {
  const installments = ["2026-04-10", "2026-05-10"].map((dueDate, index) => ({
    id: `r${index}`,
    dueDate,
    amount: 610,
  }));
  resetAppState({
    invoices: [{ ...collected, installments }],
    settledInvoices: [{ id: "f1", companyId, paid: 1200, credited: 0, installments: { r1: 600 } }],
    reminderInvoiceId: "f1",
  });
  expect(renderPaymentReminderForm().text.match(/Rata \d [^<]*/g)).toEqual([
    "Rata 1 - 10/4/2026 - 20,00\u00a0€",
    "Rata 2 - 10/5/2026 - 10,00\u00a0€",
  ]);
});
