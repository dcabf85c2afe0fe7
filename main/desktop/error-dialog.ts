/*
 * Shows an error by the first means that works and waits until the user has closed it. Windows has
 * its own call; elsewhere the system's message programs are tried in order, and a browser window
 * with a throwaway profile is the last resort. If that fails too, the failure is only logged, so
 * the caller can go on.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { findBrowser, launchBrowser, missingBrowser } from "./browser";
import { showErrorMessage } from "./windows";

/**
 * Title and message arrive as arguments of `run`, not as script text, so quotes in them cannot
 * break the script.
 */
const alertScript = ["on run {heading, details}", "display alert heading message details as critical", "end run"];

/** The systems' own programs that show a message: there may be no browser, or one that doesn't open. */
const messagePrograms: Partial<Record<NodeJS.Platform, (title: string, message: string) => [string, string[]][]>> = {
  // Gives one -e for each of the three script lines, then the title and the message.
  darwin: (title, message) => [["osascript", [...alertScript.flatMap((line) => ["-e", line]), title, message]]],
  linux: (title, message) => [
    ["zenity", ["--error", "--no-markup", `--title=${title}`, `--text=${message}`]],
    ["kdialog", ["--title", title, "--error", message]],
  ],
};

/** A small window with a message; finishes when the user has closed it. */
export async function showErrorDialog(title: string, message: string): Promise<void> {
  if (process.platform === "win32") return showErrorMessage(title, message);
  // A platform without an entry has no programs to try and goes straight to the browser.
  for (const [program, args] of messagePrograms[process.platform]?.(title, message) ?? []) {
    if (await runToEnd(program, args)) return;
  }
  await showInBrowser(title, message).catch((error) => console.error("Messaggio non mostrato:", error));
}

/** False when there is no such program. */
function runToEnd(program: string, args: string[]): Promise<boolean> {
  // `once` rejects on the child's "error" event, which spawn emits for a program that cannot be
  // started.
  return once(spawn(program, args, { stdio: "ignore" }), "exit").then(
    () => true,
    () => false,
  );
}

/** Its profile ends with the window. */
async function showInBrowser(title: string, message: string): Promise<void> {
  const browser = findBrowser();
  if (!browser) throw new Error(missingBrowser);
  // With a profile already in use, a browser may pass the page to its running process and exit at
  // once, ending the wait too early.
  const profile = await mkdtemp(join(tmpdir(), "telvara-"));
  try {
    // The encoding is needed for more than spaces: `escaped` produces "&#60;", and a bare # would
    // cut the data URL short.
    const page = `data:text/html;charset=utf-8,${encodeURIComponent(dialogPage(title, message))}`;
    await once(await launchBrowser(browser, profile, page, ["--window-size=560,320"], "ignore"), "exit");
  } finally {
    // Files may still be held briefly after the exit, hence the retries; a folder that stays
    // behind is no reason to fail.
    await rm(profile, { recursive: true, force: true, maxRetries: 5 }).catch(() => {});
  }
}

function dialogPage(title: string, message: string): string {
  return `<!doctype html><html lang="it"><meta charset="utf-8"><title>${escaped(title)}</title>
<style>
  :root { color-scheme: light dark; font: 15px/1.5 system-ui, sans-serif; }
  body { display: flex; flex-direction: column; gap: 12px; box-sizing: border-box; height: 100vh; margin: 0; padding: 24px; }
  h1 { font-size: 18px; margin: 0; }
  p { flex: 1; margin: 0; overflow: auto; overflow-wrap: anywhere; white-space: pre-wrap; }
  button { align-self: end; font: inherit; min-width: 96px; padding: 6px 16px; }
</style>
<h1>${escaped(title)}</h1><p role="alert">${escaped(message)}</p><button autofocus onclick="window.close()">OK</button></html>`;
}

/**
 * Enough for element text, the only place where the page inserts these values; an attribute would
 * need quotes escaped as well. "a<b" becomes "a&#60;b".
 */
function escaped(text: string): string {
  return text.replace(/[&<>]/g, (character) => `&#${character.charCodeAt(0)};`);
}
