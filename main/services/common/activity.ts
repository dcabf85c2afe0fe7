import type { Invoice, ManagementItem } from "../../../shared/contracts";
import { isValidPeriod, todayUtc } from "../../../shared/dates";
import { companyFigures } from "./figures";

/** What is entered ahead, such as the rent of January, is no activity yet. */
function latestDate(invoices: Invoice[], items: ManagementItem[], fits: (date: string) => boolean): string | undefined {
  const thisMonth = todayUtc().slice(0, 7);
  let latest: string | undefined;
  const consider = (date: string | undefined) => {
    if (date && fits(date) && date.slice(0, 7) <= thisMonth && (latest === undefined || date > latest)) latest = date;
  };
  for (const invoice of invoices) consider(invoice.issueDate);
  for (const item of items) consider(item.date);
  return latest;
}

/** The last month with an invoice or a management item, YYYY-MM. It never lies after today. */
export function latestActivityMonth(invoices: Invoice[], items: ManagementItem[]): string | undefined {
  return latestDate(invoices, items, (date) => isValidPeriod(date.slice(0, 7)))?.slice(0, 7);
}

/** The month that a company's documents have reached; without any the current one. */
export const currentPeriod = companyFigures(
  ["invoices", "costRevenueItems"],
  ({ invoices, costRevenueItems }) => latestActivityMonth(invoices, costRevenueItems) ?? todayUtc().slice(0, 7),
);

export function latestActivityYear(invoices: Invoice[], items: ManagementItem[]): number | undefined {
  const latest = latestDate(invoices, items, (date) => /^\d{4}-/.test(date));
  return latest === undefined ? undefined : Number(latest.slice(0, 4));
}
