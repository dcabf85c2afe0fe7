/*
 * Checks how invoices are gathered into an account for each customer and supplier, with turnover,
 * what is settled, what is open and what is overdue. The accounts() helper loads partial records
 * into the renderer's state and works out the result for a fixed day, so the tests don't depend on
 * the clock.
 */
import { expect, test } from "vitest";
import { appState, resetAppState } from "../../../renderer/records/state";
import { counterpartyAccounts } from "../../../renderer/registries/counterparty-accounts";
import type { Counterparty, Invoice } from "../../../shared/contracts";

const today = "2026-03-10";

/**
 * Invoices are named f0, f1 and so on by their position, and 40 are always paid on f0. A test that
 * wants a partly paid invoice has to put it first.
 */
function accounts(customers: Partial<Counterparty>[], invoices: Partial<Invoice>[]) {
  const drafts = { cycle: "attiva", type: "TD01", dueDate: today, totale: 100, number: "1", year: 2026, lines: [] };
  resetAppState({
    customers: customers.map((customer) => ({ denominazione: customer.id, ...customer }) as Counterparty),
    invoices: invoices.map((parts, index) => {
      const invoice = { id: `f${index}`, ...drafts, ...parts } as Invoice;
      // The instalment is built after the merge, so that it follows the due date and total that a
      // test has set.
      return { ...invoice, installments: [{ id: "r1", dueDate: invoice.dueDate, amount: invoice.totale }] };
    }),
    settledInvoices: [{ id: "f0", companyId: "", paid: 40, credited: 0, installments: {} }],
  });
  return counterpartyAccounts(appState.customers, appState.invoices, appState.settledInvoices, today);
}

test("who is a customer, who a supplier", () => {
  const { clients, suppliers } = accounts(
    [
      { id: "both", kind: "entrambi" },
      { id: "supplier who buys", kind: "fornitore" },
      { id: "unknown" },
      { id: "unknown who sells" },
      { id: "idle supplier", kind: "fornitore" },
    ],
    [
      { customerId: "supplier who buys" },
      { customerId: "unknown who sells", cycle: "passiva" },
      { customerId: "gone", cycle: "passiva", supplierName: " Rossi Srl " },
      { customerId: "gone", cycle: "passiva", supplierName: "ROSSI SRL" },
    ],
  );
  // The declared kind and the documents both count: a supplier who buys is in both lists. Who has
  // neither kind nor documents is taken for a customer.
  expect(clients.map(({ id }) => id)).toEqual(["both", "supplier who buys", "unknown"]);
  // Two purchases refer to a supplier who is no longer on record. They are joined by name, without
  // regard to case or outer spaces, into one account with two documents.
  expect(suppliers.map(({ id, name, documents }) => [id, name, documents.length])).toEqual([
    ["unknown who sells", "unknown who sells", 1],
    ["legacy:rossi srl", "ROSSI SRL", 2],
    ["both", "both", 0],
    ["supplier who buys", "supplier who buys", 0],
    ["idle supplier", "idle supplier", 0],
  ]);
});

test("what a purchase from abroad comes to isn't counted again with its integration", () => {
  const purchase = { customerId: "muster", cycle: "passiva" } as const;
  const { suppliers } = accounts([{ id: "muster" }], [purchase, { ...purchase, type: "TD17", relatedInvoiceId: "f0" }]);
  // The turnover stays at 100 and not 200, though both documents are listed.
  expect(suppliers[0]).toMatchObject({ turnover: 100, documents: [{ id: "f0" }, { id: "f1" }] });
});

test("what is open counts only posted documents, a credit note without an invoice among them", () => {
  const posted = { customerId: "c", accountingMovementId: "m" };
  const { clients } = accounts(
    [{ id: "c", kind: "cliente" }],
    [
      { ...posted, dueDate: "2026-03-10" },
      { ...posted, dueDate: "2026-03-09" },
      { ...posted, type: "TD04", totale: 30.5, dueDate: "2026-01-01" },
      { customerId: "c", dueDate: "2026-01-01" },
    ],
  );
  // The turnover takes in the unposted invoice too: 100 + 100 + 100 - 30,50 = 269,50. What is open
  // doesn't: 60 left on f0, 100 on f1, less 30,50, gives 129,50. Only f1 is overdue, as f0 falls
  // due today and neither the credit note nor the unposted invoice counts.
  expect(clients[0]).toMatchObject({
    turnover: 269.5,
    settled: 40,
    residual: 129.5,
    overdue: 1,
    nextDue: { invoice: { id: "f1" }, dueDate: "2026-03-09" },
  });
});
