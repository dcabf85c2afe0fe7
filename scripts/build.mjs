import { rm } from "node:fs/promises";
import { resolve } from "node:path";
import { fileURLToPath } from "node:url";
import { ensurePackages, root } from "./setup.mjs";
import { esbuildThreads } from "./threads.mjs";

/** The application, what it runs in a process of its own, and what the set-up asks it. */
const mainPrograms = ["main/bootstrap.ts", "main/services/invoicing/xsd-check.mjs", "main/desktop/browser.ts"];

const common = { absWorkingDir: resolve(root), bundle: true, sourcemap: true, logLevel: "warning" };

// The bundler is imported where it is used: its package may have yet to be installed.

/** Bundles programs for Node, each into one file of a folder. */
export async function bundlePrograms(entryPoints, outdir) {
  const { build: bundle } = await import("esbuild");
  await bundle({
    ...common,
    entryPoints,
    entryNames: "[name]",
    outdir,
    outExtension: { ".js": ".mjs" },
    platform: "node",
    target: "node20",
    format: "esm",
    packages: "external",
    plugins: [esbuildThreads],
  });
}

/**
 * Bundles the application into `dist`: `main` holds its programs side by side, `page` what the window loads. Files are
 * replaced where they stand: the application may be running on them.
 */
export async function build() {
  const { build: bundle } = await import("esbuild");
  await Promise.all([
    bundlePrograms(mainPrograms, "dist/main"),
    bundle({ ...common, entryPoints: ["bridge/index.ts"], outfile: "dist/bridge.js", target: "chrome120" }),
    bundle({
      ...common,
      entryPoints: ["renderer/main.ts"],
      outdir: "dist/page",
      target: "chrome120",
      minify: true,
      loader: { ".woff2": "file", ".png": "file", ".svg": "file" },
    }),
    bundle({
      ...common,
      entryPoints: ["renderer/index.html", "renderer/assets/*"],
      outbase: "renderer",
      outdir: "dist/page",
      loader: { ".html": "copy", ".png": "copy", ".svg": "copy" },
    }),
  ]);
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  ensurePackages();
  await rm(`${root}/dist`, { recursive: true, force: true });
  await build();
}
