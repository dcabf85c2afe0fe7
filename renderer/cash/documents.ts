/*
 * Shows the archive of cash documents as a tab: figures on top, then a list narrowed by a quick
 * filter and the global search. One table of filters feeds the counts, the select and the list, so
 * they follow the same tests. The chosen filter and the search text live in the app state and are
 * passed on as arguments to remembered functions, which lets results be reused while their inputs
 * stay the same. The texts on payment, account and VAT are shared with the detail of a document.
 */
import { cashDocumentTypeLabel, isPaymentLate } from "../../shared/cash";
import type { CashLedgerDocument, LedgerAccount } from "../../shared/contracts";
import { todayUtc } from "../../shared/dates";
import { formatDate, formatEuro } from "../../shared/format";
import { roundMoney } from "../../shared/money";
import { remembered } from "../../shared/remember";
import { standing, stands } from "../../shared/reversal";
import { f24Rows, unnamedAmount } from "../../shared/taxes";
import { counted } from "../../shared/text";
import { activeCompanyCashDocuments, scopeToBooks } from "../records/active-client";
import { accountDescription, isUnlinkedCashDocument, riskLevelTone } from "../records/labels";
import { cashDocumentTotals, newestFirst } from "../records/movements";
import { searchedText } from "../records/search-texts";
import { appState } from "../records/state";
import { list } from "../shell/lists";
import { renderSearchFilter } from "../shell/search";
import {
  actionLine,
  type Column,
  emptyState,
  figures,
  filter,
  filters,
  options,
  pill,
  twoLines,
  type ViewTab,
} from "../ui/components";
import { type Content, html, type Markup } from "../ui/html";
import { paymentStatuses } from "./document-choices";

// The archive of receipts, F24 forms and bank statements.

type Filter = typeof appState.cashFilter;

/**
 * Three types belong to the bank outright. Others qualify by their words, in any case and also
 * inside longer ones: a description with "bancario" passes because it contains "banca", while
 * "bancomat" does not.
 */
function isBankCashDocument({ type, category, description }: CashLedgerDocument): boolean {
  const isOfBank = ["estratto_conto", "pagamento", "incasso"].includes(type);
  return isOfBank || /banca|bonifico/i.test(`${type} ${category} ${description}`);
}

/**
 * Either reason is enough: a level other than "verde", or a single professional control even on a
 * green document.
 */
function isToReview({ risk, professionalControls = [] }: CashLedgerDocument): boolean {
  return risk.level !== "verde" || professionalControls.length > 0;
}

/**
 * The record type demands an entry for each filter, and the order of the entries is the order of
 * the select. Filters overlap: an outgoing F24 without a file is counted under at least three of
 * them, so the counts do not add up to the total.
 */
const quickFilters: Record<Filter, { label: string; passes: (document: CashLedgerDocument) => boolean }> = {
  all: { label: "Tutti", passes: () => true },
  income: { label: "Entrate", passes: ({ direction }) => direction === "entrata" },
  expense: { label: "Uscite", passes: ({ direction }) => direction === "uscita" },
  f24: { label: "F24", passes: ({ type }) => type === "f24" },
  bank: { label: "Banca", passes: isBankCashDocument },
  missing_file: { label: "Senza allegato", passes: ({ attachmentDataUrl }) => !attachmentDataUrl },
  unlinked: { label: "Senza casa", passes: isUnlinkedCashDocument },
  review: { label: "Da verificare", passes: isToReview },
  unnamed: {
    label: "F24 senza tributo",
    // An F24 named in part still passes, since any amount left without a tax is enough.
    passes: (document) => unnamedAmount(f24Rows(document)) > 0,
  },
};

/** One that was taken back stands among all of them and waits for nothing. */
function isShownBy(name: Filter, document: CashLedgerDocument): boolean {
  // A reversed document without a file is counted under "Tutti" but not under "Senza allegato",
  // where it would look like work to be done.
  return quickFilters[name].passes(document) && (name === "all" || stands(document));
}

/**
 * Object.keys returns plain strings in the order of the table; the cast gives them back their
 * type.
 */
const filterNames = Object.keys(quickFilters) as Filter[];

