/*
 * Opens a headless browser on a small page that asks for a huge file, and expects the window to
 * report its end when the connection to the browser breaks on the answer. Without that, `ended`
 * would stay pending and the test would time out.
 */
import { mkdtemp, rm, truncate, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { openWindow } from "../../../main/desktop/window";

test("a browser that no longer listens ends with its window", async () => {
  const folder = await mkdtemp(join(tmpdir(), "telvara-window-"));
  // No browser takes a message as long as this file would make.
  await writeFile(join(folder, "index.html"), `<script>addEventListener("load", () => fetch("/long.js"))</script>`);
  await writeFile(join(folder, "long.js"), "");
  // Grows the empty file to 134,217,728 bytes without writing them one by one.
  await truncate(join(folder, "long.js"), 2 ** 27);
  const { ended } = await openWindow(
    {
      title: "Telvara",
      source: { home: "https://telvara/", files: folder },
      bridgeFile: "dist/bridge.js",
      bridgeArguments: [],
      profileDir: join(folder, "profile"),
      developerTools: true,
      headless: true,
    },
    async () => undefined,
    () => {},
  );
  await expect(ended).resolves.toBeDefined();
  // The browser's profile lies in this folder and may still be in use for a moment after the end,
  // so removing it is tried again.
  await rm(folder, { recursive: true, maxRetries: 10 });
});
