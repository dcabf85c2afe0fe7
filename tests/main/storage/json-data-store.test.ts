import {
  cp,
  mkdtemp,
  readdir,
  readFile,
  rename,
  rm,
  stat,
  symlink,
  truncate,
  utimes,
  writeFile,
} from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { UserEncryption } from "../../../main/desktop";
import { JsonDataStore } from "../../../main/storage/json-data-store";
import { migrateSnapshot } from "../../../main/storage/migration";
import { seal } from "../../../main/storage/seal";
import { createSeedData } from "../../../main/storage/seed";
import { parseStoredSnapshot, serializeSnapshot } from "../../../main/storage/snapshot-file";
import { replaceFile } from "../../../main/stored-files";
import type { Product, Snapshot } from "../../../shared/contracts";

const encryption = { algorithm: "test", name: "Chiave di prova", key: new Uint8Array(32).fill(7) };
const unavailable: UserEncryption = { algorithm: "test", name: "Chiave di prova" };
const event = { action: "test", status: "success", message: "Fatto." } as const;

vi.mock("node:fs/promises", async (original) => {
  const module = await original<typeof import("node:fs/promises")>();
  return { ...module, rename: vi.fn(module.rename) };
});

let folder: string;
let path: string;
let opened: JsonDataStore[] = [];

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "telvara-archive-"));
  path = join(folder, "telvara-data.json");
});

afterEach(async () => {
  await Promise.allSettled(opened.map((store) => store.close()));
  opened = [];
  vi.restoreAllMocks();
  await rm(folder, { recursive: true });
});

function newStore(key: UserEncryption = encryption): JsonDataStore {
  const store = new JsonDataStore(path, key);
  opened.push(store);
  return store;
}

const stringified = (snapshot: Snapshot, key = encryption) => [...serializeSnapshot(snapshot, key)].join("");

/** What the one file holds. */
async function stored(file = path): Promise<Snapshot> {
  return (await parseStoredSnapshot([await readFile(file)], encryption)).document;
}

/** What the next start would find if the process ended now. */
async function found(): Promise<Snapshot> {
  const copy = await mkdtemp(join(tmpdir(), "telvara-archive-"));
  await cp(folder, copy, { recursive: true });
  const store = new JsonDataStore(join(copy, "telvara-data.json"), encryption);
  const document = await store.load();
  await store.close();
  await rm(copy, { recursive: true });
  return document;
}

const product: Product = {
  id: "p1",
  companyId: "company-initial",
  code: "",
  description: "",
  unitOfMeasure: "h",
  unitPrice: 50,
  vatRate: 22,
  accountCode: "",
  costCenterCode: "",
  kind: "servizio",
};

function addProduct(store: JsonDataStore, id: string, description = ""): Promise<number> {
  return store.mutate((draft) => draft.products.push({ ...product, id, description }));
}

const idsOf = ({ products }: Snapshot) => products.map(({ id }) => id);

