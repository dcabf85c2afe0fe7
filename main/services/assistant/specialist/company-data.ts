/*
 * Writes Italian answers to common questions about company data: data quality, the firm's work
 * queue, priorities, VAT, invoices and margin. The functions that use figures count or filter what
 * the context holds, then hand an ordered list of lines to conciseAnswer, with undefined for a
 * line that does not apply. Small counters at the top are shared, so that different answers agree
 * on the same numbers. Journal figures are printed after asking seesJournal. Two answers, on the
 * budget and on missing details, depend on the user's profile alone.
 */
import { isVatRelevantInvoice } from "../../../../shared/amounts";
import { formatEuro } from "../../../../shared/format";
import { isToReplace } from "../../../../shared/invoices";
import { differs } from "../../../../shared/money";
import { closeSentence } from "../../../../shared/text";
import { journalSides } from "../../accounting/journal";
import type { AiContext } from "../context";
import { countOpenActiveInvoices, hasInvoiceTotalsMismatch, issuedInvoices, unclassifiedLines } from "../figures";
import { openDeadlines } from "../open-work";
import { hasModule } from "../roles";
import { isNumberedThroughout } from "../rows/flaws";
import { conciseAnswer } from "../text";
import { auditSummaryLine, limitsLine, listLine, monthLine, numbersLine, priorityLabel } from "./lines";

// Answers over the data of the companies.

/** The invoices that count: received, or sent. */
function relevantInvoices({ invoices }: AiContext) {
  // Both counts start from the same filtered list, so an invoice left out here affects neither.
  const relevant = invoices.filter(isVatRelevantInvoice);
  const issued = relevant.filter(({ cycle }) => cycle === "attiva");
  // Received is what remains once the issued ones are taken away: 10 relevant invoices with 7
  // "attiva" give 3. Unclassified counts lines, not invoices, and looks at issued ones.
  return { unclassified: unclassifiedLines(issued).length, received: relevant.length - issued.length };
}

/** To whom the journal is closed it would seem empty. */
export function seesJournal(context: AiContext): boolean {
  // Answers that quote journal totals or movement counts ask this first, because a zero would be
  // read as a real figure by someone who merely lacks access.
  return hasModule(context, "contabilita");
}

function countSdiAlerts({ invoices }: AiContext): number {
  // An invoice that meets both conditions counts once. The cycle is not tested here, so the count
  // runs over the whole list.
  return invoices.filter((invoice) => isToReplace(invoice) || invoice.sdiState === "in_coda").length;
}

/**
 * Explains where to go and how the variance is obtained, without quoting amounts. The profile
 * changes just the last line: a "cliente" is told whom to ask, the others what updates after
 * saving.
 */
export function budgetGuidance({ profile }: AiContext): string {
  return conciseAnswer([
    "Il budget si trova in Contabilita > Costi, ricavi e margini > Imposta budget.",
    "Inserisci il margine obiettivo per ogni mese dell'anno selezionato: il budget non viene calcolato in automatico e non arriva da fatture o prima nota.",
    "Ricavi e costi consuntivi arrivano dai documenti e dalle voci gestionali registrate. Lo scostamento mostrato e: margine consuntivo meno budget.",
    profile === "cliente"
      ? "Se il pulsante non e disponibile, chiedi a un amministratore, contabile o commercialista con permesso di controllo di gestione."
      : "Dopo il salvataggio, grafico, KPI e dettaglio analitico si aggiornano sul perimetro selezionato.",
  ]);
}

export function dataQuality(context: AiContext): string {
  const { companyName, invoices, movements } = context;
  // The sums are taken in any case, but their line is printed only if the journal is open to this
  // user.
  const { debit, credit } = journalSides(movements);
  // Mismatches and open invoices are counted over the full invoice list, the same one whose length
  // is quoted when no total is wrong.
  const mismatched = invoices.filter(hasInvoiceTotalsMismatch).length;
  const open = countOpenActiveInvoices(invoices);
  // The numbering line appears when no number is missing and is left out otherwise; that answer
  // does not describe gaps.
  return conciseAnswer([
    closeSentence(`Risposta: controlli qualita dati per ${companyName}`),
    numbersLine(context),
    monthLine(context),
    isNumberedThroughout(context) ? "Numerazione delle fatture emesse: nessun numero mancante." : undefined,
    seesJournal(context)
      ? `Quadratura prima nota: Dare ${formatEuro(debit)} / Avere ${formatEuro(credit)} - ${differs(debit, credit) ? "NON quadrata" : "quadrata"}.`
      : undefined,
    mismatched > 0
      ? `Fatture: ${mismatched} documenti con totali non coerenti alle righe.`
      : `Fatture: totali coerenti sulle ${invoices.length} fatture visibili.`,
    open > 0
      ? `Ciclo SDI: ${open} fatture attive non ancora chiuse/consegnate.`
      : "Ciclo SDI: nessuna fattura attiva aperta nel perimetro dati.",
    auditSummaryLine(context),
    "Azione: usa Audit dati e Qualita dati per correggere rossi/gialli prima di chiudere IVA, bilancio o report.",
  ]);
}

