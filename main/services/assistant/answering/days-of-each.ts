/*
 * Answers when the open taxes of several companies fall due, in one text. Each company is asked
 * for its own next payment, the results are grouped by due date, and whatever is late closes the
 * list. A query of any other shape gets undefined.
 */
import { ascending, groupBy } from "../../../../shared/lists";
import type { AiContext } from "../context";
import type { RowsOf } from "../executor/found";
import { run } from "../executor/run";
import { isLate } from "../executor/worth";
import type { Query } from "../query";
import { formatIsoDate } from "../text";
import { onDay, rowLine } from "../writer/rows";
import { namedIn, type Told } from "../writer/told";

/** "E gli altri tre quando?" Each client has his own day: what comes next of his taxes, and what is late. */
export function daysOfEach(query: Query, rowsOf: RowsOf, context: AiContext): Told | undefined {
  const { rows, state, ask, time, first, only } = query;
  // Exclusions apply to named companies too: three named and one in `without` leaves two, still
  // enough to go on.
  const whom = (only?.company ?? [...context.companies.keys()]).filter((id) => !only?.without?.includes(id));
  const isOfSeveral = rows.join() === "taxes" && whom.length > 1;
  if (ask !== "when" || state !== "open" || time || first || !isOfSeveral) return undefined;
  const late = run({ rows, state: "late", only, ask: "amount" }, rowsOf).rows.filter(isLate);
  const nextOf = (id: string) =>
    run({ rows, state, only: { ...only, company: [id] }, ask, first: { which: "next", of: "date" } }, rowsOf).rows;
  // Compared by object identity, so a row found by both runs is told once, as late.
  const next = whom.flatMap(nextOf).filter((row) => !late.includes(row));
  // Sorted before grouping so that the days come out in order; a row without a due date counts as
  // "" .
  const days = groupBy(next.toSorted(ascending(({ dueDate = "" }) => dueDate)), ({ dueDate = "" }) => dueDate);
  const all = [...[...days].map(([day, own]) => [formatIsoDate(day), own] as const), ["Già scaduti", late] as const];
  const lines = all.flatMap(([when, own]) =>
    own.length > 0 ? onDay(when, own.map((row) => rowLine(row, context)).join("; ")) : [],
  );
  return lines.length > 0 ? { text: lines.join("\n"), named: namedIn([...next, ...late]), actions: [] } : undefined;
}
