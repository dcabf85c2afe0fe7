import { type Content, html, type Markup } from "./html";
import { icon } from "./icons";

export interface Column<Row> {
  title: string;
  cell: (row: Row) => Content;
  /**
   * "fit": as wide as its content, for dates, codes and marks. "amount": the same, at the right. Without a kind the
   * column shares what is left, and cuts what is too long.
   */
  kind?: "fit" | "amount";
  /** It gives its room to the others where there is little. */
  spare?: boolean;
  /** What it says is longer than its heading, by which the room is shared. */
  wide?: boolean;
  /** What a `list` is sorted by when this heading is clicked; an amount begins with the largest. */
  order?: (row: Row) => string | number;
}

export interface Table<Row> {
  /** What the table lists, for those who cannot see it. */
  label: string;
  columns: Column<Row>[];
  rows: readonly Row[];
  key: (row: Row) => string;
  /** What a click on the row does, as attributes: html`data-detail="movement" data-id="${row.id}"`. */
  opens?: (row: Row) => Markup;
  /** The keyboard reaches a button in the row that does the same or more, and not the row itself as well. */
  hasButton?: boolean;
  selected?: (row: Row) => boolean;
  /** It has been dealt with, and stands there until its user turns to something else. */
  isSettled?: (row: Row) => boolean;
  /** How it stands by now: its list knows it only as it was before. */
  settledAs?: (row: Row) => Row | undefined;
  /** Brings back what was dealt with: a button, where there is a way back. */
  wayBack?: (row: Row) => Content;
  /** Stands in place of the table when there is no row. */
  empty: Markup;
}

export interface Sorting {
  /** The title of the column by which the rows are sorted. */
  column?: string;
  descending?: boolean;
}

/** A cell that says two things: the main one, and beneath it what goes with it. */
export function twoLines(main: Content, note: Content): Markup {
  return html`<span class="two-lines"><span>${main}</span><small>${note}</small></span>`;
}

/** `sorting` is given by a list that can be sorted. */
export function table<Row>(
  { label, columns, rows, key, opens, hasButton, selected, isSettled, settledAs, wayBack, empty }: Table<Row>,
  sorting?: Sorting,
): Markup {
  if (rows.length === 0) return empty;
  return html`
    <table class="table" aria-label="${label}">
      <thead>
        <tr>${columns.map((column) => (sorting && column.order ? sortableHeading(column, sorting) : heading(column)))}</tr>
      </thead>
      <tbody>
        ${rows.map(
          (row) => html`
            <tr data-key="${key(row)}" ${opens && html`tabindex="${hasButton ? -1 : 0}" ${opens(row)}`} ${selected?.(row) && html`aria-selected="true"`} ${isSettled?.(row) && html`data-settled`}>
              ${columns.map((column, place) => {
                const now = (isSettled?.(row) && settledAs?.(row)) || row;
                const isMark = isSettled?.(row) && place === columns.length - 1;
                const cell = isMark ? settledMark(wayBack?.(now)) : column.cell(now);
                return html`<td class="${look(column)}">${cell}</td>`;
              })}
            </tr>`,
        )}
      </tbody>
    </table>`;
}

function settledMark(wayBack: Content): Markup {
  return html`<span class="actions">${icon("circle-check")} fatto ${wayBack}</span>`;
}

function look<Row>({ kind, spare, wide }: Column<Row>): Content {
  return [kind, spare && "spare", wide && "wide"].filter(Boolean).join(" ");
}

function heading<Row>(column: Column<Row>): Markup {
  return html`<th class="${look(column)}" scope="col">${column.title}</th>`;
}

function sortableHeading<Row>(shown: Column<Row>, { column, descending }: Sorting): Markup {
  const { title } = shown;
  const sorted = title === column && (descending ? "descending" : "ascending");
  return html`
    <th class="${look(shown)}" scope="col" ${sorted && html`aria-sort="${sorted}"`}>
      <button type="button" data-list-order="${title}">${title}${sorted && icon(descending ? "arrow-down" : "arrow-up")}</button>
    </th>`;
}
