/*
 * Shows, for one company at a time, the invoices with an XML file that were not rejected, along
 * with how far each has come in preservation, and sends single ones to the service. An invoice is
 * matched with its submission by id and file hash together; state, colour, outcome and button
 * label all derive from that match. Sending goes through a command, after which the data is
 * reloaded and the table follows from the new submissions.
 */
import type { ConservationSettings, ConservationSubmission, Invoice } from "../../shared/contracts";
import { isRejected } from "../../shared/invoices";
import { remembered } from "../../shared/remember";
import { closeSentence, counted } from "../../shared/text";
import { invoiceLink, searchInvoices } from "../records/invoices";
import { companyDisplayName, invoicePartyName } from "../records/labels";
import { searchedText } from "../records/search-texts";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { list } from "../shell/lists";
import { loadAppData } from "../shell/loader";
import { renderSearchFilter } from "../shell/search";
import { type Column, emptyState, filter, filters, options, pill, type Tone, type ViewTab } from "../ui/components";
import { humanizeCode } from "../ui/format";
import { html, type Markup } from "../ui/html";
import { isActive, renderServiceSettings } from "./settings-form";

// Which invoices of a company have been handed over to preservation, and which are still to be.

/** Its documents and its settings are those of one company. */
export function renderConservationTab(): ViewTab {
  const { conservationSettings: all, conservationCompanyId } = appState;
  // Falls back to the first company when none has been chosen or the chosen one has no settings.
  // Only an empty list leaves this undefined and leads to the empty state.
  const settings = all.find(({ companyId }) => companyId === conservationCompanyId) ?? all[0];
  if (!settings) {
    return {
      content: emptyState({
        title: "Nessuna azienda configurata.",
        text: "La conservazione si attiva azienda per azienda, a partire dalla prima.",
      }),
    };
  }
  return {
    description: "Collega il servizio scelto, testa la configurazione e traccia la presa in carico dei file XML.",
    content: html`${renderHead(all, settings)}${renderDocuments(settings)}`,
    below: renderServiceSettings(settings),
  };
}

function renderHead(all: ConservationSettings[], settings: ConservationSettings): Markup {
  const { companyId } = settings;
  // Counts every submission of the company, including those of earlier XML files. An invoice
  // handed over under two hashes adds two here, though its row shows only the one for the current
  // file.
  const submissions = appState.conservationSubmissions.filter((submission) => submission.companyId === companyId);
  const companies = all.map((one): [string, string] => {
    const name = companyDisplayName(one.companyId);
    return [one.companyId, isActive(one) ? `${name} (attivo)` : name];
  });
  return filters({
    id: "conservation-filters",
    label: "Azienda",
    fields:
      all.length > 1 &&
      filter("Azienda", html`<select data-conservation-company>${options(companies, companyId)}</select>`),
    end: html`
      ${renderSearchFilter()}
      ${pill("blue", counted(submissions.length, "invio tracciato", "invii tracciati"))}
      ${isActive(settings) ? pill("green", "attivo") : pill("amber", "da configurare")}
      <button type="button" class="button small" data-action="unfold" data-id="conservation-${companyId}">Configura servizio</button>`,
  });
}

/** What was written as XML and not refused; a company's numbers run on for years. */
const sentDocuments = remembered((invoices: Invoice[], company: string) =>
  invoices.filter((invoice) => invoice.companyId === company && invoice.xmlHash && !isRejected(invoice)),
);

/** By invoice and XML: a new version of the file is to be handed over again. */
const submissionsByFile = remembered(
  (submissions: ConservationSubmission[]) =>
    new Map(submissions.map((submission) => [`${submission.invoiceId} ${submission.xmlHash}`, submission])),
);

function submissionOf({ id, xmlHash }: Invoice): ConservationSubmission | undefined {
  // The key has to be built just as in submissionsByFile, space included. If invoice 7 was sent
  // with hash "a" and now has "b", looking for "7 b" finds nothing. Of several submissions with
  // the same key the last in the list is found, as later entries replace earlier ones in a Map.
  return submissionsByFile(appState.conservationSubmissions).get(`${id} ${xmlHash}`);
}

