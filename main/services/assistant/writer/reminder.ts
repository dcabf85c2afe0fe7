/*
 * Composes a payment reminder in Italian, ready to copy, from the late sales rows of the party
 * asked for. It gives undefined instead of a letter when no party is named, sales are closed to
 * the context, nothing is late or the rows bear different names.
 */
import { formatEuro } from "../../../../shared/format";
import { sumMoney } from "../../../../shared/money";
import type { AiContext } from "../context";
import { matchingRows } from "../executor/matching";
import type { QueryFilter } from "../query";
import { isClosed, sources } from "../rows/rows";
import { formatIsoDate } from "../text";
import { companyName } from "./labels";

/** What may be written to one customer about all that he is late with. */
export function reminderLetter(context: AiContext, { party }: QueryFilter): string | undefined {
  if (!party?.length || isClosed("sales", context)) return undefined;
  // Only rows with a positive rest stay, so amounts owed back to the customer neither appear nor
  // lower the sum.
  const late = matchingRows(sources.sales.rows(context), {
    rows: ["sales"],
    state: "late",
    ask: "amount",
    only: { party },
  }).filter(({ states, left = 0 }) => states.includes("late") && left > 0);
  const [first] = late;
  // He may stand in the registers twice.
  if (!first || late.some(({ partyName }) => partyName !== first.partyName)) return undefined;
  // Adds up what is left, not the invoice totals, so the sum matches the lines listed below it.
  const sum = formatEuro(sumMoney(late, ({ left = 0 }) => left));
  return [
    `Ecco un testo da copiare per ${first.partyName}:`,
    "Buongiorno,",
    `ci risulta ancora da pagare, per un totale di ${sum}:`,
    ...late.map(
      ({ title, dueDate, left = 0 }) => `- ${title}: ${formatEuro(left)}, scadenza ${formatIsoDate(dueDate!)}`,
    ),
    "Se avete già pagato, non tenete conto di questo messaggio. Altrimenti vi chiediamo di farlo nei prossimi giorni.",
    `Grazie e cordiali saluti, ${companyName(first.companyId, context)}`,
  ].join("\n");
}
