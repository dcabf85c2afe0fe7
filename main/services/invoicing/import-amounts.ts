import { calculateTotals, partyAmount } from "../../../shared/amounts";
import type { Invoice, InvoiceLine } from "../../../shared/contracts";
import { formatEuro } from "../../../shared/format";
import { addsOnlyVat, integratesPurchase } from "../../../shared/invoices";
import { cents, roundMoney, sumMoney } from "../../../shared/money";
import type { ParsedFatturaPa } from "./fatturapa-reader";

// What an imported document comes to. Its lines tell what is taxed; its total and its payments tell what of that is owed.

type ReadAmounts = Pick<
  Invoice,
  "bolloAmount" | "discount" | "imponibile" | "imposta" | "totale" | "amountDue" | "statedPayment"
>;

interface ImportedAmounts extends ReadAmounts {
  amountDue: number;
  /** The payments to plan with; without them the whole amount falls due at once. */
  payments: ParsedFatturaPa["installments"];
}

export function importedAmounts(
  document: ParsedFatturaPa,
  invoice: Pick<Invoice, "type" | "cycle" | "relatedInvoiceId" | "correctsOwn"> & { lines: InvoiceLine[] },
): ImportedAmounts {
  const { withholding, pensionFund } = document;
  const bolloAmount = chargedStampDuty(document);
  const totals = calculateTotals(invoice.lines, bolloAmount, pensionFund);
  const charged = { ...invoice, withholding, pensionFund };
  const withoutDiscount = partyAmount({ ...charged, ...totals });
  if (addsOnlyVat(invoice)) return { bolloAmount, ...totals, amountDue: withoutDiscount, payments: undefined };

  const totale = owedTotal(document, totals.totale, roundMoney(totals.totale - withoutDiscount));
  const discount = roundMoney(totals.totale - totale) || undefined;
  const amountDue = partyAmount({ ...charged, ...totals, totale });
  const isCertain = !discount && agreesWith(document.summedUp, totals.imponibile + totals.imposta, document);
  const payments = paymentsOf(document, amountDue, totale, isCertain);
  return { bolloAmount, discount, ...totals, totale, amountDue, ...payments };
}

/** Programs round in ways of their own: a cent of difference for each line is no error. */
function agreesWith(stated: number, computed: number, { lines }: ParsedFatturaPa): boolean {
  return Math.abs(cents(stated) - cents(computed)) <= Math.max(1, lines.length);
}

function paidBy({ installments }: ParsedFatturaPa): number | undefined {
  return installments && sumMoney(installments, ({ amount }) => amount);
}

/** A total after the discounts and surcharges on it. */
function changedTotal(total: number, { totalChanges }: ParsedFatturaPa): number {
  return totalChanges.reduce(
    (rest, change) => roundMoney(rest + ("amount" in change ? change.amount : (rest * change.percent) / 100)),
    total,
  );
}

// Stamp duty

/** Documents need not say how much it is. */
const legalStampDuty = 2;

/**
 * The stamp duty that the other party owes. Documents declare it also where nobody charges it, or where it is charged
 * by a line of its own: the payments tell, else the stated total.
 */
function chargedStampDuty(document: ParsedFatturaPa): number {
  const { bolloVirtuale, lines, pensionFund, withholding, statedTotal } = document;
  const { bolloAmount = legalStampDuty } = document;
  if (!bolloVirtuale) return 0;
  const paid = paidBy(document);
  const total = calculateTotals(lines, 0, pensionFund).totale;
  const stated = [paid && paid + (withholding?.amount ?? 0), statedTotal].filter((amount) => amount !== undefined);
  if (stated.length === 0) return document.bolloAmount ?? 0;
  const remainders = stated.map((amount) => amount - changedTotal(total, document));
  // A part payment says nothing of it.
  const telling = remainders.find((remainder) => Math.abs(remainder) < bolloAmount + 1) ?? remainders[0]!;
  return Math.abs(telling - bolloAmount) < Math.abs(telling) ? bolloAmount : 0;
}

