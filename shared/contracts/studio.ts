import type { TaxId } from "./cash";
import type { InvoiceCycle } from "./invoicing";
import type {
  CompanyItem,
  CompanySelection,
  FileAttachment,
  OperationalRole,
  PeriodSelection,
  Priority,
  Request,
} from "./request";
import type { ViewId } from "./views";

export type WorkProfile = "amministratore" | "commercialista" | "contabile" | "cliente";

export interface WorkItem extends CompanyItem {
  id: string;
  role: WorkProfile;
  area: "iva" | "contabilita" | "bilancio" | "fatture" | "sdi" | "pec" | "controllo" | "anagrafiche";
  priority: Priority;
  title: string;
  detail: string;
  impact: string;
  actionLabel: string;
  actionView: ViewId;
  entityType?: "company" | "invoice" | "vat";
  entityId?: string;
  /** The document that the firm asks for, when that is the work, and how far it has come. */
  documentRequestId?: string;
  documentStatus?: DocumentRequestStatus;
  dueDate?: string;
  /** What it counts stands among the professional cases one by one. */
  isListed?: true;
  /** The card with which the user himself was given this work. */
  cardId?: string;
}

export interface WorkQueue {
  profile: WorkProfile;
  generatedAt: string;
  totals: Record<Priority, number>;
  items: WorkItem[];
}

export const fiscalDeadlineTypes = [
  "registri",
  "iva",
  "f24",
  "documenti",
  "lipe",
  "cu",
  "iva_annuale",
  "acconti_saldi",
  "irpef",
  "ires",
  "irap",
  "redditi",
  "770",
  "ritenute",
  "inps",
  "inail",
  "contributi",
  "tributi_locali",
  "bilancio",
  "manuale",
] as const;

export type FiscalDeadlineType = (typeof fiscalDeadlineTypes)[number];

export const fiscalDeadlineStatuses = [
  "ok",
  "da_calcolare",
  "da_versare",
  "attenzione",
  "da_preparare",
  "preparata",
  "in_attesa_documento",
  "in_attesa_f24",
  "da_pagare",
  "pagata",
  "quietanza_mancante",
  "quietanza_caricata",
  "confermata",
  "scaduta",
  "da_verificare",
  "completata",
  "annullata",
] as const;

export type FiscalDeadlineStatus = (typeof fiscalDeadlineStatuses)[number];

interface Deadline {
  id: string;
  type: FiscalDeadlineType;
  title: string;
  /** A month, a quarter ("2026-Q1") or a year; free text on those entered by hand. */
  period: string;
  dueDate: string;
  amount?: number;
  status: FiscalDeadlineStatus;
  detail: string;
  actionView: ViewId;
}

/** A deadline entered by hand. */
export interface ManualFiscalDeadline extends Deadline {
  companyId: string;
  requestedRole?: OperationalRole;
  createdByUserId: string;
  createdByName: string;
  createdAt: string;
  updatedAt?: string;
  completedAt?: string;
}

/** A deadline as the list shows it, computed or entered by hand. */
export interface FiscalDeadline extends CompanyItem, Deadline {
  source: "calcolata" | "calendario" | "manuale";
  /** The tax that it asks for, as an F24 form names it; none where there is only something to do. */
  pays?: TaxId;
  /** Speaks of a tax for which another deadline of the company asks. */
  isReminder?: true;
  applicability: "applicabile" | "non_applicabile" | "da_verificare";
  ruleVersion: string;
  authority: string;
  sourceUrl?: string;
  sourceUpdatedAt: string;
  missingData?: string[];
  criteria: string[];
  professionalNote: string;
}

export type NormativeRadarStatus = "nuovo" | "preso_in_carico" | "non_applicabile";

export type NormativeRadarRule =
  | "fiscal-deadline-overdue"
  | "fiscal-deadline-upcoming"
  | "lipe-open"
  | "f24-overdue-ravvedimento"
  | "f24-payment-evidence-missing"
  | "sdi-cycle-open";

