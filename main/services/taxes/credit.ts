import { dayOfPayment, isF24, isPaidForm } from "../../../shared/cash";
import type { CashLedgerDocument, Company, F24Form } from "../../../shared/contracts";
import { ascending } from "../../../shared/lists";
import { roundMoney, sumMoney } from "../../../shared/money";
import { f24Surcharge, f24Total, isOfVat, paysTaxes, writtenRows } from "../../../shared/taxes";
import { vatPeriodEnd } from "../../../shared/vat";

// The account of a company's VAT credit. Its entries stand in order of date, and each euro of it is used once.

/** What a paid form has taken from the credit. */
export interface CreditUse {
  date: string;
  amount: number;
  /** The VAT period that was paid with it: that has taken off first what its payments leave. */
  period?: string;
}

export interface VatCredit {
  left: number;
  /** What there was when the company became a client, as documents tell it. */
  opening?: number;
  /** From before the company was a client, until somebody has confirmed it: it pays no VAT. */
  waiting: number;
  /** What is still to be taken from it. */
  uses: CreditUse[];
  /** What was taken without being there, as far as documents tell. */
  overdrawn: CreditUse[];
}

export function openVatCredit(documents: CashLedgerDocument[], company: Company): VatCredit {
  const uses = documents
    .filter(isF24)
    .filter(isPaidForm)
    .flatMap((form) => usesOf(form, company));
  return { left: 0, waiting: 0, uses: uses.sort(ascending(({ date }) => date)), overdrawn: [] };
}

/** Other taxes are paid with it before VAT is. What the State has paid back is credit no more. */
function usesOf(form: F24Form, company: Company): CreditUse[] {
  const { vatCredit = 0 } = form;
  const rows = writtenRows(form);
  const date = dayOfPayment(form);
  if (!paysTaxes(form)) {
    const refunded = rows.filter(isOfVat);
    return refunded.length > 0 ? [{ date, amount: roundMoney(f24Total(refunded) - f24Surcharge(refunded)) }] : [];
  }
  if (vatCredit === 0) return [];
  const others = Math.min(vatCredit, f24Total(rows.filter((row) => !isOfVat(row))));
  const last = rows.findLast(isOfVat);
  return [
    { date, amount: others },
    { date, amount: roundMoney(vatCredit - others), period: last && vatPeriodEnd(company, last.period) },
  ].filter(({ amount }) => amount > 0);
}

/** The account when the company becomes a client. Archives of earlier versions take the credit as documents tell it. */
export function withOpening(credit: VatCredit, { openingVatCredits }: Company, period: string): VatCredit {
  const known = { ...credit, opening: credit.left };
  if (!openingVatCredits) return known;
  const word = openingVatCredits.find((one) => one.period === period);
  return word ? { ...known, left: word.amount } : { ...known, left: 0, waiting: credit.left };
}

/** The account once forms have taken what they have used. It never falls below zero: the rest is named. */
export function withUses(credit: VatCredit, isDue: (use: CreditUse) => boolean): VatCredit {
  const due = credit.uses.filter(isDue);
  if (due.length === 0) return credit;
  const left = roundMoney(credit.left - sumMoney(due, ({ amount }) => amount));
  const missing = roundMoney(Math.max(0, -left) - credit.waiting);
  return {
    ...credit,
    left: Math.max(0, left),
    waiting: Math.max(0, left < 0 ? -missing : credit.waiting),
    uses: credit.uses.filter((use) => !isDue(use)),
    overdrawn: missing > 0 ? [...credit.overdrawn, { date: due.at(-1)!.date, amount: missing }] : credit.overdrawn,
  };
}
