/*
 * Lists the documents that wait for a professional's check and draws the detail of one of them. A
 * row carries only an id and the kind of detail to open; renderReview then looks that id up again
 * in the shared state. Entries that stem from a client's document request share the list but open
 * the request's detail instead. Both views name a document's area through areaOf, so they agree.
 */
import type { StudioReviewDocument } from "../../shared/contracts";
import { formatDate, formatEuro } from "../../shared/format";
import { priorityWeight } from "../../shared/studio";
import { priorityLabel, priorityTone } from "../records/labels";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { list } from "../shell/lists";
import type { Detail } from "../shell/registry";
import { type Column, facts, pill, renderInfoField, twoLines } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { clientColumn, renderNextSteps } from "./links";

// Documents and registries that a professional has to look at.

const areas: Record<StudioReviewDocument["documentType"], string> = {
  fattura_attiva: "Fattura attiva",
  fattura_passiva: "Fattura passiva",
  anagrafica: "Anagrafica",
  contabilita: "Contabilita",
  iva: "IVA",
};

/** What a check has found beside the invoices belongs to none of them. */
function areaOf({ documentType, invoiceId }: StudioReviewDocument): string {
  // Only the outgoing invoice is treated this way: "fattura_attiva" without an invoice id becomes
  // "Altri controlli", while "fattura_passiva" without one keeps its label.
  return documentType === "fattura_attiva" && !invoiceId ? "Altri controlli" : areas[documentType];
}

export function renderReviewList(id: string, reviews: StudioReviewDocument[], empty: Markup): Markup {
  return list({
    id,
    label: "Documenti da revisionare",
    columns: [
      {
        title: "Priorita",
        kind: "fit",
        cell: ({ priority }) => pill(priorityTone(priority), priorityLabel(priority)),
        // Sorts by weight, because the labels in alphabetical order would not follow urgency.
        order: ({ priority }) => priorityWeight(priority),
      },
      {
        title: "Documento",
        cell: ({ title, reason }) => twoLines(title, reason),
        order: ({ title }) => title,
      },
      ...clientColumn<StudioReviewDocument>(),
      {
        title: "Area",
        kind: "fit",
        cell: (review) => twoLines(areaOf(review), review.date && formatDate(review.date)),
        order: areaOf,
      },
      {
        title: "Importo",
        kind: "amount",
        // The comparison with undefined lets an amount of 0 through, which a plain truth test
        // would hide.
        cell: ({ amount }) => amount !== undefined && formatEuro(amount),
        // A missing amount sorts together with 0, though its cell stays without a figure.
        order: ({ amount = 0 }) => amount,
      },
    ] satisfies Column<StudioReviewDocument>[],
    rows: reviews,
    key: ({ id }) => id,
    opens: openingOf,
    empty,
  });
}

/**
 * Tied to the start of the id, so the same text further inside does not count. The prefix serves
 * both to recognise a request and to be cut off.
 */
const handedIn = /^request-/;

/** What a client has handed in is judged where its file is. */
function openingOf({ id }: StudioReviewDocument): Markup {
  // The request's detail expects the bare id: "request-42" opens document request "42", whereas
  // "42" by itself opens review "42". Ids of other reviews must therefore not begin with that
  // prefix.
  return handedIn.test(id)
    ? html`data-detail="document-request" data-id="${id.replace(handedIn, "")}"`
    : html`data-detail="studio-review" data-id="${id}"`;
}

export function renderReview(id: string): Detail | undefined {
  const review = recordById(appState.studioReviewDocuments, id);
  // The id comes from a row drawn earlier, and the review may have left the state since then.
  if (!review) return undefined;
  const { priority, amount } = review;
  return {
    title: review.title,
    body: html`
      <p>${pill(priorityTone(priority), priorityLabel(priority))}</p>
      ${facts(html`
        ${renderInfoField("Cliente", review.companyName)}
        ${renderInfoField("Documento", areaOf(review))}
        ${amount !== undefined && renderInfoField("Importo", formatEuro(amount))}
        ${renderInfoField("Motivo", review.reason)}`)}
      <div class="actions">${renderNextSteps(review, review.actionView, "Gestisci in Kanban")}</div>
      <footer class="form-foot">
        <button type="button" class="button primary" data-action="studio-complete-review" data-id="${id}">Verificato</button>
      </footer>`,
  };
}
