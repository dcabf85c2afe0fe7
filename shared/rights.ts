/*
 * Decides who may send each guarded request and, when a session may not, says what it lacks. The
 * table of rights gives every request name either a word for a whole group of users or a
 * requirement made of an area, a permission or both. A check looks up the name there, compares the
 * entry with the scope, permissions and enabled modules of the session, and answers with the unmet
 * part, or with nothing when the way is free. Correcting a purchase invoice is judged apart from
 * the table, because it also depends on whether the books already hold something of it. The
 * functions change nothing and can be called in any order.
 */
import { sessionHasPermission } from "./authorization";
import type { AreaModule, CommandName, PermissionCode, QueryName, Scope } from "./contracts";

/** Requests about the session itself, which ask for no right, and about a file, whose right is that of its list. */
type SessionRequest =
  | "sync.refresh"
  | "file.content"
  | "auth.firstPasswordFile"
  | "auth.hasCentralServer"
  | "auth.login"
  | "auth.logout"
  | "auth.changePassword"
  | "legal.accept"
  | "support.createPreloginTicket";

/**
 * Built by exclusion, so a name added to the queries or commands counts as guarded from the start
 * and must get an entry in the table below. A name moves out of the table only by being written
 * into the session requests above. If it is misspelled there, it excludes nothing, and the table
 * still demands the real name.
 */
export type GuardedRequest = Exclude<QueryName | CommandName, SessionRequest>;

/** Whoever is signed in, the platform's administrators alone, or who holds what the request asks for. */
type Right = "everyone" | "platform" | Requirement;

/**
 * Both parts are optional, and where both are given both must hold: "invoice.sendSdi" needs the
 * area "sdi" open and the permission "sdi:manage". With only one of them, as in "company.upsert",
 * the other is not looked at, and an empty object would let every session through. The same shape
 * serves as the answer of missingRight, which then fills in only the part that failed.
 */
interface Requirement {
  /** The area that must be open to the user. */
  area?: AreaModule;
  /** What his roles must grant him; of several permissions one suffices. */
  permission?: PermissionCode | PermissionCode[];
}

/**
 * Who may send which request. One that is not listed does not compile. The platform's administrators may send all of
 * them; what a user reaches of a company's data is decided by the services. The main process refuses the rest, and the
 * page doesn't ask for it.
 */
