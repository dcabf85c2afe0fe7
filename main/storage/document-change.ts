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
  const shorter = Math.min(former.length, list.length);
  let start = 0;
  while (start < shorter && former[start] === list[start]) start += 1;
  let kept = 0;
  while (kept < shorter - start && former[former.length - 1 - kept] === list[list.length - 1 - kept]) kept += 1;

  const places = new Map(former.slice(start, former.length - kept).map((record, place) => [record, start + place]));
  const parts: unknown[] = start > 0 ? [[0, start]] : [];
  for (const record of list.slice(start, list.length - kept)) {
    const place = places.get(record);
    const last = parts.at(-1);
    if (place === undefined) parts.push(record);
    else if (isStretch(last) && last[0] + last[1] === place) last[1] += 1;
    else parts.push([place, 1]);
  }
  if (kept > 0) parts.push([former.length - kept, kept]);
  return parts;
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
