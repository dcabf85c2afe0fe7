/*
 * Builds what the detail modal shows for one invoice: its document, or in its place the movements
 * linked to it. Opening a document finds the invoice in the shared state, records it as selected
 * and puts the body together from small renderers, many of which return nothing when their part
 * does not apply. Each reads the state for itself, so a new rendering picks up whatever has
 * changed. Only opening writes to the state, and it does so before the body is rendered, because
 * the body ends with the stored validation result.
 */
import {
  invoicePayableAmount,
  isInvoiceSettlementMovement,
  overaskedPayment,
  vatPaidByBuyer,
} from "../../shared/amounts";
import type {
  AccountingMovement,
  FatturaPaValidation,
  Invoice,
  InvoiceInstallment,
  InvoiceLine,
} from "../../shared/contracts";
import { formatDate, formatDateTime, formatEuro } from "../../shared/format";
import { documentName, invoiceTitle, isRejected, isReplaced, postingBlocker } from "../../shared/invoices";
import { ascending } from "../../shared/lists";
import { standing } from "../../shared/reversal";
import { withoutMarkers } from "../../shared/studio";
import { closeSentence, counted } from "../../shared/text";
import { canReviewInvoices, canUseAccounting, isModuleEnabled, mayAsk } from "../records/access";
import { activeCompanyInvoices } from "../records/active-client";
import { explainedCode } from "../records/catalogs";
import { assessInvoiceRisk } from "../records/invoice-risk";
import { customerDisplayName } from "../records/labels";
import { renderMovementCard } from "../records/movement-card";
import { isMovementBalanced, movementTotals } from "../records/movements";
import { invoicePaymentStatus } from "../records/payment-status";
import {
  invoiceResidual,
  lastSettlementDate,
  listOpenInstallments,
  nextDueDate,
  settledAmountForInvoice,
} from "../records/receivables";
import { recordById } from "../records/records";
import { renderRisk } from "../records/risk";
import { appState } from "../records/state";
import type { Detail } from "../shell/registry";
import { type Column, facts, panel, panelBody, pill, renderInfoField, table, totals, twoLines } from "../ui/components";
import { humanizeCode } from "../ui/format";
import { type Content, html, type Markup, nothing } from "../ui/html";
import { formatNumber } from "../ui/inputs";
import { renderDeductibleVat } from "./deductible-vat";
import {
  renderCreditDebitNoteButtons,
  renderIssueButton,
  renderPostAccountingButton,
  renderSendSdiButton,
  renderSettlementButton,
  renderXmlButton,
} from "./guards";
import { renderOrigin } from "./note-link";
import { renderInvoiceTimeline, renderOutcome, renderStampDuty, sdiTone } from "./progress";
import { renderSdiLog } from "./sdi-channel";
import { renderWithdrawal, renderWithdrawButton } from "./withdrawal";

/** The invoice document, as the detail modal shows it. The last check of another invoice is forgotten. */
export function openInvoiceDocument(id: string): Detail | undefined {
  // Searches all invoices, not just those of the active company, so a document can be opened from
  // wherever its id is known.
  const invoice = recordById(appState.invoices, id);
  if (!invoice) return undefined;
  // `detailRecord` still names what was open before. Opening the same invoice again therefore
  // keeps its result, which lets a validation show up in the document just validated. This must
  // come before `renderInvoiceDetail`, or the result of another invoice would appear once more.
  if (appState.detailRecord?.id !== id) appState.validationResult = undefined;
  // The view of classification rules reads this id too, so it will show the proposals for the
  // invoice opened last.
  appState.selectedInvoiceId = id;
  return {
    title: invoiceTitle(invoice),
    body: renderInvoiceDetail(invoice),
    layout: "wide",
  };
}

/**
 * A withdrawal takes the place of the timeline when there is one. Among the totals, "Netto"
 * appears only when a withholding or VAT paid by the buyer sets the amount to pay apart from the
 * total. The discount is stored without its sign and negated for display.
 */
