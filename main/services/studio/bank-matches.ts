/*
 * Settles invoices with bank movements, either one invoice with several movements or several pairs
 * of invoice and movement in one request. Both ways check the whole request before the first
 * write, since storing a match changes what invoices and movements have left. `storeMatch` then
 * does the same for both: it posts the journal movement, keeps the match, updates the bank
 * movements, and records workflow and audit. The functions work on the draft they are given and
 * report a refusal by throwing.
 */
import { randomUUID } from "node:crypto";
import type {
  BankMatch,
  CashLedgerDocument,
  Commands,
  Invoice,
  MatchedAmount,
  Scope,
  Snapshot,
  StudioWorkflowRecord,
} from "../../../shared/contracts";
import { formatEuro } from "../../../shared/format";
import { documentName } from "../../../shared/invoices";
import { groupBy } from "../../../shared/lists";
import { exceeds, isPositiveAmount, roundMoney, sumMoney } from "../../../shared/money";
import { stands } from "../../../shared/reversal";
import { counted, filledText } from "../../../shared/text";
import { reading, recordById } from "../../storage/draft";
import { storeMovement } from "../accounting/movements";
import {
  assertNotesPosted,
  assertNotLinkedNote,
  assertWithinResidual,
  buildInvoiceSettlementMovement,
  isFinancialAccount,
  isInBooks,
} from "../accounting/payments";
import { allocateCashDocuments, cashDocumentResidual, invoiceResidual, settleableOn } from "../accounting/settlement";
import { assertStudioWorkflowAccess } from "../common/access";
import { appendOperationalAudit, userName } from "../common/audit";
import { reachedRecord } from "../common/company-scope";
import { recordStudioWorkflow } from "../common/workflows";
import { directionOf } from "./reconciliation";

// Collections and payments that a professional reads off bank statements.

const mismatches = {
  company: "Non puoi collegare movimenti appartenenti a un'altra azienda.",
  type: "La riconciliazione della fattura richiede movimenti di estratto conto. Per ricevute, scontrini o F24 usa il relativo flusso contabile.",
  direction: "La direzione del movimento non e coerente con il ciclo della fattura.",
};

/** Settles an invoice with what the named bank movements still have to give. */
export function confirmStudioReconciliation(
  draft: Snapshot,
  scope: Scope,
  request: Commands["studio.confirmReconciliation"]["payload"],
): BankMatch {
  assertStudioWorkflowAccess(scope);
  // Repeated ids are dropped, otherwise a movement with 100 left, named twice, would seem to offer
  // 200.
  const documentIds = [...new Set(request.cashDocumentIds)];
  if (documentIds.length === 0) {
    throw new Error("Seleziona almeno un movimento di banca o prima nota da collegare.");
  }
  if (!isPositiveAmount(request.amount)) throw new Error("L'importo riconciliato deve essere maggiore di zero.");

  const invoice = reading(
    reachedRecord(draft.invoices, scope, request.invoiceId, "Fattura da riconciliare non trovata."),
  );
  assertNotLinkedNote(invoice);
  const documents = documentIds.map((id) => {
    const missing = "Uno dei movimenti selezionati non esiste piu. Ricarica i dati e riprova.";
    const document = reading(reachedRecord(draft.cashLedgerDocuments, scope, id, missing));
    if (!stands(document)) throw new Error(missing);
    // Each movement is checked by itself, and the first mismatch refuses the whole request.
    const mismatch = mismatchOf(draft, invoice, document);
    if (mismatch) throw new Error(mismatches[mismatch]);
    return document;
  });
  if (!isInBooks(draft, invoice)) {
    throw new Error("Registra prima la fattura in contabilita, poi conferma la riconciliazione bancaria.");
  }
  // One settlement is posted to one financial account, so all movements must share that of the
  // first. The list can't be empty here, as the ids were counted above.
  const accountCode = documents[0]!.accountCode;
  if (documents.some((document) => document.accountCode !== accountCode)) {
    throw new Error(
      "I movimenti selezionati usano conti finanziari diversi. Riconcilia separatamente ogni conto banca o cassa.",
    );
  }
  if (!isFinancialAccount(draft, accountCode)) {
    throw new Error("Il movimento bancario non indica un conto finanziario valido. Correggi il conto e riprova.");
  }

  // Rounded once, before the comparisons, so that limits, allocations and posting all work with
  // the same figure.
  const amount = roundMoney(request.amount);
  const isRefund = isPaidBack(invoice, documents[0]!);
  // A settlement made of several movements takes the latest day: movements of 3 and 10 May are
  // posted on 10 May.
  const date = lastDayOf(documents);
  const residual = openFor(draft, invoice, isRefund, date);
  assertWithinResidual(amount, residual);
  // Counts what the movements have left, not their full amounts: one of 300 with 200 already used
  // adds 100.
  const available = sumMoney(documents, (document) => cashDocumentResidual(draft, document));
  if (exceeds(amount, available)) {
    throw new Error(`L'importo supera il totale dei movimenti selezionati (${formatEuro(available)}).`);
  }
  // Has to be worked out before `storeMatch`, because the stored match itself lowers what the
  // movements have left.
  const allocations = allocateCashDocuments(draft, documents, amount);
  if (date < invoice.issueDate) {
    throw new Error(
      `Il movimento bancario precede l'emissione della fattura (${invoice.issueDate}). Verifica il collegamento prima di riconciliare.`,
    );
  }

  return storeMatch(draft, scope, {
    invoice,
    cashDocumentIds: documentIds,
    allocations,
    amount,
    isRefund,
    accountCode,
    date,
    note: request.note,
    metadata: { amount, residualBefore: residual },
    message: `riconciliati ${formatEuro(amount)} su ${counted(documentIds.length, "movimento", "movimenti")}.`,
  });
}

