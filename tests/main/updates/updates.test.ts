import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Desktop, UpdateClient, UpdateEvent } from "../../../main/desktop";
import { updatesRequests } from "../../../main/services/updates/requests";
import { application } from "../../support/requests";

const onlyInstalled = "Aggiornamenti automatici disponibili solo nell'app installata.";
const minute = 60_000;

// The timers must be fake before installed starts the service, or its background looks would run
// on real time. Warnings are silenced because failed checks are part of what is tested.
beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, "warn").mockReturnValue();
});

// Stubbed environment variables would otherwise reach the next test and change which feed is tried
// there.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

/** An installed application whose update client tells what a test wants. Checks fail with the given texts, in turn. */
function installed(edition: Desktop["edition"] = "standard", failures: (string | undefined)[] = []) {
  // A listener that does nothing stands here until the service registers its own through onEvent.
  // Both tell and the checks read the variable when they run, so they reach the registered one.
  let listener = (_event: UpdateEvent) => {};
  const client = {
    onEvent: (given: typeof listener) => {
      listener = given;
    },
    setFeed: vi.fn(),
    quitAndInstall: vi.fn(),
    checkForUpdates: vi.fn(async () => {
      listener({ type: "checking" });
      // Each check uses up one entry. An undefined entry, like an exhausted list, means success,
      // so ["ENOTFOUND", undefined] fails once and then finds nothing new.
      const failure = failures.shift();
      if (!failure) return listener({ type: "not-available" });
      const error = new Error(failure);
      listener({ type: "error", error });
      // One failure arrives twice, as an error event and as a rejected promise. The service has to
      // cope with both and still answer the request with a status.
      throw error;
    }),
  } satisfies UpdateClient;
  const app = application({}, { isPackaged: true, edition, version: "1.0.40", updateClient: client });
  updatesRequests.start(app.services);
  return {
    client,
    tell: (event: UpdateEvent) => listener(event),
    status: () => app.ask("operator", "app.updateStatus"),
    check: () => app.command("operator", "app.checkUpdates"),
    install: () => app.command("operator", "app.installUpdate"),
  };
}

test("a development run is never updated", async () => {
  const app = application();
  const disabled = { state: "disabled", currentVersion: "1.0.0", message: onlyInstalled };
  expect(await app.ask("support", "app.updateStatus")).toEqual(disabled);
  // Even a check that can't take place records when it was asked for, and the state stays
  // disabled.
  expect(await app.command("support", "app.checkUpdates")).toEqual({ ...disabled, lastCheckedAt: expect.any(String) });
  expect(await app.command("support", "app.installUpdate")).toMatchObject(disabled);
});

test("the status follows the update client and keeps what a change does not name", async () => {
  const { tell, status } = installed();
  expect(await status()).toEqual({
    state: "idle",
    currentVersion: "1.0.40",
    message: "Controllo aggiornamenti automatico pronto.",
  });
  // The steps build on each other and their order matters. "downloading" names no version and
  // still shows 1.0.41 from the step before; "downloaded" names no percentage and moves it from
  // 42.5 to 100. The message rounds 42.5 to 43, while the field keeps the exact number.
  const steps: [UpdateEvent, object][] = [
    [{ type: "checking" }, { state: "checking", message: "Controllo aggiornamenti stabile in corso." }],
    [
      { type: "available", version: "1.0.41" },
      {
        state: "available",
        message: "Aggiornamento 1.0.41 disponibile. Download in corso.",
        availableVersion: "1.0.41",
      },
    ],
    [
      { type: "downloading", percent: 42.5 },
      {
        state: "downloading",
        message: "Download aggiornamento 43%.",
        downloadPercent: 42.5,
        availableVersion: "1.0.41",
      },
    ],
    [
      { type: "downloaded", version: "1.0.41" },
      {
        state: "downloaded",
        message: "Aggiornamento 1.0.41 scaricato. Riavvia per installarlo.",
        downloadPercent: 100,
      },
    ],
    [{ type: "not-available" }, { state: "not-available", message: "Nessun aggiornamento disponibile." }],
  ];
  for (const [event, expected] of steps) {
    tell(event);
    expect(await status()).toMatchObject(expected);
  }
  // "not-available" changes state and message but does not clear the version and percentage of the
  // earlier steps.
  expect(await status()).toMatchObject({ availableVersion: "1.0.41", downloadPercent: 100 });
});

