/*
 * Checks the rules behind the accounting screens by calling their functions directly, without
 * opening a page: which movement lines are refused, how the journal is filtered, what a settlement
 * proposes, when an open item is overdue and how a depreciation plan adds up. Filters and
 * settlement read the shared appState, so a test fills it before calling them, and it is emptied
 * before each one. Values picked through chooseFilter wait for applyFilters, while narrowJournal
 * and choosePeriod take effect at once.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { planRows } from "../../../renderer/accounting/fixed-assets";
import {
  applyFilters,
  chooseFilter,
  choosePeriod,
  filteredMovements,
  keepCenter,
  keepParty,
  narrowJournal,
  quickFilterCounts,
} from "../../../renderer/accounting/journal-filters";
import { checkedMovementLines } from "../../../renderer/accounting/movement-lines";
import { openItemFigures } from "../../../renderer/accounting/open-items";
import { openSettlement, renderSettlementForm } from "../../../renderer/accounting/settlement";
import { openItemsOf } from "../../../renderer/records/receivables";
import { appState, resetAppState } from "../../../renderer/records/state";
import type {
  AccountingMovement,
  CashLedgerDocument,
  Company,
  CostCenter,
  Counterparty,
  LedgerAccount,
} from "../../../shared/contracts";
import { formatEuro } from "../../../shared/format";
import { invoice } from "../../support/books";

beforeEach(() => {
  // Period presets and due dates are counted from this day, so the dates expected below hold only
  // with the clock at 15 November 2026.
  vi.useFakeTimers({ now: new Date("2026-11-15T12:00:00+01:00") });
  // appState is shared by the tests, and filters left over from one would hide movements in the
  // next.
  resetAppState({});
});

afterEach(() => vi.useRealTimers());

// Writing a movement

const line = (
  debit: number | undefined,
  credit: number | undefined,
  accountCode = "100.001",
  description = "Banca",
) => ({
  accountCode,
  description,
  debit,
  credit,
});

// Rows are numbered from 1 in the messages. Some cases break two rules and so fix which one is
// reported: debits of 1 and 2 with no credit do not balance either, yet the missing side is named.
// In the last case a single cent, 100 against 99.99, is enough to refuse the lines.
test.each([
  [[line(1, 0)], "Inserisci almeno due righe"],
  [[line(1, 0), line(0, 1, "")], "Riga 2: seleziona il conto."],
  [[line(1, 0, "100.001", ""), line(0, 1)], "Riga 1: inserisci la descrizione."],
  [[line(undefined, 0), line(0, 1)], "Riga 1: gli importi Dare e Avere non sono validi."],
  [[line(1, 0), line(0, -1)], "Riga 2: gli importi Dare e Avere non sono validi."],
  [[line(50, 50), line(0, 1)], "Riga 1: indica un importo soltanto in Dare oppure soltanto in Avere."],
  [[line(1, 0), line(0, 0)], "Riga 2: indica un importo soltanto in Dare oppure soltanto in Avere."],
  [[line(1, 0), line(2, 0)], "La scrittura deve contenere almeno un importo in Dare e uno in Avere."],
  [[line(100, 0), line(0, 99.99)], `La scrittura non quadra: Dare ${formatEuro(100)}, Avere ${formatEuro(99.99)}.`],
])("the lines %j are refused", (lines, message) => {
  expect(() => checkedMovementLines(lines)).toThrow(message);
});

// Finding movements

const movements = [
  { id: "sale", date: "2026-03-10", cause: "FATTURA_ATTIVA", invoiceId: "f1", lines: [line(100, 0), line(0, 100)] },
  { id: "collection", date: "2026-04-10", cause: "INCASSO_FATTURA", invoiceId: "f1", lines: [line(1, 0), line(0, 1)] },
  {
    id: "receipt",
    date: "2026-05-10",
    cause: "GIROCONTO",
    lines: [line(5, 0), { ...line(0, 5), projectCode: "ALFA" }],
  },
  { id: "wrong", date: "2025-12-31", cause: "GIROCONTO", lines: [line(0.01, 0), line(0, 0.02)] },
].map((movement) => ({
  companyId: "alfa",
  description: "",
  createdAt: movement.date,
  ...movement,
})) as AccountingMovement[];

/**
 * Sets up the records by which a movement can be found besides its own text: f1 with its customer
 * for the sale and the collection, and a cash document pointing to the receipt by movementId.
 */