function renderInvoiceDetail(invoice: Invoice): Markup {
  const { imponibile, imposta, totale, lines, causale, bolloAmount, discount, withholding, pensionFund } = invoice;
  const vatOfBuyer = vatPaidByBuyer(invoice);
  return html`
    ${renderWithdrawal(invoice) ?? renderInvoiceTimeline(invoice)}
    ${renderOutcome(invoice)}
    ${!isReplaced(invoice) && renderRisk(assessInvoiceRisk(invoice))}
    ${!isRejected(invoice) && renderStampDuty(invoice)}
    ${facts(renderFields(invoice))}
    ${renderOrigin(invoice)}
    ${renderStatedPayment(invoice)}
    ${panel({
      title: "Righe",
      content: html`
        ${table({ label: "Righe della fattura", columns: lineColumns, rows: lines, key: ({ id }) => id, empty: nothing })}
        <footer class="panel-foot">
          ${causale && html`<p><strong>Causale</strong> ${causale}</p>`}
          ${totals({
            Cassa: pensionFund && formatEuro(pensionFund.contributionAmount),
            Imponibile: formatEuro(imponibile),
            IVA: formatEuro(imposta),
            Bollo: bolloAmount ? formatEuro(bolloAmount) : undefined,
            Sconto: discount ? formatEuro(-discount) : undefined,
            Totale: formatEuro(totale),
            Ritenuta: withholding && formatEuro(withholding.amount),
            "IVA versata dall'acquirente": vatOfBuyer ? formatEuro(vatOfBuyer) : undefined,
            Netto: withholding || vatOfBuyer ? formatEuro(invoicePayableAmount(invoice)) : undefined,
          })}
        </footer>
        ${renderDeductibleVat(invoice)}`,
    })}
    ${renderInstallments(invoice)}
    <div class="grid">
      ${renderInvoiceAccountingCard(invoice)}
      ${isModuleEnabled("sdi") && renderInvoiceSdiLogCard(invoice)}
      ${isModuleEnabled("studio") && renderInvoiceNotesCard(invoice)}
    </div>
    ${renderActions(invoice)}
    ${appState.validationResult && renderValidationResult(appState.validationResult)}`;
}

// Facts

function renderFields(invoice: Invoice): Markup[] {
  // Decides the wording only: a sale is collected, a purchase is paid. The amounts are computed
  // alike for both.
  const sale = invoice.cycle === "attiva";
  const lastSettlement = lastSettlementDate(invoice);
  const { accountingRegister, accountingSectional, accountingRegisteredAt } = invoice;
  // The catalogues may not be loaded yet. The empty object keeps the destructuring from failing
  // and leaves the three lists undefined.
  const { invoiceTypes, paymentTerms, paymentModes } = appState.catalogs ?? {};
  // Pairs in an array keep the order of display and allow labels that depend on the invoice. TD04,
  // the FatturaPA code for a credit note, is tested before the cycle, so a note reads "Rimborsato"
  // on either side. Its settled amount may be negative, hence the absolute value.
  const fields: [label: string, value: Content][] = [
    ["Numero", documentName(invoice)],
    ["Tipo", explainedCode(invoiceTypes, invoice.type)],
    ["Data emissione", formatDate(invoice.issueDate)],
    ["Scadenza", formatDate(nextDueDate(invoice))],
    ["Stato documento", humanizeCode(invoice.state)],
    ["Stato SDI", humanizeCode(invoice.sdiState)],
    ["Controparte", customerDisplayName(invoice.customerId)],
    [
      "Pagamento",
      html`${explainedCode(paymentTerms, invoice.paymentTerms)} / ${explainedCode(paymentModes, invoice.paymentMode)}`,
    ],
    ["Protocollo contabile", invoice.accountingProtocol ?? "Non ancora assegnato"],
    ["Registro", accountingRegister ? humanizeCode(accountingRegister) : "Non ancora assegnato"],
    ["Sezionale IVA", accountingSectional ? humanizeCode(accountingSectional) : "Non ancora assegnato"],
    ["Data registrazione", accountingRegisteredAt ? formatDateTime(accountingRegisteredAt) : "Non registrata"],
    ["Registrato da", invoice.accountingRegisteredByName ?? "Non ancora registrato"],
    [sale ? "Stato incasso" : "Stato pagamento", invoicePaymentStatus(invoice).label],
    [
      invoice.type === "TD04" ? "Rimborsato" : sale ? "Incassato" : "Pagato",
      formatEuro(Math.abs(settledAmountForInvoice(invoice))),
    ],
    ["Residuo", formatEuro(invoiceResidual(invoice))],
    ["Ultimo movimento", lastSettlement ? formatDate(lastSettlement) : "Nessuno"],
  ];
  return fields.map(([label, value]) => renderInfoField(label, value));
}

