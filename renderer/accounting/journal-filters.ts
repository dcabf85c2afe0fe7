/*
 * Decides which movements the journal shows and changes the filters behind that. Applied filters
 * live in accountingFilters, those picked but not yet applied in accountingChoices, and the quick
 * filter apart in accountingFilter. filteredMovements passes them with the global search to
 * shownMovements, which sorts and then tests each movement. chooseFilter touches the choices alone
 * until applyFilters makes them count, while narrowJournal sets both at once. Filters are replaced
 * by new objects and not changed in place, so the remembered results can tell that they differ.
 */
import type { AccountingMovement, CashLedgerDocument, MovementLine } from "../../shared/contracts";
import { remembered } from "../../shared/remember";
import { activeCompanyMovements, scopeToBooks } from "../records/active-client";
import { accountDescription, companyDisplayName, customerDisplayName } from "../records/labels";
import { cashDocumentOfMovement, classifyMovementOrigin, isMovementBalanced, newestFirst } from "../records/movements";
import { recordById } from "../records/records";
import { appState } from "../records/state";
import { accountingState, type JournalFilters, journalPeriod } from "../records/state/accounting";
import { today } from "../records/state/today";

// Which movements the journal shows. The ledgers are made from the same ones.

type QuickFilter = typeof appState.accountingFilter;

/** How many of these movements there are for each quick filter. */
export const quickFilterCounts = remembered(
  (movements: AccountingMovement[], _documents: CashLedgerDocument[]): Record<QuickFilter, number> => {
    // Unbalanced movements are counted a second time beside their origin, so the numbers need not
    // add up to the total. Two from invoices and one manual, with one of them unbalanced, give all
    // 3, invoices 2, manual 1 and unbalanced 1.
    const counts = { all: movements.length, invoices: 0, cash: 0, manual: 0, unbalanced: 0 };
    for (const movement of movements) {
      counts[classifyMovementOrigin(movement)] += 1;
      if (!isMovementBalanced(movement)) counts.unbalanced += 1;
    }
    return counts;
  },
);

function passesQuickFilter(movement: AccountingMovement, filter: QuickFilter): boolean {
  if (filter === "all") return true;
  return filter === "unbalanced" ? !isMovementBalanced(movement) : classifyMovementOrigin(movement) === filter;
}

/** Whether a line, or the invoice of its movement, is about this customer or supplier. */
function isOfParty({ customerId }: MovementLine, { invoiceId }: AccountingMovement, partyId: string): boolean {
  // If the invoice belongs to the party, every line of its movement counts as being about it, even
  // a line that names no customer.
  return customerId === partyId || recordById(appState.invoices, invoiceId)?.customerId === partyId;
}

function isOfCenter({ costCenterCode, projectCode }: MovementLine, code: string): boolean {
  // One filter serves both: the chosen code may be that of a cost centre or of a project.
  return costCenterCode === code || projectCode === code;
}

/** Whether a line is of the centre and of the party that are chosen. */
export function isLineShown(line: MovementLine, movement: AccountingMovement, filters: JournalFilters): boolean {
  // An empty filter lets every line through. Here one line must meet both conditions, whereas
  // passesFilters also accepts a movement with the centre on one line and the party on another.
  const { costCenterCode, partyId } = filters;
  return (!costCenterCode || isOfCenter(line, costCenterCode)) && (!partyId || isOfParty(line, movement, partyId));
}

function passesFilters(movement: AccountingMovement, filters: JournalFilters): boolean {
  const { date, cause, lines } = movement;
  // Dates are compared as text, which follows time as long as they are written year first. Both
  // ends belong to the period: with a toDate of 2024-03-31 a movement of that day passes.
  const { fromDate, toDate, accountCode, causeCode, origin, status, costCenterCode, partyId } = filters;
  return (
    (!fromDate || date >= fromDate) &&
    (!toDate || date <= toDate) &&
    (!causeCode || cause === causeCode) &&
    (!origin || movement.origin === origin) &&
    (!status || movement.status === status) &&
    (!accountCode || lines.some((line) => line.accountCode === accountCode)) &&
    (!costCenterCode || lines.some((line) => isOfCenter(line, costCenterCode))) &&
    (!partyId || lines.some((line) => isOfParty(line, movement, partyId)))
  );
}

// Searching

function textOf({ id, companyId, invoiceId, description, cause, protocolNumber, lines }: AccountingMovement): string {
  const invoice = recordById(appState.invoices, invoiceId);
  const document = cashDocumentOfMovement(appState.cashDocuments).get(id);
  const texts = [
    description,
    cause,
    protocolNumber,
    companyDisplayName(companyId),
    invoice?.number,
    invoice?.accountingProtocol,
    invoice?.supplierName,
    invoice && customerDisplayName(invoice.customerId),
    document?.subjectName,
    document?.category,
    document?.attachmentName,
    ...lines.flatMap((line) => [
      line.accountCode,
      line.description,
      accountDescription(line.accountCode),
      line.costCenterCode,
      line.projectCode,
    ]),
  ];
  // In lower case because the queries are, too; a missing part leaves no gap in the text.
  return texts.filter(Boolean).join(" ").toLowerCase();
}

/** What movements say of other records changes with these. */
function namedRecords(): [invoices: object, customers: object, documents: object, accounts: object] {
  // Passed as arguments to the remembered functions below, whose bodies do not use them: they are
  // there so that replaced records lead to new texts and a new selection.
  const { invoices, customers, cashDocuments, accounts } = appState;
  return [invoices, customers, cashDocuments, accounts];
}

