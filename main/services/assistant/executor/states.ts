import { addDaysIso, latest, todayUtc } from "../../../../shared/dates";
import { descending } from "../../../../shared/lists";
import { instalmentIn } from "../../taxes/instalments";
import type { Query, Row, RowState } from "../query";
import { isPaidInPart } from "./counting";
import { keyOf } from "./groups";
import { daysOf, isRefund, isTaxPaidInPart, sumOf } from "./worth";

// Whether something is so, and the rows that decide it.

/** How a document stands on its way, before anybody owes anything for it. */
export const ofExchange = new Set<RowState | undefined>(["draft", "unsent", "sent", "refused", "unposted", "toCheck"]);

/** Rows whose source knows no such state aren't bound by it: what is in the bank is neither open nor paid. */
export function isInState(row: Row, state: RowState | undefined): boolean {
  const { rows, states } = row;
  // What is still open is in time as long as its day isn't past.
  const isLate = !states.includes("done") && daysOf(row) > 0;
  if (state === "inTime") return !isLate;
  if (state === "delayed") return isLate;
  if (state === "inPart" && rows === "taxes") return isTaxPaidInPart(row);
  if (state === "posted") return !states.includes("unposted");
  return !state || states.includes(state) || rows === "money" || rows === "companies" || rows === "parties";
}

/** What a customer has paid lately, if all that he still owes falls due later. */
function lastArrived(rows: readonly Row[]): Row | undefined {
  const today = todayUtc();
  const open = rows.filter(({ states }) => states.includes("open"));
  const [last] = rows.filter(({ paidDate }) => paidDate).toSorted(descending(({ paidDate = "" }) => paidDate));
  const isAhead =
    open.length > 0 && open.every(({ dueDate = "", states }) => dueDate > today && !states.includes("inPart"));
  return isAhead && last && last.paidDate! >= addDaysIso(today, -15) ? last : undefined;
}

/** "Riesco a pagare i fornitori?" is asked of what is in the bank and what is owed. */
function isEnough(candidates: Row[], query: Query): Judged | undefined {
  if (query.ask !== "whether" || !query.rows.includes("money")) return undefined;
  const rows = candidates.filter((row) => isInState(row, query.state));
  const [owned, owed] = [rows.filter(isMoney), rows.filter((row) => !isMoney(row) && row.rows !== "sales")];
  // Of wages that aren't in the data nobody knows it.
  const isKnown = owed.length > 0 || !query.only?.matter?.length;
  return { holds: isKnown ? sumOf(owned, query) >= sumOf(owed, query) : undefined, decisive: rows };
}

function isMoney({ rows }: Row): boolean {
  return rows === "money";
}

export function isForAll(state: RowState | undefined): boolean {
  return state === "paid" || state === "sent" || state === "posted" || state === "done" || state === "inTime";
}

/** Whether anybody follows how it stands in this. */
function isFollowed({ rows, states }: Row, state: RowState): boolean {
  if (rows !== "sales" && rows !== "purchases") return true;
  return state === "sent" ? states.some((one) => ofExchange.has(one)) : states.length > 0;
}

/** What is done only if all of it is so; anything else as soon as one is. The rows that decide it are told. */
function judged(all: Row[], state: RowState): Judged {
  // "Abbiamo pagato tutto?", "sono partite tutte?" Nobody owes a pay slip in the journal, or sends a shop's takings.
  const followed = all.filter((row) => isFollowed(row, state));
  const rows = isForAll(state) && followed.length > 0 ? followed : all;
  // What nobody has asked for or begun isn't done.
  if (rows.length === 0) return { holds: state === "done" ? false : undefined, decisive: [] };
  // Of whom nothing was owed, or who gets something back, he has paid it.
  const isSuch = (row: Row) =>
    isInState(row, state) || (state === "paid" && (row.states.includes("done") || isRefund(row)));
  const such = rows.filter(isSuch);
  const others = rows.filter((row) => !isSuch(row));
  // Whoever asks what came in hears of that, and of what is missing.
  const isOfPapers = rows.every((row) => row.rows === "requests");
  if (isForAll(state))
    return { holds: others.length === 0, decisive: isOfPapers ? rows : others.length > 0 ? others : such };
  // Of a few invoices that aren't late it is told how they stand, of all that there are it isn't.
  const open =
    state === "late" || state === "delayed" ? others.filter(({ states }) => states.includes("open")) : others;
  const few = [open, others].find(({ length }) => length > 0 && length <= 5) ?? [];
  return { holds: such.length > 0, decisive: such.length > 0 ? such : few };
}

/** Whether something is so, if that can be said, and the rows that decide it. */
interface Judged {
  holds?: boolean;
  decisive: Row[];
}

type Judge = (candidates: Row[], query: Query) => Judged | undefined;

const isOpen = ({ states }: Row) => states.includes("open");
const asksWhether = ({ ask }: Query) => ask === "whether" || ask === "why";

function isNarrow({ time, only }: Query): boolean {
  return time !== undefined || (only?.party ?? only?.document ?? only?.matter) !== undefined;
}

/** What is paid isn't late any more, but may have been. */
function asLate(candidates: readonly Row[], query: Query): RowState {
  return isNarrow(query) && !candidates.some(isOpen) ? "delayed" : "late";
}

