/*
 * Shows and exports the ledger of one account. The filtered journal movements are cut down to the
 * lines of the chosen account, put in date order and given a running balance; the last balance
 * becomes the final figure above the list. A second sum goes back to the first movement of the
 * company and is shown only where it differs. The chosen account sits in the shared accounting
 * filters, and without one the tab has no rows, its export buttons are disabled and the export
 * itself refuses to run.
 */
import { withCompanyDefaults } from "../../shared/companies";
import type { AccountingMovement, LedgerAccount, MovementLine } from "../../shared/contracts";
import { formatDate, formatEuro } from "../../shared/format";
import { ascending } from "../../shared/lists";
import { roundMoney, sumMoney } from "../../shared/money";
import { remembered } from "../../shared/remember";
import { accountNatureGroupLabel, accountOptions } from "../records/accounts";
import { activeCompanyMovements, companyOfBooks } from "../records/active-client";
import { movementDocument } from "../records/movement-card";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import type { JournalFilters } from "../records/state/accounting";
import { telvara } from "../shell/bridge";
import { showExport } from "../shell/detail";
import { list } from "../shell/lists";
import { type Column, emptyState, figures, filter, twoLines, type ViewTab } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { filteredJournalMovements, isLineShown } from "./journal-filters";
import { renderToolbar } from "./toolbar";

/**
 * One row for each matching line and not for each movement: a movement that touches the account
 * twice gives two rows. Hence the list takes its key from the line, while a click opens the
 * movement.
 */
interface LedgerRow {
  movement: AccountingMovement;
  line: MovementLine;
  /** What the rows so far come to. */
  balance: number;
}

/** The lines of the chosen account, the oldest first. They count from zero: what was there before is in the export. */
const ledgerRows = remembered((shown: AccountingMovement[], filters: JournalFilters): LedgerRow[] => {
  const { accountCode } = filters;
  if (!accountCode) return [];
  // toSorted returns a new array, so the list that the journal shares keeps its own order.
  // Movements of the same day follow their sequence number, and one without a number counts as 0
  // and comes before them.
  const movements = shown.toSorted(
    ascending(
      ({ date }) => date,
      ({ sequenceNumber }) => sequenceNumber ?? 0,
    ),
  );
  // Lives outside the callbacks, so that it carries on from one movement to the next. The rows
  // have to be built in sorted order for that reason.
  let balance = 0;
  return movements.flatMap((movement) => {
    const lines = movement.lines.filter(
      (line) => line.accountCode === accountCode && isLineShown(line, movement, filters),
    );
    return lines.map((line) => {
      // Debit adds and credit takes away: lines of 100 debit, 30 credit and 20 debit give 100, 70
      // and 90. Rounding at each step keeps small floating point errors from piling up over a long
      // ledger.
      balance = roundMoney(balance + line.debit - line.credit);
      return { movement, line, balance };
    });
  });
});

/** What the account comes to by the end of the period, with all that was there before: costs and revenues begin anew. */
const balanceAtEnd = remembered((movements: AccountingMovement[], filters: JournalFilters): number => {
  const { accountCode, toDate } = filters;
  // The start date is left out deliberately here, since the opening amount lies before it. The end
  // date is included, and an empty one lets every movement through.
  const earlier = movements.filter(({ date }) => !toDate || date <= toDate);
  return sumMoney(
    earlier.flatMap((movement) =>
      movement.lines.filter((line) => line.accountCode === accountCode && isLineShown(line, movement, filters)),
    ),
    ({ debit, credit }) => debit - credit,
  );
});

/** Stands beside the balance of the rows where the account itself comes to something else. */
function accountBalance(account: LedgerAccount | undefined, ofPeriod: number): string | undefined {
  // For costs and revenues only the balance of the period is shown, and the same goes for a code
  // that matches no account.
  if (!account || account.nature === "costo" || account.nature === "ricavo") return undefined;
  const balance = balanceAtEnd(activeCompanyMovements(), appState.accountingFilters);
  // Returned only when it adds something. With 200 from before the period and 50 within it, the
  // rows end at 50 and this says 250; with nothing before, both are 50 and the figure stands
  // alone.
  return balance === ofPeriod ? undefined : `saldo del conto ${formatEuro(balance)}`;
}

