import { isOwed } from "../../../shared/amounts";
import type {
  Commands,
  Invoice,
  PaymentReminder,
  PecMessage,
  Scope,
  SdiOutcome,
  Snapshot,
} from "../../../shared/contracts";
import { formatEuro } from "../../../shared/format";
import {
  documentName,
  isAdjustmentNote,
  isOwnDocument,
  isRejected,
  isReplaced,
  outcomeBlocker,
  standingInvoice,
} from "../../../shared/invoices";
import { exceeds } from "../../../shared/money";
import { isCriticalPecMessage, isUnlinkedReceipt, settledMessage } from "../../../shared/pec";
import { findRecord, reading, recordById } from "../../storage/draft";
import { closedPeriodOf } from "../accounting/deductible-vat";
import { restorePosting, reversePosting } from "../accounting/posting";
import { reverseMovement } from "../accounting/reversals";
import { invoiceResidual, paidAmount } from "../accounting/settlement";
import { addSdiLog, userName } from "../common/audit";
import { requireInvoice } from "../common/company-scope";
import type { FetchedPecHeader } from "./headers";
import { namesAnyFile, outcomeInWords, type SdiReceipt, sdiReceipt, speakerOf } from "./receipts";

// What the exchange system answers to an invoice, and what follows from it.

/** What its user has read on the portal, to which he uploaded the invoice. */
export function recordOutcome(
  draft: Snapshot,
  scope: Scope,
  { invoiceId, outcome }: Commands["invoice.recordOutcome"]["payload"],
): Invoice {
  const invoice = requireInvoice(draft, invoiceId, scope);
  const standing = standingInvoice(reading(draft.invoices), reading(invoice));
  const blocker = outcomeBlocker(invoice, standing);
  if (blocker) throw new Error(blocker);
  if (outcome === "non_inviata") return takeBackSending(draft, scope, invoice);
  if (outcome !== "consegnata" && outcome !== "scartata") throw new Error("Esito SDI non valido.");
  if (invoice.sdiState === outcome) return invoice;
  const reason = `Esito letto sul portale da ${userName(draft, scope.id)}.`;
  applyOutcome(draft, scope, invoice, outcome, reason, new Date().toISOString());
  invoice.sdiReadBy = scope.id;
  return invoice;
}

/**
 * Takes over what the exchange system says of an invoice in a message of the mailbox. Read again, it changes nothing.
 * Answers with what its reader has to do.
 */
export function takeReceipt(
  draft: Snapshot,
  scope: Scope,
  { linkedInvoiceId }: PecMessage,
  header: FetchedPecHeader,
): string | undefined {
  const invoice = recordById(draft.invoices, linkedInvoiceId);
  if (!invoice || !isOwnDocument(invoice) || speakerOf(header) !== "sdi") return undefined;
  const receipt = receiptFor(header, invoice);
  if (!receipt || !isNews(invoice, receipt)) return undefined;
  const wasReplaced = isReplaced(invoice);
  if (invoice.state === "archiviata" && !wasReplaced) return undefined;
  const standing = standingInvoice(reading(draft.invoices), reading(invoice));
  if (receipt.outcome === "consegnata" && wasReplaced && standing.sdiState === "consegnata") {
    return warnOfBoth(draft, invoice, standing, receipt);
  }
  if (wasReplaced && receipt.outcome === "scartata") {
    invoice.sdiState = "scartata";
    delete invoice.sdiReadBy;
    return undefined;
  }
  const isConfirmed = invoice.sdiState === receipt.outcome;
  const wasHandedOver = invoice.sdiState !== "in_coda";
  delete invoice.sdiReadBy;
  if (!isConfirmed) {
    applyOutcome(draft, scope, invoice, receipt.outcome, `${receipt.detail} (${receipt.name}).`, header.arrivedAt);
  }
  const document = `Fattura ${documentName(invoice)}`;
  if (receipt.outcome === "scartata") {
    const remedy = `${document} scartata dallo SDI: aprila e scrivi la sostituta.`;
    return wasHandedOver ? `${remedy} ${mayBeOfCopy}` : remedy;
  }
  const news = [
    wasReplaced && `${document} consegnata: vale al posto della sostituta, che e ritirata.`,
    receipt.type === "mancata_consegna" && `${document} emessa ma non recapitata: avvisa il cliente.`,
  ].filter(Boolean);
  return news.join(" ") || undefined;
}

