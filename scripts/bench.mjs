// Measures the application on a big archive. A new benchmark is a file in bench/ and a line in bench/benchmarks.ts.
import { build, bundlePrograms } from "./build.mjs";
import { ensureBrowser, ensurePackages, run } from "./setup.mjs";

ensurePackages();
await build();
await ensureBrowser();
await bundlePrograms(["bench/run.ts", "main/services/invoicing/xsd-check.mjs"], "build/bench");
run("node", ["build/bench/run.mjs"]);