/**
 * Typed after `mismatches`, so a new kind of mismatch needs its wording in both tables.
 */
const batchMismatches: typeof mismatches = {
  company: "Non puoi collegare fatture e movimenti appartenenti ad aziende diverse.",
  type: "La riconciliazione richiede movimenti di estratto conto.",
  direction: "La direzione di un movimento non e coerente con il ciclo della fattura selezionata.",
};

type Pair = Commands["studio.confirmReconciliationBatch"]["payload"]["allocations"][number];

/**
 * A pair whose ids have been resolved to records and whose amount is rounded; `checkedShare`
 * builds it after its checks.
 */
interface Share {
  invoice: Invoice;
  document: CashLedgerDocument;
  amount: number;
}

/** Settles several invoices at once, each with its share of a bank movement: all of them, or none. */
export function confirmStudioReconciliationBatch(
  draft: Snapshot,
  scope: Scope,
  { allocations: pairs, note }: Commands["studio.confirmReconciliationBatch"]["payload"],
): BankMatch[] {
  assertStudioWorkflowAccess(scope);
  if (!pairs?.length) throw new Error("Aggiungi almeno un abbinamento tra fattura e movimento bancario.");
  const shares = pairs.map((pair, place) => {
    // `findIndex` gives the first place where the pair occurs. In A, B, A the third finds place 0,
    // below its own 2, and counts as a repetition; the first A finds itself and passes.
    const twice = pairs.findIndex((other) => isSamePair(other, pair)) < place;
    return checkedShare(draft, scope, pair, twice);
  });
  // `checkedShare` sees one pair at a time, so these two checks add up the shares that meet in the
  // same invoice or the same movement. Both must pass before anything is stored.
  const residuals = assertWithinInvoices(draft, shares);
  assertWithinDocuments(draft, shares);

  return shares.map(({ invoice, document, amount }) => {
    // The residual is carried from share to share instead of being read again. An invoice with 500
    // open and shares of 200 and 300 records 500 before the first and 300 before the second, and
    // ends at 0.
    const residualBefore = residuals.get(invoice.id)!;
    residuals.set(invoice.id, Math.max(0, roundMoney(residualBefore - amount)));
    return storeMatch(draft, scope, {
      invoice,
      cashDocumentIds: [document.id],
      allocations: [{ cashDocumentId: document.id, amount }],
      amount,
      isRefund: isPaidBack(invoice, document),
      accountCode: document.accountCode,
      date: document.date,
      note,
      metadata: { amount, residualBefore, batch: true },
      message: `quota ${formatEuro(amount)} riconciliata in modalita multipla.`,
    });
  });
}

