import type {
  ClientDossier,
  Company,
  FiscalDeadline,
  ProfessionalCase,
  StudioDocumentRequest,
  StudioReviewDocument,
  TeamWorkloadRow,
} from "../../shared/contracts";
import { todayUtc } from "../../shared/dates";
import { remembered } from "../../shared/remember";
import { isDocumentSettled, isOpenDeadline, isPressing, nextSteps } from "../../shared/studio";
import { visibleCompanies } from "../records/access";
import { recordsOfCompany } from "../records/active-client";
import { latestInvoicePeriod } from "../records/invoices";
import { appState } from "../records/state";

// What the studio looks at: all of its clients, or the one that was chosen.

/** The client that was chosen; nothing while the studio shows all. */
export function studioClient(): Company | undefined {
  const { studioActiveCompanyId } = appState;
  return studioActiveCompanyId ? visibleCompanies().find(({ id }) => id === studioActiveCompanyId) : undefined;
}

/** The month that the client's documents have reached. */
export function studioPeriod(): string {
  return latestInvoicePeriod(inPerimeter(appState.invoices));
}

/** The records of the chosen client, or of all: `inPerimeter(appState.studioAging)`. */
export function inPerimeter<Item extends { companyId: string }>(records: Item[]): Item[] {
  const client = studioClient();
  return client ? recordsOfCompany(records, client.id) : records;
}

const openSteps = remembered((deadlines: FiscalDeadline[], _today: string) =>
  nextSteps(deadlines.filter(isOpenDeadline)),
);

/** The fiscal deadlines, closed ones among them. */
export function studioDeadlines(): FiscalDeadline[] {
  return inPerimeter(appState.studioDeadlines);
}

/** What the firm has still to do about them, each matter once. */
export function openStudioDeadlines(): FiscalDeadline[] {
  return inPerimeter(openSteps(appState.studioDeadlines, todayUtc()));
}

const unverified = remembered((reviews: StudioReviewDocument[]) => reviews.filter(({ isVerified }) => !isVerified));

/** What the firm has still to look at. */
export function studioReviews(): StudioReviewDocument[] {
  return inPerimeter(unverified(appState.studioReviewDocuments));
}

const unsettled = remembered((requests: StudioDocumentRequest[]) =>
  requests.filter(({ status }) => !isDocumentSettled(status)),
);

/** The documents that clients still owe, or that are to be checked. */
export function openRequests(): StudioDocumentRequest[] {
  return unsettled(inPerimeter(appState.studioDocumentRequests));
}

const pressing = remembered((cases: ProfessionalCase[], _today: string) => cases.filter(isPressing));

/** What a professional has to judge now, the most urgent first. */
export function pressingCases(cases = inPerimeter(appState.professionalCases)): ProfessionalCase[] {
  return pressing(cases, todayUtc());
}

/** How each client stands, the most urgent first. */
export function studioDossiers(): ClientDossier[] {
  return inPerimeter(appState.clientDossiers);
}

/** How one client stands. */
export function studioDossier(companyId: string): ClientDossier {
  const dossier = appState.clientDossiers.find((one) => one.companyId === companyId);
  if (!dossier) throw new Error("Il dossier del cliente non e disponibile.");
  return dossier;
}

/** The load of those who work for the chosen client, or for any. */
export function studioWorkload(): TeamWorkloadRow[] {
  const client = studioClient();
  const rows = appState.studioTeamWorkload;
  return client ? rows.filter(({ companyIds }) => companyIds.includes(client.id)) : rows;
}

/** What clients or colleagues have together of something that is counted for each. */
export function total<Row>(rows: readonly Row[], count: (row: Row) => number): number {
  return rows.reduce((sum, row) => sum + count(row), 0);
}
