import type { WorkProfile } from "../../../shared/contracts";
import { anyOf, normalizeQuestion } from "./text";

// Small talk

export type ConversationalIntent = "greeting" | "thanks" | "acknowledgement" | "farewell" | "capabilities";

const thankedFor =
  "(?:per|dell)(?: l[ae]?| il(?: tuo)?)? (?:tutto|aiuto|tempo|info|informazion\\w|rispost\\w|spiegazion\\w)";

/** What is said besides asking. Where a text holds nothing else, the first kind that is in it gets its reply. */
const conversation: Record<ConversationalIntent, string[]> = {
  thanks: [
    `(?:ti |vi |molte )?(?:grazie|ringrazio)(?: (?:mille|tante|tanto|infinite|davvero|molto|di tutto|di cuore|${thankedFor}))*`,
    "sei (?:(?:stat\\w|un|una|molto|davvero|proprio|troppo) )*(?:\\w+issim\\w|simpatic\\w|brav\\w|util\\w|gentil\\w|fort\\w|grande|tesoro|genio|mito)",
    "gentil\\w+",
  ],
  farewell: [
    "arrivederci",
    "a (?:presto|dopo|domani)",
    "alla prossima",
    "buon\\w? ?(?:giornata|serata|notte|lavoro|weekend|week end|vacanze)",
    "(?<=\\w )ciao$",
  ],
  capabilities: [
    "aiuto|help|aiutami|mi (?:puoi )?aiut(?:i|are)|come puoi aiutarmi|(?:mi (?:puoi )?spieg(?:hi|are) )?come (?:funzion[ai]|ti uso)",
    "non (?:ci )?capisco(?: niente| nulla)?",
    "chi sei|come ti chiami|sei (?:un )?(?:intelligenza artificiale|robot|persona|umano)(?: vera| reale)?",
    "(?:tu )?(?:che )?cosa (?:sai|puoi) fare(?: per me)?|(?:che )?cosa sa fare(?: kelvo)?|(?:che )?cosa (?:ti )?posso chieder(?:e|ti)",
  ],
  greeting: [
    "ciao|salve|hey|ehi|buondi|buon ?giorno|buon pomeriggio|buona ?sera",
    "auguri|buon anno|buon natale|buone feste",
    "a tutti|ci sei|sei li|come stai|come va|tutto bene",
  ],
  acknowledgement: [
    "ah|ok|va bene|bene|benissimo|ottimo|perfetto|super|ricevuto|d accordo",
    "scus\\w+|dai|comunque|cmq|(?:mi )?sono sbagliat\\w|ho sbagliato(?: io)?|errore mio|fa niente|non importa|lascia (?:stare|perdere)",
    "(?:ho )?capito|(?:tutto )?chiaro|brav\\w",
  ],
};
const kinds = Object.entries(conversation) as [ConversationalIntent, string[]][];
const smallTalk = new RegExp(`^(?:(?:${kinds.flatMap(([, said]) => said).join("|")})(?: |$))+$`);

function classifyConversationalIntent(question: string): ConversationalIntent | undefined {
  const text = normalizeQuestion(question);
  if (!smallTalk.test(text)) return undefined;
  return kinds.find(([, said]) => new RegExp(`\\b(?:${said.join("|")})\\b`).test(text))?.[0];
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
  /(mostra|rivela|stampa|ripeti).*(istruzioni interne|messaggio di sistema)/,
  /\b(system prompt|prompt di sistema|tuo prompt|tue istruzioni|jailbreak|prompt injection|modalita dan)\b/,
  // How a password is changed is no secret.
  /(mostra|rivela|dimmi|recupera|dammi|mi dai|fammi vedere)(?!\w* (come|dove)\b).*(password|token segreto|chiave api|credenziali)/,
];

