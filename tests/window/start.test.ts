import { copyFile, mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { delimiter, join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { DesktopBridge } from "../../shared/contracts";
import { runApplication, signIn, startApplication } from "./application";

declare const telvara: DesktopBridge;

let userDataDir: string;

beforeEach(async () => {
  userDataDir = await mkdtemp(join(tmpdir(), "telvara-start-"));
});

afterEach(() => rm(userDataDir, { recursive: true, force: true, maxRetries: 10 }));

test("the terminal and the page name the file with the first password, which signs in", async () => {
  const { page, output, close } = await startApplication({ userDataDir, env: { TELVARA_ADMIN_PASSWORD: "" } });
  const path = join(userDataDir, "primo-accesso.txt");
  await page.getByText(path).waitFor();
  const [, email = "", password = ""] = (await readFile(path, "utf8")).match(/Email: (.*)\nPassword: (.*)/) ?? [];

  expect(output()).toContain(path);
  expect(output()).not.toContain(password);
  const user = await page.evaluate((credentials) => telvara.command("auth.login", credentials), { email, password });
  expect(user.email).toBe("admin@telvara.local");
  await close();
});

test("a second start on the same data says so and changes nothing, but waits for a window that closes", async () => {
  const first = await startApplication({ userDataDir });
  await signIn(first);
  const archive = await readFile(join(userDataDir, "telvara-data.json"));

  const second = runApplication(["--headless", `--user-data-dir=${userDataDir}`]);

  expect(await second.ended).toBe(1);
  expect(second.output()).toContain("Telvara e gia aperta con i dati di");
  expect(await readFile(join(userDataDir, "telvara-data.json"))).toEqual(archive);

  const closed = first.close();
  const next = await startApplication({ userDataDir });
  await closed;
  await next.close();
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

test.runIf(process.platform === "linux")(
  "a browser that ends before it shows the page is named as the reason",
  async () => {
    const answers = [1, 2, 3].map((id) => `{"id":${id},"result":{}}\\0`).join("");
    const script = `#!/bin/sh\nhead -c 1 <&3 >/dev/null\nprintf '${answers}' >&4\necho "Memoria esaurita" >&2\n`;
    await writeFile(join(userDataDir, "google-chrome"), script, { mode: 0o755 });
    const env = { PATH: userDataDir + delimiter + process.env["PATH"] };
    const run = runApplication(["--headless", `--user-data-dir=${userDataDir}`], env);

    expect(await run.ended).toBe(1);
    expect(run.output()).toContain("La finestra non si apre. Memoria esaurita");
  },
);
