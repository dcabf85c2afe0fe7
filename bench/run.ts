/*
 * Makes one archive and runs the benchmarks on it one after another, so that they don't compete
 * for the processor, printing the figures of each.
 */
import { createArchive } from "./archive";
import { benchmarks } from "./benchmarks";

const archive = createArchive({ companies: 100, invoices: 20_000, movements: 60_000 });
const size = Math.round(JSON.stringify(archive).length / 1e6);
console.log(`Archivio: 100 aziende, 20.000 fatture, 60.000 movimenti, ${size} MB`);

for (const { name, run } of benchmarks) {
  console.log(`\n${name}`);
  for (const { label, value } of await run(archive, [1, 4, 16]))
    console.log(`  ${label.padEnd(48)}${value.padStart(12)}`);
}
