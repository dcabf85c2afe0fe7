/*
 * Saves the balance of a year as a closing and exports it as CSV or PDF. Both paths pick the
 * company within the scope and compute the balance afresh from the journal, so an export shows
 * today's figures even when a closing was saved. Saving changes the draft it is given, while
 * exporting loads the store's data and hands the finished content to exportWithAudit. The sections
 * chosen by report type feed both formats.
 */
import type { BalanceLine, BalanceReport, Commands, ExportedFile, Scope, Snapshot } from "../../../shared/contracts";
import { isBookYear } from "../../../shared/dates";
import { sumMoney } from "../../../shared/money";
import { reading } from "../../storage/draft";
import type { AppServices } from "../app-services";
import { onlyCompany, primaryCompany } from "../common/company-scope";
import { exportWithAudit } from "../common/exports";
import { buildSemicolonCsv, formatCsvAmount, formatPdfAmount, timestampForFile } from "../common/files";
import { buildAccountingTablePdf } from "../documents/pdf-writer";
import { computeBalanceFromMovements, resultOf } from "./balance";

/** Keeps a year's balance as it stands now; an earlier closing of that year is replaced. */
export function saveBalanceClosing(
  draft: Snapshot,
  scope: Scope,
  { companyId, year = new Date().getFullYear() }: NonNullable<Commands["balance.saveClosing"]["payload"]>,
): BalanceReport {
  // Checked before anything else, so a bad year leaves the draft as it was.
  if (!isBookYear(year)) throw new Error("Anno di chiusura non valido.");
  const data = reading(draft);
  const company = primaryCompany(data, scope, companyId);
  const balance = computeBalanceFromMovements(data, onlyCompany(company.id), year);
  // The id depends on company and year alone, so a repeated closing keeps it. savedAt is what
  // makes balanceWithClosings treat the report as a closing.
  const report: BalanceReport = {
    ...balance,
    id: `balance-closing-${balance.companyId}-${year}`,
    savedAt: new Date().toISOString(),
  };
  // The new closing goes first, as getCurrentBalance takes the first it finds. Other years and
  // other companies are kept.
  draft.balanceReports = [
    report,
    ...data.balanceReports.filter((earlier) => earlier.companyId !== report.companyId || earlier.year !== year),
  ];
  return report;
}

const balanceTitles: Record<string, string> = {
  patrimoniale: "STATO PATRIMONIALE",
  economico: "CONTO ECONOMICO",
};

export async function exportBalanceReport(
  services: AppServices,
  scope: Scope,
  { companyId, year = new Date().getFullYear(), reportType, format }: Commands["balance.exportReport"]["payload"],
): Promise<ExportedFile> {
  const data = await services.store.load();
  const company = primaryCompany(data, scope, companyId);
  const balance = computeBalanceFromMovements(data, onlyCompany(company.id), year);
  const sections = sectionsOf(balance, reportType);
  const rows = sections.flatMap(({ title, lines }) => lines.map((line) => ({ title, ...line })));

  // The CSV holds the bare lines, while the PDF ends each section with a total. Any format other
  // than csv is built as a PDF.
  const content =
    format === "csv"
      ? buildSemicolonCsv(
          ["Sezione", "Codice", "Voce", "Importo"],
          rows.map((row) => [row.title, row.code, row.label, formatCsvAmount(row.amount)]),
        )
      : buildAccountingTablePdf({
          title: balanceTitles[reportType] ?? "BILANCIO COMPLETO",
          company,
          period: `Esercizio ${year}`,
          columns: [
            { label: "Sezione", width: 165 },
            { label: "Codice", width: 90 },
            { label: "Voce", width: 410 },
            { label: "Importo", width: 105, align: "right" },
          ],
          rows: sections.flatMap(({ title, lines }) => [
            ...lines.map((line) => [title, line.code, line.label, formatPdfAmount(line.amount)]),
            [title, "", `TOTALE ${title}`, formatPdfAmount(sectionTotal(lines))],
          ]),
          totals: [`Risultato d'esercizio ${formatPdfAmount(resultOf(balance))}`],
          note: "Documento gestionale, da validare dal professionista. Non sostituisce il bilancio civilistico definitivo.",
        });

  const path = await exportWithAudit(services, scope, {
    folder: ["bilancio"],
    fileName: `bilancio-${reportType}-${company.ragioneSociale}-${year}-${timestampForFile()}.${format}`,
    content,
    companyId: company.id,
    action: "balance.exportReport",
    entityType: "balance",
    entityId: String(year),
    message: `${reportType} esportato in ${format.toUpperCase()}.`,
  });
  // Counts the lines of the balance, without the total rows that the PDF adds.
  return { path, rows: rows.length };
}

function sectionsOf(balance: BalanceReport, reportType: string): { title: string; lines: BalanceLine[] }[] {
  const sheet = [
    { title: "ATTIVO", lines: balance.assets },
    { title: "PASSIVO E PATRIMONIO NETTO", lines: balance.liabilities },
  ];
  const profitAndLoss = { title: "CONTO ECONOMICO", lines: balance.profitAndLoss };
  if (reportType === "patrimoniale") return sheet;
  if (reportType === "economico") return [profitAndLoss];
  // An unknown type gets the complete balance, in line with the fallback title of the PDF.
  return [...sheet, profitAndLoss];
}

/** The year's result stands among the lines that make it and does not count twice. */
function sectionTotal(lines: BalanceLine[]): number {
  // Revenues of 1000, costs of -600 and the result line of 400 total 400, where a plain sum would
  // say 800.
  return sumMoney(lines, (line) => (line.code === "RIS" ? 0 : line.amount));
}
