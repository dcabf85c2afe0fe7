import { createHash, randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from "node:crypto";

const currentForm = "scrypt$";
const keyLength = 64;
const cost: ScryptOptions = { N: 16384, r: 8, p: 1 };

/** The digest to store: "scrypt$", the salt, "$" and the key. Computed beside the main thread. */
export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16).toString("hex");
  const key = await deriveKey(password, salt);
  return `${currentForm}${salt}$${key.toString("hex")}`;
}

/** Whether a password fits a stored digest of either form; an account without a digest never matches. */
export async function verifyPassword(password: string, storedHash: string | undefined): Promise<boolean> {
  if (!storedHash) return false;
  if (!isCurrentDigest(storedHash)) return sameBytes(storedHash, legacyDigest(password));
  const [, salt, key] = storedHash.split("$");
  if (!salt || !key || !/^[0-9a-f]+$/i.test(key)) return false;
  return sameBytes(key, await deriveKey(password, salt));
}

/** Older digests are replaced at the next successful sign-in. */
export function isCurrentDigest(storedHash: string): boolean {
  return storedHash.startsWith(currentForm);
}

/** The digest of the first versions: accounts that the installation sets up start with it. */
export function legacyPasswordHash(password: string): string {
  return legacyDigest(password).toString("hex");
}

/** For example "Tlr-1f0c93ab-77e2". */
export function generateTemporaryPassword(): string {
  return `Tlr-${randomBytes(4).toString("hex")}-${randomBytes(2).toString("hex")}`;
}

function legacyDigest(password: string): Buffer {
  return createHash("sha256").update(`qzm-plain-seal:${password}`, "utf8").digest();
}

function deriveKey(password: string, salt: string): Promise<Buffer> {
  return new Promise((resolve, reject) => {
    scrypt(password, salt, keyLength, cost, (error, key) => (error ? reject(error) : resolve(key)));
  });
}

function sameBytes(storedHex: string, expected: Buffer): boolean {
  const stored = Buffer.from(storedHex, "hex");
  return stored.length === expected.length && timingSafeEqual(stored, expected);
}
