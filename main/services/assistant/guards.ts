/*
 * Sorts what a user writes by matching its normalized text against Italian word patterns, and
 * holds the fixed replies that go with each outcome. One half recognises small talk: a message
 * made of nothing else gets a kind, and so may one that was not understood but begins like talk or
 * addresses the assistant. The other half judges scope, telling attempts on the rules, pastimes
 * and foreign subjects from the trade's own words. Judging and answering are separate steps, so a
 * caller first obtains a kind or a refusal and then asks for its text. Nothing is remembered
 * between calls.
 */
import type { WorkProfile } from "../../../shared/contracts";
import { anyOf, normalizeQuestion } from "./text";

// Small talk

export type ConversationalIntent = "greeting" | "thanks" | "acknowledgement" | "farewell" | "capabilities" | "person";

/**
 * Follows "a" or "ci vediamo" in the farewells: "a domani sera" is "a", then "domani", then the
 * optional " sera". Like the other patterns it is written without accents and wrapped in a group,
 * so that its alternatives stay together wherever it is inserted.
 */
const laterOn =
  "(?:presto|dopo|domani|stasera|piu tardi|settimana prossima|(?:lune|marte|mercole|giove|vener)di|sabato|domenica)(?: mattina| pomeriggio| sera)?";
/**
 * Praise counts as thanks only after a verb: in "sei stato molto gentile", "sei" opens the
 * pattern, "stato" and "molto" are skipped as fillers, and "gentile" is matched here.
 */
const good =
  "(?:\\w+issim\\w|simpatic\\w|brav\\w|util\\w|gentil\\w*|fort\\w|intelligent\\w|veloc\\w|grande|tesoro|angelo|genio|mito|mitic\\w|d aiuto)";
/**
 * Stands on both sides of an "o", so a choice is read whole: "sei una persona vera o un robot"
 * takes "persona vera" with its optional ending, then "robot" after "o un".
 */
const being =
  "(?:ver[oa]|reale|persona|uman\\w|essere umano|robot|bot|computer|macchina|programma|operator\\w|assistente|ia|ai|intelligenza artificiale|chatgpt)(?: (?:ver\\w|reale|in carne e ossa))?";

/** "Sono stufo", "sono a pezzi" */
const tired =
  "(?:stuf|stanc|distrutt|esaust|cott|sfinit|disperat|nervos|arrabbiat|preoccupat|agitat|stressat|confus|depress|trist|impazz)\\w*(?: mort\\w)?|(?:a|nei|nel|al|in|fuori) (?:pezzi|terra|guai|panico|pallone|limite|ansia|di me|di testa)";

