/*
 * Judges whether taxes were paid on time from the F24 items of the context, and gives undefined
 * when the wording asks nothing of the kind. The items that fit the tax and the period are split
 * into those paid, those among them paid late, and those overdue and still open. Verdict, list of
 * delays, total and advice are then drawn from these same groups, so a change to the shared filter
 * moves them together.
 */
import { formatEuro } from "../../../../shared/format";
import { exceeds, sumMoney } from "../../../../shared/money";
import { counted } from "../../../../shared/text";
import type { AiContext } from "../context";
import { isOverdue, isPaidF24, openF24 } from "../open-work";
import { isWithin } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { plainText } from "../reading/words";
import { formatIsoDate } from "../text";
import type { Answer } from "./answer";
import { listOf, readLine } from "./invoices";
import { professionalLine } from "./parts";
import { asksWho } from "./verdict";

/**
 * Both patterns are matched against the output of plainText, so they are written in lower case and
 * without accents.
 */
const onTime = /\b(?:in orario|in tempo|puntual\w*|regolarmente|nei termini)\b/;
/** "Chi ha pagato in ritardo l'IVA?" */
const paidLate = /\b(?:pagat|versat)\w (?:\w+ ){0,3}(?:in ritardo|tardi|dopo la scadenza)\b/;

/**
 * An id that the map doesn't hold leaves an empty place, since join writes undefined as nothing.
 * "Nessuno" stands in when the whole text comes out empty.
 */
function namesOf(ids: readonly string[], { companies }: AiContext): string {
  return ids.map((id) => companies.get(id)?.ragioneSociale).join(", ") || "Nessuno";
}

/** "Ho sempre pagato l'IVA in orario?" is told by the day of each payment, and by what is late and still open. */
export function punctualityAnswer(reading: Reading, context: AiContext, tax?: "iva"): Answer | undefined {
  const { text, time } = reading;
  const isOfLate = paidLate.test(plainText(text));
  if (!onTime.test(plainText(text)) && !isOfLate) return undefined;
  // Shared by the paid and the open items, so that both answer the same question. The period is
  // held against the due date, not the day of payment: a form due in March and paid in April
  // belongs to March.
  const isMeant = ({ dueDate, pays, title }: (typeof context.f24Items)[number]) =>
    (!tax || pays?.tax === tax || /\biva\b/i.test(title)) && (!time || isWithin(time.period, dueDate));
  // Items without paidAt are dropped here, which is what the non-null assertions on paidAt further
  // down rest on.
  const paid = context.f24Items.filter((item) => isPaidF24(item) && item.paidAt && isMeant(item));
  // Dates are compared as text, and equal ones aren't late: due 2025-03-17 and paid 2025-03-17 is
  // on time, paid 2025-03-18 is late.
  const late = paid.filter(({ paidAt, dueDate }) => paidAt! > dueDate);
  const open = openF24(context).filter((item) => isMeant(item) && isOverdue(item) && exceeds(item.amount, 0));
  const behind = new Set([...late, ...open].map(({ companyId }) => companyId));
  // Having nothing late isn't enough: a company without a single payment in the period is neither
  // behind nor punctual, so it is named in neither list.
  const isPunctual = (id: string) => !behind.has(id) && paid.some(({ companyId }) => companyId === id);
  const owner = ({ companyName }: { companyName: string }) => (context.companyCount > 1 ? `${companyName}: ` : "");
  const lines = [
    ...late.map(
      (item) =>
        `${owner(item)}${item.title}, scadeva il ${formatIsoDate(item.dueDate)}, pagato il ${formatIsoDate(item.paidAt!)}`,
    ),
    ...open.map(
      (item) =>
        `${owner(item)}${item.title} ${formatEuro(item.amount)}, scaduto il ${formatIsoDate(item.dueDate)} e non pagato`,
    ),
  ];
  const unpaid =
    open.length > 0 ? `; scaduti e non ancora pagati ${formatEuro(sumMoney(open, ({ amount }) => amount))}` : "";
  // For "chi" the verdict is a list of names, and a "non" in the question turns it to those who
  // are behind. Otherwise the same delays give "Si" to "in ritardo?" and "No, non sempre" to "in
  // orario?". With no payments and no delays the verdict stays undefined, as there is nothing to
  // judge by.
  return {
    verdict: asksWho(reading)
      ? namesOf(
          isOfLate || /\bnon\b/.test(reading.plain) ? [...behind] : [...context.companies.keys()].filter(isPunctual),
          context,
        )
      : lines.length > 0
        ? isOfLate
          ? "Si"
          : "No, non sempre"
        : paid.length > 0
          ? isOfLate
            ? "No"
            : "Si"
          : undefined,
    said: `${readLine(time?.period.label, tax ? "versamenti IVA registrati" : "F24 pagati")}: ${paid.length}, ${late.length > 0 ? `${counted(late.length, "in ritardo", "in ritardo")}` : "nessuno in ritardo"}${unpaid}.`,
    parts: {
      situation: lines.length > 0 ? listOf(lines, (line) => line, "altri", 12) : "non risultano ritardi.",
      missing: "Contano i versamenti registrati in Telvara, con la data in cui sono stati pagati.",
      action:
        open.length > 0
          ? "Paga prima cio che e scaduto: con il ravvedimento costa meno quanto prima lo fai."
          : "Registra ogni versamento con la sua data.",
      professional: professionalLine(context, open.length > 0),
    },
  };
}
