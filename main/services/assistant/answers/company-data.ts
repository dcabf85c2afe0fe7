/*
 * Turns figures already gathered in an AiContext into short Italian answers. The functions keep no
 * state and change nothing: each takes the context and returns a string. The data quality check
 * and the VAT estimate are put together from smaller lines, and both close with the audit summary
 * followed by an advised action. Both also quote journal sides only to those who have the
 * accounting module. The budget guidance and the request for details look at the profile alone and
 * quote no company figures.
 */
import { isVatRelevantInvoice } from "../../../../shared/amounts";
import { formatEuro } from "../../../../shared/format";
import { isToReplace } from "../../../../shared/invoices";
import { cents } from "../../../../shared/money";
import { closeSentence } from "../../../../shared/text";
import type { AiContext } from "../context";
import { countOpenActiveInvoices, hasInvoiceTotalsMismatch, journalSides } from "../figures";
import { hasModule } from "../roles";
import { conciseAnswer } from "../text";

// Answers over the data of the companies.

/** The month's figures. */
export function numbersLine({ kpis }: AiContext): string {
  const { revenueMonth, costMonth, grossMargin, vatPayable } = kpis;
  return `Numeri: ricavi ${formatEuro(revenueMonth)}, costi ${formatEuro(costMonth)}, margine ${formatEuro(grossMargin)}, IVA stimata ${formatEuro(vatPayable)}.`;
}

/**
 * The score is printed as it comes and has no say in the status. With no critical issues, 3
 * warnings and a score of 95 the line reads "Audit: da completare, score 95/100."
 */
export function auditSummaryLine({ auditReport }: AiContext): string {
  const { totals, score, issues } = auditReport;
  // The order of the tests matters: a single critical issue outweighs any number of warnings, and
  // "buono" needs both totals at zero.
  const status = totals.critical > 0 ? "critico" : totals.warning > 0 ? "da completare" : "buono";
  // Nothing is sorted here, so the order of the report decides which two issues are named. With no
  // issues the "Priorita" part is left out altogether.
  const priorities = issues
    .slice(0, 2)
    .map(({ severity, domain, title }) => `${severity.toUpperCase()} ${domain}: ${title}`);
  const summary = `Audit: ${status}, score ${score}/100.`;
  return priorities.length > 0 ? `${summary} Priorita: ${priorities.join("; ")}.` : summary;
}

/** To whom the journal is closed it would seem empty. */
function seesJournal(context: AiContext): boolean {
  return hasModule(context, "contabilita");
}

/**
 * With no invoices at all this is true as well, and a purchase that isn't relevant for VAT doesn't
 * make it false.
 */
function lacksPurchases({ invoices }: AiContext): boolean {
  return !invoices.some((invoice) => invoice.cycle === "passiva" && isVatRelevantInvoice(invoice));
}

/**
 * An invoice that meets both conditions still counts once.
 */
function countSdiAlerts({ invoices }: AiContext): number {
  return invoices.filter((invoice) => isToReplace(invoice) || invoice.sdiState === "in_coda").length;
}

/**
 * Only the last sentence depends on the profile: a "cliente" hears whom to ask for the permission,
 * everyone else what is updated after saving.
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
  // Sums of decimal amounts can be slightly off in floating point, as 0.1 + 0.2 is not exactly
  // 0.3. That is why the check for "quadrata" below compares the cents of both sides and not the
  // raw sums.
  const { debit, credit } = journalSides(movements);
  // The function is handed to filter directly, so it also receives the index and the array. A
  // second parameter added to it would be filled with the index.
  const mismatched = invoices.filter(hasInvoiceTotalsMismatch).length;
  const open = countOpenActiveInvoices(invoices);
  return conciseAnswer([
    closeSentence(`Risposta: controlli qualita dati per ${companyName}`),
    numbersLine(context),
    seesJournal(context)
      ? `Quadratura prima nota: Dare ${formatEuro(debit)} / Avere ${formatEuro(credit)} - ${cents(debit) === cents(credit) ? "quadrata" : "NON quadrata"}.`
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

/** Who charges no VAT settles none. */
export const withoutVat =
  "Risposta: in regime forfettario non c'e IVA da liquidare sulle vendite; resta dovuta solo quella sugli acquisti in reverse charge o dall'estero.";

/** The dashboard's estimate, with what is to be paid of the periods so far. */
export function vatEstimate(context: AiContext, toPay: readonly string[]): string {
  // An empty toPay joins to an empty string, which is falsy, so the sentence on nothing to pay
  // takes its place. Two entries "A" and "B" give "Scadenze: A; B."
  const { companyName, kpis, invoiceVat, movements, accountingRegime } = context;
  const { debit, credit } = journalSides(movements);
  // The fragment brings its own leading comma, so the line it is appended to still ends properly
  // when the journal is withheld and this is empty.
  const journal = seesJournal(context) ? `, prima nota Dare/Avere ${formatEuro(debit)} / ${formatEuro(credit)}` : "";
  // The estimate comes from the KPIs and the balance below from the invoices. They are printed
  // side by side and nothing here makes them agree.
  return conciseAnswer([
    closeSentence(`Risposta: IVA stimata ${formatEuro(kpis.vatPayable)} per ${companyName}`),
    `Periodo: ${kpis.periodLabel}.`,
    `Scadenze: ${toPay.join("; ") || "non risulta IVA da versare nei dati visibili"}.`,
    `Controllo: IVA vendite ${formatEuro(invoiceVat.salesVat)}, IVA acquisti ${formatEuro(invoiceVat.purchaseVat)}, saldo da fatture ${formatEuro(invoiceVat.balance)}.`,
    accountingRegime === "forfettario" ? withoutVat : undefined,
    `Da verificare: passive mancanti ${lacksPurchases(context) ? "si" : "no"}, alert SDI ${countSdiAlerts(context)}${journal}.`,
    auditSummaryLine(context),
    "Azione: genera registri e liquidazione solo dopo fatture passive, note credito, reverse/split e riconciliazioni.",
  ]);
}

/**
 * Profiles without an entry get the general wording in requestForDetails. The mapped type ties the
 * keys to the known profiles, so a misspelt one fails to compile.
 */
const details: { [Profile in AiContext["profile"]]?: string } = {
  commercialista:
    "Indica il cliente, l'adempimento o il documento, il periodo interessato e il risultato che vuoi verificare.",
  contabile: "Indica il documento o movimento, la data/competenza, gli importi e i conti coinvolti.",
};

export function requestForDetails({ profile }: AiContext): string {
  return conciseAnswer([
    "Non ho elementi sufficienti per darti una risposta professionale affidabile su questa richiesta.",
    details[profile] ??
      "Indica cosa vuoi controllare, il periodo e l'eventuale fattura, pagamento, scadenza o importo coinvolto.",
    "Puoi anche chiedere: fatture non inviate, liquidazione IVA, quadratura prima nota, margine, scadenze, ravvedimento o situazione crediti/debiti.",
    "Non uso automaticamente i numeri aziendali finche la domanda non richiede una vera analisi dei dati.",
  ]);
}
