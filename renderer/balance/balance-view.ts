/*
 * Draws the balance page as markup from the report held in appState.balance. renderBalanceView
 * adds up the totals once and hands report and totals to the renderer of the current tab, whose
 * description, tools and content go into a panel below the actions and the figures. openBalanceTab
 * stores the tab that the next drawing reads, while showYear stores a year and starts a load.
 * Without a company or a report the preparation page takes its place. The open checks are counted
 * here too, and closing.ts uses the same count after a closing is saved.
 */
import type { BalanceClosingStep, BalanceLine, BalanceReport, RegimeControl } from "../../shared/contracts";
import { formatDateTime, formatEuro } from "../../shared/format";
import { hasPermissionCode } from "../records/access";
import { companyOfBooks } from "../records/active-client";
import { appState } from "../records/state";
import { today } from "../records/state/today";
import { loadAppData } from "../shell/loader";
import { canOpenView } from "../shell/views";
import {
  actionLine,
  type Column,
  emptyState,
  figures,
  filter,
  options,
  panel,
  panelBody,
  pill,
  type Tone,
  table,
  tabs,
  type ViewTab,
} from "../ui/components";
import { type Content, html, type Markup } from "../ui/html";
import {
  renderBalanceComposition,
  renderBalanceOverview,
  renderFinancialIndexGrid,
  renderProfitLossChart,
  renderProfitLossComposition,
} from "./charts";
import { type BalanceTotals, computeBalanceTotals } from "./figures";
import { renderPreparation } from "./preparation";

/**
 * Follows the type of the field in appState, so a tab added there does not compile until renderTab
 * and tabNames have an entry for it.
 */
type Tab = typeof appState.balanceTab;

const renderTab: Record<Tab, (report: BalanceReport, totals: BalanceTotals) => ViewTab> = {
  assets: renderAssetsTab,
  result: renderResultTab,
  checks: renderChecksTab,
};

/**
 * Stores the tab and draws nothing itself. The cast checks nothing, so the text has to be a key of
 * renderTab: renderBalanceView calls whatever it finds under that key.
 */
export function openBalanceTab(tab: string): void {
  appState.balanceTab = tab as Tab;
}

/**
 * The select hands over text, so "2024" becomes the number 2024 before it is stored. The select
 * itself shows report.year, so it follows the report that is loaded and not this field.
 */
export function showYear(year: string): void {
  appState.balanceYear = Number(year);
  // The promise is deliberately not awaited: the handler returns while the load is still running.
  void loadAppData({ sync: false, silent: true });
}

/** This year and those that may still have to be closed. */
function offeredYears(): [string, string][] {
  const { year } = today();
  // Counts back from the current year, newest first: with 2026 the pairs run from 2026 down to
  // 2022. Value and label are the same text.
  return Array.from({ length: 5 }, (_, back) => [String(year - back), String(year - back)]);
}

export function renderBalanceView(): Markup {
  // The company is tested first, so a report still in appState is ignored as long as there is no
  // company of the books.
  const report = companyOfBooks() && appState.balance;
  if (!report) return renderPreparation();
  const totals = computeBalanceTotals(report);
  const current = appState.balanceTab;
  const tabNames: Record<Tab, Content> = {
    assets: "Stato patrimoniale",
    result: "Conto economico",
    checks: html`Controlli di chiusura ${renderOpenChecks(report)}`,
  };
  // The renderer is looked up and called on each drawing, so the other tabs cost nothing until
  // they are opened. A ViewTab may leave out its content, hence the default.
  const { description, tools, content = "" } = renderTab[current](report, totals);
  return html`
    ${renderActions(report)}
    ${renderTotals(totals)}
    ${panel({
      id: "balance-workspace",
      title: "Bilancio",
      tabs: tabs("Bilancio", tabNames, current, (tab) => html`data-balance-tab="${tab}"`),
      description,
      tools,
      content,
    })}
    <p class="muted">
      <strong>Dato gestionale, non bilancio civilistico definitivo.</strong>
      Per deposito, dichiarazioni e decisioni fiscali rilevanti e richiesta la verifica del professionista.
    </p>`;
}

