/*
 * Tells from a plain Italian question what it asks about an invoice, by matching it against word
 * patterns, with no state kept between calls. mattersOf walks a table whose order is a ranking:
 * each entry takes its words out of the text before the next one looks, and what is merely asked
 * by the way is dropped at the end. Two separate tests judge whether one particular invoice is
 * meant and whether a yes or no would answer. The patterns expect lower case words without accents
 * or apostrophes, divided by single spaces, so a text has to be in that form first.
 */
import type { Reading } from "./reading";
import { meaningOf } from "./words";

// What is asked about one invoice: whether it is paid, when it falls due, what to do with it.

export type InvoiceMatter =
  | "origin"
  | "note"
  | "stamp"
  | "refusal"
  | "remedy"
  | "change"
  | "posted"
  | "counted"
  | "compared"
  | "sent"
  | "paid"
  | "due"
  | "party"
  | "subject"
  | "date"
  | "amount"
  | "number"
  | "standing";

/**
 * A form must end before a space or the end of the text, so punctuation left on a word keeps it
 * from matching. Alternatives are tried in the order given and the first that fits wins, not the
 * longest. The g flag lets replace take all places at once; search ignores it and replace starts
 * from the beginning, so these shared expressions carry no position from one question to the next.
 */
const any = (...forms: string[]) => new RegExp(`\\b(?:${forms.join("|")})(?= |$)`, "g");

