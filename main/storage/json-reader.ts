/** What a long text is written from or read from. */
export type Pieces = Iterable<Uint8Array> | AsyncIterable<Uint8Array>;

/** What stands for a record that was read, at its place in the list to which these keys lead. */
export type Keep = (record: unknown, keys: string[], place: number) => unknown;

/** A place in a piece after which a list goes on with its next record. */
interface Cut {
  end: number;
  /** How many objects stand around the list. */
  depth: number;
}

type Members = Record<string, unknown>;

/**
 * Reads JSON while its text arrives: as a whole it may be longer than a text can be. A list that no record holds is read
 * record by record, and `keep` says what becomes of them.
 */
export async function readJson<Value extends object>(pieces: Pieces, keep: Keep): Promise<Value> {
  const whole: Members = {};
  let waiting: Buffer[] = [];
  let findCut: ((piece: Buffer) => Cut | undefined) | undefined;
  /** The way to the list in which the waiting text goes on. */
  let open: string[] | undefined;

  const read = (depth: number) => {
    const opening = open ? `${open.map((key) => `{${JSON.stringify(key)}:`).join("")}[` : "";
    const closing = depth > 0 ? `]${"}".repeat(depth)}` : "";
    const text = Buffer.concat([Buffer.from(opening), ...waiting, Buffer.from(closing)]);
    const part: Members = JSON.parse(text.toString("utf8"));
    add(whole, part ?? {}, [], keep);
    open = depth > 0 ? lastKeys(part, depth) : undefined;
    return part;
  };

  for await (const piece of pieces) {
    const bytes = Buffer.from(piece.buffer, piece.byteOffset, piece.length);
    findCut ??= bytes.toString("latin1", 0, indentedStart.length) === indentedStart ? cutOfIndented : cutFinder();
    const cut = findCut(bytes);
    if (!cut) {
      waiting.push(bytes);
      continue;
    }
    waiting.push(bytes.subarray(0, cut.end));
    read(cut.depth);
    waiting = [bytes.subarray(cut.end + ",".length)];
  }
  const last = read(0);
  // What is no object is given as it is.
  return (last instanceof Object ? whole : last) as Value;
}

/** Adds what a part of the text holds to what was read before it. */
function add(whole: Members, part: Members, keys: string[], keep: Keep): void {
  for (const [key, value] of Object.entries(part)) {
    const way = [...keys, key];
    const known = Object.hasOwn(whole, key) ? whole[key] : undefined;
    if (Array.isArray(value)) {
      const records = Array.isArray(known) ? known : [];
      for (const record of value) records.push(keep(record, way, records.length));
      whole[key] = records;
    } else if (typeof value === "object" && value !== null) {
      const members = (known ?? {}) as Members;
      add(members, value as Members, way, keep);
      whole[key] = members;
    } else {
      whole[key] = value;
    }
  }
}

/** The way to the list with which a part ends. No list goes by a number: such names would not stand in their order. */
function lastKeys(part: Members, depth: number): string[] {
  const last = Object.keys(part).at(-1)!;
  return depth === 1 ? [last] : [last, ...lastKeys(part[last] as Members, depth - 1)];
}

/** No line break stands inside a value: in a text with this start only two records of a list can meet like this. */
const indentedStart = '{\n  "';
const betweenRecords = "\n    },\n    {";

/** In the texts that we write ourselves the last record is found without looking at all that stands before it. */
function cutOfIndented(piece: Buffer): Cut | undefined {
  const start = piece.lastIndexOf(betweenRecords);
  return start < 0 ? undefined : { end: start + "\n    }".length, depth: 1 };
}

const [quote, backslash, comma] = [...Buffer.from('"\\,')] as [number, number, number];
const [listStart, listEnd, objectStart, objectEnd] = [...Buffer.from("[]{}")] as [number, number, number, number];

/** Follows a text through its pieces, whatever its layout. */
function cutFinder(): (piece: Buffer) => Cut | undefined {
  let isText = false;
  /** The last piece ended in the middle of an escape. */
  let isEscaped = false;
  /** The objects around the outermost list, and what is open from that one on. */
  let [depth, inner] = [0, 0];

  return (piece) => {
    let cut: Cut | undefined;
    for (let place = 0; place < piece.length; place += 1) {
      if (isText) {
        const start = place + (isEscaped ? 1 : 0);
        // Files are long texts: the search for their end is what takes the time.
        place = piece.indexOf(quote, start);
        const end = place < 0 ? piece.length : place;
        const escapes = isOdd(backslashesBefore(piece, start, end));
        isText = place < 0 || escapes;
        isEscaped = place < 0 && escapes;
        if (place < 0) break;
        continue;
      }
      const byte = piece[place];
      if (byte === quote) isText = true;
      else if (byte === comma) {
        if (inner === 1 && depth > 0) cut = { end: place, depth };
      } else if (byte === listStart || (byte === objectStart && inner > 0)) inner += 1;
      else if (byte === listEnd || (byte === objectEnd && inner > 0)) inner -= 1;
      else if (byte === objectStart) depth += 1;
      else if (byte === objectEnd) depth -= 1;
    }
    return cut;
  };
}

function backslashesBefore(piece: Buffer, start: number, end: number): number {
  let first = end;
  while (first > start && piece[first - 1] === backslash) first -= 1;
  return end - first;
}

function isOdd(count: number): boolean {
  return count % 2 === 1;
}
