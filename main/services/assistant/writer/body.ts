import { daysBetween, latest, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { ascending } from "../../../../shared/lists";
import { exceeds } from "../../../../shared/money";
import { counted } from "../../../../shared/text";
import type { AiContext } from "../context";
import { type Found, isNothing } from "../executor/found";
import { isWithin } from "../executor/matching";
import { asksForDocuments, asksForRest, daysOf, isTaxPaidInPart, sumOf } from "../executor/worth";
import { isOfSomebody } from "../executor/years";
import type { Period, Row } from "../query";
import { formatIsoDate } from "../text";
import { average, besideUnknown, changesOf, comparison, priceOf } from "./changes";
import { fieldLines } from "./fields";
import { countText, figureText, isOfMoney, isOfRunningTime, isUnknown } from "./figures";
import { countOfThem, differenceOfTwo, groupLines, ranking } from "./groups";
import { listed, periodLabel } from "./labels";
import { daysAhead, listOf, onDay, refusalOf, rowLine } from "./rows";
import { dated, isOpen, isPaid } from "./states";
import { delaysText, lastOfThem, verdict } from "./verdict";

// What is said of what was found: the first line, and those below it.

type Way = (found: Found, read: string, context: AiContext) => string[] | undefined;

const linesOf = (rows: readonly Row[], context: AiContext, most?: number) =>
  listOf(rows, (row) => rowLine(row, context), most);

/** "Come mai così tanta IVA?" */
const explained: Way = ({ query, rows }, _, context) => {
  const known = query.ask === "why" ? rows.filter((row) => row.rows === "taxes" && row.reason) : [];
  // A month to come, of which no amount is known, has nothing to explain.
  const isExplained = rows.every((row) => known.includes(row) || isUnknown(row));
  if (known.length === 0 || !isExplained || known.length > 3) return undefined;
  return known.flatMap((row) => [`${row.title}: ${row.reason}.`, `- ${rowLine(row, context)}`]);
};

const whereReasonIs =
  "Il motivo non è registrato qui: è scritto nella ricevuta di scarto dello SDI, arrivata per PEC o sul portale Fatture e Corrispettivi.";

/** "Perché è stata scartata?" */
const refusedWithoutReason: Way = ({ query, rows, holds }, _, context) => {
  const isAsked = query.ask === "why" && query.state === "refused" && holds;
  return isAsked && !rows.some(refusalOf) ? [whereReasonIs, ...linesOf(rows, context)] : undefined;
};

const beside: Way = (found, read, context) => {
  if (!found.before) return undefined;
  return found.query.per ? changesOf(found, read, context) : comparison(found, read);
};

const means: Way = (found, read, context) => {
  const { ask, per } = found.query;
  if (ask !== "average") return undefined;
  return [average(found, read), ...(per === "day" || per === "week" ? [] : groupLines(found, context))];
};

/** "Chi paga puntuale?" isn't asked for an amount. */
const punctual: Way = (found, read, context) => {
  const { per, state } = found.query;
  if (!per || state !== "inTime") return undefined;
  // A tax that isn't due yet was paid neither in time nor late.
  const groups = found.groups.map((group) => {
    const paid = group.rows.filter((row) => row.rows !== "taxes" || isPaid(row));
    return paid.length > 0 ? { ...group, rows: paid, amount: sumOf(paid, found.query) } : group;
  });
  return [`${read}: ${numberOf(found)}.`, ...groupLines({ ...found, groups }, context)];
};

const byGroup: Way = (found, read, context) =>
  found.query.per && [totalOf(found, read), ...groupLines(found, context), ...differenceOfTwo(found)];

/** "Quant'è la bolletta della luce?" is asked of the last one, what they come to stands below. */
const lastBill: Way = (found, read, context) => {
  const [last, ...earlier] = rowsOfBill(found);
  return last && [`${rowLine(last, context)}.`, totalOf(found, read), ...linesOf(earlier, context)];
};

/** "Qual è la fattura più alta?", "l'ultima?" is answered by that one. */
const highest: Way = ({ query: { first, ask }, rows }, read, context) => {
  const isOfLast = first?.which === "last" && !first.count && ask === "amount" && rows[0]?.rows === "sales";
  if (isOfLast && rows.length === 1) return [`${rowLine(rows[0]!, context)}.`];
  if (first?.of !== "amount" || rows.length < 2) return undefined;
  return [`${rowLine(rows[0]!, context)}.`, `${read}:`, ...linesOf(rows, context, first.count ?? 5)];
};

const total: Way = (found, read, context) => {
  const { query } = found;
  const isResult = query.rows.every((kind) => kind === "result");
  // "Di quanto è in ritardo?"
  const delays = query.first?.of === "days" ? found.rows.map(daysOf).filter((days) => days > 0) : [];
  const said = delays.length > 1 ? "fino a" : "di";
  const delay = delays.length > 0 ? `In ritardo ${said} ${counted(Math.max(...delays), "giorno", "giorni")}. ` : "";
  const isShort = found.rows.length <= 40 && query.value !== "credit" && !isResult;
  // Of what is to be paid until the end of the year nothing is left out.
  const most = query.time?.by === "due" ? 20 : 10;
  const rows = isShort ? linesOf(found.rows, context, most) : [];
  return [delay + delaysText(found) + totalOf(found, read), ...timesOf(found), ...rows];
};

function numberOf(found: Found): string {
  const { query, rows } = found;
  const isOfThem = query.per === "party" || query.per === "company";
  if (isOfThem && !asksForDocuments(query)) return countOfThem(found);
  return isOfMoney(query) ? countText(rows, query) : "";
}

/** What was read, and what it comes to. */
function totalOf(found: Found, read: string): string {
  const { query, rows } = found;
  const number = numberOf(found);
  const figure = figureText(rows, query);
  const isCounted = query.ask === "number" && query.value !== "withheld" && number !== "" && !figure.startsWith(number);
  const amount = `${isCounted ? `${number}, ${figure.replace(` (${number})`, "")}` : figure}${restOfOne(found)}`;
  // "Quanto pago di affitto?" A single bill of this year is the price.
  const price = priceOf(found);
  const isPrice = rows.length === 1 && query.ask === "amount";
  const sum = price ? (isPrice ? price : `${price}. In tutto ${amount}`) : amount;
  return `${read}: ${sum}.${ofLastYear(found)}`;
}

function rowsOfBill({ query, rows, isOfLastBill }: Found): readonly Row[] {
  const { ask, state, value, first } = query;
  const isOfBills = query.rows.join() === "purchases" && ask === "amount" && !state && !value && !first;
  return isOfLastBill && isOfBills && rows.length > 1 ? rows : [];
}

/** "Quest'anno e l'anno scorso?" Each is told by itself, and the sum. */
function timesOf({ query, rows }: Found): string[] {
  const { periods = [], by } = query.time ?? {};
  if (periods.length < 2 || (by !== "own" && by !== "due")) return [];
  const isIn = (period: Period) => (row: Row) => isWithin(period, by === "due" ? row.dueDate : row.date);
  return periods.map((period) => `- ${periodLabel(period)}: ${figureText(rows.filter(isIn(period)), query)}`);
}

/** "Quanto manca sulla 13?" Of a single invoice what is left is told beside what it comes to. */
function restOfOne({ query, rows }: Found): string {
  const [row, ...others] = rows;
  const isOfOne = query.only?.document?.length === 1 && others.length === 0 && !query.state && !query.value;
  if (!isOfOne || !row?.states.includes("open") || !exceeds(row.total, row.left ?? row.total)) return "";
  return `, ${row.rows === "sales" ? "da incassare" : "da pagare"} ancora ${formatEuro(row.left!)}`;
}

/** Of somebody's total over several years what the last one has of it; early in a year what there was in the one before. */
function ofLastYear({ query, rows, lastYear }: Found): string {
  if (lastYear && lastYear.rows.length > 0) {
    return ` Nel ${lastYear.query.time!.periods[0]!.from.slice(0, 4)}: ${figureText(lastYear.rows, query)}.`;
  }
  const isOfAll = query.time ? query.time.periods[0]!.to === "" && !query.per : isOfSomebody(query);
  const isOfYears = isOfAll && !query.state && query.rows.every((kind) => dated.has(kind));
  const year = isOfYears ? latest(rows.map(({ date = "" }) => date))?.slice(0, 4) : undefined;
  const own = year ? rows.filter(({ date }) => date?.startsWith(year)) : rows;
  return own.length < rows.length ? ` Nel ${year}: ${figureText(own, query)}.` : "";
}

const dates: Way = ({ query, rows: found }, read, context) => {
  if (query.ask !== "when") return undefined;
  // "Scadenze da qui a fine anno?" What is ahead comes first, what is overdue stands below.
  const today = todayUtc();
  const isOver = ({ dueDate = "" }: Row) => (dueDate < today ? 1 : 0);
  const isOfDue = query.time?.by === "due" && found.some((row) => !isOver(row));
  const rows = isOfDue ? found.toSorted(ascending(isOver, ({ dueDate = "" }) => dueDate)) : found;
  // The advance of a time is a part of its VAT, and the rest of that is due later: the two are never added.
  const advance = query.time?.by === "taxPeriod" ? rows.find(({ restDue }) => restDue) : undefined;
  if (advance && rows.every(({ companyId }) => companyId === advance.companyId)) {
    const others = rows.filter((row) => row !== advance);
    const day = formatIsoDate(advance.restDue!);
    return [
      `${day}. Prima l'acconto, che ne fa parte. ${rowLine(advance, context)}.`,
      ...listOf(others, (row) => rowLine(row, context)),
    ];
  }
  const ofWhole = advance ? rows.filter(({ restDue }) => !restDue) : rows;
  const whole = ofWhole.length > 0 ? ofWhole : rows;
  // The day beside a sum is one on which some of it is due.
  const owed = whole.filter((row) => isUnknown(row) || exceeds(Math.abs(sumOf([row], query)), 0));
  const first = owed.find((row) => !isUnknown(row)) ?? whole[0];
  const hasMoved = first!.rows === "collections" || first!.rows === "payments";
  const isDue = (asksForRest(query) && !hasMoved) || first!.rows === "taxes";
  // "La 18 è stata scartata" - "entro quando?"
  const isToSend = query.state === "unsent" || (query.state === "refused" && first!.sendBy !== undefined);
  const paidOn = query.state === "paid" ? (first!.paidDate ?? first!.partPaidOn) : undefined;
  const usual = paidOn || (isDue ? first!.dueDate : first!.date);
  const day = isToSend ? first!.sendBy : usual || first!.dueDate;
  const isLate = isDue && !paidOn && day !== undefined && day < today && first!.states.includes("open");
  const isPast = isToSend && day !== undefined && day < today;
  // "In che giorni?"
  const days = daysAhead(owed);
  const areFew = isDue && !isToSend && days.some((one) => one === day) && days.length > 1 && days.length < 4;
  // Whoever asks when it was paid hears first that it isn't.
  const isUnpaid = query.state === "paid" && whole.every((row) => isOfRunningTime(row) || isOpen(row));
  // "Quanti giorni mancano?"
  const ahead = query.first?.of === "days" && day && day >= today ? daysBetween(today, day) : undefined;
  const until = ahead === undefined ? "" : ahead === 0 ? "Oggi, il " : `Tra ${counted(ahead, "giorno", "giorni")}, il `;
  const on = areFew ? listed(days.map(formatIsoDate)) : day && `${until}${formatIsoDate(day)}`;
  const said = rows.every(isNothing)
    ? "Nulla da versare"
    : isUnpaid && !(paidOn && isTaxPaidInPart(first!))
      ? "Non ancora"
      : on
        ? `${isUnpaid ? "In parte il " : isLate ? "Scaduto il " : ""}${on}${isPast ? ", già passato" : ""}`
        : "Senza una data";
  return rows.length === 1
    ? [onDay(said, rowLine(first!, context))]
    : [
        `${said}. ${whole === ofWhole && advance ? "Prima l'acconto, che ne fa parte. " : ""}${read}: ${figureText(whole, query)}.`,
        ...listOf(rows, (row) => rowLine(row, context)),
      ];
};

/** The first that has something to say is told. */
const ways: readonly Way[] = [
  fieldLines,
  explained,
  refusedWithoutReason,
  verdict,
  lastOfThem,
  besideUnknown,
  beside,
  means,
  dates,
  ranking,
  punctual,
  byGroup,
  lastBill,
  highest,
  total,
];

export function bodyOf(found: Found, read: string, context: AiContext): string[] {
  for (const way of ways) {
    const lines = way(found, read, context);
    if (lines) return lines;
  }
  return [];
}
