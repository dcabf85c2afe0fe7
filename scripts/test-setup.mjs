import { build } from "./build.mjs";
import { ensureBrowser, ensureWindowsTools } from "./setup.mjs";

/** Before the first test, however the tests are started: they open the page and the application as they are built. */
export default async function setUp() {
  await build();
  await ensureBrowser();
  const missing = ensureWindowsTools("makensis", "wine");
  if (missing.length === 0) return;
  console.error(`Qui non si installa ${missing.join(" e ")}: l'applicazione Windows non viene provata.`);
  if (process.env["CI"]) {
    throw new Error("La CI si ferma qui. Se il registro dei pacchetti non rispondeva, va ripetuta.");
  }
}
