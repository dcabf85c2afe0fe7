import { isDeepStrictEqual } from "node:util";
import { type CollectionKey, collectionKeys, type Snapshot, settingsKeys } from "../../shared/contracts";
import { freeze, newestFirst } from "./changes";
import type { CentralSession } from "./data-store";
import type { Keep } from "./json-reader";
import { migrateSnapshot, withoutRubbish } from "./migration";
import { asReceived, rememberReceived } from "./received";
import { recordsById } from "./remember";
import {
  applySnapshotDelta,
  changedPlaces,
  followingDelta,
  type SnapshotDelta,
  snapshotDeltaConflicts,
  snapshotDeltaSize,
} from "./snapshot-delta";

/** The central server's document as this workstation knows it. */
export interface HeldDocument {
  snapshot: Snapshot;
  /** None when it isn't known which revision holds just this. */
  revision: number | undefined;
  /** By the clock that nobody sets. */
  confirmedAt: number;
  /** Just as the server sent it, without changes made here since. */
  isServed: boolean;
}

/** What the server sends when it is asked for the document. */
export interface SnapshotAnswer {
  snapshot: Snapshot;
  session?: CentralSession;
  revision?: unknown;
}

/** The server's answer to a change package. */
export interface ChangeAnswer {
  revision?: unknown;
  /** What the server made of the change, over the document as it was sent. */
  confirmation?: SnapshotDelta;
  duplicate?: boolean;
}

// The server sends all records anew after every change of a colleague's. What is as it was stays the object that it was:
// it is held once, nothing is computed from it again, and the page isn't sent it again.

/** The record that is held where another one has come. */
function heldRecord(held: Snapshot, key: CollectionKey, record: unknown, place: number): object | undefined {
  const records = held[key] as { id: string }[];
  const id = (record as { id?: string } | null)?.id;
  return id ? recordsById(records).get(id) : records[place];
}

/** Takes the records of an answer as they arrive. */
export function keepReceived(held: HeldDocument | undefined): Keep | undefined {
  if (!held) return undefined;
  return (record, [, key], place) => {
    if (!collectionKeys.includes(key as CollectionKey)) return record;
    const known = asReceived(heldRecord(held.snapshot, key as CollectionKey, record, place));
    return isDeepStrictEqual(known, record) ? known : record;
  };
}

/** Also what the migration completes or adds is the same again. */
function keepCompleted(snapshot: Snapshot, held: Snapshot): Snapshot {
  const lists = collectionKeys.map((key) => {
    const known: readonly object[] = held[key];
    const list = snapshot[key].map((record, place) => same(record, heldRecord(held, key, record, place)));
    return [key, list.length === known.length && list.every((record, place) => record === known[place]) ? known : list];
  });
  const settings = settingsKeys.map((key) => [key, same(snapshot[key], held[key])]);
  return { ...snapshot, ...Object.fromEntries([...lists, ...settings]) };
}

/** The known one where both are alike, here and on the server. */
function same(value: object, known: object | undefined): object {
  const isSame = isDeepStrictEqual(value, known) && isDeepStrictEqual(asReceived(value), asReceived(known));
  return known && isSame ? known : value;
}

/** The held document itself when it comes again: whatever was computed from its collections then stays remembered. */
export function receiveDocument(answer: SnapshotAnswer, held: HeldDocument | undefined): HeldDocument {
  const revision = wholeNumber(answer.revision);
  const confirmedAt = performance.now();
  if (held?.isServed && revision !== undefined && revision === held.revision) return { ...held, confirmedAt };

  const received = freeze(withoutRubbish(answer.snapshot));
  const migrated = freeze(migrateSnapshot(received));
  rememberReceived(received, migrated);
  const inOrder = { ...migrated, securityEvents: newestFirst(migrated.securityEvents) };
  const snapshot = freeze(held ? keepCompleted(inOrder, held.snapshot) : inOrder);
  return { snapshot, revision, confirmedAt, isServed: true };
}

/** The document after the server has taken a change; none when only the server can tell what it looks like. */
export function confirmDocument(
  held: HeldDocument,
  next: Snapshot,
  { revision, confirmation, duplicate }: ChangeAnswer,
): HeldDocument | undefined {
  if (duplicate && !confirmation) return undefined;
  try {
    const snapshot = confirmation ? freeze(applySnapshotDelta(next, confirmation)) : next;
    const following = followingRevision(held.revision, revision);
    return { snapshot, revision: following, confirmedAt: performance.now(), isServed: false };
  } catch {
    return undefined;
  }
}

/** Revisions in between hold changes of others, which this workstation has yet to see. */
function followingRevision(known: number | undefined, answered: unknown): number | undefined {
  const revision = wholeNumber(answered);
  if (revision === undefined) return known;
  return known !== undefined && revision === known + 1 ? revision : undefined;
}

/** What a change computes or cuts anew whenever it runs. */
const recomputedCollections: string[] = ["managementSeries", "securityEvents"];

/** What a change notes by itself beside what its user has decided. */
const notedFields = [
  "updatedAt",
  "lastBackupAt",
  "lastExportAt",
  "lastSyncAt",
  "lastMessageAt",
  "unreadBySupport",
  "unreadByCustomer",
];

/**
 * Whether a change that was refused, and has run again on the newer document, would take back what a colleague has
 * decided since it ran first. When both touched the same record, each may have changed something else in it.
 */
export function undoesOthers(delta: SnapshotDelta, before: HeldDocument, newer: HeldDocument): boolean {
  const lasting = lastingChanges(delta);
  const former = changedPlaces(before.snapshot, lasting);
  return changedPlaces(newer.snapshot, lasting).some(({ current, value }, place) => {
    const was = former[place]!.current;
    if (!current || !value) return !isDeepStrictEqual(was, current);
    return Object.keys({ ...was, ...current }).some((field) => {
      const [first, second, third] = [was ?? {}, current, value].map((record) => Reflect.get(record, field));
      return !notedFields.includes(field) && !isDeepStrictEqual(first, second) && !isDeepStrictEqual(second, third);
    });
  });
}

/** What a newer document says of a change: others may have changed the same since, and then nobody can tell. */
export type Fate = "stored" | "missing" | "unclear";

export function fateOfChange(delta: SnapshotDelta, { snapshot }: HeldDocument): Fate {
  const lasting = lastingChanges(delta);
  if (holdsLasting(delta) && snapshotDeltaConflicts(snapshot, followingDelta(lasting)).length === 0) return "stored";
  return snapshotDeltaConflicts(snapshot, lasting).length === 0 ? "missing" : "unclear";
}

/** Whether a package brings more than what is made anew with every change. */
export function holdsLasting(delta: SnapshotDelta): boolean {
  return snapshotDeltaSize(lastingChanges(delta)) > 0;
}

function lastingChanges(delta: SnapshotDelta): SnapshotDelta {
  return { ...delta, records: delta.records.filter(({ collection }) => !recomputedCollections.includes(collection)) };
}

/** Whether both packages add records to the same list, as a change does that is made once more. */
export function addsAlike(delta: SnapshotDelta, other: SnapshotDelta): boolean {
  const lists = new Set(addedRecords(other).map(({ collection }) => collection));
  return addedRecords(delta).some(({ collection }) => lists.has(collection));
}

function addedRecords(delta: SnapshotDelta): SnapshotDelta["records"] {
  return lastingChanges(delta).records.filter(({ beforeHash }) => beforeHash === null);
}

function wholeNumber(value: unknown): number | undefined {
  return Number.isInteger(value) ? (value as number) : undefined;
}
