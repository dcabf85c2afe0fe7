/*
 * Settles a posted invoice as the accountant, then reads it in the page as an operator. The
 * payment goes straight to the application before the page opens, so the label and the dialog have
 * to show a settlement that the reader did not enter.
 */
import { expect, test } from "vitest";
import { startingCompany } from "../../../shared/companies";
import type { AccountingMovement, Counterparty } from "../../../shared/contracts";
import { invoice } from "../../support/books";
import { pageOpener, people, signInAs } from "../../support/page";
import { application } from "../../support/requests";

const openPage = pageOpener();

const companyId = "company-initial";
const collected = invoice({ companyId, accountingMovementId: "m1" });
/**
 * The invoice and this movement point at each other, m1 and f1. The movement has no lines, hence
 * the cast.
 */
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
  const read = await page.getByRole("dialog").innerText();
  expect(read).toMatch(/Ultimo movimento\s+8\/4\/2026/);
  expect(read).toContain("Registrata in contabilita.");
  // Neither a hint that posting is still due nor a mention of linked movements may appear to this
  // reader.
  expect(read).not.toMatch(/da registrare|movimenti collegati/);
});
