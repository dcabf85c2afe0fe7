/*
 * Checks the way from a given text to the XML of an invoice. invoiceXml takes plain XML, base64 or
 * a signed envelope and must give back the same document each time, or fail quickly with a message
 * that tells what is wrong. decodeXml turns bytes into text by the encoding that the document
 * declares.
 */
import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { decodeXml, invoiceXml } from "../../../main/services/invoicing/signed-file";

const file = (name: string) => readFileSync(`tests/fixtures/fatturapa/${name}`);
const plain = file("sconti.xml").toString();
const signed = file("sconti.xml.p7m");

test("the invoice is taken out of its signature, however the envelope is written", () => {
  const base64 = signed.toString("base64");
  // Breaks the base64 after every 64 characters, as text envelopes do, so line ends have to be
  // tolerated.
  const lines = base64.replace(/.{64}/g, "$&\r\n");
  const cases: [string, string][] = [
    ["XML", plain],
    ["an XML file", file("sconti.xml").toString("base64")],
    ["a signed file", base64],
    ["with open lengths, in pieces", file("sconti-ber.xml.p7m").toString("base64")],
    ["as text", `-----BEGIN PKCS7-----\n${lines}\n-----END PKCS7-----\n`],
    ["a file that holds such a text", Buffer.from(lines).toString("base64")],
  ];
  for (const [name, given] of cases) expect(invoiceXml(given), name).toBe(plain);
});

test("what holds no invoice says so at once", () => {
  const onlySigned =
    "MIHKBgkqhkiG9w0BBwKggbwwgbkCAQExDTALBglghkgBZQMEAgEwCwYJKoZIhvcNAQcBMYGXMIGUAgEBMCwwFDESMBAGA1UEAwwJRm9ybml0b3JlAhQM3psStRRYZU2dGw/Y869dkeoEjTALBglghkgBZQMEAgEwCgYIKoZIzj0EAwIESDBGAiEA8t5NtDnY6ZFti3I+/ot6quA+ruiTisMP7fd9X+STytoCIQCc4NZJW0qa9FJUm7cp9+3V6HR6D+TpmabNdYN0LA0z0A==";
  // The real start of a signed file, then one pair of bytes a million times over: a reader that
  // goes one call deeper for each level could run out of stack here.
  const nested = Buffer.concat([signed.subarray(0, 56), Buffer.alloc(2_000_000, "3080", "hex")]);
  const inPieces = file("sconti-ber.xml.p7m").subarray(0, 52);
  // Four and a half million tiny pieces. At about 9 MB the file is still read and found damaged,
  // while the 12 MB one below is refused for its size.
  const smallest = Buffer.concat([inPieces, Buffer.alloc(9_000_000, "0400", "hex"), Buffer.alloc(12)]);
  const cases: [string | Uint8Array, string][] = [
    ["Gentile cliente,", "non e un documento XML, ne un file firmato"],
    [Buffer.from("%PDF-1.7"), "non e un documento XML, ne un file firmato"],
    [signed.subarray(0, 3000), "danneggiato o incompleto"],
    [file("sconti-ber.xml.p7m").subarray(0, 4000), "danneggiato o incompleto"],
    [Buffer.alloc(3_000_000, "3080", "hex"), "danneggiato o incompleto"],
    [nested, "danneggiato o incompleto"],
    [smallest, "danneggiato o incompleto"],
    [Buffer.alloc(3_000_000, "0", "latin1"), "danneggiato o incompleto"],
    [onlySigned, "contiene solo la firma"],
    [Buffer.alloc(12_000_000), "File troppo grande"],
  ];
  // The limit covers all cases together; work that grows with the square of the input would exceed
  // it.
  const start = performance.now();
  for (const [given, message] of cases) {
    const text = typeof given === "string" ? given : Buffer.from(given).toString("base64");
    expect(() => invoiceXml(text), message).toThrow(message);
  }
  expect(performance.now() - start).toBeLessThan(10_000);
});

test("a file is read in the encoding that it declares", () => {
  // The "à" is one byte in latin1 and two in UTF-8, so a wrong choice of encoding shows in the
  // text. An unknown name falls back to UTF-8.
  const cases: [string, BufferEncoding][] = [
    [`<?xml version="1.0" encoding="UTF-8"?><a>Società</a>`, "utf8"],
    [`<?xml version='1.0' encoding='windows-1252' ?><a>Società</a>`, "latin1"],
    [`<?xml version="1.0" encoding="unheard-of"?><a>Società</a>`, "utf8"],
    ["\uFEFF<a>Società</a>", "utf8"],
  ];
  for (const [text, encoding] of cases) {
    // The byte order mark is dropped; the rest must come back unchanged.
    expect(decodeXml(Buffer.from(text, encoding))).toBe(text.replace("\uFEFF", ""));
  }
});
