import { once } from "node:events";
import { Worker } from "node:worker_threads";
import type { Snapshot } from "../../shared/contracts";
import { documentChange } from "./archive-text";
import type { ArchiveLocation, ArchiveMessage } from "./archive-thread";
import threadCode from "./archive-thread?thread";

/**
 * Writes the archive's file from a thread of its own. The thread remembers the text of every record, so that a write
 * costs the main thread no more than what has changed since the one before.
 */
export class ArchiveWriter {
  private thread?: Worker;
  /** The document whose text the thread has. */
  private known: Partial<Snapshot> = {};
  private latest?: Snapshot;
  private waiting?: Promise<void>;
  private lastWrite: Promise<void> = Promise.resolve();

  constructor(private readonly location: ArchiveLocation) {}

  /** Hands over the text from which a document was read: only what differs from it has to follow. */
  startFrom(text: Buffer, document: Snapshot): void {
    this.tell(text, [text.buffer as ArrayBuffer]);
    this.known = document;
  }

  /** Writes the document, or a later one: writes that wait for another to end are merged. */
  write(document: Snapshot): Promise<void> {
    this.latest = document;
    if (!this.waiting) {
      this.waiting = this.lastWrite.then(() => this.writeLatest());
      this.lastWrite = this.waiting.catch(() => {});
    }
    return this.waiting;
  }

  private async writeLatest(): Promise<void> {
    const document = this.latest!;
    this.waiting = undefined;
    // A thread that breaks down loses its texts; another one gets them all.
    const failure = await this.send(document).catch(() => this.send(document));
    if (failure) throw failure;
  }

  /** Answers with the reason why the file could not be written. */
  private async send(document: Snapshot): Promise<Error | undefined> {
    const thread = this.tell(documentChange(this.known, document));
    this.known = document;
    thread.ref();
    const [failure] = await once(thread, "message");
    thread.unref();
    return failure;
  }

  private tell(message: ArchiveMessage, handedOver: ArrayBuffer[] = []): Worker {
    this.thread ??= this.startThread();
    this.thread.postMessage(message, handedOver);
    return this.thread;
  }

  private startThread(): Worker {
    const thread = new Worker(threadCode, { eval: true, workerData: this.location });
    thread.unref();
    thread.once("error", () => {
      this.thread = undefined;
      this.known = {};
    });
    return thread;
  }
}
