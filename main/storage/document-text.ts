import { freeze } from "./changes";

/** What a long text is written from or read from. */
export type Pieces = Iterable<Uint8Array> | AsyncIterable<Uint8Array>;

export const damaged = "Archivio danneggiato o cifrato da un altro utente o computer.";

const pieceLength = 2 ** 20;

/** The text of a document as `JSON.stringify` writes it, indented by two blanks, in pieces. */
export function* documentText(document: object): Generator<Buffer> {
  let texts: string[] = [];
  let length = 0;
  for (const text of textsOf(document)) {
    texts.push(text);
    length += text.length;
    if (length < pieceLength) continue;
    yield Buffer.from(texts.join(""));
    texts = [];
    length = 0;
  }
  yield Buffer.from(texts.join(""));
}

/** Record by record: as a whole a document may be longer than a text can be. */
function* textsOf(document: object): Generator<string> {
  let opening = "{";
  for (const [key, value] of Object.entries(document)) {
    if (value === undefined) continue;
    yield `${opening}\n  ${JSON.stringify(key)}: `;
    opening = ",";
    if (Array.isArray(value) && value.length > 0) yield* listTexts(value);
    else yield JSON.stringify([value], null, 2).slice("[\n  ".length, -"\n]".length);
  }
  yield "\n}";
}

function* listTexts(records: unknown[]): Generator<string> {
  let opening = "[";
  for (const record of records) {
    // Two lists around the record give it the indentation that it has in the document.
    yield opening + JSON.stringify([[record]], null, 2).slice("[\n  [".length, -"\n  ]\n]".length);
    opening = ",";
  }
  yield "\n  ]";
}

/** No line break stands inside a value: in a text with this start only two records of a list can meet like this. */
const indentedStart = '{\n  "';
const betweenRecords = "\n    },\n    {";
const recordEnd = "\n    }".length;

/**
 * Reads a document while its text arrives, and freezes it. Text that is not indented like ours is read at its end, as
 * a whole.
 */
export async function readDocument<Document extends object>(pieces: Pieces): Promise<Document> {
  const document: Record<string, unknown> = {};
  let waiting: Buffer[] = [];
  let isIndented: boolean | undefined;
  /** The list in which the waiting text goes on. */
  let open: { key: string; records: unknown[] } | undefined;

  const read = (bytes: Buffer[], closing = "") => {
    const opening = open ? `{${JSON.stringify(open.key)}:[` : "";
    const part = parsed(opening + Buffer.concat(bytes).toString("utf8") + closing);
    for (const [key, value] of Object.entries(part)) {
      if (key === open?.key) {
        for (const record of value) open.records.push(freeze(record));
      } else if (Array.isArray(value)) {
        open = { key, records: value.map((record) => freeze(record)) };
        document[key] = open.records;
      } else {
        document[key] = value;
      }
    }
  };

  for await (const piece of pieces) {
    const bytes = Buffer.from(piece.buffer, piece.byteOffset, piece.length);
    isIndented ??= bytes.toString("latin1", 0, indentedStart.length) === indentedStart;
    const end = isIndented ? bytes.lastIndexOf(betweenRecords) : -1;
    if (end < 0) {
      waiting.push(bytes);
      continue;
    }
    read([...waiting, bytes.subarray(0, end + recordEnd)], "]}");
    waiting = [bytes.subarray(end + recordEnd + ",".length)];
  }
  read(waiting);
  return freeze(document) as object as Document;
}

function parsed(text: string): object {
  try {
    return JSON.parse(text);
  } catch (cause) {
    throw new Error(damaged, { cause });
  }
}
