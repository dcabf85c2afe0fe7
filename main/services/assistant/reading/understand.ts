import { descending } from "../../../../shared/lists";
import type { QueryFilter } from "../query";
import type { Asked, Exchange, Proposal } from "./asked";
import { continued } from "./changes";
import type { Guess } from "./classifier";
import { askSaid, filterOf, isFirm, queryOf } from "./compose";
import { type Guesses, type Language, notInData } from "./lessons";
import type { Said } from "./lexicon";
import type { AskedPeriod } from "./periods";
import { type Known, type Sentence, sentenceOf } from "./sentence";
import { areAlike, isOfDealing, ofThings, type Subject, subjectOf } from "./subjects";
import {
  beginsAsPart,
  isOfSame,
  isShort,
  onlyOf,
  queryIn,
  refersBack,
  spokenOf,
  type Turn,
  thingOf,
  withOldParts,
} from "./thread";
import { clientMark, customerMark, supplierMark } from "./whom";

/** Whoever asks, and what he was taught. */
interface Reader {
  known: Known;
  language: Language;
}

/** Reads what is asked after the questions before it, the oldest first. Two questions in one are two. */
export function understand(question: string, earlier: readonly Exchange[], known: Known, language: Language): Asked[] {
  const reader = { known, language };
  let before: Turn | undefined;
  for (const { question: asked, named } of earlier) {
    before = { ...read(asked, before, reader), named };
  }
  const parts = partsOf(question);
  const turns: Turn[] = [];
  for (const part of parts) turns.push(read(part, turns.at(-1) ?? before, reader));
  const isSeveral = turns.length > 1 && turns.every(({ asked }) => asked.is !== "unsure");
  return isSeveral ? turns.map(({ asked }) => asked) : [read(question, before, reader).asked];
}

/** Whether a question is about somebody or something that it names: a customer, a supplier, a client, a document. */
export function namesSomebody(question: string, known: Known, language: Language): boolean {
  const { parties, companies, documents } = sentenceOf(question, known, language);
  return parties.length + companies.length + documents.length > 0;
}

/** "Quanto ho incassato e quanto ho speso?" */
function partsOf(question: string): string[] {
  const word = "(?:quant[oaie]|qual[ei]?|chi|quando|come|cosa)\\b";
  return question
    .split(new RegExp(`[?;\\n]+\\s*(?=\\S)|(?<=\\b${word}.*),? e (?=${word})`, "iu"))
    .filter((part) => /\w/.test(part));
}

function read(question: string, before: Turn | undefined, reader: Reader): Turn {
  const sentence = sentenceOf(question, reader.known, reader.language, before && { period: timeBefore(before.asked) });
  const text = sentence.words.join(" ");
  return { asked: askedIn(text, sentence, before, reader), text };
}

function timeBefore(asked: Asked): AskedPeriod | undefined {
  const [period] = queryIn(asked)?.time?.periods ?? [];
  return period?.from && period.to ? period : undefined;
}

function askedIn(text: string, sentence: Sentence, before: Turn | undefined, reader: Reader): Asked {
  if (before?.asked.is === "unsure" && /^(?:si|esatto|proprio|quello|ok|certo)\b/.test(sentence.plain)) {
    return before.asked.proposals[0]?.asked ?? before.asked;
  }
  const asked = (before && goOn(text, sentence, before, reader)) ?? whole(text, sentence, before, reader);
  return asked.is === "section" && asked.section !== notDone && isOrder(sentence) ? { ...asked, isOrder: true } : asked;
}

/** A question by itself; whom it doesn't name it may still take from the one before. */
function whole(text: string, sentence: Sentence, before: Turn | undefined, reader: Reader): Asked {
  const { known, language } = reader;
  const guesses = language.guess(text);
  const about = before ? spokenOf(sentence, before) : {};
  const [{ label }] = guesses.subjects as [Guess];
  const read = subjectOf(sentence.words, sentence.signals);
  const likely = guesses.subjects.find((guess) => guess.label === read)?.confidence ?? 0;
  // Between what money is owed and what was paid the words tell better.
  const subject = read && areAlike(read, label as Subject, true) && likely > 0.2 ? read : (label as Subject);
  if (isOfOwnFee(subject, sentence, known)) return { is: "section", section: notInData };
  if (isOrder(sentence) || guesses.isOfData < leastOfData(sentence)) {
    const [section] = guesses.sections;
    if (section!.confidence < sureOfText) {
      return isOrder(sentence) ? { is: "section", section: notDone } : unsure(guesses, sentence, reader);
    }
    return { is: "section", section: section!.label, about: { ...about, ...filterOf(sentence, known, []) } };
  }
  if (label === notInData) return { is: "section", section: notInData };
  const query = queryOf(subject, withSpokenOf(sentence, about, known), known);
  if (about.document) query.only = { ...query.only, document: about.document };
  const [{ confidence }, next] = guesses.subjects as [Guess, Guess];
  const isJudged = query.ask === "whether" || query.ask === "why";
  const isSure =
    (read === subject && (confidence > 0.4 || subject !== label)) ||
    confidence > sure ||
    (!read && next.confidence < 1 - sure) ||
    (read !== undefined && areAlike(read, subject, isJudged));
  const words = leftOver(subject, sentence, language);
  return isSure && words.length === 0
    ? { is: "query", query }
    : { ...unsure(guesses, sentence, reader), understood: query, words };
}

