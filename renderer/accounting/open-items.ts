import { isOverdue } from "../../shared/amounts";
import type { Invoice } from "../../shared/contracts";
import { addDaysIso, todayUtc } from "../../shared/dates";
import { formatDate, formatEuro } from "../../shared/format";
import { invoiceTitle } from "../../shared/invoices";
import { sumMoney } from "../../shared/money";
import { counted } from "../../shared/text";
import { renderSettlementButton } from "../invoicing/guards";
import { scopeToBooks } from "../records/active-client";
import { searchInvoices } from "../records/invoices";
import { invoicePartyName } from "../records/labels";
import { listOpenItems, type OpenItem, stillToPost } from "../records/receivables";
import { searchedText } from "../records/search-texts";
import { appState } from "../records/state";
import { list } from "../shell/lists";
import { renderSearchFilter } from "../shell/search";
import { canOpenView } from "../shell/views";
import { type Column, emptyState, type Figure, figures, pill, twoLines, type ViewTab } from "../ui/components";
import { type Content, html } from "../ui/html";

// What is still to be collected and paid.

/** Who may not enter anything into the journal learns who does. */
export const settledByBookkeeper = "Incassi e pagamenti delle fatture li registra chi tiene la contabilita.";

function isRefund({ open }: OpenItem): boolean {
  return open < 0;
}

export function renderOpenItemsTab(): ViewTab {
  const open = listOpenItems();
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
      key: ({ invoice, id }) => `${invoice.id} ${id}`,
      opens: ({ invoice }) => html`data-detail="invoice-document" data-id="${invoice.id}"`,
      empty: emptyState({
        title: "Nessuna partita aperta.",
        text:
          open.length > 0
            ? "Modifica la ricerca globale per visualizzarne altre."
            : "Le fatture registrate e non ancora saldate compariranno qui.",
      }),
    }),
  };
}

function matching(items: OpenItem[], query: string): OpenItem[] {
  const found = new Set(searchInvoices([...new Set(items.map(({ invoice }) => invoice))], query));
  return items.filter(({ invoice }) => found.has(invoice));
}

/** The open items among all invoices of a company. */
export function openItemFigures(open: OpenItem[], invoices: Invoice[]): Figure[] {
  const toPost = (cycle: Invoice["cycle"]) => stillToPost(invoices.filter((invoice) => invoice.cycle === cycle));
  const receivables = open.filter(({ invoice }) => invoice.cycle === "attiva");
  const payables = open.filter(({ invoice }) => invoice.cycle === "passiva");
  const numbers = (items: OpenItem[], purpose: string) => {
    const refunds = items.filter(isRefund).length;
    const due = new Set(items.filter((item) => !isRefund(item)).map(({ invoice }) => invoice)).size;
    const documents = `${counted(due, "documento", "documenti")} ${purpose}`;
    return refunds > 0 ? `${documents}, ${refunds} da rimborsare.` : `${documents}.`;
  };
  const [today, limit] = [todayUtc(), addDaysIso(todayUtc(), 30)];
  const overdue = open.filter((item) => isOverdue(item, today)).length;
  const soon = open.filter((item) => !isRefund(item) && item.dueDate >= today && item.dueDate <= limit).length;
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

function openOf({ open }: OpenItem): number {
  return open;
}

function stateOf(item: OpenItem): Content {
  if (isRefund(item)) return pill("amber", "da rimborsare");
  return isOverdue(item, todayUtc()) ? pill("red", "scaduta") : "aperta";
}

function sideOf(item: OpenItem): string {
  if (item.invoice.cycle === "attiva") return isRefund(item) ? "debito verso cliente" : "credito cliente";
  return isRefund(item) ? "credito verso fornitore" : "debito fornitore";
}

/** "Fattura 12/2026, rata 2 di 3". */
function titleOf(item: OpenItem): string {
  const { installments } = item.invoice;
  const part = installments.length > 1 && !isRefund(item) ? `, rata ${item.place} di ${installments.length}` : "";
  return `${invoiceTitle(item.invoice)}${part}`;
}

const columns: Column<OpenItem>[] = [
  {
    title: "Scadenza",
    kind: "fit",
    cell: (item) => twoLines(formatDate(item.dueDate), stateOf(item)),
    order: ({ dueDate }) => dueDate,
  },
  {
    title: "Controparte",
    cell: (item) => twoLines(invoicePartyName(item.invoice), titleOf(item)),
    order: ({ invoice }) => invoicePartyName(invoice),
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
    cell: (item) => html`
      <span class="actions">
        ${renderSettlementButton(item.invoice, "button small", item.id)}
        ${
          item.invoice.cycle === "attiva" &&
          isOverdue(item, todayUtc()) &&
          html`<button type="button" class="button small" data-action="payment-reminder" data-id="${item.invoice.id}">Prepara sollecito</button>`
        }
      </span>`,
  },
];
