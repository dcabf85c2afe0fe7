import { monthsApart, todayUtc } from "../../../../shared/dates";
import { descending } from "../../../../shared/lists";
import { remembered } from "../../../../shared/remember";
import { ever, otherSide, type Period, type Query, type QueryFilter, type RowKind, times } from "../query";
import { asksForFigures, ofTrade, unreadIn, untoldIn, waysIn } from "./accounted";
import { countingArrears, withoutArrears } from "./arrears";
import { type Asked, type Exchange, isUnderstood, offersOf } from "./asked";
import { featuresOf, rowsOf } from "./features";
import { anotherSide } from "./going-on";
import { type Language, notInData } from "./language";
import { isMark, isTime, withArticle } from "./names";
import { type Guess, type Guesses, guess } from "./net";
import { documentMark } from "./numbers";
import {
  amountsIn,
  choicesFor,
  isMoving,
  latePayment,
  othersThan,
  periodsOf,
  queryOf,
  type ValuesIn,
  valuesIn,
} from "./parts";
import { monthsOf, moved } from "./periods";
import { isFirm, type Known, type Sentence, sentenceOf } from "./sentence";
import { nothing, type Spoken, spokenAfter, together } from "./spoken";
import { thingsIn } from "./things";
import { asksForCheck, doubtIn, ofAnswers, ofFigures } from "./trust";
import { plainText, withoutGreeting } from "./words";

// From a question to what it asks for.

/** Whom and what a question names: customers and suppliers, clients of the firm, documents. */
export { sentenceOf as namedBy } from "./sentence";

/** Reads what is asked after the questions before it, the oldest first. Two questions in one are two. */
export function understand(question: string, earlier: readonly Exchange[], known: Known, language: Language): Asked[] {
  let spoken = nothing;
  for (const { question: asked, named, isAlone } of earlier) {
    const { asked: read, text } = readIn(asked, isAlone ? nothing : spoken, known, language);
    spoken = spokenAfter(read, text, named, spoken);
  }
  const all: Asked[] = [];
  for (const part of partsOf(withoutGreeting(question))) {
    const { asked, text } = readIn(part, spoken, known, language);
    // "Quanto costa il bollo e chi lo paga?" is told by one text.
    if (asked.is !== "section" || !asked.isAgain || all.length === 0) all.push(asked);
    spoken = spokenAfter(asked, text, {}, spoken);
  }
  return all;
}

/** "Quanto ho incassato e quanto ho speso?" */
function partsOf(question: string): string[] {
  const word = "(?:quant[oaie]|qual[ei]?|chi|quando|come|cosa)\\b";
  const parts = question
    .split(new RegExp(`[?;\\n]+\\s*(?=\\S)|(?<=\\b${word}.*),? e (?!chi no\\b)(?=${word})`, "iu"))
    .filter((part) => /\w/.test(part));
  const asking = parts.filter((part) => new RegExp(`\\b${word}`, "i").test(part));
  return asking.length > 1 ? asking : [question];
}

interface Read {
  asked: Asked;
  text: string;
}

/** "Quanto ho incassato a maggio?", but neither "quanto a maggio?" nor "e a maggio quanto ho incassato?" */
const asksAnew = /^(?:quant|qual|chi )\w*(?: \w+){4}/;

function readIn(question: string, spoken: Spoken, known: Known, language: Language): Read {
  const said = waysIn(question);
  const { ways } = said;
  const whole = readWhole(question, spoken, known, language);
  if (ways.length === 0) return whole;
  const asked = withoutWays(whole.asked, said, spoken, known, language);
  if (!asked) return whole;
  const { query, untold = [] } = asked;
  const others = untold.filter((said) => !ways.some((way) => way.includes(said)));
  // "La pubblicità online" is a thing.
  const own = query.only?.matter ? ways.filter((way) => !/^on ?line$/i.test(way)) : ways;
  return own.length > 0 ? { ...whole, asked: { is: "query", query, untold: [...own, ...others] } } : whole;
}

const ofAnybody = (query: Query): Query => ({ ...query, only: query.only && { ...query.only, party: undefined } });

type AskedQuery = Extract<Asked, { is: "query" }>;

