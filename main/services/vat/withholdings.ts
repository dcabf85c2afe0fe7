/*
 * Works out how much withholding tax falls due in which month, from purchase invoices and from
 * outgoing cash documents. Both are broken down by sharesOf into dated shares, one for each
 * payment, which are then summed by month with refunds carried forward.
 */
import { invoicePayableAmount } from "../../../shared/amounts";
import { cashLedgerAmounts, cashPartyAmount, estimatedWithholding } from "../../../shared/cash";
import type { CashPayment, Snapshot } from "../../../shared/contracts";
import { monthsAfter } from "../../../shared/dates";
import { ascending, groupBy } from "../../../shared/lists";
import { roundMoney, sumMoney } from "../../../shared/money";
import { recordsById } from "../../storage/remember";
import { invoicePayments } from "../accounting/settlement";
import type { Books } from "../common/figures";

/**
 * What was withheld from suppliers with what they were paid, by the month in which it is due: the one after the payment.
 * What a refund gives back is taken off the months that follow.
 */
export function withheldByDueMonth(
  data: Books & Pick<Snapshot, "studioSettlements">,
  companyId: string,
): Map<string, number> {
  const invoices = recordsById(data.invoices);
  const paidOf = groupBy(invoicePayments(data, companyId), ({ invoiceId }) => invoiceId);
  const fees = [...paidOf].flatMap(([invoiceId, payments]) => {
    const invoice = invoices.get(invoiceId);
    const withheld = invoice?.cycle === "passiva" ? (invoice.withholding?.amount ?? 0) : 0;
    // Only zero is left out: a negative withholding still counts and lowers its month.
    return invoice && withheld !== 0 ? sharesOf(withheld, invoicePayableAmount(invoice), payments) : [];
  });
  const receipts = data.cashLedgerDocuments
    .filter(({ withholding, direction }) => withholding && direction === "uscita")
    .flatMap((document) => {
      const { paymentStatus, payments = [], paidAt, date } = document;
      const net = cashPartyAmount(document);
      // Stands in for a list of payments where a paid document has none. An unpaid one without
      // payments yields no shares.
      const atOnce = paymentStatus === "pagato" ? [{ date: paidAt || date, amount: net }] : [];
      const withheld = estimatedWithholding(cashLedgerAmounts(document).amount);
      return sharesOf(withheld, net, payments.length > 0 ? payments : atOnce);
    });
  const byMonth = groupBy([...fees, ...receipts], ({ date }) => monthsAfter(date, 1));
  // Holds what is carried from month to month, so the months must be sorted first. Only a negative
  // rest is carried: sums of -50, 30 and 40 give 0, 0 and 20.
  let left = 0;
  return new Map(
    [...byMonth].sort(ascending(([month]) => month)).map(([month, shares]) => {
      left = roundMoney(Math.min(0, left) + sumMoney(shares, ({ amount }) => amount));
      return [month, Math.max(0, left)];
    }),
  );
}

type Payment = Pick<CashPayment, "date" | "amount">;

/** What is withheld of something that is paid in parts: each part has its share. */
function sharesOf(withheld: number, net: number, payments: readonly Payment[]): Payment[] {
  let [paid, counted] = [0, 0];
  return payments.toSorted(ascending(({ date }) => date)).map(({ date, amount }) => {
    paid += amount;
    // Rounding the running total, not the share, keeps the sum exact: 200 withheld on a net of
    // 1000, paid as 333.33, 333.33 and 333.34, gives 66.67, 66.66 and 66.67. Paying too much adds
    // nothing, and a negative payment gives a negative share.
    const until = net > 0 ? roundMoney(withheld * Math.min(1, paid / net)) : withheld;
    const share = { date, amount: roundMoney(until - counted) };
    counted = until;
    return share;
  });
}
