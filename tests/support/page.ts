import { readFileSync } from "node:fs";
import { basename } from "node:path";
import { build } from "esbuild";
import { type Browser, chromium, type Page } from "playwright-core";
import { afterAll, beforeAll } from "vitest";
import { hashPassword } from "../../main/passwords";
import { findBrowser } from "../../main/platform/browser";
import type { IpcEnvelope, UserAccount } from "../../shared/contracts";
// The bundle is invisible to the runner: this import makes a change of the page run these tests.
import "../../renderer/shell/bootstrap";
import { type application, office } from "./requests";

type Answer = (payload: unknown, send: () => Promise<unknown>) => unknown;

/** Answers that a test gives in place of the application, by request name; `send` asks the application itself. */
export type Answers = Record<string, Answer>;

const types: Record<string, string> = { js: "text/javascript", css: "text/css", png: "image/png", woff2: "font/woff2" };

/**
 * Shows the page with whatever areas a test registers, over the application's services in this process, so that a test
 * sees the frame at work without the screens that live in it. Call it once for a test file, with the page's entry.
 */
export function pageFrom(entry: string) {
  const files = new Map<string, Uint8Array>();
  let browser: Browser;

  beforeAll(async () => {
    const bundle = { bundle: true, write: false, outdir: "page", target: "chrome120", logLevel: "warning" } as const;
    const entryPoints = [entry, "renderer/ui/styles/index.css"].map((path) => ({ in: path, out: "main" }));
    const { outputFiles } = await build({ ...bundle, entryPoints, loader: { ".woff2": "file" } });
    for (const { path, contents } of outputFiles) files.set(basename(path), contents);
    const root = process.getuid?.() === 0 ? ["--no-sandbox"] : [];
    browser = await chromium.launch({ executablePath: findBrowser(), args: ["--lang=it", ...root] });
  });

  afterAll(() => browser.close());

  return async function open(app: ReturnType<typeof application>, answers: Answers = {}): Promise<Page> {
    const page = await browser.newPage({ viewport: { width: 1380, height: 900 } });
    await page.exposeFunction("answerRequest", async (channel: Parameters<typeof app.handle>[0], text: string) => {
      const envelope: IpcEnvelope = JSON.parse(text);
      const send = () => app.handle(channel, envelope);
      try {
        return JSON.stringify({ result: await (answers[envelope.name]?.(envelope.payload, send) ?? send()) });
      } catch (error) {
        return JSON.stringify({ error: (error as Error).message });
      }
    });
    await page.route("https://telvara/**", (route) => {
      const name = basename(new URL(route.request().url()).pathname);
      const body = files.get(name) ?? readFileSync(name ? `renderer/assets/${name}` : "renderer/index.html");
      return route.fulfill({ body: Buffer.from(body), contentType: types[name.split(".").pop()!] ?? "text/html" });
    });
    await page.addInitScript(bridge);
    await page.goto("https://telvara/");
    return page;
  };
}

const password = "Password-1234";

/** The users of an archive who can sign in to the page and have nothing left to accept. */
export async function people(): Promise<UserAccount[]> {
  const { users, legalDocuments } = office();
  const passwordHash = await hashPassword(password);
  const legalAcceptances = legalDocuments.map(({ id, version }) => ({
    documentId: id,
    version,
    acceptedAt: "2026-01-01T00:00:00.000Z",
    source: "desktop" as const,
    appVersion: "1.0.0",
  }));
  return users.map((user) => ({ ...user, passwordHash, mustChangePassword: false, legalAcceptances }));
}

/** `user` is the id of one of these people. */
export async function signInAs(page: Page, user: string): Promise<void> {
  await page.getByLabel("Email", { exact: true }).fill(`${user}@telvara.test`);
  await page.getByLabel("Password", { exact: true }).fill(password);
  await page.keyboard.press("Enter");
  await page.locator("#shell").waitFor();
}

/** Runs in the page: its way to the services. */
function bridge(): void {
  const channel = globalThis as unknown as { answerRequest(channel: string, text: string): Promise<string> };
  let authToken: string | undefined;
  const send = async (target: string, name: string, payload: unknown) => {
    const answer = JSON.parse(await channel.answerRequest(target, JSON.stringify({ name, payload, authToken })));
    if (answer.error) throw new Error(answer.error);
    if (name === "auth.login") authToken = answer.result.token;
    return answer.result;
  };
  const telvara = {
    edition: "nimbra",
    command: (name: string, payload: unknown) => send("tlr:command", name, payload),
    query: (name: string, payload: unknown) => send("tlr:query", name, payload),
  };
  Object.assign(globalThis, { telvara });
}
