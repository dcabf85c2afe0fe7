import { invoiceAccountingSign, isEconomicallyRelevantInvoice } from "../../../shared/amounts";
import type { CompanySelection, DashboardFigures, Invoice, Scope, Snapshot } from "../../../shared/contracts";
import { monthLabel } from "../../../shared/dates";
import { roundMoney, sumMoney } from "../../../shared/money";
import { vatTotals } from "../../../shared/vat";
import { latestActivityMonth } from "../common/activity";
import { scopedByCompany, scopedInvoices, scopeForCompanySelection } from "../common/company-scope";
import { rememberedFigures } from "../common/figures";
import { computeManagementSeries } from "../management/management";
import { computeVatRegisters } from "../vat/registers";

export function getDashboard(data: Snapshot, scope: Scope, { companyId }: CompanySelection): DashboardFigures {
  return calculateDashboardFromData(data, scopeForCompanySelection(data, scope, companyId));
}

/** How the companies of a scope stand in their last month of activity. */
export const calculateDashboardFromData = rememberedFigures((data, reach): DashboardFigures => {
  const invoices = scopedInvoices(data, reach);
  const items = scopedByCompany(data, data.costRevenueItems, reach);
  const relevant = invoices.filter(isEconomicallyRelevantInvoice);
  const period = latestActivityMonth(relevant, items) ?? new Date().toISOString().slice(0, 7);

  const ofMonth = invoices.filter((invoice) => invoice.issueDate.startsWith(period));
  const taxable = (fits: (invoice: Invoice) => boolean) =>
    sumMoney(ofMonth.filter(fits), (invoice) => invoice.imponibile * invoiceAccountingSign(invoice));
  const revenueMonth = taxable((invoice) => invoice.cycle === "attiva" && isEconomicallyRelevantInvoice(invoice));
  const purchases = taxable((invoice) => invoice.cycle === "passiva" && isEconomicallyRelevantInvoice(invoice));
  const costs = items.filter((item) => item.type === "costo" && item.date.startsWith(period));
  const costMonth = roundMoney(sumMoney(costs, (item) => item.amount) + purchases);

  return {
    period,
    periodLabel: monthLabel(period),
    revenueMonth,
    costMonth,
    draftRevenue: taxable((invoice) => invoice.cycle === "attiva" && !isEconomicallyRelevantInvoice(invoice)),
    vatPayable: vatTotals(computeVatRegisters(data, reach).filter((entry) => entry.date.startsWith(period))).balance,
    openInvoices: invoices.filter((invoice) => invoice.state !== "archiviata").length,
    sdiAlerts: invoices.filter((invoice) => invoice.sdiState === "scartata" || invoice.sdiState === "in_coda").length,
    grossMargin: roundMoney(revenueMonth - costMonth),
    ebitda: sumMoney(computeManagementSeries(data, reach), (point) => point.margin),
  };
});
