/*
 * Runs each benchmark on a small generated archive and checks that its figures are readable, not
 * that they are fast.
 */
import { afterAll, expect, test } from "vitest";
import { createArchive } from "../../bench/archive";
import { benchmarks } from "../../bench/benchmarks";
import { closeApplications } from "../window/launch";

afterAll(closeApplications);

test.each(benchmarks)("$name", { timeout: 120_000 }, async ({ run }) => {
  const figures = await run(createArchive({ companies: 3, invoices: 200, movements: 600 }), [0.1]);
  // A digit anywhere is enough; "senza schema" must be the whole text.
  for (const { label, value } of figures) expect(value, label).toMatch(/\d|^senza schema$/);
});
