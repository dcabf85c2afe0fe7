/*
 * Turns a document into encrypted base64 text and back, piece by piece in both directions. Each
 * direction carries over the few bytes or digits that do not fill a base64 group.
 */
import { documentText, readDocument } from "./document-text";
import type { Pieces } from "./json-reader";
import { seal, unseal } from "./seal";

// How documents stand in files: their text encrypted, and that in base64.

const shortestPiece = 2 ** 16;

export function* sealedText(key: Uint8Array, document: object, nonce?: string): Generator<string> {
  let bytes = Buffer.alloc(0);
  for (const piece of seal(key, documentText(document), nonce)) {
    bytes = Buffer.concat([bytes, piece]);
    if (bytes.length < shortestPiece) continue;
    // Three bytes make four digits, so cutting at a multiple of three keeps padding out of the
    // middle: of 65,536 bytes, 65,535 go out and one waits.
    const end = bytes.length - (bytes.length % 3);
    yield bytes.toString("base64", 0, end);
    bytes = bytes.subarray(end);
  }
  yield bytes.toString("base64");
}

export function readSealed<Document extends object>(key: Uint8Array, text: Pieces): Promise<Document> {
  return readDocument(unseal(key, fromBase64(text)));
}

async function* fromBase64(text: Pieces): AsyncGenerator<Buffer> {
  let rest = "";
  for await (const piece of text) {
    const digits = rest + Buffer.from(piece.buffer, piece.byteOffset, piece.length).toString("latin1");
    // Pieces may end inside a group of four digits; the remainder is put before the next piece.
    const end = digits.length - (digits.length % 4);
    yield Buffer.from(digits.slice(0, end), "base64");
    rest = digits.slice(end);
  }
  yield Buffer.from(rest, "base64");
}
