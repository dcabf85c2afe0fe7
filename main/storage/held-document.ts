import { randomUUID } from "node:crypto";
import type { Snapshot } from "../../shared/contracts";
import { freeze, newestFirst } from "./changes";
import { migrateSnapshot } from "./migration";
import {
  applySnapshotDelta,
  createSnapshotDelta,
  mergeSnapshotDelta,
  type ReceivedSnapshot,
  type SnapshotDelta,
  snapshotDeltaConflicts,
} from "./snapshot-delta";

/** The central server's document as this workstation knows it. */
export interface HeldDocument {
  /** As the server has it, which is what the hashes of a change package must speak of. */
  received: ReceivedSnapshot;
  /** The same, completed by the migration. */
  snapshot: Snapshot;
  /** None when the server does not number its documents. */
  revision: number | undefined;
  confirmedAt: number;
}

/** The server's answer to a change package. */
export interface ChangeAnswer {
  revision?: unknown;
  /** What the server made of the change, over the document as it was sent. */
  confirmation?: SnapshotDelta;
  duplicate?: boolean;
}

export function receiveDocument(received: Snapshot, revision: unknown): HeldDocument {
  const migrated = migrateSnapshot(freeze(received));
  const snapshot = freeze({ ...migrated, securityEvents: newestFirst(migrated.securityEvents) });
  return { received, snapshot, revision: wholeNumber(revision), confirmedAt: Date.now() };
}

export function changePackage({ received, snapshot, revision = 0 }: HeldDocument, next: Snapshot): SnapshotDelta {
  return createSnapshotDelta(snapshot, next, { revision, packageId: randomUUID(), received });
}

/** The document after the server has taken a change; none when only the server can tell what it looks like. */
export function confirmDocument(
  held: HeldDocument,
  next: Snapshot,
  delta: SnapshotDelta,
  { revision, confirmation, duplicate }: ChangeAnswer,
): HeldDocument | undefined {
  const confirmed = {
    received: mergeSnapshotDelta(held.received, delta),
    snapshot: next,
    revision: wholeNumber(revision) ?? held.revision,
    confirmedAt: Date.now(),
  };
  if (!confirmation) return duplicate ? undefined : confirmed;
  try {
    const received = applySnapshotDelta(confirmed.received, freeze(confirmation));
    return { ...confirmed, received, snapshot: freeze(mergeSnapshotDelta(next, confirmation)) };
  } catch {
    return undefined;
  }
}

/** What a change computes or cuts anew whenever it runs. */
const recomputedCollections: string[] = ["managementSeries", "securityEvents"];

/** Whether a refused change may simply run again: when a colleague's change has touched nothing else that it replaces. */
export function canRetryDerivedConflict(delta: SnapshotDelta, received: ReceivedSnapshot): boolean {
  const conflicts = snapshotDeltaConflicts(received, delta);
  return conflicts.length > 0 && conflicts.every(({ key }) => recomputedCollections.includes(key));
}

function wholeNumber(value: unknown): number | undefined {
  return Number.isInteger(value) ? (value as number) : undefined;
}
