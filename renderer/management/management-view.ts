/*
 * Puts together the page of costs, revenues and margin: a heading with its actions, the key
 * figures, and a panel that holds the filters and the chosen tab. The filtered rows are taken once
 * for each drawing and feed the figures, the alerts and the tab, so that these agree on period and
 * filters. Each tab gives back a description and a content, and the shared panel sets them under
 * the filters, which therefore stay in reach when no row is left. Nothing here changes appState:
 * buttons and figures carry data attributes that say what they open.
 */
import { formatEuro, formatPercentOneDecimal } from "../../shared/format";
import { counted } from "../../shared/text";
import { hasPermissionCode } from "../records/access";
import { appState } from "../records/state";
import {
  actionLine,
  emptyState,
  type Figure,
  figures,
  panel,
  panelBody,
  pill,
  tabs,
  type ViewTab,
} from "../ui/components";
import { html, type Markup } from "../ui/html";
import { buildManagementMonthlySeries, computeManagementKpis, type ManagementKpis, managementAlerts } from "./analysis";
import {
  chartSection,
  marginTone,
  renderManagementAlertPanel,
  renderManagementBreakdown,
  renderManagementCentrePanel,
  renderManagementMarginBridge,
  renderManagementMonthlyChart,
} from "./charts";
import { renderManagementFilterPanel } from "./filters";
import { resolveManagementPeriod } from "./period";
import { managementRowList } from "./row-list";
import { buildManagementRows, filterManagementRows, type ManagementRow } from "./rows";

/**
 * The type asks for a name for each value of managementTab, so a tab added to the state doesn't
 * compile until it has one here. The names serve both as tab labels and as the title of the panel.
 */
const tabNames: Record<typeof appState.managementTab, string> = {
  trend: "Andamento",
  rows: "Dettaglio analitico",
};

export function renderManagementView(): Markup {
  const rows = filterManagementRows();
  const kpis = computeManagementKpis(rows);
  // One array for the whole page: its length decides between the amber and the green pill, and the
  // trend tab passes the same alerts to their panel.
  const alerts = managementAlerts(kpis.revenues, kpis.costs, kpis.marginPercent, kpis.budgetGap);
  const current = appState.managementTab;
  // Just the chosen tab is built, so the monthly series isn't calculated while the rows are shown.
  const { description, content } = current === "rows" ? renderRowsTab(rows) : renderTrendTab(rows, kpis, alerts);
  return html`
    ${actionLine({
      title: "Costi, ricavi e marginalita",
      note: "Un quadro da controllo di gestione: valore prodotto, costi assorbiti, margine reale, budget e aree da verificare.",
      actions: html`
        ${alerts.length > 0 ? pill("amber", `${alerts.length} alert`) : pill("green", "sotto controllo")}
        <button type="button" class="button small" data-detail="management-summary">Analisi</button>
        ${
          hasPermissionCode("automation:manage") &&
          html`
            <button type="button" class="button small" data-modal="budgetPlan">Imposta budget</button>
            <button type="button" class="button small" data-modal="managementItem">Nuovo costo/ricavo</button>`
        }`,
    })}
    ${figures("Costi, ricavi e marginalita", renderKpis(kpis, rows.length))}
    ${panel({
      id: "management-workspace",
      title: tabNames[current],
      tabs: tabs("Costi e ricavi", tabNames, current, (tab) => html`data-management-tab="${tab}"`),
      description: `${resolveManagementPeriod().label} · ${counted(rows.length, "origine dati inclusa", "origini dati incluse")}. ${description}`,
      content: html`${renderManagementFilterPanel()}${content}`,
    })}`;
}

