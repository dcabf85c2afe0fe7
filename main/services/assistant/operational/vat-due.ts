/*
 * Turns the VAT settlements held in the context into Italian answer lines, without changing them.
 * A question is routed to one of three answers: the credit carried forward, the payments still
 * open, or the balance of the settlements that cover the asked months. The open payments can also
 * be had on their own, optionally limited to a stretch of due dates. A settlement carries a single
 * YYYY-MM period, which for a quarterly company is the quarter's last month, so labels and month
 * matching first look up the company's periodicity. An empty array means there is nothing to tell.
 */
import type { VatSettlement } from "../../../../shared/contracts";
import { monthLabel, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { exceeds, sumMoney } from "../../../../shared/money";
import type { AiContext } from "../context";
import { isOverdue } from "../open-work";
import { type AskedPeriod, isDueThen, isWithin } from "../period";
import type { Question } from "../question";
import { formatIsoDate } from "../text";

// The VAT of a period and what of it is to be paid, as its settlement says.

function settlesByQuarter({ companyId }: VatSettlement, { companies }: AiContext): boolean {
  // A company that is not in the map counts as monthly.
  return companies.get(companyId)?.ivaPeriodicity === "trimestrale";
}

/** "aprile 2026", "2° trimestre 2026". */
function periodLabel(settlement: VatSettlement, context: AiContext): string {
  const { period } = settlement;
  // A quarterly "2026-06" gives 6 / 3, so "2° trimestre 2026"; this holds only while the period is
  // a quarter's closing month.
  return settlesByQuarter(settlement, context)
    ? `${Number(period.slice(5)) / 3}° trimestre ${period.slice(0, 4)}`
    : monthLabel(period);
}

/** Whether the settlement holds one of these months. */
function settles(settlement: VatSettlement, { months }: AskedPeriod, context: AiContext): boolean {
  const { period } = settlement;
  // The slice keeps the hyphen, "2026-", so a padded month can be appended directly.
  const [year, last] = [period.slice(0, 5), Number(period.slice(5))];
  // A quarterly "2026-06" stands for months 6, 5 and 4, so asking for April finds it too.
  const own = [last, ...(settlesByQuarter(settlement, context) ? [last - 1, last - 2] : [])];
  return own.some((month) => months.includes(`${year}${String(month).padStart(2, "0")}`));
}

function isStillToPay({ toPay }: VatSettlement): boolean {
  return exceeds(toPay, 0);
}

/** Whose it is, where several are asked about. */
function ownerOf({ companyId }: VatSettlement, { companies, companyCount }: AiContext): string {
  return companyCount > 1 ? `${companies.get(companyId)?.ragioneSociale}: ` : "";
}

function paymentText(settlement: VatSettlement, context: AiContext): string {
  const { period, dueDate, toPay } = settlement;
  // Periods compare as text. In May 2026 the quarter "2026-06" is still running, so its amount is
  // marked as provisional.
  const soFar = period >= todayUtc().slice(0, 7) ? ", finora" : "";
  const late = isOverdue(settlement) ? ", gia scaduta" : "";
  return `${ownerOf(settlement, context)}IVA ${periodLabel(settlement, context)}${soFar} ${formatEuro(toPay)} entro il ${formatIsoDate(dueDate)}${late}`;
}

function balanceText(settlement: VatSettlement, context: AiContext): string {
  const { dueDate, salesVat, purchaseVat, balance, earlierCredit, owed, isPaid, toPay, remainingCredit } = settlement;
  const side = balance < 0 ? "a credito" : "a debito";
  // The order matters: an open amount wins over the paid flag, and a credit is mentioned only when
  // nothing is open or paid.
  const outcome = isStillToPay(settlement)
    ? `da versare ${formatEuro(toPay)} entro il ${formatIsoDate(dueDate)}`
    : isPaid
      ? `versati i ${formatEuro(owed)} dovuti, con scadenza ${formatIsoDate(dueDate)}`
      : exceeds(remainingCredit, 0)
        ? `nulla da versare, credito da riportare ${formatEuro(remainingCredit)}`
        : "nulla da versare";
  return [
    `${ownerOf(settlement, context)}IVA ${periodLabel(settlement, context)}, saldo ${formatEuro(Math.abs(balance))} ${side} (vendite ${formatEuro(salesVat)}, acquisti ${formatEuro(purchaseVat)})`,
    exceeds(earlierCredit, 0) && `credito precedente ${formatEuro(earlierCredit)}`,
    outcome,
  ]
    .filter(Boolean)
    .join("; ");
}

/** The payments that are still to be made, of the time in which they fall due. */
export function vatToPay(context: AiContext, due?: AskedPeriod): string[] {
  // The asked time is held against the due date here, not against the period the VAT arose in.
  const open = context.vatSettlements.filter(
    (settlement) => isStillToPay(settlement) && (!due || isWithin(due, settlement.dueDate)),
  );
  const overdue = open.filter(isOverdue);
  const late = formatEuro(sumMoney(overdue, ({ toPay }) => toPay));
  const ahead = open.filter((settlement) => !isOverdue(settlement)).map((one) => paymentText(one, context));
  // Four or more overdue periods shrink to one line with their sum; up to three are told one by
  // one. Those not yet due keep their own lines either way.
  if (overdue.length > 3) return [`${overdue.length} periodi IVA gia scaduti per ${late}`, ...ahead];
  return [...overdue.map((settlement) => paymentText(settlement, context)), ...ahead];
}

function toPayText(open: string[]): string[] {
  // This counts lines, not settlements: five overdue periods already folded into one line do not
  // make a list.
  if (open.length > 2) return [listed("da versare", open)];
  const [first, ...others] = open;
  return first ? [`da versare ${first}`, ...others] : [];
}

/** Several periods stand one below the other. */
function listed(title: string, items: string[]): string {
  return [`${title}:`, ...items.map((item) => `- ${item}`)].join("\n");
}

/** What a question on VAT wants to know: that of a period, or what is to be paid, now or at a certain time. */
export function vatFigures({ asked, period, duePeriod }: Question, context: AiContext): string[] {
  // Taking the last entry as the latest relies on the settlements being ordered oldest first.
  const latest = context.vatSettlements.at(-1);
  if (!period && latest && /\bcredit/.test(asked)) {
    const { remainingCredit } = latest;
    const credit = exceeds(remainingCredit, 0) ? formatEuro(remainingCredit) : "nessuno";
    return [
      `credito IVA da riportare dopo ${periodLabel(latest, context)}: ${credit}`,
      ...toPayText(vatToPay(context)),
    ];
  }
  const wasPaid = /\b(ho|hai|abbiamo|ha|hanno)( gia)? (pagat|versat)/.test(asked);
  // "Pagato" also matches the payment pattern, so the past forms have to be ruled out first.
  const isPayment = !wasPaid && /\b(pag[aoh]|versa|scad|devo)/i.test(asked) && isDueThen(asked);
  // What fell due in a month that is over has been asked for as the VAT of that month.
  const due = duePeriod && duePeriod.to >= todayUtc() ? vatToPay(context, duePeriod) : [];
  // With nothing open in that time, the question falls through to the balance of the period.
  if (isPayment && due.length > 0) return toPayText(due);
  if (!period) return toPayText(vatToPay(context));
  const found = context.vatSettlements.filter((settlement) => settles(settlement, period, context));
  // A period of mere days has no months and never matches a settlement, so all open payments are
  // told instead.
  if (found.length === 0) return toPayText(period.months.length > 0 ? due : vatToPay(context));
  const texts = found.map((settlement) => balanceText(settlement, context));
  if (found.length === 1) return texts;
  const totalOf = (amount: "owed" | "paid") => formatEuro(sumMoney(found, (settlement) => settlement[amount]));
  const paidPart = found.some(isStillToPay) ? `, versati ${totalOf("paid")}` : "";
  return [listed(`IVA ${period.label}, in tutto dovuti ${totalOf("owed")}${paidPart}`, texts)];
}
