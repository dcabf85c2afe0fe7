/*
 * Finds VAT payments and says when and how much was paid. They are read from the cash documents,
 * not from the settlements, and each carries the company and period it was made for, so that it
 * can be labelled and matched like a settlement. paymentsOf is the one source: paymentsIn narrows
 * it by day for sums over a time, paidOn by period for a single settlement.
 */
import { isPaidForm } from "../../../../shared/cash";
import type { VatSettlement } from "../../../../shared/contracts";
import { formatEuro } from "../../../../shared/format";
import { ascending } from "../../../../shared/lists";
import { sumMoney } from "../../../../shared/money";
import { taxNamedBy } from "../../../../shared/vat";
import type { AiContext } from "../context";
import { type AskedPeriod, isWithin, usualYear } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { formatIsoDate } from "../text";
import { readLine } from "./invoices";
import { type OfPeriod, ownerOf, periodLabel, settles, type VatFigures } from "./vat-periods";
import { asksWhen, paidVerdict } from "./verdict";

// The VAT that was paid, and when.

interface VatPaid extends OfPeriod {
  /**
   * The day of payment, or the document's own date where no payment day is filled in.
   */
  date: string;
  amount: number;
}

function paymentsOf({ cashDocuments }: AiContext): VatPaid[] {
  return cashDocuments.filter(isPaidForm).flatMap((form) => {
    const named = taxNamedBy(form);
    const { companyId, paidAt, date, total } = form;
    // Forms that don't name VAT as their tax are dropped, so other taxes never enter the sums.
    return named?.tax === "iva" ? [{ companyId, period: named.period, date: paidAt || date, amount: total }] : [];
  });
}

export function paymentsIn(period: AskedPeriod, context: AiContext): VatPaid[] {
  return paymentsOf(context).filter(({ date }) => isWithin(period, date));
}

/** " il 16/11/2026": when that of a period was paid. */
export function paidOn(settlement: VatSettlement, context: AiContext): string {
  // A payment that names any month of a quarter counts for that quarter. Paid in two parts, both
  // days are told, joined by "e il".
  const days = paymentsOf(context)
    .filter(({ companyId, period }) => companyId === settlement.companyId && settles(settlement, [period], context))
    .map(({ date }) => formatIsoDate(date));
  return days.length > 0 ? ` il ${days.join(" e il ")}` : "";
}

/** Without a time that of the year. */
export function paidThen(reading: Reading, context: AiContext): VatFigures {
  const { time } = reading;
  const period = time?.period ?? usualYear();
  const paid = paymentsIn(period, context).sort(ascending(({ date }) => date));
  // Keeps the last by date: of five, the first four are removed. With none the count is -1, which
  // splice treats as zero. The array is a fresh one from filter, so the context stays as it was.
  if (reading.pick === "latest") paid.splice(0, paid.length - 1);
  const total = sumMoney(paid, ({ amount }) => amount);
  const [only, ...others] = paid;
  const ofPeriod =
    only && others.length === 0 ? `, IVA ${periodLabel(only, context)}, il ${formatIsoDate(only.date)}` : "";
  // Settlements aren't consulted here, so open and overdue are marks of 0 or 1, not sums: a
  // recorded payment sets open to 0, none sets it to 1.
  return {
    verdict:
      asksWhen(reading) && paid.length > 0
        ? `Il ${formatIsoDate(paid.at(-1)!.date)}`
        : paidVerdict(reading, { paid: total, open: paid.length > 0 ? 0 : 1, overdue: 1 }),
    said: `${reading.pick === "latest" ? "Ultima IVA versata" : readLine(period.label, "IVA versata")}: ${paid.length > 0 ? formatEuro(total) : "nessun versamento registrato"}${ofPeriod}.`,
    lines: paid.map(
      (one) =>
        `${ownerOf(one, context)}${formatEuro(one.amount)} il ${formatIsoDate(one.date)}, IVA ${periodLabel(one, context)}`,
    ),
  };
}
