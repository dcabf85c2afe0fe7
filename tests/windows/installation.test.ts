/*
 * Builds real installers, installs them on a simulated Windows computer and uses the application
 * there as a user would. beforeAll starts a central server and a feed for updates first, because
 * their addresses are built into the installers, and then makes this version and the next one.
 * Only this version is installed; the next is reached through the feed. The tests share one
 * computer and run in order: the update replaces the program that the last test removes. The first
 * test needs no Windows and runs on any machine.
 */
import { execFile } from "node:child_process";
import { createReadStream } from "node:fs";
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { promisify } from "node:util";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import type { DesktopBridge } from "../../shared/contracts";
import { invoice } from "../support/books";
import { CentralServer, centralPassword } from "../support/central-server";
import { people } from "../support/page";
import { startProxy } from "../support/proxy";
import { office, realCompany, rossi } from "../support/requests";
import { enter } from "../window/launch";
import { hasWindows, startWindows } from "./computer";

/**
 * The bridge exists only inside the page. This gives its type to the functions handed to
 * page.evaluate, which run there and not in Node.
 */
declare const telvara: DesktopBridge;

const { version } = JSON.parse(await readFile("package.json", "utf8"));
/**
 * Adds one to the last number as a whole, so "1.4.9" would become "1.4.10".
 */
const nextVersion = version.replace(/\d+$/, (last: string) => Number(last) + 1);
/**
 * Knows a single element, which is no invoice. The installed application is therefore expected to
 * report an issue when it validates one.
 */
const schema = `<schema xmlns="http://www.w3.org/2001/XMLSchema"><element name="Altro"/></schema>`;

const companyId = "company-initial";
const customer = {
  ...rossi,
  id: "nardi",
  denominazione: "Tessitura Nardi S.n.c.",
  partitaIva: "07643520567",
  codiceFiscale: "07643520567",
};
/**
 * Without an id of its own it gets the one that invoice() gives, which the tests below use as
 * "f1".
 */
const draft = invoice({ companyId, customerId: "nardi", state: "bozza", sdiState: "non_inviata" });

const patience = 300_000;

/** What a program or a download brings about takes as long as it takes: only the test as a whole has an end. */
function eventually<Value>(value: () => Promise<Value>) {
  // Replaces the 20 seconds that the configuration allows a poll.
  return expect.poll(value, { timeout: patience });
}

/** The user's proxy and its exceptions as Windows keeps them: numbers, then texts with their lengths. */
function connectionSettings(proxy = "", exceptions = ""): string {
  // Four bytes, in the byte order of the machine that runs the test.
  const number = (value: number) => Buffer.from(Uint32Array.of(value).buffer);
  const [version, changes, direct, withProxy] = [0x46, 1, 1, 3];
  const start = [version, changes, proxy ? withProxy : direct].map(number);
  // The length counts characters and the buffer holds UTF-8 bytes. They agree for plain ASCII, so
  // proxy and exceptions must be kept to that.
  const texts = [proxy, exceptions, ""].flatMap((text) => [number(text.length), Buffer.from(text)]);
  // Without a proxy this makes 12 bytes of numbers, 12 for three lengths of zero and 32 at the
  // end: 56 bytes, or 112 hex digits for reg.
  return Buffer.concat([...start, ...texts, Buffer.alloc(32)]).toString("hex");
}

test("no installer is made that sends passwords in clear", async () => {
  const [server, updates] = ["https://core.example", "https://aggiornamenti.example"];
  const refused = [
    { server: "http://core.example", updates },
    { server: "http://127.0.0.1.core.example", updates },
    { server, updates: "http://aggiornamenti.example" },
  ];
  for (const addresses of refused) {
    const given = Object.entries(addresses).map(([name, address]) => `--${name}=${address}`);
    const made = promisify(execFile)("node", ["scripts/package.mjs", "--schemas=.", ...given]);
    // execFile rejects when the script fails, and its error carries what the script wrote to
    // stderr.
    await expect(made).rejects.toThrow("solo da https");
  }
});