test("the background looks five seconds after the start and every five minutes, unless something is under way", async () => {
  const { client, tell } = installed();
  // Clearing the mock makes each result count its own stretch of time and keeps the check's
  // behaviour. The async advance lets the promises of one look settle before the next timer fires.
  const checksAfter = async (time: number) => {
    client.checkForUpdates.mockClear();
    await vi.advanceTimersByTimeAsync(time);
    return client.checkForUpdates.mock.calls.length;
  };
  expect(await checksAfter(4_999)).toBe(0);
  expect(await checksAfter(1)).toBe(1);
  // Ten minutes hold two looks, five minutes apart.
  expect(await checksAfter(10 * minute)).toBe(2);
  tell({ type: "downloading", percent: 1 });
  expect(await checksAfter(5 * minute)).toBe(0);
  // An error ends the download, so the next look takes place again. A finished download blocks the
  // looks as a running one does, since it waits to be installed.
  tell({ type: "error", error: new Error("rotto") });
  expect(await checksAfter(5 * minute)).toBe(1);
  tell({ type: "downloaded", version: "1.0.41" });
  expect(await checksAfter(5 * minute)).toBe(0);
});

// The text of the error chooses the message, and the edition chooses the name of the channel in
// it. "latest.yml: 404" holds a 404 like the case before, but the file name leads to the message
// about the manifest. A text that fits no known case is passed on after a general opening.
test.each([
  [
    "standard",
    "getaddrinfo ENOTFOUND",
    "Server aggiornamenti stabile non raggiungibile. Verifica il canale configurato e riprova.",
  ],
  ["nimbra", "net::404", "Server aggiornamenti Nimbra non raggiungibile. Verifica il canale configurato e riprova."],
  ["standard", "latest.yml: 404", "Manifest aggiornamenti non trovato: manca latest.yml nel canale update."],
  ["nimbra", "disco pieno", "Auto-update non disponibile: disco pieno"],
] as const)("a failed check is no refused request (%s, %s)", async (edition, failure, message) => {
  // The command resolves with the state "error"; it must not reject, though the client's own
  // promise does.
  const { check } = installed(edition, [failure]);
  expect(await check()).toMatchObject({ state: "error", message });
});

test("the feed of the local machine is tried once, where that is switched on", async () => {
  const local = "http://127.0.0.1:8787/win";
  // "yes" doesn't switch the local feed on: the first failure is final. Below, "1" does.
  vi.stubEnv("TELVARA_ENABLE_LOCAL_UPDATE_FEED", "yes");
  const without = installed("standard", ["ENOTFOUND"]);
  expect(await without.check()).toMatchObject({ state: "error" });

  vi.stubEnv("TELVARA_ENABLE_LOCAL_UPDATE_FEED", "1");
  // The first check takes two entries: ENOTFOUND on the usual feed, then success after the switch
  // to the local one. The third entry is left for the second check, which fails without another
  // switch, so setFeed stays at one call.
  const { client, check, tell, status } = installed("standard", ["ENOTFOUND", undefined, "ENOTFOUND"]);
  expect(await check()).toMatchObject({ state: "not-available" });
  expect(client.setFeed.mock.calls).toEqual([[local]]);
  tell({ type: "checking" });
  expect(await status()).toMatchObject({ message: "Controllo aggiornamenti sul feed locale." });
  expect(await check()).toMatchObject({ state: "error" });
  expect(client.setFeed).toHaveBeenCalledTimes(1);

  // The local switch is still on here. The edition with a configured address of its own gets that
  // address and does not fall back to the local feed when the check fails.
  vi.stubEnv("TELVARA_NIMBRA_UPDATE_URL", "https://prova.telvara.test/nimbra");
  const nimbra = installed("nimbra", ["ENOTFOUND"]);
  expect(await nimbra.check()).toMatchObject({ state: "error" });
  expect(nimbra.client.setFeed.mock.calls).toEqual([["https://prova.telvara.test/nimbra"]]);
});

test("only a downloaded update is installed, five seconds after the request", async () => {
  const { client, tell, install } = installed();
  tell({ type: "available", version: "1.0.41" });
  // An available version is not enough: the request is answered with the unchanged state and a
  // message, not with an error.
  expect(await install()).toMatchObject({
    state: "available",
    message: "Nessun aggiornamento scaricato pronto da installare.",
  });
  tell({ type: "downloaded", version: "1.0.41" });
  expect(await install()).toMatchObject({
    state: "downloaded",
    message: "Preparazione installazione: tra pochi secondi si aprira l'installer aggiornamenti.",
  });
  // The answer comes at once, and quitAndInstall follows after exactly 5000 ms: nothing at 4999,
  // one call a millisecond later.
  await vi.advanceTimersByTimeAsync(4_999);
  expect(client.quitAndInstall).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(client.quitAndInstall).toHaveBeenCalledTimes(1);
});
