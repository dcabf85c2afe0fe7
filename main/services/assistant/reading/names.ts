import { remembered } from "../../../../shared/remember";
import { isInflected, isSlipOf, plainText } from "./words";

// Whom a question names: by the full name, by one word of it, with a slip of the pen.

/** What is part of many names and names nobody. */
const legalForms = new Set(
  "srl srls spa sas snc ss sapa scarl scrl coop soc s r l p a n c co di e ed figli f lli del della dei il la".split(
    " ",
  ),
);

/** Whoever is known by these words. */
type NameIndex<Item> = ReadonlyMap<string, readonly Item[]>;

/** The customers and suppliers of one company change seldom, and its clients, too. */
const indexOf = remembered(<Item extends object>(items: readonly Item[], nameOf: (item: Item) => string) => {
  const index = new Map<string, Item[]>();
  for (const item of items) {
    for (const word of new Set(plainText(nameOf(item)).split(/[ .,/-]+/))) {
      if (legalForms.has(word) || /^\d*$/.test(word)) continue;
      const known = index.get(word);
      if (known) known.push(item);
      else index.set(word, [item]);
    }
  }
  return index;
}) as <Item extends object>(items: readonly Item[], nameOf: (item: Item) => string) => NameIndex<Item>;

export interface Names<Item> {
  lists: readonly (readonly Item[])[];
  nameOf: (item: Item) => string;
}

/** What is known of words beside that they stand in names. */
export interface Language {
  /** How often the catalogue's examples use a word. */
  vocabulary: ReadonlyMap<string, number>;
  /** Written with a capital within the question. */
  capitals: ReadonlySet<string>;
  /** What is paid for, as its account is called: energy is no supplier. */
  isThing: (word: string) => boolean;
  /** What else somebody of this trade may be called: "la scuola" is an "Istituto Comprensivo". */
  alike: (word: string) => readonly string[];
  /** Whether somebody was spoken of just before: "e il condominio?" asks for another one. */
  isReply: boolean;
}

export interface Named<Item> {
  items: Item[];
  /** The words of the question, side by side. */
  from: number;
  to: number;
}

/** Where a name stands: "quanto mi deve X", "fatture di X", "X ha pagato", "e X?". */
const before =
  /^(di|d|a|ad|in|su|sul|sulla|da|dal|dalla|dall|dai|del|della|dell|dei|al|alla|all|ai|per|con|verso|deve|devo|devono|dobbiamo|cliente|fornitore|signora?|ditta|azienda|societa|condominio|e|ed|o|se|invece|ma|tra|cost\w+|consum\w+|spes\w|fattur[ae]|bollett[ae]|fatturato|incass[oi]|incassato|pagament[oi]|paga|pagano|pagato|pagare|sospeso|sollecit\w+|ricordare|tranne|eccetto|esclus[aoie]|senza|parte|contare|contando)$/;
const after = /^(com|deve|devono|ha|hanno|mi|ci|quanto|paga|pagano|e|non)$/;

/** What may stand around a name where nothing else is said. */
const joints = /^(?:[a-z]{1,3}|dal(?:la?|l)|del(?:la?|l)|all[ao]?|invece|quanto|anche|solo)$/;

const between = /^(?:de|il|la|lo|l|i|gli|le|un|una|uno|mio|mia|nostro|nostra|ancora|adesso|gia)$/;

const isVerbAfter = /^(?:chi|che|cosa|qual[ei]?|quant[oaie]|quando|come|dove|perche|non|mi|ci|gia|ne|c)$/;

function isNamePlace(words: readonly string[], place: number): boolean {
  let last = place - 1;
  // "Quanto mi deve ancora la scuola?"
  while (between.test(words[last] ?? "")) last--;
  const previous = words[last];
  // "Chi è in ritardo" has no name after its verb.
  if (previous === "e" && isVerbAfter.test(words[last - 1] ?? "")) return false;
  return previous === undefined ? after.test(words[place + 1] ?? "") || words.length === 1 : before.test(previous);
}

