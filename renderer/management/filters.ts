/*
 * Draws the filter panel of the management analysis and turns each choice made in it into a change
 * of appState. The panel reads the rows and the current choices; going the other way, the data
 * attribute of a control leads to an entry of the table of changes, whose result is merged into
 * appState. After that the app data is loaded again if the year moved, and the choice is recorded
 * in the audit. A reset takes the same steps with a fresh management state.
 */
import { monthNames } from "../../shared/dates";
import { remembered } from "../../shared/remember";
import { activeStudioCompanyId } from "../records/active-client";
import { appState } from "../records/state";
import { managementState } from "../records/state/management";
import { today } from "../records/state/today";
import { loadAppData } from "../shell/loader";
import { recordStudioWorkspaceAudit } from "../shell/navigation";
import type { Control } from "../shell/registry";
import { field, filter, filters, numbered, options, searchBox } from "../ui/components";
import { type Content, html, type Markup } from "../ui/html";
import { buildManagementRows, type Choice, countManagementFilters, type ManagementRow, valuesOf } from "./rows";

// What narrows the analysis, in one line.

const periods = { month: "Mese", quarter: "Trimestre", year: "Anno", custom: "Intervallo" };

/**
 * Apart from "all", the keys are the values that rows carry in their settlement and are compared
 * for equality, so they must stay the same as there. "all" adds no condition.
 */
const settlements = { all: "Tutti gli stati", settled: "Incassato / pagato", open: "Aperto", overdue: "Scaduto" };

/** There may be thousands of names: they are written once for the same rows. */
const choiceOptions = remembered((rows: ManagementRow[], field: Choice, all: string, chosen: string): Markup => {
  // Each value is both key and label. The empty key in front stands for no choice: chosenValues
  // skips an empty value, so it narrows nothing.
  const values = valuesOf(rows, field).map((value): [string, string] => [value, value]);
  return options([["", all], ...values], chosen);
});

/**
 * The first four characters of the date are its year: 2024-03-05 gives 2024, once however many
 * rows share it.
 */
const yearsOf = remembered((rows: ManagementRow[]) => [...new Set(rows.map(({ date }) => date.slice(0, 4)))]);

/** The years of the rows, the present one and the one that is chosen. */
function offeredYears(rows: ManagementRow[]): [string, string][] {
  // The rows may have neither of the two years added here, for instance when there are no rows at
  // all, and the select would then lack an option for the chosen one. String matters: the Set
  // would keep 2025 and "2025" as two entries.
  const years = new Set([...yearsOf(rows), String(today().year), String(appState.managementYear)]);
  return [...years].sort().map((year) => [year, year]);
}

export function renderManagementFilterPanel(): Markup {
  // These are the rows before filtering. With the filtered ones, choosing a cost centre would
  // leave that centre alone in its own list.
  const rows = buildManagementRows();
  const isCustom = appState.managementPeriodPreset === "custom";
  // Placed in one of two spots, never both, so its id stays unique: beside the period, or among
  // the further fields when the period is custom. There the two dates choose the rows, while the
  // year still chooses the budget.
  const year = html`<select id="management-year" data-management-year>${options(offeredYears(rows), appState.managementYear)}</select>`;
  return filters({
    id: "management-filters",
    label: "Filtri costi e ricavi",
    fields: html`
      ${filter("Periodo", html`<select id="management-period" data-management-period>${options(periods, appState.managementPeriodPreset)}</select>`, "named")}
      ${isCustom ? renderDays() : filter("Anno", year, "named")}
      ${renderPartOfYear()}
      ${searchBox("Prodotto / servizio", html`id="management-product" data-management-product value="${appState.managementProductQuery}"`, "Cerca descrizione o codice")}`,
    more: html`
      ${field({ label: "Centro di costo" }, html`<select name="center" data-management-center>${choiceOptions(rows, "costCenterCode", "Tutti i centri", appState.managementCostCenterCode)}</select>`)}
      ${field({ label: "Commessa" }, html`<select name="project" data-management-project>${choiceOptions(rows, "projectCode", "Tutte le commesse", appState.managementProjectCode)}</select>`)}
      ${field({ label: "Cliente / fornitore" }, html`<select name="party" data-management-party>${choiceOptions(rows, "partyName", "Tutti i soggetti", appState.managementPartyId)}</select>`)}
      ${field({ label: "Categoria" }, html`<select name="category" data-management-category>${choiceOptions(rows, "category", "Tutte le categorie", appState.managementCategory)}</select>`)}
      ${field({ label: "Conto contabile" }, html`<select name="account" data-management-account>${choiceOptions(rows, "accountCode", "Tutti i conti", appState.managementAccountCode)}</select>`)}
      ${field({ label: "Incasso / pagamento" }, html`<select name="settlement" data-management-settlement>${options(settlements, appState.managementSettlement)}</select>`)}
      ${isCustom && field({ label: "Anno del budget" }, year)}`,
    active: countManagementFilters(),
    end: html`<button type="button" class="button small" data-action="reset-management-filters">Reset filtri</button>`,
  });
}

