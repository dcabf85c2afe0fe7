/*
 * Drives a RemoteSnapshotDataStore against a CentralServer that is started before each test and
 * closed after it. Tests change the server's document behind the store's back with server.edit and
 * queue special answers with server.next; a queued function that returns undefined lets the usual
 * answer follow. They then compare what the store holds with what the server holds, and count the
 * requests per route to show that nothing was asked or sent too often. The helpers read the shared
 * server variable when called, so a store has to be made inside a test. The last group mostly
 * calls requestApi and checkHealth, without a document.
 */
import { randomUUID } from "node:crypto";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { setTimeout as delay } from "node:timers/promises";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { markExported } from "../../../main/services/common/audit";
import { requestApi } from "../../../main/storage/api-client";
import { restOn } from "../../../main/storage/changes";
import { putRecord } from "../../../main/storage/draft";
import { RemoteSnapshotDataStore } from "../../../main/storage/remote-snapshot-store";
import { parseStoredSnapshot } from "../../../main/storage/snapshot-file";
import type {
  Company,
  Counterparty,
  ManagementSeriesPoint,
  PecMailboxSettings,
  Snapshot,
} from "../../../shared/contracts";
import { fullSecurityLog } from "../../support/archive";
import { type Answer, CentralServer, centralHash, centralPassword, routes } from "../../support/central-server";
import { office } from "../../support/requests";

const encryption = { algorithm: "test", name: "Chiave di prova", key: new Uint8Array(32) };
/**
 * As a queued answer this promise keeps a request open until the client's own time limit ends it.
 */
const hang = () => new Promise<never>(() => {});

let server: CentralServer;
beforeEach(async () => {
  server = await CentralServer.start(office());
});
afterEach(async () => {
  // Real timers come back before the server is closed, so that the closing does not depend on a
  // clock that a test has stopped.
  vi.useRealTimers();
  vi.restoreAllMocks();
  await server.close();
});

/**
 * The store is not signed in yet. Tests that wait for the time limit to run out pass a short one.
 */
function newStore(timeoutMs = 5000) {
  return new RemoteSnapshotDataStore({ baseUrl: server.baseUrl, timeoutMs }, "/tmp/api-cache", encryption);
}

/**
 * Signing in also loads the document. Each call gives a store with its own session and its own
 * copy, which is how two of them can come to hold different states of the same document.
 */
async function workstation(email = "platform@telvara.test") {
  const store = newStore();
  await store.authenticate(email, centralPassword);
  return store;
}

const question = { messages: [], temperature: 0.2, maxTokens: 180, conversationScope: "company-initial:2" };

/**
 * The returned function fits both store.mutate, where it changes a draft, and server.edit, where
 * it plays a colleague.
 */
const rename = (name: string) => (draft: Snapshot) => {
  draft.companies[0]!.ragioneSociale = name;
};
/**
 * Reads the server's own document, so it shows what was really saved and not what a store
 * believes.
 */
const storedName = () => server.snapshot.companies[0]!.ragioneSociale;

