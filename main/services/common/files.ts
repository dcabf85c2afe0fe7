import { join } from "node:path";
import { setImmediate } from "node:timers/promises";
import type { Scope } from "../../../shared/contracts";
import { formatAmount } from "../../../shared/format";
import { roundMoney } from "../../../shared/money";
import { type FileContent, replaceFile } from "../../stored-files";

/** An amount in a printed document: 1234.5 as "1.234,50". */
export function formatPdfAmount(value: number | undefined): string {
  return formatAmount(value || 0);
}

/** An amount in a CSV file: 1234.5 as "1234,50". */
export function formatCsvAmount(value: number): string {
  return roundMoney(value).toFixed(2).replace(".", ",");
}

/** 2025-03-07, or a whole time, as "07/03/2025". */
export function formatPdfDate(value: string | undefined): string {
  if (!value) return "-";
  const parts = value.slice(0, 10).split("-");
  return parts.length === 3 ? parts.reverse().join("/") : value;
}

/** Most file systems take no more for a name; Windows also wants the path around it to stay short. */
const longestFileName = 150;

/** A name that every file system takes. What is too long loses its middle: the end tells one file from another. */
function safeFileName(name: string): string {
  const safe = name.replace(/[<>:"/\\|?*]+/g, "-").replace(/\s+/g, "-");
  if (Buffer.byteLength(safe) <= longestFileName) return safe;
  const end = safe.slice(-40);
  let start = safe.slice(0, longestFileName - end.length);
  while (Buffer.byteLength(start + end) > longestFileName) start = start.slice(0, -1);
  return start + end;
}

export function timestampForFile(): string {
  return new Date().toISOString().replace(/[:.]/g, "-");
}

/** The text of a CSV file as Italian spreadsheets open it, in pieces: semicolons, quoted cells, byte-order mark. */
export function* buildSemicolonCsv(header: string[], rows: (string | number)[][]): Generator<string> {
  let piece = `\uFEFF${csvLine(header)}`;
  for (const row of rows) {
    piece += csvLine(row);
    if (piece.length < 100_000) continue;
    yield piece;
    piece = "";
  }
  yield piece;
}

function csvLine(cells: (string | number)[]): string {
  return `${cells.map((cell) => `"${plainCell(String(cell)).replaceAll('"', '""')}"`).join(";")}\r\n`;
}

/**
 * Names and descriptions come from others: a spreadsheet must not run one as a formula. Amounts stay numbers, but the
 * account 100.001 is none, and the invoice 12/2026 no month.
 */
function plainCell(text: string): string {
  if (/^(\d{3}\.\d{3}|\d+\/\d{4})$/.test(text)) return `="${text}"`;
  return /^[=+\-@\t\r]/.test(text) && !/^-[\d.,]*$/.test(text) ? `'${text}` : text;
}

/** Maps a long list in steps, between which the application answers other requests. */
export async function mapInSteps<Item, Result>(items: Item[], map: (item: Item) => Result): Promise<Result[]> {
  const results: Result[] = [];
  for (const item of items) {
    results.push(map(item));
    if (results.length % 1000 === 0) await setImmediate();
  }
  return results;
}

/** The folder of all exports. */
export function exportDirectory(baseDir: string): string {
  return join(baseDir, "exports");
}

/** What each user has exported since the application was started. */
const exported = new Map<string, Set<string>>();

export function hasExported({ id }: Pick<Scope, "id">, path: string): boolean {
  return exported.get(id)?.has(path) ?? false;
}

/** Writes a user's export under the archive's folder, for example to `exports/iva`, and answers with its path. */
export async function writeExport(
  baseDir: string,
  { id }: Pick<Scope, "id">,
  folder: string[],
  fileName: string,
  content: FileContent,
): Promise<string> {
  const path = await writeWhole(join(exportDirectory(baseDir), ...folder), safeFileName(fileName), content);
  exported.set(id, (exported.get(id) ?? new Set()).add(path));
  return path;
}

/** Writes a file that stands there whole or not at all: half a backup would look like a good one. */
export async function writeWhole(folder: string, fileName: string, content: FileContent): Promise<string> {
  const path = join(folder, fileName);
  await replaceFile(path, content);
  return path;
}
