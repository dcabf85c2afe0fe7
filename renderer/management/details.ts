/*
 * Builds the detail views behind the analysis: a single item, the origin of a row, a month, the
 * summary and the makeup of an indicator. Views of one record or month return undefined when
 * nothing matches the id; the indicator view falls back to a general one. The month, summary and
 * indicator views start from filterManagementRows and compute their figures from those rows, so
 * the figures and the rows listed below them follow the same filters. Buttons and table rows lead
 * on to further details through data-detail and data-id.
 */
import type { ManagementSeriesPoint } from "../../shared/contracts";
import { formatDate, formatEuro } from "../../shared/format";
import { monthNameOf } from "../../shared/management";
import { roundMoney } from "../../shared/money";
import { activeCompanyManagementItems } from "../records/active-client";
import { recordById } from "../records/records";
import type { Detail } from "../shell/registry";
import { type Column, facts, renderInfoField, table } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { buildManagementMonthlySeries, computeManagementKpis, type ManagementKpis } from "./analysis";
import { resolveManagementPeriod } from "./period";
import { managementRowList } from "./row-list";
import { buildManagementRows, filterManagementRows, type ManagementRow } from "./rows";

// What opens from the figures and rows of the analysis.

export function renderManagementItem(id: string): Detail | undefined {
  const item = recordById(activeCompanyManagementItems(), id);
  if (!item) return undefined;
  // The defaults replace undefined but not an empty text. Without a project the joined codes end
  // in a space, which trim removes: "C1 " becomes "C1".
  const { date, type, category, description, amount, accountCode, costCenterCode = "-", projectCode = "" } = item;
  return {
    title: `${typeNames[type]} - ${category}`,
    body: facts(html`
      ${renderInfoField("Data", formatDate(date))}
      ${renderInfoField("Categoria", category)}
      ${renderInfoField("Descrizione", description)}
      ${renderInfoField("Importo", formatEuro(amount))}
      ${renderInfoField("Conto", accountCode)}
      ${renderInfoField("Centro/commessa", `${costCenterCode} ${projectCode}`.trim())}`),
  };
}

/**
 * Typed as a Record over the row types, so a new type does not compile until it has a name here.
 */
const typeNames: Record<ManagementRow["type"], string> = { ricavo: "Ricavo", costo: "Costo" };

const settlementNames: Record<ManagementRow["settlement"], string> = {
  settled: "Incassato / pagato",
  open: "Aperto",
  overdue: "Aperto e scaduto",
};

/**
 * Tells which detail opens for each kind of source. Assets have no entry, which is why the button
 * is left out for them.
 */
const origins = { invoice: html`data-detail="invoice-document"`, management: html`data-detail="management-item"` };

export function renderManagementOrigin(id: string): Detail | undefined {
  // Looked up among the rows of buildManagementRows and not the filtered ones, so the lookup
  // itself does not depend on the filters.
  const row = recordById(buildManagementRows(), id);
  if (!row) return undefined;
  const { sourceType, sourceId, partyKind, partyName, costCenterCode, projectCode } = row;
  return {
    title: `Origine dato - ${row.documentLabel}`,
    body: html`
      <p><strong>${row.description}</strong><br>${partyKind} · ${partyName}</p>
      ${facts(html`
        ${renderInfoField("Data registrazione", formatDate(row.date))}
        ${renderInfoField("Documento collegato", row.documentLabel)}
        ${renderInfoField("Protocollo", row.protocol)}
        ${renderInfoField("Tipo", typeNames[row.type])}
        ${renderInfoField("Importo", formatEuro(row.amount))}
        ${renderInfoField("Conto contabile", row.accountCode)}
        ${renderInfoField("Centro / commessa", `${costCenterCode || "-"} / ${projectCode || "-"}`)}
        ${renderInfoField("Prodotto / servizio", row.productService)}
        ${renderInfoField("Stato incasso / pagamento", settlementNames[row.settlement])}
        ${renderInfoField("Deducibilita", row.deductibility)}
        ${renderInfoField("Detraibilita IVA", row.vatRecoverability)}`)}
      ${
        sourceType !== "asset" &&
        html`<div class="actions">
          <button type="button" class="button" ${origins[sourceType]} data-id="${sourceId}">Apri origine</button>
        </div>`
      }`,
  };
}

