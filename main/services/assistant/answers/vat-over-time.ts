/*
 * Compares the VAT of one time with another's, explains the difference, and lays a year out by
 * month. The comparisons hand overTime a function that gives the figure for any span, and it
 * returns the wording. What that figure is depends on the sense of the question: payments by their
 * day, VAT due by its deadline, or VAT that arose by its months. ofToPay and ofSettled first
 * rewrite the spans, so that a question on payments lands on the periods they settle.
 */
import type { VatSettlement } from "../../../../shared/contracts";
import { todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { descending, groupBy } from "../../../../shared/lists";
import { exceeds, sumMoney } from "../../../../shared/money";
import type { AiContext } from "../context";
import { type AskedPeriod, isWithin, joined, monthsOf, ofMonths, shifted, usualYear } from "../reading/periods";
import type { Reading } from "../reading/reading";
import { type AskedTime, latestOf } from "../reading/times";
import { plainText } from "../reading/words";
import { readLine } from "./invoices";
import { overTime, yearOf } from "./over-time";
import { senseOf, wasPaid } from "./vat-asked";
import { paidThen, paymentsIn } from "./vat-paid";
import {
  balanceText,
  isQuarterly,
  isRunning,
  ownersOf,
  periodLabel,
  settlementsOf,
  signed,
  type VatFigures,
} from "./vat-periods";

// The VAT of one time held against another's, and month by month.

/** "Piu del trimestre scorso?" after the VAT that is to be paid: that of the last one against the one before it. */
export function ofToPay(reading: Reading): Reading {
  const { time, before } = reading;
  const parts = time?.period.parts ?? [];
  // The span that holds today, leaving out the one it is compared with. Only then is the question
  // moved back one step.
  const isRunningOne = parts.some((part) => part !== time?.comparedWith && isWithin(part, todayUtc()));
  if (!time?.comparedWith || !isRunningOne || before?.topic !== "vat" || before.time) return reading;
  // Asked in the fourth quarter against the third, this gives the third against the second.
  // dueTime is cleared so that compared can't pick it over the new time.
  const comparedWith = shifted(time.comparedWith, -1);
  return {
    ...reading,
    time: { ...time, period: joined([time.comparedWith, comparedWith]), comparedWith },
    dueTime: undefined,
  };
}

/** Payments of single periods are told by these: what falls due in January is December's. */
function ofSettled(time: AskedTime, context: AiContext, text: string): AskedTime | undefined {
  const parts = time.period.parts ?? [];
  // "Di quella di novembre?" is the VAT of that month.
  const isOfItself = /\bquella d\w+ \w/.test(plainText(text));
  // Spans are matched by object identity, so comparedWith must be the very object that stands in
  // parts.
  const settled = parts.map((part) =>
    isOfItself && part === time.comparedWith
      ? settlementsOf(part, context)
      : context.vatSettlements.filter(({ dueDate }) => isWithin(part, dueDate)),
  );
  // Each span must come down to exactly one settlement. Otherwise the caller keeps the spans as
  // asked and goes by due dates.
  if (settled.some(({ length }) => length !== 1)) return undefined;
  const periods = settled.map(([one]) => {
    // A period is named by its last month: a quarterly 2026-09 becomes months 7 to 9, a monthly
    // 2026-11 just month 11.
    const [year, last] = one!.period.split("-").map(Number) as [number, number];
    return ofMonths(year, isQuarterly(one!, context) ? last - 2 : last, last);
  });
  // joined gets new objects, so the compared one is found again by its position.
  return { ...time, period: joined(periods), comparedWith: periods[parts.indexOf(time.comparedWith!)] };
}

/** "Piu o meno del mese scorso?" compares payments after a question on what is to be paid, else what arose. */
export function compared(whole: Reading, context: AiContext): VatFigures {
  const sense = senseOf(whole);
  // "Quanto pago a dicembre? E meno di novembre?" is on the December to come.
  const asked = sense === "due" && whole.dueTime?.comparedWith ? whole.dueTime : whole.time!;
  const settled = sense === "due" ? ofSettled(asked, context, whole.text) : undefined;
  const reading = { ...whole, time: settled ?? asked };
  const { period } = reading.time;
  // Once ofSettled has turned the spans into periods, settlements must be looked up by month;
  // going by due date again would shift them a second time.
  const isByDay = sense !== "arisen" && !settled;
  const foundIn = (part: AskedPeriod) =>
    isByDay ? context.vatSettlements.filter(({ dueDate }) => isWithin(part, dueDate)) : settlementsOf(part, context);
  const owedIn = (part: AskedPeriod) => {
    const owed =
      sense === "paid"
        ? sumMoney(paymentsIn(part, context), ({ amount }) => amount)
        : sumMoney(foundIn(part), (settlement) => settlement.owed);
    // VAT has a single figure here, so net and total are given the same one.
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
export function reasonsOf(reading: Reading, context: AiContext): VatFigures | undefined {
  const { time, dueTime } = reading;
  const { vatSettlements, companyCount } = context;
  // The explanation sets one settlement against one other, which works only within one company.
  if (companyCount > 1) return undefined;
  const own = latestOf(time);
  // Without a time the last closed period is meant; after a question on what is due, the one whose
  // deadline falls in that time; otherwise that of the months named.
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
  // A negative balance is a credit, so the difference holds across zero: from 50 to -100 is -150,
  // told as 150 less.
  const more = latest.balance - earlier.balance;
  const change = (of: (one: VatSettlement) => number) => `da ${formatEuro(of(earlier))} a ${formatEuro(of(latest))}`;
  const sides = `l'IVA sulle vendite e passata ${change(({ salesVat }) => salesVat)}, quella sugli acquisti, che si toglie, ${change(({ purchaseVat }) => purchaseVat)}`;
  // A quarter's label starts with a digit and takes "al"; a month's name takes "a".
  return {
    said: `IVA ${periodLabel(latest, context)}: saldo ${signed(latest.balance)}, ${formatEuro(Math.abs(more))} in ${more < 0 ? "meno" : "piu"} rispetto ${/^\d/.test(periodLabel(earlier, context)) ? "al" : "a"} ${periodLabel(earlier, context)} (${signed(earlier.balance)}), perche ${sides}.`,
    lines: [earlier, latest].map((settlement) => balanceText(settlement, context)),
  };
}

export function monthByMonth(reading: Reading, context: AiContext): VatFigures {
  const period = yearOf(reading);
  // Matches only the month a period is named by, so a quarter counts once: the third stands in
  // September, while July and August get nothing from it.
  const foundIn = (part: AskedPeriod) =>
    context.vatSettlements.filter((settlement) => monthsOf(part).includes(settlement.period));
  const isPaid = wasPaid.test(reading.plain);
  const owedIn = (part: AskedPeriod) => {
    const owed = isPaid
      ? sumMoney(paymentsIn(part, context), ({ amount }) => amount)
      : sumMoney(foundIn(part), (settlement) => settlement.owed);
    return { net: owed, total: owed };
  };
  // With no payment in the year a table of zeros would say little, so paidThen answers instead,
  // with the split by month taken off.
  if (!exceeds(owedIn(period).total, 0) && isPaid) return paidThen({ ...reading, each: undefined }, context);
  const { label, said, verdict } = overTime(reading, period, owedIn, context)!;
  return {
    verdict,
    said: `${readLine(label, isPaid ? "IVA versata" : "IVA")}: ${said}.`,
    lines: foundIn(period).map((settlement) => balanceText(settlement, context)),
  };
}

/** Who owed most of it in a year. */
export function mostOwed(context: AiContext): VatFigures {
  const year = usualYear();
  // A period counts in the year it falls due, so December's VAT due in January belongs to the
  // later year.
  const found = context.vatSettlements.filter(({ dueDate }) => isWithin(year, dueDate));
  const totals = [...groupBy(found, ({ companyId }) => companyId).values()].sort(
    descending((own) => sumMoney(own, ({ owed }) => owed)),
  );
  return {
    said: `${readLine(year.label, "IVA dovuta")}: ${ownersOf(totals.flat(), ({ owed }) => owed, context)}.`,
    lines: [],
  };
}
