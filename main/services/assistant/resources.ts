import { readFile } from "node:fs/promises";
import { join, resolve } from "node:path";
import type { Desktop } from "../../desktop";

export type Installation = Pick<Desktop, "resourcesDir">;

/** The texts come with the application and change only with it, so that each is read once. */
const knownTexts = new Map<string, string>();

/** From the folder of the installation, or the project's own while it is worked on. */
export async function readResource(name: string, { resourcesDir }: Installation): Promise<string> {
  const path = join(resourcesDir, name);
  const text =
    knownTexts.get(path) ?? (await readFile(path, "utf8").catch(() => readFile(resolve("resources", name), "utf8")));
  knownTexts.set(path, text);
  return text;
}
