import { execFile, spawn } from "node:child_process";
import { dirname } from "node:path";
import { pathToFileURL } from "node:url";
import { openAsUser, selectInExplorer } from "./windows";

/** What a program of the system answers. A secret passes through its standard input: everybody can see arguments. */
export function runProgram(program: string, args: string[], input = ""): Promise<string> {
  return new Promise((resolve, reject) => {
    const options = { timeout: 60_000 };
    const child = execFile(program, args, options, (error, output, errors) => {
      if (error) reject(new Error(errors.trim() || error.message, { cause: error }));
      else resolve(output.trim());
    });
    child.stdin?.on("error", () => {});
    child.stdin?.end(input);
  });
}

/** Opens a file or an address with the program that the user has chosen for it. */
export async function openWithSystem(target: string): Promise<void> {
  if (process.platform === "win32") await openAsUser(target);
  else await startProgram(process.platform === "darwin" ? "open" : "xdg-open", [target]);
}

/** Some systems answer only when the user has closed the program again: no failure soon is a success. */
function startProgram(program: string, args: string[]): Promise<void> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, { detached: true, stdio: "ignore" });
    const patience = setTimeout(resolve, 3000);
    patience.unref();
    child.unref();
    child.on("error", reject);
    child.on("exit", (code) => {
      clearTimeout(patience);
      if (code) reject(new Error(`Il sistema non ha un programma per aprirlo (${program}, codice ${code}).`));
      else resolve();
    });
  });
}

export async function showInFolder(path: string): Promise<void> {
  if (process.platform === "win32") {
    await selectInExplorer(path);
  } else if (process.platform === "darwin") {
    await runProgram("open", ["-R", path]);
  } else {
    await showInFileManager(path).catch(() => openWithSystem(dirname(path)));
  }
}

function showInFileManager(path: string): Promise<string> {
  const address = pathToFileURL(path).href.replaceAll(",", "%2C");
  const manager = "org.freedesktop.FileManager1";
  return runProgram("dbus-send", [
    "--session",
    "--print-reply",
    `--dest=${manager}`,
    "/org/freedesktop/FileManager1",
    `${manager}.ShowItems`,
    `array:string:${address}`,
    "string:",
  ]);
}
