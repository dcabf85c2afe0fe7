/**
 * Puts lists together in one order; equal items stay in the order of their lists. What was there the last time is not
 * sorted again: a change to one client costs what has changed, not all that the firm has.
 */
export function orderedJoin<Item>(order: (left: Item, right: Item) => number): (lists: Item[][]) => Item[] {
  let known: Item[][] = [];
  let items: Item[] = [];
  /** The place of the list that each item comes from. */
  let origins: number[] = [];

  function joinAnew(lists: Item[][]): void {
    const entries = lists.flatMap((list, origin) => list.map((item) => ({ item, origin })));
    entries.sort((left, right) => order(left.item, right.item));
    items = entries.map(({ item }) => item);
    origins = entries.map(({ origin }) => origin);
  }

  function replaceList(origin: number, list: Item[]): void {
    const before = new Set(known[origin]);
    const places = new Map(list.map((item, place) => [item, place]));
    for (const item of before) {
      if (places.has(item)) continue;
      const start = firstPlace(items.length, (place) => order(items[place]!, item) >= 0);
      const place = items.indexOf(item, start);
      items.splice(place, 1);
      origins.splice(place, 1);
    }
    for (const [item, placeInList] of places) {
      if (before.has(item)) continue;
      const place = firstPlace(items.length, (at) => {
        const other = items[at]!;
        return (order(other, item) || origins[at]! - origin || places.get(other)! - placeInList) > 0;
      });
      items.splice(place, 0, item);
      origins.splice(place, 0, origin);
    }
  }

  return (lists) => {
    const [only = [], ...others] = lists;
    if (others.length === 0) return only.toSorted(order);
    const changed = [...lists.keys()].filter((place) => lists[place] !== known[place]);
    if (lists.length !== known.length || changed.length > 4) {
      joinAnew(lists);
    } else {
      // Whoever was given the last list keeps it as it was.
      items = [...items];
      for (const place of changed) replaceList(place, lists[place]!);
    }
    known = lists;
    return items;
  };
}

/** The first place from which on something holds; the length, where it never does. */
function firstPlace(length: number, holds: (place: number) => boolean): number {
  let [start, end] = [0, length];
  while (start < end) {
    const middle = (start + end) >> 1;
    if (holds(middle)) end = middle;
    else start = middle + 1;
  }
  return start;
}
