/*
 * Composes the Italian answers about open work: the user's day, the Kanban board, client requests,
 * and the firm's review queue, reports, closures and normative radar. Each exported function
 * ending in Parts reads the context, picks or sorts the entries that matter, and words what the
 * situation is, what is missing and what to do next. Where rows are handed over as counted, they
 * come from the same lists as the sentences. Closures and the radar first ask worksInStudio and
 * give a narrower answer to everybody else. Nothing is kept between calls, and sorting works on
 * copies, so the lists in the context stay as they were.
 */
import type {
  NormativeRadarImpact,
  StudioClientReport,
  StudioClosureSummary,
  WorkItem,
} from "../../../../shared/contracts";
import { formatEuro } from "../../../../shared/format";
import { ascending, descending } from "../../../../shared/lists";
import { isPressing, isUrgent } from "../../../../shared/studio";
import { closeSentence } from "../../../../shared/text";
import type { AiContext } from "../context";
import { isAwaited, isDoubtful, isOverdue, openCards, openDeadlines, openF24, openRequests } from "../open-work";
import type { Row } from "../query";
import { hasModule } from "../roles";
import { formatIsoDate } from "../text";
import { toDo, toPay } from "./counted";
import { firstOf, isOwner, missingDataSummary, type OperationalAnswerParts } from "./frame";

// What there is to do: everybody's day, and the firm's own work.

/** Whether the user works in the firm's own area. */
export function worksInStudio(context: AiContext): boolean {
  // An owner is ruled out before the module is looked at: one who has the studio module, too,
  // still gets the narrower answers of closureParts and radarParts.
  return !isOwner(context) && hasModule(context, "studio");
}

/**
 * The fields that a work item and a tax can both supply, so that the two fit in one list. The row
 * goes along with each task, and so the order of the list is that of the counted rows as well.
 */
interface Task extends Pick<WorkItem, "companyName" | "title" | "actionLabel" | "priority"> {
  row: Row;
}

/**
 * The work queue holds what the user may see, the most urgent first. Taxes stand in the calendar instead: those that are
 * late or due within a week come after what is critical.
 */
function tasksOf(context: AiContext): Task[] {
  const work = context.workItems.map((item) => ({ ...item, row: toDo(item) }));
  // A doubtful tax stays out even when it is pressing, because each one let in becomes an
  // instruction to pay. The fixed priority "high" keeps taxes out of the critical group, whatever
  // their delay.
  const taxes = openF24(context)
    .filter((item) => isPressing(item) && !isDoubtful(context, item))
    .map((item) => ({ ...item, actionLabel: `Versa ${item.title}`, priority: "high" as const, row: toPay(item) }));
  const isCritical = ({ priority }: Task) => priority === "critical";
  // Filtering keeps the order within each part, so the queue must arrive sorted already. With
  // critical A, high B and low C in the queue and one tax T, the result is A, T, B, C. The two
  // filters on the same test are complements, so no item is lost or told twice.
  return [...work.filter(isCritical), ...taxes, ...work.filter((item) => !isCritical(item))];
}

/**
 * The first task of tasksOf decides the action, so a change of order there changes what the user
 * is told to do first.
 */
export function todayParts(context: AiContext): OperationalAnswerParts {
  const tasks = tasksOf(context);
  const [first] = tasks;
  // An empty list has no first task to name. The answer then rests on fixed sentences and leaves
  // out counted and professional altogether.
  if (!first) {
    return {
      situation: "Priorita operative: non risultano attivita aperte nei dati visibili della sessione.",
      missing:
        "Nessuna mancanza operativa e stata rilevata dai controlli disponibili; potrebbero esistere documenti non ancora caricati nell'app.",
      action: "Controlla nuove fatture, scadenze e richieste prima di chiudere la giornata.",
    };
  }
  // Only this sentence is shortened. The number told and the counted rows come from the whole
  // list, so six tasks are announced as 6 even though 4 is passed here as the limit for naming
  // them.
  const top = firstOf(tasks, 4, ({ companyName, title }) => `${companyName}: ${title}`);
  return {
    situation: `Priorita operative: ${tasks.length} attivita visibili. In ordine: ${top}.`,
    missing: missingDataSummary(context),
    action: `${first.actionLabel} per ${first.companyName}, poi passa alla priorita successiva.`,
    professional: tasks.some(isUrgent),
    counted: tasks.map(({ row }) => row),
  };
}

/**
 * The action goes to the first overdue card, then to the first unassigned one, and only then to
 * general advice. A card may be both overdue and unassigned and counts in both numbers: of 5 open
 * cards, 2 overdue and 2 unassigned may be just 3 different ones.
 */
