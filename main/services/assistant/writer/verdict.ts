import { addDaysIso, todayUtc } from "../../../../shared/dates";
import { descending } from "../../../../shared/lists";
import { counted } from "../../../../shared/text";
import type { AiContext } from "../context";
import { type Found, isForgotten, isNothing } from "../executor/found";
import type { Query, Row } from "../query";
import { formatIsoDate } from "../text";
import { figureText, isOfMoney } from "./figures";
import { whatWasRead } from "./labels";
import { listOf, rowLine } from "./rows";
import { asksForDelay, isOfNewest, isOpen, isPaid, toBeBilled, toldIn, toPay } from "./states";

// Yes or no, and the rows that say so.

/** What is next to a time that has nothing. */
export function nextTo({ query, nearest = [] }: Found, context: AiContext): string[] {
  if (nearest.length === 0) return [];
  const sum = nearest.length > 1 && isOfMoney(query) ? `${figureText(nearest, query)}: ` : "";
  const lines = nearest.slice(0, 5).map((row) => rowLine(row, context));
  return [`${query.time ? "Il più vicino" : "L'ultimo documento"}: ${sum}${lines.join("; ")}.`];
}

/** "Siamo in ritardo?" and "siamo in regola?" ask the same: yes or no would answer only one of them. */
export function yesOrNo({ holds, query, apart, coming, rows }: Found): string {
  if (asksForDelay(query)) return holds ? "Ci sono ritardi. " : noDelay(apart);
  if (["open", "sent", "paid"].includes(query.state ?? "") && query.ask !== "whether" && !holds) return "Nulla. ";
  // "Ha pagato tutto?" What isn't due yet is still open.
  // "Quindi non devo pagare niente?" A bare yes would say so.
  const isOfAnything = query.state === "open" && !query.only && query.rows.every((one) => toPay.has(one));
  // "Li devo versare adesso?" What is due in months is no yes, unless that time is asked for; a supplier's bill is to be
  // paid all the same.
  const soon = addDaysIso(todayUtc(), 31);
  const isFar =
    query.state === "open" &&
    !query.time &&
    rows.length > 0 &&
    rows.every((row) => row.rows === "taxes" && (row.dueDate ?? "") > soon);
  const yes = isFar ? "Adesso no. " : isOfAnything ? "Sì, qualcosa da pagare c'è. " : "Sì. ";
  return holds ? (coming?.rows === "sales" ? "Finora si. " : yes) : "No. ";
}

/** "È pagata?", "è da pagare?", "è in pari?" Yes and no would each be wrong for one of them. */
function paidOrNot({ query, rows, coming }: Found): string | undefined {
  const { state, ask, only, first } = query;
  const isOfSome = state === "paid" || (state === "open" && (only ?? first) !== undefined);
  const isOfTrade = rows.every((row) => toBeBilled.has(row.rows) && (isPaid(row) || isOpen(row)));
  if (ask !== "whether" || !isOfSome || !isOfTrade || rows.length === 0) return undefined;
  const isOfOne = rows.length === 1;
  const open = rows.filter(isOpen);
  if (open.length === 0) return coming ? "Finora tutto pagato. " : isOfOne ? "Già pagata. " : "Tutto pagato. ";
  if (rows.every(({ states }) => states.includes("inPart"))) return "Pagata solo in parte. ";
  const isLate = open.some(({ states }) => states.includes("late"));
  return isOfOne
    ? `Non ancora pagata${isLate ? "" : ", ma non è scaduta"}. `
    : `Non tutto pagato${isLate ? "" : ", ma niente è scaduto"}. `;
}

/** Of what is overdue without an amount nobody knows whether it was paid. Fixed contributions are owed in any case. */
function noDelay(apart: readonly Row[]): string {
  const unknown = apart.filter(isForgotten);
  const [owed] = unknown.filter(({ kind }) => kind.includes("inps")).sort(descending(({ dueDate = "" }) => dueDate));
  if (owed) return `Non risulta versata: ${owed.title}, scaduta il ${formatIsoDate(owed.dueDate!)}. `;
  return unknown.length > 0 ? "Nessun ritardo tra i versamenti di importo noto. " : "Nessun ritardo. ";
}

function isAwaited({ states }: Row): boolean {
  return states.includes("missing");
}

