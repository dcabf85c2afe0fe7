/*
 * Fetches an installer over HTTP and hands it over only after its size and SHA-512 hash match the
 * release. A file left in the folder is resumed with a range request, then checked as a whole, so
 * the bytes of several attempts count as one file. The kind of error decides what stays on disk:
 * after a ConnectionFailure the part is kept, after other errors it is removed.
 */
import { createHash } from "node:crypto";
import { createReadStream } from "node:fs";
import { mkdir, open, readdir, rm, stat, statfs } from "node:fs/promises";
import { dirname, join } from "node:path";
import { pipeline } from "node:stream/promises";
import { ConnectionFailure, type Release, request } from "./feed";

export function installerPath(folder: string, { version }: Release): string {
  return join(folder, `Telvara-${version}.exe`);
}

/** Whether a file is the installer that the feed has announced. */
export async function isGenuine(path: string, { size, sha512 }: Release): Promise<boolean> {
  // The size is compared first because it costs one stat, whereas hashing reads the whole file. A
  // missing file counts as 0 bytes and fails here, before a stream is opened.
  if ((await sizeOf(path)) !== size) return false;
  const hash = createHash("sha512");
  await pipeline(createReadStream(path), hash);
  return hash.digest("base64") === sha512;
}

/**
 * Downloads an installer into its folder, where nothing else stays. An attempt that lost its connection leaves its part,
 * with which the next one goes on.
 */
export async function download(release: Release, folder: string, progress: (percent: number) => void): Promise<void> {
  const path = installerPath(folder, release);
  await mkdir(folder, { recursive: true });
  await removeExcept(path, folder);
  // Remembered before anything is fetched: it decides below whether a mismatch earns a second try.
  const wasThere = (await sizeOf(path)) > 0;
  try {
    // A file that already has the full size or more skips the request and goes straight to the
    // check.
    if ((await sizeOf(path)) < release.size) await complete(path, release, progress);
    if (await isGenuine(path, release)) return;
    if (!wasThere) throw mismatch();
    // What an earlier attempt had left may be spoilt: the whole file comes anew.
    await rm(path);
    // This happens once at most: the file is gone, so the inner call finds wasThere false and
    // throws on a mismatch.
    await download(release, folder, progress);
  } catch (error) {
    if (!(error instanceof ConnectionFailure)) await rm(path, { force: true });
    throw error;
  }
}

function mismatch(): Error {
  return new Error("Il file del canale update non corrisponde al suo manifest.");
}

async function complete(path: string, release: Release, progress: (percent: number) => void): Promise<void> {
  let size = await sizeOf(path);
  const { bavail, bsize } = await statfs(dirname(path));
  if (bavail * bsize < release.size - size) throw new Error("Lo spazio libero sul disco non basta per scaricarlo.");

  // With 400 of 1000 bytes on disk this asks for "bytes=400-". A 206 whose content-length is 600
  // adds up to 1000 and is appended; a 200 brings the whole file, so counting restarts at 0 and
  // the file is overwritten.
  const range = size > 0 ? { range: `bytes=${size}-` } : undefined;
  const response = await request(release.installer, { headers: { ...range, "accept-encoding": "identity" } });
  const goesOn = response.status === 206;
  if (!goesOn && response.status !== 200) throw new Error("Il canale update non ha il file che annuncia.");
  if (!goesOn) size = 0;
  const length = response.headers.get("content-length");
  if (length && size + Number(length) !== release.size) {
    await response.body?.cancel();
    throw mismatch();
  }

  const file = await open(path, goesOn ? "a" : "w", 0o700);
  try {
    for await (const chunk of contentOf(response)) {
      await file.writeFile(chunk);
      size += chunk.length;
      // Too many bytes end the transfer without an error; the size check in isGenuine then rejects
      // the file.
      if (size > release.size) return;
      progress((size / release.size) * 100);
    }
  } finally {
    await file.close();
  }
  // A body that ends early counts as a lost connection, so the part survives for a later attempt.
  if (size < release.size) throw new ConnectionFailure("download interrotto");
}

async function* contentOf({ body }: Response): AsyncGenerator<Uint8Array> {
  try {
    yield* body ?? [];
  } catch (error) {
    // Only failures of reading the body are wrapped. An error in writing to the disk keeps its own
    // type, and download then deletes the file.
    throw new ConnectionFailure(error);
  }
}

async function removeExcept(kept: string, folder: string): Promise<void> {
  const others = (await readdir(folder)).map((name) => join(folder, name)).filter((path) => path !== kept);
  await Promise.all(others.map((path) => rm(path, { recursive: true, force: true })));
}

/** 0 for a file that is not there. */
function sizeOf(path: string): Promise<number> {
  return stat(path).then(
    ({ size }) => size,
    () => 0,
  );
}