/** How many documents there are for each filter, whatever is chosen. */
const filterCounts = remembered((documents: CashLedgerDocument[]) => {
  // Counting goes through isShownBy, the test the list uses too, so a reversed document is left
  // out of both in the same way. The search text plays no part here.
  const count = (name: Filter) => documents.filter((document) => isShownBy(name, document)).length;
  return Object.fromEntries(filterNames.map((name) => [name, count(name)])) as Record<Filter, number>;
});

// Searching

const searchText = remembered((document: CashLedgerDocument, _accounts: LedgerAccount[]): string => {
  // The accounts parameter is not used in the body. It is there for the remembering: the text
  // contains the name of the account, so it has to be built anew when the chart of accounts
  // changes.
  const { risk, accountCode } = document;
  const texts = [
    cashDocumentTypeLabel(document.type),
    document.direction,
    document.subjectName,
    document.category,
    document.description,
    accountCode,
    accountDescription(accountCode),
    document.costCenterCode,
    document.projectCode,
    document.paymentStatus,
    document.attachmentName,
    risk.message,
    ...risk.reasons,
  ];
  // Absent parts are dropped, and the rest becomes one lower-case line. The later comparison is
  // exact, so the query must be in lower case as well. A query may span two neighbouring parts,
  // such as the end of the subject and the start of the category.
  return texts.filter(Boolean).join(" ").toLowerCase();
});

/**
 * toSorted makes a new array and leaves the one in the app state in its order. Sorting on its own
 * also means that a new query filters an order already worked out.
 */
const inOrder = remembered((documents: CashLedgerDocument[]) => documents.toSorted(newestFirst));

/**
 * The order is settled before filtering, which preserves it. With an empty query the search text
 * is not built at all.
 */
const shownDocuments = remembered(
  (documents: CashLedgerDocument[], accounts: LedgerAccount[], name: Filter, query: string): CashLedgerDocument[] =>
    inOrder(documents).filter(
      (document) => isShownBy(name, document) && (!query || searchText(document, accounts).includes(query)),
    ),
);

/** What passes the filter and the search, the newest first. */
export function filteredCashDocuments(documents: CashLedgerDocument[]): CashLedgerDocument[] {
  // What the result depends on is read here and handed over as arguments. Reading it inside the
  // remembered function would risk returning a stale list after the filter or the search has
  // changed.
  const { accounts, cashFilter } = appState;
  return shownDocuments(documents, accounts, cashFilter, searchedText());
}

// The tab

const totals = remembered(cashDocumentTotals);

/**
 * The notice and the figures describe the documents of the active company, while the archive
 * receives those in the scope of the books and applies filter and search to them.
 */
export function renderCashDocumentsTab(): ViewTab {
  const documents = activeCompanyCashDocuments();
  return {
    above: html`${renderUnnamed(filterCounts(documents).unnamed)}${renderCashFigures(documents)}`,
    description: "Apri ogni documento per dettaglio, rischio fiscale, allegato e collegamenti contabili.",
    content: renderArchive(scopeToBooks(appState.cashDocuments)),
  };
}

/** Of an older archive, until the user has said it. */
function renderUnnamed(count: number): Content {
  // At a count of zero this yields false and no line is drawn. The button names the "unnamed"
  // filter, the same one that produced the count.
  return (
    count > 0 &&
    actionLine({
      title: `${counted(count, "F24 pagato non dice", "F24 pagati non dicono")} quale tributo copre`,
      note: "Finche non lo indichi, il tributo resta tra quelli da versare. Apri l'F24 e scegli Completa F24.",
      actions: html`<button type="button" class="button small" data-cash-documents="unnamed">Mostra</button>`,
    })
  );
}

/**
 * The last three tiles each name in data-cash-documents the filter their number was counted with;
 * a renamed filter has to be changed in both places. A balance of exactly zero is shown in green.
 */
