/*
 * Reversals are tested by comparing everything the archive says about a company before a mistake,
 * after its reversal and after the right entry. `start` prepares the snapshot, `archiveOf` wraps
 * it so that each change advances the clock, and `figuresOf` gathers the figures to compare. The
 * table of mistakes feeds one shared test, which runs a second archive beside the first that never
 * saw the mistake. The later tests cover the order in which dependent entries must be reversed,
 * replaced invoices, cash documents and archives from before reversals were linked.
 */
import { expect, test, vi } from "vitest";
import { postDepreciation, upsertFixedAsset } from "../../../main/services/accounting/fixed-assets";
import { createAccountingMovement, updateAccountingMovement } from "../../../main/services/accounting/journal";
import { moveToNewCustomer, settleInvoice } from "../../../main/services/accounting/payments";
import { postAccounting, reversePosting } from "../../../main/services/accounting/posting";
import { reverseCashDocument, reverseMovement } from "../../../main/services/accounting/reversals";
import { listSettledInvoices } from "../../../main/services/accounting/settlement";
import { computeBalanceFromMovements } from "../../../main/services/balance/balance";
import { createCashLedgerDocument } from "../../../main/services/cash/ledger";
import { companyIssues } from "../../../main/services/checks/report";
import { onlyCompany } from "../../../main/services/common/company-scope";
import { companyAssetCosts } from "../../../main/services/management/asset-costs";
import { computeManagementSeries, refreshManagementSeries } from "../../../main/services/management/management";
import { confirmStudioReconciliation } from "../../../main/services/studio/bank-matches";
import { companyDeadlines } from "../../../main/services/studio/deadlines";
import { companyF24Items } from "../../../main/services/studio/f24";
import { confirmStudioF24Payment } from "../../../main/services/studio/f24-payments";
import { companyReconciliation } from "../../../main/services/studio/reconciliation";
import { companyVatPeriods } from "../../../main/services/taxes/periods";
import { computeVatRegisters } from "../../../main/services/vat/registers";
import { reading } from "../../../main/storage/draft";
import { migrateSnapshot } from "../../../main/storage/migration";
import type { CashLedgerDocument, CashLedgerPayload, Invoice, Scope, Snapshot } from "../../../shared/contracts";
import { standing } from "../../../shared/reversal";
import { keeping } from "../../support/books";
import { f24Row } from "../../support/f24";
import { firmOn, partner, unpaid } from "../../support/firm";

/**
 * The firm's archive is built for this day, and the collections and manual entries bear it as
 * their date.
 */
const day = "2026-07-15";

/** The archive of the firm, in which each step takes a minute. */
function archiveOf(start: Snapshot) {
  const archive = keeping(start);
  // Runs any service as the partner. Small inline functions go through it too, with undefined as
  // payload, when a test has to alter the draft directly.
  const change = <Payload, Result>(
    service: (draft: Snapshot, scope: Scope, payload: Payload) => Result,
    payload: Payload,
  ) => {
    // Moving the clock before each change gives successive records different times, so that they
    // can be told apart by age.
    vi.setSystemTime(Date.now() + 60_000);
    return archive.change(service, payload, partner);
  };
  // `figuresOf` also compares the stored series, so it is brought up to date before the first
  // figures are taken.
  change((draft) => refreshManagementSeries(draft, "alfa"), undefined);
  // The spread copies `data` as it is now; `read` goes back to the archive at each call and gives
  // the current state.
  return { ...archive, change, read: () => archive.data };
}

type Archive = ReturnType<typeof archiveOf>;

function postedInvoices({ invoices }: Snapshot): string[] {
  // An invoice counts as posted when it is linked to a movement. The empty array makes flatMap
  // drop the others.
  return invoices.flatMap(({ id, accountingMovementId }) => (accountingMovementId ? id : []));
}

