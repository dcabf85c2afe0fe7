import { current, isDraft } from "mutative";

/**
 * A value as it stands inside a change, for reading only. Walking a collection of a draft makes a draft of every record
 * on the way; walking `reading(draft.invoices)` costs a plain loop.
 */
export function reading<Value>(value: Value): Value {
  return isDraft(value) ? current(value as object as Value & object) : value;
}

/** The first record that fits, ready to be changed when the collection belongs to a draft. */
export function findRecord<Item>(records: Item[], fits: (record: Item) => boolean): Item | undefined {
  const position = reading(records).findIndex(fits);
  return position < 0 ? undefined : records[position];
}

/** The record with this id, ready to be changed when the collection belongs to a draft. */
export function recordById<Item extends { id: string }>(records: Item[], id: string | undefined): Item | undefined {
  return findRecord(records, (record) => record.id === id);
}

/** Overwrites the record that has this id; a new one goes to the head of the collection. */
export function putRecord<Item extends { id: string }>(records: Item[], record: Item): Item {
  const existing = recordById(records, record.id);
  if (existing) return Object.assign(existing, record);
  records.unshift(record);
  return record;
}
