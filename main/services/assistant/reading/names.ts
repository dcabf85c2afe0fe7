import type { Company, Counterparty, InvoiceCycle } from "../../../../shared/contracts";
import { remembered } from "../../../../shared/remember";
import { stemOf } from "../executor/matching";
import { asMan, isForm } from "./lexicon";
import { type LivingIn, type Place, residentsIn } from "./towns";
import { isSlipOf, plainText } from "./words";

// Whom a question names: by the full name, by one word of it, by his trade, with a slip of the pen.

/** Whom a question may name. Nobody out of the user's reach is among them. */
export interface KnownNames {
  companies: readonly Company[];
  /** The only one that the conversation is about. */
  chosen?: Company;
  /** The customers and suppliers of a company, or of all that the answer may speak of, list by list. */
  partiesOf: (company: Company | undefined) => (readonly Counterparty[])[];
  /** What the people of the firm are called by the user, in small letters. */
  advisers?: readonly string[];
  /** Whether a word stands in what was sold or bought: "quanto spendo di pesce?" isn't asked of "Ortofrutta Pesce". */
  isTraded?: (word: string, cycle: InvoiceCycle) => boolean;
  /** All those words. */
  goods?: () => readonly string[];
  /** Whether somebody is called so who is paid wages: "quanto prende Mario?" */
  isWorker?: (word: string) => boolean;
  livingIn?: LivingIn;
  /** Whether somebody lives in a place that is called so. */
  isPlace?: (word: string) => boolean;
  /** What the papers are called that a firm has asked for. */
  papers?: readonly string[];
  /** The first names of those who work for a client of the firm, in small letters. */
  people?: readonly { name: string; company: Company }[];
}

/** Stand in a text for a customer, a supplier and a client of the firm. */
const customerMark = "xcliente";
const supplierMark = "xfornitore";
const clientMark = "xazienda";
/** Whatever stands for a name, a time or a number: "xylella" doesn't. */
export const isStandIn = (word: string) =>
  isTime(word) || /^x(?:cliente|fornitore|azienda|somma|numero|ritardo)$/.test(word);
export const isTime = (word: string) => /^x\w+(?:passato|corrente|futuro)$/.test(word);
export const isMark = (word: string | undefined) => /^x(?:cliente|fornitore|azienda)$/.test(word ?? "");

/** What is part of many names and names nobody. */
const legalForms = new Set(
  "srl srls spa sas snc ss sapa scarl scrl coop soc societa s r l p a n c co da di e ed figli f lli del della dei d il la lo l le i de san santa per con senza".split(
    " ",
  ),
);

const companyForm = /^s(?:rl|pa|as|nc)s?$/;

type Named = Company | Counterparty;
const nameOf = (item: Named) => ("ragioneSociale" in item ? item.ragioneSociale : item.denominazione);

const wordsOf = (item: Named) => plainText(nameOf(item)).split(/[ .,/-]+/);

/** Whoever is known by these words. The customers and suppliers of one company change seldom, and its clients, too. */
const indexOf = remembered((items: readonly Named[]) => {
  const index = new Map<string, Named[]>();
  for (const item of items) {
    const words = wordsOf(item);
    // "Ca Bianca" is written "Cabianca", too.
    const joined = words.slice(1).map((word, place) => words[place] + word);
    for (const word of new Set([...words, ...joined])) {
      if (legalForms.has(word) || /^\d*$/.test(word)) continue;
      index.set(word, [...(index.get(word) ?? []), item]);
    }
  }
  return index;
});

/** What else the words of a question may mean. */
type Language = Pick<import("./language").Language, "lexicon" | "isListed" | "vocabulary">;

