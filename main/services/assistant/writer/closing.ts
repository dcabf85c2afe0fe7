/*
 * Tells whether a VAT period can be closed, by looking for its invoices that aren't posted yet.
 * The month asked for is first widened to the VAT period it falls in; if that is still running,
 * the answer says so and judges the one from `lastVatPeriod` instead.
 */
import { todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { invoiceTitle } from "../../../../shared/invoices";
import { lastVatPeriod, vatPeriodEnd, vatPeriodMonths } from "../../../../shared/vat";
import { holdingOpen } from "../../vat/liquidations";
import type { AiContext } from "../context";
import { vatPeriodName } from "../rows/months";

const mostNamed = 3;

/** "Ottobre si può chiudere?" An invoice that isn't posted holds a period open, and nothing else. */
export function closablePeriod(context: AiContext, month: string | undefined): string | undefined {
  const [company, ...others] = context.companies.values();
  // VAT periods are worked out per company, so with none or several there is no single answer.
  if (!month || !company || others.length > 0) return undefined;
  const asked = vatPeriodEnd(company, month);
  const isOver = asked < todayUtc().slice(0, 7);
  const end = isOver ? asked : lastVatPeriod(company, todayUtc());
  const running = isOver ? "" : `${vatPeriodName(company, asked)} non è ancora finito; `;
  const name = `${running}${vatPeriodName(company, end)}`;
  const open = holdingOpen(context.invoices, vatPeriodMonths(company, end));
  if (open.length === 0) return `${name} si può chiudere, tutte le fatture sono registrate.`;
  const named = open.slice(0, mostNamed).map((one) => `${invoiceTitle(one)}, ${formatEuro(one.totale)}`);
  // With five open invoices three are named and " e altre 2" follows.
  const more = open.length > mostNamed ? ` e altre ${open.length - mostNamed}` : "";
  return `${name} non si può ancora chiudere. Da registrare: ${named.join("; ")}${more}.`;
}