function renderCashFigures(documents: CashLedgerDocument[]): Markup {
  const { in: income, out: expenses, vat, net } = totals(documents);
  const { review, missing_file: withoutFile, unlinked } = filterCounts(documents);
  const anyRed = documents.some(({ risk }) => risk.level === "rosso");
  return html`
    <div id="cash-summary">
      ${figures("Cruscotto spese, F24 e banca", [
        {
          label: "Saldo operativo caricato",
          value: formatEuro(net),
          note: "Entrate meno uscite rilevate nei documenti caricati.",
          tone: net < 0 ? "red" : "green",
        },
        { label: "Entrate", value: formatEuro(income) },
        { label: "Uscite", value: formatEuro(expenses) },
        { label: "IVA stimata", value: formatEuro(vat), note: "IVA calcolata sui documenti con aliquota." },
        {
          label: "Da controllare",
          value: review,
          note: review > 0 ? "Documenti con rischio o controlli fiscali aperti." : "Nessun controllo aperto.",
          tone: anyRed ? "red" : review > 0 ? "amber" : "green",
          opens: html`data-cash-documents="review"`,
        },
        {
          label: "Senza allegato",
          value: withoutFile,
          note: withoutFile > 0 ? "Manca il documento originale o la ricevuta." : "Tutti i documenti hanno un file.",
          tone: withoutFile > 0 ? "red" : "green",
          opens: html`data-cash-documents="missing_file"`,
        },
        {
          label: "Documenti senza casa",
          value: unlinked,
          note:
            unlinked > 0
              ? "Non collegati a prima nota o controllo di gestione."
              : "Tutti i documenti hanno una destinazione.",
          tone: unlinked > 0 ? "amber" : "green",
          opens: html`data-cash-documents="unlinked"`,
        },
      ])}
    </div>`;
}

/**
 * The numbers in the select are taken from all the documents given: "Banca (4)" stays at 4 even
 * when a search leaves one row. The totals beside the search appear once something is filtered
 * out, as until then they would cover the whole archive.
 */
function renderArchive(all: CashLedgerDocument[]): Markup {
  const shown = filteredCashDocuments(all);
  const counts = filterCounts(all);
  const choices = filterNames.map((name): [string, string] => [name, `${quickFilters[name].label} (${counts[name]})`]);
  return html`
    ${filters({
      id: "cash-filters",
      label: "Filtri documenti",
      fields: filter(
        "Vista",
        html`<select id="cash-filter" data-cash-filter>${options(choices, appState.cashFilter)}</select>`,
      ),
      end: html`${shown.length < all.length && renderShownTotals(shown)}${renderSearchFilter()}`,
    })}
    ${list({
      id: "cash-documents",
      label: "Archivio operativo documenti",
      columns,
      rows: shown,
      key: ({ id }) => id,
      opens: ({ id }) => html`data-detail="cash-document" data-id="${id}"`,
      empty: renderNoDocuments(all.length === 0),
    })}`;
}

/**
 * Under "Tutti" the rows may include reversed documents. They stay visible in the list, but
 * standing takes them out before the sums are made.
 */
function renderShownTotals(shown: CashLedgerDocument[]): Markup {
  const { in: income, out: expenses } = totals(standing(shown));
  return html`<span>Entrate filtrate <strong>${formatEuro(income)}</strong> - Uscite filtrate <strong>${formatEuro(expenses)}</strong></span>`;
}

/**
 * An archive that holds nothing offers to upload a first document. One whose documents are all
 * filtered out advises changing the filter or the search, because another upload would not help
 * there.
 */
function renderNoDocuments(isEmpty: boolean): Markup {
  return isEmpty
    ? emptyState({
        title: "Nessun documento in questa vista.",
        text: "Carica scontrini, ricevute, F24 ed estratti conto: prima nota e costi si registrano da soli.",
        action: html`<button type="button" class="button" data-modal="cashDocument">Carica documento</button>`,
      })
    : emptyState({
        title: "Nessun documento in questa vista.",
        text: "Modifica filtro o ricerca globale per visualizzare altri F24, spese o movimenti banca.",
      });
}

// Rows

/** Whether a document is paid, and since when or until when it is to be. */
export function paymentOf(document: CashLedgerDocument): [state: string, day: string] {
  // Reversal is tested first and hides the payment status. A paid document shows its payment day;
  // the others, partly paid ones included, show their due date. A missing day gives an empty text,
  // which the detail filters out before joining the two parts.
  const { paymentStatus, paidAt, dueDate } = document;
  if (!stands(document)) return ["Stornato", ""];
  const state = paymentStatuses[paymentStatus];
  if (paymentStatus === "pagato") return [state, paidAt ? `il ${formatDate(paidAt)}` : ""];
  return [state, dueDate ? `scad. ${formatDate(dueDate)}` : ""];
}

