/*
 * Draws the documents tab of the studio: figures on reviews and open requests above, and below
 * them one of three lists picked with a select. The choice is kept in appState.studioDocumentList,
 * which openDocumentList writes and renderDocumentsTab reads when it draws. The table of lists
 * serves both the options of the select and the body, and within each entry the count and the
 * drawing start from the same rows, so that number and list agree.
 */
import type { StudioDocumentRequest } from "../../shared/contracts";
import { remembered } from "../../shared/remember";
import { isDocumentSettled, isUrgent } from "../../shared/studio";
import { appState, ifLoaded } from "../records/state";
import type { StudioDocumentList } from "../records/state/studio";
import { drawSafely } from "../shell/guidance";
import { emptyState, figures, filter, filters, options, type ViewTab } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { renderDocumentRequestList } from "./document-requests";
import { inPerimeter, openRequests, studioReviews } from "./perimeter";
import { renderReviewList } from "./reviews";

// What has to be looked at, what clients still owe, and what is in their files.

const filedRequests = remembered((requests: StudioDocumentRequest[]) =>
  requests.filter(({ status, attachmentName }) => attachmentName || isDocumentSettled(status)),
);

/**
 * Both count and draw are functions, so appState is read when the tab is drawn and not when the
 * table is built on import.
 */
interface DocumentList {
  label: string;
  count: () => number;
  draw: () => Markup;
}

const requests = () => inPerimeter(appState.studioDocumentRequests);

const lists: Record<StudioDocumentList, DocumentList> = {
  reviews: {
    label: "Da revisionare",
    count: () => studioReviews().length,
    draw: () =>
      renderReviewList(
        "studio-reviews",
        studioReviews(),
        emptyState({
          title: "Nessun documento da revisionare",
          text: "Scarti, documenti incompleti e file caricati dai clienti compaiono qui.",
        }),
      ),
  },
  requests: {
    label: "Richieste aperte",
    count: () => openRequests().length,
    draw: () =>
      renderDocumentRequestList(
        "studio-requests",
        openRequests(),
        emptyState({
          title: "Nessuna richiesta aperta",
          text: "Chiedi al cliente quello che manca: la richiesta resta aperta fino alla verifica.",
          action: html`<button type="button" class="button" data-modal="documentRequest">Richiedi documento</button>`,
        }),
      ),
  },
  archive: {
    label: "Archivio",
    // A request with an attachment is filed even while its status is not settled, and a settled
    // one is filed even without an attachment.
    count: () => filedRequests(requests()).length,
    draw: () =>
      renderDocumentRequestList(
        "studio-archive",
        filedRequests(requests()),
        emptyState({
          title: "Nessun file ancora archiviato",
          text: "Qui stanno i file caricati, verificati e archiviati.",
        }),
      ),
  },
};

export function openDocumentList(name: string): void {
  // The cast checks nothing at run time. The name has to be a key of the table above, because
  // renderDocumentsTab looks up the list to draw with it.
  appState.studioDocumentList = name as StudioDocumentList;
}

export function renderDocumentsTab(): ViewTab {
  const current = appState.studioDocumentList;
  const choices = Object.entries(lists).map(([name, { label, count }]): [string, string] => {
    // Compared with undefined and not tested for truth, so a known zero still shows, as in
    // "Archivio (0)"; without a known count the label stands alone.
    const known = ifLoaded(count);
    return [name, known === undefined ? label : `${label} (${known})`];
  });
  return {
    above: drawSafely(renderFigures),
    content: html`
      ${filters({
        id: "studio-documents",
        label: "Elenco",
        fields: filter(
          "Vista",
          html`<select data-studio-document-choice>${options(choices, current)}</select>`,
          "named",
        ),
        end: html`<button type="button" class="button small" data-modal="documentRequest">Richiedi documento</button>`,
      })}
      ${drawSafely(lists[current].draw)}`,
  };
}

function renderFigures(): Markup {
  const reviews = studioReviews();
  const urgent = reviews.filter(isUrgent).length;
  const open = openRequests();
  // Counts within the open requests only, so these are parts of the total and not additions to it:
  // 7 open with 2 "caricata" and 1 "in_verifica" show as 7, 2 and 1.
  const withStatus = (wanted: StudioDocumentRequest["status"]) => open.filter(({ status }) => status === wanted).length;
  // One urgent review is enough for red: 5 reviews with 2 urgent are red, 5 with none urgent are
  // amber, and no reviews are green.
  return figures("Coda Studio", [
    {
      label: "Da revisionare",
      value: reviews.length,
      note: `${urgent} urgenti`,
      tone: urgent > 0 ? "red" : reviews.length > 0 ? "amber" : "green",
      opens: html`data-studio-document-list="reviews"`,
    },
    {
      label: "Richieste aperte",
      value: open.length,
      note: "In attesa dei clienti",
      opens: html`data-studio-document-list="requests"`,
    },
    { label: "Caricati", value: withStatus("caricata"), note: "Da prendere in carico" },
    { label: "In verifica", value: withStatus("in_verifica"), note: "Controllo professionale" },
  ]);
}
