// Lint, formatting and types. `npm run check -- --fix` mends what can be mended.
import { ensurePackages, run } from "./setup.mjs";

ensurePackages();
run("npx", ["biome", "check", "--error-on-warnings", ...(process.argv.includes("--fix") ? ["--write"] : []), "."]);
run("npx", ["tsc", "-b"]);
