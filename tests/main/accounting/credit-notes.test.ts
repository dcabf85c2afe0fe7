/*
 * Checks how credit notes act on what is open of an invoice, on collections and on refunds. Most
 * tests post and settle on a ledger and then compute the position of a party twice: openOf adds up
 * residuals, accountOf reads the journal, and both must agree. Above zero something is still to be
 * settled, below zero money is to be paid back. settleInvoice takes a positive amount in both
 * cases, so the order of postings and settlements decides what a request means.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { Random } from "../../../bench/random";
import { settleInvoice } from "../../../main/services/accounting/payments";
import { postAccounting } from "../../../main/services/accounting/posting";
import { reverseMovement } from "../../../main/services/accounting/reversals";
import { invoiceResidual } from "../../../main/services/accounting/settlement";
import { companyIssues } from "../../../main/services/checks/report";
import { createInvoice } from "../../../main/services/invoicing/invoices";
import { recordOutcome } from "../../../main/services/pec/outcomes";
import { companyAging } from "../../../main/services/studio/aging";
import { confirmStudioReconciliationBatch } from "../../../main/services/studio/bank-matches";
import { companyReconciliation } from "../../../main/services/studio/reconciliation";
import type { Invoice, InvoiceCycle, Snapshot } from "../../../shared/contracts";
import { roundMoney, sumMoney } from "../../../shared/money";
import { books, invoice, keeping } from "../../support/books";
import { business } from "../../support/business";

// Everything of the year has come to pass.
beforeEach(() => {
  vi.useFakeTimers({ toFake: ["Date"], now: new Date("2027-12-31T09:00:00Z") });
  // Restores the real clock after each test, since Vitest calls what beforeEach returns as its
  // cleanup.
  return () => vi.useRealTimers();
});

const customers = ["rossi", "verdi"].map((id) => ({ id, companyId: "alfa", denominazione: id }));

/** A note over a part of what an invoice of 1.220,00 euro charged. */
function note(id: string, totale: number, parts: Partial<Invoice> = {}): Invoice {
  const imponibile = totale / 1.22;
  const lines = [{ id: `${id}-1`, description: "Storno", quantity: 1, unitPrice: imponibile, vatRate: 22 }];
  const amounts = { lines, imponibile, imposta: totale - imponibile, totale, amountDue: totale };
  return invoice({ id, number: id, type: "TD04", relatedInvoiceId: "f1", ...amounts, ...parts });
}

/** What the journal has on the account of a party, as the party's debt for sales and as ours for purchases. */
function accountOf({ movements }: Snapshot, party: string, cycle: InvoiceCycle): number {
  const lines = movements.flatMap((movement) => movement.lines).filter(({ customerId }) => customerId === party);
  // The sign follows the cycle, so an unsettled amount is positive for sales and for purchases.
  // Adding 0 turns -0 into 0 for the strict comparisons.
  return sumMoney(lines, ({ debit, credit }) => (cycle === "attiva" ? debit - credit : credit - debit)) + 0;
}

/**
 * Counts what is posted, and refused invoices even if their posting is gone, because money
 * collected on them is still owed. Sales and purchases are added with the same sign here, so the
 * data passed in should hold one cycle at a time for a party.
 */
function openOf(data: Snapshot, party: string): number {
  const invoices = data.invoices.filter(({ customerId, accountingMovementId, sdiState }) => {
    return customerId === party && (accountingMovementId || sdiState === "scartata");
  });
  return sumMoney(invoices, (one) => invoiceResidual(data, one)) + 0;
}

type Step = [step: "post" | "settle", id: string, amount?: number];

