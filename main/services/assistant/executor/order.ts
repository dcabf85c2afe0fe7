import { latest, todayUtc } from "../../../../shared/dates";
import { alphabetical, ascending, descending, groupBy } from "../../../../shared/lists";
import { isEver, type Kind, type Query, type Row, times } from "../query";
import { isUnmarked } from "./found";
import { asksForRest, daysOf, worthOf } from "./worth";
import { arising } from "./years";

// What comes first.

/** A credit passes from one period to the next: the last one that is over has it all. */
export function latestCredit(rows: Row[], { value, per }: Query): Row[] {
  if (value !== "credit") return rows;
  // "In che mesi ero a credito?"
  if (per && times.has(per)) return rows.filter(({ credit }) => credit);
  const byCompany = groupBy(
    rows.filter(({ credit }) => credit !== undefined),
    ({ companyId }) => companyId,
  );
  const last = [...byCompany.values()].map((own) => own.toSorted(descending(({ dueDate = "" }) => dueDate))[0]!);
  // "Chi è a credito?" is asked of those alone.
  return last.length > 1 ? last.filter(({ credit }) => credit) : last;
}

export function dayOf({ dueDate, date, rows }: Row, query: Query): string {
  const isDue = asksForRest(query) || query.time?.by === "due" || query.rows.includes("taxes");
  return (isDue ? (dueDate ?? date) : date) ?? (rows === "work" ? todayUtc() : "");
}

/** "When" without a time is the next day ahead; if there is none, what is overdue. Of what has happened it is the last. */
export function nearest(found: Row[], query: Query): Row[] {
  const { ask, first, time } = query;
  // "Il mio primo cliente" has bought something, and what comes next has a day.
  const dated = first?.of === "date" ? found.filter(({ date, dueDate }) => date ?? dueDate) : [];
  const rows = dated.length > 0 ? dated : found;
  const asksForDay = ask === "when" && !time;
  const { after = 0, count = 1 } = first ?? {};
  // "Fatture da inviare" - "entro quando?" All are told, the most urgent one first.
  const isOfDuties = !first && query.only?.kind?.includes("duty");
  if (ask === "when" && (query.state === "unsent" || isOfDuties)) return rows;
  if (first?.which === "least" && first.of === "date" && !query.per)
    return rows.toSorted(ascending((row) => dayOf(row, query))).slice(after, after + count);
  const today = todayUtc();
  if (first?.which === "last" || (asksForDay && rows.every(({ rows: of }) => arising.has(of)) && !asksForRest(query))) {
    // The last tax is none that is still ahead, nor one of which nothing was owed.
    const over = rows.filter((row) => !row.states.includes("done") && dayOf(row, query) <= today);
    const last = asksForRest(query) || over.length === 0 ? rows : over;
    // "L'ultima fattura di Rossi" is no credit note, nor is the last one made a till receipt, unless there is nothing else.
    const others: Kind[] =
      query.rows[0] === "sales" || query.per === "party" ? ["creditNote", "receipt"] : ["creditNote"];
    const isOther = (kind: Kind) => others.includes(kind) && !query.only?.kind?.includes(kind);
    const billed = last.filter(({ kind }) => !kind.some(isOther));
    return (billed.length > 0 ? billed : last)
      .toSorted(descending((row) => dayOf(row, query)))
      .slice(after, after + count);
  }
  // "Il secondo acconto quando l'ho pagato?" What was due and isn't recorded as paid comes before the next one.
  const isOfPayment = ask === "when" && query.state === "paid" && !first && (!time || isEver(time));
  const lastDay = latest(rows.map((row) => dayOf(row, query)).filter((day) => day <= today));
  if (isOfPayment && lastDay && rows.every(({ states }) => states.includes("open")))
    return rows.filter((row) => dayOf(row, query) === lastDay);
  if (first?.which !== "next" && !asksForDay) return rows;
  const inOrder = rows.toSorted(ascending((row) => dayOf(row, query)));
  // "Chi devo pagare per primo?" Whoever has waited longest.
  const isOfWhom = query.per === "party" && query.state === "open" && query.rows.join() === "purchases" && !time;
  const days = new Set(inOrder.map((row) => dayOf(row, query)).filter((day) => day >= today || isOfWhom));
  // "Quale pago per primo?" Of what is late it is the oldest.
  const all = first?.which === "next" && query.state === "late" ? inOrder.map((row) => dayOf(row, query)) : [];
  const next = [...days, ...new Set(all)][after];
  // "Le prossime tre scadenze"
  if (next && first?.count) return inOrder.filter((row) => dayOf(row, query) >= next).slice(0, first.count);
  // "Quando mi paga Rossi?" Each of his invoices has its day.
  const isOfSomebody =
    !first && (query.only?.party ?? query.only?.without) !== undefined && !query.rows.includes("taxes");
  if (next) return inOrder.filter((row) => dayOf(row, query) === next || (isOfSomebody && dayOf(row, query) > next));
  // Of old dates without an amount nobody knows whether they are open: then the rule tells when the next one is.
  return inOrder.every(({ rows: of, left, duesPaid }) => of === "taxes" && left === undefined && !duesPaid)
    ? []
    : inOrder;
}

export function ordered(rows: Row[], query: Query): Row[] {
  const { first, state, ask, time } = query;
  const isRegister = rows.every(({ rows: kind }) => kind === "parties" || kind === "companies");
  if (isRegister && !first && !time) return rows.toSorted(alphabetical(({ title }) => title));
  // A draft has no such day yet.
  if (ask === "when" && state === "unsent") return rows.toSorted(ascending(({ sendBy = "9999" }) => sendBy));
  if (!first || first.of === "date") {
    const day = (row: Row) => dayOf(row, query);
    // Whoever has to pay is told first of what has an amount.
    const isUnknown = ({ rows: of, left }: Row) => (of === "taxes" && left === undefined ? 1 : 0);
    // "Fatture pagate in ritardo" are first of all those that are paid.
    const isUnpaid = ({ states }: Row) => (state === "delayed" && ask !== "whether" && states.includes("open") ? 0 : 1);
    // What nobody has marked for months was done most likely.
    const isUp = (asksForRest(query) || query.time?.by === "due") && !rows.every(isUnmarked);
    return rows.toSorted(isUp ? ascending(isUnknown, day) : descending(isUnpaid, day));
  }
  const measure = (row: Row) => (first.of === "days" ? daysOf(row) : worthOf(row, query));
  // A credit note is no small invoice.
  const isNote = ({ kind }: Row) => (kind.includes("creditNote") ? 1 : 0);
  return rows.toSorted(first.which === "least" ? ascending(isNote, measure) : descending(measure));
}