export function renderAccountLedgerTab(): ViewTab {
  const { accountCode, partyId } = appState.accountingFilters;
  const account = appState.accounts.find(({ code }) => code === accountCode);
  const rows = ledgerRows(filteredJournalMovements(), appState.accountingFilters);
  // The running balance of the last row is already the total. Without rows it is zero.
  const balance = rows.at(-1)?.balance ?? 0;
  // No chosen party leaves this empty, and the figure is dropped. A party whose record or name
  // cannot be found still gets a general word, so that the reader knows the ledger is narrowed.
  const party = partyId && (recordById(appState.customers, partyId)?.denominazione ?? "controparte");
  // Disabled without an account, in line with the check at the start of exportLedger.
  const exports = (format: string, label: string) =>
    html`<button type="button" class="button small" data-action="ledger-export" data-format="${format}" ${!accountCode && "disabled"}>${label}</button>`;
  return {
    above: figures("Scheda contabile / Mastrino", [
      { label: "Gruppo", value: account ? (account.group ?? accountNatureGroupLabel(account)) : "-" },
      ...(party ? [{ label: "Partitario", value: party }] : []),
      { label: "Totale Dare", value: formatEuro(sumMoney(rows, ({ line }) => line.debit)) },
      { label: "Totale Avere", value: formatEuro(sumMoney(rows, ({ line }) => line.credit)) },
      {
        label: "Saldo finale",
        value: formatEuro(balance),
        beside: accountBalance(account, balance),
        note: "Del solo periodo: il saldo precedente e riportato nel mastrino esportato.",
      },
    ]),
    tools: html`
      ${filter(
        "Conto contabile",
        html`
          <select id="accounting-account" data-ledger-account>
            <option value="">Seleziona conto</option>${accountOptions(accountCode)}
          </select>`,
        "named",
      )}
      ${exports("csv", "Esporta CSV")}${exports("pdf", "Esporta PDF")}`,
    content: html`
      ${renderToolbar(true)}
      ${list({
        id: "ledger",
        label: "Mastrino",
        columns,
        rows,
        key: ({ line }) => line.id,
        opens: ({ movement }) => html`data-detail="movement" data-id="${movement.id}"`,
        empty: renderNoRows(accountCode),
      })}`,
  };
}

/**
 * Tells two cases apart: an account whose lines are all filtered out, and no account chosen yet,
 * which is an empty code.
 */
function renderNoRows(accountCode: string): Markup {
  return accountCode
    ? emptyState({
        title: "Nessun movimento per conto, periodo e centro selezionati.",
        text: "Cambia il periodo o togli gli altri filtri per vederne altri.",
      })
    : emptyState({
        title: "Nessun conto selezionato.",
        text: "Scegli un conto per vedere i suoi movimenti e il saldo.",
      });
}

/**
 * No column offers an "order". The balance in each row builds on the row above it, so the figures
 * make sense only in the order that ledgerRows gives.
 */
const columns: Column<LedgerRow>[] = [
  { title: "Data", kind: "fit", cell: ({ movement }) => formatDate(movement.date) },
  { title: "Reg.", kind: "fit", cell: ({ movement }) => movement.sequenceNumber ?? "-" },
  { title: "Causale", kind: "fit", cell: ({ movement }) => movement.cause },
  {
    title: "Descrizione / documento",
    cell: ({ line, movement }) => twoLines(line.description, movementDocument(movement)),
  },
  { title: "Dare", kind: "amount", cell: ({ line }) => line.debit !== 0 && formatEuro(line.debit) },
  { title: "Avere", kind: "amount", cell: ({ line }) => line.credit !== 0 && formatEuro(line.credit) },
  { title: "Saldo", kind: "amount", cell: ({ balance }) => formatEuro(balance) },
];

// Export

/** Whether the ledger of a customer or supplier is his as the one or the other: the account says it first. */
function partyKind(partyId: string, accountCode: string): "cliente" | "fornitore" | undefined {
  // No party, no kind. The empty id has to be caught here, or the last line would answer "cliente"
  // for a ledger without a party.
  if (!partyId) return undefined;
  const { defaultCustomerAccount, defaultSupplierAccount } = withCompanyDefaults(companyOfBooks() ?? {});
  // The default accounts are asked before the record. A party recorded as "fornitore" is still a
  // "cliente" on the default customer account; on an account that is neither default, the kind in
  // the record decides, and what is not "fornitore" counts as "cliente".
  if (accountCode === defaultCustomerAccount) return "cliente";
  const isSupplier =
    accountCode === defaultSupplierAccount || recordById(appState.customers, partyId)?.kind === "fornitore";
  return isSupplier ? "fornitore" : "cliente";
}

export async function exportLedger(format: string | undefined): Promise<void> {
  const { accountCode, fromDate, toDate, costCenterCode, partyId } = appState.accountingFilters;
  // Thrown before the command is sent. The code is the one filter that the export cannot do
  // without, while the dates may be empty.
  if (!accountCode) throw new Error("Seleziona prima un conto contabile.");
  // An empty centre or party goes out as undefined, meaning no such filter, instead of as an empty
  // code. Any format other than "pdf" becomes "csv", also when the button carries none.
  const { path, rows } = await telvara.command("accounting.exportLedger", {
    companyId: companyOfBooks()?.id,
    accountCode,
    fromDate,
    toDate,
    costCenterCode: costCenterCode || undefined,
    partyId: partyId || undefined,
    partyKind: partyKind(partyId, accountCode),
    format: format === "pdf" ? "pdf" : "csv",
  });
  showExport({
    title: "Mastrino esportato",
    content: `${rows} movimenti esportati`,
    note: "La scheda include saldo iniziale, Dare, Avere, progressivo e documenti collegati.",
    path,
  });
}
