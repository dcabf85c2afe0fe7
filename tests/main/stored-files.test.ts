import * as fs from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { replaceFile } from "../../main/stored-files";

vi.mock("node:fs", async (original) => {
  const module = await original<typeof fs>();
  return { ...module, renameSync: vi.fn(module.renameSync) };
});

let folder: string;
let path: string;

beforeEach(() => {
  folder = fs.mkdtempSync(join(tmpdir(), "telvara-file-"));
  path = join(folder, "archivio.json");
  fs.writeFileSync(path, "old and longer");
});

afterEach(() => {
  vi.restoreAllMocks();
  fs.rmSync(folder, { recursive: true });
});

function refuseToReplace(): void {
  vi.mocked(fs.renameSync).mockImplementationOnce(() => {
    throw Object.assign(new Error("EPERM: in use"), { code: "EPERM" });
  });
}

test("a file that can't be replaced is written directly, with a warning", () => {
  const warning = vi.spyOn(console, "warn").mockReturnValue();
  refuseToReplace();
  replaceFile(path, () => ["new ", "text"]);
  expect(fs.readFileSync(path, "utf8")).toBe("new text");
  expect(fs.readdirSync(folder)).toEqual(["archivio.json"]);
  expect(warning).toHaveBeenCalledOnce();
});

test("content that breaks off leaves the old file, and nothing beside it", () => {
  function* broken() {
    yield "new ";
    throw new Error("no key");
  }
  expect(() => replaceFile(path, broken)).toThrow("no key");
  expect(fs.readFileSync(path, "utf8")).toBe("old and longer");
  expect(fs.readdirSync(folder)).toEqual(["archivio.json"]);
});

test("when the direct write fails too, the whole new content is still there", () => {
  refuseToReplace();
  fs.rmSync(path);
  fs.mkdirSync(path);
  expect(() => replaceFile(path, () => ["new text"])).toThrow("EISDIR");
  const [left] = fs.readdirSync(folder).filter((name) => name.endsWith(".tmp"));
  expect(fs.readFileSync(join(folder, left!), "utf8")).toBe("new text");
});