const searchTexts = remembered(
  (..._named: ReturnType<typeof namedRecords>) => new WeakMap<AccountingMovement, string>(),
);

function movementSearchText(movement: AccountingMovement): string {
  // The texts hang on the movement objects themselves, so a movement that is replaced by a new
  // object gets a new text, and the old one can be freed.
  const texts = searchTexts(...namedRecords());
  const text = texts.get(movement) ?? textOf(movement);
  texts.set(movement, text);
  return text;
}

// The journal

const inOrder = remembered((movements: AccountingMovement[]) => movements.toSorted(newestFirst));

const shownMovements = remembered(
  (
    movements: AccountingMovement[],
    filters: JournalFilters,
    quickFilter: QuickFilter,
    search: string,
    ..._named: ReturnType<typeof namedRecords>
  ): AccountingMovement[] => {
    // The global search and the document query must both be found. " Affitto " is looked for as
    // "affitto"; an empty query is dropped, and with none left every movement passes.
    const queries = [search, filters.documentQuery].map((query) => query.trim().toLowerCase()).filter(Boolean);
    // Filtering keeps the order of the sorted list. The search comes last, so its longer text is
    // built only for movements that pass the other tests.
    return inOrder(movements).filter(
      (movement) =>
        passesFilters(movement, filters) &&
        passesQuickFilter(movement, quickFilter) &&
        queries.every((query) => movementSearchText(movement).includes(query)),
    );
  },
);

/** Those of these movements that pass every filter and the search, the newest first. */
export function filteredMovements(movements: AccountingMovement[]): AccountingMovement[] {
  const { accountingFilters, accountingFilter, globalSearch } = appState;
  return shownMovements(movements, accountingFilters, accountingFilter, globalSearch, ...namedRecords());
}

/** What the journal would show without its quick filter. */
export function movementsOfAnyKind(): AccountingMovement[] {
  const { accountingFilters, globalSearch } = appState;
  return shownMovements(activeCompanyMovements(), accountingFilters, "all", globalSearch, ...namedRecords());
}

export function filteredJournalMovements(): AccountingMovement[] {
  return filteredMovements(activeCompanyMovements());
}

// Choosing

type Preset = typeof appState.accountingPeriodPreset;

/** Changes filters at once. Whatever was chosen beside them and not applied is forgotten. */
export function narrowJournal(changes: Partial<JournalFilters>): void {
  // Both names now point to the same new object. That does no harm, as chooseFilter puts a copy in
  // place of the choices and leaves the applied filters as they are.
  appState.accountingFilters = appState.accountingChoices = { ...appState.accountingFilters, ...changes };
}

/** A customer or supplier of another client would hide every movement of this one. */
export function keepParty(): void {
  const { partyId } = appState.accountingFilters;
  // Runs when customers have been loaded. A party that still belongs to the books stays chosen,
  // along with any choices not applied yet.
  if (partyId && !recordById(scopeToBooks(appState.customers), partyId)) narrowJournal({ partyId: "" });
}

/** A centre or project of another client would hide every movement, too. */
export function keepCenter(): void {
  const { costCenterCode } = appState.accountingFilters;
  const isKnown = scopeToBooks(appState.costCenters).some(({ code }) => code === costCenterCode);
  if (costCenterCode && !isKnown) narrowJournal({ costCenterCode: "" });
}

export function choosePeriod(preset: string): void {
  appState.accountingPeriodPreset = preset as Preset;
  // "custom" has no dates of its own, so the current ones stay until others are typed and applied.
  if (preset !== "custom") narrowJournal(journalPeriod(preset as Preset, today()));
}

/** The named control has a new value, which counts once the filters are applied. */
export function chooseFilter(value: string, control: HTMLElement): void {
  const { name } = control as HTMLInputElement;
  // The control's name must be the key of a filter, as it decides which one gets the value.
  appState.accountingChoices = { ...appState.accountingChoices, [name]: value };
  // A date typed by hand no longer fits a named period, so the preset follows at once, before the
  // filters are applied.
  if (name === "fromDate" || name === "toDate") appState.accountingPeriodPreset = "custom";
}

export function chooseQuickFilter(filter: string): void {
  appState.accountingFilter = filter as QuickFilter;
}

export function applyFilters(): void {
  const { fromDate, toDate } = appState.accountingChoices;
  // Equal dates are allowed and give a single day; a missing date leaves that side open. The error
  // comes before the assignment, so the former filters stay in force.
  if (fromDate && toDate && fromDate > toDate) {
    throw new Error("La data iniziale non puo essere successiva alla data finale.");
  }
  appState.accountingFilters = appState.accountingChoices;
}

export function applyOnEnter(_value: string, control: HTMLElement, event: Event): void {
  // Enter presses the apply button of the same group of filters, so the check of the dates runs
  // just as with a click. Other keys are left alone.
  if ((event as KeyboardEvent).key !== "Enter") return;
  event.preventDefault();
  control.closest(".filters")?.querySelector<HTMLElement>('[data-action="accounting-apply-period"]')?.click();
}

export function resetFilters(): void {
  // Of the initial state only the period, the quick filter and the filters are taken. The choices
  // get the same object as the filters, so nothing unapplied is left over.
  const { accountingPeriodPreset, accountingFilter, accountingFilters } = accountingState(today());
  const accountingChoices = accountingFilters;
  Object.assign(appState, { accountingPeriodPreset, accountingFilter, accountingFilters, accountingChoices });
}
