import {
  type CollectionKey,
  collectionKeys,
  type SettingsKey,
  type Snapshot,
  settingsKeys,
} from "../../shared/contracts";
import { type SnapshotKey, snapshotValueChanged, snapshotValueHash } from "./canonical";

/** A change package: the records and settings objects that changed, each with the hash of what it replaces. */
export interface SnapshotDelta {
  packageId: string;
  schemaVersion: "1.1";
  sentAt: string;
  /** The revision that the package was computed from, 0 when none is known. */
  revision: number;
  records: RecordChange[];
  settings: SettingsChange[];
}

export interface RecordChange {
  collection: CollectionKey;
  id: string;
  operation: "upsert" | "delete";
  /** Null for a record that did not exist. */
  beforeHash: string | null;
  value?: object;
}

export interface SettingsChange {
  setting: SettingsKey;
  beforeHash: string;
  value: object;
}

/** A document as the server holds it: an older one lacks what the migration adds. */
export type ReceivedSnapshot = Partial<Snapshot>;

/** A record, or a settings object, whose key is also its id. */
interface Place {
  key: SnapshotKey;
  id: string;
}

export class SnapshotDeltaConflictError extends Error {
  override readonly name = "SnapshotDeltaConflictError";

  constructor({ key, id }: Place) {
    super(`Il record ${key}/${id} e stato aggiornato da un'altra postazione.`);
  }
}

/** Collects what a change did to a document. The hashes are those of the records as they were received. */
export function createSnapshotDelta(
  before: Snapshot,
  after: Snapshot,
  { revision, packageId, received = before }: { revision: number; packageId: string; received?: ReceivedSnapshot },
): SnapshotDelta {
  return {
    packageId,
    schemaVersion: "1.1",
    sentAt: new Date().toISOString(),
    revision,
    records: collectionKeys.flatMap((key) => recordChanges(key, before[key], after[key], received[key])),
    settings: settingsKeys
      .filter((key) => snapshotValueChanged(key, before[key], after[key]))
      .map((key) => ({ setting: key, beforeHash: snapshotValueHash(key, received[key]), value: after[key] })),
  };
}

/** How many changes a package holds; without any there is nothing to send. */
export function snapshotDeltaSize(delta: SnapshotDelta): number {
  return delta.records.length + delta.settings.length;
}

/** Applies a package as a whole, or fails and applies nothing. */
export function applySnapshotDelta<Document extends ReceivedSnapshot>(document: Document, delta: SnapshotDelta) {
  const [conflict] = snapshotDeltaConflicts(document, delta);
  if (conflict) throw new SnapshotDeltaConflictError(conflict);
  return mergeSnapshotDelta(document, delta);
}

/** What a package would replace although it has changed since the package was made. */
export function snapshotDeltaConflicts(document: ReceivedSnapshot, delta: SnapshotDelta): Place[] {
  const records = touchedCollections(delta).flatMap(([key, changes]) => {
    const current = recordsByIdentity(key, document[key], (id) => changes.has(id));
    return [...changes.values()]
      .filter(({ id, beforeHash }) => hashOfRecord(key, current.get(id)) !== beforeHash)
      .map(({ id }) => ({ key, id }));
  });
  const settings = delta.settings
    .filter(({ setting, beforeHash }) => snapshotValueHash(setting, document[setting]) !== beforeHash)
    .map(({ setting }) => ({ key: setting, id: setting }));
  return [...records, ...settings];
}

/** Puts the values of a package into a document, whatever stands there. */
export function mergeSnapshotDelta<Document extends ReceivedSnapshot>(document: Document, delta: SnapshotDelta) {
  const merged: Document = { ...document };
  for (const [key, changes] of touchedCollections(delta)) {
    Object.assign(merged, { [key]: mergeRecords(key, document[key], changes) });
  }
  for (const { setting, value } of delta.settings) Object.assign(merged, { [setting]: value });
  return merged;
}

/** What a record is known by. Rows without an id of their own go by their position. */
export function snapshotRecordId(collection: CollectionKey, record: object, position: number): string {
  const { id, companyId, year, month } = record as Record<string, unknown>;
  if (collection !== "managementSeries") return filledText(id) ?? `${collection}-${position}`;
  const yearText = Number.isFinite(year) ? String(year) : filledText(year);
  return [filledText(companyId) ?? "global", yearText ?? "legacy", filledText(month) ?? `row-${position}`].join(":");
}

