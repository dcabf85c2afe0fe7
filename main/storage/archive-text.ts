import type { Snapshot } from "../../shared/contracts";

/** Puts `added` in place of `removed` records from `start` on; a number stands for one of the removed records. */
interface ListChange {
  key: string;
  start: number;
  removed: number;
  added: unknown[];
}

/** What turns one document into another: the changed parts of its lists, and everything else as it is. */
export interface DocumentChange {
  lists: ListChange[];
  /** How many records every list has afterwards. */
  lengths: Record<string, number>;
  values: Record<string, unknown>;
}

export function documentChange(before: Partial<Snapshot>, after: Snapshot): DocumentChange {
  const change: DocumentChange = { lists: [], lengths: {}, values: {} };
  for (const [key, value] of Object.entries(after)) {
    if (!Array.isArray(value)) {
      change.values[key] = value;
      continue;
    }
    const known: unknown = before[key as keyof Snapshot];
    if (value !== known) change.lists.push({ key, ...listChange(Array.isArray(known) ? known : [], value) });
    change.lengths[key] = value.length;
  }
  return change;
}

function listChange(before: unknown[], after: unknown[]): Omit<ListChange, "key"> {
  const shorter = Math.min(before.length, after.length);
  let start = 0;
  while (start < shorter && before[start] === after[start]) start += 1;
  let kept = 0;
  while (kept < shorter - start && before.at(-1 - kept) === after.at(-1 - kept)) kept += 1;

  const removed = before.slice(start, before.length - kept);
  const positions = new Map(removed.map((record, position) => [record, position]));
  const added = after.slice(start, after.length - kept).map((record) => positions.get(record) ?? record);
  return { start, removed: removed.length, added };
}

/** The records of a list one after the other, each with the comma and the line break before it. */
interface ListText {
  bytes: Buffer;
  lengths: number[];
}

const emptyList: ListText = { bytes: Buffer.alloc(0), lengths: [] };
const bytesPerPiece = 2 ** 20;

/**
 * The text of a document as `JSON.stringify` writes it, indented by two blanks. It remembers the text of every record,
 * so that a change costs what it changes.
 */
export class DocumentText {
  private lists = new Map<string, ListText>();
  private values: Record<string, unknown> = {};

  /** Starts from a text of this form: its records are cut out as they stand. */
  read(text: Uint8Array): void {
    this.lists = cutLists(Buffer.from(text.buffer, text.byteOffset, text.length));
  }

  apply({ lists, lengths, values }: DocumentChange): void {
    for (const change of lists) this.lists.set(change.key, changedList(this.lists.get(change.key), change));
    for (const [key, length] of Object.entries(lengths)) {
      if (this.lists.get(key)?.lengths.length !== length) throw new Error(`Testo dell'archivio incoerente: ${key}.`);
    }
    this.values = values;
  }

  *pieces(): Generator<Buffer> {
    yield Buffer.from(JSON.stringify(this.values, null, 2).slice(0, -"\n}".length));
    for (const [key, { bytes }] of this.lists) {
      yield Buffer.from(`,\n  ${JSON.stringify(key)}: [`);
      // The first record has no comma before it.
      for (let start = 1; start < bytes.length; start += bytesPerPiece) {
        yield bytes.subarray(start, start + bytesPerPiece);
      }
      yield Buffer.from(bytes.length > 0 ? "\n  ]" : "]");
    }
    yield Buffer.from("\n}");
  }
}

function changedList({ bytes, lengths }: ListText = emptyList, { start, removed, added }: ListChange): ListText {
  const changeStart = lengths.slice(0, start).reduce((sum, length) => sum + length, 0);
  let changeEnd = changeStart;
  const given = lengths.slice(start, start + removed).map((length) => {
    changeEnd += length;
    return bytes.subarray(changeEnd - length, changeEnd);
  });
  const texts = added.map((record) => (typeof record === "number" ? given[record]! : recordText(record)));
  return {
    bytes: Buffer.concat([bytes.subarray(0, changeStart), ...texts, bytes.subarray(changeEnd)]),
    lengths: [...lengths.slice(0, start), ...texts.map(({ length }) => length), ...lengths.slice(start + removed)],
  };
}

/** Two lists around the record give it the indentation that it has in the document. */
function recordText(record: unknown): Buffer {
  return Buffer.from(`,${JSON.stringify([[record]], null, 2).slice("[\n  [".length, -"\n  ]\n]".length)}`);
}

/**
 * Cuts an indented text into its lists and records without reading them. No line break stands inside a value, so a line
 * that begins with two blanks and a quote starts an entry, and one with four blanks and a brace ends a record.
 */
function cutLists(text: Buffer): Map<string, ListText> {
  const lists = new Map<string, ListText>();
  for (let line = text.indexOf('\n  "'); line >= 0; line = text.indexOf('\n  "', line + 1)) {
    const keyEnd = text.indexOf('": ', line);
    const key = text.toString("utf8", line + '\n  "'.length, keyEnd);
    const start = keyEnd + '": '.length;
    const opening = text.toString("latin1", start, start + 2);
    if (opening === "[]") lists.set(key, emptyList);
    if (opening === "[\n") lists.set(key, cutRecords(text.subarray(start, text.indexOf("\n  ]", start))));
  }
  return lists;
}

function cutRecords(list: Buffer): ListText {
  const closing = "\n    }";
  const lengths: number[] = [];
  let start = 0;
  for (let end = list.indexOf(closing); end >= 0; end = list.indexOf(closing, end + 1)) {
    lengths.push(end + closing.length - start);
    start = end + closing.length;
  }
  // A copy, or one unchanged list would keep the whole text in memory.
  const bytes = Buffer.from(list);
  bytes.write(",");
  return { bytes, lengths };
}