/** Each opens what it is made of. */
function renderKpis(kpis: ManagementKpis, origins: number): Figure[] {
  const { revenues, costs, costRatio, margin, marginPercent, budget, budgetGap } = kpis;
  const { collected, receivable, paid, payable, overdue } = kpis;
  // The detail is the same for all the figures, and the id tells it which one was clicked.
  const open = (id: string) => html`data-detail="management-kpi" data-id="${id}"`;
  // The limits are strict: a cost ratio of 80 is still amber and one of 55 still green, and a
  // budget gap of exactly 0 is green. Receivable, payable and overdue are compared with zero by
  // !==, so an amount below zero is marked too. The last figure counts rows and not documents: an
  // invoice with three charged lines adds three.
  const entries: Figure[] = [
    { label: "Ricavi", value: formatEuro(revenues), note: "Valore prodotto nel periodo", opens: open("revenues") },
    {
      label: "Costi",
      value: formatEuro(costs),
      note: `Incidenza ${formatPercentOneDecimal(costRatio)}`,
      tone: costRatio > 80 ? "red" : costRatio > 55 ? "amber" : "green",
      opens: open("costs"),
    },
    {
      label: "Margine",
      value: formatEuro(margin),
      note: `Margine ${formatPercentOneDecimal(marginPercent)}`,
      tone: marginTone(kpis),
      opens: open("margin"),
    },
    {
      label: "Budget",
      value: formatEuro(budget),
      note: `Scostamento ${formatEuro(budgetGap)}`,
      tone: budgetGap < 0 ? "amber" : "green",
      opens: open("budget"),
    },
    {
      label: "Incassato",
      value: formatEuro(collected),
      note: `Da incassare ${formatEuro(receivable)}`,
      tone: receivable !== 0 ? "amber" : "green",
      opens: open("collected"),
    },
    {
      label: "Pagato",
      value: formatEuro(paid),
      note: `Da pagare ${formatEuro(payable)}`,
      tone: payable !== 0 ? "amber" : "green",
      opens: open("paid"),
    },
    {
      label: "Scaduto",
      value: formatEuro(overdue),
      note: "Partite oltre la scadenza",
      tone: overdue !== 0 ? "red" : "green",
      opens: open("overdue"),
    },
    {
      label: "Origini analizzate",
      value: origins,
      note: "Fatture e voci gestionali filtrate",
      tone: origins > 0 ? "blue" : "amber",
      opens: open("items"),
    },
  ];
  // Added in one place because each figure opens. "Partite oltre la scadenza" becomes "Partite
  // oltre la scadenza. Apri composizione", so the notes above must not end with a full stop.
  return entries.map((entry) => ({ ...entry, note: `${entry.note}. Apri composizione` }));
}

function renderTrendTab(
  rows: ManagementRow[],
  kpis: ManagementKpis,
  alerts: ReturnType<typeof managementAlerts>,
): ViewTab {
  // This series, and not the number of rows, decides between the charts and the empty message. The
  // breakdowns and the centre panel below are given no rows, so a further narrowing of rows in
  // renderManagementView wouldn't reach them.
  const series = buildManagementMonthlySeries(rows);
  return {
    description:
      "Ricavi e costi arrivano dai documenti registrati; il budget e l'obiettivo mensile inserito manualmente per l'anno selezionato.",
    content:
      series.length === 0
        ? renderNoRows()
        : panelBody(html`
            <div class="halves">
              ${chartSection({
                title: "Andamento ricavi, costi e budget",
                note: "Ogni mese si apre sulle sue voci.",
                content: renderManagementMonthlyChart(series),
              })}
              ${renderManagementMarginBridge(kpis)}
              ${renderManagementBreakdown("ricavo", "Ricavi principali", "Da dove arriva il valore prodotto")}
              ${renderManagementBreakdown("costo", "Costi principali", "Le voci che pesano di piu sul margine")}
              ${renderManagementCentrePanel()}
              ${renderManagementAlertPanel(alerts, kpis)}
            </div>`),
  };
}

function renderRowsTab(rows: ManagementRow[]): ViewTab {
  // The message for an empty list is an argument, so it is built even when there are rows, and the
  // list receives both.
  return {
    description: "Ogni riga resta apribile per controllare descrizione, conto, centro e origine del movimento.",
    content: managementRowList("management-rows", "Dettaglio analitico", rows, renderNoRows()),
  };
}

function renderNoRows(): Markup {
  // Both tabs use this. The text depends on the rows before filtering: if there are some, the
  // period or the filters hide them and changing these helps; if there are none, it says where
  // costs and revenues come from.
  return emptyState({
    title: "Nessuna voce gestionale caricata.",
    text:
      buildManagementRows().length > 0
        ? "Modifica periodo o filtri per visualizzare altri costi e ricavi."
        : "Fatture, spese e ricevute compaiono qui da sole; gli altri costi e ricavi si inseriscono a mano.",
  });
}