/**
 * A reversed document is not waited for, so it is not overdue however old its due date is.
 */
function isOverdue(document: CashLedgerDocument): boolean {
  return stands(document) && isPaymentLate(document, todayUtc());
}

/** The account by its name, for those who may see the chart; the others know it by its code. */
export function accountName(code: string): string {
  // An empty chart is taken as the sign that this user does not see it, and the bare code is
  // returned.
  return appState.accounts.length > 0 ? `${code} - ${accountDescription(code)}` : code;
}

/**
 * The tax is worked out from amount and rate: 80.50 at 22 gives 1771 / 100, that is 17.71,
 * followed by (22%). At a rate of zero there is nothing to work out, and the nature of the
 * exemption is shown, or "0%" if none is recorded.
 */
export function vatText({ amount, vatRate, vatNature }: CashLedgerDocument): string {
  return vatRate === 0 ? (vatNature ?? "0%") : `${formatEuro(roundMoney((amount * vatRate) / 100))} (${vatRate}%)`;
}

/** The verdict on a document; special fiscal cases go before it. */
function renderVerdict({ risk, professionalControls = [] }: CashLedgerDocument): Markup {
  // A document with green risk still shows the red "fiscale" as soon as it has one professional
  // control.
  return professionalControls.length > 0 ? pill("red", "fiscale") : pill(riskLevelTone(risk.level), risk.level);
}

/** What the document still lacks. */
function gaps(document: CashLedgerDocument): Content {
  // Each test yields its text or false, and the false ones are dropped. A document lacking both
  // reads "Manca file, Senza casa"; a complete one gives an empty text.
  const missing = [!document.attachmentDataUrl && "Manca file", isUnlinkedCashDocument(document) && "Senza casa"];
  return missing.filter(Boolean).join(", ");
}

/**
 * In each column cell makes what is seen and order, where present, gives the plain value to sort
 * by. "Controlli" has no order, since its cell mixes a verdict with a list of gaps.
 */
const columns: Column<CashLedgerDocument>[] = [
  {
    title: "Data",
    kind: "fit",
    cell: ({ date, type }) => twoLines(formatDate(date), cashDocumentTypeLabel(type)),
    // The stored date is used, not the formatted one: year, month and day in that sequence sort
    // correctly as text.
    order: ({ date }) => date,
  },
  {
    title: "Soggetto",
    cell: ({ subjectName, description }) => twoLines(subjectName, description),
    order: ({ subjectName }) => subjectName,
  },
  {
    title: "Categoria",
    cell: ({ category, accountCode }) => twoLines(category, accountName(accountCode)),
    order: ({ category }) => category,
  },
  {
    title: "Pagamento",
    kind: "fit",
    // The red pill marks a payment that is late, with the same wording as the plain state, so that
    // only the look changes.
    cell: (document) => {
      const [state, day] = paymentOf(document);
      return twoLines(isOverdue(document) ? pill("red", state) : state, day);
    },
    // Sorting groups by status as stored and then by day within each group, using the payment day
    // and, where there is none, the due date. As text, "non_pagato" comes before "pagato", and
    // "parziale" after both.
    order: ({ paymentStatus, paidAt, dueDate }) => `${paymentStatus} ${paidAt ?? dueDate}`,
  },
  {
    title: "Controlli",
    kind: "fit",
    // For a reversed document the cell stays empty: neither its risk nor its gaps call for
    // anything more.
    cell: (document) => stands(document) && twoLines(renderVerdict(document), gaps(document)),
  },
  {
    title: "Totale",
    kind: "amount",
    // The sign comes from the direction alone: a total of 50 appears as 50 for "entrata" and as
    // -50 otherwise. The VAT line is added for rates above zero.
    cell: (document) =>
      twoLines(
        formatEuro(document.direction === "entrata" ? document.total : -document.total),
        document.vatRate > 0 && `IVA ${vatText(document)}`,
      ),
    // Sorting uses the total without that sign, so an expense of 500 stands next to an income of
    // 500.
    order: ({ total }) => total,
  },
];
