import { isDeepStrictEqual } from "node:util";

// Whatever is current already comes back itself: an unchanged record then costs nothing, wherever documents are
// compared by identity.

/** The record with the fields it lacks; null counts as lacking. */
export function withDefaults<Item extends object>(record: Item, defaults: Partial<Item>): Item {
  const missing: Partial<Item> = {};
  let isComplete = true;
  for (const key in defaults) {
    if (record[key] != null || defaults[key] == null) continue;
    missing[key] = defaults[key];
    isComplete = false;
  }
  return isComplete ? record : { ...record, ...missing };
}

/** The record with these fields, whatever it held there. */
export function withFields<Item extends object>(record: Item, fields: Partial<Item>): Item {
  return keepEqual(record, { ...record, ...fields });
}

/** The stored value when the wanted one says the same. */
export function keepEqual<Value>(stored: Value, wanted: Value): Value {
  return isDeepStrictEqual(stored, wanted) ? stored : wanted;
}

export function updateAll<Item>(records: Item[], update: (record: Item) => Item): Item[] {
  const updated = records.map(update);
  return updated.some((record, position) => record !== records[position]) ? updated : records;
}

/** The list followed by what it lacks of the given records. */
export function withMissing<Item>(records: Item[], wanted: Item[], key: (record: Item) => string): Item[] {
  const known = new Set(records.map(key));
  const missing = wanted.filter((record) => !known.has(key(record)));
  return missing.length > 0 ? [...records, ...missing] : records;
}

/** A document, or a record, whose lists hold nothing that is missing. */
export function withoutGaps<Item extends object>(item: Item): Item {
  let complete = item;
  for (const key in item) {
    const list: unknown = item[key];
    if (Array.isArray(list) && list.includes(null))
      complete = { ...complete, [key]: list.filter((entry) => entry !== null) };
  }
  return complete;
}
