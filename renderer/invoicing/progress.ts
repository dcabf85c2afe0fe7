/*
 * Renders how far an invoice has come and what is left for its user: the row of steps, the notice
 * on the outcome at the exchange system and the one on stamp duty. The steps combine two fields,
 * the invoice's own state and its sdiState, because either can tell that it was sent or delivered.
 * The functions only read the invoice and appState; their buttons carry an action name and an id
 * and change nothing by themselves.
 */
import { missingStampDuty } from "../../shared/amounts";
import type { Invoice } from "../../shared/contracts";
import { formatEuro } from "../../shared/format";
import { isOwnDocument, isRejected, isToReplace, outcomeBlocker, standingInvoice } from "../../shared/invoices";
import { canManageInvoices, canSendSdi } from "../records/access";
import { invoiceLink } from "../records/invoices";
import { settledAmountForInvoice } from "../records/receivables";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { pill, type Tone } from "../ui/components";
import { humanizeCode } from "../ui/format";
import { html, type Markup, nothing } from "../ui/html";

// How far an invoice has come on its way to the customer, and what its user has to see to himself.

const steps = {
  bozza: "Bozza",
  validata: "Validata",
  emessa: "Emessa",
  xml_generato: "XML",
  inviata_sdi: "Invio SDI",
  consegnata: "Consegnata",
};

/**
 * Derived from the keys of steps, so a step added there joins the type, stepOrder and the timeline
 * together.
 */
type Step = keyof typeof steps;

/**
 * The order of the keys is the order of progress: invoiceStepDone compares positions in this
 * array, so moving a key in steps changes what counts as done.
 */
export const stepOrder = Object.keys(steps) as Step[];

export function invoiceStepDone(invoice: Invoice, step: Step): boolean {
  const { state, sdiState } = invoice;
  const delivered = state === "consegnata" || sdiState === "consegnata";
  // The last two steps aren't judged by position, since sdiState may report them while state still
  // names an earlier step.
  if (step === "consegnata") return delivered;
  if (step === "inviata_sdi") return delivered || invoiceStepActive(invoice, step);
  // State "emessa" has index 2, so "bozza" (0) is done and "xml_generato" (3) isn't. A state that
  // isn't a step gives -1, and then none of the first four is done.
  return stepOrder.indexOf(state as Step) >= stepOrder.indexOf(step);
}

/**
 * More than one step can be active: state "xml_generato" with sdiState "in_coda" marks both the
 * XML step and the sending step. A rejected invoice counts as active at the sending step, where
 * renderInvoiceTimeline marks the failure.
 */
export function invoiceStepActive(invoice: Invoice, step: Step): boolean {
  const { state, sdiState } = invoice;
  if (step === "consegnata") return state === step || sdiState === step;
  if (step !== "inviata_sdi") return state === step;
  return isRejected(invoice) || state === step || sdiState === "in_coda" || sdiState === "inviata";
}

export function sdiTone(invoice: Invoice): Tone {
  // A withdrawn invoice calls for no more action, so its rejection isn't shown in red; it falls
  // through to blue.
  if (isRejected(invoice) && !invoice.withdrawal) return "red";
  return invoice.sdiState === "consegnata" ? "green" : "blue";
}

export function renderInvoiceTimeline(invoice: Invoice): Markup {
  const rejected = isRejected(invoice);
  return html`
    <section class="progress" aria-label="Avanzamento documento">
      <header><h3>Avanzamento documento</h3>${pill(sdiTone(invoice), humanizeCode(invoice.sdiState))}</header>
      <ol class="steps">
        ${stepOrder.map((step) => {
          const done = invoiceStepDone(invoice, step) && "done";
          const failed = rejected && step === "inviata_sdi" && "failed";
          const active = invoiceStepActive(invoice, step) && html`aria-current="step"`;
          return html`<li class="${done} ${failed}" ${active}>${steps[step]}</li>`;
        })}
      </ol>
    </section>`;
}

