/*
 * Collects what is still open between the accounting firm and its client: documents and invoices
 * to be judged, requests, payments without a movement, closing tasks and the report. Lists that
 * are needed more than once are filtered first, then each kind is summed up in a single finding
 * with a count. Findings on documents and invoices point to one record, those on requests, tasks
 * and the report to the company. The kinds overlap, so one record can be counted in several
 * findings and the counts must not be added up.
 */
import type { Company, FileAttachment, Invoice, StudioDocumentRequest } from "../../../shared/contracts";
import { todayUtc } from "../../../shared/dates";
import { isReplaced } from "../../../shared/invoices";
import { ifAny } from "../../../shared/lists";
import { isCheckDue, isDocumentSettled, isHandedIn } from "../../../shared/studio";
import { counted } from "../../../shared/text";
import { isFollowed } from "../../../shared/vat";
import { judgedDocuments } from "../cash/risk";
import { currentPeriod } from "../common/activity";
import { hasAttachment } from "../common/attachments";
import { invoiceToJudge } from "../common/judged-documents";
import { isJudged } from "../common/resolutions";
import type { Check, Checked, Finding } from "./check";

/**
 * These types make an invoice complex whatever its lines say. Other types become complex only
 * through a line, as isComplex decides.
 */
const complexTypes = ["TD04", "TD16", "TD17", "TD18", "TD19", "TD20", "TD21", "TD28", "TD29"];

/** What waits for the accounting firm, or for what the firm has asked. */
export const checkStudioQueue: Check = (data, company) => {
  const { cashLedgerDocuments, invoices, studioDocumentRequests, studioClosureTasks } = data;
  // Serves two findings that do not exclude each other: a document that is not green and also has
  // professional controls is counted once as a warning and once as critical.
  const judged = judgedDocuments(data, company.id);
  const onCompany = { entityType: "company", entityId: company.id } as const;
  // Reported as waiting to be verified, and those without a file a second time. With 4 handed in
  // and 1 of them lacking its file, the two findings count 4 and 1.
  const handedIn = studioDocumentRequests.filter(({ status }) => isHandedIn(status));
  // Everything not completed is open, and that includes the blocked tasks.
  const openChecks = studioClosureTasks.filter(({ status }) => status !== "completata");
  // A blocked task counts as blocked only when its check is due. Until then it stays among the
  // open ones and leads to the milder warning. As soon as one due task is blocked, the list for
  // that warning is emptied, so the checklist never gives both findings: 5 open tasks with 1 of
  // them blocked and due give one critical finding that counts 1.
  const blocked = openChecks.filter((task) => task.status === "bloccata" && isCheckDue(task));
  // An invoice leaves the queue of complex ones when it is replaced, not followed for this
  // company, or already judged. The judgement is looked up through invoiceToJudge, so it must be
  // asked with the same data the other lists come from. The F24 and payment findings go through
  // all cash documents and not through the judged ones, so a green document can still appear
  // there. The report check gives findings without an entity, which is added at the end.
  return [
    ...ifAny(
      judged.filter(({ risk }) => risk.level !== "verde"),
      (count, { id }): Finding => ({
        severity: "warning",
        title: "Documenti prima nota da validare",
        detail: `${counted(count, "documento cassa/F24/banca ha", "documenti cassa/F24/banca hanno")} semaforo giallo o rosso.`,
        impact: "Il professionista deve vedere solo i casi prioritari.",
        action: "Gestisci la coda commercialista e chiudi con nota/audit.",
        entityType: "cash",
        entityId: id,
      }),
    ),
    ...ifAny(
      invoices
        .filter((invoice) => isComplex(invoice) && !isReplaced(invoice) && isFollowed(company, invoice))
        .filter((invoice) => !isJudged(data, invoiceToJudge(data, invoice))),
      (count, { id }): Finding => ({
        severity: "critical",
        title: "Fatture complesse in coda",
        detail: `${counted(count, "fattura richiede", "fatture richiedono")} verifica professionale per TD/Natura IVA complessi.`,
        impact: "Reverse charge, estero, note credito e autofatture non vanno chiusi automaticamente.",
        action: "Apri il caso in coda commercialista.",
        entityType: "invoice",
        entityId: id,
      }),
    ),
    ...ifAny(
      judged.filter(({ professionalControls }) => professionalControls?.length),
      (count, { id }): Finding => ({
        severity: "critical",
        title: "Prima nota con casi fiscali speciali",
        detail: `${counted(count, "documento ha reverse", "documenti hanno reverse")} charge, split payment, ritenute, cespiti o estero.`,
        impact:
          "Il cliente vede il movimento, ma il professionista deve confermare il trattamento prima della chiusura.",
        action: "Apri il documento e valida i controlli professionali.",
        entityType: "cash",
        entityId: id,
      }),
    ),
    ...ifAny(
      studioDocumentRequests.filter(isOverdue),
      (count): Finding => ({
        severity: "warning",
        title: "Richieste documenti scadute",
        detail: `${counted(count, "richiesta documenti e scaduta e non ancora verificata", "richieste documenti sono scadute e non ancora verificate")}.`,
        impact: "La chiusura periodo puo restare ferma o basarsi su dati incompleti.",
        action: "Sollecita il cliente o chiudi la richiesta se non piu necessaria.",
        ...onCompany,
      }),
    ),
    ...ifAny(
      handedIn,
      (count): Finding => ({
        severity: "warning",
        title: "Documenti cliente da verificare",
        detail: `${counted(count, "richiesta risulta caricata", "richieste risultano caricate")} o in verifica.`,
        impact: "Serve conferma dello studio prima di usarle per IVA, prima nota o report.",
        action: "Apri Clienti studio e segna verificato/respinto.",
        ...onCompany,
      }),
    ),
    ...ifAny(
      handedIn.filter(lacksAttachment),
      (count): Finding => ({
        severity: "warning",
        title: "Richieste senza file archiviato",
        detail: `${counted(count, "richiesta e segnata come caricata/in verifica ma non ha", "richieste sono segnate come caricate/in verifica ma non hanno")} allegato nel fascicolo.`,
        impact: "Il controllo documentale non ha evidenza consultabile.",
        action: "Carica il file nella richiesta oppure respingila con nota al cliente.",
        ...onCompany,
      }),
    ),
    ...ifAny(
      cashLedgerDocuments.filter((document) => document.type === "f24" && lacksAttachment(document)),
      (count, { id }): Finding => ({
        severity: "critical",
        title: "F24 senza quietanza/allegato",
        detail: `${counted(count, "F24 non ha", "F24 non hanno")} file allegato o quietanza nel fascicolo.`,
        impact: "Versamenti fiscali non dimostrabili in caso di controllo o review cliente.",
        action: "Carica F24/quietanza e conferma pagamento nello Studio.",
        entityType: "cash",
        entityId: id,
      }),
    ),
    ...ifAny(
      cashLedgerDocuments.filter(({ paymentStatus, movementId }) => paymentStatus === "pagato" && !movementId),
      (count, { id }): Finding => ({
        severity: "warning",
        title: "Pagamenti non riconciliati in prima nota",
        detail: `${counted(count, "pagamento/incasso risulta pagato", "pagamenti/incassi risultano pagati")} ma senza movimento contabile collegato.`,
        impact: "Banca, scadenzario e bilancio possono non quadrare.",
        action: "Apri riconciliazione banca e collega o crea movimento.",
        entityType: "cash",
        entityId: id,
      }),
    ),
    ...ifAny(
      blocked,
      (count): Finding => ({
        severity: "critical",
        title: "Checklist chiusura bloccata",
        detail: `${counted(count, "controllo di chiusura e bloccato", "controlli di chiusura sono bloccati")}.`,
        impact: "Non consegnare report o liquidazioni definitive finche il blocco resta aperto.",
        action: "Apri checklist cliente, risolvi il blocco e completa la voce.",
        ...onCompany,
      }),
    ),
    ...ifAny(
      blocked.length > 0 ? [] : openChecks,
      (count): Finding => ({
        severity: "warning",
        title: "Checklist chiusura non completata",
        detail: `${counted(count, "controllo di chiusura periodo e ancora aperto", "controlli di chiusura periodo sono ancora aperti")}.`,
        impact: "Lo studio non ha ancora tracciato la chiusura professionale del periodo.",
        action: "Completa la checklist prima del report cliente.",
        ...onCompany,
      }),
    ),
    ...checkReport(data, company).map((finding) => ({ ...finding, ...onCompany })),
  ];
};

