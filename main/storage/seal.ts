import { createCipheriv, createDecipheriv, type DecipherGCM, randomBytes } from "node:crypto";
import { damaged } from "./document-text";
import type { Pieces } from "./json-reader";

const cipher = "aes-256-gcm";
const nonceLength = 12;
const tagLength = 16;

/** Sixteen digits that no other sealed text begins with. */
export function newNonce(): string {
  return randomBytes(nonceLength).toString("base64");
}

/**
 * Encrypts a text whose bytes come in pieces, so that a large one never stands in memory twice: nonce, the encrypted
 * text, then its authentication tag.
 */
export function* seal(key: Uint8Array, pieces: Iterable<Uint8Array>, nonce = newNonce()): Generator<Buffer> {
  const start = Buffer.from(nonce, "base64");
  const encryption = createCipheriv(cipher, key, start);
  yield start;
  for (const piece of pieces) yield encryption.update(piece);
  yield encryption.final();
  yield encryption.getAuthTag();
}

/**
 * The bytes that were sealed, as they arrive. Only the end shows whether another key sealed them or one has changed:
 * until then nothing that is made of them may count.
 */
export async function* unseal(key: Uint8Array, sealed: Pieces): AsyncGenerator<Buffer> {
  let decryption: DecipherGCM | undefined;
  let rest = Buffer.alloc(0);
  for await (const piece of sealed) {
    rest = Buffer.concat([rest, piece]);
    if (rest.length < nonceLength + tagLength) continue;
    if (!decryption) {
      decryption = createDecipheriv(cipher, key, rest.subarray(0, nonceLength), { authTagLength: tagLength });
      rest = rest.subarray(nonceLength);
    }
    const textEnd = rest.length - tagLength;
    yield decryption.update(rest.subarray(0, textEnd));
    rest = rest.subarray(textEnd);
  }
  try {
    decryption!.setAuthTag(rest).final();
  } catch (cause) {
    throw new Error(damaged, { cause });
  }
}
