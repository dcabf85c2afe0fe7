import type { Company, Invoice } from "../../../shared/contracts";
import { dateIso, monthLabel, monthNames, todayUtc } from "../../../shared/dates";
import { descending } from "../../../shared/lists";
import { withoutAccents } from "../../../shared/text";
import { classifyConversationalIntent, classifyProfessionalScope } from "./guards";
import { classifyOperationalIntent } from "./operational/intents";
import { anyOf, holdsPhrase, normalizeQuestion } from "./text";

// What a question means beside what it is about: as people write it in a hurry, after others, of a month, a client, an
// invoice.

const shortForms: Record<string, string> = {
  nn: "non",
  qnt: "quanto",
  qnti: "quanti",
  qnte: "quante",
  xke: "perche",
  xche: "perche",
  perke: "perche",
  cmq: "comunque",
  fatt: "fattura",
  ft: "fattura",
};

const usualWords = [
  ...["fattura", "fatture", "fatturato", "scadenza", "scadenze", "incasso", "incassi", "pagamento", "pagamenti"],
  ...["liquidazione", "bilancio", "registrazione", "documento", "documenti", "fornitore", "fornitori", "cliente"],
  ...["clienti", "quietanza", "ravvedimento", "contributi", "contabilita", "riconciliazione"],
];

/** Whether a word says nothing of the work that Kelvo helps with. */
function isUnknown(word: string): boolean {
  return classifyProfessionalScope(word) === "ambiguous";
}

/** What is left of a word without one of its letters. */
function shortened(word: string): string[] {
  return [...word].map((_, place) => word.slice(0, place) + word.slice(place + 1));
}

/** One letter too many, too few or wrong, or two that have changed places. */
function isSlipOf(usual: string, typed: string): boolean {
  const [is, should] = [shortened(typed), shortened(usual)];
  return is.includes(usual) || should.includes(typed) || is.some((rest) => should.includes(rest));
}

/** The question in whole words: "fattrue nn pagate" as "fatture non pagate". */
export function spellOut(question: string): string {
  return question.replace(/\p{L}+/gu, (word) => {
    const typed = withoutAccents(word).toLowerCase();
    const maySlip = typed.length > 5 && isUnknown(typed);
    const meant = maySlip ? usualWords.find((usual) => isSlipOf(usual, typed)) : shortForms[typed];
    return meant ?? word;
  });
}

const month = `(${monthNames.join("|")}|mese scorso|questo mese|20\\d\\d)`;

/** "E a novembre?", "Di marzo?", "Quando?": what only goes on from something else. */
const links = new RegExp(
  `^(e|ed|invece|anche)\\b|^(ok |si )?(ma )?(quali|quale|quando|perche|quanto|quanti|quante|chi|come mai)( sono| scadono)?$|^(a|ad|di|in|nel|del|per) ${month}$`,
);

function goesOn(question: string): boolean {
  const text = normalizeQuestion(question);
  return links.test(text) && text.split(" ").length <= 8;
}

/**
 * A question that goes on from an earlier one, with what it leaves out: all of that one above it, or the time alone where
 * it has a subject of its own. `earlier` are those before it, the oldest first.
 */
export function withItsBeginning(question: string, earlier: readonly string[]): string {
  const beginning =
    goesOn(question) && earlier.findLast((asked) => !goesOn(asked) && !classifyConversationalIntent(asked));
  if (!beginning) return question;
  const hasSubject = classifyProfessionalScope(question) !== "ambiguous" || classifyOperationalIntent(question);
  if (!hasSubject) return `${beginning}\n${question}`;
  const period = askedPeriod(question) ? undefined : askedPeriod(beginning);
  return period ? `${question} ${period.label}` : question;
}

// The time it is about

export interface AskedPeriod {
  /** "ottobre 2026". */
  label: string;
  /** Each as YYYY-MM. */
  months: string[];
}

const quarters = ["primo|1|i", "secondo|2|ii", "terzo|3|iii", "quarto|4|iv"].map(
  (ordinal) => new RegExp(`\\b(${ordinal}) trimestre\\b`),
);

/** The quarter that a text names, 1 to 4: the last one is that which has ended. */
function namedQuarter(text: string, month: number): number {
  const current = Math.ceil(month / 3);
  if (/\b(questo trimestre|trimestre (corrente|in corso))\b/.test(text)) return current;
  if (/\b((ultimo|scorso) trimestre|trimestre (scorso|passato))\b/.test(text)) return current - 1;
  return quarters.findIndex((form) => form.test(text)) + 1 || Number.NaN;
}

