// The main process without its window, made to be killed: says what it finds, then works and says what is stored.
import { writeSync } from "node:fs";
import { join } from "node:path";
import type { Desktop } from "../main/desktop";
import { requestHandler } from "../main/ipc";
import { registerSession, type Sessions } from "../main/ipc/sessions";
import { AppServices } from "../main/services/app-services";
import { JsonDataStore } from "../main/storage/json-data-store";
import { createSessionUser } from "../shared/auth";
import { ipcChannels } from "../shared/contracts";
import { encryption, type Report } from "./kills";

const commandsPerWhole = 20;

const folder = process.argv[2]!;
const store = new JsonDataStore(join(folder, "telvara-data.json"), encryption);
const { users, roles, costCenters } = await store.load();
const sessions: Sessions = new Map();
const { token } = registerSession(sessions, createSessionUser({ roles }, users[0]!));
const handle = requestHandler({ services: new AppServices(store, {} as Desktop), sessions });

const centers = costCenters.slice(0, 3);
const found = centers.map(({ projectCode }) => Number(projectCode ?? 0));
report({ found, putAside: store.putAside });
await Promise.all(found.map(countFrom));

/** Each command writes the next number into a cost centre of its own: several are under way at every moment. */
async function countFrom(start: number, place: number): Promise<never> {
  for (let number = start + 1; ; number += 1) {
    const payload = { ...centers[place], projectCode: String(number) };
    await handle(ipcChannels.command, { name: "accounting.upsertCostCenter", payload, authToken: token });
    report({ place, stored: number });
    // As at the end of the application, but the others go on.
    if (number % commandsPerWhole === 0) void store.close();
  }
}

/** Written at once: there may be no later. */
function report(line: Report): void {
  writeSync(1, `${JSON.stringify(line)}\n`);
}
