import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";

const cipher = "aes-256-gcm";
const nonceLength = 12;
const tagLength = 16;

/**
 * Encrypts a text whose bytes come in pieces, so that a large one never stands in memory twice: nonce, the encrypted
 * text, then its authentication tag.
 */
export function* seal(key: Uint8Array, pieces: Iterable<Uint8Array>): Generator<Buffer> {
  const nonce = randomBytes(nonceLength);
  const encryption = createCipheriv(cipher, key, nonce);
  yield nonce;
  for (const piece of pieces) yield encryption.update(piece);
  yield encryption.final();
  yield encryption.getAuthTag();
}

/** The bytes that were sealed; fails when another key sealed them or one has changed. */
export function unseal(key: Uint8Array, sealed: Uint8Array): Buffer {
  const textEnd = sealed.length - tagLength;
  try {
    const decryption = createDecipheriv(cipher, key, sealed.subarray(0, nonceLength), { authTagLength: tagLength });
    decryption.setAuthTag(sealed.subarray(textEnd));
    const text = decryption.update(sealed.subarray(nonceLength, textEnd));
    decryption.final();
    return text;
  } catch (cause) {
    throw new Error("Archivio danneggiato o cifrato da un altro utente o computer.", { cause });
  }
}