/**
 * The amount is left out on purpose of the comparison: the same pair with two different amounts is
 * still a repetition.
 */
function isSamePair(one: Pair, other: Pair): boolean {
  return one.invoiceId === other.invoiceId && one.cashDocumentId === other.cashDocumentId;
}

function checkedShare(data: Snapshot, scope: Scope, pair: Pair, twice: boolean): Share {
  if (!isPositiveAmount(pair.amount)) throw new Error("Ogni quota riconciliata deve essere maggiore di zero.");
  if (twice) {
    throw new Error(
      "La stessa fattura e lo stesso movimento bancario sono presenti due volte. Unisci le quote in un unico abbinamento.",
    );
  }
  const noInvoice = "Una delle fatture selezionate non esiste piu. Ricarica i dati e riprova.";
  const invoice = reading(reachedRecord(data.invoices, scope, pair.invoiceId, noInvoice));
  assertNotLinkedNote(invoice);
  const noDocument = "Uno dei movimenti bancari selezionati non esiste piu. Ricarica i dati e riprova.";
  const document = reading(reachedRecord(data.cashLedgerDocuments, scope, pair.cashDocumentId, noDocument));
  if (!stands(document)) throw new Error(noDocument);
  const mismatch = mismatchOf(data, invoice, document);
  if (mismatch) throw new Error(batchMismatches[mismatch]);

  const number = documentName(invoice);
  if (!isInBooks(data, invoice)) throw new Error(`Registra prima in contabilita la fattura ${number}.`);
  if (!isFinancialAccount(data, document.accountCode)) {
    throw new Error("Uno dei movimenti bancari non indica un conto finanziario valido.");
  }
  // Tested for each movement, because each share of a batch is posted on the day of its own
  // movement.
  if (document.date < invoice.issueDate) {
    throw new Error(`Il movimento del ${document.date} precede la fattura ${number} del ${invoice.issueDate}.`);
  }
  // Rounding here lets the later sums add the same amounts that are posted.
  return { invoice, document, amount: roundMoney(pair.amount) };
}

/** What is open of each invoice, which its shares must not exceed together. */
function assertWithinInvoices(data: Snapshot, shares: Share[]): Map<string, number> {
  const residuals = new Map<string, number>();
  for (const [id, parts] of groupBy(shares, ({ invoice }) => invoice.id)) {
    const { invoice, document } = parts[0]!;
    // The shares of an invoice are measured together against what could be settled on the latest
    // of their days.
    const date = lastDayOf(parts.map((part) => part.document));
    // Shares are positive, while the residual of a refund is below zero, hence the absolute value:
    // with -80 open, shares of 50 and 30 just fit.
    const residual = Math.abs(openFor(data, invoice, isPaidBack(invoice, document), date));
    if (exceeds(sumMoney(parts, amountOf), residual)) {
      throw new Error(`Le quote superano il residuo della fattura ${documentName(invoice)} (${formatEuro(residual)}).`);
    }
    residuals.set(id, residual);
  }
  return residuals;
}

/**
 * The counterpart of `assertWithinInvoices` for the movements: one with 400 left can't serve two
 * invoices with 250 and 200, though either share alone would fit.
 */
function assertWithinDocuments(data: Snapshot, shares: Share[]): void {
  for (const parts of groupBy(shares, ({ document }) => document.id).values()) {
    const { document } = parts[0]!;
    const free = cashDocumentResidual(data, document);
    if (exceeds(sumMoney(parts, amountOf), free)) {
      throw new Error(
        `Le quote superano il residuo del movimento bancario del ${document.date} (${formatEuro(free)}).`,
      );
    }
  }
}

function amountOf({ amount }: Share): number {
  return amount;
}

// What both have in common

function mismatchOf(
  data: Snapshot,
  invoice: Invoice,
  document: CashLedgerDocument,
): keyof typeof mismatches | undefined {
  // The order decides which message the user gets: a foreign company is reported before a wrong
  // type, and both before the direction, which is the only test that needs the residual.
  if (document.companyId !== invoice.companyId) return "company";
  if (document.type !== "estratto_conto") return "type";
  if (document.direction === directionOf(invoice, invoiceResidual(data, invoice))) return undefined;
  // What is to be paid back now may lack what was collected before the credit note.
  const wasOpen = !isPaidBack(invoice, document) && settleableOn(data, invoice, document.date) > 0;
  // A movement in the ordinary direction thus passes although the invoice is now to be paid back,
  // if something could still be settled on its day. One that pays back has no such second way.
  return wasOpen ? undefined : "direction";
}

