import type { Company } from "../../../../shared/contracts";
import { monthNames } from "../../../../shared/dates";
import { descending } from "../../../../shared/lists";
import { plainText } from "../reading/words";
import { normalizeQuestion } from "../text";
import type { KnowledgeSection } from "./sections";

// A text on the law begins with what usually holds; then come its cases, "- **Pulizie in un condominio**: 22%". The user
// finds his own among them: nothing here decides what his work or his customer is.

interface Case {
  label: string;
  text: string;
}

/** Of a longer section only the cases are told that speak of what was asked. */
const mostCases = 7;
const mostFitting = 4;

/** How a case is called that holds for a legal form. */
const caseOfForm: Partial<Record<NonNullable<Company["legalForm"]>, string>> = {
  societa_capitali: "Srl",
  societa_persone: "Snc o sas",
  ditta_individuale: "Ditta individuale o professionista",
  professionista: "Ditta individuale o professionista",
};
/** Whether two words mean the same: "scaricare" and "detrarre". */
export type Likeness = (one: string, other: string) => boolean;

/** A section as the chat shows it: what usually holds, then the cases, the fitting ones first. */
export function textFor(
  { content, title = "" }: Pick<KnowledgeSection, "content"> & Partial<Pick<KnowledgeSection, "title">>,
  asked: string,
  isFlatRate: boolean | undefined,
  spokenOf = "",
  isSeparate?: boolean,
  legalForm?: Company["legalForm"],
  /** Given where the same was told just before: then only its lines on what is new are told. */
  isLike?: Likeness,
): string {
  const question = plainText(asked);
  const lines = content.replace(/\n{2,}/g, "\n").split("\n");
  const cases = lines.flatMap((line) => caseIn(line) ?? []);
  // Whose case one of these is hears that alone; the others are no business of his, nor is it one of theirs.
  const isHis: Record<string, boolean | undefined> = {
    "Regime forfettario": isFlatRate,
    "Gestione separata": isSeparate,
  };
  const own = cases.find(({ label }) => isHis[label]);
  if (own) return `${own.label}: ${own.text}`;
  const others = cases.filter(({ label }) => !(label in isHis) || isHis[label] === undefined);
  const usual = lines.filter((line) => !caseIn(line));
  if (isLike) {
    const more = moreOn(usual, others, question, spokenOf, isLike);
    return (more ?? [nothingMore, ...usual]).join("\n");
  }
  // "Entro quando?" after a credit note: what is asked now counts more than what was spoken of.
  const ofForm = others.filter(isOfForm(question, isFlatRate ? undefined : legalForm));
  const ofFine = asksForFine.test(question) ? finesIn(others, `${question} ${spokenOf}`).slice(0, 1) : [];
  const sure = [...ofForm, ...ofFine];
  const named = sure.length > 0 ? sure : fittingBest(question, others);
  const together = fittingBest(`${question} ${spokenOf}`, others);
  // "Anche sul vino?" after a catering: the wine that is served, not what is sold in bottles.
  const ofBoth = spokenOf && sure.length === 0 ? together.filter((one) => tellingIn(question).some(isSaidIn(one))) : [];
  const fitting = [...new Set([...ofBoth, ...named, ...together])];
  const isLong = others.length > mostCases;
  const told = isLong && fitting.length > 0 ? fitting : [...new Set([...fitting, ...others])].slice(0, mostCases);
  const [first, ...more] = named.length > 0 ? named : together;
  // Of a short section a case comes first only if all that what usually holds doesn't speak of stands in it: "e se è un privato?"
  const isUsual = isSaidIn({ label: title, text: usual.join(" ") });
  const particular = tellingIn(question).filter((word) => !isUsual(word));
  const isWhole = (one: Case) => particular.some(isSaidIn({ ...one, text: "" })) && particular.every(isSaidIn(one));
  const isOwnAnswer =
    first !== undefined && (sure.length > 0 || (isLong ? more.length < 2 : named.length === 1 && isWhole(first)));
  const left = others.filter((one) => !told.includes(one)).map(({ label }) => label);
  const ofCases = told.map(lineOf);
  // "Che IVA ha il vino?" has an answer of its own, what usually holds stands below it.
  const ownAnswers = ofCases.splice(0, isOwnAnswer ? (isLong ? told.length : 1) : 0);
  return [
    ...ownAnswers,
    ...usual,
    ...ofCases,
    ...(left.length > 0 && left.length <= mostCases ? [`Altri casi: ${left.join("; ")}.`] : []),
  ].join("\n");
}

