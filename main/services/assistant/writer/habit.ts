import { todayUtc } from "../../../../shared/dates";
import { formatEuro } from "../../../../shared/format";
import { sumMoney } from "../../../../shared/money";
import { counted } from "../../../../shared/text";
import type { AiContext } from "../context";
import { type RowsOf, run } from "../executor/run";
import { daysOf } from "../executor/worth";
import { ever, type Query } from "../query";
import { figureText } from "./figures";
import { listed, partyName, periodLabel } from "./labels";
import { listOf, rowLine } from "./rows";
import { namedIn, type Told } from "./tell";

/** A transfer takes a day or two. */
const graceDays = 3;

/** "Rossi paga sempre tardi?", "paga puntuale?" is told by how he has paid so far, and then by what is late today. */
export function habitOf(query: Query, rowsOf: RowsOf, context: AiContext): Told | undefined {
  const { rows, state, ask, only, time, per } = query;
  const isOfBills = rows.join() === "sales" || rows.join() === "purchases";
  const isOfHabit = (state === "inTime" || state === "delayed") && (ask === "whether" || ask === "amount");
  if (!isOfBills || !isOfHabit || !only?.party?.length || only.document || per) return undefined;
  // "L'anno scorso pagava puntuale?" is told by that year alone.
  const [period, ...others] = time?.periods ?? [];
  if (period && (others.length > 0 || time?.by !== "own" || period.to >= todayUtc())) return undefined;
  const moved: Query = {
    rows: [rows[0] === "sales" ? "collections" : "payments"],
    only,
    ask,
    value: "days",
    time: time ?? ever,
  };
  const paid = run(moved, rowsOf).rows.filter(({ dueDate }) => dueDate);
  if (paid.length === 0) return undefined;
  const late = paid.filter((row) => daysOf(row) > graceDays);
  const bills = period ? [] : run({ rows, only, ask: "amount", time: ever }, rowsOf).rows;
  const open = bills.filter(({ states }) => states.includes("late"));
  const now = `ora no: in ritardo ${formatEuro(sumMoney(open, ({ left = 0 }) => left))}`;
  const always = period ? "Sempre in tempo" : "Finora sempre in tempo";
  const soFar = open.length > 0 ? `${always}, ${now}` : always;
  const times = `${counted(late.length, "volta", "volte")} su ${paid.length}`;
  // "Paga tardi?" and "non paga mai puntuale?" ask the same: yes or no would answer only one of them. "L'anno scorso
  // pagava?" He did, but late.
  const isSo = late.length + open.length === 0 ? "Si. " : late.length > 0 && !period ? "No. " : "";
  const verdict = state === "inTime" && ask === "whether" ? isSo : "";
  const whom = listed([...new Set(only.party.map((id) => partyName(id, context)))]);
  const names = period ? `${whom}, ${periodLabel(period)}` : whom;
  return {
    text: [
      `${verdict}${late.length > 0 ? `Ci sono ritardi, ${times}` : soFar}. ${names}: ${figureText(paid, moved)}.`,
      ...listOf([...open, ...late], (row) => rowLine(row, context)),
    ].join("\n"),
    named: namedIn(open.length > 0 ? open : paid),
    actions: [],
  };
}
