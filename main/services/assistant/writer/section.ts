import { flatRateLimit } from "../../../../shared/companies";
import type { AiAction } from "../../../../shared/contracts";
import { todayUtc } from "../../../../shared/dates";
import { answerQuery } from "../answering";
import type { AiContext } from "../context";
import { everydayAnswer, isIntent, isOpenTo } from "../everyday/answers";
import { textFor } from "../knowledge/cases";
import { otherDoer, placeOf, waitsForClient, withOwnNames } from "../knowledge/places";
import { outdated } from "../knowledge/quotes";
import type { KnowledgeSection } from "../knowledge/sections";
import type { Query, QueryFilter } from "../query";
import { monthsPeriod } from "../rows/taxes";
import { formatIsoDate } from "../text";
import { flatRateTaxes } from "./flat-rate";
import type { Told } from "./tell";

/** The company's own figures that a text may have beside it, as the texts call them. The name of an intent does as well. */
export const figures: Record<string, Query | ((context: AiContext) => Query | string | undefined)> = {
  vatToPay: { rows: ["taxes"], state: "open", only: { kind: ["iva"] }, ask: "amount" },
  vatCredit: { rows: ["taxes"], value: "credit", only: { kind: ["iva"] }, ask: "amount" },
  withholdings: { rows: ["taxes"], state: "open", only: { kind: ["ritenute"] }, ask: "amount" },
  contributions: { rows: ["taxes"], state: "open", only: { kind: ["inps"] }, ask: "amount" },
  lateTaxes: { rows: ["taxes"], state: "late", value: "lateCost", ask: "amount" },
  // What the advance is reckoned on.
  vatBefore: () => {
    const december = monthsPeriod([`${Number(todayUtc().slice(0, 4)) - 1}-12`]);
    return { rows: ["taxes"], only: { kind: ["iva"] }, ask: "amount", time: { periods: [december], by: "taxPeriod" } };
  },
  openTaxes: { rows: ["taxes"], state: "open", ask: "amount" },
  openInvoices: { rows: ["sales"], state: "open", ask: "amount" },
  lateInvoices: { rows: ["sales"], state: "late", ask: "amount" },
  refusedInvoices: { rows: ["sales"], state: "refused", ask: "amount" },
  unsentInvoices: { rows: ["sales"], state: "unsent", ask: "amount" },
  flatRateLimit: { rows: ["collections"], against: { limit: flatRateLimit }, ask: "amount" },
  flatRateTaxes,
};

/** What a text tells how to work out: whoever asks how much it is hears that first. */
const workedOut = new Set(["flatRateTaxes", "flatRateLimit", "lateTaxes"]);

interface Asking {
  question: string;
  /** What it goes on from. */
  spokenOf?: string;
  about?: QueryFilter;
  isOrder?: boolean;
}

/** The text itself. What it depends on the user reads off its cases; nobody decides it for him. */
export function tellSection(
  section: KnowledgeSection<string>,
  { about = {}, isOrder, question, spokenOf = "" }: Asking,
  context: AiContext,
): Told {
  const { accountingRegime } = context;
  const said = [question, spokenOf, ...(about.kind ?? [])].join(" ");
  const content = textFor(section, said, accountingRegime && accountingRegime === "forfettario");
  const intent = section.beside.filter(isIntent).find((one) => isOpenTo(one, context));
  const own = section.beside.flatMap((name) => ownFigure(name, about, context) ?? []);
  const told = own.map((one) => `Nei tuoi dati: ${one.text.split("\n")[0]}`);
  // "Quante tasse pago su 30.000 euro?" is asked of no one's own.
  const isOfSum =
    /^(?!.*\b(?!20\d\d\b)\d).*\bquant[oaie]\b/is.test(question) && section.beside.some((name) => workedOut.has(name));
  const place = placeOf(section);
  const other = otherDoer(section, context);
  const first = other ?? (place && waitsForClient(place, context) && "Scegli prima il cliente nel selettore in alto.");
  const text = [
    isOrder && `Non posso farlo io${place ? ": ecco dove lo fai tu" : ""}.`,
    ...(isOfSum ? told : []),
    `${section.title}:`,
    validityOf(section),
    first && `- ${first}`,
    other ? content : withOwnNames(content, context),
    ...(isOfSum ? [] : told),
    intent && everydayAnswer(intent, context).text,
  ];
  const [invoiceId] = about.document ?? [];
  const actions: AiAction[] = [
    ...(place
      ? [{ ...place, companyId: context.companyId, tone: "primary" as const, ...(invoiceId && { invoiceId }) }]
      : []),
    ...own.flatMap(({ actions: others }) => others),
  ];
  return { text: text.filter(Boolean).join("\n"), named: about, actions };
}

function ownFigure(name: string, about: QueryFilter, context: AiContext): Told | undefined {
  const figure = figures[name];
  const query = typeof figure === "function" ? figure(context) : figure;
  if (typeof query === "string") return { text: query, named: {}, actions: [] };
  if (!query) return undefined;
  // "L'acconto" is no part of the tax that it is reckoned on.
  const matter = query.time ? undefined : about.matter;
  const told = answerQuery({ ...query, only: { ...query.only, ...about, matter } }, context);
  return told.isEmpty ? undefined : told;
}

function validityOf(section: KnowledgeSection<string>): string | undefined {
  const { from } = section;
  return from && from > todayUtc() ? `Vale dal ${formatIsoDate(from)}.` : outdated(section);
}
