import { latest, monthsAfter, monthsFrom, todayUtc } from "../../../../shared/dates";
import { ascending } from "../../../../shared/lists";
import { exceeds } from "../../../../shared/money";
import type { Query, Row } from "../query";
import { type Found, isUnmarked } from "./found";
import { isAdvanceOf, isWithin } from "./matching";
import { isLate, isRefund } from "./worth";
import { isOfToday, isWholeYear } from "./years";

// What is added up, and what stands beside it.

export const dueDay = ({ dueDate = "" }: Row) => dueDate;

export const isToCome = (row: Row, { first }: Query) =>
  row.states.includes("open") && !isRefund(row) && (row.rows === "taxes" || (row.rows === "sales" && !first));

/** "L'F24 di gennaio è pagato?" That of December was paid then; January's VAT fell due later, and is still open. */
export function lateSince(rows: readonly Row[], { time }: Query): Row[] {
  const until = time?.by === "due" ? latest(time.periods.map(({ to }) => to)) : undefined;
  const isLate = (row: Row) => row.rows === "taxes" && row.states.includes("late") && row.left !== undefined;
  return until ? rows.filter((row) => isLate(row) && dueDay(row) > until) : [];
}

/** "La prossima IVA?", "quanta IVA pago a dicembre?" What comes next is that of the time that still runs. */
export function withRunning(found: Row[], rows: readonly Row[], query: Query): Row[] {
  const { state, time, first, value, ask } = query;
  const today = todayUtc();
  const isAhead = (row: Row) => (row.dueDate ?? "") >= today;
  const isOfNext = !time && (first?.which === "next" || (ask !== "why" && found.length === 0));
  if ((state && state !== "open") || value || !(isOfNext || time) || isNotYetDue(query)) return found;
  const known = new Set(found);
  const running = rows.filter(
    (row) =>
      row.rows === "taxes" &&
      row.isApart &&
      row.left !== undefined &&
      isAhead(row) &&
      !row.states.includes("paid") &&
      !known.has(row),
  );
  const [next] = running.toSorted(ascending(({ dueDate = "" }) => dueDate));
  // "La prossima tassa?" The balance of June is known in March, but April's VAT comes before it, if any is left to pay.
  const ahead = found.filter((row) => isAhead(row) && !row.isApart);
  const isBefore = next && exceeds(next.left!, 0) && ahead.every(({ dueDate = "" }) => next.dueDate! < dueDate);
  if (isOfNext && ahead.length > 0 && !isBefore) return found;
  if (isOfNext) return next ? [next] : found;
  // "Dopo marzo quando versa di nuovo?"
  const soonest = first?.which === "next" && !first.count && [...found, ...running].map(dueDay).sort()[0];
  const all = [...found, ...running].filter((row) => !soonest || dueDay(row) === soonest);
  // An advance is a part of its VAT: what that comes to has it, what is left of both doesn't. One to come is no VAT yet.
  const isPart = (row: Row) =>
    row.restDue !== undefined && all.some((other) => isAdvanceOf(row, other) || (row.isApart && !other.restDue));
  return state ? all : all.filter((row) => !isPart(row));
}

/** "Non ancora scaduti" is what is owed already, and none of the taxes of months to come. */
function isNotYetDue({ time }: Query): boolean {
  return time?.periods.every(({ from, to }) => from === todayUtc() && to === "") === true;
}

/**
 * What counts only for whoever asks for it: the advance of December before its period has begun, where its time is said,
 * closings that nobody has begun, and the forms of taxes.
 */
export function isAskedApart({ rows, states, isApart, dueDate = "" }: Row, query: Query): boolean {
  const { time, only, state } = query;
  if (rows === "work")
    return isApart === true && only?.kind?.some((one) => one === "closure" || one === "f24") === true;
  // What is late of an advance is a part of its VAT.
  if (!isApart || !states.includes("open") || states.includes("late") || isNotYetDue(query)) return false;
  // Until the VAT of last December is paid, nobody means the advance of the next one, nor in autumn the next June's balance.
  const isNear = dueDate.slice(0, 7) < monthsAfter(todayUtc(), only?.matter?.[0] === "saldo" ? 7 : 10);
  return rows === "taxes" && state === "open" && (time !== undefined || (only?.matter !== undefined && isNear));
}

