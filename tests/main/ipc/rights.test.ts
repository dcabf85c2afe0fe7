/*
 * Checks which built-in roles may send which requests. The table `sentBy` pairs a space-separated
 * list of role names with the requests open to exactly those roles. The first test builds one
 * session per role, puts each key of `rights` through `authorize` and compares the roles that get
 * through with the table. The second test sends the same request names through a session of
 * platform scope and expects no refusal. The sessions hold no state that changes, so the order of
 * the tests doesn't matter.
 */
import { expect, test } from "vitest";
import { authorize } from "../../../main/ipc/authorization";
import type { ServedByAreas } from "../../../main/services/registry";
import { createSeedData } from "../../../main/storage/seed";
import { createSessionUser } from "../../../shared/auth";
import type { UserAccount } from "../../../shared/contracts";
import { rights } from "../../../shared/rights";

/** Which of the company's users may send which requests, with the built-in roles. The platform may send all. */
const sentBy: [roles: string, ServedByAreas[]][] = [
  [
    "admin operator accountant studio customer-care customer-care-manager unknown",
    [
      "users.list",
      "roles.list",
      "legal.documents",
      "companies.list",
      "kanban.cards",
      "app.updateStatus",
      "app.checkUpdates",
      "app.installUpdate",
      "support.tickets",
      "support.messages",
      "support.checklist",
      "support.knowledge",
      "support.createTicket",
      "support.addMessage",
      "support.updateAccessGrant",
      "support.markRead",
    ],
  ],
  ["", ["permissions.list", "user.upsert", "user.resetPassword", "user.setActive", "user.delete"]],
  [
    "admin operator accountant studio",
    [
      "customers.list",
      "products.list",
      "catalogs.fiscal",
      "invoices.list",
      "invoices.newest",
      "invoices.settled",
      "invoice.detail",
      "invoice.xmlPreview",
      "invoice.validate",
      "invoice.exportXml",
      "invoice.exportPdf",
      "invoice.importXml",
      "invoice.importPassiveXml",
      "invoice.importDoubts",
      "invoice.withdraw",
      "invoice.setDeductibleVat",
      "invoice.linkNote",
      "reminders.list",
      "reminder.create",
      "dashboard.get",
      "work.today",
      "audit.report",
      "file.openExport",
      "file.showExportInFolder",
      "kanban.upsertCard",
      "kanban.moveCard",
      "kanban.takeCard",
      "kanban.deleteCard",
    ],
  ],
  ["admin operator", ["customer.create", "product.upsert", "invoice.create", "invoice.issue", "invoice.generateXml"]],
  [
    "admin accountant studio",
    [
      "management.series",
      "management.items",
      "management.assetCosts",
      "management.upsertItem",
      "management.saveBudget",
      "classification.rules",
      "classification.suggestions",
      "classification.upsertRule",
      "classification.applyInvoice",
      "cash.documents",
      "cash.createDocument",
      "cash.payDocument",
      "cash.reverseDocument",
      "cash.completeF24",
      "studio.openTaxes",
      "vat.registers",
      "vat.liquidations",
      "vat.periods",
      "vat.confirmOpeningCredit",
      "accounting.ravvedimentoHistory",
      "ravvedimento.exportPdf",
      "balance.current",
      "balance.calculated",
      "ai.messages",
      "ai.settings",
      "ai.ask",
      "ai.clear",
    ],
  ],
  [
    "admin",
    [
      "company.upsert",
      "invoice.sendSdi",
      "invoice.recordOutcome",
      "sdi.provider",
      "sdi.logs",
      "sdi.updateProvider",
      "pec.settings",
      "pec.messages",
      "pec.updateSettings",
      "pec.testConnection",
      "pec.syncMessages",
      "conservation.settings",
      "conservation.submissions",
      "conservation.updateSettings",
      "conservation.testConnection",
      "conservation.submitInvoice",
      "security.status",
      "security.events",
      "security.updateSettings",
      "security.createBackup",
      "security.exportData",
    ],
  ],
  [
    "accountant studio",
    [
      "accounts.list",
      "accounting.causes",
      "accounting.costCenters",
      "accounting.movements",
      "accounting.fixedAssets",
      "accounting.createMovement",
      "accounting.updateMovement",
      "accounting.reverseMovement",
      "accounting.settleInvoice",
      "accounting.upsertCause",
      "accounting.upsertCostCenter",
      "accounting.upsertDeductibilityRule",
      "accounting.upsertFixedAsset",
      "accounting.postDepreciation",
      "accounting.exportJournal",
      "accounting.exportJournalPdf",
      "accounting.exportLedger",
      "invoice.postAccounting",
      "vat.generateLiquidation",
      "vat.closeLiquidation",
      "vat.reopenLiquidation",
      "vat.exportRegisters",
      "vat.exportRegistersPdf",
      "ravvedimento.createF24",
      "balance.saveClosing",
      "balance.exportReport",
    ],
  ],
  [
    "studio",
    [
      "studio.recordAudit",
      "studio.deadlines",
      "studio.upsertDeadline",
      "studio.followSince",
      "studio.updateDeadlineStatus",
      "studio.reviewDocuments",
      "studio.notes",
      "studio.upsertNote",
      "studio.documentRequests",
      "studio.upsertDocumentRequest",
      "studio.updateDocumentRequestStatus",
      "studio.closureTasks",
      "studio.closureSummaries",
      "studio.generateClosureChecklist",
      "studio.updateClosureTaskStatus",
      "studio.finalizeClosure",
      "studio.reopenClosure",
      "studio.normativeRadar",
      "studio.acknowledgeNormativeRadar",
      "studio.aging",
      "studio.bankReconciliation",
      "studio.confirmReconciliation",
      "studio.confirmReconciliationBatch",
      "studio.f24Workflows",
      "studio.confirmF24Payment",
      "studio.teamWorkload",
      "studio.clientReports",
      "studio.exportClientReport",
      "studio.cases",
      "studio.dossiers",
    ],
  ],
  ["customer-care customer-care-manager", ["support.updateTicket", "support.toggleChecklist", "support.requestAccess"]],
];

