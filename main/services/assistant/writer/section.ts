import { flatRateLimit } from "../../../../shared/companies";
import type { AiAction, Counterparty } from "../../../../shared/contracts";
import { todayUtc } from "../../../../shared/dates";
import { isPublicBody } from "../../../../shared/invoices";
import { answerQuery } from "../answering";
import type { AiContext } from "../context";
import { everydayAnswer, isIntent, isOpenTo } from "../everyday/answers";
import { type Likeness, nothingMore, textFor } from "../knowledge/cases";
import { otherDoer, placeOf, waitsForClient, withOwnNames } from "../knowledge/places";
import { outdated } from "../knowledge/quotes";
import type { KnowledgeSection } from "../knowledge/sections";
import type { Query, QueryFilter } from "../query";
import type { LatePayment } from "../reading/asked";
import { formatIsoDate } from "../text";
import { closablePeriod } from "./closing";
import { earnedBeforeTaxes, flatRateTaxes, flatRateTaxesOn } from "./flat-rate";
import { lateInterest } from "./late-interest";
import { movedDay } from "./moved-day";
import { reminderLetter } from "./reminder";
import { stampDuty } from "./stamp-duty";
import { taxCodes } from "./tax-codes";
import { invoicesToSend, unsentInvoice } from "./to-send";
import type { Told } from "./told";

/** What a figure beside a text is worked out for. */
type Sum = Pick<Asking, "taxes" | "late" | "amount">;

/** The company's own figures that a text may have beside it, as the texts call them. The name of an intent does as well. */
export const figures: Record<
  string,
  Query | ((context: AiContext, text: string, about: QueryFilter, asked: Sum) => Query | string | undefined)