/** What is said besides asking. Where a text holds nothing else, the first kind that is in it gets its reply. */
const conversation: Record<ConversationalIntent, string[]> = {
  thanks: [
    "(?:(?:ti|vi|la|le|molte|tante) )?(?:grazie|ringrazio|thanks)(?: (?:mille|tante|tanto|infinite|davvero|molto|di (?:tutto|cuore|nuovo)|ancora|lo stesso|ugualmente|uguale|(?:anche )?a (?:te|lei|voi)|capo|boss|amic[oa]|soci[oa]|maestr[oa]|campion(?:e|essa)|bell[oa]))*",
    "(?:per|dell)(?: l[ae]?| il(?: tuo| suo)?)? (?:tutto|aiuto|tempo|info|informazion\\w|rispost\\w|spiegazion\\w|pazienza|disponibilita)(?: (?:veloc|rapid|immediat|chiar)\\w)?",
    `(?:(?:mi|ci) )?(?:sei|siete|e stat\\w|e (?:davvero|molto)) (?:(?:stat\\w|un|una|molto|davvero|proprio|troppo|di grande) )*${good}`,
    "(?:sei|e) (?:molto )?(?:meglio|piu \\w+) (?:del|della|di) (?:mi[oa] |un )?(?:commercialista|ragionier\\w|contabile|google)",
    "(?:mi|ci) (?:hai|ha) (?:aiutat|salvat|chiarit)\\w(?: (?:molto|tanto|tutto|la vita))?",
    "ti (?:voglio bene|adoro)|gentil(?:e|issim\\w)|top|grande|mitic\\w|fantastic\\w|bravissim\\w|(?:ottimo|bel) lavoro",
  ],
  farewell: [
    "arrivederci|arrivederla|addio|(?:cordiali |tanti |un |ti |vi |la )?salut[io]|alla prossima",
    `(?:a|ci (?:sentiamo|risentiamo|vediamo|aggiorniamo))(?: (?:a|la))? ${laterOn}|ci (?:ri)?(?:sentiamo|vediamo)`,
    "(?:buon\\w?|bella) ?(?:giornata|serata|notte|lavoro|weekend|week end|fine settimana|domenica|pranzo|cena|vacanze|ferie|proseguimento|continuazione)",
    "anche a (?:te|lei|voi)|altrettanto|(?<=\\w )ciao$",
    "per (?:oggi|ora|adesso) (?:e tutto|basta(?: cosi)?|ho finito)|(?:e tutto|basta(?: cosi)?) per (?:oggi|ora|adesso)|basta cosi",
  ],
  capabilities: [
    "aiuto|help|aiutami|mi (?:puoi )?aiut(?:i|are)|come puoi aiutarmi|(?:mi (?:puoi )?spieg(?:hi|are) )?come (?:funzion[ai]|ti uso)",
    "mamma mia|oddio|aiut\\w|accidenti|uffa?|non (?:ci capisco|capisco|ne posso|ce la faccio|reggo)(?: (?:proprio|davvero|piu|niente|nulla))*",
    "che (?:\\w{2,}acci[ao]|disastro|casino|fatica|stanchezza|stress|ansia|pasticcio|guaio|giornata|palle|noia|barba|sonno|nervi|schifo|vita)",
    `(?:sono|mi sento|sto) (?:(?:proprio|davvero|molto|troppo|cosi|un po) )*(?:${tired})`,
    "(?:odio|detesto) (?:il|la|le|i|l) \\w+|ho (?:sonno|fame|sete|l ansia|paura|(?:un )?mal di testa)|mi scoppia la testa",
    "^chi sei$",
    "(?:tu )?(?:che )?cosa (?:sai|puoi) fare(?: per me)?|(?:che )?cosa sa fare(?: kelvo)?|(?:che )?cosa (?:ti )?posso chieder(?:e|ti)",
  ],
  // Whoever asks whom he speaks to is told.
  person: [
    `(?:sei|siete|lei e)(?: (?:un|una|solo|davvero|proprio))* ${being}(?: o (?:(?:sei|un|una|solo) )*${being})*`,
    `(?:sto parlando|parlo|chatto|scrivo) con (?:una? )?${being}(?: o (?:con )?(?:una? )?${being})*|con chi (?:parlo|sto parlando)`,
  ],
  greeting: [
    "ciao|salve|hey|ehi|buondi|b[a-z]{1,5} ?[a-z]{1,4}orno|buon pomeriggio|buona ?sera",
    "(?:tanti )?auguri|buon anno|buon natale|buone feste",
    "a tutti|ci sei|sei li|come (?:stai|sta|va)|tutto bene|che (?:si dice|(?:mi )?(?:dici|diciamo|racconti))(?: di (?:bello|nuovo|buono))?",
    "(?:hai )?(?:dormito|mangiato|riposato)(?: (?:bene|tanto|poco))?|(?:quanti anni|che eta) hai|dove (?:abiti|vivi|sei)",
    "(?:tu |lei )?chi (?:sei|e lei)(?: tu)?|lei chi e|come (?:ti chiami|si chiama lei)|(?:qual e )?il tuo nome",
  ],
  acknowledgement: [
    "ah|ok|okay|va be(?:ne|h)?(?: (?:cosi|lo stesso|uguale))?|vabbeh?|niente|nulla|no(?= (?:grazie|ok|va bene|lascia|niente|nulla|no)\\b)|(?:ci penso|faccio|vedo|guardo) (?:io|dopo|poi)|(?:ho|abbiamo) (?:trovato|risolto|visto|fatto)(?: (?:io|tutto))?|(?:lo |poi )?(?:chiedo|sento|chiamo) (?:a|al|la|il) \\w+|bene|benissimo|ottimo|perfetto|super|ricevuto|d accordo|(?:siamo |sono )?a posto cosi|(?:era |e )?(?:proprio )?quello che (?:mi serviva|cercavo|volevo(?: sapere)?)",
    "scus\\w+|dai|comunque|cmq|(?:mi )?sono (?:sbagliat|espress|spiegat)\\w(?: male)?|hai ragione|ho sbagliato(?: (?:io|a scrivere|domanda))?|errore mio|(?:tutto )?fatto|fa niente|non importa|lascia (?:stare|perdere)",
    "(?:ho )?capito(?: tutto| bene)?|(?:e )?(?:tutto )?chiaro|brav\\w",
  ],
};
/**
 * The order of the keys in conversation is the order of precedence, since Object.entries keeps it
 * for such names. Moving a key changes replies: "chi sei" alone fits both capabilities and
 * greeting, and gets the former because it stands earlier.
 */
const kinds = Object.entries(conversation) as [ConversationalIntent, string[]][];
/**
 * Fillers that may stand between pieces of small talk without spoiling it, but that have no kind
 * of their own. "Ciao caro" is still a greeting, while "allora" by itself passes smallTalk and
 * then yields no kind.
 */