export function isNameWord<Item extends object>(word: string, { lists, nameOf }: Names<Item>): boolean {
  return lists.some((items) => indexOf(items, nameOf).has(word));
}

/**
 * Everybody that a question names. A word that questions use anyway names somebody only where a name stands, or beside
 * another word of the same name: "casi rossi" are nobody's, "quanto mi deve rossi" is.
 */
export function findNames<Item extends object>(
  words: readonly string[],
  { lists, nameOf }: Names<Item>,
  { vocabulary, capitals, isThing, alike, isReply }: Language,
): Named<Item>[] {
  const indexes = lists.filter(({ length }) => length > 0).map((items) => indexOf(items, nameOf));
  const known = words.map((word, place) => {
    const called = (said: string) => indexes.flatMap((index) => index.get(said) ?? []);
    const exact = called(word);
    if (exact.length > 0) return exact;
    const ofTrade = isNamePlace(words, place) || followsArticle(words, place) ? alike(word).flatMap(called) : [];
    return ofTrade.length > 0 ? ofTrade : misspelt(words, place, indexes, vocabulary);
  });
  const found: Named<Item>[] = [];
  const weighty = words.filter((word) => !joints.test(word));
  for (let from = 0; from < words.length; from++) {
    let items = known[from]!.filter((item) => !isOfSaint(words[from]!, nameOf(item)));
    if (items.length === 0) continue;
    let to = from + 1;
    let last = to;
    // As many words as one and the same name holds, over an "e" or a "di".
    while (to < words.length && (legalForms.has(words[to]!) || known[to]!.some((item) => items.includes(item)))) {
      if (!legalForms.has(words[to]!) || /^s(rl|pa|as|nc)s?$/.test(words[to]!)) {
        const both = items.filter((item) => known[to]!.includes(item));
        if (both.length > 0) items = both;
        last = to + 1;
      }
      to++;
    }
    const said = words.slice(from, last).filter((word) => !legalForms.has(word));
    const isDistinctive = said.some((word) => capitals.has(word) || (!vocabulary.has(word) && !isThing(word)));
    const isRare = said.every((word) => (vocabulary.get(word) ?? 0) <= few && !isThing(word));
    const isAll = isReply && said.length === weighty.length && !said.some(isThing);
    if (
      !isDistinctive &&
      said.length < 2 &&
      !isAll &&
      !(isRare && (isNamePlace(words, from) || followsArticle(words, from))) &&
      !owesOrIsOwed(words, from, last) &&
      !(found.length > 0 && besideAnother.test(words.slice(0, from).join(" "))) &&
      !(ofThat.test(words.slice(0, from).join(" ")) && (isReply || ofDocument.test(words.slice(last).join(" "))))
    )
      continue;
    found.push({ items: [...new Set(items)], from, to: last });
    from = last - 1;
  }
  return found;
}

/** "Ho lavorato di piu per Alfa o per il condominio?" */
const besideAnother =
  /\b(?:piu|meno|tra|fra)\b.* (?:o|e|che) (?:(?:a|per|con|da|di) )?(?:il|la|lo|l|al|all[ao]?|dal|dall[ao]?|del|dell[ao]?|col)$/;

/** "E quella del condominio?", "quella della scuola e partita?" */
const ofThat = /\bquell[aeio] (?:d(?:el|ell[ao]?)|(?:di \w+ )?al(?:l[ao]?)?)$/;
const ofDocument =
  /\b(?:partit|arrivat|consegnat|mandat|inviat|pagat|saldat|scadut|registrat|scartat)[ae]\b|\bda (?:mand|invi|sped|pag|incass|registr)\w+/;

/** "Quanto tempo ci mette la scuola a pagare?" */
function followsArticle(words: readonly string[], from: number): boolean {
  return /^(?:il|la|lo|l|i|gli)$/.test(words[from - 1] ?? "");
}

