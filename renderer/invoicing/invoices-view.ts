/*
 * Draws the invoice page: quick actions, summary figures, the filtered archive of one cycle and
 * the fiscal catalogs. The active client's invoices are split by cyclesOf, the chosen tab is
 * narrowed and ordered by filteredInvoices, and both results go to the renderers. Tab, filters,
 * bounds, order and selection are read from appState; nothing here changes them, as the data
 * attributes in the markup lead to the handlers that do. While the full lists are still loading
 * the same page is drawn from the newest invoices, and isPart tells the renderers to hold back
 * counts that would be too low.
 */
import { invoiceAccountingSign } from "../../shared/amounts";
import type { FiscalCatalogs, Invoice } from "../../shared/contracts";
import { formatDate, formatEuro } from "../../shared/format";
import { isOwnDocument, isRejected, isReplaced } from "../../shared/invoices";
import { ascending, compareNumbered, descending } from "../../shared/lists";
import { sumMoney } from "../../shared/money";
import { remembered } from "../../shared/remember";
import { counted } from "../../shared/text";
import { canManageInvoices, canPostOrManageInvoices, showsSeveralCompanies } from "../records/access";
import { activeCompanyInvoices } from "../records/active-client";
import { assessInvoiceRisk } from "../records/invoice-risk";
import { invoiceLink, registrationStatusLabel, searchInvoices, waitingForSdi } from "../records/invoices";
import { customerDisplayName, riskLevelTone, sdiTones, withCompany } from "../records/labels";
import { invoicePaymentStatus } from "../records/payment-status";
import { invoiceResidual, nextDueDate } from "../records/receivables";
import { searchedText } from "../records/search-texts";
import { appState, fromPart, ifLoaded } from "../records/state";
import { list } from "../shell/lists";
import { renderSearchFilter } from "../shell/search";
import {
  actionLine,
  type Column,
  emptyState,
  type Figure,
  figures,
  filter,
  filters,
  folded,
  options,
  panel,
  panelBody,
  pill,
  tabs,
} from "../ui/components";
import { humanizeCode } from "../ui/format";
import { type Content, html, type Markup } from "../ui/html";
import { amountInput, parseNumber } from "../ui/inputs";
import { correctableInvoices } from "./editor-origin";
import { renderSettlementIcon } from "./guards";

// Which invoices are shown

const sentStates = ["in_coda", "inviata", "consegnata"];

/** Both cycles of the active client, which come with the newest first, and how the active one stands. */
const cyclesOf = remembered((invoices: Invoice[]) => {
  const active = invoices.filter(({ cycle }) => cycle === "attiva");
  // Counts among the active invoices alone. Replaced ones drop out of both sent and toSend, so the
  // first cannot exceed the second: of 10 active invoices with 1 replaced and 6 of the others
  // sent, the page shows 6/9.
  const count = (fits: Test) => active.filter(fits).length;
  return {
    active,
    passive: invoices.filter(({ cycle }) => cycle === "passiva"),
    // One that another has taken the place of will never be sent.
    toSend: count((invoice) => !isReplaced(invoice)),
    sent: count((invoice) => !isReplaced(invoice) && sentStates.includes(invoice.sdiState)),
    waiting: waitingForSdi(invoices),
    creditNotes: count(({ type }) => type === "TD04"),
  };
});

/** Among the purchases these are the company's own integrations. */
function isUnsent(invoice: Invoice): boolean {
  return isOwnDocument(invoice) && invoice.sdiState === "non_inviata";
}

/** Refused invoices were never issued. */
const totalOf = remembered((invoices: Invoice[]) =>
  sumMoney(invoices, (invoice) => (isRejected(invoice) ? 0 : invoice.totale * invoiceAccountingSign(invoice))),
);

function isRegistered({ accountingMovementId, accountingRegistrationStatus }: Invoice): boolean {
  // Either mark is enough: a linked movement, or the status alone where there is no movement.
  return Boolean(accountingMovementId) || accountingRegistrationStatus === "registrato";
}

function isPaid(invoice: Invoice): boolean {
  // A residual of one cent or less counts as paid, and so does a negative one: 0.01 is paid, 0.02
  // is not. A draft is not paid whatever its residual.
  return invoice.state !== "bozza" && invoiceResidual(invoice) <= 0.01;
}

type Test = (invoice: Invoice) => boolean;

/**
 * The keys are those of passiveStatuses. "all" has no entry, so looking it up gives undefined,
 * which filteredInvoices takes as no test.
 */