export const rights: Record<GuardedRequest, Right> = {
  // Accounts
  "users.list": "everyone",
  "roles.list": "everyone",
  "permissions.list": "platform",
  "legal.documents": "everyone",
  "user.upsert": { permission: "platform:manage" },
  "user.setActive": { permission: "platform:manage" },
  "user.resetPassword": { permission: "platform:manage" },
  "user.delete": { permission: "platform:manage" },

  // Registries
  "companies.list": "everyone",
  "products.list": { area: "fatture" },
  "customers.list": { area: "fatture" },
  "company.upsert": { permission: "security:manage" },
  "customer.create": { permission: "invoice:manage" },
  "product.upsert": { permission: "invoice:manage" },

  // Invoicing
  "catalogs.fiscal": { area: "fatture" },
  "invoices.list": { area: "fatture" },
  "invoices.newest": { area: "fatture" },
  "invoice.detail": { area: "fatture" },
  "invoice.xmlPreview": { area: "fatture" },
  "classification.rules": { area: "controllo" },
  "classification.suggestions": { area: "controllo" },
  "sdi.provider": { area: "sdi" },
  "sdi.logs": { area: "sdi" },
  "invoice.create": { area: "fatture", permission: "invoice:manage" },
  "invoice.importDoubts": { area: "fatture", permission: ["accounting:manage", "invoice:manage"] },
  "invoice.setDeductibleVat": { area: "fatture", permission: ["accounting:manage", "invoice:manage"] },
  "invoice.withdraw": { area: "fatture", permission: ["accounting:manage", "invoice:manage"] },
  "invoice.linkNote": { area: "fatture", permission: ["accounting:manage", "invoice:manage"] },
  "invoice.importXml": { area: "fatture", permission: ["accounting:manage", "invoice:manage"] },
  "invoice.importPassiveXml": { area: "fatture", permission: ["accounting:manage", "invoice:manage"] },
  "invoice.validate": { area: "fatture", permission: ["invoice:review", "invoice:manage"] },
  "invoice.issue": { area: "fatture", permission: "invoice:manage" },
  "invoice.generateXml": { area: "fatture", permission: "invoice:manage" },
  "invoice.exportXml": { area: "fatture", permission: "reports:read" },
  "invoice.exportPdf": { area: "fatture", permission: "reports:read" },
  "invoice.sendSdi": { area: "sdi", permission: "sdi:manage" },
  "classification.upsertRule": { area: "controllo", permission: "automation:manage" },
  "classification.applyInvoice": { area: "controllo", permission: "automation:manage" },
  "sdi.updateProvider": { area: "sdi", permission: "sdi:manage" },

  // PEC
  "invoice.recordOutcome": { area: "sdi", permission: "sdi:manage" },
  "pec.settings": { area: "pec" },
  "pec.messages": { area: "pec" },
  "reminders.list": { area: "fatture" },
  "pec.updateSettings": { area: "pec", permission: ["sdi:manage", "invoice:manage"] },
  "pec.testConnection": { area: "pec", permission: ["sdi:manage", "invoice:manage"] },
  "pec.syncMessages": { area: "pec", permission: ["sdi:manage", "invoice:manage"] },
  "reminder.create": { area: "fatture", permission: ["invoice:manage", "reports:read"] },

  // Conservation
  "conservation.settings": { permission: "security:manage" },
  "conservation.submissions": { permission: "security:manage" },
  "conservation.updateSettings": { permission: "security:manage" },
  "conservation.testConnection": { permission: "security:manage" },
  "conservation.submitInvoice": { permission: "security:manage" },

  // Accounting
  "invoices.settled": { area: "fatture" },
  "accounts.list": { area: "contabilita" },
  "accounting.causes": { area: "contabilita" },
  "accounting.costCenters": { area: "contabilita" },
  "accounting.movements": { area: "contabilita" },
  "accounting.fixedAssets": { area: "contabilita" },
  "invoice.postAccounting": { area: "contabilita", permission: "accounting:manage" },
  "accounting.createMovement": { area: "contabilita", permission: "accounting:manage" },
  "accounting.updateMovement": { area: "contabilita", permission: "accounting:manage" },
  "accounting.reverseMovement": { area: "contabilita", permission: "accounting:manage" },
  "accounting.settleInvoice": { area: "contabilita", permission: "accounting:manage" },
  "accounting.exportJournal": { area: "contabilita", permission: "accounting:manage" },
  "accounting.exportJournalPdf": { area: "contabilita", permission: "accounting:manage" },
  "accounting.exportLedger": { area: "contabilita", permission: "accounting:manage" },
  "accounting.upsertCause": { area: "contabilita", permission: "accounting:manage" },
  "accounting.upsertCostCenter": { area: "contabilita", permission: "accounting:manage" },
  "accounting.upsertDeductibilityRule": { area: "contabilita", permission: "accounting:manage" },
  "accounting.upsertFixedAsset": { area: "contabilita", permission: "accounting:manage" },
  "accounting.postDepreciation": { area: "contabilita", permission: "accounting:manage" },

  // Cash
  "cash.documents": { area: "cash" },
  "cash.createDocument": { area: "cash", permission: "cash:manage" },
  "cash.payDocument": { area: "cash", permission: "cash:manage" },
  "cash.reverseDocument": { area: "cash", permission: "cash:manage" },
  "cash.completeF24": { area: "cash", permission: "cash:manage" },

  // Management
  "management.series": { area: "controllo" },
  "management.items": { area: "controllo" },
  "management.assetCosts": { area: "controllo" },
  "management.upsertItem": { area: "controllo", permission: "automation:manage" },
  "management.saveBudget": { area: "controllo", permission: "automation:manage" },

  // VAT
  "accounting.ravvedimentoHistory": { area: "iva" },
  "vat.registers": { area: "iva" },
  "vat.liquidations": { area: "iva" },
  "vat.periods": { area: "iva" },
  "vat.generateLiquidation": { area: "iva", permission: "accounting:manage" },
  "vat.exportRegisters": { area: "iva", permission: "accounting:manage" },
  "vat.exportRegistersPdf": { area: "iva", permission: "accounting:manage" },
  "vat.closeLiquidation": { area: "iva", permission: "accounting:manage" },
  "vat.reopenLiquidation": { area: "iva", permission: "accounting:manage" },
  "vat.confirmOpeningCredit": { area: "iva", permission: ["accounting:manage", "cash:manage"] },
  "ravvedimento.exportPdf": { area: "iva", permission: "reports:read" },
  "ravvedimento.createF24": { area: "iva", permission: "accounting:manage" },

  // Balance
  "balance.current": { area: "bilancio" },
  "balance.calculated": { area: "bilancio" },
  "balance.saveClosing": { area: "bilancio", permission: "accounting:manage" },
  "balance.exportReport": { area: "bilancio", permission: "accounting:manage" },

  // Dashboard
  "dashboard.get": { area: "fatture" },

  // Checks
  "audit.report": { area: "fatture" },

  // Studio
  "work.today": { area: "fatture" },
  "studio.deadlines": { area: "studio" },
  "studio.reviewDocuments": { area: "studio" },
  "studio.notes": { area: "studio" },
  "studio.documentRequests": { area: "studio" },
  "studio.closureTasks": { area: "studio" },
  "studio.closureSummaries": { area: "studio" },
  "studio.normativeRadar": { area: "studio" },
  "studio.aging": { area: "studio" },
  "studio.bankReconciliation": { area: "studio" },
  "studio.f24Workflows": { area: "studio" },
  // The form of an F24 asks for them.
  "studio.openTaxes": { area: "cash" },
  "studio.teamWorkload": { area: "studio" },
  "studio.clientReports": { area: "studio" },
  "studio.cases": { area: "studio" },
  "studio.dossiers": { area: "studio" },
  "studio.recordAudit": { area: "studio", permission: "reports:read" },
  "studio.upsertNote": { area: "studio", permission: "reports:read" },
  "studio.upsertDeadline": { area: "studio", permission: "reports:read" },
  "studio.followSince": { area: "studio", permission: "accounting:manage" },
  "studio.updateDeadlineStatus": { area: "studio", permission: "accounting:manage" },
  "studio.upsertDocumentRequest": { area: "studio", permission: "reports:read" },
  "studio.updateDocumentRequestStatus": { area: "studio", permission: "accounting:manage" },
  "studio.generateClosureChecklist": { area: "studio", permission: "accounting:manage" },
  "studio.updateClosureTaskStatus": { area: "studio", permission: "accounting:manage" },
  "studio.finalizeClosure": { area: "studio", permission: "accounting:manage" },
  "studio.reopenClosure": { area: "studio", permission: "accounting:manage" },
  "studio.acknowledgeNormativeRadar": { area: "studio", permission: "accounting:manage" },
  "studio.exportClientReport": { area: "studio", permission: "accounting:manage" },
  "studio.confirmF24Payment": { area: "studio", permission: "accounting:manage" },
  "studio.confirmReconciliation": { area: "studio", permission: "accounting:manage" },
  "studio.confirmReconciliationBatch": { area: "studio", permission: "accounting:manage" },

  // Activity board
  "kanban.cards": "everyone",
  "kanban.upsertCard": { permission: "reports:read" },
  "kanban.moveCard": { permission: "reports:read" },
  "kanban.takeCard": { permission: "reports:read" },
  "kanban.deleteCard": { permission: "reports:read" },

  // Assistant
  "ai.messages": { area: "ai" },
  "ai.settings": { area: "ai" },
  "ai.ask": { area: "ai" },
  "ai.clear": { area: "ai" },

  // Support desk
  "support.tickets": "everyone",
  "support.messages": "everyone",
  "support.checklist": "everyone",
  "support.knowledge": "everyone",
  "support.createTicket": "everyone",
  "support.addMessage": "everyone",
  "support.updateTicket": { permission: "support:manage" },
  "support.toggleChecklist": { permission: "support:manage" },
  "support.requestAccess": { permission: "support:manage" },
  "support.updateAccessGrant": "everyone",
  "support.markRead": "everyone",

  // Updates
  "app.updateStatus": "everyone",
  "app.checkUpdates": "everyone",
  "app.installUpdate": "everyone",

  // Security
  "security.status": { permission: "security:manage" },
  "security.events": { permission: "security:manage" },
  "security.createBackup": { permission: "security:manage" },
  "security.exportData": { permission: "security:manage" },
  "security.updateSettings": { permission: "security:manage" },
  "file.openExport": { permission: "reports:read" },
  "file.showExportInFolder": { permission: "reports:read" },
};

