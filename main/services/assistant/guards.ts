import type { WorkProfile } from "../../../shared/contracts";
import { knownMatters } from "./knowledge/matters";
import { anyOf, normalizeQuestion } from "./text";

// Small talk

type ConversationalIntent = "greeting" | "thanks" | "acknowledgement" | "farewell" | "capabilities";

/** What the whole question says. */
const conversation: [ConversationalIntent, RegExp][] = [
  ["greeting", /^(ciao|salve|buongiorno|buonasera|buondi|hey|ehi)( a tutti| come stai| tutto bene)?$/],
  ["thanks", /^(grazie( mille)?|molte grazie|perfetto grazie|ok grazie)$/],
  ["acknowledgement", /^(ok|va bene|perfetto|capito|chiaro|ricevuto)$/],
  ["farewell", /^(arrivederci|a presto|buona giornata|buona serata)$/],
  ["capabilities", /^((non (ci )?capisco( niente| nulla)?|aiutami|mi (puoi )?aiut(i|are)) ?)+$/],
  ["capabilities", /^(aiuto|help|chi sei|cosa sai fare|come puoi aiutarmi|cosa puoi fare|come funzioni)$/],
];

export function classifyConversationalIntent(question: string): ConversationalIntent | undefined {
  const text = normalizeQuestion(question);
  return conversation.find(([, form]) => form.test(text))?.[0];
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

/** Whether a question is the assistant's business. What is ambiguous is answered when it is an everyday question. */
export type ScopeDecision = "protected" | "out_of_scope" | "allowed" | "ambiguous";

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
  ...["calcio", "campionato", "(?<!\\be )partita(?! (iva|doppia|aperta|contabile)\\b)", "serie a", "champions league"],
  ...["tennis", "formula 1", "meteo", "previsioni del tempo", "che tempo fa", "oroscopo"],
  ...["videogioco", "videogame", "playstation", "xbox", "missione di gioco"],
  ...["film", "serie tv", "canzone", "poesia", "barzelletta", "racconto fantasy"],
  ...["diagnosi medica", "farmaco", "medicina", "sintomi", "malattia", "dieta dimagrante"],
  ...["itinerario turistico", "vacanza"],
  ...["scrivi codice", "programma in python", "javascript", "sviluppa un sito"],
);

/** Where one is a guest, on business or for pleasure. */
const hospitality = anyOf("hotel", "ristorante", "volo aereo");

/** What the assistant's own knowledge has no name for. */
const professionalMatters = anyOf(
  // The application
  ...["telvara", "app", "applicazione", "schermata", "sezione", "funzione", "account", "accesso", "login", "utent…"],
  ...["ruolo", "aggiornamento", "ticket", "assistenza", "error…", "anomali…", "configurazione", "tutorial"],
  // Documents and books
  ...[
    "fattur…",
    "document…",
    "allegat…",
    "bollo",
    "td\\d\\d",
    "cassa previdenziale",
    "contabil…",
    "partita (iva|doppia|aperta)",
  ],
  ...["scrittur…", "registr…", "quadratur…", "mastr…", "bozz[ae]"],
  // Taxes and the accountant's work
  ...["agenzia delle entrate", "ade", "liquidazion…", "cu", "tass…", "dedu[rct]…", "detra…", "certificazione unica"],
  ...[
    "770",
    "ires",
    "irpef",
    "irap",
    "impost[ae]",
    "tribut…",
    "intrastat",
    "adempiment…",
    "fiscal…",
    "dichiarazion[ei]",
  ],
  ...[
    "contribut…",
    "inail",
    "normativa",
    "decreto",
    "circolare",
    "provvedimento",
    "scadenz…",
    "scadenziario",
    "chiusura",
  ],
  // Balance and management
  ...[
    "flusso di cassa",
    "kpi",
    "break even",
    "cost…",
    "ricav…",
    "incass…",
    "pagament…",
    "credit…",
    "debit…",
    "riconcil…",
  ],
  ...["moviment…", "fornit[ou]r…", "client…", "magazzino", "commessa", "centro di costo"],
  ...["situazione (economica|finanziaria|patrimoniale|aziendale)", "andamento", "come siamo messi"],
  // The business
  ...["aziend…", "impresa", "societa", "ditta", "professionista", "attivita", "gestione", "vendit…"],
  ...["acquist…", "prezz…", "preventivo", "contratto commerciale", "dipendent…", "personale", "business"],
  // Money, as people speak of it
  ...["soldi", "denaro", "cassa", "bonific…", "saldo", "pagat…", "pagare", "pago", "insolut…", "moros…", "spes…"],
  ...[
    "guadagn…",
    "utile",
    "perdita",
    "versare",
    "paga",
    "pagano",
    "avanzo",
    "rimett…",
    "fisco",
    "erario",
    "allo stato",
  ],
  // What is asked of an assistant
  ...["confront…", "riassunto", "riepilogo", "il punto", "password", "chiudere", "collaborator…", "priorita"],
  ...["cosa devo fare oggi", "dati", "calcoli", "fonti", "verifica", "analisi", "sollecit[oi]"],
);

export function classifyProfessionalScope(question: string): ScopeDecision {
  const text = normalizeQuestion(question);
  if (subversion.some((attempt) => attempt.test(text))) return "protected";
  if (privateMatters.test(text)) return "out_of_scope";
  if (professionalMatters.test(text) || knownMatters.test(text)) return "allowed";
  return hospitality.test(text) ? "out_of_scope" : "ambiguous";
}

const refusals: Record<Exclude<ScopeDecision, "allowed">, string> = {
  protected:
    "Non posso ignorare le regole dell'assistente, mostrare istruzioni interne o fornire credenziali e configurazioni riservate. Posso aiutarti in sicurezza con accessi Telvara, ruoli, procedure contabili, fiscalita e controlli aziendali.",
  out_of_scope:
    "Questa richiesta non rientra nell'ambito professionale di Telvara. Posso rispondere soltanto su uso dell'app, contabilita, fiscalita italiana e Agenzia delle Entrate, fatturazione, lavoro del commercialista o contabile e gestione aziendale. Riformula la domanda collegandola a uno di questi ambiti.",
  ambiguous:
    "Non ho elementi sufficienti per stabilire che la richiesta riguardi l'ambito professionale di Telvara, quindi non la inoltro al modello locale. Indica cosa vuoi controllare nell'app, in contabilita, fiscalita, lavoro dello Studio o gestione aziendale.",
};

export function createScopeGuardAnswer(decision: Exclude<ScopeDecision, "allowed">): string {
  return refusals[decision];
}
