import { ascending, groupBy } from "../../../../shared/lists";
import type { AiContext } from "../context";
import type { RowsOf } from "../executor/found";
import { run } from "../executor/run";
import type { Query, Row } from "../query";
import { formatIsoDate } from "../text";
import { rowLine } from "../writer/rows";
import { isOpen } from "../writer/states";
import { namedIn, type Told } from "../writer/told";

/** "Quando pagano gli altri tre?" Each has his own day: what comes next of a client's taxes, and what is late. */
export function daysOfEach(query: Query, rowsOf: RowsOf, context: AiContext): Told | undefined {
  const { rows, state, ask, time, first, only = {} } = query;
  const whom = (only.company ?? [...context.companies.keys()]).filter((id) => !only.without?.includes(id));
  const areTaxes = rows.join() === "taxes" && whom.length > 1 && (only.without ?? only.company);
  const areBills = only.without && /^(?:sales|purchases)$/.test(rows.join());
  if (ask !== "when" || state !== "open" || time || first || !(areTaxes || areBills)) return undefined;
  const open = run({ rows, state, only, ask: "amount" }, rowsOf).rows.filter(isOpen);
  const nextOf = (id: string) =>
    run({ rows, state, only: { ...only, company: [id] }, ask, first: { which: "next", of: "date" } }, rowsOf).rows;
  const due = areTaxes ? [...new Set([...open.filter(isLate), ...whom.flatMap(nextOf)])] : open;
  const days = groupBy(due.toSorted(ascending(day)), (row) => (isLate(row) ? "Già scaduti" : formatIsoDate(day(row))));
  const lines = [...days].map(([when, own]) => `${when}: ${own.map((row) => rowLine(row, context)).join("; ")}.`);
  const inOrder = lines.toSorted(ascending((line) => (line.startsWith("G") ? 1 : 0)));
  return due.length > 0 ? { text: inOrder.join("\n"), named: namedIn(due), actions: [] } : undefined;
}

const day = ({ dueDate = "" }: Row) => dueDate;
const isLate = ({ states }: Row) => states.includes("late");
