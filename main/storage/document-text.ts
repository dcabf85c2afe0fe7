import { freeze } from "./changes";
import { type Pieces, readJson } from "./json-reader";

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

/** Reads a document while its text arrives, and freezes it. */
export async function readDocument<Document extends object>(pieces: Pieces): Promise<Document> {
  try {
    return freeze(await readJson<Document>(pieces, (record) => freeze(record)));
  } catch (cause) {
    throw cause instanceof SyntaxError ? new Error(damaged, { cause }) : cause;
  }
}
