/*
 * Repairs hurried spelling and sorts single words by whether they tell what a question is about.
 * The spelling step relies on the sorting: a longer word is compared with the usual words only
 * when it is neither filler nor known to the work, and other words are looked up among the short
 * forms. All words are compared in lower case and without accents, so entries in the lists have to
 * be written that way to be found.
 */
import { withoutAccents } from "../../../shared/text";
import { classifyProfessionalScope } from "./guards";
import { anyOf } from "./text";

// What single words mean: how people write them in a hurry, and which of them name nobody.

const shortForms: Record<string, string> = {
  nn: "non",
  ki: "chi",
  ke: "che",
  sn: "sono",
  tt: "tutto",
  qnd: "quando",
  qndo: "quando",
  qnt: "quanto",
  qnti: "quanti",
  qnte: "quante",
  qst: "questo",
  xke: "perche",
  xche: "perche",
  perke: "perche",
  pke: "perche",
  cmq: "comunque",
  fatt: "fattura",
  ft: "fattura",
  gg: "giorni",
};

/**
 * The order counts, since the first word that is one slip away is taken: "fattur" is as near to
 * "fatture" as to "fattura" and would become "fattura".
 */
const usualWords = [
  ...["fattura", "fatture", "fatturato", "scadenza", "scadenze", "incasso", "incassi", "pagamento", "pagamenti"],
  ...["liquidazione", "bilancio", "registrazione", "documento", "documenti", "fornitore", "fornitori", "cliente"],
  ...["clienti", "quietanza", "ravvedimento", "contributi", "contabilita", "riconciliazione", "quanto", "quando"],
  ...["margine", "incassare", "registrare", "versare", "tributo", "sollecito", "pagare"],
];

/** Words that any question may hold, and that tell nothing of what it is about. */
const fillers = anyOf(
  ...["a", "ad", "ai", "agli", "al", "all", "alla", "alle", "allo", "allora", "ancora", "anche", "appena", "adesso"],
  ...["altr…", "abbastanza", "almeno", "adess…", "b", "be", "bel", "ben[ei]?", "bravo", "buon…", "c", "caro", "cara"],
  ...["cert…", "che", "chi", "ci", "ciao", "cioe", "circa", "com", "come", "comunque", "con", "cos", "cosa", "cose"],
  ...["cosi", "cui", "d", "da", "dai", "dagli", "dal", "dall", "dalla", "dalle", "dallo", "davvero", "de", "degli"],
  ...["dei", "del", "dell", "della", "delle", "dello", "di", "dimmi", "dire", "dirmi", "dopo", "dove", "dunque", "e"],
  ...[
    "ecco",
    "ed",
    "eh",
    "ehi",
    "elenc…",
    "entro",
    "era",
    "esatt…",
    "ess[ei]",
    "esser…",
    "fa",
    "faccio",
    "fammi",
    "fare",
  ],
  ...["fatt[aeio]", "favore", "fin", "fino", "finora", "fra", "gentil…", "gia", "gli", "grazie", "ha", "hai", "hanno"],
  ...["ho", "abbiamo", "avete", "avut…", "avuto", "i", "ieri", "il", "in", "indica…", "indietro", "insomma", "intero"],
  ...["invece", "io", "kelvo", "l", "la", "lato", "le", "lei", "li", "lista", "lo", "loro", "lui", "m", "ma", "magari"],
  ...[
    "mai",
    "me",
    "media",
    "meno",
    "mentre",
    "mi",
    "mia",
    "mie",
    "miei",
    "mio",
    "molt…",
    "mostra…",
    "n",
    "ne",
    "negli",
  ],
  ...["nei", "nel", "nell", "nella", "nelle", "nello", "nessun…", "niente", "no", "noi", "non", "nostr…", "nulla", "o"],
  ...["ogni", "ok", "oltre", "oppure", "ora", "oramai", "ormai", "per", "perche", "pero", "piu", "poi", "possibile"],
  ...["posso", "potresti", "puoi", "può", "puo", "prego", "presto", "proprio", "prim…", "qual", "qualche", "qualcos…"],
  ...["qualcun…", "quale", "quali", "quand…", "quant…", "quell…", "quest…", "qui", "quindi", "s", "salve", "sa", "sai"],
  ...["sapere", "scusa", "scusi", "se", "sei", "senti", "senza", "serve", "servono", "si", "siamo", "sia", "solo"],
  ...["soltanto", "sono", "sopra", "sotto", "sta", "stai", "stamattina", "stanno", "stat[aeio]", "stiamo", "sto", "su"],
  ...["sua", "subito", "sue", "sui", "sul", "sull", "sulla", "sulle", "sullo", "suo", "suoi", "t", "tant…", "te", "ti"],
  ...["totale", "totali", "tra", "troppo", "trov…", "tu", "tuo", "tua", "tutt…", "ultim…", "un", "una", "uno", "va"],
  ...["vai", "vedere", "vedo", "veder…", "vediamo", "veloc…", "vengono", "vi", "viene", "voglio", "volta"],
  ...["volte", "vorrei", "c", "esist…", "risult…", "elenco", "dammi", "dare", "esattamente", "attual…", "recent…"],
  ...[
    "mo",
    "boh",
    "conta",
    "contami",
    "previst…",
    "farmi",
    "farci",
    "darmi",
    "darci",
    "uffa",
    "giro",
    "superior…",
    "inferior…",
    "massimo",
    "minimo",
    "mila",
    "differenz…",
  ],
  ...["buongiorno", "buonasera", "sapresti", "riesci", "riguard…", "circa", "complessiv…", "complesso", "parte"],
);