function openBooks(): void {
  resetAppState({
    invoices: [invoice()],
    customers: [{ id: "rossi", companyId: "alfa", denominazione: "Rossi Spa" } as Counterparty],
    cashDocuments: [{ movementId: "receipt", subjectName: "Cartoleria" } as CashLedgerDocument],
    accounts: [],
    companies: [{ id: "alfa" } as Company],
    movements,
  });
}

/**
 * Returns ids in the order of the list, so the expectations also fix that the newest movement
 * comes first.
 */
const shown = () => filteredMovements(appState.movements).map(({ id }) => id);

test("a movement is found by what it says and by the records that it belongs to", () => {
  openBooks();
  // The counts run over all four movements, whereas the list below leaves out the one of December
  // 2025. A difference of one cent, 0.01 against 0.02, makes a movement unbalanced.
  expect(quickFilterCounts(movements, appState.cashDocuments)).toEqual({
    all: 4,
    invoices: 1,
    cash: 2,
    manual: 1,
    unbalanced: 1,
  });
  expect(shown()).toEqual(["receipt", "collection", "sale"]);
  for (const [changes, found] of [
    [{ partyId: "rossi" }, ["collection", "sale"]],
    [{ partyId: "", costCenterCode: "ALFA" }, ["receipt"]],
    [{ costCenterCode: "", documentQuery: " CARTOLERIA " }, ["receipt"]],
    [{ documentQuery: "rossi", causeCode: "FATTURA_ATTIVA" }, ["sale"]],
  ] as const) {
    // Changes add to the filters already set, which is why a step empties the field used by the
    // one before. Spaces around the query and its case do not matter: " CARTOLERIA " finds
    // Cartoleria.
    narrowJournal(changes);
    expect(shown()).toEqual(found);
  }
});

test("filters count once they are applied, periods at once", () => {
  openBooks();
  // Stands in for the form control: the filter is picked by the element's name, so an object with
  // a name is enough.
  const choose = (name: string, value: string) => chooseFilter(value, { name } as unknown as HTMLElement);
  choose("fromDate", "2026-06-01");
  choose("toDate", "2026-05-31");
  // The start is one day after the end. The refusal leaves the list as it was, with its three
  // movements.
  expect(applyFilters).toThrow("La data iniziale non puo essere successiva alla data finale.");
  expect(shown()).toHaveLength(3);
  // An empty start means no lower limit. The end chosen above, 31 May 2026, is still waiting and
  // is applied with it, so the movement of 2025 appears too.
  choose("fromDate", "");
  applyFilters();
  expect(shown()).toEqual(["receipt", "collection", "sale", "wrong"]);
  expect(appState.accountingPeriodPreset).toBe("custom");

  for (const [preset, fromDate, toDate] of [
    ["month", "2026-11-01", "2026-11-30"],
    ["quarter", "2026-10-01", "2026-12-31"],
    ["semester", "2026-07-01", "2026-12-31"],
    ["year", "2026-01-01", "2026-12-31"],
  ] as const) {
    // A preset covers the whole calendar period around today, not just the part that has passed:
    // from 15 November the quarter runs from October to the end of December.
    choosePeriod(preset);
    expect(appState.accountingFilters).toMatchObject({ fromDate, toDate });
  }
});

