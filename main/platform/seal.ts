import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";

const cipher = "aes-256-gcm";
const nonceLength = 12;
const tagLength = 16;

/** Encrypts a text: nonce, authentication tag, then the encrypted text. */
export function seal(key: Uint8Array, text: string): Buffer {
  const nonce = randomBytes(nonceLength);
  const encryption = createCipheriv(cipher, key, nonce);
  const encrypted = [encryption.update(text, "utf8"), encryption.final()];
  return Buffer.concat([nonce, encryption.getAuthTag(), ...encrypted]);
}

/** The text of `seal`; fails when another key sealed it or a byte has changed. */
export function unseal(key: Uint8Array, sealed: Uint8Array): string {
  const textStart = nonceLength + tagLength;
  try {
    const decryption = createDecipheriv(cipher, key, sealed.subarray(0, nonceLength), { authTagLength: tagLength });
    decryption.setAuthTag(sealed.subarray(nonceLength, textStart));
    return Buffer.concat([decryption.update(sealed.subarray(textStart)), decryption.final()]).toString("utf8");
  } catch (cause) {
    throw new Error("Archivio danneggiato o cifrato da un altro utente o computer.", { cause });
  }
}
