/*
 * Two stores connected to one central server write a movement each, and the numbers must follow on
 * from each other. The server starts once and keeps its archive for all of the tests, so a further
 * test would find these movements already there.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { createAccountingMovement } from "../../../main/services/accounting/journal";
import { RemoteSnapshotDataStore } from "../../../main/storage/remote-snapshot-store";
import { CentralServer, centralPassword } from "../../support/central-server";
import { desktop, office } from "../../support/requests";

let server: CentralServer;
beforeAll(async () => {
  server = await CentralServer.start(office());
});
afterAll(() => server.close());

async function workstation() {
  const store = new RemoteSnapshotDataStore({ baseUrl: server.baseUrl, timeoutMs: 5000 }, "", desktop().encryption);
  const session = await store.authenticate("accountant@telvara.test", centralPassword);
  // The movement is created inside the mutation, so its number comes from the draft handed over at
  // that moment.
  const write = () =>
    store.mutate((draft) =>
      createAccountingMovement(draft, session, {
        date: "2026-03-10",
        cause: "GIROCONTO",
        description: "Versamento",
        lines: [
          { accountCode: "100.001", description: "Banca", debit: 10, credit: 0 },
          { accountCode: "100.002", description: "Cassa", debit: 0, credit: 10 },
        ],
      }),
    );
  return { write };
}

test("of two workstations that take the same number at the same moment one gets the next", async () => {
  // Both sign in before either writes, so the second session began when number 1 was still free.
  const [anna, bruno] = [await workstation(), await workstation()];
  expect((await anna.write()).protocolNumber).toBe("GEN-2026-000001");
  expect((await bruno.write()).protocolNumber).toBe("GEN-2026-000002");
});
