import { stat } from "node:fs/promises";
import { setImmediate } from "node:timers/promises";
import type { Snapshot } from "../../shared/contracts";
import type { UserEncryption } from "../desktop";
import { replaceFile } from "../stored-files";
import { readArchive } from "./archive-reader";
import { ChangeLog } from "./change-log";
import { freeze } from "./changes";
import { changedDocument, documentChange } from "./document-change";
import { newNonce } from "./seal";
import { sequence } from "./sequence";
import { serializeSnapshot } from "./snapshot-file";

/** When the log has grown to this share of the archive, both become one file again. */
const logShare = 1 / 4;
const [shortestLimit, longestLimit] = [2 ** 20, 2 ** 24];

/**
 * The document on disk: one file that holds it whole, and beside it a log of what has changed since. Storing a change
 * costs what it changes.
 */
export class ArchiveFile {
  private readonly log: ChangeLog;
  private readonly inTurn = sequence();
  private readonly wholeWrites = sequence();
  private longestLog = shortestLimit;
  /** What file and log give together. */
  private stored!: Snapshot;
  private latest!: Snapshot;
  private waiting?: Promise<void>;

  constructor(
    private readonly path: string,
    private readonly encryption: UserEncryption,
  ) {
    this.log = new ChangeLog(`${path}.log`, encryption);
  }

  /**
   * Reads the document and gives what `complete` makes of it, or of nothing. A new archive, and one that was not
   * encrypted, counts as open once it is stored. Changes that don't belong to the archive are kept under another name.
   */
  async open(complete: (stored?: Snapshot) => Snapshot): Promise<{ document: Snapshot; putAside?: string }> {
    const archive = await readArchive(this.path, this.encryption);
    const { changes, hasOthers } = await this.log.read(archive?.nonce ?? "");
    if (hasOthers && !archive) {
      throw new Error(
        `Il file dell'archivio manca, ma accanto ci sono ancora le ultime modifiche: ${this.log.path}. Rimettilo al suo posto. Per iniziare un archivio nuovo sposta altrove anche quel file.`,
      );
    }
    const putAside = hasOthers ? await this.log.putOthersAside() : undefined;

    if (archive?.nonce) {
      this.stored = freeze(changes.reduce(changedDocument, archive.document));
      await this.limitLog();
      return { document: complete(this.stored), putAside };
    }
    const document = complete(archive?.document);
    const nonce = newNonce();
    await replaceFile(this.path, serializeSnapshot(document, this.encryption, nonce));
    await this.log.restart(nonce);
    this.stored = document;
    return { document, putAside };
  }

  /** Finishes when this document, or a later one, can be read again. */
  store(document: Snapshot): Promise<void> {
    this.latest = document;
    this.waiting ??= this.inTurn(async () => {
      // What follows a change at once, as its security event does, goes with it.
      await setImmediate();
      this.waiting = undefined;
      await this.logLatest();
    });
    return this.waiting;
  }

  /** Brings everything into the one file. Whoever has something to store meanwhile does not wait for that. */
  merge(): Promise<void> {
    return this.wholeWrites(async () => {
      if (this.log.length > 0) await this.writeWhole();
    });
  }

  private async logLatest(): Promise<void> {
    const latest = this.latest;
    if (latest === this.stored) return;
    await this.log.append(documentChange(this.stored, latest));
    this.stored = latest;
    if (this.log.length > this.longestLog) void this.wholeWrites(() => this.shortenLog());
  }

  private async shortenLog(): Promise<void> {
    if (this.log.length <= this.longestLog) return;
    try {
      await this.writeWhole();
      await this.limitLog();
    } catch (error) {
      console.warn("Archivio non riscritto, le modifiche restano nel registro:", error);
      this.longestLog = this.log.length * 2;
    }
  }

  private async limitLog(): Promise<void> {
    const { size } = await stat(this.path);
    this.longestLog = Math.min(Math.max(size * logShare, shortestLimit), longestLimit);
  }

  private async writeWhole(): Promise<void> {
    const nonce = newNonce();
    const { document, checkpoint } = await this.inTurn(async () => ({
      checkpoint: await this.log.mark(nonce),
      document: this.stored,
    }));
    await replaceFile(this.path, serializeSnapshot(document, this.encryption, nonce));
    await this.inTurn(() => this.log.cut(checkpoint));
  }
}