export interface NormativeRadarImpact extends CompanyItem {
  /** "radar-<company>-<rule>": one for each company and rule, whatever it fires for. */
  id: string;
  ruleId: NormativeRadarRule;
  ruleVersion: string;
  title: string;
  summary: string;
  authority: string;
  sourceUrl: string;
  area: "scadenze" | "iva" | "f24" | "fatture_sdi";
  level: "critica" | "alta" | "attenzione" | "info";
  effectiveFrom: string;
  sourceUpdatedAt: string;
  /** The ids of what it is about: deadlines, payments or invoices. */
  causes: string[];
  reasons: string[];
  missingData: string[];
  recommendedAction: string;
  professionalValidation: boolean;
  status: NormativeRadarStatus;
  verifiedAt: string;
  acknowledgedAt?: string;
  acknowledgedByName?: string;
}

/** What there is to see of a piece of work. */
export interface WorkFacts {
  /** What is wrong or waits, each in its state. */
  matters: string[];
  /** What is owed or lost. */
  amount?: number;
}

export interface ProfessionalNote {
  id: string;
  companyId: string;
  authorUserId?: string;
  authorName: string;
  category: "fiscale" | "contabile" | "gestionale" | "documentale";
  visibility: "cliente" | "studio";
  status: "aperta" | "chiusa";
  title: string;
  /** May end with bracket markers that tie the note to a work item, such as "[case:<id>]". */
  content: string;
  /** What there was to see of the work that a closed note names: it closes no more than that. */
  seen?: Record<string, WorkFacts>;
  createdAt: string;
  updatedAt?: string;
}

export type DocumentRequestStatus = "richiesta" | "caricata" | "in_verifica" | "verificata" | "archiviata" | "respinta";

export type DocumentRequestCategory =
  | "fatture"
  | "banca"
  | "f24"
  | "iva"
  | "contratti"
  | "bilancio"
  | "anagrafica"
  | "paghe"
  | "inps"
  | "redditi"
  | "altro";

export interface StudioDocumentRequest extends FileAttachment {
  id: string;
  /** Tells the file that came from any other that comes later. */
  fileId?: string;
  companyId: string;
  title: string;
  description: string;
  category: DocumentRequestCategory;
  status: DocumentRequestStatus;
  priority: Priority;
  dueDate?: string;
  requestedByUserId?: string;
  requestedByName: string;
  assignedUserId?: string;
  visibility: "cliente_studio" | "solo_studio";
  linkedEntityType?: string;
  linkedEntityId?: string;
  responseNote?: string;
  uploadedAt?: string;
  createdAt: string;
  updatedAt?: string;
  completedAt?: string;
  archivedAt?: string;
}

export interface StudioReviewDocument extends CompanyItem {
  id: string;
  invoiceId?: string;
  cycle?: InvoiceCycle;
  title: string;
  documentType: "fattura_attiva" | "fattura_passiva" | "contabilita" | "anagrafica" | "iva";
  priority: Priority;
  reason: string;
  amount?: number;
  date?: string;
  actionView: ViewId;
  /** The firm has looked at it, and nothing has changed since. */
  isVerified?: true;
}

export type AgingBucket = "non_scaduto" | "0_30" | "31_60" | "61_90" | "oltre_90";

export interface AgingItem extends CompanyItem {
  id: string;
  counterparty: string;
  documentNumber: string;
  cycle: InvoiceCycle;
  dueDate: string;
  daysOverdue: number;
  bucket: AgingBucket;
  amount: number;
  originalAmount: number;
  settledAmount: number;
  residualAmount: number;
  status: "non_scaduto" | "scaduto" | "critico";
  invoiceId?: string;
  /** Of a receipt that isn't paid. */
  cashDocumentId?: string;
}

export interface AgingBucketTotal {
  bucket: AgingBucket;
  label: string;
  amount: number;
  count: number;
}

export interface CompanyAging extends CompanyItem {
  receivablesTotal: number;
  payablesTotal: number;
  overdueReceivables: number;
  overduePayables: number;
  receivables: AgingBucketTotal[];
  payables: AgingBucketTotal[];
  rows: AgingItem[];
}

