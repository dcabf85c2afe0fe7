/*
 * Checks that saved data survives what can happen to its folder, by starting the real application
 * several times on folders the tests prepare. The first test kills it while it is writing and
 * reads the data after a new start. The second deletes the folder and puts a backup, then an
 * export, in the place of the archive. Both save one cost centre, SALVATO, and look for it
 * afterwards. They share one temporary directory, removed at the end.
 */
import { copyFile, mkdir, mkdtemp, readdir, readFile, rm, symlink } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { DesktopBridge } from "../../shared/contracts";
import { administrator, enter, signIn, startApplication } from "./application";

/**
 * Exists in the application's page, not in this process. Callbacks given to evaluate() run over
 * there and see nothing of this module, which is why the password is handed in as an argument.
 */
declare const telvara: DesktopBridge;

let userDataDir: string;

beforeAll(async () => {
  userDataDir = await mkdtemp(join(tmpdir(), "telvara-archive-"));
});

// rm tries again while a process that is just ending still holds or writes files in there.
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
      // The catch keeps a command cut off by the kill from surfacing as an unhandled rejection.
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

  // SALVATO was awaited before the crash and must be there. The others may or may not have made
  // it, so nothing is asked of them.
  expect(codes).toContain("SALVATO");
  // Nor may the interrupted write leave its temporary file behind after the next start.
  expect((await readdir(userDataDir)).filter((name) => name.endsWith(".tmp"))).toEqual([]);
});

test("a lost folder comes back from a backup on its computer, and from an export on any", {
  timeout: 240_000,
}, async () => {
  // A folder of its own inside the shared directory, so that deleting it spares the copies, which
  // lie beside it.
  const data = join(userDataDir, "dati");
  const archive = join(data, "telvara-data.json");
  const copies = { backup: join(userDataDir, "backup.json"), export: join(userDataDir, "export.json") };
  // The user's home outlives the folder.
  const env = { XDG_DATA_HOME: join(userDataDir, "home") };
  const start = () => startApplication({ userDataDir: data, env });

  const first = await start();
  await signIn(first);
  const written = await first.page.evaluate(async () => {
    const center = { name: "Cantiere", code: "SALVATO", kind: "commessa", active: true } as const;
    await telvara.command("accounting.upsertCostCenter", center);
    // The two awaits run in turn: the backup is finished before the export begins.
    const [backup, readable] = [
      await telvara.command("security.createBackup"),
      await telvara.command("security.exportData"),
    ];
    return { backup: backup.path, export: readable.path };
  });
  await copyFile(written.backup, copies.backup);
  await copyFile(written.export, copies.export);
  await first.close();

  const codes = ({ page }: typeof first) =>
    page.evaluate(async () => (await telvara.query("accounting.costCenters")).map(({ code }) => code));

  // As the page says: a new start, and the backup in the place of what that has made.
  await rm(data, { recursive: true });
  // This start makes a fresh folder and is closed before the copy, so that no running application
  // writes over the restored file.
  await (await start()).close();
  await copyFile(copies.backup, archive);
  const restored = await start();
  await signInAgain(restored);
  expect(await codes(restored)).toContain("SALVATO");
  await restored.close();
  expect(await readFile(archive, "utf8")).not.toContain("protectedKey");

  // Another computer, on which the folder was copied together with what a browser had left there.
  await rm(env.XDG_DATA_HOME, { recursive: true });
  await rm(data, { recursive: true });
  await mkdir(join(data, "browser"), { recursive: true });
  // The target does not exist; it has the form host-process with which Chromium marks a profile as
  // in use, here by a host other than this one. The start has to get past it.
  await symlink("altro-computer-1234", join(data, "browser", "SingletonLock"));
  await copyFile(copies.export, archive);
  const elsewhere = await start();
  await signInAgain(elsewhere);
  expect(await codes(elsewhere)).toContain("SALVATO");
  await elsewhere.close();
});

/** What a new user is shown once, he has seen. */
async function signInAgain({ page }: Awaited<ReturnType<typeof startApplication>>): Promise<void> {
  // The queries that follow need a finished sign-in, and the navigation shows that it is.
  await enter(page, administrator);
  await page.getByRole("navigation", { name: "Navigazione principale" }).waitFor();
}
