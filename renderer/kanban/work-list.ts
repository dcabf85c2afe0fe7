/*
 * Builds the table of open work items, one row for each item that visibleWorkQueueItems returns.
 * The last column holds a button chosen from the item's own fields: its card, a client view, or an
 * answer to a document request. renderWorkList puts the columns together when it is called, so the
 * company column follows what showsSeveralCompanies says at that moment.
 */
import type { WorkItem } from "../../shared/contracts";
import { dateOrLast } from "../../shared/dates";
import { formatDate } from "../../shared/format";
import { priorityWeight } from "../../shared/studio";
import { showsSeveralCompanies } from "../records/access";
import { cardOfRequest, visibleWorkQueueItems } from "../records/active-client";
import { priorityLabel, priorityTone } from "../records/labels";
import { clientViewButton } from "../shell/books";
import { list } from "../shell/lists";
import { type Column, emptyState, pill, twoLines } from "../ui/components";
import { type Content, html, type Markup } from "../ui/html";

const client: Column<WorkItem> = {
  title: "Azienda",
  cell: ({ companyName }) => companyName,
  order: ({ companyName }) => companyName,
};

const work: Column<WorkItem> = {
  title: "Da fare",
  cell: ({ title, detail }) => twoLines(title, detail),
  order: ({ title }) => title,
};

const columns: Column<WorkItem>[] = [
  {
    title: "Priorita",
    kind: "fit",
    cell: ({ priority }) => pill(priorityTone(priority), priorityLabel(priority)),
    // Negated so that a heavier priority gets the smaller sort value: weights 3 and 1 become -3
    // and -1, which puts the 3 first in ascending order.
    order: ({ priority }) => -priorityWeight(priority),
  },
  {
    title: "Scadenza",
    kind: "fit",
    cell: ({ dueDate }) => (dueDate ? formatDate(dueDate) : "-"),
    order: ({ dueDate }) => dateOrLast(dueDate),
  },
  {
    title: "",
    kind: "amount",
    cell: renderWayThere,
  },
];

/** What the accounting firm asks a client for reaches it on a card. */
function renderAnswer({ companyId, title, documentRequestId, documentStatus }: WorkItem): Content {
  if (!documentRequestId) return undefined;
  // A refused document ("respinta") gets the send button even when a card is found, since it has
  // to be sent again.
  const sent = cardOfRequest(companyId, documentRequestId, title);
  return sent && documentStatus !== "respinta"
    ? html`<button type="button" class="button small" data-detail="kanban-card" data-id="${sent.id}">Apri scheda</button>`
    : html`<button type="button" class="button small" data-modal="requestedDocument" data-request="${documentRequestId}">Invia documento</button>`;
}

/** Whoever doesn't send invoices himself finds there what has become of them. */
function renderWayThere(item: WorkItem): Content {
  const { actionView, actionLabel, area, companyId, cardId, entityType, entityId } = item;
  // A card wins over every other way, so the view and area of such an item are not looked at.
  if (cardId) {
    return html`<button type="button" class="button small" data-detail="kanban-card" data-id="${cardId}">${actionLabel}</button>`;
  }
  const place = entityType === "invoice" && html`data-invoice-id="${entityId}"`;
  const way = clientViewButton(actionView, companyId, actionLabel, place || undefined);
  // Tried just when clientViewButton gave nothing for "studio"; the result may still be undefined,
  // which leaves the cell without a button.
  if (!way && actionView === "studio") return renderAnswer(item);
  return way || (area === "sdi" && clientViewButton("invoices", companyId, "Apri fatture"));
}

/** What the archive itself finds to do for this user, the most urgent first. */
export function renderWorkList(): Markup {
  return list({
    id: "work-queue",
    label: "Priorita operative",
    columns: showsSeveralCompanies() ? [work, client, ...columns] : [work, ...columns],
    rows: visibleWorkQueueItems(),
    key: ({ id }) => id,
    empty: emptyState({ title: "Tutto in ordine", text: "Nessuna urgenza operativa in questo momento." }),
  });
}
