import { ever, type Query } from "../query";
import { ownWords } from "./again";
import type { Language } from "./language";
import { ofAnother, withArticle } from "./names";
import { type Known, type Sentence, sentenceOf, unknownWords } from "./sentence";
import { inFull, placesOf, thingsIn } from "./things";
import { ofTrade, traded, type ValuesIn } from "./values";
import { plainText } from "./words";

// Which words of a question its query accounts for: a figure that leaves one out would be that of something else.

const rate = "(?:4|5|10|22)";
const rateInFull = `${rate}(?: ?%| per cento)?`;
const means = "(?:contanti|bancomat|pos|(?:la )?carta(?: di credito)?|satispay|paypal|assegn[oi]|bonifico)";
/** How something was sold or paid, at which VAT, and to whom: no row is told apart by these. */
const notStored = new RegExp(
  `\\b(?:${[
    `(?:in )?contanti|(?:con (?:il |gli )?|col |tramite |(?:usa|accetta|prende)(?:no)? (?:il |gli )?)${means}|carta di credito|satispay|paypal|in nero|on ?line`,
    "(?:in |con (?:il )?)?reverse charge|(?:con |in )?inversione contabile",
    "(?:a|a?i|coi|da|dai) privati|quell[ie] senza partita iva|al dettaglio|all['’ ]ingrosso",
    "esent[ei](?: (?:da )?iva)?|non imponibil[ei]|fuori campo(?: iva)?",
    `con (?:l['’ ])?iva al ${rateInFull}|col ${rateInFull}|(?:al|con il) ${rate} ?(?:%|per cento)`,
  ].join("|")})(?![\\p{L}\\d])`,
  "giu",
);
/** Whether one paper was entered or paid twice no row says. */
const notTold = /(?<!\bin )\b(?:due volte|doppion[ei])\b/gi;
/** "Vendite senza IVA" may be those on which there is none; "quanto ho venduto senza IVA?" is asked of their amount. */
const untaxed =
  /(?<=^(?!.*\b(?:quanto|total\w+|import\w|somma|valore)\b).*\b(?:fatture|vendite|acquisti|operazioni)(?: \w+){0,3} )senza (?:l['’ ])?iva\b/gi;

/** What a question says that no row is told apart by, and the question without it. */
export function waysIn(question: string): { ways: string[]; rest: string; isOfWhom: boolean } {
  const ways = [notStored, notTold, untaxed].flatMap((said) => question.match(said) ?? []);
  const rest = ways.reduce((left, way) => left.replace(way, " "), question);
  return { ways, rest, isOfWhom: ways.some((way) => /privati|partita/i.test(way)) };
}

const ofOwn = "(?:ho|abbiamo|ha|hanno|faccio|facciamo|vend(?:o|iamo)|incass(?:o|iamo)|spend(?:o|iamo))";
/** "Quanto ho preso in contanti?", but "quanto posso prendere in contanti?" is asked of the law. */
export const asksForFigures = new RegExp(
  `^(?!.*\\b(?:poss\\w+|puo|come|dove|soglia|limite|codice)\\b).*\\b(?:quant[oaie]\\b.*\\b${ofOwn}|total[ei]|media|somma|vendite|incassi|fatture (?:fatte|emesse))\\b`,
);

/** "Quanti clienti mi pagano col bancomat?", "la pagano in contanti o con la carta?", but not "quanti contanti può darmi un cliente?" */
export const asksForPeople =
  /^(?!.*\b(?:poss|puo|dev|rischi|come|se)\w*\b)(?:(?:e|ma|ci sono|c e|ho|[tf]ra i) )*(?:(?:quant|qual|che )\w* ?)?(?:client|fornitor|person|gente|qualcuno|(?:\w{2,3} )?pagano\b.* o |chi (?:di loro|[mc]i|si|us|accett)\b)/;

/** The words that stand for what a query looks at. */
function usedIn({ only = {} }: Query): string[] {
  return [...(only.matter ?? []), ...(only.except?.flat() ?? [])].join(" ").split(" ");
}

const asking = /^(?:quant|qual|chi$|che$|quando$|come$|dove$|cosa$)/;

/** Words that nobody knows. Of what stands before the question the user hears that it wasn't understood. */
export function unreadIn(
  sentence: Sentence,
  query: Query,
  untold: readonly string[],
  { vocabulary }: Language,
): Record<"unread" | "before", string[]> {
  // "Quanto mi deve Pizzaferro?" Nobody knows him.
  const used = usedIn(query);
  const { sold, bought } = sentence;
  const isKnown = (word: string) => vocabulary.has(word) || used.includes(word) || sold.has(word) || bought.has(word);
  // "Quante salsicce abbiamo venduto?", "quanto mi costano i posatori?" That they aren't told apart is said.
  const toldOf = query.state ? [] : untold.join(" ").split(" ");
  const unknown = unknownWords(sentence).filter(
    ({ word, isThing }) => !isKnown(word) && !((isThing || isOfSales(query)) && toldOf.includes(word)),
  );
  const start = sentence.words.findIndex((word) => asking.test(word));
  const isBefore = ({ place, isThing }: (typeof unknown)[number]) => place < start && !isThing;
  const wordsOf = (own: typeof unknown) => own.map(({ word }) => word);
  return { unread: wordsOf(unknown.filter((one) => !isBefore(one))), before: wordsOf(unknown.filter(isBefore)) };
}

/** "Quanti tablet ho venduto?" Rows have amounts, and no pieces: it is told how many documents speak of them. */
export const pieces =
  /\bquant[ie] ((?:\w+ d\w{0,4} )?\w{4,})(?= (?:(?:ne|ci|mi|gli) )?(?:ho|abbiamo|ha|hanno|si (?:e|sono)) (?:\w+[aiu]t|fatt|spes|mess)[oaie]\b)/;

/** Counted as documents, people or money. */
export const ofDocuments =
  /^(?:fattur|document|client|fornitor|not[ae]$|so[lr]d|eur|giorn|mes[ei]$|volt|ann[oi]$|settiman|incass|pagament|vendit|acquist|spes|ricevut|scontrin|bollett|parcell|corrispettiv|aziend|tass|contribut|ritenut|bonific|acconti|utenz|cost|ricav|bozz|scart|lavor|solito|meno$|recent|nett[oi]|lord[oi]|imponibil|iva$)/;

/** "Non risponde al telefono", "a chi telefono?", "sono in macchina", but not "quanto spendo in ammorbidente?" */
const aside = /^(?!.*\bspe[ns]).*\b(?:al?|chi|in|prima(?: di)?|dopo)$/;
/** "Il notaio vuole il fatturato di ottobre" */
const wanting = /^(?:[mc]i )?(?:vuol|vorr|chied|dic)/;
const infinitive = /[aei]r(?:e|[mc]i|gli|l[aeio])?$/;
/** "Dalla regione", "da Booking" but no "biglietti da visita", "a Marta", "quanto ha venduto Marco" */
const whom =
  /(?:^| )(?:ad|all?[oa]?|agli|ai|dal(?:l[oa]?)?|dagli|dai|con|dev(?:e|ono)|(?:ha|hanno) \w+(?:[aiu]t|pres|spes)o)$|^(?:e|soldi|incassi|quant[oi]|\w+(?:[aiu]t|pres|spes)[oaie]) da$/;

/** "La fioraia quanto deve?", "quanto deve la fioraia?", "i conti della restauratrice" */
const ofSubject = [
  /^(?:(?:e|ma|invece|quindi) )*(?:il|lo|la|l) (\w+) (?:invece )?(?:quant\w+|cosa|(?:non )?(?:ha|deve|paga|e|sta))\b/,
  /\b(?:deve(?: \w+re)?|paga|ha(?: \w+[aiu]to)?) (?:il|lo|la|l) (\w+)(?: x\w+)*$/,
  /\b(?:il|lo|la|l|del(?:l[oa]?)?) (\w+(?:tor|tric|ist|ai|ier|graf|log)[aeo])\b/,
];

/** A client who is called by his trade, though none is known to have it: what all clients owe would be taken for his. */
export function strangersIn(sentence: Sentence, { only = {}, rows = [] }: Partial<Query>): string[] {
  const { words, phrases, strangers } = sentence;
  const called = ofSubject.flatMap((form) => form.exec(words.join(" "))?.[1] ?? []);
  const isOfNobody = !only.company && !only.party && !only.matter && !rows.includes("companies");
  const trades = phrases.flatMap(({ meaning, from }) => (meaning === "trade" ? words[from]! : []));
  const people = [...trades, ...unknownWords(sentence).map(({ word }) => word)];
  return isOfNobody ? [...new Set([...strangers, ...called.filter((said) => people.includes(said))])] : [];
}

/** Whether what is asked for is what one sells. */
const isOfSales = ({ rows, state }: Query) =>
  rows.every((kind) => kind === "sales" || kind === "collections" || kind === "result") && !state;

/** Whether nothing was ever bought or sold that is called so. */
function isNowhere({ rows, only }: Query, matter: readonly string[], { hasNothing }: Known): boolean {
  const own = matter.map((name) => name.replace(/\b(?:d\w{0,4}|a|in|con|per|il|la|l|i|gli|le) /g, ""));
  const about = { company: only?.company, matter: own };
  return hasNothing?.({ rows, ask: "amount", only: about, time: ever }) === true;
}

/** "Guadagno di più la mattina o la sera?", but neither "a maggio o a giugno?" nor "da Rossi o da Bianchi?" */
const either = /\b(?:guadagn|vend|incass|rend|fattur|prend|lavor)\w* di piu (?!.* ?\bx)(?:\w+ ){1,6}o(?: \w+){1,5}$/;
/** "Le barche a vela rispetto a quelle a motore?" */
const another = / rispetto a\w* (?!.*\bx)(?:\w+ ){0,3}\w+$/;

/** What is held against each other, where the query has neither. */
function eitherIn(sentence: Sentence, query: Query): string | undefined {
  const { words, said } = sentence;
  const { only = {}, against } = query;
  const asked = words.join(" ").replace(/(?: \w{1,5})? x\w+$/, "");
  if (!isOfSales(query) || only.matter) return undefined;
  if (another.test(asked) && unknownWords(sentence).length > 0)
    return /(?:^e |.*\b(?:con|co[il]|[aiu]t[oi](?: di)?) )?(.+ rispetto a.+?)(?=[?!.\s]*$)/i.exec(said)?.[1];
  const isTold = only.party ?? only.kind ?? against;
  return !isTold && either.test(asked) ? /(?<=di pi[uù]'? ).+?(?=[?!.\s]*$)/i.exec(said)?.[0] : undefined;
}

/** Beside what isn't told apart stands the plain figure: no share of it, nor what it is held against, nor the better of two. */
export function plainly(query: Query, { words, capitals }: Sentence): Query {
  const { value, only, per } = query;
  const areTwo = [either, another].some((form) => form.test(words.join(" ")));
  return {
    ...query,
    against: undefined,
    ...(value === "share" && { value: undefined }),
    ...((areTwo || per === "account") && { per: undefined, first: undefined }),
    // "Barche a vela rispetto a quelle a motore": Circolo Vela isn't named.
    ...(areTwo && capitals.size === 0 && { only: { ...only, party: undefined } }),
  };
}

/** "Rendono di più le caldaie o i condizionatori?", but neither "la SRL o la ditta?" nor "Ornella o Ivo?" */
export function asksWhichSells(sentence: Sentence): boolean {
  const isGoods = unknownWords(sentence).some(({ isThing }) => isThing) && sentence.workers.length === 0;
  return isGoods && either.test(sentence.words.join(" "));
}

/** "Il grafico nuovo quanto mi fa guadagnare?", "gli interventi in garanzia quanti sono stati?", "quanto mi è costata la commessa?" */
const subject =
  /^(?:(?:e|ma) )?(?:quanto [mc]i (?:(?:e|sono) )?cost\w+ (?:il|lo|la|l|i|gli|le) (?!x)(\w+)(?: x\w+| finora)*$|(?:il|lo|la|l) (?!x)(\w+)(?: \w+)? quanto [mc]i (?:ha|fa) (?:fatto )?\w+re|(?:i|gli|le) (?!.*\bx\w+ quant)(\w+(?: \w+){0,3}) quant[ie] (?:ne|sono)\b.*)$/;

function subjectIn({ words }: Sentence, { only = {} }: Query): string | undefined {
  const said = subject.exec(words.join(" "))?.slice(1).find(Boolean);
  return (only.matter ?? only.party) || !said || ofDocuments.test(said) ? undefined : said;
}

/** "Al banco", "in negozio": where something was sold no row says, unless it is told by its receipts. */
const place =
  /\b(?:(?:al|dal|sul) (?:banco|bancone|sito)|(?:in|dal|col) negozio|ai tavoli|al tavolo|da asporto|a domicilio)\b/gi;

/** "A domicilio" is told with "consegne a domicilio". */
export const withoutParts = (said: readonly string[]) =>
  [...new Set(said)].filter((one) => !said.some((other) => other !== one && other.includes(one)));

/** In a long story much is named that nothing is asked about. */
const story = 14;

/**
 * "Quante petunie ho venduto?", "quanto mi deve il fioraio?", "quanto ha venduto Marco?" What is named and no part of the
 * query holds: whoever hears what all comes to would take it for theirs.
 */
export function untoldIn(sentence: Sentence, query: Query, known: Known, language: Language): string[] {
  const { things } = language.lexicon;
  const { words, plain, capitals, sold, bought } = sentence;
  if (!query.rows.some((kind) => ofTrade.has(kind))) return [];
  const held = eitherIn(sentence, query) ?? subjectIn(sentence, query);
  if (held || words.length > story) return held ? [held] : [];
  const used = usedIn(query);
  const isHeld = (said: string) => said.split(" ").some((word) => used.includes(word) || ofDocuments.test(word));
  // "Il bar guadagna?" is asked of one's own.
  const isOfOwn = (said: string, before: string) =>
    query.rows.includes("result") &&
    !(sold.has(said) || bought.has(said) || ofAnother.test(plain) || /\bco(?:n|i|l)\b/.test(before));
  const twoBefore = (place: number) => words.slice(Math.max(place - 2, 0), place).join(" ");
  // "Vino rosso" is more than wine.
  const isMore = (said: string, whole: string) =>
    isOfSales(query) && said !== whole && isNowhere(query, [whole], known);
  const named = thingsIn(sentence, things).flatMap(([said = ""]) => {
    const place = placesOf(said, sentence)[0] ?? -1;
    const before = twoBefore(place);
    const whole = inFull(said, sentence);
    const isTold = isHeld(said) ? !isMore(said, whole) : isOfOwn(said, before);
    return isTold || aside.test(words.slice(0, place).join(" ")) || wanting.test(words.slice(place + 1).join(" "))
      ? []
      : whole;
  });
  const people = unknownWords(sentence).flatMap(({ word, place, isThing }) => {
    const isSomebody = capitals.has(word) || (whom.test(twoBefore(place)) && !infinitive.test(word));
    return !isThing && !isHeld(word) && isSomebody ? word : [];
  });
  const isOfPlaces = isOfSales(query) && !query.only?.kind?.includes("receipt");
  const places = isOfPlaces ? (sentence.said.match(place) ?? []) : [];
  const untold = withoutParts([...places, ...named, ...people]);
  return untold.filter((word) => !isOnlyMentioned(word, untold, sentence, known, language));
}

/** "Quanto ho fatto coi biglietti da visita?" Where nothing sold is called so they may be part of all that was sold. */
export function withoutUnsold(query: Query, sentence: Sentence, known: Known, language: Language): Query {
  const { matter, things: _, ...only } = query.only ?? {};
  const isSum = isOfSales(query) && (query.ask === "amount" || query.ask === "number");
  const all = { ...query, only };
  const isNone = matter && isSum && isNowhere(query, matter, known);
  return isNone && untoldIn(sentence, all, known, language).length > 0 ? all : query;
}

const ofThing = /^(?:di|quant[aieo]|ultim[aoie]|con|per|(?:fatt|vendut|comprat)[oaie])$/;

/**
 * "Il comune ha pagato gli scaffali?", "quanto devo alla cava?" What is named counts where anything was bought or sold so:
 * nothing may be owed for it any more.
 */
export function withThing(
  query: Query,
  named: readonly string[],
  { words, capitals }: Sentence,
  { matter: { said: matter } }: ValuesIn,
  isThere: (query: Query) => boolean,
): Query {
  const rows = query.rows.filter((one) => traded.has(one));
  if (!matter || rows.length === 0 || query.only?.matter) return query;
  // "Quanto ho venduto di siepi?", "quante potature ho fatto?", but "Marco" is no "Marchi".
  const isCalled = (said: string) => {
    const before = words[words.indexOf(said.split(" ")[0]!) - 1] ?? "";
    return withArticle.test(before) || (ofThing.test(before) && !capitals.has(said));
  };
  const isKnown = named.some(isCalled) && isThere({ rows, ask: "amount", only: { matter }, time: ever });
  return isKnown ? { ...query, rows, only: { ...query.only, matter } } : query;
}

/** "Il canile ritira i mangimi, mi deve qualcosa?" Fodder stands in a part of its own that asks nothing. */
function isOnlyMentioned(
  word: string,
  untold: readonly string[],
  { said }: Sentence,
  known: Known,
  language: Language,
): boolean {
  const parts = said.split(/[,:;.?!]+\s/);
  const own = parts.find((part) => plainText(part).includes(word));
  if (!own || parts.length < 2 || asksSomething.test(plainText(own))) return false;
  return ownWords(sentenceOf(own, known, language)).some((one) => one.length > 2 && !untold.join(" ").includes(one));
}

const asksSomething = /\b(?:quant\w*|qual\w*|chi|quando|cosa|(?:pag|sald|incass|vend|fattur|spes|compr|cost|dev)\w*)\b/;
