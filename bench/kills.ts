import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { serializeSnapshot } from "../main/storage/snapshot-file";
import { replaceFile } from "../main/stored-files";
import { createArchive } from "./archive";

export const encryption = { algorithm: "bench", name: "Chiave di prova", key: new Uint8Array(32) };

/** What the program says that is killed: the numbers it has found, then each one that is stored. */
export type Report = { found: number[]; putAside?: string } | { place: number; stored: number };

/** Every fifth process ends while it starts, the others while they work. */
const [longestStartMs, longestWorkMs] = [400, 300];

/**
 * Kills a program at any moment, again and again on the same archive. Each time it must open with everything that was
 * stored before. Gives how many numbers were stored.
 */
export async function killRepeatedly(program: string, kills: number): Promise<number> {
  const folder = await mkdtemp(join(tmpdir(), "telvara-kills-"));
  try {
    const archive = createArchive({ companies: 3, invoices: 300, movements: 900 });
    await replaceFile(join(folder, "telvara-data.json"), serializeSnapshot(archive, encryption));
    const stored = [0, 0, 0];
    for (let kill = 1; kill <= kills; kill += 1) {
      for (const report of await runAndKill([program, folder], kill % 5 === 0)) follow(report, stored);
    }
    return stored.reduce((sum, count) => sum + count);
  } finally {
    await rm(folder, { recursive: true });
  }
}

async function runAndKill(program: string[], isEarly: boolean): Promise<Report[]> {
  const child = spawn(process.execPath, program, { stdio: ["ignore", "pipe", "inherit"] });
  const killWithin = (time: number) => setTimeout(() => child.kill("SIGKILL"), Math.random() * time);
  if (isEarly) killWithin(longestStartMs);

  const reports: Report[] = [];
  createInterface(child.stdout).on("line", (line) => {
    if (reports.length === 0) killWithin(longestWorkMs);
    reports.push(JSON.parse(line));
  });
  const [code] = await once(child, "close");
  if (code !== null) throw new Error(`Il processo è finito da solo con il codice ${code}.`);
  return reports;
}

function follow(report: Report, stored: number[]): void {
  if ("stored" in report) {
    stored[report.place] = report.stored;
    return;
  }
  const { found, putAside } = report;
  if (putAside || found.some((number, place) => number < stored[place]!)) {
    throw new Error(`Confermati ${stored}, ritrovati ${found}. ${putAside ?? ""}`);
  }
}
