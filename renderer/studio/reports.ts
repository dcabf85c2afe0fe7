/*
 * Builds the studio's monthly report tab and runs the exports started from it. The closing period
 * picks the month, and reportRows joins the companies in view with the stored reports into one set
 * of rows, from which the figures, the list and the batch button all draw. A row without a report
 * is a valid state: it shows as still to prepare, offers an extra button for the checks and is
 * what the batch export picks up. Single and batch export send the same command; the single one
 * also shows the result and reloads the data.
 */
import type { CompanyItem, StudioClientReport } from "../../shared/contracts";
import { monthLabel } from "../../shared/dates";
import { formatDateTime, formatEuro } from "../../shared/format";
import { visibleCompanies } from "../records/access";
import { recordsOfCompany } from "../records/active-client";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { showExport } from "../shell/detail";
import { list } from "../shell/lists";
import { loadAppData } from "../shell/loader";
import { type Column, emptyState, figures, filters, pill, twoLines, type ViewTab } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { doForClients } from "./all-clients";
import { closingPeriod, renderPeriodChoice } from "./closing-period";
import { clientColumn } from "./links";
import { studioClient } from "./perimeter";

// What the clients are told about their month.

/** A client's last report on a month; nothing while there is none. */
interface ReportRow extends CompanyItem {
  /**
   * Kept beside the report because the report may be missing, and the buttons and the row key
   * still need the month.
   */
  period: string;
  report?: StudioClientReport;
}

/** One row for each client and the chosen month, and for a single client those of his other months as well. */
function reportRows(period: string): ReportRow[] {
  const client = studioClient();
  return (client ? [client] : visibleCompanies()).flatMap((company) => {
    const reports = recordsOfCompany(appState.studioClientReports, company.id);
    // The chosen month goes in first, so that a client without any report still gets a row. The
    // set drops repeats: a chosen month that has its report plus two other reported months gives
    // three rows, not four. It also keeps the row key of company and month unique.
    const periods = new Set([period, ...(client ? reports.map((report) => report.period) : [])]);
    return [...periods]
      .sort()
      .reverse()
      .map((month) => ({
        companyId: company.id,
        companyName: company.ragioneSociale,
        period: month,
        // The newest stand first.
        report: reports.find((report) => report.period === month),
      }));
  });
}

export function renderReportsTab(): ViewTab {
  const period = closingPeriod();
  const rows = reportRows(period);
  // With a single client the rows reach into his other months; the figures and the batch button
  // must speak of the chosen month alone.
  const ofPeriod = rows.filter((row) => row.period === period);
  // The batch button appears from two missing reports on. A single missing one is left to the
  // button in its own row.
  const missing = ofPeriod.filter(({ report }) => !report);
  return {
    above: renderReportFigures(ofPeriod, period),
    content: html`
      ${filters({
        id: "studio-reports",
        label: "Filtri",
        fields: renderPeriodChoice(),
        end:
          missing.length > 1 &&
          html`<button type="button" class="button small" data-action="studio-export-reports" data-period="${period}">Genera i ${missing.length} report mancanti</button>`,
      })}
      ${list({
        id: "studio-reports",
        label: "Report clienti",
        columns: columns(),
        rows,
        key: ({ companyId, period }) => `${companyId} ${period}`,
        empty: emptyState({ title: "Nessun cliente assegnato.", text: "Qui compaiono i report mensili dei clienti." }),
      })}
      <p class="muted">
        Il report viene prodotto sui controlli e sulle chiusure disponibili. Verifica sempre le anomalie prima della consegna.
      </p>`,
  };
}

/**
 * Drafts, ready and missing split the rows between them, while anomalies cut across the first two.
 * With 10 rows, 3 without a report and 2 without a PDF, the figures read 2 drafts, 5 ready and 3
 * missing, and anomalies can be anything from 0 to 7.
 */
