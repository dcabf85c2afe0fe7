import type {
  AccountingMovement,
  CashLedgerDocument,
  Company,
  Counterparty,
  Invoice,
  KanbanCard,
  ManagementItem,
  WorkItem,
} from "../../shared/contracts";
import { groupBy } from "../../shared/lists";
import { remembered } from "../../shared/remember";
import { standing } from "../../shared/reversal";
import { cardsGivenTo, cardsOfRequest, isHandedIn, isUrgent } from "../../shared/studio";
import {
  canSeeStudioCaseAlerts,
  isProfessionalUser,
  isStudioOnlyUser,
  showsSeveralCompanies,
  visibleCompanies,
} from "./access";
import { appState } from "./state";

/** The client that a user of an accounting firm works on in all sections. Every other user has none there. */
export function activeStudioCompanyId(): string | undefined {
  if (!isStudioOnlyUser()) return undefined;
  const { session, studioActiveCompanyId: chosen } = appState;
  return chosen && session!.companyIds.includes(chosen) ? chosen : undefined;
}

/** Whether a user of an accounting firm has yet to choose the client whose records he is to see. */
export function lacksClient(): boolean {
  return isStudioOnlyUser() && !activeStudioCompanyId();
}

function activeStudioCompany(): Company | undefined {
  const id = activeStudioCompanyId();
  return id ? appState.companies.find((company) => company.id === id) : undefined;
}

/** The company whose books are open: they are always those of one, whoever sees several may choose which. */
export function companyOfBooks(): Company | undefined {
  if (isStudioOnlyUser()) return activeStudioCompany();
  const companies = visibleCompanies();
  return companies.find(({ id }) => id === appState.studioActiveCompanyId) ?? companies[0];
}

/** Whoever sees several companies is told in whose books he writes. */
export function booksHint(company = companyOfBooks()): string | false {
  return showsSeveralCompanies() && company !== undefined && `Nella contabilita di ${company.ragioneSociale}`;
}

const nobody: never[] = [];

const byCompany = remembered((records: { companyId?: string }[]) => groupBy(records, ({ companyId }) => companyId));

/** The records of one company. The list stays the same object while the whole collection does. */
export function recordsOfCompany<Item extends { companyId?: string }>(records: Item[], companyId: string): Item[] {
  return (byCompany(records).get(companyId) ?? nobody) as Item[];
}

/** The records of the active client; of all companies for who has none. A user of an accounting firm has to choose one. */
export function scopeToActiveCompany<Item extends { companyId?: string }>(records: Item[]): Item[] {
  if (!isStudioOnlyUser()) return records;
  const client = activeStudioCompanyId();
  return client ? recordsOfCompany(records, client) : nobody;
}

/** The records of the company whose books are open. */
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

const givenTo = remembered(cardsGivenTo);

/** The open cards that the user himself was given, over all companies. */
export function cardsGivenToUser(): KanbanCard[] {
  const { session, kanbanCards } = appState;
  return session ? givenTo(kanbanCards, session.id) : nobody;
}

/** The card with which a client has last sent a requested document. */
export function cardOfRequest(companyId: string, requestId: string, title: string): KanbanCard | undefined {
  return cardsOfRequest(recordsOfCompany(appState.kanbanCards, companyId), requestId, title)[0];
}

export function activeCompanyMovements(): AccountingMovement[] {
  return scopeToBooks(appState.movements);
}

/** Without those that were taken back. */
export function activeCompanyCashDocuments(): CashLedgerDocument[] {
  return standing(scopeToBooks(appState.cashDocuments));
}

export function activeCompanyManagementItems(): ManagementItem[] {
  return scopeToBooks(appState.managementItems);
}

/** The work items of the active client that concern the user's role. */
export function visibleWorkQueueItems(): WorkItem[] {
  const items = scopeToActiveCompany(appState.workQueue?.items ?? nobody);
  if (appState.session?.scope !== "company") return items;
  if (isProfessionalUser() || canSeeStudioCaseAlerts()) return items.filter((item) => item.role !== "amministratore");
  return items.filter((item) => item.role === "cliente" || item.role === "contabile");
}

/** Those that can't wait for their turn. What the user has handed in to the firm waits for the firm. */
export function urgentWorkQueueItems(): WorkItem[] {
  const waitsForFirm = ({ role, documentStatus }: WorkItem) => role === "cliente" && isHandedIn(documentStatus);
  return visibleWorkQueueItems().filter((item) => isUrgent(item) && !waitsForFirm(item));
}
