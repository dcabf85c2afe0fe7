import { randomUUID } from "node:crypto";
import {
  accountingMovementAmount,
  amountOnAccount,
  isInvoiceSettlementMovement,
  refundCause,
} from "../../../shared/amounts";
import { sessionHasPermission } from "../../../shared/authorization";
import { cashDocumentTypeLabel, isF24 } from "../../../shared/cash";
import type {
  AccountingMovement,
  BankMatch,
  CashLedgerDocument,
  CashPayment,
  Commands,
  F24Form,
  Invoice,
  Scope,
  Snapshot,
} from "../../../shared/contracts";
import { isAssetPurchase } from "../../../shared/fixed-assets";
import { formatDate, formatEuro } from "../../../shared/format";
import { correctedInvoiceId, creditsAnother, documentName, standingInvoice } from "../../../shared/invoices";
import { exceeds } from "../../../shared/money";
import { accountingProtocol, invoiceRegistration, registrationFields } from "../../../shared/registration";
import { standing, stands } from "../../../shared/reversal";
import { mayCorrectPurchase } from "../../../shared/rights";
import { assessRisk, checksOfPayment } from "../../../shared/risk";
import { noteMarker } from "../../../shared/studio";
import { f24Total } from "../../../shared/taxes";
import { findRecord, reading, recordById } from "../../storage/draft";
import { appendOperationalAudit } from "../common/audit";
import { reachedRecord } from "../common/company-scope";
import {
  activeStudioWorkflow,
  annulStudioWorkflows,
  f24Confirmations,
  isF24Confirmed,
  unmarkWork,
} from "../common/workflows";
import { refreshManagementSeries } from "../management/management";
import { removeAsset, withdrawDepreciation } from "./fixed-assets";
import { automaticMovement, enterMovement } from "./movements";
import { moveToNewCustomer } from "./payments";
import { invoiceResidual } from "./settlement";

// The way back from what was entered by mistake.

/** Takes a movement back at the request of its reader. A reversal is none that could be taken back in turn. */
export function reverseMovement(
  draft: Snapshot,
  scope: Scope,
  { movementId }: Commands["accounting.reverseMovement"]["payload"],
): AccountingMovement {
  const movement = reading(reachedRecord(draft.movements, scope, movementId, "Registrazione contabile non trovata."));
  if (movement.reverses) {
    throw new Error("Uno storno non si storna: registra di nuovo l'operazione che avevi stornato.");
  }
  if (!stands(movement)) throw new Error("Registrazione gia stornata.");
  assertNothingRestsOn(draft, movement);

  const opposite = takeBack(draft, scope, movement);
  const name = `Registrazione ${movement.sequenceNumber}`;
  const message = `${name} stornata con la registrazione ${opposite.sequenceNumber}.`;
  appendOperationalAudit(
    draft,
    scope,
    "accounting.reverseMovement",
    movement.companyId,
    "accountingMovement",
    movement.id,
    message,
  );
  return opposite;
}

/** What the accountant has made of a purchase, nobody else undoes by correcting it. */
export function assertMayCorrect(data: Snapshot, scope: Scope, { id, accountingMovementId }: Invoice): void {
  const isInBooks =
    recordById(reading(data.movements), accountingMovementId) !== undefined ||
    reading(data.fixedAssets).some(({ invoiceId }) => invoiceId === id);
  if (mayCorrectPurchase(scope, isInBooks)) return;
  throw new Error(
    "Permesso insufficiente. La fattura e gia registrata in contabilita: la puo correggere solo chi tiene la contabilita.",
  );
}

/** What was entered on top of a movement has to go first, or it would hang in the air. */
function assertNothingRestsOn(data: Snapshot, movement: AccountingMovement): void {
  const [movements, invoices] = [standing(reading(data.movements)), reading(data.invoices)];
  const invoice = invoices.find(({ accountingMovementId }) => accountingMovementId === movement.id);
  if (invoice) {
    const { id, cycle } = invoice;
    const payments = movements.filter((one) => one.invoiceId === id && isInvoiceSettlementMovement(one));
    assertNone(
      payments,
      `Sulla fattura ${documentName(invoice)} risultano ${cycle === "attiva" ? "incassi" : "pagamenti"}`,
    );
    // What a credit note leaves to be paid back is paid back on its invoice, and may still be open.
    const corrected = creditsAnother(invoice) ? recordById(invoices, correctedInvoiceId(invoice)) : undefined;
    const isRefunded = corrected && exceeds(invoiceResidual(data, corrected) - amountOnAccount(invoice), 0);
    const refunds = movements.filter(
      (one) => isRefunded && one.invoiceId === corrected.id && one.cause === refundCause,
    );
    assertNone(refunds, `La nota di credito ${documentName(invoice)} e gia stata rimborsata`);
  }
  const receipt = reading(data.cashLedgerDocuments).find(({ movementId }) => movementId === movement.id);
  const paid = new Set(receipt?.payments?.map(({ movementId }) => movementId));
  assertNone(
    movements.filter(({ id }) => paid.has(id)),
    "Sul documento risultano pagamenti",
  );
  if (isAssetPurchase(movement)) {
    const shares = movements.filter(
      (one) => one.fixedAssetId === movement.fixedAssetId && one.cause === "AMMORTAMENTO",
    );
    assertNone(shares, "Sul cespite risultano quote di ammortamento");
  }
}

