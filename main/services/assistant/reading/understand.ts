import { todayUtc } from "../../../../shared/dates";
import { ever, otherSide, type Period, type Query } from "../query";
import { upperFirst } from "../text";
import {
  asksForFigures,
  asksForPeople,
  plainly,
  strangersIn,
  unreadIn,
  untoldIn,
  waysIn,
  withoutParts,
  withoutUnsold,
  withThing,
} from "./accounted";
import { askedAgain, asksOfOther, isOfTrade, ofAll, ofOtherThing, ownWords } from "./again";
import { anythingLateIn, countingArrears } from "./arrears";
import { type Asked, type AskedQuery, type Exchange, offersOf } from "./asked";
import { isMoving } from "./due";
import { featuresOf, labelsBefore, rowsOf } from "./features";
import { anotherSide, whyRefused } from "./going-on";
import { type Language, notInData } from "./language";
import { isMark, isNameWord, ofAnother } from "./names";
import { type Guess, type Guesses, guess } from "./net";
import { choicesFor, othersThan, queryOf, timeBefore } from "./parts";
import { besides } from "./rest";
import { isFirm, type Known, type Sentence, sentenceOf } from "./sentence";
import { rowsFor } from "./sides";
import { nothing, type Spoken, spokenAfter, withNameOf } from "./spoken";
import { sure, textBy, textsIn } from "./texts";
import { asWritten } from "./things";
import { readTime } from "./times";
import { asDoubted, figureDoubted, ofTrust } from "./trust";
import { amountsIn, type ValuesIn, valuesIn } from "./values";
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
  const parts = partsOf(withoutGreeting(question));
  for (const [place, part] of parts.entries()) {
    const { asked, text } = readIn(part, spoken, known, language);
    const [end] = (parts.length > 1 && ends.exec(part)) || [];
    // "Quanto costa il bollo e chi lo paga?" is told by one text.
    if (asked.is !== "section" || !asked.isAgain || all.length === 0)
      all.push(end && asked.is === "query" ? { of: upperFirst(end), ...asked } : asked);
    if (place === parts.length - 1) break;
    // "Qual è l'ultima fattura e quando scade?" The next part goes on from what this one is answered.
    spoken = spokenAfter(asked, text, asked.is === "query" ? known.namedOf?.(asked.query) : {}, spoken);
  }
  return all;
}

/** "Mese migliore e mese peggiore del 2025?" Each is told by itself. */
const ends = /\b(?:miglior|peggior)[ei]\b/i;

/** "Quanto ho incassato e quanto ho speso?" */
function partsOf(question: string): string[] {
  const both = new RegExp(`(${ends.source}) e (?:\\w+ ){0,2}(${ends.source})`, "i");
  if (both.test(question)) return ["$1", "$2"].map((end) => question.replace(both, end));
  const word = "(?:quant[oaie]|qual[ei]?|chi|quando|come|cosa)\\b";
  const parts = question
    .split(new RegExp(`[?;\\n]+\\s*(?=\\S)|(?<=\\b${word}.*),? e (?!chi no\\b)(?=${word} \\w)`, "iu"))
    .filter((part) => /\w/.test(part));
  const asking = parts.filter((part) => new RegExp(`\\b${word}`, "i").test(part));
  return asking.length > 1 ? ofOneTime(asking) : [question];
}

/** "Quanto entra", "quanto ho speso", but neither "quanto devo" nor "quanto ho in banca" */
const isSum = /^\W*(?:quanto|cosa) (?:[mc]i )?(?:(?:ho|abbiamo|è|devo|dobbiamo) )?(?!dev|dobb|costa)\p{L}{4,}\W*$/iu;
const isATime = /^(?:(?:entro|ad?|di|in|il?|l|ne|per|al|la|all|nel|nell)a? )*x\w+(?: per .*)?$/;

