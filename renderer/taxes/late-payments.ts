/*
 * Shows the late payment held in appState.ravvedimentoResult, lists earlier ones from
 * ravvedimentoHistory, and makes a statement or an F24 form from the current one. Drawing only
 * reads the state; without a result the tab invites the user to calculate one and still shows the
 * history. The two actions send the input of the result, not its amounts, to the main process.
 * Afterwards they reload the app data, so that the history can show what was made.
 */
import type {
  RavvedimentoCalculation,
  RavvedimentoF24Row,
  RavvedimentoInterestPeriod,
  RavvedimentoResult,
} from "../../shared/contracts";
import { formatDate, formatDateTime, formatEuro, formatPercentPrecise } from "../../shared/format";
import { hasPermissionCode } from "../records/access";
import { companyOfBooks, scopeToBooks } from "../records/active-client";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { openEntityDetail } from "../shell/detail";
import { drawSafely } from "../shell/guidance";
import { loadAppData } from "../shell/loader";
import { navigateToView } from "../shell/navigation";
import {
  type Column,
  emptyState,
  facts,
  figures,
  panel,
  panelBody,
  pill,
  renderInfoField,
  table,
  twoLines,
  type ViewTab,
} from "../ui/components";
import { humanizeCode } from "../ui/format";
import { html, type Markup, nothing } from "../ui/html";

// Taxes that are paid late: what is owed with penalty and interest, its F24 form, and what was calculated before.

export function renderLatePaymentsTab(): ViewTab {
  const result = appState.ravvedimentoResult;
  // drawSafely gets the function renderHistory, not its markup, so the history is drawn inside it.
  // Calling it here would let an error in the history stop the whole tab.
  return {
    above: result && renderAmounts(result),
    tools: html`
      <button type="button" class="button small" data-action="ravvedimento-reset" ${!result && "disabled"}>Nuovo calcolo</button>
      <button type="button" class="button small" data-modal="ravvedimento">Calcola ravvedimento</button>`,
    content: result ? renderRavvedimentoResult(result) : noResult,
    below: drawSafely(renderHistory),
  };
}

/**
 * Built once when the module loads, so it must not depend on the state.
 */
const noResult = emptyState({
  title: "Nessun calcolo in corso.",
  text: "Tributo, sanzione, interessi e codici F24 suggeriti da importo e date. Atti, avvisi o verifiche gia avviate richiedono il professionista.",
  action: html`<button type="button" class="button" data-modal="ravvedimento">Calcola ravvedimento</button>`,
});

/**
 * The interest rate in the label is an average; the rate of each year stands in the interest table
 * further down.
 */
function renderAmounts(result: RavvedimentoResult): Markup {
  const { taxAmount, penalty, penaltyRate, interest, interestRate, totalDue, daysLate, bracket } = result;
  return figures("Ravvedimento operoso", [
    { label: "Tributo", value: formatEuro(taxAmount) },
    { label: `Sanzione ${formatPercentPrecise(penaltyRate)}`, value: formatEuro(penalty) },
    { label: `Interessi medi ${formatPercentPrecise(interestRate)}`, value: formatEuro(interest) },
    { label: "Totale da versare", value: formatEuro(totalDue) },
    { label: "Giorni di ritardo", value: String(daysLate), note: bracket },
  ]);
}

function renderRavvedimentoResult(result: RavvedimentoResult): Markup {
  // A blocked result disables only the F24 button; the statement can still be made. The reasons
  // are shown by their own number, not by isBlocked.
  const { isBlocked, warning, blockingReasons, taxCode, normativeRegime } = result;
  // The F24 button is drawn only for users who may manage the accounting. Rows are identified by
  // role in the F24 table and by year in the interest table, so neither should occur twice in a
  // result. A regime other than "dal_2024_09" is shown as the one before September 2024.
  return panelBody(html`
    <section class="notice ${isBlocked && "danger"}">
      <p>
        <strong>${isBlocked ? "Verifica professionale richiesta" : "Calcolo pronto da verificare"}</strong><br>
        ${warning}
      </p>
      <div class="actions">
        ${
          hasPermissionCode("accounting:manage") &&
          html`<button type="button" class="button" data-action="ravvedimento-create-f24" ${isBlocked && "disabled"}>Crea F24 precompilato</button>`
        }
        <button type="button" class="button" data-action="ravvedimento-pdf">Scarica prospetto corrente</button>
      </div>
    </section>
    ${
      blockingReasons.length > 0 &&
      html`
        <section class="notice danger">
          <div><strong>Non procedere in autonomia</strong>${blockingReasons.map((reason) => html`<p>${reason}</p>`)}</div>
        </section>`
    }
    ${facts(html`
      ${renderInfoField("Tributo", result.taxTypeLabel)}
      ${renderInfoField("Codice tributo", taxCode || "da indicare")}
      ${renderInfoField("Anno", result.taxYear)}
      ${renderInfoField("Periodo", result.period)}
      ${renderInfoField("Fascia", result.bracket)}
      ${renderInfoField("Regime", normativeRegime === "dal_2024_09" ? "Violazione dal 01/09/2024" : "Violazione ante 01/09/2024")}
      ${renderInfoField("Scadenza", formatDate(result.dueDate))}
      ${renderInfoField("Pagamento", formatDate(result.paymentDate))}`)}
    <section>
      <h3>Righe F24 suggerite</h3>
      ${table({ label: "Righe F24 suggerite", columns: f24Columns, rows: result.f24Codes, key: ({ role }) => role, empty: nothing })}
    </section>
    <div class="thirds">
      <section>
        <h3>Interessi per anno</h3>
        ${table({
          label: "Interessi per anno",
          columns: interestColumns,
          rows: result.interestBreakdown,
          key: ({ year }) => String(year),
          empty: html`<p class="muted">Nessun interesse calcolato.</p>`,
        })}
      </section>
      ${remarks("Avvisi", result.warnings, "Nessun avviso aggiuntivo.")}
      ${remarks("Assunzioni", result.assumptions)}
    </div>
    <p class="muted"><strong>Riferimento applicato</strong> ${result.normativeReference}</p>
    <p class="muted">${result.disclaimer}</p>`);
}

