import { flatRateLimit, isFlatRate } from "../../../../shared/companies";
import type { LedgerAccount } from "../../../../shared/contracts";
import { todayUtc } from "../../../../shared/dates";
import { findAccounts } from "./accounts";
import { asksForWay, asksWhere, withoutWhere } from "./asking";
import type { Guess } from "./classifier";
import { asksHowTheyDo, clientMark } from "./clients";
import { balanceOf, dealingOf, isDealing, saysDealing } from "./dealings";
import { entryOf, refusedOrUnsent } from "./entries";
import { certain, dealing, type Language, language, likely, sure, ways } from "./lessons";
import type { Question } from "./question";
import { ofOneOrOther } from "./references";
import { speaksOfVat } from "./taxes";
import { isShortOf } from "./thread/sums";
import type { KnownNames } from "./whom";
import { marks, meaningOf } from "./words";

// What a question is likely about: what the examples tell, held against what its words say.

export interface Clues extends Question {
  guesses: Guess[];
  best?: Guess;
  next?: Guess;
  /** Of the best guess, together with another that is told alike. */
  confidence: number;
  /** Who pays whom, and whether it is done, tells more than the likeness to examples. */
  isSaid: boolean;
  /** What is told by the month is money. */
  isOfMonth: boolean;
  isOfBestTime: boolean;
  /** What falls due is told by either of two topics. */
  isOfDue: boolean;
  isOfMoney: boolean;
  balance: ReturnType<typeof balanceOf>;
  /** Costs and revenues that are named. */
  things: LedgerAccount[];
  isCost: boolean;
  /** A plumber sells "manutenzioni", for which others have an account of costs. */
  isSold: boolean;
}

export function cluesOf(question: Question, names: KnownNames): Clues {
  const { marked, words, conditions, named } = question;
  const guesses = guessesOf(question);
  const [best, next] = guesses;
  const things = findAccounts(words, names.accounts);
  const isCost = things.length > 0 && things.every(({ nature }) => nature === "costo");
  const isToldAlike = best && next && areToldAlike(best.topic, next.topic, isCost);
  const isOfMoney =
    best !== undefined && (best.topic === dealing || best.topic === "result" || best.topic === "ranking");
  return {
    ...question,
    guesses,
    best,
    next,
    confidence: (best?.confidence ?? 0) + (isToldAlike ? next.confidence : 0),
    isSaid: saysDealing(marked) || ofSales.test(marked),
    isOfMonth: conditions.each !== undefined && conditions.each !== "document",
    isOfBestTime: conditions.each === "most" || conditions.each === "least",
    isOfDue: best?.topic === "deadlines" && next?.topic === dealing && dealingOf(marked) === "due",
    isOfMoney,
    balance: isOfMoney && named.parties.length === 0 ? balanceOf(marked) : undefined,
    things,
    isCost,
    isSold: isCost && ofSales.test(marked) && !ofFuel.test(marked) && !/\bconsum/.test(marked),
  };
}

function guessesOf(question: Question): Guess[] {
  const guesses = likeliest(question);
  // What is still to be sent tells of what was refused, too.
  if (refusedOrUnsent.test(question.marked) && guesses.some(({ topic }) => topic === "unsent"))
    return [{ topic: "unsent", confidence: 1 }];
  const [best, ...others] = guesses;
  if (best?.topic !== "vat" || speaksOfVat.test(question.plain)) return guesses;
  return others.map(({ topic, confidence }) => ({ topic, confidence: confidence / (1 - best.confidence) }));
}

function likeliest({ marked, words, spoken }: Question): Guess[] {
  const { vocabulary, classify } = language.value;
  if (asksHowTheyDo(marked)) return [{ topic: "party", confidence: 1 }];
  // What holds no word that means something is about nothing.
  const isAboutSomething = words.some(
    (word) => (marks.test(word) && word !== clientMark) || (vocabulary.has(word) && meaningOf(word)),
  );
  const isForWay = asksForWay(spoken);
  const guesses = isAboutSomething ? (isForWay ? ways.value : classify)(marked) : [];
  const surest = guesses[0]?.confidence ?? 0;
  // "Dove vedo i miei debiti" asks for the figure as well.
  const figures = isForWay && surest < sure && asksWhere(marked) ? classify(withoutWhere(marked)) : [];
  return (figures[0]?.confidence ?? 0) > surest ? figures : guesses;
}

/** What is sold is told by either of two, and so is what something costs. */
export function toldAlike(isCost: boolean): ReadonlySet<string> {
  return new Set([dealing, "ranking", ...(isCost ? ["result"] : [])]);
}

function areToldAlike(one: string, other: string, isCost: boolean): boolean {
  return [toldAlike(isCost), new Set(["vat", "vat-rates"]), new Set(["requests", "missing-documents"])].some(
    (alike) => alike.has(one) && alike.has(other),
  );
}

