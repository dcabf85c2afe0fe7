/*
 * Answers in Italian how punctually somebody pays, how long payment usually takes and when a
 * regular expense comes next, all worked out from what happened so far. Each of the three exported
 * functions first checks whether the query is of its sort and returns undefined if it isn't, or if
 * there is no history to tell from. Otherwise it builds new queries out of the given one, runs
 * them over the same rows and writes the text together with the rows it names. Nothing is kept
 * between calls.
 */
import { addDaysIso, daysBetween, monthLabel, monthsAfter, nextBusinessDate, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { descending } from "../../../../shared/lists";
import { sumMoney } from "../../../../shared/money";
import { counted } from "../../../../shared/text";
import type { AiContext } from "../context";
import type { RowsOf } from "../executor/found";
import { regularOf } from "../executor/regular";
import { run } from "../executor/run";
import { graceDays, isLate } from "../executor/worth";
import { billedFor, ever, movedFor, type Query, type Row } from "../query";
import { formatIsoDate } from "../text";
import { figureText } from "./figures";
import { listed, partyNames, periodLabel, whatWasRead } from "./labels";
import { listOf, rowLine } from "./rows";
import { namedIn, type Told } from "./told";

/** Nobody pays on a Sunday. */
function daysLate({ dueDate = "", paidDate = "" }: Row): number {
  // Counted from the first business day on or after the due date, so the result is above zero only
  // if the money came after that day. Zero or less is in time.
  return daysBetween(nextBusinessDate(dueDate), paidDate);
}

/** "Rossi paga sempre tardi?", "paga puntuale?" is told by how he has paid so far, and then by what is late today. */
export function habitOf(query: Query, rowsOf: RowsOf, context: AiContext): Told | undefined {
  // The query has to be about sales alone or purchases alone, for named parties, without a single
  // document and without grouping. Anything else gets undefined.
  const { rows, state, ask, only, time, per } = query;
  const isOfBills = rows.join() === "sales" || rows.join() === "purchases";
  const isOfHabit = (state === "inTime" || state === "delayed") && (ask === "whether" || ask === "amount");
  if (!isOfBills || !isOfHabit || !only?.party?.length || only.document || per) return undefined;
  // "L'anno scorso pagava puntuale?" is told by that year alone.
  const [period, ...others] = time?.periods ?? [];
  // A period has to be the only one and over before today. One that still runs could yet change
  // the verdict.
  if (period && (others.length > 0 || time?.by !== "own" || period.to >= todayUtc())) return undefined;
  const bills = run({ rows, only, ask: "amount", time: time ?? ever }, rowsOf).rows;
  // "Ha saldato in tempo la fattura di dicembre?" A single one tells it by itself, whenever its money came.
  if (period && bills.length === 1) return undefined;
  // The payments of a past period are looked up by its invoices and over all time, so one of
  // December that was paid in January still counts. If the period has no invoices, the payments
  // made within it are judged instead.
  const isOfBilled = period !== undefined && bills.length > 0;
  const moved: Query = {
    rows: [rows[0] === "sales" ? "collections" : "payments"],
    only: isOfBilled ? { ...only, document: bills.map(({ id }) => id) } : only,
    ask,
    value: "days",
    time: isOfBilled || !time ? ever : time,
  };
  // Without a due date nothing can be called late, so such payments count neither among the late
  // ones nor in the total.
  const paid = run(moved, rowsOf).rows.filter(({ dueDate }) => dueDate);
  if (paid.length === 0) return undefined;
  // One delay beyond graceDays is needed before there is talk of delays at all, but then those
  // within it count too. With delays of 0, 1 and graceDays + 1 the answer says 2 times out of 3;
  // without the last one it says always in time.
  const wasLate = paid.some((row) => daysLate(row) > graceDays);
  const late = wasLate ? paid.filter((row) => daysLate(row) > 0) : [];
  // Judged by today, apart from how the past payments went: somebody who has always paid in time
  // may still owe something now, and then the answer says both.
  const open = bills.filter(isLate);
  const now = `ora no: in ritardo ${formatEuro(sumMoney(open, ({ left = 0 }) => left))}`;
  const always = period && open.length === 0 ? "Sempre in tempo" : "Finora sempre in tempo";
  const soFar = open.length > 0 ? `${always}, ${now}` : always;
  const times = `${counted(late.length, "volta", "volte")} su ${paid.length}`;
  // "Paga puntuale?" and "era in ritardo, vero?" ask the same: yes or no would answer only one of them.
  const isUsual = open.length === 0 && late.length * 2 < paid.length;
  // Less than half has to be late: 2 of 5 is still "di solito in tempo", 2 of 4 isn't. It is said
  // only to a yes-or-no question without a period, and not while something is overdue.
  const verdict = ask === "whether" && late.length > 0 && !period && isUsual ? "Di solito in tempo. " : "";
  const whom = listed(partyNames(only.party, context));
  const names = period ? `${whom}, ${periodLabel(period)}` : whom;
  return {
    text: [
      `${verdict}${late.length > 0 ? `Ci sono ritardi, ${times}` : soFar}. ${names}: ${figureText(paid, moved)}.`,
      ...listOf([...open, ...late], (row) => rowLine(row, context)),
    ].join("\n"),
    named: namedIn(open.length > 0 ? open : paid),
    actions: [],
  };
}

/**
 * A habit needs somebody or something to belong to. One document has no habit, so naming it rules
 * this out.
 */
function isOfSome({ only }: Query): boolean {
  return (only?.party ?? only?.matter) !== undefined && !only?.document;
}

/** "Quando paga di solito?", "di solito quando lo paghiamo?", "quando arrivano i soldi?" */
export function usualDelay(query: Query, rowsOf: RowsOf, context: AiContext): Told | undefined {
  // Sales and purchases are turned into the money that moved for them, since only a payment tells
  // how long it took. The query must then come down to one kind, with no state, grouping, order or
  // comparison.
  const { rows, state, ask, value, only, time, per, first, against } = query;
  const [kind, ...others] = rows.map((one) => movedFor[one] ?? one);
  const isAsked = value === "days" && (ask === "average" || ask === "when") && !state && !per && !first && !against;
  if (!kind || others.length > 0 || !isAsked || !isOfSome(query)) return undefined;
  const moved: Query = { rows: [kind], only, ask: "average", value, time: time ?? ever };
  const found = run(moved, rowsOf);
  const paid = found.rows.filter(({ billedOn, date }) => billedOn && date);
  if (paid.length === 0) return undefined;
  const waits = paid.map(({ billedOn, date }) => daysBetween(billedOn!, date!));
  // Waits of 28, 30 and 35 days make 93 in all and a mean of 31, with the range "da 28 a 35
  // giorni". The mean is then added to the date of each open invoice: one of 10 March is expected
  // around 10 April.
  const mean = Math.round(waits.reduce((sum, days) => sum + days, 0) / waits.length);
  const [least, most] = [Math.min(...waits), Math.max(...waits)];
  const read = whatWasRead({ ...moved, time }, context);
  const range = least < most ? `: da ${least} a ${most} giorni` : "";
  // The same parties or matters are looked up again on the side of the invoices. Credit notes are
  // dropped from these afterwards, as no money is expected for them.
  const open = run({ rows: [billedFor[kind]!], only, state: "open", ask: "amount" }, rowsOf).rows;
  const expected = open
    .filter(({ date, kind: kinds }) => date && !kinds.includes("creditNote"))
    .map(
      (row) => `${rowLine(row, context)}; con i soliti tempi verso il ${formatIsoDate(addDaysIso(row.date!, mean))}`,
    );
  return {
    text: [
      `${kind === "payments" ? dayOfMonth(paid) : ""}${read}: ${figureText(paid, moved)}${range}.`,
      ...listOf(expected, (line) => line, 3),
    ].join("\n"),
    named: namedIn(open.length > 0 ? open : paid),
    actions: [],
  };
}

/** A rent is paid around the same day. */
function dayOfMonth(paid: readonly Row[]): string {
  // Sorted as numbers, because the default order would put 10 before 9. At least three payments
  // within six days of each other are needed, and the middle one is named: 3, 5, 6 and 8 give the
  // 6th. Payments on the 30th and the 1st lie 29 apart and so don't count as steady.
  const days = paid.map(({ date }) => Number(date!.slice(8))).sort((one, other) => one - other);
  const isSteady = days.length > 2 && days.at(-1)! - days[0]! <= 6;
  return isSteady ? `Verso il ${days[days.length >> 1]} del mese. ` : "";
}

/** "L'assicurazione quando si rinnova?" Nothing is open, but it comes every year. */
export function nextOfRegular(query: Query, rowsOf: RowsOf, context: AiContext): Told | undefined {
  // Only for "when" about purchases, with no time given and with no other state than open.
  const { rows, state, ask, only, time } = query;
  if (rows.join() !== "purchases" || ask !== "when" || (state && state !== "open") || time || !isOfSome(query))
    return undefined;
  const billed = run({ rows, only, ask: "amount", time: ever }, rowsOf).rows;
  const regular = regularOf(billed);
  const [last] = billed.toSorted(descending(({ date = "" }) => date));
  // The empty string stands for no regular rhythm. It sorts before any month, so the next line
  // turns it away together with an expense whose expected month is already over. The current month
  // still passes.
  const next = regular && last ? monthsAfter(last.date!, regular.every) : "";
  if (!last || next < todayUtc().slice(0, 7)) return undefined;
  const text = `La prossima verso ${monthLabel(next)}. L'ultima: ${rowLine(last, context)}.`;
  return { text, named: namedIn([last]), actions: [] };
}
