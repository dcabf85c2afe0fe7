import type { CompanyItem, CompanySelection, Request } from "./request";

export type AuditDomain =
  "contabilita" | "iva" | "fatturapa" | "pec" | "studio" | "controllo" | "bilancio" | "conservazione" | "ai";

export interface AuditCounts {
  ok: number;
  warning: number;
  critical: number;
}

export interface AuditIssue extends CompanyItem {
  id: string;
  domain: AuditDomain;
  severity: "critical" | "warning";
  title: string;
  detail: string;
  impact: string;
  action: string;
  entityType: string;
  entityId: string;
}

export interface DataAuditReport {
  generatedAt: string;
  score: number;
  totals: AuditCounts;
  domains: Record<AuditDomain, AuditCounts>;
  issues: AuditIssue[];
}

export interface ChecksQueries {
  "audit.report": Request<CompanySelection | undefined, DataAuditReport>;
}