describe("document", () => {
  test("a change is sent as a package and stands on the server", async () => {
    const store = await workstation();
    const { email } = await store.refreshSession();
    expect(email).toBe("platform@telvara.test");
    const before = await store.load();

    const answer = await store.mutate((draft) => {
      rename("Nuova S.r.l.")(draft);
      draft.aiSettings.model = "other";
      return draft.companies[0];
    });
    // The callback returned a part of the draft; mutate hands back the finished object in its
    // place, the very one that load gives. The company that was not touched keeps its identity
    // too.
    expect(answer).toBe((await store.load()).companies[0]);
    expect((await store.load()).companies[1]).toBe(before.companies[1]);
    expect(storedName()).toBe("Nuova S.r.l.");
    expect(server.snapshot.aiSettings.model).toBe("other");
    expect(store.getRevision()).toBe(server.revision);

    // A callback that changes nothing still gives its result, here 2, but sends nothing: the count
    // of changes stays at 1.
    expect(await store.mutate((draft) => draft.companies.length)).toBe(2);
    expect(server.count(routes.snapshot, routes.change)).toEqual([1, 1]);

    const backup = Buffer.from([...(await store.exportBackupContent())].join(""));
    const { document } = await parseStoredSnapshot([backup], encryption);
    expect(document.companies[0]!.ragioneSociale).toBe("Nuova S.r.l.");
  });

  test("records that the migration completed or added can be saved, again and again", async () => {
    const { id, ragioneSociale } = server.snapshot.companies[0]!;
    // The server now holds less than the store will show, since loading completes the company and
    // adds the cost centre and the settings. A change must therefore be based on what the server
    // holds, not on the completed record, or it would be taken for a collision.
    server.edit((snapshot) => {
      snapshot.companies[0] = { id, ragioneSociale } as Company;
      snapshot.costCenters = [];
      Reflect.deleteProperty(snapshot, "kanbanCards");
      Reflect.deleteProperty(snapshot, "securitySettings");
    });
    const store = await workstation();
    // The second round shows that the store has learnt from the first what the server now holds.
    // It must alter the cost centre that the first round created, which is why one named Seconda
    // is left and not two.
    for (const name of ["Prima", "Seconda"]) {
      await store.mutate((draft) => {
        rename(name)(draft);
        draft.costCenters[0]!.name = name;
        draft.securitySettings.telemetryEnabled = name === "Prima";
      });
    }
    expect(server.snapshot.companies[0]).toMatchObject({ ragioneSociale: "Seconda", paese: "IT" });
    expect(server.snapshot.costCenters.map(({ name }) => name)).toEqual(["Seconda"]);
    expect(server.count(routes.snapshot)).toEqual([1]);
  });

  test("what the server adds to a change is taken over; what cannot be is loaded again", async () => {
    const store = await workstation();
    // Plays a server that completes a saved company with a further field. With no argument,
    // beforeHash is the hash of the value just sent, so the store can tie the completed record to
    // its own change. Any other hash does not fit, and the store has to load the document again.
    const confirmWith = (beforeHash: string | undefined) =>
      server.next(routes.change, (request) => {
        // The usual answer comes first because it stores the value as sent; the completed record
        // then replaces it.
        const answer = server.answer(request);
        const [change] = request.body.records;
        const stored = { ...change.value, rea: "MI-1" };
        server.snapshot.companies[0] = stored;
        const confirmed = {
          ...change,
          beforeHash: beforeHash ?? centralHash("companies", change.value),
          value: stored,
        };
        return { body: { ...(answer.body as object), confirmation: { records: [confirmed], settings: [] } } };
      });

    confirmWith(undefined);
    await store.mutate(rename("Prima"));
    expect((await store.load()).companies[0]).toMatchObject({ ragioneSociale: "Prima", rea: "MI-1" });
    expect(server.count(routes.snapshot)).toEqual([1]);

    confirmWith("of something else");
    await store.mutate(rename("Seconda"));
    expect((await store.load()).companies[0]).toMatchObject({ ragioneSociale: "Seconda", rea: "MI-1" });
    expect(server.count(routes.snapshot)).toEqual([2]);

    // This passes only if the store now knows the completed record as the server holds it.
    await store.mutate(rename("Terza"));
    expect(storedName()).toBe("Terza");
  });

  test("a change that fails leaves the server's document, which is loaded again only when there is another one", async () => {
    const store = await workstation();
    const before = await store.load();
    // An error in the callback ends the change before any request, so the one counted below is
    // that of the server's refusal.
    await expect(
      store.mutate((draft) => {
        rename("Mai")(draft);
        throw new Error("Rifiutata.");
      }),
    ).rejects.toThrow("Rifiutata.");
    server.next(routes.change, () => ({ status: 500, body: { error: "Disco pieno." } }));
    await expect(store.mutate(rename("Mai"))).rejects.toThrow("Disco pieno.");
    // It is the same object as before, not an equal copy: neither failure left a trace or made the
    // store load anew.
    expect(await store.load()).toBe(before);
    await store.refreshSession();
    expect(await store.load()).toBe(before);
    expect(server.count(routes.snapshot, routes.change, routes.revision)).toEqual([1, 1, expect.any(Number)]);

    // Here the server does save the change but answers with a refusal. The command fails, yet the
    // server's document has moved on, so the next refresh finds another revision and loads it.
    server.next(routes.change, (request) => {
      server.answer(request);
      return { status: 403, body: { error: "Risposta di un altro." } };
    });
    await expect(store.mutate(rename("Di un altro"))).rejects.toThrow("Risposta di un altro.");
    await store.refreshSession();
    expect((await store.load()).companies[0]!.ragioneSociale).toBe("Di un altro");
  });

  test("the whole document can be sent too", async () => {
    const store = await workstation();
    // The change that follows shows that the store can go on from the state it has just sent as a
    // whole.
    await store.save();
    await store.mutate(rename("Dopo"));
    expect(storedName()).toBe("Dopo");
  });
});

