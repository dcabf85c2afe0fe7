import { createReadStream } from "node:fs";
import { readdir, rename, rm, stat } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { descending } from "../../shared/lists";
import type { UserEncryption } from "../desktop";
import { isSystemError } from "../stored-files";
import { parseStoredSnapshot, type StoredSnapshot } from "./snapshot-file";

/**
 * Reads the archive; nothing when there is none. When it is missing or damaged, the newest write that was finished but
 * not put in its place takes that now. Other unfinished ones are cleared away once an archive has opened.
 */
export async function readArchive(path: string, encryption: UserEncryption): Promise<StoredSnapshot | undefined> {
  const writes = await interruptedWrites(path);
  const archive = await readWhole(path, encryption).catch((error: Error) => error);
  if (archive && !(archive instanceof Error)) {
    // One that another program holds has time.
    await Promise.all(writes.map((file) => rm(file).catch(() => {})));
    return archive;
  }
  if (archive && isSystemError(archive)) throw archive;

  for (const file of writes) {
    const found = await readWhole(file, encryption).catch(() => undefined);
    if (!found) continue;
    if (archive) await rename(path, `${path}.danneggiato-${Date.now()}`);
    await rename(file, path);
    return found;
  }
  if (archive) throw archive;
  return undefined;
}

async function readWhole(path: string, encryption: UserEncryption): Promise<StoredSnapshot | undefined> {
  const file = createReadStream(path, { highWaterMark: 2 ** 20 });
  try {
    return await parseStoredSnapshot(file, encryption);
  } catch (error) {
    if (isSystemError(error, "ENOENT")) return undefined;
    throw error;
  } finally {
    file.destroy();
  }
}

/** What a process left behind that was killed while it wrote, the newest first. */
async function interruptedWrites(path: string): Promise<string[]> {
  const names = await readdir(dirname(path)).catch(() => []);
  const files = names
    .filter((name) => name.startsWith(`${basename(path)}.`) && name.endsWith(".tmp"))
    .map((name) => join(dirname(path), name));
  const times = await Promise.all(files.map(async (file) => ({ file, time: (await stat(file)).mtimeMs })));
  return times.sort(descending(({ time }) => time)).map(({ file }) => file);
}
