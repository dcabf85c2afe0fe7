/*
 * Tries the rules by which invoices are settled, on small books kept in memory. `archive` builds
 * them around invoice f1, already posted and with 1000 due, and `keeping` lets a test apply
 * services one after another, each seeing in `ledger.data` what the previous one left. Payments go
 * through `settleInvoice`; the settlement functions then tell what is paid, credited, open or
 * still free on a bank statement.
 */
import { expect, test } from "vitest";
import { settleInvoice } from "../../../main/services/accounting/payments";
import { postAccounting } from "../../../main/services/accounting/posting";
import {
  allocateCashDocuments,
  confirmedCashDocumentAllocation,
  invoiceResidual,
  listOpenInstallments,
  listSettledInvoices,
  settledAmounts,
} from "../../../main/services/accounting/settlement";
import type { AccountingMovement, BankMatch, CashLedgerDocument, Invoice } from "../../../shared/contracts";
import { accountant, books, invoice, keeping } from "../../support/books";

/**
 * Has no lines: it is there so that the "m1" of a posted invoice finds a movement. Without one the
 * collection is refused, as the case with "missing" shows.
 */
const posting = { id: "m1", companyId: "alfa", invoiceId: "f1", cause: "FATTURA_ATTIVA", lines: [] } as unknown;
const posted = (parts: Partial<Invoice> = {}) => invoice({ accountingMovementId: "m1", amountDue: 1000, ...parts });
const archive = (invoices: Invoice[], parts = {}) =>
  books({ invoices, movements: [posting as AccountingMovement], ...parts });
const collection = { invoiceId: "f1", date: "2026-04-01", amount: 400, accountCode: "100.001" };
/**
 * Amount zero and no movement unless a test gives them, so what a match adds is written in the
 * test itself.
 */
const settlement = (parts: Partial<BankMatch>) =>
  ({ invoiceId: "f1", status: "confermata", cashDocumentIds: [], amount: 0, ...parts }) as BankMatch;

test("an invoice is collected up to its residual, with a cent to spare", () => {
  const ledger = keeping(archive([posted()]));

  // The blanks around the note must be gone from the description.
  const movement = ledger.change(settleInvoice, { ...collection, note: " bonifico " });
  expect(movement).toMatchObject({
    sequenceNumber: 1,
    cause: "INCASSO_FATTURA",
    description: "Incasso fattura 1/2026 - bonifico",
    status: "validata",
    validatedByName: "Anna Bianchi",
    lines: [
      { accountCode: "100.001", debit: 400, credit: 0 },
      { accountCode: "120.001", debit: 0, credit: 400, customerId: "rossi" },
    ],
  });
  expect(() => ledger.change(settleInvoice, { ...collection, amount: 600.02 })).toThrow("(600,00\u00a0€)");
  // With 600 open, one cent too much is accepted and two are not. The residual then reads 0, not
  // -0.01.
  ledger.change(settleInvoice, { ...collection, amount: 600.01 });
  expect(invoiceResidual(ledger.data, ledger.data.invoices[0]!)).toBe(0);
  expect(() => ledger.change(settleInvoice, collection)).toThrow("gia completamente incassata");
  // The posting and two collections: the refused attempts left nothing behind.
  expect(ledger.data.movements).toHaveLength(3);
});

test("an instalment is settled only by movements that name it", () => {
  const installments = [
    { id: "f1-rata-1", dueDate: "2026-04-30", amount: 500 },
    { id: "f1-rata-2", dueDate: "2026-05-31", amount: 500 },
  ];
  const ledger = keeping(archive([posted({ installments })]));
  const second = { ...collection, installmentId: "f1-rata-2" };

  expect(ledger.change(settleInvoice, { ...second, amount: 300 }).description).toBe(
    "Incasso fattura 1/2026 - rata scad. 2026-05-31",
  );
  ledger.change(settleInvoice, { ...collection, amount: 100 });
  // The 100 that names no instalment lowers the first, from 500 to 400. The second loses just the
  // 300 that named it and keeps 200.
  expect(listOpenInstallments(ledger.data, ledger.data.invoices[0]!)).toMatchObject([{ open: 400 }, { open: 200 }]);
  expect(() => ledger.change(settleInvoice, { ...second, amount: 200.02 })).toThrow("residuo della rata (200,00");
  ledger.change(settleInvoice, { ...second, amount: 200 });
  expect(() => ledger.change(settleInvoice, { ...second, amount: 1 })).toThrow("gia saldata");
});

test("what closes an invoice moves the account that it was posted on, not today's", () => {
  const note = invoice({ id: "n1", type: "TD04", relatedInvoiceId: "f1", sdiState: "in_coda" });
  const ledger = keeping(books({ invoices: [invoice(), note] }));
  ledger.change(postAccounting, { invoiceId: "f1" });
  // Changed after f1 was posted on 120.001, so a service that read the company's current default
  // would now answer 120.002.
  ledger.change((draft) => Object.assign(draft.companies[0]!, { defaultCustomerAccount: "120.002" }), {});

  const movements = [
    ledger.change(settleInvoice, collection),
    ledger.change(postAccounting, { invoiceId: "n1" }),
    ledger.change(postAccounting, { invoiceId: "f1" }),
  ];
  // The customer's line of each of the three movements, the last of them from asking to post f1
  // again.
  const accounts = movements.flatMap(({ lines }) => lines.filter(({ customerId }) => customerId));
  expect(accounts.map(({ accountCode }) => accountCode)).toEqual(["120.001", "120.001", "120.001"]);
});