> = {
  vatToPay: { rows: ["taxes"], state: "open", only: { kind: ["iva"] }, ask: "when" },
  vatCredit: { rows: ["taxes"], value: "credit", only: { kind: ["iva"] }, ask: "amount" },
  withholdings: { rows: ["taxes"], state: "open", only: { kind: ["ritenute"] }, ask: "amount" },
  suffered: { rows: ["collections"], value: "withheld", ask: "amount" },
  contributions: { rows: ["taxes"], state: "open", only: { kind: ["inps"] }, ask: "amount" },
  nextContributions: { rows: ["taxes"], state: "open", only: { kind: ["inps"] }, ask: "when" },
  // "Se pago l'IVA con 20 giorni di ritardo?" is asked of what isn't late yet.
  lateTaxes: (_context, _text, _about, { taxes, late }) => ({
    ...{ rows: ["taxes"], value: "lateCost", ask: "amount" },
    ...(late?.daysLate ? { state: "open", only: { kind: taxes?.kind } } : { state: "late" }),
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
  closablePeriod: (context, _text, _about, { late }) => closablePeriod(context, late?.time?.periods[0]?.to.slice(0, 7)),
};

/** What a text tells how to work out, and when to pay: whoever asks how much or when it is hears that first. */
const sums = ["flatRateTaxes", "flatRateLimit", "lateTaxes", "lateInterest", "vatAdvance", "stampDuty"];
const days = ["flatRateTaxes", "vatAdvance", "vatToPay", "nextContributions", "stampDuty"];

/** "Entro quando la devo mandare?", "quando scade?", "sono in tempo?", but not "entro quando si manda una fattura?" */
const ofThatInvoice =
  /^(?:e )?(?:(?:per )?quando(?: (?:scade|è))?|scad\w+(?: quando)?|.*\bin tempo)\W*$|^(?:e )?(?:entro|quant[oi] (?:giorni|tempo))(?: \w+){1,2}\W*$|\bv(?:a|anno) \w+(?:[aiu]|fat)t[ae](?: (?:entro )?quando)?\W*$|\bl[ae] (?:dev|(?:ri)?mand|invi|sped|posso)\w*|\b(?:mand|invi|sped|trasmett)[aei]r(?:l[ae]\b|e l[ae]\b)/i;

const ofOtherInterest = /\b(?:privat|condomin|percent|per cento|tasso\b|(?:di|a) quant)/i;

const ofRule = /\b(?:come|chi|cosa|cos|che|perch[eé]|posso|devo|dove|serve)\b/i;

/** "Quante tasse pago?", "acconto IVA?", but not "su 30.000 euro?" nor "come si calcola?" */
function asksForOwn(
  { question, about = {}, spokenOf = "", late, amount }: Asking,
  { beside }: KnowledgeSection<string>,
): boolean {
  // What was worked out for the days or the amount that the question names.
  if (late?.daysLate && beside.includes("lateTaxes")) return !/\b(?:percent|per cento)/i.test(question);
  if (amount && beside.includes("flatRateTaxes")) return true;
  if (beside.includes("unsentInvoice")) return true;
  if (beside.includes("closablePeriod")) return /\b(?:può|puo'?|posso|possiamo|manca|pront\w+)(?!\w)/i.test(question);
  // "Mi scrivi due righe da mandargli?", but not "come gli mando un sollecito?"
  if (beside.includes("reminderLetter")) return !/^(?!.*\brighe\b).*\b(?:come|dove|posso|cosa)\b/i.test(question);
  // "Entro quando devo mandare la fattura 4?"
  if (beside.includes("invoicesToSend"))
    return Boolean(about.document?.length || about.party?.length) || ofThatInvoice.test(question);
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

interface Asking {
  question: string;
  /** What it goes on from. */
  spokenOf?: string;
  about?: QueryFilter;
  taxes?: QueryFilter;
  late?: LatePayment;
  amount?: number;
  isOrder?: boolean;
  isAgain?: boolean;
  isLike?: Likeness;
}

/** The text itself. What it depends on the user reads off its cases; nobody decides it for him. */
export function tellSection(
  section: KnowledgeSection<string>,
  asking: Asking,
  context: AiContext,
): Told & { isOwn: boolean } {
  const { about = {}, isOrder, isAgain, isLike, question, spokenOf = "" } = asking;
  const { accountingRegime, companies, companyCount } = context;
  const [company] = companyCount === 1 ? companies.values() : [];
  const content = textFor(section, {
    question: [question, ...customersNamed(about, section, context)].join(" "),
    spokenOf: [spokenOf, ...(about.kind ?? [])].join(" "),
    again: isAgain ? isLike : undefined,
    isFlatRate: accountingRegime && accountingRegime === "forfettario",
    isSeparate: company?.inpsManagement === "gestione_separata" || undefined,
    legalForm: company?.legalForm,
  });
  const intent = section.beside.filter(isIntent).find((one) => isOpenTo(one, context));
  const own = section.beside.flatMap((name) => ownFigure(name, section, asking, context) ?? []);
  const letter = section.beside.includes("reminderLetter") ? own.map(({ text }) => text) : undefined;
  const told = letter ?? own.map((one) => `Nei tuoi dati: ${firstOf(one)}`);
  // "Quanto paga di tasse un forfettario?" is asked of others by whoever is none.
  const isOfOthers = accountingRegime !== "forfettario" && /\bforfett/i.test(question);
  const isOwnFirst = !isOfOthers && asksForOwn(asking, section);
  const rule = isOwnFirst && told.length > 0 ? content.replace(`${nothingMore}\n`, "") : content;
  const place = placeOf(section);
  const other = otherDoer(section, context);
  const waits = !other && place && waitsForClient(place, context);
  const text = [
    isOrder && !letter?.length && `Non posso farlo io${place ? ": ecco dove lo fai tu" : ""}.`,
    ...(isOwnFirst ? told : []),
    `${section.title}:`,
    validityOf(section),
    other && !isAgain && `- ${other}`,
    other ? rule : withOwnNames(rule, context),
    toAccountant(rule, section, context),
    waits && "- Scegli prima il cliente nel selettore in alto.",
    ...(isOwnFirst || isAgain ? [] : told),
    intent && !isAgain && everydayAnswer(intent, context).text,
  ];
  const [invoiceId] = about.document ?? [];
  const actions: AiAction[] = [
    ...(place
      ? [{ ...place, companyId: context.companyId, tone: "primary" as const, ...(invoiceId && { invoiceId }) }]
      : []),
    ...own.flatMap(({ actions: others }) => others),
  ];
  return { text: text.filter(Boolean).join("\n"), named: about, actions, isOwn: isOwnFirst && told.length > 0 };
}

/** "E per Cantieri Bruni?" What a customer is tells which case is his, where one is called so. */
function customersNamed(
  { party = [] }: QueryFilter,
  { content }: KnowledgeSection<string>,
  { customers }: AiContext,
): string[] {
  const sorts = customers.flatMap((one) => (party.includes(one.id) && one.kind !== "fornitore" ? sortOf(one) : []));
  return sorts.filter((sort) => new RegExp(`^- \\*\\*[^*]*\\b${sort}\\b`, "im").test(content));
}

function sortOf(customer: Counterparty): string {
  const { denominazione, partitaIva, paese = "IT" } = customer;
  if (isPublicBody(customer)) return "ente pubblico";
  if (/^condomini/i.test(denominazione)) return "condominio";
  if (paese.toUpperCase() !== "IT") return "estero";
  return partitaIva ? "azienda" : "privato";
}

/** "Chiedi al commercialista" is no answer to one: he is shown where it stands. */
function toAccountant(rule: string, { sources: [page] }: KnowledgeSection<string>, { profile }: AiContext) {
  const isAsked = profile === "commercialista" && /\bcommercialista\b/.test(rule.split("\n")[0]!);
  return isAsked && page && `Per lo studio: la regola completa non è tra i miei testi, controlla qui: ${page.url}`;
}

/** What another text says first, for whoever meant that. */
export function tellBriefly(section: KnowledgeSection<string>, question: string, { accountingRegime }: AiContext) {
  const content = textFor(section, { question, isFlatRate: accountingRegime && accountingRegime === "forfettario" });
  return `${section.title}: ${content.split("\n")[0]!.replace(/^- /, "")}`;
}

/** "Toce con lo storico quanto viene?" Where the text has no answer to what is asked of a client, his figures may have it. */
export function tellOwnFigures(
  section: KnowledgeSection<string>,
  asking: Asking,
  context: AiContext,
): Told | undefined {
  const { about = {}, question } = asking;
  const isOfClient = about.company?.length && !ofRule.test(question);
  if (!isOfClient || !asksForOwn(asking, section)) return undefined;
  const own = section.beside.flatMap((name) => ownFigure(name, section, asking, context) ?? []);
  if (own.length === 0) return undefined;
  return { text: own.map(firstOf).join("\n"), named: about, actions: own.flatMap(({ actions }) => actions) };
}

const besideFirst = /^(?:Già scaduti|Con lo storico)/;

/** What it says first, what is overdue, and how it is worked out. */
function firstOf({ text }: Told): string {
  const [first, ...others] = text.split("\n");
  return [first, ...others.filter((line) => besideFirst.test(line))].join(" ");
}

function ownFigure(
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

function validityOf(section: KnowledgeSection<string>): string | undefined {
  const { from } = section;
  return from && from > todayUtc() ? `Vale dal ${formatIsoDate(from)}.` : outdated(section);
}
