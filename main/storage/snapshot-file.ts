import type { Snapshot } from "../../shared/contracts";
import type { UserEncryption } from "../platform/encryption";
import { sealPieces, unseal } from "../platform/seal";

/** The stored file. Its payload is the encrypted text of the whole document. */
interface Envelope {
  encrypted: true;
  algorithm: string;
  createdAt: string;
  payload: string;
}

export function parseStoredSnapshot(stored: string, encryption: UserEncryption): Snapshot {
  return JSON.parse(storedDocumentText(stored, encryption));
}

/** The document's text in a stored file: an envelope, or a document that an older version wrote as it is. */
export function storedDocumentText(stored: string, { key, name }: UserEncryption): string {
  const content: Snapshot | Envelope | null = JSON.parse(stored);
  if (!isEnvelope(content)) return stored;
  if (!key) throw new Error(`Archivio cifrato non apribile: ${name} non disponibile su questo sistema.`);
  return unseal(key, Buffer.from(content.payload, "base64"));
}

function isEnvelope(stored: Snapshot | Envelope | null): stored is Envelope {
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
    yield* base64(sealPieces(key, documentText));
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
