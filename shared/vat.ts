import { canPostInvoiceAccounting } from "./amounts";
import { accountingRegimeWithin, isVatQuarterly, type VatRhythm } from "./companies";
import type {
  Company,
  Invoice,
  RavvedimentoCalculation,
  VatLiquidation,
  VatPeriod,
  VatRegisterEntry,
} from "./contracts";
import {
  addDaysIso,
  isValidIsoDate,
  isValidPeriod,
  monthsAfter,
  monthsOfQuarter,
  quarterOf,
  taxDueDate,
  yearStart,
} from "./dates";
import { vatRates } from "./fiscal-catalogs";
import { isRejected, isUnclassified } from "./invoices";
import { differs, roundMoney, sumMoney } from "./money";

// What both processes say about the VAT of a period.

/** Any other rate is worth a second look. */
export function isUsualVatRate(rate: number): boolean {
  return vatRates.some((usual) => usual.rate === rate);
}

/** What an entry of a register says of its rate: "22%", "0% N4", "22% split payment", "22% detraibile al 40%". */
export function vatTreatment({ vatRate, vatNature, splitPayment, ...entry }: VatRegisterEntry): string {
  const { vatRecoverabilityPercent: share = 100 } = entry;
  const deducted = share === 0 ? "indetraibile" : `detraibile al ${share}%`;
  return [`${vatRate}%`, vatNature, splitPayment && "split payment", share < 100 && deducted].filter(Boolean).join(" ");
}

/** Output VAT, as against the input VAT of purchases. */
function isSalesVatEntry(entry: VatRegisterEntry): boolean {
  return entry.registerType !== "acquisti";
}

type VatTotals = Pick<VatLiquidation, "salesVat" | "purchaseVat" | "balance">;

/** Output VAT, input VAT and what remains between them. */
export function vatTotals(entries: readonly VatRegisterEntry[]): VatTotals {
  const salesVat = sumMoney(entries, (entry) => (isSalesVatEntry(entry) && !entry.splitPayment ? entry.vat : 0));
  const purchaseVat = sumMoney(entries, (entry) => (isSalesVatEntry(entry) ? 0 : entry.vat));
  return { salesVat, purchaseVat, balance: roundMoney(salesVat - purchaseVat) };
}

/** Whether an invoice came later, or was refused: the registers no longer say what was calculated. */
export function vatHasChanged(liquidation: VatTotals, totals: VatTotals): boolean {
  return (["salesVat", "purchaseVat", "balance"] as const).some((total) => differs(totals[total], liquidation[total]));
}

/** What the advance of December is worked out from: the surcharge of those who pay by quarter is no part of it. */
export function vatAdvanceBase({ owed, interest }: Pick<VatPeriod, "owed" | "interest">): number {
  return Math.max(0, roundMoney(owed - interest));
}

export const vatAdvanceShare = 0.88;

/** What is paid ahead in December, by what the end of the last year came to. */
export function vatAdvanceAfter(vatPeriod: Pick<VatPeriod, "owed" | "interest">): number {
  return roundMoney(vatAdvanceBase(vatPeriod) * vatAdvanceShare);
}

/** Below this nobody pays an advance. */
export const smallestVatAdvance = 103.29;

/** What VAT periods leave, as one amount: above zero VAT to pay, below zero a credit for the next period. */
export function vatLeft({ toPay, remainingCredit }: Pick<VatPeriod, "toPay" | "remainingCredit">): number {
  return toPay > 0 ? toPay : 0 - remainingCredit;
}

/** The months whose VAT a company pays together with that of the given one: itself, or its calendar quarter. */
export function vatPeriodMonths(company: VatRhythm, period: string): string[] {
  return isVatQuarterly(company, period) ? monthsOfQuarter(period) : [period];
}

/** The last month of the VAT period that a month belongs to: periods go by it. */
export function vatPeriodEnd(company: VatRhythm, month: string): string {
  return vatPeriodMonths(company, month).at(-1)!;
}

/** The last VAT period that was over on a day: what is paid then without another word is for that one. */
export function lastVatPeriod(company: VatRhythm, day: string): string {
  const before = vatPeriodEnd(company, monthsAfter(day, -1));
  return before < day.slice(0, 7) ? before : monthsAfter(before, -3);
}

/** Whether a period falls under the flat rate: it owes the VAT of some purchases alone. */
export function isFlatRatePeriod(company: VatRhythm, period: string): boolean {
  return accountingRegimeWithin(company, vatPeriodMonths(company, period)) === "forfettario";
}

/** Whether what is paid for a period bears the 1 % of those who have chosen to pay by quarter. */
export function bearsInterest(company: VatRhythm, period: string): boolean {
  return isVatQuarterly(company, period) && !isFlatRatePeriod(company, period);
}

/** The day by which the VAT of a period is to be paid. */
export function vatDueDate(company: VatRhythm, period: string): string {
  const isFlatRate = isFlatRatePeriod(company, period);
  const months = isFlatRate ? monthsOfQuarter(period) : vatPeriodMonths(company, period);
  const last = months.at(-1)!;
  // The last quarter is paid with the balance of the year; the flat rate knows none.
  const later = months.length === 1 ? 1 : last.endsWith("-12") && !isFlatRate ? 3 : 2;
  return taxDueDate(`${monthsAfter(last, later)}-16`);
}

