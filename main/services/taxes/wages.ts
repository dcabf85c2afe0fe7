import { isMoneyAccount, isStaffAccount } from "../../../shared/accounts";
import type { AccountingMovement, Company } from "../../../shared/contracts";
import { monthsAfter, todayUtc } from "../../../shared/dates";
import { ascending, groupBy } from "../../../shared/lists";
import { differs, exceeds, roundMoney, sumMoney } from "../../../shared/money";
import { standing } from "../../../shared/reversal";
import { otherTax } from "../../../shared/taxes";
import type { Books } from "../common/figures";
import { monthOfWages } from "../common/named-months";
import { debtAccount, type TaxPayment } from "./tax-payments";

// What wages owe to the State stands in the journal alone: whoever posts them there may post its payment there, too.

export interface OwedOnWages {
  /** From what the staff gets. */
  withheld: number;
  /** To INPS. */
  contributions: number;
}

/** What the journal alone has paid names no tax. */
export type Payment = Pick<TaxPayment, "date" | "amount"> & Partial<Pick<TaxPayment, "tax">>;

/** By the month in which it is due. */
type ByMonth<Value> = ReadonlyMap<string, Value>;

export const totalOnWages = ({ withheld, contributions }: OwedOnWages) => roundMoney(withheld + contributions);

/** What a movement adds to these debts. */
function addedBy({ date, lines }: AccountingMovement, company: Company): OwedOnWages {
  const on = (account: string) =>
    sumMoney(lines, ({ accountCode, credit, debit }) => (accountCode === account ? credit - debit : 0));
  return {
    withheld: on(debtAccount(company, "ritenute", date)),
    contributions: on(debtAccount(company, "inps", date)),
  };
}

/** All that wages have owed, and what was paid of it from a bank without a form. */
function entriesOfWages({ movements }: Books, company: Company): { owed: ByMonth<OwedOnWages>; paid: Payment[] } {
  // Documents and F24 forms tell by themselves what they owe and pay.
  const entries = standing(movements)
    .filter(({ invoiceId, cashDocumentId }) => !invoiceId && !cashDocumentId)
    .map((movement) => ({ ...movement, added: addedBy(movement, company) }))
    .filter(({ added }) => totalOnWages(added) !== 0);
  const isPayment = ({ added, lines }: (typeof entries)[number]) =>
    totalOnWages(added) < 0 && lines.some(({ accountCode, credit }) => credit > 0 && isMoneyAccount(accountCode));
  const wages = entries.filter(
    (entry) => !isPayment(entry) && entry.lines.some(({ accountCode }) => isStaffAccount(accountCode)),
  );
  const byMonth = groupBy(wages, ({ description, date }) => monthsAfter(monthOfWages(description, date), 1));
  return {
    owed: new Map([...byMonth].map(([month, own]) => [month, sumOfWages(own.map(({ added }) => added))])),
    paid: entries
      .filter(isPayment)
      .map(({ date, added }) => ({ date, amount: -totalOnWages(added) }))
      .sort(ascending(({ date }) => date)),
  };
}

/** What the State adds to small wages is taken off what goes to INPS. */
function sumOfWages(parts: OwedOnWages[]): OwedOnWages {
  const withheld = sumMoney(parts, (part) => part.withheld);
  const contributions = sumMoney(parts, (part) => part.contributions) + Math.min(0, withheld);
  return { withheld: Math.max(0, withheld), contributions: Math.max(0, roundMoney(contributions)) };
}

/** Whether the firm has entered it as a deadline of its own: then that one asks for it. */
function isEntered({ manualFiscalDeadlines }: Books, month: string, owed: OwedOnWages): boolean {
  const amounts = [owed.withheld, owed.contributions, totalOnWages(owed)];
  return manualFiscalDeadlines.some(
    ({ type, dueDate, amount, status }) =>
      amount !== undefined &&
      status !== "annullata" &&
      dueDate.startsWith(month) &&
      (type === "ritenute" || type === "contributi" || amounts.some((one) => !differs(one, amount))),
  );
}

/**
 * What wages owe for each month, and what was paid of that and of what was withheld from suppliers: it is one debt,
 * however many rows a form has for it. What the journal alone has paid covers the oldest first.
 */
export function wagesAccount(
  data: Books,
  company: Company,
  payments: readonly TaxPayment[],
  fromSuppliers: ByMonth<number>,
): { wages: ByMonth<OwedOnWages>; paid: ByMonth<Payment[]> } {
  const { owed, paid: byHand } = entriesOfWages(data, company);
  if (owed.size === 0) return { wages: owed, paid: new Map() };

  const ofForm = new Map(payments.flatMap(({ tax, period, formId }) => (tax === "ritenute" ? [[formId, period]] : [])));
  // A row beside them that names no tax may have paid the very contributions.
  const ofForms = groupBy(payments, ({ tax, period, formId, amount }) => {
    if (tax === "ritenute" || tax === "inps") return period;
    const month = tax === otherTax ? ofForm.get(formId) : undefined;
    return month && owed.get(month)?.contributions === amount ? month : undefined;
  });
  const isForWages = (month: string, paid: readonly Payment[] = []) => {
    const sum = sumMoney(paid, ({ amount }) => amount);
    return exceeds(sum, fromSuppliers.get(month) ?? 0);
  };
  // Whoever has paid them elsewhere until then isn't asked for what was due before.
  const [since] = [
    monthsAfter(todayUtc(), -1),
    ...[...owed.keys()].filter((month) => isForWages(month, ofForms.get(month))),
    ...byHand.filter((one) => isForWages(one.date.slice(0, 7), [one])).map(({ date }) => date.slice(0, 7)),
  ].sort() as [string];
  const wages = new Map([...owed].filter(([month, of]) => month >= since && !isEntered(data, month, of)).sort());

  const paid = new Map([...wages.keys()].map((month): [string, Payment[]] => [month, [...(ofForms.get(month) ?? [])]]));
  for (const { date, amount } of byHand) {
    let spare = amount;
    for (const [month, own] of paid) {
      const all = totalOnWages(wages.get(month)!) + (fromSuppliers.get(month) ?? 0);
      const left = roundMoney(all - sumMoney(own, (payment) => payment.amount));
      const part = month <= date.slice(0, 7) ? Math.min(spare, left) : 0;
      if (part <= 0) continue;
      own.push({ date, amount: part });
      spare = roundMoney(spare - part);
    }
  }
  return { wages, paid };
}
