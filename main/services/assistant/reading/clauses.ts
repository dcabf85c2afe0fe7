import { monthNames } from "../../../../shared/dates";
import { means } from "./dealing";
import type { Said } from "./lexicon";
import { article, isNameWord } from "./names";
import { type Sentence, sentenceOf } from "./sentence";
import { type Reader, whole } from "./texts";
import { refersBack } from "./thread";

// What one says beside a question: "sono in macchina, quanto devo incassare?"

const asking = "(?:quant|qual(?!c)|quando|chi|cosa|che|come|dove)";
/** "La commercialista chiede se ...", "non ricordo quanto ...": what comes next is the question. */
const saying =
  "(?<!\\p{L})(?:chie(?:d\\p{L}+|sto)|domand(?:a|ano|ato)|sapere|capire|so|ricordo|sicur[oa]|(?:controll|verific|guard|ved)\\p{L}+)";
const telling = "(?<!\\p{L})(?:dic(?:e|ono)|(?:lament|reclam|afferm|protest|insist|giur|sost[ei]+n)\\p{L}+|detto)";
/** "Il notaio vuole il fatturato": only a figure is what is asked for. */
const wanting = "(?<!\\p{L})(?:[mc]i serve|(?:chied|pretend|vuol|vogli)(?:e|ono)|vorrebbe(?:ro)?|(?:ha|hanno) chiesto)";
/** Without a comma, "che" begins a reason where its verb has an object: "che lo chiamo", "che faccio il bonifico". */
const reasoning =
  "(?:(?:perch[eé] (?!è |e' |ha |hanno |non |sono |risulta )|cos[iì] (?!alt|bass|mal|poc|tant|tard))\\p{L}+|che (?:(?:l[oaie]|gli) (?!ho |abbiamo |hanno )\\p{L}+o|(?:faccio|preparo|mando|devo fare) \\p{L}+|devo \\p{L}+r(?:l[oaie]|gli)))(?!\\p{L})";
const boundary = new RegExp(
  [
    "(?<=[,:;!?…]|\\.{2}|:-?\\)|\\p{Extended_Pictographic}\\uFE0F?|\\p{L}{4}(?<!dott|prof|geom|arch|spett)\\.)\\s+(?=\\p{L})",
    `\\s+(?=${reasoning})`,
    `(?<=${saying})\\s+(?:se\\s+|(?=${asking}))`,
    `(?<=${telling})\\s+(?:che\\s+|di\\s+(?=non ))`,
    `(?<=${wanting})\\s+(?=\\p{L}{1,3}[ '’](?:fatturato|util|saldo|bilancio|ricav|incass|cost|spes|total|iva d))`,
    `(?<=${wanting} .*)\\s+(?=per (?:il|la|l['’]) ?\\p{L}+\\W*$)`,
  ].join("|"),
  "iu",
);
const introduction = new RegExp(`(?:${saying}|${telling}|${wanting})$`, "iu");
const reason = new RegExp(
  `^(?:${reasoning}|(?:per(?! (?:cosa|che|chi|qual|quant))|che (?:\\p{L}{1,2}|gli|non|qui|mi[ao]|domani|oggi|poi|devo|quel\\p{L}*|quest\\p{L}*))(?!\\p{L}))`,
  "iu",
);
const word = /\b(?:quant\w+|qual[ei]?|chi|quando|come|cosa|dove)\b|^che (?!.*!$)/i;
/** "Hanno saldato tutto?" is asked of whoever was named. */
const ofAll = /\b(?:chi|tutt[ie]|totale|clienti|fornitori|qualcuno|nessuno)\b/;
interface Clause {
  text: string;
  sentence: Sentence;
}

/** A verb, but not "l'affitto di marzo, quanto è?": that is what the question is about. */
const verb =
  /\b(?:mi|ci|si|ne|non|che|perche|cosi|ho|hai|ha|abbiamo|hanno|sono|sei|siamo|era|sto|sta|stiamo|va|vado|devo|deve|vuole|voglio|fa|\w+(?:iamo|[ae]ndo))\b|^(?:\w+ )?(?:\w{3,}o (?:in|con|per|al|alla|dal|dalla|dai)|\w{3,}[oae] (?:i|il|l|la|lo|gli|le|un|una)|\w+[ai]mi)\b/;

/** "Che palle!", "sono stufo di aspettare": it names nothing that a question may be about. */
function isVoid({ text, sentence: { past, phrases, workers } }: Clause): boolean {
  const saysMore = ({ meanings }: Said) => !/^(?:-|me|to-me|them|not|fewer|more)$/.test(meanings[0]!);
  const isOfNobody = !past && workers.length === 0 && !phrases.some(saysMore);
  return isOfNobody && (phrases.length > 0 || /\S \S+ \S|[.!?…)]$/.test(text));
}

/** What is told and asks for nothing; a case, a sum or a document belongs to the question. */
function isAside(clause: Clause): boolean {
  const { text, sentence } = clause;
  const { plain, phrases, saysIs } = sentence;
  const isTold = saysIs || verb.test(plain) || phrases.some(means("give", "get", "owe")) || isVoid(clause);
  const isOfCase = /\d|^(?:e |ma )?se\b/.test(plain);
  return introduces(text) || (!isOfCase && (reason.test(text) || (isTold && !word.test(text))));
}

