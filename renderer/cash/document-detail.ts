/*
 * Builds the detail of one cash document: a title and a body of Markup made from the record held
 * in the app state. The record is looked up once, then its standing, its open amount and the
 * user's rights settle which notices and buttons appear. The helpers below turn single values into
 * text, links or notices and change nothing. Buttons and links carry their target in data
 * attributes, so what a click does is decided elsewhere.
 */
import { cashDocumentTypeLabel, isF24, onlyMovesMoney, openCashAmount } from "../../shared/cash";
import type { CashLedgerDocument, FiscalCaseControl } from "../../shared/contracts";
import { formatDate, formatEuro, formatPercentPrecise } from "../../shared/format";
import { stands } from "../../shared/reversal";
import { f24Surcharge, rowLabel, writtenRows } from "../../shared/taxes";
import { renderReversed } from "../accounting/reversal";
import { mayAsk } from "../records/access";
import { isUnlinkedCashDocument } from "../records/labels";
import { cashPaymentLabel } from "../records/payment-status";
import { recordById } from "../records/records";
import { renderRisk } from "../records/risk";
import { appState, ifLoaded } from "../records/state";
import { canOpenDetail } from "../shell/detail";
import { renderAttachmentButton } from "../shell/files";
import type { Detail } from "../shell/registry";
import { canOpenView } from "../shell/views";
import { facts, pill, renderInfoField } from "../ui/components";
import { formatAttachmentSize } from "../ui/format";
import { type Content, html, type Markup } from "../ui/html";
import { deductibilities } from "./document-choices";
import { accountName, paymentOf, vatText } from "./documents";

/** Everything that is known of a receipt, an F24 form or a bank statement. */
export function renderCashDocument(id: string): Detail | undefined {
  // The id is looked up among the loaded documents, so one that is not there gives no detail, and
  // the caller has to be ready for undefined.
  const document = recordById(appState.cashDocuments, id);
  if (!document) return undefined;
  // The controls may be absent from a document; the empty default lets the body map over them
  // without a test.
  const { amount, total, risk, professionalControls = [] } = document;
  // These rows serve twice: each becomes a field of its own, and together they give the surcharge,
  // which is shown when it is above zero.
  const rows = writtenRows(document);
  // Two things must hold: the document has not been reversed already, and this user may ask for
  // the command.
  const mayReverse = stands(document) && mayAsk("cash.reverseDocument");
  // A payment is offered for as long as an amount is open, whatever the type of document.
  const mayPay = openCashAmount(document) > 0 && mayAsk("cash.payDocument");
  // Completing concerns F24 forms alone, paid or not, and ends once the form is reversed.
  const mayComplete = document.type === "f24" && stands(document) && mayAsk("cash.completeF24");
  // The name and the content of an attachment are separate: a document can name a file while none
  // is stored. "Allegato salvato" and the size therefore go by the data, not by the name.
  const { attachmentName, attachmentDataUrl, attachmentMimeType, attachmentSize } = document;
  // When total and amount differ, the amount is spelled out as a sum: 100 at a rate of 22 reads as
  // 100 + IVA 22 (22%) = 122, each in euro format. Risk and fiscal controls are left out for a
  // reversed document, which shows the reversal instead. The row of actions is drawn when at least
  // one of its four conditions holds, so no empty bar remains.
  return {
    title: `${cashDocumentTypeLabel(document.type)} - ${document.subjectName}`,
    body: html`
      ${renderReversed("Documento stornato", document.reversedBy)}
      ${stands(document) && html`${renderRisk(risk)}${isUnlinkedCashDocument(document) && renderUnlinked()}`}
      ${facts(html`
        ${renderInfoField("Data", formatDate(document.date))}
        ${renderInfoField("Descrizione", document.description)}
        ${renderInfoField("Categoria", document.category)}
        ${renderInfoField("Importo", total === amount ? formatEuro(total) : `${formatEuro(amount)} + IVA ${vatText(document)} = ${formatEuro(total)}`)}
        ${rows.map((row) => renderInfoField(rowLabel(row), formatEuro(row.amount)))}
        ${f24Surcharge(rows) > 0 && renderInfoField("Di cui sanzioni e interessi", formatEuro(f24Surcharge(rows)))}
        ${isF24(document) && document.vatCredit && renderInfoField("Di cui con credito IVA", formatEuro(document.vatCredit))}
        ${renderInfoField("Pagamento", paymentOf(document).filter(Boolean).join(" - "))}
        ${renderInfoField("Conto / centro", [accountName(document.accountCode), document.costCenterCode].filter(Boolean).join(" / "))}
        ${!onlyMovesMoney(document) && renderInfoField("Deducibilita", deductibilityText(document))}
        ${renderInfoField("Documento", attachmentName)}
        ${renderInfoField("Allegato salvato", attachmentDataUrl ? "Si" : "No")}
        ${attachmentDataUrl && renderInfoField("Tipo/dimensione", `${attachmentMimeType || "-"} / ${formatAttachmentSize(attachmentSize)}`)}
        ${isF24(document) && document.f24Protocol && renderInfoField("Protocollo F24", document.f24Protocol)}
        ${document.movementId && renderInfoField("Movimento contabile", renderMovementLink(document.movementId))}
        ${document.managementItemId && renderInfoField("Voce controllo gestione", renderItemLink(document.managementItemId))}
        ${document.notes && renderInfoField("Note", document.notes)}`)}
      ${stands(document) && professionalControls.map(renderFiscalControl)}
      ${
        (attachmentDataUrl || mayReverse || mayComplete || mayPay) &&
        html`
        <div class="actions">
          ${renderAttachmentButton(document)}
          ${mayReverse && html`<button type="button" class="button" data-action="reverse-cash-document" data-id="${id}">Storna</button>`}
          ${mayPay && html`<button type="button" class="button primary" data-modal="cashPayment" data-document-id="${id}">${cashPaymentLabel(document)}</button>`}
          ${mayComplete && html`<button type="button" class="button primary" data-modal="cashDocument" data-document-id="${id}">Completa F24</button>`}
        </div>`
      }`,
  };
}

