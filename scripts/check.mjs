// Lint, formatting, types, and which area of the services may use which. `npm run check -- --fix` mends what can be mended.
import { wrongImports } from "./floors.mjs";
import { ensurePackages, run } from "./setup.mjs";

ensurePackages();
run("npx", ["biome", "check", "--error-on-warnings", ...(process.argv.includes("--fix") ? ["--write"] : []), "."]);
run("npx", ["tsc", "-b"]);

const wrong = wrongImports();
if (wrong.length > 0) {
  console.error(`An area of the services uses only what stands below it:\n${wrong.join("\n")}`);
  process.exit(1);
}
