/*
 * Checks what the window refuses to do as a browser: leave its page, open a dropped file, keep a
 * second window or grant permissions. One application serves all the tests, so what one leaves in
 * the page is there for the next. Most of them act inside the page by evaluate and then compare
 * address and title with those of the start.
 */
import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { delimiter, join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Application, startApplication } from "./application";

let folder: string;
let application: Application;

/** The system's program for links is one that only notes them. */
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "telvara-links-"));
  // The script has to be executable, and appends its first argument as a line to the file
  // "opened".
  await writeFile(join(folder, "xdg-open"), `#!/bin/sh\necho "$1" >> ${folder}/opened\n`, { mode: 0o755 });
  // The folder comes first in PATH, so this xdg-open is found before an installed one.
  application = await startApplication({ env: { PATH: folder + delimiter + process.env["PATH"] } });
});

afterAll(() => rm(folder, { recursive: true }));

const home = ["https://telvara/", "Telvara"];
const whereabouts = () => application.page.evaluate(() => [location.href, document.title]);

/**
 * "/?cerca=1" is resolved against the page's own address, and "blob" is a marker: such an address
 * exists only once the page has made it, so the test creates it there.
 */
const elsewhere = [
  "https://example.com/",
  "http://127.0.0.1:1/",
  "https://telvara/altro",
  "/?cerca=1",
  "file:///etc/hosts",
  "about:blank",
  "blob",
];

test.each(elsewhere)("the window does not go to %s", async (address) => {
  await application.page.evaluate((to) => {
    location.href = to === "blob" ? URL.createObjectURL(new Blob(["<title>Altro</title>"], { type: "text/html" })) : to;
  }, address);
  // Navigation starts after the script has returned, and one that is stopped gives no event to
  // wait for, so a short pause must do.
  await application.page.waitForTimeout(200);
  expect(await whereabouts()).toEqual(home);
});

test("a form that is sent as the browser does it leaves the page as it is", async () => {
  await application.page.evaluate(() => {
    const form = Object.assign(document.createElement("form"), { method: "post", action: "/tlr:command" });
    document.body.append(form);
    // Calling submit() directly fires no submit event, so a listener in the page can't be what
    // holds the form back.
    form.submit();
  });
  await application.page.waitForTimeout(200);
  expect(await whereabouts()).toEqual(home);
});

test("a file can be dropped on a file field, and is no page to open elsewhere", async () => {
  const isOpened = await application.page.evaluate(() => {
    const field = Object.assign(document.createElement("input"), { type: "file" });
    document.body.append(field);
    const dataTransfer = new DataTransfer();
    dataTransfer.items.add(new File(["<html>"], "pagina.html"));
    const drop = () => new DragEvent("drop", { dataTransfer, bubbles: true, cancelable: true });
    // dispatchEvent gives false if a listener cancelled the event. The field's drop stays with the
    // browser, which puts the file in; the one on the body is cancelled, or the browser would open
    // the file.
    const outcome = [field.dispatchEvent(drop()), document.body.dispatchEvent(drop())];
    field.remove();
    return outcome;
  });
  expect(isOpened).toEqual([true, false]);
});

test.runIf(process.platform === "linux")("links to new windows open in the system, if at all", async () => {
  const { page } = application;
  const links = [
    "https://example.com/a",
    "http://example.com/b",
    "mailto:a@example.com",
    "file:///etc/hosts",
    "https://",
  ];
  for (const href of links) {
    await page.evaluate((address) => {
      const link = Object.assign(document.createElement("a"), { href: address, target: "_blank", textContent: "Apri" });
      link.id = "link";
      // The link covers the whole window, so the click reaches it whatever the page shows.
      link.style.cssText = "position: fixed; inset: 0; z-index: 9999";
      document.body.append(link);
    }, href);
    await page.click("#link");
    await page.evaluate(() => document.querySelector("#link")?.remove());
  }
  await page.evaluate(() => void open("https://example.com/c"));

  // The file doesn't exist before the first link is opened, which counts as empty.
  const opened = () => readFile(join(folder, "opened"), "utf8").catch(() => "");
  await expect.poll(opened).toContain("/c");
  // The addresses with http:, file: and no host are missing here: they open nowhere. Sorting is
  // needed because the programs run on their own and may write in another order.
  expect((await opened()).trim().split("\n").sort()).toEqual([
    "https://example.com/a",
    "https://example.com/c",
    "mailto:a@example.com",
  ]);
  await expect.poll(() => page.context().pages()).toHaveLength(1);
  expect(await whereabouts()).toEqual(home);
});

test("the page gets no permission of the browser", async () => {
  const states = await application.page.evaluate(async () => {
    const names: PermissionName[] = ["geolocation", "notifications", "camera", "microphone"];
    return Promise.all(names.map(async (name) => (await navigator.permissions.query({ name })).state));
  });
  expect(new Set(states)).toEqual(new Set(["denied"]));
});
