/*
 * Covers the security page and the two helpers behind its texts. The page tests sign in as admin,
 * press the buttons and then compare the archive, the files on disk and what is shown. The others
 * call the helpers directly with codes of events and places of storage. Settings are tried twice,
 * with one company and with the default archive, since who may change them depends on that.
 */
import { existsSync } from "node:fs";
import { expect, test } from "vitest";
import { maskDataStoreLocation } from "../../../renderer/security/archive";
import { eventLabel, eventMessage } from "../../../renderer/security/event-labels";
import type { Snapshot } from "../../../shared/contracts";
import { pageOpener, people, signInAs } from "../../support/page";
import { application, realCompany } from "../../support/requests";

const openPage = pageOpener();

/**
 * Whatever is passed replaces the default part of the archive. The app is returned with the page,
 * so that a test can compare what was stored with what is shown.
 */
async function openSecurity(archive: Partial<Snapshot> = {}) {
  const app = application({ users: await people(), ...archive });
  const page = await openPage(app);
  await signInAs(page, "admin");
  await page.getByRole("button", { name: "Sicurezza e backup" }).click();
  return { app, page };
}

test("a company's administrator makes a backup and an export, and finds both", async () => {
  const { app, page } = await openSecurity();
  // Without "as const" the titles would be plain strings. As literals they let the comparison
  // below be checked by the compiler.
  for (const [button, title] of [
    ["Crea backup cifrato", "Backup creato"],
    ["Esporta JSON leggibile", "Export creato"],
  ] as const) {
    await page.getByRole("button", { name: button }).click();
    const dialog = page.getByRole("dialog", { name: title });
    const path = await dialog.getByRole("definition").innerText();
    // The dialog shows a full path, and a file has to lie there: a message of success alone would
    // not do.
    expect(existsSync(path)).toBe(true);
    if (title === "Export creato") {
      await dialog.getByRole("button", { name: "Apri cartella" }).click();
      // The click returns before the request to open the folder has been recorded, hence the poll.
      await expect.poll(() => app.opened).toEqual([path]);
    }
    await dialog.getByRole("button", { name: "Chiudi" }).click();
  }
  const figures = page.getByRole("list", { name: "Archivio" });
  // The s flag lets the dot cross line breaks. Each label must be followed by two digits and a
  // slash, the start of a date, so a placeholder would fail.
  expect(await figures.innerText()).toMatch(/Ultimo backup\s+\d\d\/.*Ultimo export\s+\d\d\//s);

  await page.getByRole("row", { name: "security.createBackup Sicurezza: backup creato" }).click();
  await page.getByRole("dialog", { name: "Audit: security.createBackup" }).getByText("Utente admin").waitFor();
});

test("the log speaks as its readers do", () => {
  expect(eventLabel("kanban.ticketStatusChanged")).toBe("Attivita: stato cambiato");
  // An event that has no text of its own falls back to the name of its group.
  expect(eventLabel("kanban.somethingNew")).toBe("Attivita");
  expect(eventMessage("ATT-2026-1: todo -> taken.")).toBe("ATT-2026-1: da Aperta a Presa in carico.");
});

test("saved settings keep the times of the last copies; the consent is the user's own", async () => {
  // With a single company the shared settings can be edited here.
  const { app, page } = await openSecurity({ companies: [realCompany()] });
  await page.getByRole("button", { name: "Crea backup cifrato" }).click();
  await page.getByRole("dialog").getByRole("button", { name: "Chiudi" }).click();
  // Kept from before the save, since the form doesn't contain this time and could wipe it.
  const { lastBackupAt } = app.data.securitySettings;

  await page.getByRole("tab", { name: "Archivio e accessi" }).click();
  await page.getByLabel("MFA locale richiesto").check();
  await page.getByLabel("Diagnostica tecnica facoltativa").check();
  // An emptied field must not become zero or nothing: 15 minutes are stored.
  await page.getByLabel("Auto-lock minuti").fill("");
  await page.getByRole("button", { name: "Salva impostazioni" }).click();
  await page.getByText("Consentita", { exact: true }).waitFor();

  expect(app.data.securitySettings).toEqual({
    localPinEnabled: false,
    mfaEnabled: true,
    autoLockMinutes: 15,
    encryptionAtRest: true,
    telemetryEnabled: false,
    lastBackupAt,
  });
  // The same tick leaves telemetryEnabled false in the shared settings and sets it to true for
  // this user.
  expect(app.data.users.find(({ id }) => id === "admin")?.privacyPreferences?.telemetryEnabled).toBe(true);
});

test("what several companies share none of them changes; the consent stays the user's own", async () => {
  const { app, page } = await openSecurity();
  const { securitySettings } = app.data;
  await page.getByRole("tab", { name: "Archivio e accessi" }).click();
  await page.getByText("Valgono per tutte le aziende dell'installazione").waitFor();
  // The field is not drawn at all, rather than drawn and disabled.
  expect(await page.getByLabel("MFA locale richiesto").count()).toBe(0);
  await page.getByLabel("Diagnostica tecnica facoltativa").check();
  await page.getByRole("button", { name: "Salva impostazioni" }).click();
  await page.getByText("Consentita", { exact: true }).waitFor();
  expect(app.data.securitySettings).toEqual(securitySettings);
});

// What names a remote machine is replaced and the rest stays readable. A database address becomes
// a fixed text, a gateway keeps its path, and a network share keeps its folders. A local path
// passes unchanged, and a missing one gives a hyphen.
test.each([
  [undefined, "-"],
  ["MySQL://root@10.0.0.1/telvara", "Database remoto Telvara"],
  ["https://core.example:8443/api/core-gateway/snapshot", "https://server-remoto/api/core-gateway/snapshot"],
  ["/home/anna/telvara-data.json", "/home/anna/telvara-data.json"],
  ["\\\\192.168.1.20\\dati\\telvara-data.json", "\\\\IP remoto\\dati\\telvara-data.json"],
])("%s is shown as %s", (location, shown) => {
  expect(maskDataStoreLocation(location)).toBe(shown);
});