test("what is the same after a colleague's change stays the same object; what is not comes in its place", async () => {
  server.edit((snapshot) => {
    // The migration completes one record and adds others, each time anew.
    snapshot.companies[1] = { id: "company-other", ragioneSociale: "Seconda" } as Company;
    snapshot.costCenters = [];
  });
  const store = await workstation();
  const before = await store.load();
  server.edit((snapshot) => {
    snapshot.companies[0]!.ragioneSociale = "Del collega";
    snapshot.users.push({ ...snapshot.users[0]!, id: "new" });
  });
  // With true the server is asked even though the document was loaded a moment ago.
  await store.refreshSession(true);
  const after = await store.load();
  expect(server.count(routes.snapshot)).toEqual([2]);
  // Lists are compared by identity. The completed company and the added cost centres are built
  // anew at each load, so they would show up here if equal content did not bring back the former
  // objects.
  const changed = Object.entries(after).filter(([key, value]) => value !== Reflect.get(before, key));
  expect(changed.map(([key]) => key)).toEqual(["companies", "users"]);
  expect(after.companies[0]!.ragioneSociale).toBe("Del collega");
  expect(after.companies[1]).toBe(before.companies[1]);
  // The last user is the new one and has no counterpart, so it is left out of the comparison.
  expect(after.users.slice(0, -1).every((user, place) => user === before.users[place])).toBe(true);

  // A record that a colleague's newer version has completed is known by what the server has now.
  server.edit((snapshot) => {
    snapshot.companies[1] = structuredClone(after.companies[1]!);
  });
  await store.refreshSession(true);
  await store.mutate((draft) => {
    draft.companies[1]!.ragioneSociale = "Terza";
  });
  expect(server.snapshot.companies[1]!.ragioneSociale).toBe("Terza");
});