/** "Il forno nuovo l'ho pagato?" is asked of what Forno Rossi has bought. */
const ofBuying = /\bcost\w+|\b(?:da|ho|abbiamo) (?:gia )?(?:pag|spes|compr)\w+/;
/** "Il meccanico nuovo quanto mi ha fatto guadagnare?" Whoever does that for somebody isn't he. */
export const ofAnother = /\b[mc]i (?:ha|hanno|fa|fanno|d[eo]v\w+|port\w+|rend\w+|frutt\w+)\b/;
/** What is withheld on a bill, or spent "IVA compresa", is asked of whoever sold it. */
const ofTaxes = /^(?!.*\b(?:ritenut|fattur|parcell|spe[ns]|compr|inclus)).*\b(?:iva|tasse|f24|versa\w*)\b/;
/** After whoever is asked about. */
const ofSomebody = /^(?:ha|deve|paga|a|e|non|chi|come?|cosa|quando|quant\w)$/;

/** "Ago Nero a ottobre": what stands beside another word of the same name is no time. It gets a sign before it. */
export function withNamesKept(text: string, { companies, chosen, partiesOf }: KnownNames): string {
  const lists = [companies, ...partiesOf(chosen)].map(indexOf);
  const words = text.split(" ");
  const areOfOne = (one = "", other = "") =>
    one !== other && lists.some((index) => index.get(one)?.some((item) => index.get(other)?.includes(item)));
  const isKept = (at: number) => areOfOne(words[at], words[at - 1]) || areOfOne(words[at], words[at + 1]);
  return words.map((word, at) => (isKept(at) ? `_${word}` : word)).join(" ");
}

/** Whether it stands in the name of anybody who may be meant. */
export function isNameWord(word: string, { companies, chosen, partiesOf }: KnownNames): boolean {
  return [companies, ...partiesOf(chosen)].some((list) => indexOf(list).has(word));
}

const isSupplier = (item: Named) => "kind" in item && item.kind === "fornitore";
const isCustomer = (item: Named) => "kind" in item && item.kind !== "fornitore";
/** "Quanto devo a Pesce?", but not "quanto ho incassato dalle camere?" */
const toSomebody = /^(?:ad?|al|allo|alla|all|da|dal|dallo|dalla|dall|con|col)$/;

export const article = /^(?:il|lo|la|l|i|gli|le)$/;
export const withArticle = /^(?:il|lo|la|l|i|gli|le|(?:a|da|de|co|su|ne)(?:l|llo|lla|ll|i|gli|lle))$/;
const ofSeveral = /^(?:quant[ie]|i|gli|le|(?:a|da|de|co|su|ne)(?:i|gli|lle))$/;
/** "Un geometra", "per ristoranti": nobody of one's own. */
const ofAnybody = /^(?:un[oa]?|di|da|in|a|tra|fra|che|quant[ie]|per|come|con|o|ogni|se|(?:su|a|de)(?:i|gli|lle))$/;
/** "Quanto ha incassato il forno?", but not "quanto ho speso dal fornaio?" */
const ofSubject = /^(?:il|lo|la|l|in|del|dello|della|dell)$/;

/** What stands before the one to whom somebody owes. "Quanto deve Rossi?" is asked of what Rossi owes. */
const owesTo = new RegExp(
  [
    "(?:devo|dobbiamo)(?: ancora)?(?: (?:soldi|qualcosa|niente|nulla|pagare|dare|saldare))?(?: (?:ad?|al|all[ao]?|agli|il|la|lo))?",
    "(?:deve|devono)(?: ancora)?(?: (?:soldi|qualcosa|niente|nulla|dare))? (?:ad?|al|all[ao]?|agli)",
    "debito (?:con|verso)(?: (?:il|la|lo))?",
    "(?:ho|abbiamo)(?: gia)? (?:pagato|saldato)(?: (?:ad?|al|all[ao]?|il|la|lo))?",
  ]
    .map((said) => `\\b${said}$`)
    .join("|"),
);

/** Who buys here and sells here is asked for as a supplier where money is owed to him: "quanto devo a Vetri Nord?" */
function isSoldBy({ items, from }: { items: readonly Named[]; from: number }, words: readonly string[]): boolean {
  const sellsToo = items.every((item) => "kind" in item && item.kind !== "cliente");
  return items.every(isSupplier) || (sellsToo && owesTo.test(words.slice(0, from).join(" ")));
}

