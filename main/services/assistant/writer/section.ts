import { flatRateLimit } from "../../../../shared/companies";
import type { AiAction } from "../../../../shared/contracts";
import { todayUtc } from "../../../../shared/dates";
import { type Answered, answerQuery } from "../answering";
import type { AiContext } from "../context";
import { textFor } from "../knowledge/cases";
import { otherDoer } from "../knowledge/doers";
import { placeOfGuide, waitsForClient, withOwnNames } from "../knowledge/places";
import type { KnowledgeSection } from "../knowledge/sections";
import { isIntent, isOpenTo, operationalAnswer } from "../operational/intents";
import type { Query, QueryFilter } from "../query";
import { formatIsoDate } from "../text";

/** The company's own figures that a text may have beside it, as the texts call them. The name of an intent does as well. */
const figures: Record<string, Query> = {
  vatToPay: { rows: ["taxes"], state: "open", only: { kind: ["iva"] }, ask: "amount" },
  vatCredit: { rows: ["taxes"], value: "credit", only: { kind: ["iva"] }, ask: "amount" },
  lateTaxes: { rows: ["taxes"], state: "late", value: "lateCost", ask: "amount" },
  openTaxes: { rows: ["taxes"], state: "open", ask: "amount" },
  lateInvoices: { rows: ["sales"], state: "late", ask: "amount" },
  refusedInvoices: { rows: ["sales"], state: "refused", ask: "amount" },
  unsentInvoices: { rows: ["sales"], state: "unsent", ask: "amount" },
  flatRateLimit: { rows: ["collections"], against: { limit: flatRateLimit }, ask: "amount" },
};

interface Asking {
  question: string;
  about?: QueryFilter;
  isOrder?: boolean;
}

/** The text itself. What it depends on the user reads off its cases; nobody decides it for him. */
export function tellSection(
  section: KnowledgeSection<string>,
  { about = {}, isOrder, question }: Asking,
  context: AiContext,
): Answered {
  const { module, title, beside } = section;
  const { accountingRegime } = context;
  const content = textFor(section, question, accountingRegime && accountingRegime === "forfettario");
  const isLaw = module.startsWith("legge");
  const intent = beside.filter(isIntent).find((one) => isOpenTo(one, context));
  const own = beside.flatMap((name) => {
    const query = figures[name];
    return query ? [answerQuery({ ...query, only: { ...query.only, ...about } }, context)] : [];
  });
  const place = isLaw ? undefined : placeOfGuide(module as never, title);
  const other = isLaw ? undefined : otherDoer(title, context);
  const first = other ?? (place && waitsForClient(place, context) && "Scegli prima il cliente nel selettore in alto.");
  const steps = other ? content : withOwnNames(content, context);
  const text = [
    isOrder && "Non posso farlo io: ecco dove lo fai tu.",
    `${title}:`,
    first && `- ${first}`,
    steps,
    validity(section),
    ...own.map((one) => `Nei tuoi dati: ${one.text.split("\n")[0]}`),
    intent && operationalAnswer(intent, context),
  ];
  const [invoiceId] = about.document ?? [];
  const actions: AiAction[] = [
    ...(place
      ? [{ ...place, companyId: context.companyId, tone: "primary" as const, ...(invoiceId && { invoiceId }) }]
      : []),
    ...own.flatMap(({ actions: others }) => others),
  ];
  return { text: text.filter(Boolean).join("\n"), named: about, actions, intent };
}

function validity({ from, until }: KnowledgeSection<string>): string | undefined {
  const today = todayUtc();
  if (until && until < today) {
    return `Attenzione: questo valeva fino al ${formatIsoDate(until)}. Verifica la regola di oggi con il commercialista.`;
  }
  if (from && from > today) return `Vale dal ${formatIsoDate(from)}.`;
  return until && `Vale fino al ${formatIsoDate(until)}.`;
}