describe("two workstations", () => {
  const point = (revenues: number) =>
    ({ companyId: "company-initial", year: 2026, month: "Gen", revenues }) as ManagementSeriesPoint;

  test("derived figures are computed again on the newer document", async () => {
    const store = await workstation();
    // The colleague's edit happens when the change is already on its way, and the usual answer
    // then finds a newer document. The callback first runs without a point and gives 1; run again
    // on the colleague's 100 it gives 101, the figure that must be saved.
    server.next(routes.change, () => {
      server.edit((snapshot) => {
        snapshot.managementSeries = [point(100)];
        snapshot.companies[1]!.ragioneSociale = "Del collega";
      });
      return undefined;
    });
    await store.mutate((draft) => {
      draft.managementSeries = [point((draft.managementSeries[0]?.revenues ?? 0) + 1)];
    });
    expect(server.snapshot.managementSeries).toEqual([point(101)]);
    expect((await store.load()).companies[1]!.ragioneSociale).toBe("Del collega");
  });

  test("three collisions are enough", async () => {
    const store = await workstation();
    let revenues = 100;
    const collide = () => {
      // The figure differs each time, so that every attempt meets a document newer than the one it
      // was computed on.
      server.edit((snapshot) => {
        revenues += 1;
        snapshot.managementSeries = [point(revenues)];
      });
      return undefined;
    };
    // One collision more than needed is queued: a fourth attempt would meet it and raise the count
    // above 3.
    for (let attempt = 1; attempt <= 4; attempt += 1) server.next(routes.change, collide);
    const change = store.mutate((draft) => {
      draft.managementSeries = [point(1)];
    });
    await expect(change).rejects.toMatchObject({ name: "RemoteSnapshotConflictError", status: 409 });
    expect(server.count(routes.change)).toEqual([3]);
  });

  test("a record that both create is the first one's", async () => {
    const [anna, bruno] = [await workstation(), await workstation("admin@telvara.test")];
    // Both use the same id, and neither store knew such a record when its user signed in. The
    // second creation must not replace the first.
    const setUp = (author: string) => (draft: Snapshot) =>
      putRecord(draft.pecMailboxSettings, { id: "pec-c1", username: author } as PecMailboxSettings);
    await anna.mutate(setUp("Anna"));
    await expect(bruno.mutate(setUp("Bruno"))).rejects.toThrow("versione piu recente");
    expect(server.snapshot.pecMailboxSettings).toMatchObject([{ username: "Anna" }]);
  });

  test("two exports at the same moment both count, but nobody's settings are overwritten", async () => {
    const stores = [await workstation(), await workstation("admin@telvara.test"), await workstation()] as const;
    // The second store still works on the document from before the first export, but its change to
    // the same settings is accepted. The third store is kept back for the real collision below.
    for (const store of stores.slice(0, 2)) {
      await store.mutate((draft) => {
        markExported(draft);
        draft.sdiProviderSettings.lastSyncAt = new Date().toISOString();
      });
    }
    // The third store has not seen this 5. Its 30 would silently replace it, so the change is
    // refused instead of being run again.
    server.edit(({ securitySettings }) => {
      securitySettings.autoLockMinutes = 5;
    });
    const change = stores[2].mutate((draft) => {
      draft.securitySettings.autoLockMinutes = 30;
    });
    await expect(change).rejects.toThrow("versione piu recente");
  });

  test("whoever comes second with the same record is told, and sees the first one's", async () => {
    const [anna, bruno] = [await workstation(), await workstation("admin@telvara.test")];
    await anna.mutate(rename("Di Anna"));
    await expect(bruno.mutate(rename("Di Bruno"))).rejects.toThrow("versione piu recente");
    expect((await bruno.load()).companies[0]!.ragioneSociale).toBe("Di Anna");
    // The refusal has brought the newer document into this store, so the same change now rests on
    // what the server holds.
    await bruno.mutate(rename("Di Bruno"));
    expect(storedName()).toBe("Di Bruno");
  });

  test("nobody deletes what a colleague has just changed", async () => {
    const [anna, bruno] = [await workstation(), await workstation("admin@telvara.test")];
    // The id is taken from the server, so both attempts aim at the same company. The first is
    // refused because this store still knows the company under its former name.
    const removeFirst = (draft: Snapshot) => {
      const [first] = server.snapshot.companies;
      draft.companies = draft.companies.filter(({ id }) => id !== first!.id);
    };
    await anna.mutate(rename("Di Anna"));
    await expect(bruno.mutate(removeFirst)).rejects.toThrow("versione piu recente");
    expect(storedName()).toBe("Di Anna");
    // Who has seen the change may do so.
    await bruno.mutate(removeFirst);
    expect(server.snapshot.companies).toHaveLength(1);
  });

  test("a change that rests on a record runs again when a colleague has changed that one, which it leaves as it is", async () => {
    // The migration completes the record: the server has to find what it holds itself.
    server.edit((snapshot) => {
      snapshot.companies[0] = { id: "company-initial", ragioneSociale: "Prima" } as Company;
    });
    const [anna, bruno] = [await workstation(), await workstation("admin@telvara.test")];
    const before = structuredClone(server.snapshot.companies);
    const note = (id: string) => (draft: Snapshot) => {
      const { ragioneSociale } = draft.companies[0]!;
      if (ragioneSociale === "Chiusa") throw new Error("L'azienda e chiusa.");
      // The company is only read here, so the change alone would not carry it to the server. This
      // names it as something the change depends on, and a colleague's edit of it then counts as a
      // collision.
      restOn(draft, "companies", "company-initial");
      draft.customers.unshift({ id, companyId: "company-initial" } as Counterparty);
    };
    await anna.mutate(note("a"));
    // Resting on the company must not write back the completed form that the store holds of it.
    expect(server.snapshot.companies).toEqual(before);
    // Another customer was added in the meantime, but the company is the same, so this goes
    // through.
    await bruno.mutate(note("b"));
    await anna.mutate(rename("Chiusa"));
    // This store still sees the name Prima, so the first run passes the check. The server reports
    // the collision, the callback runs again on the newer document, finds Chiusa and throws;
    // customer c is not saved.
    await expect(bruno.mutate(note("c"))).rejects.toThrow("L'azienda e chiusa.");
    expect(server.snapshot.customers.map(({ id }) => id)).toEqual(["a", "b"]);
  });

  test("a colleague's change is seen even when one's own follows it", async () => {
    const [anna, bruno] = [await workstation(), await workstation("admin@telvara.test")];
    await anna.mutate(rename("Di Anna"));
    await bruno.mutate((draft) => {
      draft.companies[1]!.ragioneSociale = "Di Bruno";
    });
    // The store's own change was made on top of a revision it had not loaded. If it took the
    // resulting revision for its own state, this refresh would find nothing new and Anna's name
    // would stay unseen.
    await bruno.refreshSession(true);
    expect((await bruno.load()).companies.map(({ ragioneSociale }) => ragioneSociale)).toEqual(["Di Anna", "Di Bruno"]);
  });

  test("a full log takes the events of both and gives up its oldest", async () => {
    server.edit((snapshot) => {
      snapshot.securityEvents = fullSecurityLog();
    });
    const stores = [await workstation(), await workstation("admin@telvara.test")];
    // A store shows the newest event first, while the server's list below begins with the oldest.
    expect((await stores[1]!.load()).securityEvents[0]!.id).toBe("event-499");
    for (const store of stores) {
      await store.appendSecurityEvent({ action: "auth.login", status: "success", message: "" });
    }

    // The log stays at 500, so the two sign-ins push out the two oldest events and the list now
    // begins with event-2.
    const ids = server.snapshot.securityEvents.map(({ id }) => id);
    expect(ids).toHaveLength(500);
    expect(ids.slice(0, 2)).toEqual(["event-2", "event-3"]);
    expect((await stores[1]!.load()).securityEvents.map(({ action }) => action).slice(0, 3)).toEqual([
      "auth.login",
      "auth.login",
      "invoice.create",
    ]);
  });
});

