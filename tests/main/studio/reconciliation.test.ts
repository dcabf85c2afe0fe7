/*
 * Covers matching bank movements to invoices, from the computed list of open items to the
 * confirmation that settles them. The list is derived from a snapshot without changing it, and
 * tells how much of each invoice and cash document is still open. Confirming, singly or in a
 * batch, stores a settlement, posts a journal entry and leaves a workflow record, after which the
 * list is computed again to show the effect. Earlier settlements reduce what a bank movement can
 * still give, so the order of confirmations matters.
 */
import { expect, test } from "vitest";
import {
  confirmStudioReconciliation,
  confirmStudioReconciliationBatch,
} from "../../../main/services/studio/bank-matches";
import { computeStudioBankReconciliation } from "../../../main/services/studio/reconciliation";
import type { BankMatch, CashLedgerDocument, Snapshot } from "../../../shared/contracts";
import { invoice, keeping } from "../../support/books";
import { firmOn, partner, unpaid } from "../../support/firm";

/**
 * The defaults describe an incoming movement that fits the overdue invoice exactly: same company,
 * 1220 euro, three days after the due date. A test overrides just the parts it is about.
 */
const statement = (parts: Partial<CashLedgerDocument>) =>
  ({
    id: "s1",
    companyId: "alfa",
    date: "2026-04-13",
    type: "estratto_conto",
    direction: "entrata",
    subjectName: "Banca",
    total: 1220,
    accountCode: "100.001",
    attachmentName: "conto.pdf",
    ...parts,
  }) as CashLedgerDocument;

/** The sale of March, 1.220 euro due on 10 April, is still to be collected. */
const overdue = (cashLedgerDocuments: CashLedgerDocument[] = [], parts: Partial<Snapshot> = {}): Snapshot => ({
  ...unpaid(firmOn("2026-05-20"), "alfa-attiva-3"),
  cashLedgerDocuments,
  ...parts,
});

/**
 * An earlier settlement against a different invoice. It takes `amount` out of the movement without
 * touching the residual of the invoice under test.
 */
const used = (cashDocumentId: string, amount: number) =>
  ({
    companyId: "alfa",
    invoiceId: "alfa-attiva-1",
    cashDocumentIds: [cashDocumentId],
    allocations: [{ cashDocumentId, amount }],
    status: "confermata",
  }) as BankMatch;

const itemsOf = (data: Snapshot) => computeStudioBankReconciliation(data, partner, {});

test("a bank movement is proposed for an overdue invoice as well as what is free of it fits", () => {
  // Amount and date both weigh on the confidence. A movement of 1260 is 40 over and still
  // proposed, with the match capped at the 1220 due; 1400 is 180 over and is dropped. With 1200
  // the match is the smaller figure, so 20 euro would stay open.
  const cases: [CashLedgerDocument[], BankMatch[], confidence: number | undefined, matched: number][] = [
    [[statement({})], [], 90, 1220],
    [[statement({ total: 1260, date: "2026-05-20" })], [], 64, 1220],
    [[statement({ total: 1400, date: "2026-04-20" })], [], undefined, 0],
    [[statement({ total: 1200, date: "2026-04-20" })], [], 70, 1200],
    [[statement({ direction: "uscita" })], [], undefined, 0],
    [[statement({ companyId: "beta" })], [], undefined, 0],
    // Of 2.220 euro a thousand went elsewhere: what is left is the invoice's amount.
    [[statement({ total: 2220 })], [used("s1", 1000)], 90, 1220],
    [[statement({})], [used("s1", 1220)], undefined, 0],
  ];
  for (const [documents, studioSettlements, confidence, matchedAmount] of cases) {
    // Cash documents appear in the same list, hence the search by type.
    const item = itemsOf(overdue(documents, { studioSettlements })).find(({ type }) => type === "fattura");
    expect(item).toMatchObject({
      entityId: "alfa-attiva-3",
      status: confidence ? "candidato" : "pagamento_scaduto",
      residualAmount: 1220,
      matchedAmount,
    });
    // Checked apart from the object above because `toBe(undefined)` also passes when the property
    // is absent altogether.
    expect(item?.confidence).toBe(confidence);
  }
  // A credit note with no related invoice stands as an item of its own, and its money goes out
  // instead of in. The array match also fixes the length, so the firm's other invoices must yield
  // nothing here.
  const note = invoice({ id: "note", companyId: "alfa", type: "TD04", dueDate: "2026-05-01" });
  const data = firmOn("2026-05-20");
  expect(itemsOf({ ...data, invoices: [note, ...data.invoices] })).toMatchObject([
    { title: "Rimborso non riconciliato 1/2026", direction: "uscita", amount: 1220 },
  ]);
});

