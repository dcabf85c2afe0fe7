import { readdir, readFile, rm } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import type { Snapshot } from "../../shared/contracts";
import { messageOf } from "../../shared/text";
import type { UserEncryption } from "../desktop";
import { readStoredFile } from "../stored-files";
import { ArchiveWriter } from "./archive-writer";
import { applyChange, freeze, withSecurityEvent } from "./changes";
import type { DataStore, NewSecurityEvent } from "./data-store";
import { migrateSnapshot } from "./migration";
import { createSeedData } from "./seed";
import { parseStoredSnapshot, serializeSnapshot } from "./snapshot-file";

/** The store of an installation without a central server: one encrypted file, written whole after every change. */
export class JsonDataStore implements DataStore {
  private document?: Snapshot;
  private loading?: Promise<Snapshot>;
  private readonly writer: ArchiveWriter;

  constructor(
    private readonly filePath: string,
    private readonly encryption: UserEncryption,
  ) {
    this.writer = new ArchiveWriter({ path: filePath, encryption });
  }

  async load(): Promise<Snapshot> {
    if (this.document) return this.document;
    this.loading ??= this.open().finally(() => {
      this.loading = undefined;
    });
    return this.loading;
  }

  async save(): Promise<void> {
    if (!this.document) throw new Error("Data store not loaded");
    await this.writer.write(this.document);
  }

  async mutate<Result>(change: (draft: Snapshot) => Result): Promise<Result> {
    await this.load();
    const { next, result } = applyChange(this.document!, change);
    this.document = next;
    await this.save().catch(explainUnwrittenChange);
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

  async exportBackupContent(): Promise<string> {
    await this.load();
    await this.save();
    try {
      return await readFile(this.filePath, "utf8");
    } catch {
      return serializeSnapshot(await this.load(), this.encryption);
    }
  }

  /** The archive counts as open once it is stored: an older or plain file is then a current, encrypted one. */
  private async open(): Promise<Snapshot> {
    const stored = await readStoredFile(this.filePath);
    const document = freeze(stored === undefined ? createSeedData() : this.restore(stored));
    await this.writer.write(document);
    await this.removeInterruptedWrites();
    this.document = document;
    return document;
  }

  private restore(stored: string): Snapshot {
    const { document, text } = parseStoredSnapshot(stored, this.encryption);
    const migrated = migrateSnapshot(document);
    if (text) this.writer.startFrom(text, document);
    return migrated;
  }

  /** A process that was killed while it wrote leaves its temporary file behind. One that won't go has time. */
  private async removeInterruptedWrites(): Promise<void> {
    const names = await readdir(this.getBaseDir());
    const left = names.filter((name) => name.startsWith(`${basename(this.filePath)}.`) && name.endsWith(".tmp"));
    await Promise.all(left.map((name) => rm(join(this.getBaseDir(), name)).catch(() => {})));
  }
}

/** The change is held and will be written with the next one; whoever repeats it would have it twice. */
function explainUnwrittenChange(failure: unknown): never {
  throw new Error(
    `L'archivio non si puo scrivere in questo momento. L'operazione e registrata e sara salvata con la prossima: non ripeterla, controlla lo spazio su disco e non chiudere Telvara. Dettaglio: ${messageOf(failure)}`,
    { cause: failure },
  );
}