export type BankReconciliationStatus =
  "pagamento_scaduto" | "manca_allegato" | "movimento_assente" | "candidato" | "da_riconciliare" | "riconciliato";

export interface BankReconciliationItem extends CompanyItem {
  id: string;
  type: "f24" | "banca" | "prima_nota" | "fattura";
  direction: "entrata" | "uscita";
  title: string;
  counterparty: string;
  date: string;
  dueDate?: string;
  amount: number;
  status: BankReconciliationStatus;
  detail: string;
  actionView: ViewId;
  entityId: string;
  invoiceId?: string;
  cashDocumentIds: string[];
  matchedAmount?: number;
  residualAmount?: number;
  confidence?: number;
}

export type F24WorkflowStatus = "bloccato" | "da_preparare" | "preparato" | "allegato" | "pagato" | "confermato";

export interface F24OperationalItem extends CompanyItem {
  id: string;
  title: string;
  period: string;
  dueDate: string;
  amount: number;
  /** The tax that a deadline asks for. */
  pays?: TaxId;
  status: F24WorkflowStatus;
  detail: string;
  fiscalDeadlineId?: string;
  cashDocumentId?: string;
  attachmentName?: string;
  paidAt?: string;
  /** What it was prepared for is paid by now. */
  isNeedless?: true;
  /** Its receipt says that it is paid: the firm can confirm it. */
  isProven?: true;
}

export interface TeamWorkloadRow {
  userId: string;
  userName: string;
  roleLabel: string;
  companyIds: string[];
  assignedRequests: number;
  openKanbanCards: number;
  openClosureTasks: number;
  overdueItems: number;
  due7Items: number;
  loadScore: number;
  nextDueDate?: string;
}

/** How much of one bank document an invoice uses. */
export interface MatchedAmount {
  cashDocumentId: string;
  amount: number;
}

/** An invoice and the bank movements that settle it. */
export interface BankMatch {
  id: string;
  companyId: string;
  invoiceId: string;
  cashDocumentIds: string[];
  allocations?: MatchedAmount[];
  amount: number;
  status: "confermata";
  method: "manuale";
  accountingMovementId?: string;
  /** The movement that took it back. */
  reversedBy?: string;
  note?: string;
  actorUserId?: string;
  actorName: string;
  createdAt: string;
}

export interface StudioWorkflowRecord {
  id: string;
  companyId: string;
  /** A "deadline_resolution" is honoured where it stands; nothing writes one any more. */
  kind: "f24_confirmation" | "reconciliation" | "period_closure" | "period_reopen" | "deadline_resolution";
  entityId: string;
  status: "attivo" | "annullato";
  period?: string;
  version: number;
  snapshotHash?: string;
  relatedEntityIds: string[];
  metadata: Record<string, string | number | boolean | null>;
  actorUserId?: string;
  actorName: string;
  createdAt: string;
  annulledAt?: string;
  annulledByName?: string;
}

export type ClosureTaskStatus = "da_fare" | "in_corso" | "completata" | "bloccata";

export type ClosureArea =
  | "setup"
  | "documenti"
  | "fatture"
  | "prima_nota"
  | "iva"
  | "f24"
  | "bilancio"
  | "banca"
  | "crediti_debiti"
  | "fiscale"
  | "team"
  | "report";

export interface StudioClosureTask {
  id: string;
  companyId: string;
  period: string;
  area: ClosureArea;
  title: string;
  detail: string;
  status: ClosureTaskStatus;
  priority: Priority;
  dueDate?: string;
  assignedTo: OperationalRole;
  generated: boolean;
  linkedEntityType?: "company" | "invoice" | "vat" | "balance";
  linkedEntityId?: string;
  createdAt: string;
  updatedAt?: string;
  completedAt?: string;
}