test("cash documents wait for their proof, their posting and their invoice, the most urgent first", () => {
  // Listed out of order on purpose of the sort: the expected result ranks by status first and,
  // within a status, by date with the oldest first. "no proof" lacks both attachment and posting,
  // and the missing attachment wins. Bank statements without a `movementId` are not reported as
  // unposted; they wait for reconciliation instead.
  const documents = [
    statement({ id: "free", date: "2026-05-03" }),
    statement({ id: "half used", total: 500, date: "2026-05-02" }),
    statement({ id: "used up", total: 500 }),
    statement({ id: "receipt", type: "ricevuta", movementId: "m1", paymentStatus: "parziale", date: "2026-05-01" }),
    statement({ id: "paid", type: "f24", movementId: "m2", paymentStatus: "pagato", date: "2026-04-30" }),
    statement({ id: "not posted", type: "scontrino" }),
    statement({ id: "no proof", type: "f24", attachmentName: undefined }),
  ];
  // Of 500 euro, "half used" keeps 300 and stays open, while "used up" keeps nothing and counts as
  // reconciled even without a `movementId`.
  const data = overdue(documents, { studioSettlements: [used("half used", 200), used("used up", 500)] });
  expect(itemsOf(data).map(({ entityId, status, detail }) => [entityId, status, detail.slice(0, 24)])).toEqual([
    ["no proof", "manca_allegato", "Manca allegato: caricare"],
    ["not posted", "movimento_assente", "Documento caricato ma no"],
    ["alfa-attiva-3", "candidato", "Movimento compatibile tr"],
    ["receipt", "da_riconciliare", "Pagamento parziale: comp"],
    ["half used", "da_riconciliare", "Riconciliazione parziale"],
    ["free", "da_riconciliare", "Da controllare con estra"],
    ["used up", "riconciliato", "Documento con allegato e"],
    ["paid", "riconciliato", "Documento con allegato e"],
  ]);
});

test("a reconciliation collects the invoice and takes its amount from the bank movements in their order", () => {
  const archive = keeping(
    overdue([statement({ total: 700 }), statement({ id: "s2", total: 600, date: "2026-04-20" })]),
  );
  // `s1` is given twice and must count once. The first movement is drained before the second is
  // touched: 700 from `s1`, then 1220 - 700 = 520 from `s2`, which keeps 80.
  const request = { invoiceId: "alfa-attiva-3", cashDocumentIds: ["s1", "s2", "s1"], amount: 1220 };
  const settlement = archive.change(confirmStudioReconciliation, request, partner);
  expect(settlement).toMatchObject({
    cashDocumentIds: ["s1", "s2"],
    allocations: [
      { cashDocumentId: "s1", amount: 700 },
      { cashDocumentId: "s2", amount: 520 },
    ],
  });
  // One entry covers both movements and takes the date of the later one, 20 April.
  expect(archive.data.movements[0]).toMatchObject({
    id: settlement.accountingMovementId,
    invoiceId: "alfa-attiva-3",
    date: "2026-04-20",
    lines: [
      { accountCode: "100.001", debit: 1220 },
      { accountCode: "120.001", credit: 1220 },
    ],
  });
  expect(archive.data.studioWorkflowRecords).toMatchObject([
    { kind: "reconciliation", version: 1, metadata: { amount: 1220, residualBefore: 1220 } },
  ]);
  // The invoice has left the list because nothing of it is open, while `s2` still waits on account
  // of its 80 euro.
  expect(itemsOf(archive.data).map(({ entityId, status }) => [entityId, status])).toEqual([
    ["s2", "da_riconciliare"],
    ["s1", "riconciliato"],
  ]);
  // What has nothing left to give is in the journal; the rest of the other one still belongs nowhere.
  expect(archive.data.cashLedgerDocuments.map(({ movementId }) => movementId)).toEqual([
    settlement.accountingMovementId,
    undefined,
  ]);
  // The first call collected the whole 1220, so even one more euro exceeds a residual of 0,00.
  expect(() => archive.change(confirmStudioReconciliation, { ...request, amount: 1 }, partner)).toThrow("(0,00");
});

