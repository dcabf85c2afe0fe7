import { existsSync } from "node:fs";
import { dirname, join } from "node:path";

/**
 * The folder that holds `fatturapa-xsd`, the official schema. It is no part of the project: it lies in `shared` beside
 * the project or further up.
 */
export function officialSchemaRoot(): string | undefined {
  for (let folder = process.cwd(); folder !== dirname(folder); folder = dirname(folder)) {
    const shared = join(dirname(folder), "shared");
    if (existsSync(join(shared, "fatturapa-xsd"))) return shared;
  }
  return undefined;
}
