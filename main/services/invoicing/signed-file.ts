import { largestInvoiceFile } from "../../../shared/invoices";

// Suppliers sign their invoices: the XML then stands inside a CMS envelope (RFC 5652), in binary or as base64. Who signed
// it is not judged here.

/** As base64 a file is a third longer. */
const longestText = largestInvoiceFile * 1.4;

const signedAgainAtMost = 5;

/** The XML that was pasted, or that a file holds whose bytes came as base64. */
export function invoiceXml(given: string): string {
  if (given.length > longestText) throw new Error("File troppo grande: lo SDI accetta fatture fino a 5 MB.");
  const text = given.trim();
  if (text.startsWith("<")) return given;
  let bytes = decodedBase64(text);
  for (let times = 0; bytes && times < signedAgainAtMost; times++) {
    if (bytes[0] === sequence) bytes = new Envelope(bytes).content();
    const inner = decodeXml(bytes);
    if (inner.trimStart().startsWith("<")) return inner;
    if (bytes[0] !== sequence) bytes = decodedBase64(inner);
  }
  throw new Error(
    "XML FatturaPA non leggibile: non e un documento XML, ne un file firmato (.p7m) che ne contiene uno.",
  );
}

function decodedBase64(text: string): Uint8Array | undefined {
  const content = text.replace(/-----(?:BEGIN|END) [A-Z0-9 ]+-----/g, "").replace(/\s+/g, "");
  return /^[A-Za-z0-9+/]+={0,2}$/.test(content) ? Buffer.from(content, "base64") : undefined;
}

/** The text of an XML file in the encoding that it declares: not every program writes UTF-8. */
export function decodeXml(bytes: Uint8Array): string {
  const head = new TextDecoder("latin1").decode(bytes.subarray(0, 200));
  const [, declared = "utf-8"] = /<\?xml[^>]*\sencoding=["']([\w.:-]+)["']/.exec(head) ?? [];
  try {
    return new TextDecoder(declared).decode(bytes);
  } catch {
    return new TextDecoder().decode(bytes);
  }
}

// The envelope

const sequence = 0x30;
const octets = 0x04;
const cutOctets = 0x24;
const signedData = "2a864886f70d010702";

/** A value of the envelope: its tag, and where its content begins and ends. */
interface Value {
  tag: number;
  start: number;
  end: number;
  /** Where the value after it begins. */
  next: number;
}

class BrokenEnvelope extends Error {
  override message =
    "XML FatturaPA non leggibile: il file firmato (.p7m) e danneggiato o incompleto. Scaricalo di nuovo.";
}

const deepest = 20;

/** A large invoice in small pieces has some hundred thousand; more would keep the application busy for long. */
const mostValues = 1_000_000;

class Envelope {
  private valuesRead = 0;

  constructor(private readonly bytes: Uint8Array) {}

  content(): Uint8Array {
    const { bytes } = this;
    const [type, wrapped] = this.partsOf(this.valueAt(0, bytes.length));
    if (!type || !wrapped || Buffer.from(bytes.subarray(type.start, type.end)).toString("hex") !== signedData) {
      throw new BrokenEnvelope();
    }
    const [signed] = this.partsOf(wrapped);
    const envelope = signed && this.partsOf(signed).find(({ tag }) => tag === sequence);
    if (!envelope) throw new BrokenEnvelope();
    const [, content] = this.partsOf(envelope);
    if (!content) {
      throw new Error(
        "XML FatturaPA assente: il file .p7m contiene solo la firma. Importa quello che contiene anche la fattura.",
      );
    }
    return Buffer.concat(this.partsOf(content).flatMap((part) => this.piecesOf(part)));
  }

  /** A long content may be cut into pieces. */
  private piecesOf(value: Value, depth = 0): Uint8Array[] {
    if (value.tag === octets) return [this.bytes.subarray(value.start, value.end)];
    if (value.tag !== cutOctets || depth > deepest) throw new BrokenEnvelope();
    return this.partsOf(value).flatMap((part) => this.piecesOf(part, depth + 1));
  }

  private partsOf({ start, end }: Value): Value[] {
    const parts: Value[] = [];
    for (let place = start; place < end; place = parts.at(-1)!.next) parts.push(this.valueAt(place, end));
    return parts;
  }

  private valueAt(place: number, limit: number, depth = 0): Value {
    const { bytes } = this;
    const [tag, size] = [bytes[place], bytes[place + 1]];
    this.valuesRead += 1;
    if (tag === undefined || size === undefined || depth > deepest || this.valuesRead > mostValues) {
      throw new BrokenEnvelope();
    }
    const head = place + 2;
    if (size === 0x80) {
      // No length is given: two zeros end it.
      let end = head;
      while (bytes[end] !== 0 || bytes[end + 1] !== 0) end = this.valueAt(end, limit, depth + 1).next;
      return { tag, start: head, end, next: end + 2 };
    }
    const start = size < 0x80 ? head : head + (size & 0x7f);
    const length = size < 0x80 ? size : bytes.subarray(head, start).reduce((sum, byte) => sum * 256 + byte, 0);
    const end = start + length;
    if (end > limit) throw new BrokenEnvelope();
    return { tag, start, end, next: end };
  }
}
