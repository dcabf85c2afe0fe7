import { isPaidForm } from "../../../../shared/cash";
import { isFlatRate, settlesByQuarter } from "../../../../shared/companies";
import type { VatSettlement } from "../../../../shared/contracts";
import { addDaysIso, dateIso, monthLabel, taxDueDate, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { ascending, descending, groupBy } from "../../../../shared/lists";
import { exceeds, sumMoney } from "../../../../shared/money";
import { taxNamedBy, vatDueDate } from "../../../../shared/vat";
import type { AiContext } from "../context";
import { isOnlyInterest, isOverdue } from "../open-work";
import { madeOf } from "../reading/asking";
import { ofUsual } from "../reading/conditions";
import {
  type AskedPeriod,
  isOfMonths,
  isWithin,
  joined,
  monthsOf,
  ofMonths,
  shifted,
  usualYear,
} from "../reading/periods";
import type { Reading } from "../reading/reading";
import { asksForItsDay, asksWhy } from "../reading/taxes";
import { type AskedTime, latestOf } from "../reading/times";
import { plainText } from "../reading/words";
import { formatIsoDate } from "../text";
import type { Answer } from "./answer";
import { vatEstimate, withoutVat } from "./company-data";
import { isInBound } from "./comparison";
import { dueText, interestText, isTaxDueBy, lateText, unpaidAdvances, vatAdvances } from "./due";
import { readLine } from "./invoices";
import { overTime, yearOf } from "./over-time";
import { professionalLine } from "./parts";
import { punctualityAnswer } from "./punctual";
import { vatRatesAnswer } from "./vat-rates";
import { amountVerdict, asksWhen, asksWho, asksYesOrNo, owedVerdict, paidVerdict, sinceVerdict } from "./verdict";

// The VAT of a period and what of it is to be paid, as its settlement says.

/** Whose period it is, by its last month. */
type OfPeriod = Pick<VatSettlement, "companyId" | "period">;

function isQuarterly({ companyId, period }: OfPeriod, { companies }: AiContext): boolean {
  const company = companies.get(companyId);
  return company !== undefined && settlesByQuarter(company, period);
}

/** "aprile 2026", "2° trimestre 2026". */
function periodLabel(settlement: OfPeriod, context: AiContext): string {
  const { period } = settlement;
  return isQuarterly(settlement, context)
    ? `${Number(period.slice(5)) / 3}° trimestre ${period.slice(0, 4)}`
    : monthLabel(period);
}

/** Whether the settlement holds one of these months. */
function settles(settlement: VatSettlement, months: string[], context: AiContext): boolean {
  const { period } = settlement;
  const [year, last] = [period.slice(0, 5), Number(period.slice(5))];
  const own = [last, ...(isQuarterly(settlement, context) ? [last - 1, last - 2] : [])];
  return own.some((month) => months.includes(`${year}${String(month).padStart(2, "0")}`));
}

/** Whose it is, where several are asked about. */
function ownerOf({ companyId }: { companyId: string }, { companies, companyCount }: AiContext): string {
  return companyCount > 1 ? `${companies.get(companyId)?.ragioneSociale}: ` : "";
}

function isRunning({ period }: VatSettlement): boolean {
  return period >= todayUtc().slice(0, 7);
}

/** "Entro il 16/12/2026", "gia scaduti il 16/11/2026". */
function termOf(settlement: VatSettlement): string {
  const interest = isOnlyInterest(settlement) ? " (solo l'interesse dell'1%)" : "";
  return `${isOverdue(settlement) ? "gia scaduti il" : "entro il"} ${formatIsoDate(settlement.dueDate)}${interest}`;
}

function paymentText(settlement: VatSettlement, context: AiContext): string {
  const { dueDate, toPay } = settlement;
  const soFar = isRunning(settlement) ? ", finora" : "";
  const late = isOverdue(settlement) ? ", gia scaduta" : "";
  return `${ownerOf(settlement, context)}IVA ${periodLabel(settlement, context)}${soFar} ${formatEuro(toPay)} entro il ${formatIsoDate(dueDate)}${late}`;
}

/** How the VAT of a period stands: its balance, what was paid, what is left. */
function balanceText(settlement: VatSettlement, context: AiContext): string {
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

function leftOf({ toPay }: VatSettlement): number {
  return toPay;
}

/** The periods of which more is still to be paid than the interest. */
function toPayIn(context: AiContext, isMeant: (settlement: VatSettlement) => boolean = () => true): VatSettlement[] {
  return context.vatSettlements.filter(
    (settlement) => exceeds(settlement.toPay, 0) && !isOnlyInterest(settlement) && isMeant(settlement),
  );
}

function totalOf(settlements: readonly VatSettlement[], amount: (one: VatSettlement) => number): string {
  return formatEuro(sumMoney(settlements, amount));
}

/** Whose it is, and how much of each: "Alfa S.r.l. 397,44 €, Beta S.n.c. 12,00 €". */
function ownersOf(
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
function openText(open: readonly VatSettlement[], asked: string, context: AiContext): string {
  return open
    .toSorted(ascending(({ dueDate }) => dueDate))
    .map(
      (one) =>
        `${context.companies.get(one.companyId)?.ragioneSociale} ${formatEuro(one.toPay)} ${termOf(one)}${periodLabel(one, context) === asked ? "" : ` (${periodLabel(one, context)})`}`,
    )
    .join("; ");
}

/** Several periods of one company, or of clients of whom none has anything left to pay. */
function sumsOf(settlements: readonly VatSettlement[]): string {
  const [owed, paid, left] = ([(one) => one.owed, (one) => one.paid, leftOf] as ((one: VatSettlement) => number)[]).map(
    (amount) => sumMoney(settlements, amount),
  ) as [number, number, number];
  if (exceeds(owed, 0)) return `dovuti ${formatEuro(owed)}, versati ${formatEuro(paid)}, restano ${formatEuro(left)}`;
  const credit = settlements.at(-1)?.remainingCredit ?? 0;
  return `niente da versare${exceeds(credit, 0) ? `, credito da riportare ${formatEuro(credit)}` : ""}`;
}

interface VatFigures {
  verdict?: string;
  /** What is owed, or left, of one company, by which it is compared with others. */
  amount?: number;
  said: string;
  lines: string[];
}

// What is to be paid

/** The periods that are over, what of them is late, and the one that runs as far as it has come. */
function owedText(open: readonly VatSettlement[], context: AiContext): string {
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

function allToPay(reading: Reading, context: AiContext): VatFigures {
  const isLate = reading.overdue !== undefined || notPaid.test(reading.plain);
  const open = toPayIn(context, isLate ? isOverdue : undefined);
  const label = isLate ? "IVA scaduta e non versata" : "IVA da versare";
  const ofOver = open.filter((one) => !isRunning(one));
  const amounts = {
    paid: sumMoney(context.vatSettlements, (one) => one.paid),
    open: sumMoney(ofOver, leftOf),
    overdue: sumMoney(open.filter(isOverdue), leftOf),
  };
  // Whoever has nothing to pay may have something left.
  const credit =
    open.length === 0 && !isLate && context.companyCount === 1 ? creditFigures(reading, context) : undefined;
  const hasCredit = credit !== undefined && credit.lines.length > 0;
  const [next] = [...open, ...vatAdvances(reading, context)]
    .filter((one) => !isOverdue(one))
    .sort(ascending(({ dueDate }) => dueDate));
  const late = /\bprossim/.test(reading.plain) ? undefined : open.find(isOverdue);
  const term = late
    ? `Subito, scadeva il ${formatIsoDate(late.dueDate)}`
    : next &&
      `Entro il ${formatIsoDate(next.dueDate)}${"title" in next ? ` l'acconto, ${formatEuro(next.amount)}` : ""}`;
  const day = (late && sinceVerdict(reading, late.dueDate)) ?? (asksWhen(reading) && !isLate ? term : undefined);
  return {
    verdict:
      day ??
      paidVerdict(reading, amounts) ??
      owedVerdict(reading, sumMoney(open, leftOf)) ??
      amountVerdict(reading, sumMoney(open, leftOf)),
    amount: sumMoney(ofOver, leftOf),
    said: `${label}: ${open.length === 0 ? (asksWho(reading) ? "nessuno" : "niente") : owedText(open, context)}.${hasCredit ? ` ${credit.said}` : ""}${isLate ? "" : advanceText(reading, context)}${interestText(context)}`,
    lines: hasCredit ? credit.lines : open.map((settlement) => paymentText(settlement, context)),
  };
}

/** What is paid ahead in December, and taken off what the end of the year comes to. */
function advanceText(reading: Reading, context: AiContext): string {
  const advances = vatAdvances(reading, context);
  const [first] = advances;
  if (!first) return "";
  const whose = ({ companyName, amount }: (typeof advances)[number]) =>
    `${context.companyCount > 1 ? `${companyName} ` : ""}${formatEuro(amount)}`;
  return ` ${first.title}, entro il ${formatIsoDate(first.dueDate)}: ${advances.map(whose).join(", ")}, da togliere poi dall'IVA di fine anno.`;
}

/** What falls due in a time. What was due before it stands by itself, unless all is asked for up to some day. */
function dueThen(reading: Reading, context: AiContext): VatFigures {
  const { isUntil, period } = reading.dueTime!;
  if (period.to < todayUtc() && !isUntil) return wasDueThen(reading, context);
  const open = toPayIn(context, (settlement) => isTaxDueBy(settlement, reading));
  const isEarlier = ({ dueDate }: VatSettlement) => !isUntil && dueDate < period.from;
  const [earlier, due] = [open.filter(isEarlier), open.filter((one) => !isEarlier(one))];
  const advances = vatAdvances(reading, context);
  const owed = sumMoney(due, leftOf) + sumMoney(advances, ({ amount }) => amount);
  const amounts =
    due.length === 0
      ? advances.length > 0
        ? "solo l'acconto"
        : "niente finora"
      : context.companyCount > 1
        ? ownersOf(due, leftOf, context)
        : due.length === 1 && !isOverdue(due[0]!)
          ? `${isRunning(due[0]!) ? "finora " : ""}${totalOf(due, leftOf)}, ${periodLabel(due[0]!, context)}, ${termOf(due[0]!)}`
          : owedText(due, context);
  // Who pays every quarter has little in most months.
  const next =
    context.companyCount === 1 && toPayIn(context, (one) => one.dueDate > period.to && !open.includes(one))[0];
  const isToCome = due.length + advances.length === 0 && period.from > todayUtc();
  const more = [
    isToCome && toComeText(period, context),
    advanceText(reading, context),
    earlier.length > 0 && ` Gia scaduti da prima: ${totalOf(earlier, leftOf)}.`,
    next && ` Poi ${paymentText(next, context)}.`,
  ];
  return {
    verdict:
      paidVerdict(reading, {
        paid: 0,
        open: owed,
        overdue: sumMoney(due.filter(isOverdue), leftOf),
      }) ??
      owedVerdict(reading, owed) ??
      (asksWhen(reading) && due.length === 1 && !/\bquant/.test(reading.plain)
        ? `Entro il ${formatIsoDate(due[0]!.dueDate)}`
        : undefined),
    amount: owed,
    said: `${readLine(`IVA da versare, ${dueText(reading.dueTime!)}`)}: ${amounts}.${more.filter(Boolean).join("")}`,
    lines: open.map((settlement) => paymentText(settlement, context)),
  };
}

/** What fell due in a time that is over, and whether it was paid. */
function wasDueThen(reading: Reading, context: AiContext): VatFigures {
  const { period } = reading.dueTime!;
  const found = context.vatSettlements.filter(
    (one) => exceeds(one.owed, 0) && isTaxDueBy(one, { dueTime: reading.dueTime }),
  );
  const open = found.filter((one) => exceeds(one.toPay, 0));
  const [only, ...others] = found;
  const ofPeriod = only && others.length === 0 ? `IVA ${periodLabel(only, context)}, ` : "IVA ";
  const day = only && others.length === 0 ? `il ${formatIsoDate(only.dueDate)}` : period.label;
  const label = `${ofPeriod}con scadenza ${day}`;
  const amounts = {
    paid: sumMoney(found, ({ paid }) => paid),
    open: sumMoney(open, leftOf),
    overdue: sumMoney(open, leftOf),
  };
  const settled = found.filter((one) => !exceeds(one.toPay, 0));
  const byOwner = [
    open.length > 0 && `non ancora versata da ${ownersOf(open, leftOf, context)}`,
    settled.length > 0 && `versata da ${ownersOf(settled, ({ owed }) => owed, context)}`,
  ];
  const standing =
    context.companyCount > 1
      ? byOwner.filter(Boolean).join("; ")
      : only && others.length === 0
        ? standingOf(only, reading, context)
        : sumsOf(found);
  return {
    verdict:
      paidVerdict(reading, amounts) ??
      (asksWho(reading) && notPaid.test(reading.plain) && !open[0] ? "Nessuno" : undefined),
    said: `${label}: ${found.length === 0 ? "niente da versare" : standing}.`,
    lines: found.map((settlement) => balanceText(settlement, context)),
  };
}

/** What falls due then of a month that hasn't begun. */
function toComeText({ from }: AskedPeriod, { companies, companyCount }: AiContext): string {
  const [year, month] = from.split("-").map(Number) as [number, number];
  const texts = [...companies.values()].flatMap((company) => {
    const settled = [1, 2, 3]
      .map((back) => dateIso(year, month - back, 1).slice(0, 7))
      .find((one) => one > todayUtc().slice(0, 7) && vatDueDate(company, one).startsWith(from.slice(0, 7)));
    if (!settled || isFlatRate(company, from)) return [];
    const day = formatIsoDate(vatDueDate(company, settled));
    const text = `L'IVA di ${monthLabel(settled)}, ancora da calcolare, si versa entro il ${day}`;
    return [{ text, name: company.ragioneSociale }];
  });
  return [...groupBy(texts, ({ text }) => text)]
    .map(([text, those]) => ` ${text}${companyCount > 1 ? ` (${those.map(({ name }) => name).join(", ")})` : ""}.`)
    .join("");
}

// What was paid

interface VatPaid extends OfPeriod {
  date: string;
  amount: number;
}

function paymentsOf({ cashDocuments }: AiContext): VatPaid[] {
  return cashDocuments.filter(isPaidForm).flatMap((form) => {
    const named = taxNamedBy(form);
    const { companyId, paidAt, date, total } = form;
    return named?.tax === "iva" ? [{ companyId, period: named.period, date: paidAt || date, amount: total }] : [];
  });
}

/** " il 16/11/2026": when that of a period was paid. */
function paidOn(settlement: VatSettlement, context: AiContext): string {
  const days = paymentsOf(context)
    .filter(({ companyId, period }) => companyId === settlement.companyId && settles(settlement, [period], context))
    .map(({ date }) => formatIsoDate(date));
  return days.length > 0 ? ` il ${days.join(" e il ")}` : "";
}

/** Without a time that of the year. */
function paidThen(reading: Reading, context: AiContext): VatFigures {
  const { time } = reading;
  const period = time?.period ?? usualYear();
  const paid = paymentsOf(context)
    .filter(({ date }) => isWithin(period, date))
    .sort(ascending(({ date }) => date));
  if (reading.pick === "latest") paid.splice(0, paid.length - 1);
  const total = sumMoney(paid, ({ amount }) => amount);
  const [only, ...others] = paid;
  const ofPeriod =
    only && others.length === 0 ? `, IVA ${periodLabel(only, context)}, il ${formatIsoDate(only.date)}` : "";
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

// What a time means

const ofPayment =
  /\b(pag\w+|scade|scadenza|entro|devo|deve|devono|dobbiamo|versare|verso|versa|versano|versiamo|tocca|esce|escono)\b/;
const wasPaid =
  /\b(?:ho|hai|abbiamo|ha|hanno|avev\w+|stat[aoei])(?: gia)? (?:pagat|versat|sborsat|dat[oi]\b|tirat[oi] fuori)|\biva (?:\w+ ){0,2}(?:pagat|versat)|\b(?:altra|scorsa|ultima) volta\b|\bvolta (?:scorsa|prima|precedente)\b/;
const notPaid = /\bnon\b.*\b(?:versat|pagat|in regola|a posto)|\bindietro\b/;
const isPast = /\b(?:era|erano|stat[aoei]|pagat\w|versat\w)\b/;
const thisOrNextMonth = /\b(?:questo|sto|prossimo) mese\b|\bmese prossimo\b/i;
const ofIt = /^(di|del|dell|della)$/;
const ofRunning = /\b(?:d[ei]l|il|di questo|questo) (?:mese|trimestre)\b(?! (?:scors|passat|prim|preced))/;

/** "L'IVA di ottobre" arose in it, "l'IVA a dicembre" falls due then, and "l'IVA pagata a marzo" was paid then. */
function senseOf(reading: Reading): "arisen" | "due" | "paid" {
  const { text, goesOnFrom, before, plain } = reading;
  const [time, dueTime] = [latestOf(reading.time), latestOf(reading.dueTime)];
  if (!time || !dueTime) return "arisen";
  // "L'IVA del 2026? E quanta ne ho versata?"
  if (reading.itself && !reading.itself.time && before?.topic === "vat" && before.time) return senseOf(before);
  // "Quanto pago di IVA questo mese" has no word before the month that could tell, "IVA ottobre" has.
  const isThisOrNext = thisOrNextMonth.test(`${goesOnFrom} ${text}`);
  const isOfTime =
    ofIt.test(time.preposition) || (time.preposition === "iva" && isOfMonths(time.period) && !isThisOrNext);
  const isLong = time.period.parts === undefined && monthsOf(time.period).length > 1;
  // Taxes fall due on days, and arise in months.
  const isDay = dueTime.period.from === dueTime.period.to && dueTime.period.from !== todayUtc();
  if (isDay && (/\bscad/.test(plain) || /^de(?:l|ll|llo)$/.test(time.preposition))) return "due";
  // "Quanto dovevo pagare di IVA ad agosto?"
  const hadToPay = /\bdovev\w+ (?:pag|vers)ar/.test(plainText(text));
  if (hadToPay && !isOfTime && !isLong && /^(?:ad?|in|nel)$/.test(time.preposition)) return "due";
  // "E il mese scorso?" after what is to be paid this month.
  const { preposition: own = "", comparedWith } = (reading.itself ?? reading).time ?? {};
  if (
    goesOnFrom &&
    (comparedWith || !ofIt.test(own)) &&
    !isLong &&
    (before?.topic === "f24" || (before?.topic === "vat" && senseOf(before) === "due"))
  )
    return "due";
  if (wasPaid.test(plain)) {
    const isYear = isLong && monthsOf(time.period).length > 3;
    const isIn = isYear || !isOfMonths(time.period) || /^(a|ad|in|nel|nell|il)$/.test(time.preposition);
    // "Quanto ho pagato di IVA quest'anno?" is what was paid in it.
    if (!isIn || (isYear ? ofIt.test(time.preposition) : isOfTime)) return "arisen";
    // "Chi non ha versato l'IVA a ottobre?" is about what fell due then.
    return notPaid.test(plain) ? "due" : "paid";
  }
  const { preposition, isUntil, period } = dueTime;
  if (isUntil || isDay) return "due";
  // "Quanta IVA sulle vendite ad agosto?" is that of its invoices.
  const isOfInvoices = /\bsu(?:lle|gli|i) (?:vendit|acquist|fattur|incass)|\bdetraibil/.test(plain);
  if (isOfInvoices || isOfTime || period.to < todayUtc() || isPast.test(plain)) return "arisen";
  if (!isOfMonths(period)) return isLong ? "arisen" : "due";
  if (isLong) return ofPayment.test(plain) && /^(in|nel|nell)$/.test(preposition) ? "due" : "arisen";
  // "L'IVA a settembre" in January has long been.
  const isSoon = period.from > todayUtc() && period.from <= addDaysIso(todayUtc(), 120);
  const isThen = /^(a|ad|in|per|il|nel|questo|fine)$/.test(preposition) || isThisOrNext;
  return isThen && (ofPayment.test(plain) || isSoon) ? "due" : "arisen";
}

// What arose in a time

/** "Quando pago l'IVA di dicembre?" in November is about the one to come. */
function stillToArise(reading: Reading, { companies, companyCount }: AiContext): VatFigures | undefined {
  const { dueTime, plain } = reading;
  const [company] = companies.values();
  if (!dueTime || !company || companyCount > 1 || !ofPayment.test(plain) || isPast.test(plain)) return undefined;
  const { period } = dueTime;
  const isNext = period.from > todayUtc() && period.from <= addDaysIso(todayUtc(), 62);
  if (!isNext || !isOfMonths(period)) return undefined;
  const day = vatDueDate(company, period.to.slice(0, 7));
  return { said: `IVA ${period.label}: ancora da calcolare, si versa entro il ${formatIsoDate(day)}.`, lines: [] };
}

/**
 * The settlements of the months that are named. Beside a quarter, a month is that of those who settle by month; alone, it
 * isn't yet that of a client whose quarter goes on.
 */
function settlementsOf(period: AskedPeriod, context: AiContext): VatSettlement[] {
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

const bothSides = `a debito e (?:\\w+ )?a credito|a credito e (?:\\w+ )?a debito|${madeOf.source}`;
const debitOrCredit =
  /\b(?:a|un) (?:debito (?:iva )?o (?:(?:a|un) )?credito|credito (?:iva )?o (?:(?:a|un) )?debito)\b/;
const vatSides = [
  [
    new RegExp(`\\b(?:vendit|incassat|fatturat)|\\b(?:${bothSides})\\b`),
    "sulle vendite",
    ({ salesVat }: VatSettlement) => salesVat,
  ],
  [
    new RegExp(`\\b(?:acquist|detraibil)|\\b(?:${bothSides})\\b`),
    "sugli acquisti",
    ({ purchaseVat }: VatSettlement) => purchaseVat,
  ],
] as const;

function arisenIn(period: AskedPeriod, reading: Reading, context: AiContext): VatFigures {
  const found = settlementsOf(period, context);
  const [only, ...others] = found;
  if (!only) return { said: `IVA ${period.label}: nessuna operazione nei dati visibili.`, lines: [] };
  const asksCredit = /\bcredit/.test(reading.plain) && !/\bacquist/.test(reading.plain);
  if (asksCredit && context.companyCount > 1 && asksBothSides.test(reading.plain)) {
    return whoOwes(`IVA ${period.label}`, found, context);
  }
  if (asksCredit && others.length > 0) return creditFigures(reading, context, period.to);
  const soFar = found.some(isRunning) ? ", finora" : "";
  const name = `IVA ${others.length === 0 ? periodLabel(only, context) : period.label}${soFar}`;
  const balance = sumMoney(found, (one) => one.balance);
  // Where VAT is owed, "l'IVA a credito" is that on what was bought.
  const other = balance > 0 ? ["sugli acquisti", "a credito"] : ["sulle vendite", "a debito"];
  const isOfOther = /\bquant/.test(reading.plain) && reading.plain.includes(`iva ${other[1]}`);
  const sides = vatSides
    .filter(([form, side]) => form.test(reading.plain) || (isOfOther && side === other[0]))
    .map(([, side, of]) => `${side} ${totalOf(found, of)}`);
  const left = sumMoney(found, leftOf);
  const paid = sumMoney(found, (one) => one.paid);
  const unpaid = found.filter((one) => !isOnlyInterest(one));
  // "Chi l'ha gia versata?"
  const isOfPayers =
    context.companyCount > 1 &&
    asksWho(reading) &&
    /(?<!\bnon (?:\w+ )?)\b(?:ha|hanno) (?:gia )?(?:pagat|versat)/.test(plainText(reading.text));
  const payers = found.filter((one) => exceeds(one.paid, 0));
  const isNobodys =
    asksWho(reading) && reading.overdue && !found.some((one) => isOverdue(one) && exceeds(one.toPay, 0));
  const standing =
    sides.length > 0
      ? `${sides.join(", ")}; saldo ${signed(sumMoney(found, ({ balance }) => balance))}`
      : others.length === 0
        ? standingOf(only, reading, context)
        : context.companyCount > 1 && exceeds(sumMoney(unpaid, leftOf), 0)
          ? `da versare ${openText(
              found.filter((one) => exceeds(leftOf(one), 0) && !isOnlyInterest(one)),
              period.label,
              context,
            )}`
          : context.companyCount > 1 && exceeds(paid, 0)
            ? `versati ${ownersOf(
                found.filter((one) => exceeds(one.paid, 0)),
                (one) => one.paid,
                context,
              )}`
            : sumsOf(found);
  return {
    verdict:
      (others.length > 0 ? partAsked(reading, { left, paid }) : undefined) ??
      (debitOrCredit.test(plainText(reading.text)) && others.length === 0
        ? only.balance < 0
          ? "A credito"
          : "A debito"
        : undefined) ??
      (isOfPayers
        ? ownersOf(payers, (one) => one.paid, context) || "Nessuno"
        : isNobodys
          ? "Nessuno"
          : mostOf(found, reading, context)) ??
      paidVerdict(reading, {
        paid,
        open: sumMoney(unpaid, leftOf),
        overdue: sumMoney(unpaid.filter(isOverdue), leftOf),
      }) ??
      (/\bgia\b/.test(reading.plain) && exceeds(left, 0) && !found.some(isOverdue)
        ? "Non ancora"
        : owedVerdict(reading, asksCredit ? only.remainingCredit : left)),
    amount:
      unpaid.some((one) => exceeds(leftOf(one), 0)) && !isPast.test(plainText(reading.text))
        ? left
        : sumMoney(found, ({ owed }) => owed),
    said: `${name}: ${standing}.${others.length + sides.length === 0 ? yearEndText(only, reading, context) : ""}`,
    lines: found.map((settlement) => balanceText(settlement, context)),
  };
}

/** "Chi ce l'ha piu alta?" */
function mostOf(found: readonly VatSettlement[], reading: Reading, context: AiContext): string | undefined {
  const isOfMost = context.companyCount > 1 && asksWho(reading) && /\bpiu\b/.test(plainText(reading.text));
  const [most] = isOfMost ? found.toSorted(descending(({ owed }) => owed)) : [];
  return most && `${context.companies.get(most.companyId)?.ragioneSociale}, ${formatEuro(most.owed)}`;
}

/** What was paid ahead in December, or is to be, is taken off the end of that year. */
function yearEndText({ period, companyId }: VatSettlement, reading: Reading, context: AiContext): string {
  const year = Number(todayUtc().slice(0, 4));
  if (period === `${year}-12`) return advanceText({ ...reading, dueTime: undefined }, context);
  const advance = unpaidAdvances(context).find((one) => one.companyId === companyId);
  return period === `${year - 1}-12` && advance
    ? ` L'acconto di dicembre, ${formatEuro(advance.amount)}, non risulta versato: se e stato pagato, si toglie.`
    : "";
}

/**
 * "L'IVA del trimestre", "di questo mese": until the one before is due, that is the one to be paid. What the time that
 * runs has come to stands beside it.
 */
function toPayNow(reading: Reading, context: AiContext): VatFigures | undefined {
  const { period } = reading.time!;
  if (!ofRunning.test(plainText(reading.text)) || !isWithin(period, todayUtc())) return undefined;
  const before = shifted(period, -1);
  if (!settlementsOf(before, context).some((one) => exceeds(one.toPay, 0) && !isOnlyInterest(one))) return undefined;
  const [last, running] = [arisenIn(before, reading, context), arisenIn(period, reading, context)];
  const isLate = settlementsOf(before, context).every(isOverdue);
  const [first, other] = isLate ? [running, last] : [last, running];
  return { verdict: first.verdict, said: `${first.said} ${other.said}`, lines: [...first.lines, ...other.lines] };
}

/** Of several periods the sum that was asked for: "quanto mi manca da versare?", "quanta ne ho versata?" */
function partAsked({ plain }: Reading, { left, paid }: { left: number; paid: number }): string | undefined {
  if (!/\bquant\w+\b/.test(plain)) return undefined;
  if (/\b(?:manc|rest|riman)\w+/.test(plain)) return formatEuro(left);
  return wasPaid.test(plain) && !notPaid.test(plain) ? formatEuro(paid) : undefined;
}

function signed(balance: number): string {
  return `${formatEuro(Math.abs(balance))} ${balance < 0 ? "a credito" : "a debito"}`;
}

/** One period: the day first, for whoever asks for it. */
function standingOf(settlement: VatSettlement, reading: Reading, context: AiContext): string {
  const { owed, paid, toPay, balance, remainingCredit, dueDate } = settlement;
  if (exceeds(toPay, 0)) {
    if (exceeds(paid, 0)) {
      const day = asksWhen(reading) ? paidOn(settlement, context) : "";
      return `dovuti ${formatEuro(owed)}, versati ${formatEuro(paid)}${day}, restano ${formatEuro(toPay)} ${termOf(settlement)}`;
    }
    const late = isOverdue(settlement) ? lateText({ amount: toPay, dueDate }) : "";
    if (!asksWhen(reading)) return `da versare ${formatEuro(toPay)} ${termOf(settlement)}${late}`;
    return `${late ? "andava versata" : "si versa"} entro il ${formatIsoDate(dueDate)}, ${late ? "restano da pagare " : ""}${formatEuro(toPay)}${late}`;
  }
  if (exceeds(owed, 0)) return `${formatEuro(owed)}, versati${paidOn(settlement, context)}`;
  const credit = exceeds(remainingCredit, 0) ? `, credito da riportare ${formatEuro(remainingCredit)}` : "";
  const day = isRunning(settlement) && asksWhen(reading) ? `si versa entro il ${formatIsoDate(dueDate)}; per ora ` : "";
  return `${day}niente da versare, saldo ${signed(balance)}${credit}`;
}

/** "Piu del trimestre scorso?" after the VAT that is to be paid: that of the last one against the one before it. */
function ofToPay(reading: Reading): Reading {
  const { time, before } = reading;
  const parts = time?.period.parts ?? [];
  const isRunningOne = parts.some((part) => part !== time?.comparedWith && isWithin(part, todayUtc()));
  if (!time?.comparedWith || !isRunningOne || before?.topic !== "vat" || before.time) return reading;
  const comparedWith = shifted(time.comparedWith, -1);
  return {
    ...reading,
    time: { ...time, period: joined([time.comparedWith, comparedWith]), comparedWith },
    dueTime: undefined,
  };
}

/** Payments of single periods are told by these: what falls due in January is December's. */
function ofSettled(time: AskedTime, context: AiContext): AskedTime | undefined {
  const parts = time.period.parts ?? [];
  const settled = parts.map((part) => context.vatSettlements.filter(({ dueDate }) => isWithin(part, dueDate)));
  if (settled.some(({ length }) => length !== 1)) return undefined;
  const periods = settled.map(([one]) => {
    const [year, last] = one!.period.split("-").map(Number) as [number, number];
    return ofMonths(year, isQuarterly(one!, context) ? last - 2 : last, last);
  });
  return { ...time, period: joined(periods), comparedWith: periods[parts.indexOf(time.comparedWith!)] };
}

/** "Piu o meno del mese scorso?" compares payments after a question on what is to be paid, else what arose. */
function compared(whole: Reading, context: AiContext): VatFigures {
  const sense = senseOf(whole);
  // "Quanto pago a dicembre? E meno di novembre?" is on the December to come.
  const asked = sense === "due" && whole.dueTime?.comparedWith ? whole.dueTime : whole.time!;
  const settled = sense === "due" ? ofSettled(asked, context) : undefined;
  const reading = { ...whole, time: settled ?? asked };
  const { period } = reading.time;
  const isByDay = sense !== "arisen" && !settled;
  const foundIn = (part: AskedPeriod) =>
    isByDay ? context.vatSettlements.filter(({ dueDate }) => isWithin(part, dueDate)) : settlementsOf(part, context);
  const owedIn = (part: AskedPeriod) => {
    const paid = paymentsOf(context).filter(({ date }) => isWithin(part, date));
    const owed =
      sense === "paid"
        ? sumMoney(paid, ({ amount }) => amount)
        : sumMoney(foundIn(part), (settlement) => settlement.owed);
    return { net: owed, total: owed };
  };
  const { verdict, said } = overTime(reading, period, owedIn, context)!;
  return {
    verdict,
    said: `${{ paid: "IVA versata", due: "IVA da versare", arisen: "IVA" }[sense]}: ${said}.`,
    lines: period.parts!.flatMap(foundIn).map((settlement) => balanceText(settlement, context)),
  };
}

/** What made it more or less than the time before: the VAT on what was sold, and on what was bought. */
function reasonsOf(reading: Reading, context: AiContext): VatFigures | undefined {
  const { time, dueTime } = reading;
  const { vatSettlements, companyCount } = context;
  if (companyCount > 1) return undefined;
  const own = latestOf(time);
  const meant = !own
    ? vatSettlements.filter((one) => !isRunning(one))
    : senseOf(reading) === "due"
      ? vatSettlements.filter(({ dueDate }) => isWithin(dueTime!.period, dueDate))
      : settlementsOf(own.period, context);
  const latest = meant.at(-1);
  const earlier = time?.comparedWith
    ? settlementsOf(time.comparedWith, context).at(-1)
    : vatSettlements.findLast(({ period }) => latest && period < latest.period);
  if (!latest || !earlier) return undefined;
  const more = latest.balance - earlier.balance;
  const change = (of: (one: VatSettlement) => number) => `da ${formatEuro(of(earlier))} a ${formatEuro(of(latest))}`;
  const sides = `l'IVA sulle vendite e passata ${change(({ salesVat }) => salesVat)}, quella sugli acquisti, che si toglie, ${change(({ purchaseVat }) => purchaseVat)}`;
  return {
    said: `IVA ${periodLabel(latest, context)}: saldo ${signed(latest.balance)}, ${formatEuro(Math.abs(more))} in ${more < 0 ? "meno" : "piu"} rispetto ${/^\d/.test(periodLabel(earlier, context)) ? "al" : "a"} ${periodLabel(earlier, context)} (${signed(earlier.balance)}), perche ${sides}.`,
    lines: [earlier, latest].map((settlement) => balanceText(settlement, context)),
  };
}

function monthByMonth(reading: Reading, context: AiContext): VatFigures {
  const period = yearOf(reading);
  const foundIn = (part: AskedPeriod) =>
    context.vatSettlements.filter((settlement) => monthsOf(part).includes(settlement.period));
  const isPaid = wasPaid.test(reading.plain);
  const paymentsIn = (part: AskedPeriod) => paymentsOf(context).filter(({ date }) => isWithin(part, date));
  const owedIn = (part: AskedPeriod) => {
    const owed = isPaid
      ? sumMoney(paymentsIn(part), ({ amount }) => amount)
      : sumMoney(foundIn(part), (settlement) => settlement.owed);
    return { net: owed, total: owed };
  };
  if (!exceeds(owedIn(period).total, 0) && isPaid) return paidThen({ ...reading, each: undefined }, context);
  const { label, said, verdict } = overTime(reading, period, owedIn, context)!;
  return {
    verdict,
    said: `${readLine(label, isPaid ? "IVA versata" : "IVA")}: ${said}.`,
    lines: foundIn(period).map((settlement) => balanceText(settlement, context)),
  };
}

// Credit

/** What the last period that is over has left; the one that runs may still change it. */
function creditFigures(reading: Reading, context: AiContext, until = todayUtc()): VatFigures {
  const latest = [...groupBy(context.vatSettlements, ({ companyId }) => companyId).values()].map(
    (own) => own.findLast((one) => !isRunning(one) && one.period <= until) ?? own.at(-1)!,
  );
  if (context.companyCount > 1 && asksBothSides.test(reading.plain)) return whoOwes("IVA", latest, context);
  const inCredit = latest.filter(({ remainingCredit }) => exceeds(remainingCredit, 0));
  const open = toPayIn(context);
  const [only] = latest;
  const after = context.companyCount === 1 ? ` dopo ${periodLabel(only!, context)}` : "";
  const creditOf = ({ remainingCredit }: VatSettlement) => remainingCredit;
  const amounts = context.companyCount > 1 ? ownersOf(inCredit, creditOf, context) : totalOf(inCredit, creditOf);
  const owed = inCredit.length === 0 && open.length > 0 ? `. IVA da versare: ${owedText(open, context)}` : "";
  return {
    verdict: debitOrCredit.test(plainText(reading.text))
      ? inCredit.length > 0
        ? "A credito"
        : open.length > 0
          ? "A debito"
          : undefined
      : owedVerdict(reading, sumMoney(inCredit, creditOf)),
    amount: sumMoney(inCredit, creditOf),
    said: `Credito IVA da riportare${after}: ${inCredit.length > 0 ? amounts : "nessuno"}${owed}.`,
    lines: (inCredit.length > 0 ? inCredit : open).map((settlement) =>
      inCredit.length > 0 ? balanceText(settlement, context) : paymentText(settlement, context),
    ),
  };
}

const asksBothSides =
  /\b(?:debit\w|vers\w+|pag\w+|dev\w+)\b.*\bcredit\w\b|\bcredit\w\b.*\b(?:debit\w|vers\w+|pag\w+|dev\w+)\b/;

/** "Chi e a debito e chi a credito?" */
function whoOwes(label: string, found: readonly VatSettlement[], context: AiContext): VatFigures {
  const owners = (amount: (one: VatSettlement) => number) =>
    ownersOf(
      found.filter((one) => exceeds(amount(one), 0)),
      amount,
      context,
    ) || "nessuno";
  return {
    said: `${label}, a debito: ${owners(({ owed }) => owed)}; a credito, da riportare: ${owners(({ remainingCredit }) => remainingCredit)}.`,
    lines: found.map((settlement) => balanceText(settlement, context)),
  };
}

/** Who owed most of it in a year. */
function mostOwed(context: AiContext): VatFigures {
  const year = usualYear();
  const found = context.vatSettlements.filter(({ dueDate }) => isWithin(year, dueDate));
  const totals = [...groupBy(found, ({ companyId }) => companyId).values()].sort(
    descending((own) => sumMoney(own, ({ owed }) => owed)),
  );
  return {
    said: `${readLine(year.label, "IVA dovuta")}: ${ownersOf(totals.flat(), ({ owed }) => owed, context)}.`,
    lines: [],
  };
}

/** "Si versa a giugno?" after the VAT of a month is asked of that one. */
function whetherThen(reading: Reading, context: AiContext): VatFigures | undefined {
  const { itself, before, dueTime } = reading;
  const isAsked = asksForItsDay.test(itself?.plain ?? "");
  if (!isAsked || before?.topic !== "vat" || !before.time || senseOf(before) !== "arisen") return undefined;
  const [only, ...others] = settlementsOf(before.time.period, context);
  if (!only || others.length > 0) return undefined;
  const figures = arisenIn(before.time.period, { ...reading, time: before.time }, context);
  return { ...figures, verdict: isWithin(dueTime!.period, only.dueDate) ? "Si" : "No" };
}

function vatFigures(whole: Reading, context: AiContext): VatFigures | undefined {
  // "E a debito?", "quindi pago?" after the credit
  const own = plainText(whole.text);
  const isOfDebt = whole.goesOnFrom !== undefined && !/\bcredit/.test(own) && /\b(?:debit|pag|vers|dev)\w*/.test(own);
  const asked = isOfDebt ? { ...whole, plain: whole.plain.replace(/\b(?:a )?credit\w\b/g, "") } : whole;
  // "L'IVA piu alta dell'anno" is that of a month.
  const isOfUsual = ofUsual.test(plainText(asked.text));
  const extreme = /\bpiu (?:(alt\w|car\w|salat\w)|bass\w)\b(?! (?:di|del))/.exec(asked.plain);
  const reading: Reading =
    extreme && !asked.time?.comparedWith
      ? { ...asked, each: isOfUsual ? "average" : extreme[1] ? "most" : "least" }
      : asked;
  const { time, plain } = reading;
  if (context.vatSettlements.length === 0) return undefined;
  if (/\bsaldo\b/.test(plain) && /\bannual/.test(plainText(reading.text)) && asksWhen(reading)) {
    const year = Number(todayUtc().slice(0, 4));
    const due = [year, year + 1].map((one) => taxDueDate(dateIso(one, 3, 16))).find((day) => day >= todayUtc());
    return { said: `Saldo IVA annuale: si versa entro il ${formatIsoDate(due!)}.`, lines: [] };
  }
  const reasons =
    asksWhy.test(plainText(reading.text)) && !notPaid.test(plain) ? reasonsOf(reading, context) : undefined;
  if (reasons) return reasons;
  if (!time && context.companyCount > 1 && asksWho(reading) && /\bpiu\b/.test(plain) && !/\bcredit/.test(plain))
    return mostOwed(context);
  if (reading.each && (!time || isOfUsual || monthsOf(time.period).length > 1)) return monthByMonth(reading, context);
  if (!time) {
    if (/\bcredit/.test(plain)) return creditFigures(reading, context);
    const asksHowMuch =
      (wasPaid.test(plain) || (reading.pick === "latest" && isPast.test(plain))) &&
      (reading.pick === "latest" || /\b(?:quant\w|quando|qual[ei]?)\b/.test(plain));
    // "Ha pagato l'IVA? Quant'era?" is the one that isn't paid.
    const own = reading.itself?.plain ?? plain;
    const isOfOpen = /\bquant/.test(own) && !wasPaid.test(own) && toPayIn(context, isOverdue).length > 0;
    return asksHowMuch && !isOfOpen && !notPaid.test(plain) ? paidThen(reading, context) : allToPay(reading, context);
  }
  if (reading.pick === "latest" && /\b(?:versament|pagament)/.test(plain)) return paidThen(reading, context);
  if (time.comparedWith) return compared(ofToPay(reading), context);
  // "L'IVA del trimestre l'ho pagata?" can't be that of the one that runs.
  if (wasPaid.test(plain) && ofRunning.test(plainText(reading.text)) && isWithin(time.period, todayUtc())) {
    return arisenIn(shifted(time.period, -1), reading, context);
  }
  const sense = senseOf(reading);
  const isThen = sense === "due" ? whetherThen(reading, context) : undefined;
  if (isThen) return isThen;
  if (sense === "due" && /\bcredit/.test(plain)) return creditFigures(reading, context, reading.dueTime!.period.to);
  const figures = { due: dueThen, paid: paidThen, arisen: toPayNow }[sense];
  return figures?.(reading, context) ?? stillToArise(reading, context) ?? arisenIn(time.period, reading, context);
}

/** "L'IVA di ottobre e stata versata il 16?" is that of October. */
function withoutDays(reading: Reading): Reading {
  const { time } = reading;
  const months = time?.period.parts?.filter(isOfMonths) ?? [];
  if (!time || months.length === 0 || months.length === time.period.parts!.length) return reading;
  return { ...reading, time: { ...time, period: joined(months), comparedWith: undefined }, dueTime: undefined };
}

/** "Quanta IVA ho a debito oggi?" is how things stand. */
function withoutToday(reading: Reading): Reading {
  const { from, to } = reading.time?.period ?? {};
  const isStanding = from === to && to === todayUtc() && !/\bscad/.test(reading.plain);
  return isStanding ? { ...reading, time: undefined, dueTime: undefined } : reading;
}

export function vatAnswer(whole: Reading, context: AiContext): Answer {
  const punctuality = punctualityAnswer(whole, context, "iva");
  if (punctuality) return punctuality;
  const reading = withoutDays(withoutToday(whole));
  // "Acquisti di dicembre, imponibile e IVA"
  if (reading.time && /\bimponibil/.test(plainText(reading.text))) return vatRatesAnswer(reading, context);
  const { kpis, vatRegisters, vatLiquidations } = context;
  const figures = vatFigures(reading, context);
  if (!reading.time && /\b(stima\w*|presunt\w|previst\w)\b/.test(reading.plain)) {
    return {
      text: vatEstimate(
        context,
        toPayIn(context).map((settlement) => paymentText(settlement, context)),
      ),
    };
  }
  if (context.accountingRegime === "forfettario" && !figures) return { text: withoutVat };
  const open = vatLiquidations.filter(({ status }) => status !== "chiusa");
  const asked = reading.time && monthsOf(reading.time.period);
  const [late, ...others] = toPayIn(context, (one) => isOverdue(one) && (!asked || settles(one, asked, context)));
  const hasEntries = vatRegisters.length > 0;
  const registers = `registri visibili ${vatRegisters.length}; liquidazioni ${vatLiquidations.length}, di cui ${open.length} non chiuse.`;
  const lines = (figures?.lines ?? []).map((line) => `\n- ${line}`).join("");
  // Beside the figure that was asked for, that of another month only confuses, and so do registers that nobody keeps.
  const kept = hasEntries || vatLiquidations.length > 0 ? `${lines && "\n"}${readLine(registers)}` : "";
  return {
    verdict:
      // "L'IVA di settembre era 215,72?"
      (reading.amount && figures?.amount !== undefined && asksYesOrNo(reading)
        ? isInBound(reading.amount, figures.amount, reading)
        : undefined) ??
      figures?.verdict ??
      (late && others.length === 0 ? sinceVerdict(reading, late.dueDate) : undefined) ??
      (figures?.amount === undefined ? undefined : amountVerdict(reading, figures.amount)),
    said: figures?.said,
    amount: figures?.amount,
    parts: {
      situation: figures
        ? lines + kept || "nessun altro importo nei dati visibili."
        : `IVA stimata nel cruscotto ${formatEuro(kpis.vatPayable)} per ${kpis.periodLabel}; ${registers}`,
      missing: hasEntries
        ? "Per confermare servono completezza fatture, note di variazione, registri, detraibilita, reverse charge ed eventuale credito precedente."
        : figures
          ? "L'importo di un periodo cambia solo se mancano fatture o note di quei mesi."
          : "Mancano registri IVA sufficienti per confermare la liquidazione.",
      action: open[0]
        ? `Apri la liquidazione ${open[0].period}, riconcilia registri e prima nota, poi sottoponila a verifica.`
        : "Genera la liquidazione del periodo solo dopo aver chiuso i documenti da registrare.",
      professional: professionalLine(context, !hasEntries || open.length > 0 || toPayIn(context, isOverdue).length > 0),
    },
  };
}
