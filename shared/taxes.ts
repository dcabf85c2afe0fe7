import { isF24 } from "./cash";
import type { CashLedgerDocument, F24Row, TaxAccount, TaxId } from "./contracts";
import { differs, exceeds, roundMoney, sumMoney } from "./money";
import { costOfDelay } from "./ravvedimento";
import { isVatAdvance, vatAdvanceDate, vatPeriodNamedIn } from "./vat";

// What both processes say about the rows of F24 forms, and the taxes that they name.

/** A tax that no deadline asks for. */
export const otherTax = "altro";

/** VAT beyond what documents tell of its period: it pays for those that are still to come, the rest is credit. */
export const vatCreditTax = "credito-iva";

/** Nobody has said yet what was paid: no tax, and no credit. */
export const unknownTax = "da-indicare";

/** Whether a row pays VAT, that of documents which are still to come included. */
export function isOfVat({ tax }: Pick<TaxId, "tax">): boolean {
  return tax === "iva" || tax === vatCreditTax;
}

/** Whether a row may still be given a tax, though it is paid. */
export function mayBeNamed({ tax }: Pick<TaxId, "tax">): boolean {
  return tax === unknownTax || tax === otherTax;
}

/** What of a form nobody has given a tax yet. */
export function unnamedAmount(rows: readonly F24Row[]): number {
  return f24Total(rows.filter(({ tax }) => tax === unknownTax));
}

export function isSameRow(one: F24Row, other: F24Row): boolean {
  return (
    taxKey(one) === taxKey(other) &&
    !differs(one.amount, other.amount) &&
    !differs(one.surcharge ?? 0, other.surcharge ?? 0) &&
    one.accountCode === other.accountCode
  );
}

const taxNames = {
  iva: "IVA",
  [vatCreditTax]: "Credito IVA",
  [unknownTax]: "Tributo da indicare",
  ritenute: "Ritenute",
  inps: "INPS",
  "inps-02": "INPS",
  "inps-05": "INPS",
  "inps-08": "INPS",
  "inps-11": "INPS",
  "inail-autoliquidazione": "INAIL",
  "ires-saldo": "IRES",
  "irpef-saldo": "IRPEF",
  irap: "IRAP",
  "irap-saldo": "IRAP",
  "redditi-saldo": "Saldo e primo acconto imposte",
  "redditi-maggiorazione": "Saldo e primo acconto imposte",
  "secondo-acconto": "Secondo acconto imposte",
};

/** A tax that has a name: one of the calendar can't be without. */
export type NamedTax = keyof typeof taxNames;

const namesByTax: Partial<Record<string, string>> = taxNames;

/** What a row pays, in the words of people: "IVA 2026-05". */
export function rowLabel({ tax, period }: TaxId): string {
  return `${namesByTax[tax] ?? "Altro tributo"} ${period}`.trim();
}

/** How a choice among taxes names one of them. */
export function taxKey({ tax, period }: TaxId): string {
  return `${tax} ${period}`.trim();
}

/** What a form pays, row by row: nothing, where the money comes from the State. */
export function f24Rows(form: CashLedgerDocument): F24Row[] {
  return paysTaxes(form) ? writtenRows(form) : [];
}

/** Whether money goes to the State with an F24 form. Some bring it back. */
export function paysTaxes({ type, direction }: Pick<CashLedgerDocument, "type" | "direction">): boolean {
  return type === "f24" && direction !== "entrata";
}

/** The rows of a form. One of an older archive names one tax at the most, as data or in its description. */
export function writtenRows(form: CashLedgerDocument): F24Row[] {
  if (!isF24(form)) return [];
  const { rows, pays, surcharge, description, total, accountCode } = form;
  if (rows) return rows;
  const period = vatPeriodNamedIn(/\bF24 IVA (.*)/.exec(description)?.[1] ?? "");
  const named = pays ?? (period ? { tax: "iva", period } : { tax: unknownTax, period: "" });
  return [{ ...named, amount: total, surcharge, accountCode }];
}

