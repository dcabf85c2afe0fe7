/*
 * Keeps a company's cost and revenue items and its budget, and works out what each month earned
 * and cost. Budgets, items, invoices and the journal's asset costs become contributions, one
 * amount for one field of one month, which are added up by company and then joined into points. Of
 * the stored points this computation reads only the budget. Saving an item therefore computes the
 * latest year again and stores it, while saving a budget leaves the stored revenues and costs
 * alone. EBITDA and the result of a single month are read from the same computed series.
 */
import { randomUUID } from "node:crypto";
import { isEconomicallyRelevantInvoice, isVatRelevantInvoice } from "../../../shared/amounts";
import type {
  Commands,
  CompanySelection,
  Invoice,
  ManagementItem,
  ManagementSeriesPoint,
  MonthName,
  Queries,
  Scope,
  Snapshot,
} from "../../../shared/contracts";
import { isBookYear, isValidIsoDate, isValidPeriod, shortMonthNames } from "../../../shared/dates";
import { isFlatRateInvoice, isRevenue } from "../../../shared/invoices";
import { groupBy } from "../../../shared/lists";
import { changesResult, isGeneralCenter, monthNameOf, resultAsBooked } from "../../../shared/management";
import { isAmount, isPositiveAmount, roundMoney, sumMoney } from "../../../shared/money";
import { reading } from "../../storage/draft";
import { assertKnownAccountCodes } from "../common/accounts";
import { latestActivityYear } from "../common/activity";
import { appendOperationalAudit } from "../common/audit";
import {
  companyOfRecord,
  onlyCompany,
  primaryCompanyId,
  putReachedRecord,
  type Reach,
  scopedCompanyIds,
  scopeForCompanySelection,
  selectedByCompany,
} from "../common/company-scope";
import { type Books, companyFigures, joined } from "../common/figures";
import { assetCollections, companyAssetCosts, depreciationCategory } from "./asset-costs";

// Cost and revenue items

export function listManagementItems(data: Snapshot, scope: Scope, { companyId }: CompanySelection): ManagementItem[] {
  return selectedByCompany(data, data.costRevenueItems, scope, companyId);
}

type ItemPayload = Commands["management.upsertItem"]["payload"];

export function upsertManagementItem(draft: Snapshot, scope: Scope, payload: ItemPayload): ManagementItem {
  validateManagementItemPayload(payload);
  const companyId = companyOfRecord(draft, draft.costRevenueItems, scope, payload);
  const item: ManagementItem = {
    id: payload.id || randomUUID(),
    companyId,
    date: payload.date,
    type: payload.type,
    category: payload.category,
    description: payload.description,
    amount: roundMoney(payload.amount),
    customerId: payload.customerId,
    costCenterCode: payload.costCenterCode,
    projectCode: payload.projectCode,
    accountCode: payload.accountCode.trim(),
  };
  assertKnownAccountCodes(draft, [item.accountCode]);

  const stored = putReachedRecord(draft.costRevenueItems, scope, item);
  // The item has to be stored before this, since the series is computed from the draft. Only the
  // latest year is written: an item of 2024 beside invoices of 2026 leaves the stored points of
  // 2024 as they are.
  refreshManagementSeries(draft, companyId);
  return stored;
}

function validateManagementItemPayload(payload: ItemPayload): void {
  if (!payload.date) throw new Error("Data voce gestionale obbligatoria.");
  // An item may also belong to a month as a whole.
  if (!isValidIsoDate(payload.date) && !isValidPeriod(payload.date)) {
    throw new Error("Data voce gestionale non valida. Usa il formato AAAA-MM-GG.");
  }
  if (!payload.category?.trim()) throw new Error("Categoria obbligatoria.");
  if (!payload.description?.trim()) throw new Error("Descrizione obbligatoria.");
  // The type tells a cost from a revenue, so the amount needs no sign.
  if (!isPositiveAmount(payload.amount)) throw new Error("Importo positivo obbligatorio.");
  if (!payload.accountCode?.trim()) throw new Error("Conto obbligatorio.");
}

// Monthly series

export function listManagementSeries(
  data: Snapshot,
  scope: Scope,
  { companyId, year }: NonNullable<Queries["management.series"]["payload"]>,
): ManagementSeriesPoint[] {
  return computeManagementSeries(data, scopeForCompanySelection(data, scope, companyId), year);
}

interface Contribution {
  month: MonthName | undefined;
  to: "revenues" | "directCosts" | "indirectCosts" | "budget";
  amount: number;
}

/**
 * Budgets and asset costs have no say: with a budget for 2027 and the last invoice in 2026, the
 * latest year is 2026.
 */
