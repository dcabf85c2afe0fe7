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
import { invoiceResidual, listOpenRegisteredInvoices, stillToPost } from "../records/receivables";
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

function isRefund(invoice: Invoice): boolean {
  return invoiceResidual(invoice) < 0;
}

function isOverdue(invoice: Invoice): boolean {
  return invoice.dueDate < todayUtc() && !isRefund(invoice);
}

export function renderOpenItemsTab(): ViewTab {
  const open = listOpenRegisteredInvoices();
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
      rows: query ? searchInvoices(open, query) : open,
      key: ({ id }) => id,
      opens: ({ id }) => html`data-detail="invoice-document" data-id="${id}"`,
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

/** The open items among all invoices of a company. */
export function openItemFigures(open: Invoice[], invoices: Invoice[]): Figure[] {
  const toPost = (cycle: Invoice["cycle"]) => stillToPost(invoices.filter((invoice) => invoice.cycle === cycle));
  const receivables = open.filter(({ cycle }) => cycle === "attiva");
  const payables = open.filter(({ cycle }) => cycle === "passiva");
  const numbers = (items: Invoice[], purpose: string) => {
    const refunds = items.filter(isRefund).length;
    const documents = `${counted(items.length - refunds, "documento", "documenti")} ${purpose}`;
    return refunds > 0 ? `${documents}, ${refunds} da rimborsare.` : `${documents}.`;
  };
  const overdue = open.filter(isOverdue).length;
  const limit = addDaysIso(todayUtc(), 30);
  const soon = open.filter((invoice) => !isOverdue(invoice) && !isRefund(invoice) && invoice.dueDate <= limit).length;
  return [
    {
      label: "Crediti aperti",
      value: formatEuro(sumMoney(receivables, invoiceResidual)),
      beside: toPost("attiva"),
      note: numbers(receivables, "da incassare"),
    },
    {
      label: "Debiti aperti",
      value: formatEuro(sumMoney(payables, invoiceResidual)),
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

function stateOf(invoice: Invoice): Content {
  if (isRefund(invoice)) return pill("amber", "da rimborsare");
  return isOverdue(invoice) ? pill("red", "scaduta") : "aperta";
}

function sideOf(invoice: Invoice): string {
  if (invoice.cycle === "attiva") return isRefund(invoice) ? "debito verso cliente" : "credito cliente";
  return isRefund(invoice) ? "credito verso fornitore" : "debito fornitore";
}

const columns: Column<Invoice>[] = [
  {
    title: "Scadenza",
    kind: "fit",
    cell: (invoice) => twoLines(formatDate(invoice.dueDate), stateOf(invoice)),
    order: ({ dueDate }) => dueDate,
  },
  {
    title: "Controparte",
    cell: (invoice) => twoLines(invoicePartyName(invoice), invoiceTitle(invoice)),
    order: invoicePartyName,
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
    cell: (invoice) => formatEuro(invoiceResidual(invoice)),
    order: invoiceResidual,
  },
  {
    title: "Azioni",
    kind: "fit",
    cell: (invoice) => html`
      <span class="actions">
        ${renderSettlementButton(invoice, "button small")}
        ${
          invoice.cycle === "attiva" &&
          isOverdue(invoice) &&
          html`<button type="button" class="button small" data-action="payment-reminder" data-id="${invoice.id}">Prepara sollecito</button>`
        }
      </span>`,
  },
];
