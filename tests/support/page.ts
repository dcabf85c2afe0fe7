import { readFile } from "node:fs/promises";
import { build } from "esbuild";
import { type Browser, chromium, type Page } from "playwright-core";
import { afterAll, beforeAll, vi } from "vitest";
import { findBrowser } from "../../main/desktop/browser";
import { answerPage, type RequestHandler } from "../../main/desktop/page-answers";
import { hashPassword } from "../../main/passwords";
import type { Company, UserAccount } from "../../shared/contracts";
// The bundle is invisible to the runner: this import makes a change of the page run these tests.
import "../../renderer/shell/bootstrap";
import { type application, office } from "./requests";

type Answer = (payload: unknown, send: () => Promise<unknown>) => unknown;

/** Answers that a test gives in place of the application, by request name; `send` asks the application itself. */
export type Answers = Record<string, Answer>;

const source = { home: "https://telvara/", files: "dist/page" };

/**
 * Opens the built page over the application's services in this process, so that a test can answer in their place. Call
 * it once for a test file. An entry of its own registers other areas, to see the frame at work without the screens that
 * live in it.
 */
export function pageOpener(entry?: string) {
  let browser: Browser;
  let bridge: string;
  let script: string | undefined;

  beforeAll(async () => {
    bridge = await readFile("dist/bridge.js", "utf8");
    if (entry) {
      const bundle = await build({ entryPoints: [entry], bundle: true, write: false, target: "chrome120" });
      script = bundle.outputFiles[0]!.text;
    }
    const root = process.getuid?.() === 0 ? ["--no-sandbox"] : [];
    browser = await chromium.launch({ executablePath: findBrowser(), args: ["--lang=it", ...root] });
  });

  afterAll(() => browser.close());

  return async function open(app: ReturnType<typeof application>, answers: Answers = {}): Promise<Page> {
    const page = await browser.newPage({ viewport: { width: 1380, height: 900 } });
    page.setDefaultTimeout(20_000);
    // A test that names its day means the page's day, too.
    if (vi.isFakeTimers()) await page.clock.setFixedTime(Date.now());
    const handle: RequestHandler = async (channel, envelope) => {
      const send = () => app.handle(channel, envelope);
      return answers[envelope.name]?.(envelope.payload, send) ?? send();
    };
    await page.route(`${source.home}**`, async (route, request) => {
      const body = request.postDataBuffer() ?? Buffer.alloc(0);
      const asked = { method: request.method(), url: request.url(), isNavigation: request.isNavigationRequest(), body };
      const answer = await answerPage(source, handle, asked);
      await route.fulfill({ status: answer?.status, contentType: answer?.type, body: answer?.body });
    });
    if (script) {
      await page.route(`${source.home}main.js`, (route) =>
        route.fulfill({ contentType: "text/javascript", body: script }),
      );
    }
    // Nobody is offered the guided tour: it would lie over what the test wants to see.
    await page.addInitScript(
      (ids) => {
        const answered = JSON.stringify({ version: 1, promptDismissed: true, paths: {} });
        for (const id of ids) localStorage.setItem(`telvara.guided-tutorial.v1.${id}`, answered);
      },
      app.data.users.map(({ id }) => id),
    );
    await page.addInitScript(`((bridgeArguments) => {${bridge}\n})(["--tlr-edition=nimbra"])`);
    await page.goto(source.home);
    return page;
  };
}

const password = "Password-1234";

/** The users of an archive who can sign in to the page and have nothing left to accept; `changes` are by their ids. */
export async function people(changes: Record<string, Partial<UserAccount>> = {}): Promise<UserAccount[]> {
  const { users, legalDocuments } = office();
  const passwordHash = await hashPassword(password);
  const legalAcceptances = legalDocuments.map(({ id, version }) => ({
    documentId: id,
    version,
    acceptedAt: "2026-01-01T00:00:00.000Z",
    source: "desktop" as const,
    appVersion: "1.0.0",
  }));
  const ready = { passwordHash, mustChangePassword: false, legalAcceptances };
  return users.map((user) => ({ ...user, ...ready, ...changes[user.id] }));
}

/** The companies of an archive past their first set-up. */
export function companiesInUse(): Company[] {
  return office().companies.map((company) => ({ ...company, demoEnvironment: true, setupCompleted: true }));
}

/** `user` is the id of one of these people. Waits until all data are there. */
export async function signInAs(page: Page, user: string): Promise<void> {
  await enterAs(page, user);
  await dataLoaded(page);
}

/** A record can be opened once all that it tells of is there. */
export async function dataLoaded(page: Page): Promise<void> {
  await page.getByRole("status").getByText("Pronto", { exact: true }).waitFor();
}

/** Signs in as well, and goes on while data are still on their way. */
export async function enterAs(page: Page, user: string): Promise<void> {
  await page.getByLabel("Email", { exact: true }).fill(`${user}@telvara.test`);
  await page.getByLabel("Password", { exact: true }).fill(password);
  await page.keyboard.press("Enter");
  await page.locator("#shell").waitFor();
}
