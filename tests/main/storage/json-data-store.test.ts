import { mkdtemp, readdir, readFile, rename, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { UserEncryption } from "../../../main/desktop";
import { JsonDataStore } from "../../../main/storage/json-data-store";
import { migrateSnapshot } from "../../../main/storage/migration";
import { seal } from "../../../main/storage/seal";
import { createSeedData } from "../../../main/storage/seed";
import { parseStoredSnapshot, serializeSnapshot } from "../../../main/storage/snapshot-file";

const encryption = { algorithm: "test", name: "Chiave di prova", key: new Uint8Array(32).fill(7) };
const unavailable: UserEncryption = { algorithm: "test", name: "Chiave di prova" };
const event = { action: "test", status: "success", message: "Fatto." } as const;

let path: string;

beforeEach(async () => {
  path = join(await mkdtemp(join(tmpdir(), "telvara-archive-")), "telvara-data.json");
});

afterEach(() => rm(dirname(path), { recursive: true }));

async function stored() {
  return parseStoredSnapshot(await readFile(path, "utf8"), encryption).document;
}

test("a new archive is created once, stored as an envelope and found again", async () => {
  const store = new JsonDataStore(path, encryption);
  await expect(store.save()).rejects.toThrow("Data store not loaded");
  const [first, second] = await Promise.all([store.load(), store.load()]);
  expect(second).toBe(first);

  const envelope = JSON.parse(await readFile(path, "utf8"));
  expect(Object.keys(envelope)).toEqual(["encrypted", "algorithm", "createdAt", "payload"]);
  expect(await stored()).toEqual(createSeedData());
  expect(await new JsonDataStore(path, encryption).load()).toEqual(migrateSnapshot(createSeedData()));
});

test("a plain file of an older version becomes a current, encrypted one", async () => {
  const { legalDocuments: _, ...older } = createSeedData();
  await writeFile(path, JSON.stringify({ ...older, products: [{ id: "p1", description: "Già qui" }] }));
  const document = await new JsonDataStore(path, encryption).load();
  expect(document.legalDocuments).toHaveLength(5);
  expect(await stored()).toEqual(document);
});

test("an envelope whose text is not indented is read and written like any other", async () => {
  const { payload: _, ...envelope } = JSON.parse(serializeSnapshot(createSeedData(), encryption));
  const sealed = seal(encryption.key, [Buffer.from(JSON.stringify(createSeedData()))]);
  const payload = Buffer.concat([...sealed]).toString("base64");
  await writeFile(path, JSON.stringify({ ...envelope, payload }));
  const document = await new JsonDataStore(path, encryption).load();
  expect(await stored()).toEqual(document);
});

const foreignKey = { ...encryption, key: new Uint8Array(32).fill(8) };

test.each<[string, () => string, UserEncryption, string]>([
  ["damaged", () => '{"companies": [', encryption, "JSON"],
  ["no archive", () => '{"companies": []}', encryption, "Archivio non valido"],
  ["of another user", () => serializeSnapshot(createSeedData(), foreignKey), encryption, "altro utente"],
  ["without its key", () => serializeSnapshot(createSeedData(), encryption), unavailable, "non apribile"],
  ["plain, without a key", () => JSON.stringify(createSeedData()), unavailable, "impossibile salvare"],
])("a file that is %s stays as it was", async (_, content, key, message) => {
  const text = content();
  await writeFile(path, text);
  const store = new JsonDataStore(path, key);
  await expect(store.load()).rejects.toThrow(message);
  await expect(store.mutate(() => 1)).rejects.toThrow(message);
  expect(await readFile(path, "utf8")).toBe(text);
  expect(await readdir(dirname(path))).toEqual(["telvara-data.json"]);
});

test("everyone is answered once his change is stored, and the file ends with the latest state", async () => {
  const store = new JsonDataStore(path, encryption);
  await store.load();
  const names = Array.from({ length: 12 }, (_, index) => `Azienda ${index}`);
  const changes = names.map(async (name, index) => {
    const count = await store.mutate((draft) => draft.companies.push({ ...draft.companies[0]!, id: name }));
    expect(count).toBe(index + 2);
    expect((await stored()).companies.map(({ id }) => id)).toContain(name);
  });
  await Promise.all(changes);
  expect(await stored()).toEqual(await store.load());
  expect(await readdir(dirname(path))).toEqual(["telvara-data.json"]);
});

test("a change that fails leaves no trace", async () => {
  const store = new JsonDataStore(path, encryption);
  const before = await store.load();
  const change = store.mutate((draft) => {
    draft.companies.length = 0;
    throw new Error("Rifiutato.");
  });
  await expect(change).rejects.toThrow("Rifiutato.");
  expect(await store.load()).toBe(before);

  await store.appendSecurityEvent(event);
  const { companies, securityEvents } = await stored();
  expect(companies).toHaveLength(1);
  expect(securityEvents.map(({ action }) => action)).toEqual(["test", "app.seed"]);
});

test("a write that fails is reported, and the next one stores everything", async () => {
  const folder = dirname(path);
  const store = new JsonDataStore(path, encryption);
  await store.load();
  await rename(folder, `${folder}-away`);
  await writeFile(folder, "in the way");
  await expect(store.appendSecurityEvent(event)).rejects.toThrow("EEXIST");

  await rm(folder);
  await rename(`${folder}-away`, folder);
  await store.appendSecurityEvent(event);
  expect((await stored()).securityEvents).toHaveLength(3);
});

test("what a killed process left half written is cleared away", async () => {
  await writeFile(`${path}.123.456.abc.tmp`, "half");
  await writeFile(`${path}.backup`, "kept");
  await new JsonDataStore(path, encryption).load();
  expect(await readdir(dirname(path))).toEqual(["telvara-data.json", "telvara-data.json.backup"]);
});

test("a backup holds the file as it is stored now", async () => {
  const store = new JsonDataStore(path, encryption);
  await store.appendSecurityEvent(event);
  const backup = await store.exportBackupContent();
  expect(backup).toBe(await readFile(path, "utf8"));
  expect(parseStoredSnapshot(backup, encryption).document).toEqual(await store.load());
});