const passiveFilters: Record<string, Test> = {
  registered: isRegistered,
  unregistered: (invoice) => !isRegistered(invoice),
  paid: isPaid,
  // As the exact opposite of isPaid this also holds drafts, even one with nothing left to pay.
  unpaid: (invoice) => !isPaid(invoice),
};

/**
 * Each tab has its own filter in appState, so a status chosen among the active invoices does not
 * act on the passive ones. Undefined means that every invoice passes.
 */
function statusTest(): Test | undefined {
  const { invoiceTab, invoiceStatusFilter, invoicePassiveStatusFilter } = appState;
  if (invoiceTab === "passive") return passiveFilters[invoicePassiveStatusFilter];
  return invoiceStatusFilter === "all" ? undefined : ({ sdiState }) => sdiState === invoiceStatusFilter;
}

/** A bound as typed; an empty or unreadable one is none. */
function bound(typed: string, none: number): number {
  // With || in place of ?? a typed 0 would be lost, and an upper bound of 0 would become no limit
  // at all.
  return parseNumber(typed) ?? none;
}

/**
 * "newest" is missing here because the invoices already arrive in that order; filteredInvoices
 * then leaves them as they are.
 */
const orders: Record<string, (left: Invoice, right: Invoice) => number> = {
  oldest: ascending(({ issueDate }) => issueDate),
  "amount-desc": descending(({ totale }) => totale),
  number: (left, right) => compareNumbered(left.number, right.number),
};

/** The invoices of the shown tab that pass the search and the filters, in the chosen order. */
function filteredInvoices(invoices: Invoice[]): Invoice[] {
  const query = searchedText();
  const passes = statusTest();
  // A missing bound becomes an infinity, so one comparison serves all cases. With "100" typed
  // below and nothing above, the range runs from 100 to Infinity: an invoice of 100 stays and one
  // of 99.99 goes.
  const lowest = bound(appState.invoiceAmountMin, -Infinity);
  const highest = bound(appState.invoiceAmountMax, Infinity);
  const isBounded = lowest > -Infinity || highest < Infinity;
  let found = query ? searchInvoices(invoices, query) : invoices;
  // Both ends are included. The bounds are compared with totale as stored, without the accounting
  // sign that totalOf applies.
  if (isBounded) found = found.filter(({ totale }) => totale >= lowest && totale <= highest);
  if (passes) found = found.filter(passes);
  const order = orders[appState.invoiceSort];
  // Sorts a copy: with no search and no filter, found is the very array held by cyclesOf, and
  // sorting it in place would lose the newest-first order that "newest" depends on.
  return order ? found.toSorted(order) : found;
}

// The view

/** The newest invoices are there at once: the list is drawn from them until all have come. */
export function renderInvoicesView(): Markup {
  // The page counts as whole only when all three lists are there; the invoices alone are not
  // enough.
  const isWhole = ifLoaded(() => [appState.invoices, appState.customers, appState.settledInvoices]) !== undefined;
  // The newest invoices stand in only during a load. Once the lists are whole, or when nothing is
  // loading, the ordinary drawing is used.
  const newest = isWhole || !appState.loading ? undefined : ifLoaded(() => appState.newestInvoices);
  return newest ? fromPart(newest, () => renderInvoices(true)) : renderInvoices(false);
}

function renderInvoices(isPart: boolean): Markup {
  const cycles = cyclesOf(activeCompanyInvoices());
  // The whole tab, before search and filters. It is passed on beside the filtered list so that the
  // archive can show "found of all" and tell an empty tab from one whose invoices were all
  // filtered out.
  const shown = cycles[appState.invoiceTab];
  const filtered = filteredInvoices(shown);
  return html`
    ${renderQuickActions()}
    ${renderSummary(cycles, filtered, isPart)}
    ${renderArchive(cycles, shown, filtered, isPart)}
    ${appState.catalogs && renderFiscalCatalogs(appState.catalogs)}`;
}

function renderQuickActions(): Markup {
  // Two separate rights: creating documents, customers and products needs the first, while the XML
  // imports are also open to whoever may only post.
  const manages = canManageInvoices();
  const imports = canPostOrManageInvoices();
  return actionLine({
    title: manages ? "Operazioni rapide" : "Vista documenti",
    note: "Fatture attive/passive, stato SDI, rischio e dettaglio operativo in un'unica vista.",
    actions: html`
      ${manages && quick("+ Fattura attiva", "Documento emesso", html`data-modal="invoice" data-invoice-type="TD01"`)}
      ${manages && quick("Nota di credito", "Rettifica in diminuzione", html`data-modal="invoice" data-invoice-type="TD04"`)}
      ${manages && debitNote()}
      ${imports && quick("Import XML attivo", "Emesso fuori app", html`data-modal="importXml" data-import-cycle="attiva"`)}
      ${imports && quick("Import XML passivo", "Ricevuto da fornitore", html`data-modal="importXml" data-import-cycle="passiva"`)}
      ${manages && quick("Nuovo cliente", "", html`data-modal="customer"`)}
      ${manages && quick("Nuovo articolo", "", html`data-modal="product"`)}`,
  });
}

