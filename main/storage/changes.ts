import { randomUUID } from "node:crypto";
import { create } from "mutative";
import { type CollectionKey, collectionKeys, type SecurityEvent, type Snapshot } from "../../shared/contracts";
import { descending } from "../../shared/lists";
import type { NewSecurityEvent } from "./data-store";
import { reading } from "./draft";
import { knownTypes } from "./migration/known-types";
import { wrongField } from "./migration/records";
import { changedStretch } from "./stretch";

const keptSecurityEvents = 500;
const dayMs = 86_400_000;

/** A record that a change rests on and leaves as it is. */
export interface Foundation {
  collection: CollectionKey;
  id: string;
}

/** By the draft of the change. */
const foundations = new WeakMap<Snapshot, Foundation[]>();

/**
 * Says that a change holds only as long as a record stays what it is. When a colleague has changed that one at the same
 * moment, the central server refuses the change, and it runs again on what he has left.
 */
export function restOn(draft: Snapshot, collection: CollectionKey, id: string): void {
  foundations.set(draft, [...(foundations.get(draft) ?? []), { collection, id }]);
}

/**
 * Runs a change on a draft of the document. What it returns may be, or hold, records of the draft: they come back as
 * the records of the next document.
 */
export function applyChange<Result>(
  snapshot: Snapshot,
  change: (draft: Snapshot) => Result,
): { next: Snapshot; result: Result; restsOn: Foundation[] } {
  const outcome: { next: Snapshot; result?: Result } = { next: snapshot };
  let restsOn: Foundation[] = [];
  const { next, result } = create(outcome, (draft: typeof outcome) => {
    const document = draft.next;
    draft.result = change(document);
    restsOn = foundations.get(document) ?? [];
  });
  assertShown(snapshot, next);
  return { next: freeze(next), result: result as Result, restsOn };
}

/** Nobody's list could be read any more once it holds a record with a number in place of a text. */
function assertShown(before: Snapshot, after: Snapshot): void {
  for (const key of collectionKeys) {
    if (after[key] === before[key]) continue;
    const [former, current]: (readonly object[])[] = [before[key] ?? [], after[key]];
    const { start, beforeEnd, afterEnd } = changedStretch(former!, current!);
    const known = new Set(former!.slice(start, beforeEnd));
    for (const record of current!.slice(start, afterEnd)) {
      const field = known.has(record) ? undefined : wrongField(record, knownTypes[key]);
      if (field) throw new Error(`Il campo "${field}" non ha un valore valido.`);
    }
  }
}

/**
 * Freezes what is not frozen yet. A stray write then fails at once, and a change that replaces a whole collection stays
 * cheap, because a draft searches what it is given for other drafts and passes over frozen records.
 */
export function freeze<Value>(value: Value): Value {
  if (typeof value !== "object" || value === null || Object.isFrozen(value)) return value;
  if (Array.isArray(value) && value.length >= longList) return freezeRecords(value);
  for (const part of Array.isArray(value) ? value : Object.values(value)) if (typeof part === "object") freeze(part);
  return Object.freeze(value);
}

/** From this length on a list itself stays as it is: `filter` and `find` take four times as long on a frozen one. */
const longList = 1000;
const longLists = new WeakSet<object>();

function freezeRecords<List extends unknown[]>(list: List): List {
  if (longLists.has(list)) return list;
  for (const record of list) freeze(record);
  longLists.add(list);
  return list;
}

/** Puts an event into the log, inside a change, and keeps the newest ones. */
export function withSecurityEvent(draft: Snapshot, event: NewSecurityEvent, kept = keptSecurityEvents): SecurityEvent {
  const added = { id: randomUUID(), occurredAt: new Date().toISOString(), ...event };
  draft.securityEvents = newestFirst([added, ...reading(draft.securityEvents)]).slice(0, kept);
  return added;
}

/**
 * The central server keeps the log in an order of its own. An event of days to come was dated by a wrong clock: it
 * counts as the oldest, or it would outlive all that really happens.
 */
export function newestFirst(events: readonly SecurityEvent[]): SecurityEvent[] {
  const tomorrow = new Date(Date.now() + dayMs).toISOString();
  return events.toSorted(descending(({ occurredAt }) => (occurredAt > tomorrow ? "" : occurredAt)));
}