/** The day by which the advance on the VAT of December, or of its quarter, is paid. */
export function vatAdvanceDate(period: string): string {
  return taxDueDate(`${period.slice(0, 4)}-12-27`);
}

/** Whether something was paid in December for that month, or for its quarter. */
export function isVatAdvance(period: string, paidOn: string): boolean {
  return period.endsWith("-12") && paidOn.slice(0, 7) <= period;
}

/** The day by which the VAT figures of a month's quarter are communicated. */
export function lipeDueDate(period: string): string {
  const year = Number(period.slice(0, 4));
  const dates = [`${year}-05-31`, `${year}-09-30`, `${year}-11-30`, `${year + 1}-02-28`];
  return taxDueDate(dates[quarterOf(period) - 1]!);
}

/** "2026-05", or "2026 Q2" for a company that pays by quarter. */
export function vatPeriodLabel(company: VatRhythm, period: string): string {
  return isVatQuarterly(company, period) ? `${period.slice(0, 4)} Q${quarterOf(period)}` : period;
}

/**
 * The month or quarter whose VAT falls due in the month of this day; a quarterly company has none in most months. In the
 * last days of December it is the advance on its own VAT.
 */
export function vatPeriodDueOn(date: string, company: VatRhythm): string | undefined {
  const month = date.slice(0, 7);
  if (taxDueDate(date) >= vatAdvanceDate(month) && !isFlatRatePeriod(company, month)) {
    return vatPeriodLabel(company, month);
  }
  const earlier = [1, 2, 3].map((back) => monthsAfter(date, -back));
  const due = earlier.find((period) => vatDueDate(company, period).startsWith(month));
  return due && vatPeriodLabel(company, due);
}

/** Until this year a company was stored without the day on which it was entered. */
export const latestUnknownBeginning = "2026-01-01";

/**
 * The day on which the firm took the client on. What was due before it is history, which somebody else saw to. Documents
 * don't tell: a new one would take deadlines away.
 */
export function takenOn({ createdAt, clientSince }: Company): string {
  const entered = createdAt?.slice(0, 10);
  return clientSince || (isValidIsoDate(entered) ? entered : latestUnknownBeginning);
}

/**
 * The last VAT period that was over when the company became a client: of the credit until then only others know. Its own VAT
 * was settled by them, too, if it was due before.
 */
export function openingVatPeriod(company: Company): { period: string; isSettled: boolean } {
  const period = lastVatPeriod(company, takenOn(company));
  return { period, isSettled: vatDueDate(company, period) < takenOn(company) };
}

/**
 * From which day on the VAT that falls due is the firm's business. Unless it has said so, that begins with the year in
 * which the client was entered, and three months before at the latest: who brings the documents of May in June, or those
 * of November in January, may have paid nothing for them yet.
 */
export function vatFollowedSince(company: Company): string {
  const entered = takenOn(company);
  return company.clientSince || [yearStart(entered), addDaysIso(entered, -92)].sort()[0]!;
}

/**
 * Whether the VAT of an invoice falls due in the firm's time. What is older is in somebody else's books; of what has no
 * date nobody can say that.
 */
export function isFollowed(company: Company | undefined, { issueDate }: Pick<Invoice, "issueDate">): boolean {
  const month = issueDate.slice(0, 7);
  return !company || !isValidPeriod(month) || vatDueDate(company, month) >= vatFollowedSince(company);
}

/** Whether the firm still has to post an invoice: an older one can be posted, but nobody asks for it. */
export function isToPost(company: Company | undefined, invoice: Invoice): boolean {
  return canPostInvoiceAccounting(invoice) && isFollowed(company, invoice);
}

/** Whether the firm still has to say to which account and centre some lines of an invoice belong. */
export function isToClassify(company: Company | undefined, invoice: Invoice): boolean {
  return invoice.lines.some(isUnclassified) && !isRejected(invoice) && isFollowed(company, invoice);
}

/** The last month of the period that a text begins with: "2026-05", "2026 Q2" or "2026-Q2". */
export function vatPeriodNamedIn(text: string): string | undefined {
  const [, year, month, quarter] = /^(\d{4})(?:-(0[1-9]|1[0-2])(?![\d-])|[ -]Q([1-4])\b)/.exec(text.trim()) ?? [];
  return year && `${year}-${month ?? String(Number(quarter) * 3).padStart(2, "0")}`;
}

/** The last month whose VAT a late payment is for. The month in which it was due stands there where nobody has named one. */
export function vatPaidLate(
  company: VatRhythm,
  { period, dueDate }: Pick<RavvedimentoCalculation, "period" | "dueDate">,
): string | undefined {
  const named = period === dueDate.slice(0, 7) ? vatPeriodDueOn(dueDate, company) : period;
  return named && vatPeriodNamedIn(named);
}

/** The liquidation that has closed the period of a day. */
export function closedLiquidation(
  liquidations: readonly VatLiquidation[],
  company: Company | undefined,
  day: string,
): VatLiquidation | undefined {
  return liquidations.find(
    (one) => one.status === "chiusa" && company !== undefined && isOfVatPeriod(company, one, day.slice(0, 7)),
  );
}

/** Whether a liquidation is that of this period: for a quarterly company any month of the same quarter. */
export function isOfVatPeriod(company: Company, liquidation: VatLiquidation, period: string): boolean {
  return liquidation.companyId === company.id && vatPeriodMonths(company, period).includes(liquidation.period);
}
