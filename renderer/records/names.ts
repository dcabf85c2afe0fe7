/** The views of the page. A view is offered once its area has registered it. */
export const viewIds = [
  "platform",
  "dashboard",
  "tasks",
  "studio",
  "companies",
  "counterparties",
  "invoices",
  "cash",
  "accounting",
  "management",
  "automation",
  "vat",
  "balance",
  "sdi",
  "pec",
  "ai",
  "support",
  "updates",
  "security",
] as const;

/**
 * Derived from the array above: `as const` keeps the literal type of its entries, so indexing by
 * `number` gives the union of the listed strings instead of plain `string`. A view added to or
 * taken out of the array changes this type too, and typed code that still names a removed one no
 * longer compiles.
 */
export type ViewId = (typeof viewIds)[number];

/**
 * Exists only at compile time: unlike `viewIds` it has no array behind it, so nothing here can
 * check a string at run time.
 */
export type ModalName =
  | "invoice"
  | "customer"
  | "product"
  | "importXml"
  | "company"
  | "platformUser"
  | "movement"
  | "settlement"
  | "reminder"
  | "cashDocument"
  | "managementItem"
  | "budgetPlan"
  | "profitLossItem"
  | "ravvedimento"
  | "accountingCause"
  | "costCenter"
  | "deductibilityRule"
  | "fixedAsset"
  | "kanbanBoard"
  | "kanbanCard"
  | "operationsCenter"
  | "fiscalDeadline"
  | "reconciliation"
  | "documentRequest"
  | "professionalNote"
  | "detail";

/** The kinds of record that open in the detail modal. */
export type DetailKind =
  | "professional-case"
  | "studio-deadline"
  | "studio-review"
  | "radar-impact"
  | "document-request"
  | "client-anomalies"
  | "professional-note"
  | "platform-role"
  | "verification-package"
  | "invoice-document"
  | "pec-message"
  | "platform-user"
  | "movement"
  | "fixed-asset"
  | "cash-document"
  | "kanban-card"
  | "management-item"
  | "management-origin"
  | "month"
  | "balance-line"
  | "pl-line"
  | "vat-entry"
  | "management-kpi"
  | "management-summary"
  | "security-event";
