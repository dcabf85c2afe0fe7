import { remembered } from "../../shared/remember";

const recordsById = remembered(
  <Item extends { id: string }>(records: Item[]): ReadonlyMap<string | undefined, Item> =>
    new Map(records.map((record) => [record.id, record])),
);

/** The record with this id in a loaded collection. */
export function recordById<Item extends { id: string }>(records: Item[], id: string | undefined): Item | undefined {
  return recordsById(records).get(id) as Item | undefined;
}
