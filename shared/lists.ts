type Key<Item> = (item: Item) => string | number;

function compareBy<Item>(keys: Key<Item>[], left: Item, right: Item): number {
  for (const key of keys) {
    const one = key(left);
    const other = key(right);
    if (one !== other) return one < other ? -1 : 1;
  }
  return 0;
}

/** An order for `sort`: by the first key, within equals by the next. Texts compare letter by letter, as dates need. */
export function ascending<Item>(...keys: Key<Item>[]): (left: Item, right: Item) => number {
  return (left, right) => compareBy(keys, left, right);
}

export function descending<Item>(...keys: Key<Item>[]): (left: Item, right: Item) => number {
  return (left, right) => compareBy(keys, right, left);
}

/** The order in which an Italian reader looks for names. */
export const compareItalian = new Intl.Collator("it").compare;

/** The order of names that hold numbers: "Fattura 9" before "Fattura 10". */
export const compareNumbered = new Intl.Collator("it", { numeric: true }).compare;

/** The order of names for records. */
export function alphabetical<Item>(name: (item: Item) => string): (left: Item, right: Item) => number {
  return (left, right) => compareItalian(name(left), name(right));
}

/** Lists put together; faster than `flat` by far. */
export function concatenated<Item>([first = [], ...others]: Item[][]): Item[] {
  return first.concat(...others);
}

/** The items under each key, in their order. */
export function groupBy<Item, GroupKey>(items: readonly Item[], key: (item: Item) => GroupKey): Map<GroupKey, Item[]> {
  const groups = new Map<GroupKey, Item[]>();
  for (const item of items) {
    const own = key(item);
    const group = groups.get(own);
    if (group) group.push(item);
    else groups.set(own, [item]);
  }
  return groups;
}

/** What is said once of all items together; nothing when there are none. */
export function ifAny<Item, Said>(items: readonly Item[], say: (count: number, first: Item) => Said): Said[] {
  return items.length > 0 ? [say(items.length, items[0]!)] : [];
}
