/*
 * Searches several kinds of records at once for what is typed in the top bar and shows the hits
 * below the field. Each kind is described by a `Source`; `search` asks one of them,
 * `runGlobalSearch` joins the answers, and `renderGlobalSearch` draws field and hits. The text and
 * whether the hits are shown stand in `appState` as `globalSearch` and `searchOpen`, which
 * `searchControls` changes on typing, focus and keys. The query must be trimmed and in lower case
 * by the time it reaches the sources.
 */
import { cashDocumentTypeLabel } from "../../shared/cash";
import type {
  CashLedgerDocument,
  Company,
  Counterparty,
  Invoice,
  KanbanCard,
  PecMessage,
  UserAccount,
  ViewId,
} from "../../shared/contracts";
import { formatEuro } from "../../shared/format";
import { documentName } from "../../shared/invoices";
import { isPlatformUser, visibleCompanies } from "../records/access";
import {
  activeCompanyCustomers,
  activeCompanyInvoices,
  activeCompanyKanbanCards,
  lacksClient,
  scopeToActiveCompany,
} from "../records/active-client";
import {
  customerDisplayName,
  kanbanStatuses,
  priorityLabel,
  priorityTone,
  riskLevelTone,
  sdiTones,
  withCompany,
} from "../records/labels";
import { searchCompanies, searcher } from "../records/search-texts";
import { appState, ifLoaded, sets } from "../records/state";
import { pill, searchBox, type Tone } from "../ui/components";
import { humanizeCode } from "../ui/format";
import { type Content, html, type Markup } from "../ui/html";
import { icon } from "../ui/icons";
import type { Control } from "./registry";
import { renderApp } from "./render";
import { canOpenView } from "./views";

/**
 * `place` is written into the hit's button beside `data-view`, so its attributes become arguments
 * of the view. A hit without it just opens the view.
 */
interface Hit {
  title: string;
  detail: string;
  tone: Tone;
  /** What the view has to know of it, as attributes. */
  place?: Markup;
}

/**
 * `items` and `view` are functions because they are asked at each search: rights, active client
 * and lists may have changed since the last one. `find` says in which texts a record is looked
 * for, `hit` how a found one is shown.
 */
interface Source<Item extends object> {
  type: string;
  items: () => Item[];
  view: () => ViewId;
  find: ReturnType<typeof searcher<Item>>;
  hit: (item: Item) => Hit;
}

/**
 * Applied twice: to each source, and again to the joined list.
 */
const longestList = 12;

const invoices: Source<Invoice> = {
  type: "Fattura",
  items: activeCompanyInvoices,
  view: () => "invoices",
  find: searcher((invoice) => [
    documentName(invoice),
    customerDisplayName(invoice.customerId),
    invoice.type,
    invoice.state,
    invoice.sdiState,
    invoice.totale,
  ]),
  hit: (invoice) => ({
    title: `${documentName(invoice)} - ${customerDisplayName(invoice.customerId)}`,
    detail: `${invoice.type} - ${formatEuro(invoice.totale)} - ${humanizeCode(invoice.sdiState)}`,
    tone: sdiTones[invoice.sdiState],
    place: html`data-invoice-id="${invoice.id}"`,
  }),
};

/**
 * A hit opens the invoices view without naming the counterparty. The detail falls back on
 * `codiceFiscale` when `partitaIva` is empty.
 */
const counterparties: Source<Counterparty> = {
  type: "Anagrafica",
  items: activeCompanyCustomers,
  view: () => "invoices",
  find: searcher(({ denominazione, partitaIva, codiceFiscale, pec }) => [
    denominazione,
    partitaIva,
    codiceFiscale,
    pec,
  ]),
  hit: ({ denominazione, partitaIva, codiceFiscale, codiceSdi }) => ({
    title: denominazione,
    detail: `${partitaIva || codiceFiscale} - ${codiceSdi}`,
    tone: "blue",
  }),
};

const companies: Source<Company> = {
  type: "Azienda",
  items: visibleCompanies,
  // A professional finds his client's dossier.
  view: () => (isPlatformUser() ? "platform" : canOpenView("companies") ? "companies" : "studio"),
  find: searchCompanies,
  hit: ({ id, ragioneSociale, partitaIva }) => ({
    title: ragioneSociale,
    detail: partitaIva,
    tone: "green",
    place: html`data-company-id="${id}" data-tab="companies"`,
  }),
};

/**
 * The type is searched by its label, as the user reads it, not by its stored code.
 */
