import { daysBetween, todayUtc } from "../../../../shared/dates";
import { descending } from "../../../../shared/lists";
import { hasCaseOf } from "../knowledge/cases";
import type { QueryFilter } from "../query";
import { asksTextAgain } from "./again";
import type { Asked, LatePayment } from "./asked";
import { ifPaid, latePayment } from "./due";
import { type Language, notInData } from "./language";
import type { Guess, Guesses } from "./net";
import { choicesFor, queryOf } from "./parts";
import type { Sentence } from "./sentence";
import type { Spoken } from "./spoken";
import { isOver } from "./times";
import { amountsIn, periodsOf, type ValuesIn } from "./values";

// Which text answers a question, and of whom and what it is asked.

/** How sure all of it must be for nothing else to be told with it. Below that one in three is something else. */
export const sure = 0.8;
/** "E se era troppo basso?" What goes on in a few words may lead to many texts. */
const sureGoingOn = 0.95;

const ofTax = /\b(?:iva|ritenut|tass[ae]\b|accont|sald[oi]\b|inps|contribut|inail|irpef|ires|irap|imu|tari)/;

export function textBy(
  sentence: Sentence,
  guesses: Guesses,
  values: ValuesIn,
  spoken: Spoken,
  language: Language,
): Asked {
  // "E se me li rendono?" After an invoice no receipt is meant.
  const isOfInvoice = /fattur/i.test(spoken.section ?? "") && !/\bscontrin/.test(sentence.plain);
  const texts = textsIn(guesses, spoken).filter(({ label }) => !isOfInvoice || !/^(?!.*fattur).*scontrin/i.test(label));
  const meant = textMeant(sentence, texts, guesses, spoken, language);
  const others = texts.filter(({ label }) => label !== meant?.label);
  const [first, second] = [meant ?? [], others].flat() as [TextGuess, TextGuess];
  const sureness = meant ? 1 : first.sureness * guesses.rows[0]!.sureness;
  const ofTaxes = choicesFor(guesses, { label: "taxes/open/-", sureness }, values, sentence, spoken);
  const amounts = amountsIn(sentence);
  const isGoingOn = spoken.query !== undefined || spoken.section !== undefined;
  // "Grazie." - "entro quando?" Nobody knows what.
  const isOfLaw = first.label.startsWith("legge");
  if (!isGoingOn && isOfLaw && sureness < 0.5 && sentence.words.length < 3) return { is: "unsure", words: [] };
  const before = spoken.asked?.is === "section" ? spoken.asked : undefined;
  // "E se fossero 20 giorni?"
  const plain = before?.late?.daysLate ? sentence.plain.replace(/\bgiorni\b/, "$& di ritardo") : sentence.plain;
  const { past } = sentence;
  // What the data don't tell may be asked of a time, too.
  const late: LatePayment =
    first.label === notInData
      ? { time: past && { periods: periodsOf(past), by: "own" } }
      : latePayment({ ...sentence, plain });
  return {
    is: "section",
    section: first.label,
    about: aboutIn(sentence, values, spoken, first),
    // "E se ritardo solo 5 giorni?" goes on from the tax that was spoken of.
    taxes:
      before && !ofTax.test(plain) ? before.taxes : queryOf(ofTaxes, values, sentence, spoken, language.lexicon).only,
    late: first.label === spoken.section && !Object.values(late).some(Boolean) ? before?.late : late,
    day: dayIn(sentence),
    amount: amounts.length === 1 ? amounts[0] : undefined,
    isOrder: isOrder(sentence),
    spokenOf: spoken.text || undefined,
    // That something isn't in the data is said again, too.
    isAgain: (first.isAgain && first.label !== notInData) || undefined,
    repeated: first.repeated,
    ...(sureness < (isGoingOn ? sureGoingOn : sure) && { doubt: () => [{ is: "section", section: second.label }] }),
    ...(sureness < 0.5 && { isGuess: true }),
  };
}