const ofAnyState: Judge = (candidates, { state }) => (state ? undefined : { decisive: candidates });

/** "Mi ha dato qualcosa?" is asked of what he still owes; whoever owes nothing has paid it all. */
const ofPart: Judge = (candidates, { ask, state }) => {
  if (ask !== "whether" || state !== "inPart") return undefined;
  const owed = candidates.filter(isOpen);
  return owed.length > 0 ? judged(owed, state) : judged(candidates, "paid");
};

/** "Rossi ha fatto il bonifico?" It came two days ago; what he has got since isn't due yet. */
const ofLastArrived: Judge = (candidates, query) => {
  const { state, only, time } = query;
  const isOfOne = only?.party?.length === 1 && !time && candidates.every(({ rows }) => rows === "sales");
  const arrived = asksWhether(query) && state === "paid" && isOfOne ? lastArrived(candidates) : undefined;
  return arrived && { holds: true, decisive: [arrived] };
};

/** What was due in the last year in which any tax was paid; anything else as it is. */
export function ofLastYear(rows: Row[]): Row[] {
  const paid = rows.filter((row) => row.rows === "taxes" && row.states.includes("paid"));
  const year = latest(paid.map(({ dueDate = "" }) => dueDate))?.slice(0, 4);
  return year ? paid.filter(({ dueDate }) => dueDate?.startsWith(year)) : rows;
}

const whether: Judge = (candidates, query) => {
  const { state, only, first, time } = query;
  if (!asksWhether(query) || !state) return undefined;
  // "Ho pagato l'INPS?" Nobody has paid yet what isn't due for weeks. "È in regola coi versamenti?" Who owes nothing that
  // is late is so, whatever is due tomorrow.
  const isAllPaid =
    !time && only?.kind?.join() !== "ritenute" && !candidates.some(({ states }) => states.includes("late"));
  const soon = addDaysIso(todayUtc(), isAllPaid ? -1 : 20);
  // Of a tax that is paid in parts all that is left isn't paid.
  const isFar = ({ rows, states, dueDate = "", title }: Row) =>
    rows === "taxes" && !states.includes("paid") && dueDate > soon && !instalmentIn(title)?.count;
  const due = state === "paid" ? candidates.filter((row) => !isFar(row)) : candidates;
  const found = judged(due.length > 0 ? due : candidates, state === "late" ? asLate(candidates, query) : state);
  // "L'IRAP l'ha data?" isn't asked of those of years ago.
  const isOfLast = state === "paid" && found.holds && !time && only?.kind && !only.party;
  if (isOfLast) return { ...found, decisive: ofLastYear(found.decisive) };
  // "Ci sono fatture scartate a luglio?" Whatever else there is of July has nothing to do with it.
  const isOfAnybody = Object.keys(only ?? {}).every((part) => part === "company");
  const isOfAny = ofExchange.has(state) && !isForAll(state) && isOfAnybody && !first;
  return isOfAny && !found.holds ? { ...found, decisive: [] } : found;
};

const thoseThatAre: Judge = (candidates, query) => {
  const { state, per } = query;
  // "Chi paga sempre puntuale?" is who was never late, "chi ha pagato tutto?" who owes nothing.
  const isOfAll = per && (state === "inTime" || (state === "paid" && per === "party"));
  const others = isOfAll ? candidates.filter((row) => !isInState(row, state) && !isRefund(row)) : [];
  const isOther = new Set(others.map((row) => keyOf(row, query)));
  // "Quali mesi di IVA ho pagato in tempo?" What isn't due yet is none of them.
  const isUnpaid = (row: Row) => state === "inTime" && row.rows === "taxes" && isOpen(row);
  const such = candidates.filter(
    (row) => (isInState(row, state) || isPaidInPart(row, query)) && !isOther.has(keyOf(row, query)) && !isUnpaid(row),
  );
  // "Che tasse ho pagato in ritardo?" Where there are any, what isn't paid is none of them.
  const paid = state === "delayed" ? such.filter((row) => row.rows === "taxes" && !isOpen(row)) : [];
  const found = paid.length > 0 ? paid : such;
  return found.length > 0 || !isNarrow(query) || candidates.length === 0 ? { decisive: found } : undefined;
};

/** "Di quanto è in ritardo?" may be asked of what isn't, or isn't any more. */
const notLate: Judge = (candidates, query) =>
  query.state === "late" ? judged(candidates, asLate(candidates, query)) : undefined;

/**
 * Whoever asks what was paid in July, while nothing was, hears what there is of July: no amount would sound as if there
 * was nothing to pay. "Quanto manca sulla 2?" - it is paid.
 */
const notYet: Judge = (candidates, { state, only }) =>
  isForAll(state) || (state === "open" && only?.document) ? { holds: false, decisive: candidates } : undefined;

/** The first that has a say decides. */
const judges: readonly Judge[] = [ofAnyState, isEnough, ofPart, ofLastArrived, whether, thoseThatAre, notLate, notYet];

export function inStateOf(candidates: Row[], query: Query): Judged {
  for (const judge of judges) {
    const found = judge(candidates, query);
    if (found) return found;
  }
  return { decisive: [] };
}