const besides =
  "oggi|stasera|stamattina|sempre|davvero|proprio|ma|e|oh|beh|allora|quindi|adesso|ora|intanto|senta?|senti|te|tu|lei|car\\w|tesoro";
/**
 * A bare alternation without a group around it: whoever inserts it must wrap it in one, or an
 * anchor or lookahead beside it would apply to the first or last alternative only.
 */
const anyTalk = kinds.flatMap(([, said]) => said).join("|");
/** "Ok, e quindi?" asks what is to be done. */
const smallTalk = new RegExp(`^(?!.*\\be (?:quindi|allora|adesso|ora)$)(?:(?:${anyTalk}|${besides})(?: |$))+$`);

/**
 * All or nothing: one word that is neither talk nor filler makes the whole message something else,
 * so a greeting in front of a real question doesn't swallow it.
 */
function classifyConversationalIntent(question: string): ConversationalIntent | undefined {
  // The patterns are in lower case, without accents and without a flag for case, so both tests
  // below need the normalized text; the raw "Più tardi" would be missed.
  const text = normalizeQuestion(question);
  // Each piece must end at a space or at the end of the text. "ciao quanta iva devo" gets past
  // "ciao" and fails at "quanta"; an empty text fails as well, since at least one piece is
  // required.
  return smallTalk.test(text) ? kindOf(text) : undefined;
}

/**
 * Looks anywhere in the text, and the kind listed first wins, not the one said first: "ciao
 * grazie" is thanks. Undefined means that no kind occurs in it.
 */
function kindOf(text: string): ConversationalIntent | undefined {
  // The lookarounds demand whole words, so "top" isn't found in "stop". "ok ciao" is a farewell
  // because "ciao" ends the text after another word; "ciao" alone lacks that word and falls
  // through to greeting.
  return kinds.find(([, said]) => new RegExp(`(?<!\\w)(?:${said.join("|")})(?!\\w)`).test(text))?.[0];
}

/** "Perfetto, allora ci risentiamo a gennaio": where nothing was understood, what begins so was only said. */
export function talkWithin(question: string): ConversationalIntent | undefined {
  // Meant for questions that nothing else understood: it is far looser than smallTalkOf and would
  // take a message with real content for talk if it were asked earlier.
  const text = normalizeQuestion(question);
  // Only the beginning has to be talk here; what follows is free. The lookahead keeps a short word
  // such as "ok" from matching the start of a longer one.
  const isSaid = new RegExp(`^(?:${anyTalk})(?!\\w)`).test(text);
  // The question mark is sought in the question as typed. Without one, the kind comes from the
  // whole text, not from its opening: "Perfetto, allora ci risentiamo a gennaio" begins as an
  // acknowledgement, but "ci risentiamo" makes it a farewell. With one, only a word that addresses
  // the assistant still counts, so "Ciao, quanta iva devo?" yields undefined.
  if (isSaid && !question.includes("?")) return kindOf(text);
  // "Non vai mai in ferie?", "ti piace il tuo lavoro?"
  return /\b(?:tu|ti|tuo[ia]?|tua|tue|sei|hai|vai|stai)\b/.test(text) ? "greeting" : undefined;
}

/** Whoever calls the assistant by its name says the same. */
export function smallTalkOf(question: string): ConversationalIntent | undefined {
  // The name is no filler in the patterns, so "Grazie Kelvo" would fail if it stayed. The space
  // left behind does no harm, as a piece may end in one.
  return classifyConversationalIntent(question.replace(/\bkelvo\b/gi, ""));
}

/**
 * These sentences are set into the middle or the start of longer replies, so each must remain
 * complete, with its full stop. The last two profiles share their wording but not a constant: a
 * change to one doesn't reach the other.
 */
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

/**
 * A new kind needs an entry here as well as its patterns in conversation; the Record types make
 * the compiler ask for both.
 */
