import { type AccountingState, accountingState } from "./accounting";
import { type AssistantState, assistantState } from "./assistant";
import { watchField } from "./awaited";
import { type BalanceState, balanceState } from "./balance";
import { type CashState, cashState } from "./cash";
import type { ConservationState } from "./conservation";
import { type InvoicingState, invoicingState } from "./invoicing";
import { type KanbanState, kanbanState } from "./kanban";
import { type LoadedLists, type LoadedRecords, nothingLoaded, sources } from "./loaded";
import { type ManagementState, managementState } from "./management";
import type { PecState } from "./pec";
import { type RegistriesState, registriesState } from "./registries";
import { type SecurityState, securityState } from "./security";
import { type ShellState, shellState } from "./shell";
import { type StudioState, studioState } from "./studio";
import { type SupportState, supportState } from "./support";
import type { TaxesState } from "./taxes";
import { today } from "./today";
import { type TutorialState, tutorialState } from "./tutorial";
import { type UpdatesState, updatesState } from "./updates";
import { type UsersState, usersState } from "./users";
import { type VatState, vatState } from "./vat";

export { awaitField, fieldsRead, fromPart, ifLoaded, NotLoaded } from "./awaited";
export type * from "./loaded";
export { noData, sources } from "./loaded";

/** Everything that the page shows follows from this one record. */
export interface AppState
  extends LoadedLists,
    LoadedRecords,
    ShellState,
    UsersState,
    TutorialState,
    AccountingState,
    CashState,
    ManagementState,
    VatState,
    TaxesState,
    BalanceState,
    InvoicingState,
    RegistriesState,
    PecState,
    ConservationState,
    SecurityState,
    SupportState,
    StudioState,
    KanbanState,
    AssistantState,
    UpdatesState {}

function initialState(): AppState {
  const day = today();
  return {
    ...nothingLoaded(),
    ...shellState(),
    ...usersState(),
    ...tutorialState(),
    ...accountingState(day),
    ...cashState(),
    ...managementState(day),
    ...vatState(day),
    ...balanceState(day),
    ...invoicingState(),
    ...registriesState(),
    ...securityState(),
    ...supportState(),
    ...studioState(),
    ...kanbanState(),
    ...assistantState(),
    ...updatesState(),
  };
}

/** The page's one record: every screen and handler reads and writes it directly. */
export const appState: AppState = initialState();
for (const field of Object.keys(sources)) watchField(appState as unknown as Record<string, unknown>, field);

const ownFields = () => Object.keys(appState).filter((field) => !(field in sources)) as (keyof AppState)[];

/** All but what was loaded. */
export function ownState(): Partial<AppState> {
  return Object.fromEntries(ownFields().map((field) => [field, appState[field]]));
}

/** Forgets what was loaded, and for whom. */
export function forgetData(): void {
  Object.assign(appState, nothingLoaded(), { session: undefined, news: undefined, filledBy: {} });
  Object.assign(appState, { dataLoaded: false, loading: false, busy: false });
}

/** Puts the record back as it was when the page was loaded, so that the next user finds nothing of the last one. */
export function resetAppState(kept: Partial<AppState>): void {
  const { uiTheme, sidebarCollapsed } = appState;
  for (const field of ownFields()) delete appState[field];
  Object.assign(appState, initialState(), { uiTheme, sidebarCollapsed }, kept);
}

/** A handler that does nothing but set fields: `sets((order) => ({ invoiceSort: order }))`. */
export function sets<Given extends unknown[]>(
  fields: (...given: Given) => Partial<AppState>,
): (...given: Given) => void {
  return (...given) => {
    Object.assign(appState, fields(...given));
  };
}
