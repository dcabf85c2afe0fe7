import { invoicePayableAmount } from "../../../shared/amounts";
import { cashLedgerAmounts, cashPartyAmount, dayOfPayment, estimatedWithholding } from "../../../shared/cash";
import type { AccountingMovement, CashPayment, Company, Snapshot } from "../../../shared/contracts";
import { monthsAfter } from "../../../shared/dates";
import { ascending, groupBy } from "../../../shared/lists";
import { exceeds, roundMoney, sumMoney } from "../../../shared/money";
import { recordsById } from "../../storage/remember";
import { invoicePayments } from "../accounting/settlement";
import type { Books } from "../common/figures";
import type { TaxPayment } from "./tax-payments";

type Sources = Books & Pick<Snapshot, "studioSettlements">;

/**
 * What was withheld from suppliers with what they were paid, by the month in which it is due: the one after the payment.
 * What a refund gives back is taken off the months that follow.
 */
export function withheldByDueMonth(data: Sources, companyId: string): Map<string, number> {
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
      const { paymentStatus, payments = [] } = document;
      const net = cashPartyAmount(document);
      const atOnce = paymentStatus === "pagato" ? [{ date: dayOfPayment(document), amount: net }] : [];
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
  const paid = [...payments.values()].flat().filter(({ tax }) => tax === "ritenute");
  const isOpen = [...withheld].some(([month, amount]) => exceeds(amount, paidFor(month, paid)));
  if (!isOpen || (company.hasEmployees !== false && !hasCorrectedFee(data))) return withheld;
  return followingFees(withheld, company.hasEmployees === false ? paid : paidForSuppliers(data, company, paid));
}

function paidFor(month: string, payments: readonly TaxPayment[]): number {
  return sumMoney(payments, ({ period, amount }) => (period === month ? amount : 0));
}

/** What was paid for suppliers beyond what a month owes by now has paid what is asked for in others. */
function followingFees(byMonth: ReadonlyMap<string, number>, paid: readonly TaxPayment[]): Map<string, number> {
  const withheld = new Map(byMonth);
  const left = (month: string) => roundMoney((withheld.get(month) ?? 0) - paidFor(month, paid));
  const asked = [...withheld.keys()].filter((month) => left(month) > 0);
  for (const from of [...new Set(paid.map(({ period }) => period))].sort()) {
    let spare = paidFor(from, paid) - (withheld.get(from) ?? 0);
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

/** Who pays wages has paid for suppliers what was asked for them then: the rest covers no fee. */
function paidForSuppliers(data: Sources, company: Company, payments: readonly TaxPayment[]): TaxPayment[] {
  const forms = recordsById(data.cashLedgerDocuments);
  const madeAt = ({ formId }: TaxPayment) => forms.get(formId)!.createdAt;
  const forSuppliers: TaxPayment[] = [];
  for (const payment of payments.toSorted(ascending(madeAt))) {
    const movements = journalAt(data.movements, madeAt(payment));
    const known = withheldByDueMonth({ ...data, movements }, company.id);
    const asked = followingFees(known, forSuppliers).get(payment.period) ?? 0;
    const left = Math.max(0, roundMoney(asked - paidFor(payment.period, forSuppliers)));
    forSuppliers.push({ ...payment, amount: Math.min(payment.amount, left) });
  }
  return forSuppliers;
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
