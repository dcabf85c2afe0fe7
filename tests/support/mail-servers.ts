import type { AddressInfo } from "node:net";
import tls from "node:tls";
import { afterEach, beforeEach, vi } from "vitest";
import { makeCertificate } from "./certificate";

const certificate = makeCertificate();

/** What another process has to trust to reach these servers. */
export const mailCertificate = certificate.cert;

/** What closes the servers of the running test. */
const running: (() => Promise<void>)[] = [];

/**
 * For tests that start the servers below: every TLS connection trusts them, as it would a certificate of the system, and
 * each test closes its own.
 */
export function useMailServers(): void {
  beforeEach(trustMailServers);
  afterEach(async () => {
    vi.restoreAllMocks();
    await Promise.all(running.splice(0).map((close) => close()));
  });
}

function trustMailServers(): void {
  const connect = tls.connect as (options: tls.ConnectionOptions) => tls.TLSSocket;
  vi.spyOn(tls, "connect").mockImplementation(((options: tls.ConnectionOptions) =>
    connect({ ...options, ca: certificate.cert })) as typeof tls.connect);
}

interface MailServer {
  port: number;
  /** The lines that clients sent. */
  lines: string[];
}

/** What the server says to a line; `null` when it hangs up. */
type Answer = (line: string) => string | undefined | null;

/** A server that speaks in lines over TLS. What it says arrives in small pieces, as it may on a real network. */
async function serveLines(
  greeting: string,
  encoding: BufferEncoding,
  startConversation: () => Answer,
): Promise<MailServer> {
  const lines: string[] = [];
  const sockets = new Set<tls.TLSSocket>();
  const server = tls.createServer({ ...certificate }, (socket) => {
    const answer = startConversation();
    const say = (text: string) => {
      const pieces = text.length < 100_000 ? text.match(/.{1,50}/gs) : [text];
      for (const piece of pieces ?? []) socket.write(piece, encoding);
    };
    sockets.add(socket);
    let received = "";
    socket.on("error", () => {});
    socket.on("data", (data) => {
      received += data;
      for (let end = received.indexOf("\r\n"); end >= 0; end = received.indexOf("\r\n")) {
        const line = received.slice(0, end);
        received = received.slice(end + 2);
        lines.push(line);
        const answered = answer(line);
        if (answered === null) socket.end();
        else say(answered ?? "");
      }
    });
    say(greeting);
  });
  server.on("tlsClientError", () => {});
  await new Promise<void>((resolve) => server.listen(0, "localhost", resolve));
  const { port } = server.address() as AddressInfo;
  running.push(async () => {
    for (const socket of sockets) socket.destroy();
    await new Promise((resolve) => server.close(resolve));
  });
  return { port, lines };
}

const decode = (text: string) => Buffer.from(text, "base64").toString();

interface SmtpOptions {
  username: string;
  password: string;
  greeting?: string;
  /** What the server says to a command, named by its first word, in place of serving it. */
  refusals?: Record<string, string | null>;
}

/** An SMTP server with the one user; `messages` are those that it accepted. */
export async function startSmtpServer(options: SmtpOptions): Promise<MailServer & { messages: string[] }> {
  const messages: string[] = [];
  const server = await serveLines(options.greeting ?? "220-Benvenuto\r\n220 posta pronta\r\n", "utf8", () => {
    let message: string[] | undefined;
    const credentials: string[] = [];
    let awaitsCredentials = false;
    return (line) => {
      if (message) {
        if (line !== ".") {
          message.push(line);
          return undefined;
        }
        messages.push(message.join("\r\n"));
        message = undefined;
        const refusal = options.refusals?.["."];
        return refusal === undefined ? "250 2.0.0 accettato\r\n" : refusal;
      }
      if (awaitsCredentials) {
        credentials.push(decode(line));
        if (credentials.length === 1) return `334 ${Buffer.from("Password:").toString("base64")}\r\n`;
        awaitsCredentials = false;
        const known = credentials[0] === options.username && credentials[1] === options.password;
        return known ? "235 2.7.0 riconosciuto\r\n" : "535 5.7.8 credenziali\r\n errate\r\n";
      }
      const [command = ""] = line.split(" ");
      const refusal = options.refusals?.[command];
      if (refusal !== undefined) return refusal;
      if (command === "EHLO") return "250-posta\r\n250-AUTH LOGIN\r\n250 SIZE 1000000\r\n";
      if (command === "AUTH") {
        awaitsCredentials = true;
        return `334 ${Buffer.from("Username:").toString("base64")}\r\n`;
      }
      if (credentials.length < 2) return "530 5.7.0 accesso richiesto\r\n";
      if (command === "DATA") {
        message = [];
        return "354 avanti\r\n";
      }
      return command === "QUIT" ? "221 2.0.0 ciao\r\n" : "250 2.1.0 ok\r\n";
    };
  });
  return Object.assign(server, { messages });
}

