/*
 * Draws up a report on how one client stands, writes it as a PDF and keeps a record of it in the
 * store. The facts are gathered once from a loaded snapshot; metrics, summary and coloured
 * sections are all derived from them, and the PDF is laid out from that finished content alone, so
 * paper and record show the same figures. The stored record also carries the path of the file,
 * which is why the file is written before the store is changed.
 */
import { randomUUID } from "node:crypto";
import type {
  Commands,
  Company,
  CompanySelection,
  Scope,
  Snapshot,
  StudioClientReport,
} from "../../../shared/contracts";
import { todayUtc } from "../../../shared/dates";
import { formatEuro } from "../../../shared/format";
import { descending } from "../../../shared/lists";
import { roundMoney, sumMoney } from "../../../shared/money";
import { standing } from "../../../shared/reversal";
import { isDocumentSettled, isOpenF24, isPressing, isUrgent, nextSteps, noteMarker } from "../../../shared/studio";
import { counted } from "../../../shared/text";
import { vatLeft } from "../../../shared/vat";
import { recordsOfCompany } from "../../storage/remember";
import type { AppServices } from "../app-services";
import { assertStudioWorkflowAccess } from "../common/access";
import { currentPeriod } from "../common/activity";
import { appendOperationalAudit, userName } from "../common/audit";
import { primaryCompany, reachedRecords } from "../common/company-scope";
import { formatPdfAmount, timestampForFile, writeExport } from "../common/files";
import { buildAccountingTablePdf } from "../documents/pdf-writer";
import { resultOfMonth } from "../management/management";
import { companyVatPeriods, partsOfVat, vatPeriodOf } from "../taxes/periods";
import { companyAging } from "./aging";
import { openDeadlines } from "./deadlines";
import { companyF24Items } from "./f24";
import { missingOfPeriod } from "./missing";
import { leaveClosedNote } from "./notes";
import { companyReconciliation } from "./reconciliation";
import { openReviews } from "./reviews";

export function listStudioClientReports(
  data: Snapshot,
  scope: Scope,
  { companyId }: CompanySelection,
): StudioClientReport[] {
  // Newest first. The timestamps come from toISOString, whose fixed UTC form sorts as text in
  // order of time. The sort works in place on the array that reachedRecords hands back.
  return reachedRecords(data.studioClientReports, scope, companyId).sort(descending(({ generatedAt }) => generatedAt));
}

/** Writes down for a client how he stands, as a PDF, and keeps the report with the path of its file. */
export async function exportStudioClientReport(
  services: AppServices,
  scope: Scope,
  request: Commands["studio.exportClientReport"]["payload"],
): Promise<{ path: string; report: StudioClientReport }> {
  // Comes before the load, so that a refused user causes neither a read nor a file.
  assertStudioWorkflowAccess(scope);
  const data = await services.store.load();
  const company = primaryCompany(data, scope, request.companyId);
  // An empty period falls back to the current one too, not just an absent one.
  const period = request.period || currentPeriod(data, company.id);
  // Computed from the snapshot loaded above and not from the later draft: what others change while
  // the PDF is being written is not in this report.
  const content = buildStudioClientReport(data, company, period, scope);
  // A failed write throws here, before the store is touched, so no record is kept that points to a
  // file which was not written.
  const path = await writeExport(
    services.store.getBaseDir(),
    scope,
    ["studio"],
    `report-studio-${company.ragioneSociale}-${period}-${timestampForFile()}.pdf`,
    buildStudioClientReportPdf(content, company),
  );

  const report = { ...content, pdfPath: path };
  await services.store.mutate((draft) => storeReport(draft, scope, report, company));
  return { path, report };
}

/**
 * Runs inside the store's mutate call, so that report, closed note and audit entry are added to
 * the same draft. The report's id is given to the note's marker and to the audit entry, which ties
 * all three together.
 */
