import type { Priority } from "../../../../shared/contracts";
import { formatEuro } from "../../../../shared/format";
import { closeSentence } from "../../../../shared/text";
import { vatPeriodMonths } from "../../../../shared/vat";
import type { AiContext } from "../context";
import { countOpenActiveInvoices } from "../figures";

// Lines that several answers share.

const priorityLabels: Record<Priority, string> = { critical: "ROSSO", high: "ALTA", medium: "MEDIA", low: "BASSA" };

export function priorityLabel(priority: Priority): string {
  return priorityLabels[priority];
}

/** The month's figures. */
export function numbersLine({ kpis }: AiContext): string {
  const { revenueMonth, costMonth, grossMargin, vatPayable } = kpis;
  return `Numeri: ricavi ${formatEuro(revenueMonth)}, costi ${formatEuro(costMonth)}, margine ${formatEuro(grossMargin)}, IVA stimata ${formatEuro(vatPayable)}.`;
}

/** A month's figures stand for no other time; only the VAT of whoever pays by quarter is that of all its months. */
export function monthLine({ kpis, companies }: AiContext): string {
  const isQuarterly = [...companies.values()].some((company) => vatPeriodMonths(company, kpis.period).length > 1);
  return `Sono i numeri di un solo mese, ${kpis.periodLabel}${isQuarterly ? "; l'IVA è del trimestre" : ""}.`;
}

export function auditSummaryLine({ auditReport }: AiContext): string {
  const { totals, score, issues } = auditReport;
  const status = totals.critical > 0 ? "critico" : totals.warning > 0 ? "da completare" : "buono";
  const priorities = issues
    .slice(0, 2)
    .map(({ severity, domain, title }) => `${severity.toUpperCase()} ${domain}: ${title}`);
  const summary = `Audit: ${status}, score ${score}/100.`;
  return priorities.length > 0 ? `${summary} Priorita: ${priorities.join("; ")}.` : summary;
}

/** What keeps the figures from being final. */
export function limitsLine(context: AiContext, unclassified: number, received: number): string {
  const open = countOpenActiveInvoices(context.invoices);
  const limits = [
    received === 0 && "fatture passive non caricate",
    open > 0 && `${open} fatture attive non chiuse SDI`,
    unclassified > 0 && `${unclassified} righe senza conto/centro`,
  ].filter(Boolean);
  return limits.length > 0
    ? `Limite: conclusione non definitiva per ${limits.join(", ")}.`
    : closeSentence(`Limite: analisi basata sui dati presenti in Telvara per ${context.companyName}`);
}

/** "Scadenze: ... ; ... ." with the first three, or what is said when there are none. */
export function listLine<Item>(label: string, items: Item[], text: (item: Item) => string, none: string): string {
  return items.length > 0 ? `${label}: ${items.slice(0, 3).map(text).join("; ")}.` : none;
}
