import { invoicePayableAmount } from "../../../shared/amounts";
import { cashLedgerAmounts, cashPartyAmount, estimatedWithholding } from "../../../shared/cash";
import type { AccountingMovement, CashPayment, Company, Snapshot } from "../../../shared/contracts";
import { monthsAfter } from "../../../shared/dates";
import { ascending, groupBy } from "../../../shared/lists";
import { roundMoney, sumMoney } from "../../../shared/money";
import { taxKey } from "../../../shared/taxes";
import { recordsById } from "../../storage/remember";
import { invoicePayments } from "../accounting/settlement";
import type { Books } from "../common/figures";
import type { TaxPayment } from "./tax-payments";

type Sources = Books & Pick<Snapshot, "studioSettlements">;

/**
 * What was withheld from suppliers with what they were paid, by the month in which it is due: the one after the payment.
 * What a refund gives back is taken off the months that follow.
 */
function withheldByDueMonth(data: Sources, companyId: string): Map<string, number> {
  const invoices = recordsById(data.invoices);
  const paidOf = groupBy(invoicePayments(data, companyId), ({ invoiceId }) => invoiceId);
  const fees = [...paidOf].flatMap(([invoiceId, payments]) => {
    const invoice = invoices.get(invoiceId);
    const withheld = invoice?.cycle === "passiva" ? (invoice.withholding?.amount ?? 0) : 0;
    return invoice && withheld !== 0 ? sharesOf(withheld, invoicePayableAmount(invoice), payments) : [];
  });
  const receipts = data.cashLedgerDocuments
    .filter(({ withholding, direction }) => withholding && direction === "uscita")
    .flatMap((document) => {
      const { paymentStatus, payments = [], paidAt, date } = document;
      const net = cashPartyAmount(document);
      const atOnce = paymentStatus === "pagato" ? [{ date: paidAt || date, amount: net }] : [];
      const withheld = estimatedWithholding(cashLedgerAmounts(document).amount);
      return sharesOf(withheld, net, payments.length > 0 ? payments : atOnce);
    });
  const byMonth = groupBy([...fees, ...receipts], ({ date }) => monthsAfter(date, 1));
  let left = 0;
  return new Map(
    [...byMonth].sort(ascending(([month]) => month)).map(([month, shares]) => {
      left = roundMoney(Math.min(0, left) + sumMoney(shares, ({ amount }) => amount));
      return [month, Math.max(0, left)];
    }),
  );
}

/**
 * The same as it was paid. The day of a fee may be corrected once what was withheld of it is paid: then that stays in the
 * month for which it was paid, and is asked for in no other.
 */
export function withheldAsPaid(
  data: Sources,
  company: Company,
  payments: ReadonlyMap<string, TaxPayment[]>,
): Map<string, number> {
  const withheld = withheldByDueMonth(data, company.id);
  const paidFor = (month: string) => payments.get(taxKey({ tax: "ritenute", period: month })) ?? [];
  const left = (month: string) => roundMoney((withheld.get(month) ?? 0) - totalOf(paidFor(month)));
  const asked = [...withheld.keys()].filter((month) => left(month) > 0);
  if (asked.length === 0 || (company.hasEmployees !== false && !hasCorrectedFee(data))) return withheld;

  const paidMonths = [...payments.values()].flatMap(([first]) => (first?.tax === "ritenute" ? first.period : []));
  for (const from of paidMonths.sort()) {
    let spare = paidForSuppliers(data, company, from, paidFor(from)) - (withheld.get(from) ?? 0);
    for (const month of asked) {
      const moved = roundMoney(Math.min(left(month), spare));
      if (moved <= 0) continue;
      spare -= moved;
      withheld.set(from, roundMoney((withheld.get(from) ?? 0) + moved));
      withheld.set(month, roundMoney(withheld.get(month)! - moved));
    }
  }
  for (const month of asked) if (withheld.get(month) === 0) withheld.delete(month);
  return withheld;
}

/** Whether a payment from which something was withheld was taken back. */
function hasCorrectedFee({ invoices, movements }: Sources): boolean {
  const known = recordsById(invoices);
  return movements.some(({ reversedBy, invoiceId }) => reversedBy && known.get(invoiceId)?.withholding);
}

const totalOf = (payments: TaxPayment[]) => sumMoney(payments, ({ amount }) => amount);

/** Who pays wages has paid for suppliers what was known of them then: the rest covers no fee. */
function paidForSuppliers(data: Sources, company: Company, month: string, payments: TaxPayment[]): number {
  if (company.hasEmployees === false) return totalOf(payments);
  const forms = recordsById(data.cashLedgerDocuments);
  const known = payments.map(({ formId }) => {
    const movements = journalAt(data.movements, forms.get(formId)!.createdAt);
    return withheldByDueMonth({ ...data, movements }, company.id).get(month) ?? 0;
  });
  return Math.min(totalOf(payments), Math.max(...known));
}

/** The journal as it was at a time: what was taken back later on counted then. */
function journalAt(movements: AccountingMovement[], time: string): AccountingMovement[] {
  const known = movements.filter(({ createdAt }) => createdAt <= time);
  const ids = new Set(known.map(({ id }) => id));
  return known.map((one) => (one.reversedBy && !ids.has(one.reversedBy) ? { ...one, reversedBy: undefined } : one));
}

type Payment = Pick<CashPayment, "date" | "amount">;

/** What is withheld of something that is paid in parts: each part has its share. */
function sharesOf(withheld: number, net: number, payments: readonly Payment[]): Payment[] {
  let [paid, counted] = [0, 0];
  return payments.toSorted(ascending(({ date }) => date)).map(({ date, amount }) => {
    paid += amount;
    const until = net > 0 ? roundMoney(withheld * Math.min(1, paid / net)) : withheld;
    const share = { date, amount: roundMoney(until - counted) };
    counted = until;
    return share;
  });
}
