import { descending } from "../../../../shared/lists";
import type { Kind, Query } from "../query";
import type { Asked } from "./asked";
import { type Composed, composed, latePayment } from "./compose";
import { means } from "./dealing";
import { type Language, notInData, type TextGuess } from "./lessons";
import { phrasesIn } from "./lexicon";
import { customerMark, isMark, isStandIn, supplierMark } from "./names";
import { isBareWhy } from "./reasons";
import type { Signs } from "./rows";
import { type Known, type Sentence, unknownWords } from "./sentence";
import { isFirm, signsOf } from "./signs";
import { hasAny, isToBeSent, spokenIn, type Turn } from "./thread";

// Whether a question asks for a figure or for a text, and for which one.

/** What a reading rests on: who is known, and the words. */
export interface Reader {
  known: Known;
  language: Language;
}

/** Texts are asked for whoever it is about. */
function withoutMarks(words: readonly string[], workers: readonly string[] = []): string {
  const usual: Record<string, string> = { [customerMark]: "cliente", [supplierMark]: "fornitore", xtempo: "mese" };
  const named = (word: string) => (workers.includes(word) ? "dipendente" : isStandIn(word) ? [] : word);
  return words.flatMap((word) => usual[word] ?? named(word)).join(" ");
}

/** The words that bring something new, and aren't only said around a question. */
function tellingIn({ words, phrases }: Sentence, ...known: string[]): string[] {
  const isSaidAround = means("how", ...["-", "me", "to-me", "them", "owe", "not", "if"], ...known);
  const isAside = (place: number) => phrases.some((one) => place >= one.from && place < one.to && isSaidAround(one));
  return words.filter((word, place) => !isAside(place) && !isStandIn(word));
}

const isOfApplication = ({ label }: TextGuess) => !/^(?:legge|limiti)/.test(label);

/** Each text once, the surest first. */
function surest(guesses: readonly TextGuess[]): TextGuess[] {
  const sorted = guesses.toSorted(descending(({ sureness }) => sureness));
  return sorted.filter(({ label }, place) => sorted.findIndex((one) => one.label === label) === place);
}

/** The texts that may be meant, the surest first; after another question they have to fit what was spoken of. */
function textsOf(sentence: Sentence, before: Turn | undefined, language: Language): TextGuess[] {
  const { textsFor } = language;
  const text = withoutMarks(sentence.words, sentence.workers);
  // "Il comune mi paga senza IVA": what somebody is may say more than that he is a customer.
  const alone = surest([...textsFor(text), ...textsFor(sentence.plain)]);
  if (!before) return alone;
  // "Come la mando?" is told by a way in the application, "entro quando la devo mandare?" by the law.
  const isOfWay = /^(?:e )?(?:come|dove)\b/.test(sentence.plain);
  const together = textsFor(`${withoutMarks(spokenIn(before).split(" "))} ${text}`);
  // What isn't sure by itself must fit what was spoken of.
  const found = surest([...alone, ...together]).map((one) => {
    const [own = 0, both = 0] = [alone, together].map((all) => all.find(({ label }) => label === one.label)?.sureness);
    return {
      ...one,
      sureness: sentence.words.length > 5 && own > 0.9 ? own : Math.max(both, 0.55 * own + 0.45 * both),
    };
  });
  if (before.asked.is === "section") {
    const { section: label } = before.asked;
    // "E come si fa?" after a rule asks for the way in the application.
    const way = isOfWay && label.startsWith("legge") && tellingIn(sentence).length === 0;
    if (way) return together.filter(isOfApplication).map((one) => ({ ...one, sureness: one.known }));
    // What is new decides: the text that was told has a line on it, or another one is meant.
    const share = ofItself.test(sentence.plain)
      ? 1
      : Math.max(...[text, sentence.plain].map((one) => language.shareTold(label, one)));
    const own = alone.find((one) => one.label === label)?.sureness ?? 0;
    const told = { label, confidence: share, known: 1, sureness: Math.max(0.85 * share, own), ofFile: 0.9, isText: 1 };
    return surest([told, ...found.filter((one) => one.label !== label)]);
  }
  return surest(found);
}

