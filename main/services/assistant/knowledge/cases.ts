import type { Company } from "../../../../shared/contracts";
import { descending } from "../../../../shared/lists";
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

/** A section as the chat shows it: what usually holds, then the cases, the fitting ones first. */
export function textFor(
  { content, title = "" }: Pick<KnowledgeSection, "content"> & Partial<Pick<KnowledgeSection, "title">>,
  question: string,
  isFlatRate: boolean | undefined,
  spokenOf = "",
  isSeparate?: boolean,
  legalForm?: Company["legalForm"],
): string {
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
  // "Entro quando?" after a credit note: what is asked now counts more than what was spoken of.
  const ofForm = others.filter(isOfForm(question, isFlatRate ? undefined : legalForm));
  const asked = ofForm.length > 0 ? ofForm : fittingBest(question, others);
  const together = fittingBest(`${question} ${spokenOf}`, others);
  // "Anche sul vino?" after a catering: the wine that is served, not what is sold in bottles.
  const ofBoth =
    spokenOf && ofForm.length === 0 ? together.filter((one) => tellingIn(question).some(isSaidIn(one))) : [];
  const fitting = [...new Set([...ofBoth, ...asked, ...together])];
  const isLong = others.length > mostCases;
  const told = isLong && fitting.length > 0 ? fitting : [...new Set([...fitting, ...others])].slice(0, mostCases);
  const usual = lines.filter((line) => !caseIn(line));
  const [first, ...more] = asked.length > 0 ? asked : together;
  // Of a short section a case comes first only if all that what usually holds doesn't speak of stands in it: "e se è un privato?"
  const isUsual = isSaidIn({ label: title, text: usual.join(" ") });
  const particular = tellingIn(question).filter((word) => !isUsual(word));
  const isWhole = (one: Case) => particular.some(isSaidIn({ ...one, text: "" })) && particular.every(isSaidIn(one));
  const isOwnAnswer =
    first !== undefined && (ofForm.length > 0 || (isLong ? more.length < 2 : asked.length === 1 && isWhole(first)));
  const left = others.filter((one) => !told.includes(one)).map(({ label }) => label);
  const ofCases = told.map(({ label, text }) => `- **${label}**: ${text}`);
  // "Che IVA ha il vino?" has an answer of its own, what usually holds stands below it.
  const ownAnswers = ofCases.splice(0, isOwnAnswer ? (isLong ? told.length : 1) : 0);
  return [
    ...ownAnswers,
    ...usual,
    ...ofCases,
    ...(left.length > 0 && left.length <= mostCases ? [`Altri casi: ${left.join("; ")}.`] : []),
  ].join("\n");
}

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

/** What any question on the law may say. */
const saysLittle = new Set(
  "anche anno avere chi come con cosa cos dal dalla dei del della delle deve devo dire dopo dove euro fare faccio gli guardo mando mese mettere mettiamo metto mia mio nel nella non per posso qual quale quali quando quanta quanti quanto senza sola sole soli solo sono sopra sugli sui sul sulla sulle sullo trovo una uno vale vanno vede vedo vendere vendi vendiamo vendo vuol".split(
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
