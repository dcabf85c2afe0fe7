/*
 * Draws the tab of unsettled invoices and receipts, with four summary figures above a searchable
 * list. Invoice items and receipts are merged into one list by due date, and small helpers then
 * answer the same questions for both kinds: which side, which party, how much is left. The sign of
 * the open amount runs through all of it, since a negative one turns a claim into a refund. The
 * figures take the merged list whole, while the search narrows only the rows.
 */
import { isOverdue } from "../../shared/amounts";
import { cashDocumentTypeLabel } from "../../shared/cash";
import type { CashLedgerDocument, Invoice } from "../../shared/contracts";
import { addDaysIso, todayUtc } from "../../shared/dates";
import { formatDate, formatEuro } from "../../shared/format";
import { invoiceTitle } from "../../shared/invoices";
import { ascending } from "../../shared/lists";
import { sumMoney } from "../../shared/money";
import { remembered } from "../../shared/remember";
import { counted } from "../../shared/text";
import { renderSettlementButton } from "../invoicing/guards";
import { mayAsk } from "../records/access";
import { scopeToBooks } from "../records/active-client";
import { searchInvoices } from "../records/invoices";
import { invoicePartyName } from "../records/labels";
import { cashPaymentLabel } from "../records/payment-status";
import {
  lateToPost,
  listOpenItems,
  listOpenReceipts,
  type OpenItem,
  type OpenReceipt,
  stillToPost,
} from "../records/receivables";
import { searchedText, searcher } from "../records/search-texts";
import { appState } from "../records/state";
import { list } from "../shell/lists";
import { renderSearchFilter } from "../shell/search";
import { canOpenView } from "../shell/views";
import { type Column, emptyState, type Figure, figures, pill, twoLines, type ViewTab } from "../ui/components";
import { type Content, html, type Markup } from "../ui/html";

// What is still to be collected and paid.

/** Who may not enter anything into the journal learns who does. */
export const settledByBookkeeper = "Incassi e pagamenti delle fatture li registra chi tiene la contabilita.";

/**
 * The two kinds are told apart by the presence of an "invoice" field, so a receipt must not gain a
 * field of that name.
 */
type Due = OpenItem | OpenReceipt;

/**
 * The spread builds a new array, so sorting leaves the two given lists in their own order.
 */
const dueItems = remembered((items: OpenItem[], receipts: OpenReceipt[]): Due[] =>
  [...items, ...receipts].sort(ascending(({ dueDate }) => dueDate)),
);

/** The invoice or the receipt. */
function sourceOf(item: Due): Invoice | CashLedgerDocument {
  return "invoice" in item ? item.invoice : item.document;
}

/**
 * Decides between receivable and payable. Whatever is not "attiva" or "entrata" counts as payable,
 * and a refund keeps the side of its document.
 */
function isSale(item: Due): boolean {
  return "invoice" in item ? item.invoice.cycle === "attiva" : item.document.direction === "entrata";
}

function partyOf(item: Due): string {
  return "invoice" in item ? invoicePartyName(item.invoice) : item.document.subjectName;
}

/**
 * A negative remainder is money to give back; an amount of exactly 0 is no refund.
 */
function isRefund({ open }: Due): boolean {
  return open < 0;
}

export function renderOpenItemsTab(): ViewTab {
  const open = dueItems(listOpenItems(), listOpenReceipts());
  const query = searchedText();
  return {
    above: figures("Partite aperte", openItemFigures(open, scopeToBooks(appState.invoices))),
    description:
      "Crediti da incassare, debiti da pagare, insoluti e prossime scadenze collegati ai documenti registrati.",
    tools:
      renderSearchFilter() ||
      (canOpenView("counterparties") &&
        html`<button type="button" class="button small" data-view="counterparties">Apri clienti e fornitori</button>`),
    content: list({
      id: "open-items",
      label: "Partite aperte",
      columns,
      rows: query ? matching(open, query) : open,
      // Several instalments of one invoice share the source id, so the item's own id is added to
      // keep their rows apart.
      key: (item) => `${sourceOf(item).id} ${item.id}`,
      opens: (item) =>
        "invoice" in item
          ? html`data-detail="invoice-document" data-id="${item.invoice.id}"`
          : html`data-detail="cash-document" data-id="${item.document.id}"`,
      empty: emptyState({
        title: "Nessuna partita aperta.",
        text:
          open.length > 0
            ? "Modifica la ricerca globale per visualizzarne altre."
            : "Le fatture registrate e le spese non ancora saldate compariranno qui.",
      }),
    }),
  };
}

const searchReceipts = searcher<CashLedgerDocument>(({ subjectName, category, description }) => [
  subjectName,
  category,
  description,
]);

function matching(items: Due[], query: string): Due[] {
  // An invoice with three open instalments appears three times among the items; the set hands it
  // to the search once.
  const invoices = new Set(items.flatMap((item) => ("invoice" in item ? item.invoice : [])));
  const receipts = items.flatMap((item) => ("document" in item ? item.document : []));
  // Membership goes by object identity: both searches have to return the very objects they were
  // given, as copies would match no item.
  const found = new Set<object>([...searchInvoices([...invoices], query), ...searchReceipts(receipts, query)]);
  // Filtering the items, not listing the finds, keeps the due date order and brings back each
  // instalment of a found invoice.
  return items.filter((item) => found.has(sourceOf(item)));
}

