import { ascending } from "../../../../shared/lists";
import type { AiContext } from "../context";
import { matchingRows } from "../executor/matching";
import type { QueryFilter } from "../query";
import { isClosed, sources } from "../rows/rows";
import { rowLine } from "./rows";

/** The invoices that are still to be sent, each with its last day, the most urgent first. */
export function invoicesToSend(context: AiContext, _text: string, only: QueryFilter): string | undefined {
  if (isClosed("sales", context)) return undefined;
  const toSend = sources.sales.rows(context).filter(({ sendBy }) => sendBy);
  const rows = matchingRows(toSend, { rows: ["sales"], ask: "when", only }).toSorted(
    ascending(({ sendBy }) => sendBy!),
  );
  const lines = rows.slice(0, 3).map((row) => rowLine(row, context));
  return rows.length > 0 ? `${lines.join("; ")}${rows.length > 3 ? ` e altre ${rows.length - 3}` : ""}.` : undefined;
}

/** "La 17 è sbagliata": of an invoice that was never sent it is said, since then no note corrects it. */
export function unsentInvoice(context: AiContext, _text: string, { document }: QueryFilter): string | undefined {
  const row = sources.sales.rows(context).find(({ documentId, states }) => {
    return document?.includes(documentId!) && states.includes("unsent") && !states.includes("refused");
  });
  return row && `${row.title}, ${row.partyName}: non è ancora inviata allo SDI, quindi non serve una nota di credito.`;
}