function debitNote(): Markup {
  // With no invoice to correct the button stays visible but disabled, and its tooltip says what is
  // needed first.
  if (correctableInvoices().length > 0) {
    return quick("Nota di debito", "Rettifica in aumento", html`data-modal="invoice" data-invoice-type="TD05"`);
  }
  return quick(
    "Nota di debito",
    "Nessuna fattura collegabile. Serve una fattura attiva originaria da integrare o rettificare in aumento.",
    html`disabled`,
  );
}

/**
 * The last argument is a piece of attributes placed inside the tag: what the button opens, or
 * "disabled". The purpose shows only as a tooltip.
 */
function quick(title: string, purpose: string, opens: Markup): Markup {
  return html`<button type="button" class="button small" title="${purpose}" ${opens}>${title}</button>`;
}

type Cycles = ReturnType<typeof cyclesOf>;

function renderSummary(
  { toSend, passive, sent, waiting, creditNotes }: Cycles,
  filtered: Invoice[],
  isPart: boolean,
): Markup {
  // Only the filtered total follows the search and the filters. The other figures describe the
  // active client as a whole, so narrowing the list to one invoice changes the total and leaves
  // the sent count alone.
  const all: Figure[] = [
    { label: "Attive inviate", value: `${sent}/${toSend}` },
    { label: "Passive ricevute", value: passive.length },
    { label: "Note credito", value: creditNotes },
    {
      label: "Da inviare SDI",
      value: waiting.toSend,
      beside: waiting.drafts,
      tone: waiting.toSend > 0 ? "amber" : "green",
    },
    { label: "Totale filtrato", value: formatEuro(totalOf(filtered)) },
  ];
  const note = "Si calcola quando tutte le fatture sono caricate.";
  // While only a part is loaded the labels stay in place and each value becomes an ellipsis, since
  // sums over the newest invoices would look final and be too small.
  return figures("Riepilogo", isPart ? all.map(({ label }) => ({ label, value: "…", note })) : all);
}

/** Beside what is found while only the newest are there; the loader sees by it what to fetch first. */
function renderAwaitedRest(): Markup {
  // These are the three lists that renderInvoicesView waits for; the two places have to name the
  // same fields, or the page would wait for a list that it does not ask for.
  const rest = ["invoices", "customers", "settledInvoices"];
  return html`
    <span class="muted" role="status">
      Solo le più recenti: le altre si stanno caricando.${rest.map((field) => html`<i data-awaits="${field}"></i>`)}
    </span>`;
}

function renderArchive(cycles: Cycles, shown: Invoice[], filtered: Invoice[], isPart: boolean): Markup {
  const passive = appState.invoiceTab === "passive";
  const title = passive ? "Fatture passive" : "Fatture attive";
  // The list's id holds the tab, so the active and the passive invoices count as two lists. The
  // tab counts are left out while only a part is loaded, for the same reason as the summary
  // figures.
  return panel({
    title,
    tabs: tabs(
      "Ciclo delle fatture",
      {
        active: html`Fatture attive ${!isPart && html`<small>Inviate ${cycles.sent}/${cycles.toSend}</small>`}`,
        passive: html`Fatture passive ${!isPart && html`<small>Ricevute ${cycles.passive.length}</small>`}`,
      },
      appState.invoiceTab,
      (tab) => html`data-invoice-tab="${tab}"`,
    ),
    description: passive ? "Documenti ricevuti e importati." : "Documenti emessi e stato invio SDI.",
    tools: renderSearchFilter(),
    content: html`
      ${renderFilters(passive, isPart ? renderAwaitedRest() : renderFound(filtered.length, shown.length))}
      ${list({
        id: `invoices-${appState.invoiceTab}`,
        label: title,
        columns: columns(passive),
        rows: filtered,
        key: ({ id }) => id,
        opens: ({ id }) => html`data-select-invoice="${id}" title="Doppio click per aprire il dettaglio"`,
        hasButton: true,
        selected: ({ id }) => id === appState.selectedInvoiceId,
        empty: isPart ? renderNoneYet() : renderNoInvoices(passive, shown.length > 0),
      })}`,
  });
}

