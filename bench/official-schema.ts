import { existsSync } from "node:fs";
import { join } from "node:path";

/**
 * The resources of an installation that has the official schema in `fatturapa-xsd`, which is no part of the project:
 * whoever starts tests or measurements names their folder.
 */
export function officialSchemaRoot(): string | undefined {
  const folder = process.env["TELVARA_RESOURCES"];
  return folder && existsSync(join(folder, "fatturapa-xsd")) ? folder : undefined;
}