/**
 * Deadlines, reviews and open notes go through listLine, which shows the first three in the order
 * received and has a sentence of its own for an empty list. Nothing is sorted here, so whatever
 * should be seen first must already come first.
 */
export function studioQueue(context: AiContext): string {
  const { companyName, companyCount, invoices, movements, reviewDocuments, professionalNotes } = context;
  // The comma belongs to the optional part, so the sentence still reads well when the movement
  // count is withheld.
  return conciseAnswer([
    closeSentence(`Risposta: coda studio per ${companyName}`),
    `Perimetro: ${companyCount} aziende, ${invoices.length} fatture${seesJournal(context) ? `, ${movements.length} movimenti` : ""}.`,
    listLine(
      "Scadenze",
      openDeadlines(context),
      ({ title, dueDate }) => `${title} ${dueDate}`,
      "Nessuna scadenza fiscale calcolabile dai dati caricati.",
    ),
    listLine(
      "Revisioni",
      reviewDocuments,
      ({ priority, title }) => `${priorityLabel(priority)} ${title}`,
      "Non risultano documenti critici da revisionare.",
    ),
    auditSummaryLine(context),
    listLine(
      "Note aperte",
      professionalNotes.filter(({ status }) => status === "aperta"),
      ({ title }) => title,
      "Non ci sono note professionali aperte.",
    ),
    "Azione: valida solo rossi/gialli, chiedi integrazioni al cliente e chiudi con audit log.",
  ]);
}

export function priorities(context: AiContext): string {
  const { unclassified, received } = relevantInvoices(context);
  // Takes the first three work items as they come, so their ranking is decided before this point.
  // The place counts from 0, hence the + 1.
  const work = context.workItems
    .slice(0, 3)
    .map(
      ({ priority, title, actionLabel }, place) =>
        `${place + 1}. ${priorityLabel(priority)} - ${title}: ${actionLabel}.`,
    );
  // The items form a single entry with inner line breaks. With no work items the join gives an
  // empty string, and || puts the reassuring sentence in its place.
  return conciseAnswer([
    closeSentence(`Risposta: priorita operative per ${context.companyName}`),
    work.join("\n") || "Non risultano urgenze operative sul perimetro dati attuale.",
    numbersLine(context),
    monthLine(context),
    auditSummaryLine(context),
    limitsLine(context, unclassified, received),
    "Azione: chiudi prima SDI/classificazioni, poi prima nota, poi margine.",
  ]);
}

/**
 * The headline amount comes from the KPIs, while the check line and the outcome come from the VAT
 * computed on invoices. Debit or credit follows the sign of the latter, and a balance of 0 is
 * worded as a debit.
 */
export function vatEstimate(context: AiContext): string {
  const { companyName, kpis, invoiceVat, movements } = context;
  // Here balance is sales VAT against purchase VAT, not the company's balance sheet.
  const { salesVat, purchaseVat, balance } = invoiceVat;
  const { debit, credit } = journalSides(movements);
  // Carries its own leading comma because it is appended to the end of another sentence; an empty
  // string leaves that sentence whole.
  const journal = seesJournal(context) ? `, prima nota Dare/Avere ${formatEuro(debit)} / ${formatEuro(credit)}` : "";
  return conciseAnswer([
    closeSentence(`Risposta: IVA stimata ${formatEuro(kpis.vatPayable)} per ${companyName}`),
    `Controllo: IVA vendite ${formatEuro(salesVat)}, IVA acquisti ${formatEuro(purchaseVat)}, saldo da fatture ${formatEuro(balance)}.`,
    `Esito: possibile ${balance >= 0 ? "debito" : "credito"} IVA sui dati caricati.`,
    `Da verificare: passive mancanti ${relevantInvoices(context).received === 0 ? "si" : "no"}, alert SDI ${countSdiAlerts(context)}${journal}.`,
    auditSummaryLine(context),
    "Azione: genera registri e liquidazione solo dopo fatture passive, note credito, reverse/split e riconciliazioni.",
  ]);
}

