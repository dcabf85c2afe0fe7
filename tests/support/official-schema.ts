import { existsSync } from "node:fs";
import { dirname, join } from "node:path";
import type { TestContext } from "vitest";

/**
 * An installation that has the official FatturaPA schema. It is no part of the project: it lies in `shared/fatturapa-xsd`
 * beside the project or further up. Without it the test is skipped, and says so.
 */
export function installationWithSchema(context: TestContext) {
  for (let folder = process.cwd(); ; folder = dirname(folder)) {
    const resourcesDir = join(folder, "shared");
    if (existsSync(join(resourcesDir, "fatturapa-xsd"))) return { isPackaged: true, resourcesDir };
    if (folder === dirname(folder))
      context.skip("The official schema is missing: place it in ../shared/fatturapa-xsd.");
  }
}