/**
 * Shared by all sessions here; the role ids built in `session` are handed over together with this
 * data.
 */
const seed = createSeedData();

/**
 * The role name doubles as the id of the account, which lets the first test read the names of the
 * allowed roles straight from the session users.
 */
function session(role: string, scope: UserAccount["scope"] = "company") {
  const account = { id: role, email: "", fullName: "", passwordHash: "", active: true };
  // The account belongs to no company, so a permission found here can't come from a company
  // assignment. For "admin" the one role id is "role-admin".
  return createSessionUser(seed, { ...account, scope, companyIds: [], roleIds: [`role-${role}`] });
}

/**
 * Turns the outcome of `authorize` into a boolean. Whatever it throws counts as a refusal, and its
 * message is not looked at. The call isn't awaited, so a refusal has to be thrown synchronously to
 * be noticed.
 */
function isRefused(user: ReturnType<typeof session>, name: ServedByAreas): boolean {
  try {
    authorize(user, name);
    return false;
  } catch {
    return true;
  }
}

test("every request is open to the roles that need it, and closed to all others", () => {
  // The first row has to name every role that occurs in the table, since a role missing there is
  // never tried. Its order matters too: the allowed names come out in this order, and the other
  // rows must list theirs in the same one, because whole strings are compared.
  const companyUsers = sentBy[0]![0].split(" ").map((role) => session(role));

  // Starting from the keys of `rights` makes the comparison work both ways: a request that has a
  // right but no row in the table fails the test, and so does a row for a request without a right.
  const found = Object.keys(rights).map((name) => {
    const allowed = companyUsers.filter((user) => !isRefused(user, name as ServedByAreas)).map(({ id }) => id);
    // For "invoice.issue" this gives "admin operator". A request that no company role may send
    // gives an empty string, which is why the table has a row with empty roles.
    return [name, allowed.join(" ")];
  });

  // Each row is spread into one pair per request. A request listed in two rows would keep the
  // roles of the later one, so a name belongs in a single row.
  const expected = sentBy.flatMap(([roles, names]) => names.map((name) => [name, roles]));
  // Compared as objects, so neither the order of the rows nor that of `rights` plays a part, and a
  // failure shows the request with both role lists.
  expect(Object.fromEntries(found)).toEqual(Object.fromEntries(expected));
});

test("the platform's administrators may send everything", () => {
  const administrator = session("platform", "platform");
  // Filtering for the refused names, instead of asserting one by one, makes a failure list all of
  // them at once. The names include the user management requests that are closed to the company
  // roles.
  expect(sentBy.flatMap(([, names]) => names).filter((name) => isRefused(administrator, name))).toEqual([]);
});