/**
 * An empty result among the newest proves nothing about the rest, so this text speaks only of
 * those and does not suggest changing the filters.
 */
function renderNoneYet(): Markup {
  return emptyState({ title: "Nessuna tra le più recenti.", text: "Le altre fatture si stanno caricando." });
}

function renderFound(found: number, all: number): Markup {
  return html`<span class="muted" title="${counted(found, "risultato", "risultati")} nell’intero archivio">${found}/${all}</span>`;
}

function renderNoInvoices(passive: boolean, filteredOut: boolean): Markup {
  const title = passive ? "Nessuna fattura passiva trovata." : "Nessuna fattura attiva trovata.";
  // Here the tab does hold invoices and the search or filters hid them all. Past this line the tab
  // itself is empty, and the advice is how to get a first invoice into it.
  if (filteredOut) return emptyState({ title, text: "Cambia la ricerca, lo stato o gli importi per vederne altre." });
  return passive
    ? emptyState({ title, text: 'Importa l\'XML ricevuto da un fornitore con "Import XML passivo".' })
    : emptyState({ title, text: 'Scrivi la prima con "+ Fattura attiva".' });
}

/**
 * statusTest compares these values directly with the sdiState of an invoice, so they have to be
 * the stored codes; only their labels are made readable below.
 */
const sdiStates = ["non_inviata", "in_coda", "inviata", "consegnata", "scartata"];

const activeStatuses = {
  all: "Tutti gli stati",
  ...Object.fromEntries(sdiStates.map((state) => [state, humanizeCode(state)])),
};

/**
 * Except for "all", each key needs its test in passiveFilters: a key without one would be offered
 * in the select and filter nothing.
 */
const passiveStatuses = {
  all: "Tutte le passive",
  registered: "Registrate",
  unregistered: "Non registrate",
  paid: "Pagate",
  unpaid: "Non pagate",
};

/**
 * Each key but "newest" has its comparison in orders; a new sorting needs an entry in both.
 */
const sortings = {
  newest: "Più recenti",
  oldest: "Meno recenti",
  "amount-desc": "Importo decrescente",
  number: "Numero documento",
};

function renderFilters(passive: boolean, end: Markup): Markup {
  const { invoiceStatusFilter, invoicePassiveStatusFilter, invoiceAmountMin, invoiceAmountMax, invoiceSort } = appState;
  // Only the select of the shown tab is drawn, each bound to its own field, so the choice made in
  // the other tab is still there on return.
  const status = passive
    ? filter(
        "Stato contabile / pagamento",
        html`
          <select id="invoice-passive-status" data-invoice-passive-status-filter>
            ${options(passiveStatuses, invoicePassiveStatusFilter)}
          </select>`,
        "named",
      )
    : filter(
        "Stato SDI",
        html`<select id="invoice-status" data-invoice-status-filter>${options(activeStatuses, invoiceStatusFilter)}</select>`,
        "named",
      );
  // appState keeps the bound as typed text, while the input takes a number. The same parser is
  // used as in bound, so the field shows the number that the list is filtered by.
  const amount = (name: string, typed: string, attributes: Markup) => amountInput(name, parseNumber(typed), attributes);
  return filters({
    id: "invoice-filters",
    label: "Filtri delle fatture",
    fields: html`
      ${status}
      ${filter("Importo da", amount("amountMin", invoiceAmountMin, html`placeholder="0,00" data-invoice-amount-min`))}
      ${filter("Importo a", amount("amountMax", invoiceAmountMax, html`placeholder="Nessun limite" data-invoice-amount-max`))}
      ${filter("Ordina", html`<select id="invoice-sort" data-invoice-sort>${options(sortings, invoiceSort)}</select>`, "named")}`,
    end,
  });
}

const badges: Record<string, string> = { TD04: "NOTA CREDITO", TD05: "NOTA DEBITO" };

function renderState(invoice: Invoice, passive: boolean): Content {
  // A received invoice shows how it stands in the books. The company's own unsent documents among
  // the purchases go on to the lines below, because for them the dispatch is still to come.
  if (passive && !isUnsent(invoice)) return registrationStatusLabel(invoice);
  // Comes before the draft and dispatch states, which no longer matter once another invoice has
  // taken this one's place. A withdrawal is named as such; any other replacement reads
  // "sostituita".
  if (isReplaced(invoice)) return pill("blue", invoice.withdrawal ? "ritirata" : "sostituita");
  if (invoice.state === "bozza") return pill("amber", "bozza");
  return pill(sdiTones[invoice.sdiState], humanizeCode(invoice.sdiState));
}