/**
 * Without texts the heading stays, followed by the words in none. The assumptions pass no such
 * words, so an empty list leaves an empty paragraph there.
 */
function remarks(title: string, texts: string[], none = ""): Markup {
  return html`
    <section>
      <h3>${title}</h3>
      ${texts.length > 0 ? texts.map((text) => html`<p>${text}</p>`) : html`<p class="muted">${none}</p>`}
    </section>`;
}

/**
 * The review column holds a pill only where the row asks for a check; the other rows leave it
 * empty.
 */
const f24Columns: Column<RavvedimentoF24Row>[] = [
  { title: "Sezione", kind: "fit", cell: ({ section }) => section },
  { title: "Codice", kind: "fit", cell: ({ code }) => code },
  { title: "Voce", kind: "fit", cell: ({ label }) => label },
  { title: "Nota", cell: ({ note }) => note },
  { title: "Verifica", kind: "fit", cell: ({ requiresReview }) => requiresReview && pill("amber", "verifica") },
  { title: "Importo", kind: "amount", cell: ({ amount }) => formatEuro(amount) },
];

const interestColumns: Column<RavvedimentoInterestPeriod>[] = [
  { title: "Anno", cell: ({ year }) => String(year) },
  { title: "Giorni", kind: "amount", cell: ({ days }) => `${days} giorni` },
  { title: "Tasso", kind: "amount", cell: ({ rate }) => formatPercentPrecise(rate) },
  { title: "Interessi", kind: "amount", cell: ({ interest }) => formatEuro(interest) },
];

// What was calculated before

function renderHistory(): Markup {
  // Narrowed to the open books before the cut to 12 rows. Cutting first could let other clients'
  // calculations use up the places.
  const calculations = scopeToBooks(appState.ravvedimentoHistory);
  // Leaves out the whole panel, title included, rather than showing an empty table.
  if (calculations.length === 0) return nothing;
  // Nothing is sorted here: the first 12 in the order of the state are shown, so of 15
  // calculations the last 3 are left out.
  return panel({
    id: "late-payment-history",
    title: "Storico ravvedimenti",
    content: table({
      label: "Storico ravvedimenti",
      columns: historyColumns,
      rows: calculations.slice(0, 12),
      key: ({ id }) => id,
      empty: nothing,
    }),
  });
}

const historyColumns: Column<RavvedimentoCalculation>[] = [
  { title: "Tributo", cell: ({ taxType, period }) => twoLines(humanizeCode(taxType), period) },
  {
    title: "Calcolato",
    kind: "fit",
    // An empty name is replaced as well as a missing one, whereas the status below falls back to
    // "calcolato" only when it is null or undefined.
    cell: ({ generatedAt, generatedByName }) =>
      twoLines(formatDateTime(generatedAt), generatedByName || "Utente Telvara"),
  },
  { title: "Stato", kind: "fit", cell: ({ status }) => humanizeCode(status ?? "calcolato") },
  { title: "Totale", kind: "amount", cell: ({ totalAmount }) => formatEuro(totalAmount) },
  {
    title: "Azioni",
    kind: "fit",
    // Each button depends on its own link, so a calculation with neither an F24 nor a PDF has an
    // empty cell. The F24 opens as the same kind of detail that createF24 uses.
    cell: ({ linkedF24DocumentId, pdfPath }) => html`
      <span class="actions">
        ${linkedF24DocumentId && html`<button type="button" class="button small" data-detail="cash-document" data-id="${linkedF24DocumentId}">Apri F24</button>`}
        ${pdfPath && html`<button type="button" class="button small" data-action="open-export" data-path="${pdfPath}">Apri PDF</button>`}
      </span>`,
  },
];

// What can be done with the result

/** The main process calculates it again. It belongs to the client whose books are open. */
function calculatedInput() {
  const result = appState.ravvedimentoResult;
  // Thrown while the arguments are being put together, so without a result no command is sent.
  if (!result) throw new Error("Calcola prima il ravvedimento.");
  // companyId comes after the spread and so wins over one in the input. It is undefined when no
  // company's books are open.
  return { ...result.input, companyId: companyOfBooks()?.id };
}

/**
 * The command answers with the path of the file it wrote, and that path is then passed on to be
 * opened. The notice comes last, so a failed opening leaves the reloaded list but no message of
 * success.
 */
export async function exportLatePayment(): Promise<void> {
  const { path } = await telvara.command("ravvedimento.exportPdf", calculatedInput());
  // From now on it can be opened from the list, also where opening it fails here.
  await loadAppData({ sync: false, silent: true });
  await telvara.command("file.openExport", { path });
  appState.notice = "Prospetto del ravvedimento corrente generato e aperto.";
}

/**
 * If the command fails, nothing after it runs: the user stays where he is and the result is kept.
 */
export async function createF24(): Promise<void> {
  const { id } = await telvara.command("ravvedimento.createF24", calculatedInput());
  navigateToView("cash");
  await loadAppData({ sync: false, silent: true });
  // The document is new, so data loaded before the command cannot contain it; its detail has to
  // wait for the reload.
  openEntityDetail("cash-document", id);
  appState.notice = "F24 precompilato creato dal ravvedimento corrente e collegato allo storico.";
}
