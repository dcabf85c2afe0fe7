/*
 * Turns management rows into the figures that the charts, details and alerts show. Rows come by
 * default from filterManagementRows, are split by type, and are summed into months, indicators,
 * categories and centres. The monthly series is built first and the indicators take their budget
 * from it, so both must rest on the same rows. Functions wrapped in remembered work from their
 * arguments alone, while the exported ones around them read appState and the filters.
 */
import type { ManagementSeriesPoint } from "../../shared/contracts";
import { shortMonthNames } from "../../shared/dates";
import { formatEuro, formatPercentOneDecimal } from "../../shared/format";
import { descending, groupBy, ifAny } from "../../shared/lists";
import { isGeneralCenter, monthNameOf } from "../../shared/management";
import { roundMoney, sumMoney } from "../../shared/money";
import { remembered } from "../../shared/remember";
import { counted } from "../../shared/text";
import { activeCompanyCashDocuments, activeCompanyManagementItems, companyOfBooks } from "../records/active-client";
import { appState } from "../records/state";
import { filterManagementRows, type ManagementRow } from "./rows";

// What the rows add up to.

type Type = ManagementRow["type"];

function amountOf({ amount }: ManagementRow): number {
  return amount;
}

function settledOf({ settled }: ManagementRow): number {
  return settled;
}

function openOf({ open }: ManagementRow): number {
  return open;
}

const ofType = remembered((rows: ManagementRow[], type: Type) => rows.filter((row) => row.type === type));

/** Costs of the general centre serve the whole company; the others belong to what is sold. */
const costsOf = remembered((rows: ManagementRow[]) => {
  const costs = ofType(rows, "costo");
  const indirectCosts = sumMoney(
    costs.filter(({ costCenterCode }) => isGeneralCenter(costCenterCode)),
    amountOf,
  );
  const all = sumMoney(costs, amountOf);
  return { costs: all, directCosts: roundMoney(all - indirectCosts), indirectCosts };
});

/** The months of the chosen year that have rows or a budget. Those of a longer period count together. */
export function buildManagementMonthlySeries(rows = filterManagementRows()): ManagementSeriesPoint[] {
  // The state is read here and handed over as arguments, because the wrapped function must depend
  // on nothing that its arguments don't show.
  return monthlySeries(rows, appState.managementSeries, appState.managementYear, companyOfBooks()?.id);
}

const monthlySeries = remembered(
  (rows: ManagementRow[], stored: ManagementSeriesPoint[], year: number, companyId: string | undefined) => {
    const budgets = new Map(budgetOf(stored, year));
    // monthNameOf has to give the names found in shortMonthNames; a row grouped under another name
    // would drop out at the filter below.
    const months = groupBy(rows, ({ date }) => monthNameOf(date));
    // Starting from the month names gives calendar order whatever the order of the rows. A budget
    // of 0 keeps its month in the series too, since has looks at the key and not at the amount.
    return shortMonthNames
      .filter((month) => months.has(month) || budgets.has(month))
      .map((month): ManagementSeriesPoint => {
        // A month with a budget but no rows gets an empty list, so its revenues, costs and margin
        // come out as 0.
        const own = months.get(month) ?? [];
        const { costs, directCosts, indirectCosts } = costsOf(own);
        const revenues = sumMoney(ofType(own, "ricavo"), amountOf);
        const margin = roundMoney(revenues - costs);
        return {
          companyId,
          year,
          month,
          revenues,
          directCosts,
          indirectCosts,
          margin,
          budget: budgets.get(month) ?? 0,
        };
      });
  },
);

/** Old points without a year count for any; of two for the same month the later one does. */
export function budgetOf(stored: ManagementSeriesPoint[], year: number) {
  // Two points for one month both stay in the result; the later one wins when the caller puts the
  // pairs into a Map.
  return stored
    .filter((point) => (point.year ?? year) === year)
    .map(({ month, budget }): [typeof month, number] => [month, budget]);
}

export type ManagementKpis = ReturnType<typeof computeManagementKpis>;

/** The budget is always that of the whole year. */
export function computeManagementKpis(rows = filterManagementRows(), series = buildManagementMonthlySeries(rows)) {
  // A caller that passes its own series should have built it from these same rows, or budget and
  // margin would describe different selections.
  const { costs, directCosts, indirectCosts } = costsOf(rows);
  const revenues = sumMoney(ofType(rows, "ricavo"), amountOf);
  const margin = roundMoney(revenues - costs);
  const budget = sumMoney(series, (point) => point.budget);
  // Without revenues the share is 0 rather than a division by zero. Revenues of 200 and costs of
  // 150 give a margin of 25 percent and a cost ratio of 75.
  const share = (amount: number) => (revenues === 0 ? 0 : (amount / revenues) * 100);
  return {
    revenues,
    costs,
    directCosts,
    indirectCosts,
    margin,
    budget,
    budgetGap: roundMoney(margin - budget),
    marginPercent: share(margin),
    costRatio: share(costs),
    ...settlementFigures(rows),
  };
}

