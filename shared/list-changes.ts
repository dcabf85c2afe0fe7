/**
 * A list told by what is new in it. Records never change in place, so whatever is still the same record has not to be
 * sent again: a load after a change costs what has changed, not the size of the archive.
 */
export interface ListChange {
  /** The new list, piece by piece: so many records from this place of the old list on, or from `added` for place -1. */
  pieces: [place: number, count: number][];
  added: unknown[];
}

/** How far from where it should be a record is looked for. */
const near = 20;

/** Finds a record's place in a list from where it should be: near it, or anywhere once several weren't near. */
function finder(list: readonly unknown[]): (record: unknown, expected: number) => number {
  let places: Map<unknown, number> | undefined;
  let missed = 0;
  return (record, expected) => {
    for (let distance = 0; distance <= near; distance += 1) {
      if (list[expected + distance] === record) return expected + distance;
      if (list[expected - distance] === record) return expected - distance;
    }
    missed += 1;
    if (missed <= near) return -1;
    places ??= new Map(list.map((known, place) => [known, place]));
    return places.get(record) ?? -1;
  };
}

/** Few records that have moved far count as new. */
export function describeList(old: readonly unknown[], list: readonly unknown[]): ListChange {
  if (old === list && old.length > 0) return { pieces: [[0, old.length]], added: [] };
  const change: ListChange = { pieces: [], added: [] };
  const placeOf = finder(old);
  let next = 0;
  for (let position = 0; position < list.length; ) {
    const place = placeOf(list[position], next);
    let count = 1;
    if (place < 0) {
      change.added.push(list[position]);
    } else {
      while (position + count < list.length && old[place + count] === list[position + count]) count += 1;
      next = place + count;
    }
    const last = change.pieces.at(-1);
    if (place < 0 && last?.[0] === -1) last[1] += 1;
    else change.pieces.push([place, count]);
    position += count;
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
