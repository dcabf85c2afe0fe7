/*
 * Sets out the columns for management rows and hands them to the shared list. A cell gives the
 * text to show and order the plain value to sort by; a caller can replace the last column with
 * another amount.
 */
import { formatDate, formatEuro } from "../../shared/format";
import { list } from "../shell/lists";
import { type Column, twoLines } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { centerOf } from "./analysis";
import type { ManagementRow } from "./rows";

/** What a row adds to the margin. */
function gainOf({ type, amount }: ManagementRow): number {
  // A credit note has amounts below zero, so on a purchase it becomes a gain: a costo of -50 adds
  // 50.
  return type === "ricavo" ? amount : -amount;
}

const described: Column<ManagementRow>[] = [
  { title: "Data", kind: "fit", cell: ({ date }) => formatDate(date), order: ({ date }) => date },
  {
    title: "Origine",
    cell: ({ documentLabel, description }) => twoLines(documentLabel, description),
    order: ({ documentLabel }) => documentLabel,
  },
  {
    title: "Categoria",
    cell: ({ category, partyName }) => twoLines(category, partyName),
    order: ({ category }) => category,
  },
  {
    title: "Centro / commessa",
    kind: "fit",
    cell: (row) => twoLines(centerOf(row) || "-", row.accountCode),
    order: centerOf,
  },
];

const gain: Column<ManagementRow> = {
  title: "Importo",
  kind: "amount",
  // A costo of 120 reaches formatEuro as -120; zero gets no plus.
  cell: (row) => `${gainOf(row) > 0 ? "+" : ""}${formatEuro(gainOf(row))}`,
  order: gainOf,
};

/** Rows of the analysis, each of which opens where it comes from, with what they add to the margin or another amount. */
export function managementRowList(
  id: string,
  label: string,
  rows: ManagementRow[],
  empty: Markup,
  amount = gain,
): Markup {
  return list({
    id,
    label,
    columns: [...described, amount],
    rows,
    // The sourceId wouldn't do, since the lines of one invoice share it.
    key: (row) => row.id,
    opens: (row) => html`data-detail="management-origin" data-id="${row.id}"`,
    empty,
  });
}
