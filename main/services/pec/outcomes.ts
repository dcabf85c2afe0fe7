import type {
  Commands,
  Invoice,
  PecMessage,
  Scope,
  SdiOutcome,
  SdiProviderSettings,
  Snapshot,
} from "../../../shared/contracts";
import { formatEuro } from "../../../shared/format";
import { documentName, isOwnDocument, outcomeBlocker } from "../../../shared/invoices";
import { isCriticalPecMessage } from "../../../shared/pec";
import { settlesSamePeriod } from "../../../shared/vat";
import { findRecord, reading, recordById } from "../../storage/draft";
import { reversePosting } from "../accounting/posting";
import { paidAmount } from "../accounting/settlement";
import { addSdiLog, userName } from "../common/audit";
import { requireInvoice } from "../common/company-scope";
import { namesAnyFile, outcomeInWords, type SdiReceipt, sdiReceipt } from "./receipts";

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
  settle(draft, scope, invoice, outcome, `Esito letto sul portale da ${userName(draft, scope.id)}.`);
  return invoice;
}

/**
 * Takes over what a message of the mailbox says of an invoice. Read again, it changes nothing, and neither does one that
 * is older than what is known. Answers with what its reader has to do.
 */
export function takeReceipt(draft: Snapshot, scope: Scope, message: PecMessage): string | undefined {
  const invoice = recordById(draft.invoices, message.linkedInvoiceId);
  const receipt = invoice && isOwnDocument(invoice) && receiptFor(draft, message, invoice);
  if (!receipt || invoice.sdiState === receipt.outcome) return undefined;
  invoice.sdiReceiptAt = message.receivedAt;
  settle(draft, scope, invoice, receipt.outcome, `${receipt.detail} (${receipt.name}).`);
  if (receipt.type === "consegna") return undefined;
  const document = `Fattura ${documentName(invoice)}`;
  return receipt.outcome === "scartata"
    ? `${document} scartata dallo SDI: aprila e scrivi la sostituta.`
    : `${document} emessa ma non recapitata: avvisa il cliente.`;
}

/** A refusal until the invoice is replaced; who wasn't reached finds an issued invoice on the portal. */
export function isDealtWith({ invoices }: Snapshot, message: PecMessage): boolean {
  const invoice = recordById(invoices, message.linkedInvoiceId);
  if (!invoice || !isCriticalPecMessage(message)) return false;
  return (
    invoice.state === "archiviata" || (message.receiptType === "mancata_consegna" && invoice.state === "consegnata")
  );
}

function receiptFor(data: Snapshot, message: PecMessage, invoice: Invoice): SdiReceipt | undefined {
  const { subject, attachmentNames, receivedAt } = message;
  // So providers mark what reached a certified mailbox as ordinary mail: anybody may have written it.
  if (/^\s*anomalia messaggio/i.test(subject)) return undefined;
  if (namesAnyFile(subject, attachmentNames)) {
    const isNews = receivedAt > (invoice.sdiReceiptAt ?? "") && invoice.state !== "archiviata";
    return isNews ? sdiReceipt(subject, attachmentNames) : undefined;
  }
  // Words fit many messages: the provider's own receipts, too, speak of deliveries.
  const isAwaited = ["in_coda", "inviata"].includes(invoice.sdiState) && receivedAt >= invoice.createdAt;
  return isAwaited && isFromExchangeSystem(message, data.sdiProviderSettings) ? outcomeInWords(subject) : undefined;
}

/** Providers wrap a certified message in one of their own, which names its sender. */
function isFromExchangeSystem({ from }: PecMessage, { pecAddress }: SdiProviderSettings): boolean {
  const wrapped = /^"?per conto di:\s*([^\s"<>]+)"?\s*<posta-certificata@/i.exec(from)?.[1];
  const sender = (wrapped ?? /<([^<>]+)>\s*$/.exec(from)?.[1] ?? from).trim().toLowerCase();
  return sender.endsWith("@pec.fatturapa.it") || (sender !== "" && sender === pecAddress?.trim().toLowerCase());
}

function settle(draft: Snapshot, scope: Scope, invoice: Invoice, outcome: SdiOutcome, reason: string): void {
  const isRefused = outcome === "scartata";
  const consequences = isRefused ? consequencesOfRefusal(draft, reading(invoice)) : [];
  if (isRefused) reversePosting(draft, scope, invoice);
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
function consequencesOfRefusal(data: Snapshot, { id, companyId, issueDate }: Invoice): string[] {
  const period = issueDate.slice(0, 7);
  const company = recordById(reading(data.companies), companyId);
  const closed = findRecord(
    reading(data.vatLiquidations),
    (one) => one.status === "chiusa" && company !== undefined && settlesSamePeriod(company, one, period),
  );
  const collected = paidAmount(data, id);
  return [
    collected > 0 && `I ${formatEuro(collected)} gia incassati passano alla fattura che la sostituisce.`,
    closed && `La liquidazione IVA ${closed.period}, gia chiusa, la comprendeva: e cambiata e va ricontrollata.`,
  ].filter((text) => text !== undefined && text !== false);
}
