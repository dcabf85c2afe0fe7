/*
 * Draws the page of customers and suppliers: the summary figures, a list of accounts under two
 * tabs and, while a search is on, the documents it finds. The accounts are worked out once per
 * drawing and handed to both the figures and the list, so the two rest on the same numbers. The
 * search narrows the list and the counts on its tabs, but not the figures. The code here only
 * reads the shared state and returns markup; what a click does is described by data attributes on
 * rows and buttons.
 */
import { isOverdue } from "../../shared/amounts";
import type { Invoice } from "../../shared/contracts";
import { todayUtc } from "../../shared/dates";
import { formatDate, formatEuro } from "../../shared/format";
import { documentName } from "../../shared/invoices";
import { sumMoney } from "../../shared/money";
import { remembered } from "../../shared/remember";
import { counted } from "../../shared/text";
import { renderSettlementIcon } from "../invoicing/guards";
import { canManageInvoices, showsSeveralCompanies } from "../records/access";
import { activeCompanyCustomers, activeCompanyInvoices } from "../records/active-client";
import { searchInvoices } from "../records/invoices";
import { invoicePartyName, withCompany } from "../records/labels";
import { invoicePaymentStatus } from "../records/payment-status";
import { invoiceResidual, lateToPost, listOpenReceipts, type OpenReceipt, stillToPost } from "../records/receivables";
import { searchedText, searcher } from "../records/search-texts";
import { appState } from "../records/state";
import { list } from "../shell/lists";
import { renderSearchFilter } from "../shell/search";
import { canOpenView } from "../shell/views";
import { type Column, emptyState, figures, iconButton, panel, pill, table, tabs } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { type CounterpartyAccount, counterpartyAccounts } from "./counterparty-accounts";

export function renderCounterpartiesView(): Markup {
  const accounts = counterpartyAccounts(
    activeCompanyCustomers(),
    activeCompanyInvoices(),
    appState.settledInvoices,
    todayUtc(),
  );
  // One query serves the list and the documents. When it is empty, the list shows all accounts and
  // the panel of documents is left out.
  const query = searchedText();
  return html`
    ${renderFigures(accounts)}
    ${renderAccounts(accounts, query)}
    ${query && renderFoundDocuments(query)}`;
}

/**
 * Taken from the function's result, so a change in what it returns shows up here as a type error.
 */
type Accounts = ReturnType<typeof counterpartyAccounts>;

/** What the search looks for in an account: its name and the numbers of its documents. */
const accountText = remembered(({ name, documents }: CounterpartyAccount) =>
  [name, ...documents.map(documentName)].join(" ").toLowerCase(),
);

/** What stands beside a figure of invoices: the open items of the cash book. */
function inCashBook(receipts: OpenReceipt[]): string | undefined {
  // Returns undefined and not a text about zero receipts, because the callers join only the parts
  // that exist.
  if (receipts.length === 0) return undefined;
  // Two receipts with 100 and 50 still open give "e 2 ricevute:" followed by 150 in euros. The
  // leading "e" makes it read on from the figure it stands beside.
  return `e ${counted(receipts.length, "ricevuta", "ricevute")}: ${formatEuro(sumMoney(receipts, ({ open }) => open))}`;
}

