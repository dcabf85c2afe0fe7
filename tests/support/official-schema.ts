import type { TestContext } from "vitest";
import { officialSchemaRoot } from "../../bench/official-schema";

/** An installation that has the official FatturaPA schema. Without the schema the test is skipped, and says so. */
export function installationWithSchema(context: TestContext) {
  const resourcesDir = officialSchemaRoot();
  if (resourcesDir) return { isPackaged: true, resourcesDir };
  return context.skip("The official schema is missing: place it in ../shared/fatturapa-xsd.");
}