/** An advance is often paid before the document that charges the whole. */
function renderStatedPayment(invoice: Invoice): Markup {
  const { statedPayment, cycle } = invoice;
  // Goes first because only one notice is shown: a document that asks for too much gets that
  // message instead of the one on the remainder.
  const overasked = overaskedPayment(invoice);
  if (overasked) return html`<section class="notice" data-key="stated-payment"><p>${overasked}</p></section>`;
  const residual = invoiceResidual(invoice);
  // Of 1,000 to pay, a document that states 700 leaves 300 to explain. While nothing is settled
  // the residual is 1,000 and the notice tells of 300; once these are recorded the residual is
  // 700, no longer above the stated payment, and the notice goes.
  if (!statedPayment || residual <= statedPayment) return nothing;
  const [rest, entry] = [formatEuro(residual - statedPayment), cycle === "attiva" ? "incasso" : "pagamento"];
  return html`
    <section class="notice" data-key="stated-payment">
      <p>
        Il documento chiede di pagare ${formatEuro(statedPayment)} su ${formatEuro(invoicePayableAmount(invoice))}.
        Se gli altri ${rest} sono gia stati versati, per esempio come acconto, registrali come ${entry}: fino ad allora restano aperti.
      </p>
    </section>`;
}

/** The plan of an invoice that is paid in several parts, and what is left of each. */
function renderInstallments(invoice: Invoice): Markup {
  // A single instalment would only repeat the due date and the residual of the fields above. The
  // rows are sorted in a copy by `toSorted`, so the invoice in the state keeps its own order.
  if (invoice.installments.length < 2) return nothing;
  // Looked up by id for each row. An instalment that is not in the list of open ones shows a
  // residual of zero: of two parts of 500, with only the second listed, the first reads as
  // settled.
  const open = new Map(listOpenInstallments(invoice).map((part) => [part.id, part.open]));
  return panel({
    title: "Piano scadenze",
    content: table<InvoiceInstallment>({
      label: "Rate della fattura",
      rows: invoice.installments.toSorted(ascending(({ dueDate }) => dueDate)),
      key: ({ id }) => id,
      columns: [
        { title: "Scadenza", cell: ({ dueDate }) => formatDate(dueDate) },
        { title: "Importo", kind: "amount", cell: ({ amount }) => formatEuro(amount) },
        { title: "Residuo", kind: "amount", cell: ({ id }) => formatEuro(open.get(id) ?? 0) },
      ],
      empty: nothing,
    }),
  });
}

/**
 * Stands below the function that uses it, which works because it is read only when a document is
 * rendered, after the module has been evaluated.
 */
const lineColumns: Column<InvoiceLine>[] = [
  {
    title: "Descrizione",
    // The codes are always named, with a dash for a missing one, so that a line not yet classified
    // stands out.
    cell: ({ productCode, description, accountCode, costCenterCode, projectCode }) =>
      twoLines(
        productCode ? `${productCode} - ${description}` : description,
        `Conto ${accountCode || "-"} · Centro ${costCenterCode || "-"} · Progetto ${projectCode || "-"}`,
      ),
  },
  {
    title: "Quantita e prezzo",
    kind: "amount",
    // A missing unit becomes "pz", and the VAT nature is added only where there is one: three
    // pieces at 22% end in "IVA 22%", with no dangling dash.
    cell: ({ quantity, unitOfMeasure, unitPrice, vatRate, vatNature }) =>
      `${formatNumber(quantity)} ${unitOfMeasure || "pz"} x ${formatEuro(unitPrice)} - IVA ${formatNumber(vatRate)}%${vatNature ? ` - ${vatNature}` : ""}`,
  },
];

// What other areas know of the invoice

/** That of a refused invoice was reversed. */
function postingMovement(invoice: Invoice): AccountingMovement | undefined {
  // The link held by the invoice comes first. Without a match, the movements are searched for one
  // that names the invoice, leaving out settlements, since these carry the same invoice id but
  // record its payment. A refused invoice skips that search, though its direct link is still
  // followed.
  const { id, accountingMovementId } = invoice;
  return (
    recordById(appState.movements, accountingMovementId) ??
    (isRejected(invoice)
      ? undefined
      : standing(appState.movements).find(
          (movement) => movement.invoiceId === id && !isInvoiceSettlementMovement(movement),
        ))
  );
}

