import { daysBetween, todayUtc } from "../../../../shared/dates";
import { descending } from "../../../../shared/lists";
import { remembered } from "../../../../shared/remember";
import { hasCaseOf, nothingMore, textFor } from "../knowledge/cases";
import type { QueryFilter } from "../query";
import { asksTextAgain } from "./again";
import type { Asked } from "./asked";
import { ifPaid, latePayment } from "./due";
import { type Language, notInData } from "./language";
import type { Guess, Guesses } from "./net";
import { choicesFor, queryOf } from "./parts";
import type { Sentence } from "./sentence";
import type { Spoken } from "./spoken";
import { isOver } from "./times";
import { amountsIn, type ValuesIn } from "./values";
import { plainText } from "./words";

// Which text answers a question, and of whom and what it is asked.

/** How sure all of it must be for nothing else to be told with it. Below that one in three is something else. */
export const sure = 0.8;
/** "E se era troppo basso?" What goes on in a few words may lead to many texts. */
const sureGoingOn = 0.95;

/** The same questions are looked at again and again. */
const allPlain = remembered((questions: readonly string[]) => new Set(questions.map(plainText)));

const ofTax = /\b(?:iva|ritenut|tass[ae]\b|accont|sald|inps|contribut|inail|irpef|ires|irap|imu|tari)/;

export function textBy(
  sentence: Sentence,
  guesses: Guesses,
  values: ValuesIn,
  spoken: Spoken,
  language: Language,
): Asked {
  const { texts, isSure } = textsMeant(sentence, guesses, spoken, language);
  const [first, second] = texts as [TextGuess, TextGuess];
  const sureness = isSure ? 1 : first.sureness * guesses.rows[0]!.sureness;
  const ofTaxes = choicesFor(guesses, { label: "taxes/open/-", sureness }, values, sentence, spoken);
  const amounts = amountsIn(sentence);
  const isGoingOn = spoken.query !== undefined || spoken.section !== undefined;
  const before = first.label === spoken.section && spoken.asked?.is === "section" ? spoken.asked : undefined;
  // "E se fossero 20 giorni?"
  const ofDelay = before?.late?.daysLate ? sentence.plain.replace(/\b(?:giorn|settiman|mes)\w\b/, "$& di ritardo") : "";
  const late = latePayment({ ...sentence, plain: ofDelay || sentence.plain });
  return {
    is: "section",
    section: first.label,
    about: aboutIn(sentence, values, spoken, first),
    // "E se ritardo solo 5 giorni?" goes on from the tax that was spoken of.
    taxes:
      before && !ofTax.test(sentence.plain)
        ? before.taxes
        : queryOf(ofTaxes, values, sentence, spoken, language.lexicon).only,
    late: before && !Object.values(late).some(Boolean) ? before.late : late,
    day: dayIn(sentence),
    amount: amounts.length === 1 ? amounts[0] : undefined,
    isOrder: isOrder(sentence),
    spokenOf: spoken.text || undefined,
    isAgain: first.isAgain || undefined,
    ...(sureness < (isGoingOn ? sureGoingOn : sure) && { doubt: () => [{ is: "section", section: second.label }] }),
    ...(sureness < 0.5 && { isGuess: true }),
  };
}

/** What a term runs from. A work that is finished isn't paid yet. */
const begins = /^(?!.*\b(?:non|finit\w)\b).*\b(?:consegn|sped|part[ie]|ritir|arriv|pag|sald|incass|bonific)/;

/** The one day on which something was or will be delivered or paid: the last one called so, or whichever is nearer. */
function dayIn({ past, due, plain }: Sentence): string | undefined {
  if (!begins.test(plain)) return undefined;
  const [last, next] = [past, due].map((one) => (one?.period.from === one?.period.to ? one?.period.from : undefined));
  if (!last || !next) return undefined;
  return isOver(plain) || daysBetween(last, todayUtc()) < daysBetween(todayUtc(), next) ? last : next;
}

/** "Come si fa?", "posso?", "quanto costa?" */
const asksForRule = /\b(?:come|dove|perche|poss\w*|puo|si|dev\w*|serve|costa\w*|se|rischi\w*)\b/;

const supplierLate = "legge-incassi/Pagare un fornitore a rate o in ritardo";
const asksForFine = /\b(?:mult|sanzion|risch)/;

interface TextGuess extends Guess {
  /** It goes on from the text that was told just before: what is asked now is told alone. */
  isAgain: boolean;
}

/** The texts that may be meant, and whether the first one is beyond doubt. */
function textsMeant(
  sentence: Sentence,
  guesses: Guesses,
  spoken: Spoken,
  { texts: known, isLike }: Language,
): { texts: TextGuess[]; isSure?: boolean } {
  // "E se me li rendono?" After an invoice no receipt is meant.
  const isOfInvoice = /fattur/i.test(spoken.section ?? "") && !/\b(?:scontrin|cassa|battut)/.test(sentence.plain);
  const all = textsIn(guesses, spoken).filter(({ label }) => !isOfInvoice || !/^(?!.*fattur).*scontrin/i.test(label));
  const contentOf = ({ label }: Guess) => known.get(label)?.content ?? "";
  const told = all.find(({ label }) => label === spoken.section);
  const isOfBill = !told && spoken.query?.rows.join() === "purchases" && ifPaid.test(sentence.plain);
  // "Se me ne dimentico che multa rischio?" What happens then may stand in a text of its own.
  const isOfFine = told && asksForFine.test(sentence.plain) && !hasCaseOf("multa", contentOf(told));
  const outcome = isOfBill ? supplierLate : isOfFine && known.get(told.label)?.outcome;
  const next = all.find(({ label }) => label === outcome);
  if (next) return { texts: [next, ...all.filter((one) => one !== next)], isSure: true };
  // What has a case for it, or is asked of somebody else, is the text that was told just before.
  const isOfTold = told && (asksTextAgain(sentence, spoken) || hasCaseOf(sentence.plain, contentOf(told)));
  // What is written beside a text word for word asks for it, unless it goes on from another.
  const isWritten = ({ label }: Guess) => allPlain(known.get(label)?.questions ?? []).has(sentence.plain);
  const written = isOfTold ? { ...told, isAgain: true } : told ? undefined : all.slice(0, 5).find(isWritten);
  if (written) return { texts: [written, ...all.filter(({ label }) => label !== written.label)], isSure: true };
  // "Quante piazzole ha affittato?" - "e di tedeschi ne ha avuti tanti?" The data don't tell that, either.
  const isUnsure = all[0]!.sureness * guesses.rows[0]!.sureness < sureGoingOn;
  if (told?.label === notInData && isUnsure && !asksForRule.test(sentence.plain))
    return { texts: [{ ...told, isAgain: false }, ...all.filter((one) => one !== told)], isSure: true };
  const [first, second, ...others] = all as [TextGuess, TextGuess, ...TextGuess[]];
  // "E se non ho i soldi?" Where the text that was told has nothing on it, the next one may.
  const isMute =
    first.isAgain &&
    second.sureness > first.sureness / 10 &&
    textFor({ content: contentOf(first) }, { question: sentence.plain, again: isLike }).startsWith(nothingMore);
  return { texts: isMute ? [{ ...second, sureness: first.sureness * 0.9 }, first, ...others] : all };
}

/** The texts that may be meant, the likeliest first; the one that was told just before may be meant again. */
export function textsIn(guesses: Guesses, { section }: Spoken): TextGuess[] {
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
