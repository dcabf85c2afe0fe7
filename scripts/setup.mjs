import { spawnSync } from "node:child_process";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";

export const root = fileURLToPath(new URL("..", import.meta.url));

/** Runs a command in the project's folder, its output on the terminal; ends this script when the command fails. */
export function run(command, args) {
  // On Windows npm and npx are scripts of the shell, which would cut other commands' arguments at their blanks.
  const isScript = process.platform === "win32" && ["npm", "npx"].includes(command);
  const { status, error } = spawnSync(command, args, { cwd: root, stdio: "inherit", shell: isScript });
  if (error) throw error;
  if (status !== 0) process.exit(status ?? 1);
}

/** Installs the packages when the lock file has changed since they were last installed. */
export function ensurePackages(folder = root, ...options) {
  const lock = readFileSync(join(folder, "package-lock.json"), "utf8");
  const stamp = join(folder, "node_modules/.telvara-lock");
  if (existsSync(stamp) && readFileSync(stamp, "utf8") === lock) return;
  run("npm", ["ci", "--no-audit", "--no-fund", `--prefix=${folder}`, ...options]);
  writeFileSync(stamp, lock);
}

/** The window needs a browser of the Chromium family. Needs a build, which knows where to look for one. */
export async function ensureBrowser() {
  const { findBrowser, missingBrowser } = await import("../dist/main/browser.mjs");
  if (!findBrowser()) installFromDebian("chromium", "chromium-l10n");
  if (findBrowser()) return;
  console.error(missingBrowser);
  process.exit(1);
}

/** What builds the Windows installers and, for tests, runs them: the command's name and its packages. */
const windowsTools = { makensis: ["nsis"], wine: ["wine", "wine64"] };

/** Gives those of the Windows tools that can't be had here. */
export function ensureWindowsTools(...commands) {
  const missing = () => commands.filter((command) => spawnSync(command, ["--version"]).error);
  if (missing().length > 0) installFromDebian(...missing().flatMap((command) => windowsTools[command]));
  if (missing().length === 0) ensurePackages(join(root, "scripts/windows"), "--force");
  return missing();
}

/** Installs packages of the system where nobody has to be asked: as root on Debian. */
function installFromDebian(...packages) {
  if (!isDebian() || process.getuid() !== 0) return;
  if (aptGet("update", "-q")) aptGet("install", "-qy", "--no-install-recommends", ...packages);
}

/** A fresh machine may still be installing something itself: it is waited for, ten minutes at the most. */
function aptGet(...args) {
  const env = { ...process.env, DEBIAN_FRONTEND: "noninteractive", LC_ALL: "C" };
  const patience = Date.now() + 600_000;
  for (;;) {
    const { status, stderr } = spawnSync("apt-get", args, {
      env,
      stdio: ["ignore", "inherit", "pipe"],
      encoding: "utf8",
    });
    const isLocked = status !== 0 && /Could not get lock/.test(stderr);
    if (!isLocked || Date.now() > patience) {
      process.stderr.write(stderr ?? "");
      return status === 0;
    }
    console.error("Un'altra installazione e in corso su questo computer: attendo che finisca.");
    spawnSync("sleep", ["5"]);
  }
}

function isDebian() {
  return existsSync("/etc/os-release") && /^ID=debian$/m.test(readFileSync("/etc/os-release", "utf8"));
}
