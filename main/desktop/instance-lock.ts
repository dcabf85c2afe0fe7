import { createHash } from "node:crypto";
import { constants, openSync } from "node:fs";
import { realpath } from "node:fs/promises";
import { createServer } from "node:net";
import { join } from "node:path";

/**
 * Takes a folder for this process; false when another one has it. The system itself gives the folder free when the
 * process ends, however it ends.
 */
export async function lockFolder(folder: string): Promise<boolean> {
  // A local socket leaves a file behind on macOS, which has files that only one process can open instead.
  if (process.platform === "darwin") return openAlone(join(folder, "telvara.lock"));
  const name = `telvara-${createHash("sha256")
    .update(await realpath(folder))
    .digest("hex")}`;
  return listenAlone(process.platform === "win32" ? `\\\\.\\pipe\\${name}` : `\0${name}`);
}

function listenAlone(address: string): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const server = createServer((socket) => socket.destroy());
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
