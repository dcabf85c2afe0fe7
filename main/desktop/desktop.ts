/*
 * Brings up the desktop and hands back a shell whose window methods all go to one
 * ApplicationWindow. The user-data folder comes first: it is chosen, proved writable and locked,
 * and a failure in these steps shows a message and ends the process. Only then are the window and
 * the user's key set up, so a second process on the same folder never gets as far as making a key.
 * Command-line settings count in a development run alone.
 */
import { readFileSync } from "node:fs";
import { mkdir, rm, writeFile } from "node:fs/promises";
import { homedir } from "node:os";
import { basename, join, resolve } from "node:path";
import { fileURLToPath } from "node:url";
import { parseArgs } from "node:util";
import { messageOf } from "../../shared/text";
import { followSystemProxy } from "../connections";
import { failureReason } from "../failures";
import { isSystemError } from "../stored-files";
import type { DesktopShell } from ".";
import { ApplicationWindow } from "./application-window";
import { openUserEncryption } from "./encryption";
import { showErrorDialog } from "./error-dialog";
import { announceEnd, lockFolder } from "./instance-lock";
import { openWithSystem, showInFolder } from "./system";
import { openUpdateClient } from "./update-client";
import { proxyOfWindows } from "./windows-proxy";

const { env, platform } = process;

/** The folder that holds `dist` and `resources`, in a development run as where the application is installed. */
const installation = fileURLToPath(new URL("../../", import.meta.url));

/**
 * For example, "node" or "node.exe" means a development run, while "Telvara Nimbra.exe" is
 * installed and of the nimbra edition.
 */
const executableName = basename(process.execPath);
/** An installed application brings Node under a name of its own. */
const isPackaged = !/^node/i.test(executableName);
/**
 * A development run is always "standard". The edition decides the name and, through it, the
 * default data folder, so the two editions keep separate data and locks.
 */
const edition = isPackaged && executableName.toLowerCase().includes("nimbra") ? "nimbra" : "standard";
const name = edition === "nimbra" ? "Telvara Nimbra" : "Telvara";

/** Prepares the desktop. A second start on the same user-data folder ends here, with a message. */
export async function openDesktop(): Promise<DesktopShell> {
  // An installed application never parses its arguments, so it always uses the default folder and
  // a visible window.
  const settings = isPackaged ? {} : developmentSettings();
  const userDataDir = resolve(settings["user-data-dir"] ?? join(applicationDataDir(), name));
  const headless = settings.headless ?? false;

  const showErrorBox = async (title: string, message: string) => {
    // The terminal gets the message in every case. The dialog waits until somebody closes it,
    // which in a headless run nobody could do.
    console.error(`${title}\n${message}`);
    if (!headless) await showErrorDialog(title, message);
  };

  try {
    // Must come before the lock, which needs a folder that exists: it resolves the real path or
    // opens a file inside.
    await openFolder(userDataDir);
    if (!(await lockFolder(userDataDir))) throw new Error(`${name} e gia aperta con i dati di ${userDataDir}.`);
  } catch (error) {
    await showErrorBox(`${name} non si avvia`, messageOf(error));
    process.exit(1);
  }

  if (platform === "win32") followSystemProxy(proxyOfWindows);
  const window = new ApplicationWindow({
    title: name,
    source: env["DEV_SERVER_URL"]
      ? { home: env["DEV_SERVER_URL"] }
      : { home: "https://telvara/", files: join(installation, "dist", "page") },
    bridgeFile: join(installation, "dist", "bridge.js"),
    bridgeArguments: [`--tlr-edition=${edition}`],
    profileDir: join(userDataDir, "browser"),
    developerTools: !isPackaged,
    headless,
    debuggingPort: settings["remote-debugging-port"],
    closed: announceEnd,
  });
  window.beforeEnd(async () => announceEnd());
  // Each signal is caught once and closes the window in an orderly way; a second one of the same
  // kind no longer meets this listener.
  for (const signal of ["SIGINT", "SIGTERM"] as const) process.once(signal, () => window.quit());
  const { version, updateFeed: feed } = JSON.parse(readFileSync(join(installation, "package.json"), "utf8"));
  const updates = { version, feed, folder: join(userDataDir, "updates"), quit: () => window.quit() };

  return {
    isPackaged,
    edition,
    version,
    userDataDir,
    resourcesDir: join(installation, "resources"),
    encryption: await openUserEncryption(userDataDir),
    updateClient: isPackaged ? openUpdateClient(updates) : undefined,
    showErrorBox,
    openPath: openWithSystem,
    showInFolder,
    // Wrapped in arrow functions, here and below, so that the methods keep the window as their
    // `this`.
    createWindow: (handle) => window.create(handle),
    beforeEnd: (step) => window.beforeEnd(step),
    quit: (exitCode) => window.quit(exitCode),
  };
}

/** Whoever can't write there could open no window and keep nothing. */
async function openFolder(path: string): Promise<void> {
  // This runs before the lock is held, so the process id keeps two simultaneous starts from
  // removing each other's trial file.
  const trial = join(path, `prova-${process.pid}.tmp`);
  try {
    // Succeeds for a folder that is already there, even a read-only one, hence the trial write
    // after it. The mode applies only to folders made here.
    await mkdir(path, { recursive: true, mode: 0o700 });
    await writeFile(trial, "");
    await rm(trial);
  } catch (error) {
    // On a full disk people can still sign in and read.
    if (isSystemError(error, "ENOSPC", "EDQUOT")) return;
    const reason = failureReason(error);
    throw new Error(
      `${name} non puo scrivere nella cartella dei suoi dati: ${path}\n\nMotivo: ${reason}.\n\nSe la cartella e di sola lettura, o di un altro utente, copiala dove puoi scrivere o fattela aprire in scrittura da chi gestisce il computer.`,
    );
  }
}

/** What a development run accepts, so that tests and people without a display can drive the window that users get. */
function developmentSettings() {
  const values = givenArguments();
  // Only Linux can lack a display here: either variable, X11's or Wayland's, is enough.
  const hasDisplay = platform !== "linux" || env["DISPLAY"] || env["WAYLAND_DISPLAY"];
  if (hasDisplay || values.headless) return values;
  console.warn("Nessuno schermo: la finestra resta invisibile, come con --headless.");
  return { ...values, headless: true };
}

function givenArguments() {
  const options = {
    "user-data-dir": { type: "string" },
    headless: { type: "boolean" },
    "remote-debugging-port": { type: "string" },
  } as const;
  try {
    // Throws on an unknown option, a stray positional argument or a missing value; the run then
    // ends with the list of accepted options.
    return parseArgs({ options }).values;
  } catch (error) {
    console.error(`${messageOf(error)}\nArgomenti ammessi: --${Object.keys(options).join(", --")}`);
    process.exit(1);
  }
}

/** Where the system keeps the data of a user's applications. */
function applicationDataDir(): string {
  if (platform === "win32") return env["APPDATA"] ?? join(homedir(), "AppData", "Roaming");
  if (platform === "darwin") return join(homedir(), "Library", "Application Support");
  // Without the variable, the standard edition ends up in ~/.config/Telvara.
  return env["XDG_CONFIG_HOME"] ?? join(homedir(), ".config");
}