/** What has been collected and paid, and what is still open, as the open items say it: VAT included. */
const settlementFigures = remembered((rows: ManagementRow[]) => {
  // Sales and costs are kept apart for settled and open amounts, but the overdue figure adds up
  // both types.
  const [sales, costs] = [ofType(rows, "ricavo"), ofType(rows, "costo")];
  return {
    collected: sumMoney(sales, settledOf),
    receivable: sumMoney(sales, openOf),
    paid: sumMoney(costs, settledOf),
    payable: sumMoney(costs, openOf),
    overdue: sumMoney(rows, (row) => row.overdue),
  };
});

type Categorised = Pick<ManagementRow, "category" | "amount">;

export function topManagementCategories(type: Type, count: number): Categorised[] {
  // The cut comes after grouping and sorting, so what falls away is the smallest totals and not
  // the last rows.
  return categoriesOf(ofType(filterManagementRows(), type)).slice(0, count);
}

/** The categories that most money stands in come first. */
export const categoriesOf = remembered((rows: Categorised[]): Categorised[] =>
  [...groupBy(rows, ({ category }) => category)]
    .map(([category, group]) => ({ category, amount: sumMoney(group, ({ amount }) => amount) }))
    .sort(descending(({ amount }) => amount)),
);

/** The code of the centre that a row belongs to, else of its project. */
export function centerOf({ costCenterCode, projectCode }: ManagementRow): string {
  // An empty centre code falls through to the project code, and the result may be empty as well;
  // centersOf then files the row under "Da classificare".
  return costCenterCode || projectCode;
}

/** The six centres and projects that earn or lose most. */
export function buildManagementCentreRows() {
  return centersOf(filterManagementRows()).slice(0, 6);
}

/**
 * Sorted by the size of the margin without its sign: a loss of 900 stands before a gain of 400.
 */
const centersOf = remembered((rows: ManagementRow[]) =>
  [...groupBy(rows, (row) => centerOf(row) || "Da classificare")]
    .map(([center, group]) => {
      const revenues = sumMoney(ofType(group, "ricavo"), amountOf);
      const costs = sumMoney(ofType(group, "costo"), amountOf);
      return { center, revenues, costs, margin: roundMoney(revenues - costs) };
    })
    .sort(descending(({ margin }) => Math.abs(margin))),
);

interface ManagementAlert {
  title: string;
  detail: string;
}

/** What the owner or his accountant should look at. */
export function managementAlerts(
  revenues: number,
  costs: number,
  marginPercent: number,
  budgetGap: number,
  items = activeCompanyManagementItems(),
  cashDocuments = activeCompanyCashDocuments(),
): ManagementAlert[] {
  const withoutCenter = items.filter(({ costCenterCode }) => !costCenterCode);
  // Any risk level other than "verde" counts, so a level added later would be reported too.
  const toReview = cashDocuments.filter(({ risk }) => risk.level !== "verde");
  // With no revenues the margin percentage is 0, which is below 10; without this condition an
  // empty period would be reported as a low margin.
  const earns = revenues > 0;
  // The conditions don't exclude each other. Revenues of 100 and costs of 120 give a margin of -20
  // percent and raise both of the first two alerts.
  const figures: [applies: boolean, title: string, detail: string][] = [
    [
      earns && marginPercent < 10,
      "Margine basso",
      `Margine al ${formatPercentOneDecimal(marginPercent)}, controllare prezzi, costi diretti e centri.`,
    ],
    [
      earns && costs > revenues,
      "Costi sopra i ricavi",
      "Il conto economico gestionale e negativo nel periodo caricato.",
    ],
    [budgetGap < 0, "Sotto budget", `Scostamento margine/budget ${formatEuro(budgetGap)}.`],
  ];
  return [
    ...figures.filter(([applies]) => applies).map(([, title, detail]) => ({ title, detail })),
    ...ifAny(withoutCenter, (count) => ({
      title: "Centri mancanti",
      detail: `${counted(count, "voce", "voci")} senza centro costo/ricavo.`,
    })),
    ...ifAny(toReview, (count) => ({
      title: "Prima nota da verificare",
      detail: `${counted(count, "documento", "documenti")} cassa con semaforo giallo/rosso.`,
    })),
  ];
}
