import { invoicePayableAmount } from "../../../shared/amounts";
import { cashLedgerAmounts, estimatedWithholding } from "../../../shared/cash";
import type { Snapshot } from "../../../shared/contracts";
import { dateIso } from "../../../shared/dates";
import { ascending, groupBy } from "../../../shared/lists";
import { roundMoney, sumMoney } from "../../../shared/money";
import { recordsById } from "../../storage/remember";
import { invoicePayments } from "../accounting/settlement";
import type { Books } from "../common/figures";

/**
 * What was withheld from suppliers with what they were paid, by the month in which it is due: the one after the payment.
 * Of a fee that is paid in parts each part has its share.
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
    if (!invoice || withheld === 0) return [];
    const net = invoicePayableAmount(invoice);
    let [paid, counted] = [0, 0];
    return payments.toSorted(ascending(({ date }) => date)).map(({ date, amount }) => {
      paid += amount;
      const until = net > 0 ? roundMoney(withheld * Math.min(1, paid / net)) : withheld;
      const share = { date, amount: roundMoney(until - counted) };
      counted = until;
      return share;
    });
  });
  const receipts = data.cashLedgerDocuments
    .filter(
      ({ withholding, direction, paymentStatus }) =>
        withholding && direction === "uscita" && paymentStatus === "pagato",
    )
    .map((document) => ({
      date: document.paidAt || document.date,
      amount: estimatedWithholding(cashLedgerAmounts(document).amount),
    }));
  const byMonth = groupBy([...fees, ...receipts], ({ date }) => monthAfter(date));
  return new Map([...byMonth].map(([month, shares]) => [month, sumMoney(shares, ({ amount }) => amount)]));
}

function monthAfter(date: string): string {
  const [year, month] = date.split("-").map(Number) as [number, number];
  return dateIso(year, month + 1, 1).slice(0, 7);
}