export interface StudioClosureSummary extends CompanyItem {
  period: string;
  generatedAt: string;
  status: "non_avviata" | "in_lavorazione" | "bloccata" | "pronta" | "chiusa";
  completionPercentage: number;
  counts: { total: number; completed: number; inProgress: number; open: number; blocked: number };
  stages: {
    id: string;
    label: string;
    status: ClosureTaskStatus;
    completed: number;
    total: number;
    taskIds: string[];
  }[];
  blockers: { taskId: string; area: ClosureArea; title: string; detail: string }[];
  warnings: string[];
  /** What was asked for or falls due, and isn't there: the month may be closed without it, but not unawares. */
  missing: string[];
  evidence: { label: string; value: string; status: "ok" | "warning" | "critical" }[];
  closedAt?: string;
  closedByName?: string;
  closureVersion?: number;
  closedSnapshotHash?: string;
  currentSnapshotHash: string;
  changedAfterClose: boolean;
}

export interface StudioClientReport {
  id: string;
  companyId: string;
  period: string;
  title: string;
  summary: string;
  generatedByUserId?: string;
  generatedByName: string;
  generatedAt: string;
  metrics: {
    revenues: number;
    costs: number;
    margin: number;
    vatBalance: number;
    receivables: number;
    payables: number;
    openIssues: number;
  };
  sections: { title: string; status: "ok" | "warning" | "critical"; detail: string }[];
  pdfPath: string;
}

/**
 * What ends a case that no validation does, besides the step that it waits for: that it is of no concern ("dismissal"), or
 * nothing.
 */
export type CaseEnd = "dismissal" | "deed";

/** Something that a professional has to judge, to finish or to ask the client for. */
export interface ProfessionalCase extends CompanyItem {
  /** What it comes from and the id of that record, such as "invoice:<id>". */
  id: string;
  source: "invoice" | "cash" | "deadline" | "work";
  title: string;
  /** The kind of document and its state. */
  documentLabel: string;
  amount?: number;
  priority: "critical" | "high";
  riskLevel: "rosso" | "giallo";
  reason: string;
  impact: string;
  dueDate?: string;
  /** Its day has passed. */
  isLate?: true;
  actionView: ViewId;
  entityId?: string;
  /** The document that the firm asks for, when that is the work. */
  documentRequestId?: string;
  /** The card with which the user himself was given this work. */
  cardId?: string;
  /** That of an invoice. */
  cycle?: InvoiceCycle;
  /** What a deadline is about. */
  period?: string;
  actionRequired: "invio" | "registrazione" | "validazione" | "integrazione" | "controllo";
  endsBy?: CaseEnd;
}

export interface DossierChecklistItem {
  label: string;
  status: "critical" | "warning" | "ok";
  detail: string;
}

/** How a client stands, and how much of his work is open. */
export interface ClientDossier extends CompanyItem {
  /** From 0 to 100, where all is in order. */
  score: number;
  tone: "red" | "amber" | "green";
  riskReasons: string[];
  checklist: DossierChecklistItem[];
  missingSetup: string[];
  nextDeadline?: Pick<FiscalDeadline, "id" | "title" | "dueDate">;

  invoices: number;
  passiveInvoices: number;
  cashDocuments: number;
  movements: number;
  vatRegisters: number;
  revenue: number;
  costs: number;
  margin: number;

  redCases: number;
  yellowCases: number;
  reviews: number;
  urgentReviews: number;
  openDeadlines: number;
  overdueDeadlines: number;
  /** Due from today on within so many days. */
  due7: number;
  due30: number;
  openRequests: number;
  openClosures: number;
  workItems: number;
  openCards: number;
  /** All that waits to be done: work items, cards, requests and closure tasks. */
  openTasks: number;
  highPriorityTasks: number;
  unpostedInvoices: number;
  cashRisks: number;
  sdiAlerts: number;
  pecAlerts: number;
  interventionCount: number;
}

