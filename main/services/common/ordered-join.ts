import { concatenated } from "../../../shared/lists";

/** Items in order, each with the place of the list that it comes from. */
interface Joined<Item> {
  lists: Item[][];
  items: Item[];
  origins: number[];
}

type Order<Item> = (left: Item, right: Item) => number;

function joinAnew<Item>(lists: Item[][], order: Order<Item>): Joined<Item> {
  const entries = lists.flatMap((list, origin) => list.map((item) => ({ item, origin })));
  entries.sort((left, right) => order(left.item, right.item));
  return { lists, items: entries.map(({ item }) => item), origins: entries.map(({ origin }) => origin) };
}

/** The same with another list in the place of one. */
function withList<Item>({ lists, items, origins }: Joined<Item>, changed: number, list: Item[], order: Order<Item>) {
  const parts: Joined<Item>[] = [];
  let taken = 0;
  let gone = origins.indexOf(changed);
  const takeUntil = (end: number) => {
    while (taken < end) {
      const stop = gone < 0 ? end : Math.min(gone, end);
      parts.push({ lists, items: items.slice(taken, stop), origins: origins.slice(taken, stop) });
      taken = stop;
      if (stop !== gone) continue;
      taken += 1;
      gone = origins.indexOf(changed, taken);
    }
  };
  for (const item of [...list].sort(order)) {
    let [place, end] = [taken, items.length];
    while (place < end) {
      const middle = (place + end) >> 1;
      if ((order(items[middle]!, item) || origins[middle]! - changed) > 0) end = middle;
      else place = middle + 1;
    }
    takeUntil(place);
    parts.push({ lists, items: [item], origins: [changed] });
  }
  takeUntil(items.length);
  return {
    lists: lists.with(changed, list),
    items: concatenated(parts.map((part) => part.items)),
    origins: concatenated(parts.map((part) => part.origins)),
  };
}

/**
 * Puts lists together in one order; equal items stay in the order of their lists. Lists that were there the last time are
 * not sorted again: a change to one client costs that client's items, not everybody's.
 */
export function orderedJoin<Item>(order: Order<Item>): (lists: Item[][]) => Item[] {
  let known: Joined<Item> = { lists: [], items: [], origins: [] };
  return (lists) => {
    const [only = [], ...others] = lists;
    if (others.length === 0) return only.toSorted(order);
    const changed = [...lists.keys()].filter((place) => lists[place] !== known.lists[place]);
    const isLike = lists.length === known.lists.length && changed.length < 5;
    known = isLike
      ? changed.reduce((joined, place) => withList(joined, place, lists[place]!, order), known)
      : joinAnew(lists, order);
    return known.items;
  };
}