const ofData = "how first late party company document field others".split(" ");

/** "A che punto sono?", "quanto mi costa?", "vale anche per me?", "posso farlo anche dopo?", "tutto?" as the list writes it */
const ofItself =
  /\ba (?:che punto|quanto) (?:sono|siamo|sto|stiamo)$|^(?:e )?(?:io|noi|ha pagato tutto|fino a quanto|quanto (?:mi |ci )?costa|vale anche per \w+|(?:posso|si puo) farlo(?: \w+){0,2})$/;

/** "L'IVA chi la versa?", "metà e metà?": after a text that has all words of it, a question that asks for no figure is asked of that. */
export function staysWithText(sentence: Sentence, signs: Signs, before: Turn, language: Language): boolean {
  const { plain, past, words } = sentence;
  if (before.asked.is !== "section" || past || words.length > 9 || hasAny(signs, ...ofData)) return false;
  if (ofItself.test(plain)) return true;
  // "La ritenuta l'abbiamo versata?"
  if (signs.has("moved") && !signs.has("if")) return false;
  // "Chi mi deve dei soldi?", "quando pago l'IVA?", "abbiamo IVA da versare?", "quanta?"
  const isOfOwn = signs.has("tax") ? hasAny(signs, "firm", "ask=when") : signs.has("per");
  if (
    isOfOwn ||
    /\bda \w+[aei]re\b|\b(?:ci sono|c e|ne (?:ho|ha|abbiamo))\b|\bquant(?!\w (?:giorni|tempo))/.test(plain)
  )
    return false;
  return language.shareTold(before.asked.section, tellingIn(sentence, "give", "get").join(" ")) >= 0.5;
}

/** "E se me lo dimentico?", "che multa rischio?": what follows is asked of the very thing that was spoken of. */
export function outcomeAfter(
  sentence: Sentence,
  signs: Signs,
  before: Turn,
  { textsFor, shareTold, outcomes }: Language,
): string | undefined {
  if (isOfRemedy(sentence, before)) return remedyFor(before, textsFor);
  // "Come mai?" after a text is asked of that.
  if (before.asked.is === "section" && isBareWhy(sentence)) return before.asked.section;
  const { words, plain } = sentence;
  const isOfOther = hasAny(
    signs,
    ..."tax invoice kind law limit clients matter party document credits debts".split(" "),
  );
  // "Quanta IVA devo versare?" - "e se pago domani?" is told by the data.
  const isOfDay = before.asked.is !== "section" && signs.has("paying") && latePayment(sentence).paidOn;
  if (isOfOther || isOfDay || words.length > 8) return undefined;
  const figures = before.asked.is === "section" ? before.figures : before;
  if (figures && signs.has("term") && isToBeSent(figures))
    return textsFor(`${spokenIn(figures)} entro quando la devo mandare`)[0]?.label;
  const isAfterText = before.asked.is === "section";
  const told = new Set(outcomes.values());
  // What a late tax costs today is told by the data.
  const isOfFine = isAfterText ? hasAny(signs, "fine", "late-cost") : signs.has("fine") && !signs.has("ask");
  const isOutcome = isOfFine || (signs.has("if") && !signs.has("ask") && told.has(textsFor(plain)[0]?.label ?? ""));
  if (!isOutcome) return undefined;
  if (before.asked.is !== "section")
    return textsFor(`${plain} ${spokenIn(before)}`).find(({ label }) => told.has(label))?.label;
  const { section } = before.asked;
  const isToldThere = shareTold(section, "multa") > 0;
  return (
    outcomes.get(section) ?? (isToldThere ? section : isOfFine && section.startsWith("legge") ? noOutcome : undefined)
  );
}

/** "E adesso che faccio?", "come la sistemo?": nothing is named that it is asked of. */
function isOfRemedy(sentence: Sentence, { named }: Turn): boolean {
  const { phrases, parties, companies, documents, past } = sentence;
  // What was refused needs no credit note.
  const remedies = named?.state?.[0] === "refused" ? ["remedy", "kind=creditNote"] : ["remedy"];
  const besides = /^(?:-|me|to-me|owe|way|how)$/;
  const isNamed = parties.length + companies.length + documents.length + unknownWords(sentence).length > 0;
  const isAsked = phrases.some(means(...remedies));
  return (
    isAsked && !isNamed && !past && phrases.every((one) => means(...remedies)(one) || besides.test(one.meanings[0]!))
  );
}

