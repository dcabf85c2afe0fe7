import type { CashLedgerDocument, F24Row, TaxId } from "./contracts";
import { differs, sumMoney } from "./money";
import { vatPeriodNamedIn } from "./vat";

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
export function isUnnamed(tax: string): boolean {
  return tax === unknownTax || tax === otherTax;
}

export function isSameRow(one: F24Row, other: F24Row): boolean {
  return (
    taxKey(one) === taxKey(other) &&
    !differs(one.amount, other.amount) &&
    !differs(one.surcharge ?? 0, other.surcharge ?? 0) &&
    one.accountCode === other.accountCode
  );
}

const taxNames: [stem: string, name: string][] = [
  ["iva", "IVA"],
  [vatCreditTax, "Credito IVA"],
  [unknownTax, "Tributo da indicare"],
  ["ritenute", "Ritenute"],
  ["inps", "INPS"],
  ["inail", "INAIL"],
  ["ires", "IRES"],
  ["irpef", "IRPEF"],
  ["irap", "IRAP"],
  ["secondo-acconto", "Secondo acconto imposte"],
];

/** What a row pays, in the words of people: "IVA 2026-05". */
export function rowLabel({ tax, period }: TaxId): string {
  const [, name = "Altro tributo"] = taxNames.find(([stem]) => tax.startsWith(stem)) ?? [];
  return `${name} ${period}`.trim();
}

/** How a choice among taxes names one of them. */
export function taxKey({ tax, period }: TaxId): string {
  return `${tax} ${period}`.trim();
}

/** What a form pays, row by row. One of an older archive names one tax at the most, as data or in its description. */
export function f24Rows(
  form: Pick<CashLedgerDocument, "type" | "rows" | "pays" | "surcharge" | "description" | "total" | "accountCode">,
): F24Row[] {
  const { type, rows, pays, surcharge, description, total, accountCode } = form;
  if (type !== "f24") return [];
  if (rows) return rows;
  const period = vatPeriodNamedIn(/\bF24 IVA (.*)/.exec(description)?.[1] ?? "");
  const named = pays ?? (period ? { tax: "iva", period } : { tax: unknownTax, period: "" });
  return [{ ...named, amount: total, surcharge, accountCode }];
}

/** Whether a form has a row for VAT, of one of these months where they are given. */
export function paysVat(form: CashLedgerDocument, months?: string[]): boolean {
  return f24Rows(form).some(({ tax, period }) => tax === "iva" && (!months || months.includes(period)));
}

export function f24Total(rows: readonly F24Row[]): number {
  return sumMoney(rows, ({ amount }) => amount);
}

export function f24Surcharge(rows: readonly F24Row[]): number {
  return sumMoney(rows, ({ surcharge = 0 }) => surcharge);
}
