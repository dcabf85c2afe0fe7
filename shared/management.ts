import type { MonthName } from "./contracts";
import { shortMonthNames } from "./dates";

// What both processes say of costs and revenues.

/** Costs of the general centre serve the whole company. */
export function isGeneralCenter(costCenterCode: string | undefined): boolean {
  return costCenterCode?.toUpperCase().includes("GEN") ?? false;
}

/** The month under which a date counts; nothing for a date that names none. */
export function monthNameOf(date: string): MonthName | undefined {
  const month = Number.parseInt(date.slice(5, 7), 10);
  return shortMonthNames[Math.min(12, Math.max(1, month)) - 1];
}
