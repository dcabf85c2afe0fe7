import type { Invoice } from "../../shared/contracts";
import { localToday } from "../../shared/dates";
import {
  correctedInvoiceId,
  creditsAnother,
  isOwnDocument,
  issueDateRefusal,
  partyRefusal,
  postingBlocker,
  sdiQueueBlocker,
  sendsAutomatically,
} from "../../shared/invoices";
import { canEditCompanyData, canManageInvoices, canSendSdi, canUseAccounting } from "../records/access";
import { isCorrectableInvoice, isIssuableInvoice } from "../records/invoices";
import { settlementLabel } from "../records/payment-status";
import { invoiceResidual, isOpenItem } from "../records/receivables";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { companyDataRefusal } from "../registries/company-rules";
import { iconButton, pill } from "../ui/components";
import { type Content, html, type Markup, nothing } from "../ui/html";

// What can be done with an invoice: a button, the reason why not, or nothing for whoever may not do it at all. Issue,
// dispatch, posting and settlement follow one another, so that at most one of their buttons is ever open: the next step.

export function issueBlocker(invoice: Invoice): string | undefined {
  if (!isIssuableInvoice(invoice)) return "Questa fattura non e nello stato corretto per l'emissione.";
  const party = recordById(appState.customers, invoice.customerId);
  return (
    missingCompanyData(invoice) ?? issueDateRefusal(invoice, localToday()) ?? (party && partyRefusal(invoice, party))
  );
}

function missingCompanyData({ companyId }: Invoice): string | undefined {
  const company = recordById(appState.companies, companyId);
  return company && companyDataRefusal(company);
}

/** The way to what the invoice's company lacks, or to whoever may enter it. */
function completeCompany({ companyId }: Invoice): Markup {
  if (!canEditCompanyData()) return html`Li completa l'amministratore dell'azienda.`;
  return html`<button type="button" class="link-button" data-modal="company" data-over data-company-id="${companyId}">Completa i dati</button>`;
}

/** Why this user cannot send the invoice to the exchange system now; nothing when he can. */
export function sdiSendBlocker(invoice: Invoice): string | undefined {
  if (canSendSdi()) return sdiQueueBlocker(invoice);
  return "Invio SDI disponibile solo per amministratore azienda o amministratore piattaforma.";
}

/**
 * A button that cannot be used now, with the reason in sight. Like the buttons beside it, it is known by its label, so
 * that none of them turns into another under the user's finger when the invoice moves on.
 */
function blockedButton(label: string, reason: string, way: Content = nothing): Markup {
  return html`
    <span class="blocked" data-key="${label}">
      <button type="button" class="button" disabled title="${reason}">${label}</button>
      <small>${reason} ${way}</small>
    </span>`;
}

export function renderSendSdiButton(invoice: Invoice): Markup {
  if (!canSendSdi()) return nothing;
  const label = "Invia con SDI";
  const reason = sdiQueueBlocker(invoice);
  if (reason) return blockedButton(label, reason);
  const { sdiProvider } = appState;
  if (!sdiProvider || !sendsAutomatically(sdiProvider)) return nothing;
  return html`<button type="button" class="button ${sdiProvider.transmits && "primary"}" data-key="${label}" data-action="sdi" data-id="${invoice.id}">${label}</button>`;
}

/** Where nothing takes an invoice to the exchange system, its user does: then this is the next step, and says how. */
export function renderXmlButton(invoice: Invoice): Markup {
  const byHand = canSendSdi() && !appState.sdiProvider?.transmits;
  const isNext = byHand && !sdiQueueBlocker(invoice);
  const waits = byHand && isOwnDocument(invoice) && invoice.sdiState === "in_coda";
  const isLeftToOthers = !canSendSdi() && !sdiQueueBlocker(invoice);
  return html`
    ${isLeftToOthers && html`<small data-key="sent-by">Non è ancora inviata: allo SDI la invia l'amministratore dell'azienda. Scaricare l'XML non la invia.</small>`}
    ${(isNext || waits) && html`<small data-key="hand-over">Scarica l'XML e caricalo sul portale Fatture e Corrispettivi dell'Agenzia: cosi la fattura e inviata.</small>`}
    <button type="button" class="button ${isNext && "primary"}" data-key="xml" data-action="download-xml" data-id="${invoice.id}">Scarica XML</button>`;
}

export function renderPostAccountingButton(
  invoice: Invoice,
  look = "button primary",
  label = "Registra in contabilita",
): Markup {
  if (!canUseAccounting()) return nothing;
  const reason = postingBlocker(invoice);
  if (reason) return blockedButton(label, reason);
  return html`<button type="button" class="${look}" data-key="${label}" data-action="post" data-id="${invoice.id}">${label}</button>`;
}

export function renderIssueButton(invoice: Invoice): Markup {
  if (!canManageInvoices()) return nothing;
  if (isIssuableInvoice(invoice)) {
    const reason = issueBlocker(invoice);
    if (reason) return blockedButton("Emetti", reason, missingCompanyData(invoice) && completeCompany(invoice));
    return html`<button type="button" class="button primary" data-key="Emetti" data-action="issue" data-id="${invoice.id}">Emetti</button>`;
  }
  if (invoice.state !== "bozza" && invoice.state !== "validata") return nothing;
  return blockedButton("Emetti", "Solo le fatture attive possono essere emesse dall'app.");
}

export function renderCreditDebitNoteButtons(invoice: Invoice): Markup {
  if (!canManageInvoices() || !isCorrectableInvoice(invoice)) return nothing;
  return html`
    <button type="button" class="button" data-key="credit" data-action="create-credit-note" data-id="${invoice.id}">Nota credito</button>
    <button type="button" class="button" data-key="debit" data-action="create-debit-note" data-id="${invoice.id}">Nota debito</button>`;
}

/** What is credited is paid back on the invoice that the note corrects. */
function settledDocument(invoice: Invoice): Invoice {
  return (creditsAnother(invoice) && recordById(appState.invoices, correctedInvoiceId(invoice))) || invoice;
}

export function renderSettlementButton(document: Invoice, look = "button primary", installmentId?: string): Markup {
  const invoice = settledDocument(document);
  if (!canUseAccounting()) return nothing;
  if (!isOpenItem(invoice)) return isSettled(document) ? pill("green", "partita chiusa") : nothing;
  if (document !== invoice && invoiceResidual(invoice) > 0) return nothing;
  return html`<button type="button" class="${look}" data-key="settlement" data-modal="settlement" data-settlement-invoice-id="${invoice.id}" data-settlement-installment-id="${installmentId}">${settlementLabel(invoice)}</button>`;
}

function isSettled(invoice: Invoice): boolean {
  return invoice.accountingMovementId !== undefined && !creditsAnother(invoice);
}

/** The way to the settlement from a row of a list, where only what is open matters. */
export function renderSettlementIcon(invoice: Invoice): Markup | false {
  return (
    canUseAccounting() &&
    isOpenItem(invoice) &&
    iconButton(
      "banknote",
      settlementLabel(invoice),
      html`data-modal="settlement" data-settlement-invoice-id="${invoice.id}"`,
    )
  );
}
