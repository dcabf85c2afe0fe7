import { descending } from "../../../../shared/lists";
import type { Kind, Query } from "../query";
import type { Asked } from "./asked";
import { askSaid, type Composed, composed, latePayment } from "./compose";
import { means } from "./dealing";
import { type Language, notInData, type TextGuess } from "./lessons";
import { phrasesIn } from "./lexicon";
import { customerMark, isMark, isStandIn, supplierMark } from "./names";
import { isBareWhy } from "./reasons";
import type { Signs } from "./rows";
import { type Known, type Sentence, unknownWords } from "./sentence";
import { isFirm, signsOf } from "./signs";
import { hasAny, isToBeSent, refersBack, spokenIn, type Turn } from "./thread";
import { plainText } from "./words";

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

/** The texts that are asked for, the likeliest first; after another question they have to fit what was spoken of. */
function textsOf(sentence: Sentence, before: Turn | undefined, isOfThat: boolean, language: Language): TextGuess[] {
  const { textsFor, speaksOf } = language;
  const text = withoutMarks(sentence.words, sentence.workers);
  const telling = tellingIn(sentence).join(" ");
  // "Il comune mi paga senza IVA": what somebody is may say more than that he is a customer.
  const alone = [...textsFor(text), ...textsFor(sentence.plain)].toSorted(descending(({ confidence }) => confidence));
  const [first] = alone;
  // "Come la mando?" is told by a way in the application, "entro quando la devo mandare?" by the law.
  const isOfWay = /^(?:e )?(?:come|dove)\b/.test(sentence.plain);
  // "Fino a che cifra?" - "e l'IVA?" is still asked of presents.
  const section = before?.asked.is === "section" ? before.asked.section : "";
  const [file, title = ""] = section.split("/");
  const matter = isOfWay ? "" : title;
  const found = before ? textsFor(plainText(`${matter} ${withoutMarks(spokenIn(before).split(" "))} ${text}`)) : [];
  // "E luglio?" is asked of the same text, "ci metto l'IVA?" may be answered by one beside it.
  const isOwn = sentence.words.length > 5 && first !== undefined && first.confidence > 0.95;
  if (section && !isOwn && (isOfThat || (telling === "" && !refersBack(sentence)))) {
    const same = { label: section, confidence: 1, known: 1, ofFile: 1, isText: 1 };
    if (telling === "" && !isOfWay && !language.duties.has(section)) return [same];
    // "E come si fa?" after a rule asks for the way in the application.
    const way = isOfWay && found.find(isOfApplication);
    if (way && way.confidence > 0.05) return [way];
    // "E il computer?" is another thing, "e a un privato?" another case of the same.
    const isOther = /^e (?:(?:l|il|lo|la|i|gli|le) \w+(?:$| d)|un\w? )/.test(sentence.plain);
    const likely = (isOther ? alone : found.slice(0, 1)).find(({ label }) => label.startsWith(`${file}/`));
    return [{ ...same, label: likely?.label ?? section }];
  }
  const isWhole = first && first.label !== notInData && first.confidence > (refersBack(sentence) ? 0.98 : 0.9);
  if (!before || (isWhole && !/^(?:e )?(?:entro )?quando$/.test(sentence.plain))) return alone;
  const isOfRule = askSaid(sentence) !== undefined;
  const suits = ({ label, confidence }: TextGuess) =>
    confidence > 0.05 && (label.startsWith("legge") ? !isOfWay : !isOfRule);
  const fitting = found.filter(suits);
  // What is new chooses the text, within what was spoken of.
  const isOfNew = ({ label, confidence }: TextGuess) => telling !== "" && confidence > 0.05 && speaksOf(label, telling);
  // "E i contributi?" has its own text; "come la recupero?" has no way in the application.
  const hasOwn = sentence.words.length <= 5 && (!isOfWay || fitting.length > 0);
  const own = hasOwn ? alone.filter(isOfNew) : [];
  return [...fitting.filter(isOfNew), ...own, ...fitting, ...found, ...alone];
}

const ofData = "how first late party company document field others".split(" ");

/** "A che punto sono?", "quanto mi costa?", "vale anche per me?", "posso farlo anche dopo?", "tutto?" as the list writes it */
const ofItself =
  /\ba (?:che punto|quanto) (?:sono|siamo|sto|stiamo)$|^(?:e )?(?:io|noi|ha pagato tutto|fino a quanto|quanto (?:mi |ci )?costa|vale anche per \w+|(?:posso|si puo) farlo(?: \w+){0,2})$/;

