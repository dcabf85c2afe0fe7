// Every test, or those named: `npm test -- tests/shared`.
import { ensurePackages, run } from "./setup.mjs";

ensurePackages();
run("npx", ["vitest", "run", ...process.argv.slice(2)]);
