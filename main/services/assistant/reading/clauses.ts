import { monthNames } from "../../../../shared/dates";
import type { Query } from "../query";
import { composed } from "./compose";
import { means } from "./dealing";
import type { Said } from "./lexicon";
import { isNameWord } from "./names";
import { type Known, type Sentence, sentenceOf } from "./sentence";
import { isOfTrouble, type Reader, whole } from "./texts";
import { begins, refersBack } from "./thread";

// What one says beside a question: "sono in macchina, quanto devo incassare?"

const article = "(?:il|lo|la|i|gli|le|un|una|l['’])";
/** "La commercialista chiede se ...", "non ricordo quanto ...", "mi serve il ...": what comes next is the question. */
const saying = "(?<!\\p{L})(?:chie(?:d\\p{L}+|sto)|domand(?:a|ano|ato)|sapere|capire)";
const checking = "(?<!\\p{L})(?:so|ricordo|sicur[oa]|(?:controll|verific|guard|ved)\\p{L}+)";
const telling =
  "(?<!\\p{L})(?:dic(?:e|ono)|scriv(?:e|ono)|lament\\p{L}+|reclam\\p{L}+|afferm\\p{L}+|protest\\p{L}+|sostiene|sostengono|insiste|giura|giurano|detto)";
const needing = "(?<!\\p{L})(?:[mc]i serv\\p{L}+|sapere)";
/** "Il notaio vuole il fatturato": only a figure is what is asked for. */
const wanting =
  "(?<!\\p{L})(?:(?:chied|pretend|vuol|vogli)(?:e|ono)|vorrebbe(?:ro)?|(?:ha|hanno) chiesto)(?: (?:da|in) ?\\p{L}* \\p{L}+)?";
/** Without a comma, "che" begins a reason where its verb has an object: "che lo chiamo", "che faccio il bonifico". */
const ownObject =
  "(?:l[oaie]|gli) (?!ho |abbiamo |hanno )\\p{L}+o|(?:faccio|preparo|mando|devo fare) \\p{L}+|devo \\p{L}+r(?:l[oaie]|gli)";
const boundary = new RegExp(
  [
    "(?<=[,:;!?…]|\\.{2}|:-?\\)|\\p{Extended_Pictographic}\\uFE0F?|\\p{L}{4}(?<!dott|prof|geom|arch|spett)\\.)\\s+(?=\\p{L})",
    `\\s+(?=(?:perch[eé]|cos[iì]) \\p{L}|che (?:${ownObject})(?!\\p{L}))`,
    `(?<=${saying})\\s+(?:se\\s+|(?=(?:quant|qual(?!c)|quando|chi|cosa|che|come|dove)))`,
    `(?<=${checking})\\s+(?:se\\s+|(?=(?:quant|qual(?!c)|quando|chi|cosa|dove|come)))`,
    `(?<=${telling})\\s+(?:che\\s+|di\\s+(?=non ))`,
    `(?<=${needing})\\s+(?=${article})`,
    `(?<=${wanting})\\s+(?=${article}\\s?(?:fatturato|util|saldo|bilancio|ricav|incass|cost|spes|total|iva d))`,
    `(?<=${needing} .*)\\s+(?=per ${article} ?\\p{L}+\\W*$)`,
  ].join("|"),
  "iu",
);
const closed = /(?:[.!…]|:-?\)|\p{Extended_Pictographic}\uFE0F?)$/u;
const introduction = new RegExp(`(?:${saying}|${checking}|${telling}|${needing}|${wanting})$`, "iu");
/** "Che il furgone beve", but not "che fatture scadono?" */
const reason = new RegExp(
  `^(?:(?:perch[eé]|cos[iì]|per) |che (?:${ownObject}|${article}|l[ei]|[mcs]i|ne|non|domani|oggi|poi|devo|quel\\p{L}*|quest\\p{L}*)(?!\\p{L}))`,
  "iu",
);
const word = /\b(?:quant\w+|qual[ei]?|chi|quando|come|cosa|dove)\b|^che (?!.*!$)/i;
const verb =
  /\b(?:mi|ci|si|ne|non|che|perche|cosi|ho|hai|ha|abbiamo|hanno|sono|sei|siamo|era|sto|sta|stiamo|va|vado|devo|deve|vuole|voglio|fa|\w+(?:iamo|[ae]ndo))\b|^(?:\w+ )?(?:\w{3,}o (?:in|con|per|al|alla|dal|dalla|dai)|\w{3,}[oae] (?:i|il|l|la|lo|gli|le|un|una)|\w+[ai]mi)\b/;