const ofPaying = means("-", "me", "to-me", "owe", "give", "duty", "ask=when", "ask=amount");

/** "L'IVA chi la versa?", "metà e metà?": after a text that has all words of it, a question that asks for no figure is asked of that. */
export function staysWithText(sentence: Sentence, signs: Signs, before: Turn, language: Language): boolean {
  const { phrases, plain, past, words } = sentence;
  if (before.asked.is !== "section" || past || words.length > 9 || hasAny(signs, ...ofData)) return false;
  // "A che punto sono?" is told by one's own figures beside the text.
  if (ofItself.test(plain)) return true;
  // "La ritenuta l'abbiamo versata?"
  if (signs.has("moved") && !signs.has("if")) return false;
  // "Quanto si trattiene a un avvocato?" - "quando si versa?", "io quanto devo?" The text has the days, and beside them one's own figure.
  const isRead = (_: string, place: number) =>
    phrases.some((one) => place >= one.from && place < one.to && ofPaying(one));
  if (language.duties.has(before.asked.section) && words.every(isRead)) return true;
  // "Chi mi deve dei soldi?", "quando pago l'IVA?", "abbiamo IVA da versare?", "quanta?"
  const isOfOwn = signs.has("tax") ? hasAny(signs, "firm", "ask=when") : signs.has("per");
  if (
    isOfOwn ||
    /\bda \w+[aei]re\b|\b(?:ci sono|c e|ne (?:ho|ha|abbiamo))\b|\bquant(?!\w (?:giorni|tempo))/.test(plain)
  )
    return false;
  return language.speaksOf(before.asked.section, tellingIn(sentence, "give", "get").join(" "));
}

/** "E se me lo dimentico?", "che multa rischio?": what follows is asked of the very thing that was spoken of. */
export function outcomeAfter(
  sentence: Sentence,
  signs: Signs,
  before: Turn,
  { textsFor, speaksOf, outcomes }: Language,
): string | undefined {
  if (isOfRemedy(sentence, before)) return remedyFor(before, textsFor);
  // "Come mai?" after a text is asked of that.
  if (before.asked.is === "section" && isBareWhy(sentence)) return before.asked.section;
  const { words, plain } = sentence;
  const isOfOther = hasAny(
    signs,
    ..."tax invoice kind law limit clients matter party document credits debts".split(" "),
  );
  if (isOfOther || words.length > 8) return undefined;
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
  const isToldThere = told.has(section) || speaksOf(section, "multa");
  return (
    outcomes.get(section) ?? (isToldThere ? section : isOfFine && section.startsWith("legge") ? noOutcome : undefined)
  );
}

/** "E adesso che faccio?", "come la sistemo?": nothing is named that it is asked of. */
function isOfRemedy(sentence: Sentence, { named }: Turn): boolean {
  const { phrases, plain, parties, companies, documents, past } = sentence;
  // What was refused needs no credit note.
  const remedies = named?.state?.[0] === "refused" ? ["remedy", "kind=creditNote"] : ["remedy"];
  const besides = /^(?:-|me|to-me|owe|way|how)$/;
  const isNamed = parties.length + companies.length + documents.length + unknownWords(sentence).length > 0;
  const isAsked = phrases.some(means(...remedies)) || /^e (?:adesso|ora|quindi|allora)$/.test(plain);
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
  if (isOrderAt(sentence.words[0] === "e" ? 1 : 0, sentence, signs)) return "order";
  const { rows: [rows] = [], only, ask } = own?.query ?? {};
  // "Quando va mandata la LIPE?"
  if (rows === "taxes" && ask === "when") return "figure";
  // "Alfa deve fare la LIPE?"
  const isOfClient = rows === "taxes" && only?.company !== undefined;
  const isOfDuty = isOfDeed(sentence, signs) && rows !== "requests" && !isOfClient;
  return isOfDuty || (signs.has("way") && !own?.isOfWay) ? "way" : "figure";
}