test("what a credit note leaves to be paid back is found among the bank movements that go out", () => {
  const parts = { id: "note", companyId: "alfa", type: "TD04", relatedInvoiceId: "alfa-attiva-1" };
  const note = invoice({ ...parts, amountDue: 610, accountingMovementId: "m1" });
  const start = firmOn("2026-05-20");
  // The total is negative here, yet the match and the posting use 610: direction tells which way
  // the money went, not the sign.
  const refund = statement({ id: "refund", direction: "uscita", total: -610 });
  const archive = keeping({ ...start, invoices: [note, ...start.invoices], cashLedgerDocuments: [refund] });
  expect(itemsOf(archive.data)).toMatchObject([
    { title: "Rimborso non riconciliato 1/2026", status: "candidato", cashDocumentIds: ["refund"], matchedAmount: 610 },
    { entityId: "refund" },
  ]);
  // The refund is confirmed against the original invoice, not the credit note; naming the note
  // itself is refused, as the next test shows.
  const request = { invoiceId: "alfa-attiva-1", cashDocumentIds: ["refund"], amount: 610 };
  archive.change(confirmStudioReconciliation, request, partner);
  // The two accounts swap sides compared with a collection.
  expect(archive.data.movements[0]).toMatchObject({
    cause: "RIMBORSO_FATTURA",
    lines: [
      { accountCode: "120.001", debit: 610 },
      { accountCode: "100.001", credit: 610 },
    ],
  });
  expect(itemsOf(archive.data)).toMatchObject([{ entityId: "refund", status: "riconciliato" }]);
});

