import { collectionKeys, type Scope, type Snapshot, type SnapshotCollections } from "../../../shared/contracts";
import type { AppServices } from "../app-services";
import { markExported } from "../common/audit";
import { scopedByCompany, scopedCompanyIds, scopedInvoices } from "../common/company-scope";
import { timestampForFile, writeExport } from "../common/files";
import { sanitizeConservationSettings } from "../conservation/settings";
import { sanitizePecSettings } from "../pec/mailbox";
import { blanked, isColleague } from "../users/users";
import { listSecurityEvents } from "./security";

/** Writes what the user may see as readable JSON, without credentials. */
export async function exportSecurityData({ store }: AppServices, scope: Scope): Promise<{ path: string }> {
  const content = JSON.stringify(exportedData(await store.load(), scope), null, 2);
  const path = await writeExport(store.getBaseDir(), [], `telvara-export-${timestampForFile()}.json`, content);
  await store.mutate(markExported);
  return { path };
}

/** The document as a user takes it with him: what he reaches of it, without credentials. */
function exportedData(data: Snapshot, scope: Scope): Snapshot {
  const reached = scope.scope === "platform" ? data : withinReach(data, scope);
  return {
    ...reached,
    users: reached.users.map(blanked),
    pecMailboxSettings: reached.pecMailboxSettings.map(sanitizePecSettings),
    conservationSettings: reached.conservationSettings.map(sanitizeConservationSettings),
  };
}

/** What belongs to the companies of a scope, and what belongs to everybody. */
function withinReach(data: Snapshot, scope: Scope): Snapshot {
  const ofCompanies = Object.fromEntries(
    collectionKeys.map((key) => [key, scopedByCompany(data, data[key] as { companyId?: string }[], scope)]),
  ) as unknown as SnapshotCollections;
  const companyIds = new Set(scopedCompanyIds(data, scope));
  const invoiceIds = new Set(scopedInvoices(data, scope).map((invoice) => invoice.id));

  return {
    ...data,
    ...ofCompanies,
    companies: data.companies.filter((company) => companyIds.has(company.id)),
    users: data.users.filter((user) => isColleague(user, scope)),
    securityEvents: listSecurityEvents(data, scope),
    sdiLogs: data.sdiLogs.filter((entry) => invoiceIds.has(entry.invoiceId)),
    accountingCauses: data.accountingCauses.filter((cause) => !cause.companyId || companyIds.has(cause.companyId)),
    accounts: data.accounts,
    permissions: data.permissions,
    roles: data.roles,
    legalDocuments: data.legalDocuments,
    supportKnowledgeArticles: data.supportKnowledgeArticles,
  };
}