test("what was chosen of another client hides nothing of this one", () => {
  openBooks();
  appState.costCenters = [{ companyId: "alfa", code: "ALFA" } as CostCenter];
  // The loop body empties the two lists at its end. The first round therefore finds the customer
  // and the centre among the records and keeps the choice; the second makes the same choice, finds
  // neither and has to clear both.
  for (const kept of [
    { partyId: "rossi", costCenterCode: "ALFA" },
    { partyId: "", costCenterCode: "" },
  ]) {
    narrowJournal({ partyId: "rossi", costCenterCode: "ALFA" });
    keepParty();
    keepCenter();
    expect(appState.accountingFilters).toMatchObject(kept);
    appState.customers = [];
    appState.costCenters = [];
  }
});

// Collecting

test("no more is proposed for an instalment than a credit note has left of the invoice", () => {
  // The instalments make up the 1220 of the invoice. With 1000 credited 220 are left, so the first
  // one proposes 220 instead of 700.
  const installments = [700, 520].map((amount, index) => ({ id: `r${index}`, dueDate: "2026-04-10", amount }));
  // The second invoice is open as well, and is there to show at the end that the form does not
  // fall back on it.
  resetAppState({
    customers: [],
    accounts: [{ code: "100.001", nature: "attivo" } as LedgerAccount],
    invoices: [invoice({ accountingMovementId: "m", installments }), invoice({ id: "f2", accountingMovementId: "m2" })],
    settledInvoices: [{ id: "f1", companyId: "alfa", paid: 0, credited: 1000, installments: {} }],
  });
  openSettlement({ settlementInvoiceId: "f1" });
  // The proposal and the limit are separate: the field starts at 220 but still accepts up to the
  // 700 of the instalment.
  expect(renderSettlementForm().text).toContain('value="220,00" step="0.01" min="0.01" max="700"');
  // The note covers the last one, which may have been collected before it.
  appState.settlementInstallmentId = "r1";
  // The second instalment is proposed in full, 520, although only 220 are left of the invoice as a
  // whole.
  expect(renderSettlementForm().text).toContain('value="520,00" step="0.01" min="0.01" max="520"');

  // Somebody else has collected it meanwhile: no other invoice takes its place.
  appState.settledInvoices = [{ id: "f1", companyId: "alfa", paid: 220, credited: 1000, installments: {} }];
  // 220 paid and 1000 credited use up the 1220, so f1 is closed and the form says so, even though
  // f2 is still open.
  expect(renderSettlementForm().text).toContain("Nessuna partita registrata da chiudere.");
});

test("open items are overdue from the day after, and due soon for thirty days", () => {
  // Seen from 15 November these are yesterday, today, the thirtieth day and the thirty-first, the
  // days on either side of both limits.
  const due = ["2026-11-14", "2026-11-15", "2026-12-15", "2026-12-16"];
  resetAppState({ settledInvoices: [] });
  const open = due.map((dueDate) => invoice({ dueDate, accountingMovementId: "m" }));
  const purchase = invoice({ cycle: "passiva", dueDate: "2027-01-01", accountingMovementId: "m" });
  const values = openItemFigures(openItemsOf([...open, purchase]), []);
  // Four sales of 1220 make 4880 to collect, and the purchase 1220 to pay. One item is overdue,
  // that of the 14th. Two are due soon, those of 15 November and 15 December. The purchase falls
  // due after the thirty days and counts in neither.
  expect(values.map(({ value }) => value)).toEqual([formatEuro(4880), formatEuro(1220), 1, 2]);
});

test("a depreciation plan adds up to the cost", () => {
  // The last year takes the 100 that remain, not another 300. The fund is the running sum and the
  // residual is the cost less that sum, so the plan has to end at 1000 and 0.
  const plan = [300, 300, 300, 100].map((amount, index) => ({
    year: 2024 + index,
    amount,
    status: "pianificata" as const,
  }));
  expect(planRows({ historicalCost: 1000, plan }).map(({ fund, residual }) => [fund, residual])).toEqual([
    [300, 700],
    [600, 400],
    [900, 100],
    [1000, 0],
  ]);
});