const cashDocuments: Source<CashLedgerDocument> = {
  type: "Prima nota",
  items: () => scopeToActiveCompany(appState.cashDocuments),
  view: () => "cash",
  find: searcher(({ type, subjectName, category, total, risk }) => [
    cashDocumentTypeLabel(type),
    subjectName,
    category,
    total,
    risk.level,
  ]),
  hit: ({ id, type, subjectName, total, risk }) => ({
    title: `${cashDocumentTypeLabel(type)} - ${subjectName}`,
    detail: `${formatEuro(total)} - ${risk.level}`,
    tone: riskLevelTone(risk.level),
    place: html`data-document-id="${id}"`,
  }),
};

const certifiedMail: Source<PecMessage> = {
  type: "PEC",
  // All loaded messages, not narrowed to the active client here.
  items: () => appState.pecMessages,
  view: () => "pec",
  find: searcher(({ subject, from, to, receiptType, status, attachmentNames }) => [
    subject,
    from,
    ...to,
    receiptType,
    status,
    ...attachmentNames,
  ]),
  // Red goes before green: a message with the receipt type "scarto" stays red even if it is linked
  // to an invoice. Amber is left for those that are neither a problem nor linked.
  hit: ({ subject, from, receiptType, status, linkedInvoiceId }) => ({
    title: subject,
    detail: `${from} - ${receiptType ?? status}`,
    tone: status === "attenzione" || receiptType === "scarto" ? "red" : linkedInvoiceId ? "green" : "amber",
  }),
};

/**
 * Priority and status are searched by their stored codes, while the hit shows their labels.
 */
const activities: Source<KanbanCard> = {
  type: "Attivita",
  items: activeCompanyKanbanCards,
  view: () => "tasks",
  find: searcher(({ title, description, priority, status, assignee }) => [
    title,
    description,
    priority,
    status,
    assignee,
  ]),
  hit: ({ id, title, status, priority }) => ({
    title,
    detail: `${kanbanStatuses[status]} - ${priorityLabel(priority)}`,
    tone: priorityTone(priority),
    place: html`data-card-id="${id}"`,
  }),
};

/** For the platform's administrators alone: nobody else may open their view. */
const accounts: Source<UserAccount> = {
  type: "Account",
  items: () => appState.users,
  view: () => "platform",
  find: searcher(({ fullName, email }) => [fullName, email]),
  hit: ({ fullName, email, active }) => ({
    title: fullName,
    detail: email,
    tone: active ? "green" : "amber",
    place: html`data-tab="accounts"`,
  }),
};

/**
 * `companyId` is set for records that carry one; the hit's title then goes through `withCompany`.
 */
interface GlobalSearchResult extends Hit {
  type: string;
  view: ViewId;
  companyId?: string;
}

function search<Item extends object>({ type, items, view, find, hit }: Source<Item>, query: string) {
  const target = view();
  // Stands before `items()`: a list that the user may not see is not even read. The empty array
  // also keeps it from counting as still loading, which `undefined` would.
  if (!canOpenView(target)) return [];
  return find(items(), query, longestList).map(
    (item): GlobalSearchResult => ({
      type,
      view: target,
      companyId: "companyId" in item ? String(item.companyId) : undefined,
      ...hit(item),
    }),
  );
}

/** The first records that contain the query, in any of the lists. `query` is trimmed and in lower case. */
function runGlobalSearch(query: string) {
  // The order decides which hits come first. Companies and accounts are asked without `ifLoaded`;
  // the other five give `undefined` while their list is on its way, and the rest are shown
  // meanwhile.
  const lists = [
    ifLoaded(() => search(invoices, query)),
    ifLoaded(() => search(counterparties, query)),
    search(companies, query),
    ifLoaded(() => search(cashDocuments, query)),
    ifLoaded(() => search(certifiedMail, query)),
    ifLoaded(() => search(activities, query)),
    search(accounts, query),
  ];
  // Earlier sources go first when room is short: 8 invoices, 3 counterparties and 5 companies give
  // 12 hits, with only the first company among them. A missing list counts as empty here.
  const results = lists.flatMap((found = []) => found).slice(0, longestList);
  // One missing list is enough to make the result incomplete, and the header then says that more
  // data are coming.
  return { results, isWhole: !lists.includes(undefined) };
}

/** The search field; what it finds hangs below it, over the page. */
export function renderGlobalSearch(): Markup {
  const { globalSearch, searchOpen } = appState;
  // Blanks alone don't open the results. The field itself gets the untrimmed text, so that a space
  // typed between two words isn't lost at the next drawing.
  const isOpen = searchOpen && globalSearch.trim() !== "";
  const field = html`
    id="global-search"
    data-global-search
    value="${globalSearch}"
    aria-expanded="${String(isOpen)}"
    aria-controls="search-results"`;
  return html`
    <div id="search" class="search" data-search-area>
      ${searchBox("Ricerca globale", field, "Cerca fatture, fornitori, F24, PEC, attivita...")}
      ${isOpen && renderGlobalSearchResults(globalSearch.trim())}
    </div>`;
}

