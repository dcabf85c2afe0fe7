import {
  type CollectionKey,
  collectionKeys,
  type ManagementSeriesPoint,
  type SettingsKey,
  type Snapshot,
  settingsKeys,
} from "../../shared/contracts";
import { groupBy } from "../../shared/lists";
import { type SnapshotKey, snapshotValueChanged, snapshotValueHash } from "./canonical";
import type { Foundation } from "./changes";
import { recordById } from "./draft";
import { asReceived } from "./received";
import { changedStretch } from "./stretch";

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

interface RecordChange {
  collection: CollectionKey;
  id: string;
  operation: "upsert" | "delete";
  /** Null for a record that did not exist. */
  beforeHash: string | null;
  value?: object;
}

interface SettingsChange {
  setting: SettingsKey;
  beforeHash: string;
  value: object;
}

/** A record, or a settings object, whose key is also its id. */
interface Place {
  key: SnapshotKey;
  id: string;
}

class SnapshotDeltaConflictError extends Error {
  override readonly name = "SnapshotDeltaConflictError";

  constructor({ key, id }: Place) {
    super(`Il record ${key}/${id} e stato aggiornato da un'altra postazione.`);
  }
}

/** Collects what a change did to a document. */
export function createSnapshotDelta(
  before: Snapshot,
  after: Snapshot,
  revision: number,
  packageId: string,
): SnapshotDelta {
  return {
    packageId,
    schemaVersion: "1.1",
    sentAt: new Date().toISOString(),
    revision,
    records: collectionKeys.flatMap((key) => recordChanges(key, before[key], after[key])),
    settings: settingsKeys
      .filter((key) => snapshotValueChanged(key, before[key], after[key]))
      .map((key) => ({ setting: key, beforeHash: settingsHash(key, before[key]), value: after[key] })),
  };
}

/**
 * The package as it is sent: with the records that its change rests on, as the server has them. It puts them back as they
 * were, and refuses all when one of them has changed.
 */
export function withFoundations(delta: SnapshotDelta, before: Snapshot, restsOn: Foundation[]): SnapshotDelta {
  const known = new Set(delta.records.map(({ collection, id }) => `${collection}/${id}`));
  const unchanged = restsOn.flatMap(({ collection, id }): RecordChange[] => {
    const value = asReceived(recordById<{ id: string }>(before[collection] as { id: string }[], id));
    const place = `${collection}/${id}`;
    if (!value || known.has(place)) return [];
    known.add(place);
    return [{ collection, id, operation: "upsert", beforeHash: snapshotValueHash(collection, value), value }];
  });
  return { ...delta, records: [...delta.records, ...unchanged] };
}

/** How many changes a package holds; without any there is nothing to send. */
export function snapshotDeltaSize(delta: SnapshotDelta): number {
  return delta.records.length + delta.settings.length;
}

/** Applies a package as a whole, or fails and applies nothing. */
export function applySnapshotDelta(snapshot: Snapshot, delta: SnapshotDelta): Snapshot {
  const [conflict] = snapshotDeltaConflicts(snapshot, delta);
  if (conflict) throw new SnapshotDeltaConflictError(conflict);
  const collections = changedCollections(delta).map(([key, changes]) => [key, applied(key, snapshot[key], changes)]);
  const settings = delta.settings.map(({ setting, value }) => [setting, value]);
  return { ...snapshot, ...Object.fromEntries([...collections, ...settings]) };
}

/** What a package would replace although it has changed since the package was made. */
export function snapshotDeltaConflicts(snapshot: Snapshot, delta: SnapshotDelta): Place[] {
  return changedPlaces(snapshot, delta).filter(({ beforeHash, currentHash }) => beforeHash !== currentHash());
}

interface ChangedPlace extends Place {
  beforeHash: string | null;
  currentHash(): string | null;
  /** What a document holds there, and what the package puts in its place. */
  current?: object;
  value?: object;
}

/** The places that a package changes, as they are in a document; for each of two documents in the same order. */
export function changedPlaces(snapshot: Snapshot, delta: SnapshotDelta): ChangedPlace[] {
  const records = changedCollections(delta).flatMap(([key, changes]) => {
    const found = findRecords(key, snapshot[key], changes);
    return [...changes.values()].map(({ id, beforeHash, value }) => {
      const current = found.get(id)?.record;
      return { key, id, beforeHash, currentHash: () => recordHash(key, current), current, value };
    });
  });
  const settings = delta.settings.map(({ setting: key, beforeHash, value }) => {
    const current = snapshot[key];
    return { key, id: key, beforeHash, currentHash: () => settingsHash(key, current), current, value };
  });
  return [...records, ...settings];
}