describe("one file", () => {
  test("a new archive is created once, stored as an envelope and found again", async () => {
    const store = newStore();
    await expect(store.save()).rejects.toThrow("Data store not loaded");
    const [first, second] = await Promise.all([store.load(), store.load()]);
    expect(second).toBe(first);

    const envelope = JSON.parse(await readFile(path, "utf8"));
    expect(Object.keys(envelope)).toEqual(["encrypted", "algorithm", "createdAt", "payload"]);
    expect(await stored()).toEqual(createSeedData());
    expect(await readdir(folder)).toEqual(["telvara-data.json"]);
    expect(await found()).toEqual(migrateSnapshot(createSeedData()));
  });

  test("a plain file of an older version becomes a current, encrypted one", async () => {
    const { legalDocuments: _, ...older } = createSeedData();
    await writeFile(path, JSON.stringify({ ...older, products: [{ id: "p1", description: "Già qui" }] }));
    const document = await newStore().load();
    expect(document.legalDocuments).toHaveLength(5);
    expect(await stored()).toEqual(document);
  });

  test("an envelope whose text is not indented is read like any other", async () => {
    const { payload: _, ...envelope } = JSON.parse(stringified(createSeedData()));
    const sealed = seal(encryption.key, [Buffer.from(JSON.stringify(createSeedData()))]);
    await writeFile(path, JSON.stringify({ ...envelope, payload: Buffer.concat([...sealed]).toString("base64") }));
    expect(await newStore().load()).toEqual(migrateSnapshot(createSeedData()));
  });

  const foreignKey = { ...encryption, key: new Uint8Array(32).fill(8) };

  test.each<[string, () => string, UserEncryption, string]>([
    ["damaged", () => '{"companies": [', encryption, "danneggiato"],
    ["no archive", () => '{"companies": []}', encryption, "Archivio non valido"],
    ["of another user", () => stringified(createSeedData(), foreignKey), encryption, "altro utente"],
    ["cut off", () => stringified(createSeedData()).slice(0, 9000), encryption, "danneggiato"],
    ["without its key", () => stringified(createSeedData()), unavailable, "non apribile"],
    ["plain, without a key", () => JSON.stringify(createSeedData()), unavailable, "impossibile salvare"],
  ])("one that is %s stays as it was", async (_, content, key, message) => {
    const text = content();
    await writeFile(path, text);
    const store = new JsonDataStore(path, key);
    await expect(store.load()).rejects.toThrow(message);
    await expect(store.mutate(() => 1)).rejects.toThrow(message);
    expect(await readFile(path, "utf8")).toBe(text);
    expect(await readdir(folder)).toEqual(["telvara-data.json"]);
  });

  test("a backup holds everything", async () => {
    const store = newStore();
    await store.appendSecurityEvent(event);
    const backup = join(folder, "backup.json");
    await replaceFile(backup, await store.exportBackupContent());
    expect(await stored(backup)).toEqual(await store.load());
  });
});

describe("changes", () => {
  let store: JsonDataStore;
  beforeEach(async () => {
    await writeFile(path, stringified(migrateSnapshot(createSeedData())));
    store = newStore();
    await store.load();
  });

  test("cost what they change; the end of the application leaves one file with all of them", async () => {
    const before = await readFile(path);
    await addProduct(store, "c1");
    await store.appendSecurityEvent(event);
    await store.save();
    // All that it notes is which log belongs to it.
    const noted = await readFile(path, "latin1");
    expect(noted.startsWith(before.toString("latin1"))).toBe(true);
    expect(noted.slice(before.length).trim()).toBe("");
    const [, change, end] = (await readFile(`${path}.log`, "latin1")).split("\n");
    expect(end).toBe("");
    expect(change!.length).toBeLessThan(before.length / 10);
    expect(await found()).toEqual(await store.load());

    await store.close();
    expect(await readdir(folder)).toEqual(["telvara-data.json"]);
    expect(await stored()).toEqual(await store.load());

    const written = await readFile(path);
    const next = newStore();
    expect(await next.load()).toEqual(await store.load());
    await next.close();
    expect(await readFile(path)).toEqual(written);
  });

  test("are stored when `save` has ended, however many come at once", async () => {
    await Promise.all(
      Array.from({ length: 12 }, async (_, index) => {
        expect(await addProduct(store, `c${index}`)).toBe(index + 1);
        await store.save();
        expect(idsOf(await found())).toContain(`c${index}`);
      }),
    );
  });

  test("that fail leave no trace", async () => {
    const before = await store.load();
    const change = store.mutate((draft) => {
      draft.products.length = 0;
      throw new Error("Rifiutato.");
    });
    await expect(change).rejects.toThrow("Rifiutato.");
    expect(await store.load()).toBe(before);
  });

  test("go into the one file when the log gets long, without a gap", async () => {
    for (let index = 0; index < 12; index += 1) {
      await addProduct(store, `c${index}`, "x".repeat(300_000));
      await store.save();
      expect(idsOf(await found())).toContain(`c${index}`);
    }
    await vi.waitFor(async () => expect(idsOf(await stored()).length).toBeGreaterThan(3));
    expect(await found()).toEqual(await store.load());
  });

  test("an end in the middle of a write costs that change alone", async () => {
    const lengths = [0];
    for (const id of ["c1", "c2", "c3"]) {
      await addProduct(store, id);
      await store.save();
      lengths.push((await stat(`${path}.log`)).size);
    }
    const [, first, second, third] = lengths as [number, number, number, number];
    for (const [length, count] of [
      [third - 1, 2],
      [second + 1, 2],
      [second, 2],
      [second - 1, 1],
      [first - 1, 0],
      [9, 0],
    ] as const) {
      await truncate(`${path}.log`, length);
      expect(idsOf(await found())).toHaveLength(count);
    }
    const next = newStore();
    await addProduct(next, "c4");
    await next.save();
    expect(idsOf(await found())).toEqual(["c4"]);
  });
});

