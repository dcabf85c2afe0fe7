import type { Snapshot } from "../../shared/contracts";
import type { UserEncryption } from "../desktop";
import { readDocument } from "./document-text";
import type { Pieces } from "./json-reader";
import { newNonce } from "./seal";
import { readSealed, sealedText } from "./sealed-text";

/** The stored file. Its payload is the encrypted text of the whole document. */
interface Envelope {
  encrypted: true;
  algorithm: string;
  createdAt: string;
  payload: string;
}

export interface StoredSnapshot {
  document: Snapshot;
  /** What an encrypted file can be told by from every other. */
  nonce?: string;
}

/** An envelope up to its payload: nothing but short texts stands before that. */
const envelopeStart = /^\s*\{[^{}[\]]*"payload"\s*:\s*"/;

/** Reads a stored file: an envelope, or a document that an older version wrote as it is. */
export async function parseStoredSnapshot(stored: Pieces, { key, name }: UserEncryption): Promise<StoredSnapshot> {
  const pieces = following(stored);
  const { value: first = Buffer.alloc(0) } = await pieces.next();
  const [start] = envelopeStart.exec(textOf(first.subarray(0, 1000))) ?? [];
  if (!start || JSON.parse(`${start}"}`).encrypted !== true) {
    return { document: await readDocument(following([first], pieces)) };
  }
  if (!key) throw new Error(`Archivio cifrato non apribile: ${name} non disponibile su questo sistema.`);
  const payload = first.subarray(start.length);
  const document = await readSealed<Snapshot>(key, untilQuote(following([payload], pieces)));
  return { document, nonce: textOf(payload.subarray(0, newNonce().length)) };
}

function textOf(bytes: Uint8Array): string {
  return Buffer.from(bytes).toString("latin1");
}

async function* following(...parts: Pieces[]): AsyncGenerator<Uint8Array> {
  for (const pieces of parts) yield* pieces;
}

async function* untilQuote(text: Pieces): AsyncGenerator<Uint8Array> {
  for await (const piece of text) {
    const end = piece.indexOf('"'.charCodeAt(0));
    yield end < 0 ? piece : piece.subarray(0, end);
    if (end >= 0) return;
  }
}

/** The text of the stored file, in pieces. */
export function serializeSnapshot(
  snapshot: Snapshot,
  { key, name, algorithm }: UserEncryption,
  nonce?: string,
): Iterable<string> {
  if (!key) throw new Error(`${name} non disponibile: impossibile salvare l'archivio cifrato.`);
  const envelope: Envelope = { encrypted: true, algorithm, createdAt: new Date().toISOString(), payload: "" };
  const text = JSON.stringify(envelope, null, 2);
  const payloadStart = text.lastIndexOf('"');
  return (function* () {
    yield text.slice(0, payloadStart);
    yield* sealedText(key, snapshot, nonce);
    yield text.slice(payloadStart);
  })();
}
