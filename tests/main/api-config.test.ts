/*
 * Tests how the API settings come about from the user's own JSON file, the packaged one and the
 * environment. `load` writes the files a test names into a fresh temporary folder and hands the
 * paths to `loadApiConfig`; the tests then compare the returned settings and what the own file
 * holds afterwards.
 */
import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { loadApiConfig } from "../../main/api-config";

let folder: string;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "telvara-config-"));
});

afterEach(async () => {
  // A variable left over here would override the file in the next test.
  vi.unstubAllEnvs();
  await rm(folder, { recursive: true });
});

const own = "api-config.json";
const packaged = "packaged.json";

/**
 * A string is written as it is, so a test can supply broken JSON; a key left out means that there
 * is no such file.
 */
async function load(files: { [own]?: object | string; [packaged]?: object }) {
  for (const [name, content] of Object.entries(files)) {
    await writeFile(join(folder, name), typeof content === "string" ? content : JSON.stringify(content));
  }
  return loadApiConfig(folder, join(folder, packaged));
}

/**
 * A file that can't be read gives undefined, so that the comparison fails and not the read.
 */
const ownText = () => readFile(join(folder, own), "utf8").catch(() => undefined);

const central = { enabled: true, baseUrl: "https://core.example", timeoutMs: 9000 };

test("a first start takes over the packaged server", async () => {
  expect(await load({ [packaged]: central })).toEqual({ baseUrl: "https://core.example", timeoutMs: 9000 });
  expect(await ownText()).toBe(`${JSON.stringify(central, null, 2)}\n`);
});

test.each([
  ["switched off by the user", { enabled: false, baseUrl: "https://core.example" }, undefined],
  ["a server of the user's own", { baseUrl: " https://own.example/// " }, "https://own.example"],
  ["the same server, written otherwise", { ...central, baseUrl: " https://core.example/ " }, "https://core.example"],
])("a file stays as it is: %s", async (_, file, baseUrl) => {
  expect((await load({ [own]: file, [packaged]: central }))?.baseUrl).toBe(baseUrl);
  // The compact text shows that nothing was written: a rewrite would indent it, as after a first
  // start.
  expect(await ownText()).toBe(JSON.stringify(file));
});

test.each([
  ["an address of blanks", { baseUrl: "  ", timeoutMs: 5 }, 5],
  ["a retired server", { baseUrl: "http://core.telvara.it:8080/", timeoutMs: 5 }, 5],
  ["another time-out", { enabled: true, baseUrl: "https://core.example", timeoutMs: 5 }, 7000],
])("a file follows the packaged one: %s", async (_, file, timeoutMs) => {
  // Only the row with 7000 gives the packaged file a time-out; in the others the user's 5 has to
  // survive.
  const newest = { enabled: true, baseUrl: "https://core.example", ...(timeoutMs === 7000 && { timeoutMs }) };
  expect(await load({ [own]: file, [packaged]: newest })).toEqual({ baseUrl: "https://core.example", timeoutMs });
  expect(JSON.parse((await ownText())!)).toEqual({ ...newest, timeoutMs });
});

test.each([
  [{ TELVARA_API_URL: "" }, undefined],
  [{ TELVARA_API_URL: "  " }, undefined],
  [{ TELVARA_API_URL: " http://127.0.0.1:8// " }, { baseUrl: "http://127.0.0.1:8", timeoutMs: 15_000 }],
  [{ TELVARA_API_ENABLED: "no" }, undefined],
  [
    { TELVARA_API_ENABLED: "SI", TELVARA_API_TIMEOUT_MS: "20" },
    { baseUrl: "https://own.example", timeoutMs: 20 },
  ],
])("the environment comes before the file: %o", async (environment, config) => {
  for (const [name, value] of Object.entries(environment)) vi.stubEnv(name, value);
  // The byte order mark before the JSON has to be skipped, as `JSON.parse` rejects it.
  expect(await load({ [own]: '\uFEFF{"baseUrl":"https://own.example"}' })).toEqual(config);
});

test("an unreadable file or setting is no missing one", async () => {
  await expect(load({ [own]: "{" })).rejects.toThrow("Configurazione API non leggibile: ");
  vi.stubEnv("TELVARA_API_TIMEOUT_MS", "presto");
  await expect(load({ [own]: central })).rejects.toThrow("Variabile TELVARA_API_TIMEOUT_MS non valida.");
});
