/*
 * Times how long it takes to find the differences between two snapshots, for one edited invoice
 * and for a hundred. Edits are made before the clock starts, and every package is checked for the
 * expected number of records.
 */
import { performance } from "node:perf_hooks";
import { applyChange, freeze } from "../main/storage/changes";
import { createSnapshotDelta, type SnapshotDelta } from "../main/storage/snapshot-delta";
import type { Snapshot } from "../shared/contracts";
import { type Benchmark, median, milliseconds } from "./measure";

const runs = 15;

/** What the central store sends after a change: it must cost what changed, not what there is. */
export const changePackage: Benchmark = {
  name: "Pacchetto di modifiche per il server centrale",
  async run(archive) {
    const before = freeze(archive);
    const one = editedInvoices(before, 1);
    const single = median(Array.from({ length: runs }, () => packageCost(before, one, 1)));
    const hundred = median(Array.from({ length: runs }, () => packageCost(before, editedInvoices(before, 100), 100)));
    // A deep clone shares no record with the earlier snapshot, so unchanged records cannot be
    // recognised by identity and their content has to be compared.
    const whole = packageCost(before, freeze(structuredClone(one)), 1);
    return [
      { label: "una fattura", value: milliseconds(single) },
      { label: "cento fatture", value: milliseconds(hundred) },
      { label: "una fattura, confrontando ogni registrazione", value: milliseconds(whole) },
      { label: "rapporto", value: `${(whole / single).toFixed(0)} volte` },
    ];
  },
};

function editedInvoices(archive: Snapshot, count: number): Snapshot {
  return applyChange(archive, ({ invoices }) => {
    // Spreads the edits over the list: 100 edits in 25000 invoices fall on 0, 250, 500 and so on.
    // There must be at least as many invoices as edits, or the distance becomes 0.
    const distance = Math.floor(invoices.length / count);
    for (let edited = 0; edited < count; edited += 1) invoices[edited * distance]!.number = `B-${edited}`;
  }).next;
}

function packageCost(before: Snapshot, after: Snapshot, expected: number): number {
  const start = performance.now();
  const { records }: SnapshotDelta = createSnapshotDelta(before, after, 1, "bench");
  const cost = performance.now() - start;
  if (records.length !== expected) throw new Error(`Il pacchetto ha ${records.length} modifiche, non ${expected}.`);
  return cost;
}
