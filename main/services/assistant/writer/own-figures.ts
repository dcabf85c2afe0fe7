import { flatRateLimit } from "../../../../shared/companies";
import { formatEuro } from "../../../../shared/format";
import { answerQuery } from "../answering";
import type { AiContext } from "../context";
import type { Likeness } from "../knowledge/cases";
import type { KnowledgeSection } from "../knowledge/sections";
import type { Query, QueryFilter } from "../query";
import type { Asked } from "../reading/asked";
import { doubledBills } from "../rows/flaws";
import { closablePeriod } from "./closing";
import { earnedBeforeTaxes, flatRateTaxes, flatRateTaxesOn } from "./flat-rate";
import { lastDay } from "./last-day";
import { lateInterest } from "./late-interest";
import { movedDay } from "./moved-day";
import { reminderLetter } from "./reminder";
import { stampDuty } from "./stamp-duty";
import { taxCodes } from "./tax-codes";
import { invoicesToSend, unsentInvoice } from "./to-send";
import type { Told } from "./told";

// One's own figures beside a text of the law.

/** What is asked of a text. */
export type Asking = Partial<Extract<Asked, { is: "section" }>> & { question: string; isLike?: Likeness };

/** What a figure beside a text is worked out for. */
type Sum = Pick<Asking, "taxes" | "late" | "day" | "amount">;

/** Which bills may be there twice, and the VAT that is taken off twice by them. */
function doubles(context: AiContext): string | undefined {
  const found = doubledBills(context).map(({ title, total, net }) => `${title}, IVA ${formatEuro(total - net)}`);
  return found.length > 0 ? `da togliere, se è la stessa: ${found.join("; ")}.` : undefined;
}

/** The company's own figures that a text may have beside it, as the texts call them. The name of an intent does as well. */
export const figures: Record<
  string,
  Query | ((context: AiContext, text: string, about: QueryFilter, asked: Sum) => Query | string | undefined)
> = {
  vatRhythm: ({ companyCount }) => (companyCount === 1 ? { rows: ["companies"], ask: ["vatRhythm"] } : undefined),
  vatToPay: { rows: ["taxes"], state: "open", only: { kind: ["iva"] }, ask: "when" },
  vatCredit: { rows: ["taxes"], value: "credit", only: { kind: ["iva"] }, ask: "amount" },
  withholdings: { rows: ["taxes"], state: "open", only: { kind: ["ritenute"] }, ask: "amount" },
  suffered: { rows: ["collections"], value: "withheld", ask: "amount" },
  contributions: { rows: ["taxes"], state: "open", only: { kind: ["inps"] }, ask: "amount" },
  nextContributions: { rows: ["taxes"], state: "open", only: { kind: ["inps"] }, ask: "when" },
  // "Se pago l'IVA con 20 giorni di ritardo?" is asked of what isn't late yet, and of no other tax.
  lateTaxes: (_context, _text, _about, { taxes, late }) => ({
    ...{ rows: ["taxes"], value: "lateCost", ask: "amount" },
    ...{ state: late?.daysLate ? "open" : "late", only: { kind: taxes?.kind } },
  }),
  vatAdvance: { rows: ["taxes"], state: "open", only: { kind: ["iva"], matter: ["acconto"] }, ask: "when" },
  openTaxes: { rows: ["taxes"], state: "open", ask: "amount" },
  openInvoices: { rows: ["sales"], state: "open", ask: "amount" },
  lateInvoices: { rows: ["sales"], state: "late", ask: "amount" },
  lateInterest,
  refusedInvoices: { rows: ["sales"], state: "refused", ask: "amount" },
  invoicesToSend,
  flatRateLimit: { rows: ["collections"], against: { limit: flatRateLimit }, ask: "amount" },
  flatRateTaxes: (context, _text, _about, { amount }) =>
    (amount ? flatRateTaxesOn(amount, context) : flatRateTaxes(context)) ?? earnedBeforeTaxes(context),
  movedDay,
  reminderLetter: (context, _text, about) => reminderLetter(context, about),
  stampDuty,
  taxCodes: (context, text, about, { taxes }) => taxCodes(context, text, { ...about, ...taxes }),
  unsentInvoice,
  doubles,
  lastDay: (_context, text, _about, { day }) => day && lastDay(text, day),
  closablePeriod: (context, _text, _about, { late }) => closablePeriod(context, late?.time?.periods[0]?.to.slice(0, 7)),
};

/** What a text tells how to work out, and when to pay: whoever asks how much or when it is hears that first. */
const sums = ["flatRateTaxes", "flatRateLimit", "lateTaxes", "lateInterest", "vatAdvance", "stampDuty"];
const days = ["flatRateTaxes", "vatAdvance", "vatToPay", "nextContributions", "stampDuty"];

const ofOtherInterest = /\b(?:privat|condomin|percent|per cento|tasso\b|(?:di|a) quant)/i;

/** "Come si calcola?", "chi paga?" */
export const ofRule = /\b(?:come|chi|cosa|cos|che|perch[eé]|posso|devo|dove|serve)\b/i;