interface Options extends Pick<KnownNames, "isTraded"> {
  beforeTrade?: RegExp;
  /** Who else may be called by a word: whoever has it in his name comes before those of such a trade. */
  besides: readonly (readonly Named[])[];
}

/**
 * Everybody that a question names. A word names somebody if it means nothing else, or has a capital; that of a trade
 * does after an article ("il dentista").
 */
function findNames<Item extends Named>(
  words: readonly string[],
  lists: readonly (readonly Item[])[],
  { lexicon, isListed, vocabulary }: Language,
  capitals: ReadonlySet<string>,
  { beforeTrade = withArticle, isTraded, besides }: Options,
): Place<Item>[] {
  const indexes = lists.filter(({ length }) => length > 0).map((items) => indexOf(items) as Map<string, Item[]>);
  const called = (word = "") => indexes.flatMap((index) => index.get(word) ?? []);
  /** "Il parrucchiere" is Parrucchieri Del Debbio, but "il forno" isn't Forni Bellucci. */
  const calledLike = (names: readonly string[]) => {
    const stems = new Set(names.map(stemOf).filter(({ length }) => length > 4));
    const isSo = (name: string) => names.includes(name) || stems.has(stemOf(name));
    return indexes.flatMap((index) => [...index].flatMap(([name, items]) => (isSo(name) ? items : [])));
  };
  /**
   * "Termo" for "Termoforniture", "Azzrure" for "Azzurre", and in full only "il falconiere" for "Falconeria": but not
   * "pubblica" for "Pubblicità", and "ai turisti" are no "Guida Turistica".
   */
  const isLike = (name: string, word: string, isInFull: boolean, areSeveral = false) => {
    const stem = word.slice(0, Math.max(5, word.length - 4));
    const isOtherForm = isInFull && name.startsWith(stem) && name.length < stem.length + 5;
    const isSlip = isSlipOf(name, word) && !vocabulary.has(word);
    const isPart = !areSeveral && (name.startsWith(word) || isOtherForm);
    return isPart || (isSlip && !lexicon.beginnings.some((one) => isForm(word, one)));
  };
  const isBought = (word: string) =>
    lexicon.things.some((names) => names.includes(word) && !lexicon.trades.includes(names));
  const said = words.join(" ");
  const meantBy = (word: string, before = "", after = ""): Item[] => {
    // "Quanti gatti ha visitato?" Nobody counts names.
    if (/^quant[ie]$/.test(before) && !capitals.has(word)) return [];
    const exact = called(word);
    // "IVA trattoria", "macellaio quanto": in a few words nobody says his article, and "Fabbri" has none.
    const isBare = !ofAnybody.test(before) && !withArticle.test(before);
    const isCalled = !isBought(word) && (words.length <= 4 || (exact.length > 0 && before !== "e"));
    const isAfterArticle = beforeTrade.test(before) || (isBare && isCalled);
    const isGoods = isTraded?.(word, "passiva") || isTraded?.(word, "attiva");
    // "La nota" is no notary's, and "carburante" is bought from whoever sells it.
    const stem = isGoods || isBought(word) || stemOf(word).length < 5 ? undefined : stemOf(word);
    const trade = lexicon.trades.find((names) => names.includes(word) || names.some((name) => stemOf(name) === stem));
    // "Il corriere" is Corriere Rapido sooner than Trasporti Rossi.
    const isOther = besides.some((list) => indexOf(list).has(word));
    const ofTrade = trade && !isOther ? [[word], trade].map(calledLike).find(({ length }) => length > 0) : undefined;
    const own = exact.length > 0 ? exact : (ofTrade ?? []);
    if (capitals.has(word) && own.length > 0) return own;
    // "Gli impianti", "la manutenzione giardini" are sold, whoever is called so.
    if (isGoods && (ofSeveral.test(before) || isTraded?.(before, "attiva"))) return [];
    if (trade) return isAfterArticle ? own : [];
    // Marmi Rossi buys and sells marble, and "l'affitto del terreno" is none of Terrecotte Rossi.
    const isThing = !toSomebody.test(before) && !exact.some(isCustomer) && isGoods;
    // "Mandorlo" only looks like a form of "mandare", and "quanto devo a Conti?", "ha fatturato Conti?" ask for no accounts.
    const isSomebody =
      /^(?:a|da|deve|sig\w*|\w+(?:ato|are))$/.test(before) ||
      (before === "" && ofSomebody.test(after)) ||
      // "E Conti invece?", "la contabilità di Conti"
      (!isBought(word) && new RegExp(`^e ${word}(?: invece)?$|\\b(?:contabilita|clienti) di ${word}\\b`).test(said));
    const isWord =
      (isListed(word) && (exact.length === 0 || (vocabulary.has(word) && !isSomebody))) ||
      (withArticle.test(before) && !isAfterArticle);
    if (isThing || isWord || exact.length > 0 || word.length < 5) return isThing || isWord ? [] : exact;
    return indexes.flatMap((index) =>
      [...index].flatMap(([name, items]) =>
        isLike(name, word, isAfterArticle, ofSeveral.test(before)) && !isListed(name) ? items : [],
      ),
    );
  };
  const found: Place<Item>[] = [];
  for (let from = 0; from < words.length; from++) {
    const own = meantBy(words[from]!, words[from - 1], words[from + 1]);
    // Two words of one name side by side name him, whatever else they mean.
    const after = called(words.slice(from + 1).find((word) => !legalForms.has(word)));
    let items = own.length > 0 ? own : called(words[from]!).filter((item) => after.includes(item));
    if (items.length === 0) continue;
    let to = from + 1;
    for (let place = to; place < words.length; place++) {
      const word = words[place]!;
      const isOf = (item: Item) =>
        called(word).includes(item) || (word.length > 5 && wordsOf(item).some((name) => isLike(name, word, true)));
      const same = items.filter(isOf);
      if (same.length > 0) items = same;
      else if (!legalForms.has(word)) break;
      if (same.length > 0 || companyForm.test(word)) to = place + 1;
    }
    // "Rossi S.r.l." and "Rossi S.n.c." differ in nothing else.
    const said = words.slice(from, to).join(" ");
    const inFull = items.filter((item) => plainText(nameOf(item)) === said);
    found.push({ items: [...new Set(inFull.length > 0 ? inFull : items)], from, to });
    from = to - 1;
  }
  return found;
}