/** All that is said of Alfa, without what tells one record from another. */
function figuresOf(data: Snapshot) {
  const alfa = onlyCompany("alfa");
  const { closingSteps, regimeControls, assets, liabilities, profitAndLoss } = computeBalanceFromMovements(
    data,
    alfa,
    2026,
  );
  // The list of movements is left out on purpose of comparison, since a reversal adds to it; what
  // is computed from it must agree. Ids that differ between two archives are reduced, as with the
  // documents, where only the presence of a movement counts.
  return {
    balance: { assets, liabilities, profitAndLoss },
    closing: [...closingSteps, ...regimeControls],
    vat: computeVatRegisters(data, alfa).map(({ date, registerType, taxable, vat }) => [
      date,
      registerType,
      taxable,
      vat,
    ]),
    settlements: companyVatPeriods(data, "alfa"),
    open: listSettledInvoices(data, alfa),
    posted: postedInvoices(data),
    costs: [...data.costRevenueItems, ...companyAssetCosts(data, "alfa")].map(({ category, amount }) => [
      category,
      amount,
    ]),
    series: [computeManagementSeries(data, alfa, 2026), data.managementSeries],
    assets: data.fixedAssets.map(({ description, accumulatedDepreciation, plan }) => [
      description,
      accumulatedDepreciation,
      ...plan.map(({ year, amount, status }) => [year, amount, status]),
    ]),
    documents: standing(data.cashLedgerDocuments).map(({ total, paymentStatus, movementId }) => [
      total,
      paymentStatus,
      movementId !== undefined,
    ]),
    f24: companyF24Items(data, "alfa").map(({ title, amount, status, paidAt }) => [title, amount, status, paidAt]),
    deadlines: companyDeadlines(data, "alfa").map(({ id, amount, status }) => [id, amount, status]),
    bank: companyReconciliation(data, "alfa").map(({ type, amount, status, matchedAmount }) => [
      type,
      amount,
      status,
      matchedAmount,
    ]),
    issues: companyIssues(data, "alfa").map(({ title, detail }) => [title, detail]),
  };
}

/**
 * Paid at once, so it is entered together with its movement. The forms below take over whatever
 * they do not replace, including `pagato`.
 */
const receipt: CashLedgerPayload = {
  date: "2026-07-03",
  type: "ricevuta",
  direction: "uscita",
  subjectName: "Cartoleria",
  category: "Cancelleria",
  description: "Carta",
  amount: 50,
  vatRate: 22,
  paymentStatus: "pagato",
  accountCode: "610.001",
  deductible: "si",
};

/**
 * One row of 300 for withholdings. The tests replace `rows` as a whole, because a spread does not
 * merge arrays.
 */
const form: CashLedgerPayload = {
  ...receipt,
  date: "2026-07-10",
  type: "f24",
  subjectName: "Agenzia delle Entrate",
  category: "F24 ritenute",
  description: "Ritenute di giugno",
  rows: [f24Row("ritenute 2026-07", 300, { accountCode: "260.010" })],
  vatRate: 0,
  deductible: "no",
  attachmentName: "quietanza.pdf",
  f24DocumentType: "quietanza_addebito",
  f24Protocol: "P1",
  f24PaymentOutcome: "positivo",
};

/**
 * The bank line that the matching tests use by its id `s1`. Its 1220 equals a whole collection.
 */
const statement = {
  id: "s1",
  companyId: "alfa",
  date: "2026-07-10",
  type: "estratto_conto",
  direction: "entrata",
  subjectName: "Banca",
  amount: 1220,
  vatRate: 0,
  total: 1220,
  accountCode: "100.001",
  attachmentName: "conto.pdf",
  paymentStatus: "pagato",
  risk: { level: "verde", message: "", reasons: [] },
} as unknown as CashLedgerDocument;

/**
 * `invoiceId` ties the asset to the June purchase, the same invoice that `postPurchase` enters, so
 * posting and asset can affect each other.
 */