export function unsentInvoices({ invoices }: AiContext): string {
  const open = countOpenActiveInvoices(invoices);
  // Drafts are counted apart and get their own line, since they must be issued before they can be
  // sent. The line is dropped when there are none.
  const drafts = invoices.filter(({ cycle, state }) => cycle === "attiva" && state === "bozza").length;
  return conciseAnswer([
    open > 0
      ? `Si: hai ${open} fatture attive non ancora inviate/consegnate allo SDI.`
      : "Al momento non vedo fatture attive aperte per invio SDI nel perimetro caricato.",
    open > 0
      ? "Impatto: non e uno scarto SDI, quindi alert SDI puo essere 0, ma il ciclo non e chiuso."
      : "Se una fattura e solo in bozza, il problema e diverso: va prima emessa/validata e poi trasmessa.",
    drafts > 0 ? `In piu ci sono ${drafts} bozze: quelle non sono ancora pronte per SDI.` : undefined,
    "Azione: valida XML, invia/esporta, collega ricevuta e registra solo dopo tracciamento.",
  ]);
}

/**
 * The outcome is chosen in order of urgency: alerts first, then open invoices, then neither. With
 * 0 alerts and 4 open invoices it warns that no rejection does not mean a closed cycle.
 */
export function invoiceCheck(context: AiContext): string {
  const { companyName, invoices } = context;
  const { unclassified, received } = relevantInvoices(context);
  // Issued invoices are counted by issuedInvoices and received ones by relevantInvoices, two
  // separate filters, so the two numbers need not add up to the length of the list.
  const issued = issuedInvoices(invoices).length;
  const open = countOpenActiveInvoices(invoices);
  const alerts = countSdiAlerts(context);
  return conciseAnswer([
    closeSentence(`Risposta: controllo fatture e SDI per ${companyName}`),
    `Fatture attive totali: ${issued}. Fatture aperte SDI: ${open}. Fatture passive: ${received}. Alert SDI: ${alerts}.`,
    alerts > 0
      ? "Rischio: gestire code/scarti SDI prima della chiusura amministrativa."
      : open > 0
        ? "Attenzione: assenza di scarti non significa ciclo chiuso se ci sono non_inviata/in_coda."
        : "Non risultano alert SDI sul perimetro dati attuale.",
    `Da classificare: ${unclassified} righe.`,
    auditSummaryLine(context),
    "Azione: apri le fatture aperte, valida XML e ricevute, poi contabilizza.",
  ]);
}

/**
 * A margin of 0 takes the positive wording. Revenue, cost and margin belong to the month, while
 * the EBITDA beside them is labelled year to date.
 */
export function monthlyMargin(context: AiContext): string {
  const { companyName, kpis } = context;
  const { unclassified, received } = relevantInvoices(context);
  return conciseAnswer([
    closeSentence(`Risposta: margine mese ${formatEuro(kpis.grossMargin)} per ${companyName}`),
    `Numeri: ricavi ${formatEuro(kpis.revenueMonth)}, costi ${formatEuro(kpis.costMonth)}, EBITDA YTD ${formatEuro(kpis.ebitda)}.`,
    kpis.grossMargin < 0
      ? "Esito: margine negativo, da analizzare subito."
      : "Esito: margine positivo sui dati caricati.",
    limitsLine(context, unclassified, received),
    auditSummaryLine(context),
    "Azione: controlla costi ricorrenti/straordinari, centri di costo e ricavi non ancora fatturati.",
  ]);
}

/**
 * Holds just the profiles with a request of their own; the rest fall back to the general wording
 * through ??.
 */
const details: { [Profile in AiContext["profile"]]?: string } = {
  commercialista:
    "Indica il cliente, l'adempimento o il documento, il periodo interessato e il risultato che vuoi verificare.",
  contabile: "Indica il documento o movimento, la data/competenza, gli importi e i conti coinvolti.",
};

/**
 * Used to ask for more instead of guessing, so it quotes no company figure, as its last line tells
 * the user.
 */
export function requestForDetails({ profile }: AiContext): string {
  return conciseAnswer([
    "Non ho elementi sufficienti per darti una risposta professionale affidabile su questa richiesta.",
    details[profile] ??
      "Indica cosa vuoi controllare, il periodo e l'eventuale fattura, pagamento, scadenza o importo coinvolto.",
    "Puoi anche chiedere: fatture non inviate, liquidazione IVA, quadratura prima nota, margine, scadenze, ravvedimento o situazione crediti/debiti.",
    "Non uso automaticamente i numeri aziendali finche la domanda non richiede una vera analisi dei dati.",
  ]);
}
