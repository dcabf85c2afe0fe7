/*
 * Draws two groups of bars over the active company's cash documents: how many have reached each
 * stage of the bookkeeping, and which categories carry the most money. Both start from one list
 * read at rendering and turn counts or amounts into whole percentages with the same helper, so
 * nothing is kept between renders.
 */
import { cashDocumentTypeLabel } from "../../shared/cash";
import type { CashLedgerDocument } from "../../shared/contracts";
import { formatEuro } from "../../shared/format";
import { descending, groupBy } from "../../shared/lists";
import { sumMoney } from "../../shared/money";
import { activeCompanyCashDocuments } from "../records/active-client";
import { bars, panelBody, type ViewTab } from "../ui/components";
import { html } from "../ui/html";

// How far the documents have come in the books, and what the money went for.

export function renderCashSummary(): ViewTab {
  const documents = activeCompanyCashDocuments();
  const content = panelBody(html`
    <div class="halves">
      <section class="stack">
        <h3>Automazione contabile</h3>
        ${bars("Automazione contabile", progress(documents))}
      </section>
      <section class="stack">
        <h3>Categorie gestionali</h3>
        ${
          documents.length > 0
            ? bars("Categorie gestionali", categoryBars(documents))
            : html`<p class="muted">Nessuna categoria ancora caricata.</p>`
        }
      </section>
    </div>`);
  return { description: "Quanto e gia collegato ai libri, e per che cosa si spende.", content };
}

/**
 * A row counts the documents for which its test gives a truthy value, so a linked id or an
 * attachment is enough. With 3 of 8 linked, the note starts with "3/8" and the bar shows 38%. A
 * partly paid document does not count as paid.
 */
function progress(documents: CashLedgerDocument[]) {
  const row = (label: string, unit: string, isDone: (document: CashLedgerDocument) => unknown) => {
    const done = documents.filter(isDone).length;
    const percent = share(done, documents.length);
    return { label, note: `${done}/${documents.length} ${unit}`, text: `${percent}%`, percent };
  };
  return [
    row("Prima nota", "documenti con movimento contabile collegato", ({ movementId }) => movementId),
    row("Controllo gestione", "documenti nel conto economico gestionale", ({ managementItemId }) => managementItemId),
    row("Allegati", "documenti con file originale", ({ attachmentDataUrl }) => attachmentDataUrl),
    row("Pagamenti", "documenti pagati o incassati", ({ paymentStatus }) => paymentStatus === "pagato"),
  ];
}

/**
 * An empty list gives 0 instead of the NaN of a division by zero. Rounding is done share by share,
 * so three equal parts show 33% each and add up to 99.
 */
function share(part: number, whole: number): number {
  return whole === 0 ? 0 : Math.round((part / whole) * 100);
}

/** The six categories that most money went through; a document without one counts under its type. */
function topCashCategories(documents: CashLedgerDocument[]) {
  // An empty category falls back to the type's label as a missing one does, and a category spelled
  // exactly like that label lands in the same group.
  const groups = groupBy(documents, ({ category, type }) => category || cashDocumentTypeLabel(type));
  return [...groups]
    .map(([category, group]) => ({ category, amount: sumMoney(group, ({ total }) => total), count: group.length }))
    .sort(descending(({ amount }) => amount))
    .slice(0, 6);
}

/** A small category still shows a sliver. */
function categoryBars(documents: CashLedgerDocument[]) {
  // The whole is the sum of all documents, not of the six categories shown, so with more than six
  // the percentages leave out the share of the rest.
  const whole = sumMoney(documents, ({ total }) => total);
  return topCashCategories(documents).map(({ category, amount, count }) => {
    const percent = share(amount, whole);
    const note = `${count} doc. - ${formatEuro(amount)}`;
    // Only the bar is widened, the text keeps the computed share: 10 out of 1000 reads "1%" on a
    // bar of 4.
    return { label: category, note, text: `${percent}%`, percent: Math.max(4, percent) };
  });
}
