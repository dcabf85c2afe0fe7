/*
 * Runs the IPC handlers over a RemoteSnapshotDataStore that talks to a CentralServer, and checks
 * what a desktop does when data, rights or sessions change on the server without its doing. A test
 * signs in through "auth.login" to get a token and sends it with the requests that follow.
 * central.edit plays the change made elsewhere, central.next decides how the server meets a coming
 * request on one route, and central.snapshot shows what the server holds in the end. beforeEach
 * gives every test a server, store and handler of its own.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { registerIpcHandlers } from "../../../main/ipc";
import { AppServices } from "../../../main/services/app-services";
import { RemoteSnapshotDataStore } from "../../../main/storage/remote-snapshot-store";
import {
  type CommandName,
  type Counterparty,
  type F24Form,
  ipcChannels,
  type QueryName,
  type SessionUser,
  type SupportTicket,
  sessionEnded,
} from "../../../shared/contracts";
import { taxKey } from "../../../shared/taxes";
import { invoice } from "../../support/books";
import { CentralServer, centralPassword, routes } from "../../support/central-server";
import { desktop, office } from "../../support/requests";

const expired = "Sessione scaduta o accesso non effettuato";

let central: CentralServer;
let store: RemoteSnapshotDataStore;
let handle: ReturnType<typeof registerIpcHandlers>;

beforeEach(async () => {
  // The server has to run first: the store is built with its baseUrl.
  central = await CentralServer.start(office());
  const platform = desktop();
  store = new RemoteSnapshotDataStore(
    { baseUrl: central.baseUrl, timeoutMs: 5000 },
    platform.userDataDir,
    platform.encryption,
  );
  handle = registerIpcHandlers(new AppServices(store, platform));
});

afterEach(() => central.close());

async function signIn(userId: string): Promise<string> {
  const payload = { email: `${userId}@telvara.test`, password: centralPassword };
  const session = await handle(ipcChannels.command, { name: "auth.login", payload });
  return (session as SessionUser).token;
}

function command(authToken: string, name: CommandName, payload?: object) {
  return handle(ipcChannels.command, { name, payload, authToken });
}

function ask(authToken: string, name: QueryName, payload?: object) {
  return handle(ipcChannels.query, { name, payload, authToken });
}

test("a colleague's change is reported once, also when a command has fetched it already", async () => {
  const token = await signIn("platform");
  // This first refresh takes in whatever the sign-in left to fetch, so the next one has a known
  // starting point and must answer changed: false.
  await ask(token, "sync.refresh");
  expect(await ask(token, "sync.refresh", { force: false })).toMatchObject({ changed: false });

  central.edit((snapshot) => {
    snapshot.companies[1]!.ragioneSociale = "Nome nuovo S.r.l.";
  });
  // Sending this command brings the colleague's edit to the desktop before a refresh has asked for
  // it. A refresh that compared only with the data already held would find no difference, and the
  // page would miss the new name.
  await command(token, "user.setActive", { userId: "studio", active: false });

  expect(await ask(token, "sync.refresh", { force: false })).toMatchObject({ changed: true });
  expect(await ask(token, "sync.refresh", { force: false })).toMatchObject({ changed: false });
});

test("rights are those that the server gives at the moment of the command", async () => {
  const token = await signIn("admin");
  await command(token, "security.createBackup");

  // The same command with the same token passed just before, so the refusal below can come only
  // from the roles taken away here.
  central.edit((snapshot) => {
    snapshot.users.find((user) => user.id === "admin")!.roleIds = [];
  });

  await expect(command(token, "security.createBackup")).rejects.toThrow("Permesso insufficiente");
  expect(central.snapshot.securityEvents.at(-1)).toMatchObject({ userId: "admin", status: "failure" });
});

test("what an older archive doesn't say is written down by the first who signs in and may", async () => {
  // Makes the first company look old: no creation date, no start as a client, and a paid F24
  // without rows. Its description, "F24 IVA 2026-03", still names the tax and the month that the
  // key "iva 2026-03" expects later.
  central.edit((snapshot) => {
    const [company] = snapshot.companies;
    delete company!.createdAt;
    delete company!.clientSince;
    const form = { id: "f24", companyId: company!.id, type: "f24", paymentStatus: "pagato", accountCode: "260.001" };
    const paid = { date: "2026-04-16", amount: 220, total: 220, description: "F24 IVA 2026-03", category: "F24" };
    snapshot.cashLedgerDocuments.push({ ...form, ...paid } as F24Form);
  });
  const known = () => {
    const { companies, cashLedgerDocuments } = central.snapshot;
    return [companies[0]!.createdAt !== undefined, (cashLedgerDocuments[0] as F24Form).rows?.map(taxKey)];
  };
  await signIn("support");
  expect(known()).toEqual([false, undefined]);
  await signIn("admin");
  expect(known()).toEqual([true, ["iva 2026-03"]]);
});

test("the administrators of two companies send through one channel, which neither of them changes", async () => {
  central.edit(({ users }) => {
    users.push({
      ...users.find(({ id }) => id === "admin")!,
      id: "other",
      email: "other@telvara.test",
      companyIds: ["company-other"],
    });
  });
  const channel = { mode: "pec", enabled: true, pecAddress: "sdi01@pec.fatturapa.it" } as const;
  await command(await signIn("platform"), "sdi.updateProvider", channel);

  for (const administrator of ["admin", "other"]) {
    const token = await signIn(administrator);
    const change = command(token, "sdi.updateProvider", { mode: "manuale", pecAddress: "io@pec.it" });
    await expect(change).rejects.toThrow("lo cambia solo chi la gestisce");
    expect(await ask(token, "sdi.provider")).toMatchObject({
      ...channel,
      transmits: true,
      changedOnlyBy: ["Amministratore Telvara", "Utente platform"],
    });
  }

  central.edit((snapshot) => {
    snapshot.companies.length = 1;
  });
  await command(await signIn("admin"), "sdi.updateProvider", { providerName: "Canale" });
  // Only providerName was sent. The mode, the enabled flag and the address must still be those
  // that the platform user set.
  expect(central.snapshot.sdiProviderSettings).toMatchObject({ ...channel, providerName: "Canale" });
});

describe("a ticket that several work on", () => {
  const ticketId = "ticket";
  let desk: ((name: CommandName, payload: object) => Promise<unknown>)[];

  beforeEach(async () => {
    central.edit(({ supportTickets, users }) => {
      const texts = { code: "TLR-1", companyId: "company-initial", requesterUserId: "admin", status: "da_assegnare" };
      supportTickets.push({ id: ticketId, ...texts, unreadBySupport: 0, unreadByCustomer: 0 } as SupportTicket);
      users.push({
        ...users.find(({ id }) => id === "support")!,
        id: "care",
        email: "care@telvara.test",
        fullName: "Carla Re",
      });
    });
    desk = await Promise.all(
      ["support", "care", "admin"].map(async (userId) => {
        // A separate installation, store and handler for each person, as on three computers, so
        // that their commands meet only at the server. The new user was added before this, because
        // signing in needs it.
        const installation = desktop();
        const config = { baseUrl: central.baseUrl, timeoutMs: 5000 };
        const own = new RemoteSnapshotDataStore(config, installation.userDataDir, installation.encryption);
        const answer = registerIpcHandlers(new AppServices(own, installation));
        const payload = { email: `${userId}@telvara.test`, password: centralPassword };
        const { token } = (await answer(ipcChannels.command, { name: "auth.login", payload })) as SessionUser;
        return (name: CommandName, request: object) =>
          answer(ipcChannels.command, { name, payload: { ticketId, ...request }, authToken: token });
      }),
    );
  });

  test("is one operator's, and the second is told whose", async () => {
    // formerUserId is the holder the sender believes the ticket to have; null stands for nobody.
    const take = (assignedUserId: string, formerUserId: string | null = null) => ({ assignedUserId, formerUserId });
    // Both start from null, and only one can be right by the time the server decides. allSettled
    // keeps both outcomes, where Promise.all would end at the first refusal.
    const outcomes = await Promise.allSettled([
      desk[0]!("support.updateTicket", take("support")),
      desk[1]!("support.updateTicket", take("care")),
    ]);
    const { assignedUserId, assignedUserName } = central.snapshot.supportTickets[0]!;
    expect(outcomes.map(({ status }) => status).sort()).toEqual(["fulfilled", "rejected"]);
    expect(outcomes).toContainEqual({
      status: "rejected",
      reason: expect.objectContaining({ message: `La richiesta e gia in carico a ${assignedUserName}.` }),
    });
    // Whoever sees who has it may take it over.
    await desk[0]!("support.updateTicket", take("support", assignedUserId));
    // Whoever won before, the line above has left the ticket with support, so naming support as
    // the former holder fits in both cases.
    await desk[1]!("support.updateTicket", take("care", "support"));
    expect(central.snapshot.supportTickets[0]!.assignedUserName).toBe("Carla Re");
  });

  test("takes every message that is written at the same moment", async () => {
    const write = async (person: number) => {
      // Each person waits for one message before writing the next, while the three people overlap;
      // that is where one write could overwrite another's.
      for (let count = 0; count < 7; count += 1)
        await desk[person]!("support.addMessage", { body: `${person} ${count}` });
    };
    await Promise.all([0, 1, 2].map(write));
    // Three people with seven messages each make 21 different texts, "0 0" to "2 6". Counting
    // different texts keeps a message stored twice from hiding one that was lost.
    expect(new Set(central.snapshot.supportMessages.map(({ body }) => body)).size).toBe(21);
  });
});

test("a session that the server refuses is over, whatever is asked", async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  for (const request of ["sync.refresh", "security.createBackup"] as const) {
    const token = await signIn("admin");
    const setActive = (active: boolean) =>
      central.edit(({ users }) => {
        users.find(({ id }) => id === "admin")!.active = active;
      });
    setActive(false);
    const asked = request === "sync.refresh" ? ask(token, request) : command(token, request);
    await expect(asked).rejects.toMatchObject({ name: sessionEnded, message: "Token scaduto." });
    await expect(ask(token, "companies.list")).rejects.toMatchObject({ name: sessionEnded });
    setActive(true);
    // Being active again and signing in anew yields a new token; it must not revive the old one.
    await signIn("admin");
    await expect(ask(token, "companies.list")).rejects.toMatchObject({ name: sessionEnded });
  }
});

test("an invoice is written once, and its number given once, wherever the line is cut", async () => {
  central.edit(({ customers }) => {
    customers.push({ id: "c1", companyId: "company-initial", kind: "cliente" } as Counterparty);
  });
  const token = await signIn("platform");
  const write = () => command(token, "invoice.create", invoice({ customerId: "c1" }));
  const numbers = () => central.snapshot.invoices.map(({ number }) => number);

  // Here the server carries out the change and only its answer is lost, so the command must
  // recognise its own invoice and return number 1 without writing it again.
  central.next(routes.change, (request) => {
    central.answer(request);
    return { isCut: true };
  });
  expect(await write()).toMatchObject({ number: "1" });
  // This time the change is never carried out. The command fails, and the number 2 stays free for
  // the next attempt.
  central.next(routes.change, () => ({ isCut: true }));
  await expect(write()).rejects.toThrow("Server non raggiungibile");
  expect(numbers()).toEqual(["1"]);
  expect(await write()).toMatchObject({ number: "2" });
  expect(numbers()).toEqual(["1", "2"]);
});

test("a sign-out needs no server, and a refresh that ends after it brings nobody back", async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  const token = await signIn("admin");
  let answer = () => {};
  const asked = new Promise<void>((reached) => {
    // Holds the request for the revision: reached tells the test that it has arrived, and answer
    // lets it go on. Until then answer does nothing, which is why the test waits for asked first.
    central.next(routes.revision, async () => {
      reached();
      await new Promise<void>((resolve) => {
        answer = resolve;
      });
      return undefined as never;
    });
  });
  const late = command(token, "security.createBackup");
  // The command may fail before the expectation below listens to it; without this handler that
  // would count as an unhandled rejection.
  late.catch(() => {});
  await asked;
  // This promise never settles, so a sign-out that waited for the server would hang here.
  central.next(routes.logout, () => new Promise(() => {}));

  expect(await command(token, "auth.logout")).toEqual({ ok: true });
  answer();

  await expect(late).rejects.toThrow();
  await expect(ask(token, "companies.list")).rejects.toThrow(expired);
  await expect(store.load()).rejects.toThrow("Accedi per caricare i dati");
  expect(await ask(await signIn("operator"), "companies.list")).not.toHaveLength(0);
});
