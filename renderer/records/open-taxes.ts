import type { OpenTax, PaidTax } from "../../shared/contracts";
import { formatDate, formatEuro } from "../../shared/format";
import { scopeToBooks } from "./active-client";
import { appState } from "./state";

// The taxes that a company has still to pay, as forms offer them.

export function openTaxes(): OpenTax[] {
  return scopeToBooks(appState.openTaxes);
}

/** How a choice among taxes names one of them. */
export function taxKey({ tax, period }: PaidTax): string {
  return `${tax} ${period}`.trim();
}

export function openTax(key: string): OpenTax | undefined {
  return openTaxes().find(({ pays }) => taxKey(pays) === key);
}

export function taxLabel({ title, amount, dueDate }: OpenTax): string {
  return [title, amount !== undefined && formatEuro(amount), `scad. ${formatDate(dueDate)}`]
    .filter(Boolean)
    .join(" - ");
}
