/*
 * Runs the desktop update client against a local feed server, from reading the manifest through
 * downloading the installer to starting it. `open` ties a client to the list of events it has told
 * and to a mock that stands in for quitting. A check can resolve while its download is still to
 * succeed or fail, so the tests await the check and then wait for the closing event with `told`.
 * What a client has downloaded lies in `folder` under a name that holds the version, and it is
 * through this file alone that a later client in the same test can go on.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, symlink, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { openUpdateClient, type UpdateEvent } from "../../../main/desktop/update-client";
import { manifest, startFeed } from "../../support/update-feed";

let home: string;
/**
 * `beforeEach` sets this path but creates no folder, so a test that puts a file in it beforehand
 * has to call `mkdir` first.
 */
let folder: string;
let installer: Buffer;

beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), "telvara-updates-"));
  folder = join(home, "updates");
  // As a shell script it leaves a file named proof in `home`, which shows that it really ran. The
  // last line is a shell comment that pads it beyond 200,000 bytes, enough for a download to break
  // off in the middle.
  installer = Buffer.from(`#!/bin/sh\necho installed > "${home}/proof"\n#${"x".repeat(200_000)}`);
});

afterEach(() => rm(home, { recursive: true }));

/** The client of version 1.0.9, and what it has told so far. */
function open(feed: string) {
  const events: UpdateEvent[] = [];
  const quit = vi.fn();
  const client = openUpdateClient({ version: "1.0.9", feed, folder, quit });
  client.onEvent((event) => events.push(event));
  // Looks at the latest event and no other, so it suits the states in which the client comes to
  // rest, such as "downloaded" or "error". A passing state could be over before the next poll.
  const told = (type: UpdateEvent["type"]) => expect.poll(() => events.at(-1)?.type).toBe(type);
  const error = () => events.find((event) => event.type === "error")?.error.message;
  return { client, events, quit, told, error };
}

// The installer is a script that starts through its `#!` line, which Windows doesn't follow.
test.runIf(process.platform !== "win32")(
  "a new version is downloaded, and installed when it is asked for",
  async () => {
    const feed = await startFeed({ "latest.yml": manifest(installer), "setup.exe": installer });
    const { client, events, quit, told } = open(feed.address);

    await client.checkForUpdates();
    await told("downloaded");
    // Progress is told many times or few, depending on how the bytes arrive. The set folds the
    // repeats into one and keeps the order in which each type first came.
    expect([...new Set(events.map(({ type }) => type))]).toEqual([
      "checking",
      "available",
      "downloading",
      "downloaded",
    ]);
    expect(events.at(-2)).toEqual({ type: "downloading", percent: 100 });
    expect(quit).not.toHaveBeenCalled();

    // A later check finds the file that is there.
    await client.checkForUpdates();
    expect(events.at(-1)).toEqual({ type: "downloaded", version: "1.0.10" });
    // Counting the requests shows that the second check took the file from the folder instead of
    // fetching it again.
    expect(feed.requests.filter(({ name }) => name === "setup.exe")).toHaveLength(1);

    client.quitAndInstall();
    // Asked twice in a row, the client is still expected to quit once.
    client.quitAndInstall();
    await expect.poll(() => quit.mock.calls.length).toBe(1);
    // The script runs as a process of its own, so its file may not exist yet when `quit` is
    // called. Until then a failed read counts as empty text and the poll goes on.
    await expect.poll(() => readFile(join(home, "proof"), "utf8").catch(() => "")).toBe("installed\n");
  },
);

test.each([
  ["no manifest", undefined, "latest.yml: 404"],
  ["a page in its place", "<html>Manutenzione</html>", "Il manifest del canale update non e valido."],
  [
    "a manifest without a hash",
    "version: 1.0.10\npath: setup.exe\nsize: 10\n",
    "Il manifest del canale update non e valido.",
  ],
])("%s is told as a failure", async (_, text, message) => {
  // Without a text the feed has no files at all, which makes the server answer 404 for the
  // manifest.
  const feed = await startFeed(text ? { "latest.yml": text } : {});
  const { client, error } = open(feed.address);
  await expect(client.checkForUpdates()).rejects.toThrow(message);
  // The same failure has to reach both sides: the caller through the rejected promise, and the
  // listeners as an event with exactly this message.
  expect(error()).toBe(message);
});

test("only a server that encrypts, or this computer, is asked for updates", async () => {
  await expect(open("http://aggiornamenti.telvara.test/win").client.checkForUpdates()).rejects.toThrow(
    "deve usare https",
  );
  // Plain http to this computer gets past the https rule. What fails here is the connection
  // itself, so the message is the network's and not the one about https.
  await expect(open("http://127.0.0.1:1/win").client.checkForUpdates()).rejects.toThrow(/^net::/);
  // The manifest comes from a permitted address but names an installer on another server over
  // http. The check itself succeeds, and the rule stops the download, which is why the failure
  // arrives as an event.
  const feed = await startFeed({
    "latest.yml": manifest(installer, { path: "http://aggiornamenti.telvara.test/setup.exe" }),
  });
  const { client, told, error } = open(feed.address);
  await client.checkForUpdates();
  await told("error");
  expect(error()).toContain("deve usare https");
});