const isOfTrade = ({ rows, value }: Query) => !value && rows.every((one) => ofTrade.has(one));

/** What is asked besides how something was sold or paid: "quanto ho venduto ai privati?", "e col POS?" */
function withoutWays(
  whole: Asked,
  { rest, isOfWhom }: ReturnType<typeof waysIn>,
  spoken: Spoken,
  known: Known,
  language: Language,
): AskedQuery | undefined {
  const { query, section } = spoken;
  const isAgain = query && !section && isOfTrade(query) && ownWords(sentenceOf(rest, known, language)).length === 0;
  // "Quanto mi deve Rossi?" - "e i privati?"
  if (isAgain) return { is: "query", query: isOfWhom ? ofAnybody(query) : query };
  const { asked } = asksForFigures(plainText(rest)) ? readWhole(rest, spoken, known, language) : { asked: whole };
  // "Quanti clienti vendono online?"
  const isKnownOtherwise = (one: Asked): one is AskedQuery =>
    one.is === "query" && (isOfTrade(one.query) || one.query.rows.join() === "companies");
  return [asked, whole].find(isKnownOtherwise);
}

function readWhole(question: string, spoken: Spoken, known: Known, language: Language): Read {
  // "E l'anno scorso?" after a month is asked of that month, but not "e tutto l'anno scorso?", nor "quanto ho incassato a maggio?"
  const plain = plainText(question);
  // The whole quarter is still that of the month.
  const isOfWhole = /\btutto l['’ ]|\binter[oa]\b/i.test(question) && !/\btrimestre\b/.test(plain);
  const isWhole = isOfWhole || asksAnew.test(plain);
  const [before, earlier] = isWhole ? [] : timesIn(spoken);
  const sentence = sentenceOf(question, known, language, before && { ...before, earlier });
  const text = sentence.words.join(" ");
  const chosen = offerChosen(plain, spoken);
  if (chosen) return { asked: chosen, text: spoken.text };
  const other = anotherSide(sentence, spoken, isFirm(known));
  if (other) return { asked: { is: "query", query: other }, text };
  const guesses = guess(language.net, featuresOf(sentence.words, isFirm(known), spoken));
  const asked = askedBy(sentence, guesses, spoken, known, language);
  return { asked: ofTrust(question, sentence, asked, spoken) ?? asked, text };
}

/** "Sei sicuro?", "i numeri di Rossi sono affidabili?" - "e quelli di Bianchi?" */
function ofTrust(question: string, sentence: Sentence, asked: Asked, spoken: Spoken): Asked | undefined {
  const { companies, words } = sentence;
  const isOfOther = words.some((word) => isTime(word) || isMark(word));
  const doubted = isOfOther ? undefined : doubtIn(question, asked, spoken);
  if (doubted) return doubted;
  const isOn = spoken.section === ofFigures;
  const isOfAnswer = asked.is === "section" && asked.section === ofAnswers;
  const isAgain = isOn && (companies.length > 0 ? ownWords(sentence).length === 0 : isOfAnswer);
  if (!isAgain && !asksForCheck(question, isUnderstood(asked))) return undefined;
  const company = companies.length > 0 ? companies.map(({ id }) => id) : isOn ? spoken.company : undefined;
  return { is: "section", section: ofFigures, ...(company && { about: { company } }) };
}

/** The times that were spoken of, the latest first. Of "entro il 30" that is the 30th, and of "da sempre" none. */
function timesIn({ series, named: { period: [from, to] = [] } }: Spoken): Period[] {
  // "L'IVA da pagare?" - "e il trimestre prima?" is the one before that which was told.
  const told = from && to && !series[0]?.time ? [{ from, to }] : [];
  const asked = series
    .flatMap(({ time }) => time?.periods.slice(0, 1) ?? [])
    .flatMap((one) => (one.from || one.to ? { from: one.from || one.to, to: one.to || one.from } : []));
  return [...told, ...asked];
}

/** "Sì", "sì la prima", "l'altra": what was asked back, but neither "si può fare a rate?" nor "quella di marzo?" */
function offerChosen(said: string, { asked }: Spoken): Asked | undefined {
  const place = [
    /^(?:(?:si|esatto|proprio|quell[oa]|ok|certo|grazie|(?:la )?prima)\b ?)+$/,
    /^(?:no )?(?:l[a ] ?)?(?:second|altr)a$/,
  ].findIndex((choice) => choice.test(said));
  return asked && offersOf(asked)[place];
}

/** "Ho pagato il commercialista o aspetta i soldi?" He is paid like others. */
const ofAdviser =
  /\b(?:pag|sald|cost|dat|dev|dobb|spes)\w*(?: \w{1,8}){0,2} (?:il|al|del|dal|di) (?:mio |nostro )?commercialista\b/;

/** Whose rows tell what they are for. */
const traded = new Set<RowKind>(["sales", "purchases", "collections", "payments"]);

/** How sure it must be what is asked for. */
const sureOfRows = 0.35;
const deciding = ["ask", "first", "party", "company", "document", "matter", "kind", "time", "against"] as const;
/** Whichever of these is meant, the answer has the same figures. */
const alike = [new Set(["amount", "number", "whether"]), new Set(["-", "invoice"])];

/** How sure all of it must be for nothing else to be told with it. Below that one in three is something else. */
const sure = 0.8;

/** How likely something else must be than what is likeliest, to be meant where that isn't there. */
const possible = 0.1;

const hasToPay = "(?:dev(?:o|e|ono)|dobbiamo|ha da) (?:ancora )?(?:tirar\\w* fuori|sborsare|pagare)";

/** Which side money is on is said by the words, whatever was spoken of before. */
const sides: [said: RegExp, rows: RegExp][] = [
  // "Chi ha pagato l'IVA di dicembre?" isn't asked of who still has to.
  [/^(?!.*\bnon\b).*\bchi (?:ha|hanno) (?:gia )?(?:pagato|versato)\b/, /^(?!\S*\/(?:open|late))/],
  // "Quanto devo?"
  [/\b(?:devo|dobbiamo)(?: (?:ancora|adesso|ora|oggi))*$/, /^(?!sales|collections)/],
  // "Quanto devo a Vetri Nord?", "devo ancora pagare Vetri Nord?", "sono in debito con loro?"
  [
    /\b(?:devo|dobbiamo)(?: ancora)?(?: (?:soldi|qualcosa|niente|nulla|pagare))?(?: (?:ad?|al|all[ao]?|agli))? x(?:cliente|fornitore)\b|\bin debito con\b/,
    /^(?!sales|collections)/,
  ],
  // "Quanto devo in tutto?"
  [/\b(?:devo|dobbiamo)(?: ancora)? (?:in )?(?:tutto|totale)$/, /^purchases\+taxes\//],
  // "E quanto devo avere?"
  [
    /\b(?:devo|dobbiamo)(?: ancora)? (?:avere|prendere|incassare|ricevere|riscuotere)\b(?! in banca)/,
    /^(?!purchases|taxes|payments)/,
  ],
  // "Quanti soldi deve tirar fuori Tosi entro giugno?" Who names but a client and a time means suppliers and taxes.
  [
    new RegExp(
      `\\b(?:quanti|che) soldi ${hasToPay}(?=.* x)(?: (?:x(?!cliente|fornitore)\\w+|entro|per|ad?|al|in|d[ai]|il|la|l))*$`,
    ),
    /^purchases\+taxes\//,
  ],
  // "Quanto ha da pagare Tosi?" What a client of the firm has to pay is neither what he gets nor what he has.
  [
    new RegExp(`^(?!.*\\bx(?:cliente|fornitore)\\b)(?=.*\\bxazienda\\b).*\\b(?:quanto|soldi|cosa) ${hasToPay}\\b`),
    /^(?!sales|collections|money)/,
  ],
  // "La fattura 11 è stata registrata?" is asked of the journal, but not "il pagamento della 11 è registrato?"
  [
    /^(?!.*\b(?:non|(?:pag|incass|vers|sald|bonific|come|dove|perche|quando|chi)\w*)\b)(?=.*\b(?:xnumero|(?:fattur|bollett|parcell)\w+)).*\b(?:e|sono|stat[ae]|risulta\w*|gia|tutte) (?:registrat|contabilizzat)[ae]\b/,
    /^\S+\/posted\//,
  ],
  // "Si può fare a rate?" is asked of a rule, whatever was spoken of.
  [/\b(?:(?:si )?puo|posso|possiamo|possono)\b.*\b(?:a rate|rateizz\w+|dilazion\w+)/, /^text$/],
  // "Quanto devo al notaio?", "quanto ho incassato da Amazon?" No text tells that.
  [
    /^(?:e )?quanto (?:devo|dobbiamo)(?: ancora)? (?:ad?|al|all[ao]?|agli) (?!(?:stato|inps|inail|fisco|erario)\b)/,
    /^(?!sales|collections)\S*\//,
  ],
  [
    /\bquant[oaie] (?:\w{4,} )?(?:ho|abbiamo) (?:gia |mai )?(?:incassat|vendut|fatturat|spes|comprat|guadagnat)[oaie]\b/,
    /\//,
  ],
  // "Vendite senza IVA": whatever is meant, it isn't how much VAT there is.
  [/\b(?:vendit|fattur|acquist)\w+(?: \w+){0,3} senza (?:l )?iva\b/, /^(?!\S*\/vat$)/],
  // "Se mi pagano tutti quelli in ritardo quanto incasso?" is asked of these alone, and not of what would be in the bank.
  [/\bse\b.*\b(?:in ritardo|ritardatari|morosi|scadut[ie])\b.*\bquanto (?:incass|recuper)\w+$/, /^sales\/late\//],
  // "Dei quattro chi ha meno soldi in banca?"
  [/\bchi (?:ha|hanno) (?:di )?(?:piu|meno) (?:soldi|liquidita) (?:in (?:banca|cassa)|sul conto)\b/, /^money/],
  // "Senti, ma l'IVA di settembre quant'è?" is the tax, or that on what was sold or bought, and never their amount.
  [
    /^(?!.*\b(?:senza|con|piu|compresa|esclusa|oltre)\b).*\b(?:l )?iva (?:di|del|dell) x(?:mese|trimestre|anno)/,
    /^(?!sales|purchases|collections|result)|taxes|\/vat$/,
  ],
];

/** What may be asked for, the likeliest first, without what the words rule out. */
function rowsFor({ rows }: Guesses, sentence: Sentence, spoken: Spoken, things: readonly string[][]): Guess[] {
  const marked = sentence.words.join(" ");
  const [, side] = sides.find(([said]) => said.test(sentence.plain) || said.test(marked)) ?? [];
  // "Quanto mi deve Rossi?" - "e di Bianchi?", "quanto ho speso di luce?" - "e gas?" No text is asked for.
  const isQuery = asksAgain(sentence, spoken, things);
  const left = rows.filter(({ label }) => (!side || side.test(label)) && (!isQuery || label.includes("/")));
  const all = left.reduce((sum, { sureness }) => sum + sureness, 0);
  return left.map(({ label, sureness }) => ({ label, sureness: sureness / all }));
}

/** What a question says besides times and names: "e di Rossi a maggio?" says nothing, nor does "con gli arretrati?" */
function ownWords({ words }: Sentence): string[] {
  const said = withoutArrears(words.join(" ")).split(" ").filter(Boolean);
  return said.filter((word) => !isTime(word) && !isMark(word) && !small.test(word));
}

/** "Con gli arretrati?", "senza contare lo scaduto?" */
function isOfArrears({ words }: Sentence): boolean {
  const said = words.join(" ");
  return withoutArrears(said) !== said;
}

/** "Quanto ha venduto Giulia?" - "e Marco?" Nobody knows either. */
function isOfStranger(sentence: Sentence, { only }: Query): boolean {
  const { capitals, sold, bought, workers } = sentence;
  const isStranger = (word: string) =>
    capitals.has(word) && !sold.has(word) && !bought.has(word) && !workers.includes(word);
  const others = ownWords(sentence);
  return !only?.matter && others.length > 0 && others.every(isStranger);
}

/** Whether a question names nothing but another time, somebody else or another thing. */
function asksAgain(sentence: Sentence, { query, section }: Spoken, things: readonly string[][]): boolean {
  if (!query || section) return false;
  const others = ownWords(sentence);
  if (others.length === 0) return isOfArrears(sentence) || sentence.words.some((word) => isTime(word) || isMark(word));
  const [thing, ...more] = thingsIn(sentence, things);
  return query.only?.matter !== undefined && more.length === 0 && thing?.[0] === others.join(" ");
}

function askedBy(sentence: Sentence, guesses: Guesses, spoken: Spoken, known: Known, language: Language): Asked {
  // The words may leave nothing but one.
  const [what, next = { label: "", sureness: 0 }] = rowsFor(guesses, sentence, spoken, language.lexicon.things) as [
    Guess,
    Guess?,
  ];
  if (what.label === "elsewhere") return { is: "unsure", words: [] };
  const values = valuesIn(sentence, spoken, known, language.lexicon);
  if (what.label === "text") return textBy(sentence, guesses, values, spoken, language);
  const readAs = (rows: Guess) => {
    const choices = choicesFor(guesses, rows, values, sentence, spoken);
    return [choices, ...othersThan(choices, possible)].map((one) =>
      queryOf(one, values, sentence, spoken, language.lexicon),
    );
  };
  const isThere = (query: Query) => known.hasNothing?.(query) === false;
  const isOfRows = next.label.includes("/") && next.sureness > possible * what.sureness;
  const own = readAs(what);
  // "La fattura per il corso è pagata?" Who has bought none has sold it, but not what he has spent on it.
  const ofOtherSide = { ...own[0]!, rows: own[0]!.rows.map((one) => otherSide[one] ?? one) };
  const isEitherSide = guesses.rows.some(({ label, sureness }) => label === rowsOf(ofOtherSide) && sureness > 0.0005);
  // "Quanto devo pagare a ottobre?" - "e l'affitto quando scade?" What isn't there at the time before is asked of any.
  const ofAnyTime = { ...own[0]!, time: own[0]!.time ? undefined : ever };
  const readings = [
    own[0]!,
    ...oneBefore(own[0]!, sentence, spoken),
    ...own.slice(1),
    ...(isOfRows ? readAs(next) : []),
    ...(own[0]!.only?.matter && isEitherSide ? [ofOtherSide] : []),
    ...(sentence.past ? [] : [ofAnyTime]),
  ];
  // Of a month to come nobody means the last one, should there be nothing yet.
  const { state, time } = own[0]!;
  const isAhead =
    state === "open" &&
    time?.by === "due" &&
    time.periods.every(({ from }) => from > todayUtc()) &&
    sentence.past !== undefined &&
    isMoving.test(sentence.plain);
  const found = (isAhead ? undefined : readings.find(isThere)) ?? readings[0]!;
  const asAgain = askedAgain(sentence, found, spoken);
  // Of a supplier it isn't asked what was asked of a customer, but of each client of a firm the same.
  const isOfClient = sentence.companies.length > 0;
  const again = asAgain && (sentence.past || isOfClient || isThere(asAgain)) ? asAgain : undefined;
  const likeliest = again ?? found;
  const untoldOf = (one: Query) => {
    const untold = untoldIn(sentence, one, language.lexicon);
    return untold.filter((word) => !isOnlyMentioned(word, untold, sentence, known, language));
  };
  const isRead = unreadIn(sentence, likeliest, language).unread.length === 0;
  const named = isRead ? untoldOf(likeliest) : [];
  const meant = countingArrears(
    ofAll(withThing(likeliest, named, sentence, values, isThere, isEitherSide), sentence, spoken),
    sentence,
  );
  const untold = untoldOf(meant);
  // "Guadagno di più coi tablet o coi router?" What earns most of all is neither.
  const isOfOther = untold.length > 0 && meant.per === "account" && meant.first !== undefined;
  const query = isOfOther ? { ...meant, per: undefined, first: undefined } : meant;
  const { unread, before } = unreadIn(sentence, query, language);
  if (unread.length > 0 || what.sureness < sureOfRows) return { is: "unsure", understood: query, words: unread };
  const [text] = next.label === "text" ? textsIn(guesses, spoken) : [];
  // "L'IVA di settembre": what was owed, is open or was paid is the same. A document tells itself on which side it stands.
  const rowsIn = ({ label }: Guess) => label.split("/")[0]!.split("+");
  const isOfSame = (one: Guess) => rowsIn(one).some((rows) => rowsIn(what).includes(rows));
  const ofRows = guesses.rows.reduce((all, one) => all + (isOfSame(one) ? one.sureness : 0), 0);
  const sureness = deciding.reduce((all, part) => all * surenessOf(guesses.of(part, what.label)), ofRows);
  // An overview has whatever else may be meant.
  const isSure = again || query.ask === "overview" || sureness > sure;
  const doubt = (): Asked[] => {
    if (text && next.sureness * text.sureness > possible * what.sureness)
      return [{ is: "section", section: text.label }];
    const other = readings.find((one) => one !== likeliest && isThere(one));
    return other ? [{ is: "query", query: other }] : [];
  };
  return {
    is: "query",
    query,
    ...(text && next.sureness > possible / 2 && text.label !== notInData && { text: text.label }),
    // That not all was understood is told already.
    ...(untold.length > 0 ? { untold } : before.length > 0 ? { unread: before } : !isSure && { doubt }),
  };
}

/**
 * "Il comune ha pagato gli scaffali?", "quanto devo alla cava?" What is named counts where anything was bought or sold so:
 * nothing may be owed for it any more.
 */
function withThing(
  query: Query,
  named: readonly string[],
  { plain, words, bought, sold }: Sentence,
  values: ValuesIn,
  isThere: (query: Query) => boolean,
  isEitherSide: boolean,
): Query {
  const isOfAdviser = ofAdviser.test(plain);
  const matter = isOfAdviser ? values.matter.adviser : values.matter.said;
  const rows = query.rows.filter((one) => traded.has(one));
  if (!matter || rows.length === 0 || query.only?.matter) return query;
  const ofThing = { ...query, rows, only: { ...query.only, matter } };
  // "Marco" is no "Marchi".
  const isCalled = (said: string) => withArticle.test(words[words.indexOf(said.split(" ")[0]!) - 1] ?? "");
  const isNamed = isOfAdviser || named.some(isCalled);
  const isKnown = (kinds: RowKind[]) =>
    isNamed && isThere({ rows: kinds, ask: "amount", only: { matter }, time: ever });
  if (isKnown(rows) || (bought.size + sold.size > 0 && isThere(ofThing))) return ofThing;
  // "Il pesce di settembre è saldato?" What was never sold was bought.
  const others = rows.map((one) => otherSide[one] ?? one);
  return isEitherSide && query.state && isKnown(others) ? { ...ofThing, rows: others } : query;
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

/** "La bolletta di novembre?" - "e quella prima?" is the one before it, of whatever month. */
function oneBefore(query: Query, { plain }: Sentence, { query: before, named }: Spoken): Query[] {
  const isOfOne = before?.only && named.document?.length === 1 && query.rows.every((one) => traded.has(one));
  if (!isOfOne || !/\bquell[ao] (?:di )?(?:prima|precedente)\b/.test(plain)) return [];
  const only = { ...before.only, ...query.only, document: undefined };
  return [{ ...query, only, time: undefined, first: { which: "last", of: "date", after: 1 } }];
}

/** How sure the likeliest is, with what comes to the same. */
function surenessOf([first, ...others]: readonly Guess[]): number {
  const same = alike.find((labels) => labels.has(first!.label));
  return others.reduce((all, { label, sureness }) => all + (same?.has(label) ? sureness : 0), first!.sureness);
}

const small =
  /^(?:e|ed|ma|poi|cui|invece|anche|solo|vero|allora|quindi|a|ad|al|all|da|dal|dall|di|del|dell|in|nel|nell|per|il|lo|la|le|gli|i|l|quell\w+|quest\w*)$/;

/** "E nel 2025?", "e Bianchi?" Who names nothing but another time or somebody else asks the same again. */
function askedAgain(sentence: Sentence, found: Query, { query, section }: Spoken): Query | undefined {
  const { words, past, due, documents } = sentence;
  const { time, only: { document } = {} } = found;
  // "La 11 è registrata?" - "e la 10?"
  const isOfDocument = documents.length > 0 && ownWords(sentence).every((word) => word === documentMark);
  if (isOfDocument && query?.only?.document && !section && !past && document)
    return { ...query, only: { ...(query.only.company && { company: query.only.company }), document } };
  const [isOfTime, isNamed] = [words.some(isTime), words.some(isMark)];
  if (query && !section && isOfTrade(query) && isOfStranger(sentence, query)) return ofAnybody(query);
  if (ownWords(sentence).length > 0 || !query || section || query.only?.document || past?.comparedWith)
    return undefined;
  const only = isNamed ? ofOther(sentence, query) : query.only;
  if (isNamed && !only) return undefined;
  if (!isOfTime) return isNamed || isOfArrears(sentence) ? { ...query, ...(only && { only }) } : undefined;
  // "Entra qualcosa questo mese?" - "e a ottobre?" What falls due is still to come.
  const periods = query.time?.by === "due" && due ? periodsOf(due) : (time?.periods ?? []);
  const [before, period] = [query.time?.periods[0], periods[0]];
  if (!before?.from || !period) return undefined;
  const { against, per, first } = query;
  const isHeld = against && "time" in against;
  // "Maggio è meglio di aprile?" - "e di maggio dell'anno scorso?" takes the place of what it is held against.
  if (isHeld && !isNamed && period.from === moved(before, -12).from) return { ...query, against: { time: period } };
  // "Rispetto all'anno prima" goes along with it.
  const held = isHeld && moved(period, monthsApart(before.from, against.time.from));
  const isOfMonths = per && times.has(per) && monthsOf(period).length < 2;
  return {
    ...query,
    only,
    first: first && { ...first, after: undefined },
    time: { periods, by: query.time!.by },
    ...(held && { against: { time: { from: held.from, to: held.to } } }),
    ...(isOfMonths && { per: undefined, first: undefined }),
  };
}

/** Whoever is named, in the place of who was, if anybody: "incassi di ottobre" - "solo Rossi". */
function ofOther({ parties, companies }: Sentence, { rows, only = {} }: Query): QueryFilter | undefined {
  const ids = (named: readonly { id: string }[]) => named.map(({ id }) => id);
  if (only.without || (companies.length > 0 && parties.length > 0)) return undefined;
  if (companies.length > 0) return { ...only, company: ids(companies), party: undefined };
  // A tax isn't owed to whom one buys from.
  if (!only.party && !rows.every((one) => traded.has(one))) return undefined;
  // "Quanto ho speso di gasolio?" - "e da Enel?" isn't asked of diesel.
  const isOfThing = only.matter && !only.party;
  return { ...only, ...(isOfThing && { matter: undefined, things: undefined }), party: ids(parties.flat()) };
}

const ofThoseAll =
  /\b(?:tutt[ie] e (?:due|tre)|entramb[ie]|in due|insieme|somm\w+)\b|^(?:e |quindi )?(?:il |in |quanto )*(?:totale|tutto)$/;
const amongThose = /\b(?:de(?:i|lle) (?:due|tre)|(?:tra|fra) (?:loro|i due|le due)|di quest[ei] (?:due|tre))\b/;

/** "Quanto mi deve Rossi?" - "e Bianchi?" - "e insieme?", "chi dei due di più?" */
function ofAll(query: Query, { plain, parties, companies }: Sentence, { series }: Spoken): Query {
  const isOfRow = series.length > 1 && String(series[0]!.rows) === String(query.rows);
  const isAmong = amongThose.test(plain);
  if (!isOfRow || parties.length + companies.length > 0 || !(isAmong || ofThoseAll.test(plain))) return query;
  const { only, time } = together(series);
  const { things } = only ?? {};
  const isOfSome = Object.keys(only ?? {}).length > 0;
  return {
    ...query,
    only: isOfSome ? only : undefined,
    time,
    ...(things ? { per: "account" } : !isAmong && { per: undefined, first: undefined }),
  };
}

/** The same questions are looked at again and again. */
const allPlain = remembered((questions: readonly string[]) => new Set(questions.map(plainText)));

const ofTax = /\b(?:iva|ritenut|tass[ae]\b|accont|sald|inps|contribut|inail|irpef|ires|irap|imu|tari)/;

function textBy(
  sentence: Sentence,
  guesses: Guesses,
  values: ValuesIn,
  spoken: Spoken,
  { questions, lexicon }: Language,
): Asked {
  const texts = textsIn(guesses, spoken);
  // What is written beside a text word for word asks for it, unless it goes on from another.
  const isWritten = ({ label }: Guess) => allPlain(questions.get(label) ?? []).has(sentence.plain);
  const written = spoken.section ? undefined : texts.slice(0, 5).find(isWritten);
  const [first, second] = [...(written ? [written] : []), ...texts.filter((one) => one !== written)] as [
    TextGuess,
    TextGuess,
  ];
  const sureness = written ? 1 : first.sureness * guesses.rows[0]!.sureness;
  const ofTaxes = choicesFor(guesses, { label: "taxes/open/-", sureness }, values, sentence, spoken);
  const amounts = amountsIn(sentence);
  const before = first.isAgain && spoken.asked?.is === "section" ? spoken.asked : undefined;
  return {
    is: "section",
    section: first.label,
    about: aboutIn(sentence, values, spoken, first),
    // "E se ritardo solo 5 giorni?" goes on from the tax that was spoken of.
    taxes:
      before && !ofTax.test(sentence.plain) ? before.taxes : queryOf(ofTaxes, values, sentence, spoken, lexicon).only,
    late: latePayment(sentence),
    amount: amounts.length === 1 ? amounts[0] : undefined,
    isOrder: isOrder(sentence),
    spokenOf: spoken.text || undefined,
    isAgain: first.isAgain || undefined,
    ...(sureness < sure && { doubt: () => [{ is: "section", section: second.label }] }),
    ...(sureness < 0.5 && { isGuess: true }),
  };
}

interface TextGuess extends Guess {
  /** It goes on from the text that was told just before: what is asked now is told alone. */
  isAgain: boolean;
}

/** The texts that may be meant, the likeliest first; the one that was told just before may be meant again. */
function textsIn(guesses: Guesses, { section }: Spoken): TextGuess[] {
  const all = guesses.of("text", "text");
  const again = all.find(({ label }) => label === "again")?.sureness ?? 0;
  return all
    .filter(({ label }) => label !== "again")
    .map(({ label, sureness }) =>
      label === section
        ? { label, sureness: sureness + again, isAgain: again > sureness }
        : { label, sureness, isAgain: false },
    )
    .sort(descending(({ sureness }) => sureness));
}

/** Whom a text is asked of: "gli mando un sollecito?" is asked of whoever was spoken of, a rule of nobody. */
function aboutIn(
  { parties, companies, words }: Sentence,
  { document: { said } }: ValuesIn,
  { party, company, named, query }: Spoken,
  { label: section, isAgain }: TextGuess,
): QueryFilter {
  const isOn = isAgain || words.length < 7;
  // "Mi scrivi due righe gentili da mandargli?"
  const isOfHim = words.some((word) => /^(?:lui|lei|loro|scriv\w+|righe|(?:\w+[aei]r)?gli(?:el\w)?)$/.test(word));
  const isOfThat = (isOn || isOfHim) && !section.startsWith("legge");
  const [document, ...others] = named.document ?? [];
  const about: QueryFilter = {
    party: parties.length > 0 ? parties.flat().map(({ id }) => id) : isOfThat ? party : undefined,
    company: companies.length > 0 ? companies.map(({ id }) => id) : isOn ? company : undefined,
    document: said ?? (isOn && document && others.length === 0 ? [document] : undefined),
    kind: isOn ? query?.only?.kind : undefined,
  };
  return Object.fromEntries(Object.entries(about).filter(([, value]) => value !== undefined));
}

/** "Paga l'F24", "allora mandala" */
function isOrder({ phrases, words }: Sentence): boolean {
  const place = words.findIndex((word) => !/^(?:e|ma|allora|quindi|poi)$/.test(word));
  return phrases.some(({ from, meaning }) => from === place && meaning === "order");
}
