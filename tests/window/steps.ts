import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, onTestFinished } from "vitest";
import type { Snapshot } from "../../shared/contracts";
import { formatEuro } from "../../shared/format";
import { enterAs } from "../support/page";
import { readPdf } from "../support/pdf";
import { figure, press } from "../support/steps";
import { startApplication } from "./application";

// What users do on their way through the window, whatever it is about.

/** The window as one of the archive's `people` finds it when he comes in, past the note on the demonstration. */
export async function startWith(archive: Snapshot, user: string, env?: NodeJS.ProcessEnv): Promise<Page> {
  const userDataDir = await mkdtemp(join(tmpdir(), "telvara-road-"));
  onTestFinished(() => rm(userDataDir, { recursive: true, force: true, maxRetries: 10 }));
  await writeFile(join(userDataDir, "telvara-data.json"), JSON.stringify(archive));
  const { page } = await startApplication({ userDataDir, env });
  await enterAs(page, user);
  await press(page, "Ho capito, entra nella demo");
  return page;
}

/** Waits until a view says so at a glance. */
export async function shows(page: Page, label: string, value: string | number): Promise<void> {
  const text = typeof value === "number" ? formatEuro(value) : value;
  await expect.poll(() => figure(page, label), { message: label }).toBe(text);
}

/** Presses a button that writes a file, and reads what it wrote. */
export async function exported(page: Page, name: string): Promise<Buffer> {
  await press(page, name);
  const dialog = page.getByRole("dialog");
  const content = await readFile((await dialog.locator("dd").first().textContent())!);
  await page.keyboard.press("Escape");
  return content;
}

export const textOf = (pdf: Buffer) =>
  readPdf(pdf)
    .pages.flatMap(({ texts }) => texts)
    .join(" ");
