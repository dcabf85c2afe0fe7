/*
 * Runs replaceFile against a real temporary folder, where only rename can be made to fail. Each
 * test starts with a file of known old text, and checks both what the file holds afterwards and
 * that no other file is left in the folder.
 */
import * as fs from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { replaceFile } from "../../main/stored-files";

// The spy passes calls on to the real rename unless a rejection is queued, so the rest of the file
// work stays real.
vi.mock("node:fs/promises", async (original) => {
  const module = await original<typeof fs>();
  return { ...module, rename: vi.fn(module.rename) };
});

let folder: string;
let path: string;

beforeEach(async () => {
  folder = await fs.mkdtemp(join(tmpdir(), "telvara-file-"));
  path = join(folder, "archivio.json");
  await fs.writeFile(path, "old and longer");
});

afterEach(() => fs.rm(folder, { recursive: true }));

/** Another program keeps the file from being replaced, as often as given. */
function hold(times: number): void {
  // Each rejection is used up by one call: after hold(2) the third rename works, while four
  // failures make replaceFile give up.
  for (let time = 0; time < times; time += 1) {
    vi.mocked(fs.rename).mockRejectedValueOnce(
      Object.assign(new Error("in use"), { code: "EPERM", syscall: "rename" }),
    );
  }
}

test("a file that another program holds for a moment is replaced after it", async () => {
  hold(2);
  await replaceFile(path, ["new ", Buffer.from("text")]);
  expect(await fs.readFile(path, "utf8")).toBe("new text");
  expect(await fs.readdir(folder)).toEqual(["archivio.json"]);
});

test.each<[string, () => Iterable<string>]>([
  [
    "is held for long",
    () => {
      hold(4);
      return ["new text"];
    },
  ],
  [
    "gets no whole content",
    function* () {
      // The first part is handed over before the failure, so half a text must not reach the file.
      yield "new ";
      throw new Error("in use");
    },
  ],
])("a file that %s stays as it was, and nothing beside it", async (_, content) => {
  await expect(replaceFile(path, content())).rejects.toThrow("in use");
  expect(await fs.readFile(path, "utf8")).toBe("old and longer");
  expect(await fs.readdir(folder)).toEqual(["archivio.json"]);
});