const latestYear = companyFigures(["invoices", "costRevenueItems"], ({ invoices, costRevenueItems }) =>
  latestActivityYear(invoices.filter(isEconomicallyRelevantInvoice), costRevenueItems),
);

/** What a company's budget, its items and its invoices add to the months of a year. */
const contributions = companyFigures(
  ["companies", "managementSeries", "costRevenueItems", "invoices"],
  ({ companies: [company], managementSeries, costRevenueItems, invoices }, companyId, year: number) => ({
    companyId,
    year,
    budgets: addedUp(managementSeries.filter((point) => countsFor(point, year)).map(budgetContribution)),
    items: addedUp(costRevenueItems.filter(({ date }) => date.startsWith(`${year}`)).map(itemContribution)),
    invoices: addedUp(
      invoices
        .filter((invoice) => isVatRelevantInvoice(invoice) && invoice.issueDate.startsWith(`${year}`))
        .map((invoice) => ({ invoice, flatRate: isFlatRateInvoice(company, invoice) }))
        .filter(({ invoice, flatRate }) => changesResult(invoice, flatRate))
        .map(({ invoice, flatRate }) => invoiceContribution(invoice, flatRate)),
    ),
  }),
);

/** What the journal says of its fixed assets adds to them as well. */
const assetContributions = companyFigures(assetCollections, (data, companyId, year: number) => ({
  companyId,
  year,
  budgets: [],
  items: addedUp(
    companyAssetCosts(data, companyId)
      .filter(({ date }) => date.startsWith(`${year}`))
      .map(itemContribution),
  ),
  invoices: [],
}));

/** One contribution for each month and kind. */
function addedUp(all: Contribution[]): Contribution[] {
  // Revenues of 100, 50 and 25.50 in one month leave one contribution of 175.50. The first of a
  // group lends its month and kind, which the whole group shares.
  const groups = groupBy(all, ({ month, to }) => `${month} ${to}`);
  return [...groups.values()].map((group) => ({ ...group[0]!, amount: sumMoney(group, ({ amount }) => amount) }));
}

const series = joined((companies: ReturnType<typeof contributions>[]): ManagementSeriesPoint[] => {
  // An empty list falls back on the defaults and gives no points. Otherwise the first year holds
  // for all, as computeManagementSeries asks each company for the same one.
  const [{ companyId = "", year = 0 } = {}, ...others] = companies;
  // A company comes twice, once with its contributions and once with its asset costs, so ids are
  // compared rather than counted. Points over several companies carry no companyId.
  const ofOne = others.every((other) => other.companyId === companyId);
  const points = new Map<MonthName, ManagementSeriesPoint>();
  for (const { month, to, amount } of [
    ...companies.flatMap(({ budgets }) => budgets),
    ...companies.flatMap(({ items }) => items),
    ...companies.flatMap(({ invoices }) => invoices),
  ]) {
    if (!month) continue;
    const point = points.get(month) ?? emptyPoint(ofOne ? companyId : undefined, year, month);
    // Amounts are added with their sign: a cost of 1000 from an invoice and -1000 from the
    // purchase of the asset leave 0 if both are the same kind of cost.
    point[to] = roundMoney(point[to] + amount);
    points.set(month, point);
  }
  // The margin waits until all amounts are in: revenues of 1000, direct costs of 300 and indirect
  // costs of 200 give 500. The budget takes no part in it.
  return [...points.values()].map((point) => ({
    ...point,
    margin: roundMoney(point.revenues - point.directCosts - point.indirectCosts),
  }));
});

/** The months of a year with a budget, an item or an invoice, in the order in which these name them first. */
export function computeManagementSeries(data: Books, reach: Reach, requestedYear?: number): ManagementSeriesPoint[] {
  const companyIds = scopedCompanyIds(data, reach);
  // One year holds for all companies: if their latest are 2024 and 2026, both are read for 2026.
  // The leading 0 keeps Math.max from giving -Infinity for an empty list, and a 0 then leads to
  // the current year.
  const latest = Math.max(0, ...companyIds.map((companyId) => latestYear(data, companyId) ?? 0));
  const year = requestedYear ?? (latest || new Date().getFullYear());
  return series([
    ...companyIds.map((companyId) => contributions(data, companyId, year)),
    ...companyIds.map((companyId) => assetContributions(data, companyId, year)),
  ]);
}

/** What a month of a company has brought in and cost, as its series says it: a fixed asset is no cost. */
export function resultOfMonth(data: Books, companyId: string, period: string): { revenues: number; costs: number } {
  // A period such as 2026-03 gives 2026 here; a month without a point counts as zero on both
  // sides.
  const points = computeManagementSeries(data, onlyCompany(companyId), Number(period.slice(0, 4)));
  const point = points.find(({ month }) => month === monthNameOf(period));
  if (!point) return { revenues: 0, costs: 0 };
  return { revenues: point.revenues, costs: roundMoney(point.directCosts + point.indirectCosts) };
}

