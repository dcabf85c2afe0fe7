// Every test, or those named: `npm test -- tests/shared`. Some of them start the real application.
import { build } from "./build.mjs";
import { ensureBrowser, ensurePackages, run } from "./setup.mjs";

ensurePackages();
await build();
await ensureBrowser();
run("npx", ["vitest", "run", ...process.argv.slice(2)]);
