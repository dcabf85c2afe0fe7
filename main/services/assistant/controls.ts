/*
 * Rates how far a question can be handled without a professional, and words how reliable the
 * loaded data is. The rating normalizes the question, gathers red reasons from its topics and from
 * the critical state of the data, and looks for yellow ones only when there is no red; a route
 * without either is green. The reliability text ignores the question and counts open points over
 * the same invoices, movements and audit report. Both paths share the journal check and the
 * invoice figures, so they agree on what is unbalanced or unclassified. Nothing here changes the
 * context.
 */
import type { AccountingMovement, AuditIssue, Invoice, Priority } from "../../../shared/contracts";
import { formatEuro } from "../../../shared/format";
import { differs } from "../../../shared/money";
import { journalSides } from "../accounting/journal";
import type { AiContext } from "./context";
import { countOpenActiveInvoices, hasInvoiceTotalsMismatch, unclassifiedLines } from "./figures";
import { anyOf, conciseAnswer, normalizeQuestion } from "./text";

/** How far a question may be dealt with without a professional: a traffic light. */
export interface ProfessionalRoute {
  /**
   * The first list of reasons that isn't empty sets the colour: red wins over yellow, and green is
   * left when both are empty.
   */
  level: "rosso" | "giallo" | "verde";
  title: string;
  /**
   * Holds one to five texts: red and yellow are cut to five, and green brings a fixed one of its
   * own.
   */
  reasons: string[];
  action: string;
}

/**
 * One of these in the question is enough for red, whatever the data say. Reasons follow the order
 * of this list, not that of the question.
 */
const sensitiveTopics = [
  "reverse charge",
  "inversione contabile",
  "split payment",
  "ritenuta",
  "estera",
  "estero",
  "intracomunitaria",
  "autofattura",
  "nota di credito",
  "cespite",
  "ammortamento",
  "accertamento",
  "sanzion…",
  "ravvedimento",
  "contenzioso",
  "interpello",
  "liquidazione societ…",
  "operazione straordinaria",
  "fusione",
  "scissione",
  "conferimento",
];

/**
 * These give yellow even when the data show nothing open, but they are looked at only if no red
 * reason was found.
 */
const topicsToCheck = [
  "deducibile",
  "detraibile",
  "aliquota",
  "natura iva",
  "f24",
  "banca",
  "estratto conto",
  "riconcilia…",
  "bilancio",
  "dichiarazione",
  "competenza",
  "rateo",
  "risconto",
  "lipe",
  "inps",
  "quadro rr",
  "cu",
  "770",
  "interessi legali",
];

/** Judges a question together with the state of the data it is about. */
export function assessProfessionalRoute(question: string, context: AiContext): ProfessionalRoute {
  const asked = normalizeQuestion(question);
  const red = reasonsForProfessional(asked, context);
  // Returning here keeps yellow reasons out of a red route: a question on "ritenuta" and
  // "aliquota" tells only the first.
  if (red.length > 0) {
    return {
      level: "rosso",
      title: "validazione professionale necessaria",
      reasons: red.slice(0, 5),
      action:
        "Non chiudere fiscalmente il caso in autonomia: prepara i dati, apri una nota/caso al commercialista e usa l'AI solo per ordinare controlli e documenti.",
    };
  }
  const yellow = reasonsToCheck(asked, context);
  if (yellow.length > 0) {
    return {
      level: "giallo",
      title: "procedura operativa con controllo prima della conferma",
      reasons: yellow.slice(0, 5),
      action:
        "Puoi lavorare il caso nell'app, ma prima della chiusura completa dati mancanti, allegati, classificazioni e riconciliazioni.",
    };
  }
  return {
    level: "verde",
    title: "operazione ordinaria",
    reasons: ["nessuna anomalia evidente nei dati locali e nella domanda"],
    action: "Puoi procedere operativamente nell'app mantenendo evidenza documentale e audit log.",
  };
}

function topicsOf(asked: string, topics: string[]): string[] {
  // The "…" belongs to the pattern, so it is taken off only after the test: "sanzion…" is told as
  // "sanzion".
  return topics.filter((topic) => anyOf(topic).test(asked)).map((topic) => topic.replace("…", ""));
}

function reasonsForProfessional(asked: string, context: AiContext): string[] {
  const unbalanced = imbalance(context.movements);
  // The order matters, because the caller keeps five. With one topic, three critical work items
  // and three critical documents, the topic, the work items and one document are told; audit
  // issues and an unbalanced journal drop out of the text, though the level stays red.
  return [
    ...topicsOf(asked, sensitiveTopics).map((topic) => `tema sensibile: ${topic}`),
    ...critical(context.workItems).map(({ title }) => `priorita critica: ${title}`),
    ...critical(context.reviewDocuments).map(({ title }) => `documento critico: ${title}`),
    ...issueReasons(context.auditReport.issues.filter(({ severity }) => severity === "critical")),
    ...(unbalanced ? [unbalanced] : []),
  ];
}

