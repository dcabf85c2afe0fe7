/*
 * Carries out the two commands of the balance page, export and saving the closing, and shows their
 * outcome. Both send the company of the books and the year of the report on screen over the bridge
 * and wait for the reply. If a command fails, its error goes to the caller and the steps after it
 * do not run. Saving also replaces the report in appState and then reloads the data.
 */
import type { Commands } from "../../shared/contracts";
import { formatDateTime } from "../../shared/format";
import { companyOfBooks } from "../records/active-client";
import { companyDisplayName } from "../records/labels";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { showDetail, showExport } from "../shell/detail";
import { loadAppData } from "../shell/loader";
import type { Arguments } from "../shell/registry";
import { facts, renderInfoField } from "../ui/components";
import { html } from "../ui/html";
import { openChecks } from "./balance-view";

type Report = Commands["balance.exportReport"]["payload"]["reportType"];

/**
 * Without a report type the complete one is exported. Any format other than "csv", even a missing
 * one, becomes a PDF.
 */
export async function exportBalance({ reportType = "completo", format }: Arguments): Promise<void> {
  const { path, rows } = await telvara.command("balance.exportReport", {
    companyId: companyOfBooks()?.id,
    year: appState.balance?.year,
    reportType: reportType as Report,
    format: format === "csv" ? "csv" : "pdf",
  });
  showExport({
    title: "Prospetto di bilancio esportato",
    content: `${rows} voci esportate`,
    note: "Prospetto gestionale con origine contabile, da validare professionalmente per gli usi civilistici.",
    path,
  });
}

/** Keeps the balance as it stands. From now on whoever changes the year is told. */
export async function saveClosing(): Promise<void> {
  // Without a loaded report the closing is saved for the current calendar year.
  const year = appState.balance?.year ?? new Date().getFullYear();
  const report = await telvara.command("balance.saveClosing", { year, companyId: companyOfBooks()?.id });
  // The reply takes the place of the old report before the dialog opens, so the way back to the
  // balance already finds the saved one.
  appState.balance = report;
  showDetail({
    title: "Chiusura bilancio salvata",
    body: html`
      ${facts(html`
        ${renderInfoField("Anno", String(report.year))}
        ${renderInfoField("Azienda", companyDisplayName(report.companyId))}
        ${renderInfoField("Salvata il", report.savedAt && formatDateTime(report.savedAt))}
        ${renderInfoField("Controlli aperti", String(openChecks(report.closingSteps)))}`)}
      <div class="actions"><button type="button" class="button" data-view="balance">Torna al bilancio</button></div>`,
  });
  // Comes after the dialog, so the confirmation does not have to wait for the reload.
  await loadAppData({ sync: false, silent: true });
}
