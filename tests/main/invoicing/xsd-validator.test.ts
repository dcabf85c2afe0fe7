import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { findFatturaPaSchema, validateFatturaPaXsd } from "../../../main/services/invoicing/xsd-validator";
import { installationWithSchema } from "../../support/official-schema";

const invoice = `<?xml version="1.0" encoding="UTF-8"?>
<x:FatturaElettronica versione="FPR12" xmlns:x="http://ivaservizi.agenziaentrate.gov.it/docs/xsd/fatture/v1.2">
  <FatturaElettronicaHeader>
    <DatiTrasmissione>
      <IdTrasmittente><IdPaese>IT</IdPaese><IdCodice>01234567897</IdCodice></IdTrasmittente>
      <ProgressivoInvio>1</ProgressivoInvio>
      <FormatoTrasmissione>FPR12</FormatoTrasmissione>
      <CodiceDestinatario>0000000</CodiceDestinatario>
    </DatiTrasmissione>
    <CedentePrestatore>
      <DatiAnagrafici>
        <IdFiscaleIVA><IdPaese>IT</IdPaese><IdCodice>01234567897</IdCodice></IdFiscaleIVA>
        <Anagrafica><Denominazione>Caffè Rossi</Denominazione></Anagrafica>
        <RegimeFiscale>RF01</RegimeFiscale>
      </DatiAnagrafici>
      <Sede><Indirizzo>Via Roma</Indirizzo><CAP>20100</CAP><Comune>Milano</Comune><Nazione>IT</Nazione></Sede>
    </CedentePrestatore>
    <CessionarioCommittente>
      <DatiAnagrafici>
        <CodiceFiscale>RSSMRA80A01F205X</CodiceFiscale>
        <Anagrafica><Nome>Mario</Nome><Cognome>Rossi</Cognome></Anagrafica>
      </DatiAnagrafici>
      <Sede><Indirizzo>Via Po</Indirizzo><CAP>10100</CAP><Comune>Torino</Comune><Nazione>IT</Nazione></Sede>
    </CessionarioCommittente>
  </FatturaElettronicaHeader>
  <FatturaElettronicaBody>
    <DatiGenerali>
      <DatiGeneraliDocumento>
        <TipoDocumento>TD01</TipoDocumento><Divisa>EUR</Divisa><Data>2026-01-05</Data><Numero>12</Numero>
      </DatiGeneraliDocumento>
    </DatiGenerali>
    <DatiBeniServizi>
      <DettaglioLinee>
        <NumeroLinea>1</NumeroLinea><Descrizione>Servizio</Descrizione>
        <PrezzoUnitario>100.00</PrezzoUnitario><PrezzoTotale>100.00</PrezzoTotale><AliquotaIVA>22.00</AliquotaIVA>
      </DettaglioLinee>
      <DatiRiepilogo>
        <AliquotaIVA>22.00</AliquotaIVA><ImponibileImporto>100.00</ImponibileImporto><Imposta>22.00</Imposta>
      </DatiRiepilogo>
    </DatiBeniServizi>
  </FatturaElettronicaBody>
</x:FatturaElettronica>`;

let resourcesDir: string;
beforeEach(() => {
  resourcesDir = mkdtempSync(join(tmpdir(), "telvara-resources-"));
  mkdirSync(join(resourcesDir, "fatturapa-xsd"));
  vi.stubEnv("TMPDIR", resourcesDir);
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(resourcesDir, { recursive: true });
});

const place = (name: string, content = "") => writeFileSync(join(resourcesDir, "fatturapa-xsd", name), content);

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
  expect(readdirSync(join(resourcesDir, "telvara-xsd"))).toEqual([]);
});

it("loads no external entity", async (context) => {
  const installation = installationWithSchema(context);
  place("secret.txt", "segreto");
  const entity = `<!DOCTYPE x [<!ENTITY e SYSTEM "file://${resourcesDir}/fatturapa-xsd/secret.txt">]>\n<x:Fattura`;
  const hostile = invoice.replace("<x:Fattura", entity).replace("20100", "&e;");
  const { valid, issues } = await validateFatturaPaXsd(installation, hostile);
  expect(valid).toBe(false);
  expect(JSON.stringify(issues)).not.toContain("segreto");
});

it("passes with a warning while no schema is installed", async () => {
  place("xmldsig-core-schema.xsd");
  const validation = await validateFatturaPaXsd({ isPackaged: true, resourcesDir }, invoice);
  expect(validation).toMatchObject({ valid: true, issues: [{ field: "xsd.schema", severity: "warning" }] });
});

it("fails a document that could not be checked", async () => {
  place("schema.xsd", "<no/>");
  const { valid, issues } = await validateFatturaPaXsd({ isPackaged: true, resourcesDir }, invoice);
  expect(valid).toBe(false);
  expect(issues).toEqual([
    { field: "xsd", severity: "error", message: expect.stringMatching(/^Validazione XSD non completata: \S/) },
  ]);
});

it.each([
  [["SCHEMA_VFPR12.XSD", "altro.xsd"], "SCHEMA_VFPR12.XSD"],
  [["xmldsig-core-schema.xsd", "fattura.XSD", "readme.txt"], "fattura.XSD"],
])("chooses among %j", async (names, chosen) => {
  for (const name of names) place(name);
  expect(await findFatturaPaSchema({ isPackaged: true, resourcesDir })).toBe(
    join(resourcesDir, "fatturapa-xsd", chosen),
  );
  expect(await findFatturaPaSchema({ isPackaged: false, resourcesDir })).toBeUndefined();
});
