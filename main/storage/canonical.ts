import type { CollectionKey, SettingsKey } from "../../shared/contracts";
import { sha256 } from "../sha256";

export type SnapshotKey = CollectionKey | SettingsKey;

/** How the secrets of a record look to its hash: as if there were none. */
const withoutSecrets: { [Key in SnapshotKey]?: Record<string, unknown> } = {
  users: { passwordHash: "" },
  pecMailboxSettings: { password: undefined },
};

const hashes = new WeakMap<object, string>();

/** The hash by which both ends of an exchange tell whether they hold the same record or settings object. */
export function snapshotValueHash(key: SnapshotKey, value: object | undefined): string {
  if (!value) return sha256(canonicalText(value));
  let hash = hashes.get(value);
  if (!hash) {
    hash = sha256(canonicalText({ ...value, ...withoutSecrets[key] }));
    hashes.set(value, hash);
  }
  return hash;
}

/** A new secret counts as a change, though the hashes don't show it; an emptied one does not. */
export function snapshotValueChanged(key: SnapshotKey, before: object | undefined, after: object | undefined): boolean {
  if (before === after) return false;
  if (!before || !after) return true;
  return snapshotValueHash(key, before) !== snapshotValueHash(key, after) || hasNewSecret(key, before, after);
}

function hasNewSecret(key: SnapshotKey, before: object, after: object): boolean {
  const secrets = Object.keys(withoutSecrets[key] ?? {});
  return secrets.some((name) => Reflect.get(after, name) && Reflect.get(after, name) !== Reflect.get(before, name));
}

/** The same text for the same data, whatever the order in which a record holds its keys. */
export function canonicalText(value: unknown): string {
  if (value === undefined) return "undefined";
  if (typeof value !== "object" || value === null) return JSON.stringify(value);
  if (Array.isArray(value)) return `[${value.map(canonicalText).join()}]`;
  const entries = Object.entries(value)
    .filter(([, part]) => part !== undefined)
    .sort(([one], [other]) => (one < other ? -1 : 1))
    .map(([name, part]) => `${JSON.stringify(name)}:${canonicalText(part)}`);
  return `{${entries.join()}}`;
}