/** What is to be done about that which was spoken of, as far as anything is. */
function remedyFor(before: Turn, textsFor: Language["textsFor"]): string | undefined {
  if (before.asked.is === "section") return before.asked.section;
  if (!before.named?.state?.length) return undefined;
  return textsFor(`${spokenIn(before)} cosa devo fare`)[0]?.label;
}

/** What follows where no text tells it. */
const noOutcome = "legge-altro/Che cosa si rischia";

/** That something is done; how it is done, or what holds; what the data tell. */
type Wish = "order" | "way" | "figure";

function wishOf(sentence: Sentence, signs: Signs, own: Composed | undefined): Wish {
  if (isOrder(sentence, signs)) return "order";
  const { rows: [rows] = [], only, ask } = own?.query ?? {};
  // "Quando va mandata la LIPE?"
  if (rows === "taxes" && ask === "when") return "figure";
  // "Alfa deve fare la LIPE?"
  const isOfClient = rows === "taxes" && only?.company !== undefined;
  const isOfDuty = isOfDeed(sentence, signs) && rows !== "requests" && !isOfClient;
  return isOfDuty || (signs.has("way") && !own?.isOfWay) ? "way" : "figure";
}

/** What a sentence asks for that stands by itself, or goes on from a text. */
export function whole(
  sentence: Sentence,
  before: Turn | undefined,
  { known, language }: Reader,
  last: Turn | undefined = before,
): Asked {
  const signs = signsOf(sentence, known);
  const isOfThat = before !== undefined && staysWithText(sentence, signs, before, language);
  if (isOfOwnFee(sentence, known) && !signs.has("paper")) return { is: "section", section: notInData };
  const own = composed(sentence, known, language.lexicon);
  const wish = wishOf(sentence, signs, own);
  const isOrder = wish === "order";
  // The law does nothing: "apri la finestra" is no matter of its rates.
  const texts = textsOf(sentence, last, language).filter(({ label }) => !isOrder || !label.startsWith("legge"));
  const [text] = texts;

  // "L'ultima l'ha pagata?", "ne ho da mandare?", "e le bozze?", but not the mere "e i costi?"
  const isOfOwn = hasAny(signs, "ask", "money", "draft", "refused", "send");
  const isAfterText = isOfThat || (before?.asked.is === "section" && (signs.has("if") || !isOfOwn));
  const isOfText =
    wish !== "figure" || isAfterText || texts.some((one) => one.sureness >= sure && isRule(one, sentence, own?.query));
  // "La polizza è senza IVA?"
  const isBilled = signs.has("vat-on") && own && known.hasNothing?.(own.query) === false;
  if (own?.left.length === 0 && (!isOfText || isBilled)) return { is: "query", query: own.query };

  // Where the data have most of it, what they have is offered.
  const isOffered = wish === "figure" && text?.label === notInData && own !== undefined;
  const untold = last?.asked.is === "section" && wish !== "figure" ? last.asked.section : undefined;
  const isOffer = ({ label, sureness }: TextGuess) =>
    !isOffered && sureness >= possible && !label.startsWith("limiti") && label !== untold;
  const offered = texts.filter(isOffer).map(({ label }) => label);
  if (text && !isOffered && text.sureness >= sure && (wish !== "figure" || text.isText > 0.75)) {
    const kind = before ? kindsIn(spokenIn(before), language) : [];
    const company = sentence.companies.map(({ id }) => id);
    // A reminder is for whoever was spoken of.
    const party = isOfApplication(text) ? sentence.parties.flat().map(({ id }) => id) : [];
    return {
      is: "section",
      section: text.label,
      about: { kind, ...(own?.query.only ?? { company, ...(party.length > 0 && { party }) }) },
      late: latePayment(sentence),
      isOrder,
      spokenOf: before && spokenIn(before),
      other: last || isOrder ? undefined : offered.find((label) => label !== text.label),
    };
  }
  if (isOrder && offered.length === 0) return { is: "section", section: notDone, isOrder };
  return {
    is: "unsure",
    understood: wish === "figure" ? own?.query : undefined,
    texts: offered.length > 0 ? offered.slice(0, 2) : undefined,
    untold,
    words: own?.left ?? [],
  };
}