test("a reconciliation that does not fit changes nothing", () => {
  const correction = { type: "TD04", relatedInvoiceId: "alfa-attiva-2", accountingMovementId: "m1" };
  const note = invoice({ id: "note", companyId: "alfa", ...correction });
  const notPosted = invoice({ id: "new", companyId: "alfa" });
  // Apart from the valid first one, each document departs from the defaults in one respect, so a
  // refusal can be traced to the rule being tested.
  const documents = [
    statement({}),
    statement({ id: "small", total: 100 }),
    statement({ id: "out", direction: "uscita" }),
    statement({ id: "receipt", type: "ricevuta" }),
    statement({ id: "of beta", companyId: "beta" }),
    statement({ id: "till", accountCode: "100.002" }),
    statement({ id: "no account", accountCode: "220.001" }),
    statement({ id: "early", date: "2026-03-01" }),
  ];
  const start = overdue(documents);
  const archive = keeping({ ...start, invoices: [note, notPosted, ...start.invoices] });
  const before = archive.data;
  // The fifth element is given where the batch words its refusal differently; otherwise the same
  // text is expected from both. Texts are fragments, since `toThrow` with a string looks for a
  // substring. The last two rows go two cents beyond the limit: 1220.02 against the invoice's
  // 1220, and 100.02 against a movement of 100.
  const cases: [invoiceId: string, cashDocumentIds: string[], amount: number, reason: string, batch?: string][] = [
    ["alfa-attiva-3", ["s1"], 0, "deve essere maggiore di zero"],
    ["nothing", ["s1"], 1, "Fattura da riconciliare non trovata.", "Una delle fatture selezionate non esiste"],
    ["note", ["s1"], 1, "La nota di credito rettifica la partita originaria"],
    ["new", ["s1"], 1, "Registra prima"],
    ["alfa-attiva-3", ["nothing"], 1, "Uno dei movimenti"],
    ["alfa-attiva-3", ["of beta"], 1, "altra azienda", "aziende diverse"],
    ["alfa-attiva-3", ["receipt"], 1, "richiede movimenti di estratto conto"],
    ["alfa-attiva-3", ["out"], 1, "non e coerente con il ciclo della fattura"],
    ["alfa-attiva-3", ["no account"], 1, "un conto finanziario valido"],
    ["alfa-attiva-3", ["early"], 1, "precede"],
    ["alfa-attiva-3", ["s1"], 1220.02, "residuo della fattura"],
    ["alfa-attiva-3", ["small"], 100.02, "L'importo supera il totale", "residuo del movimento bancario"],
  ];
  for (const [invoiceId, cashDocumentIds, amount, reason, batchReason = reason] of cases) {
    const request = { invoiceId, cashDocumentIds, amount };
    expect(() => archive.change(confirmStudioReconciliation, request, partner)).toThrow(reason);
    // A batch pair holds a single movement, so the first id is enough: each case above lists
    // exactly one.
    const allocations = [{ invoiceId, cashDocumentId: cashDocumentIds[0]!, amount }];
    expect(() => archive.change(confirmStudioReconciliationBatch, { allocations }, partner)).toThrow(batchReason);
  }
  // Kept out of the table because one batch pair cannot name two movements.
  const twoAccounts = { invoiceId: "alfa-attiva-3", cashDocumentIds: ["s1", "till"], amount: 1 };
  expect(() => archive.change(confirmStudioReconciliation, twoAccounts, partner)).toThrow("conti finanziari diversi");
  // `toBe` compares identity: after the refusals the archive must still hold the very same object,
  // not merely an equal copy.
  expect(archive.data).toBe(before);
});

test("a batch settles all of its pairs or none", () => {
  const archive = keeping(overdue([statement({ total: 1000 }), statement({ id: "s2", total: 1000 })]));
  const pair = (cashDocumentId: string, amount: number) => ({ invoiceId: "alfa-attiva-3", cashDocumentId, amount });
  const confirm = (...allocations: ReturnType<typeof pair>[]) =>
    archive.change(confirmStudioReconciliationBatch, { allocations }, partner);
  // Each share fits its own movement and the invoice, but 800 + 500 = 1300 exceeds the 1220 due,
  // so the shares have to be summed per invoice.
  expect(() => confirm(pair("s1", 800), pair("s2", 500))).toThrow("Le quote superano il residuo della fattura 3/2026");
  // The amounts would fit easily; it is the repeated pair of invoice and movement that is refused.
  expect(() => confirm(pair("s1", 1), pair("s1", 2))).toThrow("Unisci le quote in un unico abbinamento.");
  // The 800 euro pair was acceptable by itself, so an empty list shows that nothing was kept from
  // the failed batch.
  expect(archive.data.studioSettlements).toEqual([]);

  expect(confirm(pair("s1", 800), pair("s2", 420)).map(({ amount }) => amount)).toEqual([800, 420]);
  // The newest record stands first. Pairs are applied in the order given, each seeing the effect
  // of the one before: the second finds 1220 - 800 = 420 still due and closes the invoice.
  expect(archive.data.studioWorkflowRecords.map(({ metadata }) => metadata)).toEqual([
    { amount: 420, residualBefore: 420, batch: true },
    { amount: 800, residualBefore: 1220, batch: true },
  ]);
});
