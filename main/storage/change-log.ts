import { createReadStream } from "node:fs";
import { type FileHandle, open, rm, truncate } from "node:fs/promises";
import { dirname } from "node:path";
import type { UserEncryption } from "../desktop";
import { flushFolder, readStoredBytes, replaceFile } from "../stored-files";
import type { DocumentChange } from "./document-change";
import { readSealed, sealedText } from "./sealed-text";

/** Says that the archive of this name holds everything before, and that what follows continues it. */
interface Mark {
  archive: string;
}

interface Line {
  /** None when the line can't be read. */
  content?: DocumentChange | Mark;
  start: number;
  end: number;
}

/** A place in the log up to which an archive holds everything. */
interface Checkpoint extends Mark {
  start: number;
  end: number;
}

/**
 * The changes since the archive was last written whole, each in a line of its own. Marks among them tell what an
 * archive holds: so file and log fit together at every moment, though they are never replaced in one step.
 */
export class ChangeLog {
  private file?: FileHandle;
  private size = 0;
  /** The archive that the log continues, by its name, and how much of the log that one holds already. */
  private archive = "";
  private archived = 0;

  constructor(
    readonly path: string,
    private readonly encryption: UserEncryption,
  ) {}

  /** How many bytes it holds that the archive lacks. */
  get length(): number {
    return this.size - this.archived;
  }

  /**
   * The changes that continue an archive, and whether the log holds others: unreadable ones, or those of another
   * archive. A last line without its end is neither: nobody was told that its change is stored. But zeros stand where a
   * power cut has taken what was.
   */
  async read(archive: string): Promise<{ changes: DocumentChange[]; hasOthers: boolean; length?: number }> {
    const text = await readStoredBytes(this.path);
    const lines = await this.lines(text ?? Buffer.alloc(0));
    const isZeroed = text?.includes(0, lines.at(-1)?.end) ?? false;
    const start = lines.findLastIndex(({ content }) => isMark(content) && content.archive === archive);
    const following = start < 0 ? [] : lines.slice(start);
    const unreadable = following.findIndex(({ content }) => !content);
    const own = unreadable < 0 ? following : following.slice(0, unreadable);
    const others = start < 0 ? lines : following.slice(own.length);

    this.archive = archive;
    this.archived = own[0]?.end ?? 0;
    this.size = own.at(-1)?.end ?? 0;
    return {
      changes: own.flatMap(({ content }) => (!content || isMark(content) ? [] : [content])),
      hasOthers: isZeroed || others.some(({ content }) => !isMark(content)),
      length: text?.length,
    };
  }

  /** Keeps a copy of the log, which then goes on with the changes that were read. */
  async putAside(): Promise<string> {
    const copy = `${this.path}-${Date.now()}`;
    await replaceFile(copy, createReadStream(this.path));
    await truncate(this.path, this.size);
    return copy;
  }

  /** What comes next continues the archive of this name. */
  follow(archive: string): void {
    this.archive = archive;
  }

  /** Finishes when the change is on disk. */
  async append(change: DocumentChange): Promise<void> {
    await this.write(this.length > 0 ? [change] : [{ archive: this.archive }, change]);
  }

  /** Announces an archive that will hold everything up to here. */
  async mark(archive: string): Promise<Checkpoint> {
    const start = this.size;
    await this.write([{ archive }]);
    return { archive, start, end: this.size };
  }

  /** Cuts off what the announced archive holds, now that it is written. */
  async cut({ archive, start, end }: Checkpoint): Promise<void> {
    if (this.size === end) return this.restart(archive);
    this.archive = archive;
    this.archived = end;
    await this.close();
    await replaceFile(this.path, createReadStream(this.path, { start, end: this.size - 1 }));
    this.size -= start;
    this.archived -= start;
  }

  /** Begins anew after an archive that holds everything. */
  async restart(archive: string): Promise<void> {
    this.archive = archive;
    this.archived = this.size;
    await this.close();
    await rm(this.path, { force: true });
    this.archived = 0;
    this.size = 0;
  }

  private async close(): Promise<void> {
    const file = this.file;
    this.file = undefined;
    await file?.close();
  }

  private async write(contents: (DocumentChange | Mark)[]): Promise<void> {
    try {
      this.file ??= await open(this.path, "a", 0o600);
      // What a failure or the end of a process left unfinished goes first.
      if ((await this.file.stat()).size > this.size) await truncate(this.path, this.size);
      for (const content of contents) {
        for (const text of sealedText(this.encryption.key!, content)) await this.file.appendFile(text);
        await this.file.appendFile("\n");
      }
      await this.file.datasync();
      if (this.size === 0) await flushFolder(dirname(this.path));
      this.size = (await this.file.stat()).size;
    } catch (error) {
      await this.close().catch(() => {});
      throw error;
    }
  }

  private async lines(text: Buffer): Promise<Line[]> {
    const lines: Line[] = [];
    for (let start = 0, end = 0; ; start = end) {
      end = text.indexOf("\n", start) + 1;
      if (end === 0) return lines;
      const line = [text.subarray(start, end - 1)];
      const content = await readSealed<DocumentChange | Mark>(this.encryption.key!, line).catch(() => undefined);
      lines.push({ content, start, end });
    }
  }
}

function isMark(content: Line["content"]): content is Mark {
  return content !== undefined && "archive" in content;
}
