import { settlesByQuarter } from "../../../../shared/companies";
import type { VatSettlement } from "../../../../shared/contracts";
import { monthLabel, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { ascending, descending, groupBy } from "../../../../shared/lists";
import { exceeds, sumMoney } from "../../../../shared/money";
import type { AiContext } from "../context";
import { isOnlyInterest, isOverdue } from "../open-work";
import { type AskedPeriod, monthsOf } from "../reading/periods";
import { formatIsoDate } from "../text";

// How the VAT of a period stands, in words.

/** Whose period it is, by its last month. */
export type OfPeriod = Pick<VatSettlement, "companyId" | "period">;

export function isQuarterly({ companyId, period }: OfPeriod, { companies }: AiContext): boolean {
  const company = companies.get(companyId);
  return company !== undefined && settlesByQuarter(company, period);
}

/** "aprile 2026", "2° trimestre 2026". */
export function periodLabel(settlement: OfPeriod, context: AiContext): string {
  const { period } = settlement;
  return isQuarterly(settlement, context)
    ? `${Number(period.slice(5)) / 3}° trimestre ${period.slice(0, 4)}`
    : monthLabel(period);
}

/** Whether the settlement holds one of these months. */
export function settles(settlement: VatSettlement, months: string[], context: AiContext): boolean {
  const { period } = settlement;
  const [year, last] = [period.slice(0, 5), Number(period.slice(5))];
  const own = [last, ...(isQuarterly(settlement, context) ? [last - 1, last - 2] : [])];
  return own.some((month) => months.includes(`${year}${String(month).padStart(2, "0")}`));
}

/** Whose it is, where several are asked about. */
export function ownerOf({ companyId }: { companyId: string }, { companies, companyCount }: AiContext): string {
  return companyCount > 1 ? `${companies.get(companyId)?.ragioneSociale}: ` : "";
}

export function isRunning({ period }: VatSettlement): boolean {
  return period >= todayUtc().slice(0, 7);
}

/** "Entro il 16/12/2026", "gia scaduti il 16/11/2026". */
export function termOf(settlement: VatSettlement): string {
  const interest = isOnlyInterest(settlement) ? " (solo l'interesse dell'1%)" : "";
  return `${isOverdue(settlement) ? "gia scaduti il" : "entro il"} ${formatIsoDate(settlement.dueDate)}${interest}`;
}

export function paymentText(settlement: VatSettlement, context: AiContext): string {
  const { dueDate, toPay } = settlement;
  const soFar = isRunning(settlement) ? ", finora" : "";
  const late = isOverdue(settlement) ? ", gia scaduta" : "";
  return `${ownerOf(settlement, context)}IVA ${periodLabel(settlement, context)}${soFar} ${formatEuro(toPay)} entro il ${formatIsoDate(dueDate)}${late}`;
}

/** How the VAT of a period stands: its balance, what was paid, what is left. */
export function balanceText(settlement: VatSettlement, context: AiContext): string {
  const { salesVat, purchaseVat, balance, earlierCredit, owed, paid, toPay, remainingCredit } = settlement;
  const outcome = exceeds(toPay, 0)
    ? `${exceeds(paid, 0) ? `versati ${formatEuro(paid)}, ` : ""}restano da versare ${formatEuro(toPay)} ${termOf(settlement)}`
    : exceeds(owed, 0)
      ? `dovuti ${formatEuro(owed)}, versati`
      : exceeds(remainingCredit, 0)
        ? `nulla da versare, credito da riportare ${formatEuro(remainingCredit)}`
        : "nulla da versare";
  return [
    `${ownerOf(settlement, context)}IVA ${periodLabel(settlement, context)}${isRunning(settlement) ? ", finora" : ""}, saldo ${formatEuro(Math.abs(balance))} ${balance < 0 ? "a credito" : "a debito"} (vendite ${formatEuro(salesVat)}, acquisti ${formatEuro(purchaseVat)})`,
    exceeds(earlierCredit, 0) && `credito precedente ${formatEuro(earlierCredit)}`,
    outcome,
  ]
    .filter(Boolean)
    .join("; ");
}

export function leftOf({ toPay }: VatSettlement): number {
  return toPay;
}

/** Whether more of it is still to be paid than the interest. */
export function isToPay(settlement: VatSettlement): boolean {
  return exceeds(settlement.toPay, 0) && !isOnlyInterest(settlement);
}

export function toPayIn(
  context: AiContext,
  isMeant: (settlement: VatSettlement) => boolean = () => true,
): VatSettlement[] {
  return context.vatSettlements.filter((settlement) => isToPay(settlement) && isMeant(settlement));
}

export function totalOf(settlements: readonly VatSettlement[], amount: (one: VatSettlement) => number): string {
  return formatEuro(sumMoney(settlements, amount));
}

/** Whose it is, and how much of each: "Alfa S.r.l. 397,44 €, Beta S.n.c. 12,00 €". */
export function ownersOf(
  settlements: readonly VatSettlement[],
  amount: (one: VatSettlement) => number,
  { companies }: AiContext,
): string {
  return [...groupBy(settlements, ({ companyId }) => companyId)]
    .sort(descending(([, own]) => sumMoney(own, amount)))
    .map(([companyId, own]) => `${companies.get(companyId)?.ragioneSociale} ${totalOf(own, amount)}`)
    .join(", ");
}

/** Who pays a quarter pays it on another day than those who pay its last month: each stands with his own. */
export function openText(open: readonly VatSettlement[], asked: string, context: AiContext): string {
  return open
    .toSorted(ascending(({ dueDate }) => dueDate))
    .map(
      (one) =>
        `${context.companies.get(one.companyId)?.ragioneSociale} ${formatEuro(one.toPay)} ${termOf(one)}${periodLabel(one, context) === asked ? "" : ` (${periodLabel(one, context)})`}`,
    )
    .join("; ");
}

/** Several periods of one company, or of clients of whom none has anything left to pay. */
export function sumsOf(settlements: readonly VatSettlement[]): string {
  const [owed, paid, left] = ([(one) => one.owed, (one) => one.paid, leftOf] as ((one: VatSettlement) => number)[]).map(
    (amount) => sumMoney(settlements, amount),
  ) as [number, number, number];
  if (exceeds(owed, 0)) return `dovuti ${formatEuro(owed)}, versati ${formatEuro(paid)}, restano ${formatEuro(left)}`;
  const credit = settlements.at(-1)?.remainingCredit ?? 0;
  return `niente da versare${exceeds(credit, 0) ? `, credito da riportare ${formatEuro(credit)}` : ""}`;
}

export interface VatFigures {
  verdict?: string;
  /** What is owed, or left, of one company, by which it is compared with others. */
  amount?: number;
  said: string;
  lines: string[];
}

/** The periods that are over, what of them is late, and the one that runs as far as it has come. */
export function owedText(open: readonly VatSettlement[], context: AiContext): string {
  const over = open.filter((one) => !isRunning(one));
  const groups: [VatSettlement[], string][] = [
    [over.filter((one) => !isOverdue(one)), ""],
    [over.filter(isOverdue), ""],
    [open.filter(isRunning), "finora "],
  ];
  return groups
    .filter(([group]) => group.length > 0)
    .map(([group, soFar]) => {
      const [first, ...others] = group as [VatSettlement];
      const ofPeriod = others.length === 0 ? ` (${periodLabel(first, context)})` : "";
      const days = new Set(group.map(({ dueDate }) => dueDate));
      const term = days.size === 1 ? termOf(first) : isOverdue(first) ? "gia scaduti" : "con piu scadenze";
      const amounts = context.companyCount > 1 ? ownersOf(group, leftOf, context) : totalOf(group, leftOf);
      return `${soFar}${amounts}${ofPeriod} ${term}`;
    })
    .join("; ");
}

/**
 * The settlements of the months that are named. Beside a quarter, a month is that of those who settle by month; alone, it
 * isn't yet that of a client whose quarter goes on.
 */
export function settlementsOf(period: AskedPeriod, context: AiContext): VatSettlement[] {
  const parts = period.parts ?? [period];
  const isQuarter = (part: AskedPeriod) => monthsOf(part).length === 3;
  const isMixed = parts.some(isQuarter) && !parts.every(isQuarter);
  const found = context.vatSettlements.filter((settlement) => {
    const meant = isMixed ? parts.filter((part) => isQuarter(part) === isQuarterly(settlement, context)) : parts;
    return meant.some((part) => settles(settlement, monthsOf(part), context));
  });
  const whole = found.filter((one) => monthsOf(period).includes(one.period));
  return context.companyCount > 1 && whole.length > 0 ? whole : found;
}

export function signed(balance: number): string {
  return `${formatEuro(Math.abs(balance))} ${balance < 0 ? "a credito" : "a debito"}`;
}
