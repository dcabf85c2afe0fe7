import { isVatQuarterly, type VatRhythm } from "../../shared/companies";
import type { Company, DateRange, VatPeriod } from "../../shared/contracts";
import { monthsRange, quarterOf } from "../../shared/dates";
import { formatDate } from "../../shared/format";
import { vatPeriodEnd, vatPeriodMonths } from "../../shared/vat";
import { scopeToBooks } from "../records/active-client";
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

/** The period as people name it: "2026 Q2" of a quarterly one, "04/2026" of a monthly one. */
export function vatPeriodName(company: VatRhythm, period: string): string {
  const year = period.slice(0, 4);
  return isVatQuarterly(company, period) ? `${year} Q${quarterOf(period)}` : `${period.slice(5, 7)}/${year}`;
}

/** The month with which the VAT period of this day begins. */
export function vatPeriodStart(company: VatRhythm, date: string): string {
  return vatPeriodMonths(company, date.slice(0, 7))[0]!;
}

/** What is to be paid for the period that a month belongs to. */
export function vatPeriodOf(company: Company, month: string): VatPeriod | undefined {
  const period = vatPeriodEnd(company, month);
  return scopeToBooks(appState.vatPeriods).find((one) => one.period === period);
}
