import { splitList } from "../../../shared/text";
import { sha256 } from "../../sha256";

/** What is read of a message in the inbox: no body and no attachment. */
export interface FetchedPecHeader {
  messageUid: string;
  subject: string;
  from: string;
  to: string[];
  /** As the sender dates it. */
  receivedAt: string;
  /** When it reached the mailbox, by the server's clock. */
  arrivedAt: string;
  /** How the provider wrapped it: "posta-certificata", or "errore" for ordinary mail. */
  transport?: string;
  /** The id of the message whose fate it reports, on receipts of the provider. */
  answersTo?: string;
  /** Where the server names none, a guess from what the headers mention. */
  attachmentNames: string[];
  bodyPreview: string;
}

export function parseFetchedPecHeaders(response: string): FetchedPecHeader[] {
  const blocks = response.split(/^(?=\* \d+ FETCH )/m).filter((block) => block.includes("BODY[HEADER"));
  return blocks.map((block) => {
    const field = (name: string) => decodeMimeHeader(headerValue(block, name) ?? "");
    const subject = field("Subject") || "(senza oggetto)";
    const date = receivedAt(headerValue(block, "Date"));
    // What senders write ends with an empty line.
    const attributes = block.replace(/\{\d+\}\r?\n[\s\S]*?\r?\n\r?\n/, "");
    const arrival = new Date(attributes.match(/\bINTERNALDATE\s+"([^"]+)"/i)?.[1] ?? "");
    return {
      messageUid: attributes.match(/\bUID\s+(\d+)/i)?.[1] ?? sha256(block).slice(0, 16),
      subject,
      from: field("From"),
      to: splitList(field("To")),
      receivedAt: date,
      arrivedAt: Number.isNaN(arrival.getTime()) ? date : arrival.toISOString(),
      transport: headerValue(block, "X-Trasporto")?.toLowerCase(),
      answersTo: headerValue(block, "X-Riferimento-Message-ID"),
      attachmentNames: guessAttachments(`${subject} ${block}`.toLowerCase()),
      bodyPreview: subject,
    };
  });
}

/** What every certified message consists of, around the message itself. */
const envelopeParts = ["postacert.eml", "daticert.xml", "smime.p7s"];

/** By message, the files that its structure names, also those of a message within it. */
export function parseAttachmentNames(response: string): Map<string, string[]> {
  const blocks = response.split(/^(?=\* \d+ FETCH )/m);
  return new Map(
    blocks.flatMap((block): [string, string[]][] => {
      const uid = block.match(/\bUID\s+(\d+)/i)?.[1];
      const named = [...block.matchAll(/"(?:file)?name"\s+"([^"]+)"/gi)].map(([, name = ""]) => decodeMimeHeader(name));
      const names = [...new Set(named)].filter((name) => !envelopeParts.includes(name.toLowerCase()));
      return uid && names.length > 0 ? [[uid, names]] : [];
    }),
  );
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

const encodedWord = /=\?([^?]+)\?([BQ])\?([^?]*)\?=/gi;
const encodedWords = new RegExp(`${encodedWord.source}(?:\\s*${encodedWord.source})*`, "gi");

/** Decodes the encoded words of a header. Blanks between two of them belong to the encoding, not to the text. */
export function decodeMimeHeader(text: string): string {
  return text.replace(encodedWords, (words) => decodeWords(words)).trim();
}

/** Words of one charset are read together: some programs cut letters of several bytes between two words. */
function decodeWords(words: string): string {
  const parts: { charset: string; bytes: Buffer }[] = [];
  for (const [, charset = "", encoding, content = ""] of words.matchAll(encodedWord)) {
    const bytes = encoding?.toUpperCase() === "B" ? Buffer.from(content, "base64") : quotedBytes(content);
    const previous = parts.at(-1);
    if (previous?.charset === charset) previous.bytes = Buffer.concat([previous.bytes, bytes]);
    else parts.push({ charset, bytes });
  }
  return parts.map(({ charset, bytes }) => decodeText(bytes, charset)).join("");
}

function quotedBytes(content: string): Buffer {
  const characters = content
    .replaceAll("_", " ")
    .replace(/=([0-9a-f]{2})/gi, (_, code: string) => String.fromCharCode(Number.parseInt(code, 16)));
  return Buffer.from(characters, "latin1");
}

export function decodeText(bytes: Buffer, charset: string): string {
  if (/iso-8859/i.test(charset)) return bytes.toString("latin1");
  try {
    // Without `stream` Node takes windows-1252 for ISO-8859-1, which has no euro sign.
    return new TextDecoder(charset).decode(bytes, { stream: true });
  } catch {
    return bytes.toString("utf8");
  }
}