/** Holds the next answer of a route back until the returned function is called. */
function delayNext(route: string, status?: number): () => void {
  let deliver = () => {};
  // The function given to a promise runs at once, so deliver is already the real one when it is
  // returned.
  const delay = new Promise<void>((resolve) => {
    deliver = resolve;
  });
  server.next(route, async (request) => {
    // The server acts on the request immediately; just its answer is late. A given status then
    // replaces the one it would have had.
    const answer = server.answer(request);
    await delay;
    return { ...answer, status };
  });
  return deliver;
}

describe("session", () => {
  test("a refresh asks no more than it must", async () => {
    // Only the clock that measures intervals is held; network and timeouts go on in real time.
    vi.useFakeTimers({ toFake: ["performance"] });
    const store = await workstation();
    const asked = () => server.count(routes.revision, routes.snapshot);
    await store.refreshSession();
    // The document has just been loaded at sign-in, so this refresh asks nothing. After 2000 ms it
    // asks for the revision, and for the document only if the revision differs.
    expect(asked()).toEqual([0, 1]);

    vi.advanceTimersByTime(2000);
    await store.refreshSession();
    expect(asked()).toEqual([1, 1]);

    server.edit((snapshot) => {
      snapshot.users.find(({ id }) => id === "platform")!.fullName = "Nuovo nome";
    });
    vi.advanceTimersByTime(2000);
    expect((await store.refreshSession()).fullName).toBe("Nuovo nome");
    expect(asked()).toEqual([2, 2]);

    const before = await store.load();
    // Two refreshes at the same moment share one request: the revision count goes from 2 to 3, not
    // to 4.
    await Promise.all([store.refreshSession(true), store.refreshSession(true)]);
    expect(asked()).toEqual([3, 2]);
    expect(await store.load()).toBe(before);
  });

  test("a long document is not asked for again and again, unless a command needs it", async () => {
    vi.useFakeTimers({ toFake: ["performance"] });
    // The first load appears to take 10 seconds, and the pause before the next unforced one grows
    // with it.
    server.next(routes.snapshot, () => {
      vi.advanceTimersByTime(10_000);
      return undefined;
    });
    const store = await workstation();
    const [anna, bruno] = ["Di Anna", "Di Bruno"];
    const seen = async () => (await store.load()).companies[0]!.ragioneSociale;
    // Each row gives the name, the wait, whether the refresh is forced and whether the name is
    // then seen. After a load of 10 seconds, 20 seconds are too short a wait; the second row
    // brings it to 30 seconds, which is enough. The forced refresh of the last row waits for
    // nothing.
    for (const [name, waitMs, force, isSeen] of [
      [anna, 20_000, false, false],
      [anna, 10_000, false, true],
      [bruno, 0, true, true],
    ] as const) {
      server.edit((snapshot) => rename(name)(snapshot));
      vi.advanceTimersByTime(waitMs);
      await store.refreshSession(force);
      expect((await seen()) === name).toBe(isSeen);
    }
  });

  test("signing out forgets everything at once, with or without the server", async () => {
    const store = await workstation();
    const deliver = delayNext(routes.password);
    const renewal = store.changePassword(centralPassword, "Un-altra-password-2");
    // The renewal must have reached the server before signing out, otherwise there would be no
    // late answer to test.
    await vi.waitFor(() => expect(server.count(routes.password)).toEqual([1]));
    server.next(routes.logout, hang);
    // Signing out is not awaited, since the server does not answer it. The store has to forget its
    // session before that, or the new token that arrives next would bring the session back.
    store.logout().catch(() => {});
    deliver();
    await renewal.catch(() => {});
    await expect(store.load()).rejects.toThrow("Accedi per caricare i dati Telvara dal server.");
    await expect(store.mutate(rename("Mai"))).rejects.toThrow("Accedi per caricare i dati Telvara dal server.");
    await expect(store.refreshSession(true)).rejects.toThrow("Sessione server non inizializzata.");
    expect(store.getRevision()).toBeUndefined();
  });

  test("an answer to a former user changes nothing for the next one", async () => {
    const store = await workstation();
    // One late answer says that the session is invalid, the other brings a revision. Both belong
    // to the former user and must neither sign out the next one nor touch the document.
    const deliverAnswers = [delayNext(routes.chat, 401), delayNext(routes.revision)];
    const outcomes = Promise.allSettled([store.completeWithKelvo(question), store.refreshSession(true)]);
    await vi.waitFor(() => expect(server.count(routes.chat, routes.revision)).toEqual([1, 1]));

    await store.logout();
    const next = await store.authenticate("operator@telvara.test", centralPassword);
    for (const deliver of deliverAnswers) deliver();
    expect((await outcomes).map(({ status }) => status)).toEqual(["rejected", "rejected"]);
    expect(await store.refreshSession()).toEqual(next);
    expect((await store.load()).companies).toHaveLength(2);
  });

  test("a session that the server has ended needs a new sign-in; a refused sign-in changes nothing", async () => {
    const store = await workstation();
    // A refused sign-in leaves the existing session in place, as the load after it shows. A 401 to
    // a change, in contrast, ends the session.
    await expect(store.authenticate("platform@telvara.test", "sbagliata")).rejects.toThrow("Credenziali non valide.");
    await store.load();
    server.next(routes.change, () => ({ status: 401, body: { error: "Token scaduto." } }));
    await expect(store.mutate(rename("Mai"))).rejects.toMatchObject({ name: "RemoteAuthenticationError" });
    await expect(store.load()).rejects.toThrow("Accedi per caricare");
  });

  test("a new password gives a new token, with which the work goes on", async () => {
    const store = await workstation();
    const deliverRefusal = delayNext(routes.chat, 401);
    // Both requests start with the former token. The late 401 concerns that token alone, so it
    // fails its own request but must not end the session, which has a new token by then.
    const former = Promise.allSettled([store.completeWithKelvo(question), store.mutate(rename("Prima"))]);
    await store.changePassword(centralPassword, "Un-altra-password-2");
    deliverRefusal();
    expect((await former).map(({ status }) => status)).toEqual(["rejected", "fulfilled"]);
    await store.mutate(rename("Dopo"));
    expect(storedName()).toBe("Dopo");
  });

  // The last column counts the requests to the present and the older route. A 409 is tried again
  // on the same route, which gives 2 and 0; a 404 leads to the older route, which gives 1 and 1.
  test.each([
    ["at the second try", [409], [2, 0]],
    ["at an older server", [404], [1, 1]],
  ])("legal documents are accepted %s", async (_, refusals, asked) => {
    const store = await workstation();
    for (const status of refusals) server.next(routes.legal, () => ({ status, body: "<html>" }));
    const session = await store.acceptLegalDocuments([{ documentId: "tlr-terms", version: "1.1.0" }], false, "1.0.0");
    expect(session.legalAcceptances).toMatchObject([{ documentId: "tlr-terms" }]);
    expect(server.count(routes.legal, routes.olderLegal)).toEqual(asked);
    expect(server.count(routes.snapshot)).toEqual([1]);
    expect((await store.refreshSession(true)).id).toBe(session.id);
  });

  test("a server that knows neither way of accepting has to be updated", async () => {
    const store = await workstation();
    for (const route of [routes.legal, routes.olderLegal]) server.next(route, () => ({ status: 404 }));
    await expect(store.acceptLegalDocuments([], false, "1.0.0")).rejects.toThrow("deve essere aggiornato");
  });
});

