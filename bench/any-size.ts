/*
 * Measures the waits of a user in the real application window, and the recomputation behind them
 * in this process, once for each archive size. For every size an archive is written to a temporary
 * folder and the application is started on it; sign-in, saving and searching are then timed in
 * that order, each going on from the page the one before has left. The figures of one size form a
 * column, and the columns are joined into rows at the end.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import type { Desktop } from "../main/desktop";
import { AppServices } from "../main/services/app-services";
import { queries } from "../main/services/registry";
import { applyChange, freeze } from "../main/storage/changes";
import type { DataStore } from "../main/storage/data-store";
import { documentText } from "../main/storage/document-text";
import { replaceFile } from "../main/stored-files";
import { sources } from "../renderer/records/state/loaded";
import { createSessionUser } from "../shared/auth";
import type { Snapshot } from "../shared/contracts";
import { formatEuro } from "../shared/format";
import { administrator, enter, passFirstNotices, startApplication } from "../tests/window/launch";
import { archiveAfter } from "./archive";
import { type Benchmark, type Figure, median, milliseconds } from "./measure";

const runs = 15;

/** What the administrator, who reaches all companies, waits for in the page. None of it may grow with the archive. */
export const anySize: Benchmark = {
  name: "Attese nella pagina, con 5.000, 20.000 e 80.000 fatture",
  async run(_archive, sizes) {
    const columns: Figure[][] = [];
    for (const years of sizes) {
      columns.push([...(await inWindow(archiveAfter(years))), figuresAnew(archiveAfter(years))]);
    }
    // Rows take their labels from the first size, so every size must give the same figures in the
    // same order. Row 0 joins figure 0 of each column, padded to ten characters so that the sizes
    // line up.
    return columns[0]!.map(({ label }, row) => ({
      label,
      value: columns.map((figures) => figures[row]!.value.padStart(10)).join(""),
    }));
  },
};

/** All that the main process computes for the page after a change to one invoice, whatever the page shows. */
function figuresAnew(archive: Snapshot): Figure {
  let data = freeze(archive);
  const session = createSessionUser(data, data.users.find(({ id }) => id === "user-admin")!);
  // The store answers two calls and the desktop none, so a query that calls anything else on them
  // would throw here.
  const store = { getBaseDir: () => "", getStorageLabel: () => "" } as DataStore;
  const services = new AppServices(store, {} as Desktop);
  const page = { companies: data.companies, managementYear: new Date().getFullYear() } as never;
  // A source without its own payload is asked with an empty one; a source whose payload comes out
  // empty-handed for this page is dropped.
  const asked = Object.values(sources)
    .map(({ query, about }) => ({ answer: queries.get(query)!, query, payload: about ? about(page) : {} }))
    .filter(({ query, payload }) => payload && query !== "security.status");
  const askAll = () => {
    const start = performance.now();
    for (const { answer, payload } of asked) answer(data, session, payload as never, services);
    return performance.now() - start;
  };
  // This first round is not counted, so that costs paid once, such as compiling the code, stay out
  // of the median.
  askAll();
  const times = Array.from({ length: runs }, (_, run) => {
    // Each run edits a different invoice and keeps the result, so the queries meet a new snapshot
    // every time. The edit happens before askAll starts its clock. The archive needs at least as
    // many invoices as there are runs.
    data = applyChange(data, ({ invoices }) => {
      invoices[run]!.causale = `Modifica ${run}`;
    }).next;
    return askAll();
  });
  return { label: "dati ricalcolati dopo una modifica", value: milliseconds(median(times)) };
}

async function inWindow(archive: Snapshot): Promise<Figure[]> {
  const folder = await mkdtemp(join(tmpdir(), "telvara-bench-"));
  await replaceFile(join(folder, "telvara-data.json"), documentText(archive));
  const { page, close } = await startApplication({ userDataDir: folder });
  page.setDefaultTimeout(120_000);
  try {
    // signInTimes begins by signing out, so someone must be signed in before it is first called.
    await enter(page, administrator);
    await passFirstNotices(page);
    const signIns = [await signInTimes(page), await signInTimes(page), await signInTimes(page)];
    await page.getByRole("status").getByText("Pronto", { exact: true }).waitFor();
    return [
      {
        label: "accesso, fino alla prima vista utilizzabile",
        value: milliseconds(median(signIns.map(([view]) => view))),
      },
      { label: "accesso, fino all'elenco delle fatture", value: milliseconds(median(signIns.map(([, list]) => list))) },
      { label: "bozza salvata, fino al suo posto nell'elenco", value: milliseconds(await savingTime(page)) },
      { label: "un tasto nella ricerca", value: milliseconds(await keyTime(page)) },
    ];
  } finally {
    // The application is closed before its folder is removed, and both happen even when a
    // measurement fails.
    await close();
    await rm(folder, { recursive: true });
  }
}

/** From the Enter key until the first view can be used, and until all invoices are there to a user who goes to them. */
async function signInTimes(page: Page): Promise<[view: number, list: number]> {
  await page.getByRole("button", { name: "Esci" }).click();
  await page.getByLabel("Email", { exact: true }).waitFor();
  const start = performance.now();
  await enter(page, administrator);
  await page.locator("#shell main:not(:has([data-awaits]))").waitFor();
  const view = performance.now() - start;
  await page.getByRole("button", { name: "Ho capito, entra nella demo" }).click();
  await page.getByRole("button", { name: "Fatture e documenti" }).click();
  await page.locator("main tbody tr").first().waitFor();
  // Both times count from the same start, so the second includes the first and the clicks in
  // between.
  return [view, performance.now() - start];
}

/** From the click on the button until the list shows the new invoice. */
async function savingTime(page: Page): Promise<number> {
  const times: number[] = [];
  while (times.length < runs) {
    await page.getByRole("button", { name: "+ Nuova fattura" }).click();
    // Every run has its own price, hence its own total: 123000 gives 150060, the next 123001 gives
    // 150061.22. A row saved by an earlier run therefore cannot end the wait too soon.
    const price = 123_000 + times.length;
    await page.getByLabel("Prezzo unitario", { exact: true }).fill(String(price));
    const submit = page.getByRole("button", { name: "Crea fattura attiva" });
    // The clock runs inside the page, so the messages between this process and the browser are not
    // counted. The table is looked at once per frame.
    const elapsed = await submit.evaluate(
      async (button: HTMLButtonElement, total) => {
        // As it is under the pointer by the time it is clicked.
        button.focus();
        const start = performance.now();
        button.click();
        while (!document.querySelector("main table")?.textContent?.includes(total)) {
          await new Promise(requestAnimationFrame);
        }
        return performance.now() - start;
      },
      formatEuro(price * 1.22),
    );
    times.push(elapsed);
  }
  return median(times);
}

/** What the page's thread works for a key in the search, over the list of invoices, which follows it. */
async function keyTime(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page);
  // Thread ticks count the time the thread really works, not the time it waits. The metric is in
  // seconds, hence the factor of 1000 below.
  await session.send("Performance.enable", { timeDomain: "threadTicks" });
  const worked = async () => {
    const { metrics } = await session.send("Performance.getMetrics");
    return metrics.find(({ name }) => name === "TaskDuration")!.value * 1000;
  };
  const costs: number[] = [];
  await page.getByLabel("Ricerca globale").focus();
  for (const key of "officina gallo") {
    const before = await worked();
    await page.keyboard.press(key);
    // Waiting for a frame and then for a task after it lets the rendering caused by the key finish
    // before the second reading.
    await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve))));
    costs.push((await worked()) - before);
  }
  return median(costs);
}