// Total

/**
 * What the document comes to in the end. A discount on the whole lowers it, not what is taxed. `deducted` is what the
 * other party doesn't get of the total: some programs leave it out of the total that they state.
 */
function owedTotal(document: ParsedFatturaPa, total: number, deducted: number): number {
  const { statedTotal: stated, totalChanges } = document;
  const isAbout = (amount: number, expected: number) => agreesWith(amount, expected, document);
  const declared = changedTotal(total, document);
  const paid = paidBy(document);
  const paidInAll = paid === undefined ? undefined : roundMoney(paid + deducted);
  if (stated === undefined) {
    // A percentage doesn't say of what it is taken.
    const isBetween = paidInAll !== undefined && paidInAll > declared && paidInAll < total;
    return isBetween && !isAbout(paidInAll, declared) ? paidInAll : declared;
  }
  const statedInAll = roundMoney(stated + deducted);
  if (isAbout(stated, total) || isAbout(statedInAll, total)) {
    return paidInAll !== undefined && totalChanges.length > 0 && isAbout(paidInAll, declared) ? declared : total;
  }
  const isExplained = totalChanges.length > 0 && stated < total === declared < total;
  const isConfirmed = paid !== undefined && stated < total && (isAbout(paid, stated) || isAbout(paidInAll!, stated));
  if (isExplained || isConfirmed) {
    const leavesOutDeducted =
      deducted > 0 && (paid === undefined ? isAbout(statedInAll, declared) : isAbout(paid, stated));
    return leavesOutDeducted ? statedInAll : stated;
  }
  if (paidInAll !== undefined && isAbout(paidInAll, total)) return total;
  throw new Error(
    `XML FatturaPA non importabile: il totale del documento (${formatEuro(stated)}) non coincide con righe, IVA, cassa e bollo (${formatEuro(total)}).`,
  );
}

// Payments

/**
 * The payments of the document. Where they name only a rest, the document is owed whole all the same: nobody knows here
 * whether the other part was paid. Where they ask for more, what the document itself comes to is owed, if that is certain:
 * an earlier balance belongs to other documents, and who names two banks wants to be paid on one of them.
 */
function paymentsOf(
  document: ParsedFatturaPa,
  amountDue: number,
  total: number,
  isCertain: boolean,
): Pick<ImportedAmounts, "payments" | "statedPayment"> {
  const { installments, issueDate } = document;
  const paid = paidBy(document);
  if (!installments || paid === undefined) return { payments: undefined };
  const planned = planOf(installments, amountDue, document);
  if (planned) return { payments: planned };
  // Some programs have what is withheld, or the buyer's own VAT, paid to the supplier.
  if (integratesPurchase(document) || agreesWith(paid, total, document)) return { payments: undefined };
  if (paid > amountDue) {
    const plans = [distinct(installments), ...installments.map((payment) => [payment])];
    const payments = plans.map((plan) => planOf(plan, amountDue, document)).find((plan) => plan !== undefined);
    return payments || isCertain ? { payments, statedPayment: paid } : { payments: installments };
  }
  const rest = { dueDate: issueDate, amount: roundMoney(amountDue - paid) };
  return { payments: [rest, ...installments], statedPayment: paid };
}

type Payments = NonNullable<ParsedFatturaPa["installments"]>;

/** Payments that come to what is owed, the last one corrected by the cents that come from rounding. */
function planOf(payments: Payments, amountDue: number, document: ParsedFatturaPa): Payments | undefined {
  const paid = sumMoney(payments, ({ amount }) => amount);
  if (!agreesWith(paid, amountDue, document)) return undefined;
  const last = payments.at(-1)!;
  return [...payments.slice(0, -1), { ...last, amount: roundMoney(last.amount + amountDue - paid) }];
}

function distinct(payments: Payments): Payments {
  return [...new Map(payments.map((payment) => [`${payment.dueDate} ${payment.amount}`, payment])).values()];
}
