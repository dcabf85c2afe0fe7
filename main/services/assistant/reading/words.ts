import { monthNames } from "../../../../shared/dates";
import { withoutAccents } from "../../../../shared/text";

// How people write.

const shortMonths = monthNames.map((name) => name.slice(0, 3)).join("|");
const monthOrDate = `(?:${shortMonths})[a-z]*|\\d\\d?/\\d\\d?(?:/\\d+)?`;
/** "Gen-mar", "1/10 - 31/10". */
const fromOneToAnother = new RegExp(`\\b(${monthOrDate}) ?- ?(?=(?:${monthOrDate})\\b)`, "g");

/** Punctuation that belongs to no number: "fattura C/348" has one, "ott/26" is a month. */
const lone = new RegExp(
  `(?<!\\d|\\b(?!${shortMonths})[a-z]{1,3}(?=[/-]\\d\\d)(?![/-]20\\d\\d\\b))[.,/-]+|[.,]+(?!\\d)|[/-]+(?![a-z\\d])`,
  "g",
);

/** As one writes in a hurry. */
const short: [short: RegExp, whole: string][] = [
  [/\bgg\b/g, "giorni"],
  [/\bnn\b/g, "non"],
  [/\b(?:x|per)[ck]h?e\b/g, "perche"],
  [/\bx(?= [a-z])/g, "per"],
  [/\bqnt\b/g, "quanto"],
  [/\bon line\b/g, "online"],
  [/\bqnt(?=[aei]\b)/g, "quant"],
  [/\bqnd\b/g, "quando"],
  [/\bqst\b/g, "questo"],
  [/\bquant(?=er[ao]\b)/g, "quant "],
  // "Ke", "kiesto"
  [/\bk(?=(?:e|i|iest\w+|iam\w+|ied\w+)\b)/g, "ch"],
  // "L'anticipo IVA di dicembre", "di IVA ho dato qualcosa in anticipo?", but not "l'ho pagata in anticipo"
  [/(?<!\b\w+[aiu]t[ae] in )\banticip[oi]\b(?=.* iva\b|(?<=\biva\b.*))/g, "acconto"],
  // "Quanto avevo anticipato di IVA?", "a dicembre ho anticipato l'IVA?", but "ho anticipato l'IVA" says whoever hasn't been
  // paid by his customer.
  [
    /^(?=.*\b(?:iva|fisco)\b)(?=.*\b(?:quanta iva|di? iva|dicembre|natale|feste|fine (?:dell )?anno)\b)(.*)\banticipa(t[oaie]|re)\b/,
    "$1versa$2 di acconto",
  ],
  // "Aveva rateizzato l'IRES in tre volte"
  [/\brateizzat[oaie]\b/g, "pagato a rate"],
  // "Me lha pagato"
  [/\bl(?=h(?:o|a|anno)\b)/g, "l "],
  [/\bprox\b/g, "prossima"],
  [/(?<=\b(?:quest\w?|sta|st|in|prossima|scorsa|la) )sett\b/g, "settimana"],
  [/(?<=\b(?:\d|[iv]+|prim\w|second\w|terz\w|quart\w|quest\w|scors\w) )trim\b/g, "trimestre"],
  [/\btrim(?= (?:\d|iva))/g, "trimestre"],
];

/** A question in small letters without accents, with punctuation only inside numbers: "16/12", "1.200,50". */
export function plainText(question: string): string {
  const text = withoutAccents(question)
    .toLowerCase()
    .replaceAll("€", " euro ")
    .replaceAll("%", " per cento ")
    // "> 5000", "5000+"
    .replace(/(?<![-=])[>≥]=?(?= ?(?:euro )?\d)/g, " piu di ")
    .replace(/(?<!-)[<≤]=?(?= ?(?:euro )?\d)/g, " meno di ")
    .replace(/(?<![\d.,])(\d[\d.,]*k?)\+(?=$|[^a-z\d])(?! (?:iva|\d))/g, "oltre $1")
    .replace(/\+(?= ?[a-z])/g, " piu ")
    .replace(fromOneToAnother, "$1 fino a ")
    .replace(/(?<=\b[a-z])\.(?=[a-z]\b)/g, "")
    .replace(/[^a-z0-9.,/-]+/g, " ")
    .replace(lone, " ")
    .replace(/ +/g, " ")
    // "Fattture"; only "iii" is a number.
    .replace(/([a-hj-z])\1{2,}/g, "$1$1")
    .trim();
  return short.reduce((all, [form, whole]) => all.replace(form, whole), text);
}