/** The open items, beside all invoices of a company. */
export function openItemFigures(open: Due[], invoices: Invoice[]): Figure[] {
  // Works on the full list of invoices of one cycle, because those still to be posted are counted
  // beside the open items, not among them.
  const toPost = (cycle: Invoice["cycle"]) => stillToPost(invoices.filter((invoice) => invoice.cycle === cycle));
  const receivables = open.filter(isSale);
  const payables = open.filter((item) => !isSale(item));
  // Documents are counted once however many instalments are open, refunds item by item. Two
  // instalments of one invoice and one refund give 1 document to settle and 1 to refund.
  const numbers = (items: Due[], purpose: string) => {
    const refunds = items.filter(isRefund).length;
    const due = new Set(items.filter((item) => !isRefund(item)).map(sourceOf)).size;
    const documents = `${counted(due, "documento", "documenti")} ${purpose}`;
    return refunds > 0 ? `${documents}, ${refunds} da rimborsare.` : `${documents}.`;
  };
  const [today, limit] = [todayUtc(), addDaysIso(todayUtc(), 30)];
  const overdue = open.filter((item) => isOverdue(item, today)).length;
  // Both ends are included, and ISO dates compare correctly as text. With today at 2026-03-01 the
  // limit is 2026-03-31, and an item due on either day counts. Refunds are left out.
  const soon = open.filter((item) => !isRefund(item) && item.dueDate >= today && item.dueDate <= limit).length;
  // Refunds stay on their side with their negative amount and lower its total: open sales of 100
  // and -20 show 80 as receivable.
  return [
    {
      label: "Crediti aperti",
      value: formatEuro(sumMoney(receivables, openOf)),
      beside: toPost("attiva"),
      note: numbers(receivables, "da incassare"),
    },
    {
      label: "Debiti aperti",
      value: formatEuro(sumMoney(payables, openOf)),
      beside: toPost("passiva"),
      note: numbers(payables, "da pagare"),
    },
    {
      label: "Scaduti",
      value: overdue,
      beside: lateToPost(invoices, today),
      note: overdue > 0 ? "Richiedono incasso, pagamento o verifica." : "Nessuna partita scaduta.",
      tone: overdue > 0 ? "red" : "green",
    },
    {
      label: "Entro 30 giorni",
      value: soon,
      note: soon > 0 ? "Scadenze da pianificare nel breve periodo." : "Nessuna scadenza.",
    },
  ];
}

function openOf({ open }: Due): number {
  return open;
}

/**
 * The refund is tested first, so its label wins even when the due date has passed.
 */
function stateOf(item: Due): Content {
  if (isRefund(item)) return pill("amber", "da rimborsare");
  return isOverdue(item, todayUtc()) ? pill("red", "scaduta") : "aperta";
}

/**
 * A refund turns the relation round: on a sale the company owes the customer, on a purchase the
 * supplier owes the company.
 */
function sideOf(item: Due): string {
  if (isSale(item)) return isRefund(item) ? "debito verso cliente" : "credito cliente";
  return isRefund(item) ? "credito verso fornitore" : "debito fornitore";
}

/** "Fattura 12/2026, rata 2 di 3". */
function titleOf(item: Due): string {
  if ("document" in item) return `${cashDocumentTypeLabel(item.document.type)} - ${item.document.description}`;
  const { installments } = item.invoice;
  // A single instalment needs no number, and a refund is not tied to one in the title.
  const part = installments.length > 1 && !isRefund(item) ? `, rata ${item.place} di ${installments.length}` : "";
  return `${invoiceTitle(item.invoice)}${part}`;
}

/**
 * The settlement button gets the item's id besides the invoice, since one invoice can have several
 * open items. A reminder is offered for overdue sales only, and it names the whole invoice.
 */
function invoiceActions(item: OpenItem): Markup {
  const { invoice, id } = item;
  return html`
    ${renderSettlementButton(invoice, "button small", id)}
    ${
      invoice.cycle === "attiva" &&
      isOverdue(item, todayUtc()) &&
      html`<button type="button" class="button small" data-action="payment-reminder" data-id="${invoice.id}">Prepara sollecito</button>`
    }`;
}

function receiptActions({ document }: OpenReceipt): Content {
  return (
    mayAsk("cash.payDocument") &&
    html`<button type="button" class="button small" data-modal="cashPayment" data-document-id="${document.id}">${cashPaymentLabel(document)}</button>`
  );
}

/**
 * Stands below its user because it is read only when the tab is drawn, after the module has
 * loaded. Cells show formatted text, while the date and amount columns sort by the raw values.
 */
const columns: Column<Due>[] = [
  {
    title: "Scadenza",
    kind: "fit",
    cell: (item) => twoLines(formatDate(item.dueDate), stateOf(item)),
    order: ({ dueDate }) => dueDate,
  },
  {
    title: "Controparte",
    cell: (item) => twoLines(partyOf(item), titleOf(item)),
    order: partyOf,
  },
  {
    title: "Partita",
    kind: "fit",
    cell: sideOf,
    order: sideOf,
  },
  {
    title: "Residuo",
    kind: "amount",
    cell: ({ open }) => formatEuro(open),
    order: openOf,
  },
  {
    title: "Azioni",
    kind: "fit",
    cell: (item) =>
      html`<span class="actions">${"invoice" in item ? invoiceActions(item) : receiptActions(item)}</span>`,
  },
];
