import { anySize } from "./any-size";
import { createArchive } from "./archive";
import { books } from "./books";
import { changePackage } from "./change-package";
import { documents } from "./documents";
import { editInvoice } from "./edit-invoice";
import type { Benchmark } from "./measure";
import { page } from "./page";
import { storage } from "./storage";
import { studio } from "./studio";

const benchmarks: Benchmark[] = [editInvoice, books, studio, changePackage, documents, page, storage, anySize];

const archive = createArchive({ companies: 100, invoices: 20_000, movements: 60_000 });
const size = Math.round(JSON.stringify(archive).length / 1e6);
console.log(`Archivio: 100 aziende, 20.000 fatture, 60.000 movimenti, ${size} MB`);

for (const { name, run } of benchmarks) {
  console.log(`\n${name}`);
  for (const { label, value } of await run(archive)) console.log(`  ${label.padEnd(48)}${value.padStart(12)}`);
}
