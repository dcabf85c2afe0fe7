/*
 * Answers what an accounting firm's staff ask: which client to start from, the latest report, how
 * a month's closing stands and which new rules are open. Each topic picks one leading record from
 * the context, by urgency or by date, and writes Italian sentences around it, with a fixed text
 * for when there is none. The functions for closings and rules first ask `worksInStudio` and give
 * other roles a reply without the firm's data. The functions ending in `Lead` give one short line,
 * and their counterparts the full set of situation, missing, action and professional note. The
 * records in the context are read and never changed.
 */
import type { NormativeRadarImpact, StudioClientReport, StudioClosureSummary } from "../../../../shared/contracts";
import { formatEuro } from "../../../../shared/format";
import { ascending, descending, groupBy } from "../../../../shared/lists";
import { isUrgent } from "../../../../shared/studio";
import { closeSentence, counted } from "../../../../shared/text";
import type { AiContext } from "../context";
import { openDeadlines } from "../open-work";
import { type AskedPeriod, monthsOf } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { hasModule } from "../roles";
import { formatIsoDate } from "../text";
import type { Answer } from "./answer";
import { listOf, readLine } from "./invoices";
import { firstOf, isOwner, type OperationalAnswerParts } from "./parts";

// What the accounting firm's own roles ask.

/** Whether the user works in the firm's own area. */
export function worksInStudio(context: AiContext): boolean {
  // An owner is kept out even when the "studio" module is open to them, so having the module is
  // not enough.
  return !isOwner(context) && hasModule(context, "studio");
}

/**
 * Words such as "in ordine" or "meglio" turn the ranking of clients round, so that the one with
 * the least waiting comes first.
 */
const ofBest = /\b(?:in ordine|a posto|in regola|meglio|miglior\w|tranquill\w)\b/;

/** The clients by what waits for them, the most urgent first, or the one that is best in order. */
export function studioQueueAnswer({ plain }: Reading, context: AiContext): Answer {
  const isBestFirst = ofBest.test(plain);
  // Urgent items weigh 1000 each, so the total count decides just between clients with equally
  // many: 2 urgent out of 3 gives 2003 and goes before 50 items with none urgent, which gives 50.
  // This order holds while a client has fewer than 1000 items. Clients without work items do not
  // appear, not even when the best is asked for.
  const clients = [...groupBy(context.workItems, ({ companyName }) => companyName)]
    .map(([name, items]) => ({ name, items, urgent: items.filter(isUrgent).length }))
    .sort((isBestFirst ? ascending : descending)(({ urgent, items }) => urgent * 1000 + items.length));
  // `items[0]!` holds because a group comes into being with its first item.
  const text = ({ name, items, urgent }: (typeof clients)[number]) =>
    `${name}: ${counted(items.length, "attivita", "attivita")}, ${urgent} urgenti; per prima: ${items[0]!.title}`;
  const label = isBestFirst ? "Dal piu in ordine" : "Da dove partire";
  // Without work items both `verdict` and `said` are undefined, and the summary of the queue in
  // `parts` carries the answer alone.
  return {
    verdict: clients[0]?.name,
    said: clients.length > 0 ? `${label}:${listOf(clients, text, "altri", 8)}` : undefined,
    parts: studioQueue(context),
  };
}

/**
 * Sums up the firm's whole queue. Unlike the ranking of clients, it counts from review documents,
 * open deadlines and closure tasks, not from `workItems`.
 */
function studioQueue(context: AiContext): OperationalAnswerParts {
  const { companyCount, reviewDocuments, closureTasks } = context;
  const deadlines = openDeadlines(context);
  const tasks = closureTasks.filter(({ status }) => status !== "completata");
  // The "Priorita alte" in the text is this count, so it covers review documents and not deadlines
  // or tasks.
  const urgent = reviewDocuments.filter(isUrgent);
  const isOpen = reviewDocuments.length + deadlines.length + tasks.length > 0;
  // The action names one thing to open: an urgent document if there is one, otherwise the first
  // open deadline, otherwise general advice. Closure tasks alone therefore lead to the general
  // advice.
  return {
    situation: `Coda Studio su ${companyCount} aziende: ${reviewDocuments.length} documenti da revisionare, ${deadlines.length} scadenze aperte e ${tasks.length} attivita di chiusura. Priorita alte ${urgent.length}.`,
    missing: isOpen
      ? "Per chiudere la coda servono allegati verificati, assegnazioni, ricevute e completamento delle checklist del periodo."
      : "Non risultano casi aperti, ma vanno controllate nuove sincronizzazioni e richieste cliente.",
    action: urgent[0]
      ? `Apri '${urgent[0].title}' per ${urgent[0].companyName} e risolvi il motivo: ${urgent[0].reason}`
      : deadlines[0]
        ? closeSentence(`Apri '${deadlines[0].title}' per ${deadlines[0].companyName}`)
        : "Aggiorna il pacchetto verifica e assegna il prossimo lavoro ai collaboratori.",
    professional:
      "Le priorita sono orientate a rischio e scadenza. Il professionista responsabile deve validare invii, versamenti e chiusure definitive.",
  };
}

