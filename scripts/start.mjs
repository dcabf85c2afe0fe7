// Builds what has changed and starts the application: `npm start -- --user-data-dir=DIR`.
import { build } from "./build.mjs";
import { ensureBrowser, ensurePackages, run } from "./setup.mjs";

ensurePackages();
await build();
await ensureBrowser();
run("node", ["dist/main/bootstrap.mjs", ...process.argv.slice(2)]);
