import type { AiContext } from "../context";
import type { RowsOf } from "../executor/found";
import { isWithin } from "../executor/matching";
import { run } from "../executor/run";
import type { Query, Row } from "../query";
import { doubledBills, unpostedInvoices } from "../rows/flaws";
import { listOf, rowLine } from "../writer/rows";

/** Whether a row is an invoice, its payment, or the VAT on it. */
function isMadeOf({ rows, id, documentId = id, companyId, kind, taxPeriod }: Row, invoice: Row): boolean {
  const isOfVat = rows === "taxes" && kind.includes("iva") && companyId === invoice.companyId;
  return documentId === invoice.id || (isOfVat && taxPeriod !== undefined && isWithin(taxPeriod, invoice.date));
}

/** "Sei sicuro?" How a tax comes about, and which invoices behind the figure have still to be looked at. */
export function groundsOf(query: Query, rowsOf: RowsOf, context: AiContext): string[] {
  const { rows } = run(query, rowsOf);
  const explained = rows.filter((row) => row.rows === "taxes" && row.reason).slice(0, 3);
  // Beside bills a double is told already.
  const isOfBills = query.rows.some((one) => one === "purchases" || one === "payments");
  const flawed = [...(isOfBills ? [] : doubledBills(context)), ...unpostedInvoices(context)].filter((one) =>
    rows.some((row) => isMadeOf(row, one)),
  );
  return [
    ...explained.map(({ title, reason }) => `${title}: ${reason}.`),
    ...(flawed.length > 0 ? ["Da controllare:", ...listOf(flawed, (row) => rowLine(row, context))] : []),
  ];
}
