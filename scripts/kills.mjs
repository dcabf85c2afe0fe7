// Kills the application at any moment, `npm run kills -- 5000` times: nothing that it has confirmed may be missing.
import { bundlePrograms } from "./build.mjs";
import { ensurePackages, root } from "./setup.mjs";

const kills = Number(process.argv[2] ?? 1000);
ensurePackages();
await bundlePrograms(["bench/kills.ts", "bench/killed-program.ts"], "build/bench");
const { killRepeatedly } = await import("../build/bench/kills.mjs");
const stored = await killRepeatedly(`${root}/build/bench/killed-program.mjs`, kills);
console.log(`Processi terminati: ${kills}. Modifiche confermate e ritrovate: ${stored}.`);
