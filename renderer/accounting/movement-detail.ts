/*
 * Builds the detail view of one movement: its facts, its lines and the actions that fit its state.
 * The id is looked up in the shared state, and from the movement the code follows its links to an
 * invoice, a cash document and the movement that it reverses. Each link may be missing, and the
 * parts that depend on it then fall away. Nothing is changed here; the buttons only carry data
 * attributes that name an action, a form or another detail.
 */
import type { AccountingMovement, CashLedgerDocument, MovementLine } from "../../shared/contracts";
import { formatDate, formatEuro } from "../../shared/format";
import { stands } from "../../shared/reversal";
import { invoiceLink } from "../records/invoices";
import { accountDescription } from "../records/labels";
import { cashDocumentOfMovement, movementTotals } from "../records/movements";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { renderAttachmentButton } from "../shell/files";
import type { Detail } from "../shell/registry";
import { type Column, facts, renderInfoField, table, twoLines } from "../ui/components";
import { html, nothing } from "../ui/html";
import { isEditable } from "./movement-form";
import { renderReverseButton, renderReversed } from "./reversal";

function cashDocumentOf({ id, cashDocumentId }: AccountingMovement): CashLedgerDocument | undefined {
  const { cashDocuments } = appState;
  // A movement that names its cash document is looked up directly. For the others the link is
  // searched from the other side, in a map from movement id to document, so both directions have
  // to be tried before saying that there is none.
  return cashDocumentId ? recordById(cashDocuments, cashDocumentId) : cashDocumentOfMovement(cashDocuments).get(id);
}

export function renderMovementDetail(id: string): Detail | undefined {
  const movement = recordById(appState.movements, id);
  // An id without a record gives no detail at all, and the caller has to expect undefined.
  if (!movement) return undefined;
  const { sequenceNumber, date, description, createdByName, lines } = movement;
  const invoice = recordById(appState.invoices, movement.invoiceId);
  const document = cashDocumentOf(movement);
  // The movement that this one cancels. The opposite link, reversedBy, feeds the notice at the
  // top, so a pair can be followed from either end.
  const reversed = recordById(appState.movements, movement.reverses);
  // The totals are made for lists, hence the array of one. Both sides are shown as they are, so
  // 100 / 80 is visible as such.
  const { debit, credit } = movementTotals([movement]);
  // An invoice comes before the cash document in the field for the linked document, but the
  // buttons of both appear where both exist. At the end there is either the edit button or, for a
  // movement that still stands, the text on why it is locked. One that no longer stands gets
  // neither, since the notice at the top already explains it.
  return {
    title: `Movimento ${movement.cause}`,
    layout: "wide",
    body: html`
      ${renderReversed("Registrazione stornata", movement.reversedBy)}
      ${facts(html`
        ${renderInfoField("Numero registrazione", sequenceNumber)}
        ${renderInfoField("Data", formatDate(date))}
        ${renderInfoField("Descrizione", description)}
        ${renderInfoField("Origine / stato", `${movement.origin ?? "manuale"} / ${movement.status ?? "bozza"}`)}
        ${renderInfoField("Utente", createdByName ?? "Utente Telvara")}
        ${renderInfoField("Documento collegato", invoice ? invoiceLink(invoice) : (document?.attachmentName ?? "Nessuno"))}
        ${reversed && renderInfoField("Storna", html`<button type="button" class="link-button" data-detail="movement" data-id="${reversed.id}">Registrazione ${reversed.sequenceNumber}</button>`)}
        ${renderInfoField("Quadratura", `${formatEuro(debit)} / ${formatEuro(credit)}`)}`)}
      ${table({ label: "Righe contabili", columns: lineColumns, rows: lines, key: (line) => line.id, empty: nothing })}
      <div class="actions">
        ${
          invoice &&
          html`
            <button type="button" class="button" data-action="download-pdf" data-id="${invoice.id}">Apri documento PDF</button>
            <button type="button" class="button" data-action="download-xml" data-id="${invoice.id}">Scarica XML</button>`
        }
        ${document && renderAttachmentButton(document)}
        ${renderReverseButton(movement)}
        ${
          isEditable(movement)
            ? html`<button type="button" class="button" data-modal="movement" data-movement-id="${id}">Modifica registrazione</button>`
            : stands(movement) &&
              html`<p class="muted">Registrazione validata. Per modificarla e necessario riaprirla o creare una rettifica.</p>`
        }
      </div>`,
  };
}

/**
 * A side that is zero stays blank, so each line shows its amount in one column. An empty centre
 * code becomes a dash, just like a missing one.
 */
const lineColumns: Column<MovementLine>[] = [
  { title: "Conto", cell: ({ accountCode }) => twoLines(accountCode, accountDescription(accountCode)) },
  { title: "Descrizione", cell: ({ description }) => description },
  { title: "Dare", kind: "amount", cell: ({ debit }) => debit !== 0 && formatEuro(debit) },
  { title: "Avere", kind: "amount", cell: ({ credit }) => credit !== 0 && formatEuro(credit) },
  { title: "Centro", kind: "fit", cell: ({ costCenterCode }) => costCenterCode || "-" },
];
