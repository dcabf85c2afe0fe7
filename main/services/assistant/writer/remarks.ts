import { formatEuro } from "../../../../shared/format";
import { descending, groupBy } from "../../../../shared/lists";
import { agree, exceeds, sumMoney } from "../../../../shared/money";
import type { AiContext } from "../context";
import { isOnBoth, unmarkedIn } from "../executor/counting";
import { type Found, isForgotten } from "../executor/found";
import { groupsOf, isOfThoseAway, longAway } from "../executor/groups";
import { isLate, isRefund, sumOf } from "../executor/worth";
import { yearResult } from "../figures";
import type { Row } from "../query";
import { hasModule } from "../roles";
import { datedTitle, figureText } from "./figures";
import { companyName, listed, whatWasRead } from "./labels";
import { rowLine } from "./rows";
import { stampDutyIn } from "./stamp-duty";
import { isOfNamed, isOpen, unissuedIn } from "./states";
import { december, vatAdvanceWays } from "./vat-advance";

// Beside the answer.

export function most(rows: readonly Row[]): Row[] {
  return rows.toSorted(descending(({ left = 0 }) => left)).slice(0, 3);
}

export function overdue({ query, arrears }: Found): string[] {
  if (arrears.length === 0) return [];
  const which = `${arrears.length > 3 ? "Tra questi" : "Sono"}: ${listed(most(arrears).map(datedTitle))}`;
  return [`Già scaduti da prima: ${figureText(arrears, { ...query, state: "late", daysLate: undefined })}. ${which}.`];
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

type Remark = (found: Found, context: AiContext) => string | false | undefined;

/** Wages and whatever else stands in the journal alone. */
const documentsAlone: Remark = ({ query }, context) =>
  query.rows.includes("result") &&
  !hasModule(context, "bilancio") &&
  "Contano solo i documenti: quello che sta solo in prima nota, come gli stipendi, con il tuo ruolo non lo vedi.";

/** Of a firm's clients those are named whose VAT falls due in the time that is asked. */
const mostRunning = 8;

/** The VAT of a time that hasn't ended. */
const stillRunning: Remark = ({ query, apart }, context) => {
  const running = apart.filter(
    (row) => row.rows === "taxes" && !isOpen(row) && (exceeds(row.left ?? 0, 0) || exceeds(row.credit ?? 0, 0)),
  );
  const areFew = context.companyCount === 1 || (query.time && running.length <= mostRunning);
  const isOther = query.value === "credit" || query.value === "lateCost";
  return (
    running.length > 0 && !isOther && areFew && `In più: ${running.map((row) => rowLine(row, context)).join("; ")}.`
  );
};

/** "Quanto mi devono i clienti?" What one of them gets back is no part of what the others owe. */
const toGiveBack: Remark = ({ query: { state }, apart }, context) => {
  const notes = state === "open" ? apart.filter(isRefund).map((row) => rowLine(row, context)) : [];
  return notes.length > 0 && `A parte: ${notes.slice(0, 3).join("; ")}.`;
};

/** Who pays every three months isn't behind with one of them. */
const everyThreeMonths: Remark = ({ query: { state }, longer = [] }, context) => {
  const isOfRest = state === "open" || state === "late";
  // What still runs is told as such.
  const rows = longer.filter(({ states }) => (isOfRest ? states.includes("open") : states.length > 0));
  const [shown, more] = [rows.slice(0, mostRunning), rows.length - mostRunning];
  const lines = shown.map((row) => rowLine(row, context)).join("; ");
  return rows.length > 0 && `A parte, chi paga ogni tre mesi: ${lines}${more > 0 ? `; e altri ${more}` : ""}.`;
};

const stampDuty: Remark = ({ query: { rows, state, time, only, value } }, context) =>
  rows.includes("taxes") &&
  state === "open" &&
  time?.by === "due" &&
  !only &&
  !value &&
  stampDutyIn(time.periods[0]!, context);

const waysOfAdvance: Remark = ({ query, rows }, context) =>
  query.state !== "paid" &&
  query.only?.matter?.includes("acconto") &&
  rows.some(({ restDue, taxPeriod }) => restDue && taxPeriod?.to.startsWith(december())) &&
  vatAdvanceWays(context);

const lateContributions: Remark = ({ query, rows }) =>
  query.value === "lateCost" &&
  rows.some(({ kind }) => kind.includes("inps")) &&
  "Quanto costa il ritardo sui contributi INPS non lo calcolo: valgono altre regole, chiedi al commercialista.";

/** Whoever asks what is to be paid hears of these, too, whatever time he says; not who asks for the advance of November. */
const withoutAmount: Remark = ({ query: { only }, apart, forgotten = [] }, context) =>
  unknownText([...new Set([...apart, ...(only?.matter ? [] : forgotten)])], context);

export function unknownText(apart: readonly Row[], context: AiContext): string | false {
  return newestOf(apart.filter(isForgotten), "versata, importo non noto", "versate, importo non noto", context);
}

/** "Quante rate dell'IRES ho pagato?", "e il secondo trimestre quanto fa?" What is still to be paid is told beside it. */
const stillToPay: Remark = ({ query: { state, only, ask, time, per }, rows, apart }, context) => {
  const isOfTime = time?.by === "taxPeriod" && ask !== "whether" && !per;
  const isLeft = ({ rows: kind, duesPaid, left, states, restDue }: Row) =>
    kind === "taxes" &&
    states.includes("open") &&
    !restDue &&
    (only?.matter?.[0] === "saldo" ? duesPaid && !states.includes("late") : isOfTime && left);
  const still = state === "paid" ? apart.filter(isLeft) : state === "delayed" ? apart.filter(isLate) : [];
  const lines = still.map((row) => rowLine(row, context)).join("; ");
  const sum = isOfTime ? `; in tutto ${formatEuro(sumMoney([...rows, ...still], ({ total }) => total))}` : "";
  return still.length > 0 && `${still.length > 1 ? "Mancano" : "Manca"} ancora: ${lines}${sum}.`;
};

/** "Quanto ho pagato di IRAP l'anno scorso?" */
const withOtherTax: Remark = ({ query, rows, apart }, context) => {
  const isTold = query.state !== "paid" || (query.ask === "whether" && rows.length > 0);
  const both = isTold ? [] : apart.filter((row) => isOnBoth(row, query));
  return both.length > 0 && `A parte, con altre imposte: ${both.map((row) => rowLine(row, context)).join("; ")}.`;
};

/** "Cosa resta da mandare?" */
const unmarked: Remark = (found, context) =>
  found.query.state === "open" &&
  found.query.ask !== "when" &&
  newestOf(unmarkedIn(found), "segnata come fatta", "segnate come fatte", context);

/** What isn't known to be done. */
function newestOf(rows: readonly Row[], one: string, many: string, context: AiContext): string | false {
  const newest = rows.toSorted(descending(({ dueDate = "" }) => dueDate));
  const unknown = [...new Map(newest.map((row) => [`${row.companyId} ${datedTitle(row)}`, row])).values()];
  const more = unknown.length > 4 ? " e altri" : "";
  const owners = [...groupBy(unknown.slice(0, 4), ({ companyId }) => companyId)].map(
    ([id, own]) => `${context.companyCount > 1 ? `${companyName(id, context)}, ` : ""}${listed(own.map(datedTitle))}`,
  );
  const said = unknown.length > 1 ? `risultano ${many}` : `risulta ${one}`;
  return unknown.length > 0 && `Non ${said}: ${owners.join("; ")}${more}.`;
}

export const unissued: Remark = (found, context) => {
  const { state, ask, per, first, rows: kinds } = found.query;
  // Whose last invoice was refused hasn't stayed away.
  const isOfAway = isOfThoseAway(found.query);
  const away = found.groups.filter(({ days }) => days >= longAway).map(({ key }) => key);
  const isAway = ({ partyId = "" }: Row) => !isOfAway || away.includes(partyId);
  const rows = unissuedIn(found)
    .filter(isAway)
    .slice(found.rows.length === 0 && isOfNamed(found) && !state ? 1 : 0);
  // "A chi ho fatto l'ultima fattura?" Perhaps it is one that hasn't been sent.
  const isOfLast = first?.which === "last" && !state;
  // "Chi ho sollecitato?" - nobody, but there is a draft.
  const isOfReminders = kinds.join() === "reminders" && found.rows.length === 0;
  const isTotal = (ask === "amount" || ask === "number") && state !== "late" && !per;
  // "Il cliente migliore?" With it another one would be the first.
  const isDecisive =
    first &&
    per &&
    !state &&
    !isOfAway &&
    groupsOf([...found.rows, ...rows], found.query)[0]?.key !== found.groups[0]?.key;
  // "Rossi mi deve qualcosa?" Nothing, since his invoice was refused.
  const isOfNone = state === "open" && isOfNamed(found) && !found.rows.some(isOpen);
  const isTold = isOfLast || isOfAway || isOfReminders || isTotal || isDecisive || isOfNone;
  return isTold && unissuedText(rows, context);
};

const closedToRole: Remark = ({ closed }, context) =>
  closed.length > 0 &&
  `Con il tuo ruolo non vedi: ${listed(closed.map((rows) => whatWasRead({ rows: [rows], ask: "amount" }, context)))}.`;

/** Each that has something to say stands below the answer. */
const allRemarks: readonly Remark[] = [
  ofBalance,
  documentsAlone,
  stillRunning,
  toGiveBack,
  everyThreeMonths,
  stampDuty,
  waysOfAdvance,
  lateContributions,
  withoutAmount,
  stillToPay,
  withOtherTax,
  unmarked,
  unissued,
  closedToRole,
];

/** All but the one that is told already. */
export function remarks(found: Found, context: AiContext, told?: Remark): string[] {
  return allRemarks.flatMap((remark) => (remark !== told && remark(found, context)) || []);
}

/** Drafts, and what was refused or hasn't been sent. */
export function unissuedText(rows: readonly Row[], context: AiContext): string | undefined {
  if (rows.length === 0) return undefined;
  const [shown, more] = [rows.slice(0, 3), rows.length - 3];
  const lines = shown.map((row) => rowLine(row, context)).join("; ");
  return `Non ${rows.length > 1 ? "contano" : "conta"} ancora: ${lines}${more > 0 ? `; e altri ${more}` : ""}.`;
}