/** Whoever was spoken of is named, too. */
function withSpokenOf(sentence: Sentence, about: QueryFilter, { companies, partiesOf, chosen }: Known): Sentence {
  const isOf = (ids?: string[]) => (one: { id: string }) => ids?.includes(one.id) === true;
  return {
    ...sentence,
    companies: about.company ? companies.filter(isOf(about.company)) : sentence.companies,
    parties: about.party ? partiesOf(chosen).flatMap((list) => list.filter(isOf(about.party))) : sentence.parties,
  };
}

/** "Mandala", "e scrivigli": the verb comes first. */
function isOrder({ phrases, words }: Sentence): boolean {
  const first = words[0] === "e" ? 1 : 0;
  return phrases.some(({ from, meanings }) => from === first && meanings[0]!.value === "order");
}

/** Whatever is to be done, a person does. */
const notDone = "limiti-responsabilita/Che cosa Kelvo non fa";

/** Where the list of words and the examples disagree, nothing else may be as likely. */
const sure = 0.9;
const sureOfText = 0.35;

/** Whoever names his own customers, documents, months or deeds, or asks for the day of a tax, is told so by his data. */
function leastOfData({ parties, companies, documents, signals, past, tense }: Sentence): number {
  const isAsked = signals.has("ask=amount") || signals.has("ask=when") || !signals.has("way");
  const isOfOwn = parties.length + companies.length + documents.length > 0 && isAsked;
  const isOfTaxDay = signals.has("tax") && (signals.has("ask=when") || signals.has("ask=why"));
  const isCounted = (signals.has("ask=amount") || signals.has("ask=number")) && !signals.has("way");
  const isOfPast = isCounted && (past !== undefined || tense === "over");
  return isOfOwn || isOfTaxDay || isOfPast || signals.has("field=account") ? 0.05 : 0.5;
}

/** "Quanto mi deve Beta?": what a client pays to the firm itself isn't in the data of its clients. */
function isOfOwnFee(subject: Subject, { plain, companies, parties }: Sentence, known: Known): boolean {
  const isOfMoney = ["owed-to-us", "received", "result", "sold"].includes(subject);
  return (
    isOfMoney && isFirm(known) && companies.length > 0 && parties.length === 0 && /\b(?:mi|ci|mia|nostra)\b/.test(plain)
  );
}

/** Words that mean something, and nothing here: other questions use them. */
function leftOver(subject: Subject, { words, phrases, things }: Sentence, { isUsedFor }: Language): string[] {
  const isThing = ({ meanings }: Said) => meanings[0]!.part === "matter";
  return words.filter((word, place) => {
    const said = phrases.filter(({ from, to }) => place >= from && place < to);
    if (said.some(({ meanings }) => meanings[0]!.value === "except")) return true;
    if (said.length > 0) return said.every(isThing) && !ofThings.has(subject);
    if (things.includes(word)) return !ofThings.has(subject);
    if (/^x(?:cliente|fornitore|azienda)$/.test(words[place + 1] ?? "")) return false;
    return word.length > 2 && /^(?!x[a-z]{4})[a-z]/.test(word) && !isUsedFor(word, subject);
  });
}

// What may be meant

const likely = 0.1;

function unsure(guesses: Guesses, sentence: Sentence, reader: Reader): Asked & { is: "unsure" } {
  const { isOfData, subjects, sections } = guesses;
  const ofData = subjects.map(({ label, confidence }) => ({ label, confidence: confidence * isOfData }));
  const ofTexts = sections.map(({ label, confidence }) => ({ label, confidence: confidence * (1 - isOfData) }));
  const proposals = [...ofData, ...ofTexts]
    .filter(({ confidence }) => confidence > likely)
    .sort((one, other) => other.confidence - one.confidence)
    .slice(0, 3)
    .flatMap(({ label }) => proposalOf(label, sentence, reader) ?? []);
  return { is: "unsure", words: [], proposals };
}

