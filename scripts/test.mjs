// Every test, or those named: `npm test -- tests/shared`. Some of them start the real application.
import { build } from "./build.mjs";
import { ensureBrowser, ensurePackages, ensureWindowsTools, run } from "./setup.mjs";

ensurePackages();
await build();
await ensureBrowser();
const missing = ensureWindowsTools("makensis", "wine");
if (missing.length > 0) {
  console.warn(`Mancano ${missing.join(" e ")}: l'applicazione Windows non viene provata.`);
  if (process.env["CI"]) process.exit(1);
}
run("npx", ["vitest", "run", ...process.argv.slice(2)]);
