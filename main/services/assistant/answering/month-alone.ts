import { monthLabel, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { vatHasChanged, vatTotals } from "../../../../shared/vat";
import type { AiContext } from "../context";
import type { Found, RowsOf } from "../executor/found";
import { isWithin } from "../executor/matching";
import { run } from "../executor/run";
import type { Period, Query, Row } from "../query";
import { monthsPeriod } from "../rows/months";
import { rowLine } from "../writer/rows";
import type { Told } from "../writer/told";

/** The month whose VAT alone is asked for. */
function monthAsked({ rows, ask, only, time, state, value, per, first, against }: Query): Period | undefined {
  const isOfVat = rows.join() === "taxes" && only?.kind?.join() === "iva" && !only.matter;
  const isOfSum = ask === "amount" && (!state || state === "open") && !value && !per && !first && !against;
  const [asked, ...others] = time?.by === "taxPeriod" ? time.periods : [];
  const isAMonth = asked?.from.slice(0, 7) === asked?.to.slice(0, 7) && others.length === 0;
  return isOfVat && isOfSum && isAMonth ? asked : undefined;
}

/** What the documents of a month come to; nothing for whoever doesn't see all those of its quarter. */
function vatOfMonth(month: Period, { companyId, taxPeriod }: Row, context: AiContext): string | undefined {
  const documents = context.vatOfDocuments.filter((one) => one.companyId === companyId);
  const within = (period: Period) => vatTotals(documents.filter(({ date }) => isWithin(period, date)));
  const quarter = context.vatPeriods.find(
    (one) => one.companyId === companyId && one.period === taxPeriod!.to.slice(0, 7),
  );
  if (!quarter || vatHasChanged(quarter, within(taxPeriod!))) return undefined;
  const { salesVat, purchaseVat, balance } = within(month);
  const amount = balance < 0 ? `a credito di ${formatEuro(-balance)}` : formatEuro(balance);
  const soFar = month.to >= todayUtc() ? " finora" : "";
  return `IVA di ${monthLabel(month.from.slice(0, 7))} da sola: ${amount}${soFar}, ${formatEuro(salesVat)} sulle vendite meno ${formatEuro(purchaseVat)} sugli acquisti.`;
}

/** "Quant'è l'IVA di agosto?" While August runs, that of July is to be paid: it stands beside. */
export function withVatDueNow(told: Told, { query }: Found, rowsOf: RowsOf, context: AiContext): Told {
  const { rows, only, time, value } = query;
  const month = monthsPeriod([todayUtc().slice(0, 7)]);
  const isOfVat = rows.join() === "taxes" && only?.kind?.join() === "iva" && !only.matter;
  // "Siamo a credito di IVA?" What is late is owed all the same.
  const isOfCredit = value === "credit" && !time;
  const isOfMonth =
    time?.by === "taxPeriod" && time.periods.every(({ from, to }) => from === month.from && to === month.to);
  if (!isOfVat || !(isOfCredit || (isOfMonth && !value)) || context.companyCount > 1) return told;
  const asked: Partial<Query> = isOfCredit ? { state: "late" } : { time: { periods: [month], by: "due" } };
  const due = run({ rows, only, ask: "number", ...asked }, rowsOf).rows;
  const lines = due.map((row) => rowLine(row, context)).filter((line) => !told.text.includes(line));
  return lines.length > 0
    ? { ...told, text: `${told.text}\n${isOfCredit ? "Già scaduta" : "Scadenza di questo mese"}: ${lines.join("; ")}.` }
    : told;
}

/** "Di IVA solo agosto quanto fa?" Whoever pays by quarter hears what the month comes to, and why the quarter is told. */
export function withMonthAlone(told: Told, { query, rows }: Found, _: RowsOf, context: AiContext): Told {
  const month = monthAsked(query);
  const [row, ...others] = rows;
  const { from, to } = row?.taxPeriod ?? {};
  const isPart = month && from && to && from <= month.from && month.to <= to && from.slice(0, 7) < to.slice(0, 7);
  if (!isPart || others.length > 0) return told;
  const why = "Si versa ogni trimestre, non mese per mese.";
  const alone = [vatOfMonth(month, row!, context), why].filter(Boolean).join(" ");
  return { ...told, text: `${alone}\n${told.text}` };
}
