import type { Invoice } from "../../shared/contracts";
import { todayUtc } from "../../shared/dates";
import { formatDate, formatEuro } from "../../shared/format";
import { sumMoney } from "../../shared/money";
import { remembered } from "../../shared/remember";
import { renderSettlementButton } from "../invoicing/guards";
import { canManageInvoices } from "../records/access";
import { activeCompanyCustomers, activeCompanyInvoices, activeCompanyMovements } from "../records/active-client";
import { invoiceMatchesSearch } from "../records/invoices";
import { invoicePartyName } from "../records/labels";
import { invoicePaymentStatus } from "../records/payment-status";
import { invoiceResidual } from "../records/receivables";
import { appState } from "../records/state";
import { canOpenView } from "../shell/views";
import {
  emptyState,
  type PageOfRows,
  pageOf,
  pagination,
  panel,
  pill,
  renderAccountingActionCard,
  table,
} from "../ui/components";
import { counted } from "../ui/format";
import { html, type Markup } from "../ui/html";
import { type CounterpartyAccount, counterpartyAccounts } from "./counterparty-accounts";

export function renderCounterpartiesView(): Markup {
  const { clients, suppliers } = counterpartyAccounts(
    activeCompanyCustomers(),
    activeCompanyInvoices(),
    activeCompanyMovements(),
    todayUtc(),
  );
  const query = appState.globalSearch.trim().toLowerCase();
  const matching = (accounts: CounterpartyAccount[]) =>
    query ? accounts.filter((account) => accountText(account).includes(query)) : accounts;
  const [foundClients, foundSuppliers] = [matching(clients), matching(suppliers)];

  // Both columns turn their pages together: the longer one says how many there are.
  const longer = foundClients.length > foundSuppliers.length ? foundClients : foundSuppliers;
  const shown = pageOf<CounterpartyAccount>(longer, appState.counterpartyPage, appState.counterpartyPageSize);
  const onPage = (accounts: CounterpartyAccount[]) =>
    accounts.slice((shown.page - 1) * shown.size, shown.page * shown.size);
  appState.counterpartyPage = shown.page;

  return html`
    ${renderFigures(clients, suppliers)}
    ${query && renderFoundDocuments(query)}
    ${renderHead(shown)}
    <div class="halves">
      ${renderCounterpartyColumn(
        "Clienti",
        "Fatture emesse, crediti, incassi e insoluti",
        onPage(foundClients),
        foundClients.length,
      )}
      ${renderCounterpartyColumn(
        "Fornitori",
        "Fatture ricevute, debiti e pagamenti",
        onPage(foundSuppliers),
        foundSuppliers.length,
      )}
    </div>`;
}

/** What the search looks for in an account: its name and the numbers of its documents. */
const accountText = remembered(({ name, documents }: CounterpartyAccount) =>
  [name, ...documents.map(({ number, year }) => `${number}/${year}`)].join(" ").toLowerCase(),
);

function renderHead(shown: PageOfRows<CounterpartyAccount>): Markup {
  return panel({
    title: "Clienti e fornitori",
    description: "Partitari operativi, documenti, scadenze e andamento economico delle controparti.",
    tools:
      canManageInvoices() &&
      html`
        <button type="button" class="button" data-modal="customer" data-counterparty-kind="cliente">Nuovo cliente</button>
        <button type="button" class="button" data-modal="customer" data-counterparty-kind="fornitore">Nuovo fornitore</button>`,
    content: pagination(shown, {
      turn: (page) => html`data-action="counterparty-page" data-page="${page}"`,
      resize: html`data-counterparty-page-size`,
    }),
  });
}

function renderFigures(clients: CounterpartyAccount[], suppliers: CounterpartyAccount[]): Markup {
  const residual = (account: CounterpartyAccount) => account.residual;
  const [receivable, payable] = [sumMoney(clients, residual), sumMoney(suppliers, residual)];
  const overdue = [...clients, ...suppliers].reduce((sum, account) => sum + account.overdue, 0);
  return html`
    <div class="kpis">
      ${renderAccountingActionCard("Clienti", String(clients.length), "Anagrafiche collegate alle fatture attive.", "blue")}
      ${renderAccountingActionCard(
        "Fornitori",
        String(suppliers.length),
        "Creati manualmente o rilevati dai documenti passivi.",
        "blue",
      )}
      ${renderAccountingActionCard(
        "Crediti aperti",
        formatEuro(receivable),
        "Residui da incassare al netto di incassi e note di credito.",
        receivable ? "amber" : "green",
      )}
      ${renderAccountingActionCard(
        "Debiti aperti",
        formatEuro(payable),
        "Residui da pagare ai fornitori.",
        payable ? "amber" : "green",
      )}
      ${renderAccountingActionCard(
        "Scaduti",
        String(overdue),
        overdue ? "Partite oltre la scadenza da gestire." : "Nessuna partita scaduta.",
        overdue ? "red" : "green",
      )}
    </div>`;
}

