/*
 * Turns tax deadlines and payments into short Italian lines for the assistant. Calendar items are
 * put in date order, joined when they fall on the same day and cut to a given number. The dates
 * set by law are worked out afresh from the company profiles, narrowed to the taxes and the month
 * asked about, and given as the next one plus up to four more. Nothing is kept between calls: the
 * clock, the reading and the context decide the result.
 */
import type { FiscalDeadline } from "../../../../shared/contracts";
import { todayUtc } from "../../../../shared/dates";
import { ascending, groupBy } from "../../../../shared/lists";
import { fiscalCalendarDeadlinesForCompany } from "../../studio/fiscal-calendar";
import type { AiContext } from "../context";
import { concerns, isOverdue } from "../open-work";
import { monthsOf } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { formatIsoDate } from "../text";
import type { Answer } from "./answer";
import type { TaxPayment } from "./due";
import { listOf, readLine } from "./invoices";
import { ofNamedTaxes } from "./named-taxes";
import { firstAndMore, firstOf } from "./parts";

// The days on which the tax office wants something, as the calendar and the law have them.

/** What only prepares a payment or a declaration. */
export const preparations = new Set<string>(["registri", "documenti", "iva"] satisfies FiscalDeadline["type"][]);

/**
 * An item without a type counts as wanted. If only preparations are left they are returned after
 * all, so a non-empty list does not become empty here.
 */
export function wantedOf<Item extends TaxPayment | FiscalDeadline>(items: Item[]): Item[] {
  const wanted = items.filter((item) => !("type" in item && preparations.has(item.type)));
  return wanted.length > 0 ? wanted : items;
}

/** "25/11/2026 Saldo TARI; 30/11/2026 LIPE 3 trimestre, Secondo acconto imposte". */
export function calendarOf(items: (TaxPayment | FiscalDeadline)[], most: number): string {
  // ISO dates sort correctly as text. Sorting comes before grouping so that the days, and the cut
  // to the first few, run from the earliest on.
  const inOrder = wantedOf(items).toSorted(ascending(({ dueDate }) => dueDate));
  const days = [...groupBy(inOrder, ({ dueDate }) => dueDate)];
  const texts = days.map(
    ([day, those]) => `${formatIsoDate(day)} ${[...new Set(those.map(({ title }) => title))].join(", ")}`,
  );
  return firstAndMore(texts, most, (text) => text, "altre");
}

/** When the law wants something of a company, whoever prepares it. */
export function lawfulDates(named: string[], reading: Reading, context: AiContext): Answer {
  const year = Number(todayUtc().slice(0, 4));
  // The year after is included so that a question in December still finds something ahead. Past
  // dates drop out below, through isOverdue.
  const dates = [...context.companies.values()]
    .flatMap((company) => [year - 1, year, year + 1].flatMap((one) => fiscalCalendarDeadlinesForCompany(company, one)))
    .filter((deadline) => deadline.applicability !== "non_applicabile" && concerns(deadline, context));
  const ahead = ofNamedTaxes(dates, reading, context)
    .items.filter((item) => !isOverdue(item))
    .sort(ascending(({ dueDate }) => dueDate));
  const label = readLine("scadenze fiscali", named.join(" e ").toUpperCase());
  // "Quando verso l'acconto di novembre?": what comes back every year is due in the same month.
  const [month, ...months] = reading.dueTime ? monthsOf(reading.dueTime.period) : [];
  // Only the month is compared, not the year: "2026-11" gives "-11" cut to "11", which also fits a
  // November of the next year. With several months, or no time at all, nothing matches and the
  // full list ahead is used.
  const then = ahead.filter(({ dueDate }) => months.length === 0 && dueDate.slice(5, 7) === month?.slice(5));
  // The set works on the finished text, so the same deadline for several companies is told once.
  // It keeps the sorted order, which makes its first entry the next date.
  const [next, ...others] = new Set(
    (then.length > 0 ? then : ahead).map(({ title, dueDate }) => `${title} ${formatIsoDate(dueDate)}`),
  );
  return {
    said: next ? `${label}: la prossima e ${next}.` : `${label}: niente di dovuto con il profilo dell'azienda.`,
    text: [
      others.length > 0 && `Poi: ${others.slice(0, 4).join("; ")}.`,
      "E la data di legge: di solito se ne occupa il commercialista, che conferma proroghe e casi particolari.",
    ]
      .filter(Boolean)
      .join("\n"),
  };
}

/** Clients of one firm have the same ones. */
export function datesOf(deadlines: FiscalDeadline[], { companyCount }: AiContext, most: number): string {
  // Expects at least one deadline, since a single group is read without a check. Title and date
  // together form the key, so two taxes due on one day stay apart.
  const byDate = [...groupBy(deadlines, ({ title, dueDate }) => `${title} ${formatIsoDate(dueDate)}`)];
  const text = ([date, those]: [string, FiscalDeadline[]]) =>
    companyCount > 1 ? `${date}: ${firstOf(those, 4, ({ companyName }) => companyName)}` : date;
  return byDate.length > 1 ? listOf(byDate, text, "altre", most) : `${text(byDate[0]!)}.`;
}
