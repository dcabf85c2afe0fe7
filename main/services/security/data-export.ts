/*
 * Collects what one user may take out of the archive and writes it as a JSON file in the exports
 * folder. The platform gets the whole snapshot after `withoutCredentials`; for anybody else
 * `seenBy` goes through the collections and applies the rule that `rules` holds for each, by
 * company or by asking a query in the user's name. The export is marked in the store after the
 * file has been written, so a failed write leaves no mark.
 */
import { canSeeStudioPrivate } from "../../../shared/authorization";
import {
  type CollectionKey,
  collectionKeys,
  type Queries,
  type QueryName,
  type Scope,
  type Snapshot,
  type SnapshotCollections,
} from "../../../shared/contracts";
import { documentText } from "../../storage/document-text";
import type { AppServices } from "../app-services";
import { markExported } from "../common/audit";
import { canAccessCompany, scopedByCompany } from "../common/company-scope";
import { timestampForFile, writeExport } from "../common/files";
import { sanitizeConservationSettings } from "../conservation/settings";
import { sanitizePecSettings } from "../pec/mailbox";
import { blanked } from "../users/users";

/** Asks one of the application's queries in the place of the user. */
type Ask = <Name extends QueryName>(
  data: Snapshot,
  name: Name,
  payload?: Queries[Name]["payload"],
) => Queries[Name]["result"];

/** Writes what the user may see as readable JSON, without credentials. */
export async function exportSecurityData({ store }: AppServices, scope: Scope, ask: Ask): Promise<{ path: string }> {
  const data = await store.load();
  // The order of the spreads matters: the filtered collections come second and replace the full
  // ones. What is no collection, such as `securitySettings`, passes through unfiltered.
  const exported = scope.scope === "platform" ? withoutCredentials(data) : { ...data, ...seenBy(data, scope, ask) };
  const fileName = `telvara-export-${timestampForFile()}.json`;
  const path = await writeExport(store.getBaseDir(), scope, [], fileName, documentText(exported));
  await store.mutate(markExported);
  return { path };
}

/**
 * The spread hands on whatever isn't named here as it is, so a further collection with credentials
 * needs its own line.
 */
function withoutCredentials(data: Snapshot): Snapshot {
  return {
    ...data,
    users: data.users.map(blanked),
    pecMailboxSettings: data.pecMailboxSettings.map(sanitizePecSettings),
    conservationSettings: data.conservationSettings.map(sanitizeConservationSettings),
  };
}

/**
 * The records of the user's companies; with "firm" only for whoever keeps their books; with "shared" also those that
 * serve all companies; or what queries answer.
 */
type Rule = "company" | "firm" | "shared" | ((ask: Asked, data: Snapshot) => object[]);
/**
 * `Ask` with the snapshot already filled in by `seenBy`, so that a rule names only the query and
 * its payload.
 */
type Asked = <Name extends QueryName>(name: Name, payload?: Queries[Name]["payload"]) => Queries[Name]["result"];

/**
 * What a user takes with him of each collection. Where belonging to his company is not enough to see a record, the query
 * answers that shows it to him on the page.
 */
const rules: Record<CollectionKey, Rule> = {
  // The table is a `Record` over `CollectionKey`: a new collection doesn't compile until it has a
  // rule here.
  companies: (ask) => ask("companies.list"),
  customers: "company",
  products: "company",
  invoices: "company",
  accounts: "shared",
  accountingCauses: "shared",
  costCenters: "company",
  movements: "company",
  fixedAssets: "company",
  ravvedimentoCalculations: "company",
  cashLedgerDocuments: "company",
  costRevenueItems: "company",
  managementSeries: "company",
  balanceReports: "company",
  vatRegisters: "company",
  vatLiquidations: "company",
  manualFiscalDeadlines: "company",
  permissions: "shared",
  roles: "shared",
  users: (ask) => ask("users.list"),
  classificationRules: "company",
  // The query gives the records their form, the stored list only decides which of them are kept.
  pecMailboxSettings: (ask, data) => saved(data.pecMailboxSettings, ask("pec.settings")),
  pecMessages: (ask) => ask("pec.messages"),
  legalDocuments: "shared",
  sdiLogs: (ask) => ask("sdi.logs"),
  paymentReminders: "company",
  conservationSettings: (ask, data) => saved(data.conservationSettings, ask("conservation.settings")),
  conservationSubmissions: "company",
  aiMessages: (ask) => ask("ai.messages"),
  professionalNotes: (ask) => ask("studio.notes"),
  kanbanCards: (ask) => ask("kanban.cards"),
  supportTickets: (ask) => ask("support.tickets"),
  // Messages are asked ticket by ticket, so those of a ticket that `support.tickets` doesn't
  // return are left out.
  supportMessages: (ask) => ask("support.tickets").flatMap(({ id }) => ask("support.messages", { ticketId: id })),
  supportChecklistItems: (ask) =>
    ask("support.tickets").flatMap(({ id }) => ask("support.checklist", { ticketId: id })),
  supportKnowledgeArticles: "shared",
  studioDocumentRequests: (ask) => ask("studio.documentRequests"),
  studioClosureTasks: (ask) => ask("studio.closureTasks"),
  studioClientReports: (ask) => ask("studio.clientReports"),
  studioWorkflowRecords: "firm",
  studioSettlements: "company",
  securityEvents: (ask) => ask("security.events"),
};

/** Settings that nobody has saved are shown as well. */
function saved<Settings extends { companyId: string }>(stored: Settings[], shown: Settings[]): Settings[] {
  // With settings shown for companies A and B but stored for A alone, only the shown record of A
  // remains.
  return shown.filter(({ companyId }) => stored.some((settings) => settings.companyId === companyId));
}

function seenBy(data: Snapshot, scope: Scope, ask: Ask): SnapshotCollections {
  const asked: Asked = (name, payload) => ask(data, name, payload);
  const seen = collectionKeys.map((key) => {
    const rule = rules[key];
    const records = data[key] as { companyId?: string }[];
    // An empty list, not a missing key: without the key, the full collection would survive the
    // spread in `exportSecurityData`.
    if (rule === "firm" && !canSeeStudioPrivate(scope)) return [key, []];
    if (rule === "company" || rule === "firm") return [key, scopedByCompany(data, records, scope)];
    // A record may lack a `companyId`; `canAccessCompany` then decides on undefined.
    if (rule === "shared") return [key, records.filter(({ companyId }) => canAccessCompany(scope, companyId))];
    return [key, rule(asked, data)];
  });
  return Object.fromEntries(seen);
}
