import { appState } from "../records/state";
import type { ListPlace } from "../records/state/shell";

// Coming back to a view finds it where it was; a link to a record finds the record.

/** How far each place of each view was scrolled. */
const places = new Map<string, number>();
let shown: string | undefined;

function currentView(): HTMLElement | null {
  return document.querySelector(".view");
}

function placeOf({ id, dataset }: HTMLElement): string {
  return `${id} ${dataset["place"]}`;
}

/** Before a drawing. */
export function noteScrolling(): void {
  const view = currentView();
  if (view) places.set(placeOf(view), view.scrollTop);
}

/** After a drawing. */
export function restoreScrolling(): void {
  const view = currentView();
  if (!view) places.clear();
  const place = view && placeOf(view);
  if (place && place !== shown) view.scrollTop = places.get(place) ?? 0;
  shown = place ?? undefined;
  for (const [id, place] of Object.entries(appState.lists)) if (place.row) scrollToRow(id, place);
}

/** The links that have been followed: their user may scroll on. */
const followed = new WeakSet<ListPlace>();

function scrollToRow(list: string, place: ListPlace): void {
  const row = document.querySelector(`[data-list="${list}"] tr[data-key="${CSS.escape(place.row!)}"]`);
  if (!row || followed.has(place)) return;
  followed.add(place);
  row.scrollIntoView({ block: "nearest" });
}
