import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { launchBrowser } from "./browser";
import { showErrorMessage } from "./windows";

/** A small window with a message; finishes when the user has closed it. Its profile ends with it. */
export async function showErrorDialog(title: string, message: string): Promise<void> {
  if (process.platform === "win32") return showErrorMessage(title, message);
  const profile = await mkdtemp(join(tmpdir(), "telvara-"));
  try {
    const page = `data:text/html;charset=utf-8,${encodeURIComponent(dialogPage(title, message))}`;
    await once(await launchBrowser(profile, page, ["--window-size=560,320"], "ignore"), "exit");
  } catch (error) {
    console.error("Messaggio non mostrato:", error);
  } finally {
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

function escaped(text: string): string {
  return text.replace(/[&<>]/g, (character) => `&#${character.charCodeAt(0)};`);
}