const server = {
  description: "Server",
  category: "hardware",
  purchaseDate: "2026-06-20",
  invoiceId: "alfa-passiva-6",
  historicalCost: 400,
  depreciationRate: 25,
  depreciationStartDate: "2026-06-20",
  assetAccountCode: "150.230",
  depreciationAccountCode: "660.001",
  fundAccountCode: "250.900",
  status: "attivo",
} as const;

const collection = { date: day, amount: 1220, accountCode: "100.001" };
/**
 * The same amount goes on both sides, so the entry balances whatever the test passes.
 */
const manual = (amount: number) => ({
  date: day,
  cause: "GIRO",
  description: "Giroconto",
  lines: [
    { accountCode: "100.001", description: "", debit: amount, credit: 0 },
    { accountCode: "610.001", description: "", debit: 0, credit: amount },
  ],
});

/** The sales of June and July are not collected, the purchases of June not paid and not posted. */
function start(): Snapshot {
  const archive = unpaid(firmOn(day), "alfa-attiva-6", "alfa-attiva-7", "alfa-passiva-6");
  const installments = [
    { id: "r1", dueDate: "2026-07-10", amount: 600 },
    { id: "r2", dueDate: "2026-08-10", amount: 620 },
  ];
  // Read before the movements are filtered, because the link is what tells which movement belongs
  // to the purchase.
  const posting = archive.invoices.find(({ id }) => id === "alfa-passiva-6")!.accountingMovementId;
  return {
    ...archive,
    cashLedgerDocuments: [statement],
    movements: archive.movements.filter(({ id }) => id !== posting),
    invoices: archive.invoices.map((invoice): Invoice => {
      // 600 + 620 is again 1220, so the instalments cover the sale.
      if (invoice.id === "alfa-attiva-6") return { ...invoice, installments };
      if (invoice.id !== "alfa-passiva-6") return invoice;
      // The link goes along with its movement; otherwise the invoice would still count as posted
      // in `postedInvoices`.
      const { accountingMovementId: _, ...unposted } = invoice;
      return unposted;
    }),
  };
}

/**
 * Returns a function shaped like a service, so that the account on the purchase is changed through
 * `change` as well.
 */
const classify = (accountCode: string) => (draft: Snapshot) => {
  draft.invoices.find(({ id }) => id === "alfa-passiva-6")!.lines[0]!.accountCode = accountCode;
};
const postPurchase = (archive: Archive) => archive.change(postAccounting, { invoiceId: "alfa-passiva-6" });
/**
 * Deadline ids are made up of the kind of tax, the company and the month, and have to agree with
 * the rows of the forms: `ritenute 2026-07` here, `iva 2026-06` below.
 */
const itemId = "f24-deadline-ritenute-alfa-2026-07";
const vatItemId = "f24-deadline-f24-iva-alfa-2026-06";

/**
 * `before` sets the scene for both archives, `wrong` runs on one only, and `right` runs on both
 * after the reversal. Without `right` the case ends with the mistake undone.
 */
interface Mistake {
  before?: (archive: Archive) => void;
  /** Answers with the movement that is to be taken back. */
  wrong: (archive: Archive) => { id?: string; movementId?: string };
  right?: (archive: Archive) => void;
}

/**
 * The keys become the names of the tests, and a later test also picks an entry by its key.
 */
