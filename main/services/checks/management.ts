/*
 * Looks for cost and revenue items that lack a classification or have a negative amount, then
 * compares invoiced sales with all known costs. An item can give both findings, the comparison
 * gives at most one. They all point to the company, so only the description in the detail tells
 * one item from another.
 */
import { invoiceAccountingSign, isEconomicallyRelevantInvoice } from "../../../shared/amounts";
import type { InvoiceCycle } from "../../../shared/contracts";
import { sumMoney } from "../../../shared/money";
import type { Check, Finding } from "./check";

/** Whether management control can be relied on. */
export const checkManagement: Check = ({ costRevenueItems, invoices }, company) => {
  const entity = { entityType: "company", entityId: company.id } as const;
  const findings: Finding[] = [];
  for (const { accountCode, category, description, amount } of costRevenueItems) {
    // A category made only of spaces counts as missing.
    if (!accountCode || !category?.trim()) {
      findings.push({
        severity: "warning",
        title: "Voce gestionale incompleta",
        detail: `La voce ${description} non ha conto o categoria completi.`,
        impact: "Conto economico e marginalita per centro possono perdere precisione.",
        action: "Classifica conto, categoria e centro costo/ricavo.",
        ...entity,
      });
    }
    if (amount < 0) {
      findings.push({
        severity: "critical",
        title: "Importo gestionale negativo",
        detail: `La voce ${description} ha importo negativo.`,
        impact: "Margine e budget possono essere invertiti.",
        action: "Usa tipo costo/ricavo corretto e importo positivo.",
        ...entity,
      });
    }
  }
  // Net amount of one cycle, each invoice taken with its accounting sign: 1000 with sign 1 and 200
  // with sign -1 give 800.
  const invoiced = (cycle: InvoiceCycle) =>
    sumMoney(
      invoices.filter((invoice) => invoice.cycle === cycle && isEconomicallyRelevantInvoice(invoice)),
      (invoice) => invoice.imponibile * invoiceAccountingSign(invoice),
    );
  const costs = costRevenueItems.filter(({ type }) => type === "costo");
  // Costs count as missing only if both sources come to zero: a single cost item of 10 is enough
  // to silence the warning.
  if (invoiced("attiva") > 0 && invoiced("passiva") === 0 && sumMoney(costs, ({ amount }) => amount) === 0) {
    findings.push({
      severity: "warning",
      title: "Costi non caricati",
      detail: "Sono presenti ricavi ma non risultano costi da passive o prima nota gestionale.",
      impact: "Il margine puo essere sovrastimato.",
      action: "Importa fatture passive e documenti prima nota.",
      ...entity,
    });
  }
  return findings;
};
