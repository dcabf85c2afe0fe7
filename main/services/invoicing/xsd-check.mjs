// Checks a FatturaPA document against its schema: `node xsd-check.mjs DOCUMENT SCHEMA`. One line for each finding, led by
// "Error:" or "Warning:". A program of its own, so that a hostile document can't hold up the application; in plain
// JavaScript, so that it runs as it stands.
import { existsSync, readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { XmlBufferInputProvider, XmlDocument, XmlLibError, XsdValidator, xmlRegisterInputProvider } from "libxml2-wasm";

const signatureSchema = "xmldsig-core-schema.xsd";
const anySignature = `<schema xmlns="http://www.w3.org/2001/XMLSchema" targetNamespace="http://www.w3.org/2000/09/xmldsig#">
  <element name="Signature"/>
</schema>`;

/** What the validator says, in the words of its users. */
const wordings = /** @type {const} */ ([
  [/The attribute '(.+)' is required but missing/, "manca l'attributo $1"],
  [/This element is not expected\. Expected is (?:one of )?\( (.+) \)/, "elemento fuori posto, atteso: $1"],
  [/This element is not expected/, "elemento non previsto"],
  [/Missing child element\(s\)\. Expected is (?:one of )?\( (.+) \)/, "manca l'elemento $1"],
  [/length of '(\d+)'; this \w+ .* of '(\d+)'/, "lunghezza $1, ammessa $2"],
  [/'(.*)' is (?:not (?:accepted|an element|a valid value)|less|greater)/, 'valore "$1" non ammesso'],
  [/No matching global declaration available/, "il documento non contiene una fattura elettronica"],
]);

const [documentPath = "", schemaPath = ""] = process.argv.slice(2);
try {
  const schema = loadSchema(schemaPath);
  for (const finding of check(readFileSync(documentPath), schema)) process.stdout.write(`${finding}\n`);
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exitCode = 1;
}

/** @param {string} path */
function loadSchema(path) {
  // The one file that the validator may load, wherever the schema says that it lies.
  const beside = join(dirname(path), signatureSchema);
  const content = existsSync(beside) ? readFileSync(beside) : Buffer.from(anySignature);
  const provider = new XmlBufferInputProvider({ [signatureSchema]: content });
  xmlRegisterInputProvider({
    match: (name) => name.endsWith(signatureSchema),
    open: () => provider.open(signatureSchema),
    read: (file, buffer) => provider.read(file, buffer),
    close: (file) => provider.close(file),
  });
  return XsdValidator.fromDoc(XmlDocument.fromBuffer(readFileSync(path)));
}

/**
 * @param {Buffer} document
 * @param {XsdValidator} schema
 */
function check(document, schema) {
  try {
    schema.validate(XmlDocument.fromBuffer(document));
    return [];
  } catch (error) {
    if (!(error instanceof XmlLibError)) throw error;
    return error.details.map(describe);
  }
}

/** @param {import("libxml2-wasm").ErrorDetail} detail */
function describe({ level, message, line, xpath }) {
  const plain = message
    .replace(/^Element '[^']+': (?:\[.+?\] )?(?:The value (?='))?/, "")
    .replace(/\s+/g, " ")
    .trim();
  const [pattern, wording] = wordings.find(([known]) => known.test(plain)) ?? [];
  const said = pattern && wording ? plain.match(pattern)?.[0].replace(pattern, wording) : plain;
  const place = xpath
    ? xpath.replace(/^\/[^/]+(?:\/FatturaElettronica(?:Header|Body)(?=\/))?\/?/, "")
    : `riga ${line}, XML non leggibile`;
  return `${level === 1 ? "Warning" : "Error"}: ${place && `${place}: `}${said}`.slice(0, 500);
}
