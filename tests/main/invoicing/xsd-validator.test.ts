/*
 * Checks the validation of an invoice document against the XSD that an installation provides. A
 * fault in the document, or a check that could not be completed, makes it invalid; a missing
 * schema merely gives a warning. Each test gets a fresh resources directory that serves as the
 * temporary directory too, so files left behind by the validator would be noticed.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { findFatturaPaSchema, validateFatturaPaXsd } from "../../../main/services/invoicing/xsd-validator";
import { installationWithSchema } from "../../support/official-schema";

const invoice = readFileSync("tests/fixtures/fattura.xml", "utf8");

let resourcesDir: string;
beforeEach(() => {
  resourcesDir = mkdtempSync(join(tmpdir(), "telvara-resources-"));
  mkdirSync(join(resourcesDir, "fatturapa-xsd"));
  // Node takes its temporary directory from TMPDIR on POSIX systems. The stub comes after
  // mkdtempSync, which still needs the real one.
  vi.stubEnv("TMPDIR", resourcesDir);
  // Of another user of the computer: nothing can be written into it.
  writeFileSync(join(resourcesDir, "telvara-xsd"), "");
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(resourcesDir, { recursive: true });
});

const place = (name: string, content = "") => writeFileSync(join(resourcesDir, "fatturapa-xsd", name), content);

// The second and third fields go to replace: a string changes its first occurrence, the expression
// with g both codes. Replacing "" by "" leaves the invoice as it is, which is the valid case.
it.for<[string, string | RegExp, string, string[]]>([
  ["nothing", "", "", []],
  ["an empty name", "Mario", "", ['CessionarioCommittente/DatiAnagrafici/Anagrafica/Nome: valore "" non ammesso']],
  [
    "no currency",
    "<Divisa>EUR</Divisa>",
    "",
    ["DatiGenerali/DatiGeneraliDocumento/Data: elemento fuori posto, atteso: Divisa"],
  ],
  [
    "two wrong codes",
    /TD01|20100/g,
    "TD99",
    [
      'CedentePrestatore/Sede/CAP: valore "TD99" non ammesso',
      'DatiGenerali/DatiGeneraliDocumento/TipoDocumento: valore "TD99" non ammesso',
    ],
  ],
  ["a lost end", "</x:FatturaElettronica>", "", [expect.stringContaining("XML non leggibile")]],
])("finds the faults of a document with %s", async ([, text, replacement, messages], context) => {
  const installation = installationWithSchema(context);
  const { valid, issues } = await validateFatturaPaXsd(installation, invoice.replace(text, replacement));
  expect(issues).toEqual(messages.map((message) => ({ field: "xsd", severity: "error", message })));
  expect(valid).toBe(messages.length === 0);
  // The directory holds just what beforeEach put there: validation has cleaned up, and the blocked
  // name did not stop it.
  expect(readdirSync(resourcesDir)).toEqual(["fatturapa-xsd", "telvara-xsd"]);
});

it("loads no external entity", async (context) => {
  const installation = installationWithSchema(context);
  place("secret.txt", "segreto");
  // The entity points at a file that does exist, and the postcode is replaced by a reference to
  // it. Had it been loaded, its text could turn up in the message about the value.
  const entity = `<!DOCTYPE x [<!ENTITY e SYSTEM "file://${resourcesDir}/fatturapa-xsd/secret.txt">]>\n<x:Fattura`;
  const hostile = invoice.replace("<x:Fattura", entity).replace("20100", "&e;");
  const { valid, issues } = await validateFatturaPaXsd(installation, hostile);
  expect(valid).toBe(false);
  expect(JSON.stringify(issues)).not.toContain("segreto");
});

it("passes with a warning while no schema is installed", async () => {
  // The schema for signatures alone does not count as a schema for invoices, so the result is the
  // same as with an empty directory.
  place("xmldsig-core-schema.xsd");
  const validation = await validateFatturaPaXsd({ isPackaged: true, resourcesDir }, invoice);
  expect(validation).toMatchObject({ valid: true, issues: [{ field: "xsd.schema", severity: "warning" }] });
});

it("fails a document that could not be checked", async () => {
  // Well-formed XML that is no schema: one is found, but it cannot be used. Unlike the missing
  // schema this has to be an error, or an unchecked document would pass.
  place("schema.xsd", "<no/>");
  const { valid, issues } = await validateFatturaPaXsd({ isPackaged: true, resourcesDir }, invoice);
  expect(valid).toBe(false);
  expect(issues).toEqual([
    { field: "xsd", severity: "error", message: expect.stringMatching(/^Validazione XSD non completata: \S/) },
  ]);
});

// The ending is matched in either case, and the signature schema and other files are passed over.
// With two candidates, SCHEMA_VFPR12.XSD goes before altro.xsd.
it.each([
  [["SCHEMA_VFPR12.XSD", "altro.xsd"], "SCHEMA_VFPR12.XSD"],
  [["xmldsig-core-schema.xsd", "fattura.XSD", "readme.txt"], "fattura.XSD"],
])("chooses among %j", async (names, chosen) => {
  for (const name of names) place(name);
  expect(await findFatturaPaSchema({ isPackaged: true, resourcesDir })).toBe(
    join(resourcesDir, "fatturapa-xsd", chosen),
  );
  // The same directory is not searched when the program is not packaged.
  expect(await findFatturaPaSchema({ isPackaged: false, resourcesDir })).toBeUndefined();
});
