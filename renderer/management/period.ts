/*
 * Turns the chosen preset into a first and a last day, both included, and a label;
 * filterManagementRows compares the dates of rows with these days as text.
 */
import { monthLabel, monthsRange } from "../../shared/dates";
import { formatDate } from "../../shared/format";
import { appState } from "../records/state";

/** The days that the filters choose. Where a bound has been emptied, that of the year counts. */
export function resolveManagementPeriod(): { fromDate: string; toDate: string; label: string } {
  const { managementPeriodPreset, managementYear: year, managementMonth, managementQuarter: quarter } = appState;
  switch (managementPeriodPreset) {
    case "month": {
      const range = monthsRange(year, managementMonth);
      return { ...range, label: monthLabel(range.fromDate) };
    }
    case "quarter":
      // The quarter ends with month quarter * 3 and starts two months earlier: 3 gives months 7 to
      // 9.
      return { ...monthsRange(year, quarter * 3 - 2, quarter * 3), label: `${year} - trimestre ${quarter}` };
    case "custom": {
      // An emptied bound is an empty string, which ?? would keep.
      const fromDate = appState.managementFromDate || `${year}-01-01`;
      const toDate = appState.managementToDate || `${year}-12-31`;
      return { fromDate, toDate, label: `${formatDate(fromDate)} - ${formatDate(toDate)}` };
    }
    case "year":
      return { ...monthsRange(year, 1, 12), label: String(year) };
  }
}
