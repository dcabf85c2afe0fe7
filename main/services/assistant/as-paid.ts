import type { F24OperationalItem, FiscalDeadline } from "../../../shared/contracts";
import { isValidPeriod, monthLabel, monthsAfter, taxDueDate } from "../../../shared/dates";

export function taxAskedBy(item: FiscalDeadline | F24OperationalItem): string | undefined {
  if (!("type" in item)) return item.pays?.tax;
  return item.id.startsWith("f24-iva-") ? "iva" : item.type === "ritenute" ? "ritenute" : item.type;
}

/**
 * A tax as people speak of it: what falls on a Sunday is due on Monday, and the withholdings that are paid in January are
 * December's.
 */
export function asPaid<Item extends FiscalDeadline | F24OperationalItem>(item: Item): Item {
  const { period } = item;
  const dueDate = taxDueDate(item.dueDate);
  if (taxAskedBy(item) !== "ritenute" || !isValidPeriod(period)) return { ...item, dueDate };
  const before = withheldIn(period);
  return { ...item, dueDate, period: before, title: `Ritenute e contributi di ${monthLabel(before)}` };
}

/** What is withheld in a month is paid in the next one, and bears the name of that. */
export function withheldIn(period: string): string {
  return monthsAfter(period, -1);
}
