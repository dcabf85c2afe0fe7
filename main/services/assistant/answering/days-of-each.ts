import { ascending, groupBy } from "../../../../shared/lists";
import type { AiContext } from "../context";
import type { RowsOf } from "../executor/found";
import { run } from "../executor/run";
import type { Query, Row } from "../query";
import { formatIsoDate } from "../text";
import { rowLine } from "../writer/rows";
import { isOpen } from "../writer/states";
import { namedIn, type Told } from "../writer/told";

const mostTold = 10;

/** "Quando pagano gli altri tre?" Each has his own day: what comes next of a client's taxes, and what is late. */
export function daysOfEach(query: Query, rowsOf: RowsOf, context: AiContext): Told | undefined {
  const { rows, state, ask, time, first, only = {} } = query;
  const { company = [...context.companies.keys()], without } = only;
  const whom = company.filter((id) => !without?.includes(id));
  const areTaxes = rows.join() === "taxes";
  const areSeveral = areTaxes
    ? whom.length > 1 && (without ?? only.company)
    : without && /^(?:sales|purchases)$/.test(rows.join());
  if (ask !== "when" || state !== "open" || time || first || !areSeveral) return undefined;
  const open = run({ rows, state, only, ask: "amount" }, rowsOf).rows.filter(isOpen);
  const nextOf = (id: string) =>
    run({ rows, state, only: { ...only, company: [id] }, ask, first: { which: "next", of: "date" } }, rowsOf).rows;
  const due = areTaxes ? [...new Set([...open.filter(isLate), ...whom.flatMap(nextOf)])] : open;
  if (due.length === 0) return undefined;
  const inOrder = due.toSorted(ascending((row) => (isLate(row) ? 1 : 0), day));
  const lines = [...groupBy(inOrder, (row) => (isLate(row) ? "" : day(row)))].map(([date, own]) => {
    const told = own.slice(0, mostTold).map((row) => rowLine(row, context));
    const others = own.length > mostTold ? [`e altri ${own.length - mostTold}`] : [];
    return `${date ? formatIsoDate(date) : "Già scaduti"}: ${[...told, ...others].join("; ")}.`;
  });
  return { text: lines.join("\n"), named: namedIn(inOrder), actions: [] };
}

const day = ({ dueDate = "" }: Row) => dueDate;
const isLate = ({ states }: Row) => states.includes("late");