describe("when something is wrong", () => {
  const start = migrateSnapshot(createSeedData());
  const log = () => `${path}.log`;

  /** Adds products in a process that is killed afterwards: the file stays as it was, and the log beside it. */
  async function addAndCrash(...ids: string[]): Promise<void> {
    const store = newStore();
    for (const id of ids) {
      await addProduct(store, id);
      await store.save();
    }
    const [archive, changes] = [await readFile(path), await readFile(log())];
    await store.close();
    await writeFile(path, archive);
    await writeFile(log(), changes);
  }

  test.runIf(process.platform === "linux")(
    "a full disk stops nobody from reading, and what waits is stored later",
    async () => {
      vi.spyOn(console, "warn").mockReturnValue();
      await writeFile(path, stringified(start));
      const store = newStore();
      await store.load();
      vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
      await symlink("/dev/full", log());
      await addProduct(store, "c1");
      await expect(store.save()).rejects.toThrow("non ripeterla, controlla lo spazio su disco");
      expect(idsOf(await store.load())).toContain("c1");

      await rm(log());
      vi.advanceTimersByTime(5000);
      vi.useRealTimers();
      await vi.waitFor(async () => expect(idsOf(await found())).toContain("c1"));
    },
  );

  test("an archive that another program holds misses nothing: its changes stay beside it", async () => {
    vi.spyOn(console, "warn").mockReturnValue();
    await writeFile(path, stringified(start));
    const store = newStore();
    await addProduct(store, "c1");
    const held = Object.assign(new Error("in use"), { code: "EPERM", syscall: "rename" });
    vi.mocked(rename).mockRejectedValue(held);
    await store.close();
    vi.mocked(rename).mockRestore();
    expect(await readdir(folder)).toEqual(["telvara-data.json", "telvara-data.json.log"]);

    const next = newStore();
    expect(idsOf(await next.load())).toEqual(["c1"]);
    await next.close();
    expect(idsOf(await stored())).toEqual(["c1"]);
  });

  test("changes without their archive wait for it", async () => {
    await writeFile(path, stringified(start));
    await addAndCrash("c1");
    await rename(path, `${path}.away`);
    const changes = await readFile(log());
    await expect(newStore().load()).rejects.toThrow(`ultime modifiche: ${log()}`);
    expect(await readFile(log())).toEqual(changes);
    expect(await readdir(folder)).toEqual(["telvara-data.json.away", "telvara-data.json.log"]);

    await rename(`${path}.away`, path);
    expect(idsOf(await newStore().load())).toContain("c1");
  });

  test("an archive that came without its log says so, until the log is there or the user goes on without", async () => {
    await writeFile(path, stringified(start));
    await addAndCrash("c1");
    const [archive, changes] = [await readFile(path), await readFile(log())];
    await rm(log());
    await expect(newStore().load()).rejects.toThrow(`erano nel file ${log()}`);
    expect(await readFile(path)).toEqual(archive);
    expect(await readdir(folder)).toEqual(["telvara-data.json"]);

    await writeFile(log(), changes);
    expect(idsOf(await found())).toEqual(["c1"]);

    await writeFile(log(), "");
    const store = newStore();
    expect(idsOf(await store.load())).toEqual([]);
    expect(store.putAside).toBeUndefined();
    await rm(log());
    expect(idsOf(await found())).toEqual([]);
  });

  test("an archive that was written whole while somebody went on working says that its log holds more", async () => {
    await writeFile(path, stringified(start));
    const store = newStore();
    await addProduct(store, "c1");
    await store.save();
    vi.mocked(rename).mockImplementationOnce(async (from, to) => {
      await addProduct(store, "c2");
      await store.save();
      // This one is the real `rename` again.
      await rename(from, to);
    });
    await store.close();
    expect(idsOf(await found())).toEqual(["c1", "c2"]);
    const changes = await readFile(log());
    await rm(log());
    await expect(newStore().load()).rejects.toThrow(`erano nel file ${log()}`);
    await writeFile(log(), changes);
  });

  test.each<[string, () => Promise<unknown>, number]>([
    ["of another archive", () => writeFile(path, stringified(start)), 0],
    ["that can't be read any more", damageSecondChange, 1],
    ["that a power cut has filled with zeros", () => fillWithZeros(0), 0],
    ["that end in zeros", () => fillWithZeros(200), 1],
    ["of which only the beginning is left", () => truncate(log(), 200), 0],
  ])("changes %s are kept under another name", async (_, spoil, count) => {
    await writeFile(path, stringified(start));
    await addAndCrash("c1");
    await spoil();
    const changes = await readFile(log());
    const store = newStore();
    expect(idsOf(await store.load())).toHaveLength(count);
    expect(await readFile(store.putAside!)).toEqual(changes);

    await addProduct(store, "c9");
    await store.save();
    expect(idsOf(await found()).at(-1)).toBe("c9");
    const next = newStore();
    await next.load();
    expect(next.putAside).toBeUndefined();
  });

  test("an archive that is put back, however often, holds what it held, and nothing that came later is gone", async () => {
    await writeFile(path, stringified(start));
    // The second copy is one of an archive that has had a log before.
    for (const kept of [[], ["c1"]]) {
      const copy = await readFile(path);
      await addAndCrash("c2");
      for (const id of ["c3", "c4"]) {
        await writeFile(path, copy);
        const changes = await readFile(log());
        const store = newStore();
        expect(idsOf(await store.load())).toEqual(kept);
        expect(await readFile(store.putAside!)).toEqual(changes);
        await addAndCrash(id);
        expect(idsOf(await found())).toEqual([...kept, id]);
      }
      await writeFile(path, copy);
      await rm(log());
      const store = newStore();
      await addProduct(store, "c1");
      await store.close();
    }
  });

  async function damageSecondChange(): Promise<void> {
    const { size } = await stat(log());
    await addAndCrash("c2", "c3");
    const text = await readFile(log());
    text.write("AAAA", size + 100);
    await writeFile(log(), text);
  }

  /** As some file systems do: the file is as long as it was, but what was written last never reached the disk. */
  async function fillWithZeros(added: number): Promise<void> {
    const { size } = await stat(log());
    if (added === 0) await truncate(log(), 0);
    await truncate(log(), size + added);
  }

  test.each(["missing", "cut off"])(
    "an archive that is %s is taken from the newest write that was finished",
    async (state) => {
      const named = (id: string) => stringified({ ...start, products: [{ ...product, id }] });
      await writeFile(`${path}.1.1.a.tmp`, named("older"));
      await writeFile(`${path}.1.2.b.tmp`, named("newer"));
      await writeFile(`${path}.1.3.c.tmp`, named("unfinished").slice(0, 9000));
      for (const [second, name] of ["1.1.a", "1.2.b", "1.3.c"].entries()) {
        await utimes(`${path}.${name}.tmp`, second, second);
      }
      if (state === "cut off") await writeFile(path, named("damaged").slice(0, 9000));

      expect(idsOf(await newStore().load())).toEqual(["newer"]);
      const names = await readdir(folder);
      expect(names.filter((name) => name.includes("danneggiato"))).toHaveLength(state === "cut off" ? 1 : 0);

      await newStore().load();
      expect((await readdir(folder)).filter((name) => name.endsWith(".tmp"))).toEqual([]);
    },
  );
});
