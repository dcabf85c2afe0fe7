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

/**
 * The record without values of another type than its kind of record has there: another program may have sent a number in
 * place of a text, which no list could show.
 */
export function withTypes<Item extends object>(record: Item, known: Partial<Item>): Item {
  let sound = record;
  for (const key in known) {
    const value: unknown = record[key];
    if (value == null || isAlike(value, known[key])) continue;
    sound = { ...sound, [key]: retyped(value, known[key]) };
  }
  return sound;
}

/** The first field that holds a value of another type. */
export function wrongField(record: object, known: object): string | undefined {
  return Object.entries(known).find(([field, example]) => {
    const value: unknown = Reflect.get(record, field);
    return value != null && !isAlike(value, example);
  })?.[0];
}

function isAlike(value: unknown, known: unknown): boolean {
  return typeof value === typeof known && Array.isArray(value) === Array.isArray(known);
}

function retyped(value: unknown, known: unknown): unknown {
  if (typeof value === "number" && typeof known === "string") return String(value);
  return (typeof value === "string" && typeof known === "number" && Number(value)) || known;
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