function renderReportFigures(rows: ReportRow[], period: string): Markup {
  // Rows without a report drop out before the test runs, so the tests can read the report's fields
  // without checking for it.
  const count = (passes: (report: StudioClientReport) => boolean) =>
    rows.filter(({ report }) => report && passes(report)).length;
  const drafts = count(({ pdfPath }) => !pdfPath);
  const missing = rows.filter(({ report }) => !report).length;
  const withIssues = count(needsCare);
  return figures(`Report di ${monthLabel(period)}`, [
    { label: "Bozze", value: drafts, note: "Da completare", tone: drafts > 0 ? "amber" : "green" },
    { label: "Pronti", value: count(({ pdfPath }) => Boolean(pdfPath)), note: "PDF disponibili" },
    {
      label: "Senza report",
      value: missing,
      note: `Nessun report di ${monthLabel(period)}`,
      tone: missing > 0 ? "red" : "green",
    },
    { label: "Con anomalie", value: withIssues, note: "Richiedono verifica", tone: withIssues > 0 ? "amber" : "green" },
  ]);
}

/**
 * Takes the place of the client column when a single client is chosen, since his rows differ by
 * month and not by name.
 */
const month: Column<ReportRow> = {
  title: "Periodo",
  cell: ({ period }) => monthLabel(period),
  // Sorts on the stored period, as the label shown is text meant for reading.
  order: ({ period }) => period,
};

function columns(): Column<ReportRow>[] {
  return [
    ...(studioClient() ? [month] : clientColumn<ReportRow>()),
    {
      title: "Margine gestionale",
      kind: "amount",
      cell: ({ report }) => report && formatEuro(report.metrics.margin),
      // A missing report sorts like a margin of 0, so it lands between losses and gains.
      order: ({ report }) => report?.metrics.margin ?? 0,
    },
    {
      title: "Punti aperti",
      kind: "amount",
      cell: ({ report }) => report?.metrics.openIssues,
      // A missing report counts as -1 and so stays apart from a report with 0 open points.
      order: ({ report }) => report?.metrics.openIssues ?? -1,
    },
    { title: "Stato", kind: "fit", cell: renderState, order: ({ report }) => (report ? 1 : 0) },
    {
      title: "Generato",
      cell: ({ report }) => report && twoLines(formatDateTime(report.generatedAt), report.generatedByName),
      order: ({ report }) => report?.generatedAt ?? "",
      spare: true,
    },
    { title: "Azioni", kind: "fit", cell: renderSteps },
  ];
}

/** What the calendar brings later on is open as well, and worries nobody. */
function needsCare({ sections }: StudioClientReport): boolean {
  // One section with a status other than "ok" is enough, and a report without sections passes as
  // fine. The open points in the metrics play no part, so a row may show some and still be green.
  return sections.some(({ status }) => status !== "ok");
}

function renderState({ report }: ReportRow): Markup {
  if (!report) return pill("amber", "Da preparare");
  // Colour and word are decided separately: a report with a PDF and one troubled section is an
  // amber "Pronto", a draft with every section in order a green "Bozza".
  return pill(needsCare(report) ? "amber" : "green", report.pdfPath ? "Pronto" : "Bozza");
}

function renderSteps({ companyId, period, report }: ReportRow): Markup {
  // The label follows the state of the report, but the action behind it is the same in all three
  // cases.
  const label = report ? (report.pdfPath ? "Esporta PDF" : "Aggiorna") : "Genera report";
  return html`
    <span class="actions">
      ${
        !report &&
        html`<button type="button" class="button small" data-action="studio-generate-closure" data-id="${companyId}" data-period="${period}">Prepara controlli</button>`
      }
      <button type="button" class="button small" data-action="studio-export-report" data-id="${companyId}" data-period="${period}">${label}</button>
    </span>`;
}

/**
 * Nothing is shown or reloaded if the command fails: the rejection goes straight to the caller.
 */
export async function exportReport(companyId: string, period: string): Promise<void> {
  const { path, report } = await telvara.command("studio.exportClientReport", { companyId, period });
  showExport({
    title: "Report cliente generato",
    content: report.title,
    note: report.summary,
    path,
  });
  // The rows are read from appState, which this function does not write itself. The reload comes
  // last and is awaited, so the promise settles only after it.
  await loadAppData();
}

/** One after the other for all clients without a report on the month. */
export function exportMissingReports(period = closingPeriod()): Promise<void> {
  // The rows are worked out again at the moment of the call, not taken from the drawn list, so
  // reports loaded since then are left out. With a client chosen, the run covers him alone.
  const missing = reportRows(period).filter((row) => row.period === period && !row.report);
  return doForClients(`Report di ${monthLabel(period)}`, missing, (companyId) =>
    telvara.command("studio.exportClientReport", { companyId, period }),
  );
}
