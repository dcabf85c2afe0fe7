import { invoiceAccountingSign, isVatRelevantInvoice, openAmount } from "../../../../shared/amounts";
import type { F24OperationalItem, Invoice } from "../../../../shared/contracts";
import { formatEuro } from "../../../../shared/format";
import { isToReplace } from "../../../../shared/invoices";
import { ascending } from "../../../../shared/lists";
import { cents, sumMoney } from "../../../../shared/money";
import { closeSentence } from "../../../../shared/text";
import type { AiContext } from "../context";
import {
  countOpenActiveInvoices,
  hasInvoiceTotalsMismatch,
  issuedInvoices,
  journalSides,
  unclassifiedLines,
} from "../figures";
import { isOverdue, openDeadlines, openF24 } from "../open-work";
import { vatOfPeriod } from "../operational/books";
import { askedPeriod } from "../question";
import { hasModule } from "../roles";
import { conciseAnswer, formatIsoDate } from "../text";
import { auditSummaryLine, limitsLine, listLine, numbersLine, priorityLabel } from "./lines";

// Answers over the data of the companies.

/** The invoices that count: received, or sent. */
function relevantInvoices({ invoices }: AiContext) {
  const relevant = invoices.filter(isVatRelevantInvoice);
  const issued = relevant.filter(({ cycle }) => cycle === "attiva");
  return { unclassified: unclassifiedLines(issued).length, received: relevant.length - issued.length };
}

/** To whom the journal is closed it would seem empty. */
function seesJournal(context: AiContext): boolean {
  return hasModule(context, "contabilita");
}

function countSdiAlerts({ invoices }: AiContext): number {
  return invoices.filter((invoice) => isToReplace(invoice) || invoice.sdiState === "in_coda").length;
}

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
  const { debit, credit } = journalSides(movements);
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

export function studioQueue(context: AiContext): string {
  const { companyName, companyCount, invoices, movements, reviewDocuments, professionalNotes } = context;
  return conciseAnswer([
    closeSentence(`Risposta: coda studio per ${companyName}`),
    `Perimetro: ${companyCount} aziende, ${invoices.length} fatture, ${movements.length} movimenti.`,
    listLine(
      "Scadenze",
      openDeadlines(context),
      ({ title, dueDate }) => `${title} ${formatIsoDate(dueDate)}`,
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
  const work = context.workItems
    .slice(0, 3)
    .map(
      ({ priority, title, actionLabel }, place) =>
        `${place + 1}. ${priorityLabel(priority)} - ${title}: ${actionLabel}.`,
    );
  return conciseAnswer([
    closeSentence(`Risposta: priorita operative per ${context.companyName}`),
    work.join("\n") || "Non risultano urgenze operative sul perimetro dati attuale.",
    numbersLine(context),
    auditSummaryLine(context),
    limitsLine(context, unclassified, received),
    "Azione: chiudi prima SDI/classificazioni, poi prima nota, poi margine.",
  ]);
}

/** What is to be paid now is of the months before. */
function vatToPay(context: AiContext): string | undefined {
  if (context.companyCount > 1) return undefined;
  const payments = openF24(context)
    .filter(({ title, amount }) => /\bIVA\b/.test(title) && amount > 0)
    .sort(ascending(({ dueDate }) => dueDate));
  const overdue = payments.filter(isOverdue);
  const each = ({ title, amount, dueDate }: F24OperationalItem) =>
    `${title} ${formatEuro(amount)} entro il ${formatIsoDate(dueDate)}`;
  const late = formatEuro(sumMoney(overdue, ({ amount }) => amount));
  const said = overdue.length > 3 ? [`${overdue.length} F24 IVA gia scaduti per ${late}`] : overdue.map(each);
  const ahead = payments.filter((payment) => !isOverdue(payment)).map(each);
  return payments.length > 0 ? `Da versare: ${[...said, ...ahead].join("; ")}.` : undefined;
}

/** Who charges no VAT settles none. */
const withoutVat =
  "Esito: in regime forfettario non c'e IVA da liquidare sulle vendite; resta dovuta solo quella sugli acquisti in reverse charge o dall'estero.";

export function vatEstimate(context: AiContext, question: string): string {
  const { companyName, kpis, invoiceVat, movements, accountingRegime } = context;
  const { debit, credit } = journalSides(movements);
  const journal = seesJournal(context) ? `, prima nota Dare/Avere ${formatEuro(debit)} / ${formatEuro(credit)}` : "";
  const ofPeriod = vatOfPeriod(question, context);
  const checks = [
    `Controllo: IVA vendite ${formatEuro(invoiceVat.salesVat)}, IVA acquisti ${formatEuro(invoiceVat.purchaseVat)}, saldo da fatture ${formatEuro(invoiceVat.balance)}.`,
    accountingRegime === "forfettario"
      ? withoutVat
      : `Esito: possibile ${kpis.vatPayable >= 0 ? "debito" : "credito"} IVA sui dati caricati.`,
  ];
  return conciseAnswer([
    closeSentence(`Risposta: ${ofPeriod ?? `IVA stimata ${formatEuro(kpis.vatPayable)}`} per ${companyName}`),
    ofPeriod ? undefined : `Periodo: ${kpis.periodLabel}.`,
    vatToPay(context),
    ...(ofPeriod ? [] : checks),
    `Da verificare: passive mancanti ${relevantInvoices(context).received === 0 ? "si" : "no"}, alert SDI ${countSdiAlerts(context)}${journal}.`,
    auditSummaryLine(context),
    "Azione: genera registri e liquidazione solo dopo fatture passive, note credito, reverse/split e riconciliazioni.",
  ]);
}

export function unsentInvoices({ invoices }: AiContext): string {
  const open = countOpenActiveInvoices(invoices);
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

/** The invoices of the time that a question names. Of a draft nothing is owed. */
function invoicesOfPeriod(question: string, { invoices, settledInvoices }: AiContext): string | undefined {
  const period = askedPeriod(question);
  if (!period) return undefined;
  const settled = new Map(settledInvoices.map((invoice) => [invoice.id, invoice]));
  const ofCycle = (wanted: Invoice["cycle"]) => {
    const found = invoices.filter(
      ({ cycle, state, issueDate }) =>
        cycle === wanted &&
        !["bozza", "scartata", "archiviata"].includes(state) &&
        period.months.includes(issueDate.slice(0, 7)),
    );
    const open = sumMoney(found, (invoice) => openAmount(invoice, settled.get(invoice.id)));
    const total = sumMoney(found, (invoice) => invoiceAccountingSign(invoice) * invoice.totale);
    return `${found.length} per ${formatEuro(total)}, ancora da ${wanted === "attiva" ? "incassare" : "pagare"} ${formatEuro(open)}`;
  };
  return `Fatture ${period.label}: attive ${ofCycle("attiva")}; passive ${ofCycle("passiva")}.`;
}

export function invoiceCheck(context: AiContext, question: string): string {
  const { companyName, invoices } = context;
  const { unclassified, received } = relevantInvoices(context);
  const issued = issuedInvoices(invoices).length;
  const open = countOpenActiveInvoices(invoices);
  const alerts = countSdiAlerts(context);
  return conciseAnswer([
    invoicesOfPeriod(question, context),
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
