/*
 * Writes the archive to a temporary folder, opens it through the store, and posts up to fifteen
 * received invoices with commands from a signed-in page. Each command is measured on its own. The
 * cost of copying and serializing the whole snapshot is then taken as a yardstick, and the last
 * row sets it against the median command.
 */
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { performance } from "node:perf_hooks";
import { JsonDataStore } from "../main/storage/json-data-store";
import { serializeSnapshot } from "../main/storage/snapshot-file";
import type { Snapshot } from "../shared/contracts";
import { type Benchmark, type MainThreadCost, mainThreadCost, median, milliseconds } from "./measure";
import { signedInPage } from "./signed-in";

const runs = 15;
const encryption = { algorithm: "bench", name: "Chiave di prova", key: new Uint8Array(32) };

/** One command that changes an invoice and the journal, from the page's request until the archive is on disk. */
export const editInvoice: Benchmark = {
  name: "Registrare una fattura, dalla richiesta all'archivio scritto",
  async run(archive) {
    const folder = await mkdtemp(join(tmpdir(), "telvara-bench-"));
    try {
      const path = join(folder, "telvara-data.json");
      // The file is written with the same encryption that the store is given, or the store could
      // not read it back.
      await writeFile(path, serializeSnapshot(archive, encryption));
      const store = new JsonDataStore(path, encryption);
      const opening = performance.now();
      const snapshot = await store.load();
      const opened = performance.now() - opening;

      const costs = await commandCosts(store, snapshot);
      await store.close();
      const whole = wholeCopyCost(snapshot);
      const busy = median(costs.map((cost) => cost.busy));
      // The last row divides the whole copy by the median busy time: 200 ms against 4 ms reads "50
      // volte".
      return [
        { label: "apertura dell'archivio", value: milliseconds(opened) },
        { label: "thread principale occupato, mediana", value: milliseconds(busy) },
        { label: "pausa più lunga", value: milliseconds(Math.max(...costs.map((cost) => cost.longestPause))) },
        { label: "attesa dell'utente, mediana", value: milliseconds(median(costs.map((cost) => cost.elapsed))) },
        { label: "copia e serializzazione dell'intero archivio", value: milliseconds(whole) },
        { label: "rapporto", value: `${(whole / busy).toFixed(0)} volte` },
      ];
    } finally {
      await rm(folder, { recursive: true });
    }
  },
};

async function commandCosts(store: JsonDataStore, archive: Snapshot): Promise<MainThreadCost[]> {
  const { telvara } = await signedInPage(store, archive, "user-admin");
  const waiting = archive.invoices.filter(
    ({ cycle, accountingMovementId }) => cycle === "passiva" && !accountingMovementId,
  );
  const costs: MainThreadCost[] = [];
  // The commands run one after another, so no cost includes the next one's work, and each posts a
  // different invoice. At least one must be waiting, as the median and the maximum need a value.
  for (const { id: invoiceId } of waiting.slice(0, runs)) {
    costs.push(await mainThreadCost(() => telvara.command("invoice.postAccounting", { invoiceId })));
  }
  return costs;
}

function wholeCopyCost(snapshot: Snapshot): number {
  const start = performance.now();
  JSON.stringify(structuredClone(snapshot), null, 2);
  return performance.now() - start;
}