/** What the latest year has earned before depreciation. */
export function computeEbitda(data: Books, reach: Reach): number {
  const points = computeManagementSeries(data, reach);
  // Depreciation is already among the costs of the series, so adding it to the margin takes it out
  // again: a margin of 500 after 200 of depreciation gives 700. Without points there is no year to
  // match, and the result is 0.
  const depreciation = scopedCompanyIds(data, reach)
    .flatMap((companyId) => companyAssetCosts(data, companyId))
    .filter(({ category, date }) => category === depreciationCategory && date.startsWith(`${points[0]?.year}`));
  return roundMoney(sumMoney(points, ({ margin }) => margin) + sumMoney(depreciation, ({ amount }) => amount));
}

function emptyPoint(companyId: string | undefined, year: number, month: MonthName): ManagementSeriesPoint {
  return { companyId, year, month, revenues: 0, directCosts: 0, indirectCosts: 0, margin: 0, budget: 0 };
}

/** Old points without a year count for any. */
function countsFor(point: ManagementSeriesPoint, year: number): boolean {
  return point.year === undefined || point.year === year;
}

function budgetContribution({ month, budget }: ManagementSeriesPoint): Contribution {
  return { month, to: "budget", amount: budget };
}

function itemContribution({ date, type, costCenterCode, amount }: ManagementItem): Contribution {
  // The cost center only divides costs; a revenue goes to revenues whatever center it names.
  const cost = isGeneralCenter(costCenterCode) ? "indirectCosts" : "directCosts";
  return { month: monthNameOf(date), to: type === "ricavo" ? "revenues" : cost, amount };
}

function invoiceContribution(invoice: Invoice, flatRate: boolean): Contribution {
  // One line on a general center makes the whole invoice an indirect cost: with 100 on such a line
  // and 900 on others, the full 1000 counts there.
  const general = invoice.lines.some(({ costCenterCode }) => isGeneralCenter(costCenterCode));
  const cost = general ? "indirectCosts" : "directCosts";
  return {
    month: monthNameOf(invoice.issueDate),
    to: isRevenue(invoice) ? "revenues" : cost,
    amount: resultAsBooked(invoice, flatRate),
  };
}

/** Writes the series of a company's latest year anew; the budget is read from the points that it replaces. */
export function refreshManagementSeries(draft: Snapshot, companyId: string): void {
  // No year is passed, so the latest one is computed. It is read back from the first point, as the
  // points of one series share their year.
  const series = computeManagementSeries(draft, onlyCompany(companyId));
  replaceSeries(draft, companyId, series[0]?.year ?? new Date().getFullYear(), series);
}

function replaceSeries(draft: Snapshot, companyId: string, year: number, points: ManagementSeriesPoint[]): void {
  // Points without a year go as well: they count for this year too, so their budget would be added
  // to that of the new points.
  const kept = reading(draft.managementSeries).filter(
    (point) => point.companyId !== companyId || !countsFor(point, year),
  );
  draft.managementSeries = [...kept, ...points];
}

// Budget

/** Keeps a year's budget; revenues and costs stay as they were last computed. */
export function saveManagementBudget(
  draft: Snapshot,
  scope: Scope,
  { companyId: requested, year, months }: Commands["management.saveBudget"]["payload"],
): ManagementSeriesPoint[] {
  if (!isBookYear(year)) throw new Error("Anno budget non valido.");
  // Twelve entries that name all twelve months leave no room for a month given twice.
  if (months?.length !== 12 || !shortMonthNames.every((name) => months.some(({ month }) => month === name))) {
    throw new Error("Il budget deve contenere tutti i dodici mesi.");
  }
  if (!months.every(({ budget }) => isAmount(budget))) {
    throw new Error("Gli importi del budget devono essere numeri positivi o zero.");
  }

  const companyId = primaryCompanyId(draft, scope, requested);
  const stored = reading(draft.managementSeries).filter(
    (point) => point.companyId === companyId && countsFor(point, year),
  );
  // The order of the spreads matters: a stored point goes over the empty one and keeps its
  // revenues, costs and margin, then the year and the new budget go over both. The year is set
  // again because an old point may have none.
  const points = months.map(({ month, budget }) => ({
    ...emptyPoint(companyId, year, month),
    ...stored.find((point) => point.month === month),
    year,
    budget: roundMoney(budget),
  }));
  replaceSeries(draft, companyId, year, points);
  appendOperationalAudit(
    draft,
    scope,
    "management.budgetSaved",
    companyId,
    "managementBudget",
    String(year),
    `Budget ${year} aggiornato per 12 mesi.`,
  );
  return points;
}
