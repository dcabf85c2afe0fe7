/*
 * Measures starting, signing in and posting invoices in the real application, once for each size
 * of archive, and sets the sizes side by side in columns. Each archive gets a temporary folder,
 * where one uncounted start comes before the counted ones. The last counted start stays open for
 * the commands, after which the size of the log tells what they wrote.
 */
import { mkdtemp, rm, stat } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { documentText } from "../main/storage/document-text";
import { replaceFile } from "../main/stored-files";
import type { DesktopBridge, Snapshot } from "../shared/contracts";
import { type Application, administrator, startApplication } from "../tests/window/launch";
import { archiveAfter } from "./archive";
import { type Benchmark, type Figure, median, milliseconds } from "./measure";

/**
 * Only a type for the functions handed to `evaluate`, which run in the page; the name has no value
 * in this process.
 */
declare const telvara: DesktopBridge;

const [starts, commands] = [3, 15];

/** What a user waits for whatever he does, in the real application. None of it may grow with the archive. */
export const storage: Benchmark = {
  name: "Avvio e salvataggio, con 5.000, 20.000 e 80.000 fatture",
  async run(_archive, sizes) {
    const columns: Figure[][] = [];
    for (const years of sizes) columns.push(await measureArchive(archiveAfter(years)));
    // Rows are matched by their place, so every archive must give its figures in the same order.
    // Three sizes make a text of 30 characters.
    return columns[0]!.map(({ label }, row) => ({
      label,
      value: columns.map((figures) => figures[row]!.value.padStart(10)).join(""),
    }));
  },
};

async function measureArchive(archive: Snapshot): Promise<Figure[]> {
  const folder = await mkdtemp(join(tmpdir(), "telvara-bench-"));
  const path = join(folder, "telvara-data.json");
  await replaceFile(path, documentText(archive));
  try {
    // The first start encrypts the archive.
    await (await signedIn(folder)).application.close();
    const runs = [];
    // Counts from 1 because the start that stays open below is the last of the three: two are made
    // here.
    for (let start = 1; start < starts; start += 1) {
      const run = await signedIn(folder);
      await run.application.close();
      runs.push(run);
    }
    const { application, ...last } = await signedIn(folder);
    runs.push(last);
    const answers = await postInvoices(application, archive);
    // The whole log is divided by the number of commands: 30,000 bytes after 15 of them are 2.0 kB
    // each. The archive must therefore have at least 15 invoices left to post.
    const { size: logged } = await stat(`${path}.log`);
    await application.close();
    return [
      { label: "avvio, fino alla pagina di accesso", value: milliseconds(median(runs.map(({ shown }) => shown))) },
      { label: "accesso inviato subito dopo", value: milliseconds(median(runs.map(({ entered }) => entered))) },
      { label: "registrare una fattura, fino alla risposta", value: milliseconds(median(answers)) },
      { label: "scritto su disco per ognuna", value: `${(logged / commands / 1000).toFixed(1)} kB` },
    ];
  } finally {
    await rm(folder, { recursive: true });
  }
}

/** Starts the application and signs in as soon as the page is there. */
async function signedIn(userDataDir: string) {
  // Wall-clock time, because `performance.now()` counts from a different moment in each process.
  // With a start at 1,000, a page origin at 1,400 and its content loaded 250 later, the page was
  // shown after 650 ms.
  const start = Date.now();
  const application = await startApplication({ userDataDir });
  const [shownAt, entered] = await application.page.evaluate(async (credentials) => {
    const [loading] = performance.getEntriesByType("navigation") as PerformanceNavigationTiming[];
    const sent = performance.now();
    await telvara.command("auth.login", credentials);
    return [performance.timeOrigin + loading!.domContentLoadedEventEnd, performance.now() - sent] as const;
  }, administrator);
  return { application, shown: shownAt - start, entered };
}

/** Each changes an invoice and adds a movement. Gives how long each took. */
function postInvoices({ page }: Application, { invoices }: Snapshot): Promise<number[]> {
  // An invoice that has its movement already is left out, so each command has a posting to make.
  const waiting = invoices.filter(({ cycle, accountingMovementId }) => cycle === "passiva" && !accountingMovementId);
  return page.evaluate(
    async (ids) => {
      const times: number[] = [];
      // One at a time, so that no command's time includes waiting for another.
      for (const invoiceId of ids) {
        const start = performance.now();
        await telvara.command("invoice.postAccounting", { invoiceId });
        times.push(performance.now() - start);
      }
      return times;
    },
    waiting.slice(0, commands).map(({ id }) => id),
  );
}