test("what cannot be settled is refused", () => {
  // Message, changes to the request, changes to the invoice. 0.004 is above zero but comes to no
  // cents, and NaN would slip past a plain `amount <= 0`, which is false for it.
  const cases: [string, Partial<typeof collection>, Partial<Invoice>?][] = [
    ["Indica la data", { date: "" }],
    ["non e valida", { date: "2026-02-30" }],
    ["maggiore di zero", { amount: 0.004 }],
    ["maggiore di zero", { amount: Number.NaN }],
    ["Seleziona il conto", { accountCode: " " }],
    ["Registra prima la fattura", {}, { accountingMovementId: "missing" }],
    ["nota di credito", {}, { type: "TD04", relatedInvoiceId: "f0" }],
    ["(2026-03-10)", { date: "2026-03-09" }],
    ["999.999 non esiste", { accountCode: "999.999" }],
    ["conto finanziario", { accountCode: "220.001" }],
  ];
  for (const [message, request, parts] of cases) {
    // New books for each case; the messages are fragments, since `toThrow` looks for a part of the
    // text.
    const ledger = keeping(archive([posted(parts)]));
    expect(() => ledger.change(settleInvoice, { ...collection, ...request }), message).toThrow(message);
  }
});

test("credit notes and reconciliations without a movement settle an invoice too", () => {
  const creditNote = (parts: Partial<Invoice>) =>
    invoice({ id: "n1", type: "TD04", relatedInvoiceId: "f1", amountDue: 200, sdiState: "in_coda", ...parts });
  const settled = (note: Partial<Invoice>, settlements: Partial<BankMatch>[] = []) =>
    settledAmounts(archive([posted(), creditNote(note)], { studioSettlements: settlements.map(settlement) }), "f1");

  // A note that is merely queued credits nothing. Below, delivery or posting is enough to make it
  // count, and archiving cancels even a posted one.
  expect(settled({})).toMatchObject({ paid: 0, credited: 0 });
  expect(settled({ sdiState: "consegnata" })).toMatchObject({ paid: 0, credited: 200 });
  expect(settled({ accountingMovementId: "m9" })).toMatchObject({ paid: 0, credited: 200 });
  expect(settled({ accountingMovementId: "m9", state: "archiviata" })).toMatchObject({ paid: 0, credited: 0 });
  // The match whose movement can't be found counts like the one without any: 50 and 70 make 120.
  expect(settled({}, [{ amount: 50 }, { amount: 70, accountingMovementId: "gone" }])).toMatchObject({ paid: 120 });

  const ledger = keeping(archive([posted()]));
  const movement = ledger.change(settleInvoice, collection);
  const reconciled = {
    ...ledger.data,
    studioSettlements: [settlement({ accountingMovementId: movement.id, amount: 400 })],
  };
  // Here the movement exists and already counts, so the match must not add its 400 again.
  expect(settledAmounts(reconciled, "f1").paid).toBe(400);
});

test("what is settled is told to whoever sees invoices, and only what is new of it", () => {
  const creditNote = invoice({ id: "n1", type: "TD04", relatedInvoiceId: "f2", sdiState: "inviata" });
  const ledger = keeping(archive([posted(), posted({ id: "f2" }), posted({ id: "f3" }), creditNote]));
  ledger.change(settleInvoice, collection);
  const before = listSettledInvoices(ledger.data, accountant);
  expect(before).toEqual([
    { id: "f1", companyId: "alfa", paid: 400, credited: 0, installments: {}, lastPaidOn: "2026-04-01" },
    { id: "f2", companyId: "alfa", paid: 0, credited: 1220, installments: {} },
  ]);

  ledger.change(settleInvoice, { ...collection, invoiceId: "f3" });
  const after = listSettledInvoices(ledger.data, accountant);
  // `includes` compares by identity: entries that didn't change must be the very same objects as
  // before, and f3 alone is new.
  expect(after.map((settled) => before.includes(settled))).toEqual([true, true, false]);
});

test("bank statements are used in their order and never beyond what is free", () => {
  const document = (id: string, total: number) => ({ id, total }) as CashLedgerDocument;
  const data = books({
    studioSettlements: [
      settlement({ cashDocumentIds: ["a"], amount: 40 }),
      settlement({ cashDocumentIds: ["a", "b"], amount: 500 }),
      settlement({ cashDocumentIds: ["c", "d"], amount: 30, allocations: [{ cashDocumentId: "c", amount: 30 }] }),
    ],
  });

  // The 500 shared by a and b has no split, so it counts for neither; c and d follow the split
  // that is given.
  expect(["a", "b", "c", "d"].map((id) => confirmedCashDocumentAllocation(data, id))).toEqual([40, 0, 30, 0]);
  // Of a's 100, 40 are used and 60 free, and b gives the other 90. Its total is negative and
  // counts by its size.
  expect(allocateCashDocuments(data, [document("a", 100), document("b", -200)], 150)).toEqual([
    { cashDocumentId: "a", amount: 60 },
    { cashDocumentId: "b", amount: 90 },
  ]);
  // One cent short is let through, two are refused with the missing amount in the message.
  expect(allocateCashDocuments(data, [document("b", 99.99)], 100)).toHaveLength(1);
  expect(() => allocateCashDocuments(data, [document("b", 99.98)], 100)).toThrow("0,02\u00a0€");
});