/**
 * Takes the place of the year when the period is custom. An emptied input is stored as an empty
 * string, which resolveManagementPeriod replaces with a bound of the year.
 */
function renderDays(): Markup {
  const { managementFromDate, managementToDate } = appState;
  return html`
    ${filter("Dal", html`<input type="date" id="management-from" value="${managementFromDate}" data-management-from>`)}
    ${filter("Al", html`<input type="date" id="management-to" value="${managementToDate}" data-management-to>`)}`;
}

/**
 * For a whole year or a custom period there is no part to choose, and the result is false, which
 * Content allows.
 */
function renderPartOfYear(): Content {
  const { managementPeriodPreset: preset, managementMonth: month, managementQuarter: quarter } = appState;
  if (preset === "month") {
    return filter(
      "Mese",
      html`<select id="management-month" data-management-month>${options(numbered(monthNames), month)}</select>`,
      "named",
    );
  }
  return (
    preset === "quarter" &&
    filter(
      "Trimestre",
      html`<select id="management-quarter" data-management-quarter>${options(numbered(["Q1", "Q2", "Q3", "Q4"]), quarter)}</select>`,
      "named",
    )
  );
}

// Choosing

type Change = (value: string) => Partial<typeof appState>;

/**
 * The keys are the attributes that the panel writes on its inputs, so a new filter needs the same
 * name in both places. Values arrive as text: year, month and quarter become numbers because the
 * period is calculated from them, and a product query of spaces alone becomes empty. The two casts
 * rely on the selects offering just the keys of periods and settlements.
 */
const changes = {
  "data-management-period": (preset) => ({ managementPeriodPreset: preset as typeof appState.managementPeriodPreset }),
  "data-management-year": (year) => ({ managementYear: Number(year) }),
  "data-management-month": (month) => ({ managementMonth: Number(month) }),
  "data-management-quarter": (quarter) => ({ managementQuarter: Number(quarter) }),
  "data-management-from": (managementFromDate) => ({ managementFromDate }),
  "data-management-to": (managementToDate) => ({ managementToDate }),
  "data-management-center": (managementCostCenterCode) => ({ managementCostCenterCode }),
  "data-management-project": (managementProjectCode) => ({ managementProjectCode }),
  "data-management-party": (managementPartyId) => ({ managementPartyId }),
  "data-management-product": (query) => ({ managementProductQuery: query.trim() }),
  "data-management-category": (managementCategory) => ({ managementCategory }),
  "data-management-account": (managementAccountCode) => ({ managementAccountCode }),
  "data-management-settlement": (state) => ({ managementSettlement: state as typeof appState.managementSettlement }),
} satisfies Record<`data-${string}`, Change>;

/** What a professional looks for in a client's figures leaves a trace. */
function choose(attribute: string, change: Change): Control {
  return {
    change: (value) => {
      // Read before the assignment: afterwards appState holds the new year, and loadBudgetAfter
      // would find no difference.
      const { managementYear } = appState;
      Object.assign(appState, change(value));
      loadBudgetAfter(managementYear);
      // Not awaited, so the choice doesn't wait for the audit. The value is recorded as it
      // arrived, before any trimming or conversion.
      void recordStudioWorkspaceAudit("managementFiltersChanged", activeStudioCompanyId(), `[${attribute}]`, value);
    },
  };
}

/**
 * Built from the table, so that an entry added there gets the same loading and audit as the
 * others.
 */
export const managementFilterControls: Record<`data-${string}`, Control> = Object.fromEntries(
  Object.entries(changes).map(([attribute, change]) => [attribute, choose(attribute, change)]),
);

/** The budget that is loaded is that of one year. */
function loadBudgetAfter(previousYear: number): void {
  // The other filters work on rows that are already loaded. Going from 2024 to 2025 loads again,
  // going from one month to another doesn't. The load isn't awaited, so the view may be drawn
  // before the new budget arrives.
  if (appState.managementYear !== previousYear) void loadAppData({ sync: false, silent: true });
}

export function resetManagementFilters(): void {
  // The tab isn't a filter: it is kept so that a reset leaves the user where they are.
  const { managementTab, managementYear } = appState;
  // In Object.assign the later source wins, so the kept tab must come after the fresh state.
  Object.assign(appState, managementState(today()), { managementTab });
  loadBudgetAfter(managementYear);
  void recordStudioWorkspaceAudit("managementFiltersReset", activeStudioCompanyId());
}
