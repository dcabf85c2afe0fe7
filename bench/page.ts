/*
 * Starts the real application on an archive of its own in a temporary folder, signs in and
 * measures how much work a key press, a change of view and a refresh cost the page's thread. The
 * page is brought to rest before the first step. Each figure is the median difference between two
 * readings of a running counter.
 */
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { signIn, startApplication } from "../tests/window/launch";
import { archiveAfter } from "./archive";
import { type Benchmark, median, milliseconds } from "./measure";

const runs = 15;

/** What the page's thread works for in the real window: scripts, layout and painting. */
export const page: Benchmark = {
  name: "Pagina con 5.000 fatture e 15.000 movimenti, lavoro mediano",
  // Only the first size is used: [1, 4, 16] gives an archive of one year.
  async run(_archive, [years = 1]) {
    const folder = await mkdtemp(join(tmpdir(), "telvara-bench-"));
    const archive = archiveAfter(years);
    await writeFile(join(folder, "telvara-data.json"), JSON.stringify(archive));
    const application = await startApplication({ userDataDir: folder });
    try {
      await signIn(application);
      return await measurePage(application.page);
    } finally {
      // Closed first, since the application keeps its data in the folder that goes next.
      await application.close();
      await rm(folder, { recursive: true });
    }
  },
};

async function measurePage(page: Page) {
  const session = await page.context().newCDPSession(page);
  await session.send("Performance.enable");
  const worked = async () => {
    const { metrics } = await session.send("Performance.getMetrics");
    // The counter is a running total in seconds: readings of 1.204 and 1.216 make a step of 12 ms.
    return metrics.find(({ name }) => name === "TaskDuration")!.value * 1000;
  };
  const costOf = async (step: (run: number) => Promise<unknown>) => {
    const costs: number[] = [];
    for (let run = 0; run < runs; run += 1) {
      const before = await worked();
      await step(run);
      // Waits for the next frame and a task after it, so that the layout and painting a step
      // causes are counted with it.
      await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve))));
      costs.push((await worked()) - before);
    }
    return milliseconds(median(costs));
  };

  const search = page.getByLabel("Ricerca globale");
  const views = page.getByRole("navigation", { name: "Navigazione principale" }).getByRole("button");
  // The lists that follow after the sign-in would count as well.
  await page.getByText("Pronto", { exact: true }).waitFor();
  // The list of invoices follows the search as well.
  await views.getByText("Fatture e documenti").click();
  await search.focus();
  // The text has 14 characters, so the last of the 15 runs types its first letter again.
  const typing = await costOf((run) => page.keyboard.press("officina gallo"[run % 14]!));
  await search.fill("");
  const buttons = await views.elementHandles();
  const navigation = await costOf((run) =>
    buttons[run % buttons.length]!.evaluate((button: HTMLElement) => button.click()),
  );
  const refresh = await costOf(() => page.evaluate(() => window.dispatchEvent(new Event("focus"))));
  return [
    { label: "un tasto nella ricerca globale", value: typing },
    { label: "cambio di vista", value: navigation },
    { label: "aggiornamento senza novità", value: refresh },
  ];
}
