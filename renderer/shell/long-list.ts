import { appState } from "../records/state";
import { html, type Markup } from "../ui/html";

/** How many rows are drawn at first, and how many more at each step. */
const usualStep = 50;

function shownLength(id: string, step = usualStep): number {
  return step + (appState.listSteps[id] ?? 0) * step;
}

/**
 * A list that may hold thousands of rows: its first ones, and a button for the next. A table has
 * pages instead, as `list` draws them. `id` names the list on the page.
 */
export function longList<Row>(id: string, rows: readonly Row[], draw: (rows: Row[]) => Markup, step?: number): Markup {
  const length = shownLength(id, step);
  return html`
    ${draw(rows.slice(0, length))}
    ${
      rows.length > length &&
      html`
        <div class="actions muted">
          <button type="button" class="button small" data-longer-list="${id}">Mostra altri</button>
          ${length} di ${rows.length}
        </div>`
    }`;
}

/** A long list that is read from its end, as a conversation is: its last rows, and a button for those before. */
export function longListFromEnd<Row>(id: string, rows: readonly Row[], draw: (rows: Row[]) => Markup): Markup {
  const length = shownLength(id);
  return html`
    ${
      rows.length > length &&
      html`<button type="button" class="button small" data-longer-list="${id}">Mostra i precedenti</button>`
    }
    ${draw(rows.slice(-length))}`;
}

export function lengthenList(id: string): void {
  appState.listSteps = { ...appState.listSteps, [id]: (appState.listSteps[id] ?? 0) + 1 };
}