/** What decides it is told at once. */
export function verdict(found: Found, asked: string, context: AiContext): string[] | undefined {
  const { rows, holds } = found;
  if (holds === undefined) return undefined;
  // "Mi ha dato qualcosa?", "mi deve qualcosa?" He has paid it all.
  const isAllPaid = ["inPart", "open"].includes(found.query.state ?? "") && rows.length > 0 && rows.every(isPaid);
  const query: Query = isAllPaid ? { ...found.query, state: "paid" } : found.query;
  const label = isAllPaid ? whatWasRead(query, context) : asked;
  const isOfMoneyOwed = query.state !== "posted" && query.state !== "sent";
  const isOwed = isOfMoneyOwed && rows.some(isOpen);
  // What isn't late is not told under that name.
  const isOther =
    !holds &&
    (asksForDelay(query) ||
      query.state === "sent" ||
      (isOwed && ["paid", "inTime", "inPart", "done"].includes(query.state ?? "")));
  const read = isOther ? whatWasRead({ ...query, state: isOwed ? "open" : undefined }, context) : label;
  // "Perche non ha pagato?" is asked of what is open, however the question says it.
  const isAsSaid = isOwed || query.state === "refused" || (query.state === "sent" && !holds);
  // Of a tax that nobody owed "yes, paid" would be untrue.
  if (rows.every(isNothing)) {
    const lines = rows.map((row) => rowLine(row, context));
    const isAhead = rows.every(({ dueDate = "" }) => dueDate > todayUtc());
    return [
      `${isAhead ? "Non c'è ancora" : "Non c'era"} nulla da versare. ${lines.join("; ")}.`,
      ...nextTo(found, context),
    ];
  }
  // "Ha fatto il bonifico?" A first instalment is no "no".
  const [paidDues] = rows.flatMap(({ duesPaid }) => duesPaid || []);
  const ofInvoice = paidDues === 1 ? "Solo la prima rata. " : `Solo le prime ${paidDues} rate. `;
  const ofDues = rows.length === 1 ? ofInvoice : "Solo in parte. ";
  const ofPart = query.state === "paid" && !holds && paidDues ? ofDues : paidOrNot(found);
  const answer = found.wasInTime && !holds ? "Finora sempre in tempo, ora no. " : (ofPart ?? yesOrNo(found));
  const said = query.ask === "why" ? (isAsSaid ? "" : "Non risulta così. ") : answer;
  if (rows.length === 1) return [`${said}${rowLine(rows[0]!, context)}${inTimeText(rows[0]!, query)}.`];
  // "È arrivato qualche documento?", "sono arrivati i documenti?"
  const arrived = query.state === "done" ? rows.filter((row) => row.rows === "requests" && !isAwaited(row)) : [];
  if (arrived.length > 0 && !holds) {
    const inOrder = [...arrived, ...rows.filter(isAwaited)];
    return [`${asked}: ${arrived.length} su ${rows.length}.`, ...listOf(inOrder, (row) => rowLine(row, context))];
  }
  // What was paid late is no part of what is left.
  const left = isOwed && !query.rows.includes("money") ? rows.filter(isOpen) : rows;
  const figure = figureText(left, { ...query, state: isOwed ? "open" : query.state });
  if (query.ask === "amount" && isOwed) {
    return [
      `${read}: ${isOfMoney(query) ? "nulla per intero" : "ancora nessuna"}, restano ${figure}.`,
      ...listOf(rows, (row) => rowLine(row, context)),
    ];
  }
  return [
    `${said}${delaysText(found)}${read}: ${isOwed && !query.rows.includes("money") ? "restano " : ""}${figure}.`,
    ...listOf(rows, (row) => rowLine(row, context)),
  ];
}

/** Whoever asks whether it was late hears both days. */
function inTimeText({ paidDate, dueDate }: Row, query: Query): string {
  const isAsked = asksForDelay(query) || query.state === "inTime";
  return isAsked && paidDate && dueDate && paidDate <= dueDate
    ? `, entro la scadenza del ${formatIsoDate(dueDate)}`
    : "";
}

/** "Fatture pagate in ritardo", "i clienti pagano puntuali?" What was paid late is told from what is still open. */
export function delaysText({ query, rows, holds }: Found): string {
  const open = rows.filter(isOpen);
  const paid = rows.length - open.length;
  const areLate = query.state === "inTime" ? holds === false : query.state === "delayed" && holds !== false;
  const isOfTrade = query.rows.every((kind) => toBeBilled.has(kind));
  if (!areLate || !isOfTrade || open.length === 0 || paid === 0) return "";
  const verb = query.rows.join() === "sales" ? "incassat" : "pagat";
  const late = counted(paid, `${verb}a`, `${verb}e`);
  return `${late} in ritardo, ${counted(open.length, "ancora aperta", "ancora aperte")}. `;
}

/** Perhaps it is only a draft. */
export function lastOfThem(found: Found, read: string, context: AiContext): string[] | undefined {
  if (!isOfNewest(found)) return undefined;
  const [last, ...others] = toldIn(found);
  // "È arrivata la bolletta?" Whether the last one is the one that is meant, its day tells.
  const isOfLast = last!.rows === "purchases" && !found.query.time;
  const whether = found.apart.includes(last!) ? "Non ancora. " : isOfLast ? "" : "Sì. ";
  const answer = `${whether}${others.length > 0 && whether !== "Non ancora. " ? "L'ultima: " : ""}`;
  const total = [`${read}: ${figureText(found.rows, found.query)}.`, ...listOf(others, (row) => rowLine(row, context))];
  return [`${answer}${rowLine(last!, context)}.`, ...(others.length > 0 ? total : [])];
}
