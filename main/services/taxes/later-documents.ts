import type { CashLedgerDocument, Company, F24Row, VatPeriod } from "../../../shared/contracts";
import { roundMoney } from "../../../shared/money";
import { unknownTax, withRestApart } from "../../../shared/taxes";
import { vatPeriodEnd } from "../../../shared/vat";

type Rows = ReadonlyMap<string, F24Row[]>;

/**
 * What was paid with the VAT of a period beyond what its documents told then, and has no name yet, pays for those that came
 * later: who enters takings after their F24 doesn't owe them again.
 */
export function withLaterVat(company: Company, paid: CashLedgerDocument[], rows: Rows, periods: VatPeriod[]): Rows {
  const open = new Map(periods.map(({ period, toPay, interestToPay }) => [period, { toPay, interestToPay }]));
  const pay = (row: F24Row): F24Row[] => {
    const vat = row.tax === unknownTax && row.period ? open.get(vatPeriodEnd(company, row.period)) : undefined;
    if (!vat || vat.toPay === 0) return [row];
    const amount = Math.min(row.amount, vat.toPay);
    const surcharge = Math.max(0, roundMoney(amount - (vat.toPay - vat.interestToPay)));
    vat.toPay = roundMoney(vat.toPay - amount);
    vat.interestToPay = roundMoney(vat.interestToPay - surcharge);
    return withRestApart({ ...row, tax: "iva", surcharge }, roundMoney(row.amount - amount));
  };
  const waiting = paid.filter(({ id }) => rows.get(id)?.some(({ tax, period }) => tax === unknownTax && period));
  return waiting.length > 0
    ? new Map([...rows, ...waiting.map(({ id }) => [id, rows.get(id)!.flatMap(pay)] as const)])
    : rows;
}