const mistakes: Record<string, Mistake> = {
  "a purchase on the wrong account": {
    wrong: (archive) => {
      archive.change(classify("640.001"), undefined);
      return postPurchase(archive);
    },
    // The account is set again here, so the case does not count on the reversal to restore the
    // invoice line.
    right: (archive) => {
      archive.change(classify("610.001"), undefined);
      postPurchase(archive);
    },
  },
  "the posting of a purchase from which an asset was booked": {
    // The asset exists before the posting, so it belongs to the untouched figures and must survive
    // the reversal.
    before: (archive) => archive.change(upsertFixedAsset, server),
    wrong: postPurchase,
    right: postPurchase,
  },
  "a collection on the wrong invoice": {
    wrong: (archive) => archive.change(settleInvoice, { ...collection, invoiceId: "alfa-attiva-7" }),
    right: (archive) => archive.change(settleInvoice, { ...collection, invoiceId: "alfa-attiva-6" }),
  },
  "a collection on the wrong instalment": {
    // 600 on the second instalment leaves 20 of its 620 open, whereas on the first it settles the
    // whole.
    wrong: (archive) =>
      archive.change(settleInvoice, { ...collection, invoiceId: "alfa-attiva-6", installmentId: "r2", amount: 600 }),
    right: (archive) =>
      archive.change(settleInvoice, { ...collection, invoiceId: "alfa-attiva-6", installmentId: "r1", amount: 600 }),
  },
  "a refund of the wrong amount": {
    // The sale is collected in full and then credited in full, so 1220 is owed back. The refund
    // goes through the same `settleInvoice` on the sale.
    before: (archive) => {
      archive.change(settleInvoice, { ...collection, invoiceId: "alfa-attiva-7" });
      archive.change((draft) => {
        const sale = reading(draft.invoices).find(({ id }) => id === "alfa-attiva-7")!;
        // The note must not inherit the link of the sale, or it would pass for posted already.
        const { accountingMovementId: _, ...note } = sale;
        draft.invoices.unshift({ ...note, id: "note", number: "N1", type: "TD04", relatedInvoiceId: sale.id });
      }, undefined);
      archive.change(postAccounting, { invoiceId: "note" });
    },
    wrong: (archive) => archive.change(settleInvoice, { ...collection, invoiceId: "alfa-attiva-7", amount: 122 }),
    right: (archive) => archive.change(settleInvoice, { ...collection, invoiceId: "alfa-attiva-7" }),
  },
  "a bank movement on the wrong invoice": {
    wrong: (archive) => {
      const request = { invoiceId: "alfa-attiva-7", cashDocumentIds: ["s1"], amount: 1220 };
      // Confirming a match does not answer with a movement, so its id is wrapped in the shape that
      // `Mistake` expects.
      return { id: archive.change(confirmStudioReconciliation, request).accountingMovementId };
    },
    right: (archive) => {
      const request = { invoiceId: "alfa-attiva-6", cashDocumentIds: ["s1"], amount: 1220 };
      archive.change(confirmStudioReconciliation, request);
    },
  },
  "5,000 for 50 on a receipt": {
    // The answer is a document, which has an id of its own besides `movementId`.
    wrong: (archive) => archive.change(createCashLedgerDocument, { ...receipt, amount: 5000 }),
    right: (archive) => archive.change(createCashLedgerDocument, receipt),
  },
  "an F24 that was entered as paid for the VAT of another month": {
    // The form counts as paid from the start, for May here and for June below, so its reversal has
    // to reopen the right month.
    wrong: (archive) => archive.change(createCashLedgerDocument, { ...form, rows: [f24Row("iva 2026-05", 132)] }),
    right: (archive) => archive.change(createCashLedgerDocument, { ...form, rows: [f24Row("iva 2026-06", 132)] }),
  },
  "the confirmed payment of an F24": {
    before: (archive) =>
      archive.change(createCashLedgerDocument, { ...form, paymentStatus: "non_pagato", dueDate: "2026-07-16" }),
    wrong: (archive) => {
      archive.change(confirmStudioF24Payment, { itemId, paidAt: "2026-07-11" });
      // The movement is taken from the head of the list, where the latest one stands.
      return archive.read().movements[0]!;
    },
    // Paid a day later than in the mistake, so a payment date left over from the 11th would show
    // in the figures.
    right: (archive) => archive.change(confirmStudioF24Payment, { itemId, paidAt: "2026-07-12" }),
  },
  "the confirmed rest of a VAT that was paid in part": {
    // The June VAT is paid in two parts: 100 is confirmed here, then a form for the other 32 is
    // entered and left open.
    before: (archive) => {
      const june = { ...form, paymentStatus: "non_pagato", dueDate: "2026-07-16" } as const;
      archive.change(createCashLedgerDocument, { ...june, rows: [f24Row("iva 2026-06", 100)] });
      archive.change(confirmStudioF24Payment, { itemId: vatItemId, paidAt: "2026-07-11" });
      archive.change(createCashLedgerDocument, { ...june, rows: [f24Row("iva 2026-06", 32)] });
    },
    // The same deadline id now stands for the rest, and taking this payment back must leave the
    // earlier 100 paid.
    wrong: (archive) => {
      archive.change(confirmStudioF24Payment, { itemId: vatItemId, paidAt: "2026-07-11" });
      return archive.read().movements[0]!;
    },
    right: (archive) => archive.change(confirmStudioF24Payment, { itemId: vatItemId, paidAt: "2026-07-12" }),
  },
  "a share of depreciation": {
    // The purchase is posted before the asset is booked, and the share of depreciation needs the
    // id of that asset.
    before: (archive) => {
      postPurchase(archive);
      archive.change(upsertFixedAsset, server);
    },
    wrong: (archive) => archive.change(postDepreciation, { assetId: archive.read().fixedAssets[0]!.id, year: 2026 }),
  },
  "an asset that is none": {
    before: postPurchase,
    // The cost is corrected from 400 to 300 before the reversal. The untouched figures hold no
    // asset, so taking back the latest movement must remove it altogether and not just return to
    // 400.
    wrong: (archive) => {
      archive.change(upsertFixedAsset, server);
      const { id } = archive.read().fixedAssets[0]!;
      archive.change(upsertFixedAsset, { ...server, id, historicalCost: 300 });
      return archive.read().movements[0]!;
    },
  },
  "an entry by hand": {
    wrong: (archive) => archive.change(createAccountingMovement, { ...manual(5000), companyId: "alfa" }),
    right: (archive) => archive.change(createAccountingMovement, { ...manual(50), companyId: "alfa" }),
  },
};

