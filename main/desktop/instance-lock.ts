import { createHash } from "node:crypto";
import { constants, openSync } from "node:fs";
import { realpath } from "node:fs/promises";
import { connect, createServer } from "node:net";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { setTimeout as delay } from "node:timers/promises";

let isEnding = false;

/** Tells whoever wants the folder next that it will soon be free. */
export function announceEnd(): void {
  isEnding = true;
}

/**
 * Takes a folder for this process, after one that is only still writing its archive; false when another one works with
 * it. The system itself gives the folder free when a process ends, however it ends.
 */
export async function lockFolder(folder: string): Promise<boolean> {
  // A local socket leaves a file behind on macOS, which has files that only one process can open instead.
  if (process.platform === "darwin") return openAlone(join(folder, "telvara.lock"));
  const name = `telvara-${createHash("sha256")
    .update(await realpath(folder))
    .digest("hex")}`;
  const address = process.platform === "win32" ? `\\\\.\\pipe\\${name}` : `\0${name}`;
  for (let triesInVain = 0; triesInVain < 10; ) {
    if (await listenAlone(address)) return true;
    const state = await text(connect(address)).catch(() => "gone");
    if (state === "open") return false;
    if (state !== "ending") triesInVain += 1;
    await delay(100);
  }
  return false;
}

function listenAlone(address: string): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const server = createServer((socket) => {
      socket.on("error", () => {});
      socket.end(isEnding ? "ending" : "open");
    });
    server.on("error", (error: NodeJS.ErrnoException) =>
      error.code === "EADDRINUSE" ? resolve(false) : reject(error),
    );
    server.listen(address, () => resolve(true)).unref();
  });
}

function openAlone(path: string): boolean {
  const exclusiveLock = 0x20;
  try {
    openSync(path, constants.O_RDWR | constants.O_CREAT | constants.O_NONBLOCK | exclusiveLock, 0o600);
    return true;
  } catch (error) {
    if (error instanceof Error && "code" in error && error.code === "EAGAIN") return false;
    throw error;
  }
}