function renderFigures({ clients, suppliers }: Accounts): Markup {
  const residual = (account: CounterpartyAccount) => account.residual;
  const toPost = (accounts: CounterpartyAccount[]) => stillToPost(accounts.flatMap(({ documents }) => documents));
  // A number of items, not an amount: renderState words the same field as "scadute". That is why
  // it is added up plainly, while euros go through sumMoney.
  const overdue = [...clients, ...suppliers].reduce((sum, account) => sum + account.overdue, 0);
  const receipts = listOpenReceipts();
  // Names what the figure itself doesn't include: invoices still to post and open receipts of the
  // same direction, "entrata" for customers and "uscita" for suppliers. Either part may be
  // lacking.
  const beside = (accounts: CounterpartyAccount[], direction: "entrata" | "uscita") =>
    [toPost(accounts), inCashBook(receipts.filter(({ document }) => document.direction === direction))]
      .filter(Boolean)
      .join(" ");
  // The value and colour of "Scaduti" depend on the accounts alone. With no overdue items but one
  // overdue receipt, the figure stays 0 and green, and the receipt is mentioned beside it.
  return figures("Riepilogo", [
    { label: "Clienti", value: clients.length, note: "Anagrafiche collegate alle fatture attive." },
    { label: "Fornitori", value: suppliers.length, note: "Creati manualmente o rilevati dai documenti passivi." },
    {
      label: "Crediti aperti",
      value: formatEuro(sumMoney(clients, residual)),
      beside: beside(clients, "entrata"),
      note: "Residui da incassare al netto di incassi e note di credito.",
    },
    {
      label: "Debiti aperti",
      value: formatEuro(sumMoney(suppliers, residual)),
      beside: beside(suppliers, "uscita"),
      note: "Residui da pagare ai fornitori.",
    },
    {
      label: "Scaduti",
      value: overdue,
      beside: [
        lateToPost(activeCompanyInvoices(), todayUtc()),
        inCashBook(receipts.filter((receipt) => isOverdue(receipt, todayUtc()))),
      ]
        .filter(Boolean)
        .join(" "),
      note: overdue ? "Partite oltre la scadenza da gestire." : "Nessuna partita scaduta.",
      tone: overdue ? "red" : "green",
    },
  ]);
}

// Accounts

function renderAccounts({ clients, suppliers }: Accounts, query: string): Markup {
  const tab = appState.counterpartyTab;
  // The account's text is in lower case and the query is compared as it comes, so the query has to
  // be in lower case too. Document numbers are part of that text, so an account is also found by
  // one of its invoices.
  const matching = (accounts: CounterpartyAccount[]) =>
    query ? accounts.filter((account) => accountText(account).includes(query)) : accounts;
  // Both sides are filtered, not just the open tab, because each tab shows its own count of
  // matches.
  const found = { clients: matching(clients), suppliers: matching(suppliers) };
  const title = { clients: "Clienti", suppliers: "Fornitori" }[tab];
  return panel({
    title,
    tabs: tabs(
      "Clienti e fornitori",
      {
        clients: html`Clienti <small>${found.clients.length}</small>`,
        suppliers: html`Fornitori <small>${found.suppliers.length}</small>`,
      },
      tab,
      (id) => html`data-counterparty-tab="${id}"`,
    ),
    description: {
      clients: "Fatture emesse, crediti, incassi e insoluti",
      suppliers: "Fatture ricevute, debiti e pagamenti",
    }[tab],
    tools: html`
      ${renderSearchFilter()}
      ${
        canManageInvoices() &&
        html`
          <button type="button" class="button small" data-modal="customer" data-counterparty-kind="cliente">Nuovo cliente</button>
          <button type="button" class="button small" data-modal="customer" data-counterparty-kind="fornitore">Nuovo fornitore</button>`
      }`,
    content: list({
      id: `counterparties-${tab}`,
      label: title,
      rows: found[tab],
      key: ({ id }) => id,
      opens: (account) => html`${documentsOf(account)} title="Cerca documenti"`,
      hasButton: true,
      columns: columns(tab === "clients"),
      empty: emptyState({
        title: "Nessuna controparte presente.",
        text: query
          ? "Cambia la ricerca per vederne altre."
          : "Le anagrafiche compariranno con i documenti registrati.",
      }),
    }),
  });
}

/**
 * Customers and suppliers share the same columns and differ only in two titles. Each cell gives
 * what is shown and each order what is sorted by: amounts are sorted as numbers, since as
 * formatted text 1.000 would come before 200.
 */