test.each(Object.entries(mistakes))("%s is as if it had never been", (_name, { before, wrong, right }) => {
  const prepared = archiveOf(start());
  before?.(prepared);
  // Both archives start from the same prepared state, so any later difference can come only from
  // the mistake or its reversal.
  const [archive, clean] = [archiveOf(prepared.read()), archiveOf(prepared.read())];
  // Taken before the mistake is made, as the measure for the state after the reversal.
  const untouched = figuresOf(archive.read());

  const made = wrong(archive);
  // The movement id has to be tried first: for a cash document, `id` would name the document.
  const movementId = made.movementId ?? made.id!;
  // If the mistake did not show in the figures, finding them unchanged after the reversal would
  // prove nothing.
  expect(figuresOf(archive.read())).not.toEqual(untouched);
  // The reversal bears the date of the movement it takes back, so both fall in the same period and
  // cancel out there.
  const opposite = archive.change(reverseMovement, { movementId });
  expect(opposite).toMatchObject({
    reverses: movementId,
    date: archive.read().movements.find(({ id }) => id === movementId)!.date,
  });
  expect(figuresOf(archive.read())).toEqual(untouched);
  // Opened the next day, the archive says the same.
  expect(postedInvoices(migrateSnapshot(archive.read()))).toEqual(postedInvoices(archive.read()));

  // The right entry must work on what the reversal left behind just as it does on an archive
  // without the mistake.
  right?.(archive);
  right?.(clean);
  expect(figuresOf(archive.read())).toEqual(figuresOf(clean.read()));

  // A movement is reversed once, and a reversal not at all; to undo one, the entry is made again.
  expect(() => archive.change(reverseMovement, { movementId })).toThrow("gia stornata");
  expect(() => archive.change(reverseMovement, { movementId: opposite.id })).toThrow("Uno storno non si storna");
});

