import type { Company, Counterparty, InvoiceCycle } from "../../../../shared/contracts";
import { todayUtc } from "../../../../shared/dates";
import { descending } from "../../../../shared/lists";
import { stemOf } from "../executor/matching";
import type { Named, Query } from "../query";
import type { Language, Words } from "./language";
import { asMan, phrasesIn, type Said } from "./lexicon";
import { article, isMark, isNameWord, isStandIn, type KnownNames, whomIn, withArticle, withNamesKept } from "./names";
import { type Numbers, readNumbers } from "./numbers";
import type { AskedPeriod } from "./periods";
import { type AskedTime, isOver, readTime } from "./times";
import { plainText, spellOut, withoutGreeting, withWholeVerbs } from "./words";

// What a question says of whom, when and how much. What is read has its mark in the text.

export interface Known extends KnownNames {
  /** The ids of the documents with a number or an amount, the newest first. Whoever is named has to do with them. */
  documentsCalled: (name: string | number, whose: Pick<Sentence, "companies" | "parties">) => string[];
  /** Whether there is nothing of what a query asks for. */
  hasNothing?: (query: Query) => boolean;
  /** Whom and what the answer to a query names. */
  namedOf?: (query: Query) => Named;
}

export interface Sentence extends Omit<Numbers, "rest"> {
  /** As it was written, without a greeting. */
  said: string;
  /** In small letters, without accents. */
  plain: string;
  /** With marks for names, times and numbers. */
  words: readonly string[];
  phrases: readonly Said[];
  /** Words that stand in what was bought, and in what was sold. */
  bought: ReadonlySet<string>;
  sold: ReadonlySet<string>;
  /** Names of those who are paid wages. */
  workers: readonly string[];
  /** The words by which it names a paper that the firm has asked for. */
  paper?: string;
  /** Words that are written like a name. */
  capitals: ReadonlySet<string>;
  /** "È": without its accent it would be an "and". */
  saysIs: boolean;
  companies: Company[];
  strangers: string[];
  /** Each with all his records: one may be customer and supplier. */
  parties: Counterparty[][];
  /** The last time called so, as what has happened has it. */
  past?: AskedTime;
  /** The next one, as what falls due has it. */
  due?: AskedTime;
}

/** Whoever works for several companies and asks about none of them alone. */
export function isFirm({ companies, chosen }: Known): boolean {
  return companies.length > 1 && !chosen;
}

