/*
 * Adds up the key figures of the companies in reach for one shared month.
 * calculateDashboardFromData first asks each company for its latest month of activity, takes the
 * latest of these as the period, then has figuresOfMonth work out every company for it and sums
 * the results. getDashboard narrows the scope to the selected company before that.
 */
import { isEconomicallyRelevantInvoice } from "../../../shared/amounts";
import type { CompanySelection, DashboardFigures, Scope, Snapshot } from "../../../shared/contracts";
import { latest, monthLabel, todayUtc } from "../../../shared/dates";
import { hasOpenRefusal, isFlatRateInvoice, isRejected, isRevenue } from "../../../shared/invoices";
import { resultAsBooked } from "../../../shared/management";
import { roundMoney, sumMoney } from "../../../shared/money";
import { vatLeft } from "../../../shared/vat";
import { latestActivityMonth } from "../common/activity";
import { type Reach, scopedCompanyIds, scopeForCompanySelection } from "../common/company-scope";
import { type Books, bookCollections, companyFigures } from "../common/figures";
import { invoicesAtWork } from "../common/judged-documents";
import { computeEbitda, resultOfMonth } from "../management/management";
import { vatPeriodOf } from "../taxes/periods";

export function getDashboard(data: Snapshot, scope: Scope, { companyId }: CompanySelection): DashboardFigures {
  return calculateDashboardFromData(data, scopeForCompanySelection(data, scope, companyId));
}

/**
 * Invoices that aren't economically relevant are filtered out first, so a draft alone doesn't move
 * the dashboard on to its month.
 */
const latestMonth = companyFigures(["invoices", "costRevenueItems"], ({ invoices, costRevenueItems }) =>
  latestActivityMonth(invoices.filter(isEconomicallyRelevantInvoice), costRevenueItems),
);

/**
 * The period is the year and month that an issueDate starts with. It limits revenues, costs, VAT
 * and drafts, while openInvoices and sdiAlerts count over all months.
 */
const figuresOfMonth = companyFigures(bookCollections, (data, companyId, period: string) => {
  const { companies, invoices } = data;
  const { revenues, costs } = resultOfMonth(data, companyId, period);
  const drafts = invoices.filter(
    (invoice) =>
      invoice.issueDate.startsWith(period) &&
      isRevenue(invoice) &&
      !isEconomicallyRelevantInvoice(invoice) &&
      !isRejected(invoice),
  );
  // A company without a record gives an empty object, and so zero for both.
  const { toPay = 0, remainingCredit = 0 } = companies[0] ? vatPeriodOf(data, companies[0], period) : {};
  return {
    revenueMonth: revenues,
    costMonth: costs,
    draftRevenue: sumMoney(drafts, (invoice) => resultAsBooked(invoice, isFlatRateInvoice(companies[0], invoice))),
    toPay,
    remainingCredit,
    openInvoices: invoices.filter((invoice) => invoice.state !== "archiviata").length,
    sdiAlerts: invoicesAtWork(invoices, data.professionalNotes).filter(
      (invoice) => hasOpenRefusal(invoice) || invoice.sdiState === "in_coda",
    ).length,
  };
});

/** How the companies of a scope stand in their last month of activity. */
export function calculateDashboardFromData(data: Books, reach: Reach): DashboardFigures {
  const companyIds = scopedCompanyIds(data, reach);
  // A company without any activity adds no month, in place of an undefined one.
  const months = companyIds.flatMap((companyId) => latestMonth(data, companyId) ?? []);
  // If one company was last active in March and another in May, both are shown for May. With no
  // activity at all the current UTC month is taken, its date cut to the first seven characters.
  const period = latest(months) ?? todayUtc().slice(0, 7);
  const companies = companyIds.map((companyId) => figuresOfMonth(data, companyId, period));
  const total = (figure: keyof (typeof companies)[number]) => sumMoney(companies, (company) => company[figure]);
  const [revenueMonth, costMonth] = [total("revenueMonth"), total("costMonth")];
  return {
    period,
    periodLabel: monthLabel(period),
    revenueMonth,
    costMonth,
    draftRevenue: total("draftRevenue"),
    // Nobody pays his VAT with the credit of another company.
    vatPayable: vatLeft({ toPay: total("toPay"), remainingCredit: total("remainingCredit") }),
    openInvoices: total("openInvoices"),
    sdiAlerts: total("sdiAlerts"),
    grossMargin: roundMoney(revenueMonth - costMonth),
    ebitda: computeEbitda(data, reach),
  };
}
