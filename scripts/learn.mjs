// Teaches Kelvo to read questions: after a change in learning/questions, in the list of words or in the texts he tells.
import { bundlePrograms } from "./build.mjs";
import { ensurePackages, run } from "./setup.mjs";

ensurePackages();
await bundlePrograms(["learning/learn.ts"], "build/learning");
run("node", ["build/learning/learn.mjs"]);