/**
 * No submission for the current file means "da_inviare", so a regenerated XML returns to that
 * state by itself, without anything being reset.
 */
function stateOf(invoice: Invoice): string {
  return submissionOf(invoice)?.status ?? "da_inviare";
}

/**
 * A refusal is red whether or not the service is active. Amber marks what is still to be done, and
 * only where it can be done: "da_inviare" is amber with an active service and green without one.
 */
function toneOf(state: string, settings: ConservationSettings): Tone {
  if (state === "scartato") return "red";
  const isDone = state === "preso_in_carico" || state === "conservato";
  return isDone || !isActive(settings) ? "green" : "amber";
}

function renderDocuments(settings: ConservationSettings): Markup {
  // The search narrows the rows, but the text for an empty table is chosen by the unfiltered
  // documents, so a search without hits is told apart from a company that has no XML yet.
  const query = searchedText();
  const documents = sentDocuments(appState.invoices, settings.companyId);
  return list({
    id: "conservation-documents",
    label: "Documenti e stati",
    columns: columns(settings),
    rows: query ? searchInvoices(documents, query) : documents,
    key: ({ id }) => id,
    empty:
      documents.length > 0
        ? emptyState({ title: "Nessun documento trovato.", text: "Cambia la ricerca per vederne altri." })
        : emptyState({
            title: "Nessun XML generato disponibile per questa azienda.",
            text: "Le fatture compaiono qui quando il loro file XML e pronto.",
          }),
  });
}

function columns(settings: ConservationSettings): Column<Invoice>[] {
  // Year comes before number in the first column's sort key, as numbers may repeat from one year
  // to the next. The XML column shows just the first 12 characters of the hash, enough to tell two
  // files apart by eye.
  return [
    { title: "Documento", kind: "fit", cell: invoiceLink, order: ({ year, number }) => `${year} ${number}` },
    { title: "Controparte", cell: invoicePartyName, order: invoicePartyName },
    { title: "XML", kind: "fit", spare: true, cell: ({ xmlHash = "" }) => `${xmlHash.slice(0, 12)}...` },
    {
      title: "Stato",
      kind: "fit",
      cell: (invoice) => pill(toneOf(stateOf(invoice), settings), humanizeCode(stateOf(invoice))),
      order: stateOf,
    },
    {
      title: "Esito",
      cell: (invoice) => {
        // The empty object stands in for an invoice not yet sent, which leaves the cell without
        // text. An error takes precedence over the detail.
        const { errorMessage, detail } = submissionOf(invoice) ?? {};
        return errorMessage ?? detail;
      },
    },
    { title: "", kind: "fit", cell: (invoice) => renderSubmitButton(invoice, settings) },
  ];
}

function renderSubmitButton(invoice: Invoice, settings: ConservationSettings): Markup {
  // Stays visible but disabled while the service is inactive. It remains usable after a
  // submission, when the label changes and the same command is sent again.
  return html`
    <button type="button" class="button small" data-action="conservation-submit" data-id="${invoice.id}" ${!isActive(settings) && "disabled"}>
      ${submissionOf(invoice) ? "Aggiorna invio" : "Invia"}
    </button>`;
}

export async function submitInvoice(invoiceId: string): Promise<void> {
  const { status, errorMessage } = await telvara.command("conservation.submitInvoice", { invoiceId });
  // Comes before the outcome is judged, so that the table already reflects a refused submission
  // when the error below is thrown.
  await loadAppData();
  // An error message counts as failure even if the status is not "scartato". A refusal without a
  // message points to the provider's configuration instead.
  if (status === "scartato" || errorMessage) {
    const reason = errorMessage ?? "controlla la configurazione del provider";
    throw new Error(closeSentence(`Invio non completato: ${reason}`));
  }
  appState.notice = `Documento tracciato nello stato ${humanizeCode(status)}.`;
}