/** Who uploads a file himself may do so twice: the exchange system takes one and refuses the other. */
const mayBeOfCopy =
  "Se pero hai caricato il file due volte, lo scarto puo essere della copia: guarda prima sul portale.";

/** Two invoices have been issued for one. */
function warnOfBoth(draft: Snapshot, invoice: Invoice, standing: Invoice, { name }: SdiReceipt): string {
  const warning = `Lo SDI ha consegnato sia la fattura ${documentName(invoice)} (${name}) sia la ${documentName(standing)} che la sostituisce. In Telvara vale la sostituta: annulla la prima con una nota di credito sul portale Fatture e Corrispettivi.`;
  addSdiLog(draft, invoice.id, "warn", "outcome", warning);
  return warning;
}

/**
 * What has been delivered stays so: the same file sent once more is refused, under the same name. In whatever order the
 * two receipts arrive, they end alike.
 */
function isNews({ sdiState, sdiReadBy }: Invoice, { outcome }: SdiReceipt): boolean {
  return sdiReadBy !== undefined || (sdiState !== "consegnata" && sdiState !== outcome);
}

function receiptFor(
  { subject, attachmentNames, arrivedAt }: FetchedPecHeader,
  { sdiState, createdAt }: Invoice,
): SdiReceipt | undefined {
  if (namesAnyFile(subject, attachmentNames)) return sdiReceipt(subject, attachmentNames);
  // A number fits the refused invoice and the one in its place.
  return sdiState !== "non_inviata" && arrivedAt >= createdAt ? outcomeInWords(subject) : undefined;
}

/** A message as it asks for something, or no more: what concerns no invoice only keeps its mark in the mailbox. */
export function asSeenTo(data: Snapshot, message: PecMessage): PecMessage {
  if (isDealtWith(data, message)) return settledMessage(message);
  const asks = isCriticalPecMessage(message) || isUnlinkedReceipt(message);
  return asks && !concernsInvoice(message) ? { ...message, isSettled: true } : message;
}

function concernsInvoice(message: PecMessage): boolean {
  const { linkedInvoiceId, subject, attachmentNames } = message;
  if (linkedInvoiceId || speakerOf(message) === "sdi" || namesAnyFile(subject, attachmentNames)) return true;
  return /fattur/i.test(subject);
}

/** Whether nobody has to see any more to what a message reports. */
function isDealtWith(data: Snapshot, message: PecMessage): boolean {
  const invoice = recordById(data.invoices, message.linkedInvoiceId);
  if (!invoice || !isCriticalPecMessage(message)) return false;
  if (invoice.state === "archiviata") return true;
  const { subject, attachmentNames } = message;
  const isAboutExchange = speakerOf(message) === "sdi" || namesAnyFile(subject, attachmentNames);
  // Who wasn't reached finds an issued invoice on the portal; a refused copy changes nothing.
  return isAboutExchange ? invoice.sdiState === "consegnata" : isRemindedAgain(data, message, reading(invoice));
}

/** A mail to the customer did not arrive: until the next one does, or he has paid. */
function isRemindedAgain(data: Snapshot, { receivedAt }: PecMessage, invoice: Invoice): boolean {
  const isLater = ({ invoiceId, status, sentAt = "" }: PaymentReminder) =>
    invoiceId === invoice.id && status === "inviato" && sentAt > receivedAt;
  return !exceeds(invoiceResidual(data, invoice), 0) || reading(data.paymentReminders).some(isLater);
}