/** The time that a question names is read by itself. */
const times = anyOf(
  ...["gennaio", "febbraio", "marzo", "aprile", "maggio", "giugno", "luglio", "agosto", "settembre", "ottobre"],
  ...[
    "novembre",
    "dicembre",
    "oggi",
    "domani",
    "dopodomani",
    "ieri",
    "stasera",
    "giorn[oi]",
    "settiman[ae]",
    "mes[ei]",
  ],
  ...["ann[oi]", "trimestr[ei]", "semestr[ei]", "scors[oaei]", "prossim[oaei]", "passat[oaei]", "corrente", "corso"],
  ...["fine", "inizio", "lunedi", "martedi", "mercoledi", "giovedi", "venerdi", "sabato", "domenica", "mensil[ei]"],
  ...["annu[ao]", "annuale", "periodo", "data", "second[oa]", "terz[oa]", "quart[oa]", "ii", "iii", "iv", "viene"],
);

export function isFiller(word: string): boolean {
  // A bare number counts as filler too, but only when the whole word is digits.
  return /^\d+$/.test(word) || fillers.test(word) || times.test(word);
}

/** What is done with money and documents, in any form of the verb. */
const doings = anyOf(
  ...[
    "dev[eo]",
    "dobbiamo",
    "devono",
    "dovut…",
    "scad(e|ono|ev\\w+|ut\\w+|ere|ra)",
    "mand…",
    "invi…",
    "spedi…",
    "trasm…",
    "emess…",
    "emett…",
  ],
  ...["ricev…", "ricevut…", "pag…", "paghi…", "vers…", "sald…", "riscuo…", "riscoss…", "spend…", "vend…", "compr…"],
  ...["apert…", "chius…", "chiud…", "sospes…", "arretrat…", "ritard…", "manca…", "mancant…", "rest…", "riman…"],
  ...["partit[eoai]", "arrivat…", "import…", "euro", "eur", "numer…", "entrat…", "uscit…", "nett[oi]", "lord[oi]"],
  ...["calcol…", "quadr…", "torn[ai]…", "miglior…", "peggior…", "peggio", "maggior…", "grand…", "alt[oa]", "bass[oa]"],
  ...[
    "rimett…",
    "rimess…",
    "avanz…",
    "segn…",
    "sollecit…",
    "conto",
    "prend…",
    "arriv…",
    "aspett…",
    "not[ae]",
    "lista",
    "giorno",
    "elettronic…",
    "client…",
    "fornitor…",
  ],
  ...["annull…", "cancell…", "corregg…", "modific…", "sbagli…", "aggiung…", "inser…", "cre[ao]", "creare", "stamp…"],
);

/** Whether a word says nothing of the work that Kelvo helps with. */
export function isUnknown(word: string): boolean {
  // The verbs are tested first, so a word of paying or sending is known even where the scope check
  // by itself would find it ambiguous.
  return !doings.test(word) && classifyProfessionalScope(word) === "ambiguous";
}

/** One letter too many, too few or wrong, or two that have changed places. */
export function isSlipOf(should: string, typed: string): boolean {
  // Two lengths apart can't be a single slip, and a word spelled right is not a slip of itself.
  if (Math.abs(should.length - typed.length) > 1 || should === typed) return false;
  let start = 0;
  // Skips the beginning that both share, so that only the first difference and what follows it are
  // compared. Past the end of the shorter word there is no letter to match, which ends the loop.
  while (start < typed.length && typed[start] === should[start]) start++;
  const [one, other] = [typed.slice(start), should.slice(start)];
  // For "fattrue" against "fatture" the rests are "rue" and "ure": the first two letters are
  // crossed and the "e" after them agrees.
  const isSwapped = one[0] === other[1] && one[1] === other[0] && one.slice(2) === other.slice(2);
  // After the swap come a wrong letter, one too many and one too few. "fattuta" leaves "ta"
  // against "ra", equal after the first letter; "fatttura" leaves "tura" against "ura"; "fatura"
  // leaves "ura" against "tura". Whatever follows the slip must agree exactly, so a second slip
  // makes it false.
  return isSwapped || one.slice(1) === other.slice(1) || one.slice(1) === other || one === other.slice(1);
}

/** The question in whole words: "fattrue nn pagate" as "fatture non pagate". */
export function spellOut(question: string, isName: (word: string) => boolean = () => false): string {
  // Only runs of letters are looked at, so digits, spaces and punctuation stay as typed, and an
  // apostrophe parts two words.
  return question.replace(/\p{L}+/gu, (word) => {
    const typed = withoutAccents(word).toLowerCase();
    // Names go first; otherwise a party whose name is one letter away from a usual word would be
    // rewritten and no longer found.
    if (isName(typed)) return word;
    // Words of up to five letters are left out, as too many real words lie one letter apart at
    // that length. Filler and words known to the work are kept from being bent into a similar one.
    const maySlip = typed.length > 5 && !isFiller(typed) && isUnknown(typed);
    // It is one list or the other: "nn" is too short for a slip and is looked up as "non", while a
    // long unknown word never reaches the short forms.
    const meant = maySlip ? usualWords.find((usual) => isSlipOf(usual, typed)) : shortForms[typed];
    // A word without a match keeps its own capitals and accents; a replaced one takes the spelling
    // of the list.
    return meant ?? word;
  });
}