export function boardParts(context: AiContext): OperationalAnswerParts {
  const open = openCards(context);
  const overdue = open.filter(isOverdue);
  // Either sign of an assignee is enough: a card still marked "nessuno" but with a user id counts
  // as assigned, and so does one with a name and no id.
  const unassigned = open.filter(({ assignee, assignedUserId }) => assignee === "nessuno" && !assignedUserId);
  return {
    situation: `${open.length} schede Kanban aperte, ${overdue.length} scadute e ${unassigned.length} non assegnate.`,
    missing:
      open.length > 0
        ? "Le schede senza scadenza, responsabile o collegamento al documento riducono la tracciabilita del lavoro."
        : "Non risultano attivita aperte nella bacheca visibile.",
    action: overdue[0]
      ? `Apri '${overdue[0].title}', assegna un responsabile e aggiorna stato e scadenza.`
      : unassigned[0]
        ? `Assegna '${unassigned[0].title}' al responsabile corretto.`
        : "Crea o aggiorna le schede solo per attivita concrete e verificabili.",
    professional: overdue.some(isUrgent),
    counted: open.map(toDo),
  };
}

/**
 * A request that has something to verify comes before one to be chased, since there the next move
 * is the firm's. The list of titles must be empty text when nothing is open, or the fallback
 * sentence after it would not appear.
 */
export function requestParts(context: AiContext): OperationalAnswerParts {
  const open = openRequests(context);
  // The two groups are taken by separate tests, this one by isAwaited and the next by the status
  // itself. Their numbers add up to the total as long as both tests agree on what is still
  // awaited, so a new open status has to be considered in both.
  const uploaded = open.filter((request) => !isAwaited(request));
  const awaited = open.filter(({ status }) => status === "richiesta");
  return {
    situation: `${open.length} richieste cliente aperte: ${awaited.length} in attesa e ${uploaded.length} caricate o in verifica.`,
    missing:
      firstOf(open, 4, ({ title, status }) => `${title} (${status})`) ||
      "Non risultano richieste aperte nel perimetro visibile.",
    action: uploaded[0]
      ? `Verifica l'allegato di '${uploaded[0].title}' e chiudi o respingi con una motivazione.`
      : awaited[0]
        ? `Sollecita '${awaited[0].title}' e conferma la scadenza.`
        : "Controlla il fascicolo e crea una richiesta solo se manca un documento necessario.",
    professional: open.some(isUrgent),
    counted: open.map(toDo),
  };
}

// The firm's own roles

export function queueParts(context: AiContext): OperationalAnswerParts {
  // Three kinds of work are told as numbers, but the counted rows are the review documents alone.
  // The action looks at urgent documents first and deadlines second. With no urgent document and 3
  // open deadlines it names the first deadline; with closure tasks alone it falls through to the
  // general advice.
  const { companyCount, reviewDocuments, closureTasks } = context;
  const deadlines = openDeadlines(context);
  // Any status but "completata" counts as open, so a status added later would enter the queue by
  // itself.
  const tasks = closureTasks.filter(({ status }) => status !== "completata");
  // Urgency is judged on the documents only. The number of high priorities in the sentence
  // therefore says nothing of deadlines or closure tasks.
  const urgent = reviewDocuments.filter(isUrgent);
  // One entry of any kind is enough: 0 documents, 0 deadlines and 1 closure task still give the
  // sentence on what closing the queue takes.
  const isOpen = reviewDocuments.length + deadlines.length + tasks.length > 0;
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
    counted: reviewDocuments.map((review) => toDo({ ...review, title: `${review.title}, ${review.reason}` })),
    professional:
      "Le priorita sono orientate a rischio e scadenza. Il professionista responsabile deve validare invii, versamenti e chiusure definitive.",
  };
}

/**
 * Sorts a copy with the newest first and takes its head. Without reports that is undefined, which
 * reportParts turns into its answer for a missing report.
 */
function latestReport({ studioReports }: AiContext): StudioClientReport | undefined {
  return studioReports.toSorted(descending(({ generatedAt }) => generatedAt))[0];
}