/** "Quanto entra e quanto esce ad agosto?" What ends the question is the time of both. */
function ofOneTime(parts: string[]): string[] {
  const words = parts.at(-1)!.replace(/\W+$/, "").split(" ");
  const ends = words.map((_, at) => words.slice(at).join(" "));
  const time = ends.find((said) => isATime.test(readTime(plainText(said), "last").rest));
  return time ? parts.map((part) => (isSum.test(part) ? `${part} ${time}` : part)) : parts;
}

interface Read {
  asked: Asked;
  text: string;
}

/** "Quanto ho incassato a maggio?", but neither "quanto a maggio?" nor "e a maggio quanto ho incassato?" */
const asksAnew = /^(?:quant|qual|chi )\w*(?: \w+){4}/;

const isOnline = /\bon ?line\b/i;

function readIn(said: string, spoken: Spoken, known: Known, language: Language): Read {
  const question = withNameOf(said, spoken, known);
  const read = (rest: string, before: Spoken) => readAll(rest, before, known, language).asked;
  const asked = besides(question, spoken, known, language, read);
  return asked ? { asked, text: plainText(question) } : readAll(question, spoken, known, language);
}

function readAll(question: string, spoken: Spoken, known: Known, language: Language): Read {
  const doubted = figureIn(question, spoken, known, language);
  if (doubted) return doubted;
  const whole = readWhole(question, spoken, known, language);
  return { ...whole, asked: withoutWays(question, whole, spoken, known, language) ?? whole.asked };
}

/** "Sei sicuro che l'IVA di giugno sia 1.430?" is asked of that figure. */
function figureIn(question: string, spoken: Spoken, known: Known, language: Language): Read | undefined {
  const { company, named, section, asked: told } = spoken;
  const figure = figureDoubted(question, spoken.query !== undefined && !section);
  if (!figure) return undefined;
  // "Ho una fattura doppia?" - "quindi l'IVA di ottobre è giusta?" After a text it is a figure all the same.
  const before = section ? { ...nothing, company, named: { period: named.period } } : spoken;
  const read = readIn(figure, before, known, language);
  if (read.asked.is !== "query") return undefined;
  const [whole, rest] = [question, figure].map((one) => sentenceOf(one, known, language)) as [Sentence, Sentence];
  const asked = asDoubted(read.asked, whole, rest, known);
  // "Onda ha una fattura doppia?" Then it is that client's.
  const isOfIt = told?.is === "section" && told.check && company?.length === 1 && whole.companies.length === 0;
  const query = { ...asked.query, only: { ...asked.query.only, company } };
  return { ...read, asked: isOfIt ? { ...asked, query, doubt: undefined } : asked };
}

