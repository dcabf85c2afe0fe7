/*
 * Sets one period against an earlier one, tells what a recurring bill costs each time, or works
 * out a mean, all as Italian sentences. A single total goes through `comparison` and grouped rows
 * through `changesOf`; both read `found.before` without checking it, so it must be filled before
 * they are called. `regularOf` finds the recurring pattern in the bills, which lets `comparison`,
 * `priceOf` and `average` tell the actual price where a sum or a mean would mislead. In the arrays
 * returned, the direct answer comes first and the supporting figures after it.
 */
import { daysBetween, monthLabel, monthsAfter, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { ascending, descending } from "../../../../shared/lists";
import { agree, exceeds, roundMoney, sumMoney } from "../../../../shared/money";
import type { AiContext } from "../context";
import type { Found, Group } from "../executor/found";
import { type Regular, regularOf, sameBills, yearly } from "../executor/regular";
import { asksForDocuments, asksForRest, countOf, sumOf, withoutNotes } from "../executor/worth";
import type { Row } from "../query";
import { figureText, isUnknown } from "./figures";
import { groupName, periodLabel, whatWasRead } from "./labels";
import { differenceText, lastChange, priceText, rhythmText, steadyChange } from "./price";
import { listOf } from "./rows";

// One time against another, and what is usual.

/** "Sto andando meglio?" Of a time before all books nobody knows anything. */
export function besideUnknown(found: Found, read: string, context: AiContext): string[] | undefined {
  // Undefined leaves the answer to another writer. A later pair of times is only told when it has
  // both rows and something before it, because `comparison` and `changesOf` rely on `before`.
  if (!found.unknownBefore) return undefined;
  const { time, later } = found.unknownBefore;
  const none = `Del periodo ${periodLabel(time)} non c'è nulla nei dati.`;
  const own = `${read}: ${figureText(found.rows, found.query)}.`;
  if (!later?.before || later.rows.length === 0) return [`${none} ${own}`];
  const label = whatWasRead(later.query, context);
  return later.query.per
    ? [none, ...changesOf(later, label, context)]
    : [`${none} ${own}`, `Un anno dopo: ${comparison(later, label)[0]}`];
}

/**
 * Starts with a comma because it is hung onto a sentence that is already written.
 */
const knownMonths = ", solo i mesi che ci sono in entrambi";

/**
 * The cases are tried from the most specific to the most general, and each returns at once: days,
 * a steady price, the last change of a bill, nothing to compare, and finally the plain difference.
 */
export function comparison({ query, rows, before, bills = [], ofKnownMonths }: Found, read: string): string[] {
  // "Pagano piu tardi dell'anno scorso?" Days don't add up to anything.
  if (query.value === "days") {
    const { rows: earlier, query: then } = before!.whole;
    return [
      `${read}: ${figureText(rows, query)}.`,
      `Nel periodo ${periodLabel(then.time!.periods[0]!)}: ${figureText(earlier, query)}.`,
    ];
  }
  // Where `sameDays` is there, the difference is measured against it, while the closing line still
  // gives the figure of `whole`.
  const { whole, sameDays } = before!;
  const all = `${read}: ${figureText(rows, query)}.`;
  const label = periodLabel(whole.query.time!.periods[0]!);
  const regular = regularOf(bills);
  // A guess weakens the comparison: it is passed on to `steadyChange`, it puts the last change of
  // price before the total, and it keeps an empty earlier time from opening the answer.
  const isGuess = query.against && "time" in query.against && query.against.isGuess;
  // "L'affitto e aumentato?" is asked of what it costs each time.
  const steady = regular && steadyChange(regular, !isGuess);
  if (steady) return [`${steady}.`, all];
  const isBought = rows.every(({ rows: kind }) => kind !== "sales");
  // "L'ultima bolletta è piu cara?" is asked of no time.
  const [period] = query.time?.periods ?? [];
  // With a period, the last change is told only if `sameBills` finds a match; otherwise `last`
  // stays undefined and the plain difference further down answers.
  const same = regular && isBought && period ? sameBills(regular, period) : undefined;
  const last = regular && isBought && (same || !period) ? lastChange(regular) : undefined;
  if (last) {
    // Bills are matched one to one only while the period still reaches today or beyond, and only
    // from two bills up. The sum of the same number of bills then stands in for a total that is
    // still growing.
    const isSum = same && same.times > 1 && period!.to >= todayUtc();
    const total = isSum
      ? `${differenceText(same.now, same.before)} nelle stesse ${same.times} volte dell'anno prima (${formatEuro(same.now)} contro ${formatEuro(same.before)}). ${all}`
      : all;
    return [
      ...(isSum && !isGuess ? [total, `${last}.`] : [`${last}.`, total]),
      `Nel periodo ${label}: ${figureText(whole.rows, query)}.`,
    ];
  }
  // Nor does anybody know whether a tax without an amount has risen.
  // "Quanta IRAP ho pagato?" - "l'anno scorso di meno?" What nobody has entered isn't less.
  const isOfPaidTax = query.rows.join() === "taxes" && query.state === "paid";
  // `every` is true of an empty list, so two empty times count as nothing to compare. For paid
  // taxes the earlier rows are left out, and an empty present time is enough.
  const isOfNothing = [...rows, ...(isOfPaidTax ? [] : (sameDays ?? whole).rows)].every(isUnknown);
  if (isOfNothing)
    return [`Non c'è ancora niente da confrontare. ${all}`, `Nel periodo ${label}: ${figureText(whole.rows, query)}.`];
  // "Ho fatto più fatture dell'anno scorso?"
  const isOfNumber = asksForDocuments(query);
  const measure = (own: readonly Row[]) => (isOfNumber ? countOf(withoutNotes(own)) : sumOf(own, query));
  const [now, then] = [measure(ofKnownMonths ?? rows), measure((sameDays ?? whole).rows)];
  // With 12 documents now and 15 then this reads "3 in meno".
  const more = now === then ? "Altrettante" : `${Math.abs(now - then)} in ${now > then ? "più" : "meno"}`;
  const difference = isOfNumber ? more : differenceText(now, then);
  // A time without anything is named first.
  if (whole.rows.length === 0 && !isGuess) return [`Nel periodo ${label} non risulta nulla: ${difference}. ${all}`];
  const inMonths = ofKnownMonths ? `${knownMonths} (${formatEuro(now)} contro ${formatEuro(then)})` : "";
  return [
    `${difference}${sameDays ? " allo stesso giorno" : ""}${inMonths}. ${all}`,
    `Nel periodo ${label}: ${figureText(whole.rows, query)}${sameDays ? `, di cui ${isOfNumber ? then : formatEuro(then)} fino allo stesso giorno` : ""}.`,
  ];
}

/** "Quanto pago di affitto?", "Fastweb ogni quanto arriva?" */
export function priceOf({ bills = [] }: Found): string | undefined {
  // Gives undefined where no pattern or price is found, where the bill comes yearly or more
  // rarely, or where it has stopped coming.
  const regular = regularOf(bills);
  return regular?.price && isUsual(regular) ? eachTime(regular) : undefined;
}

/** "1.200,00 € a trimestre da luglio 2026, prima 1.140,00 €". */
function eachTime(regular: Regular, isDated = regular.before !== undefined): string {
  // Callers must have checked `price`. By default the month is told only beside an earlier price;
  // `average` passes true to have it told regardless.
  const { price, before } = regular;
  const since = isDated ? ` da ${monthLabel(price!.since)}` : "";
  return `${priceText(price!)} ${rhythmText(regular)}${since}${before ? `, prima ${formatEuro(before.net)}` : ""}`;
}

/** What comes once a year is told by its year. */
function isUsual(regular: Regular): boolean {
  return regular.every < yearly && !isOver(regular);
}

/**
 * Needs at least one bill, with the latest at the end of the list. One month of grace is given: a
 * quarterly bill last dated January 2026 is awaited through May and counts as over from June.
 */
export function isOver({ every, bills }: Regular): boolean {
  return monthsAfter(bills.at(-1)!.date, every + 1) < todayUtc().slice(0, 7);
}

/** "Chi ha comprato meno dell'anno scorso?" */
export function changesOf({ query, groups, before, ofKnownMonths }: Found, read: string, context: AiContext): string[] {
  const { whole, sameDays = whole } = before!;
  // The present groups come second and so replace earlier ones with the same key, which means
  // names are taken from the present rows. A group found only in the earlier time stays in the
  // list, with 0 for now.
  const all = new Map([...sameDays.groups, ...groups].map((group) => [group.key, group]));
  const amountIn = (own: readonly Group[], key: string) => own.find((group) => group.key === key)?.amount ?? 0;
  const isOfLess = query.first?.which === "least";
  const changes = [...all.values()]
    .map(({ key, rows }) => {
      const [now, then] = [amountIn(groups, key), amountIn(sameDays.groups, key)];
      return { name: groupName(key, query, rows, context), now, then, more: roundMoney(now - then) };
    })
    .toSorted(isOfLess ? ascending(({ more }) => more) : descending(({ more }) => more));
  const line = ({ name, now, then, more }: (typeof changes)[number]) => {
    const difference = more === 0 ? "uguale" : `${formatEuro(Math.abs(more))} di ${more < 0 ? "meno" : "più"}`;
    return `${name}: ${formatEuro(now)} contro ${formatEuro(then)}, ${difference}`;
  };
  const label = `${periodLabel(whole.query.time!.periods[0]!)}${sameDays === whole ? "" : " fino allo stesso giorno"}`;
  const [first] = changes;
  // The sorting puts the strongest change in the asked direction first, so this one group decides.
  // With changes of +200 and 0, a question about who bought less finds no fall and gets "Nessuno
  // in calo".
  const isSo = first && exceeds(isOfLess ? -first.more : first.more, 0);
  const none = `${query.per === "account" ? "Niente" : "Nessuno"} in ${isOfLess ? "calo" : "aumento"}`;
  const months = ofKnownMonths ? knownMonths : "";
  return [`${isSo ? line(first) : none}.`, `${read}, contro ${label}${months}:`, ...listOf(changes, line)];
}

/**
 * The sum is divided by the days or weeks that have passed, by the number of groups, or by the
 * number of documents, depending on `query.per`.
 */
export function average({ query, rows, groups, bills = rows }: Found, read: string): string {
  if (query.value === "days") return `${read}: ${figureText(rows, query)}.`;
  const counted_ = query.per ? groups.flatMap(({ rows: own }) => own) : rows;
  // A shop may enter its takings once a month: a day's mean is that of all days.
  const [period] = query.time?.periods ?? [];
  // ISO dates sort as text, so the first is the earlier one: a period that is still running is
  // counted only up to today.
  const last = [period?.to ?? "", todayUtc()].sort()[0]!;
  const length = { day: 1, week: 7 }[query.per as string];
  // A credit note makes the others smaller, and isn't one of them.
  const parts = query.per ? groups.length : withoutNotes(rows).length;
  // Both end days count, hence the 1. From 1 to 28 October there are 27 days between, so 28 / 7
  // gives 4 weeks; weeks may also come out as fractions.
  const count = length && period?.from ? (daysBetween(period.from, last) + 1) / length : parts;
  // The floor of 1 avoids dividing by zero, and keeps three days of a week from being blown up
  // into a whole week's takings.
  const mean = roundMoney(sumOf(counted_, query) / Math.max(1, count));
  const withVat = roundMoney(sumMoney(counted_, ({ total }) => total) / Math.max(1, count));
  const ofPeople = { party: query.rows[0] === "purchases" ? "a fornitore" : "a cliente", company: "ad azienda" };
  const ofTimes = { month: "al mese", quarter: "a trimestre", week: "a settimana", day: "al giorno" };
  const unit =
    { ...ofTimes, ...ofPeople }[query.per as keyof typeof ofTimes | keyof typeof ofPeople] ??
    (withoutNotes(rows).every(({ kind }) => kind.includes("invoice")) ? "a fattura" : "l'uno");
  const vat = !asksForRest(query) && exceeds(withVat, mean) ? ` senza IVA, ${formatEuro(withVat)} con IVA` : "";
  const isOfSales = query.per === "month" && rows.length > 0 && rows.every((row) => row.rows === "sales");
  const billed = withoutNotes(counted_);
  const areInvoices = billed.every(({ kind }) => kind.includes("invoice"));
  const [one, many] = areInvoices ? ["fattura", "fatture"] : ["documento", "documenti"];
  // 23 invoices in 4 months are 5.75 a month, rounded to one decimal and written "5,8".
  const number = String(Math.round((countOf(billed) / count) * 10) / 10).replace(".", ",");
  const documents = `${number} ${number === "1" ? one : many}`;
  // "Quante fatture faccio in media al mese?"
  const isCounted = isOfSales && asksForDocuments(query);
  const each = isOfSales && !isCounted ? ` (${documents})` : "";
  // Of a rent, or of wages, nobody pays the mean.
  const regular = length ? undefined : regularOf(bills);
  // What comes every quarter is paid for three months, whatever months the time has.
  if (query.per === "month" && regular?.price && regular.every > 1 && !isOver(regular)) {
    // A quarterly price of 1.200,00 € is told as 400,00 € a month, followed by the price as it is
    // really billed.
    const ofMonth = (amount: number) => roundMoney(amount / regular.every);
    const { net, total } = regular.price;
    return `${priceText({ net: ofMonth(net), total: ofMonth(total) })} al mese. ${read}: ${eachTime(regular, true)}.`;
  }
  // The price is left out where it agrees with the mean, or the same amount would be told twice.
  const now = regular?.price && !agree(regular.price.net, mean) ? `${eachTime(regular, true)}, ` : "";
  const amount = isCounted ? `${documents} ${unit}, ${formatEuro(mean)}` : `${formatEuro(mean)} ${unit}`;
  return `${read}: ${now}in media ${amount}${vat}${each}.`;
}
