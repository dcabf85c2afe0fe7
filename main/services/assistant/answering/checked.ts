import type { AiContext } from "../context";
import type { RowsOf } from "../executor/found";
import { isWithin, speaksOf } from "../executor/matching";
import { run } from "../executor/run";
import type { Period, Query, Row } from "../query";
import type { Asked, Check } from "../reading/asked";
import {
  allDoubles,
  areNumbersKnown,
  asDouble,
  bothOf,
  doubledBills,
  doublesAmong,
  flawsOf,
  foundByCheck,
  missingNumbers,
  namedByCheck,
} from "../rows/flaws";
import { dataQuality } from "../specialist/company-data";
import { upperFirst } from "../text";
import { periodLabel } from "../writer/labels";
import { listOf, rowLine } from "../writer/rows";
import { namedIn, type Told } from "../writer/told";

// Whether the data are right.

type AskedCheck = Pick<Extract<Asked, { is: "section" }>, "check" | "about">;

export function checked({ check = {}, about }: AskedCheck, rowsOf: RowsOf, context: AiContext): Told {
  const { isOfDoubles, isOfNumbers, isOfFirst, isOfAll, besides = [], period } = check;
  const isOfClients: IsAsked = ({ companyId }) => about?.company?.includes(companyId) ?? true;
  const isAsked: IsAsked = (row) => isOfClients(row) && !besides.includes(row.id);
  const first = isOfFirst && inOrder(check, rowsOf, context).find(isOfClients);
  if (first) return toldOf(`Da qui: ${rowLine(first, context)}.`, [first]);
  if (isOfDoubles) return doubles({ check, about }, isAsked, rowsOf, context);
  if (isOfNumbers) return numbers(isAsked, context);
  const isOfSeveral = about?.company && about.company.length > 1;
  if (period || isOfAll || isOfSeveral) return allWrong(period, isAsked, rowsOf, context);
  return toldOf(dataQuality(context), namedByCheck(context));
}

/** Whether a row is of the clients that are asked about, and wasn't told before. */
type IsAsked = (row: Pick<Row, "id" | "companyId">) => boolean;

const toldOf = (text: string, rows: readonly Row[]): Told => ({ text, named: namedIn(rows), actions: [] });

/** "Da dove comincio a sistemare?" */
function inOrder({ isOfDoubles, isOfAll, period }: Check, rowsOf: RowsOf, context: AiContext): Row[] {
  if (isOfDoubles) return doubledBills(context);
  return period || isOfAll ? [...flawsOf(period, context), ...leftOpen(period, rowsOf)] : foundByCheck(context);
}

/** "Ci sono doppioni?", "altri ne vedi?", "e gli altri clienti?", "quella di Rossi di maggio l'ho messa due volte?" */
function doubles({ check, about }: AskedCheck, isAsked: IsAsked, rowsOf: RowsOf, context: AiContext): Told {
  const { besides = [], period, isOfWhich } = check!;
  const { party, matter = [] } = about ?? {};
  // Whoever names a customer asks for what was issued.
  const issued = party ? doublesAmong(rowsOf("sales") ?? []) : [];
  const all = [...allDoubles(context), ...issued].filter(({ double }) => isAsked(double));
  const meant = all.filter(
    ({ double: { partyId = "", date } }) => (!party || party.includes(partyId)) && (!period || isWithin(period, date)),
  );
  const ofThing = meant.filter(({ double }) => speaksOf(matter, [...double.matter, double.partyName].join(" ")));
  const found = [ofThing, meant, all].find((some) => some.length > 0) ?? [];
  const lines = listOf(found.map(asDouble), (row) => rowLine(row, context));
  const number = found.length === 1 ? "forse una" : `forse ${found.length}`;
  if (meant.length > 0) {
    // "La spesa del gasolio l'ho messa due volte?" A bill may call it otherwise.
    const isSure = !isOfWhich && (matter.length === 0 || ofThing.length > 0);
    const some = isSure ? `Sì, ${number}` : upperFirst(number);
    return toldOf([`${some}, da confrontare con gli originali:`, ...lines].join("\n"), bothOf(found));
  }
  if (besides.length > 0) return toldOf("No, non vedo altre fatture doppie.", []);
  if (all.length === 0)
    return toldOf("No, non vedo fatture doppie: nessuna ricevuta ha fornitore, data e importo di un'altra.", []);
  return toldOf([`No, di quelle no. Altrove ${number}:`, ...lines].join("\n"), bothOf(found));
}

/** "Salta qualche numero?", "la numerazione è a posto?" */
function numbers(isAsked: IsAsked, context: AiContext): Told {
  const missing = missingNumbers(context).filter(isAsked);
  if (missing.length > 0) return toldOf(missing.map((row) => `${rowLine(row, context)}.`).join("\n"), missing);
  const isKnown = areNumbersKnown(context.invoices.filter(isAsked));
  return toldOf(`Fatture emesse: ${isKnown ? "" : "tra i numeri che so leggere "}nessun numero mancante.`, []);
}

/** The papers that are missing, and the taxes that aren't paid: of a time all, else those that are late. */
function leftOpen(period: Period | undefined, rowsOf: RowsOf): Row[] {
  const time: Query["time"] = period && { periods: [period], by: "taxPeriod" };
  return (["requests", "taxes"] as const).flatMap(
    (rows) =>
      run({ rows: [rows], state: period || rows === "requests" ? "open" : "late", time, ask: "amount" }, rowsOf).rows,
  );
}

/** "Prima di chiudere marzo c'è qualcosa che non quadra?", "i conti tornano o manca qualcosa?", "e gli altri clienti?" */
function allWrong(period: Period | undefined, isAsked: IsAsked, rowsOf: RowsOf, context: AiContext): Told {
  const flaws = flawsOf(period, context).filter(isAsked);
  const open = leftOpen(period, rowsOf).filter(isAsked);
  const lines = (rows: readonly Row[]) => listOf(rows, (row) => rowLine(row, context));
  const when = period ? periodLabel(period) : "";
  const isWrong = flaws.length > 0;
  const text = [
    isWrong
      ? `${when && `${when}, `}da controllare:`
      : `${when && `${when}: `}nei documenti non vedo errori${open.length > 0 ? ", ma restano aperti:" : "."}`,
    ...lines(flaws),
    ...(isWrong && open.length > 0 ? ["Restano aperti:"] : []),
    ...lines(open),
  ];
  return toldOf(upperFirst(text.join("\n")), [...flaws, ...open]);
}
