import type { Company, OpenTax, PaidTax, VatSettlement } from "../../shared/contracts";
import { todayUtc } from "../../shared/dates";
import { formatDate, formatEuro } from "../../shared/format";
import { vatFollowedSince } from "../../shared/vat";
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

/** The VAT that is overdue, of whatever period and however long ago it was due. */
export function overdueVat(company: Company): VatSettlement[] {
  const [today, since] = [todayUtc(), vatFollowedSince(company)];
  return scopeToBooks(appState.vatSettlements).filter(
    ({ toPay, dueDate }) => toPay > 0 && dueDate < today && dueDate >= since,
  );
}
