import type { TaxAccount, VatAdvance, VatPeriod } from "../../shared/contracts";
import { todayUtc } from "../../shared/dates";
import { formatDate, formatEuro } from "../../shared/format";
import { sumMoney } from "../../shared/money";
import { taxKey } from "../../shared/taxes";
import { scopeToBooks } from "./active-client";
import { recordById } from "./records";
import { appState } from "./state";

// The taxes that a company has still to pay, as forms offer them.

/** By due date: those that are open, and those of which another part may be paid. */
export function payableTaxes(): TaxAccount[] {
  return scopeToBooks(appState.openTaxes);
}

export function openTaxes(): TaxAccount[] {
  return payableTaxes().filter(({ isPaid }) => !isPaid);
}

export function openTax(key: string): TaxAccount | undefined {
  return payableTaxes().find((tax) => taxKey(tax) === key);
}

/** Those that were due before today. */
export function overdueTaxes(taxes = payableTaxes()): TaxAccount[] {
  return taxes.filter(({ isPaid, dueDate }) => !isPaid && dueDate < todayUtc());
}

/**
 * What should have been paid by now besides VAT, as its owner is told: known amounts, and what was withheld by who says
 * that he withholds. Of others nobody can tell whether they are owed.
 */
export function lateTaxes(taxes = payableTaxes()): TaxAccount[] {
  const isOwed = ({ tax, companyId }: TaxAccount) =>
    tax === "ritenute" && recordById(appState.companies, companyId)?.withholdingAgent === true;
  return overdueTaxes(taxes).filter((one) => one.tax !== "iva" && (one.left ?? isOwed(one)));
}

/** What they come to, as far as it is known. */
export function lateAmount(taxes: TaxAccount[]): string {
  const known = sumMoney(taxes, ({ left = 0 }) => left);
  return known > 0 ? formatEuro(known) : "da calcolare";
}

/** The periods whose VAT is still to be paid: what is overdue comes first, however long ago it was due. */
export function unpaidVat(periods = scopeToBooks(appState.vatPeriods)): VatPeriod[] {
  return periods.filter(({ toPay, advance }) => toPay > 0 || advance);
}

/** The advance of December as people read it: by last year's figures, where these are known. */
export function advanceAmount({ amount }: VatAdvance): string {
  return amount === undefined ? "da calcolare" : formatEuro(amount);
}

export function overdueVat(unpaid = unpaidVat()): VatPeriod[] {
  return unpaid.filter(({ dueDate }) => dueDate < todayUtc());
}

export function taxLabel({ title, left, isMinimum, dueDate, isPaid, paid }: TaxAccount): string {
  if (isPaid) return `${title} - gia versati ${formatEuro(paid)}`;
  const amount = left !== undefined && `${isMinimum ? "almeno " : ""}${formatEuro(left)}`;
  return [title, amount, `${dueDate < todayUtc() ? "scaduto il" : "entro il"} ${formatDate(dueDate)}`]
    .filter(Boolean)
    .join(" - ");
}