/**
 * The percentages follow the label once a cost percentage is recorded. The test is for undefined,
 * so a recorded 0 is still shown. A missing VAT percentage counts as 0: a cost of 70 alone gives
 * the label, 70 and IVA 0.
 */
function deductibilityText(document: CashLedgerDocument): string {
  const { deductible, costDeductibilityPercent: cost, vatRecoverabilityPercent: vat = 0 } = document;
  const label = deductibilities[deductible];
  return cost === undefined ? label : `${label} ${formatPercentPrecise(cost)} / IVA ${formatPercentPrecise(vat)}`;
}

/**
 * The document knows the id of its movement, but the record itself may not be at hand. Plain text
 * then says that it is registered, since a button would have nothing to open.
 */
function renderMovementLink(id: string): Content {
  const movement = ifLoaded(() => recordById(appState.movements, id));
  if (!movement) return "Registrato";
  // The day stands in for a sequence number that is null or undefined.
  const name = `Registrazione ${movement.sequenceNumber ?? formatDate(movement.date)}`;
  return html`<button type="button" class="link-button" data-detail="movement" data-id="${id}">${name}</button>`;
}

/**
 * Here the right to open the detail decides, and the item itself is not looked up. Without that
 * right the link becomes plain text, which still tells that a connection exists.
 */
function renderItemLink(id: string): Content {
  if (!canOpenDetail("management-item")) return "Collegato";
  return html`<button type="button" class="link-button" data-detail="management-item" data-id="${id}">Apri la voce</button>`;
}

/**
 * The first two buttons depend on which views the user can open. The third has no condition, so
 * the notice offers at least one way on.
 */
function renderUnlinked(): Markup {
  return html`
    <section class="notice warning">
      <div>
        <strong>Documento senza casa</strong>
        <p>Non risulta collegato ne a una registrazione di prima nota ne a una voce del controllo di gestione.</p>
      </div>
      <div class="actions">
        ${canOpenView("accounting") && html`<button type="button" class="button small" data-view="accounting">Apri prima nota</button>`}
        ${canOpenView("management") && html`<button type="button" class="button small" data-view="management">Apri costi e ricavi</button>`}
        <button type="button" class="button small" data-modal="kanbanCard">Crea attivita di controllo</button>
      </div>
    </section>`;
}

/** What a professional has still to check of a special fiscal case. */
function renderFiscalControl({ severity, title, detail, accountingHint, action }: FiscalCaseControl): Markup {
  // One test sets both the colour of the notice and its pill, which keeps them in step. Every
  // severity other than "critical" falls to the warning with the amber pill.
  const critical = severity === "critical";
  return html`
    <section class="notice ${critical ? "danger" : "warning"}">
      ${critical ? pill("red", "critico") : pill("amber", "verifica")}
      <div><strong>${title}</strong><p>${detail}</p><p>${accountingHint}</p><p>${action}</p></div>
    </section>`;
}
