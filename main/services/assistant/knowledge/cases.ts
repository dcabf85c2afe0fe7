import type { Company } from "../../../../shared/contracts";
import { monthNames } from "../../../../shared/dates";
import { descending } from "../../../../shared/lists";
import { plainText } from "../reading/words";
import { normalizeQuestion } from "../text";
import type { KnowledgeSection } from "./sections";

// A text on the law begins with what usually holds; then come its cases, "- **Pulizie in un condominio**: 22%". The user
// finds his own among them: nothing here decides what his work or his customer is. A case is called what people ask for,
// and may have several names: "Multa, sanzione", "Furgone o autocarro". Whoever says a whole name reads that case first.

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

export interface AskedOfText {
  question: string;
  spokenOf?: string;
  /** Given where the same text was told just before: then only its lines on what is new are told. */
  again?: Likeness;
  /** "E per Nardi?", "sicuro?" */
  repeated?: "ofOther" | "doubted";
  isFlatRate?: boolean;
  isSeparate?: boolean;
  legalForm?: Company["legalForm"];
}

/** A section as the chat shows it: what usually holds, then the cases, the fitting ones first. */
export function textFor(
  { content, title = "" }: Pick<KnowledgeSection, "content"> & Partial<Pick<KnowledgeSection, "title">>,
  { question: asked, spokenOf: before = "", again, repeated, ...whose }: AskedOfText,
): string {
  const { isFlatRate, isSeparate, legalForm } = whose;
  const question = plainText(asked);
  // The reader has put "xtrimestrepassato" for a quarter.
  const spokenOf = before.replace(/\bx(mese|trimestre|anno)[a-z]+/g, "$1");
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
  // A rule is said again, the steps of a way aren't.
  const [first = ""] = usual;
  const isRule = !first.startsWith("- ");
  if (repeated === "doubted") {
    const names = isRule ? others.slice(0, mostCases).map(({ label }) => label) : [];
    return `${first}${names.length > 0 ? `\nCasi a parte: ${names.join("; ")}.` : ""}`;
  }
  if (repeated) {
    const [called] = calledIn(others, question, "");
    return called ? lineOf(called) : `Vale lo stesso${isRule ? `: ${first}` : "."}`;
  }
  if (again) return moreOn(usual, others, question, spokenOf, again)?.join("\n") ?? nothingMore;
  // "Codice tributo?" after a withholding says no more than the title does: it is asked of what was spoken of.
  const isOfAll = tellingIn(question).every(isSaidIn({ label: title, text: "" }));
  const called = calledIn(others, isOfAll ? `${question} ${spokenOf}` : question, spokenOf);
  const ofForm = isFlatRate ? undefined : legalForm && caseOfForm[legalForm];
  const sure = called.length > 0 ? called : others.filter(({ label }) => label === ofForm);
  // "Entro quando?" after a credit note: what is asked now counts more than what was spoken of.
  const named = sure.length > 0 ? sure : fittingBest(question, others);
  const together = fittingBest(`${question} ${spokenOf}`, others);
  // "Anche sul vino?" after a catering: the wine that is served, not what is sold in bottles.
  const ofBoth = spokenOf && sure.length === 0 ? together.filter((one) => tellingIn(question).some(isSaidIn(one))) : [];
  const fitting = [...new Set([...ofBoth, ...named, ...together])];
  const isLong = others.length > mostCases;
  const told = isLong && fitting.length > 0 ? fitting : [...new Set([...fitting, ...others])].slice(0, mostCases);
  const [best, ...more] = named.length > 0 ? named : together;
  const isOwnAnswer = best !== undefined && (sure.length > 0 || (isLong && more.length < 2));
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

/** Whether a text has a case that is called what is asked: "ogni giorno o a fine mese?" */
export function hasCaseOf(question: string, content: string): boolean {
  const cases = content.split("\n").flatMap((line) => caseIn(line) ?? []);
  return calledIn(cases, question, "").length > 0;
}

/** The cases of which a whole name is said, the fitting first: "entro quando?", "che multa c'è?", "sotto che cifra?" */
function calledIn(cases: readonly Case[], question: string, spokenOf: string): Case[] {
  const said = namesIn(question);
  const isSaid = (name: string) =>
    said.some((word) => word === name || (!saysLittle.has(name) && areAlike(word, name)));
  const called = cases.filter(({ label }) =>
    label.split(/, | \(| o /).some((part) => {
      const names = namesIn(part);
      return names.length > 0 && names.every(isSaid);
    }),
  );
  const fitting = fittingBest(`${question} ${spokenOf}`, called);
  return [...new Set([...fitting, ...called])];
}

/** What an amount, a share and a limit are called: "fino a 100 euro" is asked as "sotto che cifra". */
const sameNames: [RegExp, string][] = [
  // "Entro quando va fatta?" is asked of no "fattura".
  [/\bfatt[oaie]\b/g, ""],
  [/\bregime\b/g, ""],
  [/\brischi\w*/g, "multa"],
  [/\b(?:pc|portatile|notebook)\b/g, "computer"],
  [/\b(?:fino a|meno di)\b/g, "sotto"],
  [/\b(?:oltre|piu di)\b/g, "sopra"],
  [/(?<!\S)(\d\d?)(?: per cento)?(?![\d.,]| euro)/g, "percento$1"],
  [/\b(?:che|quale) (?:cifra|importo|somma)\b|(?<!\S)(?!20\d\d\b)\d[\d.,]*(?: euro)?/g, "cifra"],
];

const namesIn = (text: string) =>
  wordsOf(sameNames.reduce((rest, [names, name]) => rest.replace(names, name), plainText(text)));

/** What was told just before isn't told again. */
export const nothingMore = "Su questo non trovo niente di più preciso.";

/** What a text that was told just before has on what is asked now: most often one line. */
function moreOn(
  usual: string[],
  cases: readonly Case[],
  question: string,
  spokenOf: string,
  isLike: Likeness,
): string[] | undefined {
  const [called] = calledIn(cases, question, spokenOf);
  if (called) return [lineOf(called)];
  const said = wordsOf(question).filter((word) => !saysNothing.test(word));
  const telling = said.filter((word) => !saysLittle.has(word));
  const isWay = usual.length > 1 && usual.every((line) => line.startsWith("- "));
  // "Ok, e come la rimando?", "dove lo trovo?" asks for all steps.
  if (said.length === 0 || (isWay && (said.includes("come") || said.includes("dove")))) return usual;
  const found = linesOn([...usual, ...cases.map(lineOf)], question, isLike);
  // "E se fossero 6.000 euro?" is answered by the amount that usually holds.
  if (found.length === 0) return /\d/.test(question) && /\d/.test(usual.join(" ")) ? usual : undefined;
  const ofUsual = found.filter((line) => usual.includes(line));
  // "Entro quando?" is asked of what usually holds.
  if (telling.length === 0 && ofUsual.length > 0) return ofUsual;
  const [first, ...others] = fittingBest(question, cases);
  if (!first || !found.includes(lineOf(first))) return found.slice(0, 3);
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
  const said = [...new Set(wordsOf(question))].filter((word) => !saysNothing.test(word));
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

/** A line that names a day or a term answers "quando?", too. */
function answersOf(line: string): string[] {
  const isOfDay = new RegExp(`\\bentro\\b|\\b\\d+°? (?:${monthNames.join("|")})\\b`, "i").test(line);
  return isOfDay ? [...wordsOf(line), "quando"] : wordsOf(line);
}

const saysNothing = /^(?:poi|invece|neanche|anche|solo|lui|lei|loro|noi|allora|quindi|adesso|uguale)$/;

/** What any question on the law may say. */
const saysLittle = new Set(
  "anche anno avere averlo chi cifra come con cos cosa dal dalla dei del della delle deve devo dire dopo dove entro euro facciamo faccio fare gli guardo invece lei loro lui mando mese mettere mettiamo metto mia mio neanche nel nella noi non per posso prendere prendo preso puo qual quale quali quando quanta quanti quanto quella quelle quelli quello questa queste questi questo senza sola sole soli solo sono sopra sugli sui sul sulla sulle sullo trovo una uno vale vanno vede vedo vendere vendi vendiamo vendo vuol".split(
    " ",
  ),
);

/** Codes stay whole: "N4", "N6.3". "Che IVA" is said of every case. */
function wordsOf(text: string): string[] {
  return normalizeQuestion(text.replace(/\b([nN]\d)(?:\.(\d))?\b/g, "$1x$2"))
    .replace(/\bsanzion[ei]\b/g, "multa")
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
