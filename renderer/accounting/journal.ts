/*
 * Draws the general journal tab and runs its exports and its printing. Rendering reads the
 * filtered movements once and hands the same array to the control figures and to the list, so
 * totals and rows agree. The unfiltered movements of the active company serve as a yardstick: they
 * tell an empty journal from one that filters hide, and a full export from a partial one. An
 * export sends a command over the bridge, waits, and then shows the path and the row count that
 * come back. Printing borrows the shared list state for a moment and puts it back.
 */
import type { AccountingMovement, MovementLine } from "../../shared/contracts";
import { formatDate, formatEuro } from "../../shared/format";
import { remembered } from "../../shared/remember";
import { activeCompanyMovements, companyOfBooks, scopeToBooks } from "../records/active-client";
import { accountDescription } from "../records/labels";
import { placeList } from "../records/list-places";
import { movementDocument, movementOriginBadge } from "../records/movement-card";
import { isMovementBalanced, movementTotals } from "../records/movements";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { showExport } from "../shell/detail";
import { list } from "../shell/lists";
import { renderApp } from "../shell/render";
import { type Column, emptyState, figures, pill, twoLines, type ViewTab } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { postingQueue, renderPostingPanels } from "./documents";
import { filteredJournalMovements } from "./journal-filters";
import { renderToolbar } from "./toolbar";

export function renderJournalTab(): ViewTab {
  const movements = filteredJournalMovements();
  // Only its length matters here, to pick the empty text. A company with no movements is told how
  // to enter the first one; a company with 40 movements and no match is told to change the
  // filters.
  const all = activeCompanyMovements();
  return {
    above: html`${renderControlFigures(movements)}${appState.accountingDocumentsOpen && renderPostingPanels()}`,
    description:
      "Registrazioni contabili definitive, quadratura Dare/Avere e collegamenti a fatture, F24, banca e prima nota cassa.",
    tools: html`
      <button type="button" class="button small" data-action="accounting-export">Esporta CSV</button>
      <button type="button" class="button small" data-action="accounting-export-pdf">Esporta PDF</button>
      <button type="button" class="button small" data-action="accounting-print">Stampa</button>`,
    content: html`
      ${renderToolbar()}
      ${list({
        id: "journal",
        label: "Libro giornale",
        columns,
        rows: movements,
        key: ({ id }) => id,
        opens: ({ id }) => html`data-detail="movement" data-id="${id}"`,
        empty: renderNoMovements(all.length === 0),
      })}`,
  };
}

/** How the filtered movements stand, and what is still to be done. */
function renderControlFigures(movements: AccountingMovement[]): Markup {
  // The difference is taken over the whole list, so opposite errors cancel out. Movements of
  // 110/100 and 90/100 add up to 200/200 and a green zero, while the count of unbalanced movements
  // still says 2. Neither figure can stand in for the other.
  const { debit, credit, difference, unbalanced, usedAccounts } = journalFigures(movements);
  // Counted from the invoices of the books and not from the movements passed in, so narrowing the
  // journal leaves this number as it is.
  const toPost = postingQueue(scopeToBooks(appState.invoices)).ready.length;
  // The first movement is taken as the latest, so the list has to arrive newest first. With an
  // empty list this is undefined, and the figure shows "-" with its own note.
  const [latest] = movements;
  return figures("Controllo contabile", [
    { label: "Dare filtrato", value: formatEuro(debit) },
    { label: "Avere filtrato", value: formatEuro(credit) },
    {
      label: "Differenza Dare/Avere",
      value: formatEuro(Math.abs(difference)),
      note:
        difference === 0
          ? "0,00 significa che le registrazioni sono quadrate."
          : "Controllare le registrazioni sbilanciate.",
      tone: difference === 0 ? "green" : "red",
    },
    {
      label: "Fatture da registrare",
      value: toPost,
      note:
        toPost > 0
          ? "Registra i documenti pronti prima della liquidazione."
          : "Nessun documento registrabile in sospeso.",
      tone: toPost > 0 ? "amber" : "green",
      opens: html`data-accounting-documents aria-expanded="${String(appState.accountingDocumentsOpen)}"`,
    },
    {
      label: "Movimenti da verificare",
      value: unbalanced,
      note: unbalanced > 0 ? "Sono presenti scritture non quadrate." : "Tutte le scritture risultano bilanciate.",
      tone: unbalanced > 0 ? "red" : "green",
    },
    {
      label: "Conti usati",
      value: usedAccounts,
      note: "Piano dei conti movimentato nel periodo caricato.",
    },
    {
      label: "Ultima registrazione",
      value: latest ? formatDate(latest.date) : "-",
      note: latest?.description ?? "Nessun movimento presente.",
    },
  ]);
}

/**
 * Works out every sum behind the control figures from the movements alone. The set counts an
 * account once however many lines use it: three lines on two accounts give 2.
 */
const journalFigures = remembered((movements: AccountingMovement[]) => ({
  ...movementTotals(movements),
  unbalanced: movements.filter((movement) => !isMovementBalanced(movement)).length,
  usedAccounts: new Set(movements.flatMap(({ lines }) => lines.map(({ accountCode }) => accountCode))).size,
}));

function renderNoMovements(isEmpty: boolean): Markup {
  return isEmpty
    ? emptyState({
        title: "Nessun movimento in questa vista.",
        text: 'Registra le fatture pronte, oppure scrivi la prima con "Nuova registrazione".',
      })
    : emptyState({
        title: "Nessun movimento in questa vista.",
        text: "Modifica filtro o ricerca globale per visualizzare altre registrazioni.",
      });
}