function assertNone(movements: AccountingMovement[], found: string): void {
  if (movements.length === 0) return;
  const names = movements.map(
    (one) => `n. ${one.sequenceNumber} del ${formatDate(one.date)} (${formatEuro(accountingMovementAmount(one))})`,
  );
  throw new Error(`${found}: storna prima la registrazione ${names.join(", ")}, poi riprova.`);
}

/**
 * The journal keeps a movement and gets its opposite on the same day, so that no period holds anything of it. What
 * followed from it is as it was before.
 */
export function takeBack(
  draft: Snapshot,
  scope: Scope,
  movement: AccountingMovement,
  description = `Storno registrazione ${movement.sequenceNumber}: ${movement.description}`,
): AccountingMovement {
  const opposite = enterOpposite(draft, scope, movement, description);
  reopenInvoice(draft, scope, movement);
  const matches = reading(draft.studioSettlements).filter(
    ({ accountingMovementId }) => accountingMovementId === movement.id,
  );
  for (const match of matches) withdrawMatch(draft, scope, match, opposite.id);
  withdrawCashDocument(draft, scope, movement, opposite);
  if (movement.cause === "AMMORTAMENTO") withdrawDepreciation(draft, movement);
  if (isAssetPurchase(movement)) {
    takeBackPurchases(draft, scope, movement.fixedAssetId);
    removeAsset(draft, movement.fixedAssetId);
  }
  followReplacement(draft, scope, movement);
  return opposite;
}

/** What was collected or credited on a refused invoice has gone over to the customer of the one in its place. */
function followReplacement(draft: Snapshot, scope: Scope, { invoiceId }: AccountingMovement): void {
  const invoices = reading(draft.invoices);
  const document = recordById(invoices, invoiceId);
  const invoice = document && creditsAnother(document) ? recordById(invoices, correctedInvoiceId(document)) : document;
  if (invoice) moveToNewCustomer(draft, scope, standingInvoice(invoices, invoice));
}

/** The opposite alone, where nothing follows from the movement. */
export function enterOpposite(
  draft: Snapshot,
  scope: Scope,
  movement: AccountingMovement,
  description: string,
): AccountingMovement {
  const { id, companyId, invoiceId, cashDocumentId, fixedAssetId, date, lines } = movement;
  const opposite = automaticMovement(
    draft,
    {
      companyId,
      invoiceId,
      cashDocumentId,
      fixedAssetId,
      reverses: id,
      date,
      cause: movement.origin === "fattura" ? "STORNO_FATTURA" : "STORNO",
      description,
      origin: "rettifica",
      lines: lines.map((line) => ({ ...line, id: randomUUID(), debit: line.credit, credit: line.debit })),
    },
    new Date().toISOString(),
  );
  const protocolNumber = accountingProtocol(date, opposite.sequenceNumber, "GEN");
  recordById(draft.movements, id)!.reversedBy = opposite.id;
  return enterMovement(draft, scope, { ...opposite, protocolNumber });
}

// Invoices

/** An invoice that leaves the books can be posted anew, and so can the assets that it bought. */
function reopenInvoice(draft: Snapshot, scope: Scope, { id, invoiceId }: AccountingMovement): void {
  const invoice = findRecord(draft.invoices, ({ accountingMovementId }) => accountingMovementId === id);
  if (!invoice) return;
  for (const field of registrationFields) delete invoice[field];
  invoice.updatedAt = new Date().toISOString();
  // Older versions could post an invoice twice: then the other posting is left.
  const other = standing(reading(draft.movements)).find(
    (one) => one.invoiceId === invoice.id && !isInvoiceSettlementMovement(one),
  );
  if (other) {
    const country = recordById(draft.customers, invoice.customerId)?.paese;
    Object.assign(invoice, invoiceRegistration(invoice, other, country));
    return;
  }
  const bought = reading(draft.fixedAssets).filter((asset) => asset.invoiceId === invoiceId);
  for (const asset of bought) takeBackPurchases(draft, scope, asset.id);
}

/** An asset that was changed has several. */
function takeBackPurchases(draft: Snapshot, scope: Scope, assetId: string | undefined): void {
  const purchases = reading(draft.movements).filter((one) => isAssetPurchase(one) && one.fixedAssetId === assetId);
  for (const one of purchases) {
    enterOpposite(draft, scope, one, `Storno registrazione ${one.sequenceNumber}: ${one.description}`);
  }
}

// Bank movements

/** What a bank movement has given to an invoice it can give again. */
function withdrawMatch(draft: Snapshot, scope: Scope, { id, cashDocumentIds }: BankMatch, reversedBy: string): void {
  recordById(draft.studioSettlements, id)!.reversedBy = reversedBy;
  annulStudioWorkflows(draft, scope, "reconciliation", id);
  for (const documentId of cashDocumentIds) delete recordById(draft.cashLedgerDocuments, documentId)?.movementId;
}

