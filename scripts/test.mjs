// Every test, or those named: `npm test -- tests/shared`. Some of them start the real application.
import { build } from "./build.mjs";
import { ensureBrowser, ensurePackages, ensureWindowsTools, run } from "./setup.mjs";

ensurePackages();
await build();
await ensureBrowser();
const missing = ensureWindowsTools("makensis", "wine");
if (missing.length > 0) {
  console.error(`Qui non si installa ${missing.join(" e ")}: l'applicazione Windows non viene provata.`);
  if (process.env["CI"]) {
    console.error("La CI si ferma qui. Se il registro dei pacchetti non rispondeva, va ripetuta.");
    process.exit(1);
  }
}
run("npx", ["vitest", "run", ...process.argv.slice(2)]);