/** "Se la salto che multa c'è?" asks for the fine, whatever else is said. */
const asksForFine = /\b(?:mult[ae]|sanzion\w*)\b/;

/** The cases that are called fines, and others that tell of one, the fitting first. */
function finesIn(cases: readonly Case[], asked: string): Case[] {
  const called = cases.filter(({ label }) => /^(?:Multa|Sanzione)\b/.test(label));
  if (called.length === 0) return [];
  const telling = cases.filter((one) => called.includes(one) || /\bmulta\b/.test(one.text));
  return [...fittingBest(asked.replace(asksForFine, ""), telling), ...called];
}

/** Said before what usually holds, where nothing else stands on what was asked. */
export const nothingMore = "Non trovo niente di più preciso di questo:";

/** What a text that was told just before has on what is asked now: most often one line. */
function moreOn(
  usual: string[],
  cases: readonly Case[],
  question: string,
  spokenOf: string,
  isLike: Likeness,
): string[] | undefined {
  const said = wordsOf(question).filter((word) => !saysNothing.test(word));
  const telling = said.filter((word) => !saysLittle.has(word));
  const isNamed = cases.some(({ label }) => wordsOf(label).some((one) => telling.some((word) => isLike(word, one))));
  const isWay = usual.length > 1 && usual.every((line) => line.startsWith("- "));
  // "Ok, e come la rimando?" asks for all steps.
  if (said.length === 0 || (isWay && !isNamed && said.includes("come"))) return usual;
  const found = linesOn([...usual, ...cases.map(lineOf)], question, isLike);
  // "E se fossero 6.000 euro?" is answered by the amount that usually holds.
  if (found.length === 0) return /\d/.test(question) && /\d/.test(usual.join(" ")) ? usual : undefined;
  const ofUsual = found.filter((line) => usual.includes(line));
  // "Entro quando?" is asked of what usually holds.
  if (telling.length === 0 && ofUsual.length > 0) return ofUsual;
  const [first, ...others] = fittingBest(question, cases);
  // "Stesso numero?" is asked of the case that is called so, not of what was told already.
  const isNew = first && found.length === ofUsual.length && wordsOf(first.label).some((word) => telling.includes(word));
  if (!first || !(isNew || found.includes(lineOf(first)))) return found.slice(0, 3);
  // "E all'albergo?" after a repair isn't asked of his rooms.
  const named = [first, ...others.filter((one) => found.includes(lineOf(one)))];
  const [best = first] = fittingBest(`${question} ${spokenOf}`, named);
  return [lineOf(best)];
}

const lineOf = ({ label, text }: Case) => `- **${label}**: ${text}`;

function caseIn(line: string): Case | undefined {
  const [, label, text] = /^- \*\*(.+?)\*\*: (.+)$/.exec(line) ?? [];
  return label ? { label, text: text! } : undefined;
}

/** "E una snc?" asks for that legal form, "quante tasse pago?" for one's own. */
function isOfForm(question: string, legalForm: Company["legalForm"]): (one: Case) => boolean {
  const named = wordsOf(question).filter((word) => formNames.has(word));
  const labels = Object.values(caseOfForm);
  return ({ label }) =>
    named.length > 0
      ? labels.includes(label) && named.some((word) => wordsOf(label).includes(word))
      : legalForm !== undefined && label === caseOfForm[legalForm];
}

const formNames = new Set("srl srls spa snc sas ditta societa professionista forfettario".split(" "));

