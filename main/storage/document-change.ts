import { describeList } from "../../shared/list-changes";

/**
 * What turns one document into another, in the form of a document: the lists and settings that have changed. Where a
 * list goes on as it was, a stretch of the former list stands in place of its records.
 */
export type DocumentChange = Record<string, unknown>;

type Stretch = [start: number, length: number];

/** Whatever has not changed is the same object in both documents. */
export function documentChange(before: object, after: object): DocumentChange {
  const known = before as Record<string, unknown>;
  const changed = Object.entries(after).filter(([key, value]) => value !== known[key]);
  return Object.fromEntries(
    changed.map(([key, value]) => [key, Array.isArray(value) ? partsOf(value, listOf(known[key])) : value]),
  );
}

/** The document after a change. */
export function changedDocument<Document extends object>(before: Document, change: DocumentChange): Document {
  const known = before as Record<string, unknown>;
  const changed = Object.entries(change).map(([key, value]) => [
    key,
    Array.isArray(value) ? joined(value, listOf(known[key])) : value,
  ]);
  return { ...before, ...Object.fromEntries(changed) };
}

function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

function partsOf(list: unknown[], former: unknown[]): unknown[] {
  const { pieces, added } = describeList(former, list);
  let taken = 0;
  return pieces.flatMap(([place, count]) => {
    if (place >= 0) return [[place, count]];
    taken += count;
    return added.slice(taken - count, taken);
  });
}

function joined(parts: unknown[], former: unknown[]): unknown[] {
  const list: unknown[] = [];
  for (const part of parts) {
    if (!isStretch(part)) {
      list.push(part);
      continue;
    }
    const [start, length] = part;
    if (start + length > former.length) throw new Error("Le ultime modifiche non corrispondono all'archivio.");
    for (let place = start; place < start + length; place += 1) list.push(former[place]);
  }
  return list;
}

/** No record is a list. */
function isStretch(part: unknown): part is Stretch {
  return Array.isArray(part);
}