/** `month` is its short name. */
export function renderManagementMonth(month: string): Detail | undefined {
  const rows = filterManagementRows();
  // The series holds just the months with rows or a budget, so any other month gives no detail.
  const point = buildManagementMonthlySeries(rows).find((candidate) => candidate.month === month);
  if (!point) return undefined;
  // Uses the same monthNameOf as the series does, so the listed rows are those that the figures
  // above them were summed from.
  const own = rows.filter(({ date }) => monthNameOf(date) === month);
  return {
    title: `Costi e ricavi - ${month}`,
    layout: "wide",
    body: html`
      ${facts(html`
        ${renderInfoField("Ricavi", formatEuro(point.revenues))}
        ${renderInfoField("Costi diretti", formatEuro(point.directCosts))}
        ${renderInfoField("Costi indiretti", formatEuro(point.indirectCosts))}
        ${renderInfoField("Margine", formatEuro(point.margin))}
        ${renderInfoField("Budget", formatEuro(point.budget))}`)}
      ${managementRowList("management-month", "Voci del mese", own, html`<p class="muted">Nessuna voce</p>`)}`,
  };
}

export function renderManagementSummary(): Detail {
  const rows = filterManagementRows();
  // No series is passed, so computeManagementKpis builds one from the same rows.
  const { revenues, costs, margin } = computeManagementKpis(rows);
  return {
    title: "Spiegazione controllo di gestione",
    body: facts(html`
      ${renderInfoField("Periodo", resolveManagementPeriod().label)}
      ${renderInfoField("Ricavi totali", formatEuro(revenues))}
      ${renderInfoField("Costi totali", formatEuro(costs))}
      ${renderInfoField("Margine", formatEuro(margin))}
      ${renderInfoField("Origini analizzate", String(rows.length))}`),
  };
}

// What a figure is made of

interface Indicator {
  title: string;
  /**
   * Writes the figure out as a sum in words and amounts, from indicators already computed; it
   * should not add anything up anew.
   */
  calculation: (kpis: ManagementKpis, rows: ManagementRow[]) => string;
  /** The rows that count in it; all where nothing is said. */
  counts?: (row: ManagementRow) => boolean;
  /** What of them counts, where it is not what they add to the margin. */
  amount?: Column<ManagementRow>;
}

/**
 * Makes the column for the settled part of a row. Sales and costs share it under different titles,
 * and sorting uses the number, not the formatted text.
 */
const settled = (title: string): Column<ManagementRow> => ({
  title,
  kind: "amount",
  cell: (row) => formatEuro(row.settled),
  order: (row) => row.settled,
});

/**
 * Used for an id without an entry in indicators. It names neither counts nor amount, so every
 * filtered row is listed.
 */
const allOrigins: Indicator = {
  title: "Origini analizzate",
  calculation: (_, { length }) => `${length} origini dati`,
};

/**
 * The keys are the ids that renderManagementKpi receives, and they also go into the id of the row
 * list.
 */
