/*
 * Shows the notice that ties a document to the invoice it refers to, and stores the tie that the
 * user picks. renderOrigin chooses between three shapes: a standalone document with its credited
 * invoice, a free note with a form to link it, and a plain reference for documents whose origin is
 * settled. The two linking shapes draw their candidates from invoicesFor and share renderChoice.
 * Its form carries the note's id in data-note, which submitNoteLink reads back before it sends the
 * command and reloads the data.
 */
import type { Invoice } from "../../shared/contracts";
import { formatDate } from "../../shared/format";
import {
  canBeCorrectedBy,
  invoiceTitle,
  isAdjustmentNote,
  isOwnDocument,
  isRejected,
  namesItsInvoice,
  standsAlone,
} from "../../shared/invoices";
import { descending } from "../../shared/lists";
import { canPostOrManageInvoices } from "../records/access";
import { recordsOfCompany } from "../records/active-client";
import { invoiceLink } from "../records/invoices";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { showSaved, typedTexts } from "../shell/forms";
import { loadAppData } from "../shell/loader";
import { options } from "../ui/components";
import { html, type Markup, nothing } from "../ui/html";
import { invoiceOptionLabel } from "./editor-origin";

// The invoice to which a document refers, and the way to say it where a note doesn't.

export function renderOrigin(invoice: Invoice): Markup {
  const { relatedInvoiceId, relatedInvoiceNumber } = invoice;
  const origin = recordById(appState.invoices, relatedInvoiceId);
  if (standsAlone(invoice)) return renderFreeIntegration(invoice);
  // A note stays free until its origin is loaded and namesItsInvoice holds for the pair. One that
  // cites a number without a matching record therefore still gets the form, and so does one linked
  // by hand to an invoice that it doesn't name.
  const isFree = isAdjustmentNote(invoice) && !isRejected(invoice) && !(origin && namesItsInvoice(invoice, origin));
  if (isFree) return renderFreeNote(invoice, origin);
  // What gets here is a rejected note, a note that names its loaded invoice, or a document that
  // isn't a note. With neither id nor number there is nothing to refer to.
  if (!relatedInvoiceId && !relatedInvoiceNumber) return nothing;
  return html`
    <section class="notice" data-key="origin">
      <p>
        <strong>Fattura originaria collegata</strong><br>
        ${origin ? invoiceOptionLabel(origin) : reference(invoice)}<br>
        <small>Questo riferimento viene riportato anche nell'XML FatturaPA come DatiFattureCollegate.</small>
      </p>
    </section>`;
}

function reference({ relatedInvoiceNumber, relatedInvoiceDate }: Invoice): string {
  // Number "12" with a date reads "12 del" and the formatted date; without a date just "12". A
  // null or undefined number becomes "-".
  return [relatedInvoiceNumber ?? "-", relatedInvoiceDate && formatDate(relatedInvoiceDate)]
    .filter(Boolean)
    .join(" del ");
}

/** Its cost would count twice beside that of the invoice to which it belongs. */
function renderFreeIntegration(integration: Invoice): Markup {
  const credited = recordById(appState.invoices, integration.creditedInvoiceId);
  // Own documents are left out here, unlike in the choice for a free note: the text asks for the
  // supplier's invoice.
  const received = invoicesFor(integration).filter((invoice) => !isOwnDocument(invoice));
  if (!credited && received.length === 0) return nothing;
  return html`
    <section class="notice" data-key="origin">
      <div>
        <p>
          <strong>Acquisto integrato</strong><br>
          ${
            credited
              ? html`Riduce la ${invoiceLink(credited)}.`
              : "Se la fattura del fornitore è tra le passive, collegala: costo e debito sono i suoi e non contano due volte."
          }
        </p>
        ${!credited && canPostOrManageInvoices() && renderChoice(integration, received, undefined)}
      </div>
    </section>`;
}

/** The invoices that a document may correct, the newest first. */
function invoicesFor(note: Invoice): Invoice[] {
  // filter returns a new array, so the sort in place doesn't reorder appState.invoices.
  return recordsOfCompany(appState.invoices, note.companyId)
    .filter((invoice) => canBeCorrectedBy(invoice, note))
    .sort(descending(({ issueDate }) => issueDate));
}

function renderFreeNote(note: Invoice, origin: Invoice | undefined): Markup {
  const invoices = invoicesFor(note);
  // Matched by number alone. If two candidates bear the same number, find takes the newest, since
  // invoicesFor has sorted them by issue date.
  const named = invoices.find(({ number }) => number === note.relatedInvoiceNumber);
  return html`
    <section class="notice" data-key="origin">
      <div>
        <p><strong>Fattura rettificata</strong><br>${origin ? html`Collegata alla ${invoiceLink(origin)}.` : missingLink(note, named)}</p>
        ${canPostOrManageInvoices() && renderChoice(note, invoices, origin ?? named)}
      </div>
    </section>`;
}

/**
 * Three cases: the note cites no number, it cites one that is among the candidates, or it cites
 * one that isn't there.
 */
function missingLink(note: Invoice, named: Invoice | undefined): string {
  if (!note.relatedInvoiceNumber) {
    return "La nota non dice quale fattura rettifica: finche non la colleghi e una partita a se.";
  }
  const cited = `La nota cita la fattura ${reference(note)}`;
  return named ? `${cited}: se e questa, collegala.` : `${cited}, che non c'e: si collega da sola quando la importi.`;
}

function renderChoice(note: Invoice, invoices: Invoice[], chosen: Invoice | undefined): Markup {
  if (invoices.length === 0) return nothing;
  // The option with the empty value, put before these, is how a link is removed: submitNoteLink
  // turns it into undefined. A named invoice that is merely preselected isn't linked until the
  // form is sent.
  const choices = invoices.map((invoice): [string, string] => [invoice.id, invoiceOptionLabel(invoice)]);
  return html`
    <form id="note-link-${note.id}" class="one-field" data-form="note-link" data-note="${note.id}">
      <select name="relatedInvoiceId" aria-label="Fattura rettificata">
        ${options([["", "Nessuna fattura collegata"], ...choices], chosen?.id)}
      </select>
      <button class="button">Collega</button>
    </form>`;
}

export async function submitNoteLink(form: HTMLFormElement): Promise<void> {
  const relatedInvoiceId = typedTexts(form)("relatedInvoiceId") || undefined;
  // If the command fails, the rest is skipped: no reload and no notice. The message below follows
  // the link that the command returned, not the one picked in the form.
  const note = await telvara.command("invoice.linkNote", { invoiceId: form.dataset.note!, relatedInvoiceId });
  const origin = recordById(appState.invoices, note.relatedInvoiceId);
  await loadAppData();
  showSaved(form);
  appState.notice = origin ? `Nota collegata alla ${invoiceTitle(origin)}.` : "Nota non piu collegata.";
}
