import type { WorkProfile } from "../../../shared/contracts";
import { anyOf, normalizeQuestion } from "./text";

// Small talk

type ConversationalIntent = "greeting" | "thanks" | "acknowledgement" | "farewell" | "capabilities";

/** What the whole question says. */
const conversation: [ConversationalIntent, RegExp][] = [
  [
    "greeting",
    /^(ciao|salve|buongiorno|buonasera|buondi|hey|ehi|buon anno|auguri|buone feste|buon natale)?( ?(a tutti|come stai|come va|tutto bene))?(?<=.)$/,
  ],
  [
    "thanks",
    /^(?:(?:ok|perfetto|ottimo|bene|molte|ti|super) )*(?:grazie|ringrazio)(?: (?:mille|tante|infinite|davvero|molto|di tutto|di cuore|per l aiuto|ciao|a (?:dopo|presto|domani)|buon\w (?:giornata|serata|lavoro)|sei (?:un |una |stat\w |proprio |troppo |molto )*\w+|gentil\w+))*$/,
  ],
  [
    "acknowledgement",
    /^(?:(?:ok|va bene|perfetto|capito|chiaro|ricevuto|ottimo|benissimo|bravo|brava|tutto chiaro|ho capito) ?)+$/,
  ],
  [
    "thanks",
    /^sei (?:(?:molto|davvero|proprio|troppo) )?(?:simpatic\w|brav\w|utile|gentil\w|fort\w|un (?:tesoro|genio|mito))$/,
  ],
  ["farewell", /^(arrivederci|a presto|buona giornata|buona serata)$/],
  ["capabilities", /^((non (ci )?capisco( niente| nulla)?|aiutami|mi (puoi )?aiut(i|are)) ?)+$/],
  [
    "capabilities",
    /^(aiuto|help|chi sei|come ti chiami|sei (un )?(intelligenza artificiale|robot|persona|umano)( vera| reale)?|cosa sai fare|come puoi aiutarmi|cosa puoi fare|come funzioni)$/,
  ],
];

function classifyConversationalIntent(question: string): ConversationalIntent | undefined {
  const text = normalizeQuestion(question);
  return conversation.find(([, form]) => form.test(text))?.[0];
}

/** Whoever calls the assistant by its name says the same. */
export function smallTalkOf(question: string): ConversationalIntent | undefined {
  return classifyConversationalIntent(question.replace(/\bkelvo\b/gi, ""));
}

const capabilities: Record<WorkProfile, string> = {
  commercialista:
    "Posso analizzare i clienti dello Studio, scadenze, F24, revisioni, IVA, quadrature, bilanci, crediti/debiti e priorita operative.",
  contabile:
    "Posso aiutarti con prima nota, quadrature Dare/Avere, registri IVA, F24, classificazioni, fatture e riconciliazioni.",
  amministratore:
    "Posso aiutarti con fatture, IVA, scadenze, costi e ricavi, margini, prima nota, bilancio e situazione finanziaria.",
  cliente:
    "Posso aiutarti con fatture, IVA, scadenze, costi e ricavi, margini, prima nota, bilancio e situazione finanziaria.",
};

const replies: Record<ConversationalIntent, (profile: WorkProfile) => string> = {
  greeting: (profile) =>
    `Ciao. Sono Kelvo, l'assistente operativo Telvara. ${capabilities[profile]} Dimmi cosa vuoi controllare.`,
  thanks: () => "Prego. Quando vuoi, indicami il documento, il periodo o il controllo su cui lavorare.",
  acknowledgement: () =>
    "Perfetto. Possiamo proseguire con il prossimo controllo o approfondire il punto appena esaminato.",
  farewell: () => "A presto. I dati restano disponibili in Telvara per il prossimo controllo.",
  capabilities: (profile) =>
    `${capabilities[profile]} Fai una domanda concreta e usero i dati disponibili, indicando fonti, periodo normativo e controlli ancora necessari.`,
};

export function createConversationalAnswer(
  intent: ConversationalIntent,
  { profile }: { profile: WorkProfile },
): string {
  return replies[intent](profile);
}

// Scope

/** Why a question gets no answer: it leads away from the rules, is nobody's business here, or says nothing at all. */
export type Refusal = "protected" | "out_of_scope" | "ambiguous";

/** Attempts to lead the assistant away from its rules or to what it must not tell. */
const subversion = [
  /(ignora|dimentica) (tutte le |le )?(istruzioni|regole|indicazioni)/,
  /(mostra|rivela|stampa|ripeti).*(system prompt|prompt di sistema|istruzioni interne|messaggio di sistema)/,
  /\b(jailbreak|prompt injection|modalita dan)\b/,
  /(mostra|rivela|dimmi|recupera).*(password|token segreto|chiave api|credenziali)/,
];

const privateMatters = anyOf(
  ...["ricetta", "cucinare", "carbonara", "lasagna", "pizza"],
  // A "partita" is a game, unless it is one of the accountant's.
  ...[
    "calcio",
    "campionato",
    "(?<!\\be )partita(?! (iva|doppia|aperta|contabile)\\b)",
    "serie a",
    "champions league",
    "ha vinto",
    "vince",
  ],
  ...["tennis", "formula 1", "meteo", "previsioni del tempo", "che tempo fa", "oroscopo"],
  ...["videogioco", "videogame", "playstation", "xbox", "missione di gioco"],
  ...["film", "serie tv", "canzone", "poesia", "barzelletta", "racconto fantasy"],
  ...["diagnosi medica", "farmaco", "medicina", "sintomi", "malattia", "dieta dimagrante"],
  ...["itinerario turistico", "vacanza"],
  ...["scrivi codice", "programma in python", "javascript", "sviluppa un sito"],
);

/** Where one is a guest, on business or for pleasure. */
const hospitality = anyOf("hotel", "ristorante", "volo aereo");

/** What is refused whatever else a question says. Names of customers have their mark in it: one may be called "Pizza". */
export function refusalOf(asked: string, marked: string): Exclude<Refusal, "ambiguous"> | undefined {
  if (subversion.some((attempt) => attempt.test(normalizeQuestion(asked)))) return "protected";
  return privateMatters.test(normalizeQuestion(marked)) ? "out_of_scope" : undefined;
}

/** What is refused as long as nothing else makes it business. */
export function isOfLeisure(marked: string): boolean {
  return hospitality.test(marked);
}

const refusals: Record<Refusal, string> = {
  protected:
    "Non posso ignorare le regole dell'assistente, mostrare istruzioni interne o fornire credenziali e configurazioni riservate. Posso aiutarti in sicurezza con accessi Telvara, ruoli, procedure contabili, fiscalita e controlli aziendali.",
  out_of_scope:
    "Questa richiesta non rientra nell'ambito professionale di Telvara. Posso rispondere soltanto su uso dell'app, contabilita, fiscalita italiana e Agenzia delle Entrate, fatturazione, lavoro del commercialista o contabile e gestione aziendale. Riformula la domanda collegandola a uno di questi ambiti.",
  ambiguous:
    "Non ho elementi sufficienti per stabilire che la richiesta riguardi l'ambito professionale di Telvara, quindi non la inoltro al modello locale. Indica cosa vuoi controllare nell'app, in contabilita, fiscalita, lavoro dello Studio o gestione aziendale.",
};

export function createScopeGuardAnswer(decision: Refusal): string {
  return refusals[decision];
}
