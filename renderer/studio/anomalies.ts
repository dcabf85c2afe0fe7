/*
 * Builds the detail panel with one client's anomalies, taken from the audit report in appState. It
 * runs no checks itself: each issue becomes an item with its domain and title, an explanation
 * followed by the remedy, and a pill for its severity.
 */
import type { AuditDomain } from "../../shared/contracts";
import { companyDisplayName } from "../records/labels";
import { appState } from "../records/state";
import type { Detail } from "../shell/registry";
import { emptyState, items, pill } from "../ui/components";
import { html } from "../ui/html";

/**
 * The names shown before each title. The Record type requires one for every AuditDomain, so a new
 * domain does not compile until it is named here.
 */
const domains: Record<AuditDomain, string> = {
  contabilita: "Contabilita",
  iva: "IVA",
  fatturapa: "FatturaPA",
  pec: "PEC",
  studio: "Studio",
  controllo: "Controllo di gestione",
  bilancio: "Bilancio",
  conservazione: "Conservazione",
  ai: "Assistente",
};

/** What is missing or wrong in a client's data, and what to do about it. */
export function renderAnomalies(companyId: string): Detail {
  // The report can hold issues of several companies, so only those of the one asked for are kept,
  // in the report's order.
  const issues = (appState.auditReport?.issues ?? []).filter((issue) => issue.companyId === companyId);
  // Only "critical" gets the red pill; any other severity reads as something to verify.
  return {
    title: `Anomalie - ${companyDisplayName(companyId)}`,
    body: html`${items(
      "Anomalie",
      issues.map(({ id, domain, severity, title, detail, action }) => ({
        key: id,
        title: `${domains[domain]}: ${title}`,
        note: `${detail} ${action}`,
        end: severity === "critical" ? pill("red", "critica") : pill("amber", "da verificare"),
      })),
      emptyState({ title: "Nessuna anomalia.", text: "I controlli automatici non hanno trovato nulla da correggere." }),
    )}`,
  };
}