/** A word says the more, the fewer cases hold it, and in a label more than in the text. */
function fittingBest(question: string, cases: readonly Case[]): Case[] {
  const known = cases.map((one) => ({ one, label: wordsOf(one.label), text: wordsOf(one.text), score: 0 }));
  for (const word of tellingIn(question)) {
    const isIn = (words: readonly string[]) => words.some((other) => areAlike(word, other));
    const holders = known.filter(({ label, text }) => isIn(label) || isIn(text));
    const worth = Math.log(cases.length / holders.length);
    for (const holder of holders) holder.score += isIn(holder.label) ? 2 * worth : worth;
  }
  const best = Math.max(...known.map(({ score }) => score));
  return known
    .filter(({ score }) => score > best / 2)
    .sort(descending(({ score }) => score))
    .slice(0, mostFitting)
    .map(({ one }) => one);
}

function tellingIn(question: string): string[] {
  const asked = [...new Set(wordsOf(question))];
  const telling = asked.filter((word) => !saysLittle.has(word));
  return telling.length > 0 ? telling : asked;
}

const isSaidIn = ({ label, text }: Case) => {
  const words = wordsOf(`${label} ${text}`);
  return (word: string) => words.some((other) => areAlike(word, other));
};

/** The lines that speak most of what is asked. */
function linesOn(all: readonly string[], question: string, isLike: Likeness): string[] {
  const lines = all.map((line) => ({ line, words: answersOf(line), score: 0 }));
  const said = [...new Set(withVat(question))].filter((word) => !saysNothing.test(word));
  const isNew = said.some((word) => !saysLittle.has(word));
  const asked = said.filter((word) => !isNew || word === "quando" || !saysLittle.has(word));
  for (const word of asked) {
    const holders = lines.filter((one) => one.words.some((other) => word === other || isLike(word, other)));
    const worth = Math.log((lines.length + 1) / Math.max(1, holders.length));
    // "Benzina" itself says more than what is like it.
    for (const holder of holders) holder.score += worth * (holder.words.includes(word) ? 1.5 : 1);
  }
  const best = Math.max(0, ...lines.map(({ score }) => score));
  return lines.flatMap(({ line, score }) => (best > 0 && score === best ? line : []));
}

/** "Ci metto l'IVA?" asks for what the cases of a rate needn't say. */
function withVat(text: string): string[] {
  return /\biva\b/i.test(text) ? [...wordsOf(text), "iva"] : wordsOf(text);
}

/** A line that names a day or a term answers "quando?", too. */
function answersOf(line: string): string[] {
  const isOfDay = new RegExp(`\\bentro\\b|\\b\\d+°? (?:${monthNames.join("|")})\\b`, "i").test(line);
  return isOfDay ? [...withVat(line), "quando"] : withVat(line);
}

const saysNothing = /^(?:poi|invece|neanche|anche|solo|lui|lei|loro|noi|allora|quindi|adesso|uguale)$/;

/** What any question on the law may say. */
const saysLittle = new Set(
  "anche anno avere averlo chi cifra come con cos cosa dal dalla dei del della delle deve devo dire dopo dove entro euro facciamo faccio fare gli guardo invece lei loro lui mando mese mettere mettiamo metto mia mio neanche nel nella noi non per posso prendere prendo preso qual quale quali quando quanta quanti quanto quella quelle quelli quello questa queste questi questo senza sola sole soli solo sono sopra sugli sui sul sulla sulle sullo trovo una uno vale vanno vede vedo vendere vendi vendiamo vendo vuol".split(
    " ",
  ),
);

/** Codes stay whole: "N4", "N6.3". "Che IVA" is said of every case. */
function wordsOf(text: string): string[] {
  return normalizeQuestion(text.replace(/\b([nN]\d)(?:\.(\d))?\b/g, "$1x$2"))
    .split(" ")
    .filter((word) => word.length > 2 && word !== "che" && word !== "iva");
}

/** "Pulisco" and "pulire", "casa" and "case". */
function areAlike(one: string, other: string): boolean {
  if (one === other) return true;
  if (/\d/.test(one + other)) return false;
  const shorter = Math.min(one.length, other.length);
  if (shorter < 5) return shorter === 4 && one.length === other.length && one.slice(0, 3) === other.slice(0, 3);
  const shared = Math.max(4, Math.ceil(shorter * 0.65));
  return one.slice(0, shared) === other.slice(0, shared);
}
