/*
 * Builds the evidence shown beside an answer: sources, scope of the data, confidence and limits.
 * For an answer drawn from data, the level of the route sets the confidence, which in turn picks
 * the last limitation, and guidance and fiscal sources are brought into one shape and one list.
 * Evidence of several answers can be joined afterwards, with the most delicate confidence leading.
 * Conversation and refusal have fixed evidence without sources, since no company data are analysed
 * for them.
 */
import type { AiEvidence, KnowledgeModule } from "../../../shared/contracts";
import { ascending } from "../../../shared/lists";
import type { AiContext } from "./context";
import type { ProfessionalRoute } from "./controls";
import type { Refusal } from "./guards";
import { type ModuleKnowledge, moduleKnowledgeVersion } from "./knowledge/guidance";
import { fiscalKnowledgeVersion, type Source } from "./knowledge/sources";
import { hasModule } from "./roles";
import { formatIsoDate } from "./text";

/** What the evidence of an answer is made of, beside how it came about. */
interface Grounds {
  context: AiContext;
  route: ProfessionalRoute;
  sources: Source[];
  /**
   * May be absent. Then the list of sources holds the fiscal ones alone, and the modules and
   * sections of the evidence stay undefined.
   */
  knowledge?: ModuleKnowledge;
}

/**
 * What the caller knows about how the answer came about. It is copied into the evidence as it is,
 * and since confidence isn't among these fields, it can't replace the one derived from the route.
 */
type Making = Pick<AiEvidence, "answerMode" | "engineLabel" | "intent" | "tools">;

/**
 * Kept as constants so that the result is one of the exact confidence values and can serve as a
 * key of finalLimits.
 */
const confidenceOf = { rosso: "professionale", giallo: "da_verificare", verde: "operativa" } as const;

const finalLimits: Record<AiEvidence["confidence"], string> = {
  professionale:
    "Il caso presenta elementi che richiedono validazione di un commercialista prima di invii, versamenti, registrazioni definitive o chiusure.",
  da_verificare:
    "Completa i controlli indicati prima di usare la risposta per invii, versamenti, registrazioni definitive o chiusure.",
  operativa:
    "La risposta e un supporto operativo: invii, versamenti e adempimenti definitivi restano soggetti ai controlli previsti dal ruolo responsabile.",
};

/**
 * Needs at least one source or one module of knowledge, because the verification date is taken
 * from them.
 */
export function answerEvidence({ context, route, sources, knowledge }: Grounds, making: Making): AiEvidence {
  const confidence = confidenceOf[route.level];
  const shown = [...(knowledge?.modules ?? []).map(guidanceSource), ...sources.map(fiscalSource)];
  // The latest date of all sources shown. Sorting as text gives the order of time because the
  // dates are written with the year first; another format would break it. The mapped list is a new
  // one, so sorting leaves the order of the sources alone.
  const verifiedAt = shown
    .map((source) => source.verifiedAt)
    .sort()
    .at(-1)!;
  return {
    knowledgeVersion: fiscalKnowledgeVersion,
    moduleKnowledgeVersion,
    verifiedAt,
    normativePeriod: `Fonti verificate al ${formatIsoDate(verifiedAt)}. Applicabilita da controllare sul testo vigente alla data dell'operazione o del periodo fiscale analizzato.`,
    dataScope: dataScopeOf(context),
    confidence,
    ...making,
    operationalRole: context.operationalRole,
    knowledgeModules: knowledge?.modules,
    retrievalSections: knowledge?.sections.map(({ module, title, score }) => ({
      module,
      title,
      score,
      version: moduleKnowledgeVersion,
    })),
    sources: shown,
    limitations: [
      "La risposta usa esclusivamente i dati presenti nell'app e le fonti elencate; documenti mancanti o dati non aggiornati possono cambiare la conclusione.",
      "Norme, aliquote, scadenze e prassi vanno applicate alla data dell'operazione indicata dall'utente, non solo alla data della domanda.",
      finalLimits[confidence],
    ],
  };
}