/** What a sentence asks for that stands by itself, or goes on from a text. */
export function whole(sentence: Sentence, before: Turn | undefined, { known, language }: Reader): Asked {
  const signs = signsOf(sentence, known);
  const isOfThat = before !== undefined && staysWithText(sentence, signs, before, language);
  if (isOfOwnFee(sentence, known) && !signs.has("paper")) return { is: "section", section: notInData };
  const own = composed(sentence, known, language.lexicon);
  const wish = wishOf(sentence, signs, own);
  const isOrder = wish === "order";
  // The law does nothing: "apri la finestra" is no matter of its rates.
  const text = textsOf(sentence, before, isOfThat, language).find(
    ({ label }) => !isOrder || !label.startsWith("legge"),
  );

  // "L'ultima l'ha pagata?", "ne ho da mandare?", "e le bozze?", but not the mere "e i costi?"
  const isOfOwn = hasAny(signs, "ask", "money", "draft", "refused", "send");
  const isAfterText = isOfThat || (before?.asked.is === "section" && (signs.has("if") || !isOfOwn));
  const isOfText = wish !== "figure" || isAfterText || (text !== undefined && isRule(text, sentence, own?.query));
  // "La polizza è senza IVA?"
  const isBilled = signs.has("vat-on") && own && known.hasNothing?.(own.query) === false;
  if (own?.left.length === 0 && (!isOfText || isBilled)) return { is: "query", query: own.query };

  // Where the data have most of it, what they have is offered.
  const isOffered = wish === "figure" && text?.label === notInData && own !== undefined;
  if (text && !isOffered && isSure(text, wish, sentence, signs, before !== undefined)) {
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
    };
  }
  if (isOrder) return { is: "section", section: notDone, isOrder };
  return { is: "unsure", ...(own && { understood: own.query }), words: own?.left ?? [] };
}

/** "La ritenuta quando si versa?" - "con che codice?" is asked of that tax alone. */
function kindsIn(text: string, { lexicon }: Language): Kind[] {
  const said = phrasesIn(text.split(" "), lexicon).flatMap(({ meanings }) => meanings);
  return said.flatMap((one) => (one.startsWith("kind=") ? (one.slice(5) as Kind) : []));
}

/** Whether a text is what was meant: where it is asked how something is done, less will do. */
function isSure(text: TextGuess, wish: Wish, { phrases, words }: Sentence, signs: Signs, isAfter: boolean): boolean {
  // What isn't read whole is no figure of which the law alone has the words.
  const isOfLaw = text.ofFile > 0.95 && text.known > 0.6 && text.label.startsWith("legge");
  const confidence = text.ofFile * (wish === "figure" && !isOfLaw ? text.isText : 1);
  // "Il 40% di 3.900 quanto fa?" is asked of no law.
  if (wish === "figure" && signs.has("share")) return confidence >= 0.7;
  if (isAfter) return confidence > 0.05;
  // "Apri la finestra" is no order to open a VAT number.
  if (wish === "order")
    return confidence > 0.05 && phrases.some(({ meanings: [one] }) => one !== "-" && one !== "order");
  if (wish === "way") return confidence > 0.3;
  // "È arrivata la posta?" has one word that many texts have, and is meant by none.
  return confidence > (text.known <= 0.5 && words.length <= 5 ? 0.9 : 0.6);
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

/** "Paga l'F24", but not "paga puntuale?" */
function isOrderAt(place: number, { phrases }: Sentence, signs: Signs): boolean {
  const isOfHabit = hasAny(signs, "in-time", "late", "habit", "of=days");
  return !isOfHabit && phrases.some(({ from, meanings }) => from === place && meanings[0] === "order");
}

/** Whatever is to be done, a person does. */
const notDone = "limiti-responsabilita/Che cosa Kelvo non fa";

/** "Devo rifarla?", "quanti giorni ho per mandarla?": what is one's duty is told by a text, what is still to be done by the data. */
export function isOfDeed({ plain }: Sentence, signs: ReadonlySet<string>): boolean {
  const isDuty = signs.has("owe") || /\b(?:va|vanno) (?:\w+[aiu]t|fatt|scritt|mess|chiest|pres)[aoei]\b/.test(plain);
  const isOfFigure = /\b(?:qual[ei]|quant[aei]|cosa|che|chi|ci sono|ancora|qualche)\b/.test(plain);
  return !hasAny(signs, "money", "aside") && isDuty && !isOfFigure;
}

/** "Quanto mi deve Beta?": what a client pays to the firm itself isn't in the data of its clients. */
function isOfOwnFee({ plain, companies }: Sentence, known: Known): boolean {
  return isFirm(known) && companies.length > 0 && /\b(?:mi|ci) (?:dev|pag|ha pag)|\bmia parcella\b/.test(plain);
}