// Rows

/** For example "120.001 Clienti Italia", or the codes alone where there are several. */
function accountsOf(lines: MovementLine[]): string {
  // The set keeps the codes in the order in which they first appear. With no lines on a side the
  // result is an empty string, and the cell shows just "Dare" or "Avere".
  const codes = [...new Set(lines.map(({ accountCode }) => accountCode))];
  return codes.length === 1 ? `${codes[0]} ${accountDescription(codes[0]!)}` : codes.join(", ");
}

/**
 * The cells give text for reading, while "order" gives the stored value, so sorting does not
 * depend on how a date is written out. The functions above may use this constant because they read
 * it only when the tab is drawn, after the module has loaded.
 */
const columns: Column<AccountingMovement>[] = [
  {
    title: "Data",
    kind: "fit",
    cell: ({ date, sequenceNumber }) => twoLines(formatDate(date), sequenceNumber && `Reg. ${sequenceNumber}`),
    order: ({ date }) => date,
  },
  {
    title: "Descrizione",
    cell: (movement) => {
      const document = movementDocument(movement);
      // The document takes the second line only where the description does not already begin with
      // it; otherwise the same words would stand there twice.
      return twoLines(movement.description, !movement.description.startsWith(document) && document);
    },
  },
  {
    title: "Conti",
    // A line belongs to a side by its positive amount, so one with zero on both sides is named
    // under neither.
    cell: ({ lines }) =>
      twoLines(
        `Dare ${accountsOf(lines.filter(({ debit }) => debit > 0))}`,
        `Avere ${accountsOf(lines.filter(({ credit }) => credit > 0))}`,
      ),
  },
  {
    title: "Causale",
    kind: "fit",
    cell: (movement) => {
      const { tone, label } = movementOriginBadge(movement);
      // Only a red origin is drawn as a pill, to make it stand out. Other origins stay plain text.
      return twoLines(movement.cause, tone === "red" ? pill(tone, label) : label);
    },
    order: ({ cause }) => cause,
  },
  {
    title: "Importo",
    kind: "amount",
    cell: (movement) => {
      const { debit, credit, difference } = movementTotals([movement]);
      // The two sides of a balanced movement are equal, so either would do. With 100 in debit and
      // 80 in credit the cell shows 100, with the difference of 20 below it.
      return twoLines(formatEuro(Math.max(debit, credit)), difference !== 0 && `Differenza ${formatEuro(difference)}`);
    },
    order: (movement) => movementTotals([movement]).debit,
  },
];

// Exports

function exportedPeriod() {
  // Both exports share this scope: company and dates, without the other filters. An export that
  // must follow those has to send the movement ids as well.
  const { fromDate, toDate } = appState.accountingFilters;
  return { companyId: companyOfBooks()?.id, fromDate, toDate };
}

/** Whether filters or the search hide movements of the period. */
function isNarrowed(): boolean {
  const { fromDate, toDate } = appState.accountingFilters;
  // Both ends of the period are included, and an empty date leaves that end open. The dates are
  // compared as they are stored, without parsing.
  const ofPeriod = activeCompanyMovements().filter(
    ({ date }) => (!fromDate || date >= fromDate) && (!toDate || date <= toDate),
  );
  // Comparing lengths is enough as long as the filtered list is drawn from these same movements: 5
  // shown out of 12 means that 7 are hidden.
  return filteredJournalMovements().length < ofPeriod.length;
}

/** What the list shows. */
export async function exportJournal(): Promise<void> {
  // Decided before the command is awaited, so the title and the note describe what was asked for,
  // even if the filters change in the meantime.
  const isPart = isNarrowed();
  // Ids are sent only when something is hidden. Left undefined, they leave the command with the
  // company and the period alone.
  const movementIds = isPart ? filteredJournalMovements().map(({ id }) => id) : undefined;
  const { path, rows } = await telvara.command("accounting.exportJournal", { ...exportedPeriod(), movementIds });
  showExport({
    title: isPart ? "Registrazioni filtrate esportate" : "Libro giornale esportato",
    content: `${rows} righe esportate`,
    note: `Il file CSV include ${isPart ? "le sole registrazioni che i filtri mostrano, con" : "registrazioni,"} conti, descrizioni e importi Dare/Avere.`,
    path,
  });
}

export async function exportJournalPdf(): Promise<void> {
  // Changes only the note here. No ids go with the command, so the PDF covers the period, and the
  // reader is told so when the list on screen is shorter.
  const isPart = isNarrowed();
  const { path, rows } = await telvara.command("accounting.exportJournalPdf", exportedPeriod());
  showExport({
    title: "Libro giornale PDF",
    content: `${rows} registrazioni esportate`,
    note: `PDF multipagina con azienda, periodo, numerazione, origine, documenti, totali e quadratura.${isPart ? " Il libro giornale contiene tutte le registrazioni del periodo, anche quelle che i filtri nascondono." : ""}`,
    path,
  });
}

/** On paper nobody turns to the next page of a list. */
export function printJournal(): void {
  // Keeps the user's own page and size for the last line. That works only while placeList puts a
  // new object into the state instead of changing this one.
  const { lists } = appState;
  placeList("journal", { size: Number.MAX_SAFE_INTEGER, page: 1 });
  // Has to come before printing, because the browser prints what the page holds at that moment,
  // and the rows of the other pages are not in it yet.
  renderApp();
  window.print();
  appState.lists = lists;
}