const cutShort =
  /(?<=\b(?:dev\w+|dov\w+|dobbiamo|poss\w+|pu[oò][i']?|vogli\w+|vorr\w+|tocca|fammi|st[oa] a|da) (?:ancora )?)(?:[fd]à|fa|(?!dove)[a-z]{2,}[aei])(?![\p{L}'’])|(?<!\b(?:g[ao]|\w+emo) )\b\p{L}{2,}[àèéì](?!\p{L})|\p{L}+[aei]['’](?!\p{L})/giu;

/** "Devo prende", "che c'è da fa", "pagà": an infinitive without its last syllable is one all the same. */
export function withWholeVerbs(said: string, { vocabulary, isName }: Pick<Spelling, "vocabulary" | "isName">): string {
  return said.replace(cutShort, (word) => {
    const whole = `${plainText(word)}re`;
    return vocabulary.has(whole) && !isName(plainText(word)) ? whole : word;
  });
}

/** What two words have from the first letter on that isn't the same. */
function fromDifference(should: string, typed: string): [one: string, other: string] {
  let start = 0;
  while (start < typed.length && typed[start] === should[start]) start++;
  return [typed.slice(start), should.slice(start)];
}

function isSwapped(should: string, typed: string): boolean {
  const [one, other] = fromDifference(should, typed);
  return one.length > 1 && one[0] === other[1] && one[1] === other[0] && one.slice(2) === other.slice(2);
}

/** One letter too many, too few or wrong, or two that have changed places. */
export function isSlipOf(should: string, typed: string): boolean {
  if (Math.abs(should.length - typed.length) > 1 || should === typed) return false;
  const [one, other] = fromDifference(should, typed);
  return (
    isSwapped(should, typed) || one.slice(1) === other.slice(1) || one.slice(1) === other || one === other.slice(1)
  );
}

/** So many times the examples say a word that is said all the time. */
const often = 240;

interface Spelling {
  /** How often a word is used. */
  vocabulary: ReadonlyMap<string, number>;
  /** Whether somebody or something is called so. */
  isName: (word: string) => boolean;
  /** Whether it begins like a word that means something: "pagmaenti" does, too. */
  isLikeKnown: (word: string) => boolean;
  beginnings: readonly string[];
  /** The words for what is sold and bought. */
  goods?: () => readonly string[];
}

/** A plain text without slips: "fattrue" as "fatture", "dellaffitto" as "dell affitto". Known words and names stay. */
export function spellOut(text: string, { vocabulary, isName, isLikeKnown, beginnings, goods }: Spelling): string {
  const isKnown = (word: string) => vocabulary.has(word) || isName(word);
  return text.replace(/(?<![a-z\d/-])[a-z]+(?![a-z\d/-])/g, (word) => {
    if (isKnown(word) || (word.length < 6 && isLikeKnown(word))) return word;
    const [, article, noun] = /^((?:d?e?l|al|dal|nel|sul)?l|un|quest)([aeiouf]\w{3,})$/.exec(word) ?? [];
    if (noun && !isLikeKnown(word) && (isKnown(noun) || isLikeKnown(noun))) return `${article} ${noun}`;
    if (word.length < 3) return word;
    const alike = [...vocabulary].filter(([known]) => known[0] === word[0] && isSlipOf(known, word));
    // "Entarti" begins like "entrat…".
    const beginning = beginnings.find((one) => one.length > 4 && isSwapped(one, word.slice(0, one.length)));
    if (beginning && !isLikeKnown(word)) return beginning + word.slice(beginning.length);
    // Two letters that have changed places are a slip, however seldom the word is.
    const swapped = alike.filter(([known, count]) => isSwapped(known, word) && (word.length > 5 || count > often));
    // A short word is like many others: "fne" is a slip only because "fine" is said all the time.
    const least = word.length < 6 || isLikeKnown(word) ? often : 2;
    const meant = swapped.length > 0 ? swapped : alike.filter(([, count]) => count > least);
    const [[usualOne] = []] = meant.sort(([, one], [, other]) => other - one);
    return usualOne ?? goods?.().find((one) => one[0] === word[0] && isSlipOf(one, word)) ?? word;
  });
}

const courtesy =
  "(?:per (?:favore|piacere|cortesia|gentilezza)|(?:gentil|cortese)mente|(?:mi )?scus\\p{L}+(?: (?:l'ignoranza|il disturbo|se (?:la|ti) disturbo))?(?: ma(?= ))?|se (?:è |e )?possibile|se non (?:le|ti|vi) dispiace|grazie(?: mille| in anticipo)?)";
const besides = new RegExp(`[\\s,]*(?<!\\p{L})(?:kelvo|${courtesy})(?!\\p{L})`, "giu");
const opening = new RegExp(
  `^[\\s,.:!]*(?:(?:${[
    "(?:ciao+|salve|b\\p{L}{3,7}orno|b\\p{L}{2,4}asera|buon[ae]? (?:anno|feste|natale|pasqua|lavoro)|auguri|ehi|hey|sent[ai]|ok|[aeo]h|uffa?|mah|boh|be[hn]e?|oddio|vabb[eèé]|dai|(?:mamma|madonna)(?: mia)?|accidenti|caspita|cavolo|mannaggia)(?![\\p{L}])",
    "(?:(?:va )?bene|allora|dunque|perfetto|ottimo|capito|d'accordo|grazie(?: mille)?)\\s*[,.!]+",
  ].join("|")})[\\s,.:!]*)*(?=\\p{L})`,
  "iu",
);

/** What one asks for an answer with, and the words around it: "mi può dire", "avrei bisogno di un'informazione". */
const telling =
  /^(?:di(?:r|c[ai]|ce$|te|mm)\w*|sai?|sap\w+|(?:chie|domand|legg|mostr|guard|cerc|trov|conferm|verific|controll|spieg|indic|ricord)\w+|info\w*|curiosita|dubbio|(?:da|forni)r[mc]i|avere|risulta)$/;
const aroundTelling =
  /^(?:[mctv]i|lei?|tu|subito|almeno|puoi?|po|pot\w+|riesc\w+|a|d[ai]|una?|cosa|vo(?:rr|le)\w+|av(?:rei|evo)|ho|bisogno|(?:dis)?piace\w*|serv\w+|interess\w+|gradirei|desider\w+|sar(?:ebbe|esti)|possibile|cosi|gentil\w+|anche|solo|fa(?:i|r\w*|mmi|ccia)|vedere|capire|per)$/;
const isSaid = /^(?:(?:da|forni)r[mc]i|avere|di(?:re|r[mc]i|c[aei]|mmi)|saper\w+|info\w*)$/;
const isQuestion = /^(?:qua[ln]\w+|chi|come?|cosa?|dove|perche|in|a|d[ai])$/;

/** "Mi può dire per cortesia se", "avrei bisogno di sapere": how one asks is no part of what is asked. */
function withoutAsking(said: string): string {
  const words = [...said.matchAll(/\p{L}+|\d+/gu)].map(({ 0: word, index }) => ({ word: plainText(word), index }));
  const end = words.findIndex(({ word }) => !telling.test(word) && !aroundTelling.test(word));
  const asking = words.slice(0, end).findLastIndex(({ word }) => telling.test(word));
  if (end < 1 || asking < 0) return said;
  const [{ word: next } = { word: "" }, after] = words.slice(end);
  const isOfSaying = isSaid.test(words[asking]!.word);
  // "Mi dice che fatture mancano?" asks which, "mi conferma che ho pagato?" whether.
  if (after && (next === "se" || (next === "che" && !isOfSaying))) return said.slice(after.index);
  const isAsked = isQuestion.test(next) || isOfSaying;
  return isAsked ? said.slice(words[asking + 1]!.index) : said;
}

/** "No scusa, intendevo l'anno scorso" goes on with another time. */
const corrected =
  /^\s*(?:no|scus\w+)[\s,]+(?:scus\w+[\s,]+)?(?:intend\w+|volevo dire|dicevo|parlavo di|di[ck]o)[\s,]+/i;

const kin = "moglie|marito|figli[oa]|sorella|fratello|madre|padre|nuora|genero|segretari[oa]|impiegat[oa]";
const ofKin = `(?:il |la |l['’])(?:${kin})`;
/** "Sono Luisa, la moglie del titolare, …": who asks isn't asked about. "Sono in ritardo, …" stays. */
const introduction = new RegExp(
  `^(?:[Ss]ono|[Mm]i chiamo|[Qq]ui (?:è|c'è)|[Pp]arla) (?:${ofKin}|(?:la )?\\p{Lu})[^,.:;?]*(?:, ${ofKin}[^,.:;?]*)?(?:[,.:;]\\s*| e (?=vo))(?=\\p{L})`,
  "u",
);

/** "Buongiorno Kelvo, può dirmi quanto mi deve Rossi? Mi serve per la banca" */
export function withoutGreeting(asked: string): string {
  const said = asked.replace(corrected, "e ").replace(besides, "").replace(opening, "").replace(introduction, "");
  return withoutAsking(said) || said || asked;
}