function storeReport(draft: Snapshot, scope: Scope, report: StudioClientReport, { ragioneSociale }: Company): void {
  const { id, companyId, period, metrics } = report;
  draft.studioClientReports.unshift(report);
  leaveClosedNote(draft, scope, {
    companyId,
    category: "gestionale",
    title: `Report cliente generato: ${period}`,
    content: `Report periodico generato e salvato in PDF. Margine ${formatEuro(metrics.margin)}, criticita aperte ${metrics.openIssues}. ${noteMarker("studio-report", id)}`,
  });
  appendOperationalAudit(
    draft,
    scope,
    "studio.exportClientReport",
    companyId,
    "studioClientReport",
    id,
    `Report Studio ${period} generato in PDF per ${ragioneSociale}.`,
  );
}

/**
 * What is known before the file exists; the path is added once it has been written.
 */
type ReportContent = Omit<StudioClientReport, "pdfPath">;
type Section = StudioClientReport["sections"][number];

function buildStudioClientReport(data: Snapshot, company: Company, period: string, scope: Scope): ReportContent {
  const facts = factsOf(data, company, period);
  const { revenues, costs, margin, vatPeriod, aging, deadlines, reviews, f24, bank, requests, missing } = facts;
  // Counts what is open today, whatever the month: 2 deadlines, 1 review, 1 F24 and 3 bank items
  // make 7. Missing documents are not part of the sum; they are named in the text.
  const openIssues = deadlines.length + reviews.length + f24.length + bank.length + requests.length;
  // Begins with a space because it is joined straight onto the summary sentence.
  const lacks = missing.length > 0 ? ` Manca ancora: ${missing.join("; ")}.` : "";
  return {
    id: randomUUID(),
    companyId: company.id,
    period,
    title: `Report studio ${company.ragioneSociale} - ${period}`,
    summary:
      openIssues > 0
        ? `Report generato con ${counted(openIssues, "punto operativo aperto", "punti operativi aperti")} da gestire prima della chiusura definitiva.${lacks}`
        : "Report generato senza criticita operative aperte rilevate dai dati disponibili.",
    generatedByUserId: scope.id,
    generatedByName: userName(data, scope.id),
    generatedAt: new Date().toISOString(),
    metrics: {
      revenues,
      costs,
      margin,
      vatBalance: vatLeft(vatPeriod),
      receivables: aging.receivablesTotal,
      payables: aging.payablesTotal,
      openIssues,
    },
    sections: sectionsOf(facts),
  };
}

/** What a month has brought, and what is open today. */
function factsOf(data: Snapshot, company: Company, period: string) {
  const { id: companyId } = company;
  const { revenues, costs } = resultOfMonth(data, companyId, period);
  const vatPeriod = vatPeriodOf(data, company, period);
  // Compared with the key of the VAT period, not with the requested month, so that the period
  // reported on does not count among its own arrears. The comparison is one of text and relies on
  // keys that sort by time.
  const earlier = companyVatPeriods(data, companyId).filter((one) => one.period < vatPeriod.period);
  // Revenues, costs, ledger documents and missing items belong to the month, while aging,
  // deadlines, reviews, F24 forms, bank items and requests are taken without regard to it. A month
  // is over only once a later one has begun: in June, May without costs is flagged, June is not
  // yet.
  return {
    revenues,
    costs,
    margin: roundMoney(revenues - costs),
    /** Once a month is over, its purchases should be there. */
    withoutCosts: revenues > 0 && costs === 0 && period < todayUtc().slice(0, 7),
    vatPeriod,
    earlierVat: sumMoney(earlier, ({ toPay }) => toPay),
    aging: companyAging(data, companyId),
    deadlines: nextSteps(openDeadlines(data, companyId)),
    reviews: openReviews(data, companyId),
    f24: companyF24Items(data, companyId).filter(isOpenF24),
    bank: companyReconciliation(data, companyId).filter(({ status }) => status !== "riconciliato"),
    documents: standing(recordsOfCompany(data.cashLedgerDocuments, companyId)).filter(({ date }) =>
      date.startsWith(period),
    ),
    requests: recordsOfCompany(data.studioDocumentRequests, companyId).filter(
      ({ status }) => !isDocumentSettled(status),
    ),
    missing: missingOfPeriod(data, companyId, period),
  };
}

