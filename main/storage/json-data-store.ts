import { dirname } from "node:path";
import type { Snapshot } from "../../shared/contracts";
import type { UserEncryption } from "../desktop";
import { failureReason } from "../failures";
import type { FileContent } from "../stored-files";
import { ArchiveFile } from "./archive-file";
import { applyChange, freeze, withSecurityEvent } from "./changes";
import type { DataStore, NewSecurityEvent } from "./data-store";
import { migrateSnapshot } from "./migration";
import { createSeedData } from "./seed";
import { serializeBackup } from "./snapshot-file";

const retryMs = 5000;

/** The store of an installation without a central server: the document in memory, and encrypted on disk. */
export class JsonDataStore implements DataStore {
  /** Where changes are kept that were found beside the archive and don't belong to it. */
  putAside?: string;
  private document?: Snapshot;
  private loading?: Promise<Snapshot>;
  private retry?: NodeJS.Timeout;
  private readonly archive: ArchiveFile;

  constructor(
    private readonly filePath: string,
    private readonly encryption: UserEncryption,
  ) {
    this.archive = new ArchiveFile(filePath, encryption);
  }

  async load(): Promise<Snapshot> {
    if (this.document) return this.document;
    this.loading ??= this.open().finally(() => {
      this.loading = undefined;
    });
    return this.loading;
  }

  /** Finishes when everything changed so far is on disk. */
  async save(): Promise<void> {
    if (!this.document) throw new Error("Data store not loaded");
    await this.archive.store(this.document).catch(explainUnwrittenChange);
  }

  /** The change is on its way to the disk when it is answered: whoever needs it there waits for `save`. */
  async mutate<Result>(change: (draft: Snapshot) => Result): Promise<Result> {
    await this.load();
    const { next, result } = applyChange(this.document!, change);
    this.document = next;
    this.keep();
    return result;
  }

  async appendSecurityEvent(event: NewSecurityEvent): Promise<void> {
    await this.mutate((draft) => {
      withSecurityEvent(draft, event);
    });
  }

  getFilePath(): string {
    return this.filePath;
  }

  getStorageLabel(): string {
    return this.filePath;
  }

  getBaseDir(): string {
    return dirname(this.filePath);
  }

  /** Encrypted on its own, not a copy of the file: whoever puts it back must not get the changes logged since then. */
  async exportBackupContent(): Promise<FileContent> {
    return serializeBackup(await this.load(), this.encryption);
  }

  /** Leaves one file that holds everything. Fails when changes would be lost. */
  async close(): Promise<void> {
    if (!this.document) return;
    await this.save();
    await this.archive.merge().catch((error) => console.warn("Le ultime modifiche restano nel registro:", error));
  }

  private async open(): Promise<Snapshot> {
    const { document, putAside } = await this.archive.open((stored) =>
      freeze(stored ? migrateSnapshot(stored) : createSeedData()),
    );
    this.document = document;
    this.putAside = putAside;
    this.keep();
    return document;
  }

  /** Stores the document, and tries again by itself as long as that fails. */
  private keep(): void {
    this.archive.store(this.document!).catch((error) => {
      console.warn("Archivio non scritto:", failureReason(error));
      clearTimeout(this.retry);
      this.retry = setTimeout(() => this.keep(), retryMs).unref();
    });
  }
}

/** Whoever repeats a change that is held but not yet written would have it twice. */
function explainUnwrittenChange(failure: unknown): never {
  throw new Error(
    `L'archivio non si puo scrivere in questo momento. L'operazione e registrata e sara salvata appena possibile: non ripeterla, controlla lo spazio su disco e non spegnere il computer. Dettaglio: ${failureReason(failure)}`,
    { cause: failure },
  );
}