test("what is open of a party is the balance of its account, whatever notes, collections and refunds come", () => {
  // Each step ends with what must be open after it. In the second case 1220 is posted and paid,
  // the note of 610 brings -610, a refund of 400 leaves -210 and one of 210 closes it. In the
  // third, 1220 - 500 - 610 - 610 gives -500, just the part payment. Postings carry an amount of 0
  // that is not used.
  const cases: [name: string, notes: Invoice[], steps: [...Step, open: number][]][] = [
    [
      "a note on an unpaid invoice lowers what is to be paid",
      [note("n1", 488)],
      [
        ["post", "f1", 0, 1220],
        ["post", "n1", 0, 732],
        ["settle", "f1", 732, 0],
      ],
    ],
    [
      "a note on a paid invoice leaves its amount to be paid back",
      [note("n1", 610)],
      [
        ["post", "f1", 0, 1220],
        ["settle", "f1", 1220, 0],
        ["post", "n1", 0, -610],
        ["settle", "f1", 400, -210],
        ["settle", "f1", 210, 0],
      ],
    ],
    [
      "a whole note on a part payment leaves the payment to be paid back",
      [note("n1", 610), note("n2", 610)],
      [
        ["post", "f1", 0, 1220],
        ["settle", "f1", 500, 720],
        ["post", "n1", 0, 110],
        ["post", "n2", 0, -500],
        ["settle", "f1", 500, 0],
      ],
    ],
    [
      "a note without an invoice is owed by itself",
      [note("n1", 122, { relatedInvoiceId: undefined })],
      [
        ["post", "n1", 0, -122],
        ["post", "f1", 0, 1098],
        ["settle", "n1", 122, 1220],
      ],
    ],
  ];
  for (const cycle of ["attiva", "passiva"] as const) {
    for (const [name, notes, steps] of cases) {
      // Notes still in the queue do not count until they are posted, so each posting step changes
      // the open amount by itself.
      const unsent = notes.map((one) => ({ ...one, sdiState: "in_coda" as const }));
      const invoices = [invoice(), ...unsent].map((one) => ({ ...one, cycle }));
      const ledger = keeping(books({ customers, invoices }));
      for (const [step, invoiceId, amount = 0, open] of steps) {
        if (step === "post") ledger.change(postAccounting, { invoiceId });
        else ledger.change(settleInvoice, { invoiceId, date: "2026-04-01", amount, accountCode: "100.001" });
        expect([openOf(ledger.data, "rossi"), accountOf(ledger.data, "rossi", cycle)], name).toEqual([open, open]);
        const aging = companyAging(ledger.data, "alfa");
        const settledByAll = invoices.every(({ id }) => steps.some(([, posted]) => posted === id));
        const isPosted = ledger.data.invoices.every(({ accountingMovementId }) => accountingMovementId);
        // The aging total is compared only once all documents are posted. Before that only the
        // open amount and the account are held against the step.
        if (settledByAll && isPosted) {
          expect(cycle === "attiva" ? aging.receivablesTotal : aging.payablesTotal, name).toBe(open);
        }
      }
      // A refund is also a settlement, and the checks must not report it as more than the
      // residual.
      const wrong = companyIssues(ledger.data, "alfa").filter(({ title }) => title.includes("superiore al residuo"));
      expect(wrong, name).toEqual([]);
    }
  }
});