/** Each with its colour: what the calendar brings later on is open, but nothing to worry about. */
function sectionsOf(facts: ReturnType<typeof factsOf>): Section[] {
  const { revenues, costs, margin, withoutCosts, vatPeriod, earlierVat, aging } = facts;
  const { deadlines, reviews, f24, bank, documents, requests, missing } = facts;
  const asLate = earlierVat > 0 ? ` Periodi precedenti ancora da versare ${formatEuro(earlierVat)}.` : "";
  const asked = requests.length > 0 ? ` Richieste documento aperte: ${requests.length}.` : "";
  // Either of these alone turns the bank section critical, ahead of the milder tests below.
  const isBlocked =
    f24.some(({ status }) => status === "bloccato") || bank.some(({ status }) => status === "pagamento_scaduto");
  // In each section the gravest test comes first, since the first match sets the colour. Revenues
  // of 1000 with costs of 1200 give a margin of -200 and so "critical"; revenues of 1000 without
  // costs in a past month give "warning". Deadlines colour their section only if one is pressing,
  // though the text counts them all.
  return [
    {
      title: "Andamento economico",
      status: revenues > 0 && margin < 0 ? "critical" : withoutCosts ? "warning" : "ok",
      detail: `Ricavi ${formatEuro(revenues)}, costi ${formatEuro(costs)}, margine ${formatEuro(margin)}.${withoutCosts ? " Nessun acquisto registrato nel periodo." : ""}`,
    },
    {
      title: "IVA e fiscalita",
      status: earlierVat > 0 || deadlines.some(isPressing) ? "warning" : "ok",
      detail: `Saldo IVA stimato ${formatEuro(vatLeft(vatPeriod))}.${partsOfVat(vatPeriod)}${asLate} Scadenze aperte: ${deadlines.length}.`,
    },
    {
      title: "Crediti e debiti",
      status: aging.overdueReceivables > 0 || aging.overduePayables > 0 ? "warning" : "ok",
      detail: `Crediti ${formatEuro(aging.receivablesTotal)}, debiti ${formatEuro(aging.payablesTotal)}, scaduto clienti ${formatEuro(aging.overdueReceivables)}.`,
    },
    {
      title: "Banca e F24",
      status: isBlocked ? "critical" : f24.some(isPressing) || bank.length > 0 ? "warning" : "ok",
      detail: `${f24.length} F24 da completare, ${counted(bank.length, "movimento o documento", "movimenti/documenti")} da riconciliare.`,
    },
    {
      title: "Documenti e review",
      status: reviews.some(isUrgent) ? "critical" : reviews.length + missing.length > 0 ? "warning" : "ok",
      detail: `${counted(reviews.length, "documento", "documenti")} da revisionare. Documenti prima nota nel periodo: ${documents.length}.${asked}`,
    },
  ];
}

/**
 * Typed over every section status, so a new status does not compile until it has a label here.
 */
const outcomes: Record<Section["status"], string> = {
  ok: "Ok",
  warning: "Da controllare",
  critical: "Da risolvere",
};

/**
 * Reads nothing but the report and the company, so the page cannot differ from what is stored.
 * Each section becomes one row, in the order in which sectionsOf lists them, and the summary goes
 * below the totals.
 */
function buildStudioClientReportPdf(report: ReportContent, company: Company): Iterable<Buffer> {
  const { revenues, costs, margin, vatBalance, receivables, payables, openIssues } = report.metrics;
  return buildAccountingTablePdf({
    title: report.title.toUpperCase(),
    company,
    period: `${report.period} | Generato da ${report.generatedByName}`,
    columns: [
      { label: "Esito", width: 80 },
      { label: "Area di controllo", width: 180 },
      { label: "Evidenza e prossima azione", width: 490 },
    ],
    rows: report.sections.map(({ status, title, detail }) => [outcomes[status], title, detail]),
    totals: [
      `Ricavi ${formatPdfAmount(revenues)} | Costi ${formatPdfAmount(costs)} | Margine ${formatPdfAmount(margin)}`,
      `IVA stimata ${formatPdfAmount(vatBalance)} | Crediti ${formatPdfAmount(receivables)} | Debiti ${formatPdfAmount(payables)}`,
      `Punti aperti ${openIssues}`,
      `Sintesi: ${report.summary}`,
    ],
    note: "Report operativo sui dati presenti in Telvara Nimbra. Verificare dati, allegati e normativa prima di invii fiscali o dichiarativi.",
  });
}
