import { dayOfPayment } from "../../../shared/cash";
import type { F24Form, F24Row, TaxAccount, TaxId } from "../../../shared/contracts";
import { formatEuro } from "../../../shared/format";
import { differs, roundMoney } from "../../../shared/money";
import {
  beyondDebt,
  contributionsIn,
  isAllTax,
  paysTaxes,
  surchargeIn,
  taxKey,
  withRestApart,
  withTaxAlone,
  writtenRows,
} from "../../../shared/taxes";
import { vatKnownAt } from "../vat/registers";
import { companyTaxPayments } from "./periods";
import { rowsPaidTogether } from "./small-amounts";
import { debtAccount } from "./tax-payments";
import { companyTaxes, type TaxSources, taxAccountOf } from "./taxes";

// What a form pays, held against what is owed. People pay too much, too late or for something that no document tells of:
// all that is taken. Only the same payment isn't booked twice.

/** The rows of a form as it pays them. One that was prepared may have been overtaken by another one. */
export function paidRows(data: TaxSources, form: F24Form, isPrepared = false): F24Row[] {
  const rows = writtenRows(form);
  if (!paysTaxes(form)) return rows;
  for (const row of rows) assertNotPaidAgain(data, form.companyId, row, isPrepared);
  return rowsWithinDebts(data, form, rows, dayOfPayment(form));
}

/** What goes beyond a debt has a row of its own: until somebody names it, it is neither tax nor credit. */
export function rowsWithinDebts(
  data: TaxSources,
  { companyId, createdAt }: Pick<F24Form, "companyId" | "createdAt">,
  rows: readonly F24Row[],
  paidOn: string,
): F24Row[] {
  const before = new Map<string, number>();
  return rows.flatMap((given) => {
    const row = withTaxAlone(given, paidOn);
    const together = rowsOfSmallAmounts(data, companyId, row);
    if (together) return together;
    const key = taxKey(row);
    const account = taxAccountOf(data, companyId, row);
    const { surcharge = surchargeIn(row.amount, account, paidOn) } = row;
    const tax = roundMoney(row.amount - surcharge);
    const earlier = before.get(key) ?? 0;
    before.set(key, earlier + tax);
    const beyond = isAllTax(row, paidOn) ? 0 : Math.min(tax, beyondDebt(earlier + tax, account));
    const rest = beyond > 0 ? Math.max(0, roundMoney(beyond - takenOffSince(data, companyId, row, createdAt))) : 0;
    return withRestApart(surcharge > 0 ? { ...row, surcharge } : row, rest).flatMap((one) =>
      taxKey(one) === key ? withContributionsApart(data, one, account) : one,
    );
  });
}

/** What wages owe is paid in one, but stands on two accounts. */
function withContributionsApart(data: TaxSources, row: F24Row, account: TaxAccount | undefined): F24Row[] {
  const amount = account ? contributionsIn(row.amount - (row.surcharge ?? 0), account) : 0;
  if (!account || amount === 0) return [row];
  const company = data.companies.find(({ id }) => id === account.companyId);
  const accountCode = debtAccount(company, "inps", account.dueDate);
  const withheld = roundMoney(row.amount - amount);
  return [
    ...(withheld > 0 ? [{ ...row, amount: withheld }] : []),
    { tax: "inps", period: row.period, amount, accountCode },
  ];
}

/** Small amounts that waited for this one are paid with it, on the paper in one row. */
function rowsOfSmallAmounts(data: TaxSources, companyId: string, row: F24Row): F24Row[] | undefined {
  const due = companyTaxes(data, companyId).filter(({ tax, period }) => tax === row.tax && period <= row.period);
  const own = due.at(-1);
  if (own?.period !== row.period) return undefined;
  return rowsPaidTogether(row, due);
}

/** What documents took off a VAT after its form was made: that is credit. */
function takenOffSince(data: TaxSources, companyId: string, { tax, period }: TaxId, time: string): number {
  const company = data.companies.find(({ id }) => id === companyId);
  if (tax !== "iva" || !company) return 0;
  const owedAt = (moment: string) => Math.max(0, vatKnownAt(data, company, period, moment));
  return Math.max(0, owedAt(time) - owedAt(new Date().toISOString()));
}

function assertNotPaidAgain(data: TaxSources, companyId: string, row: F24Row, isPrepared: boolean): void {
  const account = taxAccountOf(data, companyId, row);
  if (!account || !isCovered(account) || (account.isMinimum && !isPrepared)) return;
  const { title, paid } = account;
  const key = taxKey(row);
  const payments = companyTaxPayments(data, companyId).filter((payment) => taxKey(payment) === key);
  const amount = roundMoney(row.amount - (row.surcharge ?? 0));
  const isAnother = [paid, ...payments.map((payment) => payment.amount)].every((one) => differs(one, amount));
  // What a delay costs may be paid by itself.
  if (isAnother || amount === 0) return;
  throw new Error(
    `${title}: risulta gia versato (${formatEuro(paid)}). ${isPrepared ? "Togli la sua riga o, se questo F24 non serve piu, stornalo." : "Se hai pagato altro, indicalo come altro tributo o credito IVA."}`,
  );
}

function isCovered({ owed, paid, isToldByForms }: TaxAccount): boolean {
  return !isToldByForms && paid > 0 && owed !== undefined && paid >= owed;
}
