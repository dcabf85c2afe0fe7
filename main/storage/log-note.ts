import { open } from "node:fs/promises";

/**
 * Stands behind the text of an archive whose latest changes are in the log beside it, where no reader of JSON sees it.
 * One byte: whatever happens, it is there or not.
 */
const note = " ";

/** Whether an archive has changes that only its log knows. */
export async function namesLog(path: string): Promise<boolean> {
  const file = await open(path);
  try {
    const { size } = await file.stat();
    const { buffer } = await file.read(Buffer.alloc(1), 0, 1, Math.max(size - 1, 0));
    return buffer.toString() === note;
  } finally {
    await file.close();
  }
}

export async function nameLog(path: string, isNamed: boolean): Promise<void> {
  if ((await namesLog(path)) === isNamed) return;
  const file = await open(path, "r+");
  try {
    const { size } = await file.stat();
    if (isNamed) await file.write(note, size);
    else await file.truncate(size - note.length);
    await file.datasync();
  } finally {
    await file.close();
  }
}
