import { missingStampDuty } from "../../../../shared/amounts";
import type { Company, F24OperationalItem, Invoice, VatSettlement } from "../../../../shared/contracts";
import { addDaysIso, dateIso, taxDueDate, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { documentName, isRejected } from "../../../../shared/invoices";
import { ascending, groupBy } from "../../../../shared/lists";
import { exceeds, roundMoney, sumMoney } from "../../../../shared/money";
import {
  calculateRavvedimentoOperoso2026,
  DEFAULT_RAVVEDIMENTO_2026_LEGAL_INTEREST_RATE,
} from "../../../../shared/ravvedimento";
import { counted } from "../../../../shared/text";
import { vatAdvanceAfter, vatDueDate } from "../../../../shared/vat";
import type { AiContext } from "../context";
import { awaitedRequests, interestLeft, invoicesToSend, isOverdue, openF24 } from "../open-work";
import { isWithin } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { hasModule } from "../roles";
import { formatIsoDate } from "../text";
import { listOf, openSum, readLine } from "./invoices";
import { firstAndMore } from "./parts";
import { worksInStudio } from "./studio";

interface Due {
  dueDate: string;
}

type DueWhen = Pick<Reading, "dueTime" | "overdue" | "isAhead">;

/** Whatever is late is part of what is to be paid by some day, and of what is to be paid now. */
export function isDueBy(item: Due, { dueTime, overdue, isAhead }: DueWhen): boolean {
  if ((overdue && !isOverdue(item)) || (isAhead && isOverdue(item))) return false;
  if (!dueTime) return true;
  const { period, isUntil } = dueTime;
  const includesToday = !overdue && period.from <= todayUtc() && period.to >= todayUtc();
  return (
    isWithin(period, item.dueDate) ||
    ((isUntil || includesToday) && item.dueDate <= period.to && isOverdue(item)) ||
    (isUntil && item.dueDate <= period.to)
  );
}

/** "Entro il 30/11/2026", "questa settimana". */
export function dueText({ isUntil, period }: NonNullable<Reading["dueTime"]>): string {
  return isUntil ? `entro il ${formatIsoDate(period.to)}` : period.label;
}

/** What the tax office wants on a Saturday it wants on the next business day; what is due after Christmas isn't due on it. */
export function isTaxDueBy(item: Due, { dueTime, ...when }: DueWhen): boolean {
  if (!dueTime) return isDueBy(item, when);
  const { from, to } = dueTime.period;
  const period = { ...dueTime.period, to: from === to && isWeekend(to) ? taxDueDate(to) : to };
  return isDueBy(item, { dueTime: { ...dueTime, period }, ...when });
}

function isWeekend(day: string): boolean {
  return new Date(day).getUTCDay() % 6 === 0;
}

/** What is to be sent by then, beside what is to be paid: invoices, and documents that the firm has asked for. */
export function toSendText(reading: Reading, context: AiContext): string {
  const ofWhom = ({ companyId }: { companyId: string }) =>
    context.companyCount > 1 ? `${context.companies.get(companyId)?.ragioneSociale}: ` : "";
  const isMeant = ({ dueDate }: Partial<Due>) => dueDate !== undefined && isDueBy({ dueDate }, reading);
  const when = (dueDate: string | undefined) =>
    `${isOverdue({ dueDate }) ? "in ritardo dal" : "entro il"} ${formatIsoDate(dueDate!)}`;
  const invoices = invoicesToSend(context).filter(isMeant);
  const requests = awaitedRequests(context).filter(isMeant);
  const lines = [
    ...invoices.map(({ invoice, dueDate }) => ({
      dueDate,
      text: `${ofWhom(invoice)}fattura ${documentName(invoice)} da inviare allo SDI ${when(dueDate)}`,
    })),
    ...requests.map((request) => ({
      dueDate: request.dueDate,
      text: `${ofWhom(request)}documento chiesto dallo studio: ${request.title}, ${when(request.dueDate)}`,
    })),
  ].sort(ascending(({ dueDate }) => dueDate!));
  return lines.length > 0 ? `\nDa inviare:${listOf(lines, ({ text }) => text, "altri", 12)}` : "";
}

/** A payment that the tax office waits for. */
export type TaxPayment = Pick<F24OperationalItem, "companyId" | "companyName" | "title" | "amount" | "dueDate">;

export function taxSum(payments: readonly Pick<TaxPayment, "amount">[]): number {
  return sumMoney(payments, ({ amount }) => amount);
}

/** With the penalty and the interest of a day after it was due. */
export function costOfPaying(
  { amount: taxAmount, dueDate }: Pick<TaxPayment, "amount" | "dueDate">,
  paymentDate: string,
): ReturnType<typeof calculateRavvedimentoOperoso2026> {
  // For a year whose own rate isn't known yet.
  const legalInterestRate = DEFAULT_RAVVEDIMENTO_2026_LEGAL_INTEREST_RATE;
  return calculateRavvedimentoOperoso2026({ taxAmount, dueDate, paymentDate, legalInterestRate });
}

/** What is late costs more every day. */
export function lateText(payment: Pick<TaxPayment, "amount" | "dueDate">): string {
  return `; pagando oggi con il ravvedimento ${formatEuro(costOfPaying(payment, todayUtc()).totalDue)}`;
}

/** What is owed stands first, with its amount; what has none follows in one line. */
export function owedText(items: readonly TaxPayment[], { companyCount }: AiContext, most = 20): string {
  const owner = ({ companyName }: TaxPayment) => (companyCount > 1 ? `${companyName}: ` : "");
  const inOrder = items.toSorted(ascending(({ dueDate }) => dueDate));
  const known = inOrder.filter(({ amount }) => exceeds(amount, 0));
  const unknown = inOrder.filter(({ amount }) => !exceeds(amount, 0));
  const ahead = groupBy(
    unknown.filter((item) => !isOverdue(item)),
    ({ title, dueDate }) => `${title} ${formatIsoDate(dueDate)}`,
  );
  const texts = [...ahead].map(([text, those]) =>
    companyCount > 1 ? `${text} (${those.map(({ companyName }) => companyName).join(", ")})` : text,
  );
  const open = [...texts.slice(0, most), ...(texts.length > most ? [`altri ${texts.length - most} piu avanti`] : [])];
  const lines = listOf(
    known,
    (item) =>
      `${owner(item)}${item.title} ${formatEuro(item.amount)}, ${isOverdue(item) ? "scaduto il" : "entro il"} ${formatIsoDate(item.dueDate)}`,
    "altri",
    20,
  );
  return `${lines}${open.length > 0 ? `\nSenza importo: ${open.join("; ")}.` : ""}`;
}

/**
 * The calendar asks everybody for them. Whether this company owed something isn't known, and of interest only to whoever
 * asks for what is late, or for that time.
 */
export function passedText(items: readonly TaxPayment[], { overdue, dueTime }: Reading, context: AiContext): string {
  const { length } = items;
  const then = items.filter(({ dueDate }) => !dueTime || dueDate >= dueTime.period.from);
  if (then.length > 0 && dueTime && !overdue) return `\n${readLine(passedOnes(then))}.`;
  return length > 0 && overdue
    ? `\nDi ${counted(length, "scadenza fiscale passata", "scadenze fiscali passate")} qui non risulta se c'era da pagare o da inviare qualcosa${worksInStudio(context) ? "" : ": lo sa lo studio"}.`
    : "";
}

/** What has long passed without an amount is no payment that anybody knows of. */
export function isPassed(item: Due & { amount?: number }): boolean {
  return isOverdue(item) && !exceeds(item.amount ?? 0, 0);
}

export function passedOnes(items: readonly TaxPayment[]): string {
  const texts = new Set(items.map(({ title, dueDate }) => `${title} ${formatIsoDate(dueDate)}`));
  return `gia passate, e qui non risulta se sono state versate: ${firstAndMore([...texts], 4, (text) => text, "altre")}`;
}

/** Withholdings and contributions are calculated by the firm. */
export function unknownAmount(context: AiContext): string {
  return worksInStudio(context) ? "con l'importo da calcolare" : "con l'importo che ti da lo studio";
}

/** What quarters still owe that were paid without the 1% that comes with them. */
export function interestText(context: AiContext): string {
  const { companies, companyCount } = context;
  const texts = [...groupBy(interestLeft(context), ({ companyId }) => companyId)].map(
    ([companyId, those]) =>
      `${companyCount > 1 ? `${companies.get(companyId)?.ragioneSociale}: ` : ""}${formatEuro(sumMoney(those, ({ toPay }) => toPay))} di interessi dell'1% su ${counted(those.length, "trimestre gia versato", "trimestri gia versati")}`,
  );
  return texts.length > 0 ? `\nRestano anche ${texts.join("; ")}.` : "";
}

/** What is to come and what is late, each by itself. */
export function withLate(total: number, late: number): string {
  if (!exceeds(late, 0)) return formatEuro(total);
  if (!exceeds(total, late)) return `${formatEuro(late)}, gia scaduti`;
  return `${formatEuro(roundMoney(total - late))}, piu ${formatEuro(late)} gia scaduti: in tutto ${formatEuro(total)}`;
}

// What the calendar of deadlines doesn't hold

/** Whoever has to pay the VAT advance of a year, and how much by what the end of the year before came to. */
export function advancesOf(year: number, settlements: readonly VatSettlement[]) {
  return settlements
    .filter(({ period }) => period === `${year - 1}-12`)
    .map((settlement) => ({ companyId: settlement.companyId, advance: vatAdvanceAfter(settlement).amount }))
    .filter(({ advance }) => advance >= 103.29);
}

/** The advance of December by what the end of last year came to. */
export function vatAdvances(reading: Reading, { vatSettlements, companies }: AiContext): TaxPayment[] {
  const year = Number(todayUtc().slice(0, 4));
  const dueDate = taxDueDate(dateIso(year, 12, 27));
  if (!isAhead(dueDate, reading)) return [];
  return advancesOf(year, vatSettlements).map(({ companyId, advance: amount }) => ({
    companyId,
    companyName: companies.get(companyId)?.ragioneSociale ?? "",
    title: `Acconto IVA ${year} (metodo storico)`,
    amount,
    dueDate,
  }));
}

/** That of last December of which no payment is known, until the year is settled. */
export function unpaidAdvances({ vatSettlements, companies }: AiContext): TaxPayment[] {
  const year = Number(todayUtc().slice(0, 4)) - 1;
  const isUnpaid = (companyId: string) =>
    vatSettlements.some(
      (one) => one.companyId === companyId && one.period === `${year}-12` && one.paid === 0 && !isOverdue(one),
    );
  return advancesOf(year, vatSettlements)
    .filter(({ companyId }) => isUnpaid(companyId))
    .map(({ companyId, advance: amount }) => ({
      companyId,
      companyName: companies.get(companyId)?.ragioneSociale ?? "",
      title: `Acconto IVA ${year} (metodo storico)`,
      amount,
      dueDate: taxDueDate(dateIso(year, 12, 27)),
    }));
}

/** What an invoice bears, or owes without bearing it: Telvara writes none into its own. */
export function stampDutyOf(invoice: Invoice): number {
  const isIssued = invoice.cycle === "attiva" && !["bozza", "archiviata"].includes(invoice.state);
  if (!isIssued || isRejected(invoice)) return 0;
  return invoice.bolloVirtuale ? invoice.bolloAmount : missingStampDuty(invoice);
}

/** That of each quarter has its own day. */
function stampDuties(reading: Reading, { invoices, companies }: AiContext): TaxPayment[] {
  const quarterOf = (day: string) => `${Math.ceil(Number(day.slice(5, 7)) / 3)}° trimestre ${day.slice(0, 4)}`;
  const owed = groupBy(
    invoices.filter((invoice) => stampDutyOf(invoice) > 0),
    ({ companyId, issueDate }) => `${companyId} ${quarterOf(issueDate)}`,
  );
  return [...owed.values()]
    .map((ofQuarter) => {
      const [{ companyId, issueDate }] = ofQuarter as [Invoice];
      return {
        companyId,
        companyName: companies.get(companyId)?.ragioneSociale ?? "",
        title: `Bollo sulle fatture elettroniche ${quarterOf(issueDate)}`,
        amount: sumMoney(ofQuarter, stampDutyOf),
        dueDate: stampDutyDate(issueDate),
      };
    })
    .filter(({ dueDate }) => isAhead(dueDate, reading));
}

/** By when the duty on the invoices of a quarter is paid. */
export function stampDutyDate(issueDate: string): string {
  const year = Number(issueDate.slice(0, 4));
  const days = [dateIso(year, 5, 31), dateIso(year, 9, 30), dateIso(year, 11, 30), dateIso(year + 1, 3, 0)];
  return taxDueDate(days[Math.ceil(Number(issueDate.slice(5, 7)) / 3) - 1]!);
}

/** What was paid of it nobody has written down: only what is still to come is told, without a time that of two months. */
function isAhead(dueDate: string, reading: Reading): boolean {
  if (isOverdue({ dueDate }) || reading.overdue) return false;
  return reading.dueTime ? isTaxDueBy({ dueDate }, reading) : dueDate <= addDaysIso(todayUtc(), 60);
}

/** What is paid ahead in December is taken off what the end of the year comes to: nobody pays it twice. */
export function lessAdvance(
  items: readonly TaxPayment[],
  more: readonly TaxPayment[],
  { companies }: AiContext,
): TaxPayment[] {
  const dayOf = (company: Company | undefined) => company && vatDueDate(company, `${todayUtc().slice(0, 4)}-12`);
  return items.flatMap((item) => {
    const isOfYearEnd = item.title.startsWith("F24 IVA") && item.dueDate === dayOf(companies.get(item.companyId));
    const advance =
      isOfYearEnd &&
      more.find(({ title, companyId }) => title.startsWith("Acconto IVA") && companyId === item.companyId);
    if (!advance) return [item];
    const amount = roundMoney(item.amount - advance.amount);
    return exceeds(amount, 0) ? [{ ...item, amount, title: `${item.title} (tolto l'acconto)` }] : [];
  });
}

/**
 * "Questa settimana" ends on Sunday, and the VAT is due on Monday: what comes right after is told as well, and where
 * nothing falls due in the time that was asked for, what comes next.
 */
export function nextAfter(
  { dueTime }: Pick<Reading, "dueTime">,
  payments: readonly (Omit<TaxPayment, "amount"> & { amount?: number })[],
  isNone: boolean,
  { companyCount }: AiContext,
): string {
  const { from, to } = dueTime?.period ?? { from: "", to: "" };
  if (to < todayUtc()) return "";
  const last = isNone ? "9999" : from === to ? to : addDaysIso(to, 3);
  const later = payments.filter(({ dueDate }) => dueDate > to && dueDate <= last);
  const [day, those] = [...groupBy(later, ({ dueDate }) => dueDate)].sort(ascending(([date]) => date))[0] ?? [];
  if (!day || !those) return "";
  // What several clients have to do is told once.
  const texts = [...groupBy(those, ({ title }) => title)].map(([title, same]) => {
    const total = sumMoney(same, ({ amount = 0 }) => amount);
    const whose =
      companyCount > 1
        ? ` (${same.length > 2 ? `${same.length} clienti` : same.map(({ companyName }) => companyName).join(", ")})`
        : "";
    return `${title}${exceeds(total, 0) ? ` ${formatEuro(total)}` : ""}${whose}`;
  });
  return ` ${isNone ? "Poi" : "Subito dopo"}, entro il ${formatIsoDate(day)}: ${texts.join(", ")}.`;
}

export function besideCalendar(reading: Reading, context: AiContext): TaxPayment[] {
  return [...vatAdvances(reading, context), ...stampDuties(reading, context)];
}

export function taxesBy(reading: Reading, context: AiContext): TaxPayment[] {
  const forms = openF24(context).filter((item) => isTaxDueBy(item, reading));
  const more = hasModule(context, "cash") ? besideCalendar(reading, context) : [];
  return [...lessAdvance(forms, more, context), ...more];
}

/** "Tra quello che entra e quello che esce come sono messo?": what falls due then on both sides, and with what is late. */
export function balanceAhead(reading: Reading, context: AiContext): string {
  const isAhead = (item: Due) => !isOverdue(item);
  const taxes = taxesBy(reading, context).filter(isAhead);
  const open = context.invoices.filter((invoice) => isOverdue(invoice) || isDueBy(invoice, reading));
  const heldText = (invoices: readonly Invoice[], forms: readonly TaxPayment[]) => {
    const [came, sent] = (["attiva", "passiva"] as const).map((side) =>
      openSum(
        invoices.filter(({ cycle }) => cycle === side),
        context,
      ),
    ) as [number, number];
    const went = roundMoney(sent + taxSum(forms));
    const rest = roundMoney(came - went);
    return `entrano ${formatEuro(came)}, escono ${formatEuro(went)}, ${rest < 0 ? "mancano" : "restano"} ${formatEuro(Math.abs(rest))}`;
  };
  const unknown = taxes.find(({ amount }) => !exceeds(amount, 0));
  const late = reading.isAhead
    ? ""
    : `; contando anche gli scaduti ${heldText(open, [...taxes, ...openF24(context).filter(isOverdue)])}`;
  return `${heldText(open.filter(isAhead), taxes)}${unknown ? `, senza ${unknown.title}, ${unknownAmount(context)}` : ""}${late}`;
}