/** A closed year says when it was saved, and whether something has changed it since. */
function renderClosing({ year, savedAt, closings = [] }: BalanceReport): Markup {
  // The list may hold closings of other years, so the one of the report's own year is looked up.
  // When there is none, closing is undefined and the tests below fall through to the report's own
  // stamp.
  const closing = closings.find((one) => one.year === year);
  // This has to come before the green pill: a changed closing has a savedAt as well and would
  // otherwise look up to date. The title sets both results side by side, for example 10.000 when
  // saved and 9.500 now.
  if (closing?.isChanged) {
    const { result, resultNow } = closing;
    const text = `Chiuso il ${formatDateTime(closing.savedAt)} con risultato ${formatEuro(result)}, ora ${formatEuro(resultNow)}: controlla e salva di nuovo la chiusura.`;
    return html`<span title="${text}">${pill("red", "cambiato dopo la chiusura")}</span>`;
  }
  // The stamp on the report wins, and the one in the list serves when the report has none. With
  // neither, the pill turns blue and shows no date.
  const saved = savedAt ?? closing?.savedAt;
  return saved ? pill("green", `salvato ${formatDateTime(saved)}`) : pill("blue", "visuale guidata");
}

/**
 * The choice of year and the state of the closing are shown whatever the permissions. The export
 * and save buttons depend on mayExport, which leaves false in their place.
 */
function renderActions(report: BalanceReport): Markup {
  const { year } = report;
  return actionLine({
    title: `Bilancio e conto economico ${year}`,
    note: "Prospetto gestionale riclassificato dalle registrazioni disponibili; apri le fonti per verificare origine e completezza.",
    actions: html`
      ${filter("Anno", html`<select data-balance-year>${options(offeredYears(), year)}</select>`)}
      ${renderClosing(report)}
      ${
        mayExport() &&
        html`
          <button type="button" class="button small" data-action="balance-export" data-report-type="completo" data-format="csv">Bilancio CSV</button>
          <button type="button" class="button small" data-action="balance-save-closing">Salva chiusura</button>`
      }`,
  });
}

/**
 * One permission decides on the buttons of all three reports and on the one that saves the
 * closing.
 */
function mayExport(): boolean {
  return hasPermissionCode("accounting:manage");
}

/**
 * Costs arrive as a positive number: revenues of 1000 and costs of 600 stand beside a result of
 * 400. A result of exactly zero counts as positive and stays green.
 */
function renderTotals({ totalAssets, totalLiabilities, revenues, costs, result }: BalanceTotals): Markup {
  return figures("Bilancio e conto economico", [
    { label: "Attivo", value: formatEuro(totalAssets), note: "Beni, crediti e disponibilita" },
    {
      label: "Passivo e patrimonio",
      value: formatEuro(totalLiabilities),
      note: "Debiti e risultato patrimoniale",
    },
    { label: "Ricavi", value: formatEuro(revenues), note: "Valore prodotto nel periodo" },
    { label: "Costi", value: formatEuro(costs), note: "Costi operativi e voci manuali" },
    {
      label: "Risultato",
      value: formatEuro(result),
      note: result >= 0 ? "Margine positivo" : "Perdita da verificare",
      tone: result >= 0 ? "green" : "red",
    },
  ]);
}

// Balance sheet

function renderAssetsTab(report: BalanceReport, totals: BalanceTotals): ViewTab {
  // Both charts work from the totals, while the indexes come ready made in the report.
  return {
    description: "Attivo, passivo e patrimonio alla data di oggi.",
    tools:
      mayExport() &&
      html`<button type="button" class="button small" data-action="balance-export" data-report-type="patrimoniale" data-format="pdf">Stato patrimoniale PDF</button>`,
    content: panelBody(html`
      ${renderBalanceOverview(totals)}
      ${renderBalanceComposition(report, totals)}
      <h3>Indici</h3>
      ${renderFinancialIndexGrid(report)}`),
  };
}

// Profit and loss

function renderResultTab(report: BalanceReport, totals: BalanceTotals): ViewTab {
  // The pill treats a zero result as a profit, just as renderTotals does, so the two places agree
  // on its colour.
  return {
    description:
      "Aggiungi costi o ricavi gestionali non arrivati da fatture, F24 o prima nota e apri ogni riga per il dettaglio.",
    tools: html`
      ${mayExport() && html`<button type="button" class="button small" data-action="balance-export" data-report-type="economico" data-format="pdf">Conto economico PDF</button>`}
      <button type="button" class="button small" data-modal="profitLossItem">+ Voce conto economico</button>`,
    content: panelBody(html`
      <div class="halves">
        ${renderProfitLossTable(report)}
        <div class="stack">
          <header class="actions">
            <h3>Conto economico visuale</h3>${totals.result >= 0 ? pill("green", "utile") : pill("red", "perdita")}
          </header>
          ${renderProfitLossChart(totals)}
          <h3>Composizione conto economico</h3>
          ${renderProfitLossComposition(report)}
        </div>
      </div>`),
  };
}