// Cash documents

function withdrawCashDocument(
  draft: Snapshot,
  scope: Scope,
  { id }: AccountingMovement,
  opposite: AccountingMovement,
): void {
  withdrawCashPayment(draft, id);
  const document = findRecord(draft.cashLedgerDocuments, ({ movementId }) => movementId === id);
  if (!document) return;
  if (isF24(document) && document.wasPrepared) reopenPayment(draft, scope, document);
  else withdrawDocument(draft, scope, document, opposite.id);
}

/** What was paid of a receipt is open again. */
function withdrawCashPayment(draft: Snapshot, movementId: string): void {
  const isPayment = (payment: CashPayment) => payment.movementId === movementId;
  const document = findRecord(draft.cashLedgerDocuments, ({ payments }) => payments?.some(isPayment) ?? false);
  if (!document) return;
  const left = reading(document).payments!.filter((payment) => !isPayment(payment));
  document.payments = left;
  document.paymentStatus = left.length > 0 ? "parziale" : "non_pagato";
  document.paidAt = left.at(-1)?.date;
}

function reopenPayment(draft: Snapshot, scope: Scope, document: F24Form): void {
  document.paymentStatus = "non_pagato";
  document.risk = assessRisk(checksOfPayment(document));
  delete document.paidAt;
  delete document.movementId;
  delete document.wasPrepared;
  const { preparedRows: rows } = document;
  if (rows) Object.assign(document, { rows, amount: f24Total(rows), total: f24Total(rows) });
  delete document.preparedRows;
  withdrawConfirmation(draft, scope, document);
}

/** Takes a document out of costs, VAT and deadlines. */
function withdrawDocument(draft: Snapshot, scope: Scope, document: CashLedgerDocument, reversedBy: string): void {
  const { companyId, managementItemId } = document;
  document.reversedBy = reversedBy;
  withdrawConfirmation(draft, scope, document);
  if (!managementItemId) return;
  delete document.managementItemId;
  draft.costRevenueItems = reading(draft.costRevenueItems).filter((item) => item.id !== managementItemId);
  refreshManagementSeries(draft, companyId);
}

/** The firm has confirmed an F24 that isn't paid. */
function withdrawConfirmation(draft: Snapshot, scope: Scope, { id }: CashLedgerDocument): void {
  for (const { entityId, relatedEntityIds } of f24Confirmations(draft, id)) {
    annulStudioWorkflows(draft, scope, "f24_confirmation", entityId, id);
    // Another form has paid a part of the same tax.
    if (activeStudioWorkflow(draft, "f24_confirmation", entityId)) continue;
    const deadlines = relatedEntityIds.filter((one) => one !== id);
    unmarkWork(draft, [
      noteMarker("f24-confirmed", entityId),
      ...deadlines.map((deadlineId) => noteMarker("studio-deadline", deadlineId)),
    ]);
  }
}

/**
 * Takes back a document that was entered by mistake, with its movement if it has one. Whoever enters documents may do
 * so, even if he doesn't see the journal. What the accountant has confirmed, nobody else undoes.
 */
export function reverseCashDocument(
  draft: Snapshot,
  scope: Scope,
  { documentId }: Commands["cash.reverseDocument"]["payload"],
): CashLedgerDocument {
  const document = reachedRecord(draft.cashLedgerDocuments, scope, documentId, "Documento non trovato.");
  if (!stands(document)) throw new Error("Documento gia stornato.");
  if (isF24Confirmed(draft, documentId) && !sessionHasPermission(scope, "accounting:manage")) {
    throw new Error(
      "Permesso insufficiente. Il pagamento di questo F24 e confermato: lo puo stornare solo chi tiene la contabilita.",
    );
  }
  const matches = reading(draft.studioSettlements).filter(
    (match) => stands(match) && match.cashDocumentIds.includes(documentId),
  );
  const payments = reading(draft.movements).filter((movement) =>
    matches.some(({ accountingMovementId }) => accountingMovementId === movement.id),
  );
  assertNone(payments, "Il movimento bancario e gia abbinato a fatture");
  for (const match of matches) withdrawMatch(draft, scope, match, documentId);

  // The movement of a bank statement is that of an invoice.
  const movementId = document.type === "estratto_conto" ? undefined : document.movementId;
  const movement = recordById(reading(draft.movements), movementId);
  const reversal =
    movement && stands(movement) ? reverseMovement(draft, scope, { movementId: movement.id }) : undefined;
  // The payment of an F24 may have gone alone, and what has no movement is taken back by itself.
  if (stands(document)) withdrawDocument(draft, scope, document, reversal?.id ?? documentId);
  const message = `${cashDocumentTypeLabel(document.type)} ${document.subjectName} del ${formatDate(document.date)}: documento stornato.`;
  appendOperationalAudit(draft, scope, "cash.reverseDocument", document.companyId, "cashDocument", documentId, message);
  return document;
}
