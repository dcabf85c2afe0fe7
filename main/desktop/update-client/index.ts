import { spawn } from "node:child_process";
import { once } from "node:events";
import { rm } from "node:fs/promises";
import { download, installerPath, isGenuine } from "./download";
import { isNewer, type Release, readRelease } from "./feed";

/** What the update client tells while it looks for a new version and fetches it. */
export type UpdateEvent =
  | { type: "checking" | "not-available" }
  | { type: "available" | "downloaded"; version: string }
  | { type: "downloading"; percent: number }
  | { type: "error"; error: Error };

/** Finds new versions, downloads them by itself and installs them on request, never when the application quits. */
export interface UpdateClient {
  onEvent(listener: (event: UpdateEvent) => void): void;
  /** The address where versions are announced, in place of the one that the installation brings. */
  setFeed(address: string): void;
  /** Ends when the outcome of the check has been told; one that fails is told and fails. */
  checkForUpdates(): Promise<void>;
  /** Starts the installer and closes the application, which the installer opens again; a failure is told. */
  quitAndInstall(): void;
}

interface Installation {
  version: string;
  feed: string;
  /** Where installers are kept until they have run; nothing else may lie there. */
  folder: string;
  quit(): void;
}

export function openUpdateClient({ version: installed, feed, folder, quit }: Installation): UpdateClient {
  let tell = (_event: UpdateEvent) => {};
  let checking: Promise<void> | undefined;
  let isDownloading = false;
  let isInstalling = false;
  let announced: Release | undefined;

  async function check(): Promise<void> {
    tell({ type: "checking" });
    const release = await readRelease(feed);
    if (isNewer(release.version, installed)) await offer(release);
    else await decline();
  }

  async function offer(release: Release): Promise<void> {
    tell({ type: "available", version: release.version });
    // What is announced during a download is found again after it.
    if (isDownloading) return;
    announced = release;
    if (await isGenuine(installerPath(folder, release), release))
      tell({ type: "downloaded", version: release.version });
    else void fetchInstaller(release);
  }

  /** Removes the installer that has brought this version; it may still be closing. */
  async function decline(): Promise<void> {
    if (!isDownloading) await rm(folder, { recursive: true, force: true }).catch(() => {});
    tell({ type: "not-available" });
  }

  async function fetchInstaller(release: Release): Promise<void> {
    isDownloading = true;
    try {
      await download(release, folder, (percent) => tell({ type: "downloading", percent }));
      tell({ type: "downloaded", version: release.version });
    } catch (error) {
      fail(error);
    }
    isDownloading = false;
  }

  function fail(error: unknown): void {
    tell({ type: "error", error: error instanceof Error ? error : new Error(String(error)) });
  }

  return {
    onEvent(listener) {
      tell = listener;
    },
    setFeed(address) {
      feed = address;
    },
    checkForUpdates() {
      checking ??= check()
        .catch((error) => {
          fail(error);
          throw error;
        })
        .finally(() => {
          checking = undefined;
        });
      return checking;
    },
    async quitAndInstall() {
      if (isInstalling) return;
      isInstalling = true;
      try {
        await startInstaller(folder, announced);
        quit();
      } catch (error) {
        isInstalling = false;
        fail(error);
      }
    },
  };
}

/** It may have been changed since its download. */
async function startInstaller(folder: string, release: Release | undefined): Promise<void> {
  const path = release && installerPath(folder, release);
  if (!path || !(await isGenuine(path, release))) throw new Error("L'installer scaricato non c'e piu o e cambiato.");
  const installer = spawn(path, { detached: true, stdio: "ignore" });
  await once(installer, "spawn");
  installer.unref();
}
