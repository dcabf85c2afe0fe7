import { appState } from "../records/state";

// A list holds still while its user works in it: however long the answer to his last click takes, his next one hits what
// he aims at. It begins with a click in the list, and ends when he leaves it, sorts it, narrows it or loads the data anew.

interface Shown {
  rows: readonly unknown[];
  /** What is no longer among its rows, and stands there as it was last. */
  settled: ReadonlySet<unknown>;
}

/** What the lists show in this drawing, and what they showed in the one before. */
let shown = new Map<string, Shown>();
let before = shown;

/** A list that was not drawn, or for another client, has been left. */
export function beginLists(): void {
  appState.heldLists = appState.heldLists.filter((place) => shown.has(place));
  before = shown;
  shown = new Map();
}

function placeOf(id: string): string {
  return `${id} ${appState.studioActiveCompanyId ?? ""}`;
}

export function holdClickedList({ target }: Event): void {
  const { list } = (target as Element).closest<HTMLElement>("[data-list]")?.dataset ?? {};
  if (list && !appState.heldLists.includes(placeOf(list))) appState.heldLists.push(placeOf(list));
}

export interface Steady<Row> {
  rows: readonly Row[];
  /** Whether a row is there only because its user has just been dealing with it. */
  isSettled: (row: Row) => boolean;
}

/**
 * The rows of a list in the order in which its user knows them; what is new stands behind the row that it follows. The
 * element that holds the list names it with `data-list`.
 */
export function steady<Row>(id: string, rows: readonly Row[], key: (row: Row) => string): Steady<Row> {
  const place = placeOf(id);
  const known = appState.heldLists.includes(place) ? before.get(place) : undefined;
  const now = known ? inKnownOrder(known.rows as Row[], rows, key) : { rows, settled: new Set<Row>() };
  shown.set(place, now);
  return { rows: now.rows, isSettled: (row) => now.settled.has(row) };
}

function inKnownOrder<Row>(known: readonly Row[], rows: readonly Row[], key: (row: Row) => string) {
  const current = new Map(rows.map((row) => [key(row), row]));
  const knownKeys = new Set(known.map(key));
  const followers = new Map<string, Row[]>();
  let last = "";
  for (const row of rows) {
    if (knownKeys.has(key(row))) last = key(row);
    else followers.set(last, [...(followers.get(last) ?? []), row]);
  }
  const settled = new Set(known.filter((row) => !current.has(key(row))));
  const ordered = known.flatMap((row) => [current.get(key(row)) ?? row, ...(followers.get(key(row)) ?? [])]);
  return { rows: [...(followers.get("") ?? []), ...ordered], settled };
}