/** The words that each is asked with; one that stands further up takes them first. */
const matters: [InvoiceMatter, RegExp][] = [
  [
    "origin",
    any(
      "(?:su|a|di|per) (?:quale|che) fattura",
      "fattura collegata",
      "(?:quale|che) fattura (?:riduc|storn|corregg|riguard)\\w+",
    ),
  ],
  [
    "note",
    any(
      "(?:(?:devo|dobbiamo|serve|va|bisogna|posso|come) )?(?:(?:fare|fatta|faccio|si fa|emetto|emettere) )?(?:una |la )?nota (?:di )?credito",
      "(?:storn)\\w+",
    ),
  ],
  [
    "stamp",
    any("(?:(?:ci )?(?:va|vuole) )?(?:messo )?(?:la marca da |il |la )?boll[oi](?: virtuale)?", "marca(?: da bollo)?"),
  ],
  [
    "refusal",
    any(
      "perche",
      "come mai",
      "motivo",
      "cosa (?:non (?:va|andava)|(?:ha|c e|c era) di sbagliat\\w+)",
      "(?:tornat\\w+ )?indietro",
      "(?:(?:che |quale )?errore(?: sdi)?)",
      "(?:vuol dire|significa)",
      "(?:che|quale) problem\\w+(?: ha| c e)?",
      "(?:cosa|che) dice",
      "(?<!\\b(?:fattura|quella|la) )(?:scartat|rifiutat|respint|bocciat)\\w+",
    ),
  ],
  [
    "remedy",
    any(
      "(?:cosa|che|come) (?:devo|deve|devono|dobbiamo|posso|possiamo|si deve|mi tocca|bisogna) fare",
      // "Come faccio la fattura" is on one that isn't there yet.
      "(?:e )?(?:cosa|che|come) (?:faccio|facciamo|si fa)(?! (?:la|una|le) fattur)",
      "(?:cosa|che) (?:gli |le )?(?:dico|diciamo)(?: di fare)?",
      "come (?:procedo|procediamo)",
      "^(?:e |ma )?(?:adesso|ora|allora)$",
      "(?:va |devo |dobbiamo |posso |bisogna )?(?:ri|re)(?:mand|invi|far|fatt|facc|trasmett|trasmess|spedi|emett|mett)\\w*",
      "(?:ugual\\w+|cosi com e)",
      "stesso numero",
      "cosa manca",
    ),
  ],
  [
    "compared",
    any(
      "(?:piu|meno) (?:alt|bass|car|sald)\\w+ (?:di|della|del|dell|rispetto) (?!xtempo|chi\\b).*",
      "ultim\\w .*(?:e|era) (?:piu|meno) (?:alt|bass|car)\\w+",
      "ultim\\w .*(?:aument|cal|diminu|sal)(?:ta|at|it)\\w",
      "rispetto a quella.*",
    ),
  ],
  [
    "change",
    any(
      "(?:come )?(?:la |lo )?(?:modific|cambi|cancell|elimin|annull|ritocc|togli|corregg|sistem|rimedi)\\w*",
      "(?:ho |abbiamo )?sbagliat\\w+",
    ),
  ],
  [
    "paid",
    any(
      "(?:arrivat|ricevut)\\w+ (?:il |i |un |gli )?(?:bonific|sold|pagament|accont)\\w*",
      "(?:bonific|sold|pagament|accont)\\w* (?:gia )?(?:arrivat|ricevut)\\w+",
    ),
  ],
  ["counted", any("(?:la )?cont(?:o|a|iamo|ano)(?: nel fatturato)?", "nel fatturato")],
  [
    "posted",
    any("(?:in |nella )?(?:contabilita|prima nota)", "(?:da |devo |dobbiamo |va )?(?:registr|contabilizz)\\w+"),
  ],
  [
    "sent",
    any(
      "(?:entro |da )?(?:quando|quanto|che giorno).* (?:mand|invi|spedi|trasmett|trasmess|emett)\\w+",
      "manca (?:la |una )?fattura",
      "(?:mandat|inviat|spedit|partit|arrivat|ricevut|consegnat|trasmess|andat)[aoei](?! iva)",
      "(?:mand|invi|sped|trasmett|emett)(?:are|iare|ire|ere|o|iamo)",
      "se aspett\\w+",
      "(?:allo |dallo |con lo )?sdi",
    ),
  ],
  [
    "due",
    any(
      "(?:quando |entro quando |da quanto |da quando )?(?:e |era )?(?:gia )?(?:scad|scadut|scadenz)\\w*",
      "(?:in |di )?ritardo",
      "(?:da )?quanti giorni(?: (?:mi |ci )?(?:manca|mancano|restano))?",
      "da (?:quanto|quando|quand)(?: tempo| e che)*",
      "(?:entro )?quando (?:la |lo |mi |ci |li |le |me |te |ce )*(?:va(?:nno)? pagat\\w+|dev\\w+ (?:pagar|far)\\w+|dev(?:e|ono)$|da\\b|danno|dobbiamo pagar\\w+|pagano|paga|pago|pagh\\w+)",
      "quando (?:mi |ci )?arriva\\w* (?:il |i )?(?:pagament|sold|bonific)\\w*",
      "(?:entro|fino a|per) (?:quando|che giorno|che data)",
      "quanto tempo (?:ho|ha|hanno|abbiamo|c e|resta)",
    ),
  ],
  [
    "paid",
    any(
      "(?:pagat|saldat|incassat|versat)[aoei]",
      "^(?:(?:e|ma|gia|proprio) )*(?:tutta|per intero|interamente|completamente)",
      "(?:pagar|saldar|incassar|prender|riscuoter|riceve)\\w*",
      "(?:paga|pago|saldo|incasso|pagano|paghiamo)",
      "(?:mi|ci) dev(?:e|ono)(?: ancora)?",
      "quanto (?:mi |ci |gli |le )?(?:ha|hanno|ho|abbiamo) (?:gia )?dato",
      "quanto (?:mi |ci |ne |gli |le )*(?:manca|resta|rimane|avanz\\w+|dev\\w+|dobbiamo)",
      "(?:manca qualcosa|mancano|rimast[ao]|resta\\w*|rimane|residuo|apert[ao]|chius[ao])",
      "(?:quanto (?:mi |ci )?(?:ha|hanno) )?(?:ancora )?da (?:dare|darmi|darci)",
      "(?:soldi|bonifico|acconto)",
    ),
  ],
  [
    "party",
    any(
      "(?:di|a|per|da) chi",
      "chi (?:e|era) (?:il |la |l )?(?:client|fornitor|ditt)\\w*",
      "chi",
      "(?:di |a |per )?(?:che|quale) (?:client|fornitor|ditt)\\w*",
    ),
  ],
  [
    "subject",
    any(
      "(?:per|di|a) (?:che )?cosa?",
      "(?:che|quale) (?:lavor|serviz|intervent)\\w+",
      "cos(?:a)? (?:c e|c era|riguarda|era|avevo|ho|abbiamo)(?: scritto| fatto| messo| fatturato| dentro| quel lavoro)*",
      "(?:riguarda|riferisc\\w+|descrizione|causale|oggetto)",
    ),
  ],
  [
    "date",
    any(
      "(?:di )?(?:che|quale) (?:data|giorno)",
      "data",
      "(?:di )?quando",
      "(?<!fattura |piu \\w+ )emess[ao]",
      "l (?:ho|abbiamo) fatturat[ao]",
    ),
  ],
  [
    "amount",
    any(
      "(?:di |da )?quant[oa]?",
      "(?:importo|totale|aliquota|imponibile|(?<!partita )iva|nett[oa]|lord[oa]|imposta|cifra|somma|prezzo)",
    ),
  ],
  ["number", any("(?:che|quale|il) numero", "numero$")],
  [
    "standing",
    any(
      "che fine ha fatto",
      "com e (?:finita|messa|andata)",
      "a che punto (?:e|siamo)",
      "(?:situazione|(?:che|lo) stato|(?<!\\bdel )tutto|dettagli\\w*|novita|info\\w*)",
    ),
  ],
];