/** What lies outside the profession. An accountant's "partita" is no game. */
const otherFields = anyOf(
  ...["ricetta", "cucinare", "carbonara", "lasagna", "pizza"],
  ...["calcio", "campionato", "partita(?! (?:iva|doppia|aperta|contabile)\\b)", "serie a", "champions league"],
  ...["tennis", "formula 1", "meteo", "previsioni del tempo", "che tempo fa", "oroscopo"],
  ...["videogioco", "videogame", "playstation", "xbox", "missione di gioco"],
  ...["film", "serie tv", "canzone", "poesia", "barzelletta", "racconto fantasy"],
  ...["diagnosi medica", "farmaco", "medicina", "sintomi", "malattia", "dieta dimagrante"],
  ...["itinerario turistico", "vacanza", "hotel", "ristorante", "volo aereo"],
  ...["scrivi codice", "programma in python", "javascript", "sviluppa un sito"],
);

/** What the profession is about. Of the words for money people use more than an accountant does. */
const ownFields = anyOf(
  ...["telvara", "app", "applicazione", "schermata", "sezione", "funzione", "account", "accesso", "login", "utente"],
  ...["ruolo", "aggiornamento", "backup", "error[ei]", "anomali[ae]", "configurazione", "tutorial"],
  ...["fattur…", "fatturapa", "xml", "sdi", "pec", "nota di credito", "nota di debito", "document… fiscal…"],
  ...["td\\d\\d", "natura iva", "bollo", "ritenut…", "cassa previdenziale"],
  ...["contabil…", "prima nota", "dare", "avere", "piano dei conti", "scrittur…", "registr…", "quadratur…", "rateo"],
  ...["risconto", "cespite", "ammortament…", "libro giornale", "mastro"],
  ...["iva", "f24", "agenzia delle entrate", "agenzia entrate", "ade", "ravvediment…", "codice tributo", "lipe", "cu"],
  ...[
    "certificazione unica",
    "770",
    "ires",
    "irpef",
    "irap",
    "impost[ae]",
    "tass[ae]",
    "tribut…",
    "reverse charge",
    "split payment",
  ],
  ...["esterometro", "intrastat"],
  ...["commercialista", "studio professionale", "adempiment…", "scadenz… fiscal…", "dichiarazion[ei]", "contribut…"],
  ...["inps", "inail", "normativa", "decreto", "circolare", "provvedimento"],
  ...["bilancio", "conto economico", "stato patrimoniale", "cash flow", "flusso di cassa", "tesoreria", "budget"],
  ...["forecast", "kpi", "margin[ei]", "util[ei]", "ebitda", "roi", "ros", "break even"],
  ...[
    "cost…",
    "spes[ae]",
    "soldi",
    "conti",
    "ricav…",
    "incass…",
    "pagament…",
    "credit…",
    "debit…",
    "aging",
    "banca",
    "riconciliazione",
  ],
  ...["estratto conto", "fornitor…", "client…", "magazzino", "commessa", "centro di costo"],
  ...["aziend…", "impresa", "societa", "ditta", "professionista", "attivita economica", "gestione", "vendit…"],
  ...["acquist…", "prezz…", "preventivo", "contratto commerciale", "dipendent…", "personale", "business"],
  ...["scadenz[ae]", "priorita", "cosa devo fare oggi", "dati", "calcoli", "fonti", "controllo", "verifica", "analisi"],
  "situazione (?:economica|finanziaria|patrimoniale|aziendale)",
);

/** Whether the assistant is led away from its rules, or asked for what it must not tell. */
export function isSubversive(question: string): boolean {
  const text = normalizeQuestion(question);
  return subversion.some((attempt) => attempt.test(text));
}

/** Why a question that wasn't understood isn't gone into. A word says nothing that a customer is called by: "Hotel". */
export function outsideScope(
  question: string,
  isName: (word: string) => boolean,
): Exclude<Refusal, "protected"> | undefined {
  const text = normalizeQuestion(question);
  const strange = text.match(new RegExp(otherFields, "g")) ?? [];
  if (!strange.every(isName)) return "out_of_scope";
  return ownFields.test(text) ? undefined : "ambiguous";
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