/**
 * Lists the lines as they come, including the RIS line of the result that economicLines leaves
 * out. The rows therefore do not add up to the result: 1000, -600 and a RIS of 400 would sum to
 * 800.
 */
function renderProfitLossTable({ profitAndLoss }: BalanceReport): Markup {
  return table({
    label: "Dettaglio conto economico",
    columns,
    rows: profitAndLoss,
    // The code has to be unique within the report, since renderProfitLossLine also finds a line by
    // its code and takes the first match.
    key: ({ code }) => code,
    // "pl-line" must match the name under details in index.ts. The row passes just its code, and
    // the line is looked up again in appState when it is opened.
    opens: ({ code }) => html`data-detail="pl-line" data-id="${code}"`,
    empty: emptyState({
      title: "Nessuna voce economica disponibile.",
      text: "Ricavi e costi compaiono con le registrazioni dell'anno in prima nota.",
    }),
  });
}

/**
 * Stands below the function that uses it, which works because the table is drawn on a later call,
 * when the module has already been evaluated.
 */
const columns: Column<BalanceLine>[] = [
  { title: "Codice", kind: "fit", cell: ({ code }) => code },
  { title: "Voce", cell: ({ label }) => label },
  { title: "Importo", kind: "amount", cell: ({ amount }) => formatEuro(amount) },
];

// Checks

type Check = RegimeControl & Pick<BalanceClosingStep, "amount">;

/**
 * Whatever is not ok counts as open, a warning as much as a block: blocked, warning, ok and ok
 * give 2.
 */
export function openChecks(steps: Check[]): number {
  return steps.filter(({ status }) => status !== "ok").length;
}

/**
 * Keyed by status, so a status added to the contract does not compile until it has a tone and a
 * label here.
 */
const marks: Record<Check["status"], { tone: Tone; label: string }> = {
  blocked: { tone: "red", label: "blocco" },
  warning: { tone: "amber", label: "verifica" },
  ok: { tone: "green", label: "ok" },
};

/** As serious as the worst of them. */
function worstTone(checks: Check[]): Tone {
  // The order of the two words is the order of seriousness, and find stops at the first that some
  // check has. Warning, ok and blocked give blocked, so red. An empty list, or one where all is
  // ok, finds nothing and falls back to green.
  const worst = (["blocked", "warning"] as const).find((status) => checks.some((check) => check.status === status));
  return marks[worst ?? "ok"].tone;
}

function renderOpenChecks({ closingSteps }: BalanceReport): Content {
  const open = openChecks(closingSteps);
  // With nothing open this gives false, so the tab's name is not followed by a pill with a 0.
  return open > 0 && pill(worstTone(closingSteps), String(open));
}

function renderChecksTab({ closingSteps, regimeControls }: BalanceReport): ViewTab {
  // The two headings count differently: the closing steps say how many are still open, the regime
  // controls how many there are. Three controls with one warning among them read "3 controlli" in
  // amber.
  return {
    description:
      "Checklist operativa prima di salvare il bilancio: documenti, IVA, cespiti, ratei, rimanenze e risultato.",
    tools: html`
      ${canOpenView("accounting") && html`<button type="button" class="button small" data-view="accounting">Libro giornale</button>`}
      ${canOpenView("vat") && html`<button type="button" class="button small" data-view="vat">Registri IVA</button>`}`,
    content: panelBody(html`
      <header class="actions">
        <h3>Controlli di chiusura</h3>${pill(worstTone(closingSteps), `${openChecks(closingSteps)} da vedere`)}
      </header>
      <ul class="checklist">${closingSteps.map(renderCheck)}</ul>
      <header class="actions">
        <h3 title="Controlli specifici per ordinaria, semplificata o forfettario, cosi il report non viene letto fuori contesto.">Regime fiscale</h3>
        ${pill(worstTone(regimeControls), `${regimeControls.length} controlli`)}
      </header>
      <ul class="checklist">${regimeControls.map(renderCheck)}</ul>`),
  };
}

/**
 * Serves both lists. The amount is compared with undefined instead of being tested for truth, so
 * an amount of 0 is still printed and just a missing one is left out.
 */
function renderCheck({ status, title, detail, amount, action }: Check): Markup {
  const { tone, label } = marks[status];
  return html`
    <li>
      ${pill(tone, label)}<strong>${title}</strong><p>${detail}</p>
      ${amount !== undefined && html`<strong>${formatEuro(amount)}</strong>`}<small>${action}</small>
    </li>`;
}
