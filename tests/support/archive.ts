import { freeze } from "../../main/storage/changes";
import { collectionKeys, type Snapshot, settingsKeys } from "../../shared/contracts";

type RecordsOf<Parts> = {
  [Key in keyof Parts]?: Parts[Key] extends (infer Item)[] ? Partial<Item>[] : Partial<Parts[Key]>;
};

/** A document with nothing in it but what a test names; its records hold only the fields that matter there. */
export function archive(parts: RecordsOf<Snapshot> = {}): Snapshot {
  const empty = [...collectionKeys.map((key) => [key, []]), ...settingsKeys.map((key) => [key, {}])];
  return freeze({ ...Object.fromEntries(empty), ...parts });
}
