import { copyFile, mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { DesktopBridge } from "../../shared/contracts";
import { type Application, runApplication, startApplication } from "./application";

declare const telvara: DesktopBridge;

let userDataDir: string;

beforeEach(async () => {
  userDataDir = await mkdtemp(join(tmpdir(), "telvara-start-"));
});

afterEach(() => rm(userDataDir, { recursive: true, force: true, maxRetries: 10 }));

async function authenticate({ page }: Application, email: string, password: string) {
  return page.evaluate((credentials) => telvara.command("auth.login", credentials), { email, password });
}

test("what a user has saved is there after a crash", async () => {
  const first = await startApplication({ userDataDir, env: { TELVARA_ADMIN_PASSWORD: "" } });
  const notice = await readFile(join(userDataDir, "primo-accesso.txt"), "utf8");
  const [, email, password] = notice.match(/Email: (.*)\nPassword: (.*)/)!;
  expect(first.output()).toContain("primo-accesso.txt");
  expect(first.output()).not.toContain(password);

  await authenticate(first, email!, password!);
  await first.page.evaluate(async () => {
    const colleague = { email: "anna@studio.it", fullName: "Anna Però", password: "Prima-Volta-1" };
    const [company] = await telvara.query("companies.list");
    await telvara.command("user.upsert", {
      ...colleague,
      scope: "company",
      active: true,
      companyIds: [company!.id],
      roleIds: ["role-operator"],
    });
  });
  await first.kill("SIGKILL");

  const second = await startApplication({ userDataDir });
  await authenticate(second, email!, password!);
  const users = await second.page.evaluate(() => telvara.query("users.list"));
  expect(users).toContainEqual(expect.objectContaining({ email: "anna@studio.it", fullName: "Anna Però" }));
  await second.close();
});

test("a second start on the same data says so and changes nothing", async () => {
  const first = await startApplication({ userDataDir });
  const archive = await readFile(join(userDataDir, "telvara-data.json"));

  const second = runApplication(["--headless", `--user-data-dir=${userDataDir}`]);

  expect(await second.ended).toBe(1);
  expect(second.output()).toContain("Telvara e gia aperta con i dati di");
  expect(await readFile(join(userDataDir, "telvara-data.json"))).toEqual(archive);
  await first.close();
});

test("an archive that can't be read stops the start and stays as it is", async () => {
  await writeFile(join(userDataDir, "telvara-data.json"), "{ rovinato");

  const run = runApplication(["--headless", `--user-data-dir=${userDataDir}`]);

  expect(await run.ended).toBe(1);
  expect(run.output()).toContain("Telvara non si avvia");
  expect(await readFile(join(userDataDir, "telvara-data.json"), "utf8")).toBe("{ rovinato");
});

test("with a central server that does not answer, the local archive is not used", async () => {
  const env = { TELVARA_API_URL: "http://127.0.0.1:1" };
  const run = runApplication(["--headless", `--user-data-dir=${userDataDir}`], env);

  expect(await run.ended).toBe(1);
  expect(run.output()).toMatch(/Server Telvara non raggiungibile\n.*\n.*archivio locale.*\n\nDettaglio: ./);
  expect(await readdir(userDataDir)).not.toContain("telvara-data.json");
});

test.runIf(process.platform === "linux")("an installed application does not start without a server", async () => {
  const program = join(userDataDir, "telvara-nimbra");
  await copyFile(process.execPath, program);
  const env = { XDG_CONFIG_HOME: userDataDir, DISPLAY: "", WAYLAND_DISPLAY: "" };
  const run = runApplication(["--headless", "--user-data-dir=/nowhere"], env, program);

  expect(await run.ended).toBe(1);
  expect(run.output()).toContain("Configurazione server mancante");
});
