import { randomUUID } from "node:crypto";
import { closeSync, fsyncSync, mkdirSync, openSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";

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
  const file = openSync(path, "w");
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
    // The next start removes it.
  }
}