describe("a change without an answer", () => {
  // The random value makes every run of the callback differ, so a change that was run again could
  // not pass for the one first sent. The void keeps the new length of the list from becoming the
  // result.
  const customer = (id: string) => (draft: Snapshot) =>
    void draft.customers.unshift({ id, companyId: "company-initial", rea: randomUUID() } as object as Counterparty);
  // The one-letter ids of these tests are picked out from any longer ones in the list.
  const stored = () => server.snapshot.customers.map(({ id }) => id).filter((id) => id.length === 1);
  const sent = () => server.count(routes.change)[0];
  const cut = () => ({ isCut: true });
  const unconfirmed = "non ha confermato il salvataggio";

  /** Takes a change, and then does something else than to say so. */
  const take = (then: () => Answer | Promise<Answer>) =>
    server.next(routes.change, (request) => {
      server.answer(request);
      return then();
    });
  // Alters the very record that was sent, so that the server's copy no longer shows whether the
  // change had arrived.
  const editCustomer = () =>
    server.edit(({ customers }) => {
      customers.find(({ id }) => id === "a")!.denominazione = "Del collega";
    });

  test.each<[string, () => Answer | Promise<Answer>]>([
    ["the line is cut", cut],
    ["a gateway gives up", () => ({ status: 504, body: "<html>" })],
    ["the server fails over something else", () => ({ status: 500, body: { error: "Disco pieno." } })],
    ["the answer never comes", hang],
    ["the answer is empty", () => ({ body: "" })],
    [
      "a colleague changes something else",
      () => {
        server.edit((snapshot) => rename("Del collega")(snapshot));
        return cut();
      },
    ],
    [
      "the server starts anew",
      async () => {
        // The restart is not awaited, so the line is cut while the server is going down. The store
        // has to keep asking until it is back.
        server.close().then(() => server.open());
        return cut();
      },
    ],
  ])("counts as made when the server has it, although %s", async (_, then) => {
    // The short limit lets the row whose answer never comes finish quickly.
    const store = newStore(300);
    await store.authenticate("platform@telvara.test", centralPassword);
    take(then);
    await store.mutate(customer("a"));
    // One request is enough: the store finds out that the server has the record and does not send
    // it again. The next customer shows that it also goes on from the right state.
    expect([stored(), sent()]).toEqual([["a"], 1]);
    expect((await store.load()).customers.filter(({ id }) => id === "a")).toHaveLength(1);
    await store.mutate(customer("b"));
    expect(stored()).toEqual(["a", "b"]);
  });

  test.each<[string, () => Answer]>([
    ["Server non raggiungibile", cut],
    ["non ha confermato", () => ({ body: "" })],
  ])(
    "has failed when the server has answered that it is not there, and can be made again: %s",
    async (reason, answer) => {
      const store = await workstation();
      // The queued answer does not pass the request to the server, so nothing is stored. The
      // server can still be asked, which makes the failure certain, and the store leaves a new
      // attempt to its user.
      server.next(routes.change, answer);
      await expect(store.mutate(customer("a"))).rejects.toThrow(reason);
      expect([stored(), sent()]).toEqual([[], 1]);
      await store.mutate(customer("a"));
      expect(stored()).toEqual(["a"]);
    },
  );

  test("may be made as long as nobody can tell", async () => {
    const store = newStore(300);
    await store.authenticate("platform@telvara.test", centralPassword);
    // Three uncertain cases follow: a request that may still be worked on, a saved record that a
    // colleague altered at once, and a saved record whose session has ended, so that the store
    // cannot ask. Each is reported as unconfirmed and sent once, hence 3 requests for a and b.
    server.next(routes.change, hang);
    await expect(store.mutate(customer("a"))).rejects.toThrow(unconfirmed);
    take(() => {
      editCustomer();
      return cut();
    });
    await expect(store.mutate(customer("a"))).rejects.toThrow(unconfirmed);
    take(() => {
      server.endSessions();
      return cut();
    });
    await expect(store.mutate(customer("b"))).rejects.toThrow(unconfirmed);
    expect([stored(), sent()]).toEqual([["a", "b"], 3]);
  });

  test("is not made twice when it arrives after its user was told that it may be missing", async () => {
    const store = newStore(300);
    await store.authenticate("platform@telvara.test", centralPassword);
    // The number follows from the customers already there: with none it is 1, and with 1 present
    // it is 2. Ids that are not numbers do not count.
    const next = (draft: Snapshot) =>
      customer(String(draft.customers.filter(({ id }) => Number(id)).length + 1))(draft);
    let arrive = () => {};
    server.next(routes.change, (request) => {
      // The request is kept and not carried out, so that it can arrive later, when its user has
      // already been told.
      arrive = () => void server.answer(request);
      return hang();
    });
    await expect(store.mutate(next)).rejects.toThrow(unconfirmed);
    await store.mutate(rename("Nuova S.r.l."));
    // The late request is carried out just before the repeated one, which also carries number 1
    // and so collides. Simply run again, the callback would add the same customer as 2; the store
    // has to recognise its earlier change and say that it is saved.
    server.next(routes.change, () => {
      arrive();
      return undefined;
    });
    await expect(store.mutate(next)).rejects.toThrow("risulta salvata");
    expect(stored()).toEqual(["1"]);
    // Now the user knows of the first customer, so a further one is meant and gets number 2.
    await store.mutate(next);
    expect(stored()).toEqual(["1", "2"]);
  });

  test("has failed at once where nobody could be reached", async () => {
    const store = await workstation();
    await server.close();
    // As before every command.
    await store.refreshSession(true).catch(() => {});
    // A refused connection means that the request cannot have arrived, so this is a plain failure
    // and not an unconfirmed one. The session outlasts it, and the same store saves once the
    // server is open.
    await expect(store.mutate(customer("a"))).rejects.toThrow("connessione rifiutata");
    await server.open();
    await store.mutate(customer("a"));
    expect(stored()).toEqual(["a"]);
  });
});