/** Stands beside a list that follows the search, with the way back to all of it. */
export function renderSearchFilter(): Content {
  // Gives `false` for an empty or blank search, and then nothing is drawn.
  const search = appState.globalSearch.trim();
  return (
    search !== "" &&
    html`<button type="button" class="button small" data-action="clear-search" title="Togli il filtro">Filtro attivo: ${search} ${icon("x")}</button>`
  );
}

/**
 * The query is put in lower case for the search only; the header repeats it as typed. Of the two
 * hints at the end at most one appears: the one about choosing a client also stands below hits,
 * the other needs an empty result.
 */
function renderGlobalSearchResults(typed: string): Markup {
  const { results, isWhole } = runGlobalSearch(typed.toLowerCase());
  const several = `Trovati ${results.length} elementi per`;
  // The number of hits is the index: 0 and 1 have their own wording, and 5 finds no entry and
  // falls back on the plural. The number is that of the hits shown, so it stops at 12.
  const found = ["Nessun risultato per", "Trovato 1 elemento per"][results.length] ?? several;
  return html`
    <section id="search-results" class="search-results" aria-label="Risultati ricerca">
      <header>
        <p role="status">${found} "${typed}".${!isWhole && " Altri dati si stanno caricando."}</p>
        <button type="button" class="link-button" data-action="clear-search">Pulisci</button>
      </header>
      ${results.map(
        ({ type, title, detail, view, tone, place, companyId }) => html`
          <button type="button" class="search-hit" data-view="${view}" ${place}>
            ${pill(tone, type)}<strong>${companyId ? withCompany(title, companyId) : title}</strong><small>${detail}</small>
          </button>`,
      )}
      ${
        lacksClient() &&
        html`<p>Fatture, documenti e attivita si cercano in un cliente alla volta: sceglilo nel selettore in alto.</p>`
      }
      ${results.length === 0 && !lacksClient() && html`<p>Prova con numero fattura, cliente, partita IVA, F24, scontrino o attivita.</p>`}
    </section>`;
}

// The keyboard walks from the field through the hits and back

function walk(event: KeyboardEvent): void {
  // In document order the field is stop 0 and the hits follow from 1.
  const stops = [...document.querySelectorAll<HTMLElement>("#global-search, .search-hit")];
  const place = stops.indexOf(document.activeElement as HTMLElement);
  // Other keys find no entry, and neither does a step beyond either end. With the focus on
  // something else in the area, such as the clear button, `place` is -1: arrow down then leads to
  // the field, arrow up nowhere.
  const next = { ArrowDown: stops[place + 1], ArrowUp: stops[place - 1] }[event.key];
  if (next) next.focus();
  else if (event.key === "Enter" && place === 0) stops[1]?.click();
  else return;
  // Reached only for a key that was used here, so that the arrows don't also scroll or move the
  // caret. Enter on a hit returns before this and is left to the browser, which clicks the button.
  event.preventDefault();
}

/**
 * The focus comes first: arriving in the field sets `searchOpen` through `focusin`, so the other
 * order would open the results again.
 */
export function closeSearch(): void {
  document.getElementById("global-search")?.focus();
  appState.searchOpen = false;
}

export const searchControls: Record<`data-${string}`, Control> = {
  "data-global-search": { input: sets((globalSearch) => ({ globalSearch, searchOpen: true })) },
  "data-search-area": {
    // Only the field opens the results; focus on another element in the area leaves `searchOpen`
    // as it is.
    focusin: (_, area, { target }) => {
      if (target === area.querySelector("input")) appState.searchOpen = true;
    },
    // Walking from the field to a hit stays within the area and keeps the results open.
    // `relatedTarget` is null when the focus goes to no element of the page, and that closes them
    // too.
    focusout: (_, area, event) => {
      const goesTo = (event as FocusEvent).relatedTarget;
      if (!appState.searchOpen || (goesTo instanceof Node && area.contains(goesTo))) return;
      appState.searchOpen = false;
      // The frame draws nothing after a `focusout`, as `controlEvents` says, so the closing has to
      // be drawn from here.
      renderApp();
    },
    // No drawing follows a `keydown` either, and none is needed: `walk` moves the focus or clicks
    // a hit, and the click is handled as its own event.
    keydown: (_, _area, event) => walk(event as KeyboardEvent),
  },
};