function reasonsToCheck(asked: string, { invoices, auditReport, kpis }: AiContext): string[] {
  // The four flags below decide which figures matter to this question. They may overlap: "versa…"
  // turns on both closure and VAT.
  const speaksOf = (...phrases: string[]) => anyOf(...phrases).test(asked);
  const ofClosure = speaksOf("chiud…", "confer…", "definit…", "versa…", "registr…", "bilancio");
  const ofVat = speaksOf("iva", "liquidazione", "f24", "versa…");
  const ofInvoices = speaksOf("fattur…", "sdi", "xml");
  const ofManagement = speaksOf("margine", "conto economico", "controllo", "costo", "ricavo", "centro");

  // A count that the question doesn't touch stays 0 and so gives no reason. Topics and audit
  // warnings have no such condition: one warning makes an otherwise green question yellow.
  const open = ofClosure || ofInvoices ? countOpenActiveInvoices(invoices) : 0;
  const unclassified = ofClosure || ofManagement ? unclassifiedLines(invoices).length : 0;
  // Filtered before issueReasons cuts to three, so warnings on "conservazione" take no place from
  // the others.
  const warnings = auditReport.issues.filter(
    ({ severity, domain }) => severity === "warning" && domain !== "conservazione",
  );
  // The VAT reason asks for a balance other than 0, so a negative one is told as well.
  return [
    ...topicsOf(asked, topicsToCheck).map((topic) => `richiede controllo dati: ${topic}`),
    ...(open > 0 ? [`${open} fatture attive non ancora inviate/consegnate allo SDI`] : []),
    ...(unclassified > 0 ? [`${unclassified} righe senza conto o centro di costo/ricavo`] : []),
    ...issueReasons(warnings),
    ...(ofVat && kpis.vatPayable !== 0
      ? [`saldo IVA stimato ${formatEuro(kpis.vatPayable)} da riconciliare con registri`]
      : []),
  ];
}

function critical<Item extends { priority: Priority }>(items: Item[]): Item[] {
  // Takes the first three in the order given, without sorting. The limit leaves room for other
  // kinds of reasons among the five.
  return items.filter(({ priority }) => priority === "critical").slice(0, 3);
}

function issueReasons(issues: AuditIssue[]): string[] {
  return issues.slice(0, 3).map(({ domain, title }) => `audit ${domain}: ${title}`);
}

/** The route in one line, as it stands below an answer. */
export function professionalRoutingBlock({ level, title, reasons, action }: ProfessionalRoute): string {
  return `Semaforo: ${level.toUpperCase()} - ${title}. Motivo: ${reasons.join("; ")}. Azione: ${action}`;
}

/** Whether a question is about checking or closing something: then the answer says how far the data can be relied on. */
export function shouldIncludeControlBlocks(question: string): boolean {
  return controlWords.test(normalizeQuestion(question));
}

/**
 * The lookbehinds drop a word only in that position: "quanto rischio" doesn't count, "il rischio"
 * does, and "errore" elsewhere in the same question still matches. The constant may stand below
 * the function that uses it, since it is read only when that is called.
 */
const controlWords = anyOf(
  // "Che multa rischio?" asks for a rule.
  "(?<!(?:cosa|quanto|multa|sanzione) )rischio",
  // "Quanto tratteniamo al commercialista?" is asked of somebody who is paid.
  "(?<!\\b(?:il|al|del|dal|col|sul) )commercialista",
  ...["contabile", "controllo", "valid…", "errore", "anomalia", "problema grave"],
  ...["chiudere", "registrare", "liquidazione"],
);

/** How far the data can be relied on. */
export function dataQualityBlock({ invoices, movements, auditReport }: AiContext): string {
  const points = openPoints(invoices, movements);
  const { score, totals, issues } = auditReport;
  // Both must be empty for the good verdict: an audit issue alone, even without open points, leads
  // to the longer text.
  if (points.length === 0 && issues.length === 0) {
    return "Affidabilita dati: buona sui controlli locali disponibili; non risultano squadrature contabili, totali incoerenti o classificazioni mancanti.";
  }
  const top = issues.slice(0, 3).map(({ domain, title }) => `${domain}: ${title}`);
  // A part with nothing to tell is passed as undefined; the score line is there in either case.
  return conciseAnswer([
    "Affidabilita dati: da completare prima di conclusioni definitive.",
    `Audit dati: ${score}/100, ${totals.critical} critici, ${totals.warning} attenzioni.`,
    points.length > 0 ? `Punti aperti: ${points.join("; ")}.` : undefined,
    top.length > 0 ? `Top audit: ${top.join("; ")}.` : undefined,
  ]);
}

/**
 * Unlike reasonsToCheck, this counts everything whatever was asked, and adds invoices whose totals
 * don't match.
 */
function openPoints(invoices: Invoice[], movements: AccountingMovement[]): string[] {
  const mismatched = invoices.filter(hasInvoiceTotalsMismatch).length;
  const unbalanced = imbalance(movements);
  const open = countOpenActiveInvoices(invoices);
  const unclassified = unclassifiedLines(invoices).length;
  return [
    ...(mismatched > 0 ? [`${mismatched} fatture con totali non coerenti alle righe`] : []),
    ...(unbalanced ? [unbalanced] : []),
    ...(open > 0 ? [`${open} fatture attive non ancora consegnate/chiuse lato SDI`] : []),
    ...(unclassified > 0 ? [`${unclassified} righe senza conto o centro`] : []),
  ];
}

/**
 * Gives the finished text or undefined, so callers can use it both as the test and as the reason.
 */
function imbalance(movements: AccountingMovement[]): string | undefined {
  const { debit, credit } = journalSides(movements);
  if (!differs(debit, credit)) return undefined;
  return `prima nota non quadrata: Dare ${formatEuro(debit)}, Avere ${formatEuro(credit)}`;
}
