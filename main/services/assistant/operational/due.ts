/*
 * Builds the answer to a question about what falls due in a period. The question's wording first
 * decides whether both sides count or just money coming in or going out. Invoices, F24 payments
 * and other deadlines are then filtered by due date and turned into text blocks; a block with
 * nothing to show becomes a falsy value and is dropped before joining. The lists of found and late
 * items also pick the opening sentence and the suggested action.
 */
import type { InvoiceCycle } from "../../../../shared/contracts";
import { addDaysIso, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { ascending } from "../../../../shared/lists";
import { exceeds, sumMoney } from "../../../../shared/money";
import type { AiContext } from "../context";
import { isOverdue, openDeadlines, openF24 } from "../open-work";
import { isWithin } from "../period";
import type { Question } from "../question";
import { hasModule } from "../roles";
import { formatIsoDate } from "../text";
import { invoiceLines, openOf } from "./invoice-choice";
import { type OperationalAnswerParts, professionalLine } from "./parts";

/** Everything that falls due in some days or months: invoices, taxes, and what is to be sent to the tax office. */
export function dueAnswer(context: AiContext, question: Question): OperationalAnswerParts {
  // The caller must have checked that the question carries a due period; the assertion does no
  // check of its own.
  const period = question.duePeriod!;
  const isDue = ({ dueDate }: { dueDate: string }) => isWithin(period, dueDate);
  // ISO dates compare correctly as strings. With today 10 May, a period of 12 to 18 May is soon
  // because it starts by 17 May and hasn't ended, so an open invoice due 3 May is added as late.
  const isSoon = period.to >= todayUtc() && period.from <= addDaysIso(todayUtc(), 7);
  // What he has to pay in the next days is also what is late.
  const isLate = (item: { dueDate: string }) => isSoon && item.dueDate < period.from && isOverdue(item);
  // "mi deve pagare" contains a verb of paying but means money coming in, so collecting is tested
  // first and rules out onlyToPay.
  const onlyToCollect = /\b(incass|riscuot|entra|(mi|ci) (dev|pag))/i.test(question.asked);
  const onlyToPay = !onlyToCollect && /\b(pag|vers|sald|esc)/i.test(question.asked);

  const invoices = (cycle: InvoiceCycle, isMeant = isDue, when = "Fatture") => {
    const open = context.invoices
      .filter((invoice) => invoice.cycle === cycle && isMeant(invoice) && exceeds(openOf(invoice, context), 0))
      .sort(ascending(({ dueDate }) => dueDate));
    // Undefined lets filter(Boolean) drop the block instead of printing a heading with a zero
    // total.
    if (open.length === 0) return undefined;
    // The total covers each open invoice, even those that invoiceLines cuts from its list.
    const total = formatEuro(sumMoney(open, (invoice) => openOf(invoice, context)));
    return `${when} da ${cycle === "attiva" ? "incassare" : "pagare"} ${total}:\n${invoiceLines(open, context, true)}`;
  };
  const taxes = openF24(context).filter(isDue);
  const taxLines = taxes.map(
    ({ title, amount, dueDate }) =>
      `- ${title}${amount > 0 ? ` ${formatEuro(amount)}` : ", importo da calcolare"} entro il ${formatIsoDate(dueDate)}`,
  );
  // An F24 can settle a fiscal deadline. Its id is kept here so that the same obligation isn't
  // listed again under "Altri adempimenti".
  const paid = new Set(taxes.map(({ fiscalDeadlineId }) => fiscalDeadlineId));
  const others =
    onlyToPay || onlyToCollect ? [] : openDeadlines(context).filter((item) => isDue(item) && !paid.has(item.id));
  const found = [
    !onlyToCollect && invoices("passiva"),
    !onlyToCollect && taxes.length > 0 && `Tributi e contributi (F24):\n${taxLines.join("\n")}`,
    !onlyToPay && invoices("attiva"),
    others.length > 0 &&
      `Altri adempimenti:\n${others.map(({ title, dueDate }) => `- ${title} entro il ${formatIsoDate(dueDate)}`).join("\n")}`,
  ].filter(Boolean);
  const late = [
    !onlyToCollect && invoices("passiva", isLate, "Gia scadute, ancora"),
    !onlyToPay && invoices("attiva", isLate, "Gia scadute, ancora"),
  ].filter(Boolean);
  const seesTaxes = hasModule(context, "cash");
  return {
    situation: [
      found.length > 0
        ? `scadenze per ${period.label}.`
        : `non risultano scadenze aperte per ${period.label} nei dati visibili.`,
      ...found,
      ...late,
    ].join("\n"),
    missing: seesTaxes
      ? "Le date fiscali vanno confrontate con regime, proroghe e documenti del periodo; gli importi cambiano con i documenti non ancora registrati."
      : "F24 e tributi non sono visibili con il tuo ruolo: qui contano solo le fatture.",
    action:
      found.length + late.length > 0
        ? "Parti dalla prima data e registra ogni pagamento quando e avvenuto."
        : "Chiedi le prossime scadenze per vedere quelle piu vicine.",
    professional: professionalLine(context, false),
  };
}