function latestReport({ studioReports }: AiContext): StudioClientReport | undefined {
  // `toSorted` returns a new array, so the order of the reports in the context stays as it was. An
  // empty list gives undefined, which both callers handle.
  return studioReports.toSorted(descending(({ generatedAt }) => generatedAt))[0];
}

/**
 * The one-line form of `studioReportAnswer`; both take the same latest report, so they cannot name
 * different ones.
 */
export function reportLead(context: AiContext): string {
  const latest = latestReport(context);
  return latest
    ? `Ultimo report: ${latest.title}, del ${formatIsoDate(latest.generatedAt)}.`
    : 'Nessun report ancora: si crea in "Studio professionale", area "Report", con "Genera report".';
}

/**
 * The action and the professional note are the same with or without a report; the situation and
 * what is missing depend on it.
 */
export function studioReportAnswer(context: AiContext): OperationalAnswerParts {
  const latest = latestReport(context);
  return {
    situation: latest
      ? `Ultimo report: '${latest.title}', generato il ${formatIsoDate(latest.generatedAt)}. Punti aperti ${latest.metrics.openIssues}; margine ${formatEuro(latest.metrics.margin)}.`
      : "Non risultano report Studio generati per il perimetro corrente.",
    missing: latest
      ? "Il report riflette i dati disponibili alla generazione; documenti o movimenti successivi non sono inclusi."
      : "Servono azienda selezionata, periodo, dati contabili aggiornati e controlli su IVA, banca, F24 e documenti.",
    action: "Seleziona azienda e periodo, completa i controlli aperti e genera il PDF cliente aggiornato.",
    professional:
      "Il report e informativo e gestionale; non sostituisce bilancio, dichiarazioni o attestazioni professionali.",
  };
}

// Closing a month

const closureStates: Record<StudioClosureSummary["status"], { label: string; order: number }> = {
  bloccata: { label: "bloccata", order: 0 },
  in_lavorazione: { label: "in lavorazione", order: 1 },
  non_avviata: { label: "non avviata", order: 2 },
  pronta: { label: "pronta per la conferma", order: 3 },
  chiusa: { label: "chiusa", order: 4 },
};

/** The most urgent closure, or that of the month that is asked for. */
function currentClosure(
  { closureSummaries }: AiContext,
  asked: AskedPeriod | undefined,
): StudioClosureSummary | undefined {
  const months = asked && monthsOf(asked);
  // The lowest order wins, so a blocked closure comes before one in progress, and a closed one is
  // chosen when no other state is left. Without an asked period all months compete; with one, a
  // closure counts if its `period` is among the months of it.
  return closureSummaries
    .filter(({ period }) => !months || months.includes(period))
    .toSorted(ascending(({ status }) => closureStates[status].order))[0];
}

/**
 * The role is checked before any closure is read, so that other roles learn neither a company's
 * name nor its progress. The period is optional; when given, its label also opens the line that
 * says no closure was started.
 */
export function closureLead(context: AiContext, asked?: AskedPeriod): string {
  if (!worksInStudio(context)) return "Il mese lo chiude lo studio: il tuo ruolo non vede la checklist.";
  const current = currentClosure(context, asked);
  if (!current) return `${readLine(asked?.label, "nessuna chiusura avviata")}: prima si genera la checklist.`;
  const { companyName, period, status, completionPercentage } = current;
  return `${companyName}, ${period}: chiusura ${closureStates[status].label}, ${completionPercentage}%.`;
}

/**
 * Three outcomes in order: a role outside the firm, no closure for the period, and the closure
 * that `currentClosure` picks. It chooses with the same function as `closureLead`, so the short
 * line and the full answer speak of the same closure.
 */
export function closureAnswer(context: AiContext, asked?: AskedPeriod): OperationalAnswerParts {
  if (!worksInStudio(context)) {
    return {
      situation:
        "La chiusura contabile guidata e riservata ai ruoli Contabile, Commercialista/Studio e Super Admin autorizzati.",
      missing: "Dal profilo corrente non sono disponibili checklist, evidenze e controlli professionali di chiusura.",
      action:
        "Completa i documenti richiesti e chiedi al professionista di verificare e chiudere il periodo nell'area Studio.",
      professional: "Il periodo deve essere validato dal professionista responsabile.",
    };
  }
  const current = currentClosure(context, asked);
  if (!current) {
    return {
      situation: "Non risulta una chiusura guidata calcolata per l'azienda e il periodo correnti.",
      missing:
        "Manca la checklist di chiusura con evidenze su documenti, registrazioni, IVA, F24, banca, controlli e consegna al cliente.",
      action: "Apri Clienti Studio, seleziona l'azienda e genera la checklist del periodo.",
      professional: "La chiusura operativa non sostituisce la validazione fiscale o civilistica del professionista.",
    };
  }
  const { companyName, period, status, completionPercentage, counts, blockers, warnings } = current;
  const [blocker] = blockers;
  // What is missing is told by the first blocker, with the number of them all. Without blockers
  // the warnings are used, and since `||` also passes over an empty text, no warnings leads to the
  // fixed sentence.
  return {
    situation: `${companyName}, periodo ${period}: stato ${closureStates[status].label}, avanzamento ${completionPercentage}%, ${counts.completed}/${counts.total} controlli completati e ${counts.blocked} bloccati.`,
    missing: blocker
      ? `${blockers.length} blocchi impediscono la chiusura. Primo blocco: ${blocker.title} - ${blocker.detail}`
      : firstOf(warnings, 3, (warning) => warning) ||
        "Non risultano blocchi nei dati disponibili; restano da verificare completezza documentale e competenza del periodo.",
    action: nextClosureStep(current),
    professional:
      "Il professionista responsabile deve confermare la chiusura. Il risultato e operativo e gestionale, non sostituisce bilancio o adempimenti definitivi.",
  };
}