export function sentenceOf(question: string, known: Known, language: Words, before?: AskedPeriod): Sentence {
  const { lexicon, isListed, vocabulary } = language;
  const isName = (word: string) =>
    isNameWord(word, known) ||
    known.isTraded?.(word, "passiva") ||
    known.isTraded?.(word, "attiva") ||
    known.isWorker?.(word) ||
    known.isPlace?.(word) ||
    lexicon.tradesmen.has(asMan(word)) ||
    false;
  const said = withoutGreeting(withWholeVerbs(question, { vocabulary, isName }));
  const isLikeKnown = (word: string) =>
    isListed(word) || lexicon.beginnings.some((beginning) => beginning.length > 3 && word.startsWith(beginning));
  const plain = spellOut(plainText(said), {
    ...{ vocabulary, isName, isLikeKnown },
    ...{ beginnings: lexicon.beginnings, goods: known.goods },
  });
  const { rest: spelt, ...numbers } = readNumbers(plain);
  const rest = withNamesKept(spelt, known);
  const named = [...said.matchAll(/(?<=[\p{L}\d,][ '’])\p{Lu}\p{Ll}+/gu), ...said.matchAll(afterTitle)];
  const capitals = new Set(named.map(([word]) => plainText(word)));
  const past = readTime(rest, "last", before);
  // "E di tasse quanto pago a dicembre?" after last year is asked of the one to come.
  const due = isOver(plain) ? past : readTime(rest, "next", before && before.to >= todayUtc() ? before : undefined);
  const whom = whomIn(past.rest.replace(/\b_/g, "").split(" "), known, language, capitals);
  const traded = (cycle: InvoiceCycle) =>
    new Set(whom.words.filter((word) => !isListed(word) && known.isTraded?.(word, cycle)));
  const workers = whom.words.filter((word) => !isListed(word) && known.isWorker?.(word));
  const { amount } = numbers;
  const isOfSum = amount !== undefined && namedBySum.test(whom.words.join(" ")) && !ofTax.test(plain);
  const ofSum = isOfSum ? known.documentsCalled(amount, whom) : [];
  return {
    ...numbers,
    ...(ofSum.length > 0 && { documents: ofSum, amount: undefined }),
    ...whom,
    said,
    plain,
    phrases: phrasesIn(whom.words, lexicon),
    bought: traded("passiva"),
    sold: traded("attiva"),
    workers,
    capitals,
    paper: paperIn(whom.words, known, language),
    saysIs: /(?:^|\s)(?:è|e')(?=\s)/i.test(said),
    past: past.time,
    // "E il secondo?" after a quarter that is over has no next one.
    due: due.time ?? past.time,
  };
}

/** "La sig.ra rosso" and "la conti" are called so, without a capital, too. */
const afterTitle =
  /(?<=(?<!\p{L})(?:signor[ae]?|sig(?:\.? ?ra)?|dott\p{L}*|avv|ing|geom|arch)\.? )\p{L}+|(?<=(?<!\p{L})la )(?!\p{L}*[ie]si(?!\p{L}))\p{L}{3,}i(?!\p{L})/giu;

const isOfAnyPaper = /^(?:fattur|document|client|mes[ei]\b)/;

/**
 * "La ricevuta INPS l'ha mandata?" Two words of its title tell which paper is meant, one of them what it is about; a word
 * that means nothing else does alone.
 */
function paperIn(
  words: readonly string[],
  { papers = [] }: Known,
  { isListed }: Pick<Language, "isListed">,
): string | undefined {
  const said = new Set(words.filter((word) => word.length > 3).map(stemOf));
  const named = papers.map((title) =>
    plainText(title)
      .split(/[ ']/)
      .filter((word) => said.has(stemOf(word))),
  );
  const [best] = named
    .filter((own) => own.some((word) => !(own.length > 1 ? isOfAnyPaper.test(word) : isListed(word))))
    .sort(descending(({ length }) => length));
  return best?.join(" ");
}

/** "La fattura di Rossi da 610 euro", "mi ha pagato i 610 euro?" */
const namedBySum =
  /\b(?:fattur[ae]|parcell[ae]|bollett[ae]|quell[ae])(?: (?:d\w+|x\w+|la|l))* xsomma\b|\b(?:i|gli) xsomma\b/;

const ofTax = /\b(?:iva|ritenut\w+|tass[ae]|f24)\b/;

/** "Quanto prosecco abbiamo venduto?" */
const isCounted = /^quanto \w+(?: \w+){0,2} (?:ho|abbiamo|ha|hanno)\b/;

const beforeThing = /^(?:d|di|del|dello|della|dell|dei|degli|delle|dalle|in|per|quant[aie]|co(?:l|i|gli|lle|lla))$/;

/** "Passiamo a Zanella", "devo preoccuparmi": a verb that no list knows isn't what is asked for. */
const verb = /(?:iamo|[aei]rei|[aei]r(?:e|l[oaie]|mi|ci|gli|ne))$/;

/** "L'arrotino ha pagato?" is asked of somebody, and nobody knows of whom. */
const ofPayer = /^(?:(?:mi|ci|non|gli|l) )*(?:ha|hanno|paga(?:no)?|dev(?:e|ono))\b/;

/** Words that no list knows. After a "di" they are what it is about: "quanto ho speso di siringhe?" */
export function unknownWords({
  words,
  phrases,
  parties,
  saysIs,
  bought,
  sold,
  workers,
}: Sentence): { word: string; place: number; isThing: boolean }[] {
  let isAfterThing = phrases.some(({ meaning }) => meaning === "matter");
  return words.flatMap((word, place) => {
    if (phrases.some(({ from, to }) => place >= from && place < to)) return [];
    // "Il teatro dei Pupi", but not "la manutenzione di Rossi" where that was sold or bought
    const before = words[place - 1] ?? "";
    const isOfName = article.test(before) && /^d\w{0,4}$/.test(words[place + 1] ?? "") && isMark(words[place + 2]);
    const isCalled = isMark(words[place + 1]) || (isOfName && !sold.has(word));
    // "Ho i soldi per farlo?"
    if (word.length < 3 || isStandIn(word) || /\d|[aei]r(?:l[oaie]|(?<!\bcar)ne)$/.test(word) || isCalled) return [];
    // "Viti e colla"
    const isThing =
      beforeThing.test(before) ||
      isCounted.test(words.slice(place - 1).join(" ")) ||
      bought.has(word) ||
      workers.includes(word) ||
      // "La poltrona restaurata"
      (bought.has(before) && /[aiu]t[aeio]$/.test(word)) ||
      sold.has(word) ||
      ((article.test(before) || /^ultim/.test(before)) &&
        (parties.length > 0 || !ofPayer.test(words.slice(place + 1).join(" ")))) ||
      (isAfterThing && !saysIs && /^[eo]$/.test(before)) ||
      // "E insegne?", "e la potatura?"
      (words[0] === "e" && words.length === 2);
    // "Dal falconiere" is no verb.
    if (!isThing && verb.test(word) && !withArticle.test(before) && !/^cost/.test(before)) return [];
    isAfterThing ||= isThing;
    return [{ word, place, isThing }];
  });
}
