import { compareNumbered } from "../../shared/lists";
import { placeList } from "../records/list-places";
import { appState } from "../records/state";
import { type Column, options, type Table, table } from "../ui/components";
import { html, type Markup } from "../ui/html";
import type { Control } from "./registry";
import { steady } from "./steady";

interface List<Row> extends Table<Row> {
  /** Names the list among all of the page. */
  id: string;
}

const usualSize = 25;

/**
 * A table of any length: it shows a page of its rows, sorted by the heading that was clicked, else in the order given.
 * Coming back to the view finds it where it was left; whatever changes in `filters` or in the search shows its beginning.
 * While its user works in it, no row moves, and what he has done with stays there, marked as done.
 */
export function list<Row>({ id, ...shown }: List<Row>): Markup {
  const { page = 1, size = usualSize, column, descending, row } = appState.lists[id] ?? {};
  const inOrder = sorted(
    shown.rows,
    shown.columns.find(({ title }) => title === column),
    descending,
  );
  const { rows, isSettled } = steady(id, inOrder, shown.key);
  if (rows.length === 0) return shown.empty;
  const pages = Math.ceil(rows.length / size);
  const found = row === undefined ? -1 : rows.findIndex((candidate) => shown.key(candidate) === row);
  const current = found >= 0 ? Math.floor(found / size) + 1 : Math.min(page, pages);
  const start = (current - 1) * size;
  const end = Math.min(rows.length, start + size);
  return html`
    <div class="list" data-list="${id}" data-key="${id}">
      ${table({ ...shown, rows: rows.slice(start, end), isSettled }, { column, descending })}
      <nav class="pagination" aria-label="Pagine">
        <span>${start + 1}-${end} di ${rows.length}</span>
        <label>Righe <select data-list-size>${options({ 25: "25", 50: "50", 100: "100" }, size)}</select></label>
        <button type="button" class="button small" data-list-page="${current - 1}" ${current === 1 && "disabled"}>Precedente</button>
        <span aria-current="page">Pagina ${current} di ${pages}</span>
        <button type="button" class="button small" data-list-page="${current + 1}" ${current === pages && "disabled"}>Successiva</button>
      </nav>
    </div>`;
}

function sorted<Row>(rows: readonly Row[], column: Column<Row> | undefined, descending = false): readonly Row[] {
  if (!column?.order) return rows;
  const keyed = rows.map((row) => ({ row, key: column.order!(row) }));
  const ways = descending ? -1 : 1;
  keyed.sort((left, right) => ways * compare(left.key, right.key));
  return keyed.map(({ row }) => row);
}

function compare(left: string | number, right: string | number): number {
  return typeof left === "number" && typeof right === "number"
    ? left - right
    : compareNumbered(String(left), String(right));
}

// What its user does with it

function listOf(control: HTMLElement): HTMLElement {
  return control.closest<HTMLElement>("[data-list]")!;
}

function idOf(control: HTMLElement): string {
  return listOf(control).dataset["list"]!;
}

/** A click goes through both directions, and then back to the list's own order; numbers begin with the largest. */
function sortBy(column: string, heading: HTMLElement): void {
  const id = idOf(heading);
  appState.heldLists = [];
  const descending = heading.closest(".amount") !== null;
  const now = appState.lists[id];
  if (now?.column !== column) placeList(id, { column, descending, page: 1 });
  else if (now.descending === descending) placeList(id, { descending: !descending, page: 1 });
  else placeList(id, { column: undefined, page: 1 });
}

function turnTo(page: string, button: HTMLElement): void {
  placeList(idOf(button), { page: Number(page) });
  // The next page is read from its beginning.
  const list = listOf(button);
  const scrolled = list.closest(".view, .pane, .dialog-body");
  if (scrolled && topOf(list) < topOf(scrolled)) list.scrollIntoView();
}

function topOf(element: Element): number {
  return element.getBoundingClientRect().top;
}

export const listControls: Record<`data-${string}`, Control> = {
  "data-list-order": { click: sortBy },
  "data-list-page": { click: turnTo },
  "data-list-size": { change: (size, choice) => placeList(idOf(choice), { size: Number(size), page: 1 }) },
};