/** The one day on which something was or will be delivered or paid: the last one called so, or whichever is nearer. */
function dayIn({ past, due, plain }: Sentence): string | undefined {
  const [last, next] = [past, due].map((one) => (one?.period.from === one?.period.to ? one?.period.from : undefined));
  if (!last || !next || !/\b(?:consegn|pag|incass)/.test(plain)) return undefined;
  return isOver(plain) || daysBetween(last, todayUtc()) < daysBetween(todayUtc(), next) ? last : next;
}

/** "Come si fa?", "posso?", "quanto costa?" */
const asksForRule = /\b(?:come|dove|perche|poss\w*|puo|si|dev\w*|serve|costa\w*|se|rischi\w*)\b/;

const supplierLate = "legge-incassi/Pagare un fornitore a rate o in ritardo";

const paymentOfTax = "f24/Registrare un F24 già pagato";
const namesBill = /\b(?:fattur|bollett|parcell|client|fornitor|incass|scontrin)/;

/** "Come chiudo il trimestre IVA?" - "e dopo dove segno che l'ha pagato?" What was spoken of decides how that is done. */
function paymentEntered({ plain, parties }: Sentence, first: string, { query, section, text }: Spoken) {
  const isNamed = parties.length > 0 || namesBill.test(plain) || ofTax.test(plain);
  if (!/^(?:banca|f24)\/Registrare /.test(first) || isNamed) return undefined;
  const isOfTax = section ? ofTax.test(text) && !namesBill.test(text) : query?.rows.join() === "taxes";
  return isOfTax ? paymentOfTax : undefined;
}

interface TextGuess extends Guess {
  /** It goes on from the text that was told just before: what is asked now is told alone. */
  isAgain: boolean;
  repeated?: "ofOther";
}

/** The text that is meant beyond doubt, if there is one. */
function textMeant(
  sentence: Sentence,
  all: readonly TextGuess[],
  { rows }: Guesses,
  spoken: Spoken,
  { texts }: Language,
): TextGuess | undefined {
  const contentOf = ({ label }: Guess) => texts.get(label)?.content ?? "";
  const told = all.find(({ label }) => label === spoken.section);
  const isOfBill = !told && spoken.query?.rows.join() === "purchases" && ifPaid.test(sentence.plain);
  // "Se me ne dimentico che multa rischio?" What happens then may stand in a text of its own.
  // "La LIPE entro quando andava mandata?" - "e chi la manda tardi cosa rischia?" It is that of what was spoken of.
  const kind = spoken.query?.only?.kind?.join() ?? "";
  const isOfKind = ({ label }: Guess) => texts.get(label)?.outcome && texts.get(label)!.dueDatesOf.includes(kind);
  const before = spoken.section ? told : all.find(isOfKind);
  // "E se è tardi?" may have a case of its own.
  const isFine = /\b(?:multa|sanzion|risch)/.test(sentence.plain);
  const isAsked = isFine || /^(?!.*\bcodic).*\b(?:tardi\b|ritard)/.test(sentence.plain);
  const isOfFine = before && isAsked && !(told && hasCaseOf(isFine ? "multa" : sentence.plain, contentOf(told)));
  const entered = paymentEntered(sentence, all[0]!.label, spoken);
  const outcome = isOfBill ? supplierLate : (entered ?? (isOfFine && texts.get(before.label)?.outcome));
  const next = all.find(({ label }) => label === outcome);
  if (next) return next;
  const isUnsure = all[0]!.sureness * rows[0]!.sureness < sureGoingOn;
  // What has a case for it, or is asked of somebody else, is the text that was told just before.
  const isOfOther = asksTextAgain(sentence, spoken);
  if (told && (isOfOther || (isUnsure && hasCaseOf(sentence.plain, contentOf(told)))))
    return { ...told, isAgain: true, ...(isOfOther && { repeated: "ofOther" }) };
  // "Quante piazzole ha affittato?" - "e di tedeschi ne ha avuti tanti?" The data don't tell that, either.
  const isOfNothing = told?.label === notInData && isUnsure && !asksForRule.test(sentence.plain);
  return isOfNothing ? { ...told, isAgain: false } : undefined;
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
