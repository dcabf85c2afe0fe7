/*
 * Checks how the page follows an update of the app, with the update commands answered by the tests
 * themselves. A test keeps the present status in a variable that its answers read at the moment of
 * the call, so assigning to it changes what the page hears next while it stays open. One test
 * needs no page: it holds the release notes against the version in `package.json`.
 */
import { readFileSync } from "node:fs";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { releaseNotes } from "../../../renderer/updates/release-notes";
import type { UpdateStatus } from "../../../shared/contracts";
import { type Answers, pageOpener, people, signInAs } from "../../support/page";
import { application } from "../../support/requests";

const openPage = pageOpener();

const ready: UpdateStatus = {
  state: "downloaded",
  currentVersion: "1.0.40",
  availableVersion: "1.0.41",
  downloadPercent: 100,
  message: "Aggiornamento 1.0.41 scaricato. Riavvia per installarlo.",
};

async function open(user: string, answers: Answers) {
  const page = await openPage(application({ users: await people() }), answers);
  await signInAs(page, user);
  return page;
}

test.each(["operator", "support"])("whoever asks for updates waits where he sees the result (%s)", async (user) => {
  let status: UpdateStatus = { ...ready, state: "idle", message: "Controllo aggiornamenti automatico pronto." };
  const message = "Nessun aggiornamento disponibile.";
  const page: Page = await open(user, {
    "app.updateStatus": () => status,
    "app.checkUpdates": async () => {
      // Answers only once the view of updates is on screen, so a page that waited for the answer
      // before showing that view would get stuck here. `heading` is declared further down, which
      // works because the check is first asked for by the click after it.
      await heading.waitFor();
      status = { ...ready, state: "not-available", message };
      return status;
    },
  });
  const heading = page.getByRole("heading", { name: "Aggiornamenti Telvara" });
  await page.getByRole("button", { name: "Controlla aggiornamenti" }).first().click();
  await page.getByRole("main").getByText(message).waitFor();
  await page.locator("#shell[aria-busy=false]").waitFor();
  expect(await heading.isVisible()).toBe(true);
});

test("the newest release notes are those of this version", () => {
  const { version } = JSON.parse(readFileSync("package.json", "utf8"));
  const numbers = releaseNotes.map((note) => note.version);
  expect(numbers[0]).toBe(version);
  // Newest first, compared by number: as plain text, 1.0.9 would count as newer than 1.0.40.
  expect(numbers).toEqual(numbers.toSorted((one, other) => other.localeCompare(one, "en", { numeric: true })));
});

test("an installation that is refused or fails gives the page back and says why", async () => {
  let status = ready;
  let install = (): UpdateStatus => status;
  const page = await open("operator", { "app.updateStatus": () => status, "app.installUpdate": () => install() });
  const overlay = page.getByRole("alertdialog", { name: "Preparazione aggiornamento" });
  const tryToInstall = async () => {
    // Each try starts from a downloaded update, whatever the one before has left in `status`.
    status = ready;
    await page.getByRole("button", { name: "Ricarica dati" }).click();
    await page.getByRole("button", { name: "Installa aggiornamento" }).click();
    // The overlay must be seen first: waiting for `detached` alone would also succeed before it
    // has appeared.
    await overlay.getByText("Telvara 1.0.41 e pronto.").waitFor();
    await overlay.waitFor({ state: "detached" });
    return page.getByRole("alert").textContent();
  };
  await page.getByRole("button", { name: "Aggiornamenti app" }).click();

  install = () => {
    throw new Error("Sessione scaduta.");
  };
  expect(await tryToInstall()).toContain("Sessione scaduta.");

  // Nothing is thrown here; an answer whose state is no longer `downloaded` has to count as a
  // refusal too.
  install = () => ({ ...ready, state: "checking", message: "Nessun aggiornamento scaricato pronto da installare." });
  expect(await tryToInstall()).toContain("Nessun aggiornamento scaricato pronto da installare.");

  // Accepted, and then the installer does not start.
  install = () => {
    // The answer itself is a yes, and the failure reaches the page only through a status that it
    // asks for afterwards.
    status = { ...ready, state: "error", message: "Auto-update non disponibile: accesso negato" };
    return ready;
  };
  expect(await tryToInstall()).toContain("Auto-update non disponibile: accesso negato");
});

test("a new time of the last check redraws nothing outside the view of updates", async () => {
  let status: UpdateStatus = { ...ready, state: "not-available", lastCheckedAt: "2026-01-01T08:00:00.000Z" };
  const page = await openPage(application({ users: await people() }), { "app.updateStatus": () => status });
  // The clock has to be in place before the page sets its timers, hence the reload after it.
  await page.clock.install();
  await page.reload();
  await signInAs(page, "operator");
  const badge = page.getByRole("button", { name: "Aggiornamenti app" }).locator(".badge");
  // A drawing would put it right.
  const mark = page.locator(".brand-name strong");
  await mark.evaluate((element) => {
    element.textContent = "Segno";
  });

  status = { ...status, lastCheckedAt: "2026-01-01T08:05:00.000Z" };
  await page.clock.runFor(16_000);
  expect(await mark.textContent()).toBe("Segno");
  // This second round also shows that 16 seconds are enough for the page to ask again, without
  // which the untouched mark above would prove nothing.
  status = { ...status, state: "available" };
  await page.clock.runFor(16_000);
  await badge.waitFor();
  expect(await mark.textContent()).toBe("Telvara");
});