test("what others rest on is named, and goes after them", () => {
  const archive = archiveOf(start());
  const posting = postPurchase(archive);
  const payment = { ...collection, invoiceId: "alfa-passiva-6", amount: 100 };
  const settled = archive.change(settleInvoice, payment);
  // The message has to identify the payment by number, date and amount, with a no-break space
  // before the euro sign.
  const named = `n. ${settled.sequenceNumber} del 15/7/2026 (100,00\u00a0€)`;
  expect(() => archive.change(reverseMovement, { movementId: posting.id })).toThrow(
    `Sulla fattura 6/2026 risultano pagamenti: storna prima la registrazione ${named}, poi riprova.`,
  );
  // The payment goes first and the posting after it; the other way round was refused just above.
  archive.change(reverseMovement, { movementId: settled.id });
  archive.change(reverseMovement, { movementId: posting.id });

  const { id: assetId } = archive.change(upsertFixedAsset, server);
  postPurchase(archive);
  // Read from the head of the list rather than from the answer of `postPurchase`; this is the
  // movement whose reversal leaves no asset.
  const purchase = archive.read().movements[0]!;
  const share = archive.change(postDepreciation, { assetId, year: 2026 });
  // The share of depreciation rests on the asset, so it has to be taken back before the movement
  // below it.
  expect(() => archive.change(reverseMovement, { movementId: purchase.id })).toThrow("quote di ammortamento");
  archive.change(reverseMovement, { movementId: share.id });
  archive.change(reverseMovement, { movementId: purchase.id });
  expect(archive.read().fixedAssets).toEqual([]);

  const entry = archive.change(createAccountingMovement, { ...manual(50), companyId: "alfa" });
  archive.change(reverseMovement, { movementId: entry.id });
  // A reversed entry can no longer be rewritten, even as a manual one, since its opposite would
  // then no longer match it.
  expect(() => archive.change(updateAccountingMovement, { ...manual(60), movementId: entry.id })).toThrow("stornata");
});

test("a collection that went over to another customer with a replaced invoice leaves nothing with either", () => {
  const archive = archiveOf(start());
  const customers = ["alfa-cliente", "alfa-fornitore"];
  // Debits less credits over the lines that bear each customer: a posted sale adds to the balance
  // and a collection takes away.
  const balances = () =>
    customers.map((customer) =>
      archive
        .read()
        .movements.flatMap(({ lines }) => lines.filter(({ customerId }) => customerId === customer))
        .reduce((sum, { debit, credit }) => sum + debit - credit, 0),
    );
  const find = (draft: Snapshot) => draft.invoices.find(({ id }) => id === "alfa-attiva-7")!;
  // Plays through a rejected invoice: its posting is reversed, the invoice is archived as
  // rejected, and a replacement for the other customer is put in front.
  const refuse = (target: Archive) => {
    target.change((draft) => reversePosting(draft, partner, find(draft)), undefined);
    target.change((draft) => {
      Object.assign(find(draft), { state: "archiviata", sdiState: "scartata" });
      const replacement = { ...reading(find(draft)), id: "new", replacesInvoiceId: "alfa-attiva-7" };
      draft.invoices.unshift({ ...replacement, customerId: "alfa-fornitore", sdiState: "in_coda" });
      // Needs the replacement to be in the draft already, and finds it at index 0 because of the
      // unshift.
      moveToNewCustomer(draft, partner, reading(draft.invoices[0]!));
    }, undefined);
  };
  const before = balances();
  const { id: movementId } = archive.change(settleInvoice, { ...collection, invoiceId: "alfa-attiva-7" });
  refuse(archive);
  // The old customer loses only the posted 1220, since the collection has left. The new one has
  // the collection of 1220 in credit, while its replacement is not posted yet.
  expect(balances()).toEqual([before[0]! - 1220, before[1]! - 1220]);
  archive.change(reverseMovement, { movementId });
  // Reversing the collection by its first id must also reach the new customer: that balance
  // returns to where it began, and the old one does not move again.
  expect(balances()).toEqual([before[0]! - 1220, before[1]!]);
});

