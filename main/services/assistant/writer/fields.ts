import type { AiContext } from "../context";
import type { Found } from "../executor/found";
import type { Row, RowField } from "../query";
import { formatIsoDate } from "../text";
import { fewest } from "./groups";
import { companyName, listed } from "./labels";
import { listOf, rowLine } from "./rows";
import { dated, toldIn } from "./states";

// What stands in the forms.

const fieldNames: Record<RowField, string> = {
  pec: "PEC",
  email: "email",
  phone: "telefono",
  address: "indirizzo",
  vatNumber: "partita IVA",
  taxCode: "codice fiscale",
  sdiCode: "codice destinatario",
  iban: "IBAN",
  ateco: "codice ATECO",
  regime: "regime",
  vatRhythm: "IVA",
  account: "conto",
  party: "intestata a",
  number: "numero",
  purpose: "per",
  date: "data",
  dueDate: "scadenza",
};

function fieldOf({ fields, date, dueDate, dues }: Row, field: RowField): string | undefined {
  if (field === "date") return date && formatIsoDate(date);
  if (field !== "dueDate") return fields?.[field];
  return dues ? listed(dues.map((due) => formatIsoDate(due.dueDate!))) : dueDate && formatIsoDate(dueDate);
}

/** A supplier's invoice is his, a customer's is made out to him. */
function nameOfField({ rows }: Row, field: RowField): string {
  return field === "party" && (rows === "purchases" || rows === "payments") ? "di" : fieldNames[field];
}

/** Rows that say the same are told once. */
export function fieldLines(found: Found, read: string, context: AiContext): string[] | undefined {
  const { rows: all, query } = found;
  const { ask: fields } = query;
  if (!Array.isArray(fields)) return undefined;
  // "Di chi è la più alta?"
  const rows = query.first ? toldIn(found).slice(0, 1) : all;
  // Whoever wants to ring somebody can write to him.
  const instead = (row: Row, field: RowField) =>
    field === "phone" && row.fields?.email && !fields.includes("email")
      ? `non indicato, email ${row.fields.email}`
      : /^(?:pec|email|vatNumber)$/.test(field)
        ? "non indicata"
        : "non indicato";
  const told = (row: Row) =>
    fields.map((field) => `${nameOfField(row, field)} ${fieldOf(row, field) || instead(row, field)}`).join(", ");
  if (
    (fields.includes("account") || fields.includes("purpose")) &&
    rows.length > 1 &&
    query.rows.some((kind) => kind !== "parties")
  ) {
    const counts = new Map<string, number>();
    for (const row of rows) counts.set(told(row), (counts.get(told(row)) ?? 0) + 1);
    const ranked = [...counts].sort(([, one], [, other]) => other - one);
    // "Cosa ho venduto a Rossi?" A few things are all named at once.
    const areFew = fields.join() === "purpose" && ranked.length <= fewest;
    return [
      `${read}: ${areFew ? listed(ranked.map(([text]) => text)) : ranked[0]![0]}.`,
      ...(ranked.length > 1 ? listOf(ranked, ([text, count]) => `${text} (${count})`) : []),
    ];
  }
  // Its number stands in what an invoice is called, and its period in what a tax is.
  if (fields.includes("number") || (fields.includes("purpose") && query.rows.join() === "taxes")) {
    const [last, ...others] = toldIn(found);
    return [`${rowLine(last!, context)}.`, ...listOf(others, (row) => rowLine(row, context), 5)];
  }
  const line = (row: Row) => `${row.title}: ${told(row)}`;
  // "Importo e scadenza della 5?" Whatever else is asked of a document stands in its line.
  const besides = { title: "", ...(fields.includes("party") && { partyName: undefined }) };
  const [one, ...others] = rows;
  if (one && others.length === 0)
    return [`${line(one)}.${dated.has(one.rows) ? ` ${rowLine({ ...one, ...besides }, context)}.` : ""}`];
  const owner = (row: Row) =>
    context.companyCount > 1 && row.rows !== "companies" ? `${companyName(row.companyId, context)}, ` : "";
  // "Chi mi fornisce la luce?"
  const names = new Set(fields.join() === "party" ? rows.flatMap(({ partyName = [] }) => partyName) : []);
  const whom = names.size > 0 && names.size <= fewest ? `${listed([...names])}. ` : "";
  return [`${whom}${read}:`, ...listOf(rows, (row) => owner(row) + line(row), 30)];
}