/** The question alone, where one clause is it; the others only add whom and which month it lacks. */
export function withoutAsides(question: string, reader: Reader): string {
  const { known, language } = reader;
  const texts = question.split(boundary);
  if (texts.length < 2) return question;
  const clauses = texts.map((text) => ({ text, sentence: sentenceOf(text, known, language) }));
  const read = (text: string) => whole(sentenceOf(text, known, language), undefined, reader);
  const inFull = read(question);
  // "Porta blindata in un appartamento, quanta IVA?" is a case for the law, and no word of it is said in passing.
  const isOfTrouble = clauses.at(-1)!.sentence.phrases.some(means("remedy"));
  const isCase = inFull.is === "section" && (isOfTrouble || /^legge-(?!altro)/.test(inFull.section));
  if (isCase && /\S \S+ \S/.test(texts[0]!) && !word.test(texts[0]!)) return question;
  // "Mi dai la mail che li sollecito"
  const isAsking = ({ text }: Clause) =>
    !reason.test(text) && (word.test(text) || /\?\s*$/.test(text) || reason.test(texts[texts.indexOf(text) + 1] ?? ""));
  /** "Quanto gli devo?" lives on what stands before it. */
  const isWhole = (one: Clause) => {
    const asked = read(one.text);
    return asked.is === "query" && asked.query.ask !== "overview" && isAsking(one) && !refersBack(one.sentence);
  };
  // "Bel numero, e di carne?"
  const last = texts.at(-1)!;
  const isRemark = ({ text, sentence }: Clause) =>
    !isNamed(sentence) &&
    !sentence.past &&
    !sentence.phrases.some(means("invoice", "tax", "matter")) &&
    !word.test(text);
  if (/^e /i.test(last) && clauses.slice(0, -1).every(isRemark)) return last;
  const start = texts.findLastIndex(introduces) + 1;
  if (start > 0 && clauses.slice(0, start).every(isAside)) {
    const rest = texts
      .slice(start)
      .filter((text, place) => place === 0 || !reason.test(text))
      .join(" ");
    const lacking = lackingIn(clauses.slice(0, start), sentenceOf(rest, known, language), reader);
    return withoutAsides([...lacking, rest].join(" "), reader);
  }
  // "Rossi mi prende in giro? Quanto mi deve?"
  const own = clauses.find((one) => word.test(one.text) && isWhole(one)) ?? clauses.find(isWhole);
  const asked = own ?? clauses.findLast(isAsking);
  const others = clauses.filter((one) => one !== asked);
  if (!asked || !others.every(isAside)) return question;
  const lacking = lackingIn(others, asked.sentence, reader);
  const alone = [...lacking, asked.text].join(" ");
  if (own || others.every((one) => isVoid(one) && /[.!…)]$/.test(one.text))) return alone;
  // "Rossi ha dato un acconto, ti ricordi quando?" is understood as it is, "ha ritirato la macchina, ha pagato?" isn't.
  const isOfWord = asked.sentence.phrases.every(({ meanings }) => /^(?:-|ask=when)$/.test(meanings.join(" ")));
  const isLacking = (refersBack(asked.sentence) && !isOfWord) || /^quanto e\b/.test(asked.sentence.plain);
  const isOfOther = inFull.is === "query" ? others.some(({ sentence }) => isNamed(sentence)) : lacking.length > 0;
  const isBetter = inFull.is === "unsure" || (isLacking && isOfOther);
  return isBetter && read(alone).is === "query" ? alone : question;
}

const introduces = (text: string) => introduction.test(text) && !word.test(text);
const isNamed = ({ companies, parties, workers }: Sentence) => companies.length + parties.length + workers.length > 0;
const isMonth = (word: string) => monthNames.includes(word);

/** "La nota di credito", "i corrispettivi", "i fornitori": what a question may speak of. */
function kindsIn({ phrases, words }: Sentence): string[] {
  const kinds = phrases.filter(({ meanings }) => meanings.some((one) => /^(?:kind=|suppliers$)/.test(one)));
  return kinds.map(({ from, to }) => words.slice(from, to).join(" ").replace(/^per /, ""));
}

/** Of what, of whom and of which month a question doesn't say itself that it is. */
function lackingIn(others: readonly Clause[], asked: Sentence, { known, language }: Reader): string[] {
  const trades = language.lexicon.trades.flat();
  return others.flatMap(({ sentence }) => {
    // "Rossi e Bianchi, chi deve di più?"
    const areSome = sentence.companies.length + sentence.parties.length > 1;
    const isOfOne = isNamed(asked) || (!areSome && ofAll.test(asked.plain));
    const words = sentence.plain.split(" ");
    const isName = (word = "") =>
      isNamed(sentence) && (isNameWord(word, known) || [...sentence.workers, ...trades].includes(word));
    const names = words.filter((word, place) => isName(word) || (article.test(word) && isName(words[place + 1])));
    const isOfOthers = kindsIn(asked).length > 0 || sentence.phrases.some(means("except", "closing"));
    const kinds = isOfOthers ? [] : kindsIn(sentence);
    return [...kinds, ...(isOfOne ? [] : names), ...(asked.past ? [] : words.filter(isMonth))];
  });
}