function isComplex({ type, lines }: Invoice): boolean {
  // One line is enough. The test on the beginning also takes in the subdivisions: an invoice of a
  // type not listed above, with one line N2.1 and one N6.3, is complex. A line without a nature
  // gives undefined, which counts as no match.
  return complexTypes.includes(type) || lines.some(({ vatNature }) => vatNature?.startsWith("N6"));
}

function isOverdue({ status, dueDate }: StudioDocumentRequest): boolean {
  // A request due today is not overdue yet, and one without a due date never is. The dates are
  // compared as text, which only works while both are written with year, month and day in that
  // order. The Boolean test has to come before the comparison, as the exclamation mark only quiets
  // the type checker.
  return !isDocumentSettled(status) && Boolean(dueDate) && dueDate! < todayUtc();
}

/**
 * Exported for the conservation check, so that both places agree on what counts as a missing file.
 * It takes just the record, which lets it be passed directly to filter.
 */
export function lacksAttachment(record: FileAttachment): boolean {
  return !hasAttachment(record);
}

/** A company at work has a report for the last month in which something happened. */
function checkReport(data: Checked, company: Company): Omit<Finding, "entityType" | "entityId">[] {
  const { invoices, cashLedgerDocuments, studioClosureTasks, studioClientReports } = data;
  const hasDocuments = invoices.length + cashLedgerDocuments.length > 0;
  // Without invoices or cash documents there is no month to ask for, and the period stays
  // undefined.
  const period = hasDocuments ? currentPeriod(data, company.id) : undefined;
  // An open closing task counts as work even when there are no documents. A company with neither
  // is not asked for a report.
  const hasWork = hasDocuments || studioClosureTasks.some(({ status }) => status !== "completata");
  // With a known period only a report for exactly that period will do: if documents have reached
  // May and the last report is for April, the warning appears. Without a period any report is
  // enough, so a company that has only open tasks and one old report gets no warning.
  if (!hasWork || studioClientReports.some((report) => !period || report.period === period)) return [];
  // The text names the period when there is one. It becomes part of the issue's id, so a missing
  // report for the next month is a new issue.
  return [
    {
      severity: "warning",
      title: "Report cliente non generato",
      detail: period
        ? `Non risulta un report studio per il periodo ${period}.`
        : "Non risulta ancora un report studio generato.",
      impact: "Il cliente non ha un riepilogo professionale tracciato di numeri, scadenze e azioni.",
      action: "Genera il PDF report dalla sezione Clienti studio.",
    },
  ];
}