const owes =
  /^(?:(?:quant[oaie]|quando|cosa) )?(?:mi|ci) (?:(?:ha|hanno) (?:gia )?(?:pagat|saldat|dat)|dev[eo]|paga)|^(?:quant[oaie] |non )?dev(?:e|ono) (?:ancora |gia |dei |soldi |qualcosa )*a(?:d|l|ll|lla|llo)? |^(?:non )?(?:ha|hanno) (?:gia |poi )?(?:pagat|saldat)|^(?:e|paga) (?:\w+ )?(?:in (?:ritardo|orario|tempo)|puntual\w*|regolar\w*)|^quando (?:mi |ci )?(?:deve pag|paga)/;
const isOwed =
  /\b(?:devo|dobbiamo)(?: (?:ancora|gia|qualcosa|soldi|dei|niente))* (?:a|al|alla|all|ad)$|\b(?:credit|debit)[oi] .*\bverso (?:il|la|lo|l)$|\b(?:credit|debit)[oi] verso (?:il|la|lo|l)$/;
const isOwing =
  /\b(?:(?:mi|ci) (?:(?:ha|deve)(?: (?:ancora|gia|mai|sempre|pagato|dato|saldato|in ritardo|tardi))*|paga) (?:il|la|lo|l)|fattur(?:e|ato|o) (?:(?:ha|ho|abbiamo|gia|fatt[eo]|emess[eo]) )*(?:al|alla|allo|all|del|della|dello|dell)|(?:la|l ultima) fattura d(?:el|ella|ello|ell)|(?:incass\w+|soldi|pagamento)(?: (?:il|la|l) \w+)? (?:dal|dalla|dallo|dall|del|della|dello|dell))$/;
/** What is asked of anybody of this kind. */
const ofRule = /\b(?:tratt\w+|riten\w+|ten\w+|iva|aliquot\w+|cento|natura|codic\w|meno)\b/;

/** "Quanto mi deve il condominio?", "devo qualcosa a Google?": nobody else is meant, however common the word. */
function owesOrIsOwed(words: readonly string[], from: number, to: number): boolean {
  const [said, next] = [words.slice(0, from).join(" "), words.slice(to).join(" ")];
  if (isOwed.test(said)) return true;
  return (owes.test(next) || isOwing.test(said)) && !ofRule.test(`${said} ${next}`);
}

/** Carlo is a person, and "San Carlo" another's name. */
function isOfSaint(word: string, name: string): boolean {
  return new RegExp(`\\b(?:san|santa|santo|sant) ${word}\\b`).test(plainText(name));
}

/** "Termo" for "Termoforniture", "la sarta" for "Sartoria". */
function isShortOf(word: string, typed: string): boolean {
  const beginning = typed.length > 4 ? typed.replace(/[aeio]$/, "") : typed;
  return word.length > typed.length + 1 && word.startsWith(beginning);
}

/** Words that hardly any question uses. */
const few = 10;

function misspelt<Item>(
  words: readonly string[],
  place: number,
  indexes: readonly NameIndex<Item>[],
  vocabulary: ReadonlyMap<string, number>,
): Item[] {
  const typed = words[place]!;
  if (typed.length < 4 || /\d/.test(typed) || vocabulary.has(typed)) return [];
  const isPlace = isNamePlace(words, place);
  return indexes.flatMap((index) =>
    [...index].flatMap(([word, items]) => {
      if (word.length < 4 || word[0] !== typed[0]) return [];
      const isUsual = vocabulary.has(word);
      // Another number or gender of a usual word is no slip, and a long one that hardly differs is a name anywhere.
      const isSlip = isSlipOf(word, typed) && (!isUsual || !isInflected(word, typed));
      const isSure = isSlip && !isUsual && typed.length > 5;
      return isSure || (isPlace && (vocabulary.get(word) ?? 0) <= few && (isSlip || isShortOf(word, typed)))
        ? items
        : [];
    }),
  );
}