const indicators: Record<string, Indicator> = {
  revenues: {
    title: "Composizione ricavi",
    calculation: ({ revenues }) => formatEuro(revenues),
    counts: ({ type }) => type === "ricavo",
  },
  costs: {
    title: "Composizione costi",
    // The equation holds because the direct costs were derived as the total less the indirect
    // ones: 70 + 30 = 100.
    calculation: ({ directCosts, indirectCosts, costs }) =>
      `${formatEuro(directCosts)} diretti + ${formatEuro(indirectCosts)} indiretti = ${formatEuro(costs)}`,
    counts: ({ type }) => type === "costo",
  },
  margin: {
    title: "Composizione margine",
    calculation: ({ revenues, costs, margin }) =>
      `${formatEuro(revenues)} ricavi - ${formatEuro(costs)} costi = ${formatEuro(margin)}`,
  },
  budget: {
    title: "Budget e scostamenti",
    // A negative result means the margin lies below the target: 200 of margin against 500 of
    // budget gives -300.
    calculation: ({ margin, budget, budgetGap }) =>
      `${formatEuro(margin)} margine - ${formatEuro(budget)} budget = ${formatEuro(budgetGap)}`,
  },
  collected: {
    title: "Incassi del periodo",
    calculation: ({ collected, receivable }) =>
      `${formatEuro(collected)} incassato; ${formatEuro(receivable)} da incassare, IVA inclusa`,
    // Tests the settled amount and not the settlement state, so a partly collected invoice is
    // listed too. Rows left out have settled 0 and add nothing to the collected total.
    counts: ({ type, settled }) => type === "ricavo" && settled !== 0,
    amount: settled("Incassato"),
  },
  paid: {
    title: "Pagamenti del periodo",
    calculation: ({ paid, payable }) => `${formatEuro(paid)} pagato; ${formatEuro(payable)} da pagare, IVA inclusa`,
    counts: ({ type, settled }) => type === "costo" && settled !== 0,
    amount: settled("Pagato"),
  },
  overdue: {
    title: "Partite scadute",
    calculation: ({ overdue }) => formatEuro(overdue),
    // Selects by settlement state, while the column shows the overdue amount of the row, which is
    // what the figure adds up.
    counts: ({ settlement }) => settlement === "overdue",
    amount: { title: "Scaduto", kind: "amount", cell: (row) => formatEuro(row.overdue), order: (row) => row.overdue },
  },
};

export function renderManagementKpi(id: string): Detail {
  // Missing counts means that all rows count, and a missing amount is passed on as undefined to
  // managementRowList.
  const { title, calculation, counts = () => true, amount } = indicators[id] ?? allOrigins;
  const rows = filterManagementRows();
  // One series serves both the indicators and the budget table, so the budget in the calculation
  // is the sum of the months listed. For the budget the months take the place of the row list.
  const series = buildManagementMonthlySeries(rows);
  return {
    title,
    layout: "wide",
    body: html`
      ${facts(html`
        ${renderInfoField("Calcolo", calculation(computeManagementKpis(rows, series), rows))}
        ${renderInfoField("Origine del totale", "Somma delle fatture e delle voci gestionali che rispettano il perimetro e i filtri correnti.")}`)}
      ${id === "budget" ? renderMonths(series) : managementRowList(`management-${id}`, title, rows.filter(counts), noRows, amount)}
      <p class="muted">Dato gestionale ricostruito dai dati disponibili, non bilancio civilistico definitivo.</p>`,
  };
}

const noRows = html`<p class="muted">Nessuna voce analitica disponibile per questo indicatore.</p>`;

function renderMonths(series: ManagementSeriesPoint[]): Markup {
  return table({
    label: "Budget e scostamenti",
    columns: monthColumns,
    rows: series,
    // A month name is enough as a key, since the series has at most one point per month.
    key: ({ month }) => month,
    // The same pair of attributes that the monthly chart puts on its columns, with the short month
    // name as the id.
    opens: ({ month }) => html`data-detail="month" data-id="${month}"`,
    empty: html`<p class="muted">Nessun budget mensile disponibile.</p>`,
  });
}

const monthColumns: Column<ManagementSeriesPoint>[] = [
  { title: "Mese", cell: ({ month }) => month },
  { title: "Ricavi", kind: "amount", cell: ({ revenues }) => formatEuro(revenues) },
  {
    title: "Costi",
    kind: "amount",
    // Rounded again because adding two decimal amounts can leave a binary remainder: 0.1 + 0.2
    // gives 0.30000000000000004.
    cell: ({ directCosts, indirectCosts }) => formatEuro(roundMoney(directCosts + indirectCosts)),
  },
  { title: "Margine", kind: "amount", cell: ({ margin }) => formatEuro(margin) },
  { title: "Budget", kind: "amount", cell: ({ budget }) => formatEuro(budget) },
];
