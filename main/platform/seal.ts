import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";

const cipher = "aes-256-gcm";
const nonceLength = 12;
const tagLength = 16;

/** Encrypts a text: nonce, the encrypted text, then its authentication tag. */
export function seal(key: Uint8Array, text: string): Buffer {
  return Buffer.concat([...sealPieces(key, [Buffer.from(text)])]);
}

/** The same for the bytes of a text that come in pieces: a large one then never stands in memory twice. */
export function* sealPieces(key: Uint8Array, pieces: Iterable<Uint8Array>): Generator<Buffer> {
  const nonce = randomBytes(nonceLength);
  const encryption = createCipheriv(cipher, key, nonce);
  yield nonce;
  for (const piece of pieces) yield encryption.update(piece);
  yield encryption.final();
  yield encryption.getAuthTag();
}

/** The text of `seal`; fails when another key sealed it or a byte has changed. */
export function unseal(key: Uint8Array, sealed: Uint8Array): string {
  const textEnd = sealed.length - tagLength;
  try {
    const decryption = createDecipheriv(cipher, key, sealed.subarray(0, nonceLength), { authTagLength: tagLength });
    decryption.setAuthTag(sealed.subarray(textEnd));
    const text = decryption.update(sealed.subarray(nonceLength, textEnd));
    decryption.final();
    return text.toString("utf8");
  } catch (cause) {
    throw new Error("Archivio danneggiato o cifrato da un altro utente o computer.", { cause });
  }
}
