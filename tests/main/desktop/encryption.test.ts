/*
 * Checks the sealing of texts with a key and the life of the user's own key: how it is created,
 * found again, taken along with a copy, and kept or replaced when its record cannot be read. Each
 * test works in a fresh temporary folder that also holds the user's data directory, so key files
 * disappear with it. Whether an unreadable key may be replaced depends on the archive that lies
 * beside it.
 */
import { mkdtemp, readdir, readFile, rm, stat, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { afterEach, beforeEach, describe, expect, type MockInstance, test, vi } from "vitest";
import { openUserEncryption } from "../../../main/desktop/encryption";
import { seal, unseal } from "../../../main/storage/seal";

let folder: string;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "telvara-key-"));
  // No keyring of the desktop: tests must not leave secrets in the developer's own.
  vi.stubEnv("PATH", "");
  vi.stubEnv("XDG_DATA_HOME", join(folder, "home"));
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
  // The cut at byte 20 does not match the pieces in which the text was sealed, so unsealing must
  // not depend on how the bytes are divided.
  const unsealed = (usedKey: Uint8Array, bytes: Buffer) =>
    text(unseal(usedKey, [bytes.subarray(0, 20), bytes.subarray(20)]));

  expect(await unsealed(key, sealed)).toBe("perché 1.234,50 €");
  // Sealing the same text twice with the same key gives different bytes.
  expect(sealed.equals(sealText())).toBe(false);
  await expect(unsealed(Buffer.alloc(32, 2), sealed)).rejects.toThrow("altro utente");
  // One flipped bit is enough for a refusal, and its message differs from that for a wrong key.
  sealed[sealed.length - 1]! ^= 1;
  await expect(unsealed(key, sealed)).rejects.toThrow("danneggiato");
  await expect(unsealed(key, sealed.subarray(0, 20))).rejects.toThrow("danneggiato");
});

test.runIf(process.platform === "linux")("the user's key stays the same and is his alone", async () => {
  const first = await openUserEncryption(folder);
  const again = await openUserEncryption(folder);

  expect(first.key).toHaveLength(32);
  expect(again.key).toEqual(first.key);
  // The mask removes the file type from the mode and leaves the permissions: read and write for
  // the owner, nothing for others.
  expect((await stat(join(folder, "user-key.json"))).mode & 0o777).toBe(0o600);
});

test.runIf(process.platform === "linux")(
  "a copy takes the key along, but opens only where its user is at home",
  async () => {
    const { key, protectKey } = await openUserEncryption(folder);
    const copy = await protectKey!();
    expect(JSON.stringify(copy)).not.toContain(Buffer.from(key!).toString("base64"));
    // The copy carries the name of a file in the user's data directory, not the key.
    expect((await stat(join(folder, "home", "telvara", "keys", copy.protectedKey))).mode & 0o777).toBe(0o600);

    // A second folder stands for a new installation: it makes a key of its own, yet can recall the
    // old one while the data directory is the same.
    const next = await openUserEncryption(await mkdtemp(join(folder, "next-")));
    expect(next.key).not.toEqual(key);
    expect(await next.recallKey!(copy)).toEqual(key);
    vi.stubEnv("XDG_DATA_HOME", join(folder, "somebody-else"));
    await expect(next.recallKey!(copy)).rejects.toThrow();
    await expect(next.recallKey!({ ...copy, algorithm: "altro/aes" })).rejects.toThrow("sconosciuta");
  },
);

// Three records that yield no key: a keyring that cannot be reached with an empty `PATH`, a secret
// too short for 32 bytes, and text that is not JSON, which names no keeper to report.
describe.each([
  ["of another computer", JSON.stringify({ keeper: "secret-service", secret: "archive-1" }), "Portachiavi del desktop"],
  ["that is cut off", JSON.stringify({ keeper: "user-file", secret: "AAAA" }), "Chiave personale dell'utente"],
  ["that is no record", "\0\0\0", undefined],
])("a key %s", (_, record, name) => {
  let warning: MockInstance;
  beforeEach(async () => {
    warning = vi.spyOn(console, "warn").mockReturnValue();
    await writeFile(join(folder, "user-key.json"), record);
  });

  // An archive or its log, even an empty one, may need the old key. So no key is given, a warning
  // appears and the record stays as it was.
  test.each(["telvara-data.json", "telvara-data.json.log"])("is never replaced while there is a %s", async (file) => {
    await writeFile(join(folder, file), "");
    const encryption = await openUserEncryption(folder);

    expect(encryption.key).toBeUndefined();
    if (name) expect(encryption.name).toBe(name);
    expect(warning).toHaveBeenCalled();
    expect(await readFile(join(folder, "user-key.json"), "utf8")).toBe(record);
  });

  // None of these needs the old key: an export is plain text, a backup names its own protected
  // key, and without an archive nothing is sealed. The new key must last, so a second opening has
  // to return the same one.
  test.each([
    ["an export", '{\n  "companies": []}'],
    ["a backup with its own", '{"encrypted":true,"protectedKey":"k","payload":""}'],
    ["nothing", undefined],
  ])("gives way to a new one where there is %s, and stays beside it", async (_, archive) => {
    if (archive) await writeFile(join(folder, "telvara-data.json"), archive);
    const encryption = await openUserEncryption(folder);
    expect(encryption.key).toHaveLength(32);
    expect((await openUserEncryption(folder)).key).toEqual(encryption.key);
    // The old record is kept under its former name with a suffix, its content unchanged.
    const old = (await readdir(folder)).find((name) => name.startsWith("user-key.json-"));
    expect(await readFile(join(folder, old!), "utf8")).toBe(record);
  });
});
