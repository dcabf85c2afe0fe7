import { todayUtc } from "../../../../shared/dates";
import type { AiContext } from "../context";
import { type Found, isForgotten, isNothing } from "../executor/found";
import { isByDueDay } from "../executor/groups";
import { inOne, isOfYear, isWithin } from "../executor/matching";
import { asksForPayment, asksForRest, sumOf } from "../executor/worth";
import { isOfToday } from "../executor/years";
import { type Named, type Query, type Row, times } from "../query";
import { actionsOf } from "./actions";
import { bodyOf } from "./body";
import { isOfMoney, isUnknown } from "./figures";
import { whatWasRead } from "./labels";
import { closedText, nothing } from "./nothing";
import { registerLines } from "./registers";
import { overdue, remarks, unissued } from "./remarks";
import { rowLine } from "./rows";
import { isOpen, toldIn } from "./states";
import { namedIn, type Told } from "./told";

// Words what was found. The first line says what was read, then the figure.

const fewDues = 6;

/**
 * "L'IVA di febbraio?" Whoever pays by quarter hears of that quarter, by its name. "La rata IRES di luglio" is what fell due
 * then of the year's.
 */
function ofOwnPeriod(query: Query, rows: readonly Row[]): Query {
  const { time } = query;
  const [asked, ...others] = inOne(time?.periods ?? []);
  const own = rows[0]?.taxPeriod;
  if (time?.by !== "taxPeriod" || !asked || !own || others.length > 0) return query;
  const isPart = own.from <= asked.from && asked.to <= own.to;
  const areAlike = rows.every(({ taxPeriod }) => taxPeriod?.from === own.from && taxPeriod.to === own.to);
  const isOfMonth = asked.from.slice(0, 7) === asked.to.slice(0, 7);
  if (isOfMonth && rows.every((row) => isOfYear(row) && isWithin(asked, row.dueDate)))
    return { ...query, time: { ...time, by: "due" } };
  return isPart && areAlike ? { ...query, time: { ...time, periods: [own] } } : query;
}

/** A ranking without a time has one all the same: what is asked next is asked of that, too. */
function rankedWithin({ first, per, time }: Query): Pick<Named, "within"> {
  const [period] = time?.periods ?? [];
  return first && per && time?.by === "own" && period?.from ? { within: [period.from, period.to] } : {};
}

/** The next day on which something of it falls due: "e dopo?" */
function dueNext({ rows, query }: Found): Pick<Named, "due"> {
  const ahead = rows.filter((row) => isOpen(row) && (row.dueDate ?? "") >= todayUtc());
  const [due] = ahead.map(({ dueDate }) => dueDate).sort();
  return due && (query.ask === "when" || query.first?.which === "next" || rows.length === 1) ? { due } : {};
}

export function tell(found: Found, context: AiContext): Told {
  const { query, rows, closed, before } = found;
  const isOfDays = query.per && times.has(query.per) && isByDueDay(query) && !query.time;
  const read = `${whatWasRead(ofOwnPeriod(query, rows), context)}${isOfDays ? ", per scadenza" : ""}`;
  if (closed.length === query.rows.length) {
    const text = `${read}: ${closedText}`;
    return { text, named: {}, actions: [], isEmpty: true };
  }
  const hasNone = rows.length === 0 && !before?.whole.rows.length;
  const [first, ...others] =
    registerLines(found, context) ?? (hasNone ? nothing(found, read, context) : bodyOf(found, read, context));
  // Whoever asks what he has to pay hears first of what is overdue.
  const { coming } = found;
  const next = coming
    ? [`${coming.states.includes("late") ? "Manca ancora" : "Il prossimo"}: ${rowLine(coming, context)}.`]
    : [];
  const beside = [...overdue(found), ...next];
  // What falls due then, or was paid, comes first, unless the list is so long that nobody would see what is overdue.
  const isOverdue = found.arrears.length > 0 || coming?.states.includes("late");
  const isFirst = !isOverdue || (query.time?.by === "due" && others.length <= fewDues);
  const own = isFirst ? [...others, ...beside] : [...beside, ...others];
  // Where there is nothing else, or another one would be the first, what hasn't been sent comes before the rest.
  const isBefore = hasNone || (query.per !== undefined && query.first?.of !== "date");
  const uncounted = (isBefore && unissued(found, context)) || [];
  const besides = remarks(found, context, isBefore ? unissued : undefined);
  // "Oggi devo ancora qualcosa?" Nothing may fall due today, while something is overdue.
  const lines =
    hasNone && isOfToday(query.time) ? [...beside, first, uncounted, others].flat() : [first, uncounted, own].flat();
  return {
    text: [...lines, ...besides].join("\n"),
    // "Ha pagato?" - "quando scade?" is asked of what comes next.
    named: {
      ...namedIn(
        found.query.per
          ? found.groups.flatMap((group) => group.rows)
          : found.coming?.rows === "sales"
            ? [found.coming]
            : toldIn(found),
      ),
      ...(query.per === "month" && query.first && { month: found.groups.map(({ key }) => key) }),
      ...rankedWithin(query),
      ...dueNext(found),
    },
    actions: actionsOf(found, context),
    // "No, da versare entro il 28" says something, though nothing was paid; so does a month whose VAT came to nothing, and
    // that a payment which was due isn't recorded, or what is overdue since before the time that was asked for.
    isEmpty:
      !(query.state === "late" && found.arrears.length > 0) &&
      ((rows.every(isForgotten) && !rows.some(({ duesPaid }) => duesPaid || asksForPayment(query))) ||
        (found.holds === undefined &&
          query.ask !== "when" &&
          isOfMoney(query) &&
          sumOf(rows, query) === 0 &&
          !(query.time?.by === "taxPeriod" && rows.some(isNothing)) &&
          !(asksForRest(query) && rows.some(isUnknown)))),
  };
}