/**
 * The status goes before the blockers: a closed or ready month gets its own step whatever the list
 * holds. The blocker is looked at for the remaining states, and may be undefined when the list is
 * empty.
 */
function nextClosureStep({ status, blockers: [blocker] }: StudioClosureSummary): string {
  if (status === "chiusa") {
    return "Conserva le evidenze, genera il report cliente e avvia la checklist del periodo successivo.";
  }
  if (status === "pronta") {
    return "Controlla le evidenze riepilogative, conferma la dichiarazione professionale e finalizza la chiusura.";
  }
  return blocker
    ? `Risolvi '${blocker.title}', aggiorna la checklist e riesegui il controllo di chiusura.`
    : "Completa le attivita ancora aperte e rigenera il controllo di chiusura.";
}

// New rules

const levelOrder: Record<NormativeRadarImpact["level"], number> = { critica: 0, alta: 1, attenzione: 2, info: 3 };

/**
 * Drops what was judged not applicable and keeps every other status, so an impact already taken in
 * charge still counts as open. The most severe level comes first, "critica" before "info", which
 * makes the first element the one that the answers tell about.
 */
function openImpacts({ normativeRadar }: AiContext): NormativeRadarImpact[] {
  return normativeRadar
    .filter(({ status }) => status !== "non_applicabile")
    .toSorted(ascending(({ level }) => levelOrder[level]));
}

export function radarLead(context: AiContext): string {
  if (!worksInStudio(context)) return "Le novita normative le segue lo studio: chiedi al commercialista.";
  const [top, ...others] = openImpacts(context);
  // The first impact is split off from the rest, so the total is `others.length + 1`: one named
  // and two others make 3.
  return `Segnalazioni del radar normativo: ${top ? `${others.length + 1}; la prima: ${closeSentence(top.title)}` : "nessuna."}`;
}

/**
 * Tells the most severe open impact in full and gives just the number of the others.
 */
export function normativeRadarAnswer(context: AiContext): OperationalAnswerParts {
  if (!worksInStudio(context)) {
    return {
      situation:
        "Il Radar normativo completo e riservato allo Studio; nel profilo corrente restano disponibili le scadenze e gli avvisi operativi dell'azienda.",
      missing: "Non sono visibili valutazioni professionali, prese in carico o impatti relativi ad altre aziende.",
      action: "Controlla IVA e scadenze fiscali e invia al professionista i documenti richiesti.",
      professional: "Interpretazione e applicabilita delle norme richiedono conferma del professionista.",
    };
  }
  const active = openImpacts(context);
  const [top] = active;
  // Testing `top` covers the empty list and lets the code below use its fields without further
  // checks.
  if (!top) {
    return {
      situation:
        "Non risultano impatti normativi o fiscali aperti generati dai controlli disponibili per il perimetro corrente.",
      missing:
        "Il Radar non sostituisce la consultazione delle fonti ufficiali e non rileva dati o adempimenti non censiti nell'app.",
      action: "Aggiorna scadenze, registri, F24 e stati SDI, quindi riesegui il Radar.",
      professional:
        "Non risultano anomalie evidenti; applicabilita e decorrenza vanno comunque confermate dal professionista.",
    };
  }
  const { level, title, summary, missingData, authority, verifiedAt, recommendedAction, professionalValidation } = top;
  // An impact without missing data joins to an empty text, and `||` then gives the source and the
  // day it was verified instead.
  return {
    situation: `${active.length} impatti aperti. Priorita ${level}: ${title}. ${summary}`,
    missing:
      missingData.join("; ") ||
      `Nessun dato mancante esplicito per la prima segnalazione. Fonte: ${authority}, verificata il ${formatIsoDate(verifiedAt)}.`,
    action: `${recommendedAction} Dopo il controllo, segna la voce come presa in carico o non applicabile con motivazione documentata.`,
    professional: professionalValidation
      ? "Il caso richiede controllo del professionista sulla fonte vigente e sull'applicabilita alla singola azienda."
      : "Non risultano anomalie evidenti; resta consigliata la verifica della fonte vigente prima dell'adempimento.",
  };
}