function renderRisk(invoice: Invoice): Content {
  const { level, message } = assessInvoiceRisk(invoice);
  return html`<span title="Rischio ${level}. ${message}">${pill(riskLevelTone(level), level.toUpperCase())}</span>`;
}

/** Where the level has no room. Nothing is said of an invoice in order. */
function renderRiskMark(invoice: Invoice): Content {
  const { level, message } = assessInvoiceRisk(invoice);
  if (level === "verde") return undefined;
  return html`<span class="in-short" title="Rischio ${level}. ${message}">${pill(riskLevelTone(level), "!")}</span>`;
}

/**
 * Built anew for each tab, since the badge, the party's title and the state all depend on it.
 */
function columns(passive: boolean): Column<Invoice>[] {
  return [
    {
      title: "Documento",
      kind: "fit",
      cell: (invoice) => {
        const { type, relatedInvoiceNumber } = invoice;
        // Every passive invoice gets the same badge, notes included, but the type code beside it
        // still tells them apart. Among the active ones TD04 reads "NOTA CREDITO", and a type
        // without a badge, such as TD01, reads "ATTIVA EMESSA".
        const badge = passive ? "PASSIVA RICEVUTA" : (badges[type] ?? "ATTIVA EMESSA");
        const reference = relatedInvoiceNumber ? ` - rif. ${relatedInvoiceNumber}` : "";
        return html`<span title="${badge} ${type}${reference}">${invoiceLink(invoice)}</span>`;
      },
    },
    {
      title: `${passive ? "Fornitore" : "Cliente"}${showsSeveralCompanies() ? " e azienda" : ""}`,
      cell: ({ customerId, companyId }) => withCompany(customerDisplayName(customerId), companyId),
    },
    { title: "Emissione", kind: "fit", cell: ({ issueDate }) => formatDate(issueDate) },
    { title: "Scadenza", kind: "fit", cell: (invoice) => formatDate(nextDueDate(invoice)) },
    {
      title: "Stato",
      kind: "fit",
      // The risk mark adds nothing for level "verde"; for other levels it repeats in short what
      // the risk column says.
      cell: (invoice) => html`${renderState(invoice, passive)} ${renderRiskMark(invoice)}`,
    },
    { title: "Rischio", kind: "fit", spare: true, cell: renderRisk },
    {
      title: "Pagamento",
      kind: "fit",
      cell: (invoice) => {
        const { tone, label } = invoicePaymentStatus(invoice);
        const { paymentTerms, paymentMode, accountingProtocol } = invoice;
        const protocol = accountingProtocol ? ` - prot. ${accountingProtocol}` : "";
        // Terms, mode, residual and protocol go into the tooltip of the status; the protocol is
        // added only once the invoice has one.
        const more = `${paymentTerms} / ${paymentMode} - Residuo ${formatEuro(invoiceResidual(invoice))}${protocol}`;
        const status = html`<span title="${more}">${pill(tone, label)}</span>`;
        const settles = renderSettlementIcon(invoice);
        // The icon is false for whoever may not use accounting and for an invoice that is not an
        // open item; the status then stands alone, without the wrapper for actions.
        return settles ? html`<span class="actions">${status}${settles}</span>` : status;
      },
    },
    { title: "Residuo", kind: "amount", spare: true, cell: (invoice) => formatEuro(invoiceResidual(invoice)) },
    { title: "Totale", kind: "amount", cell: ({ totale }) => formatEuro(totale) },
  ];
}

const renderFiscalCatalogs = remembered(({ invoiceTypes, vatNatures, vatRates }: FiscalCatalogs): Markup => {
  // Inside this function the name hides the imported list that draws the archive. It takes pairs
  // of code and label, so that three catalogs with different field names share one layout; a rate
  // of 22 becomes the code "22%".
  const list = (title: string, rows: [code: string, label: string][]) => html`
    <div>
      <h3>${title}</h3>
      <dl class="codes">${rows.map(([code, label]) => html`<dt>${code}</dt><dd>${label}</dd>`)}</dl>
    </div>`;
  return folded({
    id: "fiscal-catalogs",
    title: "Cataloghi fiscali",
    tools: pill("blue", "Aggiornabili"),
    content: panelBody(html`
      <div class="thirds">
        ${list(
          "Tipi documento",
          invoiceTypes.map(({ code, label }) => [code, label]),
        )}
        ${list(
          "Nature IVA",
          vatNatures.map(({ code, label }) => [code, label]),
        )}
        ${list(
          "Aliquote",
          vatRates.map(({ rate, description }) => [`${rate}%`, description]),
        )}
      </div>`),
  });
});
