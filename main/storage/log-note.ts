import { randomBytes } from "node:crypto";
import { type FileHandle, open } from "node:fs/promises";

// What an archive knows of the log beside it stands behind its text, where no reader of JSON sees it.

/**
 * Stands at the very end while the latest changes are in the log alone. One byte: whatever happens, it is there or not.
 */
const note = " ";
const nameLength = 48;
const namePattern = new RegExp(`([\\t\\n]{${nameLength}})${note}?$`);

interface LogNote {
  /** Each log has a name of its own, which tells the archive that it continues from copies of it; "" before the first. */
  name: string;
  /** Whether the archive has changes that only its log knows. */
  isNeeded: boolean;
}

async function readNote(file: FileHandle): Promise<LogNote> {
  const { size } = await file.stat();
  const length = Math.min(size, nameLength + note.length);
  const { buffer } = await file.read(Buffer.alloc(length), 0, length, size - length);
  const end = buffer.toString("latin1");
  return { name: namePattern.exec(end)?.[1] ?? "", isNeeded: end.endsWith(note) };
}

async function withFile<Result>(path: string, flags: string, use: (file: FileHandle) => Promise<Result>) {
  const file = await open(path, flags);
  try {
    return await use(file);
  } finally {
    await file.close();
  }
}

export function readLogNote(path: string): Promise<LogNote> {
  return withFile(path, "r", readNote);
}

export async function noteLog(path: string, isNeeded: boolean): Promise<void> {
  await withFile(path, "r+", async (file) => {
    if ((await readNote(file)).isNeeded === isNeeded) return;
    const { size } = await file.stat();
    if (isNeeded) await file.write(note, size);
    else await file.truncate(size - note.length);
    await file.datasync();
  });
}

/** Gives the archive the name of a log that is about to begin. An end in the middle of it costs nothing: it is empty. */
export function nameNewLog(path: string): Promise<string> {
  return withFile(path, "r+", async (file) => {
    const name = [...randomBytes(nameLength)].map((byte) => (byte % 2 ? "\t" : "\n")).join("");
    const former = await readNote(file);
    const end = former.isNeeded ? note : "";
    await file.write(name + end, (await file.stat()).size - former.name.length - end.length);
    await file.datasync();
    return name;
  });
}
