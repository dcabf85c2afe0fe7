// Measures the application on a big archive. A new benchmark is a file in bench/ and a line in bench/run.ts.
import { ensurePackages, root, run } from "./setup.mjs";

ensurePackages();
const [{ build }, { esbuildThreads }] = await Promise.all([import("esbuild"), import("./threads.mjs")]);
const outfile = `${root}build/bench.mjs`;
await build({
  entryPoints: [`${root}bench/run.ts`],
  bundle: true,
  platform: "node",
  format: "esm",
  target: "node20",
  packages: "external",
  plugins: [esbuildThreads],
  outfile,
  logLevel: "warning",
});
run("node", [outfile]);