/** "Entro quando la devo mandare?", but not "entro quando si manda una fattura?" */
const ofThatInvoice = [
  // "Quando scade?", "per quando?", "sono in tempo?"
  /^(?:e )?(?:(?:per )?quando(?: (?:scade|è))?|scad\w+(?: quando)?|.*\bin tempo)\W*$/i,
  // "Quanti giorni ho?"
  /^(?:e )?(?:entro|quant[oi] (?:giorni|tempo))(?: \w+){1,2}\W*$/i,
  // "Va rifatta entro quando?"
  /\bv(?:a|anno) \w+(?:[aiu]|fat)t[ae](?: (?:entro )?quando)?\W*$/i,
  // "La rimando domani?"
  /\bl[ae] (?:dev|(?:ri)?mand|invi|sped|posso)/i,
  // "Quanto ho per spedirla?"
  /\b(?:mand|invi|sped|trasmett)[aei]r(?:l[ae]\b|e l[ae]\b)/i,
];

const iPay = "\\b(?:facci(?:o|amo)|vers(?:o|iamo)|pag(?:o|hiamo))\\b";
const ownRhythm = new RegExp(`\\bogni quanto\\b.*${iPay}|${iPay}.*\\bogni\\b`, "i");

type Said = Required<Pick<Asking, "question" | "about">>;

/** Figures that are told first, or not, whatever else stands beside the text. */
const sayWhether: Record<string, (said: Said) => boolean> = {
  unsentInvoice: () => true,
  // "Io l'IVA la faccio tutti i mesi o ogni tre?", but not "conviene versarla ogni tre?"
  vatRhythm: ({ question }) => ownRhythm.test(question),
  // "Quale delle due levo?", "quanta IVA in più ho scaricato?"
  doubles: ({ question }) => /\b(?:(?:qual|quant)\w+|iva)\b/i.test(question),
  // "Posso chiudere ottobre?", but not "come si chiude un mese?"
  closablePeriod: ({ question }) => /\b(?:può|puo'?|posso|possiamo|manca|pront\w+)(?!\w)/i.test(question),
  // "Mi scrivi due righe da mandargli?", but not "come gli mando un sollecito?"
  reminderLetter: ({ question }) => /\brighe\b/i.test(question) || !/\b(?:come|dove|posso|cosa)\b/i.test(question),
  // "Entro quando devo mandare la fattura 4?"
  invoicesToSend: ({ question, about }) =>
    Boolean(about.document?.length || about.party?.length) || ofThatInvoice.some((one) => one.test(question)),
};

/** "Quante tasse pago?", "acconto IVA?", but not "su 30.000 euro?" nor "come si calcola?" */
export function asksForOwn(
  { question, about = {}, spokenOf = "", late, day, amount }: Asking,
  { beside }: KnowledgeSection<string>,
): boolean {
  // What was worked out for the days or the amount that the question names.
  if (late?.daysLate && beside.includes("lateTaxes")) return !/\b(?:percent|per cento)/i.test(question);
  if (day && beside.includes("lastDay")) return true;
  if (amount && beside.includes("flatRateTaxes")) return true;
  const decides = beside.map((name) => sayWhether[name]).find(Boolean);
  if (decides) return decides({ question, about });
  // "Quanto trattengo all'avvocato Bruni?"
  const isOfNamed = about.document?.length || (about.party?.length && !/\d/.test(question));
  if (isOfNamed && /\b(?:quant\w+|quando|entro)\b/i.test(question)) return true;
  if (/\b(?!20\d\d\b)\d/.test(question)) return false;
  // "Quanti interessi chiedo a un privato?" One's own figures leave him out. "Quanto per cento?" asks for the rate.
  if (beside.includes("lateInterest") && ofOtherInterest.test(question)) return false;
  if (/\bcod(?:ic[ei])?\b/i.test(`${spokenOf} ${question}`) && beside.includes("taxCodes")) return true;
  const isOfDay = /\bquando\b/i.test(question);
  const asked = isOfDay
    ? days
    : /\bquant[oaie]\b|\bche (?:multa|sanzione)\b|\ba che punto\b|\b(?:io|noi)\W*$/i.test(question)
      ? [...sums, "suffered"]
      : ofRule.test(question)
        ? []
        : [...sums, "nextContributions"];
  return beside.some((name) => asked.includes(name));
}

const besideFirst = /^(?:Già scaduti|Con lo storico)/;

/** What it says first, what is overdue, and how it is worked out. */
export function firstOf({ text }: Told): string {
  const [first, ...others] = text.split("\n");
  return [first, ...others.filter((line) => besideFirst.test(line))].join(" ");
}

export function ownFigure(
  name: string,
  { content }: KnowledgeSection<string>,
  { about = {}, ...asked }: Asking,
  context: AiContext,
): Told | undefined {
  const figure = figures[name];
  const query = typeof figure === "function" ? figure(context, content, about, asked) : figure;
  if (typeof query === "string") return { text: query, named: {}, actions: [] };
  if (!query) return undefined;
  const matter = query.only?.matter ?? about.matter;
  // "Che multa ho sull'IVA di luglio?"
  const ofTax = query.value === "lateCost" ? asked.late : undefined;
  const told = answerQuery({ ...query, ...ofTax, only: { ...query.only, ...about, matter } }, context);
  return told.isEmpty ? undefined : told;
}