/** A package that fits only where this one has been applied. */
export function followingDelta(delta: SnapshotDelta): SnapshotDelta {
  return {
    ...delta,
    records: delta.records.map((change) => ({
      ...change,
      beforeHash: change.value ? snapshotValueHash(change.collection, change.value) : null,
    })),
    settings: delta.settings.map((change) => ({
      ...change,
      beforeHash: snapshotValueHash(change.setting, change.value),
    })),
  };
}

/** What a record is known by. Rows without an id of their own go by their position. */
function snapshotRecordId(collection: CollectionKey, record: object, position: number): string {
  if (collection === "managementSeries") return monthId(record, position);
  return nonBlank(Reflect.get(record, "id")) ?? `${collection}-${position}`;
}

function monthId(point: Partial<ManagementSeriesPoint>, position: number): string {
  const { companyId, year, month } = point;
  const yearText = Number.isFinite(year) ? String(year) : nonBlank(year);
  return [nonBlank(companyId) ?? "global", yearText ?? "legacy", nonBlank(month) ?? `row-${position}`].join(":");
}

function nonBlank(value: unknown): string | undefined {
  return typeof value === "string" && value.trim() !== "" ? value : undefined;
}

function settingsHash(key: SettingsKey, value: object | undefined): string {
  return snapshotValueHash(key, asReceived(value));
}

/** Null for a record that the server does not have. */
function recordHash(key: CollectionKey, record: object | undefined): string | null {
  const received = asReceived(record);
  return received ? snapshotValueHash(key, received) : null;
}

function recordChanges(collection: CollectionKey, before: readonly object[], after: readonly object[]): RecordChange[] {
  if (before === after) return [];
  // Only the stretch that differs is looked at, so that a package costs what changed.
  const { start, beforeEnd, afterEnd } = changedStretch(before, after);
  const mayMove = !collectionsWithoutIds.includes(collection);
  const old = recordsByIdentity(collection, before, start, mayMove ? beforeEnd : before.length);
  const current = recordsByIdentity(collection, after, start, mayMove ? afterEnd : after.length);
  return [...new Set([...old.keys(), ...current.keys()])]
    .filter((id) => snapshotValueChanged(collection, old.get(id), current.get(id)))
    .flatMap((id) => changesOfRecord(collection, id, old.get(id), current.get(id)));
}

/** In these collections a row may be known by its position: one that moves counts as another. */
const collectionsWithoutIds: CollectionKey[] = ["managementSeries", "conservationSettings"];

/** Of two records with one identity the first counts, as for every other reader. */
function recordsByIdentity(collection: CollectionKey, records: readonly object[], start: number, end: number) {
  const found = new Map<string, object>();
  for (let position = start; position < end; position += 1) {
    const id = snapshotRecordId(collection, records[position]!, position);
    if (!found.has(id)) found.set(id, records[position]!);
  }
  return found;
}

function changesOfRecord(collection: CollectionKey, id: string, before?: object, value?: object): RecordChange[] {
  const received = asReceived(before);
  const created: RecordChange = { collection, id, operation: "upsert", beforeHash: null, value };
  if (!received) return value ? [created] : [];

  // The migration gives an old month its company, and so another identity: the server still has it under the first.
  const receivedId = received === before ? id : snapshotRecordId(collection, received, 0);
  const beforeHash = snapshotValueHash(collection, received);
  const removed: RecordChange = { collection, id: receivedId, operation: "delete", beforeHash };
  if (!value) return [removed];
  return receivedId === id ? [{ ...created, beforeHash }] : [removed, created];
}

/** The changes of a package by identity, collection by collection. */
function changedCollections({ records }: SnapshotDelta): [CollectionKey, Map<string, RecordChange>][] {
  return [...groupBy(records, ({ collection }) => collection)].map(([key, changes]) => [
    key,
    new Map(changes.map((change) => [change.id, change])),
  ]);
}

function findRecords(collection: CollectionKey, records: readonly object[], wanted: ReadonlyMap<string, unknown>) {
  const found = new Map<string, { record: object; position: number }>();
  records.forEach((record, position) => {
    const id = snapshotRecordId(collection, record, position);
    if (wanted.has(id) && !found.has(id)) found.set(id, { record, position });
  });
  return found;
}

function applied(
  collection: CollectionKey,
  records: readonly object[],
  changes: ReadonlyMap<string, RecordChange>,
): object[] {
  const found = findRecords(collection, records, changes);
  const next = [...records];
  const removed = new Set<number>();
  for (const change of changes.values()) {
    const position = found.get(change.id)?.position ?? next.length;
    if (change.operation === "delete") removed.add(position);
    else next[position] = newValue(change, position);
  }
  return next.filter((_, position) => !removed.has(position));
}

function newValue({ collection, id, value }: RecordChange, position: number): object {
  if (!value) throw new Error(`Valore mancante per ${collection}/${id}.`);
  if (snapshotRecordId(collection, value, position) !== id) {
    throw new Error(`Identificativo incoerente per ${collection}/${id}.`);
  }
  return value;
}
