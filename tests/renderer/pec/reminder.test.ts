/*
 * Checks how much a payment reminder asks for and when its text may still change. The first test
 * goes through the browser, from the open items to the stored reminder, with a payment arriving
 * while the form is open. The second needs no browser: it fills the renderer's state directly and
 * reads the list of instalments out of the rendered form.
 */
import { expect, test } from "vitest";
import { renderPaymentReminderForm } from "../../../renderer/pec/reminder";
import { resetAppState } from "../../../renderer/records/state";
import type { AccountingMovement, Counterparty } from "../../../shared/contracts";
import { invoice } from "../../support/books";
import { pageOpener, people, signInAs } from "../../support/page";
import { application } from "../../support/requests";

const openPage = pageOpener();

const companyId = "company-initial";

test("a reminder asks for the instalment that is chosen, until its text is the user's own", async () => {
  // The two instalments, 400 and 820, add up to the 1.220 that the reminder proposes as long as
  // none is chosen.
  const installments = [
    { id: "due-rata-1", dueDate: "2025-03-31", amount: 400 },
    { id: "due-rata-2", dueDate: "2025-04-30", amount: 820 },
  ];
  const due = invoice({ companyId, dueDate: "2025-04-30", installments, accountingMovementId: "m1" });
  const app = application({
    users: await people(),
    customers: [{ id: "rossi", companyId, denominazione: "Rossi Spa" } as Counterparty],
    invoices: [due],
  });
  const page = await openPage(app);
  await signInAs(page, "platform");
  await page.getByRole("button", { name: "Spese, F24 e banca" }).click();
  await page.getByRole("tab", { name: "Partite aperte" }).click();
  await page.getByRole("button", { name: "Prepara sollecito" }).first().click();
  const choice = page.getByRole("combobox", { name: "Rata da sollecitare" });
  const message = page.getByRole("textbox", { name: "Messaggio" });
  expect(await message.inputValue()).toContain(
    "1.220,00\u00a0€ relativo alla fattura 1/2026, con scadenza 31/3/2025 e 30/4",
  );
  await choice.selectOption("due-rata-1");
  expect(await message.inputValue()).toContain("400,00\u00a0€ relativo alla fattura 1/2026, con scadenza 31/3/2025.");
  await choice.selectOption("due-rata-2");
  expect(await message.inputValue()).toContain("820,00\u00a0€ relativo alla fattura 1/2026, con scadenza 30/4/2025.");
  const proposed = await message.inputValue();
  await message.fill("Vi ricordo la rata.");
  await choice.selectOption("due-rata-1");
  // Once the user has written a text of his own, choosing another instalment must not overwrite
  // it.
  expect(await message.inputValue()).toBe("Vi ricordo la rata.");

  // Meanwhile a colleague enters what the customer has paid.
  await message.fill(proposed);
  await choice.selectOption("due-rata-2");
  await choice.selectOption("due-rata-1");
  await page.getByRole("textbox", { name: "Destinatario" }).fill("rossi@posta.it");
  // Written into the store directly, behind the back of the open form, which was filled in when
  // 400 were still due.
  await app.store.mutate(({ movements }) => {
    movements.unshift({
      ...{
        id: "m2",
        companyId,
        invoiceId: "f1",
        installmentId: "due-rata-1",
        cause: "INCASSO_FATTURA",
        date: "2025-04-02",
      },
      lines: [{ accountCode: "100.001", debit: 100, credit: 0 }],
    } as AccountingMovement);
  });
  await page.getByRole("button", { name: "Registra sollecito" }).click();
  await page.getByText("Sollecito registrato nello stato").waitFor();
  // Of the 400, 100 have been paid meanwhile, so the stored text asks for 300 and not for the
  // amount first proposed.
  expect(app.data.paymentReminders[0]!.body).toContain("300,00\u00a0€ relativo alla fattura 1/2026");
});

test("a reminder asks for no more of an instalment than is open of the invoice", () => {
  const installments = ["2026-04-10", "2026-05-10"].map((dueDate, index) => ({
    id: `r${index}`,
    dueDate,
    amount: 610,
  }));
  // Of 1.220 in all, 1.200 are paid, which leaves 20. The payments name r1 for 600 only, so it has
  // 10 open. The other 600 belong to no instalment and count against r0, which has 10 open as
  // well. Without them the form would ask for the full 610.
  resetAppState({
    invoices: [invoice({ companyId, installments, accountingMovementId: "m1" })],
    settledInvoices: [{ id: "f1", companyId, paid: 1200, credited: 0, installments: { r1: 600 } }],
    reminderInvoiceId: "f1",
  });
  // The ids count from 0 and the labels from 1, so r1 is the one shown as "Rata 2". The pattern
  // stops at the next tag.
  expect(renderPaymentReminderForm().text.match(/Rata \d [^<]*/g)).toEqual([
    "Rata 1 - 10/4/2026 - 10,00\u00a0€",
    "Rata 2 - 10/5/2026 - 10,00\u00a0€",
  ]);
});
