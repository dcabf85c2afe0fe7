import { rm } from "node:fs/promises";
import { resolve } from "node:path";
import { fileURLToPath } from "node:url";
import { ensurePackages, root } from "./setup.mjs";

/** The application, and what it runs in a process of its own. */
const mainPrograms = ["main/bootstrap.ts", "main/services/invoicing/xsd-check.mjs"];
/** What the set-up asks of it. */
const setupPrograms = ["main/desktop/browser.ts"];

const common = { absWorkingDir: resolve(root), bundle: true, sourcemap: true, logLevel: "warning" };

// The bundler is imported where it is used: its package may have yet to be installed.

/** Bundles programs for Node, each into one file of a folder. */
export async function bundlePrograms(entryPoints, outdir, options) {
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
    ...options,
  });
}

/**
 * Bundles the application into `dist`: `main` holds its programs side by side, `page` what the window loads. Files are
 * replaced where they stand: the application may be running on them.
 */
export function build() {
  return Promise.all([bundlePrograms([...mainPrograms, ...setupPrograms], "dist/main"), bundlePage("dist")]);
}

/** Packages of the older kind ask for Node's own modules with it. */
const requireForPackages = `import { createRequire as requireFor } from "node:module"; globalThis.require = requireFor(import.meta.url);`;

/** Bundles the application for an installation, where programs bring their packages with them. */
export function buildInstallation(folder) {
  const sourcemap = false;
  const banner = { js: requireForPackages };
  return Promise.all([
    bundlePrograms(mainPrograms, `${folder}/main`, { packages: "bundle", sourcemap, banner }),
    bundlePage(folder, { sourcemap }),
  ]);
}

async function bundlePage(folder, options) {
  const { build: bundle } = await import("esbuild");
  await Promise.all([
    bundle({
      ...common,
      entryPoints: ["bridge/index.ts"],
      outfile: `${folder}/bridge.js`,
      target: "chrome120",
      ...options,
    }),
    bundle({
      ...common,
      entryPoints: ["renderer/main.ts"],
      outdir: `${folder}/page`,
      target: "chrome120",
      minify: true,
      loader: { ".woff2": "file", ".png": "file", ".svg": "file" },
      ...options,
    }),
    bundle({
      ...common,
      entryPoints: ["renderer/index.html", "renderer/assets/*"],
      outbase: "renderer",
      outdir: `${folder}/page`,
      loader: { ".html": "copy", ".png": "copy", ".svg": "copy" },
    }),
  ]);
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  ensurePackages();
  await rm(`${root}/dist`, { recursive: true, force: true });
  await build();
}
