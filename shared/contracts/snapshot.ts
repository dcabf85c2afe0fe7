import type {
  AccountingCause,
  AccountingMovement,
  BalanceReport,
  CashLedgerDocument,
  CostCenter,
  FixedAsset,
  LedgerAccount,
  ManagementItem,
  ManagementSeriesPoint,
  RavvedimentoCalculation,
  VatLiquidation,
  VatRegisterEntry,
} from "./accounting";
import type { SupportChecklistItem, SupportKnowledgeArticle, SupportMessage, SupportTicket } from "./administration";
import type { AiMessage, AiSettings } from "./assistant";
import type { LegalDocument, Permission, Role, SecurityEvent, SecuritySettings, UserAccount } from "./core";
import type {
  ClassificationRule,
  Company,
  ConservationSettings,
  ConservationSubmission,
  Counterparty,
  Invoice,
  PaymentReminder,
  PecMailboxSettings,
  PecMessage,
  Product,
  SdiLogEntry,
  SdiProviderSettings,
} from "./invoicing";
import type {
  KanbanCard,
  ManualFiscalDeadline,
  ProfessionalNote,
  StudioClientReport,
  StudioClosureTask,
  StudioDocumentRequest,
  StudioSettlement,
  StudioWorkflowRecord,
} from "./studio";

/** The record collections of an archive. */
export interface SnapshotCollections {
  companies: Company[];
  customers: Counterparty[];
  products: Product[];
  invoices: Invoice[];
  accounts: LedgerAccount[];
  accountingCauses: AccountingCause[];
  costCenters: CostCenter[];
  movements: AccountingMovement[];
  fixedAssets: FixedAsset[];
  ravvedimentoCalculations: RavvedimentoCalculation[];
  cashLedgerDocuments: CashLedgerDocument[];
  costRevenueItems: ManagementItem[];
  managementSeries: ManagementSeriesPoint[];
  balanceReports: BalanceReport[];
  vatRegisters: VatRegisterEntry[];
  vatLiquidations: VatLiquidation[];
  manualFiscalDeadlines: ManualFiscalDeadline[];
  permissions: Permission[];
  roles: Role[];
  users: UserAccount[];
  classificationRules: ClassificationRule[];
  pecMailboxSettings: PecMailboxSettings[];
  pecMessages: PecMessage[];
  legalDocuments: LegalDocument[];
  sdiLogs: SdiLogEntry[];
  paymentReminders: PaymentReminder[];
  conservationSettings: ConservationSettings[];
  conservationSubmissions: ConservationSubmission[];
  aiMessages: AiMessage[];
  professionalNotes: ProfessionalNote[];
  kanbanCards: KanbanCard[];
  supportTickets: SupportTicket[];
  supportMessages: SupportMessage[];
  supportChecklistItems: SupportChecklistItem[];
  supportKnowledgeArticles: SupportKnowledgeArticle[];
  studioDocumentRequests: StudioDocumentRequest[];
  studioClosureTasks: StudioClosureTask[];
  studioClientReports: StudioClientReport[];
  studioWorkflowRecords: StudioWorkflowRecord[];
  studioSettlements: StudioSettlement[];
  /** Newest first. */
  securityEvents: SecurityEvent[];
}

export interface SnapshotSettings {
  sdiProviderSettings: SdiProviderSettings;
  aiSettings: AiSettings;
  securitySettings: SecuritySettings;
}

/** All data of an installation: one document. */
export interface Snapshot extends SnapshotCollections, SnapshotSettings {}

export type CollectionKey = keyof SnapshotCollections;
export type SettingsKey = keyof SnapshotSettings;

/** The collections in the order in which a change package lists them. */
export const collectionKeys = [
  "companies",
  "customers",
  "products",
  "invoices",
  "accounts",
  "accountingCauses",
  "costCenters",
  "movements",
  "fixedAssets",
  "ravvedimentoCalculations",
  "cashLedgerDocuments",
  "costRevenueItems",
  "managementSeries",
  "balanceReports",
  "vatRegisters",
  "vatLiquidations",
  "manualFiscalDeadlines",
  "permissions",
  "roles",
  "users",
  "classificationRules",
  "pecMailboxSettings",
  "pecMessages",
  "legalDocuments",
  "sdiLogs",
  "paymentReminders",
  "conservationSettings",
  "conservationSubmissions",
  "aiMessages",
  "professionalNotes",
  "kanbanCards",
  "supportTickets",
  "supportMessages",
  "supportChecklistItems",
  "supportKnowledgeArticles",
  "studioDocumentRequests",
  "studioClosureTasks",
  "studioClientReports",
  "studioWorkflowRecords",
  "studioSettlements",
  "securityEvents",
] as const satisfies readonly CollectionKey[];

export const settingsKeys = [
  "sdiProviderSettings",
  "aiSettings",
  "securitySettings",
] as const satisfies readonly SettingsKey[];