describe.skipIf(!hasWindows)("the installed Windows application", { timeout: patience }, () => {
  let folder: string;
  let central: CentralServer;
  let computer: Awaited<ReturnType<typeof startWindows>>;
  /** Serves what `npm run package` has made, in the folder of one version. */
  let updates: Server;
  // Read at each request, so assigning the next version publishes it without a restart of the
  // server.
  let served = version;

  const installed = (name: string) => join(computer.userFolder, "Local/Programs", name);
  // The promise settles when the program ends, not when its window is there. Awaiting it before
  // closing the window would wait forever.
  const start = () => computer.run(join(installed("Telvara"), "Telvara.exe"));

  beforeAll(async () => {
    folder = await mkdtemp(join(tmpdir(), "telvara-installation-"));
    updates = createServer((request, response) => {
      // A missing file shows up as an error of the stream before anything is sent, so the answer
      // can still become a 404.
      createReadStream(join(folder, served, request.url!))
        .on("error", () => response.writeHead(404).end())
        .pipe(response);
    }).listen(0, "127.0.0.1");
    central = await CentralServer.start({
      ...office(),
      companies: [realCompany()],
      users: await people(),
      customers: [customer],
      invoices: [draft],
    });
    await mkdir(join(folder, "schemas"));
    await writeFile(join(folder, "schemas/schema.xsd"), schema);
    const makeInstallers = (made: string) =>
      promisify(execFile)("npm", [
        ...["run", "package", "--", "--uncompressed", `--version=${made}`, `--output=${join(folder, made)}`],
        `--server=${central.baseUrl}`,
        `--updates=http://127.0.0.1:${(updates.address() as AddressInfo).port}`,
        `--schemas=${join(folder, "schemas")}`,
      ]);
    // The three don't depend on each other and take long, so they run side by side.
    [computer] = await Promise.all([startWindows(), makeInstallers(version), makeInstallers(nextVersion)]);
    for (const installer of ["win/Telvara", "nimbra/win/Telvara-Nimbra"]) {
      await computer.run(join(folder, version, `${installer}-Setup-${version}.exe`), ["/S"]);
    }
    // Comes after the installation, because the browser is a hard link to the installed program.
    await computer.installBrowser(join(installed("Telvara"), "Telvara.exe"));
  }, patience);

  afterAll(async () => {
    // The computer is missing if beforeAll failed before it was ready.
    await computer?.remove();
    updates.close().closeAllConnections();
    await central.close();
    await rm(folder, { recursive: true });
  });

  // Takes the next window that opens, so each start of the program allows one call.
  async function signIn(): Promise<Page> {
    const page = await computer.nextPage();
    await enter(page, { email: "admin@telvara.test", password: centralPassword });
    await page.getByRole("button", { name: "Ho capito, entra nella demo" }).click();
    return page;
  }

  test("without a central server it says so and ends", async () => {
    const program = join(installed("Telvara Nimbra"), "Telvara Nimbra.exe");
    // Not awaited yet: the program stays open until confirm() closes its message box.
    const end = computer.run(program, [], { TELVARA_API_URL: "" });
    expect(await computer.confirm("Configurazione server mancante")).toBe(
      "Telvara richiede il server centrale protetto. Reinstalla l'app o contatta l'assistenza.",
    );
    expect(await end).toMatchObject({ code: 1 });
  });

  test("a user works with it as on other systems, and finds his work after a power failure", async () => {
    void start();
    const page = await signIn();
    await page.evaluate(() => telvara.command("invoice.issue", { invoiceId: "f1" }));

    // What runs in a process of its own, and what Windows does for the application.
    const { issues } = await page.evaluate(() => telvara.command("invoice.validate", { invoiceId: "f1" }));
    expect(issues).toMatchObject([{ message: "il documento non contiene una fattura elettronica" }]);
    const { path } = await page.evaluate(() => telvara.command("security.exportData"));
    const openExport = () => page.evaluate((path) => telvara.command("file.openExport", { path }), path);
    await expect(openExport()).rejects.toThrow("Windows non ha un programma per aprirlo.");
    await computer.run("reg", ["add", "HKCR\\.json", "/ve", "/d", "export", "/f"]);
    // Opening the export now leaves a copy on drive C, which proves that Windows was given the
    // right file.
    const copyIt = 'cmd /c copy "%1" C:\\opened.json';
    await computer.run("reg", ["add", "HKCR\\export\\shell\\open\\command", "/ve", "/d", copyIt, "/f"]);
    await openExport();
    // Three folders up from AppData is the root of drive C.
    await eventually(() => readdir(join(computer.userFolder, "../../.."))).toContain("opened.json");
    await page.evaluate((path) => telvara.command("file.showExportInFolder", { path }), path);
    const data = join(computer.userFolder, "Roaming/Telvara");
    const { keeper, secret } = JSON.parse(await readFile(join(data, "user-key.json"), "utf8"));
    expect(keeper).toBe("windows-dpapi");
    const backup = await page.evaluate(() => telvara.command("security.createBackup"));
    // The path is a Windows one, so its last part is cut off at the backslash and looked up from
    // outside.
    const copy = await readFile(join(data, "api-cache/backups", backup.path.split("\\").at(-1)!), "utf8");
    expect(JSON.parse(copy)).toMatchObject({ algorithm: "windows-dpapi/aes-256-gcm", protectedKey: secret });

    await computer.powerOff();
    const end = start();
    const again = await signIn();
    expect(await again.evaluate(() => telvara.query("invoices.list"))).toMatchObject([{ state: "emessa" }]);
    await again.close();
    expect(await end).toMatchObject({ code: 0 });
  });

  test("it reaches its server through the proxy that Windows names", async () => {
    const proxy = await startProxy(Number(new URL(central.baseUrl).port));
    const useProxy = (...texts: string[]) =>
      computer.run("reg", [
        ...["add", "HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings\\Connections", "/f"],
        ...["/v", "DefaultConnectionSettings", "/t", "REG_BINARY", "/d", connectionSettings(...texts)],
      ]);
    // Only http leads to the working proxy, and neither exception covers core.telvara.test. That
    // name has no real address, so signing in succeeds only by way of the proxy.
    await useProxy(`http=${proxy.address};https=127.0.0.1:1`, "*.altro.test;<local>");
    const end = computer.run(join(installed("Telvara"), "Telvara.exe"), [], {
      TELVARA_API_URL: "http://core.telvara.test",
    });
    const page = await signIn();
    expect(proxy.passed).toContain("POST http://core.telvara.test/api/core-gateway/auth/login");
    await page.close();
    expect(await end).toMatchObject({ code: 0 });
    // The registry outlives this test, so the proxy is taken out again for the next ones.
    await useProxy();
  });

  test("it updates itself from its feed", async () => {
    // Must come before the check for updates, or the feed would offer the version already
    // installed.
    served = nextVersion;
    void start();
    const page = await signIn();
    await page.getByRole("button", { name: "Aggiornamenti app" }).click();
    await page.getByRole("main").getByRole("button", { name: "Controlla aggiornamenti" }).click();
    const state = () => page.evaluate(async () => (await telvara.query("app.updateStatus")).state);
    await eventually(state).toBe("downloaded");
    await page.getByRole("button", { name: "Ricarica dati" }).click();
    await page.getByRole("button", { name: "Installa aggiornamento" }).click();
    await page.getByRole("alertdialog").getByText(`Telvara ${nextVersion} e pronto.`).waitFor();

    // The new version opens by itself.
    const next = await signIn();
    const { currentVersion } = await next.evaluate(() => telvara.query("app.updateStatus"));
    expect(currentVersion).toBe(nextVersion);
    await next.close();
  });

  test("its removal waits until it is closed, and leaves the user's data", async () => {
    void start();
    const page = await computer.nextPage();
    await computer.run(join(installed("Telvara"), "Disinstalla.exe"), ["/S"]);
    // Gives the removal time to go ahead wrongly; the folder must still be there while the window
    // is open.
    await delay(1000);
    expect(await readdir(installed(""))).toContain("Telvara");
    await page.close();
    // Only the closed application goes; the other edition stays installed.
    await eventually(() => readdir(installed(""))).toEqual(["Telvara Nimbra"]);
    expect(await readdir(join(computer.userFolder, "Roaming"))).toContain("Telvara");
  });
});
