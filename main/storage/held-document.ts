import type { Snapshot } from "../../shared/contracts";
import { freeze, newestFirst } from "./changes";
import type { CentralSession } from "./data-store";
import { migrateSnapshot } from "./migration";
import { rememberReceived } from "./received";
import { applySnapshotDelta, type SnapshotDelta, snapshotDeltaConflicts } from "./snapshot-delta";

/** The central server's document as this workstation knows it. */
export interface HeldDocument {
  snapshot: Snapshot;
  /** None when it isn't known which revision holds just this. */
  revision: number | undefined;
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

/** The held document itself when it comes again: whatever was computed from its collections then stays remembered. */
export function receiveDocument(answer: SnapshotAnswer, held: HeldDocument | undefined): HeldDocument {
  const revision = wholeNumber(answer.revision);
  const confirmedAt = Date.now();
  if (held?.isServed && revision !== undefined && revision === held.revision) return { ...held, confirmedAt };

  const received = freeze(answer.snapshot);
  const migrated = freeze(migrateSnapshot(received));
  rememberReceived(received, migrated);
  const snapshot = freeze({ ...migrated, securityEvents: newestFirst(migrated.securityEvents) });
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
    return { snapshot, revision: following, confirmedAt: Date.now(), isServed: false };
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

/** Whether a refused change may simply run again: when a colleague's change has touched nothing else that it replaces. */
export function canRetryDerivedConflict(delta: SnapshotDelta, { snapshot }: HeldDocument): boolean {
  const conflicts = snapshotDeltaConflicts(snapshot, delta);
  return conflicts.length > 0 && conflicts.every(({ key }) => recomputedCollections.includes(key));
}

function wholeNumber(value: unknown): number | undefined {
  return Number.isInteger(value) ? (value as number) : undefined;
}
