import { randomUUID } from "node:crypto";
import { closeSync, fsyncSync, mkdirSync, openSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { dirname } from "node:path";

// The files in which the application keeps what it needs again. Only the user himself may read them.

/** The text of a file; nothing when there is none yet. */
export async function readStoredFile(path: string): Promise<string | undefined> {
  try {
    return await readFile(path, "utf8");
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return undefined;
    throw error;
  }
}

/**
 * Replaces a file as a whole: after a crash it holds either the old content or the new one. The content comes in
 * pieces, and is asked for once more when another program keeps the file from being replaced.
 */
export function replaceFile(path: string, content: () => Iterable<string>): void {
  const temporary = `${path}.${process.pid}.${Date.now()}.${randomUUID()}.tmp`;
  mkdirSync(dirname(path), { recursive: true });
  try {
    writeDurably(temporary, content());
  } catch (error) {
    rmSync(temporary, { force: true });
    throw error;
  }
  try {
    renameSync(temporary, path);
  } catch (error) {
    // Until the direct write has succeeded, the temporary file may be the only whole copy.
    writeDurably(path, content());
    if ((error as NodeJS.ErrnoException).code !== "ENOENT") {
      console.warn("Salvataggio atomico non riuscito, usato fallback diretto:", error);
    }
    removeIfPossible(temporary);
  }
}

function writeDurably(path: string, content: Iterable<string>): void {
  const file = openSync(path, "w", 0o600);
  try {
    for (const piece of content) writeFileSync(file, piece);
    fsyncSync(file);
  } finally {
    closeSync(file);
  }
}

function removeIfPossible(path: string): void {
  try {
    rmSync(path, { force: true });
  } catch {
    // Those of the archive are removed when it is next opened.
  }
}
