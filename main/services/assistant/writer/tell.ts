import type { AiAction } from "../../../../shared/contracts";
import { addDaysIso, daysBetween, latest, monthLabel, monthsAfter, todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { ascending, descending, groupBy } from "../../../../shared/lists";
import { agree, exceeds, roundMoney, sumMoney } from "../../../../shared/money";
import { counted } from "../../../../shared/text";
import type { AiContext } from "../context";
import { isWithin } from "../executor/matching";
import {
  type Found,
  type Group,
  isByDueDay,
  isForgotten,
  isNothing,
  isOfSomebody,
  isOfThoseAway,
  longAway,
} from "../executor/run";
import { asksForDocuments, asksForRest, countOf, daysOf, sumOf, withoutNotes } from "../executor/worth";
import { yearResult } from "../figures";
import { type Place, places } from "../knowledge/places";
import {
  type Kind,
  type Named,
  type Period,
  type Query,
  type Row,
  type RowField,
  type RowKind,
  type RowState,
  times,
} from "../query";
import { hasModule } from "../roles";
import { formatIsoDate } from "../text";
import { countFirst, countText, figureText, isOfMoney, isUnknown } from "./figures";
import { companyName, duties, groupName, listed, periodLabel, whatWasRead } from "./labels";
import {
  differenceText,
  lastChange,
  priceText,
  type Regular,
  regularOf,
  rhythmText,
  type SameBills,
  sameBills,
  steadyChange,
  yearly,
} from "./price";
import { registerLines } from "./registers";
import { listOf, refusalOf, rowLine } from "./rows";
import { stampDutyIn } from "./stamp-duty";
import { vatAdvanceWays } from "./vat-advance";

// Words what was found. The first line says what was read, then the figure.

export interface Told {
  text: string;
  /** Whom and what it names, in that order: the next question may go on from it. */
  named: Named;
  actions: AiAction[];
  /** There was nothing to be told, or it comes to nothing. */
  isEmpty?: boolean;
}

const fewDues = 6;

export function tell(found: Found, context: AiContext): Told {
  const { query, rows, closed, before } = found;
  const isOfDays = query.per && times.has(query.per) && isByDueDay(query) && !query.time;
  const read = `${whatWasRead(query, context)}${isOfDays ? ", per scadenza" : ""}`;
  if (closed.length === query.rows.length) {
    const text = `${read}: con il tuo ruolo non vedi questa parte. Chiedi a chi tiene la contabilità o allo studio.`;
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
  // "Scadenze di ottobre?" What falls due then comes first, unless the list is so long that nobody would see what is overdue.
  const isOverdue = found.arrears.length > 0 || coming?.states.includes("late");
  const isOfTime = query.time?.by === "due" && (others.length <= fewDues || !isOverdue);
  const lines = [first, ...(isOfTime ? [...others, ...beside] : [...beside, ...others]), ...remarks(found, context)];
  return {
    text: lines.join("\n"),
    // "Ha pagato?" - "quando scade?" is asked of what comes next.
    named: {
      ...namedIn(
        found.query.per
          ? found.groups.flatMap((group) => group.rows)
          : found.coming?.rows === "sales"
            ? [found.coming]
            : toldIn(found),
      ),
      ...(query.per === "month" && query.first && { month: found.groups.slice(0, 5).map(({ key }) => key) }),
    },
    actions: actionsOf(found, context),
    // "No, da versare entro il 28" says something, though nothing was paid; so does a month whose VAT came to nothing.
    isEmpty:
      rows.every(isForgotten) ||
      (found.holds === undefined &&
        query.ask !== "when" &&
        isOfMoney(query) &&
        sumOf(rows, query) === 0 &&
        !(query.time?.by === "taxPeriod" && rows.some(isNothing)) &&
        !(asksForRest(query) && rows.some(isUnknown))),
  };
}

function asksForDelay({ state }: Query): boolean {
  return state === "late" || state === "delayed";
}

const toPay: ReadonlySet<RowKind> = new Set(["purchases", "taxes"]);

/** "Siamo in ritardo?" and "siamo in regola?" ask the same: yes or no would answer only one of them. */
function yesOrNo({ holds, query, apart, coming, rows }: Found): string {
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

const isPaid = ({ states }: Row) => states.includes("paid");
const isOpen = ({ states }: Row) => states.includes("open");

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

const toBeBilled: ReadonlySet<RowKind> = new Set(["sales", "purchases"]);

/** Of what is overdue without an amount nobody knows whether it was paid. Fixed contributions are owed in any case. */
function noDelay(apart: readonly Row[]): string {
  const unknown = apart.filter(isForgotten);
  const [owed] = unknown.filter(({ kind }) => kind.includes("inps")).sort(descending(({ dueDate = "" }) => dueDate));
  if (owed) return `Non risulta versata: ${owed.title}, scaduta il ${formatIsoDate(owed.dueDate!)}. `;
  return unknown.length > 0 ? "Nessun ritardo tra i versamenti di importo noto. " : "Nessun ritardo. ";
}

const unfollowed: ReadonlySet<Kind> = new Set(["tributi_locali", "inps", "inail", "irpef", "ires", "irap"]);

/** What is next to a time that has nothing. */
function nextTo({ query, nearest = [] }: Found, context: AiContext): string[] {
  if (nearest.length === 0) return [];
  const sum = nearest.length > 1 && isOfMoney(query) ? `${figureText(nearest, query)}: ` : "";
  const lines = nearest.slice(0, 5).map((row) => rowLine(row, context));
  return [`${query.time ? "Il più vicino" : "L'ultimo documento"}: ${sum}${lines.join("; ")}.`];
}

/** Drafts and what wasn't sent or was refused. */
function unissuedIn({ apart }: Found): Row[] {
  return apart.filter(({ rows }) => rows !== "taxes" && rows !== "work");
}

/** With drafts and what wasn't sent, the newest first. */
function withUnissued(found: Found): Row[] {
  return [...unissuedIn(found), ...found.rows].sort(descending(({ date = "" }) => date));
}

/** "Gli ho già fatto la fattura?" */
function isOfNewest({ query, holds }: Found): boolean {
  const { ask, state, rows, only } = query;
  const isOfTrade = rows.every((kind) => kind === "sales" || kind === "purchases");
  const isNamed = (only?.party ?? only?.document ?? only?.matter) !== undefined;
  return holds === undefined && ask === "whether" && !state && isOfTrade && isNamed;
}

/** The rows in the order in which they are told: the newest may be one that hasn't been sent. */
function toldIn(found: Found): Row[] {
  const { ask, first } = found.query;
  const isOfNumber = first?.which === "last" && ask.includes("number") && Array.isArray(ask);
  return isOfNumber || isOfNewest(found) ? withUnissued(found) : found.rows;
}

/** Perhaps it is only a draft. */
function lastOfThem(found: Found, read: string, context: AiContext): string[] {
  const [last, ...others] = toldIn(found);
  // "È arrivata la bolletta?" Whether the last one is the one that is meant, its day tells.
  const isOfLast = last!.rows === "purchases" && !found.query.time;
  const whether = found.apart.includes(last!) ? "Non ancora. " : isOfLast ? "" : "Sì. ";
  const answer = `${whether}${others.length > 0 && whether !== "Non ancora. " ? "L'ultima: " : ""}`;
  const total = [`${read}: ${figureText(found.rows, found.query)}.`, ...listOf(others, (row) => rowLine(row, context))];
  return [`${answer}${rowLine(last!, context)}.`, ...(others.length > 0 ? total : [])];
}

function isOfNamed({ query: { only } }: Found): boolean {
  return (only?.party ?? only?.document) !== undefined;
}

function nothing(found: Found, read: string, context: AiContext): string[] {
  const { query, holds, nearest } = found;
  // Of a tax that nobody follows here "0,00" would say that there is nothing to pay.
  const isAhead = query.rows.includes("taxes") && query.time?.periods.every(({ from }) => from > todayUtc());
  const isFollowed =
    !isAhead && (query.only?.kind?.every((kind) => !unfollowed.has(kind) && !duties.has(kind)) ?? true);
  const isKnown = !found.apart.some(isForgotten);
  const isZero = isKnown && isOfMoney(query) && !Array.isArray(query.ask) && !query.only?.matter && isFollowed;
  const where = nearest && query.time ? " in questo periodo" : isZero ? "" : " nei tuoi dati";
  const isOfThem = query.per === "party" || query.per === "company";
  const none = isOfThem ? "nessuno, " : isZero ? `${formatEuro(0)}, ` : "";
  // "La fattura di Rossi com'è finita?" It was refused.
  const [other] = isOfNamed(found) ? unissuedIn(found) : [];
  if (other && !query.state) return [`${rowLine(other, context)}.`];
  // "Mesi in perdita?"
  const isOfBound = query.per !== undefined && (query.atLeast ?? query.atMost) !== undefined;
  const nobody = times.has(query.per) ? "nessun periodo" : "nessuno";
  const said = isOfBound ? nobody : `${none}non risulta nulla${where}`;
  const verdict = holds === undefined ? "" : query.ask === "why" ? "Non risulta così. " : yesOrNo(found);
  return [`${verdict}${read}: ${said}.`, ...nextTo(found, context)];
}

const whereReasonIs =
  "Il motivo non è registrato qui: è scritto nella ricevuta di scarto dello SDI, arrivata per PEC o sul portale Fatture e Corrispettivi.";

function bodyOf(found: Found, read: string, context: AiContext): string[] {
  const { query, groups, before, holds } = found;
  const { ask, first } = query;
  if (Array.isArray(ask)) return fieldLines(found, ask, read, context);
  // "Come mai cosi tanta IVA?"
  const explained = ask === "why" ? found.rows.filter(({ rows, reason }) => rows === "taxes" && reason) : [];
  // A month to come, of which no amount is known, has nothing to explain.
  const isExplained = found.rows.every((row) => explained.includes(row) || isUnknown(row));
  if (explained.length > 0 && isExplained && explained.length < 4) {
    return explained.flatMap((row) => [`${row.title}: ${row.reason}.`, `- ${rowLine(row, context)}`]);
  }
  // "Perché è stata scartata?"
  if (ask === "why" && query.state === "refused" && holds && !found.rows.some(refusalOf))
    return [whereReasonIs, ...listOf(found.rows, (row) => rowLine(row, context))];
  if (holds !== undefined) return verdict(found, read, context);
  if (isOfNewest(found)) return lastOfThem(found, read, context);
  if (found.unknownBefore) return besideUnknown(found, read, context);
  if (before) return query.per ? changesOf(found, read, context) : comparison(found, read);
  if (ask === "average")
    return [average(found, read), ...(query.per === "day" || query.per === "week" ? [] : groupLines(found, context))];
  if (ask === "when") return dates(found, read, context);
  if (query.per && first && groups.length > 0) return ranking(found, read, context);
  const isOfThem = query.per === "party" || query.per === "company";
  const number =
    isOfThem && !asksForDocuments(query) ? countOfThem(found) : isOfMoney(query) ? countText(found.rows, query) : "";
  const figure = figureText(found.rows, query);
  const isCounted = ask === "number" && query.value !== "withheld" && number !== "" && !figure.startsWith(number);
  // "Quanto pago di affitto?"
  const price = priceOf(found);
  const amount = `${isCounted ? `${number}, ${figure.replace(` (${number})`, "")}` : figure}${restOfOne(found)}`;
  // A single bill of this year is the price.
  const sum =
    price && found.rows.length === 1 && ask === "amount" ? price : price ? `${price}. In tutto ${amount}` : amount;
  const total = `${read}: ${sum}.${ofLastYear(found)}`;
  // "Chi paga puntuale?" isn't asked for an amount.
  if (query.per && query.state === "inTime") return [`${read}: ${number}.`, ...groupLines(found, context)];
  if (query.per) return [total, ...groupLines(found, context), ...differenceOfTwo(found)];
  // "Quant'è la bolletta della luce?" is asked of the last one, what they come to stands below.
  const [last, ...earlier] = rowsOfBill(found);
  if (last) return [`${rowLine(last, context)}.`, total, ...listOf(earlier, (row) => rowLine(row, context))];
  // "Qual e la fattura piu alta?" is answered by that one.
  if (first?.of === "amount" && found.rows.length > 1) {
    return [
      `${rowLine(found.rows[0]!, context)}.`,
      `${read}:`,
      ...listOf(found.rows, (row) => rowLine(row, context), first.count ?? 5),
    ];
  }
  const isResult = query.rows.every((kind) => kind === "result");
  // "Di quanto e in ritardo?"
  const delays = first?.of === "days" ? found.rows.map(daysOf).filter((days) => days > 0) : [];
  const said = delays.length > 1 ? "fino a" : "di";
  const delay = delays.length > 0 ? `In ritardo ${said} ${counted(Math.max(...delays), "giorno", "giorni")}. ` : "";
  const isShort = found.rows.length <= 40 && query.value !== "credit" && !isResult;
  // Of what is to be paid until the end of the year nothing is left out.
  const most = query.time?.by === "due" ? 20 : 10;
  const rows = isShort ? listOf(found.rows, (row) => rowLine(row, context), most) : [];
  return [delay + delaysText(found) + total, ...timesOf(found), ...rows];
}

/** "Fatture pagate in ritardo", "i clienti pagano puntuali?" What was paid late is told from what is still open. */
function delaysText({ query, rows, holds }: Found): string {
  const open = rows.filter(isOpen);
  const paid = rows.length - open.length;
  const areLate = query.state === "inTime" ? holds === false : query.state === "delayed" && holds !== false;
  const isOfTrade = query.rows.every((kind) => toBeBilled.has(kind));
  if (!areLate || !isOfTrade || open.length === 0 || paid === 0) return "";
  const verb = query.rows.join() === "sales" ? "incassat" : "pagat";
  const late = counted(paid, `${verb}a`, `${verb}e`);
  return `${late} in ritardo, ${counted(open.length, "ancora aperta", "ancora aperte")}. `;
}

function rowsOfBill({ query, rows, isOfLastBill }: Found): readonly Row[] {
  const { ask, state, value, first } = query;
  const isOfBills = query.rows.join() === "purchases" && ask === "amount" && !state && !value && !first;
  return isOfLastBill && isOfBills && rows.length > 1 ? rows : [];
}

/** "Rossi o Bianchi?" - "di quanto?" */
function differenceOfTwo({ query, groups }: Found): string[] {
  const { only, per, rows } = query;
  const isNamed = (per === "party" && only?.party) || (per === "account" && only?.things);
  const [one, other, ...others] = groups;
  if (!isNamed || !other || others.length > 0 || !isOfMoney(query) || agree(one!.amount, other.amount)) return [];
  const hasVat = groups.some((group) => group.rows.some(({ net, total }) => exceeds(total, net)));
  const isNet = hasVat && !asksForRest(query) && rows.every((kind) => toBeBilled.has(kind));
  return [`Differenza: ${formatEuro(Math.abs(roundMoney(one!.amount - other.amount)))}${isNet ? " senza IVA" : ""}.`];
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

const dated = new Set<Row["rows"]>(["sales", "purchases", "collections", "payments"]);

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

/** "Quanti clienti hanno fatture scadute?" */
function countOfThem({ query, groups }: Found): string {
  if (query.per === "company") return counted(groups.length, "azienda", "aziende");
  const areSuppliers = query.rows.every((rows) => rows === "purchases" || rows === "payments");
  return areSuppliers ? counted(groups.length, "fornitore", "fornitori") : counted(groups.length, "cliente", "clienti");
}

// Forms

const fieldNames: Record<RowField, string> = {
  pec: "PEC",
  email: "email",
  phone: "telefono",
  address: "indirizzo",
  vatNumber: "partita IVA",
  taxCode: "codice fiscale",
  sdiCode: "codice destinatario",
  iban: "IBAN",
  ateco: "codice ATECO",
  regime: "regime",
  vatRhythm: "IVA",
  account: "conto",
  party: "intestata a",
  number: "numero",
  purpose: "per",
  date: "data",
  dueDate: "scadenza",
};

function fieldOf({ fields, date, dueDate, dues }: Row, field: RowField): string | undefined {
  if (field === "date") return date && formatIsoDate(date);
  if (field !== "dueDate") return fields?.[field];
  return dues ? listed(dues.map((due) => formatIsoDate(due.dueDate!))) : dueDate && formatIsoDate(dueDate);
}

/** A supplier's invoice is his, a customer's is made out to him. */
function nameOfField({ rows }: Row, field: RowField): string {
  return field === "party" && (rows === "purchases" || rows === "payments") ? "di" : fieldNames[field];
}

/** Rows that say the same are told once. */
function fieldLines(found: Found, fields: RowField[], read: string, context: AiContext): string[] {
  const { rows: all, query } = found;
  // "Di chi è la più alta?"
  const rows = query.first ? toldIn(found).slice(0, 1) : all;
  // Whoever wants to ring somebody can write to him.
  const instead = (row: Row, field: RowField) =>
    field === "phone" && row.fields?.email && !fields.includes("email")
      ? `non indicato, email ${row.fields.email}`
      : /^(?:pec|email|vatNumber)$/.test(field)
        ? "non indicata"
        : "non indicato";
  const told = (row: Row) =>
    fields.map((field) => `${nameOfField(row, field)} ${fieldOf(row, field) || instead(row, field)}`).join(", ");
  if (
    (fields.includes("account") || fields.includes("purpose")) &&
    rows.length > 1 &&
    query.rows.some((kind) => kind !== "parties")
  ) {
    const counts = new Map<string, number>();
    for (const row of rows) counts.set(told(row), (counts.get(told(row)) ?? 0) + 1);
    const ranked = [...counts].sort(([, one], [, other]) => other - one);
    // "Cosa ho venduto a Rossi?" A few things are all named at once.
    const areFew = fields.join() === "purpose" && ranked.length <= fewest;
    return [
      `${read}: ${areFew ? listed(ranked.map(([text]) => text)) : ranked[0]![0]}.`,
      ...(ranked.length > 1 ? listOf(ranked, ([text, count]) => `${text} (${count})`) : []),
    ];
  }
  // Its number stands in what an invoice is called.
  if (fields.includes("number")) {
    const [last, ...others] = toldIn(found);
    return [`${rowLine(last!, context)}.`, ...listOf(others, (row) => rowLine(row, context), 5)];
  }
  const line = (row: Row) => `${row.title}: ${told(row)}`;
  // "Importo e scadenza della 5?" Whatever else is asked of a document stands in its line.
  const besides = { title: "", ...(fields.includes("party") && { partyName: undefined }) };
  const [one, ...others] = rows;
  if (one && others.length === 0)
    return [`${line(one)}.${dated.has(one.rows) ? ` ${rowLine({ ...one, ...besides }, context)}.` : ""}`];
  const owner = (row: Row) =>
    context.companyCount > 1 && row.rows !== "companies" ? `${companyName(row.companyId, context)}, ` : "";
  return [`${read}:`, ...listOf(rows, (row) => owner(row) + line(row), 30)];
}

function isAwaited({ states }: Row): boolean {
  return states.includes("missing");
}

/** What decides it is told at once. */
function verdict(found: Found, asked: string, context: AiContext): string[] {
  const { rows, holds } = found;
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

/** "Sto andando meglio?" Of a time before all books nobody knows anything. */
function besideUnknown(found: Found, read: string, context: AiContext): string[] {
  const { time, later } = found.unknownBefore!;
  const none = `Del periodo ${periodLabel(time)} non c'è nulla nei dati.`;
  const own = `${read}: ${figureText(found.rows, found.query)}.`;
  if (!later?.before || later.rows.length === 0) return [own, none];
  const label = whatWasRead(later.query, context);
  return later.query.per
    ? [...changesOf(later, label, context), none]
    : [own, `Un anno dopo: ${comparison(later, label)[0]}`, none];
}

const knownMonths = ", solo i mesi che ci sono in entrambi";

function comparison({ query, rows, before, bills = [], ofKnownMonths }: Found, read: string): string[] {
  // "Pagano piu tardi dell'anno scorso?" Days don't add up to anything.
  if (query.value === "days") {
    const { rows: earlier, query: then } = before!.whole;
    return [
      `${read}: ${figureText(rows, query)}.`,
      `Nel periodo ${periodLabel(then.time!.periods[0]!)}: ${figureText(earlier, query)}.`,
    ];
  }
  const { whole, sameDays } = before!;
  const all = `${read}: ${figureText(rows, query)}.`;
  const label = periodLabel(whole.query.time!.periods[0]!);
  const regular = regularOf(bills);
  const isGuess = query.against && "time" in query.against && query.against.isGuess;
  // "L'affitto e aumentato?" is asked of what it costs each time.
  const steady = regular && steadyChange(regular, !isGuess);
  if (steady) return [`${steady}.`, all];
  const isBought = rows.every(({ rows: kind }) => kind !== "sales");
  // "L'ultima bolletta è piu cara?" is asked of no time.
  const [period] = query.time?.periods ?? [];
  const same = regular && isBought && period ? sameBills(regular, period) : undefined;
  const last = regular && isBought && (same || !period) ? lastChange(regular) : undefined;
  if (last) {
    const isSum = same && same.times > 1 && period!.to >= todayUtc();
    const total = isSum ? `${differenceText(same.now, same.before)} ${sumsOf(same)}. ${all}` : all;
    return [
      ...(isSum && !isGuess ? [total, `${last}.`] : [`${last}.`, total]),
      `Nel periodo ${label}: ${figureText(whole.rows, query)}.`,
    ];
  }
  const [now, then] = [sumOf(ofKnownMonths ?? rows, query), sumOf((sameDays ?? whole).rows, query)];
  const inMonths = ofKnownMonths ? `${knownMonths} (${formatEuro(now)} contro ${formatEuro(then)})` : "";
  return [
    `${differenceText(now, then)}${sameDays ? " allo stesso giorno" : ""}${inMonths}. ${all}`,
    `Nel periodo ${label}: ${figureText(whole.rows, query)}${sameDays ? `, di cui ${formatEuro(then)} fino allo stesso giorno` : ""}.`,
  ];
}

function sumsOf({ now, before, times }: SameBills): string {
  return `nelle stesse ${times} volte dell'anno prima (${formatEuro(now)} contro ${formatEuro(before)})`;
}

/** "Quanto pago di affitto?", "Fastweb ogni quanto arriva?" */
function priceOf({ bills = [] }: Found): string | undefined {
  const regular = regularOf(bills);
  return regular?.price && isUsual(regular) ? eachTime(regular) : undefined;
}

/** "1.200,00 € a trimestre da luglio 2026, prima 1.140,00 €". */
function eachTime(regular: Regular, isDated = regular.before !== undefined): string {
  const { price, before } = regular;
  const since = isDated ? ` da ${monthLabel(price!.since)}` : "";
  return `${priceText(price!)} ${rhythmText(regular)}${since}${before ? `, prima ${formatEuro(before.net)}` : ""}`;
}

/** What comes once a year is told by its year. */
function isUsual(regular: Regular): boolean {
  return regular.every < yearly && !isOver(regular);
}

function isOver({ every, bills }: Regular): boolean {
  return monthsAfter(bills.at(-1)!.date, every + 1) < todayUtc().slice(0, 7);
}

/** "Chi ha comprato meno dell'anno scorso?" */
function changesOf({ query, groups, before, ofKnownMonths }: Found, read: string, context: AiContext): string[] {
  const { whole, sameDays = whole } = before!;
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
  const isSo = first && exceeds(isOfLess ? -first.more : first.more, 0);
  const none = `${query.per === "account" ? "Niente" : "Nessuno"} in ${isOfLess ? "calo" : "aumento"}`;
  const months = ofKnownMonths ? knownMonths : "";
  return [`${isSo ? line(first) : none}.`, `${read}, contro ${label}${months}:`, ...listOf(changes, line)];
}

function average({ query, rows, groups, bills = rows }: Found, read: string): string {
  if (query.value === "days") return `${read}: ${figureText(rows, query)}.`;
  const counted_ = query.per ? groups.flatMap(({ rows: own }) => own) : rows;
  // A shop may enter its takings once a month: a day's mean is that of all days.
  const [period] = query.time?.periods ?? [];
  const last = [period?.to ?? "", todayUtc()].sort()[0]!;
  const length = { day: 1, week: 7 }[query.per as string];
  // A credit note makes the others smaller, and isn't one of them.
  const parts = query.per ? groups.length : withoutNotes(rows).length;
  const count = length && period?.from ? (daysBetween(period.from, last) + 1) / length : parts;
  const mean = roundMoney(sumOf(counted_, query) / Math.max(1, count));
  const withVat = roundMoney(sumMoney(counted_, ({ total }) => total) / Math.max(1, count));
  const ofPeople = { party: query.rows[0] === "purchases" ? "a fornitore" : "a cliente", company: "ad azienda" };
  const ofTimes = { month: "al mese", quarter: "a trimestre", week: "a settimana", day: "al giorno" };
  const unit =
    { ...ofTimes, ...ofPeople }[query.per as keyof typeof ofTimes | keyof typeof ofPeople] ??
    (withoutNotes(rows).every(({ kind }) => kind.includes("invoice")) ? "a fattura" : "l'uno");
  const vat = !asksForRest(query) && exceeds(withVat, mean) ? ` senza IVA, ${formatEuro(withVat)} con IVA` : "";
  const isOfSales = query.per === "month" && rows.length > 0 && rows.every((row) => row.rows === "sales");
  const billed = withoutNotes(rows);
  const areInvoices = billed.every(({ kind }) => kind.includes("invoice"));
  const [one, many] = areInvoices ? ["fattura", "fatture"] : ["documento", "documenti"];
  const number = String(Math.round((countOf(billed) / count) * 10) / 10).replace(".", ",");
  const documents = `${number} ${number === "1" ? one : many}`;
  // "Quante fatture faccio in media al mese?"
  const isCounted = isOfSales && asksForDocuments(query);
  const each = isOfSales && !isCounted ? ` (${documents})` : "";
  // Of a rent, or of wages, nobody pays the mean.
  const regular = length ? undefined : regularOf(bills);
  // What comes every quarter is paid for three months, whatever months the time has.
  if (query.per === "month" && regular?.price && regular.every > 1 && !isOver(regular)) {
    const ofMonth = (amount: number) => roundMoney(amount / regular.every);
    const { net, total } = regular.price;
    return `${priceText({ net: ofMonth(net), total: ofMonth(total) })} al mese. ${read}: ${eachTime(regular, true)}.`;
  }
  const now = regular?.price && !agree(regular.price.net, mean) ? `${eachTime(regular, true)}, ` : "";
  const amount = isCounted ? `${documents} ${unit}, ${formatEuro(mean)}` : `${formatEuro(mean)} ${unit}`;
  return `${read}: ${now}in media ${amount}${vat}${each}.`;
}

function dates({ query, rows: found }: Found, read: string, context: AiContext): string[] {
  // "Scadenze da qui a fine anno?" What is ahead comes first, what is overdue stands below.
  const today = todayUtc();
  const isOver = ({ dueDate = "" }: Row) => (dueDate < today ? 1 : 0);
  const isOfDue = query.time?.by === "due" && found.some((row) => !isOver(row));
  const rows = isOfDue ? found.toSorted(ascending(isOver, ({ dueDate = "" }) => dueDate)) : found;
  const [first] = rows;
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
  const hasMoved = first!.rows === "collections" || first!.rows === "payments";
  const isDue = (asksForRest(query) && !hasMoved) || first!.rows === "taxes";
  const isToSend = query.state === "unsent";
  const usual = (query.state === "paid" && first!.paidDate) || (isDue ? first!.dueDate : first!.date);
  const day = isToSend ? first!.sendBy : usual || first!.dueDate;
  const isLate = isDue && day !== undefined && day < today && first!.states.includes("open");
  const isPast = isToSend && day !== undefined && day < today;
  const said = day
    ? `${isLate ? "Scaduto il " : ""}${formatIsoDate(day)}${isPast ? ", già passato" : ""}`
    : "Senza una data";
  return rows.length === 1
    ? [`${said}: ${rowLine(first!, context)}.`]
    : [`${said}. ${read}: ${figureText(rows, query)}.`, ...listOf(rows, (row) => rowLine(row, context))];
}

/** A few things to do, or papers that are missing, are named. */
const fewest = 3;

function groupFigure({ rows, days }: Group, query: Query, context: AiContext): string {
  // "Quante fatture al mese?" Of customers it may be asked how many they are.
  const isOfNumber = asksForDocuments(query) || (query.ask === "number" && times.has(query.per));
  if (isOfNumber && isOfMoney(query) && !query.value && query.first?.of !== "date") return countFirst(rows, query);
  if (!isOfMoney(query) && rows.length <= fewest)
    return rows
      .map((row) => (query.per === "party" ? { ...row, partyName: undefined } : row))
      .map((row) => rowLine(row, context, query.per === "company" || undefined))
      .join("; ");
  // "Il più vecchio da quanto è fermo?"
  const isOfDays = days > 0 && (query.first?.of === "days" || (query.first?.of === "date" && asksForRest(query)));
  const last = query.first?.of === "date" && !asksForRest(query) && latest(rows.map(({ date = "" }) => date));
  if (last) return `l'ultima volta il ${formatIsoDate(last)}, ${figureText(rows, query)}`;
  return `${isOfDays ? `${counted(days, "giorno", "giorni")} di ritardo, ` : ""}${figureText(rows, query)}`;
}

function ranking(found: Found, read: string, context: AiContext): string[] {
  const { query, groups } = found;
  const [best] = groups;
  const name = groupName(best!.key, query, best!.rows, context);
  const nobody = isOfThoseAway(query) && best!.days < longAway ? "Nessuno manca da più di sei mesi. " : "";
  const areThey = (query.per === "party" || query.per === "company") && !asksForDocuments(query);
  const number = query.ask === "number" && areThey && !nobody ? `${countOfThem(found)}. ` : "";
  return [
    `${nobody}${number}${name}: ${groupFigure(best!, query, context)}.`,
    ...differenceOfTwo(found),
    ...mostOf(best!, query),
    `${read}:`,
    ...groupLines(nobody ? { ...found, groups: groups.slice(0, fewest) } : found, context),
  ];
}

/** "Cosa mi è costato di più?" An account may be called "Costi generali": who was paid for what tells more. */
function mostOf({ rows }: Group, { per, first, rows: kinds }: Query): string[] {
  const isOfThings = per === "account" && first?.which === "most" && kinds.join() === "purchases";
  const net = (own: readonly Row[]) => sumMoney(own, (row) => row.net);
  const sellers = [...groupBy(isOfThings ? rows : [], ({ partyName }) => partyName)];
  const [[name, own] = []] = sellers.toSorted(descending(([, ofOne]) => net(ofOne)));
  const [largest] = own?.toSorted(descending((row) => row.net)) ?? [];
  const purpose = largest?.fields?.purpose;
  return name && own && purpose ? [`Soprattutto ${name}, ${formatEuro(net(own))}: ${purpose}.`] : [];
}

function groupLines({ query, groups }: Found, context: AiContext): string[] {
  const most = Math.max(12, query.first?.count ?? 0);
  const line = (group: Group) =>
    `${groupName(group.key, query, group.rows, context)}: ${groupFigure(group, query, context)}`;
  if (groups.length <= most) return listOf(groups, line, most);
  const last = groups.at(-1)!;
  return [...listOf(groups.slice(0, most), line, most), `- ... (${groups.length} in tutto)`, `- ${line(last)}`];
}

// Beside the answer

function most(rows: readonly Row[]): Row[] {
  return rows.toSorted(descending(({ left = 0 }) => left)).slice(0, 3);
}

function overdue({ query, arrears }: Found): string[] {
  if (arrears.length === 0) return [];
  const which = `${arrears.length > 3 ? "Tra questi" : "Sono"}: ${listed(most(arrears).map(({ title }) => title))}`;
  return [`Già scaduti da prima: ${figureText(arrears, { ...query, state: "late" })}. ${which}.`];
}

/** The balance has only what is posted, costs and revenues have all documents. */
function ofBalance({ query, rows }: Found, context: AiContext): string | undefined {
  const { rows: kinds, ask, only, time, per } = query;
  if (ask !== "amount" || only || per || kinds.some((kind) => kind !== "result")) return;
  const { balance } = context;
  const result = balance && yearResult(balance);
  if (result === undefined) return;
  const isOfYear = time?.periods.every(
    ({ from, to }) => `${from} ${to}` === `${balance!.year}-01-01 ${balance!.year}-12-31`,
  );
  if (!isOfYear || agree(result, sumOf(rows, query))) return;
  return `Il bilancio del ${balance!.year}, fatto dalla sola prima nota, chiude a ${formatEuro(result)}.`;
}

/** Of a firm's clients those are named whose VAT falls due in the time that is asked. */
const mostRunning = 8;

function remarks(found: Found, context: AiContext): string[] {
  const { query, closed, apart } = found;
  const { state, ask, value, per, first } = query;
  const running = apart.filter(
    ({ rows, left, credit, states }) =>
      rows === "taxes" && !states.includes("open") && (exceeds(left ?? 0, 0) || exceeds(credit ?? 0, 0)),
  );
  // Whose last invoice was refused hasn't stayed away.
  const isOfAway = isOfThoseAway(query);
  const away = found.groups.filter(({ days }) => days >= longAway).map(({ key }) => key);
  const isAway = ({ partyId = "" }: Row) => !isOfAway || away.includes(partyId);
  const unissued = unissuedIn(found)
    .filter(isAway)
    .slice(found.rows.length === 0 && isOfNamed(found) && !state ? 1 : 0);
  const unknown = [...new Set(apart.filter(isForgotten).map(({ title }) => title))];
  // "A chi ho fatto l'ultima fattura?" Perhaps it is one that hasn't been sent.
  const isOfLast = first?.which === "last" && !state;
  // "Chi ho sollecitato?" - nobody, but there is a draft.
  const isOfReminders = query.rows.join() === "reminders" && found.rows.length === 0;
  const isTotal =
    isOfLast || isOfAway || isOfReminders || ((ask === "amount" || ask === "number") && state !== "late" && !per);
  return [
    ofBalance(found, context),
    query.rows.includes("result") &&
      !hasModule(context, "bilancio") &&
      "Contano solo i documenti: quello che sta solo in prima nota, come gli stipendi, con il tuo ruolo non lo vedi.",
    running.length > 0 &&
      value !== "credit" &&
      value !== "lateCost" &&
      (context.companyCount === 1 || (query.time && running.length <= mostRunning)) &&
      `In più: ${running.map((row) => rowLine(row, context)).join("; ")}.`,
    query.rows.includes("taxes") &&
      state === "open" &&
      query.time?.by === "due" &&
      !query.only &&
      !value &&
      stampDutyIn(query.time.periods[0]!, context),
    state !== "paid" &&
      query.only?.matter?.includes("acconto") &&
      found.rows.some(({ restDue }) => restDue) &&
      vatAdvanceWays(context),
    value === "lateCost" &&
      found.rows.some(({ kind }) => kind.includes("inps")) &&
      "Quanto costa il ritardo sui contributi INPS non lo calcolo: valgono altre regole, chiedi al commercialista.",
    unknown.length > 0 &&
      `Da controllare, scaduti e senza un importo nei dati: ${listed(unknown.slice(0, 4))}${unknown.length > 4 ? " e altri" : ""}.`,
    isTotal && unissuedText(unissued, context),
    closed.length > 0 &&
      `Con il tuo ruolo non vedi: ${listed(closed.map((rows) => whatWasRead({ rows: [rows], ask: "amount" }, context)))}.`,
  ].filter((line): line is string => Boolean(line));
}

/** Drafts, and what was refused or hasn't been sent. */
export function unissuedText(rows: readonly Row[], context: AiContext): string | undefined {
  if (rows.length === 0) return undefined;
  const [shown, more] = [rows.slice(0, 3), rows.length - 3];
  const lines = shown.map((row) => rowLine(row, context)).join("; ");
  return `Non ${rows.length > 1 ? "contano" : "conta"} ancora: ${lines}${more > 0 ? `; e altri ${more}` : ""}.`;
}

/** What something waits for, the most urgent first. */
const waiting: readonly RowState[] = ["refused", "late", "draft", "unsent", "open"];
const isUnsent = ({ states }: Row) =>
  states.includes("unsent") && !states.includes("refused") && !states.includes("draft");

/** Whom and what some rows are about, the first of them, and what they wait for. */
export function namedIn(inOrder: readonly Row[]): Named {
  const first = <Value>(values: (Value | undefined)[]) =>
    [...new Set(values)].filter((one) => one !== undefined).slice(0, 5);
  // What was paid late is late no more.
  const unpaid = inOrder.filter(({ states }) => !states.includes("paid"));
  const periods = groupBy(inOrder, ({ taxPeriod: { from, to } = { from: "", to: "" } }) => `${from} ${to}`);
  const [period = " "] = periods.size === 1 ? periods.keys() : [];
  return {
    party: first(inOrder.map(({ partyId }) => partyId)),
    company: first(inOrder.map(({ companyId }) => companyId)),
    document: first(inOrder.map(({ documentId }) => documentId)),
    // Among others that are to be sent, one that was refused is only one of them.
    state: waiting
      .filter((state) => unpaid.some(({ states }) => states.includes(state)))
      .filter((state) => state !== "refused" || !unpaid.some(isUnsent))
      .slice(0, 1),
    ...(period !== " " && { period: period.split(" ") }),
  };
}

const placeOfRows: Partial<Record<Row["rows"], Place>> = {
  sales: places.fatture,
  purchases: places.fatture,
  taxes: places.iva,
  collections: places.cassa,
  payments: places.cassa,
  result: places.gestione,
  money: places.cassa,
  requests: places.lavoro,
  work: places.lavoro,
  parties: places.anagrafiche,
  journal: places["prima-nota"],
};

function actionsOf({ query, rows }: Found, { companyId }: AiContext): AiAction[] {
  const documents = [...new Set(rows.map(({ documentId }) => documentId))];
  const invoiceId = documents.length === 1 ? documents[0] : undefined;
  const owner = invoiceId ? rows[0]!.companyId : companyId;
  return query.rows.flatMap((kind) => {
    const isOfOpen = asksForRest(query) && (kind === "sales" || kind === "purchases") && !invoiceId;
    const isOfForms = kind === "taxes" && query.only?.kind?.includes("f24");
    const place = isOfOpen ? places.banca : isOfForms ? places.f24 : placeOfRows[kind];
    return place
      ? [
          {
            ...place,
            companyId: owner,
            tone: "primary" as const,
            ...(invoiceId && { invoiceId, label: "Apri la fattura" }),
          },
        ]
      : [];
  });
}
