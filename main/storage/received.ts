import { collectionKeys, type Snapshot, settingsKeys } from "../../shared/contracts";

/** What the server holds in place of records that the migration completed; nothing for those that it added. */
const originals = new WeakMap<object, object | undefined>();

/** A record or settings object as the server knows it: a change must name that one as the one it replaces. */
export function asReceived(value: object | undefined): object | undefined {
  return value && originals.has(value) ? originals.get(value) : value;
}

/** Remembers the records that a migration completed. It leaves them in their places and adds others at the end. */
export function rememberReceived(received: Snapshot, migrated: Snapshot): void {
  for (const key of settingsKeys) {
    if (migrated[key] !== received[key]) originals.set(migrated[key], received[key]);
  }
  for (const key of collectionKeys) {
    if (migrated[key] === received[key]) continue;
    const current = new Set<object>(received[key]);
    migrated[key].forEach((record, position) => {
      if (!current.has(record)) originals.set(record, received[key]?.[position]);
    });
  }
}
