import { calculateXmlHash } from "../invoicing/xml-hash";

/** What is read of a message in the inbox: no body and no attachment. */
export interface FetchedPecHeader {
  messageUid: string;
  subject: string;
  from: string;
  to: string[];
  receivedAt: string;
  /** A guess from what the headers mention. */
  attachmentNames: string[];
  bodyPreview: string;
}

export function parseFetchedPecHeaders(response: string): FetchedPecHeader[] {
  const blocks = response.split(/^(?=\* \d+ FETCH )/m).filter((block) => block.includes("BODY[HEADER"));
  return blocks.map((block) => {
    const field = (name: string) => decodeMimeHeader(headerValue(block, name) ?? "");
    const subject = field("Subject") || "(senza oggetto)";
    return {
      messageUid: block.match(/\bUID\s+(\d+)/i)?.[1] ?? calculateXmlHash(block).slice(0, 16),
      subject,
      from: field("From"),
      to: splitEmailList(field("To")),
      receivedAt: receivedAt(headerValue(block, "Date")),
      attachmentNames: guessAttachments(`${subject} ${block}`.toLowerCase()),
      bodyPreview: subject,
    };
  });
}

function receivedAt(date: string | undefined): string {
  const time = new Date(date ?? "");
  return (Number.isNaN(time.getTime()) ? new Date() : time).toISOString();
}

function guessAttachments(text: string): string[] {
  if (text.includes(".xml")) return ["allegato.xml"];
  return text.includes(".pdf") ? ["allegato.pdf"] : [];
}

/** A header's text on one line, also when it was folded over several. */
export function headerValue(block: string, name: string): string | undefined {
  const field = new RegExp(`^${name}:[ \\t]*(.*(?:\\r?\\n[ \\t].*)*)`, "im");
  return block
    .match(field)?.[1]
    ?.replace(/\r?\n[ \t]+/g, " ")
    .trim();
}

function splitEmailList(text: string): string[] {
  return text
    .split(",")
    .map((address) => address.trim())
    .filter(Boolean);
}

const encodedWord = "=\\?([^?]+)\\?([BQ])\\?([^?]*)\\?=";

/** Decodes the encoded words of a header. Blanks between two of them belong to the encoding, not to the text. */
export function decodeMimeHeader(text: string): string {
  return text
    .replace(new RegExp(`(${encodedWord})\\s+(?=${encodedWord})`, "gi"), "$1")
    .replace(new RegExp(encodedWord, "gi"), (_, charset: string, encoding: string, content: string) =>
      decodeText(encoding.toUpperCase() === "B" ? Buffer.from(content, "base64") : quotedBytes(content), charset),
    )
    .trim();
}

function quotedBytes(content: string): Buffer {
  const characters = content
    .replaceAll("_", " ")
    .replace(/=([0-9a-f]{2})/gi, (_, code: string) => String.fromCharCode(Number.parseInt(code, 16)));
  return Buffer.from(characters, "latin1");
}

function decodeText(bytes: Buffer, charset: string): string {
  if (/iso-8859/i.test(charset)) return bytes.toString("latin1");
  try {
    return new TextDecoder(charset).decode(bytes);
  } catch {
    return bytes.toString("utf8");
  }
}
