// Every test, or those named: `npm test -- tests/shared`. Some of them start the real application.
import { ensurePackages, run } from "./setup.mjs";

ensurePackages();
run("npx", ["vitest", "run", ...process.argv.slice(2)]);