function columns(client: boolean): Column<CounterpartyAccount>[] {
  return [
    {
      title: showsSeveralCompanies() ? "Nome e azienda" : "Nome",
      cell: ({ name, companyId }) => withCompany(name, companyId),
      // Sorted by the bare name, without the company that the cell may show with it.
      order: ({ name }) => name,
    },
    {
      title: "Documenti",
      kind: "amount",
      cell: ({ documents }) => documents.length,
      order: ({ documents }) => documents.length,
    },
    {
      title: client ? "Fatturato" : "Acquisti",
      kind: "amount",
      cell: ({ turnover }) => formatEuro(turnover),
      order: ({ turnover }) => turnover,
    },
    {
      title: client ? "Incassato" : "Pagato",
      kind: "amount",
      cell: ({ settled }) => formatEuro(settled),
      order: ({ settled }) => settled,
    },
    {
      title: "Partite aperte",
      kind: "amount",
      // The hover text tells what is still to be posted, which the open amount doesn't contain.
      cell: ({ residual, documents }) => html`<span title="${stillToPost(documents)}">${formatEuro(residual)}</span>`,
      order: ({ residual }) => residual,
    },
    {
      title: "Prossima scadenza",
      kind: "fit",
      cell: ({ nextDue }) => (nextDue ? formatDate(nextDue.dueDate) : "-"),
      // Sorted by the stored date, not by its formatted text. Accounts with nothing due get an
      // empty text, so they stay together.
      order: ({ nextDue }) => nextDue?.dueDate ?? "",
    },
    {
      title: "Stato",
      kind: "fit",
      cell: renderState,
      // Sorted by the number of overdue items, not by the label: "da registrare" and "regolare"
      // both count as 0 and aren't told apart.
      order: ({ overdue }) => overdue,
    },
    { title: "Azioni", kind: "fit", cell: renderActions },
  ];
}

/** What the journal lacks isn't among the open items, so that nobody can say yet that all is paid in time. */
function renderState({ overdue, documents }: CounterpartyAccount): Markup {
  // Overdue items take precedence: an account with two of them and an invoice still to post shows
  // "2 scadute". Green is left for accounts with neither.
  if (overdue > 0) return pill("red", counted(overdue, "scaduta", "scadute"));
  return stillToPost(documents) ? pill("blue", "da registrare") : pill("green", "regolare");
}

/** Leads to the invoices of a customer or supplier. */
function documentsOf({ kind, name }: CounterpartyAccount): Markup {
  // The account's kind has to be translated into the cycle of its invoices: customers have active
  // ones, suppliers passive ones. The name goes along as a search text, not the id.
  return html`data-view="invoices" data-search="${name}" data-cycle="${kind === "cliente" ? "active" : "passive"}"`;
}

function renderActions(account: CounterpartyAccount): Markup {
  const { kind, id, nextDue } = account;
  // The ledger is opened by kind and id, with an empty search text, and its button appears only
  // for users who may open accounting. The settlement icon concerns just the invoice that is due
  // next and is left out when nothing is due.
  return html`
    <span class="actions">
      ${iconButton("files", "Cerca documenti", documentsOf(account))}
      ${
        canOpenView("accounting") &&
        iconButton(
          "book-open-check",
          `Mastrino ${kind}`,
          html`data-view="accounting" data-party-kind="${kind}" data-party-id="${id}" data-search=""`,
        )
      }
      ${nextDue && renderSettlementIcon(nextDue.invoice)}
    </span>`;
}

// Documents that the search finds

const searchParties = searcher<Invoice>((invoice) => [invoicePartyName(invoice)]);

function renderFoundDocuments(query: string): Markup {
  const invoices = activeCompanyInvoices();
  // An invoice can match both by its own texts and by its party; the set keeps it once.
  const matching = new Set([...searchInvoices(invoices, query), ...searchParties(invoices, query)]);
  // Going through the original list again keeps its order, whichever search found the invoice.
  // This relies on both searches returning the same objects and not copies, since the set compares
  // by identity.
  const found = invoices.filter((invoice) => matching.has(invoice));
  // The pill counts all matches, while the table shows the first 30 at most: 45 matches give a
  // pill of 45 above 30 rows.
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
        { title: "Documento", kind: "fit", cell: documentName },
        { title: "Controparte", cell: (invoice) => withCompany(invoicePartyName(invoice), invoice.companyId) },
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
