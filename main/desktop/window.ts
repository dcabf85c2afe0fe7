import { readFile } from "node:fs/promises";
import type { Protocol } from "devtools-protocol";
import type { DevTools } from "./devtools";
import { openDrivenBrowser, whomToAsk } from "./driven-browser";
import { answerPage, type PageAnswer, type PageSource, type RequestHandler } from "./page-answers";
import { keepOneWindow } from "./window-rules";

export interface WindowSettings {
  title: string;
  source: PageSource;
  /** The script that gives the page its bridge, and the arguments it starts with. */
  bridgeFile: string;
  bridgeArguments: string[];
  /** Where the browser keeps the page's storage. */
  profileDir: string;
  developerTools: boolean;
  headless: boolean;
  debuggingPort?: string;
  /** Its user has closed the window: the application is about to end. */
  closed?(): void;
}

export interface AppWindow {
  /** Settles when the browser has ended. */
  readonly ended: Promise<unknown>;
  close(): void;
}

/**
 * Opens the application's window; finishes when its page has loaded. Closing it ends the browser, except on macOS,
 * where `activate` tells that the user wants it back.
 */
export async function openWindow(
  settings: WindowSettings,
  handle: RequestHandler,
  activate: () => void,
): Promise<AppWindow> {
  const title = encodeURIComponent(`<title>${settings.title}</title>`);
  const browser = await openDrivenBrowser(settings.profileDir, `data:text/html,${title}`, windowFlags(settings));
  const { devtools, ended } = browser;
  const close = () => devtools.tell("Browser.close");
  const endWithWindow = () => {
    settings.closed?.();
    close();
  };
  try {
    devtools.on("Fetch.requestPaused", (request, session) =>
      answer(devtools, settings.source, handle, request, session),
    );
    const opened = keepOneWindow(devtools, {
      developerTools: settings.developerTools,
      closed: process.platform === "darwin" ? undefined : endWithWindow,
      activate,
    });
    const endedEarly = ended.then(() => Promise.reject(new Error("Il browser si e chiuso.")));
    await Promise.race([showPage(devtools, settings, opened), endedEarly]);
  } catch (cause) {
    browser.kill();
    throw new Error(`La finestra non si apre. ${await ended}\n\n${whomToAsk}`, { cause });
  }
  return { ended, close };
}

function windowFlags({ source, headless, debuggingPort }: WindowSettings): string[] {
  return [
    "--window-size=1380,900",
    ...(debuggingPort ? [`--remote-debugging-port=${debuggingPort}`] : []),
    ...(headless ? ["--headless=new"] : []),
    // The packaged page gets everything from here, and nothing in the browser has business on the network.
    ...(source.files ? ["--host-resolver-rules=MAP * ~NOTFOUND"] : []),
  ];
}

async function showPage(devtools: DevTools, settings: WindowSettings, opened: Promise<string>): Promise<void> {
  await Promise.all([
    devtools.send("Fetch.enable", { patterns: [{ urlPattern: "http*" }] }),
    // Whatever is not granted is refused without a question.
    devtools.send("Browser.grantPermissions", { permissions: [] }),
    devtools.send("Target.setAutoAttach", { autoAttach: true, waitForDebuggerOnStart: true, flatten: true }),
  ]);

  const page = await opened;
  const bridge = await readFile(settings.bridgeFile, "utf8");
  const source = `((bridgeArguments) => {${bridge}\n})(${JSON.stringify(settings.bridgeArguments)})`;
  await Promise.all([
    devtools.send("Page.enable", {}, page),
    devtools.send("Page.addScriptToEvaluateOnNewDocument", { source }, page),
  ]);

  const { frameId, errorText } = await devtools.send("Page.navigate", { url: settings.source.home }, page);
  if (errorText) throw new Error(errorText);
  const loaded = `document.readyState === "complete" || new Promise((done) => addEventListener("load", done))`;
  await devtools.send("Runtime.evaluate", { expression: loaded, awaitPromise: true }, page);
  // There is no way back to what the window showed before its page.
  await devtools.send("Page.resetNavigationHistory", undefined, page);
  if (!settings.source.files) devtools.tell("Target.openDevTools", { targetId: frameId });
}

async function answer(
  devtools: DevTools,
  source: PageSource,
  handle: RequestHandler,
  { requestId, request, resourceType }: Protocol.Fetch.RequestPausedEvent,
  session: string | undefined,
): Promise<void> {
  const body = Buffer.concat((request.postDataEntries ?? []).map(({ bytes = "" }) => Buffer.from(bytes, "base64")));
  const isNavigation = resourceType === "Document";
  const asked = { method: request.method, url: request.url, isNavigation, body };
  const given = await answerPage(source, handle, asked).catch((error): PageAnswer => {
    console.error("Richiesta della pagina senza risposta:", error);
    return { status: 500 };
  });
  if (!given) return devtools.tell("Fetch.continueRequest", { requestId }, session);

  const responseHeaders = given.type ? [{ name: "content-type", value: given.type }] : [];
  const content = { responseCode: given.status, responseHeaders, body: given.body?.toString("base64") };
  devtools.tell("Fetch.fulfillRequest", { requestId, ...content }, session);
}