/** What is asked for by the way, where something else is the question. */
const asides: Partial<Record<InvoiceMatter, InvoiceMatter[]>> = {
  remedy: ["number", "amount", "date", "sent", "note", "party"],
  change: ["remedy", "party", "amount", "date", "sent", "note", "number"],
  compared: ["amount"],
  origin: ["note", "paid", "subject"],
  paid: ["amount", "date", "note", "due"],
  due: ["date", "note"],
  sent: ["amount", "date", "party"],
  refusal: ["sent", "date"],
  stamp: ["amount", "change"],
};

/**
 * These words may well have a meaning in the list, but next to an invoice they add no other topic.
 * They are taken out before the rest is judged, or "questa fattura" could seem to speak of
 * something else.
 */
const ofDocuments =
  /\b(?:fattur[ae]|parcell[ae]|bollett[ae]|bozz[ae]|document[oi]|xnumero|questa|quella|quello|questo|numero|quindi|allora|adesso|fatt[oaie]|dat[oaie]|dire|dirmi|sapere|intestat[ao]|risulta|altra|possibile|scartat[ao]|rifiutat[ao]|respint[ao]|vecchi[ao]|recente|ultim[ao]|prim[ao]|grande|gross[ao]|alt[ao])\b/g;

interface Asked {
  /**
   * In the order in which they are asked, without duplicates or asides. Empty only if no form
   * matched.
   */
  matters: InvoiceMatter[];
  /** What is left of the words: whatever means something there is about something else, or tells which invoice. */
  rest: string[];
}

/** What a plain text asks about an invoice. */
export function mattersOf(plain: string): Asked {
  let text = plain;
  // Places count from the start of the original text, which holds only because matches are blanked
  // and not cut out.
  const found: [place: number, matter: InvoiceMatter][] = [];
  // In "quando scade la fattura", "due" takes "quando scade" at place 0, so "date", further down,
  // no longer finds its "quando". Moving an entry up or down changes such answers.
  for (const [matter, form] of matters) {
    const place = text.search(form);
    // Place 0 is a match like any other; only -1 means that nothing was found.
    if (place < 0) continue;
    found.push([place, matter]);
    // As many spaces as there were letters keep later places right. All matches of the entry go,
    // though only the first place was noted.
    text = text.replace(form, (said) => " ".repeat(said.length));
  }
  // Blanks leave empty strings after the split, which the length test drops. Short words count
  // only with a digit in them.
  const rest = text
    .replace(ofDocuments, " ")
    .split(" ")
    .filter((word) => (word.length > 3 || /\d/.test(word)) && meaningOf(word) !== undefined);
  // "paid" stands in the table twice, so it can be found twice; the set keeps the earlier place.
  const asked = [...new Set(found.sort(([one], [other]) => one - other).map(([, matter]) => matter))];
  // "Quando ha pagato" gives "date" at 0 and "paid" at 10, and "paid" drops "date". The check runs
  // against all that was asked, so a dropped matter still drops its own asides: with "origin",
  // "paid" and "due", only "origin" stays. No two matters may list each other, directly or in a
  // circle, or all of them would vanish.
  return { matters: asked.filter((matter) => !asked.some((other) => asides[other]?.includes(matter))), rest };
}