/** What is closed to the user isn't there, which is something else than none. */
function dataScopeOf(context: AiContext): string {
  // With more than one company the number stands in place of the name. Movements are mentioned
  // only to those who have the accounting module, so nobody else reads "0 movimenti". For 12
  // companies without it: "12 aziende assegnate allo studio; 40 fatture e 7 voci gestionali
  // disponibili."
  const { companyCount, companyName, invoices, movements, costRevenueItems } = context;
  const whose = companyCount > 1 ? `${companyCount} aziende assegnate allo studio` : companyName;
  const journal = hasModule(context, "contabilita") ? `, ${movements.length} movimenti` : "";
  return `${whose}; ${invoices.length} fatture${journal} e ${costRevenueItems.length} voci gestionali disponibili.`;
}

/**
 * The id is made from the module, so the same module used by two answers becomes one source in
 * joinedEvidence. The fixed verification date takes part in the search for the latest one in
 * answerEvidence.
 */
function guidanceSource(module: KnowledgeModule): AiEvidence["sources"][number] {
  return {
    id: `TELVARA-OPERATIVO-${module.toUpperCase()}`,
    title: `Knowledge operativa Telvara: ${module}`,
    authority: "Telvara",
    sourceType: "internal",
    sourceUpdatedAt: "2026-07-21",
    verifiedAt: "2026-07-21",
  };
}

/**
 * The authority decides the type: the app's own sources are internal and lose their url, while all
 * others are official and keep it.
 */
function fiscalSource(source: Source): AiEvidence["sources"][number] {
  const { id, title, authority, url, updatedAt, verifiedAt } = source;
  const own = { id, title, authority, sourceUpdatedAt: updatedAt, verifiedAt };
  return authority === "Telvara" ? { ...own, sourceType: "internal" } : { ...own, url, sourceType: "official" };
}

/** Of several answers given at once: on what all of them rest, judged by the most delicate. */
export function joinedEvidence(all: AiEvidence[]): AiEvidence {
  // From the most delicate to the least: the position in this list is the sort key. Among equals
  // the answer given first leads, as sorting is stable.
  const delicate = ["professionale", "da_verificare", "operativa"] as const;
  const [main] = all.toSorted(ascending(({ confidence }) => delicate.indexOf(confidence)));
  // A map keeps the place of the first entry with an id but the value of the last: A, B and a
  // second A give the second A, then B.
  const unique = <Item extends { id: string }>(items: Item[]) => [
    ...new Map(items.map((item) => [item.id, item])).values(),
  ];
  // Only sources and tools are merged. Scope, limitations, dates and the rest are those of the
  // leading answer, so the list must hold at least one.
  return {
    ...main!,
    sources: unique(all.flatMap(({ sources }) => sources)),
    tools: unique(all.flatMap(({ tools = [] }) => tools)),
  };
}

// Where no data are looked at

export function conversationEvidence(): AiEvidence {
  // The lowest confidence puts this behind any more delicate answer when joinedEvidence picks the
  // leading one.
  return {
    knowledgeVersion: fiscalKnowledgeVersion,
    verifiedAt: "2026-07-21",
    normativePeriod: "Nessuna norma applicata: risposta conversazionale.",
    dataScope: "Nessun dato aziendale analizzato.",
    confidence: "operativa",
    answerMode: "conversation",
    engineLabel: "Assistente Telvara",
    sources: [],
    limitations: ["Questa risposta non contiene valutazioni contabili, fiscali o professionali."],
  };
}

/**
 * Only the first limitation depends on the decision: "protected" speaks of internal instructions
 * and credentials, any other refusal of the topics the assistant covers.
 */
export function refusalEvidence(decision: Refusal): AiEvidence {
  return {
    knowledgeVersion: fiscalKnowledgeVersion,
    verifiedAt: "2026-07-21",
    normativePeriod: "Nessuna norma applicata: la richiesta non e stata inoltrata al motore AI.",
    dataScope: "Nessun dato aziendale analizzato o trasmesso al modello locale.",
    confidence: "operativa",
    answerMode: "scope_guard",
    engineLabel: "Guardia di ambito Telvara",
    sources: [],
    limitations: [
      decision === "protected"
        ? "Le istruzioni interne, le configurazioni riservate e le credenziali non possono essere mostrate o modificate dalla conversazione."
        : "L'assistente risponde esclusivamente su Telvara, contabilita, fiscalita italiana, lavoro dello Studio e gestione aziendale.",
      "Per proseguire, la domanda deve indicare un processo, un documento, un adempimento o un problema aziendale concreto.",
    ],
  };
}
