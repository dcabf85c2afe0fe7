import { expect, type TestContext } from "vitest";
import { officialSchemaRoot } from "../../bench/official-schema";
import { validateFatturaPaXsd } from "../../main/services/invoicing/xsd-validator";

/** An installation that has the official FatturaPA schema. Without the schema the test is skipped, and says so. */
export function installationWithSchema(context: TestContext) {
  const resourcesDir = officialSchemaRoot();
  if (resourcesDir) return { isPackaged: true, resourcesDir };
  return context.skip("TELVARA_RESOURCES names no folder that holds the official schema in fatturapa-xsd.");
}

/** Checks a document on the official schema where there is one: a test of something else goes on without. */
export async function expectValidXml(xml: string): Promise<void> {
  const resourcesDir = officialSchemaRoot();
  if (!resourcesDir) return;
  expect(await validateFatturaPaXsd({ isPackaged: true, resourcesDir }, xml)).toEqual({ valid: true, issues: [] });
}
