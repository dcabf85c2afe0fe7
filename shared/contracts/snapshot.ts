/*
 * Describes everything an installation stores as one typed document, split into lists of records
 * and single settings objects. `Snapshot` joins the two halves, and the key types are derived from
 * them, so renaming a property changes the accepted names too. The two constant arrays repeat
 * those names as runtime values, because interfaces leave nothing to loop over once the program
 * runs. The compiler rejects a name in them that is no property, but it doesn't notice a property
 * that they leave out: whoever adds a collection or a settings object must add its name by hand.
 */
import type { AccountingCause, AccountingMovement, CostCenter, FixedAsset, LedgerAccount } from "./accounting";
import type { AiMessage, AiSettings } from "./assistant";
import type { BalanceReport } from "./balance";
import type { CashLedgerDocument } from "./cash";
import type { ConservationSettings, ConservationSubmission } from "./conservation";
import type { ClassificationRule, Invoice, SdiLogEntry, SdiProviderSettings } from "./invoicing";
import type { KanbanCard } from "./kanban";
import type { ManagementItem, ManagementSeriesPoint } from "./management";
import type { PaymentReminder, PecMailboxSettings, PecMessage } from "./pec";
import type { Company, Counterparty, Product } from "./registries";
import type { SecurityEvent, SecuritySettings } from "./security";
import type {
  BankMatch,
  ManualFiscalDeadline,
  ProfessionalNote,
  StudioClientReport,
  StudioClosureTask,
  StudioDocumentRequest,
  StudioWorkflowRecord,
} from "./studio";
import type { SupportChecklistItem, SupportKnowledgeArticle, SupportMessage, SupportTicket } from "./support";
import type { RavvedimentoCalculation } from "./taxes";
import type { LegalDocument, Permission, Role, UserAccount } from "./users";
import type { VatLiquidation, VatRegisterEntry } from "./vat";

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
  /**
   * These points have no `id`, so code that finds records of any collection by `id` needs another
   * key here: company, year and month, of which the first two may be absent.
   */
  managementSeries: ManagementSeriesPoint[];
  balanceReports: BalanceReport[];
  vatRegisters: VatRegisterEntry[];
  vatLiquidations: VatLiquidation[];
  /**
   * Holds only deadlines entered by hand; a `FiscalDeadline` with source "calcolata" or
   * "calendario" has no collection here.
   */
  manualFiscalDeadlines: ManualFiscalDeadline[];
  permissions: Permission[];
  roles: Role[];
  users: UserAccount[];
  classificationRules: ClassificationRule[];
  /**
   * A list despite its name, since each record belongs to a company. The stored record may hold
   * `password`, which has to be taken out before a mailbox goes into an answer.
   */
  pecMailboxSettings: PecMailboxSettings[];
  pecMessages: PecMessage[];
  legalDocuments: LegalDocument[];
  sdiLogs: SdiLogEntry[];
  paymentReminders: PaymentReminder[];
  conservationSettings: ConservationSettings[];
  conservationSubmissions: ConservationSubmission[];
  aiMessages: AiMessage[];
  professionalNotes: ProfessionalNote[];
  /**
   * Comments, attachments and history are nested in each card, so replacing a card replaces them
   * as well.
   */
  kanbanCards: KanbanCard[];
  supportTickets: SupportTicket[];
  supportMessages: SupportMessage[];
  supportChecklistItems: SupportChecklistItem[];
  supportKnowledgeArticles: SupportKnowledgeArticle[];
  studioDocumentRequests: StudioDocumentRequest[];
  studioClosureTasks: StudioClosureTask[];
  studioClientReports: StudioClientReport[];
  studioWorkflowRecords: StudioWorkflowRecord[];
  /** Archives know them by this name. */
  studioSettlements: BankMatch[];
  /** Newest first. */
  securityEvents: SecurityEvent[];
}

/**
 * One object each instead of a list, with no `id` to look up: code that walks the collections
 * can't treat these the same way.
 */
export interface SnapshotSettings {
  sdiProviderSettings: SdiProviderSettings;
  aiSettings: AiSettings;
  securitySettings: SecuritySettings;
}

/** All data of an installation: one document. */
export interface Snapshot extends SnapshotCollections, SnapshotSettings {}

/**
 * A union of the property names, such as "companies" | "customers"; `Snapshot[CollectionKey]` is
 * therefore always an array.
 */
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

/**
 * `as const` keeps the literal names, which a plain `string[]` would lose, and `satisfies` checks
 * them without widening the type.
 */
export const settingsKeys = [
  "sdiProviderSettings",
  "aiSettings",
  "securitySettings",
] as const satisfies readonly SettingsKey[];
