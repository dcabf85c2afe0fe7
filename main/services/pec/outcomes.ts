import type {
  Commands,
  Invoice,
  PaymentReminder,
  PecMessage,
  Scope,
  SdiOutcome,
  Snapshot,
  VatLiquidation,
} from "../../../shared/contracts";
import { formatEuro } from "../../../shared/format";
import { documentName, isOwnDocument, isRejected, isReplaced, outcomeBlocker } from "../../../shared/invoices";
import { exceeds } from "../../../shared/money";
import { isCriticalPecMessage } from "../../../shared/pec";
import { settlesSamePeriod } from "../../../shared/vat";
import { findRecord, reading, recordById } from "../../storage/draft";
import { restorePosting, reversePosting } from "../accounting/posting";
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
  const blocker = outcomeBlocker(invoice);
  if (blocker) throw new Error(blocker);
  if (outcome !== "consegnata" && outcome !== "scartata") throw new Error("Esito SDI non valido.");
  if (invoice.sdiState === outcome) return invoice;
  settle(draft, scope, invoice, outcome, `Esito letto sul portale da ${userName(draft, scope.id)}.`);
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
  if (!receipt) return undefined;
  if (invoice.state === "archiviata") return warnOfReplaced(draft, invoice, receipt);
  if (!isNews(invoice, receipt)) return undefined;
  const isConfirmed = invoice.sdiState === receipt.outcome;
  delete invoice.sdiReadBy;
  if (!isConfirmed) settle(draft, scope, invoice, receipt.outcome, `${receipt.detail} (${receipt.name}).`);
  if (receipt.type === "consegna") return undefined;
  const document = `Fattura ${documentName(invoice)}`;
  return receipt.outcome === "scartata"
    ? `${document} scartata dallo SDI: aprila e scrivi la sostituta.`
    : `${document} emessa ma non recapitata: avvisa il cliente.`;
}

/** Nothing is taken back once another invoice stands in its place; but then two may stand for one. Said once. */
function warnOfReplaced(draft: Snapshot, invoice: Invoice, { outcome, name }: SdiReceipt): string | undefined {
  if (outcome !== "consegnata" || !isReplaced(invoice)) return undefined;
  const warning = `Lo SDI ha consegnato anche la fattura ${documentName(invoice)} che hai sostituito (${name}): non inviare la sostituta o, se e gia partita, annullala con una nota di credito.`;
  const isSaid = reading(draft.sdiLogs).some(
    ({ invoiceId, message }) => invoiceId === invoice.id && message === warning,
  );
  if (isSaid) return undefined;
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

/** Whether nobody has to see any more to what a message reports. */
export function isDealtWith(data: Snapshot, message: PecMessage): boolean {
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

function settle(draft: Snapshot, scope: Scope, invoice: Invoice, outcome: SdiOutcome, reason: string): void {
  const isRefused = outcome === "scartata";
  const isTakenBack = !isRefused && isRejected(invoice);
  const consequences = isRefused
    ? consequencesOfRefusal(draft, reading(invoice))
    : isTakenBack
      ? consequencesOfReturn(draft, reading(invoice))
      : [];
  if (isRefused) reversePosting(draft, scope, invoice);
  if (isTakenBack) restorePosting(draft, scope, invoice);
  invoice.state = outcome;
  invoice.sdiState = outcome;
  invoice.updatedAt = new Date().toISOString();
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

/** What its user has to see to himself. */
function consequencesOfRefusal(data: Snapshot, invoice: Invoice): string[] {
  const closed = closedSettlement(data, invoice);
  const collected = paidAmount(data, invoice.id);
  return [
    collected > 0 && `I ${formatEuro(collected)} gia incassati passano alla fattura che la sostituisce.`,
    closed && `La liquidazione IVA ${closed.period}, gia chiusa, la comprendeva: e cambiata e va ricontrollata.`,
  ].filter((text) => text !== undefined && text !== false);
}

function consequencesOfReturn(data: Snapshot, invoice: Invoice): string[] {
  const closed = closedSettlement(data, invoice);
  return [
    "Non era scartata: torna in IVA, contabilita e scadenze com'era.",
    closed ? `La liquidazione IVA ${closed.period} e gia chiusa: e cambiata e va ricontrollata.` : "",
  ];
}

function closedSettlement(data: Snapshot, { companyId, issueDate }: Invoice): VatLiquidation | undefined {
  const period = issueDate.slice(0, 7);
  const company = recordById(reading(data.companies), companyId);
  return findRecord(
    reading(data.vatLiquidations),
    (one) => one.status === "chiusa" && company !== undefined && settlesSamePeriod(company, one, period),
  );
}
