import { stat } from "node:fs/promises";
import { setImmediate } from "node:timers/promises";
import type { Snapshot } from "../../shared/contracts";
import type { UserEncryption } from "../desktop";
import { replaceFile } from "../stored-files";
import { readArchive } from "./archive-reader";
import { ChangeLog } from "./change-log";
import { freeze } from "./changes";
import { changedDocument, documentChange } from "./document-change";
import { nameNewLog, noteLog, readLogNote } from "./log-note";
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
  /** What the file can be told by from every other that was written. */
  private nonce = "";
  /** The file says that there is more in the log: whoever copies it alone is told so when he opens it. */
  private isLogNoted = false;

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
    this.nonce = archive?.nonce ?? "";
    const note = this.nonce ? await readLogNote(this.path) : undefined;
    const { changes, hasOthers, length } = await this.log.read(this.nonce + (note?.name ?? ""));
    if (hasOthers && !archive) {
      throw new Error(
        `Il file dell'archivio manca, ma accanto ci sono ancora le ultime modifiche: ${this.log.path}. Rimettilo al suo posto. Per iniziare un archivio nuovo sposta altrove anche quel file.`,
      );
    }
    this.isLogNoted = note?.isNeeded ?? false;
    if (this.isLogNoted && length === undefined) {
      throw new Error(
        `Le ultime modifiche mancano: erano nel file ${this.log.path}, che va copiato insieme all'archivio. Rimettilo al suo posto e riavvia. Per continuare senza quelle modifiche crea al suo posto un file vuoto con lo stesso nome.`,
      );
    }
    // Whoever goes on without a missing log has been told to put an empty one there.
    const isUnreadable = this.isLogNoted && changes.length === 0 && length !== 0;
    const putAside = hasOthers || isUnreadable ? await this.log.putAside() : undefined;

    if (archive?.nonce) {
      await this.noteLog(changes.length > 0);
      this.stored = freeze(changes.reduce(changedDocument, archive.document));
      await this.limitLog();
      return { document: complete(this.stored), putAside };
    }
    const document = complete(archive?.document);
    this.nonce = newNonce();
    await replaceFile(this.path, serializeSnapshot(document, this.encryption, this.nonce));
    await this.log.restart(this.nonce);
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
    if (this.log.length === 0) await this.beginLog();
    await this.log.append(documentChange(this.stored, latest));
    this.stored = latest;
    await this.noteLog(true);
    if (this.log.length > this.longestLog) void this.wholeWrites(() => this.shortenLog());
  }

  /** A copy of the archive that is put back one day must not be continued by what came after it was made. */
  private async beginLog(): Promise<void> {
    try {
      this.log.follow(this.nonce + (await nameNewLog(this.path)));
    } catch (error) {
      const { name } = await readLogNote(this.path);
      this.log.follow(this.nonce + name);
      console.warn("Il registro non ha un nome suo nell'archivio:", error);
    }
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
    await this.inTurn(async () => {
      this.nonce = nonce;
      await this.log.cut(checkpoint);
      this.isLogNoted = false;
      await this.noteLog(this.log.length > 0);
    });
  }

  /** Only once the log is there: a process that ends in between must not leave a file that misses it. */
  private async noteLog(isNeeded: boolean): Promise<void> {
    if (this.isLogNoted === isNeeded) return;
    try {
      await noteLog(this.path, isNeeded);
      this.isLogNoted = isNeeded;
    } catch (error) {
      console.warn("Nell'archivio non e annotato se ha un registro:", error);
    }
  }
}