/**
 * "La LIPE del secondo trimestre è partita?", "gli invii sono stati fatti?" Without a time it is asked of what was due within
 * ten months: then the same of the next year is near.
 */
export function isAskedDuty({ kind, states, dueDate = "" }: Row, { ask, only, time, state, first }: Query): boolean {
  if (!kind.includes("duty") || !only?.kind?.some((one) => kind.includes(one))) return false;
  const isPast = !states.includes("open") && (time !== undefined || dueDate > monthsFrom(todayUtc(), -10));
  return (isPast && state !== "open") || (ask === "whether" && time !== undefined) || first?.of === "date";
}

/** "Cosa resta da mandare?" Of what was due before nobody may have said that it is done. */
export function unmarkedIn({ apart, query }: Pick<Found, "apart" | "query">): Row[] {
  return apart.filter((row) => isUnmarked(row) && isAskedDuty(row, { ...query, state: "late" }));
}

/**
 * "L'acconto IVA l'ho pagato?" Where it is late before the rest falls due, "siamo in ritardo?" asks for it, too, and so does
 * whoever asks what he has paid of all that was due in its month.
 */
export function isPastAdvance({ rows, restDue, dueDate = "", states }: Row, { only, state, time }: Query): boolean {
  const today = todayUtc();
  // It may be paid before its day.
  const isPast = rows === "taxes" && restDue !== undefined && (dueDate < today || states.includes("paid"));
  const isOfDelay = state === "late" || state === "delayed" || state === "inTime";
  const isOfItsDay = state === "paid" && time?.by === "due";
  return isPast && (only?.matter?.[0] === "acconto" || isOfItsDay || (isOfDelay && restDue >= today));
}

/**
 * The VAT of December tells that its advance is late: whoever asks for that one hears of it alone. The one that falls due in
 * November is on the income.
 */
export function ofAdvance(rows: Row[], { only, time }: Query): Row[] {
  const isThen = ({ dueDate }: Row) => time?.by !== "due" || time.periods.some((period) => isWithin(period, dueDate));
  const isAsked = only?.matter?.[0] === "acconto";
  const advances = isAsked ? rows.filter((row) => row.restDue !== undefined && isThen(row)) : [];
  // "Quanto devo pagare di acconti quest'anno?"
  const isOfAll = time?.by === "due" && time.periods.some(isWholeYear);
  const others = isOfAll ? rows.filter(({ kind }) => !kind.includes("iva")) : [];
  return advances.length > 0 ? [...advances, ...others] : rows;
}

/** "Quanto ho versato per dicembre?" What its VAT comes to has the advance. */
export function withoutParts(rows: Row[], { state }: Query): Row[] {
  return state === "paid" ? rows.filter((row) => !rows.some((other) => isAdvanceOf(row, other))) : rows;
}

/** The second advance is for IRAP, too: what it comes to is none of that alone. */
export function isOnBoth({ kind, paid = 0 }: Row, { only }: Query): boolean {
  return only?.kind?.join() === "irap" && !only.matter && kind.indexOf("irap") > 0 && paid > 0;
}

/** What was paid of a tax counts before all of it is. */
export function isPaidInPart({ paid = 0 }: Row, { state, ask }: Query): boolean {
  return state === "paid" && ask !== "whether" && ask !== "why" && paid > 0;
}

/** Whoever asks what he has to pay this month, or what comes next, hears of what he hasn't paid before. */
export function arrearsOf(matching: Row[], query: Query): Row[] {
  const { time, state, ask, first } = query;
  const isOfNext = !time && (ask === "when" || first?.which === "next");
  const starts = isOfNext ? todayUtc() : time?.periods.map(({ from }) => from).sort()[0];
  // "Chi è in ritardo oggi?" is asked of all who are: nothing is late that falls due today.
  const isOfRest = state === "open" || (state === "late" && time && !isOfToday(time));
  if (!isOfRest || (time && time.by !== "due") || !starts || isNotYetDue(query)) return [];
  return matching.filter((row) => isLate(row) && !row.isApart && dueDay(row) < starts);
}