/** What is asked besides how something was sold or paid: "quanto ho venduto ai privati?", "e col POS?" */
function withoutWays(
  question: string,
  { asked: whole, text }: Read,
  spoken: Spoken,
  known: Known,
  language: Language,
): Asked | undefined {
  const { ways: all, rest, isOfWhom } = waysIn(question);
  // "Il negozio online" may be who is named.
  const ways = all.filter((way) => !isOnline.test(way) || isOnline.test(text));
  if (ways.length === 0 || (whole.is === "section" && whole.check)) return undefined;
  const { query: before, section } = spoken;
  // "Quanto mi deve Rossi?" - "e i privati?"
  const isAgain = !section && before && isOfTrade(before) && ownWords(sentenceOf(rest, known, language)).length === 0;
  const only = isOfWhom && before?.only ? { ...before.only, party: undefined } : before?.only;
  const again: Asked | undefined = isAgain ? { is: "query", query: { ...before, only } } : undefined;
  const ofFigures = () =>
    asksForFigures.test(plainText(rest)) ? readWhole(rest, spoken, known, language).asked : whole;
  const isKnownOtherwise = (one: Asked): one is AskedQuery => one.is === "query" && isOfTrade(one.query);
  const asked = [again ?? ofFigures(), whole].find(isKnownOtherwise);
  // No text knows "chi mi paga in contanti?"
  if (!asked) return asksForPeople.test(plainText(question)) ? { is: "section", section: notInData } : undefined;
  const { query, untold = [] } = asked;
  return { is: "query", query, untold: withoutParts([...ways, ...untold]) };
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
  const other =
    whyRefused(sentence, spoken) ??
    anythingLateIn(sentence, spoken, isFirm(known)) ??
    anotherSide(sentence, spoken, language.lexicon.things);
  if (other) return { asked: { is: "query", query: other }, text };
  const guesses = guessed(sentence, spoken, known, language);
  const asked = askedBy(sentence, guesses, spoken, known, language);
  const judged = ofTrust(question, sentence, asked, spoken, known, language.lexicon.things) ?? asked;
  const isAfterCheck = spoken.asked?.is === "section" && spoken.asked.check !== undefined;
  // "Tosi ha una fattura doppia?" - "e scartate dallo SDI?" are his, too.
  const isOfIt = /^e (?!.*\b(?:chi|client|aziend|tutt|altr))/.test(plain) && sentence.companies.length === 0;
  const { company } = spoken;
  const ofIt = judged.is === "query" &&
    isOfIt &&
    company?.length === 1 && { query: { ...judged.query, only: { ...judged.query.only, company } } };
  const meant = judged.is === "query" && isAfterCheck ? { ...judged, ...ofIt, isAfterCheck } : judged;
  const isOfData = meant.is === "query" || (meant.is === "section" && meant.check !== undefined);
  // "Ci sono doppioni?" - "di chi?"
  const whose = meant.is === "section" && /\bchi\b/.test(plain) ? meant.about?.company?.join() : undefined;
  const [client] = isFirm(known) ? [...sentence.companies, ...known.companies.filter(({ id }) => id === whose)] : [];
  if (!client || !isOfData) return { asked: meant, text };
  const isNamed = sentence.plain.split(" ").some((word) => isNameWord(word, { ...sentence, partiesOf: () => [] }));
  return { asked: isNamed ? meant : { ...meant, of: client.ragioneSociale }, text };
}