interface ImapOptions {
  username: string;
  password: string;
  greeting?: string;
  /**
   * The headers of each message; its UID is ten times its position. Its files are named in a line "Files:", and when it
   * reached the server in a line "Arrived:" where that isn't its date.
   */
  messages: string[];
  encoding?: BufferEncoding;
}

/** A certified message as servers describe it: the message with its files lies within the envelope. */
function certifiedStructure(names: string[]): string {
  const part = (type: string, name: string) => `("APPLICATION" "${type}" ("NAME" "${name}") NIL NIL "BASE64" 900)`;
  const text = '("TEXT" "PLAIN" ("CHARSET" "utf-8") NIL NIL "7BIT" 90 2)';
  const message = `(${[text, ...names.map((name) => part("XML", name))].join("")} "MIXED")`;
  const envelope = '("Mon, 05 Jan 2026 10:00:00 +0100" "Ricevuta" NIL NIL NIL NIL NIL NIL NIL NIL)';
  const inner = `("MESSAGE" "RFC822" ("NAME" "postacert.eml") NIL NIL "7BIT" 2000 ${envelope} ${message} 40)`;
  return `(${part("XML", "daticert.xml")}${inner} "MIXED")`;
}

function arrival(message: string): Date {
  const [, date = ""] = message.match(/^Arrived: (.*)$/m) ?? message.match(/^Date: (.*)$/m) ?? [];
  const time = new Date(date);
  return Number.isNaN(time.getTime()) ? new Date() : time;
}

/** An IMAP server with the inbox of one user. It repeats a login that it refuses. */
export function startImapServer(options: ImapOptions): Promise<MailServer> {
  const { username, password, greeting = "* OK posta pronta\r\n", messages, encoding = "utf8" } = options;
  return serveLines(greeting, encoding, () => {
    let signedIn = false;
    return (line) => {
      const [, tag, command = ""] = line.match(/^(\S+) (.*)$/) ?? [];
      const login = command.match(/^LOGIN "((?:\\.|[^"\\])*)" "((?:\\.|[^"\\])*)"$/);
      if (login) {
        const [user, secret] = login.slice(1).map((text) => text.replace(/\\(.)/g, "$1"));
        signedIn = user === username && secret === password;
        return signedIn ? `${tag} OK fatto\r\n` : `${tag} NO [AUTHENTICATIONFAILED]  ${command}\r\n`;
      }
      if (!signedIn) return `${tag} BAD accesso richiesto\r\n`;
      if (command === "SELECT INBOX") return `* ${messages.length} EXISTS\r\n${tag} OK [READ-WRITE] fatto\r\n`;
      if (command === "UID SEARCH ALL") {
        const ids = messages.map((_, index) => ` ${(index + 1) * 10}`).join("");
        return `* SEARCH${ids}\r\n${tag} OK 7 trovati\r\n`;
      }
      const since = command.match(/^UID SEARCH SINCE (\d{1,2}-[A-Z][a-z]{2}-\d{4})$/)?.[1];
      if (since) {
        const ids = messages.flatMap((message, index) =>
          arrival(message).getTime() >= Date.parse(`${since} UTC`) ? ` ${(index + 1) * 10}` : [],
        );
        return `* SEARCH${ids.join("")}\r\n${tag} OK fatto\r\n`;
      }
      const structures = command.match(/^UID FETCH ([\d,]+) \(UID BODYSTRUCTURE\)$/);
      if (structures) {
        const found = structures[1]!.split(",").map((uid) => {
          const names = messages[Number(uid) / 10 - 1]!.match(/^Files: (.*)$/m)?.[1]?.split(", ") ?? [];
          return `* ${Number(uid) / 10} FETCH (UID ${uid} BODYSTRUCTURE ${certifiedStructure(names)})\r\n`;
        });
        return `${found.join("")}${tag} OK fatto\r\n`;
      }
      const fields = command.match(
        /^UID FETCH ([\d,]+) \(UID INTERNALDATE BODY\.PEEK(\[HEADER\.FIELDS \([A-Z -]+\)\])\)$/,
      );
      if (!fields) return `${tag} BAD sconosciuto\r\n`;
      const found = fields[1]!.split(",").map((uid) => {
        const position = Number(uid) / 10;
        const message = messages[position - 1]!;
        const headers = `${message.replace(/\r\n(?:Files|Arrived):.*/g, "")}\r\n\r\n`;
        const size = Buffer.byteLength(headers, encoding);
        const arrived = arrival(message)
          .toUTCString()
          .replace(/^\w+, (\d+) (\w+) (\d+) (.*) GMT$/, "$1-$2-$3 $4 +0000");
        return `* ${position} FETCH (UID ${uid} BODY${fields[2]} {${size}}\r\n${headers} INTERNALDATE "${arrived}")\r\n`;
      });
      return `${found.join("")}${tag} OK fatto\r\n`;
    };
  });
}