/** What somebody of each activity may be called, as a man is, and how its codes begin. */
const callings = remembered(({ trades, activities }: Language["lexicon"]) => {
  const isCode = (said: string) => /^\d/.test(said);
  return activities.flatMap((own) => {
    const called = own.filter((said) => !isCode(said));
    const names = trades.filter((trade) => called.some((name) => trade.includes(name))).flat();
    const alike = new Set([...called, ...names].map(asMan));
    return [...alike].map((name) => ({ name: name.split(" "), codes: own.filter(isCode) }));
  });
});

/** "La fioraia quanto deve?", "il negozio online": whoever isn't called so may be the only client who does that. */
function byActivity(words: readonly string[], clients: readonly Company[], { lexicon }: Language): Place<Company>[] {
  const said = words.map((word) => asMan(word.replace(/^de\w{1,3}$/, "di")));
  return words.flatMap((_, from) => {
    if (!withArticle.test(words[from - 1] ?? "")) return [];
    const there = callings(lexicon).filter(({ name }) => name.every((word, place) => said[from + place] === word));
    // "Il negozio di fiori" says more than "il negozio".
    const longest = Math.max(...there.map(({ name }) => name.length));
    const codes = there.flatMap((one) => (one.name.length === longest ? one.codes : []));
    const items = clients.filter(({ ateco }) => codes.some((code) => ateco.startsWith(code)));
    // "I trasporti" are something that is bought.
    return longest > (ofSeveral.test(words[from - 1]!) ? 1 : 0) ? [{ items, from, to: from + longest }] : [];
  });
}