/**
 * Four cases, tested in this order: refused without a movement, posted but with the movement not
 * at hand, not posted, and posted with its movement. The refusal has to come first, or a refused
 * invoice that still holds a movement id would read as "registrata".
 */
function renderInvoiceAccountingCard(invoice: Invoice): Markup {
  const movement = postingMovement(invoice);
  // A withdrawn invoice counts as refused as well, so the wording tells the two apart by
  // `withdrawal`.
  if (!movement && isRejected(invoice)) {
    return panel({
      title: "Contabilita",
      content: panelBody(
        html`<p>Una fattura ${invoice.withdrawal ? "ritirata" : "scartata"} non si registra: se lo era, la registrazione e stata stornata.</p>`,
      ),
    });
  }
  // The id proves the posting although the movement is not in the state. The text then relies on
  // what the invoice itself holds, and date and protocol are each added only when present.
  if (!movement && invoice.accountingMovementId) {
    const { accountingRegisteredAt: at, accountingProtocol: protocol } = invoice;
    return panel({
      title: "Contabilita",
      tools: pill("green", "registrata"),
      content: panelBody(
        html`<p>Registrata in contabilita${at && ` il ${formatDate(at)}`}${protocol && `, protocollo ${protocol}`}.</p>`,
      ),
    });
  }
  if (!movement) {
    // Shown only to those without access to accounting. A reason that lies in the invoice goes
    // before the one about permission, which is the last resort when nothing else blocks the
    // posting.
    const unavailable = postingBlocker(invoice) ?? "Registrazione disponibile solo con permesso contabilita.";
    return panel({
      title: "Contabilita",
      tools: pill("amber", "da registrare"),
      content: panelBody(
        canUseAccounting()
          ? html`<div class="actions">${renderPostAccountingButton(invoice, "button", "Registra ora")}</div>`
          : html`<p>${unavailable}</p>`,
      ),
    });
  }
  // Totals of this one movement, shown side by side so that a difference can be read off. The
  // label stays "registrata" either way; the colour alone tells whether the movement balances.
  const { debit, credit } = movementTotals([movement]);
  return panel({
    title: "Contabilita",
    tools: pill(isMovementBalanced(movement) ? "green" : "red", "registrata"),
    content: panelBody(html`
      <p>Movimento collegato del ${formatDate(movement.date)}: ${closeSentence(movement.description)}</p>
      <p class="muted">Quadratura Dare/Avere ${formatEuro(debit)} / ${formatEuro(credit)}</p>
      <div class="actions">
        <button type="button" class="button small" data-detail="movement" data-id="${movement.id}">Apri movimento</button>
        ${renderAssets(invoice)}
      </div>`),
  });
}

/** The way from a purchase to the asset that it bought. */
function renderAssets({ id, cycle, type }: Invoice): Content {
  // Sales and credit notes do not buy assets, and without access to accounting there is nothing to
  // open.
  if (cycle !== "passiva" || type === "TD04" || !canUseAccounting()) return nothing;
  // One invoice may have bought several assets. Each gets its own button, and the one to register
  // another stays in any case.
  const assets = appState.fixedAssets.filter(({ invoiceId }) => invoiceId === id);
  return html`
    ${assets.map(
      (asset) =>
        html`<button type="button" class="button small" data-key="${asset.id}" data-detail="fixed-asset" data-id="${asset.id}">Cespite ${asset.description}</button>`,
    )}
    <button type="button" class="button small" data-key="asset" data-modal="fixedAsset" data-asset-invoice-id="${id}">Registra cespite</button>`;
}

function renderInvoiceSdiLogCard(invoice: Invoice): Markup {
  // The first six entries in the order in which the state holds them; no sorting takes place here.
  const entries = appState.sdiLogs.filter(({ invoiceId }) => invoiceId === invoice.id).slice(0, 6);
  return panel({
    title: "Log SDI",
    tools: pill(sdiTone(invoice), humanizeCode(invoice.sdiState)),
    content: panelBody(
      entries.length > 0
        ? renderSdiLog(entries)
        : html`<p class="muted">Nessun log SDI collegato a questo documento.</p>`,
    ),
  });
}