export function reportParts(context: AiContext): OperationalAnswerParts {
  // Both the situation and what is missing depend on whether a report exists; the action is the
  // same either way. The figures are those stored with the report and aren't worked out again from
  // the current data.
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

/**
 * The order says which closure is told first, the label how its state reads in the sentence. A
 * blocked one (0) comes before one in progress (1), and a closed one (4) is told only if no other
 * state is there. The type asks for an entry per status, so a new status doesn't compile until it
 * has its place here.
 */
const closureStates: Record<StudioClosureSummary["status"], { label: string; order: number }> = {
  bloccata: { label: "bloccata", order: 0 },
  in_lavorazione: { label: "in lavorazione", order: 1 },
  non_avviata: { label: "non avviata", order: 2 },
  pronta: { label: "pronta per la conferma", order: 3 },
  chiusa: { label: "chiusa", order: 4 },
};

/**
 * Tells of one closure, the one whose state comes first in closureStates, even where the context
 * holds several. Its blockers become the counted rows.
 */
export function closureParts(context: AiContext): OperationalAnswerParts {
  if (!worksInStudio(context)) {
    // Without a balance there are no steps and the counted list is empty. A step is given its
    // title as id and the company of the context, while its action is joined to the title so that
    // the row says what to do.
    return {
      situation:
        "La chiusura contabile guidata e riservata ai ruoli Contabile, Commercialista/Studio e Super Admin autorizzati.",
      missing: "Dal profilo corrente non sono disponibili checklist, evidenze e controlli professionali di chiusura.",
      action:
        "Completa i documenti richiesti e chiedi al professionista di verificare e chiudere il periodo nell'area Studio.",
      professional: "Il periodo deve essere validato dal professionista responsabile.",
      // What is left to do before closing stands on the balance, too.
      counted: (context.balance?.closingSteps ?? [])
        .filter(({ status }) => status !== "ok")
        .map(({ title, action }) => toDo({ id: title, companyId: context.companyId, title: `${title}, ${action}` })),
    };
  }
  // The most urgent one.
  const [current] = context.closureSummaries.toSorted(ascending(({ status }) => closureStates[status].order));
  // An empty list of summaries leaves nothing to destructure below, so this has to come first.
  if (!current) {
    return {
      situation: "Non risulta una chiusura guidata calcolata per l'azienda e il periodo correnti.",
      missing:
        "Manca la checklist di chiusura con evidenze su documenti, registrazioni, IVA, F24, banca, controlli e consegna al cliente.",
      action: "Apri Clienti Studio, seleziona l'azienda e genera la checklist del periodo.",
      professional: "La chiusura operativa non sostituisce la validazione fiscale o civilistica del professionista.",
    };
  }
  const { companyId, companyName, period, status, completionPercentage, counts, blockers, warnings } = current;
  // Undefined when nothing blocks. Then what is missing falls back on the warnings, and on a fixed
  // sentence if there are none of those either. With 2 blockers the sentence gives the number 2
  // and the detail of the first, while both are counted.
  const [blocker] = blockers;
  return {
    situation: `${companyName}, periodo ${period}: stato ${closureStates[status].label}, avanzamento ${completionPercentage}%, ${counts.completed}/${counts.total} controlli completati e ${counts.blocked} bloccati.`,
    missing: blocker
      ? `${blockers.length} blocchi impediscono la chiusura. Primo blocco: ${blocker.title} - ${blocker.detail}`
      : firstOf(warnings, 3, (warning) => warning) ||
        "Non risultano blocchi nei dati disponibili; restano da verificare completezza documentale e competenza del periodo.",
    action: nextClosureStep(current),
    counted: blockers.map(({ title, detail }) => toDo({ id: title, companyId, title: `${title}, ${detail}` })),
    professional:
      "Il professionista responsabile deve confermare la chiusura. Il risultato e operativo e gestionale, non sostituisce bilancio o adempimenti definitivi.",
  };
}

/**
 * The status is judged before the blockers: a finished or ready closure gets its own advice
 * without a look at them. The remaining states share the last return, which names the first
 * blocker or, with an empty list, speaks of the activities still open.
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

/**
 * Lower comes first. As with closureStates, the type demands a rank for each level, without which
 * the comparison in openImpacts would have no number to go by.
 */
const levelOrder: Record<NormativeRadarImpact["level"], number> = { critica: 0, alta: 1, attenzione: 2, info: 3 };

/**
 * Only what was marked as not applicable is dropped. An impact with any other status stays in the
 * list and is still counted as open.
 */
function openImpacts({ normativeRadar }: AiContext): NormativeRadarImpact[] {
  return normativeRadar
    .filter(({ status }) => status !== "non_applicabile")
    .toSorted(ascending(({ level }) => levelOrder[level]));
}

export function radarParts(context: AiContext): OperationalAnswerParts {
  // Checked before the impacts are read, so that the narrower answer carries no number, title or
  // row from them.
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
  // No impact is left once the inapplicable ones are gone, or there was none from the start. Both
  // cases get the same answer, with nothing counted.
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
  // Only the top impact is described. Its missing data are joined, so "a" and "b" read "a; b"; an
  // empty list joins to empty text, and the sentence with the source and its verification date
  // takes over. The counted rows cover all active impacts, and the closing remark follows the top
  // one's need for professional validation.
  const { level, title, summary, missingData, authority, verifiedAt, recommendedAction, professionalValidation } = top;
  return {
    situation: `${active.length} impatti aperti. Priorita ${level}: ${title}. ${summary}`,
    missing:
      missingData.join("; ") ||
      `Nessun dato mancante esplicito per la prima segnalazione. Fonte: ${authority}, verificata il ${formatIsoDate(verifiedAt)}.`,
    action: `${recommendedAction} Dopo il controllo, segna la voce come presa in carico o non applicabile con motivazione documentata.`,
    counted: active.map((impact) => toDo({ ...impact, title: `${impact.title}, ${impact.summary}` })),
    professional: professionalValidation
      ? "Il caso richiede controllo del professionista sulla fonte vigente e sull'applicabilita alla singola azienda."
      : "Non risultano anomalie evidenti; resta consigliata la verifica della fonte vigente prima dell'adempimento.",
  };
}