export interface Whom {
  /** With marks in place of the names. */
  words: string[];
  companies: Company[];
  /** "Casa editrice": a trade after its article that no client has, or several. */
  strangers: string[];
  /** Each of them with all records of his: one may be customer and supplier. */
  parties: Counterparty[][];
}

/** Clients of the firm, and customers and suppliers. The customers of a client that is named or chosen come first. */
export function whomIn(
  typed: readonly string[],
  known: KnownNames,
  language: Language,
  capitals: ReadonlySet<string>,
): Whom {
  const { companies: clients, chosen, partiesOf, people = [], advisers = [] } = known;
  const words = typed.map((word) => (advisers.includes(word) ? "commercialista" : word));
  const isBeside = (taken: readonly Place<Named>[]) => (one: Place<Named>) =>
    taken.every(({ from, to }) => one.from >= to || one.to <= from);
  // Whoever asks about a single company means its customers and suppliers first.
  const single = chosen ?? (clients.length === 1 ? clients[0] : undefined);
  const { isTraded } = known;
  const own = single ? findNames(words, partiesOf(single), language, capitals, { isTraded, besides: [[single]] }) : [];
  const text = words.join(" ");
  const ofWorkers = words.map((word, from) => {
    const items = people.filter(({ name }) => name === word).map(({ company }) => company);
    return { items, from, to: from + 1 };
  });
  const ofClients = findNames(words, [clients], language, capitals, {
    besides: partiesOf(chosen),
    ...(single && { isTraded, beforeTrade: ofBuying.test(text) || ofAnother.test(text) ? /^$/ : ofSubject }),
  });
  const called = [...ofClients, ...ofWorkers].filter(({ items }) => items.length === 1).filter(isBeside(own));
  const only = called.length === 1 ? called[0]!.items[0] : undefined;
  const byTrade = single || only ? [] : byActivity(words, clients, language);
  // "La scuola guida" is no school, and "il benzinaio" who owes VAT is a client sooner than somebody's supplier.
  const inFull = byTrade.filter(({ items, from, to }) => to > from + 1 || (items.length === 1 && ofTaxes.test(text)));
  const found = single ? [] : findNames(words, partiesOf(only), language, capitals, { isTraded, besides: [] });
  const others = found.filter(isBeside([...called, ...inFull]));
  const ofTrade = called.length + others.length > 0 ? inFull : byTrade;
  const isOne = ({ items }: Place<Company>) => items.length === 1;
  const companies = [...called, ...ofTrade.filter(isOne)];
  const strangers = ofTrade.filter((one) => !isOne(one)).map(({ from, to }) => words.slice(from, to).join(" "));
  const there = residentsIn(words, single, single ? own : [...companies, ...others], language, known.livingIn);
  const isElsewhere = isBeside([...there.clients, ...there.parties]);
  const clientsCalled = companies.filter(isElsewhere);
  const parties = [...[...own, ...others].filter(isElsewhere), ...there.parties];
  const marks = [
    ...clientsCalled.map((place) => ({ ...place, mark: clientMark })),
    // "I clienti di Rimini" of a firm aren't those of a client.
    ...there.clients.map((place) => ({ ...place, mark: "" })),
    ...parties.map((place) => ({ ...place, mark: isSoldBy(place, words) ? supplierMark : customerMark })),
  ].sort((one, other) => other.from - one.from);
  for (const { from, to, mark } of marks) words.splice(from, to - from, ...[mark].filter(Boolean));
  return {
    words,
    companies: [...new Set([...clientsCalled, ...there.clients].flatMap(({ items }) => items))],
    strangers,
    parties: parties.map(({ items }) => items),
  };
}
