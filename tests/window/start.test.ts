import { expect, test } from "vitest";
import type { DesktopBridge } from "../../shared/contracts";
import { runApplication, startApplication } from "./application";

declare const telvara: DesktopBridge;

test("the window shows the page, which reaches the main process through its bridge", async () => {
  const { page, close } = await startApplication();

  expect(await page.title()).toBe("Telvara");
  expect(await page.evaluate(() => telvara.edition)).toBe("standard");
  const refusal = await page.evaluate(() => telvara.query("companies.list").catch((error) => error.message));
  expect(refusal).toMatch(/Sessione scaduta|archivio locale/);
  await close();
});

test("a second start on the same data says so and changes nothing", async () => {
  const { userDataDir, close } = await startApplication();

  const second = runApplication(["--headless", `--user-data-dir=${userDataDir}`]);

  expect(await second.ended).toBe(1);
  expect(second.output()).toContain("Telvara e gia aperta");
  await close();
});