export interface StudioQueries {
  "work.today": Request<CompanySelection | undefined, WorkQueue>;
  "studio.deadlines": Request<undefined, FiscalDeadline[]>;
  "studio.reviewDocuments": Request<undefined, StudioReviewDocument[]>;
  "studio.notes": Request<CompanySelection | undefined, ProfessionalNote[]>;
  "studio.documentRequests": Request<CompanySelection | undefined, StudioDocumentRequest[]>;
  "studio.closureTasks": Request<PeriodSelection | undefined, StudioClosureTask[]>;
  "studio.closureSummaries": Request<PeriodSelection | undefined, StudioClosureSummary[]>;
  "studio.normativeRadar": Request<CompanySelection | undefined, NormativeRadarImpact[]>;
  "studio.aging": Request<CompanySelection | undefined, CompanyAging[]>;
  "studio.bankReconciliation": Request<CompanySelection | undefined, BankReconciliationItem[]>;
  "studio.f24Workflows": Request<CompanySelection | undefined, F24OperationalItem[]>;
  "studio.teamWorkload": Request<CompanySelection | undefined, TeamWorkloadRow[]>;
  "studio.clientReports": Request<CompanySelection | undefined, StudioClientReport[]>;
  "studio.cases": Request<CompanySelection | undefined, ProfessionalCase[]>;
  "studio.dossiers": Request<CompanySelection | undefined, ClientDossier[]>;
}

export interface StudioCommands {
  "studio.recordAudit": Request<
    {
      action: string;
      entityType?: string;
      entityId?: string;
      previousValue?: string;
      newValue?: string;
      notes?: string;
    } & CompanySelection,
    { auditEventId: string }
  >;
  "studio.upsertNote": Request<
    Pick<ProfessionalNote, "category" | "visibility" | "status" | "title" | "content"> & {
      id?: string;
    } & CompanySelection,
    ProfessionalNote
  >;
  "studio.upsertDeadline": Request<
    Pick<
      ManualFiscalDeadline,
      "type" | "title" | "period" | "dueDate" | "amount" | "status" | "detail" | "actionView" | "requestedRole"
    > & { id?: string } & CompanySelection,
    ManualFiscalDeadline
  >;
  "studio.updateDeadlineStatus": Request<{ deadlineId: string; status: FiscalDeadlineStatus }, ManualFiscalDeadline>;
  "studio.upsertDocumentRequest": Request<
    Pick<StudioDocumentRequest, "title" | "description" | "category" | "priority" | "visibility"> &
      Partial<
        Pick<
          StudioDocumentRequest,
          "id" | "status" | "dueDate" | "assignedUserId" | "linkedEntityType" | "linkedEntityId" | "responseNote"
        >
      > &
      FileAttachment &
      CompanySelection,
    StudioDocumentRequest
  >;
  "studio.updateDocumentRequestStatus": Request<
    {
      requestId: string;
      status: DocumentRequestStatus;
      responseNote?: string;
      /** The file that was looked at, "" for one of an older request. Another one is not judged by it. */
      fileId?: string;
    },
    StudioDocumentRequest
  >;
  "studio.generateClosureChecklist": Request<PeriodSelection, StudioClosureTask[]>;
  "studio.updateClosureTaskStatus": Request<{ taskId: string; status: ClosureTaskStatus }, StudioClosureTask>;
  "studio.finalizeClosure": Request<{ period: string; declaration: boolean } & CompanySelection, StudioClosureSummary>;
  "studio.reopenClosure": Request<{ period: string; reason: string } & CompanySelection, StudioWorkflowRecord>;
  "studio.acknowledgeNormativeRadar": Request<{ impactId: string; status: NormativeRadarStatus }, NormativeRadarImpact>;
  "studio.exportClientReport": Request<PeriodSelection, { path: string; report: StudioClientReport }>;
  "studio.confirmF24Payment": Request<
    { itemId: string; paidAt?: string; protocol?: string; note?: string },
    F24OperationalItem
  >;
  /** Says from which day on the firm answers for a client's deadlines. */
  "studio.followSince": Request<{ companyId: string; since: string }, void>;
  "studio.confirmReconciliation": Request<
    { invoiceId: string; cashDocumentIds: string[]; amount: number; note?: string },
    BankMatch
  >;
  "studio.confirmReconciliationBatch": Request<
    { allocations: { invoiceId: string; cashDocumentId: string; amount: number }[]; note?: string },
    BankMatch[]
  >;
}