/**
 * The month, quarter or year that a question names last. A month without its year is the last one, for what falls due the
 * nearest one.
 */
export function askedPeriod(question: string, meant: "last" | "nearest" = "last"): AskedPeriod | undefined {
  const [year, month] = todayUtc().split("-").map(Number) as [number, number];
  const text = normalizeQuestion(question);
  const said = /.*\b(20\d\d)\b/.exec(text)?.[1];
  const named = monthNames
    .map((name, index) => ({ number: index + 1, place: ` ${text} `.lastIndexOf(` ${name} `) }))
    .filter(({ place }) => place >= 0)
    .sort(descending(({ place }) => place))[0];
  if (named) {
    const { number } = named;
    const ahead = number - month;
    const ofYear = year - Number(ahead > (meant === "last" ? 0 : 6)) + Number(meant === "nearest" && ahead < -6);
    return ofMonths(Number(said ?? ofYear), number);
  }
  const quarter = namedQuarter(text, month);
  if (quarter === 0) return ofMonths(year - 1, 10, 12);
  if (quarter > 0) return ofMonths(Number(said ?? year), quarter * 3 - 2, quarter * 3);
  if (/\b(mese (scorso|passato)|scorso mese)\b/.test(text)) {
    return month > 1 ? ofMonths(year, month - 1) : ofMonths(year - 1, 12);
  }
  if (/\b(questo mese|mese corrente)\b/.test(text)) return ofMonths(year, month);
  if (/\b(anno scorso|scorso anno)\b/.test(text)) return ofMonths(year - 1, 1, 12);
  if (said || /\b(quest anno|questo anno|anno in corso|da inizio anno)\b/.test(text)) {
    return ofMonths(Number(said ?? year), 1, 12);
  }
  return undefined;
}

function ofMonths(year: number, first: number, last = first): AskedPeriod {
  const months = Array.from({ length: last - first + 1 }, (_, index) => dateIso(year, first + index, 1).slice(0, 7));
  const label = { 1: monthLabel(months[0]!), 3: `${Math.ceil(last / 3)}° trimestre ${year}` }[months.length];
  return { label: label ?? String(year), months };
}

// Whom and what it names

/** The invoices with the number that a question names last. */
export function namedInvoices(question: string, invoices: readonly Invoice[]): Invoice[] {
  const mention =
    /.*(?:\b(?:fattura|nota(?: di (?:credito|debito))?|td\d\d)|(?:^|\n)(?:e )?la)\s+(?:n\.?|nr\.?|num\.?|numero|n°)?\s*([\w/-]*\d)/is;
  const [number = "", year] = (mention.exec(question)?.[1]?.toLowerCase() ?? "").split(/\/(?=20\d\d$)/);
  if (!number) return [];
  const found = invoices.filter((invoice) => invoice.number.toLowerCase() === number);
  const latest = Math.max(...found.map((invoice) => invoice.year));
  return found.filter((invoice) => invoice.year === Number(year ?? latest));
}

/** Words that stand in many names and in many questions. */
const usualInNames = anyOf(
  ...["altr…", "nuov…", "prim…", "ultim…", "grand…", "buon…", "bell…", "ital…", "centr…", "serviz…", "grupp…"],
  ...["casa", "soci…", "oggi", "domani", "luce", "sole", "mare", "strada", "futur…", "costruzion…", "immobiliar…"],
  ...["general…", ...monthNames],
);

/**
 * The one company that a question names, by any word of its name. Words of `otherNames`, such as those of customers and
 * accounts, are meant otherwise.
 */
export function namedCompany(
  question: string,
  companies: readonly Company[],
  otherNames: readonly string[],
): Company | undefined {
  const wordsOf = (name: string) => normalizeQuestion(name).split(" ");
  const others = new Set(otherNames.flatMap(wordsOf));
  const isDistinctive = (word: string) =>
    word.length > 3 && !others.has(word) && !usualInNames.test(word) && isUnknown(word);
  for (const line of question.split("\n").reverse()) {
    // Cases have the colours of a traffic light, and clients too.
    const text = normalizeQuestion(line).replace(/\b(casi|semafori|documenti|movimenti) (rossi|verdi)\b/g, "$1");
    const named = companies.filter(({ ragioneSociale }) =>
      wordsOf(ragioneSociale).some((word) => holdsPhrase(text, word) && isDistinctive(word)),
    );
    if (named.length > 0) return named.length === 1 ? named[0] : undefined;
  }
  return undefined;
}