/** The first example that names as many people as the question does, with their names. */
function proposalOf(about: string, sentence: Sentence, { known, language }: Reader): Proposal | undefined {
  const examples = language.examplesOf(about);
  const marks = [customerMark, supplierMark, clientMark].map((mark) => sentence.words.includes(mark));
  const names = [/\b(?:Rossi|Bianchi)\b/, /\bEnel\b/, /\bBeta\b/];
  const [party] = sentence.parties;
  const [company] = sentence.companies;
  const typed = [party?.denominazione, party?.denominazione, company?.ragioneSociale];
  const isAlike = (example: string) => names.every((name, place) => name.test(example) === marks[place]);
  const isOfNobody = (example: string) => !names.some((name) => name.test(example));
  const example = examples.find(isAlike) ?? examples.find(isOfNobody);
  if (!example) return undefined;
  const question = names.reduce((said, name, place) => said.replace(name, typed[place] ?? "$&"), example);
  const isOfData = !about.includes("/");
  const asked: Asked = isOfData
    ? { is: "query", query: queryOf(about as Subject, sentenceOf(question, known, language), known) }
    : { is: "section", section: about };
  return { question, asked };
}

// Questions that go on

const ofPeople = new Set(["clients", "suppliers", "firm-clients", "open", "late"]);

/** What a question is about by its own words; "e a Enel?" and "e i fornitori?" name somebody and no rows. */
function ownSubject({ words, signals, plain }: Sentence): Subject | undefined {
  const own = subjectOf(
    words.filter((word) => !word.startsWith("x")),
    new Map([...signals].filter(([name]) => !ofPeople.has(name))),
  );
  // Neither says "è da pagare?" what is, nor "e quando scade la prossima?".
  const isOfState = own !== undefined && isOfDealing(own) && /^(?:e|sono) (?:da|gia|[a-z]+[aiu]t[oaie])\b/.test(plain);
  return isOfState || (own === "due" && !signals.has("deadline")) ? undefined : own;
}

function goOn(text: string, sentence: Sentence, before: Turn, reader: Reader): Asked | undefined {
  const { known } = reader;
  const { signals } = sentence;
  const own = ownSubject(sentence);
  const isDealing = own !== undefined && isOfDealing(own);
  // "L'ha pagata?" is asked of the invoice, and "quanto mi ha pagato?" is not.
  const isOfThat = isOfSame(sentence) || (isDealing && refersBack(sentence));
  const isPart = isOfThat || beginsAsPart(sentence) || (!own && isShort(sentence));
  const query = queryIn(before.asked);
  if (!query) {
    return isPart || refersBack(sentence) ? textOn(before.text, text, sentence, before, reader) : undefined;
  }
  const asksWay = signals.has("way") || isOrder(sentence);
  if (!isPart && !(refersBack(sentence) && asksWay)) return undefined;
  const way = asksWay ? textOn(thingOf(query), text, sentence, before, reader) : undefined;
  if (way) return way;
  const about = spokenOf(sentence, before);
  const other = own && !(isDealing && isOfThat) ? queryOf(own, withSpokenOf(sentence, about, known), known) : query;
  const isOfOther = other.rows.join() !== query.rows.join() || other.state !== query.state;
  const only = { ...about, ...other.only };
  const next = isOfOther
    ? withOldParts({ ...other, only }, query)
    : continued(query, { sentence, known, named: before.named });
  return next && { is: "query", query: next };
}

/** A text on what was spoken of, unless the question is one for the data. */
function textOn(spokenOf: string, text: string, sentence: Sentence, before: Turn, reader: Reader): Asked | undefined {
  const [alone, spoken, together] = [text, spokenOf, `${spokenOf} ${text}`].map(reader.language.guess) as Guesses[];
  const isAfterText = queryIn(before.asked) === undefined;
  const isTiny = isAfterText && sentence.words.length <= 3;
  if ((alone!.isOfData + together!.isOfData) / 2 >= 0.5 && !isTiny) return undefined;
  const about = { ...onlyOf(before.asked), ...filterOf(sentence, reader.known, []) };
  // "Deve mettere il bollo?" says by itself what it is about.
  const [own] = alone!.sections;
  if (own!.confidence > 0.7 && sentence.words.length > 3 && !refersBack(sentence) && !beginsAsPart(sentence)) {
    return { is: "section", section: own!.label, about };
  }
  // What a text was about counts as much as what is asked of it; by when and how much is told by the law.
  const isOfRule = isAfterText && askSaid(sentence) !== undefined;
  const fits = new Map(spoken!.sections.map(({ label, confidence }) => [label, isAfterText ? confidence + 0.01 : 1]));
  const fitOf = ({ label, confidence }: Guess) =>
    confidence * fits.get(label)! * (isOfRule && !label.startsWith("legge") ? 0.03 : 1);
  const [best] = together!.sections.toSorted(descending(fitOf));
  const isLikely = isAfterText || best!.confidence > sureOfText;
  return isLikely ? { is: "section", section: best!.label, about, spokenOf } : undefined;
}
