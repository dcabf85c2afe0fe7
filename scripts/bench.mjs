// Measures the application on a big archive. A new benchmark is a file in bench/ and a line in bench/run.ts.
import { build as buildApplication } from "./build.mjs";
import { ensureBrowser, ensurePackages, root, run } from "./setup.mjs";

ensurePackages();
await buildApplication();
await ensureBrowser();
const [{ build }, { esbuildThreads }] = await Promise.all([import("esbuild"), import("./threads.mjs")]);
const outdir = `${root}build/bench`;
await build({
  entryPoints: [`${root}bench/run.ts`, `${root}main/services/invoicing/xsd-check.mjs`],
  entryNames: "[name]",
  outExtension: { ".js": ".mjs" },
  bundle: true,
  platform: "node",
  format: "esm",
  target: "node20",
  packages: "external",
  plugins: [esbuildThreads],
  outdir,
  logLevel: "warning",
});
run("node", [`${outdir}/run.mjs`]);
