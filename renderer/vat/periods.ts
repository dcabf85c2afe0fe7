import type { Company, DateRange } from "../../shared/contracts";
import { dateIso, monthsRange, nextBusinessDate } from "../../shared/dates";
import { formatDate } from "../../shared/format";
import { vatPeriodLabel, vatPeriodMonths } from "../../shared/vat";
import { appState } from "../records/state";

interface PeriodRange extends Required<DateRange> {
  label: string;
}

/** The days that the filters choose. Where a bound has been emptied, that of the year counts. */
export function resolveVatPeriod(): PeriodRange {
  const { vatPeriodMode, vatYear, vatMonth, vatQuarter, vatFromDate, vatToDate } = appState;
  switch (vatPeriodMode) {
    case "year":
      return { ...monthsRange(vatYear, 1, 12), label: String(vatYear) };
    case "quarter":
      return { ...monthsRange(vatYear, vatQuarter * 3 - 2, vatQuarter * 3), label: `${vatYear} Q${vatQuarter}` };
    case "custom": {
      const fromDate = vatFromDate || `${vatYear}-01-01`;
      const toDate = vatToDate || `${vatYear}-12-31`;
      return { fromDate, toDate, label: `${formatDate(fromDate)} - ${formatDate(toDate)}` };
    }
    case "month":
      return { ...monthsRange(vatYear, vatMonth), label: `${String(vatMonth).padStart(2, "0")}/${vatYear}` };
  }
}

type Periodicity = Pick<Company, "ivaPeriodicity">;

function quarterOf(period: string): number {
  return Math.ceil(Number(period.slice(5, 7)) / 3);
}

/** What a company settles at once: "2026 Q2" of a quarterly one, "04/2026" of a monthly one. */
export function settledPeriodLabel(company: Periodicity, period: string): string {
  const year = period.slice(0, 4);
  return company.ivaPeriodicity === "trimestrale" ? `${year} Q${quarterOf(period)}` : `${period.slice(5, 7)}/${year}`;
}

/** The month by which the settlement that this day belongs to is known. */
export function settledPeriodOf(company: Periodicity, date: string): string {
  return vatPeriodMonths(company, date.slice(0, 7))[0]!;
}

/** When the VAT of a period is to be paid. August and the year's end have dates of their own. */
export function vatPaymentDueDate(period: string, { ivaPeriodicity }: Periodicity): { label: string; date: string } {
  const [year, month] = period.split("-").map(Number) as [number, number];
  if (ivaPeriodicity !== "trimestrale") {
    return { label: `IVA mensile ${period}`, date: nextBusinessDate(dateIso(year, month + 1, 16)) };
  }
  const quarter = quarterOf(period);
  const dates = [`${year}-05-16`, `${year}-08-20`, `${year}-11-16`, `${year + 1}-03-16`];
  return { label: `IVA trimestrale Q${quarter}`, date: nextBusinessDate(dates[quarter - 1]!) };
}

/** The month or quarter whose VAT falls due in the month of this day; a quarterly company has none in most months. */
export function vatPeriodDueOn(date: string, company: Periodicity): string | undefined {
  const [year, month] = date.split("-").map(Number) as [number, number];
  const earlier = [1, 2, 3].map((back) => dateIso(year, month - back, 1).slice(0, 7));
  const due = earlier.find((period) => vatPaymentDueDate(period, company).date.startsWith(date.slice(0, 7)));
  return due && vatPeriodLabel(company, due);
}