/** How sure it must be that a text is meant for it to be told, and to be offered. */
const sure = 0.4;
const possible = 0.15;

/** "La ritenuta quando si versa?" - "con che codice?" is asked of that tax alone. */
function kindsIn(text: string, { lexicon }: Language): Kind[] {
  const said = phrasesIn(text.split(" "), lexicon).flatMap(({ meanings }) => meanings);
  return said.flatMap((one) => (one.startsWith("kind=") ? (one.slice(5) as Kind) : []));
}

/**
 * "Quanti giorni ho per fare la fattura?" is asked of no invoice. When one's own taxes fall due is told by the data.
 * Where a figure is taken for a text, `figures.txt` lacks such a question.
 */
function isRule(
  { label, known, ofFile, isText }: TextGuess,
  { companies, documents, parties, phrases, plain, words }: Sentence,
  { rows: [rows] = [], ask, state, per }: Partial<Query> = {},
): boolean {
  const isCertain = label.startsWith("legge") && ofFile * isText > 0.97;
  const isOfTax = rows === "taxes" && (ask === "when" || per === "company" || (!isCertain && state !== undefined));
  // "Ritenuta Fabbri", "IVA quanto", but not "il comune mi paga senza IVA"
  const isRead = (place: number) => isMark(words[place]) || phrases.some(({ from, to }) => place >= from && place < to);
  const isOfParty = parties.length > 0 && words.every((_, place) => isRead(place));
  // "Quanta ritenuta ho trattenuto all'avvocato Fabbri?"
  const isBrief = isOfParty && (words.length <= 3 || phrases.some(means("ask=amount")));
  // "Rossi non ha ricevuto la fattura"
  const isOfNamed = companies.length + documents.length > 0 || (parties.length > 0 && !label.startsWith("legge"));
  // "Rossi ha reso della merce, la nota di credito l'abbiamo fatta?"
  const isOther = isOfTax || isBrief || isOfNamed || /\b(?:ho|abbiamo|stat[ao]) (?:gia )?fatt[ao]$/.test(plain);
  return ofFile * isText > 0.9 && label !== notInData && known > 0.6 && !isOther;
}

/** "Paga l'F24", "allora mandala", but not "paga puntuale?" */
export function isOrder({ phrases, words }: Sentence, signs: Signs): boolean {
  const isOfHabit = hasAny(signs, "in-time", "late", "habit", "of=days");
  const place = words.findIndex((word) => !/^(?:e|ma|allora|quindi|poi)$/.test(word));
  return !isOfHabit && phrases.some(({ from, meanings }) => from === place && meanings[0] === "order");
}

/** Whatever is to be done, a person does. */
const notDone = "limiti-responsabilita/Che cosa Kelvo non fa";

/** "Devo rifarla?", "quanti giorni ho per mandarla?": what is one's duty is told by a text, what is still to be done by the data. */
export function isOfDeed({ plain }: Sentence, signs: ReadonlySet<string>): boolean {
  const isDuty = signs.has("owe") || /\b(?:va|vanno) (?:\w+[aiu]t|fatt|scritt|mess|chiest|pres)[aoei]\b/.test(plain);
  const isOfFigure = /\b(?:qual[ei]|quant[aei]|cosa|che|chi|ci sono|ancora|qualc\w+)\b/.test(plain);
  return !hasAny(signs, "money", "aside") && isDuty && !isOfFigure;
}

/** "Quanto mi deve Beta?": what a client pays to the firm itself isn't in the data of its clients. */
function isOfOwnFee({ plain, companies }: Sentence, known: Known): boolean {
  return isFirm(known) && companies.length > 0 && /\b(?:mi|ci) (?:dev|pag|ha pag)/.test(plain);
}
