import type { ChildProcess, StdioOptions } from "node:child_process";
import { basename } from "node:path";
import { Readable, Writable } from "node:stream";
import { messageOf } from "../../shared/text";
import { installedBrowsers, launchBrowser, missingBrowser } from "./browser";
import { DevTools } from "./devtools";

/** The page is built for this version and later ones. */
const oldestVersion = 120;

/** A computer that is busy or old may need this long until its browser answers for the first time. */
const patienceMs = 90_000;

/** What a browser writes that the office's rules keep from being driven. It stays open and never answers. */
const forbidden = /remote debugging is disallowed/i;

const timeToEndMs = 2000;

export const whomToAsk = "Rivolgiti a chi gestisce i computer dell'ufficio.";

export interface DrivenBrowser {
  devtools: DevTools;
  /** What the browser wrote last, once it has ended: the reason, when it ended too early. */
  ended: Promise<string>;
  kill(): void;
}

/** Opens a page in the first installed browser that lets itself be driven. */
export async function openDrivenBrowser(profileDir: string, page: string, flags: string[]): Promise<DrivenBrowser> {
  const refusals: string[] = [];
  for (const program of installedBrowsers()) {
    // No browser opens the profile of another.
    const profile = refusals.length === 0 ? profileDir : `${profileDir}-${basename(program, ".exe")}`;
    try {
      return await drive(program, profile, page, flags);
    } catch (error) {
      console.warn("Browser non utilizzabile:", program, messageOf(error));
      refusals.push(`${program}: ${messageOf(error)}`);
    }
  }
  if (refusals.length === 0) throw new Error(missingBrowser);
  throw new Error(["Nessun browser installato apre la finestra.", ...refusals, whomToAsk].join("\n\n"));
}

async function drive(program: string, profile: string, page: string, flags: string[]): Promise<DrivenBrowser> {
  const pipes: StdioOptions = ["ignore", "ignore", "pipe", "pipe", "pipe"];
  const browser = await launchBrowser(program, profile, page, ["--remote-debugging-pipe", ...flags], pipes);
  const ended = lastWords(browser);
  const [, , , output, input] = browser.stdio;
  if (!(output instanceof Writable && input instanceof Readable)) throw new Error(await ended);

  // A window that nobody answers any more is of no use. Usually the browser has closed it by itself.
  input.on("close", () => setTimeout(() => browser.kill(), timeToEndMs).unref());
  const devtools = new DevTools(output, input);
  const endedEarly = ended.then((words) => Promise.reject(new Error(words.trim() || "si e chiuso subito.")));
  try {
    const { product } = await Promise.race([
      devtools.send("Browser.getVersion").catch(() => endedEarly),
      refusal(browser),
      endedEarly,
    ]);
    assertNewEnough(product);
  } catch (error) {
    browser.kill();
    throw error;
  }
  return { devtools, ended, kill: () => browser.kill() };
}

function assertNewEnough(product: string): void {
  const version = Number(/\/(\d+)/.exec(product)?.[1]);
  if (version < oldestVersion) {
    throw new Error(`la versione ${version} e troppo vecchia: serve almeno la ${oldestVersion}. Aggiornalo e riavvia.`);
  }
}

/** Fails when the browser says that it may not be driven, or nothing at all for too long. */
function refusal({ stderr }: ChildProcess): Promise<never> {
  return new Promise((_, reject) => {
    const timer = setTimeout(() => reject(new Error("si e aperto, ma non risponde.")), patienceMs).unref();
    stderr?.on("data", (chunk: Buffer) => {
      if (!forbidden.test(chunk.toString())) return;
      clearTimeout(timer);
      reject(
        new Error("le regole dell'ufficio vietano il debug remoto, che serve a Telvara (RemoteDebuggingAllowed)."),
      );
    });
  });
}

function lastWords(browser: ChildProcess): Promise<string> {
  let words = "";
  browser.stderr?.on("data", (chunk: Buffer) => {
    words = (words + chunk.toString()).slice(-1000);
  });
  return new Promise((resolve) => {
    browser.on("error", (error) => resolve(error.message));
    browser.on("close", () => resolve(words));
  });
}