describe("connection", () => {
  test("an answer of any length and layout is read, record by record", async () => {
    // Quotes, a backslash, brackets and a line break within a text must not be taken for the
    // structure of the answer, and characters of several bytes may be split between two pieces.
    const letters = 'perché "\\" €\n]}{[,';
    // The text is repeated from once, where id % 7 is 0, to 1297 times, where it is 6, so short
    // records stand beside ones of many kilobytes.
    const records = Array.from({ length: 60 }, (_, id) => ({
      id,
      text: letters.repeat(1 + (id % 7) ** 4),
      list: [[id], {}],
    }));
    const answer = {
      snapshot: { empty: [], records, others: records.slice(5), settings: { list: ["a", "b"] } },
      revision: 7,
    };
    for (const indent of [0, 2, 3]) {
      server.next(routes.revision, () => ({ body: JSON.stringify(answer, null, indent) }));
      const config = { baseUrl: server.baseUrl, timeoutMs: 5000 };
      const seen: unknown[] = [];
      const keep = (record: unknown, keys: string[], place: number) => {
        // The others list holds the same objects from the sixth on. The check of the key keeps
        // them out, so each place must equal the id.
        if (keys[1] === "records") seen.push([place, (record as { id: number }).id]);
        return record;
      };
      expect(await requestApi(config, { method: "GET", path: "/api/core-gateway/revision", keep })).toEqual(answer);
      expect(seen).toEqual(records.map(({ id }) => [id, id]));
    }
  });

  test("records are taken before the rest of the answer is there: no text has to hold it all", async () => {
    let take = (_: unknown) => {};
    const first = new Promise((resolve) => {
      take = resolve;
    });
    const waiting = createServer(async (_, response) => {
      // The answer stops in the middle of the second record and goes on only when the first has
      // been handed over. A reader that waited for the whole would wait for ever.
      response.write('{"snapshot":{"invoices":[{"id":"a"},{"id":');
      expect(await first).toEqual({ id: "a" });
      response.end('"b"}]},"revision":7}');
    });
    await new Promise<void>((resolve) => waiting.listen(0, "127.0.0.1", resolve));
    const { port } = waiting.address() as AddressInfo;
    // It is called for the second record as well, but a promise that is resolved stays as it is.
    const keep = (record: unknown) => {
      take(record);
      return record;
    };
    const config = { baseUrl: `http://127.0.0.1:${port}`, timeoutMs: 5000 };
    expect(await requestApi(config, { method: "GET", path: "/", keep })).toEqual({
      snapshot: { invoices: [{ id: "a" }, { id: "b" }] },
      revision: 7,
    });
    waiting.close();
  });

  test("an answer may take as long as it keeps coming", async () => {
    // Eight pieces 40 ms apart take about 320 ms, more than twice the limit of 150, though no
    // single pause comes near it. Blanks before the braces are valid JSON, so the result is an
    // empty object.
    const [piece, pieces] = [Buffer.alloc(1000, " "), 8];
    const slow = createServer(async (_, response) => {
      for (let sent = 0; sent < pieces; sent += 1) {
        response.write(piece);
        await delay(40);
      }
      response.end("{}");
    });
    await new Promise<void>((resolve) => slow.listen(0, "127.0.0.1", resolve));
    const { port } = slow.address() as AddressInfo;
    const config = { baseUrl: `http://127.0.0.1:${port}`, timeoutMs: 150 };
    expect(await requestApi(config, { method: "GET", path: "/" })).toEqual({});
    slow.close();
  });

  // An error text from the server is shown as it is; a page that is not JSON gives a general
  // message with the status.
  test.each<[string, { status: number; body?: unknown }, string]>([
    ["its own words", { status: 503, body: { error: "Manutenzione." } }, "Manutenzione."],
    ["a proxy's page", { status: 502, body: "<html>" }, "API Telvara non raggiungibile (502)."],
  ])("a refusal carries %s", async (_, answer, message) => {
    server.next("GET /api/core-gateway/health", () => answer);
    await expect(newStore().checkHealth()).rejects.toThrow(message);
  });

  test("a server that is silent or gone is named as such", async () => {
    server.next("GET /api/core-gateway/health", hang);
    await expect(newStore(50).checkHealth()).rejects.toThrow("API Telvara non raggiungibile: timeout connessione.");
    const store = newStore();
    await server.close();
    await expect(store.checkHealth()).rejects.toThrow("Server non raggiungibile: connessione rifiutata");
    // A running server is put in place again for afterEach to close.
    server = await CentralServer.start(office());
  });

  // The limit for Kelvo follows the configured one but stays between 30 and 90 seconds: 15 is
  // raised to 30, 45 is kept and 120 is cut to 90.
  test.each([
    [15_000, 30_000],
    [45_000, 45_000],
    [120_000, 90_000],
  ])("Kelvo may take longer than other answers: with %i ms it has %i", async (timeoutMs, expected) => {
    const store = newStore(timeoutMs);
    await store.authenticate("platform@telvara.test", centralPassword);
    expect(await store.completeWithKelvo(question)).toEqual({ content: "Risposta", model: "kelvo" });
    expect(server.requests.at(-1)!.body).toEqual(question);

    // The timers are replaced only after sign-in and a first real answer, which thus run normally.
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
    server.next(routes.chat, hang);
    const outcome = vi.fn();
    const answer = store.completeWithKelvo(question).catch(outcome);
    // The clock moves before the request is seen at the server, so the time limit has to be
    // running as soon as the call is made. At 100 ms before the limit nothing may have failed; 200
    // ms more go past it.
    vi.advanceTimersByTime(expected - 100);
    await vi.waitFor(() => expect(server.count(routes.chat)).toEqual([2]));
    expect(outcome).not.toHaveBeenCalled();
    vi.advanceTimersByTime(200);
    await answer;
    expect(outcome).toHaveBeenCalled();
  });
});
