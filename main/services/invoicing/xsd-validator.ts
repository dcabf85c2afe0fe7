import { execFile } from "node:child_process";
import { mkdtemp, readdir, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import type { FatturaPaIssue, FatturaPaValidation } from "../../../shared/contracts";
import type { Desktop } from "../../desktop";

type Installation = Pick<Desktop, "isPackaged" | "resourcesDir">;

const checkProgram = fileURLToPath(new URL("./xsd-check.mjs", import.meta.url));
const checkTimeoutMs = 30_000;

const missingSchema: FatturaPaIssue = {
  field: "xsd.schema",
  severity: "warning",
  message:
    "Schema XSD FatturaPA ufficiale non installato. Inserisci il file .xsd ufficiale in resources/fatturapa-xsd per attivare la validazione tecnica.",
};

/** Checks a document against the official schema. Without a schema it passes, with a warning. */
export async function validateFatturaPaXsd(installation: Installation, xmlText: string): Promise<FatturaPaValidation> {
  const schema = await findFatturaPaSchema(installation);
  if (!schema) return { valid: true, issues: [missingSchema] };

  // A folder of its own for each check: one that users of the same computer share belongs to the first of them.
  const folder = await mkdtemp(join(tmpdir(), "telvara-xsd-"));
  try {
    const document = join(folder, "fattura.xml");
    await writeFile(document, xmlText, { mode: 0o600 });
    const issues = parseFindings(await runCheck(document, schema));
    return { valid: issues.every((issue) => issue.severity !== "error"), issues };
  } finally {
    await rm(folder, { recursive: true, force: true }).catch(() => {});
  }
}

/** The schema file that an installation placed among its resources. */
export async function findFatturaPaSchema({ isPackaged, resourcesDir }: Installation): Promise<string | undefined> {
  const folders = [join(process.cwd(), "resources", "fatturapa-xsd")];
  if (isPackaged) folders.push(join(resourcesDir, "fatturapa-xsd"));
  for (const folder of folders) {
    const names = await readdir(folder).catch(() => []);
    const schema =
      names.find((name) => name.toLowerCase() === "schema_vfpr12.xsd") ??
      names.find((name) => /\.xsd$/i.test(name) && !/xmldsig/i.test(name));
    if (schema) return join(folder, schema);
  }
  return undefined;
}

/** The lines that the check prints; one of its own making when it does not come to an end. */
function runCheck(document: string, schema: string): Promise<string> {
  const options = { timeout: checkTimeoutMs, windowsHide: true, maxBuffer: 64 * 1024 * 1024 };
  return new Promise((resolve) => {
    execFile(process.execPath, [checkProgram, document, schema], options, (failure, output, errors) => {
      if (!failure) return resolve(output);
      const reason = failure.killed ? "tempo massimo superato." : errors.trim() || failure.message;
      resolve(`Error: Validazione XSD non completata: ${reason.replace(/\s+/g, " ")}`);
    });
  });
}

function parseFindings(output: string): FatturaPaIssue[] {
  const lines = output.split("\n").map((line) => line.trim());
  return lines.filter(Boolean).map((line) => ({
    field: "xsd",
    severity: /^warning/i.test(line) ? "warning" : "error",
    message: line.replace(/^(?:error|warning):\s*/i, ""),
  }));
}
