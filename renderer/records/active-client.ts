import type {
  AccountingMovement,
  CashLedgerDocument,
  Company,
  Counterparty,
  Invoice,
  KanbanCard,
  ManagementItem,
  ManagementSeriesPoint,
  VatLiquidation,
  VatRegisterEntry,
  WorkItem,
} from "../../shared/contracts";
import { remembered } from "../../shared/remember";
import {
  canSeeStudioCaseAlerts,
  isProfessionalUser,
  isStudioOnlyUser,
  showsSeveralCompanies,
  visibleCompanies,
} from "./access";
import { appState } from "./state";

/** The client that a user of an accounting firm works on; every other user has none, and sees what was loaded. */
export function activeStudioCompanyId(): string | undefined {
  if (!isStudioOnlyUser()) return undefined;
  const { session, studioActiveCompanyId: chosen } = appState;
  return chosen && session!.companyIds.includes(chosen) ? chosen : undefined;
}

export function activeStudioCompany(): Company | undefined {
  const id = activeStudioCompanyId();
  return id ? appState.companies.find((company) => company.id === id) : undefined;
}

/** The company that new records belong to when nothing else names one. */
export function companyOfBooks(): Company | undefined {
  return activeStudioCompany() ?? visibleCompanies()[0];
}

/** Whoever sees several companies is told in whose books he writes. */
export function booksHint(): string | false {
  return showsSeveralCompanies() && `Nella contabilita di ${companyOfBooks()?.ragioneSociale}`;
}

const nobody: never[] = [];

const ofCompany = remembered((records: { companyId?: string }[], companyId: string) =>
  records.filter((record) => record.companyId === companyId),
);

/** The records of one company. The list stays the same object while the whole collection does. */
export function recordsOfCompany<Item extends { companyId?: string }>(records: Item[], companyId: string): Item[] {
  return ofCompany(records, companyId) as Item[];
}

/** The records that single-company screens show. Without a client, a user of an accounting firm sees none. */
export function scopeToActiveCompany<Item extends { companyId?: string }>(records: Item[]): Item[] {
  if (!isStudioOnlyUser()) return records;
  const client = activeStudioCompanyId();
  return client ? recordsOfCompany(records, client) : nobody;
}

/** The records of the company of the books alone: figures that add them up never mix several companies. */
export function scopeToBooks<Item extends { companyId?: string }>(records: Item[]): Item[] {
  const company = companyOfBooks();
  return company ? recordsOfCompany(records, company.id) : nobody;
}

export function activeCompanyInvoices(): Invoice[] {
  return scopeToActiveCompany(appState.invoices);
}

export function activeCompanyCustomers(): Counterparty[] {
  return scopeToActiveCompany(appState.customers);
}

export function activeCompanyKanbanCards(): KanbanCard[] {
  return scopeToActiveCompany(appState.kanbanCards);
}

export function activeCompanyMovements(): AccountingMovement[] {
  return scopeToActiveCompany(appState.movements);
}

export function activeCompanyCashDocuments(): CashLedgerDocument[] {
  return scopeToActiveCompany(appState.cashDocuments);
}

export function activeCompanyManagementItems(): ManagementItem[] {
  return scopeToActiveCompany(appState.managementItems);
}

export function activeCompanyManagementSeries(): ManagementSeriesPoint[] {
  return scopeToActiveCompany(appState.managementSeries);
}

export function activeCompanyVatRegisters(): VatRegisterEntry[] {
  return scopeToActiveCompany(appState.vatRegisters);
}

export function activeCompanyVatLiquidations(): VatLiquidation[] {
  return scopeToActiveCompany(appState.vatLiquidations);
}

/** The work items of the active client that concern the user's role. */
export function visibleWorkQueueItems(): WorkItem[] {
  const items = scopeToActiveCompany(appState.workQueue?.items ?? nobody);
  if (appState.session?.scope !== "company") return items;
  if (isProfessionalUser() || canSeeStudioCaseAlerts()) return items.filter((item) => item.role !== "amministratore");
  return items.filter((item) => item.role === "cliente" || item.role === "contabile");
}
