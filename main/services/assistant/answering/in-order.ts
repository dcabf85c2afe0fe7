import { monthsBetween, todayUtc } from "../../../../shared/dates";
import { groupBy } from "../../../../shared/lists";
import type { AiContext } from "../context";
import { type Group, isForgotten, type RowsOf } from "../executor/found";
import { run } from "../executor/run";
import { withoutNotes } from "../executor/worth";
import { ever, type Query, type Row, type RowKind } from "../query";
import { isOfMoney, isUnknown } from "../writer/figures";
import { companyName, groupName, listed, periodLabel } from "../writer/labels";
import { listOf, rowLine } from "../writer/rows";
import { tell } from "../writer/tell";
import { namedIn, type Told } from "../writer/told";
import { toDo } from "../writer/verdict";
import { lateOf, missingSince } from "./since";

// Who is in order with what is to be paid and to be sent, and who isn't.

const owed: RowKind[] = ["taxes", "purchases", "requests"];

/** "È in regola?", "ha problemi?" */
export function standingOfOne(rowsOf: RowsOf, context: AiContext): string {
  const late = lateOf(owed, rowsOf);
  if (late.length > 0)
    return ["Ci sono ritardi. È scaduto:", ...listOf(late, (row) => rowLine(row, context))].join("\n");
  const next = run({ rows: ["taxes"], state: "open", ask: "amount" }, rowsOf).rows.find(({ left = 0 }) => left > 0);
  return `In regola, niente di scaduto.${next ? ` Prossimo versamento: ${rowLine(next, context)}.` : ""}`;
}

/** Of whom others are asked for: "chi è in regola?" is whoever has nothing late, "chi ha mandato tutto?" who owes no papers. */
function othersThan({ isOfOthers, isOfOrder, ...asked }: Query, companyCount: number): Query | undefined {
  if (isOfOthers) return asked;
  const query: Query = isOfOrder && companyCount > 1 && !asked.only?.party ? { ...asked, per: "company" } : asked;
  const { rows, ask, per, state, time } = query;
  if (per !== "company" || time) return undefined;
  if (rows.join() === "result" && ask === "overview") return { ...query, rows: owed, state: "late", ask: "amount" };
  return state === "inTime" ? { ...query, state: rows.join() === "requests" ? "open" : "late" } : undefined;
}

/** "Chi non deve niente?", "chi è in regola con l'IVA?" Those who have it are told below. */
export function whoeverHasNone(query: Query, rowsOf: RowsOf, context: AiContext): Told | undefined {
  const asked = othersThan(query, context.companyCount);
  const found = asked && run(asked, rowsOf);
  if (!asked || !found || found.closed.length > 0) return undefined;
  const { rows, only, per, state } = asked;
  const keyOf = ({ companyId, partyId }: Row) => (per === "company" ? companyId : partyId);
  // What has no known amount is owed all the same.
  const isOwed = ({ amount, rows: own }: Group) =>
    !isOfMoney(asked) || amount > 0 || own.some((row) => row.rows === "requests" || isUnknown(row));
  const since = rows.includes("requests") ? missingSince(rowsOf).keys() : [];
  const known = new Set([
    ...found.groups.filter(isOwed).map(({ key }) => key),
    ...found.apart.filter(isForgotten).map(keyOf),
    ...since,
  ]);
  // Who pays no VAT isn't late with it, and owes none.
  const isOfAll = per === "company" && (state === "open" || rows.includes("requests"));
  const register: Query = { rows: isOfAll ? ["companies"] : rows, only, ask: "amount", time: ever };
  const all = [...groupBy(withoutNotes(run(register, rowsOf).rows), keyOf)];
  const others = all.filter(([key]) => key && !known.has(key));
  const names = others.map(([key, own]) => groupName(key!, asked, own, context));
  const [, nothing] = (state === "open" && toDo[rows[0]!]) || ["", "Niente di scaduto. "];
  const told = tell(found, context);
  const first = `${nothing.slice(0, -2)}: ${names.length} su ${all.length}.`;
  const text = [first, ...listOf(names, (name) => name, 20), told.text].join("\n");
  return { ...told, text, named: namedIn(others.flatMap(([, own]) => own.slice(0, 1))) };
}

/** "Ha mandato le fatture di settembre?", "chi non ha mandato i documenti di agosto?" What is there has arrived. */
export function papersOfMonths(query: Query, rowsOf: RowsOf, context: AiContext): Told | undefined {
  const { rows, state, only, time } = query;
  const [{ from, to } = { from: "", to: "" }] = time?.periods ?? [];
  const isOfMonths = rows.join() === "requests" && time?.by === "taxPeriod" && from !== "" && !only?.matter;
  if (!isOfMonths || context.firmClients === 1) return undefined;
  const asked = run({ rows, only, time, ask: "amount" }, rowsOf).rows.map((row) => rowLine(row, context));
  const until = to && to < todayUtc() ? to : todayUtc();
  const months = monthsBetween(from, until).filter((month) => !todayUtc().startsWith(month));
  const documents = [...(rowsOf("sales") ?? []), ...(rowsOf("purchases") ?? [])];
  const known = new Set(documents.map(({ companyId, date = "" }) => `${companyId} ${date.slice(0, 7)}`));
  const isThere = (id: string) => months.every((month) => known.has(`${id} ${month}`));
  const [arrived, missing] = [true, false].map((one) =>
    [...context.companies.keys()].filter((id) => isThere(id) === one),
  );
  // What a single client was asked for, or hasn't sent at all, answers by itself.
  if (months.length === 0 || arrived!.length === 0 || (context.companyCount === 1 && asked.length > 0))
    return undefined;
  const namesOf = (ids: readonly string[]) => listed(ids.map((id) => companyName(id, context)));
  const there = `Fatture arrivate, ${periodLabel({ from, to: until })}: ${namesOf(arrived!)}.`;
  const none = missing!.length > 0 ? [`Senza fatture: ${namesOf(missing!)}.`] : [];
  const text = [...(state === "done" ? [there, ...none] : [...none, there]), ...listOf(asked, String)];
  return { text: text.join("\n"), named: { company: missing!.length > 0 ? missing : arrived }, actions: [] };
}