test("a refund is a movement of its own, never above what is owed and never before the note is posted", () => {
  const ledger = keeping(books({ invoices: [invoice(), note("n1", 610, { sdiState: "in_coda" })] }));
  const request = { invoiceId: "f1", date: "2026-04-01", amount: 1220, accountCode: "100.001" };
  ledger.change(postAccounting, { invoiceId: "f1" });
  ledger.change(settleInvoice, request);
  // Once delivered but not yet posted, the note makes itself known to settleInvoice: the refund is
  // refused and names the note that has to be posted first.
  ledger.change((draft) => Object.assign(draft.invoices[1]!, { sdiState: "consegnata" }), {});
  expect(() => ledger.change(settleInvoice, { ...request, amount: 610 })).toThrow("la nota di credito n1/2026");
  ledger.change(postAccounting, { invoiceId: "n1" });
  // With 610 owed, 610.02 is too much. The refund also has to be asked for on the original
  // invoice, not on the note linked to it.
  expect(() => ledger.change(settleInvoice, { ...request, amount: 610.02 })).toThrow("da rimborsare (610,00");
  expect(() => ledger.change(settleInvoice, { ...request, invoiceId: "n1", amount: 610 })).toThrow(
    "fattura di origine",
  );
  expect(companyReconciliation(ledger.data, "alfa")).toMatchObject([
    { title: "Rimborso non riconciliato 1/2026", direction: "uscita", amount: 610 },
  ]);

  // The lines run opposite to a collection: the customer's account is debited and the bank
  // credited, which closes the 610 that the note had left in credit.
  expect(ledger.change(settleInvoice, { ...request, amount: 610 })).toMatchObject({
    cause: "RIMBORSO_FATTURA",
    description: "Rimborso fattura 1/2026",
    lines: [
      { accountCode: "120.001", debit: 610, customerId: "rossi" },
      { accountCode: "100.001", credit: 610 },
    ],
  });
});

test("what was collected before a note can be entered after it, and is then to be paid back", () => {
  const statement = (id: string, date: string, direction: "entrata" | "uscita", total: number) => {
    return { id, companyId: "alfa", date, type: "estratto_conto" as const, direction, total, accountCode: "100.001" };
  };
  // The first two receipts predate the note and together make 1220, the full invoice. The late one
  // follows the note, and the last is the money going out again.
  const start = books({
    customers,
    invoices: [invoice(), note("n1", 610, { issueDate: "2026-05-20" })],
    cashLedgerDocuments: [
      statement("first", "2026-04-01", "entrata", 700),
      statement("second", "2026-04-20", "entrata", 520),
      statement("late", "2026-06-01", "entrata", 620),
      statement("refund", "2026-06-10", "uscita", 610),
    ],
  });
  const posted = keeping(start);
  // Both documents are posted before either branch begins, so each starts with 610 open. byHand
  // and byBank then go on from the same data without seeing each other's settlements.
  for (const invoiceId of ["f1", "n1"]) posted.change(postAccounting, { invoiceId });
  const balance = ({ data }: typeof posted) => [openOf(data, "rossi"), accountOf(data, "rossi", "attiva")];

  const byHand = keeping(posted.data);
  const request = { invoiceId: "f1", date: "2026-05-20", amount: 1220, accountCode: "100.001" };
  // On the day of the note itself 1220 is already too much. Only a date before the note allows the
  // full original amount to be collected.
  expect(() => byHand.change(settleInvoice, request)).toThrow("precedente alla nota di credito");
  // The dot stands for whatever space the currency format puts before the euro sign.
  expect(() => byHand.change(settleInvoice, { ...request, amount: 1220.02 })).toThrow(/\(610,00.€\)\.$/);
  // With 610 open this takes 1220 and leaves -610, as if the payment had been entered in its
  // proper order.
  byHand.change(settleInvoice, { ...request, date: "2026-04-01" });
  expect(balance(byHand)).toEqual([-610, -610]);
  byHand.change(settleInvoice, { ...request, date: "2026-06-10", amount: 610 });
  expect(balance(byHand)).toEqual([0, 0]);
  // An earlier date does not open the invoice again: its original 1220 is already collected in
  // full.
  expect(() => byHand.change(settleInvoice, { ...request, date: "2026-04-01", amount: 1 })).toThrow("completamente");

  const byBank = keeping(posted.data);
  const reconcile = (cashDocumentId: string, amount: number) =>
    byBank.change(confirmStudioReconciliationBatch, { allocations: [{ invoiceId: "f1", cashDocumentId, amount }] });
  // This receipt comes after the note, so it is measured against the 610 still open and not
  // against the original 1220.
  expect(() => reconcile("late", 620)).toThrow("superano il residuo");
  // Money going out does not fit as long as the customer still owes something.
  expect(() => reconcile("refund", 610)).toThrow("direzione");
  reconcile("first", 700);
  expect(balance(byBank)).toEqual([-90, -90]);
  // With 90 now to be paid back, a receipt dated after the note has the wrong direction. The
  // second statement below has the same direction but predates the note, so it is accepted and
  // brings the balance to -610.
  expect(() => reconcile("late", 1)).toThrow("direzione");
  reconcile("second", 520);
  reconcile("refund", 610);
  expect(balance(byBank)).toEqual([0, 0]);
});