test("an older version is no update, and the installer of this one goes", async () => {
  const feed = await startFeed({ "latest.yml": manifest(installer, { version: "1.0.8" }) });
  await mkdir(folder);
  await writeFile(join(folder, "Telvara-1.0.9.exe"), "");
  const { client, events } = open(feed.address);
  await client.checkForUpdates();
  expect(events).toEqual([{ type: "checking" }, { type: "not-available" }]);
  // `home` itself is empty, so not just the old installer but the `updates` folder too has been
  // removed.
  expect(await readdir(home)).toEqual([]);
});

describe("a download that can't be used leaves nothing behind", () => {
  // Each case changes one field of a manifest that is otherwise right. The wrong hash still has
  // the 64 bytes of a SHA-512, so the comparison fails and not the form. The size of 1000 is far
  // below the 200,000 bytes that are served, and 1e18 bytes is more than a disk has free.
  test.each([
    ["a wrong hash", { sha512: Buffer.alloc(64).toString("base64") }, "non corrisponde al suo manifest"],
    ["a longer file than announced", { size: 1000 }, "non corrisponde al suo manifest"],
    ["a missing file", { path: "altro.exe" }, "non ha il file che annuncia"],
    ["a disk without room for it", { size: 1e18 }, "spazio libero"],
  ])("%s", async (_, changes, message) => {
    const feed = await startFeed({ "latest.yml": manifest(installer, changes), "setup.exe": installer });
    const { client, told, error } = open(feed.address);
    await client.checkForUpdates();
    await told("error");
    expect(error()).toContain(message);
    expect(await readdir(folder)).toEqual([]);
  });

  test.runIf(process.platform === "linux")("a disk that fills up meanwhile", async () => {
    const feed = await startFeed({ "latest.yml": manifest(installer), "setup.exe": installer });
    await mkdir(folder);
    // Linux fails every write to `/dev/full` with ENOSPC. The link has the name under which the
    // client stores version 1.0.10, so the download is written there, and afterwards the link has
    // to be gone like any other unusable file.
    await symlink("/dev/full", join(folder, "Telvara-1.0.10.exe"));
    const { client, told, error } = open(feed.address);
    await client.checkForUpdates();
    await told("error");
    expect(error()).toContain("ENOSPC");
    expect(await readdir(folder)).toEqual([]);
  });
});

test("a download goes on where the connection or the application ended", async () => {
  const feed = await startFeed({
    "latest.yml": manifest(installer),
    "setup.exe": (_, response) => {
      response.writeHead(200, { "content-length": installer.length });
      // The header promises the full length, but the connection is cut once the first 150,000
      // bytes are handed over. Destroying it before the callback could lose them, and nothing
      // would be left to resume.
      response.write(installer.subarray(0, 150_000), () => response.destroy());
    },
  });
  await mkdir(folder);
  await writeFile(join(folder, "Telvara-1.0.7.exe"), "an older half");
  const first = open(feed.address);
  await first.client.checkForUpdates();
  await first.told("error");
  expect(first.error()).toMatch(/^net::/);
  // The part of 1.0.10 stays for the next attempt, while the leftover of 1.0.7 is cleared away
  // because it belongs to another version.
  expect(await readdir(folder)).toEqual(["Telvara-1.0.10.exe"]);

  feed.files["setup.exe"] = installer;
  // A second client stands for the application started anew: it shares no memory with the first,
  // just the folder.
  const second = open(feed.address);
  await second.client.checkForUpdates();
  await second.told("downloaded");
  // Accepts an offset such as `bytes=150000-` and refuses `bytes=0-`, which would mean starting
  // from the beginning.
  expect(feed.requests.at(-1)?.range).toMatch(/^bytes=[1-9]\d+-$/);
  expect(await readFile(join(folder, "Telvara-1.0.10.exe"))).toEqual(installer);
});

test.each([
  ["a whole installer", (good: Buffer) => good.length],
  ["the part of one", (good: Buffer) => good.length / 2],
])("%s that is spoilt is downloaded again at once", async (_, length) => {
  const feed = await startFeed({ "latest.yml": manifest(installer), "setup.exe": installer });
  await mkdir(folder);
  // Both lengths are possible ones, the whole file or a half to be resumed, so it takes the hash
  // to show that the content is wrong.
  await writeFile(join(folder, "Telvara-1.0.10.exe"), Buffer.alloc(length(installer)));
  const { client, told, error } = open(feed.address);
  await client.checkForUpdates();
  await told("downloaded");
  expect(error()).toBeUndefined();
  expect(await readFile(join(folder, "Telvara-1.0.10.exe"))).toEqual(installer);
});

// `happens` runs between the download and the installation. A file that was right when it arrived
// must therefore be looked at again before it is started.
test.runIf(process.platform !== "win32").each([
  ["has changed since", (path: string) => writeFile(path, "altro"), "non c'e piu o e cambiato"],
  ["has gone", (path: string) => rm(path), "non c'e piu o e cambiato"],
  ["does not start", async () => {}, "spawn"],
])("an installer that %s leaves the application open and says so", async (_, happens, message) => {
  // The `#!` line names a program that doesn't exist, so the hash is right and yet starting the
  // file fails.
  const broken = Buffer.from("#!/no/such/program\n");
  const feed = await startFeed({ "latest.yml": manifest(broken), "setup.exe": broken });
  const { client, quit, told, error } = open(feed.address);
  await client.checkForUpdates();
  await told("downloaded");
  await happens(join(folder, "Telvara-1.0.10.exe"));

  client.quitAndInstall();
  await told("error");
  expect(error()).toContain(message);
  expect(quit).not.toHaveBeenCalled();
});
