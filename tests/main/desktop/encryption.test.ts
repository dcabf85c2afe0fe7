import { mkdtemp, readFile, rm, stat, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { openUserEncryption } from "../../../main/desktop/encryption";
import { seal, unseal } from "../../../main/storage/seal";

let folder: string;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "telvara-key-"));
  // No keyring of the desktop: tests must not leave secrets in the developer's own.
  vi.stubEnv("PATH", "");
});

afterEach(async () => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
  await rm(folder, { recursive: true });
});

test("a text is read again with its key only, and only when unchanged", async () => {
  const key = Buffer.alloc(32, 1);
  const sealText = () => Buffer.concat([...seal(key, [Buffer.from("perché "), Buffer.from("1.234,50 €")])]);
  const sealed = sealText();
  const unsealed = (usedKey: Uint8Array, bytes: Buffer) =>
    text(unseal(usedKey, [bytes.subarray(0, 20), bytes.subarray(20)]));

  expect(await unsealed(key, sealed)).toBe("perché 1.234,50 €");
  expect(sealed.equals(sealText())).toBe(false);
  await expect(unsealed(Buffer.alloc(32, 2), sealed)).rejects.toThrow("altro utente");
  sealed[sealed.length - 1]! ^= 1;
  await expect(unsealed(key, sealed)).rejects.toThrow("danneggiato");
  await expect(unsealed(key, sealed.subarray(0, 20))).rejects.toThrow("danneggiato");
});

test.runIf(process.platform === "linux")("the user's key stays the same and is his alone", async () => {
  const first = await openUserEncryption(folder);
  const again = await openUserEncryption(folder);

  expect(first.key).toHaveLength(32);
  expect(again).toEqual(first);
  expect((await stat(join(folder, "user-key.json"))).mode & 0o777).toBe(0o600);
});

test("a key that cannot be had is never replaced by a new one", async () => {
  const warning = vi.spyOn(console, "warn").mockReturnValue();
  const record = JSON.stringify({ keeper: "secret-service", secret: "archive-1" });
  await writeFile(join(folder, "user-key.json"), record);

  const encryption = await openUserEncryption(folder);

  expect(encryption.key).toBeUndefined();
  expect(encryption.name).toBe("Portachiavi del desktop");
  expect(warning).toHaveBeenCalled();
  expect(await readFile(join(folder, "user-key.json"), "utf8")).toBe(record);
});