test("the posting of a note is taken back unless it was refunded itself", () => {
  const notes = [note("n1", 122), note("n2", 61)].map((one) => ({ ...one, issueDate: "2026-05-20" }));
  const ledger = keeping(books({ invoices: [invoice(), ...notes] }));
  const request = { invoiceId: "f1", date: "2026-04-01", amount: 1220, accountCode: "100.001" };
  ledger.change(postAccounting, { invoiceId: "f1" });
  ledger.change(settleInvoice, request);
  ledger.change(postAccounting, { invoiceId: "n1" });
  const { id: movementId } = ledger.change(postAccounting, { invoiceId: "n2" });
  // The 183 covers both notes, 122 and 61. Taking back the second one now would leave only 122
  // owed against 183 refunded, so its reversal is refused.
  const { id: refundId } = ledger.change(settleInvoice, { ...request, amount: 183 });
  expect(() => ledger.change(reverseMovement, { movementId })).toThrow("n2/2026 e gia stata rimborsata");
  ledger.change(reverseMovement, { movementId: refundId });
  // This refund covers the first note alone, so the posting of the second can be taken back. The
  // account then has 1220 - 1220 - 122 + 122 = 0.
  ledger.change(settleInvoice, { ...request, amount: 122 });
  ledger.change(reverseMovement, { movementId });
  expect(accountOf(ledger.data, "rossi", "attiva")).toBe(0);
});

test("what was collected on a refused invoice can be paid back, or goes over to its replacement", () => {
  const ledger = keeping(books({ customers, invoices: [invoice()] }));
  const request = { invoiceId: "f1", date: "2026-04-01", amount: 500, accountCode: "100.001" };
  ledger.change(postAccounting, { invoiceId: "f1" });
  ledger.change(settleInvoice, request);
  ledger.change(recordOutcome, { invoiceId: "f1", outcome: "scartata" });
  expect([openOf(ledger.data, "rossi"), accountOf(ledger.data, "rossi", "attiva")]).toEqual([-500, -500]);
  // The same request that collected 500 now pays it back, because the refused invoice charges
  // nothing and stands at -500. A third time nothing is left in either direction.
  ledger.change(settleInvoice, request);
  expect([openOf(ledger.data, "rossi"), accountOf(ledger.data, "rossi", "attiva")]).toEqual([0, 0]);
  expect(() => ledger.change(settleInvoice, request)).toThrow("gia completamente incassata");
});