function filledText(value: unknown): string | undefined {
  return typeof value === "string" && value.trim() !== "" ? value : undefined;
}

function hashOfRecord(collection: CollectionKey, record: object | undefined): string | null {
  return record ? snapshotValueHash(collection, record) : null;
}

/** The records that are wanted, by identity. Of two with the same one the first counts, as for every other reader. */
function recordsByIdentity(
  collection: CollectionKey,
  records: readonly object[] = [],
  isWanted: (id: string, position: number) => boolean,
): Map<string, object> {
  const found = new Map<string, object>();
  records.forEach((record, position) => {
    const id = snapshotRecordId(collection, record, position);
    if (isWanted(id, position) && !found.has(id)) found.set(id, record);
  });
  return found;
}

function recordChanges(
  collection: CollectionKey,
  before: readonly object[],
  after: readonly object[],
  received: readonly object[] | undefined,
): RecordChange[] {
  if (before === after) return [];
  const differs = (old?: object, current?: object) => snapshotValueChanged(collection, old, current);
  const { start, beforeEnd, afterEnd } = changedStretch(collection, before, after);
  const old = recordsByIdentity(collection, before, (_, position) => position >= start && position < beforeEnd);
  const current = recordsByIdentity(collection, after, (_, position) => position >= start && position < afterEnd);
  const changed = new Set([...old.keys(), ...current.keys()].filter((id) => differs(old.get(id), current.get(id))));
  const originals = recordsByIdentity(collection, received, (id) => changed.has(id));

  return [...changed].flatMap((id): RecordChange[] => {
    const value = current.get(id);
    const beforeHash = hashOfRecord(collection, originals.get(id));
    if (value) return [{ collection, id, operation: "upsert", beforeHash, value }];
    return beforeHash ? [{ collection, id, operation: "delete", beforeHash }] : [];
  });
}

/**
 * Where two states of a collection differ. Before and after that stretch stand the same objects under the same
 * identities: they need no hash, and so a package costs what changed.
 */
function changedStretch(collection: CollectionKey, before: readonly object[], after: readonly object[]) {
  const isUnchanged = (old: number, current: number) =>
    before[old] === after[current] &&
    snapshotRecordId(collection, before[old]!, old) === snapshotRecordId(collection, after[current]!, current);

  const shorter = Math.min(before.length, after.length);
  let start = 0;
  while (start < shorter && isUnchanged(start, start)) start += 1;
  let [beforeEnd, afterEnd] = [before.length, after.length];
  while (beforeEnd > start && afterEnd > start && isUnchanged(beforeEnd - 1, afterEnd - 1)) {
    beforeEnd -= 1;
    afterEnd -= 1;
  }
  return { start, beforeEnd, afterEnd };
}

/** The changes of a package by identity, collection by collection. */
function touchedCollections({ records }: SnapshotDelta): [CollectionKey, Map<string, RecordChange>][] {
  return collectionKeys
    .map((key): [CollectionKey, Map<string, RecordChange>] => [
      key,
      new Map(records.filter(({ collection }) => collection === key).map((change) => [change.id, change])),
    ])
    .filter(([, changes]) => changes.size > 0);
}

function mergeRecords(
  collection: CollectionKey,
  records: readonly object[] = [],
  changes: Map<string, RecordChange>,
): object[] {
  const waiting = new Map(changes);
  const merged: object[] = [];
  records.forEach((record, position) => {
    const change = waiting.get(snapshotRecordId(collection, record, position));
    if (!change) merged.push(record);
    else if (change.operation === "upsert") merged.push(newValue(change, position));
    if (change) waiting.delete(change.id);
  });
  for (const change of waiting.values()) {
    if (change.operation === "upsert") merged.push(newValue(change, merged.length));
  }
  return merged;
}

function newValue({ collection, id, value }: RecordChange, position: number): object {
  if (!value) throw new Error(`Valore mancante per ${collection}/${id}.`);
  if (snapshotRecordId(collection, value, position) !== id) {
    throw new Error(`Identificativo incoerente per ${collection}/${id}.`);
  }
  return value;
}
