/*
 * Records from which day the firm follows a company's deadlines. Access and date are checked
 * before the company is looked up; then the day is stored on the company and an audit entry tells
 * of it.
 */
import type { Commands, Scope, Snapshot } from "../../../shared/contracts";
import { isValidIsoDate, localToday } from "../../../shared/dates";
import { formatDate } from "../../../shared/format";
import { assertStudioWorkflowAccess } from "../common/access";
import { appendOperationalAudit } from "../common/audit";
import { primaryCompany } from "../common/company-scope";

/** What was due before the firm took a client on is somebody else's: his company's form says so too. */
export function followSince(
  draft: Snapshot,
  scope: Scope,
  { companyId, since }: Commands["studio.followSince"]["payload"],
): void {
  assertStudioWorkflowAccess(scope);
  // Today itself is accepted. The format is checked first because the comparison works on text.
  if (!isValidIsoDate(since) || since > localToday()) {
    throw new Error("Indica da quale giorno, non futuro, lo Studio segue le scadenze del cliente.");
  }
  const company = primaryCompany(draft, scope, companyId);
  company.clientSince = since;
  const told = `Scadenze seguite dal ${formatDate(since)}.`;
  appendOperationalAudit(draft, scope, "studio.followedSince", company.id, "company", company.id, told);
}