/** What its user has to say, or to do, about the answer of the exchange system. */
export function renderOutcome(invoice: Invoice): Markup {
  const { id, sdiState, replacesInvoiceId } = invoice;
  // Yields the invoice itself when no other stands in its place; the comparisons by identity below
  // rely on that.
  const replacement = standingInvoice(appState.invoices, invoice);
  // outcomeBlocker gives something truthy when the outcome may not be entered, so both the invoice
  // and the user's rights have to allow it.
  const canEnter = !outcomeBlocker(invoice, replacement) && canSendSdi();
  const isEntered = sdiState === "consegnata";
  // Used in all three notices, first to record the delivery and then to take back a rejection. It
  // is disabled once the delivery is entered.
  const delivered = (label: string) =>
    html`<button type="button" class="button" data-key="delivered" data-action="sdi-delivered" data-id="${id}" ${isEntered && "disabled"}>${label}</button>`;
  // The order of the branches matters: first an outcome still to be entered or corrected, then a
  // rejected own document to be replaced, and last the links between a document and its
  // replacement.
  if (canEnter && !isRejected(invoice)) {
    return html`
      <section class="notice" data-key="outcome">
        <p>${isEntered ? "Consegnata, come hai letto sul portale. Se non e cosi, correggi l'esito." : "Se l'hai caricata sul portale, registra l'esito che vi leggi."}</p>
        ${!isEntered && html`<button type="button" class="button" data-key="unsent" data-action="sdi-unsent" data-id="${id}">Non ancora caricata</button>`}
        <button type="button" class="button" data-key="refused" data-action="sdi-refused" data-id="${id}">Scartata</button>
        ${delivered("Consegnata")}
      </section>`;
  }
  if (isOwnDocument(invoice) && isToReplace(invoice)) {
    // Shown only above zero: money already collected on a rejected invoice has to go to the
    // replacement or back to the customer.
    const collected = settledAmountForInvoice(invoice);
    return html`
      <section class="notice danger" data-key="outcome">
        <p>
          Scartata dallo SDI: e come se non fosse mai stata emessa.
          ${canManageInvoices() ? "Scrivi la sostituta entro cinque giorni dallo scarto: lì si correggono anche i dati della controparte." : "Chi emette le fatture deve scrivere la sostituta entro cinque giorni dallo scarto."}
          ${canEnter && "Se il file e partito due volte, lo scarto puo essere della copia: guarda prima sul portale."}
          ${collected > 0 && `I ${formatEuro(collected)} gia incassati passano alla sostituta: se non la scrivi, restituiscili.`}
        </p>
        ${canEnter && delivered("Non e scartata: consegnata")}
        ${canManageInvoices() && html`<button type="button" class="button primary" data-key="replace" data-action="replace-invoice" data-id="${id}">Scrivi la sostituta</button>`}
      </section>`;
  }
  const replaced = recordById(appState.invoices, replacesInvoiceId);
  // No notice if the invoice neither was replaced nor replaces another. In the middle of a chain
  // both hold, and both sentences appear.
  if (replacement === invoice && !replaced) return nothing;
  return html`
    <section class="notice" data-key="outcome">
      <p>
        ${replacement !== invoice && html`${invoice.withdrawal ? "Al" : "Scartata dallo SDI, al"} suo posto c'e la ${invoiceLink(replacement)}.`}
        ${replaced && html`Sostituisce la ${invoiceLink(replaced)} ${replaced.withdrawal ? "ritirata" : "scartata dallo SDI"}.`}
      </p>
      ${canEnter && delivered("Non e scartata: consegnata")}
    </section>`;
}

/** Neither the editor nor the file knows it: whoever owes it confirms it where it is paid. */
export function renderStampDuty(invoice: Invoice): Markup {
  // Zero means that no duty is missing, so the notice disappears.
  const due = missingStampDuty(invoice);
  if (due === 0) return nothing;
  return html`
    <section class="notice" data-key="stamp-duty">
      <p>
        <strong>Bollo dovuto: ${formatEuro(due)}</strong>
        Telvara non lo scrive nel file: confermalo sul portale Fatture e Corrispettivi dell'Agenzia, dove si versa ogni trimestre.
      </p>
    </section>`;
}
