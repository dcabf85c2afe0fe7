import { spawn } from "node:child_process";
import { mkdtemp, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { chromium, type Locator, type Page } from "playwright-core";
import type { DesktopBridge } from "../../shared/contracts";

declare const telvara: DesktopBridge;

export interface Application {
  page: Page;
  userDataDir: string;
  /** What it has written to the terminal so far. */
  output(): string;
  /** Ends the process as a crash would. */
  kill(signal?: NodeJS.Signals): Promise<void>;
  /** Closes the window as a user does, and waits for the end of the process. */
  close(): Promise<void>;
}

export interface Credentials {
  email: string;
  password: string;
}

/** The administrator of every archive that starts here, unless a test sets another password. */
export const administrator: Credentials = { email: "admin@telvara.local", password: "Prova-Telvara-1" };

const running = new Set<Application>();

export async function closeApplications(): Promise<void> {
  for (const application of running) await application.close();
}

/**
 * Starts the real application with an invisible window and gives the page that a user would see. Its data are in a
 * folder that goes with it, unless a test names one.
 */
export async function startApplication({
  userDataDir,
  env,
}: {
  userDataDir?: string;
  env?: NodeJS.ProcessEnv;
} = {}): Promise<Application> {
  const folder = userDataDir ?? (await mkdtemp(join(tmpdir(), "telvara-window-")));
  const portFile = join(folder, "browser", "DevToolsActivePort");
  await rm(portFile, { force: true });
  const run = runApplication(["--headless", `--user-data-dir=${folder}`, "--remote-debugging-port=0"], env);
  const page = await openPage(await readPort(portFile, run));

  const end = async () => {
    await run.ended;
    running.delete(application);
    if (!userDataDir) await rm(folder, { recursive: true, force: true, maxRetries: 10 });
  };
  const application: Application = {
    page,
    userDataDir: folder,
    output: run.output,
    kill(signal = "SIGKILL") {
      run.kill(signal);
      return end();
    },
    async close() {
      await page.close();
      await end();
    },
  };
  running.add(application);
  return application;
}

/** Signs the administrator in as he would do it himself, past what a first sign-in shows. */
export async function signIn({ page }: Application): Promise<void> {
  await enter(page, administrator);
  await passFirstNotices(page);
}

/** Types an address and a password on the sign-in page, right or wrong. */
export async function enter(page: Page, { email, password }: Credentials): Promise<void> {
  await fillIn(page.locator("#login"), { Email: email, Password: password });
  await page.keyboard.press("Enter");
}

export async function fillIn(place: Page | Locator, texts: Record<string, string>): Promise<void> {
  for (const [label, text] of Object.entries(texts)) await place.getByLabel(label, { exact: true }).fill(text);
}

/** Gives the company a user, as the administrator who is signed in. He has to change his password first. */
export async function addUser(page: Page, user: Credentials & { fullName: string; roleId: string }): Promise<void> {
  await page.evaluate(
    ({ roleId, ...account }) =>
      telvara.command("user.upsert", {
        ...account,
        scope: "company",
        companyIds: ["company-initial"],
        roleIds: [roleId],
        active: true,
      }),
    user,
  );
}

/** Accepts the legal documents and takes note of the demonstration, as every new user does. */
export async function passFirstNotices(page: Page): Promise<void> {
  const documents = page.getByRole("dialog").getByRole("checkbox");
  await documents.first().waitFor();
  for (const box of await documents.all()) await box.check();
  await page.getByRole("button", { name: "Salva e continua" }).click();
  await page.getByRole("button", { name: "Ho capito, entra nella demo" }).click();
}

/** Runs the built application with the given arguments, for tests that end before there is a window. */
export function runApplication(args: string[], env: NodeJS.ProcessEnv = {}, program = process.execPath) {
  // Without the session's bus nothing of a test reaches the developer's own keyring.
  const settings = { DBUS_SESSION_BUS_ADDRESS: "disabled:", TELVARA_ADMIN_PASSWORD: administrator.password };
  const child = spawn(program, ["dist/main/bootstrap.mjs", ...args], { env: { ...process.env, ...settings, ...env } });
  const ended = new Promise<number | null>((resolve) => child.on("close", resolve));
  let output = "";
  for (const stream of [child.stdout, child.stderr]) stream.on("data", (chunk) => (output += chunk));
  return {
    output: () => output,
    kill: (signal: NodeJS.Signals) => child.kill(signal),
    isRunning: () => child.exitCode === null && child.signalCode === null,
    /** Gives the exit code. */
    ended,
  };
}

/** The browser writes this file when it listens. */
export async function readPort(
  portFile: string,
  run: Pick<ReturnType<typeof runApplication>, "isRunning" | "ended" | "output">,
): Promise<string> {
  while (run.isRunning()) {
    const [port, path] = (await readFile(portFile, "utf8").catch(() => "")).split("\n");
    if (path) return `ws://127.0.0.1:${port}${path}`;
    await delay(20);
  }
  await run.ended;
  throw new Error(`The application has ended: ${run.output()}`);
}

export async function openPage(address: string): Promise<Page> {
  const browser = await chromium.connectOverCDP(address);
  const context = browser.contexts()[0]!;
  const page = context.pages()[0] ?? (await context.waitForEvent("page"));
  page.setDefaultTimeout(20_000);
  await page.waitForURL("https://telvara/");
  // Whoever is asked at his first access goes on with his work.
  await page.addLocatorHandler(page.getByRole("dialog", { name: "Vuoi fare un giro guidato?" }), async () => {
    await page.getByRole("button", { name: "Continua senza tutorial" }).click();
  });
  return page;
}
