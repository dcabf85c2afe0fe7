import { isUtf8 } from "node:buffer";
import { connect, isIP, type Socket } from "node:net";
import tls from "node:tls";
import { withoutSecrets } from "../../failures";
import { connectionFault, type MailServer, silence } from "./faults";
import { decodeText } from "./headers";

/** The name under which this application greets mail servers and signs messages. It is no host's name. */
export const localDomain = "desktop.telvara.local";

/** A connection that is encrypted from the first byte, to a host whose certificate holds for its name, or a plain one. */
function connectTo({ host, port, secure }: MailServer): Socket {
  return secure ? tls.connect({ host, port, servername: isIP(host) ? undefined : host }) : connect({ host, port });
}

interface AwaitedAnswer {
  isComplete: (text: string) => boolean;
  resolve: (text: string) => void;
  reject: (error: Error) => void;
  timer: NodeJS.Timeout;
}

/** Far more than the headers of the newest messages take. */
const longestAnswer = 4_000_000;

/** A conversation with a mail server, in which one answer is awaited at a time. */
export class MailConnection {
  private readonly socket: Socket;
  /** One character for each byte. */
  private received = "";
  private awaited?: AwaitedAnswer;
  private failure?: Error;

  constructor(private readonly server: MailServer) {
    const { protocol, host, port } = server;
    this.socket = connectTo(server);
    this.socket.setEncoding("latin1");
    this.socket.on("data", (text: string) => {
      this.received += text;
      // An SMTP reply ends with a line; putting a long one together for every piece of it takes seconds.
      if (protocol === "imap" || text.endsWith("\n")) this.settle();
      if (this.received.length > longestAnswer) this.fail("risposta del server troppo lunga");
    });
    this.socket.on("error", (error) => this.fail(connectionFault(error, server)));
    this.socket.on("close", () => this.fail(`Server di posta ${host}:${port}: il server ha chiuso la connessione.`));
  }

  send(line: string): void {
    this.socket.write(`${line}\r\n`);
  }

  /** All that arrives from the last answer until this one is complete. */
  answer(isComplete: (text: string) => boolean, timeoutMs: number, timeoutMessage: string): Promise<string> {
    if (this.awaited) throw new Error(`Comando ${this.server.protocol.toUpperCase()} gia in corso.`);
    return new Promise((resolve, reject) => {
      const timer = setTimeout(() => this.fail(`${timeoutMessage} ${silence(this.server)}`), timeoutMs);
      this.awaited = { isComplete, resolve, reject, timer };
      this.settle();
    });
  }

  /** Takes leave without waiting for the server's answer. */
  close(farewell: string): void {
    this.send(farewell);
    this.socket.destroySoon();
  }

  destroy(): void {
    this.socket.destroy();
  }

  /** Nothing more will come. The first reason counts: the end of the connection follows from it. */
  private fail(reason: string): void {
    this.failure ??= new Error(reason);
    this.settle();
    this.socket.destroy();
  }

  private settle(): void {
    const { awaited, received, failure } = this;
    if (!awaited) return;
    const complete = awaited.isComplete(received);
    if (!complete && !failure) return;
    clearTimeout(awaited.timer);
    this.awaited = undefined;
    this.received = "";
    if (complete) awaited.resolve(readBytes(received));
    else awaited.reject(failure!);
  }
}

/** Letters beyond ASCII are UTF-8; some programs send headers in the older encoding as they are. */
function readBytes(received: string): string {
  return received.replace(/[\x80-\xff]+/g, (letters) => {
    const bytes = Buffer.from(letters, "latin1");
    return decodeText(bytes, isUtf8(bytes) ? "utf-8" : "windows-1252");
  });
}

/** What stands before a server's own words when it does not know the user. */
export const refusedLogin = "Il server di posta non accetta utente o password della casella. ";

/** The start of an answer on one line, for a message to the user. A server may repeat the secrets that it was sent. */
export function excerpt(answer: string, length: number, ...secrets: string[]): string {
  return withoutSecrets(answer, ...secrets)
    .slice(0, length)
    .replace(/\s+/g, " ");
}
