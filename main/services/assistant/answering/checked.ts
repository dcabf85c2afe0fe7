import type { AiContext } from "../context";
import type { RowsOf } from "../executor/found";
import { run } from "../executor/run";
import type { Period, Query, Row } from "../query";
import type { Asked, Check } from "../reading/asked";
import { allDoubles, bothOf, doubledBills, flawsOf, foundByCheck, namedByCheck } from "../rows/flaws";
import { dataQuality } from "../specialist/company-data";
import { upperFirst } from "../text";
import { periodLabel } from "../writer/labels";
import { listOf, rowLine } from "../writer/rows";
import { namedIn, type Told } from "../writer/told";

// Whether the data are right.

type AskedCheck = Pick<Extract<Asked, { is: "section" }>, "check" | "about">;

export function checked({ check = {}, about }: AskedCheck, rowsOf: RowsOf, context: AiContext): Told {
  const { isOfDoubles, isOfFirst, period } = check;
  const [first] = isOfFirst ? inOrder(check, rowsOf, context) : [];
  if (first) return toldOf(`Da qui: ${rowLine(first, context)}.`, [first]);
  if (isOfDoubles) return doubles(check, about?.company, context);
  if (period) return inPeriod(period, rowsOf, context);
  return toldOf(dataQuality(context), namedByCheck(context));
}

const toldOf = (text: string, rows: readonly Row[]): Told => ({ text, named: namedIn(rows), actions: [] });

/** "Da dove comincio a sistemare?" */
function inOrder({ isOfDoubles, period }: Check, rowsOf: RowsOf, context: AiContext): Row[] {
  if (isOfDoubles) return doubledBills(context);
  return period ? [...flawsOf(period, context), ...leftOpen(period, rowsOf)] : foundByCheck(context);
}

/** "Ci sono doppioni?", "altri ne vedi?", "e gli altri clienti?" */
function doubles({ besides = [] }: Check, companies: string[] | undefined, context: AiContext): Told {
  const found = allDoubles(context).filter(
    ({ double: { id, companyId } }) => !besides.includes(id) && (companies?.includes(companyId) ?? true),
  );
  if (found.length === 0) {
    const none =
      besides.length > 0
        ? "No, non vedo altre fatture doppie."
        : "No, non vedo fatture doppie: nessuna ricevuta ha fornitore, data e importo di un'altra.";
    return toldOf(none, []);
  }
  const ids = new Set(found.map(({ double }) => double.id));
  const lines = listOf(
    doubledBills(context).filter(({ id }) => ids.has(id)),
    (row) => rowLine(row, context),
  );
  const all = found.length === 1 ? "Forse una" : `Forse ${found.length}`;
  return toldOf([`${all}, da confrontare con gli originali:`, ...lines].join("\n"), bothOf(found));
}

/** The papers that are missing for a time, and the taxes that aren't paid. */
function leftOpen(period: Period, rowsOf: RowsOf): Row[] {
  const time: Query["time"] = { periods: [period], by: "taxPeriod" };
  return (["requests", "taxes"] as const).flatMap(
    (rows) => run({ rows: [rows], state: "open", time, ask: "amount" }, rowsOf).rows,
  );
}

/** "Prima di chiudere marzo c'è qualcosa che non quadra?" */
function inPeriod(period: Period, rowsOf: RowsOf, context: AiContext): Told {
  const [flaws, open] = [flawsOf(period, context), leftOpen(period, rowsOf)];
  const lines = (rows: readonly Row[]) => listOf(rows, (row) => rowLine(row, context));
  const name = upperFirst(periodLabel(period));
  const isWrong = flaws.length > 0;
  const text = [
    isWrong
      ? `${name}, da controllare:`
      : `${name}: nei documenti non vedo errori${open.length > 0 ? ", ma restano aperti:" : "."}`,
    ...lines(flaws),
    ...(isWrong && open.length > 0 ? ["Restano aperti:"] : []),
    ...lines(open),
  ];
  return toldOf(text.join("\n"), [...flaws, ...open]);
}