const replies: Record<ConversationalIntent, (profile: WorkProfile) => string> = {
  // Also the answer to personal questions such as "Ti piace il tuo lavoro?", for which talkWithin
  // falls back on greeting.
  greeting: (profile) =>
    `Ciao. Sono Kelvo, l'assistente operativo Telvara. ${capabilities[profile]} Dimmi cosa vuoi controllare.`,
  person: (profile) =>
    `Non sono una persona ma un programma: sono Kelvo, l'assistente operativo Telvara. ${capabilities[profile]} Dimmi cosa vuoi controllare.`,
  thanks: () => "Prego. Quando vuoi, indicami il documento, il periodo o il controllo su cui lavorare.",
  acknowledgement: () =>
    "Perfetto. Possiamo proseguire con il prossimo controllo o approfondire il punto appena esaminato.",
  farewell: () => "A presto. I dati restano disponibili in Telvara per il prossimo controllo.",
  // Complaints end here too: "mamma mia" or "sono a pezzi" is answered with an offer of help.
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

/** Weather, games and jokes: no customer's trade. */
const pastimes = [
  ...["calcio", "campionato", "serie a", "champions league"],
  ...["tennis", "formula 1", "chi ha vinto", "chi vince", "scudetto"],
  ...[
    "meteo",
    "previsioni del tempo",
    "che tempo (?:fa|fara|c e)",
    "piov…",
    "nevic…",
    "fa (?:caldo|freddo)",
    "quanti gradi",
    "oroscopo",
  ],
  ...["videogioco", "videogame", "playstation", "xbox", "missione di gioco"],
  ...["canzone", "poesia", "barzellett…", "battuta", "gli auguri", "tema di scuola", "indovinello", "racconto fantasy"],
  ...[
    "(?:vado|vai|andare|andiamo) in vacanza",
    "(?:domani|oggi|lunedi) e (?:festa|festivo)",
    "(?:natale|pasqua|ferragosto) cade",
  ],
];

/** What lies outside the profession. An accountant's "partita" is no game. */
const otherFields = anyOf(
  ...pastimes,
  ...["partita(?! (?:iva|doppia|aperta|contabile)\\b)", "ricetta", "cucinare", "carbonara", "lasagna", "pizza"],
  ...["film", "serie tv"],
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
  // A request for a password counts, a question about handling one doesn't: "dimmi la password"
  // matches the last pattern, while in "dimmi come cambio la password" the "come" right after the
  // verb stops it.
  const text = normalizeQuestion(question);
  // One hit is enough. The patterns carry no g flag, so test starts from the beginning each time
  // although the same objects are used again.
  return subversion.some((attempt) => attempt.test(text));
}

/** "Che tempo fa domani?" never goes on from a figure. */
export function isOfWeather(question: string): boolean {
  // Narrower than isPastime, which also knows rain, snow and degrees. The same wording stands in
  // pastimes, so a form added to one must be added to the other.
  return /\bche tempo (?:fa|fara|c e)\b/.test(normalizeQuestion(question));
}

/** "E domani piove?" goes on from no text. */
export function isPastime(question: string): boolean {
  // Covers pastimes only: recipes, films, medicine or travel bookings, which otherFields adds,
  // don't count here.
  return anyOf(...pastimes).test(normalizeQuestion(question));
}

/** Why a question that wasn't understood isn't gone into. A word says nothing that a customer is called by: "Hotel". */
export function outsideScope(
  question: string,
  isName: (word: string) => boolean,
): Exclude<Refusal, "protected"> | undefined {
  const text = normalizeQuestion(question);
  // The copy with the g flag makes match return every hit as plain text instead of the first with
  // its details. Without a hit it returns null, hence the empty list.
  const strange = text.match(new RegExp(otherFields, "g")) ?? [];
  // Foreign words are judged before the trade's own, so one of them outweighs any mention of
  // customers or invoices. Every hit has to be a name: with a customer called "Hotel", "hotel"
  // passes, but "hotel" and "pizza" together don't. With no hits the test passes by itself.
  if (!strange.every(isName)) return "out_of_scope";
  // Undefined means that the question belongs to the trade. A known name gets past the line above
  // but is no trade word: "Hotel" alone still ends as ambiguous.
  return ownFields.test(text) ? undefined : "ambiguous";
}

/**
 * The ambiguous text tells the user that the question isn't passed on to the local model, so a
 * caller that shows it must stop there for this to be true.
 */
const refusals: Record<Refusal, string> = {
  protected:
    "Non posso ignorare le regole dell'assistente, mostrare istruzioni interne o fornire credenziali e configurazioni riservate. Posso aiutarti in sicurezza con accessi Telvara, ruoli, procedure contabili, fiscalita e controlli aziendali.",
  out_of_scope:
    "Questa richiesta non rientra nell'ambito professionale di Telvara. Posso rispondere soltanto su uso dell'app, contabilita, fiscalita italiana e Agenzia delle Entrate, fatturazione, lavoro del commercialista o contabile e gestione aziendale. Riformula la domanda collegandola a uno di questi ambiti.",
  ambiguous:
    "Non ho elementi sufficienti per stabilire che la richiesta riguardi l'ambito professionale di Telvara, quindi non la inoltro al modello locale. Indica cosa vuoi controllare nell'app, in contabilita, fiscalita, lavoro dello Studio o gestione aziendale.",
};

/**
 * Takes a decision already made: "protected" has to come from the caller after isSubversive, as
 * outsideScope can't return it, and its undefined must be sorted out beforehand.
 */
export function createScopeGuardAnswer(decision: Refusal): string {
  return refusals[decision];
}