/** "Alle 10 ho il commercialista": an hour is neither a sum nor a document. */
const hour = /\b(?:alle|tra|fra|ho) \d+\S*|\b\d+ (?:anni|ore|minuti|volte)\b/g;
const spent = /purchases|payments|taxes/;
/** "Hanno saldato tutto?" is asked of whoever was named. */
const ofAll = /\b(?:chi|tutt[ie]|totale|clienti|fornitori|qualcuno|nessuno)\b/;
const document = /\b(?:fattura|parcella|bolletta|nota) (?:n |numero )?\d\S*/;
const taxes = means("tax", "kind=iva", "kind=f24", "kind=ritenute");
const saysMore = ({ meanings }: Said) => !/^(?:-|me|to-me|them|not)$/.test(meanings[0]!);

/** What one tells beside a question; what the question is about has no verb: "l'affitto di marzo, quanto è?" */
function isTold(clause: string, { plain, phrases, saysIs }: Sentence): boolean {
  const isSentence =
    saysIs || verb.test(plain) || phrases.some(means("give", "get", "owe")) || /[.!…]\s*$/.test(clause);
  const isOfCase = /\d|^(?:e |ma )?se\b/.test(plain.replace(hour, "")) || phrases.some(means("law"));
  return (isSentence || reason.test(clause)) && !isOfCase;
}

const isIdle = ({ meanings }: Said) =>
  /^(?:-|me|to-me|them|not|compare|more|fewer|going|costs|first=.*)$/.test(meanings[0]!);

/** "Ahia!", "meno male, pensavo peggio.": a sentence of its own that names nothing. */
function isRemark(clause: string, { known, language }: Reader): boolean {
  const { plain, phrases } = sentenceOf(clause, known, language);
  const isOfThing = /\d|\b(?:il|lo(?! s[oa])|la|l|i|gli|le|un|una|del\w*|di) \w/.test(plain) || word.test(clause);
  return !isOfThing && phrases.every(isIdle) && !plain.split(" ").some((one) => isNameWord(one, known) || isMonth(one));
}

interface Question {
  sentence: Sentence;
  query: Query;
}

/** A question that is whole by itself. */
function questionIn(clause: string, isMeant: boolean, reader: Reader): Question | undefined {
  const sentence = sentenceOf(clause, reader.known, reader.language);
  const asked = whole(sentence, undefined, reader);
  // "Quanto gli devo?", but "l'affitto l'ho pagato?" says what is meant.
  const isOfNamed = asked.is === "query" && (asked.query.only?.matter ?? asked.query.only?.party) !== undefined;
  if (asked.is !== "query" || (refersBack(sentence) && !isOfNamed)) return undefined;
  // "Monto finestre, l'IVA è al 10?" is asked of the law.
  const isAsked =
    isMeant ||
    word.test(clause) ||
    (/\?\s*$/.test(clause) && (asked.query.rows[0] !== "taxes" || asked.query.ask === "when"));
  return isAsked ? { sentence, query: asked.query } : undefined;
}

/** Where one clause is a whole question, the others only add whom and which month it lacks. */
export function withoutAsides(question: string, reader: Reader): string {
  const { known, language } = reader;
  const all = question.split(boundary);
  // "Pensavo di più... e l'anno prima?", "bel numero, e di carne?"
  const last = all.at(-1)!.trim();
  const isVague = (clause: string) => {
    const { companies, parties, documents, past, phrases } = sentenceOf(clause, known, language);
    const isNamed = companies.length + parties.length + documents.length > 0 || past !== undefined;
    return !isNamed && !word.test(clause) && !phrases.some(means("matter", "trade", "tax", "invoice", "if", "law"));
  };
  if (all.length > 1 && /^e /i.test(last) && all.slice(0, -1).every(isVague)) return last;
  const end = all.findLastIndex((clause, place) => closed.test(clause) && place < all.length - 1);
  const isOfRemarks = all.slice(0, end + 1).every((clause) => isRemark(clause, reader));
  const clauses = isOfRemarks ? all.slice(end + 1) : all;
  if (clauses.length < 2) return clauses.join(" ");
  if (isOfTrouble(sentenceOf(question, known, language))) return question;
  const isAsking = (clause: string) => word.test(clause) && !reason.test(clause);
  const isIntroduced = (place: number) => introduction.test(clauses[place - 1] ?? "");
  // "Dice che guadagno troppo, quanto ho fatturato?"
  const isOfWord = clauses.some(isAsking);
  const questions = clauses.map((clause, place) => {
    const isMeant = reason.test(clauses[place + 1] ?? "") || (isIntroduced(place) && !isOfWord);
    return reason.test(clause) ? undefined : questionIn(clause, isMeant, reader);
  });
  const asked = questions.find((one) => one !== undefined);
  if (!asked) return afterFrame(clauses, reader) ?? question;
  const { sentence, query } = asked;
  const isOfAll = ofAll.test(sentence.plain);
  const isOfThing =
    !query.only &&
    !isOfAll &&
    !/\bgli\b/.test(sentence.plain) &&
    !query.rows.includes("sales") &&
    spent.test(query.rows.join(" ")) &&
    !sentence.phrases.some(means("suppliers"));
  const isOfOne = query.only?.party !== undefined || query.only?.company !== undefined;
  const lackingIn = (aside: Sentence) => [
    ...(isOfOne || isOfAll ? [] : namesIn(aside, known)),
    ...(sentence.past || query.rows[0] === "money" ? [] : aside.plain.split(" ").filter(isMonth)),
  ];
  const said = clauses.map((clause, place) => {
    const aside = sentenceOf(clause, known, language);
    const { plain, phrases } = aside;
    // "Ho comprato un computer, devo pagare l'IVA?"
    const isDeed =
      /\b(?:ho|abbiamo) (?:\w+ )?\w+[st][oaie]\b/.test(plain) &&
      phrases.some((one) => means("buy", "sell")(one) && !means("deed")(one));
    // "Domani vedo il titolare", but not "ad agosto o a settembre"
    const isVoid = /^\S+ \S+ \S/.test(plain) && !plain.split(" ").some(isMonth) && !phrases.some(saysMore);
    // "Il direttore della banca insiste, che utile ho fatto?" What is earned is asked of no thing, paper or tax.
    const isOfSum = query.rows.some((one) => one === "result" || one === "money");
    // "Il corriere aspetta, quanto devo a Bruni?"
    const isOfOther =
      isOfSum ||
      (query.only?.party !== undefined && !phrases.some((one) => means("matter", "invoice")(one) || taxes(one)));
    // "Lombardi ritira il furgone, deve pagare qualcosa?" is asked of him.
    const isItsThing = isOfThing && lackingIn(aside).length === 0 && phrases.some(means("matter", "trade"));
    const isOfIt = isDeed || isAsking(clause) || isItsThing;
    const isAside = (isVoid || isOfOther || isIntroduced(place) || isTold(clause, aside)) && !isOfIt;
    const isFrame = (introduction.test(clause) && !isAsking(clause)) || isAside;
    return questions[place] || !isFrame ? clause : lackingIn(aside).join(" ");
  });
  return said.join(" ").trim();
}