function renderInvoiceNotesCard({ companyId }: Invoice): Markup {
  // Notes belong to the company, not to the invoice, so all documents of the same client show the
  // same ones.
  const open = appState.professionalNotes.filter((note) => note.companyId === companyId && note.status === "aperta");
  const notes = open.slice(0, 3);
  return panel({
    title: "Note professionali",
    tools: pill(notes.length > 0 ? "amber" : "green", String(notes.length)),
    content: panelBody(
      notes.length > 0
        ? notes.map(
            (note) => html`
              <article>
                <strong>${note.title}</strong>
                <p>${withoutMarkers(note)}</p>
                <small class="muted">${note.authorName} - ${formatDateTime(note.createdAt)}</small>
              </article>`,
          )
        : html`<p class="muted">Nessuna nota aperta per questo cliente.</p>`,
    ),
  });
}

// Actions

function renderActions(invoice: Invoice): Markup {
  // The buttons from the guards get the invoice and decide for themselves what to draw. Here a
  // refused invoice loses sending and posting, while the settlement and withdrawal buttons are
  // still asked. "Classifica" triggers the same action as the button in the view of classification
  // rules.
  const { id } = invoice;
  return html`
    <div class="actions action-bar">
      ${canReviewInvoices() && html`<button type="button" class="button" data-action="validate" data-id="${id}">Valida</button>`}
      ${renderXmlButton(invoice)}
      <button type="button" class="button" data-action="download-pdf" data-id="${id}">Scarica PDF</button>
      ${renderCreditDebitNoteButtons(invoice)}
      ${renderIssueButton(invoice)}
      ${
        isModuleEnabled("controllo") &&
        html`<button type="button" class="button" data-action="apply-classification" data-id="${id}">Classifica</button>`
      }
      ${!isRejected(invoice) && html`${renderSendSdiButton(invoice)}${renderPostAccountingButton(invoice)}`}
      ${renderSettlementButton(invoice)}
      ${renderWithdrawButton(invoice)}
      ${
        mayAsk("accounting.movements") &&
        html`<button type="button" class="button" data-action="invoice-linked-movements" data-id="${id}">Apri movimenti collegati</button>`
      }
    </div>`;
}

function renderValidationResult({ valid, issues }: FatturaPaValidation): Markup {
  // A valid invoice may still have issues, so there are three outcomes: errors in the danger
  // style, a pass with issues as a warning, and a pass without issues in the plain style with a
  // line that says so.
  const passed = issues.length > 0 ? "Validazione superata, con dati da ricontrollare" : "Validazione superata";
  const outcome = valid ? passed : "Validazione con errori";
  return html`
    <section id="invoice-validation" class="notice ${!valid ? "danger" : issues.length > 0 && "warning"}" role="status">
      <div>
        <strong>${outcome}</strong>
        <ul>
          ${issues.map(({ severity, field, message }) => html`<li>${severity} ${field}: ${message}</li>`)}
          ${issues.length === 0 && html`<li>Nessun problema rilevato dalle regole locali.</li>`}
        </ul>
      </div>
    </section>`;
}

/** The movements of an invoice, the oldest first, in place of its document. */
export function linkedMovements(id: string): Detail {
  // Stricter than opening the document: only the active company is searched, and an unknown id
  // throws instead of returning undefined.
  const invoice = recordById(activeCompanyInvoices(), id);
  if (!invoice) throw new Error("Documento non trovato.");
  // Includes settlements and does not go through `standing`, unlike the search for the posting
  // movement, so more than one entry is common. `filter` returns a new array, which is why the
  // sort below may work in place without reordering the state. Movements of the same date follow
  // their sequence number: 12 comes before 13.
  const movements = appState.movements.filter(({ invoiceId }) => invoiceId === id);
  const protocol = invoice.accountingProtocol ?? "non assegnato";
  return {
    title: `Movimenti ${documentName(invoice)}`,
    layout: "wide",
    body: html`
      <section class="notice">
        <p>
          <strong>${counted(movements.length, "movimento collegato", "movimenti collegati")}</strong><br>
          Protocollo ${protocol} - residuo ${formatEuro(invoiceResidual(invoice))}.
        </p>
      </section>
      ${
        movements.length > 0
          ? movements
              .sort(
                ascending(
                  ({ date }) => date,
                  ({ sequenceNumber }) => sequenceNumber,
                ),
              )
              .map(renderMovementCard)
          : html`<p>Nessun movimento collegato.</p>`
      }`,
  };
}