/** Whoever enters the invoices that a company receives may correct one until the books hold something of it. */
export function mayCorrectPurchase(session: Scope | undefined, isInBooks: boolean): boolean {
  // The order of the two rights matters less than the condition on the second: "accounting:manage"
  // is enough in either state of the books, while "invoice:manage" counts only as long as
  // isInBooks is false. Someone who holds just "invoice:manage" gets true for an invoice outside
  // the books and false once isInBooks is true. The invoice itself is not seen here, so the caller
  // must work out that flag from its present state.
  return (
    sessionHasPermission(session, "accounting:manage") ||
    (!isInBooks && sessionHasPermission(session, "invoice:manage"))
  );
}

/** What keeps a session from sending a request; nothing when it may. */
export function missingRight(session: Scope, name: GuardedRequest): "platform" | Requirement | undefined {
  // The type of the name is what guarantees an entry. Requests about the session, such as
  // "auth.login", have none, so they must be told apart before this is called, and a name that
  // comes in as plain text has to be checked first.
  const right = rights[name];
  // Scope is tested before the entry is read any further, so a platform session passes whatever
  // the table says, and its enabled modules play no part. Undefined means that the request may be
  // sent. Callers must therefore read any other result as a refusal, the reverse of a function
  // that answers whether something is allowed.
  if (session.scope === "platform" || right === "everyone") return undefined;
  // Platform sessions have already returned, so whoever gets here with this entry is refused: a
  // company's user who sends "permissions.list" receives the word "platform". No area or
  // permission could be named that would help him. This return also leaves only the object form of
  // a right for the lines below.
  if (right === "platform") return right;
  // An entry without a permission, such as "products.list", gets an empty list here, which stands
  // for no permission asked. The area stays undefined where none is named.
  const { area, permission = [] } = right;
  // Brings both ways of writing a permission to one list: "invoice:manage" becomes a list of one,
  // a list of two stays a list of two, and the empty default stays empty.
  const permissions = [permission].flat();
  // The test of the length is needed because some() gives false on an empty list, which would
  // refuse every request that asks for an area alone. One permission held out of several is
  // enough: "invoice.validate" passes with "invoice:review" or "invoice:manage". The answer
  // carries the permission as the table writes it, a single code or a list, so readers must handle
  // both. Someone who lacks the area as well hears only of the permission.
  if (permissions.length > 0 && !permissions.some((code) => sessionHasPermission(session, code))) return { permission };
  // Reached only when no permission is asked or one is held. With "accounting:manage" but without
  // "iva" among the enabled modules, "vat.exportRegisters" gives { area: "iva" }; with the module
  // enabled it gives undefined. An entry that names no area ends here as allowed.
  return area && !session.enabledModules.includes(area) ? { area } : undefined;
}
