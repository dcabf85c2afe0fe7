/**
 * A list told by what is new in it. Records never change in place, so whatever is still the same record has not to be
 * sent again: a load after a change costs what has changed, not the size of the archive.
 */
export interface ListChange {
  /** The new list, piece by piece: so many records from this place of the old list on, or from `added` for place -1. */
  pieces: [place: number, count: number][];
  added: unknown[];
}

export function describeList(old: readonly unknown[], list: readonly unknown[]): ListChange {
  const change: ListChange = { pieces: [], added: [] };
  let places: Map<unknown, number> | undefined;
  const placeOf = (record: unknown) => {
    places ??= new Map(old.map((known, place) => [known, place]));
    return places.get(record) ?? -1;
  };
  let next = 0;
  for (const record of list) {
    // Most records follow one another as before, and most lists need no look-up at all.
    const place = old[next] === record ? next : placeOf(record);
    if (place < 0) change.added.push(record);
    const last = change.pieces.at(-1);
    if (last && place === next) last[1] += 1;
    else change.pieces.push([place, 1]);
    next = place < 0 ? -1 : place + 1;
  }
  return change;
}

/** The new list; the old one itself when nothing has changed. */
export function rebuildList(old: readonly unknown[], { pieces, added }: ListChange): readonly unknown[] {
  const [only, ...others] = pieces;
  if (others.length === 0 && (only?.[1] ?? 0) === old.length && (only?.[0] ?? 0) === 0) return old;
  let taken = 0;
  return pieces.flatMap(([place, count]) => {
    if (place >= 0) return old.slice(place, place + count);
    taken += count;
    return added.slice(taken - count, taken);
  });
}