/** Whether a bank movement returns money of an invoice. */
function isPaidBack(invoice: Invoice, { direction }: CashLedgerDocument): boolean {
  // With 0 as the residual, `directionOf` gives the invoice's ordinary direction, whatever is open
  // at present.
  return direction !== directionOf(invoice, 0);
}

/** What a bank movement of a day can settle: below zero what it can pay back. */
function openFor(data: Snapshot, invoice: Invoice, isRefund: boolean, date: string): number {
  // A collection or payment depends on the day of the movement. A refund ignores the day and takes
  // the present residual, after the check on the credit notes.
  if (!isRefund) return settleableOn(data, invoice, date);
  assertNotesPosted(data, invoice);
  return invoiceResidual(data, invoice);
}

/**
 * Days are compared as text, which needs them written year first. `toSorted` leaves the caller's
 * list alone. The list must not be empty, or the result is undefined in spite of the type.
 */
function lastDayOf(documents: CashLedgerDocument[]): string {
  return documents
    .map(({ date }) => date)
    .toSorted()
    .at(-1)!;
}

/**
 * What both ways hand to `storeMatch`: a single confirmation may name several movements, a share
 * of a batch names exactly one.
 */
interface Reconciled {
  invoice: Invoice;
  cashDocumentIds: string[];
  allocations: MatchedAmount[];
  amount: number;
  isRefund: boolean;
  accountCode: string;
  date: string;
  note?: string;
  metadata: StudioWorkflowRecord["metadata"];
  message: string;
}

/** Posts the collection or payment and keeps what it took from which bank movement. */
function storeMatch(draft: Snapshot, scope: Scope, reconciled: Reconciled): BankMatch {
  const { invoice, cashDocumentIds, allocations, amount, metadata, message } = reconciled;
  const createdAt = new Date().toISOString();
  // The journal movement comes first, since the match keeps its id. Both get the same `createdAt`.
  const movement = storeMovement(draft, scope, buildInvoiceSettlementMovement(draft, invoice, reconciled, createdAt));
  const match: BankMatch = {
    id: randomUUID(),
    companyId: invoice.companyId,
    invoiceId: invoice.id,
    cashDocumentIds,
    allocations,
    amount,
    status: "confermata",
    method: "manuale",
    accountingMovementId: movement.id,
    note: filledText(reconciled.note),
    actorUserId: scope.id,
    actorName: userName(draft, scope.id),
    createdAt,
  };
  // Must precede `noteInDocuments`, which reads what is left of the movements and has to count
  // this match. New matches stand at the front.
  draft.studioSettlements.unshift(match);
  noteInDocuments(draft, match);
  recordStudioWorkflow(draft, scope, {
    companyId: invoice.companyId,
    kind: "reconciliation",
    entityId: match.id,
    relatedEntityIds: [invoice.id, ...cashDocumentIds],
    metadata,
  });
  appendOperationalAudit(
    draft,
    scope,
    "studio.reconciliationConfirmed",
    invoice.companyId,
    "studioSettlement",
    match.id,
    `Fattura ${documentName(invoice)}: ${message}`,
  );
  return match;
}

/**
 * A bank movement that has nothing left to give has come into the journal. Each bears the time: whoever takes it back at
 * the same moment is told.
 */
function noteInDocuments(draft: Snapshot, { cashDocumentIds, accountingMovementId, createdAt }: BankMatch): void {
  for (const id of cashDocumentIds) {
    // Fetched from the draft by id, because this record is written to.
    const document = recordById(draft.cashLedgerDocuments, id)!;
    document.updatedAt = createdAt;
    // A movement of 500 of which 200 were taken keeps 300, gets no `movementId` and stays open for
    // further matches.
    if (cashDocumentResidual(draft, document) > 0) continue;
    // An id already there is kept. If a batch splits 1000 into 600 and 400, the first share leaves
    // 400 and sets nothing; the second uses up the rest and its journal movement is the one noted.
    document.movementId ??= accountingMovementId;
  }
}
