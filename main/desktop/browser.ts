import { type ChildProcess, type StdioOptions, spawn } from "node:child_process";
import { accessSync, constants, realpathSync } from "node:fs";
import { mkdir, readlink, rm, writeFile } from "node:fs/promises";
import { hostname } from "node:os";
import { delimiter, join } from "node:path";

const { env } = process;

/** Where the browsers that can show the window are installed, the preferred first. */
const browserPlaces: Partial<Record<NodeJS.Platform, () => string[]>> = {
  win32: () => {
    const folders = [env["ProgramFiles(x86)"], env["ProgramFiles"], env["LOCALAPPDATA"]].filter(isGiven);
    const programs = [
      "Microsoft/Edge/Application/msedge.exe",
      "Google/Chrome/Application/chrome.exe",
      "Chromium/Application/chrome.exe",
    ];
    return programs.flatMap((program) => folders.map((folder) => join(folder, program)));
  },
  darwin: () =>
    ["Google Chrome", "Microsoft Edge", "Chromium"].flatMap((name) =>
      ["/Applications", join(env["HOME"] ?? "", "Applications")].map((folder) =>
        join(folder, `${name}.app`, "Contents/MacOS", name),
      ),
    ),
};

const linuxCommands = ["google-chrome", "google-chrome-stable", "microsoft-edge", "chromium", "chromium-browser"];

/** The installed browsers that can show the window, the preferred first: any of the Chromium family will do. */
export function installedBrowsers(): string[] {
  const places = browserPlaces[process.platform]?.() ?? commandPlaces(linuxCommands);
  const programs = new Map<string, string>();
  for (const path of places.filter(isExecutable)) {
    const program = realpathSync(path);
    if (!programs.has(program)) programs.set(program, path);
  }
  return [...programs.values()];
}

export function findBrowser(): string | undefined {
  return installedBrowsers()[0];
}

function commandPlaces(commands: string[]): string[] {
  const folders = (env["PATH"] ?? "").split(delimiter).filter(Boolean);
  return commands.flatMap((command) => folders.map((folder) => join(folder, command)));
}

function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

function isGiven(value: string | undefined): value is string {
  return Boolean(value);
}

export const missingBrowser =
  "Telvara mostra la sua finestra con un browser della famiglia Chromium. Installa Google Chrome, Microsoft Edge o Chromium e riavvia, o chiedilo a chi gestisce i computer dell'ufficio.";

/** Starts a browser for one window without browser controls, on a profile of its own. */
export async function launchBrowser(
  program: string,
  profileDir: string,
  page: string,
  flags: string[],
  stdio: StdioOptions,
): Promise<ChildProcess> {
  await prepareProfile(profileDir);
  const userFlags = process.getuid?.() === 0 ? rootFlags : [];
  const place = [`--user-data-dir=${profileDir}`, `--app=${page}`];
  return spawn(program, [...commonFlags, ...userFlags, ...flags, ...place], {
    stdio,
    env: { ...env, LANGUAGE: "it" },
  });
}

/** A new profile starts without the browser's own offers: saved passwords, translation, spelling. */
async function prepareProfile(profileDir: string): Promise<void> {
  const folder = join(profileDir, "Default");
  const preferences = {
    autofill: { credit_card_enabled: false, profile_enabled: false },
    browser: { enable_spellchecking: false },
    credentials_enable_service: false,
    translate: { enabled: false },
  };
  await mkdir(folder, { recursive: true });
  await removeForeignLock(profileDir);
  await writeFile(join(folder, "Preferences"), JSON.stringify(preferences), { flag: "wx" }).catch((error) => {
    if (error.code !== "EEXIST") throw error;
  });
}

/**
 * A profile that was copied from another computer, which may have crashed, brings along the lock of the browser there: it
 * would keep every browser here from opening it. Whoever gets this far holds the lock of the whole folder.
 */
async function removeForeignLock(profileDir: string): Promise<void> {
  const lock = join(profileDir, "SingletonLock");
  const owner = await readlink(lock).catch(() => undefined);
  if (owner !== undefined && !owner.startsWith(`${hostname()}-`)) await rm(lock);
}

const commonFlags = [
  "--no-first-run",
  "--no-default-browser-check",
  "--disable-background-networking",
  "--disable-component-update",
  "--disable-extensions",
  "--disable-sync",
  "--hide-crash-restore-bubble",
  "--lang=it",
  "--class=Telvara",
  // The profile holds no secrets: the browser must not ask for the system's keyring.
  "--password-store=basic",
  "--use-mock-keychain",
];

/** The browser refuses its sandbox to root; `--test-type` hides its warning about that. */
const rootFlags = ["--no-sandbox", "--test-type"];
