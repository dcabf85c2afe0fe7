/*
 * Starts the application as a process of its own and checks when it opens, when it gives up and
 * what it tells its user. A fresh data folder is made for each test, and most of them look in it
 * afterwards to see what was written or left alone. startApplication is for starts that reach a
 * page. runApplication gives the bare process, whose exit code and output are compared: 1 when it
 * refuses to start, 0 when it is ended in good order.
 */
import { copyFile, mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { findBrowser } from "../../main/desktop/browser";
import { enter, fillIn, passFirstNotices, runApplication, signIn, startApplication } from "./application";

let userDataDir: string;

beforeEach(async () => {
  userDataDir = await mkdtemp(join(tmpdir(), "telvara-start-"));
});

// A process that is just ending may still hold or write files here, so the removal is tried again
// instead of failing at once.
afterEach(() => rm(userDataDir, { recursive: true, force: true, maxRetries: 10 }));

test("the terminal and the page name the file with the first password, until its user has one of his own", async () => {
  const { page, output, close } = await startApplication({ userDataDir, env: { TELVARA_ADMIN_PASSWORD: "" } });
  const path = join(userDataDir, "primo-accesso.txt");
  await page.getByText(path).waitFor();
  // The empty first place skips the whole match; the two groups are the rest of the lines after
  // "Email: " and "Password: ".
  const [, email = "", password = ""] = (await readFile(path, "utf8")).match(/Email: (.*)\nPassword: (.*)/) ?? [];

  expect(output()).toContain(path);
  expect(output()).not.toContain(password);
  await enter(page, { email, password });
  const own = "Password-Tutta-Sua-1";
  // The temporary password is offered as the new one too, which must be refused. The form stays
  // open, so only the new password is filled in again.
  await fillIn(page, { "Password temporanea": password, "Nuova password": password });
  await page.keyboard.press("Enter");
  await page.getByText("quella temporanea non puo restare").waitFor();
  await page.getByLabel("Nuova password", { exact: true }).fill(own);
  await page.keyboard.press("Enter");
  await passFirstNotices(page);
  await page.getByRole("button", { name: "Esci" }).click();
  await page.getByRole("heading", { name: "Bentornato!" }).waitFor();
  // The heading shows that the sign-in page is back, so the hint is really gone and not just still
  // to come. The file is deleted as well.
  expect(await page.locator("#first-password").count()).toBe(0);
  expect(await readdir(userDataDir)).not.toContain("primo-accesso.txt");
  await enter(page, { email, password: own });
  await page.getByRole("navigation", { name: "Navigazione principale" }).waitFor();
  await close();
});

test("a second start on the same data says so and changes nothing, but waits for a window that closes", async () => {
  const first = await startApplication({ userDataDir });
  await signIn(first);
  // Read after the sign-in, so that whatever the first start writes is already in it; the
  // comparison below is byte by byte.
  const archive = await readFile(join(userDataDir, "telvara-data.json"));

  const second = runApplication(["--headless", `--user-data-dir=${userDataDir}`]);

  expect(await second.ended).toBe(1);
  expect(second.output()).toContain("Telvara e gia aperta con i dati di");
  expect(await readFile(join(userDataDir, "telvara-data.json"))).toEqual(archive);

  await first.page.close();
  // The new start comes before first.close(), while the first process may still be ending. It has
  // to wait for the data to be free instead of stopping with 1 as the second one did.
  const next = await startApplication({ userDataDir });
  await first.close();
  await next.close();
});

test("an archive that can't be read stops the start and stays as it is", async () => {
  await writeFile(join(userDataDir, "telvara-data.json"), "{ rovinato");

  const run = runApplication(["--headless", `--user-data-dir=${userDataDir}`]);

  expect(await run.ended).toBe(1);
  expect(run.output()).toContain("Telvara non si avvia");
  // A dot doesn't match a line break, so the two remedies must stand in separate paragraphs.
  expect(run.output()).toMatch(
    /backup cifrato .* rimedia a dati guasti.*\n\nL'esportazione .* rimedia a un computer perso/,
  );
  // The damaged content must survive, since replacing it with a new archive would destroy what
  // might still be recovered.
  expect(await readFile(join(userDataDir, "telvara-data.json"), "utf8")).toBe("{ rovinato");
});

test("with a central server that does not answer, the local archive is not used", async () => {
  const env = { TELVARA_API_URL: "http://127.0.0.1:1" };
  const run = runApplication(["--headless", `--user-data-dir=${userDataDir}`], env);

  expect(await run.ended).toBe(1);
  expect(run.output()).toMatch(/Server Telvara non raggiungibile\n.*\n.*archivio locale.*\n\nDettaglio: ./);
  // No local archive may appear, or work would go on in data that the central server knows nothing
  // of.
  expect(await readdir(userDataDir)).not.toContain("telvara-data.json");
});

test.runIf(process.platform === "linux")("an installed application does not start without a server", async () => {
  const program = join(userDataDir, "telvara-nimbra");
  // A copy of the running Node program under this name starts the application, which then asks for
  // a server configuration instead of working locally.
  await copyFile(process.execPath, program);
  const env = { XDG_CONFIG_HOME: userDataDir, DISPLAY: "", WAYLAND_DISPLAY: "" };
  const run = runApplication(["--headless", "--user-data-dir=/nowhere"], env, program);

  expect(await run.ended).toBe(1);
  expect(run.output()).toContain("Configurazione server mancante");
});

describe.runIf(process.platform === "linux")("a browser that can't show the window", () => {
  /** Puts programs in the place of the installed browsers. */
  const startWith = async (browsers: Record<string, string>) => {
    for (const [name, script] of Object.entries(browsers)) {
      await writeFile(join(userDataDir, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
    }
    // PATH holds nothing but this folder, so no installed browser is found. For the same reason
    // the scripts call head and sleep by their full paths.
    return runApplication(["--headless", `--user-data-dir=${userDataDir}`], { PATH: userDataDir });
  };
  /** Its answers to the application's first messages. */
  const answers = (product: string, count: number) => {
    // Browser and application talk over two pipes: the browser reads from descriptor 3 and writes
    // to 4, and a zero byte ends each message. printf makes that byte from \0, which needs the
    // doubled backslash here.
    const lines = [`{"id":1,"result":{"product":"${product}"}}\\0`];
    for (let id = 2; id <= count; id += 1) lines.push(`{"id":${id},"result":{}}\\0`);
    // Reading one byte first holds the answers back until the application has asked. With a count
    // of 4 the script then sends ids 1 to 4 at once, and just the first carries a product.
    return `/usr/bin/head -c 1 <&3 >/dev/null\nprintf '${lines.join("")}' >&4`;
  };
  // This browser neither answers nor ends, so its error output is the one sign of what is wrong.
  // Thanks to exec the sleep takes the place of the shell, and ending the process leaves no child
  // behind.
  const forbidden = `echo "DevTools remote debugging is disallowed by the system admin." >&2\nexec /bin/sleep 600`;

  test("is named as the reason when it ends early", async () => {
    const run = await startWith({ chromium: `${answers("Chrome/150.0", 4)}\necho "Memoria esaurita" >&2` });
    expect(await run.ended).toBe(1);
    expect(run.output()).toContain("La finestra non si apre. Memoria esaurita");
  });

  test("is named with its reason when there is no other", async () => {
    // Three ways to fail, each with its own reason: a ban on remote debugging, a version read from
    // the product, where "Edg/109.0.1518.140" gives 109, and an early end with a message.
    const run = await startWith({
      "google-chrome": forbidden,
      "microsoft-edge": `${answers("Edg/109.0.1518.140", 1)}\nexec /bin/sleep 600`,
      chromium: "echo Libreria mancante >&2",
    });
    expect(await run.ended).toBe(1);
    expect(run.output()).toMatch(/google-chrome: le regole dell'ufficio vietano il debug remoto/);
    expect(run.output()).toMatch(/microsoft-edge: la versione 109 e troppo vecchia/);
    expect(run.output()).toMatch(/chromium: Libreria mancante/);
    expect(run.output()).toContain("Rivolgiti a chi gestisce i computer dell'ufficio");
  });

  test("is missing", async () => {
    const run = await startWith({});
    expect(await run.ended).toBe(1);
    expect(run.output()).toContain("Installa Google Chrome, Microsoft Edge o Chromium");
  });

  test("gives way to another that is installed", async () => {
    const run = await startWith({
      "google-chrome": forbidden,
      chromium: `PATH=/usr/bin:/bin exec ${findBrowser()} "$@"`,
    });
    await expect.poll(() => readdir(userDataDir)).toContain("telvara-data.json");
    expect(run.isRunning()).toBe(true);
    // Asked to end by a signal, the application closes properly and gives 0.
    run.kill("SIGTERM");
    expect(await run.ended).toBe(0);
  });
});
