/*
 * Lets two users import the same three files at once and checks that each file is counted once,
 * the slower import being refused as a double. The first test sends all commands to one
 * application; the second gives each user a store and services of their own, which meet at one
 * central server. Both pass an empty list of confirmed doubts, so that a double is an error.
 */
import { afterEach, expect, test } from "vitest";
import { AppServices } from "../../../main/services/app-services";
import { importXml } from "../../../main/services/invoicing/invoice-import";
import { RemoteSnapshotDataStore } from "../../../main/storage/remote-snapshot-store";
import type { Scope } from "../../../shared/contracts";
import { CentralServer, centralPassword } from "../../support/central-server";
import { receivedXml } from "../../support/received";
import { application, desktop, office } from "../../support/requests";

const files = ["1", "2", "3"].map((number) => receivedXml({ date: "2026-11-10", number }));
const again = "c'e gia dal";

test("two colleagues at one archive import the same files at the same moment: each counts once", async () => {
  const app = application();
  const take = (user: string, xml: string, confirmedDoubts: string[] = []) =>
    app.command(user, "invoice.importXml", { xml, cycle: "passiva", confirmedDoubts });
  // Three files for two users make six commands, all started before the first is awaited; three of
  // them must lose.
  const both = files.flatMap((xml) => ["accountant", "operator"].map((user) => take(user, xml)));
  const refused = (await Promise.allSettled(both)).filter(({ status }) => status === "rejected");
  expect(refused).toHaveLength(3);
  expect(app.data.invoices.map(({ number }) => number).sort()).toEqual(["1", "2", "3"]);
  await expect(take("operator", files[0]!)).rejects.toThrow(again);

  // Who has been asked and means it gets it twice, with an identity of its own.
  const doubts = await app.ask("operator", "invoice.importDoubts", { xml: files[0]!, cycle: "passiva" });
  // The doubts go back word for word as confirmation, and the file that was refused above is now
  // taken: 3 + 1 = 4 different ids.
  await take("operator", files[0]!, doubts);
  expect(new Set(app.data.invoices.map(({ id }) => id)).size).toBe(4);
});

let server: CentralServer | undefined;
// The first test starts no server, hence the optional call.
afterEach(() => server?.close());

test("and so it is at two workstations of a central server", async () => {
  server = await CentralServer.start(office());
  const workstation = async (user: string) => {
    // Each workstation has its own store, so neither learns of the other's import except through
    // the server.
    const store = new RemoteSnapshotDataStore(
      { baseUrl: server!.baseUrl, timeoutMs: 5000 },
      "/tmp/api-cache",
      desktop().encryption,
    );
    const session = await store.authenticate(`${user}@telvara.test`, centralPassword);
    const services = new AppServices(store, desktop());
    return (xml: string) => importXml(services, session as Scope, { xml, cycle: "passiva", confirmedDoubts: [] });
  };
  const [anna, bruno] = [await workstation("accountant"), await workstation("operator")];
  // File by file, with both users racing for each. This also fixes the order of the numbers that
  // is expected below.
  for (const xml of files) {
    const [first, second] = await Promise.allSettled([anna(xml), bruno(xml)]);
    // Either side may lose the race. If neither did, find would give undefined and the match would
    // fail.
    const refused = [first, second].find(({ status }) => status === "rejected");
    expect(refused).toMatchObject({ reason: { message: expect.stringContaining(again) } });
  }
  expect(server.snapshot.invoices.map(({ number }) => number)).toEqual(["1", "2", "3"]);
  // The three invoices share one supplier, which must not be entered again with each import.
  expect(server.snapshot.customers).toHaveLength(1);
});