test("a document is taken back by whoever enters documents, with or without a movement", () => {
  const archive = archiveOf(start());
  const untouched = figuresOf(archive.read());
  // Three kinds: a paid receipt, a form still to be paid and a bank statement.
  const documents = [
    archive.change(createCashLedgerDocument, receipt),
    archive.change(createCashLedgerDocument, { ...form, paymentStatus: "non_pagato", dueDate: "2026-07-16" }),
    archive.change(createCashLedgerDocument, { ...form, type: "estratto_conto", amount: 80 }),
  ];
  for (const { id: documentId } of documents) archive.change(reverseCashDocument, { documentId });
  expect(figuresOf(archive.read())).toEqual(untouched);
  expect(() => archive.change(reverseCashDocument, { documentId: documents[0]!.id })).toThrow("gia stornato");

  // A fresh archive in which the form was entered unpaid and then confirmed as paid, so that a
  // payment movement now hangs on it.
  const confirmed = archiveOf(start());
  mistakes["the confirmed payment of an F24"]!.before!(confirmed);
  const { id: movementId } = mistakes["the confirmed payment of an F24"]!.wrong(confirmed);
  const form24 = confirmed.read().cashLedgerDocuments[0]!;
  // This clerk may manage cash documents but not the accounts, which is not enough once a payment
  // has been booked.
  const clerk = { ...partner, permissionCodes: ["cash:manage"] } satisfies Scope;
  const byClerk = (draft: Snapshot) => reverseCashDocument(draft, clerk, { documentId: form24.id });
  expect(() => confirmed.change(byClerk, undefined)).toThrow("solo chi tiene la contabilita");
  const { reversedBy } = confirmed.change(reverseCashDocument, { documentId: form24.id });
  // The document names its reversal, and that reversal in turn names the payment movement, so both
  // ends of the link are checked.
  expect(confirmed.read().movements[0]).toMatchObject({ id: reversedBy, reverses: movementId });

  // A match of 20 out of 1220 is enough to hold the statement in place.
  const request = { invoiceId: "alfa-attiva-7", cashDocumentIds: ["s1"], amount: 20 };
  archive.change(confirmStudioReconciliation, request);
  expect(() => archive.change(reverseCashDocument, { documentId: "s1" })).toThrow("gia abbinato a fatture");
});

test("older archives: a posting that was made twice leaves one, and reversals learn what they took back", () => {
  const archive = archiveOf(start());
  const first = postPurchase(archive);
  // Removing the link lets the same purchase be posted again, which gives the archive two postings
  // for one invoice.
  archive.change(
    (draft) => delete draft.invoices.find(({ id }) => id === "alfa-passiva-6")!.accountingMovementId,
    undefined,
  );
  const second = postPurchase(archive);
  archive.change(reverseMovement, { movementId: second.id });
  const purchase = ({ invoices }: Snapshot) => invoices.find(({ id }) => id === "alfa-passiva-6");
  // With the second posting gone, the invoice falls back to the first, which still stands; only
  // when that is reversed too does the link disappear.
  expect(purchase(archive.read())?.accountingMovementId).toBe(first.id);
  archive.change(reverseMovement, { movementId: first.id });
  expect(purchase(archive.read())?.accountingMovementId).toBeUndefined();

  const reversal = archive.change(reverseMovement, { movementId: archive.read().invoices[0]!.accountingMovementId! });
  // Takes the newest movement, which is the reversal, and the one it reversed, and shows how each
  // refers to the other.
  const links = ({ movements }: Snapshot) =>
    movements
      .slice(0, 1)
      .concat(movements.filter(({ id }) => id === reversal.reverses))
      .map(({ reverses, reversedBy }) => [reverses, reversedBy]);
  // Drops both references from every movement, as in an archive that never stored them; migration
  // has to find the pair again from the rest.
  const movements = archive.read().movements.map(({ reverses: _, reversedBy: __, ...movement }) => movement);
  expect(links(migrateSnapshot({ ...archive.read(), movements }))).toEqual(links(archive.read()));
});
