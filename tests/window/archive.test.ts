import { mkdtemp, readdir, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { DesktopBridge } from "../../shared/contracts";
import { startApplication } from "./application";

declare const telvara: DesktopBridge;

let userDataDir: string;

beforeAll(async () => {
  userDataDir = await mkdtemp(join(tmpdir(), "telvara-archive-"));
});

afterAll(() => rm(userDataDir, { recursive: true, force: true, maxRetries: 10 }));

test("what a user has saved outlives a crash, also one in the middle of a write", async () => {
  const env = { TELVARA_ADMIN_PASSWORD: "Prova-di-accesso-1" };
  const first = await startApplication({ userDataDir, env });
  await first.page.evaluate(async (password) => {
    await telvara.command("auth.login", { email: "admin@telvara.local", password });
    const center = { name: "Cantiere", kind: "commessa", active: true } as const;
    await telvara.command("accounting.upsertCostCenter", { ...center, code: "SALVATO" });
    // Nobody waits for these: the crash comes while they are written.
    for (let count = 0; count < 20; count += 1) {
      telvara.command("accounting.upsertCostCenter", { ...center, code: `IN_CORSO_${count}` }).catch(() => {});
    }
  }, env.TELVARA_ADMIN_PASSWORD);
  await first.kill();

  const second = await startApplication({ userDataDir, env });
  const codes = await second.page.evaluate(async (password) => {
    await telvara.command("auth.login", { email: "admin@telvara.local", password });
    return (await telvara.query("accounting.costCenters")).map(({ code }) => code);
  }, env.TELVARA_ADMIN_PASSWORD);
  await second.close();

  expect(codes).toContain("SALVATO");
  expect((await readdir(userDataDir)).filter((name) => name.endsWith(".tmp"))).toEqual([]);
});
