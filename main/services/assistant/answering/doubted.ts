import type { AiContext } from "../context";
import type { RowsOf } from "../executor/found";
import { isWithin } from "../executor/matching";
import { run } from "../executor/run";
import type { Query, Row } from "../query";
import { doubledBills, unpostedInvoices } from "../rows/flaws";
import { listOf, rowLine } from "../writer/rows";

/** Whether an invoice, its payment, or the VAT on it is among the rows. */
function isBehind(rows: readonly Row[]): (invoice: Row) => boolean {
  const documents = new Set(rows.map(({ id, documentId = id }) => documentId));
  const ofVat = rows.filter((row) => row.rows === "taxes" && row.kind.includes("iva"));
  return ({ id, companyId, date }) =>
    documents.has(id) ||
    ofVat.some((vat) => vat.companyId === companyId && vat.taxPeriod && isWithin(vat.taxPeriod, date));
}

/** "Sei sicuro?" How a tax comes about, and which invoices behind the figure have still to be looked at. */
export function groundsOf(query: Query, rowsOf: RowsOf, context: AiContext): string[] {
  const { rows } = run(query, rowsOf);
  const explained = rows.filter((row) => row.rows === "taxes" && row.reason).slice(0, 3);
  // Beside bills a double is told already.
  const isOfBills = query.rows.some((one) => one === "purchases" || one === "payments");
  const flawed = [...(isOfBills ? [] : doubledBills(context)), ...unpostedInvoices(context)].filter(isBehind(rows));
  return [
    ...explained.map(({ title, reason }) => `${title}: ${reason}.`),
    ...(flawed.length > 0 ? ["Da controllare:", ...listOf(flawed, (row) => rowLine(row, context))] : []),
  ];
}