/** The entry that is asked for, as far as the guesses and the words tell. */
export function likelyEntry(clues: Clues, names: KnownNames): string | undefined {
  const { marked, named, time, balance } = clues;
  if (balance) return balance;
  if (isOfLimit(clues, names)) return "flat-rate";
  const guess = guessedEntry(clues);
  if (isOfSales(clues, guess)) return /\bincass/.test(marked) ? "collected" : "sales";
  if (isOnlyGuessed(clues, guess) || isOfOther(clues, guess)) return undefined;
  if (guess !== "company") return guess;
  // "Rossi com'e messo?" asks for him, not for the own company, "va meglio dell'anno scorso?" for what it earned.
  return named.parties.length > 0 ? "party" : time?.comparedWith ? "result" : guess;
}

function guessedEntry({ marked, named, best, confidence, ...clues }: Clues): string | undefined {
  // "Lavoro di piu con Rossi o con Bianchi?" holds the two against each other.
  const isBetween =
    named.parties.length > 1 && ofOneOrOther.test(marked) && (best?.topic === "ranking" || best?.topic === dealing);
  if (isBetween) return dealingOf(marked);
  const isLikely =
    (best?.topic === dealing && (clues.isSaid || /\b(?:compr|acquist)at/.test(marked))) ||
    (clues.isOfMonth && toldByMonth.has(best?.topic ?? ""));
  const least = clues.isOfBestTime && best?.topic === dealing ? 0 : isLikely ? likely : certain;
  return best && (confidence >= least || clues.isOfDue) ? entryOf(best.topic, marked) : undefined;
}

/** Whoever is under the flat rate has its limit in mind, which goes by what came in. */
function isOfLimit({ marked, conditions, named }: Clues, { companies }: KnownNames): boolean {
  return (
    conditions.amount?.to === flatRateLimit &&
    (isShortOf.test(marked) || /\b(?:rispetto|vicin|lontan)/.test(marked)) &&
    (named.companies.length > 0 ? named.companies : companies).every((one) => isFlatRate(one, todayUtc()))
  );
}

/** "Quanto mi manca per arrivare a 80.000?", "il mio mese record" */
function isOfSales({ marked, named, best, isOfBestTime }: Clues, guess: string | undefined): boolean {
  const isOfWhom = best?.topic === "ranking" && /\b(?:chi|client|fornitor|xcliente|xfornitore)/.test(marked);
  return (
    (isOfBestTime && best !== undefined && !isOfWhom && (guess === undefined || !toldByMonth.has(best.topic))) ||
    (isShortOf.test(marked) && best?.topic === dealing && named.parties.length === 0)
  );
}

/** What says nothing of money is taken for sales only where that is certain. */
function isOnlyGuessed({ marked, best, isSaid, isOfMonth }: Clues, guess: string | undefined): boolean {
  return (
    guess === "sales" &&
    best!.confidence < sure &&
    !isSaid &&
    !isOfMonth &&
    !/\bfattur|\blavor|\b(?:cresciut|calat)/.test(marked)
  );
}

/** "Chi e piu incasinato" compares something else than what is sold, and who doesn't buy any more isn't told. */
function isOfOther({ marked, isOfFirm }: Clues, guess: string | undefined): boolean {
  return (
    (guess === "ranking" && unknownMeasure(marked, language.value.vocabulary)) ||
    /\bsenza (?:la |una )?(?:data di )?scadenza\b/.test(marked) ||
    (!isOfFirm && (guess === "ranking" || isDealing(guess ?? "")) && whoDoesNot.test(marked))
  );
}

/** "Quanto gasolio ho fatto?" */
const ofFuel =
  /\bfatto\b.*\b(?:gasolio|benzina|diesel|carburante)\b|\b(?:gasolio|benzina|diesel|carburante)\b.*\bfatto\b/;

const ofSales = /\b(ho fatto|abbiamo fatto|fatturat|vend[ou]|vendit|incass|client|xcliente|emess)/;

/** What has a best and a worst month. */
const toldByMonth = new Set([dealing, "result", "vat", "in-and-out", "f24", "receipts"]);

/** Whether it is asked who is more of something that no question is known for. */
function unknownMeasure(marked: string, vocabulary: Language["vocabulary"]): boolean {
  const measure = /\b(?:piu|meno) ([a-z]{4,})\b/.exec(marked)?.[1];
  return (
    measure !== undefined && !vocabulary.has(measure) && !meaningOf(measure)?.startsWith("=") && !marks.test(measure)
  );
}

/** "Quali fornitori non hanno mandato fattura?", "chi non compra piu?", "clienti che non ho ancora fatturato" */
const whoDoesNot =
  /\b(?:chi|client\w+|fornitor\w+)\b.*\bnon (?:(?:mi|ci|gli) )?(?:\w+[aeo] piu\b|(?:ho|abbiamo|ha|hanno)(?: (?:ancora|mai|piu))* (?:fatturat|comprat|acquistat|ordinat|vendut|lavorat|(?:mandat|inviat|fatt|emess)\w (?:\w+ )?fattur))/;
