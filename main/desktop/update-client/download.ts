import { createHash } from "node:crypto";
import { createReadStream } from "node:fs";
import { mkdir, open, readdir, rename, rm, stat, statfs } from "node:fs/promises";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";
import { ConnectionFailure, type Release, request } from "./feed";

export function installerPath(folder: string, { version }: Release): string {
  return join(folder, `Telvara-${version}.exe`);
}

/** Whether a file is the installer that the feed has announced. */
export async function isGenuine(path: string, { size, sha512 }: Release): Promise<boolean> {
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
  const part = `${path}.part`;
  await mkdir(folder, { recursive: true });
  await removeExcept(part, folder);
  try {
    await complete(part, release, folder, progress);
    if (!(await isGenuine(part, release))) throw new Error("Il file scaricato non corrisponde al manifest del canale.");
  } catch (error) {
    if (!(error instanceof ConnectionFailure)) await rm(part, { force: true });
    throw error;
  }
  await rename(part, path);
}

async function complete(part: string, release: Release, folder: string, progress: (percent: number) => void) {
  let size = await sizeOf(part);
  if (size >= release.size) return;
  const { bavail, bsize } = await statfs(folder);
  if (bavail * bsize < release.size - size) throw new Error("Lo spazio libero sul disco non basta per scaricarlo.");

  const range = size > 0 ? { range: `bytes=${size}-` } : undefined;
  const response = await request(release.installer, { headers: { ...range, "accept-encoding": "identity" } });
  const goesOn = response.status === 206;
  if (!goesOn && response.status !== 200) throw new Error("Il canale update non ha il file che annuncia.");
  if (!goesOn) size = 0;

  const file = await open(part, goesOn ? "a" : "w", 0o700);
  try {
    for await (const chunk of contentOf(response)) {
      await file.writeFile(chunk);
      size += chunk.length;
      if (size > release.size) return;
      progress((size / release.size) * 100);
    }
  } finally {
    await file.close();
  }
  if (size < release.size) throw new ConnectionFailure("download interrotto");
}

async function* contentOf({ body }: Response): AsyncGenerator<Uint8Array> {
  try {
    yield* body ?? [];
  } catch (error) {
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