// Documents that the search finds

function renderFoundDocuments(query: string): Markup {
  const found = activeCompanyInvoices().filter(
    (invoice) => invoiceMatchesSearch(invoice, query) || invoicePartyName(invoice).toLowerCase().includes(query),
  );
  return panel({
    id: "found-documents",
    title: "Documenti trovati",
    description: `Risultati per "${appState.globalSearch}".`,
    tools: pill("blue", String(found.length)),
    content: table<Invoice>({
      label: "Documenti trovati",
      rows: found.slice(0, 30),
      key: ({ id }) => id,
      opens: ({ id }) => html`data-detail="invoice-document" data-id="${id}"`,
      columns: [
        {
          title: "Ciclo",
          kind: "fit",
          cell: ({ cycle }) => pill(cycle === "attiva" ? "blue" : "green", cycle),
        },
        { title: "Documento", kind: "fit", cell: ({ number, year }) => `${number}/${year}` },
        { title: "Controparte", cell: invoicePartyName },
        { title: "Emissione", kind: "fit", cell: ({ issueDate }) => formatDate(issueDate) },
        {
          title: "Pagamento",
          kind: "fit",
          cell: (invoice) => {
            const { tone, label } = invoicePaymentStatus(invoice);
            return pill(tone, label);
          },
        },
        { title: "Residuo", kind: "amount", cell: (invoice) => formatEuro(invoiceResidual(invoice)) },
        { title: "Totale", kind: "amount", cell: ({ totale }) => formatEuro(totale) },
      ],
      empty: emptyState({
        title: "Nessun documento corrispondente alla ricerca.",
        text: "Prova con il nome della controparte o il numero del documento.",
      }),
    }),
  });
}

// Accounts

function renderCounterpartyColumn(
  title: string,
  description: string,
  accounts: CounterpartyAccount[],
  total: number,
): Markup {
  return panel({
    title,
    description,
    tools: pill("blue", String(total)),
    content:
      accounts.length > 0
        ? html`<ul class="accounts">${accounts.map(renderAccount)}</ul>`
        : emptyState({
            title: "Nessuna controparte presente.",
            text: appState.globalSearch.trim()
              ? "Cambia la ricerca per vederne altre."
              : "Le anagrafiche compariranno con i documenti registrati.",
          }),
  });
}

function renderAccount({
  kind,
  id,
  name,
  documents,
  turnover,
  settled,
  residual,
  overdue,
  nextDue,
}: CounterpartyAccount) {
  const client = kind === "cliente";
  const figure = (label: string, value: string) => html`<div><dt>${label}</dt><dd>${value}</dd></div>`;
  return html`
    <li data-key="${id}">
      <header>
        ${pill(client ? "blue" : "green", kind)}<strong title="${name}">${name}</strong>
        ${overdue > 0 ? pill("red", counted(overdue, "scaduta", "scadute")) : pill("green", "regolare")}
      </header>
      <dl>
        ${figure("Documenti", String(documents.length))}
        ${figure(client ? "Fatturato" : "Acquisti", formatEuro(turnover))}
        ${figure(client ? "Incassato" : "Pagato", formatEuro(settled))}
        ${figure("Partite aperte", formatEuro(residual))}
        ${figure("Prossima scadenza", nextDue ? formatDate(nextDue.dueDate) : "-")}
      </dl>
      <div class="actions">
        <button type="button" class="link-button" data-action="counterparty-documents" data-search="${name}" data-cycle="${client ? "active" : "passive"}">Cerca documenti</button>
        ${
          canOpenView("accounting") &&
          html`<button type="button" class="link-button" data-action="counterparty-ledger" data-party-id="${id}" data-party-kind="${kind}">Mastrino ${kind}</button>`
        }
        ${nextDue && renderSettlementButton(nextDue, "link-button")}
      </div>
    </li>`;
}