/** "La fattura di Rossi", "l'ultima bolletta", "quella di marzo di Rossi", "Enel ottobre pagata?", not "fare una fattura". */
export function speaksOfOne({ plain, documents, parties, amount }: Reading): boolean {
  if (documents.length > 0 || /\bquella in bozza\b/.test(plain)) return true;
  // Only the first such noun is looked at, with the word right before it if there is one. "Fattura
  // elettronica" is passed over, and the search goes on behind it.
  const [said, before = ""] =
    /\b(?:(\w+) )?(?:fattura|parcella|bolletta|nota (?:di )?credito|storno|bozza)\b(?! elettronica)/.exec(plain) ?? [];
  // Without the noun, a party alone isn't enough: the wording has to point to an invoice too.
  if (!said) return parties.length > 0 && impliesOne.test(plain);
  // One exact sum picks out an invoice even after "una" or "ogni", so this comes before those
  // checks.
  if (isSum(amount)) return true;
  // "Una fattura di Rossi" can be one that exists, but "devo fare una fattura a Rossi" is about
  // making one.
  if (before === "una") return parties.length > 0 && !/\b(?:fa(?:r|cci|cend)\w*|emett\w+|dev\w+|poss\w+)\b/.test(plain);
  // No word before the noun passes as well, since the empty string isn't in this list.
  return !/^(?:in|ogni|nuova|prossima|qualche|senza|fare)$/.test(before);
}

/**
 * "Pagata" or "scaduta" is enough by itself, as the feminine agrees with "fattura"; "pagato" needs
 * more around it, such as "l ultima" at the end.
 */
const impliesOne =
  /\b(?:(?:quella|l ultima) (?:di|del|dell|che|a|ad)|(?:la|l|pagat[oa]) x(?:fornitore|cliente) (?:di|del) xtempo|quando scade(?:va)?|(?:pagat|saldat|incassat)o l ultima$|(?:pagat|saldat|incassat|registrat|mandat|inviat|partit|scadut)a|(?<!\b(?:a|in|da|nel|entro|per) )xtempo (?:xcliente )?(?:(?:mi|ci|l) )?ha (?:gia )?(?:pagat|saldat)o)\b/;

/**
 * A range counts as a sum when both ends are the same: 100 to 100 does, 100 to 200 doesn't.
 */
function isSum(amount: Reading["amount"]): boolean {
  return amount !== undefined && amount.from === amount.to;
}

/**
 * "Numero" counts only at the start or after "di", "a" or "che", so "la fattura numero 12 e
 * pagata" remains a yes or no question. "Che" counts before a noun, as in "che fattura", but not
 * before the listed verbs and pronouns, as in "la fattura che ho".
 */
const asksWhat =
  /\b(?:chi|quant\w*|quale?|quali|quando|come|dove|cosa|perche|non|importo|data|residuo|termine|(?:^|di |a |che )numero|serve)\b|(?:^| )(?:a |di |in |su |da |entro )?che (?!(?:ho|hai|ha|avev\w+|abbiamo|mi|ti|ci|gli|le|li|e|era|tu)\b)/;

/** "La fattura piu alta da incassare" and "la fattura scaduta di Rossi" are no questions on whether. */
const namesOne = /\bpiu \w+ (?:da|non) \w+$|\bfattura (?:scadut|pagat|incassat)a (?:di|del|da)\b/;

/** Whether a plain question on an invoice asks no more than "Si" or "No". */
export function asksWhether(plain: string): boolean {
  // Yes or no is what is left when neither pattern matches, so a text without any cue, even an
  // empty one, gives true.
  return !asksWhat.test(plain) && !namesOne.test(plain);
}