/** Whether a form has a row for VAT, of one of these months where they are given. */
export function paysVat(form: CashLedgerDocument, months?: string[]): boolean {
  return f24Rows(form).some(({ tax, period }) => tax === "iva" && (!months || months.includes(period)));
}

type Owed = TaxId & Pick<TaxAccount, "left" | "surcharge" | "dueDate" | "firstDueDate" | "taxType">;

/** What of an amount that is paid for a tax is none: the interest due with it and, of a late payment, what the delay costs. */
export function surchargeIn(total: number, tax: Owed | undefined, paidOn: string): number {
  if (tax?.left === undefined || !(total > 0)) return 0;
  // Each part after the first has its interest, also in time.
  const { left, taxType, firstDueDate: dueDate = tax.dueDate } = tax;
  // Interest is due on what the advance of December leaves, not on what it pays.
  const surcharge = isAdvance(tax, paidOn) ? 0 : tax.surcharge;
  const beyond = Math.max(0, roundMoney(total - (left - tax.surcharge)));
  if (paidOn <= dueDate) return Math.min(beyond, surcharge);
  // Penalties that somebody else has worked out may differ a little.
  const delay = costOfDelay({ taxAmount: left, dueDate, paymentDate: paidOn, taxType }) * 1.1 + 1;
  return beyond <= surcharge + delay ? beyond : surcharge;
}

function isAdvance({ tax, period }: TaxId, paidOn: string): boolean {
  return tax === "iva" && isVatAdvance(period, paidOn);
}

/** An advance that was paid in time is all tax: what goes beyond December's VAT is credit. */
export function isAllTax(tax: TaxId, paidOn: string): boolean {
  return isAdvance(tax, paidOn) && paidOn <= vatAdvanceDate(tax.period);
}

/** A row as it pays its tax, whatever was taken out of it. */
export function withTaxAlone(row: F24Row, paidOn: string): F24Row {
  return row.surcharge && isAllTax(row, paidOn) ? { ...row, surcharge: undefined } : row;
}

/** How much of a payment, without its surcharge, goes beyond the debt. Where nobody knows the debt, nothing does. */
export function beyondDebt(amount: number, tax: TaxAccount | undefined): number {
  // With what wages owe other things are paid that no entry tells.
  if (tax?.owed === undefined || tax.isMinimum || tax.isToldByForms || tax.wages) return 0;
  const { owed, paid, surcharge, earlierCredit = 0 } = tax;
  const beyond = roundMoney(amount - Math.max(0, owed - paid - surcharge) - earlierCredit);
  return exceeds(beyond, 0) ? beyond : 0;
}

/** How much of a payment for what was withheld goes to INPS on the same wages: that comes last. */
export function contributionsIn(amount: number, { left = 0, wages }: TaxAccount): number {
  const { left: toInps = 0 } = wages?.contributions ?? {};
  return Math.max(0, Math.min(toInps, roundMoney(amount - (left - toInps))));
}

/**
 * A row without what it pays beyond its tax, and that as a row of its own: until somebody names it, it pays none. What was
 * paid with VAT keeps its period, as documents of it may still come.
 */
export function withRestApart(row: F24Row, beyond: number, rest: Omit<F24Row, "amount"> = unnamedRest(row)): F24Row[] {
  if (!(beyond > 0)) return [row];
  const amount = roundMoney(row.amount - beyond);
  return [...(amount > 0 ? [{ ...row, amount }] : []), { ...rest, amount: beyond }];
}

function unnamedRest({ tax, period, accountCode }: F24Row): Omit<F24Row, "amount"> {
  return { tax: unknownTax, period: tax === "iva" ? period : "", accountCode };
}

export function f24Total(rows: readonly F24Row[]): number {
  return sumMoney(rows, ({ amount }) => amount);
}

export function f24Surcharge(rows: readonly F24Row[]): number {
  return sumMoney(rows, ({ surcharge = 0 }) => surcharge);
}
