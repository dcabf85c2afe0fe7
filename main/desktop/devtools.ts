import type { Readable, Writable } from "node:stream";
import type { ProtocolMapping } from "devtools-protocol/types/protocol-mapping";

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;

interface Reply {
  id: number;
  result?: unknown;
  error?: { message: string };
}

interface Event {
  method: string;
  params: never;
  sessionId?: string;
}

interface Pending {
  resolve(result: unknown): void;
  reject(error: Error): void;
}

type Listener = (params: never, sessionId: string | undefined) => void;

/** Speaks the browser's DevTools protocol over a pair of pipes. A session is one page or window of the browser. */
export class DevTools {
  private readonly pending = new Map<number, Pending>();
  private readonly listeners = new Map<string, Listener>();
  private lastId = 0;

  constructor(
    private readonly output: Writable,
    input: Readable,
  ) {
    // The browser may go away at any moment; what still waits for it is answered when its pipe closes.
    output.on("error", () => {});
    input.on("error", () => {});
    input.on(
      "data",
      splitAtZero((message) => this.receive(JSON.parse(message))),
    );
    input.on("close", () => {
      for (const { reject } of this.pending.values()) reject(new Error("La finestra e stata chiusa."));
      this.pending.clear();
    });
  }

  send<Method extends keyof Commands>(
    method: Method,
    params?: Commands[Method]["paramsType"][0],
    sessionId?: string,
  ): Promise<Commands[Method]["returnType"]> {
    const id = ++this.lastId;
    return new Promise((resolve, reject) => {
      this.pending.set(id, { resolve, reject });
      this.output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    });
  }

  /** Sends what needs no answer: the page that it is about may have gone in the meantime. */
  tell<Method extends keyof Commands>(
    method: Method,
    params?: Commands[Method]["paramsType"][0],
    sessionId?: string,
  ): void {
    this.send(method, params, sessionId).catch(() => {});
  }

  on<Name extends keyof Events>(name: Name, listener: (params: Events[Name][0], sessionId?: string) => void): void {
    this.listeners.set(name, listener);
  }

  private receive(message: Reply | Event): void {
    if (!("id" in message)) {
      this.listeners.get(message.method)?.(message.params, message.sessionId);
      return;
    }
    const request = this.pending.get(message.id);
    this.pending.delete(message.id);
    if (message.error) request?.reject(new Error(message.error.message));
    else request?.resolve(message.result);
  }
}

/** Messages end with a zero byte. Chunks are joined once: adding them up as texts takes seconds for a large message. */
function splitAtZero(receive: (message: string) => void): (chunk: Buffer) => void {
  let chunks: Buffer[] = [];
  return (chunk) => {
    let start = 0;
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      chunks.push(chunk.subarray(start, end));
      const message = Buffer.concat(chunks).toString("utf8");
      chunks = [];
      start = end + 1;
      receive(message);
    }
    chunks.push(chunk.subarray(start));
  };
}