test("notes and collections follow the invoice that replaces a refused one, to another customer too", () => {
  // The replacement goes first to the same customer and then to another one, who must take over
  // notes and collections in full.
  for (const customerId of ["rossi", "verdi"]) {
    const ledger = keeping(books({ customers, invoices: [invoice(), note("n1", 488), note("n2", 122)] }));
    ledger.change(postAccounting, { invoiceId: "f1" });
    ledger.change(settleInvoice, { invoiceId: "f1", date: "2026-04-01", amount: 100, accountCode: "100.001" });
    ledger.change(postAccounting, { invoiceId: "n1" });
    ledger.change(recordOutcome, { invoiceId: "f1", outcome: "scartata" });
    // The currency format puts a no-break space before the euro sign, and a plain space would not
    // match.
    expect(ledger.data.sdiLogs[0]!.message).toContain("I 100,00\u00a0€ gia incassati");

    const { lines, issueDate, dueDate, type, paymentMode, paymentTerms } = invoice();
    const draft = { customerId, issueDate, dueDate, type, paymentMode, paymentTerms, lines };
    const { id } = ledger.change(createInvoice, { ...draft, replacesInvoiceId: "f1" });
    ledger.change((data) => Object.assign(data.invoices[0]!, { state: "consegnata", sdiState: "consegnata" }), {});
    ledger.change(postAccounting, { invoiceId: id });
    // Posted only after the replacement, though it was written for f1, so the link to the refused
    // invoice has to lead on to the new one.
    const { id: movementId } = ledger.change(postAccounting, { invoiceId: "n2" });
    for (const party of ["rossi", "verdi"]) {
      // The replacement charges 1220. Less the notes of 488 and 122 and the 100 collected, 510
      // stays open, and the other party has nothing on its account.
      const open = party === customerId ? 510 : 0;
      expect([openOf(ledger.data, party), accountOf(ledger.data, party, "attiva")]).toEqual([open, open]);
    }
    ledger.change(reverseMovement, { movementId });
    for (const party of ["rossi", "verdi"]) {
      // Without the posting of the second note its 122 comes back, and 510 becomes 632.
      expect(accountOf(ledger.data, party, "attiva")).toBe(party === customerId ? 632 : 0);
    }
    const credit = { ...draft, type: "TD04", relatedInvoiceId: id };
    // A further note may cover 1220 - 488 - 122 = 610. The reversed note still counts because the
    // document exists, while the 100 collected does not, since payments do not limit what can be
    // credited.
    expect(() => ledger.change(createInvoice, credit)).toThrow("Residuo rettificabile: 610,00");
  }
});

test("over a year of postings, payments and refunds in any order every party's account is what is open of it", () => {
  let refunds = 0;
  for (const seed of [1, 2, 3]) {
    const year = business(seed, 40);
    const invoices = year.invoices.map((one) => ({
      ...one,
      companyId: "alfa",
      // Before it is posted such a note counts nowhere.
      sdiState: one.type === "TD04" ? ("in_coda" as const) : one.sdiState,
    }));
    const random = new Random(seed);
    const parties = year.customers.map((party) => ({ ...party, companyId: "alfa" }));
    const ledger = keeping(books({ customers: parties, invoices }));
    for (let step = 0; step < 400; step++) {
      const { id: invoiceId, accountingMovementId } = random.pick(ledger.data.invoices);
      const one = ledger.data.invoices.find(({ id }) => id === invoiceId)!;
      const open = invoiceResidual(ledger.data, one);
      // An invoice drawn for the first time is only posted. Later draws settle it, and once
      // nothing is open the step does nothing.
      if (!accountingMovementId) ledger.change(postAccounting, { invoiceId });
      else if (open !== 0) {
        // Half of the time the whole amount, otherwise a third. A third of 0.01 would round to
        // nothing, so at least a cent is asked for.
        const amount = random.chance(0.5) ? Math.abs(open) : Math.max(0.01, roundMoney(Math.abs(open) / 3));
        ledger.change(settleInvoice, { invoiceId, date: "2027-01-10", amount, accountCode: "100.001" });
        // The sign was read before the settlement, so a negative amount means that this one paid
        // money back.
        if (open < 0) refunds += 1;
      }
    }
    for (const { id } of parties) {
      // Each cycle is passed to openOf separately, since it would add what is owed to a party to
      // what the party owes.
      const of = (cycle: InvoiceCycle) => ({
        ...ledger.data,
        invoices: ledger.data.invoices.filter((one) => one.cycle === cycle),
      });
      const booked = accountOf(ledger.data, id, "attiva");
      // The account mixes both cycles and is read as debit less credit, so open purchases are
      // taken from open sales.
      expect(booked).toBe(roundMoney(openOf(of("attiva"), id) - openOf(of("passiva"), id)));
    }
  }
  // Counted over all three seeds, so that the agreement is known to hold with refunds among the
  // steps and not just with payments.
  expect(refunds).toBeGreaterThan(5);
});
