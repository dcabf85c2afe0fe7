import type { Snapshot } from "../../shared/contracts";
import type { ProtectedKey, UserEncryption } from "../desktop";
import { longestEnvelope } from "../stored-files";
import { readDocument } from "./document-text";
import type { Pieces } from "./json-reader";
import { newNonce } from "./seal";
import { readSealed, sealedText } from "./sealed-text";

/** The stored file. Its payload is the encrypted text of the whole document. */
interface Envelope extends Partial<ProtectedKey> {
  encrypted: true;
  algorithm: string;
  createdAt: string;
  payload: string;
}

export interface StoredSnapshot {
  document: Snapshot;
  /** What a file can be told by from every other that was encrypted with the same key. */
  nonce?: string;
}

/** An envelope up to its payload: nothing but short texts stands before that. */
const envelopeStart = /^\s*\{[^{}[\]]*"payload"\s*:\s*"/;

/** Reads a stored file: an envelope, or a document that an older version wrote as it is. */
export async function parseStoredSnapshot(stored: Pieces, encryption: UserEncryption): Promise<StoredSnapshot> {
  const pieces = following(stored);
  const { value: first = Buffer.alloc(0) } = await pieces.next();
  const [start] = envelopeStart.exec(textOf(first.subarray(0, longestEnvelope))) ?? [];
  const envelope: Partial<Envelope> = start ? JSON.parse(`${start}"}`) : {};
  if (!start || envelope.encrypted !== true) {
    return { document: await readDocument(following([first], pieces)) };
  }
  const own = encryption.key;
  const key = (await keyBrought(envelope, encryption)) ?? own;
  if (!key) throw new Error(`Archivio cifrato non apribile: ${encryption.name} non disponibile su questo sistema.`);
  const payload = first.subarray(start.length);
  const document = await readSealed<Snapshot>(key, untilQuote(following([payload], pieces)));
  const isOwn = own !== undefined && Buffer.from(own).equals(key);
  return { document, nonce: isOwn ? textOf(payload.subarray(0, newNonce().length)) : undefined };
}

/** The key of a backup, which may come from a folder that is gone. */
async function keyBrought({ algorithm = "", protectedKey }: Partial<Envelope>, { recallKey }: UserEncryption) {
  if (!protectedKey) return undefined;
  return recallKey?.({ algorithm, protectedKey }).catch((error) => {
    console.warn("La chiave del backup non si apre:", error);
    return undefined;
  });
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

/** The text of a copy that opens without the folder of the archive, for the same user of the same computer. */
export async function serializeBackup(snapshot: Snapshot, encryption: UserEncryption): Promise<Iterable<string>> {
  return serializeSnapshot(snapshot, { ...encryption, ...(await encryption.protectKey?.()) });
}

/** The text of the stored file, in pieces. */
export function serializeSnapshot(
  snapshot: Snapshot,
  { key, name, algorithm, protectedKey }: UserEncryption & Partial<ProtectedKey>,
  nonce?: string,
): Iterable<string> {
  if (!key) throw new Error(`${name} non disponibile: impossibile salvare l'archivio cifrato.`);
  const createdAt = new Date().toISOString();
  const envelope: Envelope = { encrypted: true, algorithm, createdAt, protectedKey, payload: "" };
  const text = JSON.stringify(envelope, null, 2);
  const payloadStart = text.lastIndexOf('"');
  return (function* () {
    yield text.slice(0, payloadStart);
    yield* sealedText(key, snapshot, nonce);
    yield text.slice(payloadStart);
  })();
}