function applyOutcome(
  draft: Snapshot,
  scope: Scope,
  invoice: Invoice,
  outcome: SdiOutcome,
  reason: string,
  answeredAt: string,
): void {
  const isRefused = outcome === "scartata";
  const isTakenBack = !isRefused && isRejected(invoice);
  const consequences = isRefused
    ? consequencesOfRefusal(draft, reading(invoice))
    : isTakenBack
      ? consequencesOfReturn(draft, reading(invoice))
      : [];
  if (isRefused) reversePosting(draft, scope, invoice);
  if (isTakenBack) {
    delete invoice.withdrawal;
    withdrawReplacement(draft, scope, invoice);
    restorePosting(draft, scope, invoice);
  }
  invoice.state = outcome;
  invoice.sdiState = outcome;
  invoice.updatedAt = new Date().toISOString();
  if (isRefused) invoice.refusedAt = answeredAt;
  else delete invoice.refusedAt;
  const summary = isRefused
    ? "Fattura scartata dallo SDI: e come se non fosse mai stata emessa."
    : "Fattura emessa e consegnata.";
  addSdiLog(
    draft,
    invoice.id,
    isRefused ? "warn" : "info",
    "outcome",
    [summary, reason, ...consequences].filter(Boolean).join(" "),
  );
}

/**
 * An invoice that was delivered after all takes the place of what was written in its own: what was collected or credited
 * on that counts on it.
 */
function withdrawReplacement(draft: Snapshot, scope: Scope, invoice: Invoice): void {
  const { id } = standingInvoice(reading(draft.invoices), reading(invoice));
  if (id === invoice.id) return;
  const replacement = recordById(draft.invoices, id)!;
  const at = new Date().toISOString();
  if (!isRejected(replacement)) {
    const reason = `lo SDI ha consegnato la ${documentName(invoice)} che sostituiva`;
    reversePosting(draft, scope, replacement, `ritirata: ${reason}`);
    replacement.withdrawal = { reason: `${reason}.`, at, byName: userName(draft, scope.id) };
    if (replacement.sdiState === "in_coda") replacement.sdiState = "non_inviata";
    const note = replacement.sdiState === "inviata" ? " Se lo SDI la scarta come doppia, non c'e altro da fare." : "";
    addSdiLog(draft, id, "warn", "outcome", `Fattura ritirata: ${reason}.${note}`);
  }
  replacement.state = "archiviata";
  replacement.updatedAt = at;

  const next = findRecord(draft.invoices, ({ replacesInvoiceId }) => replacesInvoiceId === invoice.id)!;
  next.replacesInvoiceId = invoice.replacesInvoiceId;
  invoice.replacesInvoiceId = id;
}

/** Whoever took the file away has not uploaded it: the invoice is as it was before. */
function takeBackSending(draft: Snapshot, scope: Scope, invoice: Invoice): Invoice {
  if (invoice.sdiState !== "inviata") throw new Error("La fattura ha gia una risposta dello SDI: e stata caricata.");
  const note = reading(draft.invoices).find(
    (one) => one.relatedInvoiceId === invoice.id && isAdjustmentNote(one) && isOwed(one),
  );
  if (note) throw new Error(`La nota ${documentName(note)} rettifica questa fattura: e stata caricata.`);
  const { accountingMovementId: movementId } = invoice;
  if (movementId) reverseMovement(draft, scope, { movementId });
  invoice.state = "emessa";
  invoice.sdiState = "non_inviata";
  delete invoice.partyAsSent;
  invoice.updatedAt = new Date().toISOString();
  const message = `Non ancora caricata sul portale, dice ${userName(draft, scope.id)}: torna da inviare.`;
  addSdiLog(draft, invoice.id, "info", "outcome", message);
  return invoice;
}

/** What its user has to see to himself. */
function consequencesOfRefusal(data: Snapshot, invoice: Invoice): string[] {
  const closed = closedPeriodOf(data, invoice);
  const collected = paidAmount(data, invoice.id);
  return [
    collected > 0 && `I ${formatEuro(collected)} gia incassati passano alla fattura che la sostituisce.`,
    closed && `La liquidazione IVA ${closed}, gia chiusa, la comprendeva: e cambiata e va ricontrollata.`,
  ].filter((text) => text !== undefined && text !== false);
}

function consequencesOfReturn(data: Snapshot, invoice: Invoice): string[] {
  const closed = closedPeriodOf(data, invoice);
  return [
    "Non era scartata: torna in IVA, contabilita e scadenze com'era.",
    closed ? `La liquidazione IVA ${closed} e gia chiusa: e cambiata e va ricontrollata.` : "",
  ];
}
