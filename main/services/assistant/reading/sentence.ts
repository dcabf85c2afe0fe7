import type { Company, Counterparty } from "../../../../shared/contracts";
import type { Language } from "./lessons";
import { inUsualWords, phrasesIn, type Said } from "./lexicon";
import { isNameWord } from "./names";
import { type Numbers, readNumbers } from "./numbers";
import type { AskedPeriod } from "./periods";
import { type Signals, signalsOf } from "./subjects";
import { inPresent, type Tense, tenseOf } from "./tense";
import { type AskedTime, readTime } from "./times";
import { type KnownNames, namesFor, nameThem } from "./whom";
import { plainText, spellOut, withoutGreeting } from "./words";

// What a question says of whom, when and how much. What is read has its mark in the text.

export interface Known extends KnownNames {
  /** The ids of the documents with a number, the newest first. */
  documentsCalled: (number: string) => string[];
}

export interface Sentence extends Omit<Numbers, "rest"> {
  /** In small letters, without accents. */
  plain: string;
  /** With marks for names, times and numbers. */
  words: readonly string[];
  phrases: readonly Said[];
  signals: Signals;
  /** Nouns that no question on the data has: what it is about. */
  things: readonly string[];
  /** "È più alta?": without its accent it would be an "and". */
  saysIs: boolean;
  companies: Company[];
  parties: Counterparty[];
  tense: Tense | undefined;
  /** The last time called so, as what has happened has it. */
  past?: AskedTime;
  /** The next one, as what falls due has it. */
  due?: AskedTime;
}

const beforeNoun =
  /^(?:d|di|del|dello|della|dell|dei|degli|delle|per|in|il|lo|la|l|i|gli|le|un|una|con|da|dal|dalla|dall|a|al|alla|all|spese|costi|acquisti|vendite|fatture)$/;

const participle = "(?=(?:gia |mai |ancora )?[a-z]+(?:[aiu]t|tt|es|rs)[oaie]\\b)";
/** How people type verbs without their "h" and apostrophes. */
const typedVerbs: [RegExp, string][] = [
  [new RegExp(`(?<=^|\\b(?:quant\\w|quando|cosa|che|chi|non|gia|se|perche) )o ${participle}`, "g"), "ho "],
  [new RegExp(`(?<=\\b(?:mi|ci|gli|le|non|chi|gia|l|quanto|quando|x\\w+) )a ${participle}`, "g"), "ha "],
  [/\blo (?=[a-z]+[aiu]t[ae]\b)/g, "l ho "],
  [/\bm (?=ha\b|hanno\b)/g, "mi "],
  [/\bce\b(?! (?:l|n|li|le|la|lo)\b)/g, "c e"],
];

/** "Cosa vuole la Paola?" asks for what the firm wants, "Carlo ha mandato l'estratto conto?" after Carlo's company. */
function withoutFirstNames(text: string, { advisers = [], people = [] }: Known, isName: (word: string) => boolean) {
  const called = [
    ...advisers.map((name) => [name, "commercialista"] as const),
    ...people.map(({ name, company }) => [name, plainText(company.ragioneSociale)] as const),
  ];
  return called
    .filter(([name]) => !isName(name))
    .reduce((said, [name, meant]) => said.replace(new RegExp(`\\b(?<!\\bsan )${name}\\b`, "g"), meant), text);
}

function isOfMatter(word: string, { lexicon }: Language): boolean {
  return phrasesIn([word], lexicon).some(({ meanings }) => meanings[0]!.part === "matter");
}

/** The words of a trade: "scuola", "istituto", "liceo". */
function tradesLike(word: string, { lexicon }: Language): string[] {
  const trades = phrasesIn([word], lexicon).filter(({ meanings }) => meanings[1]?.value === "trade");
  return trades.flatMap(({ meanings }) => meanings[0]!.value.split(", "));
}

/** The question before, and the time that it was about. */
interface Before {
  period?: AskedPeriod;
}

export function sentenceOf(question: string, known: Known, language: Language, before?: Before): Sentence {
  const said = withoutGreeting(question);
  const usual = inUsualWords(plainText(said), language.lexicon);
  const written = typedVerbs.reduce((text, [form, verb]) => text.replace(form, verb), usual);
  const { companies, parties } = namesFor(known);
  const isName = (word: string) => isNameWord(word, companies) || isNameWord(word, parties);
  const typed = withoutFirstNames(written, known, isName);
  const plain = inPresent(spellOut(typed, language.vocabulary, isName));
  const tense = tenseOf(typed);
  const { rest, ...numbers } = readNumbers(plain);
  const past = readTime(rest, "last", before?.period);
  const due = readTime(rest, tense === "ahead" ? "ahead" : tense === "over" ? "last" : "next", before?.period);
  const named = nameThem(past.rest.split(" "), known, {
    vocabulary: language.vocabulary,
    capitals: new Set([...said.matchAll(/(?<=[\p{L}\d,] )\p{Lu}\p{Ll}+/gu)].map(([word]) => plainText(word))),
    isThing: (word) => tradesLike(word, language).length === 0 && isOfMatter(word, language),
    alike: (word) => tradesLike(word, language),
    isReply: before !== undefined,
  });
  const phrases = phrasesIn(named.words, language.lexicon);
  const isRead = (place: number) => phrases.some(({ from, to }) => place >= from && place < to);
  return {
    ...numbers,
    plain,
    words: named.words,
    phrases,
    signals: signalsOf(phrases),
    things: named.words.filter(
      (word, place) =>
        word.length > 2 &&
        /^(?!x[a-z]{4})[a-z]+$/.test(word) &&
        !isRead(place) &&
        language.isUsedFor(word, "") === undefined &&
        beforeNoun.test(named.words[place - 1] ?? "") &&
        // "La scuola Manzoni" is named.
        !/^x(?:cliente|fornitore|azienda)$/.test(named.words[place + 1] ?? ""),
    ),
    saysIs: /(?:^|\s)(?:è|e')(?=\s)/i.test(said),
    companies: named.companies,
    parties: named.parties,
    tense,
    past: past.time,
    due: due.time,
  };
}
