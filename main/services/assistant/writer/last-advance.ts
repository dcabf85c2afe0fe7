/*
 * Answers a question about the VAT advance once its December is over: a line with the period, the
 * due date and the ways to work it out, then the VAT found for that whole tax period. Any other
 * query gets undefined.
 */
import { monthsAfter, todayUtc } from "../../../../shared/dates";
import { vatAdvanceDate, vatPeriodMonths } from "../../../../shared/vat";
import type { AiContext } from "../context";
import type { RowsOf } from "../executor/found";
import { run } from "../executor/run";
import type { Query } from "../query";
import { monthsPeriod, vatPeriodName } from "../rows/months";
import { formatIsoDate } from "../text";
import { listOf, rowLine } from "./rows";
import { namedIn, type Told } from "./told";
import { december, vatAdvanceWays } from "./vat-advance";

/** "Acconto IVA, metodo storico?" in January: that of the December that is over, which is no tax of the calendar any more. */
export function lastVatAdvance(query: Query, rowsOf: RowsOf, context: AiContext): Told | undefined {
  const { rows, state, ask, only, time, value, per } = query;
  const now = december();
  const isOfAdvance = rows.join() === "taxes" && only?.kind?.join() === "iva" && only.matter?.join() === "acconto";
  // With December 2024, the period must end in that month and start no earlier than October: the
  // month or its quarter passes, the whole year doesn't. No time at all passes too.
  const isOfIt = !time || time.periods.every(({ from, to }) => to.startsWith(now) && from >= monthsAfter(now, -2));
  const isOfPayment = state === "paid" || ask === "whether" || Array.isArray(ask);
  if (!isOfAdvance || !isOfIt || isOfPayment || value || per || now >= todayUtc().slice(0, 7)) return undefined;
  const ways = vatAdvanceWays(context);
  if (!ways) return undefined;
  const [company] = context.companies.values();
  const months = vatPeriodMonths(company!, now);
  // Without the matter, the run finds all VAT of the period instead of only rows of the advance.
  const whole: Query = { rows, ask: "amount", only: { ...only, matter: undefined } };
  const vat = run({ ...whole, time: { periods: [monthsPeriod(months)], by: "taxPeriod" } }, rowsOf).rows;
  return {
    text: [
      `Acconto IVA ${vatPeriodName(company!, now)}, scadenza ${formatIsoDate(vatAdvanceDate(now))}. ${ways}`,
      ...listOf(vat, (row) => rowLine(row, context)),
    ].join("\n"),
    named: namedIn(vat),
    actions: [],
  };
}
