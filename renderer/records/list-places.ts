import { appState } from "./state";
import type { ListPlace } from "./state/shell";

// How far a user has come in each list: its page, its order, the row that he was led to.

export function placeList(id: string, changes: ListPlace): void {
  appState.lists = { ...appState.lists, [id]: { ...appState.lists[id], row: undefined, ...changes } };
}

/** Opens a list on the page that holds this row, for links that lead to it. */
export function showInList(id: string, row: string): void {
  placeList(id, { row });
}

/** Something has changed in what the lists hold: they show their beginning, in their own order. */
export function showListsFromStart(): void {
  appState.heldLists = [];
  for (const id of Object.keys(appState.lists)) placeList(id, { page: 1 });
}