/** "La Lavanderia Onda è a posto?" is what "Lavanderia Onda è a posto?" is: what he has learnt better counts. */
function guessed({ words }: Sentence, spoken: Spoken, known: Known, { net }: Language): Guesses {
  const before = labelsBefore(spoken);
  const guessFrom = (own: readonly string[]) => guess(net, featuresOf(own, isFirm(known), spoken), before);
  const whole = guessFrom(words);
  const withoutArticle = words.filter((word, at) => !/^(?:il|lo|la|l)$/.test(word) || !isMark(words[at + 1]));
  if (withoutArticle.length === words.length) return whole;
  const other = guessFrom(withoutArticle);
  return other.rows[0]!.sureness > whole.rows[0]!.sureness ? other : whole;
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

/** How sure it must be what is asked for. */
const sureOfRows = 0.35;
const deciding = ["ask", "first", "party", "company", "document", "matter", "kind", "time", "against"] as const;
/** Whichever of these is meant, the answer has the same figures. */
const alike = [new Set(["amount", "number", "whether"]), new Set(["-", "invoice"]), new Set(["due", "untilDue"])];

/** How likely something else must be than what is likeliest, to be meant where that isn't there. */
const possible = 0.1;

/** "La fattura per il corso è pagata?" Who has bought none has sold it, but not what he has spent on it. */
function onOtherSide(query: Query, guesses: Guesses): Query[] {
  const other = { ...query, rows: query.rows.map((one) => otherSide[one] ?? one) };
  return guesses.rows.some(({ label, sureness }) => label === rowsOf(other) && sureness > 0.0005) ? [other] : [];
}

/** What may be meant where these rows are, and what else where it isn't there, the likeliest first. */
function readingsOf(
  [what, next]: readonly [Guess, Guess],
  guesses: Guesses,
  values: ValuesIn,
  sentence: Sentence,
  spoken: Spoken,
  { lexicon }: Language,
): [Query, ...Query[]] {
  const readAs = (rows: Guess) => {
    const choices = choicesFor(guesses, rows, values, sentence, spoken);
    return [choices, ...othersThan(choices, possible)].map((one) => queryOf(one, values, sentence, spoken, lexicon));
  };
  const isOfRows = next.label.includes("/") && next.sureness > possible * what.sureness;
  const [first, ...others] = readAs(what) as [Query, ...Query[]];
  // "Quanto devo pagare a ottobre?" - "e l'affitto quando scade?" What isn't there at the time before is asked of any.
  const ofAnyTime = { ...first, time: first.time ? undefined : ever };
  return [
    first,
    ...others,
    ...(isOfRows ? readAs(next) : []),
    ...(first.only?.matter && !ofAnother.test(sentence.plain) ? onOtherSide(first, guesses) : []),
    ...((sentence.past ?? timeBefore(first, sentence, spoken)) ? [] : [ofAnyTime]),
  ];
}

/** "I 240 euro trattenuti a Rossi li ho versati?" An amount that is named chooses what has it. */
function ofAmount(query: Query, sentence: Sentence, isThere: (query: Query) => boolean): Query {
  const [amount, ...others] = amountsIn(sentence);
  const isNamed = query.only?.document ?? query.atLeast ?? query.atMost;
  const isOfOne = query.ask === "whether" && query.state === "paid" && !isNamed;
  if (!isOfOne || !amount || others.length > 0) return query;
  const bounds = { atLeast: { amount }, atMost: { amount } };
  const ofAnyState: Query = { time: ever, ...query, ...bounds, state: undefined, ask: "amount" };
  return isThere(ofAnyState) ? { ...query, ...bounds } : query;
}

/**
 * Of a month to come nobody means the last one, should there be nothing yet. "A chi scade l'IVA il 16?" - "e Rossi quando la
 * paga?" is asked of any day.
 */
function isAhead({ state, time }: Query, { plain, past }: Sentence): boolean {
  const isOfDue = state === "open" && time?.by === "due" && time.periods.every(({ from }) => from > todayUtc());
  return isOfDue && isMoving.test(plain) && (past !== undefined || !/\bquando\b/.test(plain));
}

/** The likeliest of what may be meant that is there. */
function foundIn(
  readings: readonly [Query, ...Query[]],
  isOfThing: boolean,
  isLikely: boolean,
  sentence: Sentence,
  isThere: (query: Query) => boolean,
): Query {
  const [first] = readings;
  const { rows, state, only = {} } = first;
  // "Devo ancora pagare qualcosa?", "vi manca qualcosa?" That nothing is left is an answer: what others owe is none.
  const isOfAny = isLikely && Object.keys(only).every((part) => part === "company");
  const isRest = isOfThing || (isOfAny && (state === "open" || state === "late"));
  const isMeant = (one: Query) => isThere(one) && (!isRest || one.rows.some((kind) => rows.includes(kind)));
  return (isAhead(first, sentence) ? undefined : readings.find(isMeant)) ?? first;
}

function askedBy(sentence: Sentence, guesses: Guesses, spoken: Spoken, known: Known, language: Language): Asked {
  const { things } = language.lexicon;
  const values = valuesIn(sentence, spoken, known, language.lexicon);
  const isThere = (query: Query) => known.hasNothing?.(query) === false;
  const ofSold: Query = { rows: ["sales"], ask: "amount", only: { matter: values.matter.said }, time: ever };
  // "Quanti tablet ho venduto?" The words may leave nothing but one.
  const isSold = /\bquant[ie] .*\b(?:vendut|fatt)\w\b/.test(sentence.plain) && values.matter.said && isThere(ofSold);
  const rows = isSold ? guesses.rows.filter(({ label }) => label === "sales/-/-") : guesses.rows;
  const ofRows = rowsFor({ ...guesses, rows }, sentence, spoken, things);
  const [what, next = { label: "", sureness: 0 }] = ofRows as [Guess, Guess?];
  if (what.label === "elsewhere") return { is: "unsure", words: [] };
  if (what.label === "text") return textBy(sentence, guesses, values, spoken, language);

  const readings = readingsOf([what, next], { ...guesses, rows: ofRows }, values, sentence, spoken, language);
  // "Quanto ho venduto?" - "e solo di olio?" What was spent on it isn't asked.
  const isOfThing = asksOfOther(sentence, spoken, things);
  const found = foundIn(readings, isOfThing, next.sureness < what.sureness / 2, sentence, isThere);

  // What was asked before may be asked again: of another time, somebody else or another thing.
  const asAgain = askedAgain(sentence, found, spoken);
  // Of a supplier it isn't asked what was asked of a customer, but of each client of a firm the same.
  const isOfClient = sentence.companies.length > 0;
  // Whoever had anything to do with it at any time has nothing then: that is the answer.
  const isOfHim = asAgain && (sentence.past || isOfClient || isThere({ ...asAgain, time: ever }));
  const again = isOfHim ? asAgain : undefined;
  const isOfOther = isOfThing && String(found.rows) === String(spoken.query?.rows);
  const other = isOfOther ? ofOtherThing(found, values.matter.said, spoken, isThere) : undefined;

  const likeliest = withoutUnsold(again ?? other ?? found, sentence, known, language);
  const ofThing = withThing(likeliest, untoldIn(sentence, likeliest, known, language), sentence, values, isThere);
  const meant = countingArrears(ofAmount(ofAll(ofThing, sentence, spoken), sentence, isThere), sentence);

  // What no row is told apart by is said, and what nobody understands is asked back.
  const untold = untoldIn(sentence, meant, known, language);
  const query = untold.length > 0 ? plainly(meant, sentence) : meant;
  const { unread, before } = unreadIn(sentence, query, untold, language);
  const strangers = isFirm(known) ? strangersIn(sentence, query) : [];
  const words = [...new Set([...unread, ...strangers])];
  if (words.length > 0 || (!again && what.sureness < sureOfRows)) return { is: "unsure", understood: query, words };

  const [text] = next.label === "text" ? textsIn(guesses, spoken) : [];
  // "Quanto?", "quando scade?" Of a few words what was asked before tells the rest.
  const isMore =
    !spoken.section &&
    !sentence.past &&
    query.state !== "paid" &&
    sentence.words.length < 4 &&
    String(query.rows) === String(spoken.query?.rows);
  // An overview has whatever else may be meant.
  const isSure =
    again || other || isMore || query.ask === "overview" || surenessOfAll({ ...guesses, rows: ofRows }, what) > sure;
  const doubt = (): Asked[] => {
    if (text && next.sureness * text.sureness > possible * what.sureness)
      return [{ is: "section", section: text.label }];
    const second = readings.find((one) => JSON.stringify(one) !== JSON.stringify(likeliest) && isThere(one));
    return second ? [{ is: "query", query: second }] : [];
  };
  // That not all was understood is told already.
  const remark =
    untold.length > 0
      ? { untold: untold.map((one) => asWritten(one, sentence)) }
      : before.length > 0
        ? { unread: before }
        : !isSure && { doubt };
  const isText = text && next.sureness > possible / 2 && text.label !== notInData;
  return { is: "query", query, ...(isText && { text: text.label }), ...remark };
}

/** How sure all parts are together that decide about the figures. */
function surenessOfAll(guesses: Guesses, what: Guess): number {
  // "L'IVA di settembre": what was owed, is open or was paid is the same. A document tells itself on which side it stands.
  const rowsIn = ({ label }: Guess) => label.split("/")[0]!.split("+");
  const isOfSame = (one: Guess) => rowsIn(one).some((rows) => rowsIn(what).includes(rows));
  const ofRows = guesses.rows.reduce((all, one) => all + (isOfSame(one) ? one.sureness : 0), 0);
  return deciding.reduce((all, part) => all * surenessOf(guesses.of(part, what.label)), ofRows);
}

/** How sure the likeliest is, with what comes to the same. */
function surenessOf([first, ...others]: readonly Guess[]): number {
  const same = alike.find((labels) => labels.has(first!.label));
  return others.reduce((all, { label, sureness }) => all + (same?.has(label) ? sureness : 0), first!.sureness);
}
