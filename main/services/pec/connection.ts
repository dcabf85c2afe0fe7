import { isIP } from "node:net";
import tls from "node:tls";
import { failureReason } from "../common/failures";

/** The name under which this application greets mail servers and signs messages. It is no host's name. */
export const localDomain = "desktop.telvara.local";

/** An encrypted connection to a host whose certificate holds for its name. */
export function connectSecurely(host: string, port: number): tls.TLSSocket {
  return tls.connect({ host, port, servername: isIP(host) ? undefined : host });
}

interface AwaitedAnswer {
  isComplete: (text: string) => boolean;
  resolve: (text: string) => void;
  reject: (error: Error) => void;
  timer: NodeJS.Timeout;
}

/** A conversation with a mail server, in which one answer is awaited at a time. */
export class MailConnection {
  private readonly socket: tls.TLSSocket;
  private received = "";
  private awaited?: AwaitedAnswer;
  private failure?: Error;

  constructor(
    private readonly protocol: "SMTP" | "IMAP",
    host: string,
    port: number,
  ) {
    this.socket = connectSecurely(host, port);
    this.socket.setEncoding("utf8");
    this.socket.on("data", (text: string) => {
      this.received += text;
      this.settle();
    });
    this.socket.on("error", (error) => {
      this.failure = new Error(failureReason(error));
      this.settle();
    });
  }

  send(line: string): void {
    this.socket.write(`${line}\r\n`);
  }

  /** All that arrives from the last answer until this one is complete. */
  answer(isComplete: (text: string) => boolean, timeoutMs: number, timeoutMessage: string): Promise<string> {
    if (this.awaited) throw new Error(`Comando ${this.protocol} gia in corso.`);
    return new Promise((resolve, reject) => {
      const timer = setTimeout(() => {
        this.failure = new Error(timeoutMessage);
        this.settle();
      }, timeoutMs);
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

  private settle(): void {
    const { awaited, received, failure } = this;
    if (!awaited || !(failure || awaited.isComplete(received))) return;
    clearTimeout(awaited.timer);
    this.awaited = undefined;
    this.received = "";
    if (failure) awaited.reject(failure);
    else awaited.resolve(received);
  }
}

/** The start of an answer on one line, for a message to the user. */
export function excerpt(answer: string, length: number): string {
  return answer.slice(0, length).replace(/\s+/g, " ");
}
