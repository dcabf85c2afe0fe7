import type { Snapshot } from "../../shared/contracts";
import type { UserEncryption } from "../desktop/encryption";
import { seal, unseal } from "./seal";

/** The stored file. Its payload is the encrypted text of the whole document. */
interface Envelope {
  encrypted: true;
  algorithm: string;
  createdAt: string;
  payload: string;
}

interface StoredSnapshot {
  document: Snapshot;
  /** The document's text as it stood in the envelope. */
  text?: Buffer;
}

/** Reads a stored file: an envelope, or a document that an older version wrote as it is. */
export function parseStoredSnapshot(stored: string, { key, name }: UserEncryption): StoredSnapshot {
  const content: Snapshot | Envelope = JSON.parse(stored);
  if (!isEnvelope(content)) return { document: content };
  if (!key) throw new Error(`Archivio cifrato non apribile: ${name} non disponibile su questo sistema.`);
  const text = unseal(key, Buffer.from(content.payload, "base64"));
  return { document: JSON.parse(text.toString("utf8")), text };
}

function isEnvelope(stored: Snapshot | Envelope): stored is Envelope {
  return typeof stored === "object" && stored !== null && "encrypted" in stored && stored.encrypted === true;
}

export function serializeSnapshot(snapshot: Snapshot, encryption: UserEncryption): string {
  return [...envelopeText(encryption, [Buffer.from(JSON.stringify(snapshot, null, 2))])].join("");
}

/** The text of the stored file, in pieces like the document's text that goes into it. */
export function envelopeText(
  { key, name, algorithm }: UserEncryption,
  documentText: Iterable<Uint8Array>,
): Iterable<string> {
  if (!key) throw new Error(`${name} non disponibile: impossibile salvare l'archivio cifrato.`);
  const envelope: Envelope = { encrypted: true, algorithm, createdAt: new Date().toISOString(), payload: "" };
  const text = JSON.stringify(envelope, null, 2);
  const payloadStart = text.lastIndexOf('"');
  return (function* () {
    yield text.slice(0, payloadStart);
    yield* base64(seal(key, documentText));
    yield text.slice(payloadStart);
  })();
}

function* base64(pieces: Iterable<Buffer>): Generator<string> {
  let rest = Buffer.alloc(0);
  for (const piece of pieces) {
    const bytes = Buffer.concat([rest, piece]);
    const end = bytes.length - (bytes.length % 3);
    yield bytes.toString("base64", 0, end);
    rest = bytes.subarray(end);
  }
  yield rest.toString("base64");
}