/** A question that lives on what stands before it takes only whom and what from there: "parto dalla cartiera, quanto le devo?" */
function afterFrame(clauses: readonly string[], reader: Reader): string | undefined {
  const { known, language } = reader;
  const start = clauses.findLastIndex((clause) => introduction.test(clause)) + 1;
  // "Come faccio a sapere se ha pagato?"
  if (clauses.slice(0, start).some((clause) => word.test(clause))) return undefined;
  const last = start > 0 ? clauses.slice(start).join(" ") : clauses.at(-1)!;
  const frame = clauses.slice(0, start > 0 ? start : -1).map((clause) => sentenceOf(clause, known, language));
  const names = frame.flatMap((one) => namesIn(one, known));
  const asked = sentenceOf(last, known, language);
  // "Un amico mi chiede se posso fatturare all'estero"
  if (start > 0 && (names.length === 0 || !refersBack(asked))) return [...names, last].join(" ");
  // "Mi scrivono dell'IVA di gennaio, l'avevo pagata?"
  const isOfTax = refersBack(asked) && frame.some(({ phrases }) => phrases.some(taxes));
  const points = frame.flatMap(({ plain, phrases, words }) => {
    const said = phrases.filter(names.length > 0 || isOfTax ? taxes : saysMore);
    return (
      document.exec(plain) ?? [
        ...said.map(({ from, to }) => words.slice(from, to).join(" ").replace(/^per /, "")),
        ...plain.split(" ").filter(isMonth),
      ]
    );
  });
  if (names.length + points.length === 0) return start > 0 || begins(asked) ? last : undefined;
  const isAsked = start > 0 || word.test(last) || /\?\s*$/.test(last);
  const isFigure = /^quant/.test(asked.plain) || composed(asked, known, language.lexicon) !== undefined;
  const isAside = frame.every(
    (one, place) =>
      (start > 0 || isTold(clauses[place]!, { ...one, plain: one.plain.replace(document, "") })) &&
      !one.phrases.some(means("buy", "sell")),
  );
  if (!isAsked || !isFigure || !isAside) return undefined;
  const read = (text: string) => whole(sentenceOf(text, known, language), undefined, reader).is;
  const inFull = read(clauses.join(" "));
  if (names.length === 0 && inFull !== "unsure" && !isOfTax) return undefined;
  const pointed = [...points, ...names, last].join(" ");
  return read(pointed) === "query" ? pointed : undefined;
}

/** "Una scuola mi chiede" is said of nobody who is known. */
function namesIn({ plain, parties, companies }: Sentence, known: Known): string[] {
  const words = plain.split(" ");
  const isNamed = parties.length + companies.length > 0;
  return words.flatMap((one, place) => {
    const before = words[place - 1] ?? "";
    if (!isNamed || !isNameWord(one, known) || /^un[oa]?$/.test(before)) return [];
    return /^(?:il|lo|la|l|i|gli|le)$/.test(before) ? [before, one] : [one];
  });
}

const isMonth = (word: string) => monthNames.some((month) => month === word);
