/*
 * Turns a section of knowledge into an answer, joining its rule with the user's own figures and
 * the place where the thing is done. The full answer starts from the text that fits the asker's
 * case, adds what ownFigure finds for the names in section.beside, and joins the lines in a fixed
 * order, dropping those that don't apply. A shorter way gives just the title and first line.
 * Another gives the figures without the rule, falling back to a query over sales or taxes, and
 * returns undefined where the question isn't about someone's own data.
 */
import type { AiAction, Counterparty } from "../../../../shared/contracts";
import { todayUtc } from "../../../../shared/dates";
import { isPublicBody } from "../../../../shared/invoices";
import { answerQuery } from "../answering";
import type { AiContext } from "../context";
import { everydayAnswer, isIntent, isOpenTo } from "../everyday/answers";
import { nothingMore, textFor } from "../knowledge/cases";
import { otherDoer, placeOf, waitsForClient, withOwnNames } from "../knowledge/places";
import { outdated } from "../knowledge/quotes";
import type { KnowledgeSection } from "../knowledge/sections";
import { kinds, type QueryFilter } from "../query";
import { formatIsoDate } from "../text";
import { type Asking, asksForOwn, firstOf, ofRule, ownFigure } from "./own-figures";
import type { Told } from "./told";

/** The text itself. What it depends on the user reads off its cases; nobody decides it for him. */
export function tellSection(
  section: KnowledgeSection<string>,
  asking: Asking,
  context: AiContext,
): Told & { isOwn: boolean } {
  const { about = {}, isOrder, isAgain, isLike, repeated, question, spokenOf = "" } = asking;
  const { accountingRegime, companies, companyCount } = context;
  // Legal form and INPS management count only where there is exactly one company; with several,
  // company stays undefined and the text isn't narrowed by either.
  const [company] = companyCount === 1 ? companies.values() : [];
  const content = textFor(section, {
    question: [question, ...customersNamed(about, section, context)].join(" "),
    spokenOf: [spokenOf, ...(about.kind ?? [])].join(" "),
    again: isAgain ? isLike : undefined,
    repeated,
    isFlatRate: accountingRegime && accountingRegime === "forfettario",
    isSeparate: company?.inpsManagement === "gestione_separata" || undefined,
    legalForm: company?.legalForm,
  });
  const intent = section.beside.filter(isIntent).find((one) => isOpenTo(one, context));
  const own = section.beside.flatMap((name) => ownFigure(name, section, asking, context) ?? []);
  const letter = section.beside.includes("reminderLetter") ? own.map(({ text }) => text) : undefined;
  const last = section.beside.includes("lastDay") ? ownFigure("lastDay", section, asking, context) : undefined;
  // The last day replaces all other figures, and a letter goes in word for word, since "Nei tuoi
  // dati:" would end up inside it.
  const told = last ? [last.text] : (letter ?? own.map((one) => `Nei tuoi dati: ${firstOf(one)}`));
  // "Quanto paga di tasse un forfettario?" is asked of others by whoever is none.
  const isOfOthers = accountingRegime !== "forfettario" && /\bforfett/i.test(question);
  const isOwnFirst = !isOfOthers && asksForOwn(asking, section);
  // With own figures to lead, a rule that has nothing more to say is emptied, which also drops its
  // title line below.
  const rule = isOwnFirst && told.length > 0 && content === nothingMore ? "" : content;
  const place = placeOf(section);
  const other = otherDoer(section, context);
  const waits = !other && place && waitsForClient(place, context);
  // Order matters: a refusal or confirmation opens, and own figures stand before the rule if they
  // were asked for, otherwise after it. When the section is told again, they are left out unless
  // they come first.
  const text = [
    isOrder && !letter?.length && `Non posso farlo io${place ? ": ecco dove lo fai tu" : ""}.`,
    repeated === "doubted" && "Confermo.",
    ...(isOwnFirst ? told : []),
    rule && `${section.title}:`,
    validityOf(section),
    other && !isAgain && `- ${other}`,
    other ? rule : withOwnNames(rule, context),
    toAccountant(rule, section, context),
    waits && content !== nothingMore && "- Scegli prima il cliente nel selettore in alto.",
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
  // A sort counts only if it stands as a whole word in the bold start of a list item: "-
  // **Condominio**" lets "condominio" through. Other sorts would add words to the question that no
  // case answers to.
  return sorts.filter((sort) => new RegExp(`^- \\*\\*[^*]*\\b${sort}\\b`, "im").test(content));
}

/**
 * The first match wins, so a public body with a VAT number is "ente pubblico", not "azienda", and
 * a foreign customer without one is "estero", not "privato". A missing country counts as Italy.
 */
function sortOf(customer: Counterparty): string {
  const { denominazione, partitaIva, paese = "IT" } = customer;
  if (isPublicBody(customer)) return "ente pubblico";
  if (/^condomini/i.test(denominazione)) return "condominio";
  if (paese.toUpperCase() !== "IT") return "estero";
  return partitaIva ? "azienda" : "privato";
}

/** "Chiedi al commercialista" is no answer to one: he is shown where it stands. */
function toAccountant(rule: string, { sources: [page] }: KnowledgeSection<string>, { profile }: AiContext) {
  // Only the first line of the rule is tested, so a mention of the accountant further down doesn't
  // bring up the source.
  const isAsked = profile === "commercialista" && /\bcommercialista\b/.test(rule.split("\n")[0]!);
  return isAsked && page && `Per lo studio: la regola completa non è tra i miei testi, controlla qui: ${page.url}`;
}

/** What another text says first, for whoever meant that. */
export function tellBriefly(section: KnowledgeSection<string>, question: string, { accountingRegime }: AiContext) {
  const content = textFor(section, { question, isFlatRate: accountingRegime && accountingRegime === "forfettario" });
  return `${section.title}: ${content.split("\n")[0]!.replace(/^- /, "")}`;
}

/** "Quando si paga l'IVA?" - "e per Nardi?" What a rule comes to for him stands in his figures. */
export function tellOwnFigures(
  section: KnowledgeSection<string>,
  asking: Asking,
  context: AiContext,
): Told | undefined {
  const { about = {}, repeated, question } = asking;
  const { beside, dueDatesOf } = section;
  // "Toce con lo storico quanto viene?"
  const isOfOwn = repeated === "ofOther" || (asksForOwn(asking, section) && !ofRule.test(question));
  // "La fattura scartata entro quando la rimando?" - "e quella di Neri?" His may have been delivered.
  const ofBills = section.id.startsWith("legge") ? ["lateInterest"] : ["invoicesToSend", "unsentInvoice"];
  const isOfBill = repeated === "ofOther" && about.party && beside.some((name) => ofBills.includes(name));
  // Without a named company the figures are told only for a customer's bill, because there is
  // nobody else they could be narrowed to.
  if (!isOfOwn || !(about.company?.length || isOfBill)) return undefined;
  const own = beside.flatMap((name) => ownFigure(name, section, asking, context) ?? []);
  // The document is dropped from the filter, as it would hold the customer's sales to that one
  // invoice.
  if (own.length === 0 && isOfBill)
    return answerQuery({ rows: ["sales"], ask: "overview", only: { ...about, document: undefined } }, context);
  const kind = kinds.filter((one) => dueDatesOf.includes(one));
  // With no figure of its own, a section that names due dates is answered by when the open taxes
  // of those kinds fall due.
  if (own.length === 0 && kind.length > 0)
    return answerQuery({ rows: ["taxes"], state: "open", ask: "when", only: { ...about, kind } }, context);
  if (own.length === 0) return undefined;
  return { text: own.map(firstOf).join("\n"), named: about, actions: own.flatMap(({ actions }) => actions) };
}

function validityOf(section: KnowledgeSection<string>): string | undefined {
  const { from } = section;
  // ISO dates compare as text. A rule that starts today is already in force, so it gets the check
  // for outdated text instead of "Vale dal".
  return from && from > todayUtc() ? `Vale dal ${formatIsoDate(from)}.` : outdated(section);
}
