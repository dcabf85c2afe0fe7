/*
 * Runs the checks on one company and turns their findings into issues with a domain and a stable
 * id. A request for the report then settles which companies and domains the user may see, filters
 * each company's issues by domain and joins them into one report with counts and a score. The
 * checks themselves know nothing of the user, so visibility must be applied before the issues are
 * counted.
 */
import type {
  AreaModule,
  AuditCounts,
  AuditDomain,
  AuditIssue,
  CompanySelection,
  DataAuditReport,
  Scope,
  Snapshot,
} from "../../../shared/contracts";
import { ascending, groupBy } from "../../../shared/lists";
import { remembered } from "../../../shared/remember";
import { sha256 } from "../../sha256";
import { canManageStudioWorkflow } from "../common/access";
import { scopedCompanyIds, scopeForCompanySelection } from "../common/company-scope";
import { byCompanyName, companyFigures, joined } from "../common/figures";
import { checkAccounting } from "./accounting";
import { checkAssistant } from "./assistant";
import { checkBalance } from "./balance";
import { type Check, checkedCollections, type Finding } from "./check";
import { checkCompanySetup } from "./company-setup";
import { checkConservation } from "./conservation";
import { checkFatturaPa } from "./fatturapa";
import { checkManagement } from "./management";
import { checkPec } from "./pec";
import { checkStudioQueue } from "./studio-queue";
import { checkVat } from "./vat";

/**
 * The order matters within a domain: the sorts below are stable, so issues of equal severity and
 * domain stay in the order of this table. Two checks feed "studio".
 */
const checks: [AuditDomain, Check][] = [
  ["studio", checkCompanySetup],
  ["contabilita", checkAccounting],
  ["iva", checkVat],
  ["fatturapa", checkFatturaPa],
  ["pec", checkPec],
  ["studio", checkStudioQueue],
  ["controllo", checkManagement],
  ["bilancio", checkBalance],
  ["conservazione", checkConservation],
  ["ai", checkAssistant],
];

/**
 * Relies on "critical" coming before "warning" in the alphabet. A further severity would have to
 * fit that order.
 */
const bySeverity = ascending<AuditIssue>(({ severity }) => severity);

/** All that is missing or wrong in the records of one company, what is critical first. */
export const companyIssues = companyFigures(checkedCollections, (data, companyId): AuditIssue[] => {
  const [company] = data.companies;
  if (!company) return [];
  const issues = checks.flatMap(([domain, check]) =>
    check(data, company).map((finding) => ({
      id: issueId(companyId, domain, finding),
      companyId,
      companyName: company.ragioneSociale,
      domain,
      ...finding,
    })),
  );
  // The same mistake in several lines of a document is told once.
  const once = new Map(issues.map((issue) => [issue.id, issue]));
  // The second sort is stable and leaves the domains in order within each severity. Swapping the
  // two would put the domain before the severity.
  return [...once.values()].sort(ascending(({ domain }) => domain)).sort(bySeverity);
});

/** Made of what is found, not of its place: who has dealt with an issue is not told of it again. */
function issueId(companyId: string, domain: AuditDomain, { title, entityType, entityId, detail }: Finding): string {
  // The detail is part of the hash, so a count that goes from 3 to 4 makes a new issue. Severity,
  // impact and action are left out and can be changed without changing the id.
  return `${domain}-${companyId}-${sha256(JSON.stringify([title, entityType, entityId, detail])).slice(0, 16)}`;
}

// Who sees what

/** The domains of the report, with the area that opens each to a client. Those without one are for professionals. */
const domainAreas: Record<AuditDomain, AreaModule | undefined> = {
  contabilita: "contabilita",
  iva: "iva",
  fatturapa: "fatture",
  pec: "pec",
  studio: undefined,
  controllo: "controllo",
  bilancio: "bilancio",
  conservazione: undefined,
  ai: undefined,
};
const domains = Object.keys(domainAreas) as AuditDomain[];

/**
 * Goes from the widest view to the narrowest. A client sees only domains that have an area, and an
 * empty list of modules means no restriction, so all six of those are shown.
 */
function visibleDomains(scope: Scope): AuditDomain[] {
  if (scope.scope === "platform") return domains;
  if (canManageStudioWorkflow(scope)) return domains.filter((domain) => domain !== "ai");
  return domains.filter((domain) => {
    const area = domainAreas[domain];
    return area && (scope.enabledModules.length === 0 || scope.enabledModules.includes(area));
  });
}

/**
 * Takes the domains as joined text because equal texts compare as equal, while two arrays with the
 * same content do not.
 */
const issuesOfDomains = remembered((issues: AuditIssue[], visible: string) =>
  issues.filter(({ domain }) => visible.split(",").includes(domain)),
);

// Report

export function getAuditReport(data: Snapshot, scope: Scope, { companyId }: CompanySelection): DataAuditReport {
  const selected = scopeForCompanySelection(data, scope, companyId);
  const visible = visibleDomains(selected).join();
  return reportOn(scopedCompanyIds(data, selected).map((id) => issuesOfDomains(companyIssues(data, id), visible)));
}

const reportOn = joined((companies: AuditIssue[][]): DataAuditReport => {
  // toSorted and flat both make new arrays, so sorting in place here leaves the lists that were
  // passed in untouched.
  const issues = companies.toSorted(byCompanyName).flat().sort(bySeverity);
  const found = groupBy(issues, ({ domain }) => domain);
  const counts = domains.map((domain): [AuditDomain, AuditCounts] => {
    const inDomain = found.get(domain) ?? [];
    // A domain without issues counts as ok once per company: 3 companies give 3. A single issue in
    // any of them brings it to 0.
    return [domain, countsOf(inDomain, inDomain.length > 0 ? 0 : companies.length)];
  });
  const totals = countsOf(
    issues,
    counts.reduce((sum, [, { ok }]) => sum + ok, 0),
  );
  // Five warnings and two critical issues give 100 - 15 - 24 = 61. The score stops at 0.
  return {
    generatedAt: new Date().toISOString(),
    score: Math.max(0, 100 - 3 * totals.warning - 12 * totals.critical),
    totals,
    domains: Object.fromEntries(counts) as DataAuditReport["domains"],
    issues,
  };
});

function countsOf(issues: AuditIssue[], ok: number): AuditCounts {
  const critical = issues.filter(({ severity }) => severity === "critical").length;
  return { ok, warning: issues.length - critical, critical };
}
