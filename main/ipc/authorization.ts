import { sessionHasPermission } from "../../shared/authorization";
import type { AreaModule, CommandName, QueryName, Scope } from "../../shared/contracts";

/** One request, or every command that begins with a text ending in a point. */
type CommandPattern = CommandName | `${string}.`;

/** What a command asks for, the first rule that fits. Of several permissions one suffices. */
const commandPermissions: [CommandPattern[], ...permissions: string[]][] = [
  [["company.upsert"], "security:manage"],
  [["user."], "platform:manage"],
  [["customer.create", "product.upsert"], "invoice:manage"],
  [["invoice.postAccounting"], "accounting:manage"],
  [["invoice.exportXml", "invoice.exportPdf"], "reports:read"],
  [["invoice.validate"], "invoice:review", "invoice:manage"],
  [["invoice.importXml", "invoice.importPassiveXml"], "accounting:manage", "invoice:manage"],
  [["invoice.sendSdi"], "sdi:manage"],
  [["invoice."], "invoice:manage"],
  [["cash."], "cash:manage"],
  [["accounting.", "vat."], "accounting:manage"],
  [["reminder.create"], "invoice:manage", "reports:read"],
  [["conservation."], "security:manage"],
  [["balance."], "accounting:manage"],
  [["ravvedimento.exportPdf"], "reports:read"],
  [["ravvedimento.createF24"], "accounting:manage"],
  [["management.", "classification."], "automation:manage"],
  [
    ["studio.recordAudit", "studio.upsertNote", "studio.upsertDocumentRequest", "studio.upsertDeadline"],
    "reports:read",
  ],
  [["studio."], "accounting:manage"],
  [["kanban."], "reports:read"],
  [["support.updateTicket", "support.toggleChecklist", "support.requestAccess"], "support:manage"],
  [["file."], "reports:read"],
  [["sdi."], "sdi:manage"],
  [["pec."], "sdi:manage", "invoice:manage"],
  [["security."], "security:manage"],
];

/** The area a command belongs to, the first rule that fits. */
const commandModules: [CommandPattern[], AreaModule][] = [
  [["invoice.sendSdi"], "sdi"],
  [["invoice.postAccounting"], "contabilita"],
  [["invoice.", "reminder.create"], "fatture"],
  [["sdi."], "sdi"],
  [["pec."], "pec"],
  [["management.", "classification."], "controllo"],
  [["vat.", "ravvedimento."], "iva"],
  [["balance."], "bilancio"],
  [["cash."], "cash"],
  [["accounting."], "contabilita"],
  [["studio."], "studio"],
  [["ai."], "ai"],
];

const platformQueries: QueryName[] = ["permissions.list"];

const securityQueries: QueryName[] = [
  "security.status",
  "security.events",
  "conservation.settings",
  "conservation.submissions",
];

const queriesOfModule: Partial<Record<AreaModule, QueryName[]>> = {
  fatture: [
    "dashboard.get",
    "work.today",
    "audit.report",
    "catalogs.fiscal",
    "products.list",
    "customers.list",
    "invoices.list",
    "invoice.detail",
    "invoice.xmlPreview",
    "reminders.list",
  ],
  sdi: ["sdi.provider", "sdi.logs"],
  pec: ["pec.settings", "pec.messages"],
  controllo: ["management.series", "management.items", "classification.rules", "classification.suggestions"],
  iva: ["vat.registers", "vat.liquidations", "accounting.ravvedimentoHistory"],
  bilancio: ["balance.current", "balance.calculated"],
  contabilita: [
    "accounts.list",
    "accounting.causes",
    "accounting.costCenters",
    "accounting.movements",
    "accounting.fixedAssets",
  ],
  cash: ["cash.documents"],
  studio: [
    "studio.deadlines",
    "studio.reviewDocuments",
    "studio.notes",
    "studio.documentRequests",
    "studio.closureTasks",
    "studio.closureSummaries",
    "studio.normativeRadar",
    "studio.aging",
    "studio.bankReconciliation",
    "studio.f24Workflows",
    "studio.teamWorkload",
    "studio.clientReports",
  ],
  ai: ["ai.messages", "ai.settings"],
};

const moduleOfQuery = new Map<string, string>(
  Object.entries(queriesOfModule).flatMap(([module, names]) => names.map((name) => [name, module] as const)),
);

/** Refuses a query that the session's rights do not reach. */
export function authorizeQuery(session: Scope, name: string): void {
  if (session.scope === "platform") return;
  if (includes(platformQueries, name)) {
    throw new Error(
      "Permesso insufficiente. Usa un account Super Admin oppure chiedi all'amministratore di verificare il ruolo assegnato.",
    );
  }
  requirePermission(session, queryPermission(name));
  requireModule(session, moduleOfQuery.get(name));
}

/** Refuses a command that the session's rights do not reach. */
export function authorizeCommand(session: Scope, name: string): void {
  if (session.scope === "platform") return;
  requirePermission(session, commandPermission(name));
  requireModule(session, commandModule(name));
}

function queryPermission(name: string): string[] {
  return includes(securityQueries, name) ? ["security:manage"] : [];
}

function commandPermission(name: string): string[] {
  const [, ...permissions] = commandPermissions.find(([patterns]) => fits(patterns, name)) ?? [];
  return permissions;
}

function commandModule(name: string): string | undefined {
  return commandModules.find(([patterns]) => fits(patterns, name))?.[1];
}

/** Whether a session holds one of the permissions; none asked for suits everybody. */
function hasRequiredPermission(session: Scope, permissions: string[]): boolean {
  return permissions.length === 0 || permissions.some((permission) => sessionHasPermission(session, permission));
}

function fits(patterns: CommandPattern[], name: string): boolean {
  return patterns.some((pattern) => (pattern.endsWith(".") ? name.startsWith(pattern) : name === pattern));
}

function includes(names: readonly string[], name: string): boolean {
  return names.includes(name);
}

function requirePermission(session: Scope, permissions: string[]): void {
  if (hasRequiredPermission(session, permissions)) return;
  throw new Error("Permesso insufficiente. Chiedi all'amministratore di verificare i permessi del tuo ruolo.");
}

function requireModule(session: Scope, module: string | undefined): void {
  if (!module || includes(session.enabledModules, module)) return;
  throw new Error(`Permesso insufficiente. L'area "${module}" non e abilitata per il tuo ruolo.`);
}
