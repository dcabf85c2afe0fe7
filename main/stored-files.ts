import { randomUUID } from "node:crypto";
import { mkdir, open, readFile, rename, rm } from "node:fs/promises";
import { dirname } from "node:path";
import { setTimeout as delay } from "node:timers/promises";

// The files that the application writes. Only the user himself may read them.

/** The archive of an installation without a central server, in the user-data folder. What belongs to it begins so, too. */
export const localArchive = "telvara-data.json";

/** The text that stands before the payload of an encrypted archive is shorter than this. */
export const longestEnvelope = 4096;

/** What a file is written from. Between the pieces of a long one the application answers other requests. */
export type FileContent = string | Uint8Array | Iterable<string | Uint8Array> | AsyncIterable<string | Uint8Array>;

const bytesBetweenFlushes = 2 ** 25;

/** The text of a file; nothing when there is none yet. */
export async function readStoredFile(path: string): Promise<string | undefined> {
  return (await readStoredBytes(path))?.toString("utf8");
}

export async function readStoredBytes(path: string): Promise<Buffer | undefined> {
  try {
    return await readFile(path);
  } catch (error) {
    if (isSystemError(error, "ENOENT")) return undefined;
    throw error;
  }
}

/** Replaces a file as a whole: whatever happens, it holds either the old content or the new one. */
export async function replaceFile(path: string, content: FileContent): Promise<void> {
  const temporary = `${path}.${process.pid}.${Date.now()}.${randomUUID()}.tmp`;
  await mkdir(dirname(path), { recursive: true });
  try {
    await writeDurably(temporary, content);
    await putInPlace(temporary, path);
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => {});
    throw error;
  }
  await flushFolder(dirname(path));
}

async function writeDurably(path: string, content: FileContent): Promise<void> {
  const file = await open(path, "wx", 0o600);
  try {
    let unflushed = 0;
    const pieces = typeof content === "string" || content instanceof Uint8Array ? [content] : content;
    for await (const piece of pieces) {
      await file.appendFile(piece);
      unflushed += piece.length;
      // At once, a long file would keep everybody else waiting for the disk.
      if (unflushed > bytesBetweenFlushes) {
        await file.datasync();
        unflushed = 0;
      }
    }
    await file.sync();
  } finally {
    await file.close();
  }
}

/** On Windows a virus scanner or a backup may be reading the old file for a moment. */
async function putInPlace(temporary: string, path: string, pauses = [50, 200, 800]): Promise<void> {
  try {
    await rename(temporary, path);
  } catch (error) {
    const [waitMs, ...others] = pauses;
    if (waitMs === undefined || !isSystemError(error, "EPERM", "EACCES", "EBUSY")) throw error;
    await delay(waitMs);
    await putInPlace(temporary, path, others);
  }
}

/**
 * What has been created, renamed or removed in a folder outlives a power failure. Windows sees to that by itself, and
 * some file systems of networks can't.
 */
export async function flushFolder(path: string): Promise<void> {
  if (process.platform === "win32") return;
  const folder = await open(path);
  await folder.sync().catch(() => {});
  await folder.close();
}

/** A failure that the system reports, with its code, for example "ENOENT". */
export function isSystemError(error: unknown, ...codes: string[]): boolean {
  const code = error instanceof Error && "syscall" in error && "code" in error ? String(error.code) : undefined;
  return code !== undefined && (codes.length === 0 || codes.includes(code));
}
