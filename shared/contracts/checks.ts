import type { CompanyItem, CompanySelection, Request } from "./request";

export type AuditDomain =
  "contabilita" | "iva" | "fatturapa" | "pec" | "studio" | "controllo" | "bilancio" | "conservazione" | "ai";

export interface AuditCounts {
  ok: number;
  warning: number;
  critical: number;
}

export interface AuditIssue extends CompanyItem {
  /** The same in every report, for as long as the same is found. */
  id: string;
  domain: AuditDomain;
  severity: "critical" | "warning";
  title: string;
  detail: string;
  impact: string;
  action: string;
  /** The kind of record that the issue points at: of several the first, else the company itself. */
  entityType: "company" | "movement" | "invoice" | "vat" | "cash" | "pec" | "balance" | "ai";
  entityId: string;
}

export interface DataAuditReport {
  generatedAt: string;
  /** 100 when nothing is found, never below 0. */
  score: number;
  totals: AuditCounts;
  domains: Record<AuditDomain, AuditCounts>;
  issues: AuditIssue[];
}

export interface ChecksQueries {
  "audit.report": Request<CompanySelection | undefined, DataAuditReport>;
}
